#include "VekCanonicalSurface.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "VekCircle.h"
#include "VekGeoFactory.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathTransformation1D.h"
#include "VekOzmnull.h"
#include "VekSurfaceInversion.h"
#include "VekSurfaceJet.h"
#include "VekTolerance.h"

namespace {

// The axis system whose directions no further normalising changes, so that it is read from a file as it was written.
VekMathAxis Settle(VekMathAxis axis) {
  for (int step = 0; step < 8; ++step) {
    VekMathVector x, y, z;
    axis.GetDirections(x, y, z);
    VekMathAxis next;
    if (next.Set(axis.GetOrigin(), x, y, z) != 0) break;
    VekMathVector nx, ny, nz;
    next.GetDirections(nx, ny, nz);
    bool isSame = true;
    for (int k = 0; k < 3; ++k) isSame = isSame && nx[k] == x[k] && ny[k] == y[k] && nz[k] == z[k];
    axis = next;
    if (isSame) break;
  }
  return axis;
}

VekSurLimits MakeLimits(double u0, double v0, double u1, double v1, const VekSurParamReference* reference) {
  return VekSurLimits(u0, v0, u1, v1, reference);
}

// The k-th derivative of p cos t + q sin t is again such a sum: by quarters of a turn, without rounding.
void Derive(int k, double& p, double& q) {
  const double a = p, b = q;
  switch (k & 3) {
    case 0:
      break;
    case 1:
      p = b, q = -a;
      break;
    case 2:
      p = -a, q = -b;
      break;
    default:
      p = -b, q = a;
  }
}

constexpr double kInverseFactorial[6] = {1, 1, 1.0 / 2, 1.0 / 6, 1.0 / 24, 1.0 / 120};

VekMathInterval Widen(double low, double high, double size) {
  const double noise = 4e-16 * size;
  return {low - noise, high + noise};
}

// A range of an angle, whose ends are turned into cosines and sines once for many images.
struct Turn {
  Turn(double from, double to) : t{from, to} {
    for (int k = 0; k < 2; ++k) cosine[k] = std::cos(t[k]), sine[k] = std::sin(t[k]);
  }
  double t[2], cosine[2], sine[2];
};

// The range of p cos t + q sin t, exact up to rounding.
VekMathInterval SineRange(double p, double q, const Turn& turn) {
  const double size = std::sqrt(p * p + q * q), length = turn.t[1] - turn.t[0];
  const double farthest = std::fabs(turn.t[0]) + std::fabs(turn.t[1]);
  if (size == 0) return {0, 0};
  if (length >= Vek2PI - 1e-15 * (farthest + 1)) return Widen(-size, size, size);
  double values[2], slopes[2];
  for (int k = 0; k < 2; ++k) {
    values[k] = p * turn.cosine[k] + q * turn.sine[k];
    slopes[k] = q * turn.cosine[k] - p * turn.sine[k];
  }
  // The summits lie half a turn apart. One that rounding puts on the wrong side of an end is no higher than it.
  const bool hasBoth = length > VekPI && slopes[0] * slopes[1] >= 0;
  const double low = hasBoth || (slopes[0] < 0 && slopes[1] > 0) ? -size : std::min(values[0], values[1]);
  const double high = hasBoth || (slopes[0] > 0 && slopes[1] < 0) ? size : std::max(values[0], values[1]);
  // The angles themselves are rounded: they may be many turns away.
  return Widen(low, high, size * (4 + farthest));
}

VekMathInterval Hull(const VekMathInterval& a, const VekMathInterval& b) {
  return {std::min(a.GetMin(), b.GetMin()), std::max(a.GetMax(), b.GetMax())};
}

}  // namespace

