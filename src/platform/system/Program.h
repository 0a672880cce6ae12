// Feature flags of the domain "Quillet": off, but for those in the setting "EnabledFeatures".
#pragma once

#include <string_view>

bool FeatureEnabled(std::string_view flag);
void SetFeatureEnabled(std::string_view flag, bool enabled);
