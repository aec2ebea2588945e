#include "VekCrvSurSearch.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <type_traits>

#include "VekCrvLimits.h"
#include "VekCurve.h"
#include "VekHoldsBetween.h"
#include "VekMathInterruption.h"
#include "VekPatchBlock.h"
#include "VekRevolutionSurface.h"
#include "VekSurLimits.h"
#include "VekSurface.h"
#include "VekSurfaceJet.h"
#include "VekTolerance.h"

namespace {

constexpr double kInjective = 0.8;   // the linear part outweighs what else the gap depends on: one crossing at most
constexpr double kRegular = 0.5;     // the same for the foot on a piece of the surface
constexpr double kSmallPiece = 0.2;  // tolerances: a piece of this size is one place
constexpr double kBeside = 1.25;     // tolerances up to which a curve is followed, to be done with it at once
constexpr long kMaxVisits = 2000000, kVisitsOfPoint = 1000, kVisitsOfPiece = 100;  // of an arc, or a patch

double Sum(const VekMathVector& direction, std::initializer_list<const VekMathVector*> terms) {
  double sum = 0;
  for (const VekMathVector* term : terms) sum += std::fabs(direction * *term);
  return sum;
}

// How far a piece's slopes, seen along m, may stray from those in its middle.
double GetBend(const VekSurfacePieces::Cell& piece, const VekMathVector& m) {
  return 2 * Sum(m, {&piece.e, &piece.f, &piece.g}) +
         3 * Sum(m, {&piece.cubic[0], &piece.cubic[1], &piece.cubic[2], &piece.cubic[3]}) +
         m.Norm() * (piece.GetRestOfSlope(0) + piece.GetRestOfSlope(1));
}

}  // namespace

void VekCrvSurSearch::SetSurface(const VekSurface& surface, const VekSurLimits& limits) {
  surface_ = &surface, rounding_.reset();
  surfacePieces_ = std::make_unique<VekSurfacePieces>(surface, limits);
}

long VekCrvSurSearch::GetNumberOfEvaluations() const {
  return follower_.GetNumberOfEvaluations() + curvePieces_.GetNumberOfEvaluations() +
         surfacePieces_->GetNumberOfEvaluations();
}

void VekCrvSurSearch::Run(const VekCurve& curve, const VekCrvLimits& limits, const VekSurLimits& area, double tolerance,
                          const VekMathBox& box) {
  points.clear(), alongCurve_.Clear(), stretches.clear(), waiting_.clear(), patchesOnAxis.clear();
  walks_.clear(), walkMiddles_.Clear(), longestWalk_ = 0;
  stretchMiddles_.Clear(), longestStretch_ = 0;
  for (std::vector<VekCrvSurStretch>& ways : waysToSeams_) ways.clear();
  for (std::vector<VekCrvSurNode>& nodes : nearestAtSeams_) nodes.clear();
  tolerance_ = tolerance, box_ = box, visits_ = 0, isComplete_ = true;
  double low[2], high[2];
  area.GetExtremities(low[0], low[1], high[0], high[1]);
  surfacePieces_->Cover(low, high);
  surfacePieces_->Prepare();
  if (generation_ != surfacePieces_->GetGeneration()) {
    generation_ = surfacePieces_->GetGeneration();
    for (std::vector<Hull>& hulls : hulls_) hulls.clear();
  }
  follower_.Set(curve, limits, *surface_, area, tolerance);
  curvePieces_.Set(curve, limits);
  if (curvePieces_.IsEmpty()) return;
  waiting_.push_back({VekCurvePieces::kAll, VekSurfacePieces::kAll});
  const VekCurvePieces::Block& arcs = curvePieces_.GetBlock(VekCurvePieces::kAll);
  const VekPatchBlock& patches = *surfacePieces_->GetBlock(VekSurfacePieces::kAll).patches;
  long pieces = arcs.last - arcs.first + 1L;
  pieces += (patches.GetLast(0) - patches.GetFirst(0) + 1L) * (patches.GetLast(1) - patches.GetFirst(1) + 1L);
  while (!waiting_.empty()) {
    VekMathInterruption::Check();
    if (++visits_ > kMaxVisits + kVisitsOfPiece * pieces + kVisitsOfPoint * static_cast<long>(points.size())) {
      isComplete_ = false;
      break;
    }
    const Pair pair = waiting_.back();
    waiting_.pop_back();
    Treat(pair);
  }
  JoinOverSeams();
  std::erase_if(stretches, [](const VekCrvSurStretch& stretch) { return stretch.nodes.empty(); });
  TakeRoundedContacts();
  JoinContacts();
}

