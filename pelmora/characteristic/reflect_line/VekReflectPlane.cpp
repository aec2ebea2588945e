/*
 * Turns the search for places of a surface whose normal keeps a given angle to the light into an
 * equation in the surface's two parameters, and answers questions about its solutions. The
 * constructor first narrows the domain beside poles, then replaces offsets by their reference, and
 * builds the equation last, as that needs both. Methods that solve work on this equation or, for
 * ridges, look for the least angle error across a chord. Distances are taken in lengths:
 * differences of parameters times the usual speeds. Tests of the light itself ask the given
 * surface, while the equation runs on the reference, so tracks may have to be cut where an offset
 * folds.
 */
#include "VekReflectPlane.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "VekCone.h"
#include "VekHoldsBetween.h"
#include "VekKnotVector.h"
#include "VekMathConstants.h"
#include "VekMathFunctionXY.h"
#include "VekMathMarch.h"
#include "VekMathNxNFullMatrix.h"
#include "VekOffsetSurface.h"
#include "VekPlane.h"
#include "VekSettleOnRidge.h"
#include "VekSpreadOverArcs.h"
#include "VekSurface.h"
#include "VekSweepCharacteristicEquation.h"
#include "VekTolerance.h"
#include "VekToleranceOf.h"
#include "pelmora/characteristic/VekFunctionConicalReflectCurve.h"
#include "pelmora/characteristic/VekFunctionReflectCurve.h"

namespace {

// For small angles 1 - cos a is about a * a / 2, so this level lets through about 1.4e-6 radians
// from 0 or from a half turn.
constexpr double kLevel = 1e-12;   // of a cosine
constexpr double kFold = 1e-3;     // of the usual area
constexpr double kAsideFold = 20;  // resolutions

// A step of a march may pass over whole patches in which the line runs elsewhere, or leaves the surface.
template <class Equation>
class Watchful : public Equation {
 public:
  // Keeps the plane by reference. The plane builds the equation in its own constructor, after the
  // initializers have filled the patches and tolerances that are read here.
  template <class... Arguments>
  explicit Watchful(const VekReflectPlane& plane, Arguments&&... arguments)
      : Equation(std::forward<Arguments>(arguments)...), plane_(plane) {}

  // Bends a cubic arc through both ends and tests the equation in the middle of each patch the arc
  // passes. One miss rejects the step.
  bool ValidateNextPoint(const double* x1, const double* x2, const double* t1, const double* t2) override {
    if (plane_.patches.IsEmpty()) return true;
    constexpr double kMost = 3;  // in resolutions, as an arc may miss the line between its ends
    VekMathArc arc;
    arc.SetHermite(2, x1, t1, x2, t2, std::hypot(x2[0] - x1[0], x2[1] - x1[1]));
    const auto passed = plane_.patches.Find(arc.length, [&](int k, double s) { return arc.Coordinate(k, s); });
    return std::all_of(passed.begin(), passed.end(), [&](const VekPassedPatches::Patch& patch) {
      double x[2], f;
      VekMathNxNFullMatrix slopes(2);
      arc.Point(patch.middle, x);
      this->Eval(x, &f, &slopes);
      // Slopes divided by speeds give the change of f per length, so f over steepness estimates
      // the distance to the line. With a resolution of 0.001 and a steepness of 2, f may be 0.006,
      // plus the angle tolerance, which keeps places with hardly any slope from failing through
      // rounding.
      const double steepness = std::hypot(slopes.GetData()[0] / plane_.speed[0], slopes.GetData()[1] / plane_.speed[1]);
      return std::fabs(f) <= kMost * plane_.resolution * steepness + plane_.tolerance.AngleEpsilon();
    });
  }

 private:
  // Bound to the address of the plane, which must neither move nor end before the equation does.
  const VekReflectPlane& plane_;
};

}  // namespace

