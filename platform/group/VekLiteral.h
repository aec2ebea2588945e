#pragma once

#include <algorithm>
#include <cstddef>

// A text as the parameter of a template.
template <size_t kSize>
struct VekLiteral {
  char text[kSize];
  constexpr VekLiteral(const char (&from)[kSize]) { std::copy_n(from, kSize, text); }
};
