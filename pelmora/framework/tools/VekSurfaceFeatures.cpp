#include "VekSurfaceFeatures.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <ranges>

#include "VekBisect.h"
#include "VekFindTips.h"
#include "VekHoldsBetween.h"
#include "VekIsClosed.h"
#include "VekKnotVector.h"
#include "VekMathVector.h"
#include "VekMeasureWay.h"
#include "VekNurbsNet.h"
#include "VekNurbsSurface.h"
#include "VekPlane.h"
#include "VekSurface.h"
#include "VekSurfaceJet.h"
#include "VekTolerance.h"

VekMathIntervalND VekGetSmoothPart(const VekMathIntervalND& domain, std::span<const VekCrease> creases,
                                   const double* x) {
  VekMathIntervalND part = domain;
  for (const VekCrease& crease : creases)
    if (x[crease.k] >= crease.value)
      part.SetMin(crease.k, std::max(part.GetMin(crease.k), crease.value));
    else  // the last value below it
      part.SetMax(crease.k, std::min(part.GetMax(crease.k), std::nextafter(crease.value, -HUGE_VAL)));
  return part;
}

std::vector<VekSmoothCell> VekFindSmoothCells(const VekSurface& surface, const VekSurLimits& limits) {
  struct Range {
    int patch;
    double low, high;
  };
  std::vector<Range> ranges[2];
  double ends[4], unused;
  int first[2], last[2];
  limits.GetExtremities(ends[0], ends[1], ends[2], ends[3]);
  limits.GetLocalExtremities(unused, unused, unused, unused, first[0], first[1], last[0], last[1]);
  for (const int k : {0, 1}) {
    std::vector<double> lines = VekFindLeaps(surface, k);
    const auto bends = k == 0 ? surface.GetInnerLines(3) : std::span<const double>();
    lines.insert(lines.end(), bends.begin(), bends.end());
    std::sort(lines.begin(), lines.end());
    for (int n = first[k]; n <= last[k]; ++n) {
      const VekSurLimits patch = k == 0 ? surface.GetPatchLimits(n, first[1]) : surface.GetPatchLimits(first[0], n);
      double low = ends[k], high = ends[k + 2], own[4] = {low, low, high, high};
      if (!patch.IsEmpty()) patch.GetExtremities(own[0], own[1], own[2], own[3]);
      if (n > first[k]) low = std::max(low, own[k]);
      if (n < last[k]) high = std::min(high, own[k + 2]);
      for (const double line : lines)
        if (low < line && line < high) ranges[k].push_back({n, low, line}), low = line;
      if (low < high) ranges[k].push_back({n, low, high});
    }
  }
  std::vector<VekSmoothCell> cells;
  for (const Range& u : ranges[0])
    for (const Range& v : ranges[1]) cells.push_back({u.patch, v.patch, {u.low, v.low}, {u.high, v.high}});
  return cells;
}

VekSurfaceFeatures::VekSurfaceFeatures(const VekSurface& surface, const VekSurLimits& limits)
    : surface_(surface), resolution_(surface.GetToleranceObject().Resolution()) {
  limits.GetExtremities(low_[0], low_[1], high_[0], high_[1]);
  double unused[4];
  limits.GetLocalExtremities(unused[0], unused[1], unused[2], unused[3], first_[0], first_[1], last_[0], last_[1]);
  for (int k = 0; k < 2; ++k) {
    // A few places in each patch, and one where there are many: a notch may be as short as one of these. Never a
    // multiple of a likely symmetry.
    constexpr int kLeast = 9, kMany = 64;
    last_[k] = std::max(first_[k], last_[k]);  // limits of another surface may end before they begin
    const int patches = last_[k] - first_[k] + 1;
    samplesEach_[k] = patches > kMany ? 1 : std::max(2, (kLeast + patches - 1) / patches);
  }
  MeasureSpeeds();
  if (surface.IsATypeOf(VekPlane::kType)) return;
  for (int k = 0; k < 2; ++k)
    for (const bool isHigh : {false, true}) isPole_[k][isHigh] = MeasurePole(k, isHigh ? high_[k] : low_[k]);
  for (int k = 0; k < 2; ++k) isClosed_[k] = VekIsClosed(surface, limits, k);
}