bool VekCrvSurSearch::FollowFromEnd(const VekCurve& curve, const VekCrvLimits& limits, const VekSurLimits& area,
                                    double tolerance, bool fromHigh, const double uv[2], VekCrvSurStretch& stretch) {
  follower_.Set(curve, limits, *surface_, area, tolerance);
  tolerance_ = tolerance;
  VekCrvSurNode start;
  follower_.PlaceAt(start, fromHigh ? limits.GetHighParam() : limits.GetLowParam());
  start.uv[0] = uv[0], start.uv[1] = uv[1];
  bool isRegular = follower_.Evaluate(start);
  for (int k = 0; k < 2; ++k)
    isRegular = isRegular && start.size[k] * (follower_.high[k] - follower_.low[k]) > tolerance;
  if (isRegular && start.distance > tolerance) return false;
  if (isRegular && FollowToEnds(start, limits, tolerance, stretch)) return true;
  // A pole does not show which way the curve leaves it, and a place where patches meet may show the wrong one. The
  // middle does.
  const double middle = 0.5 * (limits.GetLowParam() + limits.GetHighParam());
  VekCrvSurNode inside;
  VekSurParam foot;
  if (surface_->InvertPoint(curve.EvalPoint(curve.CreateParam(middle)), area, foot) == 0) return false;
  follower_.PlaceAt(inside, middle);
  foot.GetParams(inside.uv[0], inside.uv[1]);
  return follower_.Evaluate(inside) && inside.distance <= tolerance &&
         FollowToEnds(inside, limits, tolerance, stretch) &&
         (!isRegular || IsSamePlace(fromHigh ? stretch.nodes.back() : stretch.nodes.front(), start, false));
}

bool VekCrvSurSearch::FollowToEnds(const VekCrvSurNode& start, const VekCrvLimits& limits, double tolerance,
                                   VekCrvSurStretch& stretch) {
  VekCrvSurFollower::Walk walk;
  follower_.Follow(start, walk);
  for (const bool end : {false, true}) {
    const VekCrvSurNode& last = end ? walk.nodes.back() : walk.nodes.front();
    const double left = std::fabs(last.w - (end ? limits.GetHighParam() : limits.GetLowParam())) * last.speed;
    if (walk.exits[end] != VekCrvSurExit::kEnd && !(walk.exits[end] == VekCrvSurExit::kTip && left <= tolerance))
      return false;
  }
  stretch.nodes.clear();
  for (const VekCrvSurNode& node : walk.nodes) {
    if (node.distance > tolerance) return false;
    if (stretch.nodes.empty() || node.w > stretch.nodes.back().w) stretch.nodes.push_back(node);
  }
  return stretch.nodes.size() > 1;
}

// --- Gaps

const VekCrvSurSearch::Hull& VekCrvSurSearch::GetHullOfCurve(int index) const {
  return index < 0 ? curvePieces_.GetBlock(index).hull : curvePieces_.GetCell(index).hull;
}

const VekCrvSurSearch::Hull& VekCrvSurSearch::GetHullOfSurface(int index) {
  std::vector<Hull>& hulls = hulls_[index < 0 ? 0 : 1];
  const size_t rank = size_t(index < 0 ? -1 - index : index);
  constexpr Hull kNone{{0, 0, 0}, {-1, 0, 0}};
  if (rank >= hulls.size()) hulls.resize(std::max(rank + 1, 2 * hulls.size()), kNone);
  Hull& hull = hulls[rank];
  if (hull.half[0] >= 0) return hull;
  for (int c = 0; c < 3; ++c) {
    VekMathVector axis;
    axis[c] = 1;
    const VekPieceExtent extent = GetExtentOfSurface(index, axis);
    hull.middle[c] = extent.middle, hull.half[c] = extent.reach;
    if (index >= 0) {
      const double* const box = surfacePieces_->GetCell(index).box[c];
      hull.Cut(c, box[0], box[1]);
    }
  }
  return hull;
}

