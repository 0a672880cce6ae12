/*
 * Lists languages either from the tags that go with a morph table or by walking the language
 * systems of 'GSUB'. One source excludes the other: a face with a morph table but no language tags
 * gets an empty list, not the one from 'GSUB', unless openTypeOnly asks for that.
 */
#include "faces/ShapingLanguages.h"

#include "core/locale/LanguageSystems.h"
#include "faces/ParsedTables.h"
#include "faces/TBaseFont.h"
#include "faces/tables/LayoutTables.h"
#include "faces/tables/ScriptTags.h"

namespace {

TPLRef<PLArray> LanguagesInGSUB(TableView gsub) {
  auto languages = PLMake<PLMutableArray>();
  const bool isValid = OTL::HasLayoutHeader(gsub);
  if (!isValid) return languages;
  const auto addScript = [&](uint32_t tag) {
    const int32_t script = ScriptCodeForScriptTag(OTL::OldestScriptTag(tag));
    // A script without a code here gives no name and adds nothing to the list.
    const char* const name = script >= 0 ? uscript_getShortName(UScriptCode(script)) : nullptr;
    if (name) languages->append(PLString::MakeASCII(name));
  };
  size_t systemsLeft = gsub.size();  // a damaged table may name the same ones again and again
  OTL::IterateScriptTables(gsub, [&](uint32_t scriptTag, const OTL::ScriptTable& script, bool&) {
    return OTL::IterateLangSysTables(script, [&](uint32_t tag, const OTL::LangSysTable&, bool&) {
      // Each system visited uses up one of the budget: a 'GSUB' of 2000 bytes adds entries for at
      // most 2000 systems, however often it repeats them.
      if (systemsLeft == 0) return false;
      --systemsLeft;
      if (!tag) {
        addScript(scriptTag);
      } else if (const auto ofTag = LanguagesWithLangSysTag(tag)) {
        for (PLTypeRef language : *ofTag) languages->append(language);
      }
      return true;
    });
  });
  return languages;
}

}  // namespace

TPLRef<PLArray> CopyShapingLanguages(const TBaseFont& face, bool openTypeOnly) {
  if (openTypeOnly || !face.GetCommonTable(Tag("amor")))
    return LanguagesInGSUB(face.GetCommonTable(Tag("GSUB")));
  auto languages = PLMake<PLMutableArray>();
  if (const auto tags = CopyLanguageTags(face)) {
    for (const PLDictionary::Entry& tag : tags->entries()) languages->append(tag.key);
  }
  return languages;
}