VekReflectPlane::VekReflectPlane(VekGeoFactory* holder, VekSoftwareConfiguration* config, VekSurface* sur,
                                 const VekSurLimits& limits, const VekReflectLight& from, bool isOpposite,
                                 bool isOfRidges)
    : factory(holder),
      configuration(config),
      surface(sur),
      target(sur),
      light(from),
      isLevel(1 - std::fabs(std::cos(from.angle)) <= kLevel),
      isOfRidges(isOfRidges),
      shape(sur),
      tolerance(VekToleranceOf(holder)),
      resolution(tolerance.Resolution()),
      leastSide(from.eye ? tolerance.AngleEpsilon() : 0.01),
      features(*sur, limits),
      creases(features.FindCreasesOfCurvature()),
      patches{sur} {
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  constexpr double kMostOfWidth = 0.33, kBesidePole = 0.4;  // lines that end on both sides of a pole meet
  for (int k = 0; k < 2; ++k) {
    speed[k] = features.GetSpeed(k);
    for (const bool isHigh : {false, true}) {
      isPole[k][isHigh] = features.IsPole(k, isHigh);
      // Stored before low or high is moved, so the limits keep the true border while the domain
      // ends a little beside a pole.
      this->limits[k][isHigh] = (isHigh ? high : low)[k];
      if (isPole[k][isHigh])
        (isHigh ? high : low)[k] = features.GetBesidePole(k, isHigh, kBesidePole * resolution, kMostOfWidth);
    }
    domain.SetMin(k, low[k]), domain.SetMax(k, high[k]);
  }
  for (const VekCrease& crease : creases) {
    // A crease may also be a pole within the surface. The domain stays in one piece there, and
    // GetSmoothPart keeps away from it with the two places found here.
    if (!features.IsPoleAt(crease.k, crease.value)) continue;
    InnerPole pole{crease, {}};
    for (const bool isBehind : {false, true}) {
      double ends[2][2] = {{low[0], low[1]}, {high[0], high[1]}};
      // Cuts the domain at the pole. With a domain from 0 to 10 and a pole at 4, the part before
      // is 0 to 4 with the pole at its high end, the part behind is 4 to 10 with the pole at its
      // low end.
      ends[isBehind ? 0 : 1][crease.k] = crease.value;
      const VekSurLimits part(ends[0][0], ends[0][1], ends[1][0], ends[1][1], surface->GetParamReference());
      pole.beside[isBehind] =
          VekSurfaceFeatures(*surface, part).GetBesidePole(crease.k, !isBehind, resolution, kMostOfWidth);
    }
    innerPoles.push_back(pole);
  }
  // Must follow the domain, which it samples, and come before GetEquation, as it may change the
  // shape and the offset.
  FindShape();
  FindCircle();
  const VekMathFunctionXY* xyz[3];
  shape->GetEquation(xyz[0], xyz[1], xyz[2]);
  const double bounds[4] = {domain.GetMin(0), domain.GetMax(0), domain.GetMin(1), domain.GetMax(1)};
  // Parameters are lengths, or knots that may span the whole surface.
  const double longest = std::max({1., speed[0], speed[1]});
  // One step of a parameter covers up to `longest` lengths, so the tolerance of the unknowns has
  // to be finer by that factor: 50 times for a speed of 50.
  unknownTolerance = std::make_unique<VekTolerance>(tolerance.Scale() / longest);
  // The cosine of the supplement is the negative one, which gives the lines for the reversed
  // normal.
  const double angle = isOpposite ? VekPI - light.angle : light.angle;
  double where[3];
  // An offset moves a point along its normal. That changes neither the product of the normal with
  // a fixed direction nor that with the velocity of a turn, but it does change the product with
  // the way to an eye. So an eye with an offset needs the conical equation, which is given the
  // offset.
  if (light.turn || (IsRightAngle() && (!light.eye || offset == 0))) {
    VekSurfaceMotion motion{light.direction, light.turn.value_or(VekMathVector())};
    if (light.eye) motion.velocity = *light.eye - VekMathPoint(), motion.shrinking = 1;
    equation = std::make_unique<Watchful<VekSweepCharacteristicEquation>>(
        *this, config, xyz, motion, light.turn ? VekPIBY2 : angle, bounds, speed[0] * speed[1], *unknownTolerance);
  } else if (light.eye) {
    light.eye->GetCoord(where);
    equation = std::make_unique<Watchful<VekFunctionConicalReflectCurve>>(*this, config, xyz, where, angle, bounds,
                                                                          *unknownTolerance, offset);
  } else {
    light.direction.GetCoord(where);
    equation = std::make_unique<Watchful<VekFunctionReflectCurve>>(*this, config, xyz, where, angle, bounds,
                                                                   *unknownTolerance);
  }
  if (!light.eye) equation->SetEpsSol(tolerance.LengthFactor() / longest);  // of a cosine, whatever the model's scale
}

VekReflectPlane::~VekReflectPlane() = default;