VekPieceExtent VekCrvSurSearch::GetExtentOfSurface(int index, const VekMathVector& direction) const {
  return VekGetExtent(*surfacePieces_, index, direction, surface_->GetToleranceObject().ModelSize());
}

bool VekCrvSurSearch::AreApart(const Pair& pair) {
  const Hull &ofCurve = GetHullOfCurve(pair.curve), &ofSurface = GetHullOfSurface(pair.surface);
  for (int c = 0; c < 3; ++c)
    if (std::fabs(ofCurve.middle[c] - ofSurface.middle[c]) > ofCurve.half[c] + ofSurface.half[c] + tolerance_)
      return true;
  if (!box_.IsEmpty()) {
    double x[6];
    box_.GetLimits(x);
    for (int c = 0; c < 3; ++c)
      if (ofCurve.middle[c] - ofCurve.half[c] > x[2 * c + 1] + tolerance_ ||
          ofCurve.middle[c] + ofCurve.half[c] < x[2 * c] - tolerance_)
        return true;
  }
  const auto isGap = [&](const VekMathVector& direction) {
    const VekPieceExtent a = VekGetExtent(curvePieces_, pair.curve, direction),
                         b = GetExtentOfSurface(pair.surface, direction);
    return std::fabs(a.middle - b.middle) > a.reach + b.reach + tolerance_ * direction.Norm();
  };
  if (pair.surface >= 0) {
    const VekSurfacePieces::Cell& cell = surfacePieces_->GetCell(pair.surface);
    // Above it, and beside it along its tangent plane.
    const VekMathVector normal = cell.a ^ cell.b;
    return isGap(normal) || isGap(normal ^ cell.a) || isGap(normal ^ cell.b);
  }
  const VekSurfacePieces::Block& block = surfacePieces_->GetBlock(pair.surface);
  return block.high[0] < 1e100 && std::any_of(block.axes, block.axes + 3, isGap);
}

// --- Pairs

void VekCrvSurSearch::Halve(const Pair& pair, bool curve) {
  int parts[2];
  if (curve) {
    const int count = curvePieces_.Split(pair.curve, parts);
    for (int k = 0; k < count; ++k) waiting_.push_back({parts[k], pair.surface});
  } else {
    const int count = surfacePieces_->Split(pair.surface, parts);
    if (pair.surface < 0 && count == 1 && IsOnAxis(surfacePieces_->GetCell(parts[0]))) {
      patchesOnAxis.insert(surfacePieces_->GetCell(parts[0]).patch[0]);
      return;
    }
    for (int k = 0; k < count; ++k) waiting_.push_back({pair.curve, parts[k]});
  }
}

// Whether a turn of a patch does not leave its place.
bool VekCrvSurSearch::IsOnAxis(const VekSurfacePieces::Cell& patch) const {
  const auto isStill = [&](double share) {
    double rows[3 * VekJetSize(1)];
    surface_->EvalJet(patch.patch[0], patch.patch[1], std::lerp(patch.low[0], patch.high[0], share), patch.middle[1], 1,
                      rows);
    return VekMathVector(rows + 6).Norm() * patch.half[1] <= kExact * tolerance_;
  };
  return surface_->IsATypeOf(VekRevolutionSurface::kType) && VekHoldsBetween(isStill) && isStill(0) && isStill(1);
}

bool VekCrvSurSearch::IsOutsideLimits(const Pair& pair) const {
  if (pair.surface < 0) return false;
  const VekSurfacePieces::Cell& cell = surfacePieces_->GetCell(pair.surface);
  for (int k = 0; k < 2; ++k)
    if (cell.high[k] < follower_.low[k] || cell.low[k] > follower_.high[k]) return true;
  return false;
}

