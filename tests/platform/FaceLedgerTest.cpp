/*
 * Checks how fonts are found, registered, switched off and reported, largely through the XT
 * functions and in a few tests through Registry, FontListFile and Face directly. A test puts fonts
 * in place by pointing the registry at a folder or by registering files, then looks them up by
 * name, character or property and compares the PostScript names that NameIn reads from the
 * resulting URLs. The registry is shared by the whole process, and some of its scopes by other
 * processes too, so the fixture's destructor undoes the common changes, while tests that go beyond
 * these have to clean up themselves.
 */
#include <gmock/gmock.h>
#include <signal.h>
#include <sys/time.h>
#include <unistd.h>

#include <atomic>
#include <filesystem>
#include <fstream>
#include <random>
#include <sstream>
#include <thread>

#include "platform/faceledger/FaceLedger.h"
#include "platform/faceledger/FontFileReader.h"
#include "platform/faceledger/FontList.h"
#include "platform/faceledger/FontProperties.h"
#include "platform/faceledger/Registry.h"
#include "platform/plinth/PLCharacterSet.h"
#include "platform/plinth/PLNumber.h"
#include "platform/plinth/PLPreferences.h"
#include "platform/plinth/PLPropertyList.h"
#include "platform/system/Files.h"
#include "platform/tracery/DRFont.h"
#include "support/FileDescriptors.h"
#include "support/Fonts.h"
#include "support/NameTable.h"
#include "support/Objects.h"
#include "support/PatchedTable.h"
#include "support/Processes.h"
#include "support/SfntFile.h"

namespace {

using testing::ElementsAre;
namespace fs = std::filesystem;

// A missing URL becomes the word "none", so a failed lookup can be compared and printed like any
// other result.
std::string NameIn(const PLURL* url) { return url ? FontLocationOf(url).postScriptName : "none"; }

// A null array gives an empty list. The order of the URLs is kept, which the tests with
// ElementsAre rely on.
std::vector<std::string> NamesIn(const PLArray* urls) {
  std::vector<std::string> names;
  for (PLIndex i = 0; urls && i < urls->count(); ++i) names.push_back(NameIn(urls->at<PLURL>(i)));
  return names;
}

// Without options a full name will do as well as a PostScript name, in any case, and fonts that
// are switched off are not found.
std::string Found(std::string_view name) { return NameIn(XTCopyFontWithName(String(name), kXTScopeAll, 0)); }

std::string Fixture(const char* name) { return std::string(TEST_FONTS "/") + name; }

// These URLs name a file and no face in it, so they stand for all its faces: for Variable.ttf,
// that is three instances.
TPLRef<PLArray> URLs(std::initializer_list<std::string> paths) {
  auto urls = PLMake<PLMutableArray>();
  for (const std::string& path : paths) urls->append(PLURL::MakeWithPath(path));
  return urls;
}

// A folder of the test's own, in which it may damage fonts.
class Folder {
 public:
  Folder() {
    // This has to be a writable array, because mkdtemp puts the real name in place of the X's. The
    // member keeps a copy, since the array ends with the constructor.
    char path[] = "/tmp/quillet-fonts-XXXXXX";
    fPath = mkdtemp(path);
  }
  // A folder declared in a test goes before the fixture's destructor runs, so for a moment the
  // registry may still refer to files that no longer exist.
  ~Folder() { fs::remove_all(fPath); }
  // Copying throws if the name is taken, so a test that wants another font at the same path has to
  // remove the old file first.
  std::string copy(const char* fixture, const char* name) const {
    fs::copy_file(Fixture(fixture), fPath + '/' + name);
    return fPath + '/' + name;
  }
  // Replaces a file of that name. The stream is a temporary that is closed at the end of its
  // statement, so the text is complete on disk before the path is handed out. Zero bytes in the
  // text are kept.
  std::string write(const char* name, std::string_view text) const {
    std::ofstream(fPath + '/' + name) << text;
    return fPath + '/' + name;
  }
  const std::string& path() const { return fPath; }