// Computed one by one: most surfaces with many patches are known by a few of them.
auto VekSurfaceFeatures::GetSamples(int k) const {
  const int each = samplesEach_[k], count = each * (last_[k] - first_[k] + 1);
  return std::views::iota(0, count) | std::views::transform([this, k, each](int rank) {
           const VekSurParamReference& reference = *surface_.GetParamReference();
           const int patch = first_[k] + rank / each;
           const double from = patch == first_[k] ? low_[k] : k ? reference.GetLowV(patch) : reference.GetLowU(patch);
           const double to = patch == last_[k] ? high_[k]
                             : k               ? reference.GetLowV(patch + 1)
                                               : reference.GetLowU(patch + 1);
           return std::lerp(from, to, (rank % each + 0.47) / each);
         });
}

void VekSurfaceFeatures::MeasureSpeeds() {
  constexpr double kStep = 1e-3;  // of the narrower width
  const double widths[2] = {high_[0] - low_[0], high_[1] - low_[1]}, step = kStep * std::min(widths[0], widths[1]);
  // In the middle, but not at the apex of a double cone, where a whole turn has no length, nor in a corner that is made
  // by equal control points: there the surface stands still.
  constexpr double kPlaces[] = {0.5, 0.25, 0.37}, kFar = 0.1, kStill = 0.05;
  const bool mayStandStill = surface_.GetContinuityAcrossPatches() <= 0;
  for (const double place : kPlaces) {
    const double x[2] = {low_[0] + place * widths[0], low_[1] + place * widths[1]};
    const VekMathPoint origin = EvalPoint(x[0], x[1]);
    bool isOther = false;
    for (int k = 0; k < 2; ++k) {
      const double speed = EvalOn(k, x[k] + step, x[1 - k]).DistanceTo(origin) / step, far = kFar * widths[k];
      if (speed > 0) speed_[k] = speed;
      isOther = isOther || speed * widths[k] <= resolution_ ||
                (mayStandStill && speed * far < kStill * EvalOn(k, x[k] + far, x[1 - k]).DistanceTo(origin));
    }
    if (!isOther) return;
  }
}

VekMathPoint VekSurfaceFeatures::EvalPoint(double u, double v) const {
  int patch[2];
  surface_.GetParamReference()->Locate(u, v, patch[0], patch[1]);
  for (int k = 0; k < 2; ++k) patch[k] = std::clamp(patch[k], first_[k], last_[k]);
  double jet[3];
  surface_.EvalJet(patch[0], patch[1], u, v, 0, jet);
  return VekMathPoint(jet);
}

VekMathPoint VekSurfaceFeatures::EvalOn(int k, double value, double other) const {
  return k == 0 ? EvalPoint(value, other) : EvalPoint(other, value);
}

// --- Creases

// The derivatives of the surface on both sides of a line of constant k, at one place of it.
struct VekSurfaceFeatures::Sides {
  VekMathPoint point[2];
  VekMathVector slope[2], bend[2];  // along k
  VekMathVector normal[2];          // not of unit length

  double rounding = 0;  // the jump of a slope that a control point has left which was moved by the resolution

  // Of a derivative: what is lost in the arcs of a curve that crosses.
  static constexpr double kLeastJump = 1e-3;
  double GetSpeed() const { return std::max(slope[0].Norm(), slope[1].Norm()); }
  bool HasGap(double resolution) const { return point[0].DistanceTo(point[1]) > resolution; }
  bool HasCorner() const { return (slope[1] - slope[0]).Norm() > std::max(kLeastJump * GetSpeed(), rounding); }
};

