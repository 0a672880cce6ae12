/*
 * Maps file names to image types and types to extensions by scanning one small table. Row order
 * matters: the first row of a type gives its preferred extension, so JPEG yields "jpeg" although
 * "jpg" is recognised too.
 */
#include "platform/kindtags/Kindtags.h"

#include <array>

#include "platform/plinth/PLText.h"

PL_STRING_CONSTANT(kKTTypePNG, "public.png");
PL_STRING_CONSTANT(kKTTypeJPEG, "public.jpeg");
PL_STRING_CONSTANT(kKTTypeTIFF, "public.tiff");
PL_STRING_CONSTANT(kKTTypeHEIC, "public.heic");

namespace {

// Types and extensions, the preferred one first.
std::array<std::pair<const PLString*, const PLString*>, 6> Extensions() {
  return {{{kKTTypePNG, PLSTR("png")},
           {kKTTypeJPEG, PLSTR("jpeg")},
           {kKTTypeJPEG, PLSTR("jpg")},
           {kKTTypeTIFF, PLSTR("tiff")},
           {kKTTypeTIFF, PLSTR("tif")},
           {kKTTypeHEIC, PLSTR("heic")}}};
}

}  // namespace

const PLString* KTGetTypeOfFileName(const PLString* name) {
  const size_t dot = name ? name->view().rfind(u'.') : std::u16string_view::npos;
  if (dot == std::u16string_view::npos) return nullptr;
  // Folded, so that "Photo.JPG" meets the lower-case table. A name that ends in a dot gives an
  // empty extension, which matches no row.
  const auto given = PLStringFoldCase(PLString::Make(name->view().substr(dot + 1)));
  for (const auto& [type, extension] : Extensions()) {
    if (PLEqual(extension, given)) return type;
  }
  return nullptr;
}

const PLString* KTGetPreferredExtension(const PLString* given) {
  for (const auto& [type, extension] : Extensions()) {
    if (PLEqual(type, given)) return extension;
  }
  return nullptr;
}
