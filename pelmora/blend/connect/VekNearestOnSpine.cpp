/*
 * Finds nearest places on a spine in two stages: arcs of degree three choose a start, then Newton
 * steps on the curve itself refine it. The constructor cuts the limited stretch into pieces, marks
 * the runs without corners and builds a box tree over the arcs, in that order. Pieces and results
 * are in the spine's unknown, which is the curve's parameter times its scale, while the stored
 * limits stay unscaled.
 */
#include "VekNearestOnSpine.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VekCrvLimits.h"
#include "VekCurve.h"
#include "VekSpreadOverArcs.h"

static VekMathBox GetBox(const VekMathArc& arc) {
  double low[3], high[3];
  for (int k = 0; k < 3; ++k) arc.Surround(k, low[k], high[k]);
  return {VekMathPoint(low), VekMathPoint(high)};
}

VekNearestOnSpine::VekNearestOnSpine(const VekBlendSide& spine, const VekCrvLimits& limits)
    : spine_(spine), low_(limits.GetLowParam()), high_(limits.GetHighParam()), boxes_({}) {
  constexpr int kLeast = 16, kHalvings = 6;
  const double scale = spine_.GetParamScale();
  const std::vector<double> places = VekSpreadOverArcs(spine_.GetCurve(), low_, high_, kLeast);
  for (size_t k = 1; k < places.size(); ++k) Add(places[k - 1] * scale, places[k] * scale, kHalvings);
  FindCorners();
  std::vector<VekMathBox> boxes;
  // The tree answers with indices, so the boxes must stand in the order of the pieces.
  for (const Piece& piece : pieces_) boxes.push_back(GetBox(piece.arc));
  boxes_ = VekBoxTree(boxes);
}

// Halves a piece that bends too much for one arc.
void VekNearestOnSpine::Add(double from, double to, int halvings) {
  constexpr double kMostTurn = 0.5;
  constexpr double kInside = 1e-9;  // of the piece: at its very end the next arc of the curve may begin
  const double hair = kInside * (to - from), middle = std::midpoint(from, to);
  VekMathVector ends[2][2], between[2];
  spine_.EvalCurve(from + hair, ends[0], 1), spine_.EvalCurve(to - hair, ends[1], 1);
  spine_.EvalCurve(middle, between, 1);
  // The turn is summed over both halves. An even bend of 1.2 radians is cut, and so are its halves
  // of 0.6, but the quarters of 0.3 stay: four arcs. With no halvings left a piece is kept however
  // much it turns, which ends the recursion at a cusp.
  if (halvings > 0 && ends[0][1].GetAngleTo(between[1]) + between[1].GetAngleTo(ends[1][1]) > kMostTurn) {
    Add(from, middle, halvings - 1), Add(middle, to, halvings - 1);
    return;
  }
  double places[2][3], tangents[2][3];
  for (const int i : {0, 1}) ends[i][0].GetCoord(places[i]), ends[i][1].GetCoord(tangents[i]);
  pieces_.push_back({{from, to}, {from, to}, {}});
  // The arc's own parameter starts at 0 and is as long as the piece, so Find gets the unknown by
  // adding the start.
  pieces_.back().arc.SetHermite(3, places[0], tangents[0], places[1], tangents[1], to - from);
}

void VekNearestOnSpine::FindCorners() {
  constexpr double kSame = 1e-6;  // of the speed
  size_t first = 0;
  // One round past the last piece closes the last run.
  for (size_t k = 1; k <= pieces_.size(); ++k) {
    if (k < pieces_.size()) {
      const VekMathArc &before = pieces_[k - 1].arc, &behind = pieces_[k].arc;
      double square = 0, leap = 0;
      for (int c = 0; c < 3; ++c) {
        const double end = before.c[1][c] + before.length * (2 * before.c[2][c] + before.length * 3 * before.c[3][c]);
        square += end * end, leap += (end - behind.c[1][c]) * (end - behind.c[1][c]);
      }
      if (leap <= kSame * kSame * square) continue;
    }
    for (size_t i = first; i < k; ++i)
      pieces_[i].smooth = {pieces_[first].range.GetMin(), pieces_[k - 1].range.GetMax()};
    first = k;
  }
}

bool VekNearestOnSpine::IsWithin(const VekCrvLimits& limits) const {
  return limits.GetLowParam() == low_ && limits.GetHighParam() == high_;
}

double VekNearestOnSpine::Find(const VekMathVector& point) const {
  constexpr int kSteps = 8;
  constexpr double kArrived = 1e-12;  // of a piece
  double x[3], least = HUGE_VAL, t = 0;
  point.GetCoord(x);
  const Piece* nearest = nullptr;
  boxes_.VisitNear(VekMathPoint(x), 0, boxes_.GetSize() - 1, least, [&](int i) {
    const Piece& piece = pieces_[static_cast<size_t>(i)];
    const double at = piece.arc.Nearest(x);
    double there[3], square = 0;
    piece.arc.Point(at, there);
    for (int k = 0; k < 3; ++k) square += (there[k] - x[k]) * (there[k] - x[k]);
    if (square < least || !nearest) least = square, t = piece.range.GetMin() + at, nearest = &piece;
    return true;
  });
  for (int step = 0; step < kSteps && nearest; ++step) {
    VekMathVector c[3];
    spine_.EvalCurve(t, c, 2);
    const VekMathVector arm = point - c[0];
    // Half the second derivative of the squared distance. Unless it is positive, a step need not
    // lead to a minimum, and the place reached so far stands.
    const double bend = c[1].SquareNorm() - arm * c[2];
    if (!(bend > 0)) break;
    // A step may leave its piece but not cross a corner, where the derivatives jump.
    const double next = std::clamp(t + arm * c[1] / bend, nearest->smooth.GetMin(), nearest->smooth.GetMax());
    const bool hasArrived = std::fabs(next - t) <= kArrived * nearest->range.Length();
    t = next;
    if (hasArrived) break;
  }
  return t;
}
