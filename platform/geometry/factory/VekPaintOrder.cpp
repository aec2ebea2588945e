#include "VekPaintOrder.h"

#include <algorithm>
#include <cmath>
#include <queue>

namespace {

// Of the picture: what is narrower is not seen, and the stroke of a line covers so much of the shapes beside it.
constexpr double kVisible = 2e-4, kStroke = 5 * kVisible;

struct Seen {
  std::vector<VekMathVector> corners;
  double low[2], high[2], middle;
  double depth[3] = {0, 0, 0};  // of the shape's plane: depth[0] + depth[1] * x + depth[2] * y
  double GetDepth(double x, double y) const { return depth[0] + depth[1] * x + depth[2] * y; }
};

Seen Prepare(const VekSeenShape& shape) {
  Seen seen{shape.corners, {1e300, 1e300}, {-1e300, -1e300}, 0};
  const size_t n = shape.corners.size();
  VekMathVector middle, normal;
  for (size_t i = 0; i < n; ++i) {
    const VekMathVector &a = shape.corners[i], &b = shape.corners[(i + 1) % n];
    for (int k = 0; k < 2; ++k) seen.low[k] = std::min(seen.low[k], a[k]), seen.high[k] = std::max(seen.high[k], a[k]);
    middle += a / static_cast<double>(n);
    normal += a ^ b;
  }
  seen.middle = middle[2] + shape.nearer;
  double slope[2] = {0, 0};
  if (n == 2) {
    const VekMathVector along = shape.corners[1] - shape.corners[0];
    const double square = along[0] * along[0] + along[1] * along[1];
    for (int k = 0; k < 2; ++k) slope[k] = square > 0 ? along[2] * along[k] / square : 0;
  } else if (constexpr double kEdgeOn = 1e-3; std::fabs(normal[2]) > kEdgeOn * normal.Norm()) {
    for (int k = 0; k < 2; ++k) slope[k] = -normal[k] / normal[2];
  }
  seen.depth[0] = seen.middle - slope[0] * middle[0] - slope[1] * middle[1];
  seen.depth[1] = slope[0], seen.depth[2] = slope[1];
  return seen;
}

// The corners of the part that lies in `by`, or less than `margin` beside it. `by` is convex and no line.
std::vector<VekMathVector> Clip(std::vector<VekMathVector> corners, const Seen& by, double margin) {
  const size_t n = by.corners.size();
  double turn = 0;
  for (size_t i = 0; i < n; ++i) {
    const VekMathVector &a = by.corners[i], &b = by.corners[(i + 1) % n];
    turn += a[0] * b[1] - a[1] * b[0];
  }
  std::vector<VekMathVector> kept;
  for (size_t i = 0; i < n && !corners.empty(); ++i) {
    const VekMathVector &a = by.corners[i], &b = by.corners[(i + 1) % n];
    const auto inside = [&](const VekMathVector& p) {
      return std::copysign(1.0, turn) * ((b[0] - a[0]) * (p[1] - a[1]) - (b[1] - a[1]) * (p[0] - a[0])) +
             margin * std::hypot(b[0] - a[0], b[1] - a[1]);
    };
    kept.clear();
    const size_t sides = corners.size() == 2 ? 1 : corners.size();
    for (size_t j = 0; j < sides; ++j) {
      const VekMathVector &p = corners[j], &q = corners[(j + 1) % corners.size()];
      const double atP = inside(p), atQ = inside(q);
      if (atP >= 0) kept.push_back(p);
      if ((atP >= 0) != (atQ >= 0)) kept.push_back(p + (q - p) * (atP / (atP - atQ)));
      if (sides == 1 && atQ >= 0) kept.push_back(q);
    }
    corners = kept;
  }
  return corners;
}

// Positive when `a` covers `b`, negative when `b` covers `a`, 0 when none does. `size`: of the picture.
double Compare(const Seen& a, const Seen& b, double size) {
  if (a.corners.size() == 2 && b.corners.size() == 2) return 0;
  const double visible = kVisible * size;
  const bool isLine = b.corners.size() == 2, hasLine = isLine || a.corners.size() == 2;
  const double margin = hasLine ? kStroke * size : 0;
  const std::vector<VekMathVector> common = isLine ? Clip(b.corners, a, margin) : Clip(a.corners, b, margin);
  if (common.size() < 2) return 0;
  double x = 0, y = 0, area = 0, length = 0;
  for (size_t i = 0; i < common.size(); ++i) {
    const VekMathVector p = common[i] - common[0], q = common[(i + 1) % common.size()] - common[0];
    x += common[i][0] / static_cast<double>(common.size()), y += common[i][1] / static_cast<double>(common.size());
    area += 0.5 * (p[0] * q[1] - p[1] * q[0]);
    length = std::max(length, std::hypot(p[0], p[1]));
  }
  // Neighbours share a side: what they cover both is as long as that, but has no width. Of a line, half is enough:
  // small curves consist of lines that are not seen alone.
  const std::vector<VekMathVector>& line = isLine ? b.corners : a.corners;
  if (hasLine ? length < std::min(visible, 0.5 * std::hypot(line[1][0] - line[0][0], line[1][1] - line[0][1]))
              : std::fabs(area) < visible * length)
    return 0;
  return a.GetDepth(x, y) - b.GetDepth(x, y);
}

}  // namespace

