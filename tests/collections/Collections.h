// Queries over the fixture fonts, and their answers as text.
#pragma once

#include <gmock/gmock.h>
#include <quillet/Quillet.h>

#include <functional>
#include <mutex>

#include "platform/faceledger/FaceLedger.h"
#include "platform/plinth/PLLog.h"
#include "platform/plinth/PLNumber.h"
#include "support/Objects.h"
#include "support/Processes.h"

// PLAdopt takes over the reference that the Create function returns, so the descriptor is released
// with the last TPLRef to it.
inline TPLRef<__QLFontDescriptor> Asking(std::initializer_list<PLDictionary::Pair> attributes) {
  return PLAdopt(QLFontDescriptorCreateWithAttributes(PLDictionary::Make(attributes)));
}
// The temporary String lives until the end of the full expression, so its bare pointer is valid
// while the dictionary is built.
inline auto Family(const char* name) { return Asking({{kQLFontFamilyNameAttribute, String(name).get()}}); }
inline auto Named(const char* name) { return Asking({{kQLFontNameAttribute, String(name).get()}}); }

inline TPLRef<PLObject> Owned(PLTypeRef object) { return PLAdopt(PLObjectOf(object)); }

using Descriptors = std::vector<TPLRef<__QLFontDescriptor>>;
inline TPLRef<PLArray> List(const Descriptors& descriptors) { return PLArray::Make(descriptors); }

// The query and options are fixed at creation; the exclusions can only be set on the mutable copy,
// which is what is returned.
inline TPLRef<__QLFontCollection> Collection(const Descriptors& query, const Descriptors& exclusions = {},
                                             const PLDictionary* options = nullptr) {
  const auto fixed = PLAdopt(QLFontCollectionCreateWithFontDescriptors(List(query), options));
  const auto collection = PLAdopt(QLFontCollectionCreateMutableCopy(fixed));
  QLFontCollectionSetExclusionDescriptors(collection, List(exclusions));
  return collection;
}

// A null array gives "none" and an empty one "", so that a test can tell a missing answer from an
// empty one.
inline std::string Joined(const PLArray* values, const std::function<std::string(PLTypeRef)>& text = Text) {
  if (!values) return "none";
  std::string joined;
  for (PLTypeRef value : *values) joined += (joined.empty() ? "" : " ") + text(value);
  return joined;
}

inline std::string NamesOf(const PLArray* descriptors) {
  return Joined(descriptors, [](PLTypeRef descriptor) {
    return Text(Owned(QLFontDescriptorCopyAttribute(QLFontDescriptorRef(descriptor), kQLFontNameAttribute)));
  });
}

inline std::string FontsOf(QLFontCollectionRef collection) {
  return NamesOf(PLAdopt(QLFontCollectionCreateMatchingFontDescriptors(collection)));
}

// ASSERT_TRUE returns from this helper only, so a test goes on after a failed registration.
inline void Register(const std::string& fixture) {
  ASSERT_TRUE(QLFontManagerRegisterFontsForURL(PLURL::MakeWithPath(TEST_FONTS "/" + fixture),
                                               kQLFontManagerScopeProcess, nullptr));
}

// Without installed fonts, and with the log kept.
class WithoutFonts : public testing::Test {
 protected:
  // The folder does not exist, which leaves the fixtures a test registers. The sink locks because
  // messages may come from several threads at once.
  WithoutFonts() {
    XTSetFontFolders({"/nowhere"});
    PLLogSetSink([this](PLLogLevel level, const std::string& message) {
      const std::lock_guard lock(fLogLock);
      if (level != PLLogLevel::Debug) log.push_back(message);
    });
  }
  // The sink holds this, so it has to go before the log and its lock are destroyed.
  ~WithoutFonts() override { PLLogSetSink({}); }

  std::vector<std::string> log;

 private:
  std::mutex fLogLock;
};