void VekCrvSurSearch::Treat(const Pair& pair) {
  if (IsOutsideLimits(pair) || AreApart(pair)) return;
  const double sizes[2] = {GetHullOfCurve(pair.curve).GetSize(), GetHullOfSurface(pair.surface).GetSize()};
  if (pair.curve < 0 || pair.surface < 0)
    return Halve(pair, pair.surface >= 0 || sizes[0] > sizes[1]);     // a whole circle would meet too many patches
  const VekCurvePieces::Cell on1 = curvePieces_.GetCell(pair.curve);  // copied: the steps make new ones
  if (std::max(sizes[0], sizes[1]) <= tolerance_ && IsAtCrossing(on1, surfacePieces_->GetCell(pair.surface))) return;
  if (TreatAcross(pair, on1) || TreatAlong(pair, on1, sizes)) return;
  if (std::max(sizes[0], sizes[1]) > kSmallPiece * tolerance_) return Halve(pair, sizes[0] > sizes[1]);
  TreatPoint(on1, surfacePieces_->GetCell(pair.surface));
}

// Whether small pieces lie at a known crossing, of which all that they hold would be a part. At a tip of the surface
// thousands of them do.
bool VekCrvSurSearch::IsAtCrossing(const VekCurvePieces::Cell& on1, const VekSurfacePieces::Cell& on2) {
  VekCrvSurNode node;
  follower_.Place(node, on1.arc, on1.middle);
  std::copy_n(on2.middle, 2, node.uv);
  const double speed = on1.a.Norm() / on1.half;
  if (!(speed > 0)) return false;
  bool isFound = false;
  alongCurve_.VisitNear(node.w, tolerance_ / speed - on1.half, [&](size_t i) {
    isFound = isFound || (points[i].distance <= kExact * tolerance_ &&
                          follower_.GetFeatures().IsSamePoint(points[i].uv, node.uv, 2 * tolerance_) &&
                          follower_.StaysAt(points[i], node.w, tolerance_));
  });
  return isFound;
}

// Pieces that run across each other: they are apart, cross once, or come near only in a part of the curve's piece.
// False when none of that is certain.
bool VekCrvSurSearch::TreatAcross(const Pair& pair, const VekCurvePieces::Cell& on1) {
  const VekSurfacePieces::Cell& on2 = surfacePieces_->GetCell(pair.surface);
  const VekMathVector normal = on2.a ^ on2.b, gap = on1.c - on2.c;
  const double volume = on1.a * normal;
  if (!(std::fabs(volume) > 1e-10 * on1.a.Norm() * normal.Norm())) return false;  // rounding
  // Directions that see the change of one variable only.
  const VekMathVector rows[3] = {normal, on1.a ^ on2.b, on2.a ^ on1.a};
  double start[3], margins[3];
  bool isInjective = true;
  for (int i = 0; i < 3; ++i) {
    const VekMathVector& m = rows[i];
    const double bend =
        2 * std::fabs(m * on1.b) + 3 * std::fabs(m * on1.d) + m.Norm() * on1.restOfSlope + GetBend(on2, m);
    const double margin = (bend + tolerance_ * m.Norm()) / std::fabs(volume);
    start[i] = -(m * gap) / volume;
    if (std::fabs(start[i]) > 1 + margin) return true;
    isInjective = isInjective && bend < kInjective * std::fabs(volume);
    margins[i] = margin;
  }
  if (isInjective) return TakeCrossing(on1, on2, start);
  if (!(margins[0] < 0.5)) return false;
  // Limits that stay are kept as they are: rounding would make the end of the curve a place inside.
  const double from = start[0] - margins[0], to = start[0] + margins[0];
  const double low = from > -1 ? std::max(on1.low, on1.middle + from * on1.half) : on1.low,
               high = to < 1 ? std::min(on1.high, on1.middle + to * on1.half) : on1.high;
  if (high > low)
    waiting_.push_back(
        {curvePieces_.AddCell(on1.arc, low, high, on1.isFirst && low == on1.low, on1.isLast && high == on1.high),
         pair.surface});
  return true;
}

