/*
 * Implements numbers, booleans and the null placeholder, and reads plain values out of objects of
 * unknown type. A PLNumber holds its value both as an integer and as a double, and its kind tells
 * which one counts when comparing and describing. The functions for text add a string's leading
 * number and otherwise fall back on the plain ones.
 */
#include "platform/plinth/PLNumber.h"

#include <bit>
#include <charconv>

#include "platform/plinth/PLFormat.h"
#include "platform/plinth/PLUnicode.h"

namespace {
constinit const PLBoolean kTrue{true};
constinit const PLBoolean kFalse{false};
constinit const PLNull kNull;

// Gives 0 when no number leads the text. A number out of range gives 0 too, since from_chars then
// leaves the value alone.
template <class Value>
Value LeadingNumber(const PLString& string) {
  const std::string text = string.utf8();
  const char* at = text.data();
  const char* end = at + text.size();
  while (at != end && (*at == ' ' || *at == '\t' || *at == '\n')) ++at;
  // from_chars takes a minus sign but no plus sign.
  if (at != end && *at == '+') ++at;
  // Words such as "nano" and "info" begin like the names of what is no number.
  const char* const digits = at + (at != end && *at == '-');
  if (digits == end || !(*digits == '.' || PLIsASCIIDigit(*digits))) return 0;
  Value value{};
  std::from_chars(at, end, value);
  return value;
}
}  // namespace

constinit const PLBooleanRef kPLBooleanTrue = &kTrue;
constinit const PLBooleanRef kPLBooleanFalse = &kFalse;
constinit const PLTypeRef kPLNull = &kNull;

// Two integers are compared as such, because doubles cannot tell all of them apart above 2^53. NaN
// equals NaN here, so that such a number can be found again as a key.
bool PLNumber::equal(const PLObject& other) const {
  const auto& number = static_cast<const PLNumber&>(other);
  if (isReal() || number.isReal())
    return fReal == number.fReal || (std::isnan(fReal) && std::isnan(number.fReal));
  return fInteger == number.fInteger;
}

uint64_t PLNumber::hash() const {
  // Equal values hash alike, whatever their kinds. Adding zero makes -0 into 0.
  const uint64_t bits = std::isnan(fReal) ? 1 : std::bit_cast<uint64_t>(fReal + 0.0);
  return (bits ^ (bits >> 32)) * 0x9e3779b97f4a7c15;
}

TPLRef<PLString> PLNumber::describe() const {
  if (!isReal()) return PLFormat("%ld", long(fInteger));
  char text[32];
  // A Float is written with the digits a float needs: 0.1f gives "0.1", where its double would
  // give "0.10000000149011612".
  const auto end = fKind == Kind::Float ? std::to_chars(text, text + sizeof text, float(fReal))
                                        : std::to_chars(text, text + sizeof text, fReal);
  return PLString::MakeASCII({text, size_t(end.ptr - text)});
}

TPLRef<PLString> PLBoolean::describe() const { return PLShare(value ? PLSTR("true") : PLSTR("false")); }
TPLRef<PLString> PLNull::describe() const { return PLShare(PLSTR("<null>")); }

std::optional<double> PLDoubleOf(PLTypeRef value) {
  if (const auto* number = PLCast<PLNumber>(value)) return number->real();
  if (const auto* boolean = PLCast<PLBoolean>(value)) return boolean->value;
  return std::nullopt;
}

std::optional<int64_t> PLIntegerOf(PLTypeRef value) {
  if (const auto* number = PLCast<PLNumber>(value)) return number->integer();
  if (const auto* boolean = PLCast<PLBoolean>(value)) return boolean->value;
  return std::nullopt;
}

std::optional<double> PLDoubleOfText(PLTypeRef value) {
  if (const auto* string = PLCast<PLString>(value)) return LeadingNumber<double>(*string);
  return PLDoubleOf(value);
}

std::optional<int64_t> PLIntegerOfText(PLTypeRef value) {
  if (const auto* string = PLCast<PLString>(value)) return LeadingNumber<int64_t>(*string);
  return PLIntegerOf(value);
}

// A string is never true, not even "1", because PLDoubleOf does not read text.
bool PLIsTrue(PLTypeRef value) { return PLDoubleOf(value).value_or(0) != 0; }
