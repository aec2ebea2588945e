#include "VekCrvSurSearch.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <type_traits>

#include "VekBisect.h"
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

constexpr double kInjective = 0.8;     // the linear part outweighs what else the gap depends on: one crossing at most
constexpr double kRegular = 0.5;       // the same for the foot on a piece of the surface
constexpr double kSmallPiece = 0.2;    // tolerances: a piece of this size is one place
constexpr double kExact = 1e-3;        // tolerances: a crossing, to which nothing is nearer
constexpr double kOnBorder = 1e-3;     // tolerances beside the limits that are rounding
constexpr double kLevel = 1e-6;        // sine of a slope that may be rounding
constexpr double kReached = 1.000001;  // tolerances: a curve just as far away as the tolerance is near
constexpr double kSlack = 10;          // flat heights that a curve which touches the surface may reach beside the place
constexpr double kForRounding = 1.01;  // of distances along the curve
constexpr double kBeside = 1.25;       // tolerances up to which a curve is followed, to be done with it at once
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
  surface_ = &surface;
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
  JoinContacts();
}

void VekCrvSurSearch::JoinOverSeams() {
  const auto isLong = [this](const VekCrvSurStretch& way) {
    return (way.nodes.back().w - way.nodes.front().w) * way.nodes.front().speed >= tolerance_;
  };
  for (const VekCrvSurStretch& before : waysToSeams_[1])
    for (const VekCrvSurStretch& after : waysToSeams_[0])
      if (IsSamePlace(before.nodes.back(), after.nodes.front(), true))
        for (const VekCrvSurStretch* way : {&before, &after})
          if (isLong(*way)) AddStretch(*way);
}

// Beside a tip the curve is followed by several walks, and each reports its own nearest place. Such a place is dropped
// when the curve stays near the surface on the way from it to a nearer place, or to a stretch. So neighbours along the
// curve are compared: between contacts that lie farther apart, samples could miss that it leaves.
void VekCrvSurSearch::JoinContacts() {
  alongCurve_.Clear();
  // Where a stretch ends at a fold, the next patch is crossed.
  VekNumberedValues ends;
  for (size_t i = 0; i < stretches.size(); ++i)
    ends.Add(stretches[i].nodes.front().w, i), ends.Add(stretches[i].nodes.back().w, i);
  std::erase_if(points, [&](const VekCrvSurNode& point) {
    bool isEnd = false;
    ends.VisitNear(point.w, point.speed > 0 ? kForRounding * tolerance_ / point.speed : HUGE_VAL, [&](size_t i) {
      isEnd = isEnd || IsSamePlace(point, stretches[i].nodes.front(), true) ||
              IsSamePlace(point, stretches[i].nodes.back(), true);
    });
    return isEnd;
  });
  constexpr double kCrossing = 1e-3;  // in tolerances: what comes nearer is one
  const auto isContact = [&](const VekCrvSurNode& point) { return point.distance > kCrossing * tolerance_; };
  if (std::none_of(points.begin(), points.end(), isContact)) return;
  const auto keepsNear = [&](const VekCrvSurNode& from, const VekCrvSurNode& to) {
    return VekHoldsBetween([&](double share) {
      return std::ranges::any_of(std::array{&from, &to}, [&](const VekCrvSurNode* side) {  // round the tip, or not
        VekCrvSurNode node = *side;
        follower_.PlaceAt(node, std::lerp(from.w, to.w, share));
        return follower_.Evaluate(node) && node.distance <= tolerance_;
      });
    });
  };
  struct Part {
    const VekCrvSurNode *first, *last;
    double distance;
    size_t point;
  };
  std::vector<Part> parts;
  for (size_t i = 0; i < points.size(); ++i)
    parts.push_back({&points[i], &points[i], isContact(points[i]) ? points[i].distance : 0, i});
  for (const VekCrvSurStretch& stretch : stretches)
    parts.push_back({&stretch.nodes.front(), &stretch.nodes.back(), 0, points.size()});
  std::stable_sort(parts.begin(), parts.end(), [](const Part& a, const Part& b) { return a.first->w < b.first->w; });
  std::vector<bool> isDropped(points.size() + 1, false);
  for (size_t from = 0, to; from < parts.size(); from = to) {
    const VekCrvSurNode* farthest = parts[from].last;
    double nearest = parts[from].distance;
    for (to = from + 1; to < parts.size(); ++to) {
      const Part& next = parts[to];
      if (!keepsNear(*parts[to - 1].last, *next.first) && !keepsNear(*farthest, *next.first)) break;
      if (next.last->w > farthest->w) farthest = next.last;
      nearest = std::min(nearest, next.distance);
    }
    for (size_t i = from; i < to; ++i) isDropped[parts[i].point] = parts[i].distance > nearest;
  }
  size_t i = 0;
  std::erase_if(points, [&](const VekCrvSurNode&) { return isDropped[i++]; });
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
    const Extent extent = GetExtentOfSurface(index, axis);
    hull.middle[c] = extent.middle, hull.half[c] = extent.reach;
    if (index >= 0) {
      const double* const box = surfacePieces_->GetCell(index).box[c];
      hull.Cut(c, box[0], box[1]);
    }
  }
  return hull;
}