// `isEven(k, patch, rounding)`: whether nothing jumps, for sure, where a patch begins.
template <class Jumps, class IsEven>
std::vector<VekCrease> VekSurfaceFeatures::Find(int order, const Jumps& jumps, const IsEven& isEven) const {
  std::vector<VekCrease> creases;
  const VekSurParamReference& reference = *surface_.GetParamReference();
  for (int k = 0; k < 2; ++k) {
    const double width = high_[k] - low_[k];
    const VekKnotVector* const knots = k == 0 ? surface_.GetKnotVectorU() : surface_.GetKnotVectorV();
    constexpr double kAtBorder = 1e-7, kBeside = 1e-9;  // of the width
    const auto look = [&](double value, int patchBefore, int patchAfter) {
      if (!(value > low_[k] + kAtBorder * width && value < high_[k] - kAtBorder * width)) return;
      // Both patches can be evaluated on the border between them. Inside a patch, the sides of a line are evaluated
      // beside it.
      const double beside = patchBefore == patchAfter ? kBeside * width : 0;
      const auto getWidth = [&](int patch) {
        double low, high;
        knots->GetInternalExtremities(patch, low, high);
        return high - low;
      };
      const double rounding = !knots || beside > 0 ? 0
                                                   : resolution_ * knots->GetDegree() *
                                                         (1 / getWidth(patchBefore) + 1 / getWidth(patchAfter));
      if (beside == 0 && isEven(k, patchAfter, rounding)) return;
      const auto jumpsAt = [&](double other) {
        Sides sides;
        sides.rounding = rounding;
        for (const int side : {0, 1}) {
          double x[2], jet[3 * VekJetSize(2)];
          int patch[2];
          x[k] = side ? value + beside : value - beside, x[1 - k] = other;
          reference.Locate(x[0], x[1], patch[0], patch[1]);
          patch[k] = side ? patchAfter : patchBefore;
          surface_.EvalJet(patch[0], patch[1], x[0], x[1], order, jet);
          sides.point[side] = VekMathPoint(jet);
          if (order > 0) sides.slope[side] = VekMathVector(jet + 3 + 3 * k);
          if (order > 0) sides.normal[side] = VekMathVector(jet + 3) ^ VekMathVector(jet + 6);
          if (order > 1) sides.bend[side] = VekMathVector(jet + 9 + 6 * k) * 2;
          // In a corner that is made by equal control points the surface stands still, but for rounding.
          constexpr double kStill = 1e-9;
          if (order == 0 || sides.slope[side].Norm() > kStill * speed_[k]) continue;
          sides.slope[side] = VekMathVector();
          if (surface_.EvalNormalJet(patch[0], patch[1], x[0], x[1], 0, jet)) sides.normal[side] = VekMathVector(jet);
        }
        return jumps(sides, width);
      };
      if (std::ranges::any_of(GetSamples(1 - k), jumpsAt)) creases.push_back({k, value});
    };
    const size_t known = creases.size();
    std::vector<double> inner = VekFindLeaps(surface_, k);
    if (k == 0) {
      const auto lines = surface_.GetInnerLines(std::max(order, 1));
      inner.insert(inner.end(), lines.begin(), lines.end());
    }
    for (const double value : inner) {
      int patch[2];
      reference.Locate(k == 0 ? value : low_[0], k == 0 ? low_[1] : value, patch[0], patch[1]);
      look(value, patch[k], patch[k]);
    }
    if (surface_.GetContinuityAcrossPatches() < order)
      for (int patch = first_[k] + 1; patch <= last_[k]; ++patch)
        look(k ? reference.GetLowV(patch) : reference.GetLowU(patch), patch - 1, patch);
    std::sort(creases.begin() + static_cast<long>(known), creases.end(),
              [](const VekCrease& a, const VekCrease& b) { return a.value < b.value; });
  }
  return creases;
}

// Whether the slopes of a NURBS surface jump by no more than a length where a patch begins, by its control points:
// where all weights beside the line are in one ratio to those on it, a slope is a mean of the ways between them.
// `lines`: those of control points on which knots of full multiplicity lie, by the ranks of these.
static bool HasEvenSlopes(const VekNurbsBiparData& data, const std::vector<size_t>& lines, int k, int patch,
                          double most) {
  constexpr double kSameRatio = 1e-8;
  const VekKnotVector& knots = data.GetKnots(k + 1);
  const int rank = patch - knots.GetFirstArc() + 1, degree = knots.GetDegree();
  if (rank < 2 || rank >= knots.GetNumberOfKnots() || knots.GetKnotMultiplicity(rank) != degree) return false;
  const double* const at = knots.GetKnots() + rank - 1;
  const double speeds[2] = {degree / (at[0] - at[-1]), degree / (at[1] - at[0])};
  const size_t line = lines[static_cast<size_t>(rank - 1)];
  const VekNurbsNet net(data, k);
  double ratios[2];
  for (size_t j = 0; j < net.GetLines(); ++j) {
    VekMathVector slopes[2];
    for (const size_t side : {0, 1}) {
      const size_t beside = side == 0 ? line - 1 : line + 1;
      const double ratio = net.GetWeight(beside, j) / net.GetWeight(line, j);
      if (j == 0) ratios[side] = ratio;
      if (!(std::fabs(ratio - ratios[side]) <= kSameRatio * ratio)) return false;
      slopes[side] = (net.GetPoint(beside, j) - net.GetPoint(line, j)) * (speeds[side] * ratio);
    }
    if (!((slopes[0] + slopes[1]).Norm() <= most)) return false;
  }
  return true;
}

