/*
 * Turns surface parameters into scaled plane coordinates and back, and evaluates the surface
 * there. The constructor samples the surface once for the scale and for borders that shrink to a
 * point; later calls only read these. Eval gives derivatives, with which Resolve turns vectors in
 * space into steps in the plane. At a pole they span no plane, so GetNormal and FindWayOut work
 * from the ways out along the border instead. The FindPatch functions choose whose equations hold
 * where patches meet.
 */
#include "VekGeodesicChart.h"

#include <cmath>

#include "VekBisect.h"
#include "VekOffsetSurface.h"
#include "VekSurface.h"
#include "VekTolerance.h"

// Keeps a pointer to the surface, which must outlive the chart.
VekGeodesicChart::VekGeodesicChart(const VekSurface& surface, const VekSurLimits& limits, const VekSurParam& origin)
    : surface_(&surface), limits_(limits), unit_{0, 0} {
  origin.GetParams(origin_[0], origin_[1]);
  constexpr int kSamples = 4;  // the fastest of a few places sets the unit
  double low[2], high[2], fastest[2][2] = {{0, 0}, {0, 0}};
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  for (int i = 0; i <= kSamples; ++i)
    for (int j = 0; j <= kSamples; ++j) {
      const int at[2] = {i, j};
      VekMathVector way[2];
      surface.EvalFirstDeriv(
          surface.CreateParam(low[0] + (high[0] - low[0]) * i / kSamples, low[1] + (high[1] - low[1]) * j / kSamples),
          way[0], way[1]);
      for (int k = 0; k < 2; ++k) {
        const double speed = way[k].Norm();
        unit_[k] = std::fmax(unit_[k], speed);
        if (at[1 - k] % kSamples != 0) continue;
        // On a border of the other unknown, at[1 - k] is 0 or 4, which gives side 0 or 1. On a
        // sphere with u running around, the u speed at the lowest v is 0, which marks that side of
        // v.
        double& alongBorder = fastest[1 - k][at[1 - k] / kSamples];
        alongBorder = std::fmax(alongBorder, speed);
      }
    }
  // Surfaces of other programs may end in a hair of an edge. Paths leave a pole a resolution beside it: there, a longer
  // one would turn them.
  constexpr double kHair = 0.1;  // resolutions
  const double hair = kHair * surface.GetToleranceObject().Resolution();
  // Along a border of unknown k the other one runs, so its range times the highest sampled speed
  // estimates the length of the edge.
  for (int k = 0; k < 2; ++k)
    for (const int side : {0, 1}) isPole_[k][side] = fastest[k][side] * (high[1 - k] - low[1 - k]) < hair;
  // ToParam and Eval divide by the unit, so a direction without speed gets 1.
  for (double& unit : unit_)
    if (!(unit > 0)) unit = 1;
}

VekSurParam VekGeodesicChart::ToParam(const double xy[2]) const {
  return surface_->CreateParam(origin_[0] + xy[0] / unit_[0], origin_[1] + xy[1] / unit_[1]);
}

void VekGeodesicChart::FromParam(const VekSurParam& param, double xy[2]) const {
  xy[0] = (param.GetParamU() - origin_[0]) * unit_[0];
  xy[1] = (param.GetParamV() - origin_[1]) * unit_[1];
}

void VekGeodesicChart::GetDomain(double low[2], double high[2]) const {
  FromParam(limits_.GetLow(), low);
  FromParam(limits_.GetHigh(), high);
}

bool VekGeodesicChart::Eval(const double xy[2], Jet& jet) const {
  const VekSurParam param = ToParam(xy);
  return Eval(xy, {param.GetPatchU(), param.GetPatchV()}, jet);
}

bool VekGeodesicChart::Eval(const double xy[2], const Patch& patch, Jet& jet) const {
  double c[18];  // Taylor coefficients up to the second order
  surface_->EvalJet(patch.i, patch.j, origin_[0] + xy[0] / unit_[0], origin_[1] + xy[1] / unit_[1], 2, c);
  // Three numbers each for the point, u, v, uu, uv and vv. Taylor coefficients of uu and vv are
  // half the derivatives, hence the factor 2 below; each derivation also brings in 1 / unit.
  const auto derivative = [&](int k, double factor) {
    return VekMathVector(c[3 * k], c[3 * k + 1], c[3 * k + 2]) * factor;
  };
  const double a = 1 / unit_[0], b = 1 / unit_[1];
  jet.Sx = derivative(1, a), jet.Sy = derivative(2, b);
  jet.Sxx = derivative(3, 2 * a * a), jet.Sxy = derivative(4, a * b), jet.Syy = derivative(5, 2 * b * b);
  jet.E = jet.Sx * jet.Sx, jet.F = jet.Sx * jet.Sy, jet.G = jet.Sy * jet.Sy;
  jet.determinant = jet.E * jet.G - jet.F * jet.F;
  constexpr double kFlat = 1e-20;  // the unit makes a sound surface's determinant about 1 somewhere
  // The jet is filled even when this is false. GetWayOut relies on that, as the determinant
  // vanishes at a pole.
  return jet.determinant > kFlat;
}

