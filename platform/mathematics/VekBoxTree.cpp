/*
 * Keeps boxes in a binary tree inside one array and finds the pairs of boxes from two trees that
 * lie near each other. JoinRanges and JoinSlants build further arrays with the same node numbers,
 * so that the search can look up a node's box, range and slant by one index. FindNear walks down
 * both trees together and drops a pair of nodes as soon as one of these bounds shows a gap.
 */
#include "VekBoxTree.h"

#include <algorithm>

VekBoxTree::VekBoxTree(const std::vector<VekMathBox>& boxes) : size_(static_cast<int>(boxes.size())) {
  while (leaves_ < size_) leaves_ *= 2;
  // Node 0 stays unused, and node i has the children 2i and 2i + 1. With `leaves_` at 8, five
  // boxes fill nodes 8 to 12, and 13 to 15 keep default boxes.
  nodes_.resize(2 * static_cast<size_t>(leaves_));
  std::copy(boxes.begin(), boxes.end(), nodes_.begin() + leaves_);
  // Runs downwards because both children must be complete before their parent joins them.
  for (size_t i = static_cast<size_t>(leaves_) - 1; i > 0; --i)
    nodes_[i].AddInside(nodes_[2 * i]), nodes_[i].AddInside(nodes_[2 * i + 1]);
}

void VekBoxTree::AddTo(VekMathBox& box, int first, int last) const {
  // Clamps the inclusive range to the boxes present and makes its end exclusive; an empty range
  // leaves `box` unchanged.
  int left = std::max(first, 0) + leaves_, right = std::min(last, size_ - 1) + leaves_ + 1;
  for (; left < right; left /= 2, right /= 2) {
    // An odd left node is a second child, whose parent would also cover a box before the range, so
    // it is added by itself. With `leaves_` at 8, boxes 1 to 4 are covered by the nodes 9, 12 and
    // 5.
    if (left & 1) box.AddInside(Get(left++));
    if (right & 1) box.AddInside(Get(--right));
  }
}

std::vector<VekBoxTree::Range> VekBoxTree::JoinRanges(const std::vector<Range>& ranges) const {
  std::vector<Range> joint(nodes_.size());
  std::copy(ranges.begin(), ranges.end(), joint.begin() + leaves_);
  for (size_t i = static_cast<size_t>(leaves_) - 1; i > 0; --i)
    joint[i] = {std::min(joint[2 * i].low, joint[2 * i + 1].low), std::max(joint[2 * i].high, joint[2 * i + 1].high)};
  return joint;
}

std::vector<VekBoxTree::Slant> VekBoxTree::JoinSlants(const std::vector<Slant>& slants) const {
  std::vector<Slant> joint(nodes_.size());
  std::copy(slants.begin(), slants.end(), joint.begin() + leaves_);
  for (size_t i = static_cast<size_t>(leaves_) - 1; i > 0; --i) {
    const Slant &a = joint[2 * i], &b = joint[2 * i + 1];
    // A half without boxes has no line of its own and must not pull the joint one towards it.
    if (Get(static_cast<int>(2 * i + 1)).IsEmpty()) {
      joint[i] = a;
      continue;
    }
    // Midway between both lines, which lie nowhere farther from it than at their ends.
    const VekMathVector ways[] = {0.5 * (b.from - a.from), 0.5 * (b.to - a.to)};
    // If the ends lie 2 and 4 apart and the asides are 0.1 and 0.3, the joint aside is 0.3 + 2 =
    // 2.3.
    joint[i] = {a.from + ways[0], a.to + ways[1],
                std::max(a.aside, b.aside) + std::max(ways[0].Norm(), ways[1].Norm())};
  }
  return joint;
}

double VekBoxTree::Slant::GetDistanceTo(const Slant& other) const {
  const VekMathVector u = to - from, v = other.to - other.from, w = from - other.from;
  const double a = u * u, b = u * v, c = v * v, d = u * w, e = v * w;
  // The nearest places of two lines are one inside each, or an end of one of them.
  double least = HUGE_VAL;
  const auto take = [&](double s, double t) {
    // Clamping keeps each try on both lines, so no try can fall below the true distance.
    s = std::clamp(s, 0., 1.), t = std::clamp(t, 0., 1.);
    least = std::min(least, (w + u * s - v * t).SquareNorm());
  };
  // A line of length zero would divide by 0; its parameter becomes 0 instead.
  const auto divide = [](double x, double y) { return y > 0 ? x / y : 0; };
  for (const double end : {0., 1.}) {
    take(end, divide(e + end * b, c));
    take(divide(end * b - d, a), end);
  }
  const VekMathVector across = u ^ v;  // keeps its digits where the lines are nearly parallel
  if (const double area = across * across; area > 0) {
    const double s = (v ^ w) * across / area, t = (u ^ w) * across / area;
    // Outside these limits the nearest places include an end, which the loop above has already
    // tried.
    if (s > 0 && s < 1 && t > 0 && t < 1) take(s, t);
  }
  return std::sqrt(least);
}

