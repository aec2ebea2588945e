#include "VekPlacesAcross.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VekBlendBound.h"
#include "VekFindSignChange.h"
#include "VekHoldsBetween.h"
#include "VekMathInterruption.h"
#include "VekMathInterval.h"
#include "VekTolerance.h"

constexpr double kHair = 1e-10;  // of a cell: at its very end another formula may begin
constexpr double kRounding = 1e-15;

// To the middle of a cell.
static VekMathVector GetWay(const VekPlaceCell& cell, const VekMathVector& from) {
  return VekMathVector(cell.point[0].value, cell.point[1].value, cell.point[2].value) - from;
}

static std::vector<VekBlendSide> Join(std::vector<VekBlendSide> sides, const VekBlendSide& last) {
  sides.push_back(last);
  return sides;
}

VekPlacesAcross::VekPlacesAcross(const VekBlendSide& curve, const VekBlendSide& spine, const VekTolerance& tolerance,
                                 std::vector<VekBlendSide> onFaces)
    : face_(curve),
      curve_(curve.OnFace(nullptr, 1)),
      spine_(spine),
      tolerance_(tolerance),
      trees_{VekPlaceTree(curve_, Join(std::move(onFaces), curve)), VekPlaceTree(spine_)} {}

// Formulas remember the last place by its parameter, which therefore goes on from one line to the next.
void VekPlacesAcross::Restart() { pieces_.clear(), borders_ = {borders_.back() + 1}; }

bool VekPlacesAcross::FindAlong(const VekMathInterval& onCurve, const VekMathInterval& onSpine,
                                const CellTest& mayCount) {
  Restart();
  if (!Find(onCurve, onSpine, mayCount)) return false;
  std::erase_if(pieces_, [](const Piece& piece) { return piece.isBehind; });
  for (const Piece& piece : pieces_)
    borders_.push_back(borders_.back() + piece.high[piece.leading] - piece.low[piece.leading] +
                       2 * kBeyond * tolerance_.Epsg());
  return true;
}

bool VekPlacesAcross::FindAt(const std::vector<double>& onCurve, const VekMathInterval& onSpine) {
  Restart();
  const auto isBefore = [](const Piece& a, const Piece& b) { return a.ends[0] < b.ends[0]; };
  for (const double t : onCurve) {
    const size_t first = pieces_.size();
    if (!Find({t, t}, onSpine)) return false;
    // Both of two neighbouring cells hold what lies between them.
    const auto begin = pieces_.begin() + static_cast<std::ptrdiff_t>(first);
    std::sort(begin, pieces_.end(), isBefore);
    pieces_.erase(
        std::unique(begin, pieces_.end(),
                    [&](const Piece& a, const Piece& b) { return b.ends[0] - a.ends[0] <= tolerance_.Epsg(); }),
        pieces_.end());
  }
  // Planes that are alike stand side by side, so that cells exclude places for several of them.
  std::sort(pieces_.begin(), pieces_.end(), isBefore);
  for (size_t k = 0; k < pieces_.size(); ++k) borders_.push_back(borders_.back() + 1);
  return true;
}