int VekGeodesicChart::GetSide(const double xy[2]) const {
  const VekSurface* const basic = surface_->GetBasicSurface();
  if (!basic->IsATypeOf(VekOffsetSurface::kType)) return 1;
  const VekSurface* const reference = static_cast<const VekOffsetSurface*>(basic)->GetReferenceSurface();
  const VekSurParam param = ToParam(xy);
  VekMathVector own, normal;
  basic->EvalNormal(basic->CreateParam(param.GetParamU(), param.GetParamV()), own);
  reference->EvalNormal(reference->CreateParam(param.GetParamU(), param.GetParamV()), normal);
  return own * normal < 0 ? -1 : 1;
}

std::optional<VekGeodesicChart::Pole> VekGeodesicChart::FindPole(const double xy[2], double distance) const {
  double borders[2][2];
  GetDomain(borders[0], borders[1]);
  for (int k = 0; k < 2; ++k)
    for (const int side : {0, 1})
      if (std::fabs(xy[k] - borders[side][k]) <= distance && isPole_[k][side])
        return Pole{k, side, borders[side][k], borders[0][1 - k], borders[1][1 - k]};
  return std::nullopt;
}

VekMathVector VekGeodesicChart::GetWayOut(const Pole& pole, double along) const {
  double at[2];
  at[pole.k] = pole.border, at[1 - pole.k] = along;
  Jet jet;
  Eval(at, jet);
  // At a pole the derivative along the border vanishes, but this one still has a direction. On the
  // highest side it points out of the surface and is turned round.
  VekMathVector tangent = (pole.k == 0 ? jet.Sx : jet.Sy) * (pole.side ? -1 : 1);
  tangent.Normalize();
  return tangent;
}

constexpr int kPartsOfPole = 64;

VekMathVector VekGeodesicChart::GetNormal(const double xy[2], double distance) const {
  VekMathVector normal, sum;
  surface_->EvalNormal(ToParam(xy), normal);
  const std::optional<Pole> pole = FindPole(xy, distance);
  if (!pole) return normal;
  VekMathVector last = GetWayOut(*pole, pole->low);
  for (int i = 1; i <= kPartsOfPole; ++i) {
    const VekMathVector next = GetWayOut(*pole, std::lerp(pole->low, pole->high, double(i) / kPartsOfPole));
    // The products add up like the facets of a fan: around a full tip their sideways parts cancel
    // and the axis remains.
    sum += last ^ next, last = next;
  }
  if (!(sum.Norm() > kAlongNormal)) return normal;
  sum.Normalize();
  // Near the lowest u, Sv is about u * Suv with u counted from the border, so Su ^ Suv points
  // along Su x Sv. The highest side makes that factor negative, and a pole in v swaps the order of
  // the product; each flips the sign once.
  return (pole->k == 0) == (pole->side == 0) ? sum : -sum;  // along Su x Sv
}

