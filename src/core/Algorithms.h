// Small searches and hashes that many parts use.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <functional>
#include <iterator>
#include <utility>

namespace STL {

template <class... Values>
void hash_combine(size_t& seed, const Values&... values) {
  ((seed ^= std::hash<Values>()(values) + 0x9e3779b9 + (seed << 6) + (seed >> 2)), ...);
}

// One hash of several values, for tables in memory only.
template <class... Values>
size_t hash_val(const Values&... values) {
  size_t seed = 0;
  hash_combine(seed, values...);
  return seed;
}

// Into an ascending vector; equal values are kept.
template <class Vector>
void insert_sorted(Vector& vector, const typename Vector::value_type& value) {
  vector.insert(std::lower_bound(vector.begin(), vector.end(), value), value);
}

}  // namespace STL

// The entries of an ascending table between which the value lies: one entry twice when the value is
// that entry, give or take the tolerance, or lies outside the table.
template <class Table>
std::pair<uint16_t, uint16_t> IndexesBracketing(const Table& table, double value, double tolerance) {
  const size_t count = std::size(table);
  if (std::isnan(value) || count < 2 || value < table[0]) return {0, 0};
  const auto both = [](size_t index) { return std::pair(uint16_t(index), uint16_t(index)); };
  if (value >= table[count - 1]) return both(count - 1);
  size_t i = 0;
  while (value - table[i + 1] > tolerance) ++i;
  if (std::abs(value - table[i]) <= tolerance) return both(i);
  if (std::abs(value - table[i + 1]) <= tolerance) return both(i + 1);
  return {uint16_t(i), uint16_t(i + 1)};
}