// Appends the pieces of all pairs of cells that may hold some.
bool VekPlacesAcross::Find(const VekMathInterval& onCurve, const VekMathInterval& onSpine, const CellTest& mayCount) {
  constexpr size_t kMostBoxes = 100000, kForPart = 200;      // the second one for each part of the curve and the spine
  constexpr size_t kMostPoints = 1000, kPointsForPart = 10;  // boxes as small as points
  struct Box {
    int cells[2];
  };
  const double low[2][2] = {{onCurve.GetMin(), 0}, {onSpine.GetMin(), 0}},
               high[2][2] = {{onCurve.GetMax(), 0}, {onSpine.GetMax(), 0}};
  std::vector<Box> boxes = {{{trees_[0].FindRoot(low[0], high[0]), trees_[1].FindRoot(low[1], high[1])}}};
  if (boxes[0].cells[0] < 0 || boxes[0].cells[1] < 0) return false;
  const size_t mostBoxes = kMostBoxes + kForPart * (trees_[0].CountParts() + trees_[1].CountParts());
  const size_t mostPoints = kMostPoints + kPointsForPart * (trees_[0].CountParts() + trees_[1].CountParts());
  size_t points = 0;
  for (size_t count = 0; !boxes.empty(); ++count) {
    VekMathInterruption::Check();
    // Only whole areas need more. Planes across a spine have some on an axis alone, which Judge leaves out.
    if (count > mostBoxes || points > mostPoints) return false;
    const Box box = boxes.back();
    boxes.pop_back();
    const VekPlaceCell* const cells[2] = {&trees_[0][box.cells[0]], &trees_[1][box.cells[1]]};
    if (mayCount && !mayCount(*cells[0], *cells[1])) continue;
    Piece piece;
    const Content content = Judge(cells, piece);
    if (content == Content::kNothing) continue;
    if (content == Content::kPiece) {
      pieces_.push_back(piece);
      continue;
    }
    if (std::max(cells[0]->reach, cells[1]->reach) <= tolerance_.Resolution()) {
      ++points;  // branches cross there, or one nearly meets a border
      continue;
    }
    const double way = std::hypot(cells[0]->point[0].value - cells[1]->point[0].value,
                                  cells[0]->point[1].value - cells[1]->point[1].value,
                                  cells[0]->point[2].value - cells[1]->point[2].value);
    const double reaches[2] = {cells[0]->reach, cells[1]->reach + way * cells[1]->turn};
    const int side = reaches[1] > reaches[0];
    const int* const halves = trees_[side].Cut(box.cells[side], 0);
    for (const int h : {1, 0}) {
      boxes.push_back(box);
      boxes.back().cells[side] = halves[h];
    }
  }
  return true;
}

VekPlacesAcross::Content VekPlacesAcross::Judge(const VekPlaceCell* const* cells, Piece& piece) const {
  VekBlendBound<2> pair[2];
  for (int i = 0; i < 2; ++i) pair[i].gains[i] = 1, pair[i].cell = cells[i];
  VekBlendBound<2> f = Measure(pair);
  if (std::fabs(f.value) > f.GetReach() + tolerance_.Epsg()) return Content::kNothing;
  double gain = 0, close = tolerance_.Epsg();
  const auto isClear = [&] {
    piece.leading = std::fabs(f.gains[0]) > std::fabs(f.gains[1]), gain = f.gains[1 - piece.leading];
    return cells[0]->isWhole && cells[1]->isWhole && f.rest <= kVekSure * std::fabs(gain) && std::fabs(gain) > close;
  };
  const auto mayBeBesideAxis = [&] {  // where the condition hardly changes along the spine
    constexpr double kHardly = 0.2;
    double square = 0;
    for (const VekPlaceCell::Coordinate& x : cells[1]->point) square += x.gains[0] * x.gains[0];
    return 0.5 * (cells[1]->high[0] - cells[1]->low[0]) * std::fabs(f.gains[1]) <= kHardly * square;
  };
  const double near = tolerance_.Resolution();
  if (!isClear()) {
    if (std::fabs(f.value) + std::fabs(f.gains[0]) + std::fabs(f.gains[1]) <= f.rest + near && IsAxis(cells, near))
      return Content::kNothing;
    if (!mayBeBesideAxis() || !MeasureBesideAxis(cells, f, close)) return Content::kUnclear;
    if (std::fabs(f.value) > f.GetReach() + close) return Content::kNothing;
    if (!isClear()) return Content::kUnclear;
  } else if (mayBeBesideAxis() && IsAxis(cells, near)) {
    return Content::kNothing;
  }
  for (int i = 0; i < 2; ++i) {
    const double hair = kHair * (cells[i]->high[0] - cells[i]->low[0]);
    piece.low[i] = cells[i]->low[0] + hair, piece.high[i] = cells[i]->high[0] - hair;
  }
  piece.sense = gain < 0 ? -1 : 1;
  piece.isBehind = f.gains[1] > kVekBends * f.rest;
  piece.mayTurn = !piece.leading && !(std::fabs(f.gains[0]) > kVekBends * f.rest);
  return Clip(piece, f, close);
}

