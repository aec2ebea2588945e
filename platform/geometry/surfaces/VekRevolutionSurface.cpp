/*
 * Turns a profile curve about an axis, with u running along the profile and v being the angle
 * scaled by a length. The scale is chosen at creation and kept in mapV_, through which angles and
 * values of v are converted everywhere. An evaluation expands the profile in u and multiplies it
 * by the derivatives of the rotation; numbers and intervals share that template. Files hold the
 * axis, the scale and the maximal ranges, but not the current limits.
 */
#include "VekRevolutionSurface.h"

#include <algorithm>
#include <cmath>

#include "VekCircle.h"
#include "VekCrvLimits.h"
#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekMathConstants.h"
#include "VekMathTransformation1D.h"
#include "VekSpreadOverArcs.h"
#include "VekSurfaceJet.h"
#include "VekTolerance.h"

namespace {

// The cross product has the distance as its length provided that the third direction is a unit
// vector.
double DistanceToAxis(const VekMathPoint& point, const VekMathAxis& axis) {
  return ((point - axis.GetOrigin()) ^ axis.GetThirdDirection()).Norm();
}

// The k-th derivatives of cosine and sine.
template <class T>
void Turn(int k, const T& cosine, const T& sine, T& c, T& s) {
  // The derivatives repeat after four, so the two lowest bits of k decide: k = 1 gives (-sine,
  // cosine), k = 3 gives (sine, -cosine).
  c = k & 1 ? (k & 2 ? sine : -sine) : (k & 2 ? -cosine : cosine);
  s = k & 1 ? (k & 2 ? -cosine : cosine) : (k & 2 ? -sine : sine);
}

VekMathInterval CosineOver(double t0, double t1) {
  // Written as a negation so that an angle that is not a number also ends in the full range.
  if (!(t1 - t0 < Vek2PI)) return {-1, 1};
  const double a = std::cos(t0), b = std::cos(t1), margin = 1e-14 * (1 + std::fabs(t0) + std::fabs(t1));
  // Tells whether a copy of the angle, shifted by whole turns, lies in the interval: the floor
  // then differs between the ends. From 3 to 4 with pi it is -1 at the start and 0 at the end, so
  // the minimum is -1, while the maximum is the cosine of 4, about -0.654. The margin covers
  // rounding.
  const auto contains = [&](double at) {
    return std::floor((t1 + margin - at) / Vek2PI) > std::floor((t0 - margin - at) / Vek2PI);
  };
  return {contains(VekPI) ? -1 : std::max(-1.0, std::min(a, b) - margin),
          contains(0) ? 1 : std::min(1.0, std::max(a, b) + margin)};
}

}  // namespace

VekRevolutionSurface::VekRevolutionSurface(VekGeoFactory* holder, VekCurve* profile, const VekCrvLimits& limits,
                                           const VekMathAxis& axis, double a0, double a1)
    : VekMovedProfileSurface(holder, profile), axis_(axis) {
  // The sum is not finite if either angle is not. An infinite start would keep the loop below from
  // ending.
  if (limits.IsEmpty() || !std::isfinite(a0 + a1))
    VekGeometricObjectsInputError::Raise("A surface of revolution is given no profile limits or angles");
  const double resolution = GetToleranceObject().Resolution();
  const std::vector<double> places = VekSpreadOverArcs(profile, limits.GetLowParam(), limits.GetHighParam(), 8);
  // One place away from the axis is enough. A profile wholly in the axis would sweep no surface.
  if (std::all_of(places.begin(), places.end(), [&](double t) {
        return DistanceToAxis(profile->EvalPoint(profile->CreateParam(t)), axis) <= resolution;
      }))
    VekGeometricObjectsInputError::Raise("The profile of a surface of revolution lies in the axis");
  while (a1 <= a0) a1 += Vek2PI;
  // The end has been raised by whole turns until it exceeds the start: from 270 to 90 degrees
  // becomes 270 to 450, and equal angles mean a full turn. The small excess admits a full turn
  // with rounding.
  if (a1 - a0 > Vek2PI * (1 + 1e-12)) VekGeometricObjectsInputError::Raise("A surface of revolution exceeds one turn");
  VekCrvParam at;
  at.SetParam(0.5, limits);
  // With the radius at the middle of the profile as unit, v measures arc length there. A middle
  // close to the axis would give a unit near zero, by which later code divides, so the general
  // scale replaces it.
  mapV_.unit = DistanceToAxis(profile->EvalPoint(profile->CreateParam(at.GetParam())), axis);
  if (mapV_.unit < 100 * resolution) mapV_.unit = GetToleranceObject().Scale();

  const double v0 = mapV_.ToParameter(a0), v1 = mapV_.ToParameter(a1), turn = Vek2PI * mapV_.unit;
  // The maximal range is one turn even for a smaller sweep, the rest being shared between both
  // sides. With unit 10 and v from 0 to 15.71, the turn is 62.83, the spare 23.56 and the range
  // -23.56 to 39.27.
  const double spare = 0.5 * (turn - (v1 - v0));
  const bool isFull = spare <= 1e-12 * turn;
  const double low = isFull ? v0 : v0 - spare, high = isFull ? std::max(v1, v0 + turn) : low + turn;
  SetMaxRangeV(low, high);
  double t0, t1;
  limits.GetExtremities(t0, t1);
  SetLimits(VekSurLimits(t0, v0, t1, isFull ? high : v1, GetParamReference()));
}