// The search stops once `most` is exceeded, so a result of `most` + 1 pairs is incomplete and may
// be unsorted.
std::vector<VekBoxTree::Pair> VekBoxTree::FindNear(const Run& a, const Run& b, double distance, size_t most) {
  std::vector<Pair> found;
  FindNear(a, b, distance, most, SIZE_MAX, found);
  return found;
}

// Also gives up when the looks run out, so nullopt does not prove that there are more than `most`
// pairs.
std::optional<std::vector<VekBoxTree::Pair>> VekBoxTree::FindFewNear(const Run& a, const Run& b, double distance,
                                                                     size_t most) {
  constexpr size_t kLooks = 8;  // for each pair that there may be
  std::vector<Pair> found;
  if (!FindNear(a, b, distance, most, kLooks * most, found)) return std::nullopt;
  return found;
}

bool VekBoxTree::FindNear(const Run& a, const Run& b, double distance, size_t most, size_t mostLooks,
                          std::vector<Pair>& found) {
  struct Node {  // with the boxes below it
    int index, start, count;
    Node Half(int i) const { return {2 * index + i, start + i * (count / 2), count / 2}; }
    bool Misses(const Run& run) const { return start > run.last || start + count <= run.first; }
  };
  struct Both {
    Node a, b;
  };
  constexpr double kRounding = 1e-6;
  const double square = distance * distance * (1 + kRounding);
  const auto areApart = [&](const VekMathBox& first, const VekMathBox& second) {
    return !first.IsIntersecting(second, distance) || (distance > 0 && first.SquareDistanceTo(second) > square);
  };
  // The ranges 0 to 2 and 5 to 6 are 3 apart, which rules the pair out at a distance of 2. This
  // holds only for values that differ no more than the places themselves are apart.
  const auto areInOtherRanges = [&](int first, int second) {
    if (!a.ranges || !b.ranges) return false;
    constexpr double kNoise = 1e-12;
    const Range &x = (*a.ranges)[static_cast<size_t>(first)], &y = (*b.ranges)[static_cast<size_t>(second)];
    const double reach = distance * (1 + kRounding) + kNoise * std::max(x.high, y.high);
    return x.low - y.high > reach || y.low - x.high > reach;
  };
  const auto haveGap = [&](int first, int second) {
    if (!a.slants || !b.slants) return false;
    const Slant &x = (*a.slants)[static_cast<size_t>(first)], &y = (*b.slants)[static_cast<size_t>(second)];
    const double reach = (distance + x.aside + y.aside) * (1 + kRounding);
    // An infinite aside bounds nothing, so the distance is not even computed.
    return reach < HUGE_VAL && x.GetDistanceTo(y) > reach;
  };
  std::vector<Both> open = {{{1, 0, a.tree.leaves_}, {1, 0, b.tree.leaves_}}};
  for (size_t looks = 0; !open.empty(); ++looks) {
    if (found.size() > most || looks > mostLooks) return false;
    const auto [x, y] = open.back();
    open.pop_back();
    if (x.Misses(a) || y.Misses(b) || areInOtherRanges(x.index, y.index) ||
        areApart(a.tree.Get(x.index), b.tree.Get(y.index)) || haveGap(x.index, y.index))
      continue;
    if (x.count == 1 && y.count == 1) {
      found.push_back({x.start, y.start});
    } else if (x.count >= y.count) {
      // Halving the larger node keeps both at similar sizes. The first half is pushed last and
      // therefore visited first.
      open.push_back({x.Half(1), y}), open.push_back({x.Half(0), y});
    } else {
      open.push_back({x, y.Half(1)}), open.push_back({x, y.Half(0)});
    }
  }
  std::sort(found.begin(), found.end(),
            [](const Pair& p, const Pair& q) { return p.first != q.first ? p.first < q.first : p.second < q.second; });
  // The last turn may have added one pair too many after the check at the top of the loop.
  return found.size() <= most;
}