// Peels off nested offsets while a grid of 17 by 17 places confirms that the surface is its
// reference, moved along the normal at the same parameters. At the first miss, or where a normal
// is lacking, the shape reached so far stays. Offsets add up: 2 on top of 3 gives 5.
void VekReflectPlane::FindShape() {
  const bool isSilhouette = std::fabs(std::cos(light.angle)) <= tolerance.RelativeEpsilon();
  while (shape->IsATypeOf(VekOffsetSurface::kType)) {
    const auto* const last = static_cast<const VekOffsetSurface*>(shape);
    const VekSurface* const reference = last->GetReferenceSurface();
    constexpr int kSteps = 16;
    for (int i = 0; i <= kSteps; ++i)
      for (int j = 0; j <= kSteps; ++j) {
        const double u = std::lerp(domain.GetMin(0), domain.GetMax(0), i / double{kSteps});
        const double v = std::lerp(domain.GetMin(1), domain.GetMax(1), j / double{kSteps});
        const VekSurParam on = shape->CreateParam(u, v), at = reference->CreateParam(u, v);
        VekMathVector normal, own;
        if (!reference->EvalNormal(at, normal) || !shape->EvalNormal(on, own)) return;
        const VekMathVector miss = shape->EvalPoint(on) - reference->EvalPoint(at) - normal * last->GetOffset();
        if (miss.Norm() > resolution) return;  // offsets of fillets are made to that
      }
    // Where an offset folds, its normal is reversed and the angle a becomes a half turn less a.
    // For a silhouette both are right angles, so nothing has to be cut.
    isFolded = !isSilhouette;  // a fold may be small
    shape = reference, offset += last->GetOffset();
  }
}

bool VekReflectPlane::IsRightAngle() const {
  // The remainder lies within a right angle to either side of zero. An angle of 100 degrees gives
  // -80 and so misses by 10; 270 degrees count as a right angle, too.
  return std::fabs(std::fabs(std::remainder(light.angle, VekPI)) - VekPIBY2) < tolerance.UpperAngle();
}

// From an eye above a plane, the places seen at one angle form a circle around the foot of the
// eye. It is a circle in the parameters as well only if both have the same speed, which is tested
// first.
void VekReflectPlane::FindCircle() {
  if (!light.eye || !surface->IsATypeOf(VekPlane::kType) || IsRightAngle()) return;
  double middle[2];
  domain.Center(middle);
  const VekSurParam at = surface->CreateParam(middle[0], middle[1]);
  VekMathVector slopes[2];
  surface->EvalFirstDeriv(at, slopes[0], slopes[1]);
  const double size = slopes[0].Norm();
  if (std::fabs(slopes[1].Norm() - size) > tolerance.RelativeEpsilon() * size) return;  // an ellipse
  const VekMathVector to = *light.eye - surface->EvalPoint(at), normal = slopes[0] ^ slopes[1];
  // The height of the eye times the tangent: at height 10 and 45 degrees the radius is 10, and
  // with a speed of 2 it is 5 in parameters.
  const double radius = std::fabs(std::tan(light.angle) * (to * normal)) / normal.Norm();
  // Written as a negation so that a radius that is not a number is refused together with one that
  // exceeds the model.
  if (!(radius < tolerance.ModelSize())) return;
  // Moves from the middle of the domain to the foot of the eye. Dividing by the squared speed
  // turns the product with a slope into a step of the parameter.
  for (int k = 0; k < 2; ++k) middle[k] += to * slopes[k] / (size * size);
  circle = Circle{VekMathPoint2D(middle), radius / size};
}

std::vector<VekSmoothCell> VekReflectPlane::GetPatches() const {
  // Takes the cells of the shape, which is the reference of an offset, and only within the domain,
  // so that places at its poles stay out.
  return VekFindSmoothCells(*shape, VekSurLimits(domain.GetMin(0), domain.GetMin(1), domain.GetMax(0), domain.GetMax(1),
                                                 shape->GetParamReference()));
}

// True if the angle holds all over, false if it holds nowhere, as on a plane in parallel light,
// and empty if this leaves it open and lines have to be sought.
std::optional<bool> VekReflectPlane::IsLitAsAWhole() const {
  if (light.turn) return {};
  if (surface->IsATypeOf(VekPlane::kType)) {
    VekMathPlane plane;
    static_cast<const VekPlane*>(surface)->GetPlane(plane);
    // With the eye in the plane, each line of sight runs within the plane, at a right angle to the
    // normal. With the eye elsewhere the angle varies.
    if (light.eye) return plane.DistanceTo(*light.eye) < resolution ? std::optional(IsRightAngle()) : std::nullopt;
    double middle[2];
    domain.Center(middle);
    VekMathVector normal;
    surface->EvalNormal(surface->CreateParam(middle[0], middle[1]), normal);
    return std::fabs(normal * light.direction - std::cos(light.angle)) < tolerance.AngleEpsilon();
  }
  // Lines of sight from the apex run along the rulings and so are at right angles to the normals.
  if (light.eye && surface->IsATypeOf(VekCone::kType) && IsRightAngle()) {
    VekMathPoint apex;
    static_cast<const VekCone*>(surface)->GetApex(apex);
    if (apex.DistanceTo(*light.eye) < resolution) return true;
  }
  if (IsUpright()) return true;
  // Any other surface that is as good as flat, or a cylinder along the light.
  for (const VekSmoothCell& patch : GetPatches()) {
    const auto isLit = [&](double s, double t) {
      const double x[2] = {std::lerp(patch.low[0], patch.high[0], s), std::lerp(patch.low[1], patch.high[1], t)};
      return GetAngleError(x) <= tolerance.AngleEpsilon();
    };
    // The corners are cheap and rule out most patches before the thorough test. A single patch
    // that fails gives an empty answer rather than false, as lines may still cross it.
    if (!isLit(0, 0) || !isLit(1, 1) || !isLit(1, 0) || !isLit(0, 1) || !VekHoldsAllOver(isLit)) return {};
  }
  return true;
}