const VekNurbsBiparData* VekSurfaceFeatures::FindNet() const {
  const VekSurface& basic = *surface_.GetBasicSurface();
  return basic.IsATypeOf(VekNurbsSurface::kType) ? &static_cast<const VekNurbsSurface&>(basic).GetDefinition()
                                                 : nullptr;
}

std::vector<VekCrease> VekSurfaceFeatures::FindCreases() const {
  const VekNurbsBiparData* const data = FindNet();
  std::vector<size_t> lines[2];
  for (int k = 0; data && k < 2; ++k) {
    const VekKnotVector& knots = data->GetKnots(k + 1);
    lines[k].push_back(0);
    for (int rank = 2; rank <= knots.GetNumberOfKnots(); ++rank)
      lines[k].push_back(lines[k].back() + static_cast<size_t>(knots.GetKnotMultiplicity(rank)));
  }
  return Find(
      1, [&](const Sides& sides, double) { return sides.HasGap(resolution_) || sides.HasCorner(); },
      [&](int k, int patch, double rounding) { return data && HasEvenSlopes(*data, lines[k], k, patch, rounding); });
}

std::vector<VekCrease> VekSurfaceFeatures::FindCreasesOfCurvature(double reach) const {
  return Find(2, [&](const Sides& sides, double width) {
    if (sides.HasGap(resolution_) || sides.HasCorner()) return true;
    const double jump = (sides.bend[1] - sides.bend[0]).Norm(), speed = sides.GetSpeed();
    if (reach > 0) return jump * reach > Sides::kLeastJump * speed * speed;
    // Between nearly flat parts a jump of their small curvature is ignored.
    return jump > Sides::kLeastJump * (sides.bend[0].Norm() + sides.bend[1].Norm()) &&
           jump * width * width > surface_.GetToleranceObject().Epsg();
  });
}

std::vector<VekCrease> VekSurfaceFeatures::FindCreasesOfNormal(double distance) const {
  return Find(1, [&](const Sides& sides, double) {
    if (sides.HasGap(resolution_)) return true;
    const double lengths[2] = {sides.normal[0].Norm(), sides.normal[1].Norm()};
    return lengths[0] > 0 && lengths[1] > 0 &&
           (sides.normal[1] * (1 / lengths[1]) - sides.normal[0] * (1 / lengths[0])).Norm() * distance > resolution_;
  });
}

std::vector<VekCrease> VekSurfaceFeatures::FindGaps() const {
  return Find(0, [&](const Sides& sides, double) { return sides.HasGap(resolution_); });
}

// --- Poles and seams

// Returns whether a condition holds all along a line on which k runs. On a closed line the ends rarely decide it, so
// they are checked last.
template <class Condition>
bool VekSurfaceFeatures::AreAll(int k, const Condition& holds) const {
  return std::ranges::all_of(GetSamples(k), holds) && holds(high_[k]) && holds(low_[k]);
}

bool VekSurfaceFeatures::IsPoint(int k, double value) const {
  if (const VekNurbsBiparData* const data = FindNet()) {
    const VekKnotVector& knots = data->GetKnots(k + 1);
    const double ends[] = {knots.GetKnots()[0], knots.GetKnots()[knots.GetNumberOfArcs()]};
    for (const int isHigh : {0, 1})
      if (value == ends[isHigh] && data->IsPoint(k + 1, isHigh, resolution_)) return true;
  }
  // Where a surface is torn, the side of a border counts.
  std::optional<VekNurbsReader> reader;
  if (surface_.IsATypeOf(VekNurbsSurface::kType) && surface_.GetContinuityAcrossPatches() >= 0)
    reader.emplace(*FindNet());
  const auto eval = [&](double other) {
    if (!reader) return EvalOn(k, value, other);
    return k == 0 ? reader->Eval(value, other) : reader->Eval(other, value);
  };
  const VekMathPoint first = eval(low_[1 - k]);
  return AreAll(1 - k, [&](double other) { return eval(other).DistanceTo(first) <= resolution_; });
}

bool VekSurfaceFeatures::IsPoleAt(int k, double value) const {
  return value == low_[k] ? isPole_[k][0] : value == high_[k] ? isPole_[k][1] : MeasurePole(k, value);
}

bool VekSurfaceFeatures::MeasurePole(int k, double value) const {
  if (!IsPoint(k, value)) return false;
  // One that is cut off in the middle by chance would look narrow, too.
  return !VekHoldsBetween([&](double share) { return IsPoint(k, std::lerp(low_[k], high_[k], share)); });
}

