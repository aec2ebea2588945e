/*
 * Finds the pairs of arcs from two rows that may be near each other, at first by their boxes alone
 * and with a limit on the number of pairs. If that gives no result, each row is put into Groups,
 * where an arc also has a range of distances from a common centre and a slanted chord with a
 * width. The trees built over these are searched, and the pairs found are turned back into arc
 * numbers and sorted.
 */
#include "VekFindNearArcs.h"

#include <algorithm>
#include <cmath>

#include "VekMathBernstein.h"
#include "VekMathPoint.h"
#include "VekMathVector.h"

namespace {

using Range = VekBoxTree::Range;
using Slant = VekBoxTree::Slant;

// How far an arc is from a place. The square is a polynomial, in which all cancels that is the same along an arc round
// the place.
Range GetDistances(const VekMathPoint& place, const VekMathBox& box, const VekMathBernstein* forms) {
  // The box gives bounds that hold for any arc. The polynomial can only narrow them, so each
  // failure below may return what there is so far.
  Range range{std::sqrt(box.SquareDistanceTo(place)), std::sqrt(box.SquareDistanceToFarthest(place))};
  if (!forms) return range;
  VekMathBernstein sum;
  for (int i = 0; i < 3; ++i) {
    VekMathBernstein part = forms[i];
    part.AddConstant(-place[i]);
    if (!part.Square() || !sum.Add(part)) return range;
  }
  double squares[2];
  // Rounding can put the hull of a square below zero, where the root would not be a number. A
  // quarter circle of radius 5 round the place has squares near 25 and a range near 5 to 5, while
  // its box alone allows 0 to 7.07.
  if (sum.Hull(squares[0], squares[1]))
    range = {std::max(range.low, std::sqrt(std::max(0., squares[0]))),
             std::min(range.high, std::sqrt(std::max(0., squares[1])))};
  return range;
}

// The chord of an arc, beside which its control polygon lies.
Slant GetSlant(const VekMathBernstein* forms) {
  if (!forms || !std::all_of(forms, forms + 3, [](const VekMathBernstein& form) { return form.IsPolynomial(); }))
    return {};
  constexpr double kNoise = 1e-12;
  VekMathBernstein xyz[3], zero;
  // The highest of the three degrees; without raising the others to it, there would be no common
  // pole for each k.
  for (int i = 0; i < 3; ++i) zero.degree = std::max(zero.degree, forms[i].degree);
  std::fill_n(zero.num, zero.degree + 1, 0.);
  double error = 0;
  for (int i = 0; i < 3; ++i) {
    xyz[i] = forms[i];
    xyz[i].Add(zero);  // all of one degree
    error += xyz[i].error + kNoise * std::max(std::fabs(xyz[i].num[0]), std::fabs(xyz[i].num[zero.degree]));
  }
  const auto getPole = [&](int k) { return VekMathPoint(xyz[0].num[k], xyz[1].num[k], xyz[2].num[k]); };
  Slant slant{getPole(0), getPole(zero.degree), error};
  // A polynomial arc lies in the hull of its poles, so it is never farther from the chord than the
  // farthest inner pole, apart from the error.
  for (int k = 1; k < zero.degree; ++k)
    slant.aside = std::max(slant.aside, error + slant.GetDistanceTo({getPole(k), getPole(k), 0}));
  return slant;
}

// The arcs of a row in another order, in which those stand together that run side by side, as the sides of a coil do
// turn for turn. So whole groups of them are found to be apart.
class Groups {
 public:
  // Arcs with empty boxes are left out and the rest is reordered, so a position in the tree is not
  // an arc number; GetArc translates.
  Groups(const VekArcRow& row, const VekMathPoint& centre) {
    for (int i = std::max(row.first, 0); i <= std::min(row.last, row.tree.GetSize() - 1); ++i) {
      const VekMathBox& box = row.tree[i];
      if (box.IsEmpty()) continue;
      VekMathBernstein forms[3];
      const bool hasForms = row.getForms(i, forms);
      Slant slant = GetSlant(hasForms ? forms : nullptr);
      // Without a chord the diagonal of the box serves, as wide as it is long, which covers the
      // whole box.
      if (slant.aside == HUGE_VAL) {
        box.GetLow(slant.from), box.GetHigh(slant.to);
        slant.aside = slant.from.DistanceTo(slant.to);
      }
      arcs_.push_back({i, GetDistances(centre, box, hasForms ? forms : nullptr), slant});
    }
    // Rounded up to a power of two, so that Sort halves at the same positions as the tree: 5 arcs
    // are sorted as 8 places, 4 to the left and 1 to the right. This has to be done before the
    // boxes are listed, as they take over the order.
    size_t places = 1;
    while (places < arcs_.size()) places *= 2;
    Sort(0, places);
    std::vector<VekMathBox> boxes;
    std::vector<Range> ranges;
    std::vector<Slant> slants;
    for (const Arc& arc : arcs_)
      boxes.push_back(row.tree[arc.number]), ranges.push_back(arc.range), slants.push_back(arc.slant);
    tree_ = VekBoxTree(boxes);
    ranges_ = tree_.JoinRanges(ranges), slants_ = tree_.JoinSlants(slants);
  }
  // The run points to the ranges and slants of this object, which has to outlive it.
  VekBoxTree::Run GetRun() const { return {tree_, 0, tree_.GetSize() - 1, &ranges_, &slants_}; }
  int GetArc(int i) const { return arcs_[static_cast<size_t>(i)].number; }

