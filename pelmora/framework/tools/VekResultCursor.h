#pragma once

#include <algorithm>

#include "pelmora/framework/VekRaiseInput.h"

// A cursor leads through the results of an operator. It is -1 before the first one, and their number behind the last.

// Goes on to the next result, and tells whether there is one.
inline bool VekGoOn(int& cursor, int count) {
  cursor = std::min(cursor + 1, count);
  return cursor < count;
}

// Returns the current result. Without one, raises InvalidGetUse: `next` must come before `getter`.
template <class Results>
auto& VekGetCurrent(Results& results, int cursor, const char* next, const char* getter,
                    std::source_location position = std::source_location::current()) {
  const auto i = static_cast<size_t>(cursor);  // before the first one a huge number
  if (i >= results.size()) VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, next, getter, nullptr, position);
  return results[i];
}