VekCrvSurSearch::Extent VekCrvSurSearch::GetExtentOfCurve(int index, const VekMathVector& direction) const {
  if (index < 0) {
    const VekMathBox& box = curvePieces_.GetBlock(index).box;
    if (box.IsEmpty()) return {0, HUGE_VAL};
    double x[6], middle = 0, reach = 0;
    box.GetLimits(x);
    for (int c = 0; c < 3; ++c) {
      middle += 0.5 * (x[2 * c] + x[2 * c + 1]) * direction[c];
      reach += 0.5 * (x[2 * c + 1] - x[2 * c]) * std::fabs(direction[c]);
    }
    return {middle, reach};
  }
  const VekCurvePieces::Cell& cell = curvePieces_.GetCell(index);
  const double b = 0.5 * (direction * cell.b);  // times a square
  return {direction * (cell.c - VekMathPoint()) + b,
          Sum(direction, {&cell.a, &cell.d}) + std::fabs(b) + cell.rest * direction.Norm()};
}

VekCrvSurSearch::Extent VekCrvSurSearch::GetExtentOfSurface(int index, const VekMathVector& direction) const {
  if (index < 0) {
    const VekSurfacePieces::Block& block = surfacePieces_->GetBlock(index);
    Extent extent{0, 0};
    for (int k = 0; k < 3; ++k) {
      if (block.high[k] >= 1e100) return {0, HUGE_VAL};
      const double along = direction * block.axes[k];
      extent.middle += 0.5 * (block.low[k] + block.high[k]) * along;
      extent.reach += 0.5 * (block.high[k] - block.low[k]) * std::fabs(along);
    }
    return extent;
  }
  const VekSurfacePieces::Cell& cell = surfacePieces_->GetCell(index);
  const double e = 0.5 * (direction * cell.e), g = 0.5 * (direction * cell.g);
  return {direction * (cell.c - VekMathPoint()) + e + g,
          Sum(direction, {&cell.a, &cell.b, &cell.f, &cell.cubic[0], &cell.cubic[1], &cell.cubic[2], &cell.cubic[3]}) +
              std::fabs(e) + std::fabs(g) + cell.GetRest() * direction.Norm()};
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
    const Extent a = GetExtentOfCurve(pair.curve, direction), b = GetExtentOfSurface(pair.surface, direction);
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
    return false;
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
  VekSurLimits patch;
  surface_->GetPatchLimits(on2.patch[0], on2.patch[1], patch);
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
  return std::any_of(near.begin(), near.end(),
                     [&](size_t i) { return ComesBy(walks_[i].nodes, node.w, node.uv, nothing); });
}