// Whether planes across the spine meet near the middle of the curve's cell: they turn about it there, and hardly move.
bool VekPlacesAcross::IsBesideAxis(const VekPlaceCell* const* cells) const {
  constexpr double kBeside = 0.1;  // of the spine's radius
  VekMathVector spine[3];
  spine_.EvalCurve(std::midpoint(cells[1]->low[0], cells[1]->high[0]), spine, 2);
  const double square = spine[1].SquareNorm();
  return std::fabs(square - GetWay(*cells[0], spine[0]) * spine[2]) <= kBeside * square;
}

// Measures the condition by samples there, and returns false elsewhere. The formula's bound grows with the spine's own
// bends, so that only tiny cells would tell in which planes a place lies. `close`: what is as good as 0, which is less
// where the condition hardly changes along the spine.
bool VekPlacesAcross::MeasureBesideAxis(const VekPlaceCell* const* cells, VekBlendBound<2>& f, double& close) const {
  constexpr double kMargin = 1.5;   // samples show most of how far a smooth function leaves a line
  constexpr double kNoise = 1e-14;  // of the places' coordinates
  constexpr double kParts[] = {-1, -0.5, 0.5, 1};
  const VekPlaceCell &onCurve = *cells[0], &onSpine = *cells[1];
  if (!onCurve.isWhole || !onSpine.isWhole || !IsBesideAxis(cells)) return false;
  VekMathVector spine[2];
  spine_.EvalCurve(std::midpoint(onSpine.low[0], onSpine.high[0]), spine, 1);
  const VekMathVector across = spine[1];
  VekBlendBound<2> near(GetWay(onCurve, spine[0]) * across);
  double values[4], turned = 0;
  for (int i = 0; i < 4; ++i) {
    const double part = std::clamp(0.5 + 0.5 * kParts[i], kHair, 1 - kHair);
    spine_.EvalCurve(std::lerp(onSpine.low[0], onSpine.high[0], part), spine, 1);
    values[i] = GetWay(onCurve, spine[0]) * spine[1];
    double slope = 0, rest = 0;
    for (int k = 0; k < 3; ++k) {
      const double turn = spine[1][k] - across[k];
      slope += onCurve.point[k].gains[0] * turn, rest += onCurve.point[k].rest * std::fabs(turn);
    }
    turned = std::max(turned, std::fabs(slope) + rest);
  }
  near.gains[1] = 0.5 * (values[3] - values[0]);
  for (int i = 0; i < 4; ++i)
    near.rest = std::max(near.rest, std::fabs(values[i] - near.value - kParts[i] * near.gains[1]));
  near.rest = kMargin * (near.rest + turned);
  double size = 0;
  for (int k = 0; k < 3; ++k) {
    near.gains[0] += onCurve.point[k].gains[0] * across[k];
    near.rest += onCurve.point[k].rest * std::fabs(across[k]);
    size += std::fabs(onCurve.point[k].value);
  }
  if (near.rest < f.rest) f = near;
  double slope = 0;
  for (int i = 0; i < 2; ++i) {
    const double length = std::max(cells[i]->high[0] - cells[i]->low[0], tolerance_.Epsg());
    slope = std::max(slope, 2 * std::fabs(f.gains[i]) / length);
  }
  close = std::min(close, close * slope + kNoise * size * across.Norm());
  return true;
}

