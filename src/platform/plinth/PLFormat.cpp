/*
 * Formats like printf, with "%@" added for objects. The format is walked byte by byte: plain text
 * is copied, and each conversion is rebuilt as a small format string of its own and handed to
 * snprintf with one argument. The text gathers as UTF-8 and becomes a PLString at the end.
 */
#include "platform/plinth/PLFormat.h"

#include <cstdio>
#include <cstring>
#include <string>

#include "platform/plinth/PLUnicode.h"

namespace {

// One conversion with its arguments, through the C library in a buffer that grows when needed.
template <class Value>
void AppendConverted(std::string& text, const std::string& conversion, Value value) {
  char buffer[64];
  const int length = snprintf(buffer, sizeof buffer, conversion.c_str(), value);
  if (length < 0) return;
  // snprintf reports the length without the terminator, so 63 characters fit and 64 need the
  // larger buffer.
  if (size_t(length) < sizeof buffer) {
    text.append(buffer, size_t(length));
    return;
  }
  std::string large(size_t(length) + 1, '\0');
  snprintf(large.data(), large.size(), conversion.c_str(), value);
  text.append(large, 0, size_t(length));
}

}  // namespace

TPLRef<PLString> PLFormatArguments(const char* format, va_list arguments) {
  std::string text;
  for (const char* at = format; *at; ++at) {
    if (*at != '%') {
      text += *at;
      continue;
    }
    std::string conversion = "%";
    // Flags, width and precision are passed on as written. A "*" is not among them, so widths
    // cannot come from the arguments.
    for (++at; *at && std::strchr("-+ #0123456789.", *at); ++at) conversion += *at;
    bool isLong = false;
    // A run of l shrinks to one: "%lld" is converted as "%ld" and its argument read as a long.
    for (; *at == 'l'; ++at) isLong = true;
    if (isLong) conversion += 'l';
    // A format that ends within a conversion drops the unfinished part.
    if (!*at) break;
    conversion += *at;
    switch (*at) {
      case '%':
        text += '%';
        break;
      // Flags and width have no effect on objects; the description is inserted whole.
      case '@': {
        const PLTypeRef object = va_arg(arguments, PLTypeRef);
        const TPLRef<PLString> description = PLAdopt(PLCopyDescription(object));
        text += description ? description->utf8() : "(null)";
        break;
      }
      case 's': {
        const char* string = va_arg(arguments, const char*);
        AppendConverted(text, conversion, string ? string : "(null)");
        break;
      }
      case 'p':
        AppendConverted(text, conversion, va_arg(arguments, const void*));
        break;
      case 'f':
      case 'g':
        // Variadic calls promote float to double, so this covers both.
        AppendConverted(text, conversion, va_arg(arguments, double));
        break;
      default:
        // The type read must match what the caller passed, or the arguments after it are misread
        // too.
        if (isLong) {
          AppendConverted(text, conversion, va_arg(arguments, long));
        } else {
          AppendConverted(text, conversion, va_arg(arguments, int));
        }
    }
  }
  // MakeUTF8 can give null; the bytes then go through MakeASCII instead.
  TPLRef<PLString> result = PLString::MakeUTF8(text);
  return result ? result : PLString::MakeASCII(text);
}

TPLRef<PLString> PLFormat(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  TPLRef<PLString> result = PLFormatArguments(format, arguments);
  va_end(arguments);
  return result;
}
