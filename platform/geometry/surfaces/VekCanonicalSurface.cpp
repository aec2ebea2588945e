/*
 * Evaluates, bounds and inverts surfaces made by turning a meridian about an axis, with radius r0
 * + r1 w + r2 cos w and height z1 w + r2 sin w. Limits are kept in parameters; mapU_ and mapV_
 * turn them into the angle and w before a formula is used. The point form of EvalJet gives
 * derivatives divided by factorials, while its interval form and ComputeExtents bound the same
 * formulas with Wave and Images and widen the result by Noise. InvertPoint solves in closed form
 * and then checks its answer with EvalPoint.
 */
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
#include "VekReportIf.h"
#include "VekSurfaceInversion.h"
#include "VekSurfaceJet.h"
#include "VekTolerance.h"

namespace {

// The axis system whose directions no further normalising changes, so that it is read from a file as it was written.
VekMathAxis Settle(VekMathAxis axis) {
  // Set may change the last digits each time it normalises, so it is repeated until all nine
  // components come back equal, at most 8 times. If Set refuses, the last accepted system stays.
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

// Two ends that are exact up to rounding. They are widened once, when the result is returned.
struct Ends {
  double low, high;
};
// A negative factor swaps the ends: -1 times 2 to 5 is -5 to -2.
Ends operator*(double f, const Ends& a) { return f < 0 ? Ends{f * a.high, f * a.low} : Ends{f * a.low, f * a.high}; }
Ends operator+(const Ends& a, double x) { return {a.low + x, a.high + x}; }
Ends Hull(const Ends& a, const Ends& b) { return {std::min(a.low, b.low), std::max(a.high, b.high)}; }
// Of independent factors.
Ends Multiply(const Ends& a, const Ends& b) { return Hull(a.low * b, a.high * b); }

// A range of an angle or of a length, with the cosines and sines of its ends.
struct Turn {
  Turn(double from, double to, bool isAngle) : t{from, to}, farthest(std::max(std::fabs(from), std::fabs(to))) {
    if (!isAngle) return;
    for (int k = 0; k < 2; ++k) cosine[k] = std::cos(t[k]), sine[k] = std::sin(t[k]);
    // The tolerance grows with the distance from 0, because angles many turns away carry larger
    // rounding errors and a full turn could otherwise be missed.
    isWhole = to - from >= Vek2PI - 1e-15 * (farthest + 1);
  }
  double t[2], farthest, cosine[2] = {1, 1}, sine[2] = {};
  bool isWhole = false;
};

// The ranges of p cos t + q sin t and of its derivative; further ones are these with other signs.
struct Wave {
  Wave() = default;
  Wave(double p, double q, const Turn& turn) {
    // The amplitude: no value or derivative of the wave goes beyond it on either side.
    const double size = std::sqrt(p * p + q * q);
    double values[2], slopes[2];
    for (int k = 0; k < 2; ++k) {
      values[k] = p * turn.cosine[k] + q * turn.sine[k];
      slopes[k] = q * turn.cosine[k] - p * turn.sine[k];
    }
    // The second derivative of the wave is its negative, so the same search that bounds the values
    // also bounds the slopes.
    const double bends[2] = {-values[0], -values[1]};
    ranges[0] = Find(values, slopes, size, turn), ranges[1] = Find(slopes, bends, size, turn);
  }
  // Derivatives repeat with a change of sign after two steps. Bit 1 picks values or slopes and bit
  // 2 the sign: if the values span -1 to 3, the second derivative spans -3 to 1.
  Ends Get(int derivative) const { return derivative & 2 ? -1 * ranges[derivative & 1] : ranges[derivative & 1]; }

 private:
  // The signs of the slope at both ends tell which summits lie inside. For cos t from -0.5 to 0.5
  // the slope goes from 0.48 to -0.48, so the high end is the summit 1 and the low end is the
  // smaller end value, 0.88. Equal signs mean no summit in a range up to half a turn, but both in
  // a longer one.
  static Ends Find(const double values[2], const double slopes[2], double size, const Turn& turn) {
    // The summits lie half a turn apart. One that rounding puts on the wrong side of an end is no higher than it.
    const bool hasBoth = turn.isWhole || (turn.t[1] - turn.t[0] > VekPI && slopes[0] * slopes[1] >= 0);
    return {hasBoth || (slopes[0] < 0 && slopes[1] > 0) ? -size : std::min(values[0], values[1]),
            hasBoth || (slopes[0] > 0 && slopes[1] < 0) ? size : std::max(values[0], values[1])};
  }
  Ends ranges[2] = {};
};

}  // namespace

VekCanonicalSurface::VekCanonicalSurface(VekGeoFactory* holder, const VekMathAxis& axis, const Meridian& meridian,
                                         const VekSurNaturalMap& u, const VekSurNaturalMap& v, double a0, double a1,
                                         double b0, double b1, double maxB0, double maxB1)
    : VekSurface(holder), axis_(Settle(axis)), meridian_(meridian), mapU_(u), mapV_(v) {
  // Any infinity or NaN carries through the sum, so a single test covers all these numbers. It has
  // to come before the loop that raises a1, which would never pass an infinite a0.
  double sum = 0;
  for (const double x : {a0, a1, b0, b1, meridian.r0, meridian.r1, meridian.r2, u.unit, v.unit}) sum += x;
  for (int k = 0; k < 3; ++k) sum += axis.GetOrigin()[k];
  if (!std::isfinite(sum))
    VekGeometricObjectsInputError::Raise("A canonical surface is given numbers that are not finite");
  while (a1 <= a0) a1 += Vek2PI;
  // By now a1 has been raised by full turns until it is above a0: angles from 5 to 1 have become 5
  // to 7.28.
  if (a1 - a0 > Vek2PI * (1 + 1e-12) || b1 < b0)
    VekGeometricObjectsInputError::Raise("The ranges of a canonical surface exceed its natural extent");
  const double u0 = u.ToParameter(a0), u1 = u.ToParameter(a1), v0 = v.ToParameter(b0), v1 = v.ToParameter(b1);
  // A full turn centred on the created range, which stands in it exactly.
  const double turn = Vek2PI * u.unit, spare = std::max(0.0, 0.5 * (turn - (u1 - u0)));
  // With unit 2 a turn is 12.57 long. A created range of 0 to 6.28 leaves 3.14 spare on each side,
  // so the maximum limits run from -3.14 to 9.42. A full range has nothing to spare and starts
  // exactly at u0.
  const bool isFull = spare <= 1e-12 * turn;
  const double low = isFull ? u0 : u0 - spare, high = isFull ? std::max(u1, u0 + turn) : low + turn;
  maxLimits_ =
      MakeLimits(low, std::min(v0, v.ToParameter(maxB0)), high, std::max(v1, v.ToParameter(maxB1)), reference_);
  // For a full turn the current limits take the same upper end as the maximum ones, so rounding
  // leaves no gap between them.
  SetCurrentLimits(MakeLimits(u0, v0, isFull ? high : u1, v1, reference_));
}

// Takes the limits in parameters as they are, without the range checks of the other constructor,
// and starts with the current limits at the maximum. The axis is not settled here.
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

// Direction 1 is u, any other value v. The range comes from the current limits, not the maximum
// ones.
void VekCanonicalSurface::GetNaturalRange(int direction, double& low, double& high) const {
  double u0, v0, u1, v1;
  GetLimits().GetExtremities(u0, v0, u1, v1);
  const VekSurNaturalMap& map = GetMap(direction);
  low = map.ToNatural(direction == 1 ? u0 : v0);
  high = map.ToNatural(direction == 1 ? u1 : v1);
}

// Units and limits are kept, so only the shape changes under the same parameters.
void VekCanonicalSurface::Redefine(const VekMathAxis& axis, const Meridian& meridian) {
  axis_ = axis, meridian_ = meridian;
  DefinitionChanged(maxLimits_);
}

void VekCanonicalSurface::SetUnitU(double unit) {
  // The factor needs the old unit, so it is taken before the unit is replaced. From unit 2 to 4 a
  // width of 6 becomes 12 and still spans the same angle; both the current and the maximum limits
  // must follow.
  const double factor = unit / mapU_.unit;
  mapU_.unit = unit;
  ScaleLimitsU(factor);
  maxLimits_ = ScaleU(maxLimits_, factor);
  DefinitionChanged(maxLimits_, factor);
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
  // ring points from the axis towards the meridian, and side is its derivative by the angle.
  const double ring[3] = {cosine * x[0] + sine * y[0], cosine * x[1] + sine * y[1], cosine * x[2] + sine * y[2]};
  const double side[3] = {cosine * y[0] - sine * x[0], cosine * y[1] - sine * x[1], cosine * y[2] - sine * x[2]};
  const double cosW = meridian_.r2 != 0 ? std::cos(w) : 1, sinW = meridian_.r2 != 0 ? std::sin(w) : 0;
  const auto& m = meridian_;
  const double radius = m.r0 + m.r1 * w + m.r2 * cosW, height = m.z1 * w + m.r2 * sinW;
  // The origin is added last, so that a distant one does not cost digits in the sum of the two
  // local parts.
  for (int c = 0; c < 3; ++c) jet[c] = o[c] + (radius * ring[c] + height * z[c]);
  if (order == 0) return;
  const double perU = 1 / mapU_.unit, perV = 1 / mapV_.unit;
  if (order == 1) {  // what most solvers ask for
    const double byU = perU * radius, byV = (m.r1 - m.r2 * sinW) * perV, along = (m.z1 + m.r2 * cosW) * perV;
    for (int c = 0; c < 3; ++c) jet[3 + c] = byU * side[c], jet[6 + c] = byV * ring[c] + along * z[c];
    return;
  }
  // Coefficients of the meridian by dv, and of the turn by du.
  VekJetDispatch<5>(order, [&](auto constant) {
    // The order becomes a constant of the compiler here, which gives the arrays their size and
    // lets the loops be unrolled.
    constexpr int N = constant;
    double rho[N + 1], axial[N + 1], turn[N + 1];
    rho[0] = radius, turn[0] = 1;
    double powerV = perV;
#pragma GCC unroll 5
    for (int k = 1; k <= N; ++k, powerV *= perV) {
      // The derivatives of cosine and sine repeat after four steps. For k = 3 they are sin w and
      // -cos w.
      const double cosineK = k & 1 ? (k & 2 ? sinW : -sinW) : (k & 2 ? -cosW : cosW);
      const double sineK = k & 1 ? (k & 2 ? -cosW : cosW) : (k & 2 ? -sinW : sinW);
      // The straight part of the meridian is linear in w, so it adds to the first derivative only.
      rho[k] = (m.r2 * cosineK + (k == 1 ? m.r1 : 0)) * powerV * kVekInverseFactorial[k];
      axial[k] = (m.r2 * sineK + (k == 1 ? m.z1 : 0)) * powerV * kVekInverseFactorial[k];
      turn[k] = turn[k - 1] * perU / k;
    }
    double* out = jet + 3;
#pragma GCC unroll 5
    // Within an order the derivatives by u come first: for n = 2 the sequence is uu, uv, vv.
    // Callers rely on this layout.
    for (int n = 1; n <= N; ++n)
#pragma GCC unroll 6
      for (int j = 0; j <= n; ++j, out += 3) {
        const int i = n - j;
        // Each derivative by the angle turns the direction by a quarter: ring, side, -ring, -side.
        // The height does not depend on the angle, so z enters only when i is 0.
        const double* const direction = i & 1 ? side : ring;
        const double factor = (i & 2 ? -turn[i] : turn[i]) * rho[j];
        for (int c = 0; c < 3; ++c) out[c] = factor * direction[c] + (i == 0 ? axial[j] * z[c] : 0);
      }
  });
}

namespace {

// The ranges of rho(w) r + c z(w) and its derivatives by w, for all r of a range. They are linear in r, so the extremes
// lie at its ends.
template <class M>
struct Images {
  Images(const M& meridian, const Ends& ring, double c, const Turn& w)
      : m(meridian), r{ring.low, ring.high}, c(c), w(w) {
    for (int end = 0; end < 2 && m.r2 != 0; ++end) waves[end] = Wave(m.r2 * r[end], m.r2 * c, w);
  }
  Ends Get(int derivative) const { return Hull(GetAtEnd(derivative, 0), GetAtEnd(derivative, 1)); }