// Whether a piece is as narrow as a point and runs evenly along its length: the curve has one place beside it at a
// time. Where a surface stands still all along a border, as a wall does over a corner of a drawing, no piece is
// regular; nor is one at the edge of a fold, along which both its sides run.
bool VekCrvSurSearch::IsStrip(const VekSurfacePieces::Cell& piece) const {
  const double common = piece.f.Norm() + piece.cubic[1].Norm() + piece.cubic[2].Norm() + piece.GetRest();
  const auto isNarrow = [&](const VekMathVector& linear, const VekMathVector& square, const VekMathVector& cubic) {
    return linear.Norm() + square.Norm() + cubic.Norm() + common <= kSmallPiece * tolerance_;
  };
  const auto isEven = [&](const VekMathVector& along) { return GetBend(piece, along / along.SquareNorm()) < kRegular; };
  if ((isNarrow(piece.a, piece.e, piece.cubic[0]) && isEven(piece.b)) ||
      (isNarrow(piece.b, piece.g, piece.cubic[3]) && isEven(piece.a)))
    return true;
  const VekMathVector& along = piece.a.SquareNorm() > piece.b.SquareNorm() ? piece.a : piece.b;
  double width = piece.GetRest();
  for (const VekMathVector* const term : {&piece.a, &piece.b, &piece.e, &piece.f, &piece.g, &piece.cubic[0],
                                          &piece.cubic[1], &piece.cubic[2], &piece.cubic[3]})
    width += (*term ^ along).Norm() / along.Norm();
  return width <= kSmallPiece * tolerance_ && isEven(along);
}

// A curve that may run along the surface is followed from the middle of its piece. What that does not explain is
// halved. False when too little is known of the surface's shape, or both pieces are as small as a point.
bool VekCrvSurSearch::TreatAlong(const Pair& pair, const VekCurvePieces::Cell& on1, const double sizes[2]) {
  const VekSurfacePieces::Cell& on2 = surfacePieces_->GetCell(pair.surface);
  const VekMathVector normal = on2.a ^ on2.b, gap = on1.c - on2.c;
  const double square = normal.SquareNorm();
  if (!(square > 0)) return false;
  const double bends[2] = {GetBend(on2, (on2.b ^ normal) / square), GetBend(on2, (normal ^ on2.a) / square)};
  const double tilt = GetBend(on2, normal / std::sqrt(square));
  if (!(bends[0] < kRegular && bends[1] < kRegular && tilt < kRegular * std::max(on2.a.Norm(), on2.b.Norm())))
    return IsStrip(on2) && CutCovered(pair);
  if (CutCovered(pair)) return true;
  const VekMathVector up = normal / std::sqrt(square);
  // What keeps the two from being separated: how far the curve rises, or how the surface bends.
  const double rise = Sum(up, {&on1.a, &on1.b, &on1.d}) + on1.rest;
  if (std::fabs(up * gap) <= kBeside * tolerance_ + tilt) {
    VekCrvSurNode node;
    follower_.Place(node, on1.arc, on1.middle);
    node.uv[0] = on2.middle[0] + std::clamp(gap * (on2.b ^ normal) / square, -1.0, 1.0) * on2.half[0];
    node.uv[1] = on2.middle[1] + std::clamp(gap * (normal ^ on2.a) / square, -1.0, 1.0) * on2.half[1];
    // The walk may belong to a neighbour of this piece: then this piece is covered, too.
    if (follower_.Evaluate(node) && node.distance <= kBeside * tolerance_ && !IsOnWalk(node) && Explore(node) &&
        CutCovered(pair))
      return true;
  }
  const double small = kSmallPiece * tolerance_;
  if (!(std::max(sizes[0], sizes[1]) > small)) return false;
  const bool isFlat = std::max(rise, tilt) <= tolerance_;  // only their outlines can separate them
  Halve(pair, isFlat ? sizes[0] > sizes[1] : sizes[0] > small && (rise > tilt || sizes[1] <= small));
  return true;
}

