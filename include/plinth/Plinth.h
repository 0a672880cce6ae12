// The base objects that Quillet takes and gives.
#pragma once

#include <plinth/KXFileWrapper.h>
#include <plinth/PLAttributedString.h>
#include <plinth/PLBase.h>
#include <plinth/PLBitVector.h>
#include <plinth/PLBundle.h>
#include <plinth/PLCharacterSet.h>
#include <plinth/PLContainers.h>
#include <plinth/PLData.h>
#include <plinth/PLError.h>
#include <plinth/PLNotificationCenter.h>
#include <plinth/PLNumber.h>
#include <plinth/PLString.h>
#include <plinth/PLURL.h>
#include <plinth/TPLRef.h>