 private:
  // The straight part adds a range to the value, a constant to the first derivative and nothing
  // after that. Adding the ranges of wave and line still encloses their sum when their extremes
  // lie at different w.
  Ends GetAtEnd(int derivative, int end) const {
    const Ends wave = waves[end].Get(derivative);
    if (derivative > 1) return wave;
    const double slope = m.r1 * r[end] + m.z1 * c;
    if (derivative == 1) return wave + slope;
    const Ends line = slope * Ends{w.t[0], w.t[1]};
    return {wave.low + line.low + m.r0 * r[end], wave.high + line.high + m.r0 * r[end]};
  }
  // The meridian and the turn are borrowed and must outlive this object.
  const M& m;
  const double r[2], c;
  const Turn& w;
  Wave waves[2];
};

// How much the rounding of all operations can be for a meridian's radius and height, or their derivatives. The angles
// are rounded, too: they may be many turns away.
struct Noise {
  Noise() = default;
  template <class M>
  Noise(const M& m, const Turn& theta, const Turn& w, int derivative) {
    // The share grows with the farthest angle, whose own rounding passes into its cosine and sine.
    // way bounds what multiplies r1 and z1: the largest |w| for the value, 1 for the first
    // derivative, 0 beyond.
    const double share = 8e-16 * (8 + theta.farthest + (m.r2 != 0 ? w.farthest : 0)), bend = std::fabs(m.r2),
                 way = derivative == 0   ? w.farthest
                       : derivative == 1 ? 1
                                         : 0;
    radius = share * ((derivative == 0 ? std::fabs(m.r0) : 0) + std::fabs(m.r1) * way + bend);
    height = share * (std::fabs(m.z1) * way + bend);
  }
  double radius, height;
};

}  // namespace

void VekCanonicalSurface::EvalJet(int, int, const VekMathInterval& u, const VekMathInterval& v, int order,
                                  VekMathInterval* jet) const {
  const VekMathPoint& o = axis_.GetOrigin();
  VekMathVector x, y, z;
  axis_.GetDirections(x, y, z);
  const Turn theta(mapU_.ToNatural(u.GetMin()), mapU_.ToNatural(u.GetMax()), true);
  const Turn w(mapV_.ToNatural(v.GetMin()), mapV_.ToNatural(v.GetMax()), meridian_.r2 != 0);
  // Each scale is 1 / (k! unit^k): with unit 2 they are 1, 1/2, 1/8. The arrays end at index 5, so
  // order must not exceed 5.
  double scales[2][6] = {{1}, {1}};
  Noise noise[6];
  for (int k = 1; k <= order; ++k)
    scales[0][k] = scales[0][k - 1] / (k * mapU_.unit), scales[1][k] = scales[1][k - 1] / (k * mapV_.unit);
  Ends radii[6];
  // A ring of exactly 1 and no share of z leave the meridian's radius alone.
  const Images radius(meridian_, Ends{1, 1}, 0, w);
  for (int j = 0; j <= order; ++j) radii[j] = radius.Get(j), noise[j] = Noise(meridian_, theta, w, j);
  for (int c = 0; c < 3; ++c) {
    // Coordinate c of the turning direction is x[c] cos + y[c] sin, which is a wave in the angle.
    const Wave ring(x[c], y[c], theta);
    const Images images(meridian_, ring.Get(0), z[c], w);
    const double across = std::fabs(x[c]) + std::fabs(y[c]), along = std::fabs(z[c]);
    for (int n = 0; n <= order; ++n)
      for (int j = 0; j <= n; ++j) {
        const int i = n - j;
        // Both parameters are independent.
        const Ends image = i == 0 ? images.Get(j) : Multiply(ring.Get(i), radii[j]);
        // Without a derivative by u, radius and height share the same w and are bounded together
        // by images; otherwise the height drops out. The origin belongs to the value only, so it
        // is 0 for n above 0.
        const double factor = scales[0][i] * scales[1][j], origin = n == 0 ? o[c] : 0,
                     rounding = factor * (noise[j].radius * across + (i == 0 ? noise[j].height * along : 0)) +
                                4e-16 * std::fabs(origin);
        jet[3 * VekJetIndex(i, j) + c] = {factor * image.low + origin - rounding,
                                          factor * image.high + origin + rounding};
      }
  }
}

void VekCanonicalSurface::ComputeExtents(const VekSurPatchArea& area, int n, const VekMathVector* directions,
                                         VekMathInterval* extents) const {
  const VekMathPoint& o = axis_.GetOrigin();
  VekMathVector x, y, z;
  axis_.GetDirections(x, y, z);
  const Turn theta(mapU_.ToNatural(area.u0), mapU_.ToNatural(area.u1), true);
  const Turn w(mapV_.ToNatural(area.v0), mapV_.ToNatural(area.v1), meridian_.r2 != 0);
  const Noise rounding(meridian_, theta, w, 0);
  for (int k = 0; k < n; ++k) {
    const VekMathVector& d = directions[k];
    const double origin = d[0] * o[0] + d[1] * o[1] + d[2] * o[2];
    const double noise =
        d.Norm() * (rounding.radius + rounding.height) + 1e-15 * (std::fabs(o[0]) + std::fabs(o[1]) + std::fabs(o[2]));
    // The steps of one coordinate in EvalJet, with the products of d and the axes in place of
    // their components. For r0 = 2, r1 = r2 = 0 and a whole turn, d = x gives a ring of -1 to 1
    // and an image from 2 below the origin's value to 2 above it.
    const Ends image = Images(meridian_, Wave(d * x, d * y, theta).Get(0), d * z, w).Get(0) + origin;
    extents[k] = {image.low - noise, image.high + noise};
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
  // On the axis every angle gives the same point, so 0 is chosen.
  const double distance = std::hypot(a, b), angle = distance == 0 ? 0 : std::atan2(b, a);
  const double epsilon = GetToleranceObject().Epsg(), square = GetToleranceObject().SquareResolution();
  const auto& m = meridian_;
  // Candidates up to twice the squared resolution are still compared, but the last line accepts
  // only those within it. param may therefore have been written although 0 is returned.
  double best = 2 * square;
  // The point may lie where the meridian's radius is negative: the second nappe, the inside of a spindle.
  for (const int side : {1, -1}) {
    const double rho = side * distance, theta = side == 1 ? angle : angle + VekPI;
    // The angle about the centre of a circular meridian, or the projection on a straight one. The
    // projection gives w itself only if (r1, z1) has length 1.
    const double w = m.r2 != 0 ? std::atan2(height, rho - m.r0) : (rho - m.r0) * m.r1 + height * m.z1;
    double value[2] = {mapU_.ToParameter(theta), mapV_.ToParameter(w)};
    const double period[2] = {GetPeriodU(), GetPeriodV()};
    for (int k = 0; k < 2; ++k) {
      if (period[k] > 0) {  // into the limits, or as near as whole periods allow
        // Picks the first repeat at or above the lower limit, then goes one period back if that is
        // nearer. With limits 0 to 4 and period 6, -0.5 moves to 5.5, which is 1.5 too high; -0.5
        // is only 0.5 too low, so it returns and is clamped to 0.
        value[k] += period[k] * std::ceil((low[k] - epsilon - value[k]) / period[k]);
        if (value[k] > high[k] + epsilon && low[k] - (value[k] - period[k]) < value[k] - high[k]) value[k] -= period[k];
      }
      value[k] = std::clamp(value[k], low[k], high[k]);
    }
    // Measured after clamping, so a point that lies on the surface but outside the limits is
    // rejected by its distance.
    const double found = point.SquareDistanceTo(EvalPoint(CreateParam(value[0], value[1])));
    if (found >= best) continue;
    best = found;
    CreateParam(value[0], value[1], param);
  }
  return best <= square ? VekFinishInversion(*this, limits, param) : 0;
}

VekCurve* VekCanonicalSurface::CreateIsoParametricCurve(int kind, const VekSurParam& param,
                                                        VekGeoFactory* factory) const {
  if (VekReportIf(!factory)) return nullptr;
  VekMathVector x, y, z;
  axis_.GetDirections(x, y, z);
  const VekMathPoint& o = axis_.GetOrigin();
  const auto& m = meridian_;
  if (kind == VekIsoV) {  // a parallel
    const double w = mapV_.ToNatural(param.GetParamV());
    const double radius = m.r0 + m.r1 * w + m.r2 * std::cos(w), height = m.z1 * w + m.r2 * std::sin(w);
    // At a pole or an apex the parallel shrinks to a point, and there is no curve to return.
    if (std::fabs(radius) <= GetToleranceObject().Resolution()) return nullptr;
    // A circle needs a positive radius. Reversing both directions instead keeps each angle at the
    // same point as on the surface.
    const double sign = radius < 0 ? -1 : 1;
    double a0, a1;
    GetAngles(a0, a1);
    return factory->CreateCircle(std::fabs(radius), VekMathPlane(o + z * height, x * sign, y * sign), a0, a1);
  }
  const double theta = mapU_.ToNatural(param.GetParamU());
  const VekMathVector ring = x * std::cos(theta) + y * std::sin(theta);
  double b0, b1;
  GetNaturalRange(2, b0, b1);
  // The circle's first direction is ring and its second is z, so its angle is w and the natural
  // range fits unchanged.
  if (m.r2 != 0) return factory->CreateCircle(m.r2, VekMathPlane(o + ring * m.r0, ring, z), b0, b1);
  const auto at = [&](double w) { return o + (ring * (m.r0 + m.r1 * w) + z * (m.z1 * w)); };
  return factory->CreateLine(at(b0), at(b1));
}

double VekCanonicalSurface::RequireRadius(double radius) {
  // Written as a negated comparison so that NaN fails as well.
  if (!(radius > 0) || !std::isfinite(radius))
    VekGeometricObjectsInputError::Raise("The radius of a surface is not above 0");
  return radius;
}

void VekCanonicalSurface::WriteFrame(VekGeometryWriter& out) const {
  VekMathVector x, y, z;
  axis_.GetDirections(x, y, z);
  out.Point(axis_.GetOrigin());
  out.Vector(x);
  out.Vector(y);
  out.Vector(z);
  // The unit and the offset of v swap their kinds here: for a height the unit is a ratio and the
  // offset a length, for an angle the reverse. ReadFrame takes the numbers in this same order.
  const bool isLength = meridian_.r2 == 0;  // v: a height, else an angle
  out.Number(mapU_.unit, VekGeometryWriter::kLength);
  out.Number(mapU_.b, VekGeometryWriter::kRatio);
  out.Number(mapV_.unit, isLength ? VekGeometryWriter::kRatio : VekGeometryWriter::kLength);
  out.Number(mapV_.b, isLength ? VekGeometryWriter::kLength : VekGeometryWriter::kRatio);
  double u0, v0, u1, v1;
  // Only the maximum limits are written, not the current ones.
  maxLimits_.GetExtremities(u0, v0, u1, v1);
  out.Range(u0, u1);
  out.Range(v0, v1);
}

VekCanonicalExtent VekCanonicalSurface::ReadFrame(VekGeometryReader& in, VekMathAxis& axis) {
  VekCanonicalExtent extent;
  const VekMathPoint origin = in.Point();
  // Declarators are evaluated from left to right, so the vectors are read in the order of the
  // file; as arguments of one call they would have no fixed order.
  VekMathVector x = in.Vector(), y = in.Vector(), z = in.Vector();
  in.Require(axis.Set(origin, x, y, z) == 0, "axis system");
  // InvertPoint takes products with the axes as coordinates, which holds only for directions at
  // right angles.
  in.RequireRightAngle(x, y), in.RequireRightAngle(y, z), in.RequireRightAngle(z, x);
  extent.u.unit = in.Number(), extent.u.b = in.Number();
  extent.v.unit = in.Number(), extent.v.b = in.Number();
  // Evaluation divides by both units, so 0 must be refused here; the comparison also fails for
  // NaN.
  in.Require(extent.u.unit > 0 && extent.v.unit > 0, "parameter unit");
  std::tie(extent.uLow, extent.uHigh) = in.Range();
  std::tie(extent.vLow, extent.vHigh) = in.Range();
  return extent;
}