VekCanonicalSurface::VekCanonicalSurface(VekGeoFactory* holder, const VekMathAxis& axis, const Meridian& meridian,
                                         const VekSurNaturalMap& u, const VekSurNaturalMap& v, double a0, double a1,
                                         double b0, double b1, double maxB0, double maxB1)
    : VekSurface(holder), axis_(Settle(axis)), meridian_(meridian), mapU_(u), mapV_(v) {
  double sum = 0;
  for (const double x : {a0, a1, b0, b1, meridian.r0, meridian.r1, meridian.r2, u.unit, v.unit}) sum += x;
  for (int k = 0; k < 3; ++k) sum += axis.GetOrigin()[k];
  if (!std::isfinite(sum))
    VekGeometricObjectsInputError::Raise("A canonical surface is given numbers that are not finite");
  while (a1 <= a0) a1 += Vek2PI;
  if (a1 - a0 > Vek2PI * (1 + 1e-12) || b1 < b0)
    VekGeometricObjectsInputError::Raise("The ranges of a canonical surface exceed its natural extent");
  const double u0 = u.ToParameter(a0), u1 = u.ToParameter(a1), v0 = v.ToParameter(b0), v1 = v.ToParameter(b1);
  // A full turn centred on the created range, which stands in it exactly.
  const double turn = Vek2PI * u.unit, spare = std::max(0.0, 0.5 * (turn - (u1 - u0)));
  const bool isFull = spare <= 1e-12 * turn;
  const double low = isFull ? u0 : u0 - spare, high = isFull ? std::max(u1, u0 + turn) : low + turn;
  maxLimits_ =
      MakeLimits(low, std::min(v0, v.ToParameter(maxB0)), high, std::max(v1, v.ToParameter(maxB1)), reference_);
  SetCurrentLimits(MakeLimits(u0, v0, isFull ? high : u1, v1, reference_));
}

VekCanonicalSurface::VekCanonicalSurface(VekGeoFactory* holder, const VekMathAxis& axis, const Meridian& meridian,
                                         const VekCanonicalExtent& extent)
    : VekSurface(holder), axis_(axis), meridian_(meridian), mapU_(extent.u), mapV_(extent.v) {
  maxLimits_ = MakeLimits(extent.uLow, extent.vLow, extent.uHigh, extent.vHigh, reference_);
  SetCurrentLimits(maxLimits_);
}

VekCanonicalExtent VekCanonicalSurface::GetExtent() const {
  VekCanonicalExtent extent{mapU_, mapV_, 0, 0, 0, 0};
  maxLimits_.GetExtremities(extent.uLow, extent.vLow, extent.uHigh, extent.vHigh);
  return extent;
}

int VekCanonicalSurface::IsLeftHanded() const {
  return (axis_.GetFirstDirection() ^ axis_.GetSecondDirection()) * axis_.GetThirdDirection() < 0;
}

void VekCanonicalSurface::GetNaturalRange(int direction, double& low, double& high) const {
  double u0, v0, u1, v1;
  GetLimits().GetExtremities(u0, v0, u1, v1);
  const VekSurNaturalMap& map = GetMap(direction);
  low = map.ToNatural(direction == 1 ? u0 : v0);
  high = map.ToNatural(direction == 1 ? u1 : v1);
}

void VekCanonicalSurface::SetMeridian(const Meridian& meridian) {
  meridian_ = meridian;
  DefinitionChanged(maxLimits_);
}

void VekCanonicalSurface::SetAxisOrigin(const VekMathPoint& origin) {
  axis_.Set(origin, axis_.GetFirstDirection(), axis_.GetSecondDirection(), axis_.GetThirdDirection());
  DefinitionChanged(maxLimits_);
}

void VekCanonicalSurface::SetUnitU(double unit) {
  const double factor = unit / mapU_.unit;
  const auto rescale = [&](const VekSurLimits& limits) {
    double u0, v0, u1, v1;
    limits.GetExtremities(u0, v0, u1, v1);
    return MakeLimits(u0 * factor, v0, u1 * factor, v1, reference_);
  };
  mapU_.unit = unit;
  SetCurrentLimits(rescale(GetLimits()));
  maxLimits_ = rescale(maxLimits_);
  DefinitionChanged(maxLimits_);
}

double VekCanonicalSurface::GetPeriodU() const { return Vek2PI * mapU_.unit; }

int VekCanonicalSurface::GetTransformation1D(VekMathTransformation1D& u, VekMathTransformation1D& v) const {
  u.SetCoef(1 / mapU_.unit, mapU_.b);
  v.SetCoef(1 / mapV_.unit, mapV_.b);
  return 1;
}