// Whether the spine runs round the curve there: all places of this cell lie as near as that to where planes across the
// other one meet. No section belongs to them.
bool VekPlacesAcross::IsAxis(const VekPlaceCell* const* cells, double near) const {
  const VekPlaceCell &onCurve = *cells[0], &onSpine = *cells[1];
  if (!onSpine.isWhole) return false;
  return VekHoldsBetween([&](double part) {
    VekMathVector spine[3];
    spine_.EvalCurve(std::lerp(onSpine.low[0], onSpine.high[0], part), spine, 2);
    // The plane across the spine, and how fast it leaves a place.
    const double offsets[] = {0, spine[1].SquareNorm()};
    for (const int i : {0, 1}) {
      const VekMathVector& along = spine[1 + i];
      double value = -offsets[i], slope = 0, rest = 0;
      for (int k = 0; k < 3; ++k) {
        value += (onCurve.point[k].value - spine[0][k]) * along[k];
        slope += onCurve.point[k].gains[0] * along[k], rest += onCurve.point[k].rest * std::fabs(along[k]);
      }
      if (!(std::fabs(value) + std::fabs(slope) + rest <= near * along.Norm())) return false;
    }
    return true;
  });
}

// Leaves the part of the leading range to which the other one holds a root.
VekPlacesAcross::Content VekPlacesAcross::Clip(Piece& piece, const VekBlendBound<2>& f, double close) const {
  const int leading = piece.leading, other = 1 - leading;
  const bool isSteady = f.rest < std::fabs(f.gains[leading]);  // else the root may cross a border and come back
  const bool isPoint = piece.IsPoint();
  double* const ends[2] = {&piece.low[leading], &piece.high[leading]};
  const double borders[2] = {piece.low[other], piece.high[other]};
  // How far the root lies beyond a border.
  const auto measure = [&](double at, int border) {
    return (border == 0 ? 1 : -1) * piece.sense * Measure(leading, at, borders[border]);
  };
  int beyond[2] = {-1, -1};  // which border, at both ends
  bool staysBeyond[2] = {};  // between them, too
  for (const int border : {0, 1}) {
    double rooms[2];
    bool isClear = !isPoint;
    for (int e = 0; e < 2; ++e) {
      rooms[e] = std::fabs(f.gains[other]) +
                 (border == 0 ? -1 : 1) * piece.sense * (f.value + (e == 0 ? -1 : 1) * f.gains[leading]);
      isClear = isClear && rooms[e] > f.rest + close;
    }
    if (isClear) continue;
    for (int e = 0; e < 2; ++e) rooms[e] = -measure(*ends[e], border);
    // As where a line lies in a plane across a quarter of a ring.
    const auto isOnBorder = [close](double room) { return std::fabs(room) <= close; };
    const double middle = isSteady ? 0 : -measure(std::midpoint(*ends[0], *ends[1]), border);
    const bool isAlong = !isSteady && isOnBorder(rooms[0]) && isOnBorder(rooms[1]) && isOnBorder(middle);
    // As where it lies beside the plane where a ring begins.
    staysBeyond[border] =
        !isSteady &&
        std::max({rooms[0], middle, rooms[1]}) + kVekBends * std::fabs(rooms[0] - 2 * middle + rooms[1]) < -close;
    for (int e = 0; e < 2; ++e) {
      if (rooms[e] < -close) beyond[e] = border;
      if (rooms[e] <= close && !isSteady && !isPoint && !isAlong && !staysBeyond[border]) return Content::kUnclear;
    }
  }
  if (beyond[0] >= 0 && beyond[1] >= 0)
    return isPoint || (beyond[0] == beyond[1] && staysBeyond[beyond[0]]) ? Content::kNothing : Content::kUnclear;
  for (int e = 0; e < 2; ++e)
    if (beyond[e] >= 0) {
      const double inside = *ends[1 - e], outside = *ends[e], least = measure(inside, beyond[e]);
      const auto eval = [&](double part, double& value) {
        value = measure(std::lerp(inside, outside, part), beyond[e]);
        return true;
      };
      const VekSignSample within = {0, least}, without = {1, measure(outside, beyond[e])};
      *ends[e] = least < 0 ? std::lerp(inside, outside, VekFindSignChange(within, without, eval)) : inside;
    }
  if (!isPoint && piece.high[leading] - piece.low[leading] <= tolerance_.Epsg()) return Content::kNothing;
  for (int e = 0; e < 2; ++e) {
    const double guess = -(f.value + (e == 0 ? -1 : 1) * f.gains[leading]) / f.gains[other];
    piece.ends[e] = std::lerp(borders[0], borders[1], 0.5 + 0.5 * std::clamp(guess, -1., 1.));
  }
  for (int e = 0; e < 2; ++e) piece.ends[e] = FindOther(piece, *ends[e]);
  return Content::kPiece;
}