// The pieces are as small as a point, and nothing is known of the shape there.
void VekCrvSurSearch::TreatPoint(const VekCurvePieces::Cell& on1, const VekSurfacePieces::Cell& on2) {
  VekCrvSurNode node;
  follower_.Place(node, on1.arc, on1.middle);
  node.uv[0] = on2.middle[0], node.uv[1] = on2.middle[1];
  const bool isExplained = !FindWalks(node.w, node.w).empty();
  if (!isExplained && follower_.Descend(node) && node.distance <= tolerance_) AddPoint(node);
}

// Whether the curve runs along the surface, so that it may stay within the tolerance for long.
bool VekCrvSurSearch::IsLevel(const VekCurvePieces::Cell& on1, const VekSurfacePieces::Cell& on2) {
  const VekMathVector normal = on2.a ^ on2.b;
  return std::fabs(on1.a * normal) <= kTangent * on1.a.Norm() * normal.Norm();
}

// Whether a place lies beyond the patch of a piece, where another one follows.
bool VekCrvSurSearch::IsInNextPatch(const VekSurfacePieces::Cell& on2, const VekCrvSurNode& node) const {
  const VekSurLimits patch = surface_->GetPatchLimits(on2.patch[0], on2.patch[1]);
  double from[2], to[2];
  patch.GetExtremities(from[0], from[1], to[0], to[1]);
  for (int k = 0; k < 2; ++k)
    if ((node.uv[k] < from[k] && from[k] > follower_.low[k]) || (node.uv[k] > to[k] && to[k] < follower_.high[k]))
      return true;
  return false;
}

// The pair holds one crossing at most. Returns false when that could not be decided.
bool VekCrvSurSearch::TakeCrossing(const VekCurvePieces::Cell& on1, const VekSurfacePieces::Cell& on2,
                                   const double start[3]) {
  constexpr double kShared = 1e-6;  // parts of a piece that its neighbour may claim, too
  VekCrvSurNode node;
  follower_.Place(node, on1.arc, on1.middle + std::clamp(start[0], -1.0, 1.0) * on1.half);
  for (int k = 0; k < 2; ++k) node.uv[k] = on2.middle[k] + std::clamp(start[k + 1], -1.0, 1.0) * on2.half[k];
  node.patch[0] = on2.patch[0], node.patch[1] = on2.patch[1];
  if (!follower_.Cross(node, on1.middle)) return false;
  // A place inside the limits belongs to the pair that holds it. Near the limits the curve may pass beside the surface,
  // or end above it, and still count. So it may beside a fold, where neither patch reaches the place.
  bool isHere = std::fabs(node.local - on1.middle) <= (1 + kShared) * on1.half;
  bool isInside = isHere && !(on1.isFirst && node.local < on1.low) && !(on1.isLast && node.local > on1.high);
  bool isAtLimit = on1.isFirst || on1.isLast;
  for (int k = 0; k < 2; ++k) {
    isHere = isHere && std::fabs(node.uv[k] - on2.middle[k]) <= (1 + kShared) * on2.half[k];
    isInside = isInside && node.uv[k] >= follower_.low[k] && node.uv[k] <= follower_.high[k];
    isAtLimit = isAtLimit || on2.low[k] <= follower_.low[k] || on2.high[k] >= follower_.high[k];
  }
  if (!isHere || !isInside) {
    // Beyond a fold no pair holds the place, but the curve may run along the surface up to there.
    const bool isInNextPatch = IsInNextPatch(on2, node);
    if (IsLevel(on1, on2) && isInNextPatch) return false;
    if (!isAtLimit) TakeCorner(on1, node);
    if (!isAtLimit && !isInNextPatch) return true;
    follower_.Place(node, on1.arc, std::clamp(node.local, on1.low, on1.high));
    for (int k = 0; k < 2; ++k) node.uv[k] = std::clamp(node.uv[k], on2.low[k], on2.high[k]);
    if (!follower_.Descend(node) || node.distance > tolerance_) return true;
  }
  VekCrvSurNode foot = node;
  if (!follower_.Evaluate(foot))
    AddPoint(node);
  else if (std::fabs(foot.rise) > kTangent * foot.speed || (!IsOnWalk(foot) && !Explore(foot)))
    AddPoint(foot);
  return true;
}