void VekCanonicalSurface::EvalJet(int, int, double u, double v, int order, double* jet) const {
  const VekMathPoint& o = axis_.GetOrigin();
  VekMathVector x, y, z;
  axis_.GetDirections(x, y, z);
  const double theta = mapU_.ToNatural(u), w = mapV_.ToNatural(v);
  const double cosine = std::cos(theta), sine = std::sin(theta);
  const double ring[3] = {cosine * x[0] + sine * y[0], cosine * x[1] + sine * y[1], cosine * x[2] + sine * y[2]};
  const double side[3] = {cosine * y[0] - sine * x[0], cosine * y[1] - sine * x[1], cosine * y[2] - sine * x[2]};
  const double cosW = meridian_.r2 != 0 ? std::cos(w) : 1, sinW = meridian_.r2 != 0 ? std::sin(w) : 0;
  const auto& m = meridian_;
  const double radius = m.r0 + m.r1 * w + m.r2 * cosW, height = m.z1 * w + m.r2 * sinW;
  for (int c = 0; c < 3; ++c) jet[c] = o[c] + (radius * ring[c] + height * z[c]);
  if (order == 0) return;
  // Coefficients of the meridian by dv, and of the turn by du.
  double rho[6], axial[6], turn[6];
  rho[0] = radius, turn[0] = 1;
  const double perU = 1 / mapU_.unit, perV = 1 / mapV_.unit;
  double powerV = perV;
  for (int k = 1; k <= order; ++k, powerV *= perV) {
    const double cosineK = k & 1 ? (k & 2 ? sinW : -sinW) : (k & 2 ? -cosW : cosW);
    const double sineK = k & 1 ? (k & 2 ? -cosW : cosW) : (k & 2 ? -sinW : sinW);
    rho[k] = (m.r2 * cosineK + (k == 1 ? m.r1 : 0)) * powerV * kInverseFactorial[k];
    axial[k] = (m.r2 * sineK + (k == 1 ? m.z1 : 0)) * powerV * kInverseFactorial[k];
    turn[k] = turn[k - 1] * perU / k;
  }
  double* out = jet + 3;
  for (int n = 1; n <= order; ++n)
    for (int j = 0; j <= n; ++j, out += 3) {
      const int i = n - j;
      const double* const direction = i & 1 ? side : ring;
      const double factor = (i & 2 ? -turn[i] : turn[i]) * rho[j];
      for (int c = 0; c < 3; ++c) out[c] = factor * direction[c] + (i == 0 ? axial[j] * z[c] : 0);
    }
}

namespace {

// The ranges over the angle w of p cos w + q sin w for p = r2 r, q = r2 c and both ends r of a range, and of its
// derivative. Further ones are these with other signs.
struct Waves {
  template <class M>
  Waves(const M& m, const VekMathInterval& ring, double c, int order, const Turn& w) {
    for (int end = 0; end < 2 && m.r2 != 0; ++end)
      for (int j = 0; j <= std::min(order, 1); ++j) {
        double p = m.r2 * (end == 0 ? ring.GetMin() : ring.GetMax()), q = m.r2 * c;
        Derive(j, p, q);
        ranges[end][j] = SineRange(p, q, w);
      }
  }
  VekMathInterval Get(int end, int j) const { return j & 2 ? -ranges[end][j & 1] : ranges[end][j & 1]; }
  VekMathInterval ranges[2][2];
};

// The range of d^j/dw^j of rho(w) r + c z(w) for all r of a range: linear in r, so the extremes lie at its ends, where
// the meridian's range is exact.
template <class M>
VekMathInterval ExactImage(const M& m, const VekMathInterval& ring, double c, int j, const Turn& w,
                           const Waves& waves) {
  VekMathInterval images[2];
  for (int end = 0; end < 2; ++end) {
    const double r = end == 0 ? ring.GetMin() : ring.GetMax(), slope = m.r1 * r + m.z1 * c;
    VekMathInterval& sum = images[end];
    sum = waves.Get(end, j);
    if (j == 0)
      sum = sum + VekMathInterval(std::min(slope * w.t[0], slope * w.t[1]), std::max(slope * w.t[0], slope * w.t[1])) +
            m.r0 * r;
    else if (j == 1)
      sum = sum + slope;
  }
  return Hull(images[0], images[1]);
}

}  // namespace

