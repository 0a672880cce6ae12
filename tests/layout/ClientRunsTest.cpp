// Runs over glyphs that a client keeps itself.
#include <gtest/gtest.h>
#include <quillet/QLTypesetter.h>

#include "platform/tracery/DRColor.h"
#include "support/ClientGlyphs.h"
#include "support/Lines.h"
#include "support/Runs.h"

namespace {

// The text and its glyphs, which have fixed advances.
class Client : public ClientGlyphs {
 public:
  Client(const char16_t* text, const char* glyphs)
      : ClientGlyphs(GlyphsOf(glyphs)), text(PLString::Make(text)) {}

  TPLRef<const PLObject> makeRuns(uint32_t options, PLRange range = {},
                                  const uint8_t* (*levels)(PLIndex, PLIndex, void*) = nullptr) {
    const auto copy = [](PLIndex start, PLIndex length, void* client) {
      return PLStringRef(PLString::Make(static_cast<Client*>(client)->text->view({start, length})).detach());
    };
    return PLAdopt(static_cast<const PLObject*>(QLRunCreateMutableRunsWithStorageAndOptions(
        fStorage, range, PlainAttributes().GetDictionary(), options, copy, levels, this)));
  }

  TPLRef<PLString> text;

 private:
  const TPLRef<_QLGlyphStorage> fStorage = storage();
};

const TRun& RunIn(const TPLRef<const PLObject>& object) { return PLCast<QLRun>(object)->run(); }

TPLRef<QLLine> LineOfRuns(const Client& client, std::initializer_list<PLTypeRef> runs,
                          QLRunReplacementCallback callback = nullptr, void* refCon = nullptr,
                          PLRange range = {}) {
  const auto typesetter =
      PLAdopt(QLTypesetterCreateWithRunArray(PLArray::Make(runs), client.text, callback, refCon));
  return PLAdopt(QLTypesetterCreateLine(typesetter, range));
}

TEST(ClientRuns, TellWhatTheClientKnows) {
  Client client(u"abcd", "0 1+1 3");
  const auto object =
      client.makeRuns(kQLRunHasTabs | kQLRunWithoutFontKerning | kQLRunRepeatsCharacters, {1, 0});
  const TRun& run = RunIn(object);
  EXPECT_EQ(run.StringRange(), (PLRange{1, 3}));
  EXPECT_EQ(run.storageRange.Width(), 12);
  EXPECT_TRUE(run.storageRange.Has(TStorageRange::kHasTabs));
  EXPECT_EQ(run.glyphOrder, TRun::GlyphOrder::Repeats);
  EXPECT_TRUE(run.attributes.HasRare(TAttributes::kFontKerningOff));
  EXPECT_FALSE(run.attributes.GetTabStopsPresent());
}

TEST(ClientRuns, AreSplitWhereLevelsChange) {
  Client client(u"abcd", "0 1 2 3");
  const auto levels = [](PLIndex start, PLIndex, void*) {
    static const uint8_t all[] = {0, 1, 1, 0};
    return all + start;
  };
  const auto object = client.makeRuns(kQLRunReordersGlyphs, {}, levels);
  const auto* const runs = PLCast<PLArray>(object);
  ASSERT_TRUE(runs);
  ASSERT_EQ(runs->count(), 3);
  EXPECT_EQ(Text(runs->at<QLRun>(1)->run().storageRange), "2 1");
  EXPECT_EQ(runs->at<QLRun>(1)->run().line, nullptr);
  EXPECT_FALSE(runs->at<QLRun>(1)->run().positions.isPublished());
}

TEST(ClientRuns, HaveTheirCharactersCheckedBeforeTheyAreShaped) {
  const struct {
    const char* given;
    const char* kept;
    PLRange characters;
    const char* why;
  } cases[] = {
      {"0 1 2 3", "0 1 2 3", {0, 4}, "nothing to mend"},
      {"0 1+2", "0 1+2", {0, 4}, "a ligature"},
      {"0 2 3", "0 0 3", {0, 4}, "a character is left out"},
      {"0 1 1 2 3", "0 1 0 2 3", {0, 5}, "two glyphs for a character"},
      {"0 1 2 9", "0 1 2 0", {0, 4}, "beyond the text"},
  };
  for (const auto& [given, kept, characters, why] : cases) {
    Client client(u"abcd", given);
    const auto run = client.makeRuns(0);
    const auto line = LineOfRuns(client, {run.get()});
    EXPECT_EQ(Text(line->object.RunAt(0).storageRange), kept) << why;
  }
}

// Glyphs that stand apart from the pen are drawn where they were, though the client can't keep that.
TEST(ClientRuns, KeepGlyphsInPlaceWithoutOrigins) {
  Client client(u"abc", "0 1 2");
  const auto object = client.makeRuns(0);
  TStorageRange& given = const_cast<TRun&>(RunIn(object)).storageRange;
  given.SetOrigin(0, {1, 0});
  given.SetOrigin(2, {2, 5});
  const auto placesOf = [](const TRun& run) {
    std::vector<DRPoint> places;
    DRPoint pen{run.InitialAdvance().width, run.InitialAdvance().height};
    for (PLIndex i = 0; i < run.GlyphCount(); ++i) {
      const DRPoint origin = run.storageRange.OriginAt(i);
      const DRSize advance = run.storageRange.AdvanceAt(i);
      places.push_back({pen.x + origin.x, pen.y + origin.y});
      pen = {pen.x + advance.width, pen.y + advance.height};
    }
    places.push_back(pen);
    return places;
  };
  const auto before = placesOf(RunIn(object));
  const auto line = LineOfRuns(client, {object.get()});
  const TRun& run = line->object.RunAt(0);
  EXPECT_EQ(placesOf(run), before);
  for (PLIndex i = 0; i < 3; ++i) EXPECT_EQ(run.storageRange.OriginAt(i), DRPoint());
  EXPECT_EQ(given.OriginAt(2), (DRPoint{2, 5}));  // the typesetter's runs stay as they are
}

TEST(ClientRuns, MayBeThoseOfALine) {
  const auto line = LineOf(u"AVAVA", InFont(DejaVuSans(12)));
  const double width = line->object.Width();
  const auto typesetter =
      PLAdopt(QLTypesetterCreateWithRunArray(QLLineGetGlyphRuns(line), PLSTR("AVAVA"), nullptr, nullptr));
  EXPECT_DOUBLE_EQ(PLAdopt(QLTypesetterCreateLine(typesetter, {}))->object.Width(), width) << "kerned once";
  EXPECT_DOUBLE_EQ(line->object.RunAt(0).storageRange.GetWidth({0, 5}), width);
}

// The text that the client gives has no attributes, but its runs do.
TEST(ClientRuns, KeepTheirFontInCopiesWithOtherAttributes) {
  Client client(u"abcd", "0 1 2 3");
  const auto run = client.makeRuns(0);
  const auto red = PLDictionary::Make({{kQLForegroundColorAttributeName, PLMake<DRColor>(1, 0, 0, 1).get()}});
  const auto copy = PLAdopt(QLLineCreateCopyWithAttributeOverrides(
      LineOfRuns(client, {run.get()}), [&](PLIndex, PLRange*) -> PLDictionaryRef { return red; }));
  EXPECT_EQ(copy->object.RunAt(0).Font().GetSize(), RunIn(run).Font().GetSize());
}

TEST(ClientRuns, AreReplacedByTheClientWhereLinesCutThem) {
  Client client(u"abcd", "0 1+2");
  const auto replace = [](QLRunRef run, PLStringRef, void* refCon) -> PLTypeRef {
    if (run->run().StringRange() != PLRange{0, 2}) return nullptr;
    static Client& edge = *new Client(u"abcd", "0 1");
    ++*static_cast<int*>(refCon);
    return edge.makeRuns(0).detach();
  };
  int calls = 0;
  const auto run = client.makeRuns(0);
  const auto line = LineOfRuns(client, {run.get()}, replace, &calls, {0, 2});
  EXPECT_EQ(calls, 1);
  ASSERT_EQ(line->object.RunCount(), 1);
  EXPECT_EQ(Text(line->object.RunAt(0).storageRange), "0 1");
  EXPECT_EQ(line->object.Width(), 12);

  // On null it goes on as without a callback.
  const auto decline = [](QLRunRef, PLStringRef, void*) -> PLTypeRef { return nullptr; };
  const auto cut = LineOfRuns(client, {run.get()}, decline, nullptr, {0, 2});
  EXPECT_EQ(Text(cut->object.RunAt(0).storageRange), "0 1");
}

}  // namespace