// Where two arcs meet at an angle, the curve may turn back just before the surface. `node` is where an arc would cross
// it.
void VekCrvSurSearch::TakeCorner(const VekCurvePieces::Cell& piece, VekCrvSurNode node) {
  follower_.Place(node, piece.arc, std::clamp(node.local, piece.low, piece.high));
  const double speed = piece.a.Norm() / piece.half;
  if (!(speed > 0)) return;
  const double step = std::max(1e-3 * tolerance_ / speed, 1e-14 * std::fabs(node.w));
  VekCrvSurNode before = node, after = node;
  follower_.PlaceAt(before, node.w - step), follower_.PlaceAt(after, node.w + step);
  if (before.arc == after.arc || !follower_.Evaluate(node) || node.distance > tolerance_) return;
  if (!follower_.Evaluate(before) || !follower_.Evaluate(after)) return;
  if (before.height * before.rise < 0 && after.height * after.rise > 0 && before.height * after.height > 0)
    AddPoint(node);
}

// Whether a walk has come by there.
bool VekCrvSurSearch::IsOnWalk(const VekCrvSurNode& node) {
  const double nothing[2] = {0, 0};
  const std::vector<size_t> near = FindWalks(node.w, node.w);
  return std::ranges::any_of(near, [&](size_t i) { return ComesBy(walks_[i].nodes, node.w, node.uv, nothing); });
}

// The walks that cover something between two values, in the order in which they were made.
std::vector<size_t> VekCrvSurSearch::FindWalks(double low, double high) const {
  std::vector<size_t> found;
  const double reach = 0.5 * (high - low + longestWalk_);
  walkMiddles_.VisitNear(0.5 * (low + high), reach + 1e-9 * (reach + std::fabs(low) + std::fabs(high)), [&](size_t i) {
    if (walks_[i].covered[0] <= high && walks_[i].covered[1] >= low) found.push_back(i);
  });
  std::ranges::sort(found);
  return found;
}

// Whether a walk was in a rectangle of the surface when it was at w on the curve, or next to that.
template <class Nodes>
bool VekCrvSurSearch::ComesBy(Nodes& nodes, double w, const double middle[2], const double half[2]) {
  auto next = nodes.begin();
  if constexpr (std::is_same_v<Nodes, std::vector<VekCrvSurNode>>)
    next = std::upper_bound(nodes.begin(), nodes.end(), w, ByPlace());
  else
    next = nodes.upper_bound(w);
  if (next == nodes.begin()) ++next;
  const VekCrvSurNode& a = *std::prev(next);
  // Beyond its first and last node, where it left over a border, the foot goes on along that.
  const double beyond = w < a.w || next == nodes.end() ? w - a.w : 0;
  const VekCrvSurNode& b = beyond != 0 || next == nodes.end() ? a : *next;
  const double step = b.w - a.w, t = step > 0 ? std::clamp((w - a.w) / step, 0.0, 1.0) : 0;
  double uv[2];
  bool isSure = true;
  for (int k = 0; k < 2; ++k) {
    // The cubic through the nodes is exact to this part of the way between them. Beyond them, it may bend anyhow.
    constexpr double kDoubt = 0.1;
    const double way = b.uv[k] - a.uv[k];
    const double doubt = kDoubt * (std::fabs(way) + step * (std::fabs(a.slope[k]) + std::fabs(b.slope[k]))) +
                         std::fabs(beyond * a.slope[k]);
    uv[k] = a.uv[k] + beyond * a.slope[k] + t * way +
            t * (1 - t) * ((1 - t) * (step * a.slope[k] - way) - t * (step * b.slope[k] - way));
    const double slack = 0.1 * half[k] + 2 * tolerance_ * a.span[k];
    const double off = std::fabs(uv[k] - middle[k]) - half[k] - slack;
    if (off > doubt + slack) return false;
    isSure = isSure && (off < -doubt || doubt <= 0.5 * slack);
  }
  if (isSure || (step <= 0 && beyond == 0)) return true;
  VekCrvSurNode node = a;
  follower_.PlaceAt(node, w);
  node.uv[0] = uv[0], node.uv[1] = uv[1];
  if (!follower_.Evaluate(node)) return true;
  if (t > 1e-6 && t < 1 - 1e-6) nodes.insert(next, node);
  for (int k = 0; k < 2; ++k)
    if (std::fabs(node.uv[k] - middle[k]) > 1.1 * half[k] + 2 * tolerance_ * node.span[k]) return false;
  return true;
}

