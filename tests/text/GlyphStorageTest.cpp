/*
 * Checks glyph storages and the windows onto them, both for native storages and for ones supplied
 * by a client. Small helpers build a storage from a list of entries and read a window back into
 * plain vectors, so that expectations are ordinary comparisons. The broadest test applies random
 * edits to a window and to a vector side by side. The others work through sharing, searching,
 * measuring and ink bounds with small inputs, and the last one through the conditions for making
 * runs from a client's storage.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <random>

#include "support/ClientGlyphs.h"
#include "support/Fonts.h"
#include "text/TStorageRange.h"

namespace {

using testing::ElementsAre;

std::vector<GlyphEntry> EntriesOf(const TStorageRange& range) {
  std::vector<GlyphEntry> entries;
  for (PLIndex i = 0; i < range.Length(); ++i) entries.push_back(range.GetGlyphEntry(i));
  return entries;
}

std::vector<int> GlyphsOf(const TStorageRange& range) {
  std::vector<int> glyphs;
  for (PLIndex i = 0; i < range.Length(); ++i) glyphs.push_back(range.GlyphAt(i));
  return glyphs;
}

// Fills the new storage through a window over its whole length, so the entries pass through the
// same setter that the tests exercise.
TPLRef<_QLGlyphStorage> NativeStorage(const std::vector<GlyphEntry>& entries) {
  const TPLRef<_QLGlyphStorage> storage =
      _QLNativeGlyphStorage::newWithCount(PLIndex(entries.size()), PLIndex(entries.size()));
  TStorageRange range(storage, {0, storage->_count});
  for (PLIndex i = 0; i < range.Length(); ++i) range.SetGlyphEntry(i, entries[size_t(i)]);
  return storage;
}

// Gives each glyph a width equal to its number and a string index equal to its position, which
// keeps expected sums readable: in Glyphs({5, 7}) the second entry has width 7 and index 1.
std::vector<GlyphEntry> Glyphs(std::initializer_list<uint16_t> glyphs) {
  std::vector<GlyphEntry> entries;
  for (const uint16_t glyph : glyphs)
    entries.push_back({glyph, {double(glyph), 0}, 0, PLIndex(entries.size()), 0, {}});
  return entries;
}

// Does the same to a storage and to a plain vector, a thousand times, and looks for a difference after each
// step.
void CheckAgainstVector(TStorageRange range, std::vector<GlyphEntry> expected, unsigned seed) {
  range.SyncWithStorage();
  std::mt19937 random(seed);
  // The limit must not be zero. A list that starts with 10 entries never gets shorter than 4 here,
  // because deleting needs 8 glyphs and takes 2, and narrowing keeps at least 4.
  const auto below = [&](size_t limit) { return PLIndex(random() % limit); };
  const auto anyEntry = [&]() -> GlyphEntry {
    // Widths are multiples of a quarter, so their sums are exact in a double whatever the order in
    // which they are added.
    GlyphEntry entry{uint16_t(random() % 100),
                     {double(random() % 64) / 4, 0},
                     uint32_t(random()) & 0xFFF,
                     below(99),
                     0,
                     {}};
    if (random() % 8 == 0) entry.advance.height = 3;
    if (random() % 8 == 0) entry.attachmentCount = 2;
    if (random() % 8 == 0) entry.origin = {1, double(below(9))};
    return entry;
  };
  const auto at = [&](PLIndex index) { return expected.begin() + index; };
  for (int step = 0; step < 1000; ++step) {
    const size_t size = expected.size();
    const PLIndex a = below(size), b = below(size);
    // Both ends are included, so the part is never empty: a = 7 and b = 3 give location 3 and
    // length 5.
    const PLRange part{std::min(a, b), std::abs(a - b) + 1};
    switch (random() % 9) {
      case 0:
        range.SwapGlyphs(a, b);
        std::swap(*at(a), *at(b));
        break;
      case 1: {  // the part changes places with what follows it
        // The last possible destination is the one where the part still fits: with 10 glyphs and a
        // part of 5, it lies from 0 to 5. The vector's side copies the part over what is there and
        // leaves the other entries alone. It saves the part first because source and destination
        // can overlap.
        const PLIndex to = below(size - size_t(part.length) + 1);
        const std::vector<GlyphEntry> moved(at(part.location), at(part.end()));
        range.MoveGlyphs(part, to);
        std::copy(moved.begin(), moved.end(), at(to));
        // Overwriting glyphs can change the sum of the advances, so the window is synced before
        // its width is compared below.
        range.SyncWithStorage();
        break;
      }
      case 2: {
        if (size > 60) break;
        range.InsertGlyphs({a, 3});
        expected.insert(at(a), 3, {});
        // One random entry goes to both sides through the assignment. The iterator is computed
        // anew each time, since the insertion may have moved the vector's elements.
        for (PLIndex i = a; i < a + 3; ++i) range.SetGlyphEntry(i, *at(i) = anyEntry());
        break;
      }
      case 3: {
        if (size < 8) break;
        // The first index is from 0 to 3 and the second from 4 to the end, so the two are distinct
        // and ascending.
        const PLIndex deleted[] = {below(4), 4 + below(size - 4)};
        range.DeleteGlyphs(2, deleted);
        // The higher index goes first, otherwise erasing the lower one would shift it.
        expected.erase(at(deleted[1]));
        expected.erase(at(deleted[0]));
        range.DetachStorage();  // new glyphs go into storages without a rest behind the window
        break;
      }
      case 4:
        if (part.length < 4) break;
        range.SetStorageSubRange(part);
        expected = {at(part.location), at(part.end())};
        range.DetachStorage();
        break;
      case 5: {
        _QLGlyphStorage& storage = *range.Storage();
        storage.initGlyphStack(2);
        // The stack takes indexes of the storage, not of the window, hence the added start. The
        // glyph pushed last comes off first, so b ends up in the place of a.
        storage.pushGlyph(range.Start() + a);
        storage.pushGlyph(range.Start() + b);
        storage.popGlyph(range.Start() + a);
        *at(a) = *at(b);
        storage.disposeGlyphStack();
        if (!range.Has(TStorageRange::kNative))
          range.SetOrigin(a, at(a)->origin);  // the client's stack has none
        range.SyncWithStorage();
        break;
      }
      default:
        // Cases 6 to 8 come here, so about a third of the steps replace a single entry.
        range.SetGlyphEntry(a, *at(a) = anyEntry());
    }
    ASSERT_EQ(EntriesOf(range), expected) << "step " << step;
    double width = 0;
    for (const GlyphEntry& entry : expected) width += entry.advance.width;
    ASSERT_DOUBLE_EQ(range.Width(), width) << "step " << step;
  }
}

TEST(GlyphStorage, KeepsWhatIsDoneToItsGlyphs) {
  const auto entries = Glyphs({1, 2, 3, 4, 5, 6, 7, 8, 9, 10});
  for (unsigned seed = 1; seed <= 5; ++seed) {
    SCOPED_TRACE(seed);
    // The list is passed by value, so the native and the client's storage both start from the same
    // ten glyphs.
    CheckAgainstVector({NativeStorage(entries), {0, 10}}, entries, seed);
    ClientGlyphs client(entries);
    CheckAgainstVector({client.storage(), {0, 10}}, entries, seed);
  }
}

TEST(GlyphStorage, ComparesGlyphsAndAdvancesOnly) {
  auto entries = Glyphs({1, 2, 3});
  const auto storage = NativeStorage(entries);
  // The storage was filled before this change, so the two now differ in the properties of one
  // glyph and still count as equal. A changed advance height or another count makes them unequal.
  entries[1].props = kGlyphWhitespace;
  EXPECT_TRUE(PLEqual(storage, NativeStorage(entries)));
  EXPECT_TRUE(PLEqual(storage, storage->copyWithRange({0, 3})));
  entries[1].advance.height = 1;
  EXPECT_FALSE(PLEqual(storage, NativeStorage(entries)));
  EXPECT_FALSE(PLEqual(storage, NativeStorage(Glyphs({1, 2}))));
}

// The second run of a text changes its glyphs, the first one must not see it.
TEST(StorageRange, LeavesGlyphsOfOthersAlone) {
  const auto storage = NativeStorage(Glyphs({1, 2, 3, 4}));
  TStorageRange first(storage, {0, 4}), second(first);
  // The subrange counts from the start of the window, so this leaves glyphs 3 and 4.
  second.SetStorageSubRange({2, 2});
  // Both values are set while the glyphs are still shared, and must survive the move to a storage
  // of their own.
  second.SetInterGlyphsExtraSpace(1, 7);
  second.SetOriginalFinalAdvanceWidth(4);
  second.DetachStorageIfShared();
  EXPECT_EQ(second.GetInterGlyphsExtraSpace(1), 7);
  EXPECT_EQ(second.GetOriginalFinalAdvanceWidth(), 4);
  second.SetGlyphID(0, 9);
  EXPECT_THAT(GlyphsOf(second), ElementsAre(9, 4));
  EXPECT_THAT(GlyphsOf(first), ElementsAre(1, 2, 3, 4));

  TStorageRange copy(second);  // has a whole storage, but not to itself
  copy.DetachStorageIfShared();
  EXPECT_NE(copy.Storage(), second.Storage());
  const _QLGlyphStorage* const own = copy.Storage();
  // Nobody else holds the storage by now, so a second call must keep it rather than copy again.
  copy.DetachStorageIfShared();
  EXPECT_EQ(copy.Storage(), own);
}

TEST(StorageRange, FindsTabsAndUnmappedGlyphs) {
  auto entries = Glyphs({5, 0, 0, 0xFFFF, 0, 7});
  entries[5].props = kGlyphTab;
  TStorageRange range(NativeStorage(entries), {0, 6});
  // The deleted glyph 0xFFFF at index 3 doesn't interrupt the unmapped ones around it, so the
  // range is 1 to 4. When nothing is found, the result is an empty range at the end of the window.
  EXPECT_EQ(range.GetNextUnmappedGlyphRange(0), (PLRange{1, 4}));
  EXPECT_EQ(range.GetNextUnmappedGlyphRange(5), (PLRange{6, 0}));
  double width = 1;
  // The width is added to what the variable already holds, and stops before the tab: 1 + 5 + 0 + 0
  // + 0xFFFF + 0, without the tab's own 7.
  EXPECT_EQ(range.FindTabGlyph(0, 1, &width), 5);
  EXPECT_EQ(width, 1 + 5 + 0xFFFF);
  EXPECT_EQ(range.FindTabGlyph(4, -1, nullptr), -1);

  range.SetFlag(TStorageRange::kHasTabs);
  // The tab at index 5 falls outside the narrowed window, so its flag has to go, while the deleted
  // glyph at index 3 is still inside.
  range.SetStorageSubRange({0, 5});
  EXPECT_FALSE(range.Has(TStorageRange::kHasTabs));
  EXPECT_TRUE(range.Has(TStorageRange::kHasDeletedGlyphs));
}

// Line breaks and filtered joiners have the glyph of the space, but not its width.
TEST(StorageRange, MeasuresGlyphsAgain) {
  const auto font = FontOf(FixtureFace("Plain.ttf"), 10);
  auto entries = Glyphs({2, 2, 2, 4});
  entries[1].props = kGlyphLineBreak;
  entries[2].props = kGlyphDeleted;
  const double a = 6, x = 5;
  TStorageRange range(NativeStorage(entries), {0, 4});
  range.ResetAdvances(font->object, {});
  EXPECT_DOUBLE_EQ(range.Width(), a + x);
  range.SetAdvance(3, {0, 0});
  range.ResetAdvance(3, font->object, {});
  EXPECT_DOUBLE_EQ(range.Width(), a + x);

  struct Monospaced : ClientGlyphs {
    using ClientGlyphs::ClientGlyphs;
    void getCustomAdvance(DRSize* advance, PLIndex index) override { *advance = {index == 0 ? NAN : 8, 1}; }
  } client(Glyphs({1, 2, 0xFFFF, 4}));
  // Marks one glyph for measuring. The update asks the client about this one, clears the mark, and
  // leaves the width of glyph 3 at 4.
  client._props[1] = kGlyphRemeasure;
  TStorageRange own(client.storage(kQLGlyphStorageCustomAdvances), {0, 4});
  own.SyncWithStorage();
  own.UpdateAdvances(font->object, {});
  EXPECT_EQ(own.AdvanceAt(1), (DRSize{8, 1}));
  EXPECT_EQ(own.AdvanceAt(3), (DRSize{4, 0})) << "not asked for";
  EXPECT_EQ(own.PropsAt(1), 0u);
  own.ResetAdvance(2, font->object, {});
  EXPECT_EQ(own.AdvanceAt(2), DRSize()) << "a deleted glyph is nobody's to measure";
}

TEST(StorageRange, HasTheBoundsOfItsInk) {
  const auto font =
      FontOf(FixtureFace("Plain.ttf"), 10);  // A is (20, 0) to (580, 700) of 1000, x (30, 0) to (470, 500)
  const TStorageRange range(NativeStorage(Glyphs({0xFFFF, 2, 4})), {0, 3});
  const DRPoint positions[] = {{}, {1, 0}, {7, 2}};
  const DRSize scales[] = {{1, 1}, {1, 2}, {1, 1}};
  const DRRect bounds = range.GetImageBounds(font->object, nullptr, {0, 3}, positions, scales);
  // At size 10 a font unit is 0.01. The deleted glyph adds nothing, A starts at 1 + 0.2, and x
  // ends at 7 + 4.7. The height comes from A, whose vertical scale of 2 makes it 14, while x
  // reaches only 2 + 5.
  EXPECT_NEAR(bounds.origin.x, 1.2, 1e-9);
  EXPECT_NEAR(bounds.size.width, 7 + 4.7 - 1.2, 1e-9);
  EXPECT_NEAR(bounds.size.height, 14, 1e-9);
  EXPECT_TRUE(DRRectIsNull(range.GetImageBounds(font->object, nullptr, {0, 3}, positions, nullptr)));
}

TEST(RunsOfClients, NeedTheirGlyphsAndCharacters) {
  ClientGlyphs client(Glyphs({1, 2, 3}));
  const auto own = client.storage(), native = NativeStorage(Glyphs({1, 2, 3}));
  const auto attributes = PLDictionary::Make({});
  // It only has to be there: the cases below differ in whether a callback is given, not in what it
  // returns.
  const QLRunCopyCharactersCallback text = [](PLIndex, PLIndex, void*) -> PLStringRef { return nullptr; };
  const auto make = [&](QLGlyphStorageRef storage, PLRange range, QLRunCopyCharactersCallback characters) {
    return PLAdopt(PLObjectOf(QLRunCreateMutableRunsWithStorageAndOptions(storage, range, attributes, 0,
                                                                          characters, nullptr, nullptr)));
  };
  EXPECT_FALSE(make(native, {0, 3}, text));
  EXPECT_FALSE(make(own, {-1, 2}, text));
  // The end of this range, 1 + PTRDIFF_MAX, can't be represented, so a check that simply adds the
  // two would overflow.
  EXPECT_FALSE(make(own, {1, PTRDIFF_MAX}, text));
  EXPECT_FALSE(make(own, {0, 3}, nullptr));
  EXPECT_EQ(QLGlyphStorageGetInterface(own), &client);
  EXPECT_EQ(QLGlyphStorageGetInterface(native), nullptr);
}

}  // namespace
