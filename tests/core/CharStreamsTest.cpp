/*
 * Runs the same questions through character streams over strings, plain buffers, copying callbacks
 * and client chunks, and expects answers that do not depend on how the text is stored. A counting
 * client hands out chunks, which a stream keeps until it is destroyed. On top of plain reading
 * come clusters, paragraph separators and line breaks, checked against fixed cases and against new
 * streams. The last tests put the chunked text behind ICU's text interface and compare it with
 * ICU's own view of one buffer.
 */
#include <gtest/gtest.h>
#include <sys/mman.h>
#include <unicode/ubrk.h>

#include <deque>
#include <memory>
#include <random>

#include "core/LineBreakOpportunities.h"
#include "core/TCharStreamIterator.h"
#include "core/TCharStreamPLString.h"
#include "core/TCharStreamUTF16.h"
#include "core/TCharStreamUniChar.h"

namespace {

// A client that hands its text out in chunks, each in memory of its own.
struct Client {
  std::deque<std::u16string> chunks;
  // Counts of the pointers handed out and taken back, which must agree once the stream is gone. A
  // null is not counted, as there is nothing to give back.
  size_t given = 0, released = 0;
  bool endsWithNothing = false;  // a pointer without units, where others give null

  // Finds the chunk that starts exactly at index. An index inside a chunk is treated like the end
  // of the text, so the caller has to go on from border to border.
  static const char16_t* Provide(PLIndex index, PLIndex* count, PLDictionaryRef*, void* refCon) {
    Client& client = *static_cast<Client*>(refCon);
    PLIndex at = 0;
    for (const std::u16string& chunk : client.chunks) {
      if (at == index) {
        ++client.given;
        *count = PLIndex(chunk.size());
        return chunk.data();
      }
      at += PLIndex(chunk.size());
    }
    if (!client.endsWithNothing) return nullptr;
    ++client.given;
    *count = 0;
    return u"";
  }
  static void Release(const char16_t*, void* refCon) { ++static_cast<Client*>(refCon)->released; }
};

// The stream keeps a pointer to the client, which therefore has to outlive it. Chunks are cut by
// units: with a size of 2 a surrogate pair may lie in two of them.
std::unique_ptr<TCharStream> InChunks(Client& client, std::u16string_view text, size_t size) {
  client.chunks.clear();
  for (size_t i = 0; i < text.size(); i += size) client.chunks.emplace_back(text.substr(i, size));
  return std::make_unique<TCharStreamUniChar>(Client::Provide, Client::Release, &client);
}

// The caller receives a reference of its own, hence the detach. The start is an index into the
// whole string behind refCon.
PLStringRef Fetch(PLIndex start, PLIndex length, void* refCon) {
  return PLString::Make(static_cast<const PLString*>(refCon)->view({start, length})).detach();
}

// Has 16 units: a pair at 1, an accented e at 3, CR LF at 5, a paragraph separator at 8 and two
// emoji with a joiner between them from 10 to 14.
const PLString* const kText = PLSTR("a\U0001F600e\u0301\r\nb\u2029 \U0001F469\u200D\U0001F4BB.");

// Every kind gives the same answers about one text, whatever memory it lies in.
TEST(CharStreams, ReadAlike) {
  const PLIndex length = kText->length(), start = 5;
  Client whole, pairs, units;
  // Five units come before the text, so that the callback, asked from index 5 on, finds the same
  // text there.
  const PLMutableString longer(u"01234" + std::u16string(kText->view()));
  const std::unique_ptr<TCharStream> streams[] = {
      std::make_unique<TCharStreamPLString>(kText, nullptr),
      std::make_unique<TCharStreamPLAttrString>(PLMake<PLAttributedString>(kText, nullptr)),
      std::make_unique<TCharStreamUTF16>(kText->units(), length),
      std::make_unique<TCharStreamUTF16>(kText->units(), length, start),
      std::make_unique<TCharStreamCopyCallback>(start, length, Fetch, const_cast<PLMutableString*>(&longer)),
      InChunks(whole, kText->view(), 100),
      InChunks(pairs, kText->view(), 2),
      InChunks(units, kText->view(), 1),
  };
  for (const auto& stream : streams) {
    // Some streams start at 0 and others at 5, so each index below is counted from here.
    const PLIndex first = stream->start();
    ASSERT_EQ(stream->length(), length);
    EXPECT_TRUE(PLEqual(stream->CopyChars(), kText));
    EXPECT_EQ(stream->CopyChars({first + 1, 4})->view(), kText->view({1, 4}));
    // A range that passes the end by one unit gives null and is not shortened.
    EXPECT_EQ(stream->CopyChars({first + length - 1, 2}), nullptr);

    TCharStream::Buffer buffer;
    // The second range begins with the low half of the pair at 1, and in the smaller chunks it
    // spans several pieces, which have to be joined in the buffer.
    for (const PLRange inside : {PLRange{0, length}, PLRange{2, 3}, PLRange{length - 1, 1}}) {
      const char16_t* const chars = stream->LazyCopyChars({first + inside.location, inside.length}, buffer);
      ASSERT_NE(chars, nullptr);
      EXPECT_EQ(std::u16string_view(chars, size_t(inside.length)), kText->view(inside));
    }
    // The last length is the largest there is: added to its location it would overflow, so the
    // check has to do without that sum.
    for (const PLRange outside :
         {PLRange{first - 1, 1}, {first, length + 1}, {first, -1}, {first + 1, PLIndex(~0ul >> 1)}}) {
      EXPECT_EQ(stream->LazyCopyChars(outside, buffer), nullptr);
    }
    // An empty range is granted even at 0, which for some of these streams lies before the start.
    EXPECT_NE(stream->LazyCopyChars({0, 0}, buffer), nullptr);

    TCharStreamIterator iterator(*stream);
    // The order jumps forwards and back, so an iterator that holds a stretch of text has to fetch
    // another in both directions.
    for (const PLIndex i : {3L, 0L, length - 1, 1L}) EXPECT_EQ(iterator.GetChar(first + i), (*kText)[i]);
    EXPECT_EQ(iterator.GetChar(first - 1), 0);
    EXPECT_EQ(iterator.GetChar(first + length), 0);

    using Type = PLStringCharacterClusterType;
    // Asked at the accent, index 4, the cluster reaches back to its e.
    EXPECT_EQ(stream->GetClusterRangeAtIndex(first + 4, Type::ComposedCharacter), (PLRange{first + 3, 2}));
    // The range begins within the pair and ends before the accent, and is widened at both ends:
    // from 2 and 3 to 1 through 4.
    EXPECT_EQ(stream->GetClusterRangeForRange({first + 2, 2}, Type::ComposedCharacter),
              (PLRange{first + 1, 4}));
    EXPECT_EQ(stream->DebugDescriptionForRange({first, length})->utf8(),
              "a\\U0001F600e\\u0301\\r\\nb\\u2029 \\U0001F469\\u200D\\U0001F4BB.");
  }
  // The stream in single units is still alive here and holds on to each chunk it was given.
  EXPECT_EQ(units.released, 0u);
}

TEST(CharStreams, CharactersAreReadFromEitherHalfOfAPair) {
  Client client;
  // The chunks are a with a high half, two low halves, and a high half. So the pair lies across a
  // border, and the two halves at the end belong to no pair.
  const auto stream = InChunks(client, u"a\U0001F600\xDE00\xD83D", 2);
  const struct {
    PLIndex index;
    char32_t character;
    PLRange range;
    PLIndex moved;
  } cases[] = {{0, 'a', {0, 1}, 0},
               {1, 0x1F600, {1, 2}, 2},
               {2, 0x1F600, {1, 2}, 2},
               {3, 0xDE00, {3, 1}, 3},
               {4, 0xD83D, {4, 1}, 4}};
  TCharStreamIterator iterator(*stream);
  for (const auto& [index, character, range, moved] : cases) {
    // The index is passed by reference and moves to the last unit of the character, so asking at 1
    // leaves it at 2. A half without its partner is returned as it is, with a range of one unit.
    PLIndex at = index;
    PLRange found;
    EXPECT_EQ(iterator.GetFullChar(at, &found), character);
    EXPECT_EQ(found, range);
    EXPECT_EQ(at, moved);
  }
}

TEST(CharStreams, ClustersTakeNonJoinersInButTheCursorStopsAtThem) {
  using Type = PLStringCharacterClusterType;
  // The non-joiners are at 1 and 3, with an accent at 4. The cluster at 2 takes in both of its
  // followers and is 3 units long.
  const TCharStreamPLString stream(PLSTR("\u0645\u200C\u0645\u200C\u0301x"), nullptr);
  EXPECT_EQ(stream.GetClusterRangeAtIndex(0, Type::ComposedCharacter), (PLRange{0, 2}));
  EXPECT_EQ(stream.GetClusterRangeAtIndex(2, Type::Grapheme), (PLRange{2, 3}));
  EXPECT_EQ(stream.GetClusterRangeAtIndex(0, Type::CursorMovement), (PLRange{0, 1}));
}

TEST(CharStreams, ParagraphSeparators) {
  // CR LF is one separator of two units, found from 3 as well as from 4. The line separator at 20
  // and the next-line character at 21 end no paragraph: they give an empty range at the index,
  // just as 99 does beyond the end.
  const TCharStreamPLString stream(PLSTR("one\r\ntwo\rthree\nfour\u2029\u2028\u0085"), nullptr);
  const struct {
    PLIndex index;
    PLRange range;
  } cases[] = {{2, {2, 0}},   {3, {3, 2}},   {4, {3, 2}},   {8, {8, 1}},  {14, {14, 1}},
               {19, {19, 1}}, {20, {20, 0}}, {21, {21, 0}}, {99, {99, 0}}};
  for (const auto& [index, range] : cases) {
    EXPECT_EQ(stream.GetRangeOfParagraphSeparatorAtIndex(index), range) << index;
    EXPECT_EQ(stream.IsParagraphSeparator(index), range.length > 0) << index;
  }
}

// The room is where the line begins and how many units fit; the result is the length of the line,
// counted from its beginning. It may exceed the room, as trailing spaces need none: "hello world"
// with room for 5 gives 6.
TEST(CharStreams, LinesBreakWhereTheyMay) {
  const struct {
    const char16_t* text;
    PLRange room;
    PLIndex length;
    const char* why;
  } cases[] = {
      {u"hello world", {0, 7}, 6, "before the word that does not fit"},
      {u"hello world", {0, 5}, 6, "the space after the word belongs to the line"},
      {u"hello  \u200E  world", {0, 5}, 10, "so does all that follows"},
      {u"hello \u2069\u00AD", {0, 5}, 8, "and what is invisible"},
      {u"hello me\u00A0", {0, 8}, 9, "no-break spaces at the end of the text"},
      {u"hello me\t\t", {0, 8}, 9, "one tab"},
      {u"hello \u2068world", {0, 5}, 6, "but not the start of an isolate"},
      {u"Mais non ! Si", {0, 8}, 5, "some punctuation stays with the word before it"},
      {u"Non ! Si", {0, 3}, 4, "where there is another opportunity"},
      {u"na \u201E cytat", {0, 4}, 3, "an opening quote stays with what follows it"},
      {u"temps passe \u00BB, dit-il", {0, 11}, 6, "a closing quote stays with what is before it"},
      {u"dit-on ; \u00AB c'est", {0, 11}, 9, "an opening quote also before a space"},
      {u"sagte \u00BBja\u00AB er", {0, 8}, 6, "whichever quote that is"},
      {u"passe \u00BB, dit-il", {0, 7}, 6, "where there is another opportunity"},
      {u"see \u201CUS\u201D (States)", {0, 13}, 9, "a bracket leaves the quotation before it"},
      {u"see \u201C (US)", {0, 7}, 4, "but not an opening quotation mark"},
      {u"sum \u2212$12.50", {0, 8}, 4, "an amount keeps its minus"},
      {u"sum -\u20AA12.50", {0, 8}, 4, "also as a hyphen"},
      {u"total\t-12.50", {0, 8}, 6, "a column begins a line with its sign"},
      {u"\u05D0\u05D1\t\u05D2\u05D3", {0, 4}, 3, "also behind Hebrew"},
      {u"total\t\u2060-12", {0, 8}, 8, "if nothing joins it to the one before"},
      {u"เด็กเร็ว ๆ นี้", {0, 9}, 4, "a sign of repetition stays with its word"},
      {u"प्राप्त है । उन्हें", {0, 10}, 8, "and so does a danda"},
      {u"अधिकार है।और", {0, 10}, 10, "behind which a word may begin a line"},
      {u"अधिकार है।¹ और", {0, 10}, 7, "but not the sign of a footnote"},
      {u"अधिकार है।[१] और", {0, 10}, 7, "nor one in brackets"},
      {u"បងប្អូន ជន។* មាន", {0, 11}, 8, "in any script"},
      {u"មាន ម្នាក់ៗ", {0, 9}, 4, "a Khmer syllable keeps its last consonant before a sign of repetition"},
      {u"ប្រទេសនីមួយៗ", {0, 10}, 6, "and a word all its syllables"},
      {u"អ្នក ជាក់ស្តែង", {0, 7}, 5, "and one with a bantoc"},
      {u"အခွင့်အရေး", {0, 4}, 1, "a Burmese syllable keeps its last consonant"},
      {u"ကြောင်း", {0, 4}, 7, "however narrow the line"},
      {u"ꦱꦧ ꦱꦧꦼꦤ", {0, 5}, 4, "Javanese lines end between syllables"},
      {u"ꦱꦧꦼꦤ꧀", {0, 3}, 1, "which keep their last consonant"},
      {u"ប្រទេស", {0, 1}, 3, "subscripts stay with their letter"},
      {u"hello world", {0, 11}, 11, "all fits"},
      {u"hello world", {6, 3}, 3, "a word longer than the line is cut"},
      {u"xe\u0301\u0301y", {0, 2}, 1, "but not inside a cluster"},
      {u"e\u0301\u0301y", {0, 1}, 3, "of which a line holds at least one"},
      {u"\U0001F44B \U0001F44B", {0, 1}, 3, "and the space behind it"},
      {u"hello world", {3, 0}, 0, "no room"},
      {u"abc\n\ndef", {0, 3}, 4, "an empty line stays a line of its own"},
      {u"abc\r\n\r\ndef", {0, 3}, 5, "also after CR LF"},
      {u"abc\r\rdef", {0, 3}, 4, "and CR"},
      {u"abc\u0085def", {0, 3}, 4, "a next-line character ends the line after the last word that fits"},
      {u"abc\u2028def", {0, 3}, 4, "as does a line separator"},
  };
  // Each case is asked of a string, of a buffer whose indexes start at 4, and of chunks of one
  // unit. Only the location is shifted by 4; the lengths stay, as they are relative.
  for (const auto& [text, room, length, why] : cases) {
    const std::u16string_view units = text;
    Client client;
    EXPECT_EQ(TCharStreamPLString(PLString::Make(units), nullptr).FindLineBreak(room, false, nullptr), length)
        << why;
    EXPECT_EQ(TCharStreamUTF16(text, PLIndex(units.size()), 4)
                  .FindLineBreak({room.location + 4, room.length}, false, PLSTR("en")),
              length)
        << why;
    EXPECT_EQ(InChunks(client, units, 1)->FindLineBreak(room, false, nullptr), length)
        << why << ", in chunks";
  }
  // With true as the second argument the line takes the three spaces but stops before the tab, at
  // 5.
  EXPECT_EQ(TCharStreamPLString(PLSTR("ab   \tc"), nullptr).FindLineBreak({0, 3}, true, nullptr), 5)
      << "up to the tab";
  // Two letters, two spaces and CR LF make 6. The pair counts as one line end, and the LF after it
  // is left for the next line.
  EXPECT_EQ(TCharStreamPLString(PLSTR("ab  \r\n\nc"), nullptr).FindLineBreak({0, 3}, true, nullptr), 6);
}

TEST(CharStreams, NothingAroundATextIsRead) {
  // 64 KiB is a multiple of the usual page sizes, as mprotect needs an address on a page border.
  constexpr size_t kPage = 0x10000;
  // Only the middle one of three stretches is made readable, so a read on either side of it ends
  // the test with a fault.
  void* const pages = mmap(nullptr, 3 * kPage, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  ASSERT_NE(pages, MAP_FAILED);
  char* const readable = static_cast<char*>(pages) + kPage;
  ASSERT_EQ(mprotect(readable, kPage, PROT_READ | PROT_WRITE), 0);
  // The stream reads the units in place, so the text really lies where it is put, at the very
  // edge.
  const auto stream = [&](char* place, std::u16string_view text) {
    auto* const units = reinterpret_cast<char16_t*>(place);
    std::ranges::copy(text, units);
    return TCharStreamUTF16(units, PLIndex(text.size()));
  };
  // The text begins at the edge, and the decision about a quotation mark behind a space must not
  // look for a word before it.
  EXPECT_EQ(stream(readable, u" \u00BB Non").FindLineBreak({0, 1}, false, nullptr), 1);
  const std::u16string_view last = u"ab cd ";
  // The six units end at the edge, and the range from 3 to 7 reaches one further. The break after
  // "ab " has to be found without reading that unit.
  EXPECT_TRUE(HasLineBreakInside(stream(readable + kPage - 2 * last.size(), last), {3, 4}));
  munmap(pages, 3 * kPage);
}

// The thread goes on from the last line's break; a new stream over the same text has to begin anew.
TEST(CharStreams, LinesBreakAlikeInWhateverOrderTheyAreAsked) {
  // Decimals, brackets, accents on spaces, Japanese, Thai and a no-break space follow each other
  // closely, so that different break rules meet in nearly each line.
  std::u16string units;
  for (int i = 0; i < 60; ++i)
    units +=
        u"It's 3.5 km (or so) ( \u0301 a (\u0301 b to \u6771\u4EAC\u99C5\u3002 "
        u"\u0E2A\u0E27\u0E31\u0E2A\u0E14\u0E35\u0E0A\u0E32\u0E27\u0E42\u0E25\u0E01 un-known\u00A0end; ";
  const auto text = PLString::Make(units);
  const TCharStreamPLString stream(text, nullptr);
  std::mt19937 random(5);
  // Keeps each question with its first answer, to be asked again of other streams.
  struct Line {
    PLRange room;
    const PLString* locale;
    PLIndex length;
  };
  std::vector<Line> lines;
  // Mostly each line begins where the one before it ended, as in real layout, which is what lets
  // the thread go on from its last break.
  for (PLIndex at = 0; lines.size() < 2000; at += lines.back().length) {
    const auto room = PLIndex(1 + random() % 90);
    // About one line in eight jumps elsewhere, as does one that would reach the end. A jump leaves
    // at least 100 units, more than the largest room of 90.
    if (random() % 8 == 0 || at + room >= stream.length()) at = PLIndex(random()) % (stream.length() - 100);
    // About one line in eight asks with another locale, so what was kept for the line before it
    // may not fit.
    const PLString* const locale = random() % 8 ? nullptr : PLSTR("ja");
    lines.push_back({{at, room}, locale, stream.FindLineBreak({at, room}, false, locale)});
  }
  // A new stream for each line has nothing of its own to go on from, which makes it the measure
  // for the answers above.
  for (const auto& [room, locale, length] : lines) {
    const TCharStreamPLString anew(text, nullptr);
    ASSERT_EQ(anew.FindLineBreak(room, false, locale), length) << room.location << "+" << room.length;
  }
  // ICU gets all of a text in chunks, and only the last words of another.
  Client client;
  const auto chunks = InChunks(client, units, 64);
  for (const auto& [room, locale, length] : lines)
    ASSERT_EQ(chunks->FindLineBreak(room, false, locale), length) << room.location << "+" << room.length;
}

TEST(CharStreams, AClientsChunksAreTakenOnceAndGivenBack) {
  for (const bool endsWithNothing : {false, true}) {
    Client client;
    client.endsWithNothing = endsWithNothing;
    // The stream is a temporary and is gone at the end of this statement, so all its chunks must
    // be back. Nine units in fours make three chunks; an empty one at the end makes a fourth,
    // which has to be released too.
    InChunks(client, u"some text", 4);
    EXPECT_EQ(client.given, endsWithNothing ? 4u : 3u);
    EXPECT_EQ(client.released, client.given);
  }
  // A callback may fail and give null. The stream then copies as an empty string, while a line in
  // it still gets the five units it has room for.
  const auto nothing = [](PLIndex, PLIndex, void*) { return PLStringRef(); };
  const TCharStreamCopyCallback missing(3, 5, nothing, nullptr);
  EXPECT_EQ(missing.CopyChars()->length(), 0);
  EXPECT_EQ(missing.FindLineBreak({3, 5}, false, nullptr), 5);
}

// ICU's own functions over chunks must see what they see over one buffer, wherever the borders fall.
TEST(ChunkedText, IsToICUAsTextInOnePiece) {
  // The seed is fixed, so the round and step in a message lead to the same text again.
  std::mt19937 random(11);
  for (int round = 0; round < 60; ++round) {
    std::u16string units;
    // The bound is drawn anew each time, so texts end at varying lengths, but never below 40
    // units.
    while (units.size() < 40 + random() % 90) {
      switch (random() % 6) {
        case 0:
          units += u"\U0001F600";
          break;
        case 1:
          units += char16_t(0xD800 + random() % 0x800);
          break;  // half a pair
        case 2:
          units += u" ";
          break;
        default:
          units += char16_t('a' + random() % 26);
      }
    }
    Client client;
    // Chunks of one to five units put many borders inside pairs, where ICU must still see one
    // character.
    const auto stream = InChunks(client, units, 1 + random() % 5);
    const auto length = int64_t(units.size());
    UErrorCode status = U_ZERO_ERROR;
    UText whole = UTEXT_INITIALIZER, chunked = UTEXT_INITIALIZER;
    utext_openUChars(&whole, units.data(), length, &status);
    ASSERT_NE(stream->OpenUText(&chunked), nullptr);
    ASSERT_EQ(utext_nativeLength(&chunked), length);

    for (int step = 0; step < 400; ++step) {
      // Up to two past the end, where both texts have to settle on the same position.
      const auto index = int64_t(random() % (units.size() + 3));
      UChar32 characters[2];
      int at = 0;
      for (UText* text : {&whole, &chunked}) {
        // Three of the calls go to the index; the other four move or read from where the last step
        // left off. A position that went wrong once would therefore spoil later steps, which is
        // why the native indexes are compared as well.
        switch (step % 7) {
          case 0:
            characters[at] = utext_next32From(text, index);
            break;
          case 1:
            characters[at] = utext_previous32From(text, index);
            break;
          case 2:
            characters[at] = utext_char32At(text, index);
            break;
          case 3:
            characters[at] = utext_next32(text);
            break;
          case 4:
            characters[at] = utext_previous32(text);
            break;
          case 5:
            // Moves by -4 to 4 characters and gives only whether it could, so the comparison of
            // positions is what tests the distance.
            characters[at] = utext_moveIndex32(text, int32_t(index % 9) - 4);
            break;
          default:
            characters[at] = utext_current32(text);
        }
        ++at;
      }
      ASSERT_EQ(characters[0], characters[1]) << "round " << round << " step " << step;
      ASSERT_EQ(utext_getNativeIndex(&whole), utext_getNativeIndex(&chunked))
          << "round " << round << " step " << step;
    }

    UText copy = UTEXT_INITIALIZER;
    // A shallow clone shares the characters and has its own position, which must begin as that of
    // the source.
    ASSERT_NE(utext_clone(&copy, &chunked, false, true, &status), nullptr);
    EXPECT_TRUE(utext_equals(&copy, &chunked));
    UBreakIterator* const breaks[] = {ubrk_open(UBRK_LINE, "en", units.data(), int32_t(length), &status),
                                      ubrk_open(UBRK_LINE, "en", nullptr, 0, &status)};
    // The iterator makes a shallow clone for itself, so the texts can be closed before it below.
    ubrk_setUText(breaks[1], &copy, &status);
    ASSERT_TRUE(U_SUCCESS(status));
    for (int32_t at = 0; at != UBRK_DONE;) {
      // The assignment inside carries the position to the loop's condition. Both iterators have to
      // reach the end in the same step.
      ASSERT_EQ(at = ubrk_next(breaks[0]), ubrk_next(breaks[1]));
    }
    // Going backwards from indexes that need not be breaks tests access in the other direction.
    for (int32_t at = 0; at <= length; at += 7)
      ASSERT_EQ(ubrk_preceding(breaks[0], at), ubrk_preceding(breaks[1], at));
    utext_close(&copy);
    utext_close(&chunked);
    utext_close(&whole);
    ubrk_close(breaks[0]);
    ubrk_close(breaks[1]);
  }
}

TEST(ChunkedText, ExtractsIntoBuffersOfAnySize) {
  Client client;
  // The first chunk ends between the halves of the pair at 2 and 3.
  const auto stream = InChunks(client, u"ab\U0001F600cd", 3);
  UText text = UTEXT_INITIALIZER;
  stream->OpenUText(&text);
  // Borders within the pair move back to its start: from 3 on, four units are copied, and from 1
  // to 3 only b. A limit of 99 is cut to the end. The length is that of the whole range even if
  // the buffer holds less: 6 with room for 2. A buffer that is exactly full gets a warning, as no
  // terminator fits.
  const struct {
    int64_t start, limit;
    int32_t capacity, length;
    UErrorCode status;
    const char16_t* copied;
  } cases[] = {
      {0, 6, 10, 6, U_ZERO_ERROR, u"ab\U0001F600cd"},
      {3, 99, 10, 4, U_ZERO_ERROR, u"\U0001F600cd"},
      {1, 3, 10, 1, U_ZERO_ERROR, u"b"},
      {0, 6, 6, 6, U_STRING_NOT_TERMINATED_WARNING, u"ab\U0001F600cd"},
      {0, 6, 2, 6, U_BUFFER_OVERFLOW_ERROR, u"ab"},
      {-1, 6, 10, 0, U_INDEX_OUTOFBOUNDS_ERROR, u""},
      {4, 3, 10, 0, U_INDEX_OUTOFBOUNDS_ERROR, u""},
      {0, 6, -1, 0, U_ILLEGAL_ARGUMENT_ERROR, u""},
  };
  for (const auto& [start, limit, capacity, length, expected, copied] : cases) {
    // One unit more than the largest capacity, all zeros, so the copied text can be read as a
    // string even where no terminator was written.
    char16_t buffer[11] = {};
    UErrorCode status = U_ZERO_ERROR;
    EXPECT_EQ(utext_extract(&text, start, limit, buffer, capacity, &status), length)
        << start << " " << capacity;
    EXPECT_EQ(status, expected);
    EXPECT_EQ(std::u16string_view(buffer), copied);
  }
  UErrorCode status = U_ZERO_ERROR;
  // A deep clone would need a copy of the characters, and is refused with an error and null; the
  // shallow one above is granted.
  EXPECT_EQ(utext_clone(nullptr, &text, true, true, &status), nullptr);
  EXPECT_EQ(status, U_UNSUPPORTED_ERROR);
  utext_close(&text);
}

}  // namespace