 private:
  struct Arc {
    int number;
    Range range;
    Slant slant;
    double Get(int k) const { return k < 3 ? slant.from[k] : slant.to[k - 3]; }
  };

  // Parts those below a node of the tree where their ends lie farthest apart.
  void Sort(size_t first, size_t count) {
    const size_t last = std::min(first + count, arcs_.size()), middle = first + count / 2;
    if (count < 2 || first >= last) return;
    // If all arcs fit into the left half there is nothing to divide here, but that half is still
    // sorted below.
    if (middle < last) {
      int widest = 0;
      double most = -1;
      for (int k = 0; k < 6; ++k) {
        double low = HUGE_VAL, high = -HUGE_VAL;
        for (size_t i = first; i < last; ++i)
          low = std::min(low, arcs_[i].Get(k)), high = std::max(high, arcs_[i].Get(k));
        if (high - low > most) most = high - low, widest = k;
      }
      const auto at = [this](size_t i) { return arcs_.begin() + static_cast<std::ptrdiff_t>(i); };
      // Only the halves matter, not the order within them, so a full sort is not needed.
      std::nth_element(at(first), at(middle), at(last),
                       [widest](const Arc& a, const Arc& b) { return a.Get(widest) < b.Get(widest); });
    }
    Sort(first, count / 2), Sort(middle, count / 2);
  }

  std::vector<Arc> arcs_;
  VekBoxTree tree_{{}};
  std::vector<Range> ranges_;
  std::vector<Slant> slants_;
};

}  // namespace

std::vector<VekBoxTree::Pair> VekFindNearArcs(const VekArcRow& a, const VekArcRow& b, double distance) {
  const VekArcRow* const rows[2] = {&a, &b};
  constexpr size_t kMany = 32;  // pairs for each arc
  // Rows of 100 and 200 arcs are allowed 9600 pairs.
  const size_t most = kMany * static_cast<size_t>(a.tree.GetSize() + b.tree.GetSize());
  if (const auto few = VekBoxTree::FindFewNear({a.tree, a.first, a.last}, {b.tree, b.first, b.last}, distance, most))
    return *few;
  VekMathVector sum;
  int count = 0;
  for (const VekArcRow* row : rows)
    for (int i = 0; i < row->tree.GetSize(); ++i) {
      VekMathPoint low, high;
      if (row->tree[i].IsEmpty()) continue;
      row->tree[i].GetLow(low), row->tree[i].GetHigh(high);
      sum = sum + 0.5 * ((low - VekMathPoint()) + (high - VekMathPoint())), ++count;
    }
  // Both rows need the same centre, as only then do their ranges tell them apart: arcs at 1 to 2
  // and at 5 to 6 from it are at least 3 from each other.
  const VekMathPoint centre = VekMathPoint() + sum * (1. / count);
  const Groups groups[] = {{a, centre}, {b, centre}};
  std::vector<VekBoxTree::Pair> near = VekBoxTree::FindNear(groups[0].GetRun(), groups[1].GetRun(), distance);
  for (VekBoxTree::Pair& pair : near) pair = {groups[0].GetArc(pair.first), groups[1].GetArc(pair.second)};
  // The search follows the order of the groups; this restores the order by arc numbers.
  std::sort(near.begin(), near.end(), [](const VekBoxTree::Pair& p, const VekBoxTree::Pair& q) {
    return p.first != q.first ? p.first < q.first : p.second < q.second;
  });
  return near;
}