// Whether a line bends one way, and leans to one side first and to the other one then: it is upright in one place only.
static bool IsCrowned(const std::vector<VekMathVector>& aside, const std::vector<double>& heights) {
  // How far the line moves aside per height, between neighbours. This needs at least two places.
  std::vector<VekMathVector> leans;
  for (size_t i = 1; i < aside.size(); ++i)
    leans.push_back((aside[i] - aside[i - 1]) * (1 / (heights[i] - heights[i - 1])));
  const VekMathVector bend = leans.back() - leans.front();
  // Each change has to go the way of the whole bend. A straight line has no bend, so the product
  // is 0 and it is not crowned.
  for (size_t i = 1; i < leans.size(); ++i)
    if (!((leans[i] - leans[i - 1]) * bend > 0)) return false;
  // Opposite leans at the ends mean that it is upright in between. Heights 0, 1, 2, 3 with places
  // aside at 0, 1, 1.5, 1 give leans of 1, 0.5 and -0.5: crowned.
  return leans.front() * leans.back() < 0;
}

// Whether lines of constant parameter run along the light from end to end. Those of a scan sway by about the
// resolution: its normals are aside everywhere, here and there to either side, and lines would lead between all these
// places. A wall that is crowned, be it by less, has one clear line.
bool VekReflectPlane::IsUpright() const {
  constexpr double kSway = 2, kMostLean = 1e-3;  // in resolutions; of the length: any draft is steeper
  constexpr int kPlaces = 8;
  if (light.eye || !IsRightAngle()) return false;
  const auto isAlongLight = [&](int k, double other, bool& isCrowned) {
    std::vector<VekMathVector> aside;
    std::vector<double> heights;
    for (const double at : VekSpreadOverArcs(surface, k, domain.GetMin(k), domain.GetMax(k), kPlaces)) {
      double x[2];
      x[k] = at, x[1 - k] = other;
      const VekMathVector way = EvalPoint(x) - VekMathPoint();
      // Splits the place into its height along the light and the rest aside, which needs a
      // direction of unit length.
      heights.push_back(way * light.direction), aside.push_back(way - heights.back() * light.direction);
      if ((aside.back() - aside[0]).Norm() > kSway * resolution) return false;
    }
    // Shared by all lines of one direction: it stays true only while each line so far is crowned.
    isCrowned = isCrowned && IsCrowned(aside, heights);
    const auto [low, high] = std::ranges::minmax(heights);
    // A short line could sway within the tolerance and still lean clearly. With a resolution of
    // 0.001 the sway is 0.002, so the line has to be at least 2 high.
    return kSway * resolution <= kMostLean * (high - low);
  };
  // Tries the lines along either parameter. The flag starts afresh for each and is read only after
  // all lines have been tested, so the order of the two conditions matters.
  return std::ranges::any_of(std::array{0, 1}, [&](int k) {
    bool areCrowned = true;
    return std::ranges::all_of(VekSpreadOverArcs(surface, 1 - k, domain.GetMin(1 - k), domain.GetMax(1 - k), kPlaces),
                               [&](double other) { return isAlongLight(k, other, areCrowned); }) &&
           !areCrowned;
  });
}

VekMathPoint VekReflectPlane::EvalPoint(const double* x) const {
  return surface->EvalPoint(surface->CreateParam(x[0], x[1]));
}

// The direction to the light, or the velocity of the motion at this point. Its length is arbitrary
// and may be 0, so callers have to divide by it or use a measure that does not depend on it.
VekMathVector VekReflectPlane::GetLight(const VekMathPoint& point) const {
  if (light.eye) return *light.eye - point;
  return light.turn ? light.direction + (*light.turn ^ (point - VekMathPoint())) : light.direction;
}

