/*
 * Finds, for an arc of the first curve, the arcs of the second that may face it. Construction
 * halves the arcs of both curves until the tangents of a piece turn little, encloses each piece
 * and puts the bounds of the second curve into a tree. FindPairs then asks that tree once per
 * piece of the given arc, merges the hits into arcs and adds the parameter ranges for the later
 * search. The tree is built from the second curve's pieces, so the member holding it must stay
 * declared after them. The splitters are read again by FindPairs and have to outlive the object.
 */
#include "VekFacingArcs.h"

#include <algorithm>
#include <cmath>

#include "VekCrvArcSplitter.h"

namespace {

constexpr int kMostHalvings = 12;  // of an arc; one that stands still turns by any angle on any length
constexpr int kMany = 32;          // arcs of the other curve from which on short pieces save time
constexpr double kShort = 0.8;     // of the largest product of two tangents: the least one in a short piece

// Whether products of two tangents may be smaller than a part of the largest one, on a stretch that is not a point.
bool Turns(const VekStretchBound& bound, double part) {
  // `product` multiplies two independent tangents of the stretch, `square` one with itself. If a
  // single component spans [3, 4], the products start at 9 and the largest square is 16: that
  // turns for a part of 0.8 (9 <= 12.8), but not for 0.
  VekMathInterval product, square;
  for (const VekMathInterval& along : bound.along) {
    product = product + along * along;
    square = square + ::square(along);
  }
  return square.GetMax() > 0 && product.GetMin() <= part * square.GetMax();
}

}  // namespace

VekFacingArcs::VekFacingArcs(const VekDistanceExtremaEquation& equation, const VekCrvArcSplitter& first,
                             const VekCrvArcSplitter& second)
    : arcs_{&first, &second},
      curves_{Cut(equation, 0, first, second.GetNumberOfArcs()), Cut(equation, 1, second, first.GetNumberOfArcs())},
      second_(MakeTree(curves_[1])) {}

// The search looks a little beyond ends where a curve is smooth; so do the bounds.
VekFacingArcs::Piece VekFacingArcs::MakePiece(const VekDistanceExtremaEquation& equation, int curve, int arc,
                                              const VekCrvArcRecord& record, double low, double high) {
  constexpr double kRounding = 1e-15;
  double ends[2];
  record.GetExtremities(ends[0], ends[1]);
  const double beside = VekStationaryRange::kBeside * (high - low);
  // The exact comparison works because Cut passes the arc's own ends on unchanged to its outermost
  // pieces.
  const double from = record.IsSharp[0] && low == ends[0] ? low : low - beside;
  Piece piece{arc, low, high, {}, {}};
  if (record.IsSharp[1] && high == ends[1]) {
    // Stops just short of the corner, so that `own` is free of the tangent that begins there;
    // `bound` gets it from the join below.
    piece.bound = piece.own = equation.Enclose(curve, from, high - kRounding * std::fabs(high));
    piece.bound.Join(equation.Enclose(curve, high, high));
  } else {
    piece.bound = piece.own = equation.Enclose(curve, from, high + beside);
  }
  return piece;
}

VekFacingArcs::Curve VekFacingArcs::Cut(const VekDistanceExtremaEquation& equation, int curve,
                                        const VekCrvArcSplitter& arcs, int others) {
  struct Part {
    double low, high;
    int halvings;
  };
  Curve result;
  for (int arc = 0; arc < arcs.GetNumberOfArcs(); ++arc) {
    // Arcs cut into 2, 1 and 4 pieces give the starts 0, 2, 3, 7; the last one is added after the
    // loop.
    result.starts.push_back(result.pieces.size());
    std::vector<Part> open(1);
    arcs.GetArc(arc).GetExtremities(open[0].low, open[0].high);
    while (!open.empty()) {
      const Part part = open.back();
      open.pop_back();
      const Piece piece = MakePiece(equation, curve, arc, arcs.GetArc(arc), part.low, part.high);
      // Tests `own`, since no halving would remove the jump at a corner. The limit on halvings
      // ends the loop where a piece goes on turning, after at most 4096 pieces of an arc.
      if (part.halvings < kMostHalvings && Turns(piece.own, others >= kMany ? kShort : 0)) {
        const double middle = 0.5 * (part.low + part.high);
        // The upper half goes on the stack first, so the lower one is handled first and pieces
        // come out in rising order.
        open.push_back({middle, part.high, part.halvings + 1});
        open.push_back({part.low, middle, part.halvings + 1});
      } else {
        result.pieces.push_back(piece);
      }
    }
  }
  result.starts.push_back(result.pieces.size());
  return result;
}

VekBoundTree<VekStretchBound> VekFacingArcs::MakeTree(const Curve& curve) {
  std::vector<VekStretchBound> bounds;
  // Keeps the order of the pieces, because FindPairs uses the tree's indices to look them up.
  for (const Piece& piece : curve.pieces) bounds.push_back(piece.bound);
  return VekBoundTree<VekStretchBound>(bounds);
}

std::vector<VekFacingArcs::Pair> VekFacingArcs::FindPairs(int first) const {
  std::vector<int> found;
  for (size_t i = curves_[0].starts[static_cast<size_t>(first)]; i < curves_[0].starts[static_cast<size_t>(first) + 1];
       ++i) {
    const VekStretchBound& own = curves_[0].pieces[i].bound;
    second_.VisitWhere([&](const VekStretchBound& other) { return VekStretchBound::MayFace(own, other); },
                       [&](size_t k) {
                         const int arc = curves_[1].pieces[k].arc;
                         // Drops just immediate repeats: hits 4, 4, 2, 4 are stored as 4, 2, 4,
                         // and sorting and `unique` below leave 2, 4.
                         if (found.empty() || found.back() != arc) found.push_back(arc);
                       });
  }
  std::sort(found.begin(), found.end());
  found.erase(std::unique(found.begin(), found.end()), found.end());
  std::vector<Pair> pairs;
  for (const int second : found) {
    Pair pair{second, {}};
    const int arcs[2] = {first, second};
    for (int i = 0; i < 2; ++i) {
      const VekCrvArcRecord& arc = arcs_[i]->GetArc(arcs[i]);
      arc.GetExtremities(pair.range.low[i], pair.range.high[i]);
      std::copy(arc.IsSharp, arc.IsSharp + 2, pair.range.isSharp[i]);
    }
    pair.range.mayBeLine = MayBeParallel(first, second);
    pairs.push_back(pair);
  }
  return pairs;
}

bool VekFacingArcs::MayBeParallel(int first, int second) const {
  const int arcs[2] = {first, second};
  VekStretchBound bounds[2];
  for (int i = 0; i < 2; ++i) {
    const Curve& curve = curves_[i];
    const size_t from = curve.starts[static_cast<size_t>(arcs[i])], to = curve.starts[static_cast<size_t>(arcs[i]) + 1];
    // Exists for any arc, as Cut stores at least one piece for each.
    bounds[i] = curve.pieces[from].own;
    for (size_t k = from + 1; k < to; ++k) bounds[i].Join(curve.pieces[k].own);
  }
  return VekStretchBound::MayBeParallel(bounds[0], bounds[1]);
}