 private:
  std::string fPath;
};

// A Type 1 font with a box for "A". Its second part is encrypted, as the format wants it.
std::string Type1Font(const std::string& name) {
  std::string glyph = "\x8B\xF8\x88\x0D";       // 0 500 hsbw
  glyph += "\xF8\x88\x06\xF8\x88\x07\x09\x0E";  // 500 hlineto 500 vlineto closepath endchar
  // RD reads exactly as many bytes as the number before it says, starting after one space. The
  // glyph has 4 + 8 = 12 bytes, which gives " 12 RD ". Both .notdef and A use this same entry.
  const std::string code = " " + std::to_string(glyph.size()) + " RD " + glyph + " ND\n";
  // Readers drop the first four bytes after decryption, hence the zeros in front. A lenIV of -1
  // says that the glyph programs have no encryption of their own, so only the outer layer is
  // needed.
  const std::string secret =
      "0000dup /Private 5 dict dup begin /RD {string currentfile exch readstring pop} def /ND {def} def "
      "/lenIV -1 def 2 index /CharStrings 2 dict dup begin\n/.notdef" +
      code + "/A" + code + "end end put put mark currentfile closefile\n";
  std::string font =
      "%!PS-AdobeFont-1.0: Tiny\n11 dict begin /FontInfo 1 dict dup begin /FamilyName (Tiny) def end def\n"
      "/FontName /" +
      name +
      " def /FontType 1 def /PaintType 0 def /FontMatrix [0.001 0 0 0.001 0 0] def\n"
      "/Encoding StandardEncoding def /FontBBox {0 0 500 500} def currentdict end\ncurrentfile eexec\n";
  // The shift binds tighter than the exclusive or, so the high byte of the key is applied: the
  // first '0' is 0x30 ^ 0xD9 = 0xE9. As this is no hexadecimal digit, readers take the part as
  // binary. Each encrypted byte goes into the next key, so the order matters.
  for (uint16_t key = 55665; const char plain : secret) {
    font += char(plain ^ key >> 8);
    // The cast is needed where char is signed: 0xE9 would otherwise enter the sum as -23 and not
    // as 233, and all later bytes would decrypt wrongly.
    key = uint16_t((uint8_t(font.back()) + key) * 52845 + 22719);
  }
  return font;
}

class FaceLedger : public testing::Test {
 protected:
  // Runs after each test, whether or not it registered anything, so failures to unregister are
  // ignored. The user scope and files in a Folder are not covered; tests that register those take
  // them back themselves.
  ~FaceLedger() override {
    XTSetFontFolders({});
    for (uint32_t scope : {kXTScopeProcess, kXTScopeSession}) {
      XTUnregisterFonts(URLs({Fixture("Plain.ttf"), Fixture("Variable.ttf"), Fixture("Collection.ttc")}),
                        scope, nullptr);
    }
  }
};

// Goes full circle for each listed font: from URL to font, back to the same URL, then from the
// PostScript name to the URL again. A URL must lead to exactly one font, so that of an instance
// has to say which one it means. A failed ASSERT leaves only this helper, not the test that called
// it.
void ExpectEveryFontIsFoundByItsName() {
  const auto urls = XTCopyAvailableFontURLs(kXTScopeAll, 0);
  ASSERT_GT(urls->count(), 0);
  for (PLTypeRef element : *urls) {
    const auto* url = PLCast<PLURL>(element);
    const auto fonts = DRFontCreateFontsWithURL(url);
    ASSERT_EQ(fonts.size(), 1u) << Text(url);
    EXPECT_EQ(Text(fonts[0]->url), Text(url));
    const auto* name = fonts[0]->postScriptName.get();
    // Full names are ruled out here, so a font can't pass because its name happens to be the full
    // name of another.
    EXPECT_EQ(NameIn(XTCopyFontWithName(name, kXTScopeAll, kXTPostScriptNameOnly)), Text(name));
  }
}

TEST_F(FaceLedger, FindsEveryInstalledFontByItsName) { ExpectEveryFontIsFoundByItsName(); }

TEST_F(FaceLedger, FindsNamedInstancesByTheNamesThatTheirFontGivesThem) {
  XTSetFontFolders({TEST_FONTS});
  ExpectEveryFontIsFoundByItsName();
  for (const char* name :
       {"Variable-Regular", "Variable-Bold", "Variable-LightSlanted", "Unnamed-Bold", "Plain-Bold"}) {
    EXPECT_EQ(Found(name), name);
  }
  // Case makes no difference, and the full name with its space leads to the same instance, but
  // only as long as PostScript names are not demanded.
  EXPECT_EQ(Found("variable-bold"), "Variable-Bold");
  EXPECT_EQ(Found("Variable Bold"), "Variable-Bold");
  EXPECT_EQ(XTCopyFontWithName(PLSTR("Variable Bold"), kXTScopeAll, kXTPostScriptNameOnly), nullptr);
  EXPECT_EQ(XTCopyFontWithName(PLSTR("Variable"), kXTScopeAll, 0), nullptr)
      << "families are no names of fonts";

  // A family, which is refused as the name of a font, works as a property and gives all its
  // instances, sorted by name.
  const auto request = PLDictionary::Make({{kXTFontPropertyFamilyName, PLSTR("Variable")}});
  EXPECT_THAT(NamesIn(XTCopyFontsWithProperties(request, kXTScopeAll, 0)),
              ElementsAre("Variable-Bold", "Variable-LightSlanted", "Variable-Regular"));
}

// Four files claim the name Plain-Regular, and one face may remain. The expected winner is third
// of four by file name, so taking simply the first or the last file would fail here.
TEST_F(FaceLedger, KeepsTheNewestTrueTypeFaceForAName) {
  const Folder folder;
  folder.write("a.pfb", Type1Font("Plain-Regular"));
  folder.copy("Plain.ttf", "b.ttf");
  // The patched head table is all that sets c.ttf apart from its neighbours b.ttf and d.ttf, so
  // the choice between them can rest on nothing else.
  const std::string revised = PatchedTable("Plain.ttf", Tag("head"), {{5, 9}});
  const std::string kept =
      folder.write("c.ttf", StringOf(FontWithTables("Plain.ttf", {{Tag("head"), revised}})));
  folder.copy("Plain.ttf", "d.ttf");
  XTSetFontFolders({folder.path()});
  EXPECT_THAT(NamesIn(XTCopyAvailableFontURLs(kXTScopeAll, 0)), ElementsAre("Plain-Regular"));
  EXPECT_THAT(Text(XTCopyFontWithName(PLSTR("Plain-Regular"), kXTScopeAll, 0)), testing::HasSubstr(kept));
}

TEST_F(FaceLedger, TakesFromAVariableFontWhatItsStaticFilesLack) {
  const Folder folder;
  // Makes a static file from the variable one: with an empty fvar it has no axes, and the new name
  // table gives it the family, the style and a PostScript name such as Variable-Bold, the same as
  // that of the instance.
  const auto writeStatic = [&](const char* file, const char16_t* style) {
    const std::u16string name = std::u16string(u"Variable-") + style;
    const auto names = NameTable({{kEnglish, 1, u"Variable"}, {kEnglish, 2, style}, {kEnglish, 6, name}});
    return folder.write(file,
                        StringOf(FontWithTables("Variable.ttf", {{Tag("fvar"), ""}, {Tag("name"), names}})));
  };
  // The variable font comes first by file name, and still the static files must win for the names
  // they have.
  const std::string all = folder.copy("Variable.ttf", "a.ttf");
  const std::string regular = writeStatic("b.ttf", u"Regular"), bold = writeStatic("c.ttf", u"Bold");
  XTSetFontFolders({folder.path()});
  EXPECT_THAT(NamesIn(XTCopyAvailableFontURLs(kXTScopeAll, 0)),
              ElementsAre("Variable-Bold", "Variable-LightSlanted", "Variable-Regular"));
  // Regular has to come from b.ttf and Bold from c.ttf; only LightSlanted, which no static file
  // offers, is left for a.ttf. The first pair is spelled out because it gives the list its type.
  for (const auto& [name, file] :
       {std::pair("Variable-Regular", regular), {"Variable-Bold", bold}, {"Variable-LightSlanted", all}})
    EXPECT_EQ(FontLocationOf(XTCopyFontWithName(String(name), kXTScopeAll, 0)).file, file) << name;
  EXPECT_THAT(NamesIn(XTCopyFontsWithProperties(
                  PLDictionary::Make({{kXTFontPropertyURL, PLURL::MakeWithPath(regular)}}), kXTScopeAll, 0)),
              ElementsAre("Variable-Regular"));
}

// Their glyphs are not drawn, so text in them would vanish.
TEST_F(FaceLedger, LeavesOutBitmapFonts) {
  // The folders that are set take the place of the usual ones, so this bitmap font is the only
  // candidate, and an empty result shows that it was passed over.
  const Folder folder;
  folder.copy("Pixels.bdf", "pixels.bdf");
  XTSetFontFolders({folder.path()});
  EXPECT_EQ(XTCopyAvailableFontURLs(kXTScopeAll, 0)->count(), 0);
  EXPECT_EQ(XTCopyFontForCharacter(U'A', kXTScopeAll, 0), nullptr);
}

TEST_F(FaceLedger, ListsFamiliesSortedAndOnce) {
  const auto names = XTCopyAvailableFamilyNames(kXTScopeAll, 0);
  ASSERT_GT(names->count(), 1);
  for (PLIndex i = 1; i < names->count(); ++i) {
    // Less than, not less or equal: a family listed twice would compare as 0 and fail, so one
    // comparison of neighbours proves both the order and that there are no duplicates.
    EXPECT_LT(PLStringCompare(names->at<PLString>(i - 1), names->at<PLString>(i), kFamilyNameOrder), 0);
  }
}

TEST_F(FaceLedger, NamesFamiliesInTheLanguagesAskedFor) {
  XTSetFontFolders({TEST_FONTS});
  const auto url = XTCopyFontWithName(PLSTR("Plain-Regular"), kXTScopeAll, 0);
  // A region falls back on its language, as de-CH does on de, and zh-HK on the traditional script.
  // Simplified Chinese must not get the traditional name, however; like French, which the font
  // lacks, it gets the English one.
  const struct {
    const char *wanted, *name, *language;
  } cases[] = {
      {"ja", "プレーン", "ja"},    {"zh-Hant", "簡明", "zh-Hant"}, {"zh-HK", "簡明", "zh-Hant"},
      {"de-CH", "Schlicht", "de"}, {"zh-Hans", "Plain", "en"},     {"fr", "Plain", "en"},
  };
  for (const auto& [wanted, name, language] : cases) {
    const auto names = XTCopyLocalizedNameForFonts(kXTFontPropertyFamilyName, PLArray::Make({url}),
                                                   PLArray::Make({String(wanted)}), kXTScopeAll);
    EXPECT_EQ(Text(names->value<PLString>(url)), name) << wanted;
    // The result maps each URL to its name and has one further key, under which a second
    // dictionary maps the same URLs to the language that was found.
    const auto* languages = names->value<PLDictionary>(kXTFontPropertyForFontsLanguageMap);
    EXPECT_EQ(Text(languages->value<PLString>(url)), language) << wanted;
  }
  // A family with a German name appears under that name only, so Plain is gone. Variable has none
  // and stays in the list as it is.
  const auto families = XTCopyFamilyNamesForLanguage(PLSTR("de"), kXTScopeAll, 0);
  EXPECT_TRUE(families->contains(PLSTR("Schlicht")));
  EXPECT_TRUE(families->contains(PLSTR("Variable")));
  EXPECT_FALSE(families->contains(PLSTR("Plain")));
}

TEST_F(FaceLedger, FindsAFontForACharacter) {
  // The emoji is asked for twice: without options it goes to the colour font, and with kXTForText
  // to a font for text. The last case is the highest code point there is, which no font covers, so
  // the answer is null.
  const struct {
    char32_t character;
    uint32_t options;
    const char* name;
  } cases[] = {
      {U'A', 0, "NotoSans-Regular"},           {U'漢', 0, "NotoSansCJKjp-Regular"},
      {U'ह', 0, "NotoSansDevanagari-Regular"}, {U'😀', 0, "KestrelColorEmoji"},
      {U'😀', kXTForText, "DejaVuSans"},        {0x10FFFF, 0, "none"},
  };
  for (const auto& [character, options, name] : cases) {
    // The character is printed as a number, since C++20 has no output of char32_t to a narrow
    // stream.
    EXPECT_EQ(NameIn(XTCopyFontForCharacter(character, kXTScopeAll, options)), name) << uint32_t(character);
  }
}

TEST_F(FaceLedger, KnowsTheColorEmojiFontByItsAliases) {
  // A font opened under one of these names must go on reporting that very name, in its URL, its
  // PostScript name and its properties; otherwise a program that stores the name would get the
  // other one back.
  for (const char* name : {"KestrelColorEmoji", ".KestrelColorEmojiUI"}) {
    const auto url = XTCopyFontWithName(String(name), kXTScopeAll, kXTPostScriptNameOnly);
    ASSERT_TRUE(url) << name;
    const auto fonts = DRFontCreateFontsWithURL(url);
    ASSERT_EQ(fonts.size(), 1u);
    EXPECT_EQ(Text(fonts[0]->url), Text(url));
    EXPECT_EQ(Text(DRFontCreateWithPathAndName(url->path(), String(name))->postScriptName), name);
    const auto properties =
        XTCopyPropertiesForFont(url, PLSet::Make({kXTFontPropertyFlags, kXTFontPropertyName}), kXTScopeAll);
    EXPECT_EQ(Text(properties->value<PLString>(kXTFontPropertyName)), name);
    EXPECT_TRUE(*PLIntegerOf(properties->value(kXTFontPropertyFlags)) & kXTFontFromMaker);
  }
}

TEST_F(FaceLedger, PassesOverEmojiThatAreNotDrawn) {
  TableWriter layers;  // version 1, without any glyph; FreeType wants something behind the count
  layers.u16({1, 0}).u32(0).u32(0).u16({0}).offset32(TableWriter().u32(0).u32(0)).u32(0).u32(0).u32(0).u32(0);
  // The character map leads the emoji to glyph 1, for which the COLR table has nothing to draw.
  // Whether the font is any good for emoji therefore depends on its SVG table alone.
  std::map<uint32_t, std::string> tables{{Tag("cmap"), CharacterMapTable({{U'😀', 1}})},
                                         {Tag("COLR"), BytesOf(layers)}};
  // The round with SVG has to come first, as the second one empties the table in the same map. The
  // font is listed in both rounds, but only in the first may it serve as the emoji font.
  for (const bool hasSVG : {true, false}) {
    if (!hasSVG) tables[Tag("SVG ")] = "";
    // Each round has a folder of its own, so the second font has a new path and can't be mistaken
    // for the first.
    const Folder folder;
    const auto font = FontWithTables("Colored.ttf", tables);
    folder.write("emoji.ttf", {reinterpret_cast<const char*>(font.data()), font.size()});
    XTSetFontFolders({folder.path()});
    EXPECT_EQ(XTCopyAvailableFontURLs(kXTScopeAll, 0)->count(), 1);
    EXPECT_EQ(Found("KestrelColorEmoji"), hasSVG ? "KestrelColorEmoji" : "none");
    EXPECT_EQ(NameIn(XTCopyFontForCharacter(U'😀', kXTScopeAll, 0)), hasSVG ? "KestrelColorEmoji" : "none");
  }
}

// Registers the files and gives the code of each failure, in order.
std::vector<PLIndex> Register(const PLArray* urls, uint32_t scope = kXTScopeProcess) {
  std::vector<XTFailure> failures;
  const bool isDone = XTRegisterFonts(urls, scope, &failures);
  // The return value has to agree with the list: true if nothing failed, false even if only one of
  // several files did.
  EXPECT_EQ(isDone, failures.empty());
  std::vector<PLIndex> codes;
  for (const XTFailure& failure : failures) {
    EXPECT_TRUE(PLEqual(failure.error->domain(), kXTErrorDomain));
    codes.push_back(failure.error->code());
  }
  return codes;
}

// The counterpart of Register. An empty list means that everything was taken back, so tests state
// success as ElementsAre() without arguments.
std::vector<PLIndex> Unregister(const PLArray* urls, uint32_t scope = kXTScopeProcess) {
  std::vector<XTFailure> failures;
  const bool isDone = XTUnregisterFonts(urls, scope, &failures);
  EXPECT_EQ(isDone, failures.empty());
  std::vector<PLIndex> codes;
  for (const XTFailure& failure : failures) codes.push_back(failure.error->code());
  return codes;
}

TEST_F(FaceLedger, RefusesWhatIsNoSoundFontFile) {
  const Folder folder;
  const std::string cut = folder.copy("Plain.ttf", "cut.ttf");
  fs::resize_file(cut, fs::file_size(cut) / 2);
  // Losing the last 200 bytes harms only the second face, yet the file as a whole has to be
  // refused, although its first face could still be read.
  const std::string half = folder.copy("Collection.ttc", "half.ttc");  // its second face is damaged
  fs::resize_file(half, fs::file_size(half) - 200);

  // Missing files give 101, what is not recognised as a supported font gives 103, even a folder,
  // and what begins like a font but can't be read gives 104. Four bytes of a TrueType header are
  // enough to get from 103 to 104.
  const struct {
    std::string path;
    PLIndex code;
  } cases[] = {
      {folder.path() + "/missing.ttf", 101},
      {folder.path(), 103},
      {folder.write("empty.ttf", ""), 103},
      {folder.write("letter.ttf", "Dear reader"), 103},
      {folder.write("web.woff2", "wOF2 and so on"), 103},
      {Fixture("Pixels.bdf"), 103},
      {folder.write("start.ttf", std::string("\0\1\0\0", 4)), 104},
      {cut, 104},
      {half, 104},
  };
  for (const auto& [path, code] : cases) {
    EXPECT_THAT(Register(URLs({path})), ElementsAre(code)) << path;
    EXPECT_EQ(XTGetScopeForFont(PLURL::MakeWithPath(path)), 0u) << path;
  }
  const std::string secret = folder.copy("Plain.ttf", "secret.ttf");
  fs::permissions(secret, fs::perms::none);
  const uid_t user = geteuid();
  // Only the effective user changes, so the superuser can switch back. That has to happen before
  // the folder goes, as another user could not delete its files.
  ASSERT_EQ(seteuid(user == 0 ? 65534 : user), 0);  // the superuser may read everything
  EXPECT_THAT(Register(URLs({secret})), ElementsAre(102));
  ASSERT_EQ(seteuid(user), 0);
  // Several of the refused files were copies of this font; none of them may have left its name
  // behind.
  EXPECT_EQ(Found("Plain-Regular"), "none");
}

TEST_F(FaceLedger, TakesDamagedFilesWholeOrNotAtAll) {
  const Folder folder;
  std::ifstream file(Fixture("Collection.ttc"), std::ios::binary);
  const std::string sound{std::istreambuf_iterator<char>(file), {}};
  std::mt19937 random(1);
  int refused = 0;
  for (int i = 0; i < 200; ++i) {
    std::string damaged = sound;
    // The damage stays within the first 2000 bytes, where the file's header stands, so that it
    // often hits what the reader depends on and not just outlines.
    for (int j = 0; j < 10; ++j) damaged[random() % std::min<size_t>(damaged.size(), 2000)] = char(random());
    // The file is written anew under the same path in each round, so an answer remembered for that
    // path would be wrong in the next.
    const auto urls = URLs({folder.write("damaged.ttc", damaged)});
    const bool isTaken = XTRegisterFonts(urls, kXTScopeProcess, nullptr);
    const auto request = PLDictionary::Make({{kXTFontPropertyURL, urls->at(0)}});
    // The collection has two faces, so the answer must be 2 or 0; a 1 would mean that half a file
    // was taken.
    EXPECT_EQ(NamesIn(XTCopyFontsWithProperties(request, kXTScopeAll, 0)).size(), isTaken ? 2u : 0u) << i;
    XTUnregisterFonts(urls, kXTScopeProcess, nullptr);
    refused += !isTaken;
  }
  // If all files were refused, or none, the loop would have tried only one of the two outcomes and
  // proved little.
  EXPECT_GT(refused, 0);
  EXPECT_LT(refused, 200);
}

TEST_F(FaceLedger, TellsWhyFontsCannotBeRegisteredOrTakenBack) {
  const Folder folder;
  const auto plain = URLs({Fixture("Plain.ttf")});
  // Scope 0 names no place to register in, so the call has to fail. The next line, with 201 for a
  // font that is not registered, confirms that nothing was added.
  EXPECT_FALSE(XTRegisterFonts(plain, 0, nullptr));
  EXPECT_THAT(Unregister(plain), ElementsAre(201));
  EXPECT_THAT(Register(plain), ElementsAre());
  EXPECT_THAT(Register(plain), ElementsAre(105));
  EXPECT_THAT(Register(plain, kXTScopeSession), ElementsAre()) << "another scope";
  // The scopes are bits, and a font registered in two of them reports both.
  EXPECT_EQ(XTGetScopeForFont(plain->at<PLURL>(0)), kXTScopeProcess | kXTScopeSession);

  // What fails does not keep the others out.
  const std::string copy = folder.copy("Plain.ttf", "copy.ttf");
  // The copy has another path but the PostScript name of a font that is already registered, which
  // gives 305. Variable.ttf from the same call gets in all the same.
  EXPECT_THAT(Register(URLs({copy, Fixture("Variable.ttf")})), ElementsAre(305));
  EXPECT_EQ(Found("Variable-Bold"), "Variable-Bold");

  EXPECT_THAT(Unregister(plain), ElementsAre());
  // The session still holds the font after the process has let it go, so the name disappears only
  // with the last scope.
  EXPECT_EQ(Found("Plain-Regular"), "Plain-Regular");
  EXPECT_THAT(Unregister(plain, kXTScopeSession), ElementsAre());
  EXPECT_EQ(Found("Plain-Regular"), "none");

  // Installed fonts count as present in the user scope, so registering one there gives 105. They
  // can't be taken back either: 203 in their own scope, and 201 in that of the process, where they
  // are not registered.
  const auto installed = XTCopyFontWithName(PLSTR("DejaVuSans"), kXTScopeAll, 0);
  EXPECT_THAT(Register(PLArray::Make({installed}), kXTScopeUser), ElementsAre(105));
  EXPECT_THAT(Unregister(PLArray::Make({installed}), kXTScopeUser), ElementsAre(203));
  EXPECT_THAT(Unregister(PLArray::Make({installed})), ElementsAre(201));
}

TEST_F(FaceLedger, RegistersSingleFacesOfAFile) {
  const auto faces = DRFontCreateFontsWithURL(PLURL::MakeWithPath(Fixture("Collection.ttc")));
  ASSERT_EQ(faces.size(), 2u);
  const auto regular = PLArray::Make({faces[0]->url}), bold = PLArray::Make({faces[1]->url});
  // The second face goes in first and alone, so finding Plain-Bold but not Plain-Regular shows
  // that the URL of a face does not pull in its whole file.
  EXPECT_THAT(Register(bold), ElementsAre());
  EXPECT_EQ(Found("Plain-Bold"), "Plain-Bold");
  EXPECT_EQ(Found("Plain-Regular"), "none");
  EXPECT_THAT(Register(regular), ElementsAre());
  EXPECT_THAT(Unregister(bold), ElementsAre());
  EXPECT_EQ(Found("Plain-Bold"), "none");
  EXPECT_EQ(Found("Plain-Regular"), "Plain-Regular");
}

TEST_F(FaceLedger, RegistersType1Fonts) {
  const Folder folder;
  const auto urls = URLs({folder.write("tiny.pfb", Type1Font("Tiny"))});
  EXPECT_THAT(Register(urls), ElementsAre());
  EXPECT_EQ(Found("Tiny"), "Tiny");
  const auto fonts = DRFontCreateFontsWithURL(XTCopyFontWithName(PLSTR("Tiny"), kXTScopeAll, 0));
  ASSERT_EQ(fonts.size(), 1u);
  uint16_t glyph = 0;
  // A count of 1 says that "A" has a glyph, so the encrypted part of the font has been read, where
  // the glyphs are defined.
  EXPECT_EQ(FRFontGetGlyphsForCharacters(fonts[0]->parserFont, u"A", &glyph, 1), 1);
  // The fixture's destructor does not know this file, so it has to be taken back here.
  EXPECT_THAT(Unregister(urls), ElementsAre());
}

TEST_F(FaceLedger, KeepsRegistrationsOfTheUserForOtherProcesses) {
  const Folder folder;
  const std::string font = folder.copy("Variable.ttf", "font.ttf");
  // Each call is given a new Registry, which knows only what has been stored, as a new process
  // would. The cast is needed because a temporary binds to a const reference while table() is not
  // const. The name is compared again, since a face may also be found under another of its names.
  const auto find = [](const Registry& registry, std::string_view name) {
    const auto table = const_cast<Registry&>(registry).table();
    const KnownFace* known = table->named(name, {});
    return known ? known->face->postScriptName() == name : false;
  };
  EXPECT_THAT(Register(URLs({font}), kXTScopeUser), ElementsAre());
  EXPECT_TRUE(find(Registry(), "Variable-Bold"));

  // The registration belongs to the path, but the stored faces must not outlive the file they came
  // from: the new font at this path is found and the old one is not.
  fs::remove(font);
  folder.copy("Plain.ttf", "font.ttf");
  EXPECT_FALSE(find(Registry(), "Variable-Bold")) << "the file is another one now";
  EXPECT_TRUE(find(Registry(), "Plain-Regular"));

  fs::remove(font);
  EXPECT_FALSE(find(Registry(), "Plain-Regular"));
  EXPECT_THAT(Unregister(URLs({font}), kXTScopeUser), ElementsAre()) << "also when the file has gone";
  // The file is put back only to show that the registration has really gone, and that the font was
  // not just hidden while its file was missing.
  folder.copy("Plain.ttf", "font.ttf");
  EXPECT_FALSE(find(Registry(), "Plain-Regular"));
}

TEST_F(FaceLedger, ReadsDamagedListsOfFonts) {
  const Folder folder;
  const FontListFile file(folder.path() + "/fonts.plist");
  FontList list;
  const std::string font = Fixture("Variable.ttf");
  // The function changes the list it is given and returns true to have it stored. One real entry
  // is needed, so that the damage below has something to hit.
  ASSERT_TRUE(file.update(list, [&](FontList& changed) {
    changed.files[font] = {ReadFontFile(font).faces, {""}, FileVersion(font)};
    return true;
  }));
  // Reads into an empty list each time, so entries left from an earlier reading can't hide a
  // failure.
  const auto read = [&] {
    FontList stored;
    file.refresh(stored);
    return stored;
  };
  ASSERT_TRUE(read().files.at(font).source);

  std::ifstream stream(folder.path() + "/fonts.plist");
  const std::string sound{std::istreambuf_iterator<char>(stream), {}};
  std::mt19937 random(1);
  for (int i = 0; i < 300; ++i) {
    std::string damaged = sound;
    // Only the printable characters from 32 to 126 are put in, so the file remains text and more
    // of the damage gets past the first stage of reading.
    for (int j = 0; j < 5; ++j) damaged[random() % damaged.size()] = char(' ' + random() % 95);
    folder.write("fonts.plist", damaged);
    for (const auto& [path, registered] : read().files) {
      // An entry may have lost its source, but a source without faces must not come through.
      EXPECT_TRUE(!registered.source || !registered.source->faces().empty());
    }
  }

  // What cannot be read is never overwritten.
  std::string wrong = sound;
  // The first of the three files is whole but has a wrong key, the second is cut in half and the
  // third is empty. Each time the update has to fail, leave the file byte for byte as it was, and
  // keep the entry that is in memory.
  wrong[wrong.find("Disabled")] = 'X';
  for (const std::string& damaged : {wrong, sound.substr(0, sound.size() / 2), std::string()}) {
    folder.write("fonts.plist", damaged);
    EXPECT_FALSE(file.update(list, [](FontList&) { return true; }));
    std::stringstream kept;
    kept << std::ifstream(folder.path() + "/fonts.plist").rdbuf();
    EXPECT_EQ(kept.str(), damaged);
    EXPECT_TRUE(list.files.contains(font));
  }
}

TEST_F(FaceLedger, TakesOverWhatOtherProcessesRegister) {
  const auto urls = URLs({Fixture("Plain.ttf")});
  // This lookup makes the process form its own picture of the fonts before the other one changes
  // them.
  EXPECT_EQ(Found("Plain-Regular"), "none");
  ASSERT_TRUE(InAnotherProcess([&] { return XTRegisterFonts(urls, kXTScopeSession, nullptr); }));
  // The 105 shows that registering looks at the current state of the session first. Afterwards the
  // font is found without an explicit refresh, whereas its removal below is checked after one.
  EXPECT_THAT(Register(urls, kXTScopeSession), ElementsAre(105));
  EXPECT_EQ(Found("Plain-Regular"), "Plain-Regular");
  ASSERT_TRUE(InAnotherProcess([&] { return XTUnregisterFonts(urls, kXTScopeSession, nullptr); }));
  XTRefreshFonts();
  EXPECT_EQ(Found("Plain-Regular"), "none");
}

// Signals interrupt whoever waits for the other.
TEST_F(FaceLedger, LosesNothingOfWhatTwoProcessesChangeAtOnce) {
  const auto urls = XTCopyAvailableFontURLs(kXTScopeAll, 0);
  const PLIndex count = std::min<PLIndex>(urls->count(), 60);
  // One process takes the even and the other the odd places, so they never touch the same font but
  // do write the same list. With 60 fonts each adds 30, and a lost update would leave fewer than
  // 60 disabled.
  const auto disableEachSecond = [&](PLIndex first) {
    // The handler does nothing, but without it the alarm would end the process. As SA_RESTART is
    // not set, a blocking call returns with EINTR instead of going on, and the alarm comes every
    // 500 microseconds.
    struct sigaction action {};
    action.sa_handler = [](int) {};
    sigaction(SIGALRM, &action, nullptr);
    const itimerval often{{0, 500}, {0, 500}};
    setitimer(ITIMER_REAL, &often, nullptr);
    for (PLIndex i = first; i < count; i += 2) XTDisableFonts(PLArray::Make({urls->at(i)}));
    return true;
  };
  // This child is started directly, so that it runs alongside the one below. It leaves with _exit,
  // which skips the exit handlers it has inherited from the test program, and gives 0 for success.
  const pid_t other = fork();
  if (other == 0) _exit(!disableEachSecond(1));
  EXPECT_TRUE(InAnotherProcess([&] { return disableEachSecond(0); }));
  int status = -1;
  waitpid(other, &status, 0);
  EXPECT_EQ(status, 0);

  XTRefreshFonts();
  const auto request = PLDictionary::Make({{kXTFontPropertyEnabled, kPLBooleanFalse}});
  EXPECT_EQ(XTCopyFontsWithProperties(request, kXTScopeAll, 0)->count(), count);
  // What is disabled applies beyond this process, so later tests would miss these fonts if they
  // were not enabled again.
  XTEnableFonts(urls);
}

TEST_F(FaceLedger, RefusesFilesOfAnySize) {
  const Folder folder;
  for (const char* start : {"OTTO", "no font"}) {
    const std::string path = folder.write("sparse.otf", start);
    // The file claims 100 GiB but is sparse, so it takes hardly any room on disk. Whoever tried to
    // read it whole would run out of memory or time, so it must be refused, whether or not it
    // begins like a font.
    fs::resize_file(path, uintmax_t(100) << 30);
    EXPECT_EQ(ReadFontFile(path).error, kQLFontManagerErrorNotAFont) << start;
    EXPECT_FALSE(PLPropertyListReadFile(path));
  }
}

TEST_F(FaceLedger, LooksAgainWhenItHadNoFileDescriptors) {
  if (!NoFileDescriptors::kIsPossible) GTEST_SKIP();
  Registry registry;
  {
    // Within this block no file can be opened and the table stays empty. That answer must not be
    // kept: once the block has ended, the same registry has to find fonts.
    const NoFileDescriptors none;
    EXPECT_TRUE(registry.table()->faces().empty());
  }
  EXPECT_FALSE(registry.table()->faces().empty());
  // A successful table is kept, on the other hand, and asking again gives the same one.
  EXPECT_EQ(registry.table(), registry.table());
}

TEST_F(FaceLedger, RegistersFontsInMemoryAndReportsThem) {
  // Static, because the callback has no captures and can reach only variables that live as long as
  // the program.
  static std::vector<std::string> added, removed;
  static std::string foundMeanwhile;
  XTSetFrameworkFontChangedCallback([](const PLArray* gone, const PLArray* come) {
    for (PLTypeRef url : *come) added.push_back(NameIn(PLURL::MakeWithString(PLCast<PLString>(url))));
    for (PLTypeRef url : *gone) removed.push_back(NameIn(PLURL::MakeWithString(PLCast<PLString>(url))));
    foundMeanwhile = Found("Plain-Regular");  // the registry must not be locked here
  });
  std::error_code error;
  const auto data = PLMake<PLData>(ReadFile(Fixture("Plain.ttf"), error));
  ASSERT_TRUE(XTRegisterDataFont(data));
  // The same data can't be registered twice, and the refused attempt must not be reported: the
  // list checked next has just one entry.
  EXPECT_FALSE(XTRegisterDataFont(data));
  EXPECT_THAT(added, ElementsAre("Plain-Regular"));
  EXPECT_EQ(foundMeanwhile, "Plain-Regular");

  const auto url = XTCopyFontURLForDataFont(data);
  ASSERT_TRUE(url);
  // There is no file behind this font, so its URL has no path. It still has to work like any other
  // for opening the font, for lookups by name and for tokens.
  EXPECT_EQ(url->path(), "");
  EXPECT_EQ(Text(XTCopyFontWithName(PLSTR("Plain-Regular"), kXTScopeAll, 0)), Text(url));
  EXPECT_EQ(DRFontCreateFontsWithURL(url).size(), 1u);
  const uint32_t token = XTFontGetFontToken(url);
  EXPECT_NE(token, 0u);
  EXPECT_EQ(Text(XTCopyFontURLWithFontToken(token)), Text(url));

  EXPECT_TRUE(XTUnregisterDataFont(data));
  EXPECT_FALSE(XTUnregisterDataFont(data));
  EXPECT_THAT(removed, ElementsAre("Plain-Regular"));
  EXPECT_EQ(foundMeanwhile, "none");
  // The right start is not enough here either; data that can't be read as a font is refused.
  EXPECT_FALSE(XTRegisterDataFont(PLData::Copy(std::as_bytes(std::span("OTTO, but no more")))));
  // Without this the callback would go on being called for the registrations of later tests.
  XTSetFrameworkFontChangedCallback(nullptr);
}

TEST_F(FaceLedger, FindsFontsByTheirProperties) {
  XTSetFontFolders({TEST_FONTS});
  const auto variable = PLURL::MakeWithPath(Fixture("Variable.ttf"));
  // The registry leaves the comparison of traits to this function. It ignores the value and goes
  // by the name alone, so the empty string in the request below will do. Conditions in a request
  // are combined, hence Plain-Bold, which is of another family, is not in the answer.
  XTSetPropertyMatcher([](const PLURL* url, const PLString* key, PLTypeRef) {
    return PLEqual(key, kXTFontPropertyTraits) && NameIn(url).ends_with("Bold");
  });
  // The URL of a file gives all its instances and the URL of an instance just that one. The full
  // name finds its font until the option restricts names to PostScript names. No font is switched
  // off here, so asking for such fonts gives nothing.
  const struct {
    TPLRef<PLDictionary> request;
    uint32_t options;
    std::vector<std::string> names;
  } cases[] = {
      {PLDictionary::Make({{kXTFontPropertyURL, variable}}),
       0,
       {"Variable-Bold", "Variable-LightSlanted", "Variable-Regular"}},
      {PLDictionary::Make({{kXTFontPropertyURL, XTCopyFontWithName(PLSTR("Variable-Bold"), kXTScopeAll, 0)}}),
       0,
       {"Variable-Bold"}},
      {PLDictionary::Make({{kXTFontPropertyName, PLSTR("Variable Bold")}}), 0, {"Variable-Bold"}},
      {PLDictionary::Make({{kXTFontPropertyName, PLSTR("Variable Bold")}}), kXTPostScriptNameOnly, {}},
      {PLDictionary::Make(
           {{kXTFontPropertyFamilyName, PLSTR("Variable")}, {kXTFontPropertyTraits, PLSTR("")}}),
       0,
       {"Variable-Bold"}},
      {PLDictionary::Make(
           {{kXTFontPropertyFamilyName, PLSTR("Variable")}, {kXTFontPropertyEnabled, kPLBooleanFalse}}),
       0,
       {}},
      {PLDictionary::Make({{kXTFontPropertyFormat, PLNumber::Make(6)}}), 0, {}},
  };
  for (const auto& [request, options, names] : cases) {
    EXPECT_EQ(NamesIn(XTCopyFontsWithProperties(request, kXTScopeAll, options)), names)
        << Text(request->describe());
  }
}

// Programs that know four styles a family see the condensed face as a family of its own.
TEST_F(FaceLedger, KeepsOlderNamesApart) {
  const auto find = [](const PLString* family, const PLString* style) {
    const auto request =
        PLDictionary::Make({{kXTFontPropertyFamilyName, family}, {kXTFontPropertySubfamilyName, style}});
    return NamesIn(XTCopyFontsWithProperties(request, kXTScopeAll, 0));
  };
  // The condensed face has two pairs of names: DejaVu Sans with Condensed, and DejaVu Sans
  // Condensed with Book. They must not be mixed, or family DejaVu Sans with style Book would bring
  // up the condensed face too.
  EXPECT_THAT(find(PLSTR("DejaVu Sans"), PLSTR("Book")), ElementsAre("DejaVuSans"));
  EXPECT_THAT(find(PLSTR("DejaVu Sans"), PLSTR("Condensed")), ElementsAre("DejaVuSansCondensed"));
  EXPECT_THAT(find(PLSTR("DejaVu Sans Condensed"), PLSTR("Book")), ElementsAre("DejaVuSansCondensed"));
  EXPECT_THAT(find(PLSTR("dejavu sans"), PLSTR("CONDENSED")), ElementsAre("DejaVuSansCondensed"));
  EXPECT_EQ(Found("dejavu sans bold"), "DejaVuSans-Bold") << "the full name, in any case too";
}

TEST_F(FaceLedger, TakesAFullNameThatPeopleRead) {
  const auto fullNameOf = [](const char* second, const char* language) {
    // Fontconfig pairs full names and languages by position, so the second language belongs to the
    // second name. The list of arguments has to end with a null pointer.
    FcPattern* const record =
        FcPatternBuild(nullptr, FC_POSTSCRIPT_NAME, FcTypeString, "Old-Bold", FC_FULLNAME, FcTypeString,
                       "Old-Bold", FC_FULLNAMELANG, FcTypeString, "en", FC_FULLNAME, FcTypeString, second,
                       FC_FULLNAMELANG, FcTypeString, language, nullptr);
    const Face face(record, false);
    EXPECT_TRUE(face.hasName(Face::NameKind::Full, "Old-Bold"));
    // The name is copied into a string before the record is released below.
    const std::string name(face.name(Face::NameKind::Full));
    FcPatternDestroy(record);
    return name;
  };
  // The English name with a space is preferred to one that merely repeats the PostScript name. If
  // the alternative is in Korean only, the first name stays.
  EXPECT_EQ(fullNameOf("Old Bold", "en"), "Old Bold") << "beside the PostScript name";
  EXPECT_EQ(fullNameOf("옛 볼드", "ko"), "Old-Bold") << "but not in another language";
}

TEST_F(FaceLedger, TellsWhereAnInstanceStandsOnItsAxes) {
  XTSetFontFolders({TEST_FONTS});
  const auto keys =
      PLSet::Make({kXTFontPropertyVariationAxes, kXTFontPropertyVariations, kXTFontPropertyTraits});
  const auto url = XTCopyFontWithName(PLSTR("Variable-LightSlanted"), kXTScopeAll, 0);
  const auto properties = XTCopyPropertiesForFont(url, keys, kXTScopeAll);
  ASSERT_TRUE(properties);
  // Three keys are asked for and two come back: a property without a value is left out, and does
  // not make the call fail.
  EXPECT_EQ(properties->count(), 2);
  const auto* axes = properties->value<PLArray>(kXTFontPropertyVariationAxes);
  ASSERT_EQ(axes->count(), 2);
  EXPECT_EQ(PLDoubleOf(axes->at<PLDictionary>(0)->value(kXTVariationAxisMaximumValueKey)), 900);
  const auto* values = properties->value<PLDictionary>(kXTFontPropertyVariations);
  // The values are keyed by the axis tag as a number, not by its letters. This instance is at
  // weight 100 with a slant of -12.
  EXPECT_EQ(PLDoubleOf(values->value(PLNumber::Make(Tag("wght")))), 100);
  EXPECT_EQ(PLDoubleOf(values->value(PLNumber::Make(Tag("slnt")))), -12);
}

TEST_F(FaceLedger, LeavesOutFontsThatAreSwitchedOff) {
  // The URL is fetched while the font can still be found; it is needed later to switch the font on
  // again.
  const auto url = XTCopyFontWithName(PLSTR("DejaVuSans-Bold"), kXTScopeAll, 0);
  const auto urls = PLArray::Make({url});
  XTDisableFonts(urls);
  EXPECT_EQ(Found("DejaVuSans-Bold"), "none");
  EXPECT_TRUE(XTCopyFontWithName(PLSTR("DejaVuSans-Bold"), kXTScopeAll, kXTDisabledToo));
  const auto request = PLDictionary::Make({{kXTFontPropertyEnabled, kPLBooleanFalse}});
  // Asking for disabled fonts finds them without any option. The answer must be this font alone,
  // so the test also depends on others having enabled again what they disabled.
  EXPECT_THAT(NamesIn(XTCopyFontsWithProperties(request, kXTScopeAll, 0)), ElementsAre("DejaVuSans-Bold"));
  XTEnableFonts(urls);
  EXPECT_EQ(Found("DejaVuSans-Bold"), "DejaVuSans-Bold");
}

TEST_F(FaceLedger, DefaultFamiliesAreSettings) {
  // There is a default before anything has been set; a value in the preferences then takes
  // precedence over it.
  EXPECT_TRUE(XTCopyDefaultFamilyName(XTGenericFamily::Monospaced));
  PLPreferencesSetValue(PLSTR("DefaultMonospacedFamily"), PLSTR("DejaVu Sans Mono"));
  EXPECT_EQ(Text(XTCopyDefaultFamilyName(XTGenericFamily::Monospaced)), "DejaVu Sans Mono");
}

TEST_F(FaceLedger, AnswersThreadsWhileFontsComeAndGo) {
  std::atomic<bool> isDone{false};
  std::vector<std::thread> threads;
  for (int i = 0; i < 8; ++i) {
    // The number is copied, as the loop changes it while the threads run; everything else is
    // shared by reference and outlives them, since they are joined below.
    threads.emplace_back([&, i] {
      while (!isDone) {
        // This font is not among those that come and go, so it has to be found at any moment, even
        // in the middle of a change.
        EXPECT_EQ(Found("DejaVuSans-Bold"), "DejaVuSans-Bold");
        EXPECT_TRUE(XTCopyFontForCharacter(U'漢', kXTScopeAll, 0));
        const auto url = XTCopyFontWithName(PLSTR("Variable-Bold"), kXTScopeAll, 0);
        // The font may be unregistered between these two calls, so no result is expected of the
        // second, only that it copes with a URL that has become stale.
        if (url) XTCopyPropertiesForFont(url, PLSet::Make({kXTFontPropertyVariations}), kXTScopeAll);
        if (i == 0) XTCopyAvailableFontURLs(kXTScopeAll, 0);
      }
    });
  }
  const auto urls = URLs({Fixture("Variable.ttf"), Fixture("Collection.ttc")});
  for (int i = 0; i < 20; ++i) {
    // These checks don't leave the function when they fail. An ASSERT would, and destroying
    // threads that have not been joined ends the program.
    EXPECT_THAT(Register(urls), ElementsAre());
    EXPECT_THAT(Unregister(urls), ElementsAre());
  }
  // Has to come before joining, because the threads loop until they see it.
  isDone = true;
  for (std::thread& thread : threads) thread.join();
}

TEST_F(FaceLedger, AsksFontconfigWhichFamiliesHaveSerifs) {
  // The answer comes from the family's name and not from a font file. An unknown family, or none
  // at all, counts as one without serifs.
  EXPECT_TRUE(XTIsSerifFamily(PLSTR("Nimbus Roman")));  // installed or not
  EXPECT_FALSE(XTIsSerifFamily(PLSTR("Nimbus Sans")));
  EXPECT_FALSE(XTIsSerifFamily(PLSTR("A family that nobody knows")));
  EXPECT_FALSE(XTIsSerifFamily(nullptr));
}

}  // namespace