// To which side of the track the light leans: the part of its direction that lies in the surface
// across the tangent. Zero also stands for a missing normal or a direction without length.
double VekReflectPlane::GetSide(const double* x, const double* tangent) const {
  const VekSurParam at = surface->CreateParam(x[0], x[1]);
  VekMathVector su, sv, normal;
  surface->EvalFirstDeriv(at, su, sv);
  if (!surface->EvalNormal(at, normal)) return 0;
  if (shape == surface && (su ^ sv).Norm() <= kFold * speed[0] * speed[1]) {
    // Along a fold, the normal of the left side counts everywhere: on the fold itself rounding decides.
    const double step = kAsideFold * resolution / std::hypot(tangent[0] * speed[0], tangent[1] * speed[1]);
    VekMathVector normals[2];
    for (const int side : {0, 1}) {
      // The speeds are swapped so that the step is at a right angle to the track in lengths, not
      // in parameters, and 20 resolutions long. Side 0 is the left one.
      const double way = side ? step : -step;
      surface->EvalNormal(
          surface->CreateParam(
              std::clamp(x[0] + way * tangent[1] * speed[1] / speed[0], domain.GetMin(0), domain.GetMax(0)),
              std::clamp(x[1] - way * tangent[0] * speed[0] / speed[1], domain.GetMin(1), domain.GetMax(1))),
          normals[side]);
    }
    // Opposite normals on the two sides prove a fold. A small area alone may have other reasons,
    // and then the normal at the place itself stays.
    if (normals[0] * normals[1] < 0) normal = normals[0];
  }
  const VekMathVector along = su * tangent[0] + sv * tangent[1], towards = GetLight(surface->EvalPoint(at));
  const double size = along.Norm() * towards.Norm();
  return size > 0 ? (along ^ normal) * towards / size : 0;
}

double VekReflectPlane::GetAngleError(const double* x) const {
  const VekSurParam at = surface->CreateParam(x[0], x[1]);
  VekMathVector normal;
  // Infinite, so that no comparison with a tolerance takes a place without a normal for a lit one.
  if (!surface->EvalNormal(at, normal)) return HUGE_VAL;
  const VekMathVector towards = GetLight(surface->EvalPoint(at));
  if (light.turn && towards.Norm() <= light.turn->Norm() * resolution) return 0;  // on the axis nothing moves
  if (light.eye && towards.Norm() <= resolution) return 0;                        // seen from its own place
  // The arc tangent stays exact near 0 and a half turn, where an arc cosine loses half its digits.
  // The last term folds the angle of the light into the same range: 200 degrees become 160.
  return std::fabs(std::atan2((normal ^ towards).Norm(), normal * towards) - std::acos(std::cos(light.angle)));
}

// How near to x, within the patch on one side of it, the surface still misses the angle although
// it holds at x. Infinite if x itself is off or if the first probe already fits.
double VekReflectPlane::GetStray(int k, bool isBefore, const double* x) const {
  if (surface == target) return HUGE_VAL;  // nothing was rounded
  const VekKnotVector* const knots = k == 0 ? surface->GetKnotVectorU() : surface->GetKnotVectorV();
  constexpr double kBeside = 1e-6, kInside = 0.3;  // of the domain; of the patch
  const double beside = kBeside * domain.GetInterval(k).Length();
  int arc;
  double unused, low, high;
  // A little beside x, as x may be on a knot and the search should then find the patch on the
  // wanted side.
  knots->SearchArcFromParameter(isBefore ? x[k] - beside : x[k] + beside, arc, unused);
  knots->GetInternalExtremities(arc, low, high);
  // Rounding may shift poles of the patch by a resolution each, which tilts it by about this
  // angle: degree 3, length 10 and a resolution of 0.001 allow 0.0006 radians.
  const double width = high - low, tilt = 2 * resolution * knots->GetDegree() / (width * speed[k]);
  if (GetAngleError(x) > tilt) return HUGE_VAL;
  double stray = HUGE_VAL;
  // Halves the way until the angle fits. In a patch of width 10 the probes are at 3, 1.5 and 0.75;
  // if only the last one fits, the result is 1.5.
  for (double step = kInside * width; step > beside; step /= 2) {
    double inside[2] = {x[0], x[1]};
    inside[k] += isBefore ? -step : step;
    if (GetAngleError(inside) <= tilt) break;
    stray = step;
  }
  return stray;
}

// Compares the surface with its reference: -1 where the offset has turned the normal over, 0 where
// either normal is lacking.
int VekReflectPlane::GetSenseOfNormal(const double* x) const {
  if (shape == surface) return 1;
  VekMathVector own, normal;
  if (!surface->EvalNormal(surface->CreateParam(x[0], x[1]), own) ||
      !shape->EvalNormal(shape->CreateParam(x[0], x[1]), normal))
    return 0;
  return own * normal < 0 ? -1 : 1;
}