void VekCanonicalSurface::EvalJet(int, int, const VekMathInterval& u, const VekMathInterval& v, int order,
                                  VekMathInterval* jet) const {
  const VekMathPoint& o = axis_.GetOrigin();
  VekMathVector x, y, z;
  axis_.GetDirections(x, y, z);
  const Turn theta(mapU_.ToNatural(u.GetMin()), mapU_.ToNatural(u.GetMax()));
  const Turn w(mapV_.ToNatural(v.GetMin()), mapV_.ToNatural(v.GetMax()));
  double scales[2][6] = {{1}, {1}};
  for (int k = 1; k <= order; ++k)
    scales[0][k] = scales[0][k - 1] / (k * mapU_.unit), scales[1][k] = scales[1][k - 1] / (k * mapV_.unit);
  VekMathInterval radii[6];  // of rho(w) and its derivatives
  const Waves radius(meridian_, VekMathInterval(1, 1), 0, order, w);
  for (int j = 0; j <= order; ++j) radii[j] = ExactImage(meridian_, VekMathInterval(1, 1), 0, j, w, radius);
  for (int c = 0; c < 3; ++c) {
    VekMathInterval rings[2];  // of x cos theta + y sin theta and its derivative; further ones have other signs
    for (int i = 0; i <= std::min(order, 1); ++i) {
      double p = x[c], q = y[c];
      Derive(i, p, q);
      rings[i] = SineRange(p, q, theta);
    }
    const Waves waves(meridian_, rings[0], z[c], order, w);
    for (int n = 0; n <= order; ++n)
      for (int j = 0; j <= n; ++j) {
        const int i = n - j;
        // Both parameters are independent, so that the product of two exact ranges is one.
        const double factor = (i & 2 ? -1 : 1) * scales[0][i] * scales[1][j];
        const VekMathInterval image =
            i == 0 ? ExactImage(meridian_, rings[0], z[c], j, w, waves) : rings[i & 1] * radii[j];
        jet[3 * VekJetIndex(i, j) + c] = n == 0 ? image + o[c] : factor * image;
      }
  }
}

void VekCanonicalSurface::ComputeExtents(const VekSurPatchArea& area, int n, const VekMathVector* directions,
                                         VekMathInterval* extents) const {
  const VekMathPoint& o = axis_.GetOrigin();
  VekMathVector x, y, z;
  axis_.GetDirections(x, y, z);
  const Turn theta(mapU_.ToNatural(area.u0), mapU_.ToNatural(area.u1));
  const Turn w(mapV_.ToNatural(area.v0), mapV_.ToNatural(area.v1));
  for (int k = 0; k < n; ++k) {
    const VekMathVector& d = directions[k];
    const double origin = d[0] * o[0] + d[1] * o[1] + d[2] * o[2];
    const double noise = 1e-15 * (std::fabs(o[0]) + std::fabs(o[1]) + std::fabs(o[2]));
    const VekMathInterval ring = SineRange(d * x, d * y, theta);
    const VekMathInterval image =
        ExactImage(meridian_, ring, d * z, 0, w, Waves(meridian_, ring, d * z, 0, w)) + origin;
    extents[k] = {image.GetMin() - noise, image.GetMax() + noise};
  }
}

int VekCanonicalSurface::InvertPoint(const VekMathPoint& point, const VekSurLimits& limits, VekSurParam& param) const {
  if (limits.IsEmpty()) return 0;
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  VekMathVector x, y, z;
  axis_.GetDirections(x, y, z);
  const VekMathVector offset = point - axis_.GetOrigin();
  const double a = offset * x, b = offset * y, height = offset * z;
  const double distance = std::hypot(a, b), angle = distance == 0 ? 0 : std::atan2(b, a);
  const double epsilon = GetToleranceObject().Epsg(), square = GetToleranceObject().SquareResolution();
  const auto& m = meridian_;
  double best = 2 * square;
  // The point may lie where the meridian's radius is negative: the second nappe, the inside of a spindle.
  for (const int side : {1, -1}) {
    const double rho = side * distance, theta = side == 1 ? angle : angle + VekPI;
    const double w = m.r2 != 0 ? std::atan2(height, rho - m.r0) : (rho - m.r0) * m.r1 + height * m.z1;
    double value[2] = {mapU_.ToParameter(theta), mapV_.ToParameter(w)};
    const double period[2] = {GetPeriodU(), GetPeriodV()};
    for (int k = 0; k < 2; ++k) {
      if (period[k] > 0) {  // into the limits, or as near as whole periods allow
        value[k] += period[k] * std::ceil((low[k] - epsilon - value[k]) / period[k]);
        if (value[k] > high[k] + epsilon && low[k] - (value[k] - period[k]) < value[k] - high[k]) value[k] -= period[k];
      }
      value[k] = std::clamp(value[k], low[k], high[k]);
    }
    const double found = point.SquareDistanceTo(EvalPoint(CreateParam(value[0], value[1])));
    if (found >= best) continue;
    best = found;
    CreateParam(value[0], value[1], param);
  }
  return best <= square ? VekFinishInversion(*this, limits, param) : 0;
}

