#include <gtest/gtest.h>

#include "platform/bedrock/KXArchive.h"
#include "platform/bedrock/KXArchivedClass.h"
#include "platform/bedrock/KXException.h"
#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLCharacterSet.h"
#include "platform/plinth/PLError.h"
#include "platform/plinth/PLNumber.h"
#include "platform/plinth/PLURL.h"

namespace {

struct Note final : PLTyped<Note> {
  static constexpr PLType kType{"Note"};
  explicit Note(PLTypeRef content) : content(PLShare(PLObjectOf(content))) {}
  bool equal(const PLObject& other) const override {
    return PLEqual(content, static_cast<const Note&>(other).content);
  }
  const TPLRef<const PLObject> content;
};

constexpr std::string_view kNotes[] = {"Note"};
constexpr KXArchivedClass kNoteClass{
    "Note", &Note::kType,
    [](PLTypeRef note, KXCoder& coder) { coder.encode(PLSTR("content"), PLCast<Note>(note)->content); },
    [](const KXCoder& coder) -> TPLRef<const PLObject> {
      const PLTypeRef content = coder.decode(PLSTR("content"));
      return content ? PLMake<Note>(content) : nullptr;
    }};

std::string Text(const PLData& data) {
  return {reinterpret_cast<const char*>(data.bytes().data()), data.bytes().size()};
}

TPLRef<const PLObject> Unarchived(std::string_view text, std::span<const std::string_view> allowed = kNotes) {
  return KXUnarchive(std::as_bytes(std::span(text)), PLSTR("root"), allowed);
}

TEST(Archive, WhatIsArchivedComesBackEqual) {
  KXRegisterArchivedClass(kNoteClass);
  const auto axes = PLDictionary::Make({{PLNumber::Make(0x77676874), PLNumber::Make(650.5)}});
  const auto object = PLArray::Make({
      PLMake<Note>(PLDictionary::Make({{PLSTR("inner"), PLMake<Note>(axes)}, {PLSTR("none"), kPLNull}})),
      PLDictionary::Make({{PLSTR("$class"), PLSTR("a key like any other")}}),
      PLURL::MakeWithPath("/fonts/a b.ttf"),
      PLSet::Make({PLSTR("en"), PLSTR("ar")}),
      PLCharacterSet::MakePattern(u"[a-z\\U0001F600]"),
  });
  const auto archive = KXArchive(PLSTR("root"), object);
  EXPECT_TRUE(PLEqual(KXUnarchive(archive->bytes(), PLSTR("root"), kNotes), object));
  EXPECT_FALSE(KXUnarchive(archive->bytes(), PLSTR("another key"), kNotes));
  EXPECT_THROW(KXUnarchive(archive->bytes(), PLSTR("root"), {}), KXException) << "notes are not expected";
}

TEST(Archive, RefusesObjectsThatCannotComeBack) {
  const auto loop = PLMake<PLMutableArray>();
  loop->append(static_cast<PLTypeRef>(loop.get()));
  EXPECT_THROW(KXArchive(PLSTR("root"), loop), KXException);
  loop->remove(0);
  EXPECT_THROW(KXArchive(PLSTR("root"), nullptr), KXException);
  EXPECT_THROW(KXArchive(PLSTR("root"), PLMake<PLError>(kPLErrorDomainPOSIX, 1, nullptr)), KXException);
  EXPECT_THROW(KXArchive(PLSTR("root"), PLSTR("\x01")), KXException);
}

TEST(Archive, DamageIsRefused) {
  KXRegisterArchivedClass(kNoteClass);
  const auto list = [](std::string_view object) {
    return "<plist><dict><key>root</key>" + std::string(object) + "</dict></plist>";
  };
  std::string alike;  // keys and counts are the same
  for (int i = 0; i < 1000; ++i)
    alike += "<dict><key>a</key><array><integer>" + std::to_string(i) + "</integer></array></dict>";
  const struct {
    std::string text;
    const char* why;
  } cases[] = {
      {"", "nothing"},
      {"<plist><string>root</string></plist>", "no dictionary"},
      {list("<dict><key>$class</key><true/></dict>"), "a class without name"},
      {list("<dict><key>$class</key><string>Unknown</string></dict>"), "a class that is not allowed"},
      {list("<dict><key>$class</key><string>Note</string></dict>"), "an object without its values"},
      {list("<dict><key>$class</key><string>KXURL</string></dict>"), "a URL without text"},
      {list("<dict><key>$class</key><string>KXSet</string><key>members</key><true/></dict>"), "no members"},
      {list("<dict><key>$class</key><string>KXSet</string><key>members</key><array>" + alike +
            "</array></dict>"),
       "a set that would take quadratic time"},
      {list("<dict><key>$class</key><string>KXDictionary</string><key>keys</key><array><true/></array>"
            "<key>values</key><array/></dict>"),
       "a key without value"},
      {list("<dict><key>$class</key><string>KXCharacterSet</string><key>ranges</key>"
            "<array><integer>9</integer><integer>1114112</integer></array></dict>"),
       "characters beyond the last"},
  };
  for (const auto& [text, why] : cases) EXPECT_THROW(Unarchived(text), KXException) << why;

  // Whatever one changed byte makes of an archive: an object or a refusal, never more.
  const auto object = PLArray::Make({PLMake<Note>(PLSet::Make({PLSTR("a")})), PLURL::MakeWithPath("/a"),
                                     PLCharacterSet::MakeRange('a', 'z'),
                                     PLDictionary::Make({{kPLNull, PLNumber::Make(1)}})});
  const std::string whole = Text(*KXArchive(PLSTR("root"), object));
  int refused = 0;
  for (size_t i = 0; i < whole.size(); ++i) {
    EXPECT_THROW(Unarchived(std::string_view(whole).substr(0, std::min(i, whole.size() - 2))), KXException);
    for (const char noise : {'\0', '<', '9', '\xFF'}) {
      std::string damaged = whole;
      damaged[i] = noise;
      try {
        Unarchived(damaged);
      } catch (const KXException&) {
        ++refused;
      }
    }
  }
  EXPECT_GT(refused, 0);
}

}  // namespace