double VekReflectPlane::GetKeptArea(const double* x) const {
  if (shape == surface) return 1;
  const auto getArea = [x](const VekSurface& of) {
    VekMathVector su, sv;
    of.EvalFirstDeriv(of.CreateParam(x[0], x[1]), su, sv);
    return (su ^ sv).Norm();
  };
  const double own = getArea(*surface), all = getArea(*shape);
  // A cylinder of radius 5 with an offset of 4 inwards keeps 0.2 of its area. The comparison also
  // keeps a reference without area out of the division.
  return own < all ? own / all : 1;
}

double VekReflectPlane::GetLength(const double* a, const double* b) const {
  // Takes the speeds as constant: with speeds of 2 and 1, steps of 3 and 8 are 6 and 8 long, 10
  // together.
  return std::hypot((b[0] - a[0]) * speed[0], (b[1] - a[1]) * speed[1]);
}

double VekReflectPlane::GetTouchSize() const {
  constexpr double kShare = 0.002;  // of the surface
  return std::max({kTouch * resolution, kShare * speed[0] * domain.GetInterval(0).Length(),
                   kShare * speed[1] * domain.GetInterval(1).Length()});
}

VekMathIntervalND VekReflectPlane::GetSmoothPart(const double* x) const {
  VekMathIntervalND part = VekGetSmoothPart(domain, creases, x);
  // Cutting at creases still leaves the pole on the border of the part, so that border is drawn
  // back to the place beside it. A place on the pole itself counts as behind.
  for (const auto& [crease, beside] : innerPoles)
    if (x[crease.k] >= crease.value)
      part.SetMin(crease.k, std::max(part.GetMin(crease.k), beside[1]));
    else
      part.SetMax(crease.k, std::min(part.GetMax(crease.k), beside[0]));
  return part;
}

bool VekReflectPlane::IsOnCrease(const double* x) const {
  return std::any_of(creases.begin(), creases.end(), [&](const VekCrease& crease) {
    return std::fabs(x[crease.k] - crease.value) * speed[crease.k] <= tolerance.Epsg();
  });
}

// Finds the place of the line near the given share of the chord from a to b. x is overwritten on
// failure, too, so it counts only if the result is true.
bool VekReflectPlane::SolveBetween(const double* a, const double* b, double share, double* x) const {
  if (isOfRidges) {
    if (SettleOnRidge(a, b, share, x)) return true;
    constexpr double kBeside = 0.01;  // another line crosses it here
    double before[2], behind[2];
    // At the crossing itself no single ridge stands out. For a share of 0.5, the places at 0.49
    // and 0.51 are settled instead and their middle is taken.
    if (!SettleOnRidge(a, b, share - kBeside, before) || !SettleOnRidge(a, b, share + kBeside, behind)) return false;
    for (int k = 0; k < 2; ++k) x[k] = 0.5 * (before[k] + behind[k]);
    return true;
  }
  // A chord may lie on the line itself. Where another line crosses it there, a search could find any place of that
  // other line.
  constexpr double kOnLine = 1e-13;  // radians: rounding
  for (int k = 0; k < 2; ++k) x[k] = std::lerp(a[k], b[k], share);
  if (GetAngleError(x) <= kOnLine) return true;
  const double middle[2] = {x[0], x[1]};
  // Where the normal turns fast, the search may end on another line, far away.
  return equation->ComputeMiddlePoint(a, b, x, nullptr, domain, 1 - share) == 0 &&
         GetLength(middle, x) <= GetReach(a, b);
}

// Across the chord from a to b.
bool VekReflectPlane::SettleOnRidge(const double* a, const double* b, double share, double* x) const {
  // The ends must be apart, as the chord is divided by its length.
  const double length = GetLength(a, b);
  double chord[2], start[2];
  for (int k = 0; k < 2; ++k) chord[k] = (b[k] - a[k]) * speed[k] / length, start[k] = std::lerp(a[k], b[k], share);
  // Moves x by d lengths at a right angle to the chord. The search calls this for each probe, so x
  // has to be set once more to the place found.
  const auto go = [&](double d) {
    x[0] = start[0] - d * chord[1] / speed[0], x[1] = start[1] + d * chord[0] / speed[1];
  };
  const auto found =
      VekSettleOnRidge([&](double d) { return go(d), GetAngleError(x); }, isLevel,
                       std::max(kReach * length, 50 * resolution), resolution, kRidgeExactness * resolution);
  if (found) go(found->at);
  return found.has_value();
}