double VekSurfaceFeatures::GetBesidePole(int k, bool isHigh, double distance, double mostOfWidth) const {
  const double border = isHigh ? high_[k] : low_[k], opposite = isHigh ? low_[k] : high_[k];
  const VekMathPoint pole = EvalOn(k, border, low_[1 - k]);
  // Moves the line by halvings of the largest part, because parameters may change at any rate beside a pole.
  const auto locate = [&](double halvings) { return std::lerp(border, opposite, mostOfWidth * std::exp2(-halvings)); };
  const auto isFar = [&](double value) {
    return !AreAll(1 - k, [&](double other) { return EvalOn(k, value, other).DistanceTo(pole) <= distance; });
  };
  constexpr double kFar = 0, kNear = 50;
  if (!isFar(locate(kFar))) return locate(kFar);
  return locate(VekBisect<20>(kNear, kFar, [&](double halvings) { return !isFar(locate(halvings)); }).inside);
}

VekSurfaceFeatures::BorderPlace VekSurfaceFeatures::EvalBorder(int k, bool isHigh, double other) const {
  double uv[2];
  uv[k] = isHigh ? high_[k] : low_[k], uv[1 - k] = other;
  const VekSurParam at = surface_.CreateParam(uv[0], uv[1]);
  VekMathVector tangents[2];
  surface_.EvalFirstDeriv(at, tangents[0], tangents[1]);
  return {surface_.EvalPoint(at), tangents[k]};
}

bool VekSurfaceFeatures::GoesOn(int k, bool isHigh) const {
  const double epsilon = surface_.GetToleranceObject().Epsg();
  const auto isSmooth = [&](const BorderPlace& a, const BorderPlace& b, double sense) {
    const double along = sense * (a.across * b.across);
    return a.point.DistanceTo(b.point) <= epsilon && along > 0 && (a.across ^ b.across).Norm() <= 1e-9 * along;
  };
  bool isSeam = true, isPole = true;
  const double halfTurn = 0.5 * (high_[1 - k] - low_[1 - k]);
  for (const double other : GetSamples(1 - k)) {
    if (!isSeam && !isPole) break;
    const double opposite = other < low_[1 - k] + halfTurn ? other + halfTurn : other - halfTurn;
    const BorderPlace here = EvalBorder(k, isHigh, other);
    isSeam = isSeam && isSmooth(here, EvalBorder(k, !isHigh, other), 1);
    isPole = isPole && isSmooth(here, EvalBorder(k, isHigh, opposite), -1);
  }
  return isSeam || isPole;
}

// --- One place

bool VekSurfaceFeatures::IsSamePlace(const double* a, const double* b, double length) const {
  if (a[0] == b[0] && a[1] == b[1]) return true;
  const VekMathPoint start = EvalPoint(a[0], a[1]), end = EvalPoint(b[0], b[1]);
  if (start.DistanceTo(end) > length) return false;
  constexpr int kChords = 3;  // a way once around a seam is not halved by them
  const auto eval = [&](double share) {
    if (share == 0 || share == 1) return share == 0 ? start : end;
    return EvalPoint(std::lerp(a[0], b[0], share), std::lerp(a[1], b[1], share));
  };
  return VekMeasureWay(kChords, eval, length) <= length * (1 + 1e-9);  // rounding
}

bool VekSurfaceFeatures::IsSamePoint(const double* a, const double* b, double length) const {
  if (IsSamePlace(a, b, length)) return true;
  if (EvalPoint(a[0], a[1]).DistanceTo(EvalPoint(b[0], b[1])) > length) return false;
  const auto isBeside = [&](const double* x, int k, bool isHigh) {
    double onBorder[2] = {x[0], x[1]};
    onBorder[k] = isHigh ? high_[k] : low_[k];
    return IsSamePlace(x, onBorder, length);
  };
  for (int k = 0; k < 2; ++k)
    for (const bool isHigh : {false, true})
      if (isPole_[k][isHigh] && isBeside(a, k, isHigh) && isBeside(b, k, isHigh)) return true;
  // Also compares across one seam, or both, where the surface continues at the opposite border.
  for (int sides = 1; sides < 4; ++sides) {
    double there[2] = {b[0], b[1]};
    bool isPossible = true;
    for (int k = 0; k < 2 && isPossible; ++k) {
      if (!(sides & (1 << k))) continue;
      const bool isLow = b[k] - low_[k] < high_[k] - b[k];
      isPossible = isClosed_[k] && isBeside(b, k, !isLow);
      there[k] = isLow ? high_[k] : low_[k];
    }
    if (isPossible && IsSamePlace(a, there, length)) return true;
  }
  return false;
}