bool VekGeodesicChart::FindWayOut(const VekMathVector& direction, double distance, double xy[2], WayOut& out) const {
  const std::optional<Pole> pole = FindPole(xy, distance);
  if (!pole) return false;
  const VekMathVector normal = GetNormal(xy, distance);
  VekMathVector ahead = direction - normal * (direction * normal);
  if (!(ahead.Norm() > kAlongNormal * direction.Norm())) return false;
  ahead.Normalize();
  const VekMathVector left = normal ^ ahead;
  constexpr double kRounding = 1e-12;
  const auto getSide = [&](double along) {
    const double side = GetWayOut(*pole, along) * left;
    return std::fabs(side) > kRounding ? side : 0;
  };
  double best = 0, largest = 0, last = getSide(pole->low);
  for (int i = 1; i <= kPartsOfPole; ++i) {
    const double from = std::lerp(pole->low, pole->high, double(i - 1) / kPartsOfPole);
    const double to = std::lerp(pole->low, pole->high, double(i) / kPartsOfPole), next = getSide(to);
    largest = std::fmax(largest, std::fabs(next));
    // `side` changes sign where a way out lies along `ahead` or opposite to it. A sample that is
    // exactly 0 is taken as it is; otherwise the interval is bisected.
    if (last * next <= 0) {
      const double found = last == 0 ? from
                           : next == 0
                               ? to
                               : VekBisect(from, to, [&](double along) { return getSide(along) * last > 0; }).inside;
      const VekMathVector tangent = GetWayOut(*pole, found);
      // An opposite way has a negative product, which cannot beat `best`, as that starts at 0.
      if (tangent * ahead > best)
        best = tangent * ahead, xy[1 - pole->k] = found, out = {pole->k, pole->border, tangent, 1};
    }
    last = next;
  }
  if (!(best > kAlongNormal && largest > kAlongNormal)) return false;
  const double aside = 1e-5 * (pole->high - pole->low), found = xy[1 - pole->k];
  const VekMathVector before = GetWayOut(*pole, found - aside), after = GetWayOut(*pole, found + aside);
  // Compares the turn of the tangent in space with its turn about the normal. On a cone with
  // `best` 0.8, a small turn d gives a difference of 0.8 d and a product of 0.64 d, so the result
  // is 0.8 * 0.64 / 0.64 = 0.8. At a flat pole it is 1.
  out.parting = (after - before).Norm() * best * best / std::fabs((before ^ after) * normal);
  return true;
}

void VekGeodesicChart::Resolve(const Jet& jet, const VekMathVector& vector, double xy[2]) {
  // Solves E x + F y = p and F x + G y = q. A part along the normal drops out in these products.
  // The determinant must not be 0, so Eval has to return true first.
  const double p = jet.Sx * vector, q = jet.Sy * vector;
  xy[0] = (jet.G * p - jet.F * q) / jet.determinant;
  xy[1] = (jet.E * q - jet.F * p) / jet.determinant;
}

// Along a border, rounding may move the path to either side. It does not change its patch for that.
static double GetMargin(const VekSurface& surface) {
  constexpr double kMargin = 1e-5;  // in resolutions
  return kMargin * surface.GetToleranceObject().Resolution();
}

VekGeodesicChart::Patch VekGeodesicChart::FindPatch(const double xy[2], const double way[2]) const {
  double low[2], high[2], ahead[2];
  GetDomain(low, high);
  const double size = std::hypot(way[0], way[1]), margin = GetMargin(*surface_);
  // Looks two margins ahead, beyond the one by which a patch's rectangle is widened, so that a
  // path in that strip gets the patch it heads for. A zero way tests the place itself.
  for (int i = 0; i < 2; ++i)
    ahead[i] = std::fmin(std::fmax(xy[i] + (size > 0 ? 2 * margin * way[i] / size : 0), low[i]), high[i]);
  const VekSurParam param = ToParam(ahead);
  return {param.GetPatchU(), param.GetPatchV()};
}

VekGeodesicChart::Patch VekGeodesicChart::FindPatch(const double xy[2], const VekMathVector& direction) const {
  const VekSurParam param = ToParam(xy);
  Patch best{param.GetPatchU(), param.GetPatchV()}, last = {0, 0};
  constexpr double kClearly = 1e-9;  // beyond rounding
  double longest = 0;
  for (const double x : {1., -1.})
    for (const double y : {1., -1.}) {
      const double corner[2] = {x, y};
      const Patch patch = FindPatch(xy, corner);
      Jet jet;
      if (patch == last || !Eval(xy, patch, jet)) continue;
      last = patch;
      double way[2];
      Resolve(jet, direction, way);
      const double length = (jet.Sx * way[0] + jet.Sy * way[1]).Norm();
      // The part of the direction in a patch's plane is longest where the direction lies in that
      // plane. The way must also lead into the same patch, and on a near tie the earlier one
      // stays.
      if (length > longest * (1 + kClearly) && FindPatch(xy, way) == patch) longest = length, best = patch;
    }
  return best;
}

void VekGeodesicChart::GetDomain(const Patch& patch, double low[2], double high[2]) const {
  GetDomain(low, high);
  const VekSurLimits limits = surface_->GetPatchLimits(patch.i, patch.j);
  if (limits.IsEmpty()) return;
  double from[2], to[2];
  FromParam(limits.GetLow(), from);
  FromParam(limits.GetHigh(), to);
  const double margin = GetMargin(*surface_);
  for (int i = 0; i < 2; ++i) {
    // The margin widens the rectangle of the patch, but never beyond the limits of the chart.
    low[i] = std::fmax(low[i], from[i] - margin);
    high[i] = std::fmin(high[i], to[i] + margin);
  }
}
