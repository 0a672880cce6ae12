/*
 * Checks which font takes over for characters that the main font lacks. Each test makes a font,
 * builds a TFontCascade on it and compares the name or face from CreateFallback with the expected
 * one. Faces of a program's own are made here with chosen characters and reach the font through
 * the cascade list in its descriptor. Two tests also ask QLFontCreateForCharacters, which must
 * settle on those faces too.
 */
#include <gtest/gtest.h>
#include <quillet/QLFont.h>

#include "fonts/fallback/TFontCascade.h"
#include "platform/plinth/PLUnicode.h"
#include "support/FontNames.h"
#include "support/Fonts.h"

namespace {

// Each character gets glyph 1, because the tests ask whether a face has a character and not what
// it looks like.
TPLRef<TBaseFont> FaceWith(std::initializer_list<char32_t> characters) {
  std::map<char32_t, uint16_t> glyphs;
  for (const char32_t character : characters) glyphs[character] = 1;
  return FixtureFace("Plain.ttf", {{Tag("cmap"), CharacterMapTable(glyphs)}});
}

// "NotoSans-Regular" with faces that a program wants in front of others.
TPLRef<QLFont> FontWithUserFonts(std::initializer_list<const TBaseFont*> faces) {
  auto list = PLMake<PLMutableArray>();
  // The order of the faces becomes the order of the list, which decides who is asked first.
  for (const TBaseFont* face : faces) list->append(TPLBase_NEW<QLFontDescriptor>(face).get());
  const auto attributes = PLDictionary::Make(
      {{kQLFontNameAttribute, PLSTR("NotoSans-Regular")}, {kQLFontCascadeListAttribute, list.get()}});
  const auto descriptor = TPLBase_NEW<QLFontDescriptor>(attributes.get());
  return PLAdopt(QLFontCreateWithFontDescriptor(descriptor, 20, nullptr));
}

TEST(FontCascade, ChoosesBetweenTextAndEmoji) {
  // The language sways the choice only under the default policy: ✈ with "en-u-em-emoji" gives the
  // emoji font, but with the text policy the same tag gives the symbols font. U+FFFF and U+E0001
  // in front must not hide the 漢 behind them.
  const struct {
    const char16_t* text;
    QLEmojiPolicy policy;
    const PLString* language;
    const char* font;
  } cases[] = {
      {u"漢", kQLEmojiPolicyDefault, nullptr, "NotoSansCJKsc-Regular"},
      {u"漢", kQLEmojiPolicyDefault, PLSTR("ja"), "NotoSansCJKjp-Regular"},
      {u"\uFFFF\U000E0001漢", kQLEmojiPolicyDefault, nullptr, "NotoSansCJKsc-Regular"},
      {u"😀", kQLEmojiPolicyDefault, nullptr, "KestrelColorEmoji"},
      {u"✈", kQLEmojiPolicyDefault, nullptr, "NotoSansSymbols2-Regular"},
      {u"✈", kQLEmojiPolicyEmoji, nullptr, "KestrelColorEmoji"},
      {u"✈", kQLEmojiPolicyDefault, PLSTR("en-u-em-emoji"), "KestrelColorEmoji"},
      {u"✈", kQLEmojiPolicyText, PLSTR("en-u-em-emoji"), "NotoSansSymbols2-Regular"},
      {u"ꦗ", kQLEmojiPolicyDefault, nullptr, "NotoSansJavanese-Regular"},
      {u"\uE000", kQLEmojiPolicyDefault, nullptr, "none"},
      {u"\uFFFF", kQLEmojiPolicyDefault, nullptr, "none"},
      {u"", kQLEmojiPolicyDefault, nullptr, "none"},
  };
  const DRAffineTransform slant{1, 0, 0.2, 1, 0, 0};
  const auto font = PLAdopt(QLFontCreateWithName(PLSTR("NotoSans-Regular"), 20, &slant));
  for (const auto& [text, policy, language, name] : cases) {
    TFontCascade cascade(font, language);
    const auto found = cascade.CreateFallback(font->object, text, policy);
    EXPECT_EQ(NameOf(found), name) << PLEncodeUTF8(text) << " " << policy << " " << Text(language);
    // A missing font passes here, as the name check has dealt with it. One that was found must
    // keep the size and slant of the main font.
    EXPECT_TRUE(!found || (found->object.GetSize() == 20 && QLFontGetMatrix(found) == slant));
  }
  QLFontSwapEmojiPolicy(kQLEmojiPolicyEmoji);
  TFontCascade cascade(font, nullptr);
  EXPECT_EQ(NameOf(cascade.CreateFallback(font->object, u"✈", kQLEmojiPolicyDefault)), "KestrelColorEmoji");
  // The policy is tied to no font, so it is put back for the tests that follow.
  QLFontSwapEmojiPolicy(kQLEmojiPolicyDefault);
}

TEST(FontCascade, GivesTheSameFontForAllCharactersOfAFace) {
  const auto font = PLAdopt(QLFontCreateWithName(PLSTR("NotoSans-Regular"), 20, nullptr));
  TFontCascade cascade(font, nullptr);
  const auto find = [&](const char16_t* text) {
    return cascade.CreateFallback(font->object, text, kQLEmojiPolicyDefault);
  };
  // Both references are still held while the pointers are compared, so equal addresses mean one
  // shared object.
  for (const auto& [one, other] : {std::pair(u"漢", u"字"), {u"ꦗ", u"ꦮ"}, {u"😀", u"🏠"}})
    EXPECT_EQ(find(one).get(), find(other).get()) << PLEncodeUTF8(one);
  EXPECT_TRUE(QLFontIsTailguard(cascade.InitTailguard()));
  EXPECT_EQ(cascade.InitTailguard(), cascade.InitTailguard());
}

TEST(FontCascade, AsksTheFontsOfTheProgramFirst) {
  // Passes for the emoji font although it has just the characters of the copied face.
  struct EmojiFaceOf : TBaseFont {
    explicit EmojiFaceOf(const TBaseFont& face) : TBaseFont(face) {}
    bool IsKestrelColorEmoji() const override { return true; }
    void destroy() const override { delete this; }
  };
  const auto emoji = PLMake<EmojiFaceOf>(*FaceWith({u'✈', u'漢'}));
  const auto own = FaceWith({u'漢', 0xE000});
  const auto font = FontWithUserFonts({emoji.get(), own.get()});
  TFontCascade cascade(font, nullptr);
  const auto faceFor = [&](const char16_t* text, QLEmojiPolicy policy) {
    const auto found = cascade.CreateFallback(font->object, text, policy);
    return found ? found->object.GetBaseFont() : nullptr;
  };
  EXPECT_EQ(faceFor(u"\uE000", kQLEmojiPolicyDefault), own.get());
  // The emoji face comes first in the list and has 漢, but the text policy passes over it.
  EXPECT_EQ(faceFor(u"漢", kQLEmojiPolicyText), own.get());
  // The other face lacks ✈, so the search goes on to the fonts of the system.
  EXPECT_EQ(Text(faceFor(u"✈", kQLEmojiPolicyText)->GetPostScriptName()), "NotoSansSymbols2-Regular");

  PLIndex covered;
  const auto standIn = PLAdopt(QLFontCreateForCharacters(font, u"漢\uE000a", 3, &covered));
  EXPECT_EQ(standIn->object.GetBaseFont(), emoji.get());
  // U+E000 is only in the other face, so what the emoji face covers ends after 漢.
  EXPECT_EQ(covered, 1);
  const auto forPrivateUse = PLAdopt(QLFontCreateForCharacters(font, u"\uE000a", 2, &covered));
  EXPECT_EQ(forPrivateUse->object.GetBaseFont(), own.get());

  const auto colored = FixtureFace("Colored.ttf", {{Tag("cmap"), CharacterMapTable({{U'😀', 1}})}});
  const auto withEmoji = FontWithUserFonts({colored.get()});
  // A face of the program wins over the system's emoji font even if it is not an emoji font
  // itself.
  const auto smile = TFontCascade(withEmoji, nullptr).CreateFallback(withEmoji->object, u"😀", {});
  EXPECT_EQ(smile->object.GetBaseFont(), colored.get());
}

// A font that is put together of several is searched through.
TEST(FontCascade, FindsTheFaceWithinAComposedFont) {
  // Its own characters are those of the Latin face, so 漢 has to come from a component.
  struct ComposedFace : TBaseFont {
    ComposedFace(const TBaseFont& face, TPLRef<PLArray> components)
        : TBaseFont(face), fComponents(std::move(components)) {}
    uint32_t GetType() const override { return Tag("TSFD"); }
    TPLRef<PLArray> CopyCascadeList() const override { return fComponents; }
    void destroy() const override { delete this; }
    const TPLRef<PLArray> fComponents;
  };
  const auto latin = FaceWith({u'a'}), han = FaceWith({u'漢', u'字'});
  const auto components = PLArray::Make(
      {TPLBase_NEW<QLFontDescriptor>(latin.get()).get(), TPLBase_NEW<QLFontDescriptor>(han.get()).get()});
  const auto composed = PLMake<ComposedFace>(*latin, components);
  const auto font = FontWithUserFonts({composed.get()});

  TFontCascade cascade(font, nullptr);
  const auto laidOut = cascade.CreateFallback(font->object, u"漢", kQLEmojiPolicyDefault);
  EXPECT_EQ(laidOut->object.GetBaseFont(), han.get());
  const auto standIn = PLAdopt(QLFontCreateForCharacters(font, u"漢字", 2, nullptr));
  EXPECT_EQ(standIn->object.GetBaseFont(), han.get());
  PLRange range;
  const auto forRange = PLAdopt(QLFontCreateForCharacterRange(font, u"ж漢字ж", 4, &range));
  EXPECT_EQ(forRange->object.GetBaseFont(), han.get());
  // The ж at index 0 and at index 3 are left out, so the range starts at 1 and is 2 long.
  EXPECT_EQ(range, (PLRange{1, 2}));
}

}  // namespace
