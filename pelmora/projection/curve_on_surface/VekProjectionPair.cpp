/*
 * Sets up the projection of a curve on a surface and answers questions about places (u, v, w),
 * where w is the parameter of the curve. The constructor trims the limits, measures how much
 * length a unit of each parameter makes, builds the system of equations, and then looks for poles,
 * upright arcs and creases, in an order that matters because poles cut the domain. The solvers
 * work in even units inside, but take and return plain parameters. A direction turns perpendicular
 * feet into feet along it, and a shape set later takes the place of the surface wherever feet are
 * evaluated.
 */
#include "VekProjectionPair.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

#include "VekCone.h"
#include "VekCurve.h"
#include "VekFormulaBreaks.h"
#include "VekMathAxis.h"
#include "VekMathBox.h"
#include "VekMathChord.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekMeasureWay.h"
#include "VekOffsetSurface.h"
#include "VekSearchedPart.h"
#include "VekSurEvalCommand.h"
#include "VekSurEvalLocal.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "VekToleranceOf.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/intersection/VekMeantShape.h"

// Limits wider than the whole surface, such as those of an endless plane, would give each foot once for each turn.
static VekSurLimits LimitToWhole(const VekSurface& surface, const VekSurLimits& limits) {
  double low[2], high[2], least[2], most[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  surface.GetMaxLimits().GetExtremities(least[0], least[1], most[0], most[1]);
  // Each parameter is judged by itself. Limits of two turns on a surface that is one turn around
  // go back to that turn, while an excess of less than 1e-9 of the width is taken for rounding and
  // stays.
  bool isWider = false;
  for (int k = 0; k < 2; ++k)
    if (high[k] - low[k] > (most[k] - least[k]) * (1 + 1e-9)) low[k] = least[k], high[k] = most[k], isWider = true;
  return isWider ? VekSurLimits(surface.CreateParam(low[0], low[1]), surface.CreateParam(high[0], high[1])) : limits;
}

// Only the part of a long cone where the curve can have feet.
static VekSurLimits LimitToFeet(const VekSurface& surface, const VekSurLimits& limits, const VekCurve& curve,
                                const VekCrvLimits& onCurve, const VekMathVector* along) {
  if (!surface.IsATypeOf(VekCone::kType)) return limits;
  double farther = 1;
  if (along) {  // a foot is farther from the apex, the nearer the direction is to one of the straight lines
    const auto& cone = static_cast<const VekCone&>(surface);
    const VekMathAxis axis = cone.GetAxis();
    const VekMathVector up = axis.GetThirdDirection();
    // The angle between the direction and the axis, from 0 to 90 degrees whichever way either
    // points. The length of the direction cancels out.
    const double slope = std::atan2((*along ^ up).Norm(), std::fabs(*along * up));
    // For a direction 30 degrees off the axis and a cone of 20 degrees this is 1 / cos 50, about
    // 1.56. It grows without bound as the sum nears 90 degrees, where the direction runs along a
    // straight line of the cone.
    farther = 1 / std::fabs(std::cos(slope + std::fabs(cone.GetAngle())));
  }
  const VekMathBox box = curve.GetBoundingBox(onCurve);
  return VekGetPartNearApex(static_cast<const VekCone&>(surface), limits, box, farther);
}

VekProjectionPair::VekProjectionPair(VekGeoFactory* holder, VekSoftwareConfiguration* config, VekCurve* crv,
                                     const VekCrvLimits& crvLimits, VekSurface* sur, const VekSurLimits& surLimits,
                                     const VekMathVector* along, double besidePoles)
    : factory(holder),
      configuration(config),
      curve(crv),
      surface(sur),
      onCurve(crvLimits),
      onSurface(LimitToFeet(*sur, LimitToWhole(*sur, surLimits), *crv, crvLimits, along)),
      direction(along ? std::optional<VekMathVector>(*along) : std::nullopt),
      tolerance(VekToleranceOf(holder)),
      resolution(tolerance.Resolution()),
      features(*sur, onSurface) {
  double low[2], high[2];
  onSurface.GetExtremities(low[0], low[1], high[0], high[1]);
  for (int k = 0; k < 2; ++k) domain.SetMin(k, low[k]), domain.SetMax(k, high[k]);
  const auto getOwnLimits = [&](const VekSurface& of) {  // those given may belong to no surface
    return VekSurLimits(low[0], low[1], high[0], high[1], of.GetParamReference());
  };
  const VekSurLimits own = getOwnLimits(*surface);
  // Kept for `GetParam`. A parameter on a line between patches may be given to the patch on either
  // side, and these bounds keep it within the limits.
  firstPatch_[0] = own.GetLow().GetPatchU(), firstPatch_[1] = own.GetLow().GetPatchV();
  lastPatch_[0] = own.GetHigh().GetPatchU(), lastPatch_[1] = own.GetHigh().GetPatchV();
  domain.SetMin(2, onCurve.GetLowParam()), domain.SetMax(2, onCurve.GetHighParam());

  for (int k = 0; k < 2; ++k) speed[k] = features.GetSpeed(k);
  const double length = VekMeasureWay(32, [&](double share) {
    return curve->EvalPoint(curve->CreateParam(std::lerp(domain.GetMin(2), domain.GetMax(2), share)));
  });
  const double width = domain.GetInterval(2).Length();
  // A curve without width or length gets a speed of 1, since the speeds are divided by and their
  // logarithms taken below.
  speed[2] = width > 0 && length > 0 ? length / width : 1;

  // This samples the domain, and the system for perpendicular feet is made for the surface found,
  // so it stands between the two.
  footSurface = FindFootSurface();
  double d[3];
  if (direction) direction->GetCoord(d);
  system.reset(direction ? VekCreateDirProjCrvSurSystem(config, d, surface, curve)
                         : VekCreateProjCrvSurSystem(config, footSurface, curve));
  // The power of two nearest to one over the speed, so that an even unit is between about 0.7 and
  // 1.4 long in each parameter. A speed of 10 gives 1/8, which is 1.25 long. Powers of two also
  // scale without rounding.
  for (int k = 0; k < 3; ++k) units[k] = std::exp2(-std::round(std::log2(speed[k])));
  system->SetUnits(units);
  system->SetPatches(getOwnLimits(*footSurface));
  // Poles come first: they pull the domain in, uprights are sought for each of them, and creases
  // and `wide` start from the domain that is left.
  FindPoles(besidePoles);
  FindUprights();
  FindCreases();
  wide = domain;
  // Exact comparison is enough, because the border of the domain was set from the same `inside`.
  const auto isPole = [&](int k, double inside) {
    return std::any_of(poles.begin(), poles.end(), [&](const Pole& p) { return p.k == k && p.inside == inside; });
  };
  for (int k = 0; k < 2; ++k) {
    // Solvers get two resolutions more than the domain, so that rounding doesn't lose a foot on
    // its border. `Clamp` then takes back what is within one. Borders beside a pole are not moved
    // out, as the parameters degenerate there.
    const double beside = 2 * resolution / speed[k];
    if (!isPole(k, domain.GetMin(k))) wide.SetMin(k, domain.GetMin(k) - beside);
    if (!isPole(k, domain.GetMax(k))) wide.SetMax(k, domain.GetMax(k) + beside);
  }
}

VekMathIntervalND VekProjectionPair::ToEven(const VekMathIntervalND& part) const {
  VekMathIntervalND even(3);
  for (int k = 0; k < 3; ++k) even.SetMin(k, part.GetMin(k) / units[k]), even.SetMax(k, part.GetMax(k) / units[k]);
  return even;
}

namespace {

// Tangents stay unit vectors.
VekMathSetOfPointsNDWithVectors Scale(const VekMathSetOfPointsNDWithVectors& track, const double factors[3]) {
  VekMathSetOfPointsNDWithVectors scaled(3, track.GetNumberOfPoints());
  for (int i = 0; i < track.GetNumberOfPoints(); ++i) {
    double x[3], t[3];
    track.GetPointWithVector(i, x, t);
    // A tangent is scaled like a difference of places and so loses its unit length. With factors
    // 2, 1, 1 the tangent (0.6, 0.8, 0) becomes (1.2, 0.8, 0), and (0.83, 0.55, 0) once divided by
    // its length. A zero tangent stays zero.
    for (int k = 0; k < 3; ++k) x[k] *= factors[k], t[k] *= factors[k];
    const double length = std::hypot(t[0], t[1], t[2]);
    for (int k = 0; k < 3 && length > 0; ++k) t[k] /= length;
    scaled.AddPointWithVector(x, t);
  }
  return scaled;
}

}  // namespace

VekMathSetOfPointsNDWithVectors VekProjectionPair::ToEven(const VekMathSetOfPointsNDWithVectors& track) const {
  const double factors[3] = {1 / units[0], 1 / units[1], 1 / units[2]};
  return Scale(track, factors);
}

VekMathSetOfPointsNDWithVectors VekProjectionPair::FromEven(const VekMathSetOfPointsNDWithVectors& track) const {
  return Scale(track, units);
}

// A perpendicular of an offset surface is also one of its base at the same parameters, so offsets
// of offsets are peeled off one by one. Their distances add up without sign: 2 and -3 make 5.
// Along a direction this doesn't hold, as the two surfaces are met at different parameters, so the
// loop never starts then.
const VekSurface* VekProjectionPair::FindFootSurface() {
  const VekSurface* found = surface;
  while (!direction && found->IsATypeOf(VekOffsetSurface::kType)) {
    const auto* const offset = static_cast<const VekOffsetSurface*>(found);
    const VekSurface* const reference = offset->GetReferenceSurface();
    if (!HasPerpendicularsOf(*offset, *reference)) break;
    found = reference, footDistance += std::fabs(offset->GetOffset());
  }
  return found;
}

// Only with the same parameters.
bool VekProjectionPair::HasPerpendicularsOf(const VekOffsetSurface& offset, const VekSurface& reference) const {
  // At 25 places over the domain the gap between equal parameters must run along the normal of the
  // base and be as long as the offset. One place that fails, or has no normal, is enough to keep
  // the offset surface.
  constexpr int kSteps = 4;
  for (int i = 0; i <= kSteps; ++i)
    for (int j = 0; j <= kSteps; ++j) {
      const double u = std::lerp(domain.GetMin(0), domain.GetMax(0), i / double{kSteps});
      const double v = std::lerp(domain.GetMin(1), domain.GetMax(1), j / double{kSteps});
      const VekSurParam at = reference.CreateParam(u, v);
      VekMathVector normal;
      const VekMathVector gap = offset.EvalPoint(offset.CreateParam(u, v)) - reference.EvalPoint(at);
      if (!reference.EvalNormal(at, normal) || (gap ^ normal).Norm() > tolerance.Epsg() ||
          std::fabs(gap.Norm() - std::fabs(offset.GetOffset())) > tolerance.Epsg())
        return false;
    }
  return true;
}

void VekProjectionPair::FindPoles(double beside) {
  constexpr double kMostOfWidth = 0.33;
  for (int k = 0; k < 2; ++k)
    for (const bool isHigh : {false, true}) {
      if (!features.IsPole(k, isHigh)) continue;
      const double border = isHigh ? domain.GetMax(k) : domain.GetMin(k);
      const double inside = features.GetBesidePole(k, isHigh, beside * resolution, kMostOfWidth);
      double x[3] = {domain.GetMin(0), domain.GetMin(1), 0};
      x[k] = border;
      // The other parameter doesn't matter here, since all its values give the same point at a
      // pole. The old border is stored with the pole, because the next line cuts the domain back
      // to `inside`.
      poles.push_back({k, inside, border, EvalFoot(x)});
      isHigh ? domain.SetMax(k, inside) : domain.SetMin(k, inside);
    }
}

void VekProjectionPair::FindUprights() {
  // The ends and breaks of the curve in increasing order. `FindStand` later searches the same list
  // and relies on both ends being in it.
  arcs_ = {domain.GetMin(2), domain.GetMax(2)};
  VekAddFormulaBreaks(curve, arcs_[0], arcs_[1], arcs_);
  std::sort(arcs_.begin(), arcs_.end());
  for (const Pole& pole : poles)
    for (size_t i = 0; i + 1 < arcs_.size(); ++i) {  // only a whole arc can stand upright
      Upright stretch;
      stretch.k = pole.k, stretch.border = pole.border, stretch.low = arcs_[i], stretch.high = arcs_[i + 1];
      if (IsOverPole(pole, stretch)) uprights.push_back(stretch);
    }
}

// Finds the normal of a pole that passes through the curve: the tip of a cone has one for each line that runs to it.
bool VekProjectionPair::FindNormalOfPole(int running, double* x) const {
  constexpr int kParts = 24, kRounds = 12;
  // The value that x brings is tried first. Along an arc that is the normal of the place before,
  // so a curve that keeps to one normal costs a single evaluation for each place.
  double low = domain.GetMin(running), high = domain.GetMax(running), least = GetMiss(x);
  for (int round = 0; round < kRounds && least > resolution; ++round) {
    double best = x[running], former = 0, widest = 0;
    for (int i = 0; i <= kParts; ++i) {
      x[running] = std::lerp(low, high, i / double{kParts});
      const double miss = GetMiss(x);
      if (i > 0) widest = std::max(widest, std::fabs(miss - former));
      if (miss < least) least = miss, best = x[running];
      former = miss;
    }
    x[running] = best;
    // If the least miss is 5 and neighbours differ by 1 at most, there is no zero hidden between
    // them, and finer rounds would be wasted.
    if (least > 2 * widest) return false;  // it does not fall so far between two of them
    const double part = (high - low) / kParts;
    // The next round covers one part on either side of the best, so the range shrinks to a twelfth
    // or less each time.
    low = std::max(domain.GetMin(running), best - part), high = std::min(domain.GetMax(running), best + part);
  }
  return least <= resolution;
}

// Calls `findFoot` for places of an arc, with (u, v, w): it returns false where the arc has no such foot.
template <class FindFoot>
bool VekProjectionPair::MeasureStand(const FindFoot& findFoot, Stand& stand) const {
  constexpr int kSteps = 16;
  constexpr double kUneven = 0.236;  // a helix of as many turns would look straight at even steps
  // x is kept from place to place, so a search in `findFoot` starts from the foot before.
  double x[3] = {stand.place[0], stand.place[1], 0};
  VekMathPoint before;
  double length = 0;
  stand.distance = HUGE_VAL;
  for (int i = 0; i <= kSteps; ++i) {
    const double share = i / double{kSteps};
    // The ends stay where they are, but the steps shrink along the way: half of them reach 0.559
    // of the arc instead of 0.5.
    x[2] = std::lerp(stand.low, stand.high, share * (1 + kUneven * (1 - share)));
    if (!findFoot(x)) return false;
    const VekMathPoint at = EvalCurve(x), place = EvalFoot(x);
    const VekMathVector step = at - before;
    // The first place has no chord yet, and a step without length has no direction. The distance
    // kept is the least one from a foot to a chord of the curve.
    if (i > 0 && step.SquareNorm() > 0) {
      stand.distance = std::min(stand.distance, VekDistanceToChord(place - before, step));
      length += step.Norm();
    }
    before = at;
  }
  std::copy_n(x, 2, stand.place);
  // An arc that stays within a resolution is a point rather than a line, and does not stand.
  return length > resolution;
}

// Only the parameter across the pole is fixed, at its true border. The other one is free to turn,
// as the lines of the pole share one point but have different normals.
bool VekProjectionPair::IsOverPole(const Pole& pole, Upright& stretch) const {
  stretch.place[pole.k] = pole.border, stretch.place[1 - pole.k] = domain.GetMin(1 - pole.k);
  return MeasureStand([&](double* x) { return FindNormalOfPole(1 - pole.k, x); }, stretch);
}

std::optional<VekProjectionPair::Stand> VekProjectionPair::FindStand(const double* x) const {
  // Leaving out both ends of the list keeps `next[-1]` and `*next` valid for any w. With arcs at
  // 0, 1 and 3, a w of 1 or of 3 gives the arc from 1 to 3, and one below 0 the arc from 0 to 1.
  const auto next = std::upper_bound(arcs_.begin() + 1, arcs_.end() - 1, x[2]);
  Stand stand{.low = next[-1], .high = *next};
  constexpr double kShort = 10;  // resolutions: so short a curve may pass by many places within the resolution
  if ((stand.high - stand.low) * speed[2] <= kShort * resolution) return std::nullopt;
  for (int k = 0; k < 2; ++k) stand.place[k] = std::clamp(x[k], domain.GetMin(k), domain.GetMax(k));
  // Unlike at a pole, the foot is not moved: one place of the surface must serve the whole arc.
  // The largest miss is kept, and the first one beyond the resolution ends the test.
  const auto isFoot = [&](const double* y) {
    stand.miss = std::max(stand.miss, GetMiss(y));
    return stand.miss <= resolution;
  };
  if (!MeasureStand(isFoot, stand)) return std::nullopt;
  return stand;
}

static bool IsBefore(const VekCrease& a, const VekCrease& b) { return a.k != b.k ? a.k < b.k : a.value < b.value; }

void VekProjectionPair::FindCreases() {
  // How far the surface may be from the curve.
  const double reach = EvalFootAt(0.5).DistanceTo(curve->EvalPoint(onCurve.GetLow())) +
                       speed[2] * domain.GetInterval(2).Length() + speed[0] * domain.GetInterval(0).Length() +
                       speed[1] * domain.GetInterval(1).Length();
  // A foot along the direction follows the surface alone. A perpendicular one also follows its
  // normal, so a leap of the curvature bends its track, the more so the farther away the curve is.
  creases = direction ? features.FindCreases() : features.FindCreasesOfCurvature(reach);
  constexpr double kLeastJump = 1e-3;  // of a derivative: smaller ones are lost in the arcs of the result
  // The slopes are taken just before and after a break. Breaks as near as this to an end of the
  // curve divide nothing and are passed over.
  const double beside = 1e-7 * domain.GetInterval(2).Length();
  std::vector<double> breaks;
  VekAddFormulaBreaks(curve, domain.GetMin(2), domain.GetMax(2), breaks);
  for (const double value : breaks) {
    if (value <= domain.GetMin(2) + beside || value >= domain.GetMax(2) - beside) continue;
    const VekMathVector slopes[2] = {curve->EvalFirstDeriv(curve->CreateParam(value - beside)),
                                     curve->EvalFirstDeriv(curve->CreateParam(value + beside))};
    // The jump is relative: slopes of 1 and 1.002 in the same direction make a crease, 1 and
    // 1.0005 do not.
    if ((slopes[1] - slopes[0]).Norm() > kLeastJump * std::max(slopes[0].Norm(), slopes[1].Norm()))
      creases.push_back({2, FindJump(value - beside, value + beside, slopes)});
  }
  // `GetSmoothPart` searches by halves and needs this order: by parameter, then by value. Removing
  // creases later keeps it.
  std::sort(creases.begin(), creases.end(), IsBefore);
}

// Only the nearest creases on either side matter: there may be thousands.
VekMathIntervalND VekProjectionPair::GetSmoothPart(const double* x) const {
  // At most one crease below and one above for each of the three parameters.
  VekCrease around[6];
  size_t count = 0;
  for (int k = 0; k < 3; ++k) {
    // A crease exactly at x[k] counts as the one below. The neighbours in the list may belong to
    // another parameter, so k is compared as well. With creases at u = 1, u = 3 and v = 2, the
    // place u = 2, v = 5 gets all three, and nothing above in v.
    const auto next = std::upper_bound(creases.begin(), creases.end(), VekCrease{k, x[k]}, IsBefore);
    if (next != creases.begin() && next[-1].k == k) around[count++] = next[-1];
    if (next != creases.end() && next->k == k) around[count++] = *next;
  }
  return VekGetSmoothPart(domain, {around, count}, x);
}

// The first value between two others at which the curve has the second derivative given rather than the first one.
// Where it enters another patch of its surface, that value is known but for rounding, and the surface may leap there.
double VekProjectionPair::FindJump(double low, double high, const VekMathVector* slopes) const {
  // Halves the stretch until no double lies between its ends, so no tolerance is needed. All
  // along, `low` has a slope nearer to the first one and `high` nearer to the second, if the two
  // given start so.
  for (double middle = std::midpoint(low, high); middle > low && middle < high; middle = std::midpoint(low, high)) {
    const VekMathVector slope = curve->EvalFirstDeriv(curve->CreateParam(middle));
    ((slope - slopes[0]).SquareNorm() < (slope - slopes[1]).SquareNorm() ? low : high) = middle;
  }
  return high;
}

VekMathPoint VekProjectionPair::EvalFootAt(double share) const {
  VekSurParam at;
  at.SetParam(share, share, onSurface);
  return surface->EvalPoint(at);
}

VekSurParam VekProjectionPair::GetParam(const double* x) const {
  VekSurParam at = surface->CreateParam(x[0], x[1]);
  at.SetPatches(std::clamp(at.GetPatchU(), firstPatch_[0], lastPatch_[0]),
                std::clamp(at.GetPatchV(), firstPatch_[1], lastPatch_[1]));
  return at;
}

// The shape is stored first, because `HasLeap` reads it. Creases of the curve stay, as a shape
// only changes the surface. Those dropped do not return when the shape is set to null later.
void VekProjectionPair::SetShape(const std::shared_ptr<const VekMeantShape>& shape) {
  shape_ = shape;
  system->SetShape(shape);
  if (shape) std::erase_if(creases, [&](const VekCrease& crease) { return crease.k < 2 && !HasLeap(crease); });
}

// Whether the parameters of the exact shape change their speed at a line between patches by more than rounding.
bool VekProjectionPair::HasLeap(const VekCrease& crease) const {
  constexpr double kRounding = 0.01;
  for (const double share : {0.2, 0.5, 0.8}) {
    double x[3], jets[2][9];
    x[crease.k] = crease.value;
    x[1 - crease.k] = std::lerp(domain.GetMin(1 - crease.k), domain.GetMax(1 - crease.k), share);
    const VekSurParam at = GetParam(x);
    // Both patches are evaluated at the same parameters, on the line between them. Where there is
    // no earlier patch within the limits, both sides are the same one and no leap is found.
    for (const int side : {0, 1}) {
      int patches[2] = {at.GetPatchU(), at.GetPatchV()};
      patches[crease.k] = std::max(firstPatch_[crease.k], patches[crease.k] - side);
      shape_->EvalJet(patches[0], patches[1], x[0], x[1], 1, jets[side]);
    }
    // A jet holds the point, then the derivative by u from index 3 and that by v from index 6.
    // Only the derivative across the line is compared: speeds of 10 and 10.05 pass as rounding, 10
    // and 10.2 are a leap.
    const VekMathVector speeds[2] = {VekMathVector(jets[0] + 3 * (1 + crease.k)),
                                     VekMathVector(jets[1] + 3 * (1 + crease.k))};
    if ((speeds[1] - speeds[0]).Norm() > kRounding * speeds[0].Norm()) return true;
  }
  return false;
}

double VekProjectionPair::GetDistance(const double* x) const {
  if (!shape_) return EvalFoot(x).DistanceTo(EvalCurve(x));
  double jet[9];
  EvalShape(x, 1, jet);
  // With a shape, the length is still measured to the surface itself, but only along the direction
  // or the normal of the shape. A shift within the surface between the two at equal parameters
  // then adds nothing. Where that normal vanishes, the whole gap is taken.
  const VekMathVector gap = EvalCurve(x) - surface->EvalPoint(GetParam(x)),
                      way = direction ? *direction : VekMathVector(jet + 3) ^ VekMathVector(jet + 6);
  const double length = way.Norm();
  return length > 0 ? std::fabs(gap * way) / length : gap.Norm();
}

double VekProjectionPair::GetRounding() const { return shape_ ? shape_->GetOff() : 0; }

VekMathPoint VekProjectionPair::EvalFoot(const double* x) const {
  if (!shape_) return surface->EvalPoint(GetParam(x));
  double jet[3];
  EvalShape(x, 0, jet);
  return VekMathPoint(jet);
}

// Order 0 fills three numbers and order 1 nine, so `jet` must have room for as many.
void VekProjectionPair::EvalShape(const double* x, int order, double* jet) const {
  const VekSurParam at = GetParam(x);
  shape_->EvalJet(at.GetPatchU(), at.GetPatchV(), x[0], x[1], order, jet);
}

VekMathPoint VekProjectionPair::EvalCurve(const double* x) const { return curve->EvalPoint(curve->CreateParam(x[2])); }

// How far the curve is from the line through the foot, along the direction or the normal, whatever
// its height above the surface. A gap of (0.3, 0, 4) over the normal (0, 0, 1) misses by 0.3.
// Without a normal only contact can be a foot, so the whole gap counts.
double VekProjectionPair::GetMiss(const double* x) const {
  if (direction) return ((EvalCurve(x) - EvalFoot(x)) ^ *direction).Norm();
  VekMathPoint foot;
  VekMathVector normal(0, 0, 0);
  bool hasNormal;
  if (shape_) {
    double jet[9];
    EvalShape(x, 1, jet);
    foot = VekMathPoint(jet), normal = VekMathVector(jet + 3) ^ VekMathVector(jet + 6);
    const double length = normal.Norm();
    hasNormal = length > 0;
    if (hasNormal) normal = normal * (1 / length);
  } else {
    VekSurEvalLocal on;
    surface->Eval(GetParam(x), VekSurEvalCommand::EvalPoint | VekSurEvalCommand::EvalNormal, on);
    foot = VekMathPoint(on.values), hasNormal = on.GetNormal(normal);
  }
  const VekMathVector gap = EvalCurve(x) - foot;
  return hasNormal ? (gap ^ normal).Norm() : gap.Norm();
}

bool VekProjectionPair::HasManyFeet(const double* x) const {
  constexpr double kAround = 0.02;  // of the surface: so far a place that is no more than flat there has other feet
  constexpr int kDirections = 8;    // and their opposites
  const double size =
      kAround * std::max(domain.GetInterval(0).Length() * speed[0], domain.GetInterval(1).Length() * speed[1]);
  for (int i = 0; i < kDirections; ++i) {
    const double angle = i * std::numbers::pi / kDirections;
    // The computed cosine of a right angle is not quite zero. On a border of the domain that trace
    // would put the place outside, and it would be skipped.
    const double along = 2 * i == kDirections ? 0 : std::cos(angle);  // exactly along a border
    for (const double step : {size, -size}) {
      const double beside[3] = {x[0] + along * step / speed[0], x[1] + std::sin(angle) * step / speed[1], x[2]};
      // Beside a pole large steps in the parameters may hardly move the foot. On a surface of 100
      // the step is 2, and the other foot must be more than 1 away to count.
      if (domain.GetInterval(0).Contains(beside[0]) && domain.GetInterval(1).Contains(beside[1]) && IsFoot(beside) &&
          EvalFoot(beside).DistanceTo(EvalFoot(x)) > 0.5 * size)  // not at a pole
        return true;
    }
  }
  return false;
}

double VekProjectionPair::GetLengthOnSurface(const double* a, const double* b) const {
  return std::hypot((b[0] - a[0]) * speed[0], (b[1] - a[1]) * speed[1]);
}
double VekProjectionPair::GetLengthOnCurve(const double* a, const double* b) const {
  return std::fabs(b[2] - a[2]) * speed[2];
}

// Everything is compared in lengths, so parameters of different speed weigh alike. With speeds of
// 1, a chord from (0, 0, 0) to (4, 0, 0) and x at (5, 1, 0), the share is held at 1, the squared
// distance is 2 and the squared chord 16. A chord without length gives the distance to a.
VekProjectionPair::ChordGap VekProjectionPair::GetGapToChord(const double* a, const double* b, const double* x) const {
  double along = 0, square = 0, away = 0;
  for (int k = 0; k < 3; ++k) {
    const double chord = (b[k] - a[k]) * speed[k];
    along += chord * (x[k] - a[k]) * speed[k], square += chord * chord;
  }
  const double share = square > 0 ? std::clamp(along / square, 0., 1.) : 0;
  for (int k = 0; k < 3; ++k) {
    const double d = (x[k] - a[k] - share * (b[k] - a[k])) * speed[k];
    away += d * d;
  }
  return {share, away, square};
}

bool VekProjectionPair::IsSamePlace(const double* a, const double* b) const {
  return GetLengthOnCurve(a, b) <= resolution && features.IsSamePlace(a, b);
}

// The excess is measured in space, one parameter at a time, so a large step in a parameter counts
// little where it hardly moves the foot. `k` is written only when some excess is found.
double VekProjectionPair::GetOvershoot(const double* x, int* k) const {
  double most = 0;
  for (int i = 0; i < 2; ++i) {
    const double y = std::clamp(x[i], domain.GetMin(i), domain.GetMax(i));
    if (y == x[i]) continue;
    double border[3] = {x[0], x[1], x[2]};
    border[i] = y;
    const double length = EvalFoot(x).DistanceTo(EvalFoot(border));
    if (length <= most) continue;
    most = length;
    if (k) *k = i;
  }
  return most;
}

// x stays as it was when the answer is false. The parameter of the curve is never touched.
bool VekProjectionPair::Clamp(double* x) const {
  if (GetOvershoot(x) > resolution) return false;
  for (int i = 0; i < 2; ++i) x[i] = std::clamp(x[i], domain.GetMin(i), domain.GetMax(i));
  return true;
}

bool VekProjectionPair::SolveWith(const VekMathIntervalND& part, int k, double* x) const {
  double normal[3] = {0, 0, 0}, y[3];
  normal[k] = 1;
  for (int i = 0; i < 3; ++i) y[i] = x[i] / units[i];
  // The plane is normal * y + offset = 0, which fixes y[k]. That value isn't copied back, so x[k]
  // stays exact instead of taking the rounding of the solver.
  if (system->SolveOnHyperPlane(ToEven(part), normal, -y[k], y) != VekMathOK) return false;
  for (int i = 0; i < 3; ++i)
    if (i != k) x[i] = y[i] * units[i];
  return true;
}

bool VekProjectionPair::SolveOnPlane(const VekMathIntervalND& part, const double* tangent, const double* place,
                                     double* x) const {
  double normal[3], offset = 0, y[3];
  for (int k = 0; k < 3; ++k) {
    // In even units both the tangent and the place are divided by the units. x is only the start
    // of the search; the plane goes through `place`.
    normal[k] = tangent[k] / units[k], y[k] = x[k] / units[k];
    offset -= normal[k] * place[k] / units[k];
  }
  if (system->SolveOnHyperPlane(ToEven(part), normal, offset, y) != VekMathOK) return false;
  for (int k = 0; k < 3; ++k) x[k] = y[k] * units[k];
  return true;
}

// Searches the wider domain and then clamps, so that feet on a border are found. x, with w in it,
// is written only on success, so callers can go on from their last good place.
bool VekProjectionPair::SolveAt(double w, double* x) const {
  double y[3] = {x[0], x[1], w};
  if (!SolveWith(wide, 2, y) || !Clamp(y)) return false;
  std::copy_n(y, 3, x);
  return true;
}

// Moves x to the branch in the plane square to the tangent at x, so that it doesn't slide along.
// Like `SolveAt`, it leaves x alone on failure.
bool VekProjectionPair::SolveAcross(double* x) const {
  double tangent[3], y[3];
  std::copy_n(x, 3, y);
  if (!GetTangent(x, tangent) || !SolveOnPlane(wide, tangent, x, y) || !Clamp(y)) return false;
  std::copy_n(y, 3, x);
  return true;
}

// Newton's method for a foot on the line where parameter k of the surface is fixed: the gap must
// be square to that line. If `known` is 2 the place on the line is sought, else the parameter of
// the curve. The result isn't clamped, and x has already moved when the answer is false, so
// callers need a copy to go back.
bool VekProjectionPair::SolveOnLine(int k, int known, double* x) const {
  constexpr int kMostSteps = 12;
  constexpr double kExact = 1e-5;  // resolutions
  for (int i = 0; i < kMostSteps; ++i) {
    const VekSurParam at = surface->CreateParam(x[0], x[1]);
    VekMathVector sides[2], bends[3];
    surface->EvalFirstDeriv(at, sides[0], sides[1]);
    surface->EvalSecondDeriv(at, bends[0], bends[1], bends[2]);
    const VekMathVector &along = sides[1 - k], gap = EvalCurve(x) - EvalFoot(x),
                        way = known == 2 ? along : -curve->EvalFirstDeriv(curve->CreateParam(x[2]));
    // When the place moves along the line, the line also bends under the gap, hence the term with
    // the second derivative. With gap * along = 6, along * along = 4 and gap * bend = 1, the step
    // is 2. When the curve moves instead, `along` stays fixed and that term falls away.
    const double step = gap * along / (way * along - (known == 2 ? gap * bends[k == 0 ? 2 : 0] : 0));
    x[known == 2 ? 1 - k : 2] += step;
    if (!std::isfinite(step)) return false;
    if (std::fabs(step) * way.Norm() <= kExact * resolution) return true;
  }
  return false;
}

// The plane is square to the chord and goes through the given share of it, so places for growing
// shares follow one another along the track. x is only written, and on failure may hold a place
// that is off the branch.
bool VekProjectionPair::SolveBetween(const double* a, const double* b, double share, double* x) const {
  double chord[3], place[3];
  for (int k = 0; k < 3; ++k) chord[k] = b[k] - a[k], x[k] = place[k] = std::lerp(a[k], b[k], share);
  return SolveOnPlane(wide, chord, place, x) && Clamp(x);
}

bool VekProjectionPair::PassesBy(const double* x, const double* chord, double distance) const {
  constexpr double kAlong = 0.9;  // cosine
  double even[3], f[3], scales[3];
  // Turns derivatives by even units into derivatives by length, so that `distance` can be compared
  // with the step.
  for (int k = 0; k < 3; ++k) even[k] = x[k] / units[k], scales[k] = 1 / (speed[k] * units[k]);
  VekMathNxNFullMatrix J(3);
  system->Eval(even, f, &J);
  const auto getSlope = [&](int i) {
    return VekMathVector(J.GetCoef(i, 0) * scales[0], J.GetCoef(i, 1) * scales[1], J.GetCoef(i, 2) * scales[2]);
  };
  const VekMathVector slopes[2] = {getSlope(0), getSlope(1)}, way = slopes[0] ^ slopes[1],
                      along(chord[0] * speed[0], chord[1] * speed[1], chord[2] * speed[2]);
  // The least correction, by one step of Newton's method.
  const VekMathVector step = f[0] * (slopes[1] ^ way) + f[1] * (way ^ slopes[0]);
  // `step` is the true correction times the square of `way`, so both sides are multiplied by it
  // and nothing is divided. The track must also run within about 26 degrees of the chord, in
  // either sense.
  return step.Norm() <= distance * way.SquareNorm() && std::fabs(way * along) >= kAlong * way.Norm() * along.Norm();
}

bool VekProjectionPair::GetTangent(const double* x, double* tangent) const {
  const double y[3] = {x[0] / units[0], x[1] / units[1], x[2] / units[2]};
  if (system->EvalTangent(y, tangent) != VekMathOK) return false;
  // Back from even units to parameters, and then to unit length there. The sense is whichever the
  // system gives; the overload with a and b settles it.
  for (int k = 0; k < 3; ++k) tangent[k] *= units[k];
  const double length = std::hypot(tangent[0], tangent[1], tangent[2]);
  for (int k = 0; k < 3; ++k) tangent[k] /= length;
  return true;
}

bool VekProjectionPair::GetTangent(const double* x, const double* a, const double* b, double* tangent) const {
  if (!GetTangent(x, tangent)) return false;
  double along = 0;
  // The speed counts twice, once for the tangent and once for the chord, which makes this a
  // product of lengths. Without it a parameter with large numbers could decide the sense alone.
  for (int k = 0; k < 3; ++k) along += tangent[k] * (b[k] - a[k]) * speed[k] * speed[k];
  for (int k = 0; k < 3 && along < 0; ++k) tangent[k] = -tangent[k];
  return true;
}

// `last` is the index of a point, not a count: the chords from `first` up to it are searched, and
// none if both are equal.
bool VekProjectionPair::IsOnTrack(const VekMathSetOfPointsNDWithVectors& track, int first, int last,
                                  const double* x) const {
  for (int i = first; i < last; ++i) {
    const double *a = track[i], *b = track[i + 1];
    const auto [ratio, square, chord] = GetGapToChord(a, b, x);
    // A quarter of the chord is far beyond what the march allows between its points.
    if (square > 0.0625 * chord + resolution * resolution) continue;
    double y[3], along[3];
    for (int k = 0; k < 3; ++k) along[k] = b[k] - a[k], y[k] = a[k] + ratio * along[k];
    if (IsSamePlace(x, y)) return true;
    // A bent branch leaves its chord, so the place on the branch level with x is solved for and
    // compared as well. This is done only where x lies beside the inside of the chord, since past
    // its ends the plane through x belongs to a neighbour.
    if (ratio > 0 && ratio < 1 && SolveOnPlane(domain, along, x, y) && IsSamePlace(x, y)) return true;
  }
  return false;
}
