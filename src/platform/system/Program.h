// Questions about the calling program and the switches it runs under.
#pragma once

#include <cstdint>
#include <string_view>

// Whether the program counts as built with this SDK release or a later one. Every program here does.
bool ProgramLinkedOnOrAfter(uint32_t release);
void SetProgramRelease(uint32_t release);  // for tests; 0xFFFFFFFF is the newest

// Feature flags of the domain "Quillet": off, but for those in the setting "EnabledFeatures".
bool FeatureEnabled(std::string_view flag);
void SetFeatureEnabled(std::string_view flag, bool enabled);