double VekPlacesAcross::Measure(int leading, double at, double other) const {
  const double pair[2] = {leading == 0 ? at : other, leading == 0 ? other : at};
  return Measure(pair);
}

// Newton's method, and halves of the range where that leaves it.
double VekPlacesAcross::FindOther(const Piece& piece, double at) const {
  constexpr int kMostSteps = 60;
  constexpr double kLastStep = 1e-8;
  const int leading = piece.leading, other = 1 - leading;
  const double width = piece.high[other] - piece.low[other], length = piece.high[leading] - piece.low[leading];
  const double beyond = length > 0 ? 2 * kBeyond * tolerance_.Epsg() * (1 + width / length) : 0;
  double low = piece.low[other] - beyond, high = piece.high[other] + beyond;
  double root =
      length > 0 ? std::lerp(piece.ends[0], piece.ends[1], (at - piece.low[leading]) / length) : piece.ends[0];
  root = std::clamp(root, low, high);
  for (int step = 0; step < kMostSteps; ++step) {
    VekMathVector onCurve[2], onSpine[3];
    curve_.EvalCurve(leading == 0 ? at : root, onCurve, leading);
    spine_.EvalCurve(leading == 0 ? root : at, onSpine, 2 - leading);
    const VekMathVector way = onCurve[0] - onSpine[0];
    const double f = way * onSpine[1],
                 slope = leading == 0 ? way * onSpine[2] - onSpine[1].SquareNorm() : onCurve[1] * onSpine[1];
    (piece.sense * f > 0 ? high : low) = root;
    double next = root - f / slope;
    const bool isInside = next >= low && next <= high;
    if (!isInside) next = std::midpoint(low, high);
    const double move = std::fabs(next - root);
    root = next;
    // What Newton's method leaves is as small as the square of its last step.
    if (move <= (isInside ? kLastStep : kRounding) * (std::fabs(root) + width)) break;
  }
  return root;
}

VekPlacesAcross::End VekPlacesAcross::GetEnd(size_t piece, bool isHigh) const {
  const double beyond = kBeyond * tolerance_.Epsg(), other = pieces_[piece].ends[isHigh];
  const int leading = pieces_[piece].leading;
  const double own = (isHigh ? pieces_[piece].high : pieces_[piece].low)[leading];
  return {isHigh ? borders_[piece + 1] - beyond : borders_[piece] + beyond,
          {leading == 0 ? own : other, leading == 0 ? other : own}};
}

double VekPlacesAcross::EvalSpeed(double at) const {
  const Pair<double> pair = LocatePair(at);
  VekMathVector onCurve[2], onSpine[2];
  curve_.EvalCurve(pair.onCurve, onCurve, 1), spine_.EvalCurve(pair.onSpine, onSpine, 1);
  return onCurve[1] * onSpine[1];
}

// Keeps to the piece itself: behind its end the curve or the spine may have a corner.
VekPlace<VekGradient<2>> VekPlacesAcross::Eval(const VekGradient<2>& at) const {
  const size_t k = FindPiece(at.value);
  const double beyond = pieces_[k].IsPoint() ? 0 : kBeyond * tolerance_.Epsg();
  VekGradient<2> inside = at;
  inside.value = std::clamp(at.value, borders_[k] + beyond, borders_[k + 1] - beyond);
  return Locate(inside);
}

size_t VekPlacesAcross::FindPiece(double at) const {
  const auto behind = std::upper_bound(borders_.begin() + 1, borders_.end() - 1, at);
  return static_cast<size_t>(behind - borders_.begin()) - 1;
}
