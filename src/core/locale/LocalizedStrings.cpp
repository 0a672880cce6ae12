/*
 * Fetches the library's texts from its own bundle, or from the one set in its place, and fills
 * numbers into translated formats. CreateLocalizedStringWithFormat reads the format itself and has
 * FormatNumber write each number for the preferred language.
 */
#include "core/locale/LocalizedStrings.h"

#include <quillet/QLLanguage.h>
#include <unicode/unum.h>

#include "core/locale/Languages.h"
#include "platform/plinth/PLBundle.h"
#include "platform/plinth/PLText.h"

namespace {

const PLBundle* sClientBundle = nullptr;

std::u16string FormatNumber(int64_t number) {
  const auto language = CopyPreferredLanguage();
  UErrorCode status = U_ZERO_ERROR;
  UNumberFormat* format = unum_open(
      UNUM_DECIMAL, nullptr, 0, language ? PLStringASCIIPrefix(language).c_str() : "en", nullptr, &status);
  char16_t units[128];  // 19 digits with their separators, each at most two units
  // If opening failed, status already holds the error and ICU's call returns at once, so one check
  // at the end is enough.
  const int32_t length = unum_formatInt64(format, number, units, std::size(units), nullptr, &status);
  unum_close(format);
  return U_SUCCESS(status) ? std::u16string(units, size_t(length)) : std::u16string();
}

}  // namespace

TPLRef<PLString> QLCopyLocalizedString(const PLString* key, const PLString* table) {
  const PLBundle* bundle = _QLGetFrameworkBundleForLocalization();
  return bundle ? PLBundleCopyLocalizedString(bundle, key, nullptr, table) : nullptr;
}

// Translations come from files, so a format is searched for its number and never handed to printf.
TPLRef<PLString> CreateLocalizedStringWithFormat(const PLString* format, int64_t number) {
  if (!format) return nullptr;
  const std::u16string_view text = format->view();
  PLMutableString result;
  size_t at = 0;
  for (size_t percent; (percent = text.find(u'%', at)) != text.npos;) {
    result.append(text.substr(at, percent - at));
    // Skips positions and lengths: in "%1$lld" the conversion is the 'd' at index 5.
    const size_t conversion = text.find_first_not_of(u"0123456789$l", percent + 1);
    // The format ends inside a specifier, as "50%" does. The rest, percent sign included, is
    // copied after the loop.
    if (conversion == text.npos) {
      at = percent;
      break;
    }
    const char16_t kind = text[conversion];
    if (kind == u'd' || kind == u'i' || kind == u'u' || kind == u'@') {
      result.append(FormatNumber(number));
    } else if (kind == u'%') {
      result.append(u"%");
    } else {
      // Other conversions stay as text.
      result.append(text.substr(percent, conversion + 1 - percent));
    }
    at = conversion + 1;
  }
  result.append(text.substr(at));
  return PLString::Make(result.view());
}

PLBundleRef _QLGetFrameworkBundleForLocalization() {
  return sClientBundle ? sClientBundle : PLBundleGetWithIdentifier(PLSTR("kestrelhq.Quillet"));
}

void _QLSetFrameworkBundleForLocalization(PLBundleRef bundle) {
  // Retained before the old one is released, so setting the same bundle again can't free it.
  PLRetain(bundle);
  PLRelease(sClientBundle);
  sClientBundle = bundle;
}
