// The weights and slants in which the families of system fonts come.
#pragma once

#include <cstdint>

enum class TWeight : uint32_t { UltraLight = 1, Thin, Light, Regular, Medium, Semibold, Bold, Heavy, Black };
enum class TSlant : uint32_t { Upright = 0, Italic = 1 };
enum class TLeading : int32_t { Tall = -1, Standard = 0, Short = 1 };

// A font's place in its family.
struct TLocalTrait {
  TWeight weight = TWeight::Regular;
  TSlant slant = TSlant::Upright;

  constexpr bool isItalic() const { return slant == TSlant::Italic; }
  constexpr uint32_t weightIndex() const { return uint32_t(weight) - 1; }  // among the standard weights
  static constexpr TWeight WeightAt(uint32_t index) { return TWeight(index + 1); }
  friend constexpr bool operator==(TLocalTrait, TLocalTrait) = default;
};

double GetWeightForLocalTrait(TLocalTrait trait);  // a value of kQLFontWeightTrait
const char* WeightWord(TWeight weight);            // "UltraLight" to "Black"

// The standard weights next to a value of kQLFontWeightTrait: the same twice when it is one of them.
struct WeightBracket {
  TWeight lower, upper;
};
WeightBracket StandardWeightsAround(double weight);
