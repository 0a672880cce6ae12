// Small types that faces, sized fonts and descriptors share.
#pragma once

#include <quillet/QLFont.h>
#include <quillet/QLSettings.h>

#include <cstdint>

// Whether a font is sought for a document or for the user interface.
enum class UIFontFlag : uint32_t { Document = 0, UserInterface = 1 };

// Whether a fallback font must cover the first character only, or all of them.
enum class QLFontFallbackMode : uint32_t { FirstCharacter = 0, AllCharacters = 1 };

// The doubles between two advances: packed widths, or the widths of sizes.
enum class AdvanceStride : long { Widths = 1, Sizes = 2 };

enum class ShapingType : uint32_t { None = 0, Morph = 1, OpenType = 2, ConvertedMorph = 3 };

// Public handles by the names that their wrappers have inside the library.
using QLFont = struct __QLFont;
using QLFontDescriptor = struct __QLFontDescriptor;