// The result points from a to b. Its length is not fixed.
bool VekReflectPlane::GetTangent(const double* x, const double* a, const double* b, double* tangent) const {
  for (int k = 0; k < 2; ++k) {
    if (x[k] != a[k] || x[k] != b[k]) continue;
    tangent[k] = 0, tangent[1 - k] = a[1 - k] < b[1 - k] ? 1 : -1;  // an iso line: it may be a ridge, without a slope
    return true;
  }
  if (isOfRidges) {  // from two places close to it
    constexpr double kBeside = 0.05;
    double ends[2][2], size = 0;
    for (const int end : {0, 1}) {
      double from[2], to[2];
      // Shifts the chord so that x is its middle. The ridge is then settled at 45 and 55 percent
      // of it, and the tangent leads from one place to the other.
      for (int k = 0; k < 2; ++k) from[k] = x[k] - 0.5 * (b[k] - a[k]), to[k] = x[k] + 0.5 * (b[k] - a[k]);
      if (!SettleOnRidge(from, to, 0.5 + (end ? kBeside : -kBeside), ends[end])) return false;
    }
    for (int k = 0; k < 2; ++k) tangent[k] = ends[1][k] - ends[0][k], size = std::hypot(size, tangent[k]);
    for (int k = 0; k < 2; ++k) tangent[k] /= size;
    return true;
  }
  if (equation->EvalTangent(x, tangent) != VekMathOK) return false;
  double along = 0;
  // The equation does not know which way the track runs, so the tangent is reversed if it points
  // against the chord.
  for (int k = 0; k < 2; ++k) along += tangent[k] * (b[k] - a[k]) * speed[k] * speed[k];
  for (int k = 0; k < 2 && along < 0; ++k) tangent[k] = -tangent[k];
  return true;
}

// Whether x is on the line from a to b. A place near the chord counts at once, one beside the ends
// or too far away fails, and otherwise the line is sought at the height of x.
bool VekReflectPlane::IsBetween(const double* a, const double* b, const double* x) const {
  double along = 0, square = 0, offset = 0, y[2], normal[2];
  for (int k = 0; k < 2; ++k) {
    const double chord = (b[k] - a[k]) * speed[k];
    along += chord * (x[k] - a[k]) * speed[k], square += chord * chord;
  }
  const double ratio = square > 0 ? std::clamp(along / square, 0., 1.) : 0;
  for (int k = 0; k < 2; ++k) {
    y[k] = std::lerp(a[k], b[k], ratio);
    normal[k] = (b[k] - a[k]) * speed[k] * speed[k];
    // Lays the cut through x. The squared speeds in the normal make it perpendicular to the chord
    // in lengths.
    offset -= normal[k] * x[k];
  }
  const double away = GetLength(x, y);
  if (away <= resolution) return true;
  if (away * away > kReach * kReach * square || ratio <= 0 || ratio >= 1) return false;
  if (equation->SolveOnHyperPlane(domain, normal, offset, y) != VekMathOK || GetLength(x, y) > resolution) return false;
  // From a line that crosses the track at a right angle, the search finds any place of it.
  constexpr double kAcross = 0.01;  // a cosine
  double tangent[2], size = 0;
  if (equation->EvalTangent(x, tangent) != VekMathOK) return true;
  along = 0;
  for (int k = 0; k < 2; ++k) along += tangent[k] * normal[k], size += tangent[k] * tangent[k] * speed[k] * speed[k];
  // Compares squares, which spares the roots and ignores the sense of the tangent. The line may be
  // up to about 0.6 degrees short of a right angle to the chord.
  return along * along > kAcross * kAcross * size * square;
}

// Unlike the points of the track, the arc is in lengths, so a place has to be multiplied by the
// speeds before it is compared.
VekMathArc VekReflectPlane::GetArc(const VekMathSetOfPointsNDWithVectors& track, int i) const {
  double ends[2][2], tangents[2][2];
  for (const int end : {0, 1}) {
    double* const tangent = tangents[end];
    track.GetVector(i + end, tangent);
    const double size = std::hypot(tangent[0] * speed[0], tangent[1] * speed[1]);
    for (int k = 0; k < 2; ++k) ends[end][k] = track[i + end][k] * speed[k], tangent[k] *= speed[k] / size;
  }
  VekMathArc arc;
  arc.SetHermite(2, ends[0], tangents[0], ends[1], tangents[1], GetLength(track[i], track[i + 1]));
  return arc;
}