// Whether a stretch runs along another one from its start to its end.
bool VekCrvSurSearch::IsPartOf(const VekCrvSurStretch& part, VekCrvSurStretch& whole) {
  const double nothing[2] = {0, 0};
  for (const VekCrvSurNode* node : {&part.nodes.front(), &part.nodes[part.nodes.size() / 2], &part.nodes.back()}) {
    const double margin = node->speed > 0 ? tolerance_ / node->speed : 0;
    if (node->w < whole.nodes.front().w - margin || node->w > whole.nodes.back().w + margin ||
        !ComesBy(whole.nodes, node->w, node->uv, nothing))
      return false;
  }
  return true;
}

// Leaves out the part of the curve that a walk has already followed beside this piece of the surface. Returns false
// when there is no such part.
bool VekCrvSurSearch::CutCovered(const Pair& pair) {
  const VekCurvePieces::Cell on1 = curvePieces_.GetCell(pair.curve);
  const VekSurfacePieces::Cell& on2 = surfacePieces_->GetCell(pair.surface);
  VekCrvSurNode ends[2];
  follower_.Place(ends[0], on1.arc, on1.low), follower_.Place(ends[1], on1.arc, on1.high);
  // Less than this is not worth a piece of its own, or is rounding.
  const double speed = on1.a.Norm() / on1.half;
  const double least = std::max(1e-14 * (std::fabs(ends[0].w) + std::fabs(ends[1].w)),
                                std::min(1e-6 * (ends[1].w - ends[0].w), speed > 0 ? 0.01 * tolerance_ / speed : 0));
  for (const size_t i : FindWalks(ends[0].w, ends[1].w)) {
    KnownWalk& walk = walks_[i];
    const double from = std::max(ends[0].w, walk.covered[0]), to = std::min(ends[1].w, walk.covered[1]);
    if (!(to - from > least)) continue;
    if (!ComesBy(walk.nodes, 0.5 * (from + to), on2.middle, on2.half)) continue;
    const auto keep = [&](double low, double high, bool isFirst, bool isLast) {
      if (high - low > least)
        waiting_.push_back({curvePieces_.AddCell(on1.arc, low, high, isFirst, isLast), pair.surface});
    };
    keep(on1.low, on1.low + (from - ends[0].w), on1.isFirst, false);
    keep(on1.low + (to - ends[0].w), on1.high, false, on1.isLast);
    return true;
  }
  return false;
}

bool VekCrvSurSearch::Explore(VekCrvSurNode node) {
  VekCrvSurFollower::Walk walk;
  follower_.Follow(node, walk);
  const double least = node.speed > 0 ? 0.1 * tolerance_ / node.speed : 0;
  walk.covered[0] = std::min(walk.covered[0], node.w - least);
  walk.covered[1] = std::max(walk.covered[1], node.w + least);
  TakeWalk(walk);
  walkMiddles_.Add(0.5 * (walk.covered[0] + walk.covered[1]), walks_.size());
  longestWalk_ = std::max(longestWalk_, walk.covered[1] - walk.covered[0]);
  walks_.push_back({{walk.nodes.begin(), walk.nodes.end()}, {walk.covered[0], walk.covered[1]}});
  return least > 0;
}
