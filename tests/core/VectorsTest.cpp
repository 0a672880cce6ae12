/*
 * Runs TInlineVector through a long random series of operations beside a std::vector and compares
 * the two after each step. A second test checks where the elements are stored and what happens
 * when a length is too large to allocate. The random test uses an inline capacity of 4 and lengths
 * that keep crossing it, so contents move between the object and the heap many times.
 */
#include <gmock/gmock.h>

#include <memory>
#include <random>
#include <vector>

#include "core/TInlineVector.h"

namespace {

using testing::ElementsAre;

// Every operation, on both sides of the inline capacity, against the standard vector. The elements own
// memory, so that a lost, doubled or unmade one is seen by the sanitizers.
TEST(InlineVector, DoesWhatTheStandardVectorDoes) {
  using Element = std::shared_ptr<int>;
  // A fixed seed makes each run the same, so a failing step number can be reproduced.
  std::mt19937 random(7);
  TInlineVector<Element, 4> vector, spare;
  std::vector<Element> model;
  for (int step = 0; step < 20000; ++step) {
    const Element value = std::make_shared<int>(step);
    // The position may equal the size, which means inserting at the end, and the count runs from 0
    // to 3, so empty insertions and erasures occur too.
    const size_t at = random() % (model.size() + 1), count = random() % 4;
    const size_t end = std::min(model.size(), at + count);
    // Cases 11 to 13 all erase and can be drawn only above 12 elements. This keeps the length from
    // growing without end.
    switch (random() % (model.size() > 12 ? 14 : 11)) {
      case 0:
        vector.push_back(value), model.push_back(value);
        break;
      case 1:
        vector.insert(vector.begin() + at, value), model.insert(model.begin() + at, value);
        break;
      case 2:
        vector.insert(vector.begin() + at, count, value), model.insert(model.begin() + at, count, value);
        break;
      case 3: {
        const std::vector<Element> more(count, value);
        vector.insert(vector.begin() + at, more.begin(), more.end());
        model.insert(model.begin() + at, more.begin(), more.end());
        break;
      }
      case 4:
        // This may shrink or grow. New elements are null pointers in both vectors.
        vector.resize(at + count), model.resize(at + count);
        break;
      case 5:
        // Copies out and moves back. The next case does it the other way round, so both kinds of
        // assignment meet full, empty and moved-from targets.
        spare = vector, vector = std::move(spare);
        break;
      case 6:
        spare = std::move(vector), vector = spare;
        break;
      case 7:
        vector = TInlineVector<Element, 4>(vector);
        break;
      case 8:
        if (model.empty()) break;
        // The argument lies inside the vector itself, so it must still be readable when the
        // insertion moves the elements to a larger block.
        vector.push_back(vector.front()), model.push_back(model.front());
        vector.insert(vector.begin(), vector.back()), model.insert(model.begin(), model.back());
        break;
      case 9:
        vector.assign(count, value), model.assign(count, value);
        break;
      case 10:
        if (!model.empty()) vector.pop_back(), model.pop_back();
        break;
      default:
        vector.erase(vector.begin() + at, vector.begin() + end),
            model.erase(model.begin() + at, model.begin() + end);
    }
    // Shared pointers compare by address, so each element must be the very same object, not just
    // an equal number.
    ASSERT_TRUE(std::equal(vector.begin(), vector.end(), model.begin(), model.end())) << "step " << step;
  }
}

TEST(InlineVector, KeepsShortContentsInsideAndRefusesImpossibleLengths) {
  TInlineVector<double, 30> vector(30);
  const auto isInside = [&] {
    const auto* data = reinterpret_cast<const char*>(vector.data());
    const auto* self = reinterpret_cast<const char*>(&vector);
    // The elements count as inside when their address falls within the bytes of the vector object.
    return data > self && data < self + sizeof(vector);
  };
  EXPECT_TRUE(isInside());
  // The 31st element exceeds the inline capacity of 30 and moves the contents out.
  vector.push_back(1);
  EXPECT_FALSE(isInside());
  // A quarter of SIZE_MAX elements of 8 bytes each overflows the byte count. The refusal must
  // leave the 31 elements as they were.
  EXPECT_THROW(vector.resize(SIZE_MAX / 4), std::bad_array_new_length);
  EXPECT_EQ(vector.size(), 31u);
}

}  // namespace
