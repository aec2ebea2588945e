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
  VekMathPoint low, high;
  box.GetLow(low), box.GetHigh(high);
  double square = 0;
  for (int i = 0; i < 3; ++i) {
    const double way = std::max(std::fabs(place[i] - low[i]), std::fabs(place[i] - high[i]));
    square += way * way;
  }
  Range range{std::sqrt(box.SquareDistanceTo(place)), std::sqrt(square)};
  if (!forms) return range;
  VekMathBernstein sum;
  for (int i = 0; i < 3; ++i) {
    VekMathBernstein part = forms[i];
    part.AddConstant(-place[i]);
    if (!part.Square() || !sum.Add(part)) return range;
  }
  double squares[2];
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
  for (int k = 1; k < zero.degree; ++k)
    slant.aside = std::max(slant.aside, error + slant.GetDistanceTo({getPole(k), getPole(k), 0}));
  return slant;
}

}  // namespace

std::vector<VekBoxTree::Pair> VekFindNearArcs(const VekArcRow& a, const VekArcRow& b, double distance) {
  const VekArcRow* const rows[2] = {&a, &b};
  constexpr size_t kMany = 32;  // pairs for each arc
  const size_t most = kMany * static_cast<size_t>(a.tree.GetSize() + b.tree.GetSize());
  std::vector<VekBoxTree::Pair> near =
      VekBoxTree::FindNear({a.tree, a.first, a.last}, {b.tree, b.first, b.last}, distance, most);
  if (near.size() <= most) return near;
  VekMathVector sum;
  int count = 0;
  for (const VekArcRow* row : rows)
    for (int i = 0; i < row->tree.GetSize(); ++i) {
      VekMathPoint low, high;
      if (row->tree[i].IsEmpty()) continue;
      row->tree[i].GetLow(low), row->tree[i].GetHigh(high);
      sum = sum + 0.5 * ((low - VekMathPoint()) + (high - VekMathPoint())), ++count;
    }
  const VekMathPoint centre = VekMathPoint() + sum * (1. / count);
  std::vector<Range> ranges[2];
  std::vector<Slant> slants[2];
  for (const int i : {0, 1}) {
    const VekBoxTree& tree = rows[i]->tree;
    std::vector<Range> ofArcs(static_cast<size_t>(tree.GetSize()));
    slants[i].resize(ofArcs.size());
    for (int k = 0; k < tree.GetSize(); ++k) {
      if (tree[k].IsEmpty()) continue;
      VekMathBernstein forms[3];
      const bool hasForms = rows[i]->getForms(k, forms);
      ofArcs[static_cast<size_t>(k)] = GetDistances(centre, tree[k], hasForms ? forms : nullptr);
      slants[i][static_cast<size_t>(k)] = GetSlant(hasForms ? forms : nullptr);
    }
    ranges[i] = tree.JoinRanges(ofArcs);
  }
  return VekBoxTree::FindNear({a.tree, a.first, a.last, &ranges[0], &slants[0]},
                              {b.tree, b.first, b.last, &ranges[1], &slants[1]}, distance);
}