// Takes the scale and range as they are and derives nothing from the profile. The unit must be
// positive, which Read ensures before it comes here.
VekRevolutionSurface::VekRevolutionSurface(VekGeoFactory* holder, VekCurve* profile, const VekMathAxis& axis,
                                           const VekSurNaturalMap& map, double vLow, double vHigh)
    : VekMovedProfileSurface(holder, profile), axis_(axis), mapV_(map) {
  SetMaxRangeV(vLow, vHigh);
}

void VekRevolutionSurface::SetProfile(VekCurve* profile) {
  RequireBasis(profile);
  const VekSurLimits former = maxLimits_;
  // Built before anything is altered, so a failure leaves the surface with its old profile.
  VekSurfaceProfile fresh(profile);
  // Must precede the swap, while GetProfile still returns the old profile, whose count of changes
  // is handed on.
  TakeOverChanges(GetProfile()->GetChangeCounter());
  std::swap(profile_, fresh);
  TakeProfileRange();
  // After the swap this holds the old profile, which is passed to Retire instead of being
  // destroyed here.
  Retire(std::make_shared<VekSurfaceProfile>(std::move(fresh)));
  DefinitionChanged(former);
}

// These are the angles of the current limits, not of the maximal range.
void VekRevolutionSurface::GetAngles(double& a0, double& a1) const {
  double u0, v0, u1, v1;
  GetLimits().GetExtremities(u0, v0, u1, v1);
  a0 = mapV_.ToNatural(v0), a1 = mapV_.ToNatural(v1);
}

double VekRevolutionSurface::GetPeriodV() const { return Vek2PI * mapV_.unit; }

int VekRevolutionSurface::GetTransformation1D(VekMathTransformation1D& u, VekMathTransformation1D& v) const {
  u.SetCoef(1, 0);
  v.SetCoef(1 / mapV_.unit, mapV_.b);
  return 1;
}

void VekRevolutionSurface::EvalJet(int i, int, double u, double v, int order, double* jet) const {
  // Room for the point and five derivatives, which bounds the order. The patch number in v is not
  // needed, as the rotation has one formula for all angles.
  double profile[6][3];
  profile_.Expand(i, u, order, profile);
  TurnJet(profile, v, order, jet);
}
void VekRevolutionSurface::EvalJet(int i, int, const VekMathInterval& u, const VekMathInterval& v, int order,
                                   VekMathInterval* jet) const {
  VekMathInterval profile[6][3];
  profile_.Expand(i, u, order, profile);
  TurnJet(profile, v, order, jet);
}

template <class T>
static void TurnProfile(const VekMathAxis& axis, const T (*profile)[3], const T& cosine, const T& sine, double unit,
                        int order, T* jet) {
  const VekMathPoint& o = axis.GetOrigin();
  VekMathVector axes[3];
  axis.GetDirections(axes[0], axes[1], axes[2]);
  double powers[6] = {1};
  // Holds 1 / (unit^k k!), the chain rule for the scaled angle together with the factorial of a
  // Taylor coefficient. For unit 10 this is 1, 0.1, 0.005.
  for (int k = 1; k <= order; ++k) powers[k] = powers[k - 1] / (unit * k);
  for (int a = 0; a <= order; ++a) {
    T p[3], local[3];
    for (int c = 0; c < 3; ++c) p[c] = a == 0 ? profile[a][c] - o[c] : profile[a][c];
    for (int c = 0; c < 3; ++c) local[c] = T() + axes[c][0] * p[0] + axes[c][1] * p[1] + axes[c][2] * p[2];
    // The rotation is linear in the profile and the two parameters are separate, so coefficient
    // (a, b) is simply the a-th of the profile turned by the b-th of the rotation.
    for (int b = 0; a + b <= order; ++b) {
      T c, s;
      Turn(b, cosine, sine, c, s);
      const T alongX = powers[b] * (c * local[0] - s * local[1]), alongY = powers[b] * (s * local[0] + c * local[1]);
      T* const out = jet + 3 * VekJetIndex(a, b);
      for (int k = 0; k < 3; ++k) {
        out[k] = axes[0][k] * alongX + axes[1][k] * alongY;
        // The height along the axis does not turn, so it has no derivatives in v. The origin
        // belongs to the point alone.
        if (b == 0) out[k] = out[k] + axes[2][k] * local[2];
        if (a + b == 0) out[k] = out[k] + o[k];
      }
    }
  }
}