std::vector<int> VekFindPaintOrder(const std::vector<VekSeenShape>& shapes) {
  std::vector<Seen> seen;
  double low[2] = {1e300, 1e300}, high[2] = {-1e300, -1e300};
  for (const VekSeenShape& shape : shapes) {
    seen.push_back(Prepare(shape));
    for (int k = 0; k < 2; ++k)
      low[k] = std::min(low[k], seen.back().low[k]), high[k] = std::max(high[k], seen.back().high[k]);
  }
  // Shapes meet in the tiles of a grid; a pair belongs to the first tile that both reach. Many small shapes need small
  // tiles, as long as each lies in few of them.
  const double size = std::max({high[0] - low[0], high[1] - low[1], 1e-300});
  for (Seen& shape : seen)
    if (shape.corners.size() == 2)
      for (int k = 0; k < 2; ++k) shape.low[k] -= kStroke * size, shape.high[k] += kStroke * size;
  const auto lieInFew = [&](int count) {
    constexpr double kFew = 4;
    double covered = 0;
    for (const Seen& shape : seen)
      covered +=
          (1 + (shape.high[0] - shape.low[0]) / size * count) * (1 + (shape.high[1] - shape.low[1]) / size * count);
    return covered <= kFew * static_cast<double>(seen.size());
  };
  constexpr int kFewestTiles = 96, kMostTiles = 1536;
  int count = kFewestTiles;
  while (count < kMostTiles && static_cast<size_t>(count) * count < seen.size() && lieInFew(2 * count)) count *= 2;
  const auto tile = [&](double at, int k) {
    return std::clamp(static_cast<int>((at - low[k]) / size * count), 0, count - 1);
  };
  std::vector<std::vector<int>> tiles(static_cast<size_t>(count) * count);
  for (int i = 0; i < static_cast<int>(seen.size()); ++i)
    for (int x = tile(seen[i].low[0], 0); x <= tile(seen[i].high[0], 0); ++x)
      for (int y = tile(seen[i].low[1], 1); y <= tile(seen[i].high[1], 1); ++y) tiles[x * count + y].push_back(i);

  std::vector<std::vector<int>> above(seen.size()), below(seen.size());  // what covers this shape, and what it covers
  std::vector<size_t> waits(seen.size(), 0);                             // how many below it are not painted yet
  for (int x = 0; x < count; ++x)
    for (int y = 0; y < count; ++y) {
      const std::vector<int>& here = tiles[x * count + y];
      for (size_t m = 0; m < here.size(); ++m)
        for (size_t n = m + 1; n < here.size(); ++n) {
          const Seen &a = seen[here[m]], &b = seen[here[n]];
          if (tile(std::max(a.low[0], b.low[0]), 0) != x || tile(std::max(a.low[1], b.low[1]), 1) != y) continue;
          const double order = Compare(a, b, size);
          if (order == 0) continue;
          const int upper = order > 0 ? here[m] : here[n], lower = order > 0 ? here[n] : here[m];
          above[lower].push_back(upper), below[upper].push_back(lower);
          ++waits[upper];
        }
    }

  std::vector<bool> isPainted(seen.size(), false);
  // Where all wait for each other: goes down from one shape to the next until a ring is closed, whose farthest shape
  // begins.
  const auto breakRing = [&](int from) {
    std::vector<int> way;
    while (std::find(way.begin(), way.end(), from) == way.end()) {
      way.push_back(from);
      from = *std::find_if(below[from].begin(), below[from].end(), [&](int lower) { return !isPainted[lower]; });
    }
    return *std::min_element(std::find(way.begin(), way.end(), from), way.end(),
                             [&](int a, int b) { return seen[a].middle < seen[b].middle; });
  };
  using Entry = std::pair<double, int>;
  std::priority_queue<Entry, std::vector<Entry>, std::greater<>> ready;
  for (int i = 0; i < static_cast<int>(seen.size()); ++i)
    if (waits[i] == 0) ready.emplace(seen[i].middle, i);
  std::vector<int> order;
  for (int first = 0; order.size() < seen.size();) {
    while (isPainted[first]) ++first;
    int next = 0;
    if (ready.empty()) {
      next = breakRing(first);
    } else {
      next = ready.top().second;
      ready.pop();
    }
    if (isPainted[next]) continue;
    isPainted[next] = true;
    order.push_back(next);
    for (const int upper : above[next])
      if (--waits[upper] == 0) ready.emplace(seen[upper].middle, upper);
  }
  return order;
}
