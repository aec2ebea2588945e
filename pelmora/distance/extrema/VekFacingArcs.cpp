#include "VekFacingArcs.h"

#include <algorithm>
#include <cmath>

#include "VekCrvArcSplitter.h"

namespace {

constexpr int kMostHalvings = 16;  // of an arc; one that stands still turns by any angle on any length
constexpr int kWhole = 64;         // quarters of a turn: an arc with more of them is searched in parts
constexpr int kMany = 32;          // arcs of the other curve from which on short pieces save time
constexpr double kShort = 0.8;     // of the largest product of two tangents: the least one in a short piece

// Whether tangents may differ by more than an angle, on a stretch that is not a point.
bool Turns(const VekStretchBound& bound, double cosine) {
  VekMathInterval product, square;
  for (const VekMathInterval& along : bound.along) {
    product = product + along * along;
    square = square + ::square(along);
  }
  return square.GetMax() > 0 && product.GetMin() <= cosine * square.GetMax();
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
  const double from = record.IsSharp[0] && low == ends[0] ? low : low - beside;
  Piece piece{arc, low, high, {}, {}};
  if (record.IsSharp[1] && high == ends[1]) {
    piece.bound = piece.own = equation.Enclose(curve, from, high - kRounding * std::fabs(high));
    piece.bound.Join(equation.Enclose(curve, high, high));
  } else {
    piece.bound = piece.own = equation.Enclose(curve, from, high + beside);
  }
  return piece;
}

// Pieces whose tangents differ by less than the angle.
std::vector<VekFacingArcs::Piece> VekFacingArcs::Cut(const VekDistanceExtremaEquation& equation, int curve, int arc,
                                                     const VekCrvArcRecord& record, double cosine) {
  struct Part {
    double low, high;
    int halvings;
  };
  std::vector<Piece> pieces;
  std::vector<Part> open(1);
  record.GetExtremities(open[0].low, open[0].high);
  while (!open.empty()) {
    const Part part = open.back();
    open.pop_back();
    const Piece piece = MakePiece(equation, curve, arc, record, part.low, part.high);
    if (part.halvings < kMostHalvings && Turns(piece.own, cosine)) {
      const double middle = 0.5 * (part.low + part.high);
      open.push_back({middle, part.high, part.halvings + 1});
      open.push_back({part.low, middle, part.halvings + 1});
    } else {
      pieces.push_back(piece);
    }
  }
  return pieces;
}

VekFacingArcs::Curve VekFacingArcs::Cut(const VekDistanceExtremaEquation& equation, int curve,
                                        const VekCrvArcSplitter& arcs, int others) {
  Curve result;
  for (int arc = 0; arc < arcs.GetNumberOfArcs(); ++arc) {
    result.starts.push_back(static_cast<int>(result.pieces.size()));
    std::vector<Piece> pieces = Cut(equation, curve, arc, arcs.GetArc(arc), 0);
    const bool isLong = static_cast<int>(pieces.size()) > kWhole;
    if (isLong || others >= kMany) pieces = Cut(equation, curve, arc, arcs.GetArc(arc), kShort);
    result.pieces.insert(result.pieces.end(), pieces.begin(), pieces.end());
    result.isLong.push_back(isLong);
  }
  result.starts.push_back(static_cast<int>(result.pieces.size()));
  return result;
}

VekBoundTree<VekStretchBound> VekFacingArcs::MakeTree(const Curve& curve) {
  std::vector<VekStretchBound> bounds;
  for (const Piece& piece : curve.pieces) bounds.push_back(piece.bound);
  return VekBoundTree<VekStretchBound>(bounds);
}

std::vector<VekFacingArcs::Pair> VekFacingArcs::FindPairs(int arc) const {
  std::vector<Cell> cells;
  for (int i = curves_[0].starts[static_cast<size_t>(arc)]; i < curves_[0].starts[static_cast<size_t>(arc) + 1]; ++i) {
    const VekStretchBound& own = curves_[0].pieces[static_cast<size_t>(i)].bound;
    second_.VisitWhere([&](const VekStretchBound& other) { return VekStretchBound::MayFace(own, other); },
                       [&](size_t k) {
                         cells.push_back({{i, static_cast<int>(k)}});
                       });
  }
  const auto getArc = [&](const Cell& cell) { return curves_[1].pieces[static_cast<size_t>(cell.piece[1])].arc; };
  std::stable_sort(cells.begin(), cells.end(), [&](const Cell& a, const Cell& b) { return getArc(a) < getArc(b); });
  std::vector<Pair> pairs;
  for (auto from = cells.begin(); from != cells.end();) {
    const int other = getArc(*from);
    const auto to = std::find_if(from, cells.end(), [&](const Cell& cell) { return getArc(cell) != other; });
    AddPairs(arc, other, {from, to}, pairs);
    from = to;
  }
  return pairs;
}

// The cells are sorted by their piece of the first arc, then by that of the second one. Those beside each other are
// searched together: the distance may be constant all over them.
void VekFacingArcs::AddPairs(int arc1, int arc2, std::vector<Cell> cells, std::vector<Pair>& pairs) const {
  const int arcs[2] = {arc1, arc2};
  if (!curves_[0].isLong[static_cast<size_t>(arc1)] && !curves_[1].isLong[static_cast<size_t>(arc2)]) {
    Cell low, high;
    for (int i = 0; i < 2; ++i) {
      low.piece[i] = curves_[i].starts[static_cast<size_t>(arcs[i])];
      high.piece[i] = curves_[i].starts[static_cast<size_t>(arcs[i]) + 1] - 1;
    }
    pairs.push_back(MakePair(arc1, arc2, low, high));
    return;
  }
  const auto isBefore = [](const Cell& a, const Cell& b) {
    return a.piece[0] != b.piece[0] ? a.piece[0] < b.piece[0] : a.piece[1] < b.piece[1];
  };
  std::vector<char> isTaken(cells.size(), 0);
  for (size_t start = 0; start < cells.size(); ++start) {
    if (isTaken[start]) continue;
    Cell low = cells[start], high = low;
    std::vector<size_t> open = {start};
    isTaken[start] = 1;
    while (!open.empty()) {
      const Cell cell = cells[open.back()];
      open.pop_back();
      for (int i = 0; i < 2; ++i) {
        low.piece[i] = std::min(low.piece[i], cell.piece[i]);
        high.piece[i] = std::max(high.piece[i], cell.piece[i]);
      }
      for (int row = -1; row <= 1; ++row) {
        const Cell first{{cell.piece[0] + row, cell.piece[1] - 1}};
        for (auto it = std::lower_bound(cells.begin(), cells.end(), first, isBefore);
             it != cells.end() && it->piece[0] == first.piece[0] && it->piece[1] <= cell.piece[1] + 1; ++it) {
          const size_t i = static_cast<size_t>(it - cells.begin());
          if (!isTaken[i]) isTaken[i] = 1, open.push_back(i);
        }
      }
    }
    pairs.push_back(MakePair(arc1, arc2, low, high));
  }
}

VekFacingArcs::Pair VekFacingArcs::MakePair(int arc1, int arc2, const Cell& low, const Cell& high) const {
  Pair pair{{arc1, arc2}, {}, true};
  pair.range.mayBeLine = false;
  for (int i = low.piece[0]; i <= high.piece[0]; ++i)
    for (int k = low.piece[1]; k <= high.piece[1] && !pair.range.mayBeLine; ++k)
      pair.range.mayBeLine = VekStretchBound::MayBeParallel(curves_[0].pieces[static_cast<size_t>(i)].own,
                                                            curves_[1].pieces[static_cast<size_t>(k)].own);
  for (int i = 0; i < 2; ++i) {
    const VekCrvArcRecord& arc = arcs_[i]->GetArc(pair.arcs[i]);
    double ends[2];
    arc.GetExtremities(ends[0], ends[1]);
    pair.range.low[i] = curves_[i].pieces[static_cast<size_t>(low.piece[i])].low;
    pair.range.high[i] = curves_[i].pieces[static_cast<size_t>(high.piece[i])].high;
    pair.range.isSharp[i][0] = arc.IsSharp[0] && pair.range.low[i] == ends[0];
    pair.range.isSharp[i][1] = arc.IsSharp[1] && pair.range.high[i] == ends[1];
    pair.isWhole = pair.isWhole && pair.range.low[i] == ends[0] && pair.range.high[i] == ends[1];
  }
  return pair;
}
