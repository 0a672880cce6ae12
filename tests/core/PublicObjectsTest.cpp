/*
 * Checks the templates that wrap a C++ object in a reference-counted one. TPLTraits gives the
 * wrapper its type and says which of equality, hash and description are passed on to the embedded
 * object; what isn't passed on falls back to the identity of the wrapper. Later tests cover the
 * order of destruction and the cloning of runs, where several concrete wrappers share one public
 * type and must keep their own kind when cloned.
 */
#include <gtest/gtest.h>

#include "core/TPLBase.h"
#include "platform/plinth/PLString.h"

namespace {

struct TLabel {
  int value;
  // The log may be null. It isn't owned, and it has to outlive the label, whose destructor still
  // writes to it.
  std::string* log;

  explicit TLabel(int value, std::string* log = nullptr) : value(value), log(log) {}
  ~TLabel() {
    if (log) *log += "embedded ";
  }
  bool operator==(const TLabel& other) const { return value == other.value; }
  uint64_t Hash() const { return uint64_t(value); }
  // A value of 0 gives null, which stands for an object without a description of its own.
  TPLRef<PLString> DebugDescription() const { return value ? PLFormat("value %d", value) : nullptr; }
};
// The structs derived from TLabel add nothing. They exist because traits are chosen by type, so
// each combination of forwards needs a type of its own.
struct TContent : TLabel {
  using TLabel::TLabel;
};
struct TAddressed : TLabel {
  using TLabel::TLabel;
};
struct TUnequal : TLabel {
  using TLabel::TLabel;
};

}  // namespace

// A specialization can't be written inside the unnamed namespace, which is why that is closed here
// and reopened afterwards. It also has to come before the first use of TPLBase with this type.
template <>
struct TPLTraits<TContent> {
  static constexpr PLType kType{"QLContent"};
  static constexpr TPLForwards kForwards{.equality = true, .hash = true, .description = true};
};
template <>
struct TPLTraits<TAddressed> {
  static constexpr PLType kType{"QLAddressed"};
  static constexpr TPLForwards kForwards{.equality = true};
};
template <>
struct TPLTraits<TUnequal> {
  static constexpr PLType kType{"QLUnequal"};
  static constexpr TPLForwards kForwards{.hash = true};
};

namespace {

struct QLContent final : TPLBase<TContent> {
  using TPLBase::TPLBase;
  // The embedded object is still intact at this point, so the hook may use it.
  void willDestroy() override {
    if (object.log) *object.log += "hook ";
  }
};
using QLAddressed = TPLBase<TAddressed>;
using QLUnequal = TPLBase<TUnequal>;

TEST(PublicObjects, AskTheEmbeddedObjectWhatTheirTypeSays) {
  const auto a = TPLBase_NEW<QLContent>(7), b = TPLBase_NEW<QLContent>(7);
  EXPECT_TRUE(PLEqual(a, b));
  EXPECT_EQ(PLHash(a), PLHash(b));
  EXPECT_FALSE(PLEqual(a, TPLBase_NEW<QLContent>(8)));

  const auto c = TPLBase_NEW<QLAddressed>(7), d = TPLBase_NEW<QLAddressed>(7);
  EXPECT_TRUE(PLEqual(c, d));
  // Equality is passed on but the hash is not, so two equal objects have different hashes.
  EXPECT_NE(PLHash(c), PLHash(d));
  EXPECT_FALSE(PLEqual(a, c)) << "another type";

  const auto e = TPLBase_NEW<QLUnequal>(7), f = TPLBase_NEW<QLUnequal>(7);
  // Here only the hash is passed on. Equal hashes don't make the objects equal, and each equals
  // only itself.
  EXPECT_FALSE(PLEqual(e, f));
  EXPECT_TRUE(PLEqual(e, e));
  EXPECT_EQ(PLHash(e), PLHash(f));

  // With a forwarded description, the type name is followed by a colon and the text is added in
  // braces. Without one, as in the next line, there is neither.
  EXPECT_EQ(a->describe()->utf8(), PLFormat("<QLContent: %p>{value 7}", a.get())->utf8());
  EXPECT_EQ(c->describe()->utf8(), PLFormat("<QLAddressed %p>", c.get())->utf8());
  EXPECT_EQ(TPLBase_NEW<QLContent>(0)->describe()->utf8().back(), '>') << "no description of its own";
  EXPECT_EQ(PLCast<QLContent>(a.get()), a.get());
  // The cast compares types and gives null for another one, even though both embed a TLabel.
  EXPECT_EQ(PLCast<QLAddressed>(a.get()), nullptr);
}

TEST(PublicObjects, RunTheirHookBeforeTheEmbeddedObjectDies) {
  std::string log;
  // The log is declared before the object, so it is still there when the destructor writes to it.
  auto object = TPLBase_NEW<QLContent>(1, &log);
  EXPECT_EQ(PLGetRetainCount(object), 1);
  object = nullptr;
  EXPECT_EQ(log, "hook embedded ");
}

struct TPiece {
  enum class SubrangingStyle { Plain, Clusters };
  PLRange range;

  explicit TPiece(PLRange range) : range(range) {}
  TPiece(const TPiece& other) = default;
  // The part replaces the range as it is and isn't an offset into the old one: {4, 2} out of {3,
  // 9} stays {4, 2}.
  TPiece(const TPiece&, PLRange part, SubrangingStyle) : range(part) {}
  virtual ~TPiece() = default;
  // This reveals which class a clone really has, since the range alone would look the same if a
  // ruby piece were copied as a plain one.
  virtual const char* Kind() const { return "plain"; }
  bool operator==(const TPiece& other) const { return range == other.range; }
};
struct TRubyPiece : TPiece {
  using TPiece::TPiece;
  TRubyPiece(const TRubyPiece& other, PLRange part, SubrangingStyle style) : TPiece(other, part, style) {}
  const char* Kind() const override { return "ruby"; }
};

}  // namespace

template <>
struct TPLTraits<TPiece> {
  static constexpr PLType kType{"QLPiece"};
  static constexpr TPLForwards kForwards{.equality = true};
};

namespace {

// This is the type that users hold. Both concrete wrappers below derive from it and use the traits
// of TPiece, so a reference to it can hold either and both report the type QLPiece.
struct QLPiece : TPLRunHandle<QLPiece, TPiece> {};
struct QLPlainPiece final : TPLRunBase<QLPlainPiece, TPiece, QLPiece> {
  using TPLRunBase::TPLRunBase;
};
struct QLRubyPiece final : TPLRunBase<QLRubyPiece, TRubyPiece, QLPiece> {
  using TPLRunBase::TPLRunBase;
};

TEST(PublicObjects, RunsAreClonedAsTheirOwnKind) {
  const TPLRef<QLPiece> plain = TPLBase_NEW<QLPlainPiece>(PLRange{3, 9});
  const TPLRef<QLPiece> ruby = TPLBase_NEW<QLRubyPiece>(PLRange{3, 9});
  EXPECT_TRUE(PLEqual(plain, ruby)) << "one type, compared as their common base";
  // The clone is made through the common handle, yet it must contain a TRubyPiece and not just its
  // TPiece part.
  EXPECT_STREQ(ruby->CloneEntire()->run().Kind(), "ruby");
  const auto part = ruby->CloneRange({4, 2}, TPiece::SubrangingStyle::Clusters);
  EXPECT_STREQ(part->run().Kind(), "ruby");
  EXPECT_EQ(part->run().range, (PLRange{4, 2}));
  EXPECT_EQ(part->type().name, std::string("QLPiece"));
}

}  // namespace