void VekRevolutionSurface::TurnJet(const double (*profile)[3], double v, int order, double* jet) const {
  const double theta = mapV_.ToNatural(v);
  TurnProfile(axis_, profile, std::cos(theta), std::sin(theta), mapV_.unit, order, jet);
}
void VekRevolutionSurface::TurnJet(const VekMathInterval (*profile)[3], const VekMathInterval& v, int order,
                                   VekMathInterval* jet) const {
  const double t0 = mapV_.ToNatural(v.GetMin()), t1 = mapV_.ToNatural(v.GetMax());
  // The sine is the cosine a quarter turn earlier, so one enclosure serves both. The unit is
  // positive, hence the ends of v give the ends of the angle in the same order.
  TurnProfile(axis_, profile, CosineOver(t0, t1), CosineOver(t0 - VekPIBY2, t1 - VekPIBY2), mapV_.unit, order, jet);
}

VekCurve* VekRevolutionSurface::CreateIsoParametricCurve(int kind, const VekSurParam& param,
                                                         VekGeoFactory* factory) const {
  if (kind != VekIsoU || !factory) return VekSurface::CreateIsoParametricCurve(kind, param, factory);
  // A parallel, counted from the point of the profile.
  const VekMathPoint start = EvalPoint(CreateParam(param.GetParamU(), mapV_.ToParameter(0)));
  const VekMathVector axis = axis_.GetThirdDirection();
  // The foot of the point on the axis. The point was taken at angle 0, so the circle's angles
  // agree with those of the surface.
  const VekMathPoint center = axis_.GetOrigin() + axis * ((start - axis_.GetOrigin()) * axis);
  const VekMathVector ring = start - center;
  const double radius = ring.Norm();
  // A point on the axis stays where it is when turned: there is no circle, and the caller gets
  // null.
  if (radius <= GetToleranceObject().Resolution()) return nullptr;
  // In a left-handed axis system the cross product points against the sense of turning, so the
  // second direction of the circle's plane is reversed.
  const bool isLeft = (axis_.GetFirstDirection() ^ axis_.GetSecondDirection()) * axis < 0;
  double a0, a1;
  GetAngles(a0, a1);
  return factory->CreateCircle(radius, VekMathPlane(center, ring, (axis ^ ring) * (isLeft ? -1 : 1)), a0, a1);
}

void VekRevolutionSurface::Write(VekGeometryWriter& out) const {
  VekMathVector x, y, z;
  axis_.GetDirections(x, y, z);
  out.Reference(GetProfile());
  out.Point(axis_.GetOrigin());
  // All three directions are stored, since the third cannot be derived from the others when the
  // system may be left-handed.
  out.Vector(x);
  out.Vector(y);
  out.Vector(z);
  out.Number(mapV_.unit, VekGeometryWriter::kLength);
  out.Number(mapV_.b);
  out.Range(maxLimits_.GetLow().GetParamV(), maxLimits_.GetHigh().GetParamV());
  out.Range(maxLimits_.GetLow().GetParamU(), maxLimits_.GetHigh().GetParamU());
}

VekGeometry* VekRevolutionSurface::Read(VekGeometryReader& in) {
  VekCurve* const profile = in.Reference<VekCurve>();
  const VekMathPoint origin = in.Point();
  const VekMathVector x = in.Vector(), y = in.Vector(), z = in.Vector();
  VekMathAxis axis;
  in.Require(axis.Set(origin, x, y, z) == 0, "axis system");
  VekSurNaturalMap map;
  map.unit = in.Number(), map.b = in.Number();
  in.Require(map.unit > 0, "parameter unit");
  const auto [low, high] = in.Range();
  auto* const surface = in.Make<VekRevolutionSurface>(profile, axis, map, low, high);
  // The range of the profile stands last and is read only from version 2 on; for version 1 the
  // surface keeps what its constructor set.
  if (in.GetVersion() > 1) {
    const auto [first, last] = in.Range();
    surface->CoverProfile(first, last);
  }
  return surface;
}

static const VekGeometryKind kind(VekRevolutionSurface::kType, "VekRevolutionSurface", &VekRevolutionSurface::Read, 2);
