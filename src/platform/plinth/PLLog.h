// Messages for whoever runs the program, on standard error; those of the level Debug only reach tests.
#pragma once

#include <functional>
#include <string>

enum class PLLogLevel { Critical = 2, Error = 3, Warning = 4, Notice = 5, Debug = 7 };

void PLLog(PLLogLevel level, const char* format, ...);  // the formats of PLFormat

// Tests read messages by putting a function here; an empty one restores standard error.
void PLLogSetSink(std::function<void(PLLogLevel, const std::string&)> sink);
