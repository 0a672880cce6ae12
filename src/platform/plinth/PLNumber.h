// Numbers, booleans and the null placeholder.
#pragma once

#include <cmath>
#include <optional>

#include "platform/plinth/PLObject.h"

struct PLNumber final : PLTyped<PLNumber> {
  static constexpr PLType kType{"PLNumber"};
  enum class Kind : uint8_t { Int16, Int32, Int64, Float, Double };

  constexpr explicit PLNumber(Kind kind, int64_t value, int32_t count = 1)
      : PLTyped(count), fKind(kind), fInteger(value), fReal(double(value)) {}
  constexpr explicit PLNumber(Kind kind, double value, int32_t count = 1)
      : PLTyped(count), fKind(kind), fInteger(Truncated(value)), fReal(value) {}

  static TPLRef<PLNumber> Make(int32_t value) { return PLMake<PLNumber>(Kind::Int32, int64_t(value)); }
  static TPLRef<PLNumber> Make(uint32_t value) { return PLMake<PLNumber>(Kind::Int64, int64_t(value)); }
  static TPLRef<PLNumber> Make(int64_t value) { return PLMake<PLNumber>(Kind::Int64, value); }
  static TPLRef<PLNumber> Make(double value) { return PLMake<PLNumber>(Kind::Double, value); }

  bool isReal() const { return fKind >= Kind::Float; }
  int64_t integer() const { return fInteger; }  // truncated, and limited to the range
  double real() const { return fReal; }

  bool equal(const PLObject& other) const override;  // by value, whatever the kind
  uint64_t hash() const override;
  TPLRef<PLString> describe() const override;

 private:
  static constexpr int64_t Truncated(double value) {
    if (value != value) return 0;
    if (value >= 0x1p63) return INT64_MAX;
    return value <= -0x1p63 ? INT64_MIN : int64_t(value);
  }

  Kind fKind;
  int64_t fInteger;
  double fReal;
};

struct PLBoolean final : PLTyped<PLBoolean> {
  static constexpr PLType kType{"PLBoolean"};
  constexpr explicit PLBoolean(bool value) : PLTyped(kConstant), value(value) {}
  bool equal(const PLObject& other) const override {
    return value == static_cast<const PLBoolean&>(other).value;
  }
  uint64_t hash() const override { return value; }
  TPLRef<PLString> describe() const override;
  const bool value;
};
inline PLBooleanRef PLBooleanOf(bool value) { return value ? kPLBooleanTrue : kPLBooleanFalse; }

struct PLNull final : PLTyped<PLNull> {
  static constexpr PLType kType{"PLNull"};
  constexpr PLNull() : PLTyped(kConstant) {}
  TPLRef<PLString> describe() const override;
};

// What a value from outside says as a number. Numbers and booleans are read as they are.
std::optional<double> PLDoubleOf(PLTypeRef value);
std::optional<int64_t> PLIntegerOf(PLTypeRef value);
// The same, and a string's leading number too ("12 pt" is 12, "pt" is 0).
std::optional<double> PLDoubleOfText(PLTypeRef value);
std::optional<int64_t> PLIntegerOfText(PLTypeRef value);
bool PLIsTrue(PLTypeRef value);  // a boolean or number that is not zero
