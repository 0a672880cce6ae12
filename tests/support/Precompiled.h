// What nearly every test includes and what rarely changes. It is compiled once.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <chrono>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <numeric>
#include <optional>
#include <random>
#include <set>
#include <span>
#include <string>
#include <thread>
#include <unordered_map>
#include <variant>
#include <vector>

// The library's ground.
#include "core/Containers.h"
#include "core/TInlineVector.h"
#include "core/TPLBase.h"
#include "platform/facereader/TableView.h"
#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLData.h"
#include "platform/plinth/PLDictionary.h"
#include "platform/plinth/PLNumber.h"
#include "platform/plinth/PLString.h"
#include "platform/plinth/PLURL.h"
// Here, so that every file prints a type alike.
#include "support/Printing.h"