VekCurve* VekCanonicalSurface::CreateIsoParametricCurve(int kind, const VekSurParam& param,
                                                        VekGeoFactory* factory) const {
  if (!factory) {
    VekOzmnull();
    return nullptr;
  }
  VekMathVector x, y, z;
  axis_.GetDirections(x, y, z);
  const VekMathPoint& o = axis_.GetOrigin();
  const auto& m = meridian_;
  if (kind == VekIsoV) {  // a parallel
    const double w = mapV_.ToNatural(param.GetParamV());
    const double radius = m.r0 + m.r1 * w + m.r2 * std::cos(w), height = m.z1 * w + m.r2 * std::sin(w);
    if (std::fabs(radius) <= GetToleranceObject().Resolution()) return nullptr;
    const double sign = radius < 0 ? -1 : 1;
    double a0, a1;
    GetAngles(a0, a1);
    return factory->CreateCircle(std::fabs(radius), VekMathPlane(o + z * height, x * sign, y * sign), a0, a1);
  }
  const double theta = mapU_.ToNatural(param.GetParamU());
  const VekMathVector ring = x * std::cos(theta) + y * std::sin(theta);
  double b0, b1;
  GetNaturalRange(2, b0, b1);
  if (m.r2 != 0) return factory->CreateCircle(m.r2, VekMathPlane(o + ring * m.r0, ring, z), b0, b1);
  const auto at = [&](double w) { return o + (ring * (m.r0 + m.r1 * w) + z * (m.z1 * w)); };
  return factory->CreateLine(at(b0), at(b1));
}

void VekCanonicalSurface::WriteFrame(VekGeometryWriter& out) const {
  VekMathVector x, y, z;
  axis_.GetDirections(x, y, z);
  out.Point(axis_.GetOrigin());
  out.Vector(x);
  out.Vector(y);
  out.Vector(z);
  const bool isLength = meridian_.r2 == 0;  // v: a height, else an angle
  out.Number(mapU_.unit, VekGeometryWriter::kLength);
  out.Number(mapU_.b, VekGeometryWriter::kRatio);
  out.Number(mapV_.unit, isLength ? VekGeometryWriter::kRatio : VekGeometryWriter::kLength);
  out.Number(mapV_.b, isLength ? VekGeometryWriter::kLength : VekGeometryWriter::kRatio);
  double u0, v0, u1, v1;
  maxLimits_.GetExtremities(u0, v0, u1, v1);
  out.Range(u0, u1);
  out.Range(v0, v1);
}

VekCanonicalExtent VekCanonicalSurface::ReadFrame(VekGeometryReader& in, VekMathAxis& axis) {
  VekCanonicalExtent extent;
  const VekMathPoint origin = in.Point();
  const VekMathVector x = in.Vector(), y = in.Vector(), z = in.Vector();
  in.Require(axis.Set(origin, x, y, z) == 0, "axis system");
  extent.u.unit = in.Number(), extent.u.b = in.Number();
  extent.v.unit = in.Number(), extent.v.b = in.Number();
  in.Require(extent.u.unit > 0 && extent.v.unit > 0, "parameter unit");
  std::tie(extent.uLow, extent.uHigh) = in.Range();
  std::tie(extent.vLow, extent.vHigh) = in.Range();
  return extent;
}