// Being close is not enough, since another line may cross here. The directions, taken either way
// round, must agree within about 26 degrees.
bool VekReflectPlane::IsOnArc(const VekMathSetOfPointsNDWithVectors& track, int i, const double* x) const {
  constexpr double kAlong = 0.9;  // a cosine
  const VekMathArc arc = GetArc(track, i);
  const double place[2] = {x[0] * speed[0], x[1] * speed[1]}, at = arc.Nearest(place);
  double nearest[2], own[2], along[2];
  arc.Point(at, nearest);
  if (!(std::hypot(nearest[0] - place[0], nearest[1] - place[1]) <= resolution)) return false;
  if (equation->EvalTangent(x, own) != VekMathOK) return false;
  arc.Tangent(at, along);
  const double cosine = own[0] * speed[0] * along[0] + own[1] * speed[1] * along[1];
  return std::fabs(cosine) >= kAlong * std::hypot(own[0] * speed[0], own[1] * speed[1]);
}

// Keeps the parts of a track where the surface itself has the angle, as the line was found on the
// reference and also runs through folded places. Each cut gets a node of its own.
std::vector<VekReflectTrack> VekReflectPlane::CutAtFolds(VekReflectTrack whole) const {
  std::vector<VekReflectTrack> pieces;
  if (!isFolded) {
    pieces.push_back(std::move(whole));
    return pieces;
  }
  constexpr int kHalvings = 50, kParts = 8;
  // Behind a fold the error jumps rather than grows: for 60 degrees the reversed normal is at 120,
  // an error of 60. So a coarse limit tells both apart.
  const auto isLit = [&](const double* x) { return GetAngleError(x) < 1e-3; };
  VekReflectTrack piece;
  double former[2];
  // Takes places in the order of the track. An open piece means that the former place was lit.
  // Places between nodes are only tested, not added, but may start or end a piece.
  const auto take = [&](const double* x, const double* vector, bool isNode) {
    const bool isOn = isLit(x);
    if (piece && isOn) {
      if (isNode) piece->AddPointWithVector(x, vector);
    } else if (isOn || piece) {  // it changed since the former place
      double low = 0, high = 1, end[2], tangent[2];
      std::copy_n(isOn ? x : former, 2, end);
      // Halves the stretch between the former place and x, where the state changed. `end` stays on
      // the last lit place found, so the cut never falls on the folded side.
      for (int step = 0; step < kHalvings && former[0] != HUGE_VAL; ++step) {
        const double middle = 0.5 * (low + high);
        double y[2];
        if (!SolveBetween(former, x, middle, y)) break;
        const bool isThere = isLit(y);
        if (isThere) std::copy_n(y, 2, end);
        (isThere == isOn ? high : low) = middle;
      }
      if (isOn) piece = std::make_unique<VekMathSetOfPointsNDWithVectors>(2);
      if (former[0] != HUGE_VAL && GetTangent(end, former, x, tangent)) piece->AddPointWithVector(end, tangent);
      // If the cut coincides with x, the node is not added twice. The first place of a track has
      // no former one and so is added as it is.
      if (isOn && isNode && (former[0] == HUGE_VAL || GetLength(end, x) > 0)) piece->AddPointWithVector(x, vector);
      if (!isOn) pieces.push_back(std::move(piece));
    }
    std::copy_n(x, 2, former);
  };
  // Marks that there is no former place yet.
  former[0] = HUGE_VAL;
  for (int i = 0; i < whole->GetNumberOfPoints(); ++i) {
    double vector[2], x[2];
    // Seven places between each two nodes, so that a fold that lies wholly between them is
    // noticed.
    for (int part = 1; part < kParts && i > 0; ++part)
      if (SolveBetween((*whole)[i - 1], (*whole)[i], part / double{kParts}, x)) take(x, nullptr, false);
    whole->GetVector(i, vector);
    take((*whole)[i], vector, true);
  }
  if (piece) pieces.push_back(std::move(piece));
  // A piece with a single node has no extent and cannot form an arc.
  std::erase_if(pieces, [](const VekReflectTrack& one) { return one->GetNumberOfPoints() < 2; });
  return pieces;
}

// All nodes have to be close to one and the same border. Borders are those of the domain, which at
// a pole lie a little inside the limits.
bool VekReflectPlane::IsAlongBorder(const VekMathSetOfPointsNDWithVectors& track) const {
  for (int k = 0; k < 2; ++k)
    for (const double border : {domain.GetMin(k), domain.GetMax(k)}) {
      bool isAlong = true;
      for (int i = 0; i < track.GetNumberOfPoints() && isAlong; ++i)
        isAlong = std::fabs(track[i][k] - border) * speed[k] <= resolution;
      if (isAlong) return true;
    }
  return false;
}