// The walks that cover something between two values, in the order in which they were made.
std::vector<size_t> VekCrvSurSearch::FindWalks(double low, double high) const {
  std::vector<size_t> found;
  const double reach = 0.5 * (high - low + longestWalk_);
  walkMiddles_.VisitNear(0.5 * (low + high), reach + 1e-9 * (reach + std::fabs(low) + std::fabs(high)), [&](size_t i) {
    if (walks_[i].covered[0] <= high && walks_[i].covered[1] >= low) found.push_back(i);
  });
  std::sort(found.begin(), found.end());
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
    // The cubic through the nodes is exact to this part of the way between them.
    constexpr double kDoubt = 0.1;
    const double way = b.uv[k] - a.uv[k];
    const double doubt = kDoubt * (std::fabs(way) + step * (std::fabs(a.slope[k]) + std::fabs(b.slope[k])) +
                                   std::fabs(beyond * a.slope[k]));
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

// --- The results of a walk

// A node of a walk, or a place between two of them, with what the curve does there.
struct VekCrvSurSearch::Mark {
  enum Kind { kPlain, kCrossing, kContact, kFlat, kEnd } kind;
  VekCrvSurNode node;
};

// Marks that follow each other within the tolerance, by the ranks of the first and the last one, and how the walk ended
// there.
struct VekCrvSurSearch::Passage {
  size_t first, last;
  VekCrvSurExit exits[2];
  bool GoesThrough() const { return exits[0] != VekCrvSurExit::kApart && exits[1] != VekCrvSurExit::kApart; }
};

void VekCrvSurSearch::TakeWalk(const VekCrvSurFollower::Walk& walk) {
  std::vector<Mark> marks = MarkPlaces(walk);
  MarkCorners(walk, marks);
  const auto isNear = [this](const Mark& mark) { return mark.node.distance <= kReached * tolerance_; };
  for (size_t first = 0; first < marks.size(); ++first) {
    if (!isNear(marks[first])) continue;
    size_t last = first;
    while (last + 1 < marks.size() && isNear(marks[last + 1])) ++last;
    Passage passage{first,
                    last,
                    {first == 0 ? walk.exits[0] : VekCrvSurExit::kApart,
                     last + 1 == marks.size() ? walk.exits[1] : VekCrvSurExit::kApart}};
    for (const bool end : {false, true}) EndAtFold(marks, passage, end);
    TakePassage(marks, passage);
    first = std::max(last, passage.last);
  }
}

// Heights below this are as good as none.
double VekCrvSurSearch::GetFlatHeight() const { return 20 * follower_.GetNoise(); }

// Whether the curve goes away from the surface, or comes nearer. Beside a border rounding is ignored, and where the
// curve is level, neither is told.
double VekCrvSurSearch::GetDrift(const VekCrvSurNode& node) const {
  if (node.beside > kOnBorder * tolerance_) return node.drift;
  return std::fabs(node.rise) <= kLevel * node.speed ? 0 : node.height * node.rise;
}

// Whether the heights beside a flat stretch are those of a curve that only touches the surface there. They grow with
// the square of the way, and with up to its fourth power where both bend alike. `share`: of the stretch on the way from
// its beginning to a place where the curve is apart.
bool VekCrvSurSearch::LeavesSlowly(const VekCrvSurNode& touch, const VekCrvSurNode& apart, double share) {
  const double height = std::fabs(apart.height), most = kSlack * GetFlatHeight();
  if (share * share * height <= most) return true;
  constexpr double kSame = 0.2, kMost = 4, kSteps[] = {4, 8, 16};  // times as far as the stretch
  if (touch.arc != apart.arc || kSteps[2] * share > 1) return false;
  double heights[3];
  for (const int k : {0, 1, 2}) {
    VekCrvSurNode node;
    follower_.Between(touch, apart, kSteps[k] * share, node);
    if (!follower_.Evaluate(node) || node.height == 0) return false;
    heights[k] = std::fabs(node.height);
  }
  const double powers[2] = {std::log2(heights[1] / heights[0]), std::log2(heights[2] / heights[1])};
  return std::fabs(powers[0] - powers[1]) <= kSame &&
         heights[0] * std::pow(kSteps[0], -std::min(powers[0], kMost)) <= most;
}

// Where the curve leaves the surface on which it lies at one of two nodes: mostly at a line where the surface bends,
// and steps may go over that.
bool VekCrvSurSearch::FindEndOfFlat(const VekCrvSurNode& flat, const VekCrvSurNode& apart, VekCrvSurNode& end) {
  const double height = GetFlatHeight();
  VekBisect(0, 1, [&](double share) {
    VekCrvSurNode node;
    follower_.Between(flat, apart, share, node);
    const bool isFlat = follower_.Evaluate(node) && std::fabs(node.height) <= height && node.beside == 0 &&
                        std::fabs(node.rise) <= kTangent * node.speed;
    if (isFlat) end = node;
    return isFlat;
  });
  // A curve that only touches at the node leaves at once, but rises slowly.
  const double share = (end.w - flat.w) / (apart.w - flat.w);
  return !LeavesSlowly(flat, apart, share);
}

// The same for a stretch between two places: whether its heights are no more than those of a curve that touches the
// surface at one end. Far from the origin such a stretch can be longer than the tolerance.
bool VekCrvSurSearch::IsOnlyContact(const std::vector<Mark>& marks, size_t from, size_t to) {
  const auto isFlat = [height = GetFlatHeight()](const Mark& mark) {
    return mark.kind == Mark::kFlat || (mark.kind == Mark::kContact && std::fabs(mark.node.height) <= height);
  };
  if (!std::all_of(marks.begin() + static_cast<std::ptrdiff_t>(from),
                   marks.begin() + static_cast<std::ptrdiff_t>(to) + 1, isFlat))
    return false;
  const double way = marks[to].node.w - marks[from].node.w, least = kSlack * GetFlatHeight();
  const auto leavesSlowly = [&](size_t apart, size_t end, size_t touch) {
    const double share = way / (way + std::fabs(marks[apart].node.w - marks[end].node.w));
    return std::fabs(marks[apart].node.height) > least && LeavesSlowly(marks[touch].node, marks[apart].node, share);
  };
  return (from > 0 && leavesSlowly(0, from, to)) || (to + 1 < marks.size() && leavesSlowly(marks.size() - 1, to, from));
}

// Where the surface bends sharply under a curve that runs along it, the curve leaves it as over a border: moves the end
// of the passage there.
void VekCrvSurSearch::EndAtFold(std::vector<Mark>& marks, Passage& passage, bool end) {
  if (passage.exits[end] != VekCrvSurExit::kApart) return;
  const auto isLevel = [](const VekCrvSurNode& node) { return std::fabs(node.rise) <= kTangent * node.speed; };
  size_t& exit = end ? passage.last : passage.first;
  size_t last = exit;
  while (last != (end ? passage.first : passage.last) && !isLevel(marks[last].node)) end ? --last : ++last;
  if (!isLevel(marks[last].node)) return;
  // Outside a fold no foot follows the curve.
  if (last == (end ? marks.size() - 1 : 0)) return void(passage.exits[end] = VekCrvSurExit::kBorder);
  const size_t next = end ? last + 1 : last - 1;
  const VekCrvSurNode inside = marks[last].node, outside = marks[next].node;
  if (isLevel(outside) || inside.arc != outside.arc) return;
  VekCrvSurNode before = inside, after = outside;
  VekBisect(0, 1, [&](double share) {
    VekCrvSurNode node;
    follower_.Between(inside, outside, share, node);
    if (!follower_.Evaluate(node)) return false;  // just at the bend
    (isLevel(node) ? before : after) = node;
    return isLevel(node);
  });
  // Where the surface bends smoothly, the curve rises as much on either side.
  if (std::fabs(after.rise - before.rise) <= kTangent * before.speed || before.distance > tolerance_) return;
  marks[next] = {Mark::kPlain, before};
  exit = next, passage.exits[end] = VekCrvSurExit::kBorder;
}

std::vector<VekCrvSurSearch::Mark> VekCrvSurSearch::MarkPlaces(const VekCrvSurFollower::Walk& walk) {
  const double flat = GetFlatHeight();
  std::vector<Mark> marks;
  const auto isFlat = [&](const VekCrvSurNode& a, const VekCrvSurNode& b) {
    const double step = b.w - a.w;
    return std::fabs(a.height) <= flat && std::fabs(b.height) <= flat && step * a.speed > 0.1 * tolerance_ &&
           std::max(std::fabs(a.rise), std::fabs(b.rise)) * step <= 10 * flat;
  };
  const auto addCrossing = [&](const VekCrvSurNode& a, const VekCrvSurNode& b) {
    VekCrvSurNode zero;
    if (a.height * b.height < 0 && std::fabs(a.height) > flat && std::fabs(b.height) > flat &&
        follower_.FindZero(a, b, false, zero))
      marks.push_back({Mark::kCrossing, zero});
  };
  const size_t n = walk.nodes.size();
  // The curve can be level at several nodes on end: both arcs have one where they meet.
  double riseBefore = 0;
  size_t after = 0;
  const auto getRiseAfter = [&](size_t i) {
    for (after = std::max(after, i); after < n && walk.nodes[after].rise == 0;) ++after;
    return after < n ? walk.nodes[after].rise : 0;
  };
  // The height of the curve before, whose sign tells the side. Heights on the surface are rounding.
  const auto getHeightBefore = [&] {
    double side = 1;
    for (auto mark = marks.rbegin(); mark != marks.rend(); ++mark) {
      if (std::fabs(mark->node.height) > flat) return side * mark->node.height;
      if (mark->kind == Mark::kCrossing) side = -side;
    }
    return 0.;
  };
  // Of a node on the surface. Where the curve is level, its rise is rounding, too: then the next node tells.
  const auto crosses = [&](size_t i) {
    const VekCrvSurNode& node = walk.nodes[i];
    const double before = getHeightBefore();
    if (std::fabs(node.rise) <= kLevel * node.speed) {
      const double after = i + 1 < n ? walk.nodes[i + 1].height : 0;
      return std::fabs(after) > flat && before * after < 0;
    }
    return marks.empty() || before * node.rise < 0;
  };
  for (size_t i = 0; i < n; ++i) {
    const VekCrvSurNode& a = walk.nodes[i];
    Mark mark{Mark::kPlain, a};
    const bool flatBefore = i > 0 && isFlat(walk.nodes[i - 1], a),
               flatAfter = i + 1 < n && isFlat(a, walk.nodes[i + 1]);
    if (flatBefore || flatAfter)
      mark.kind = Mark::kFlat;
    else if (std::fabs(a.height) <= flat && a.beside <= kOnBorder * tolerance_)
      mark.kind = crosses(i) ? Mark::kCrossing : Mark::kContact;
    else if (i > 0 && walk.nodes[i - 1].arc != a.arc && walk.nodes[i - 1].height * walk.nodes[i - 1].rise < 0 &&
             a.height * a.rise > 0)
      mark.kind = Mark::kContact;  // at a corner
    else if (a.rise == 0 && a.height * riseBefore < 0 && a.height * getRiseAfter(i) > 0)
      mark.kind = Mark::kContact;  // just where the curve turns
    if (a.rise != 0) riseBefore = a.rise;
    const auto addFlatEnd = [&](const VekCrvSurNode& apart) {
      VekCrvSurNode end = a;
      if (FindEndOfFlat(a, apart, end)) marks.push_back({Mark::kFlat, end});
    };
    if (flatAfter && !flatBefore && i > 0 && walk.nodes[i - 1].arc == a.arc) addFlatEnd(walk.nodes[i - 1]);
    marks.push_back(mark);
    if (flatBefore && !flatAfter && i + 1 < n && walk.nodes[i + 1].arc == a.arc) addFlatEnd(walk.nodes[i + 1]);
    if (i + 1 == n || flatAfter || walk.nodes[i + 1].arc != a.arc) continue;
    const VekCrvSurNode& b = walk.nodes[i + 1];
    const double drifts[2] = {GetDrift(a), GetDrift(b)};
    if (std::max(a.beside, b.beside) > kOnBorder * tolerance_ && drifts[0] <= 0 && drifts[1] >= 0 &&
        drifts[0] < drifts[1]) {
      // The curve is nearest beside a border, where the height does not show it. But for rounding, that may be at one
      // of the nodes.
      VekCrvSurNode nearest = a.distance < b.distance ? a : b;
      const double slack = 1e-3 * (b.w - a.w);
      if (follower_.Descend(nearest) && follower_.Evaluate(nearest) && nearest.w >= a.w - slack &&
          nearest.w <= b.w + slack)
        marks.push_back({Mark::kContact, nearest});
      continue;
    }
    VekCrvSurNode turn;
    // Where the curve lies on the surface its rise is rounding: it turns nowhere on the way there.
    const auto isLevelOnSurface = [&](const VekCrvSurNode& node) {
      return std::fabs(node.height) <= flat && std::fabs(node.rise) <= kLevel * node.speed;
    };
    const bool turns = a.rise * b.rise < 0 && !isLevelOnSurface(a) && !isLevelOnSurface(b);
    if (turns && follower_.FindZero(a, b, true, turn)) {
      const bool touches = std::fabs(turn.height) <= flat || (turn.height > 0) == (b.rise > 0);
      addCrossing(a, turn);
      marks.push_back({touches ? Mark::kContact : Mark::kPlain, turn});
      addCrossing(turn, b);
    } else if (turns) {  // at a tip, which has no tangent plane
      turn = a.distance < b.distance ? a : b;
      if (!follower_.Descend(turn) || turn.w < a.w || turn.w > b.w) continue;
      turn.height = turn.distance, turn.rise = turn.beside = 0;
      marks.push_back({Mark::kContact, turn});
    } else {
      addCrossing(a, b);
    }
  }
  return marks;
}

// From a corner to the next one, or to an end of the curve, the curve may run along the surface without being on it:
// then both are places.
void VekCrvSurSearch::MarkCorners(const VekCrvSurFollower::Walk& walk, std::vector<Mark>& marks) const {
  const auto isAlong = [this](const Mark& mark) {
    return mark.node.distance <= tolerance_ && std::fabs(mark.node.rise) <= kTangent * mark.node.speed;
  };
  // Of the curve or of the surface: the slope is another one at once.
  constexpr double kAtOnce = 0.1;  // tolerances
  const auto isCorner = [this](const Mark& along, const Mark& beside) {
    const VekCrvSurNode &a = along.node, &b = beside.node;
    return std::fabs(b.w - a.w) * std::max(a.speed, b.speed) <= kAtOnce * tolerance_ &&
           std::fabs(a.rise * b.speed - b.rise * a.speed) > kTangent * a.speed * b.speed;
  };
  for (size_t first = 0, last = 0; first < marks.size(); first = last + 1) {
    last = first;
    if (!isAlong(marks[first])) continue;
    while (last + 1 < marks.size() && isAlong(marks[last + 1])) ++last;
    const bool startsThere =
                   first > 0 ? isCorner(marks[first], marks[first - 1]) : walk.exits[0] == VekCrvSurExit::kEnd,
               endsThere = last + 1 < marks.size() ? isCorner(marks[last], marks[last + 1])
                                                   : walk.exits[1] == VekCrvSurExit::kEnd;
    if (!startsThere || !endsThere || MeasureWay(marks, first, last) < tolerance_) continue;
    for (Mark* const end : {&marks[first], &marks[last]})
      if (end->kind == Mark::kPlain) end->kind = Mark::kContact;
  }
}

double VekCrvSurSearch::MeasureWay(const std::vector<Mark>& marks, size_t from, size_t to) {
  double length = 0;
  for (size_t i = from; i < to; ++i)
    length += (marks[i + 1].node.w - marks[i].node.w) * 0.5 * (marks[i].node.speed + marks[i + 1].node.speed);
  return length;
}

// Returns whether the curve runs beside a seam all the way. It is then nearer on the other side of the seam, and that
// side decides.
bool VekCrvSurSearch::IsBesideSeam(const std::vector<Mark>& marks, const Passage& passage) {
  const VekCrvSurNode* farthest = nullptr;
  bool isFlat = false;
  for (size_t i = passage.first; i <= passage.last; ++i) {
    const VekCrvSurNode& node = marks[i].node;
    if (!IsOnSeam(node)) return false;
    isFlat = isFlat || marks[i].kind == Mark::kFlat;
    if (node.beside > (farthest ? farthest->beside : kOnBorder * tolerance_)) farthest = &node;
  }
  if (!farthest) return false;
  if (passage.exits[0] == VekCrvSurExit::kBorder && passage.exits[1] == VekCrvSurExit::kBorder && !isFlat) return true;
  for (int k = 0; k < 2; ++k) {
    if (farthest->over[k] == 0 || !follower_.GetFeatures().IsClosed(k)) continue;
    VekCrvSurNode other = *farthest;
    other.uv[k] = farthest->over[k] > 0 ? follower_.low[k] : follower_.high[k];
    if (follower_.Evaluate(other) && other.beside == 0 && other.distance < farthest->distance) return true;
  }
  return false;
}

void VekCrvSurSearch::TakePassage(std::vector<Mark>& marks, const Passage& passage) {
  if (IsBesideSeam(marks, passage)) return;
  std::vector<size_t> places;
  for (size_t i = passage.first; i <= passage.last; ++i) {
    const bool isEnd = (i == passage.first && (passage.exits[0] == VekCrvSurExit::kEnd || passage.GoesThrough())) ||
                       (i == passage.last && (passage.exits[1] == VekCrvSurExit::kEnd || passage.GoesThrough()));
    if (marks[i].kind == Mark::kPlain && isEnd) marks[i].kind = Mark::kEnd;
    if (marks[i].kind != Mark::kPlain) places.push_back(i);
  }
  // When the curve turns just at a seam, neither of the walks that end there shows it.
  const auto isNearest = [&](const VekCrvSurNode& node) {
    const double height = std::fabs(node.height) - follower_.GetNoise();
    return height > GetFlatHeight() && std::fabs(node.rise) <= kLevel * node.speed &&
           std::all_of(marks.begin() + static_cast<std::ptrdiff_t>(passage.first),
                       marks.begin() + static_cast<std::ptrdiff_t>(passage.last) + 1,
                       [height](const Mark& mark) { return std::fabs(mark.node.height) >= height; });
  };
  // Where the curve leaves over a border, it may have come nearer all the way. On a seam it goes on.
  for (const bool end : {false, true}) {
    const VekCrvSurNode& node = marks[end ? passage.last : passage.first].node;
    if (passage.GoesThrough() || passage.exits[end] == VekCrvSurExit::kApart ||
        passage.exits[end] == VekCrvSurExit::kEnd)
      continue;
    if (passage.exits[end] == VekCrvSurExit::kBorder && IsOnSeam(node)) {
      if (isNearest(node)) AddPoint(node);
      continue;
    }
    if (std::fabs(node.height) <= GetFlatHeight() || GetDrift(node) * (end ? -1 : 1) >= 0) AddPoint(node);
  }
  // Places belong together when the curve runs along the tangent plane between them; all of them when it keeps near the
  // surface for long, from one end to the other: beside a tip that plane turns.
  constexpr double kLong = 100;  // in tolerances
  const bool isLong = passage.GoesThrough() && MeasureWay(marks, passage.first, passage.last) >= kLong * tolerance_;
  const auto isShallow = [&](size_t from, size_t to) {
    return std::all_of(marks.begin() + static_cast<std::ptrdiff_t>(from),
                       marks.begin() + static_cast<std::ptrdiff_t>(to) + 1,
                       [](const Mark& mark) { return std::fabs(mark.node.rise) <= kTangent * mark.node.speed; });
  };
  for (size_t p = 0, q = 0; p < places.size(); p = ++q) {
    while (q + 1 < places.size() && (isLong || isShallow(places[q], places[q + 1]))) ++q;
    const size_t from = places[p], to = places[q];
    for (const bool end : {false, true}) {
      const size_t exit = end ? passage.last : passage.first, low = end ? from : exit, high = end ? exit : to;
      const bool isOutermost = end ? q + 1 == places.size() : p == 0;
      if (isOutermost && low < high && !passage.GoesThrough() && passage.exits[end] == VekCrvSurExit::kBorder &&
          IsOnSeam(marks[exit].node) && isShallow(low, high) && !IsOnlyContact(marks, low, high))
        waysToSeams_[end].push_back(MakeStretch(marks, passage, low, high));
    }
    if (MeasureWay(marks, from, to) >= tolerance_ && !IsOnlyContact(marks, from, to)) {
      AddStretch(MakeStretch(marks, passage, from, to));
      continue;
    }
    size_t best = from;
    for (size_t i = from; i <= to; ++i)
      if (std::fabs(marks[i].node.height) < std::fabs(marks[best].node.height)) best = i;
    // An end counts when the curve does not come nearer beside it.
    const VekCrvSurNode& node = marks[best].node;
    const double away = GetDrift(node) * (best == passage.last && passage.exits[1] != VekCrvSurExit::kApart ? -1 : 1);
    if (from < to || marks[best].kind != Mark::kEnd || away >= 0) AddPoint(node);
  }
}

VekCrvSurStretch VekCrvSurSearch::MakeStretch(const std::vector<Mark>& marks, const Passage& passage, size_t from,
                                              size_t to) const {
  VekCrvSurStretch stretch;
  for (size_t i = from; i <= to; ++i)
    if (i == from || marks[i].node.w > stretch.nodes.back().w) stretch.nodes.push_back(marks[i].node);
  for (const bool end : {false, true}) {
    const size_t at = end ? to : from;
    const bool isExit = at == (end ? passage.last : passage.first),
               isEndOfCurve = isExit && passage.exits[end] == VekCrvSurExit::kEnd;
    // Of a curve that has been on the surface up to its border rounding alone makes the last heights.
    size_t inside = at;
    while (inside != (end ? from : to) && marks[inside].kind != Mark::kFlat &&
           std::fabs(marks[inside].node.height) <= GetFlatHeight())
      end ? --inside : ++inside;
    const bool isOnSurface =
        isExit && passage.exits[end] == VekCrvSurExit::kBorder && marks[inside].kind == Mark::kFlat;
    stretch.hasCrossing[end] = marks[at].kind == Mark::kCrossing && !isEndOfCurve && !isOnSurface;
  }
  return stretch;
}

static double GetMiddle(const VekCrvSurStretch& stretch) {
  return 0.5 * (stretch.nodes.front().w + stretch.nodes.back().w);
}

// Where sheets of the surface meet, one walk can join the other. Then two walks have followed the same stretch, each
// from its own start.
void VekCrvSurSearch::AddStretch(VekCrvSurStretch stretch) {
  std::vector<size_t> near = FindStretches(stretch);
  if (std::any_of(near.begin(), near.end(), [&](size_t i) { return IsPartOf(stretch, stretches[i]); })) return;
  for (size_t k = 0; k < near.size(); ++k) {
    const size_t i = near[k];
    VekCrvSurStretch& known = stretches[i];
    const double middle = GetMiddle(known);
    const bool isPart = IsPartOf(known, stretch);
    if (!isPart && !Join(known, stretch)) continue;
    stretchMiddles_.Remove(middle, i);
    known.nodes.clear();
    if (isPart) continue;
    near = FindStretches(stretch);  // it has grown
    k = static_cast<size_t>(std::upper_bound(near.begin(), near.end(), i) - near.begin()) - 1;
  }
  stretchMiddles_.Add(GetMiddle(stretch), stretches.size());
  longestStretch_ = std::max(longestStretch_, GetReach(stretch).Length());
  stretches.push_back(std::move(stretch));
}

// The part of the curve in which others can have something in common with a stretch.
VekMathInterval VekCrvSurSearch::GetReach(const VekCrvSurStretch& stretch) const {
  constexpr double kAll = 1e300;
  double slowest = HUGE_VAL;
  for (const VekCrvSurNode* node :
       {&stretch.nodes.front(), &stretch.nodes[stretch.nodes.size() / 2], &stretch.nodes.back()})
    slowest = std::min(slowest, node->speed);
  const double margin = slowest > 0 ? kForRounding * tolerance_ / slowest : kAll;
  return {stretch.nodes.front().w - margin, stretch.nodes.back().w + margin};
}

// The known ones within reach, in the order in which they were found.
std::vector<size_t> VekCrvSurSearch::FindStretches(const VekCrvSurStretch& stretch) const {
  std::vector<size_t> found;
  const VekMathInterval own = GetReach(stretch);
  const double reach = 0.5 * (own.Length() + longestStretch_);
  stretchMiddles_.VisitNear(GetMiddle(stretch), kForRounding * reach, [&](size_t i) {
    const VekMathInterval other = GetReach(stretches[i]);
    if (other.GetMin() <= own.GetMax() && other.GetMax() >= own.GetMin()) found.push_back(i);
  });
  std::sort(found.begin(), found.end());
  return found;
}

// Whether the curve goes on at b as it came to a, and no pole lies between.
bool VekCrvSurSearch::IsNext(const VekCrvSurNode& a, const VekCrvSurNode& b) {
  const VekSurfaceFeatures& features = follower_.GetFeatures();
  for (int k = 0; k < 2; ++k)
    if (std::fabs(a.uv[k] - b.uv[k]) * features.GetSpeed(k) > 3 * tolerance_) return false;
  return IsSamePlace(a, b, false);
}

// Along a crease, walks from either side end at different corners, and over a crease both may end there. Where two
// stretches share a part, or the second one begins where the first ends, the second one gets the whole.
bool VekCrvSurSearch::Join(const VekCrvSurStretch& known, VekCrvSurStretch& stretch) {
  const bool isFirst = known.nodes.front().w < stretch.nodes.front().w;
  const VekCrvSurStretch &first = isFirst ? known : stretch, &second = isFirst ? stretch : known;
  const double start = second.nodes.front().w, end = first.nodes.back().w;
  const bool isNext = IsNext(first.nodes.back(), second.nodes.front());
  if ((!isNext && (end - start) * second.nodes.front().speed <= tolerance_) || end > second.nodes.back().w)
    return false;
  using Nodes = std::multiset<VekCrvSurNode, ByPlace>;  // of thousands, and each question may add one
  Nodes before(first.nodes.begin(), first.nodes.end()), after(second.nodes.begin(), second.nodes.end());
  const auto areShared = [&](const Nodes& nodes, Nodes& other) {
    const double nothing[2] = {0, 0};
    return std::ranges::all_of(nodes, [&](const VekCrvSurNode& node) {
      return node.w < start || node.w > end || ComesBy(other, node.w, node.uv, nothing);
    });
  };
  if (!areShared(before, after) || !areShared(after, before)) return false;
  const bool hasCrossing[2] = {first.hasCrossing[0], second.hasCrossing[1]};
  stretch.nodes.assign(before.begin(), before.lower_bound(start));
  stretch.nodes.insert(stretch.nodes.end(), after.begin(), after.end());
  std::copy_n(hasCrossing, 2, stretch.hasCrossing);
  return true;
}

bool VekCrvSurSearch::IsOnSeam(const VekCrvSurNode& node) {
  bool isOnSeam = false;
  for (int k = 0; k < 2; ++k) {
    const double same = node.size[k] > 0 ? 1e-3 * tolerance_ / node.size[k] : 0;
    isOnSeam = isOnSeam || (follower_.GetFeatures().IsClosed(k) &&
                            (node.uv[k] <= follower_.low[k] + same || node.uv[k] >= follower_.high[k] - same));
  }
  return isOnSeam;
}

// Both lie within the tolerance of the curve: their feet may be three of it apart. A curve that stands still in its
// corners may come back to one of them.
bool VekCrvSurSearch::IsSamePlace(const VekCrvSurNode& a, const VekCrvSurNode& b, bool acrossSeams) {
  if (std::fabs(a.w - b.w) * std::max(a.speed, b.speed) > tolerance_) return false;
  const VekSurfaceFeatures& features = follower_.GetFeatures();
  const double near = 3 * tolerance_;
  return (acrossSeams ? features.IsSamePoint(a.uv, b.uv, near) : features.IsSamePlace(a.uv, b.uv, near)) &&
         follower_.StaysAt(a, b.w, near);
}

void VekCrvSurSearch::AddPoint(const VekCrvSurNode& node) {
  size_t first = points.size();
  alongCurve_.VisitNear(node.w, node.speed > 0 ? kForRounding * tolerance_ / node.speed : HUGE_VAL, [&](size_t i) {
    if (i < first && IsSamePlace(points[i], node, true)) first = i;
  });
  if (first < points.size() && node.distance >= points[first].distance) return;
  alongCurve_.Add(node.w, first);
  first < points.size() ? void(points[first] = node) : points.push_back(node);
}
