/*
 * Tries the platform's observers, notification center, weak table and parameter check through
 * their public calls. In the observer tests callbacks append strings to a list, so one comparison
 * shows who was told, about what and in which order. The weak table is tried under a race, with
 * one thread looking up addresses while another makes and destroys the objects behind them. The
 * last test puts its own sink into the log and takes it out again at its end.
 */
#include <gmock/gmock.h>

#include <thread>

#include "platform/bedrock/KXException.h"
#include "platform/bedrock/KXObservers.h"
#include "platform/bedrock/KXWeakTable.h"
#include "platform/plinth/PLLog.h"
#include "platform/plinth/PLNotificationCenter.h"
#include "platform/plinth/PLNumber.h"

namespace {

using testing::ElementsAre;

TEST(Observers, HearOfTheirPropertyInOrder) {
  KXObservers observers;
  std::vector<std::string> heard;
  // Makes a callback that carries its observer's name and writes to the shared list. It holds the
  // list by reference, so the list must outlive the observers' last call.
  const auto note = [&](const char* who) {
    return [&heard, who](const PLString* property, KXChange change) {
      heard.push_back(std::string(who) + (change == KXChange::Will ? " will " : " did ") + property->utf8());
    };
  };
  // The same address is used for two properties, so the removal below must go by observer and
  // property together: "a" still hears that the name did change, but no longer the size.
  observers.add(&heard, PLSTR("size"), note("a"));
  observers.add(&observers, PLSTR("size"), note("b"));
  observers.add(&heard, PLSTR("name"), note("a"));
  observers.willChange(PLSTR("size"));
  observers.willChange(PLSTR("name"));
  observers.remove(&heard, PLSTR("size"));
  observers.didChange(PLSTR("name"));
  observers.didChange(PLSTR("size"));
  EXPECT_THAT(heard, ElementsAre("a will size", "b will size", "a will name", "a did name", "b did size"));
}

TEST(NotificationCenter, PostsReachWhoAskedForThem) {
  // Static, so that a callback without captures can reach it.
  static std::vector<std::string> heard;
  const auto callback = [](void* observer, const PLString* name, PLTypeRef object,
                           const PLDictionary* userInfo) {
    heard.push_back(std::string(static_cast<const char*>(observer)) + " " + name->utf8() +
                    (object ? " object" : "") + (userInfo ? " info" : ""));
    PLNotificationCenterRemoveObserver(observer, name);  // observers may leave while they are told
  };
  char any[] = "any", one[] = "one", other[] = "other";
  // Two numbers of equal value. The third observer asks for the second one and hears nothing, so
  // objects are matched by identity and not by equality.
  const auto object = PLNumber::Make(1), equalObject = PLNumber::Make(1);
  PLNotificationCenterAddObserver(any, callback, PLSTR("changed"), nullptr);
  PLNotificationCenterAddObserver(one, callback, PLSTR("changed"), object);
  PLNotificationCenterAddObserver(other, callback, PLSTR("changed"), equalObject);
  PLNotificationCenterAddObserver(any, callback, PLSTR("moved"), nullptr);
  PLNotificationCenterPost(PLSTR("changed"), object, PLDictionary::Make({}));
  // Nobody is left to hear this: both observers of this object removed themselves during the first
  // post.
  PLNotificationCenterPost(PLSTR("changed"), object, nullptr);
  // A null name ends the observer's remaining registrations, here the one for "moved", so the next
  // post adds nothing to the list.
  PLNotificationCenterRemoveObserver(any, nullptr);
  PLNotificationCenterPost(PLSTR("moved"), nullptr, nullptr);
  EXPECT_THAT(heard, ElementsAre("any changed object info", "one changed object info"));
}

struct Listed final : PLTyped<Listed> {
  static constexpr PLType kType{"Listed"};
  explicit Listed(KXWeakTable& table) : table(table) { table.add(this); }
  // The object stays listed until its destructor runs, so a lookup from another thread can meet an
  // object that is already on its way out.
  ~Listed() { table.remove(this); }
  KXWeakTable& table;
};

TEST(WeakTable, GivesLiveObjectsOnly) {
  KXWeakTable table;
  std::atomic<PLTypeRef> latest{nullptr};
  std::atomic<bool> done{false};
  std::thread seeker([&] {
    while (!done) {
      const PLTypeRef address = latest;
      const auto found = table.member(address);
      // Both outcomes are right, since the object may die between the load and the lookup. What is
      // found must sit at the address asked for, though it can be a later object that reuses the
      // memory.
      EXPECT_TRUE(!found || found.get() == address);
    }
  });
  for (int i = 0; i < 5000; ++i) {
    const auto object = PLMake<Listed>(table);
    latest = object.get();
    EXPECT_EQ(table.member(object).get(), object.get());
  }
  // Must come before the join, because the seeker loops until it sees this.
  done = true;
  seeker.join();
  // The address is still that of the last object, which died at the end of its loop step, so the
  // table must give nothing for it.
  EXPECT_FALSE(table.member(latest));
}

TEST(Exceptions, SayWhichParameterIsWrong) {
  std::string logged;
  PLLogSetSink([&](PLLogLevel, const std::string& message) { logged = message; });
  KXRequire(true, "name != nil");
  EXPECT_EQ(logged, "");
  try {
    KXRequire(false, "name != nil");
    FAIL();
  } catch (const KXException& exception) {
    EXPECT_EQ(exception.reason->utf8(), "Invalid parameter not satisfying: name != nil");
  }
  // Only the end is compared, which leaves the log free to put something before the message.
  EXPECT_THAT(logged, testing::EndsWith("Invalid parameter not satisfying: name != nil"));
  // The sink writes to a local string, so it has to go before that string does.
  PLLogSetSink(nullptr);
}

}  // namespace
