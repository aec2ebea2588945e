// Images of curves on surfaces, judged all along, also between the places that they were made of: each place is the
// foot of a perpendicular from the curve. PELMORA_LONG_RUN=20 tries that many of each pair of kinds.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <string>
#include <tuple>

#include "CurveNearSurface.h"
#include "RandomSurfaces.h"
#include "RunLength.h"
#include "VekCircle.h"
#include "VekCurve.h"
#include "VekLine.h"
#include "VekMathDirection.h"
#include "VekMathPlane.h"
#include "VekPCurve.h"
#include "VekSurface.h"
#include "VekSurfaceFeatures.h"
#include "VekTabulatedCylinder.h"
#include "pelmora/projection/VekProjectionCrvSurGen.h"

namespace {

// By how much a place of the surface misses being a foot of the curve: the distance from the perpendicular, or from a
// true foot of some place near w on a smooth part of the surface. That one is found by least corrections of (u, v, w).
// Steps are short, as feet beside a tight bend turn quickly.
double GetError(const CurveNearSurface& given, const VekMathIntervalND& part, const VekSurParam& place, double w) {
  const double most = 0.3 * given.resolution;
  double x[2];
  place.GetParams(x[0], x[1]);
  const VekMathPoint start = given.surface->EvalPoint(place);
  const auto stay = [&] {
    for (int k = 0; k < 2; ++k) x[k] = std::clamp(x[k], part.GetMin(k), part.GetMax(k));
  };
  stay();
  VekMathVector normal;
  double by = w;
  for (int i = 0; i < 5 && given.surface->EvalNormal(given.surface->CreateParam(x[0], x[1]), normal); ++i) {
    const VekCrvParam on = given.curve->CreateParam(by);
    const VekMathVector miss = (given.curve->EvalPoint(on) - start) ^ normal,
                        change = given.curve->EvalFirstDeriv(on) ^ normal;
    if (miss.Norm() <= given.resolution) return miss.Norm();
    by -= miss * change / std::max(change.SquareNorm(), 1e-300);
  }
  for (int i = 0; i < 200; ++i) {
    const VekSurParam at = given.surface->CreateParam(x[0], x[1]);
    VekMathVector su, sv, uu, uv, vv;
    given.surface->EvalFirstDeriv(at, su, sv), given.surface->EvalSecondDeriv(at, uu, uv, vv);
    const VekCrvParam on = given.curve->CreateParam(w);
    const VekMathVector gap = given.curve->EvalPoint(on) - given.surface->EvalPoint(at),
                        along = given.curve->EvalFirstDeriv(on);
    const double a = su.Norm(), b = sv.Norm(), c = along.Norm();
    const double f[2] = {gap * su / a, gap * sv / b};
    const double rows[2][3] = {{(gap * uu - su * su) / (a * a), (gap * uv - su * sv) / (a * b), along * su / (a * c)},
                               {(gap * uv - su * sv) / (a * b), (gap * vv - sv * sv) / (b * b), along * sv / (b * c)}};
    double m[3] = {0, 0, 0}, step[3], size = 0;
    for (int k = 0; k < 3; ++k)
      m[0] += rows[0][k] * rows[0][k], m[1] += rows[0][k] * rows[1][k], m[2] += rows[1][k] * rows[1][k];
    const double determinant = m[0] * m[2] - m[1] * m[1];
    if (!(determinant > 0)) return HUGE_VAL;
    for (int k = 0; k < 3; ++k) {
      step[k] = ((m[1] * f[1] - m[2] * f[0]) * rows[0][k] + (m[1] * f[0] - m[0] * f[1]) * rows[1][k]) / determinant;
      size = std::hypot(size, step[k]);
    }
    const double length = std::min(1., most / std::max(size, 1e-300));
    x[0] += length * step[0] / a, x[1] += length * step[1] / b, w += length * step[2] / c;
    stay();
    if (size < 1e-3 * given.resolution) return start.DistanceTo(given.surface->EvalPoint(at));
  }
  return HUGE_VAL;
}

// The smooth parts of a surface. An image may end a little beyond the crease that it reaches.
class SmoothParts {
 public:
  explicit SmoothParts(const CurveNearSurface& given)
      : given_(given),
        creases_(VekSurfaceFeatures(*given.surface, given.onSurface).FindCreasesOfCurvature(given.size)) {
    double low[2], high[2];
    given.onSurface.GetExtremities(low[0], low[1], high[0], high[1]);
    for (int k = 0; k < 2; ++k)  // at a border the surface goes on
      domain_.SetInterval(k, VekMathInterval(2 * low[k] - high[k], 2 * high[k] - low[k]));
  }
  double GetError(const VekSurParam& place, double w) const {
    double x[2];
    place.GetParams(x[0], x[1]);
    double least = ::GetError(given_, VekGetSmoothPart(domain_, creases_, x), place, w);
    for (const VekCrease& crease : creases_) {
      double beyond[2] = {x[0], x[1]};
      beyond[crease.k] = x[crease.k] < crease.value ? crease.value : std::nextafter(crease.value, -HUGE_VAL);
      const VekMathPoint there = given_.surface->EvalPoint(given_.surface->CreateParam(beyond[0], beyond[1]));
      if (least > given_.resolution && given_.surface->EvalPoint(place).DistanceTo(there) <= given_.resolution)
        least = std::min(least, ::GetError(given_, VekGetSmoothPart(domain_, creases_, beyond), place, w));
    }
    return least;
  }

 private:
  const CurveNearSurface& given_;
  VekMathIntervalND domain_{2};
  const std::vector<VekCrease> creases_;
};

int Judge(const std::string& surfaceKind, const std::string& curveKind, unsigned seed, bool isNear = true) {
  const CurveNearSurface given(surfaceKind, curveKind, seed);
  VekProjectionCrvSurGen op(given.model.factory, given.model.newest, given.surface, given.onSurface, given.curve,
                            given.onCurve, nullptr);
  if (isNear) op.SetMaxDistance(std::max(given.reach, 1000 * given.resolution));
  op.Run();
  const SmoothParts parts(given);
  for (int rank = 0; op.NextCurve(); ++rank) {
    constexpr int kSamples = 1500;
    const VekPCurve* const image = op.GetPCurve();
    VekCrvLimits part;
    op.GetLimitsOnCurve(part);
    const double told = op.GetDistance() * 1.001 + given.resolution;
    double worst = 0, farthest = 0, former = image->GetLimits().GetLowParam(), w = part.GetLowParam();
    for (int i = 0; i <= kSamples; ++i) {
      VekCrvParam at, on;
      at.SetParam(i / double{kSamples}, part);
      op.GetMappingParam(at, on);
      farthest = std::max(farthest, image->EvalPoint(on).DistanceTo(given.curve->EvalPoint(at)));
      for (const double share : {0.5, 1.}) {  // where the image runs ahead of the curve, its places lie far apart
        VekSurParam place;
        image->GetSurParam(image->CreateParam(std::lerp(former, on.GetParam(), share)), place);
        worst = std::max(worst, parts.GetError(place, std::lerp(w, at.GetParam(), share)));
      }
      former = on.GetParam(), w = at.GetParam();
    }
    EXPECT_LE(worst, 1.05 * given.resolution) << surfaceKind << " " << curveKind << " " << seed << " " << rank;
    EXPECT_LE(farthest, told) << surfaceKind << " " << curveKind << " " << seed << " " << rank;
  }
  return op.GetNumberOfCurves();
}

}  // namespace

// Branches that turn sharply in some units of the parameters, cross others, end on creases and run through tight bends;
// curves that wind, and one that leaves a border for a short way.
TEST(Images, KeepToTheFeetOfTheCurve) {
  for (const auto& [surface, curve, seed] : {std::tuple{"long NURBS", "helix", 279u},
                                             {"rational NURBS", "p-circle", 22269u},
                                             {"long NURBS", "merged curve", 655u},
                                             {"creased NURBS", "p-spline", 692u},
                                             {"ruled section", "helix", 8405u},
                                             {"extruded NURBS", "p-NURBS", 5729u},
                                             {"cylinder", "long NURBS", 204u}})
    EXPECT_GT(Judge(surface, curve, seed), 0);
  // Far from the surface, feet leap where the curve hardly moves.
  EXPECT_GT(Judge("offset NURBS", "long NURBS", 320297, false), 0);
  Judge("pointed NURBS", "NURBS", 320262, false);  // next to the pole there may be no image at all
  unsigned seed = 0;
  for (const std::string& surface : RandomSurfaces::Kinds())
    for (const std::string& curve : CurveNearSurface::CurveKinds())
      for (int run = RunLength(0); run > 0; --run, ++seed)
        if (IsWanted(surface + " " + curve)) Judge(surface, curve, seed);
}

// Also where an image winds, or stands nearly still and turns.
TEST(Images, EachPlaceOfTheCurveIsLedToItsFoot) {
  for (const auto& [surface, curve, seed] :
       {std::tuple{"plane", "spline", 60370u}, {"torus", "ellipse", 50112u}, {"turned ellipse", "p-spline", 50592u}}) {
    const CurveNearSurface given(surface, curve, seed);
    VekProjectionCrvSurGen op(given.model.factory, given.model.newest, given.surface, given.onSurface, given.curve,
                              given.onCurve, nullptr);
    op.Run();
    EXPECT_GT(op.GetNumberOfCurves(), 0);
    double worst = 0;
    while (op.NextCurve()) {
      constexpr int kSamples = 400;
      VekCrvLimits part;
      op.GetLimitsOnCurve(part);
      for (int i = 0; i <= kSamples; ++i) {
        VekCrvParam at, on;
        at.SetParam(i / double{kSamples}, part);
        op.GetMappingParam(at, on);
        VekSurParam place;
        op.GetPCurve()->GetSurParam(on, place);
        VekMathVector normal;
        const VekMathVector gap = given.curve->EvalPoint(at) - given.surface->EvalPoint(place);
        if (given.surface->EvalNormal(place, normal)) worst = std::max(worst, (gap ^ normal).Norm());
      }
    }
    EXPECT_LE(worst, 2 * given.resolution) << surface << " " << curve;
  }
}

// The curve leaves the surface over a border where it all but runs along it, and comes back.
TEST(Images, BothSidesOfAShortWayOut) {
  for (const auto& [surface, curve, seed] :
       {std::tuple{"plane", "parabola", 110148u}, {"extruded circle", "hyperbola", 120189u}}) {
    const CurveNearSurface given(surface, curve, seed);
    VekProjectionCrvSurGen op(given.model.factory, given.model.newest, given.surface, given.onSurface, given.curve,
                              given.onCurve, nullptr);
    op.Run();
    EXPECT_EQ(op.GetNumberOfCurves(), 2) << surface << " " << curve;
  }
}

// The foot of a line comes to the border of a half tube where the line ends.
TEST(Images, AreNoneWhereTheCurveOnlyArrives) {
  const TestModel model;
  VekCurve* const arc = model.factory->CreateCircle(
      10, VekMathPlane(VekMathPoint(), VekMathVector(0, 0, 1), VekMathVector(1, 0, 0)), 0, std::acos(-1.0));
  VekSurface* const tube =
      model.factory->CreateTabulatedCylinder(arc, arc->GetLimits(), VekMathDirection(0, 1, 0), 0, 40);
  VekCurve* const line = model.factory->CreateLine(VekMathPoint(10, -20, -50), VekMathPoint(10, 0, -20));
  VekProjectionCrvSurGen op(model.factory, model.newest, line, tube);
  op.Run();
  EXPECT_EQ(op.GetNumberOfCurves(), 0);
  EXPECT_EQ(op.GetNumberOfPoints(), 0);
}

namespace {

double MeasureImages(const CurveNearSurface& given, const VekSurLimits& onSurface, const VekCrvLimits& onCurve,
                     const VekMathDirection* direction) {
  constexpr int kParts = 1000;
  VekProjectionCrvSurGen op(given.model.factory, given.model.newest, given.surface, onSurface, given.curve, onCurve,
                            direction);
  op.Run();
  double length = 0;
  while (op.NextCurve()) {
    const VekPCurve* const image = op.GetPCurve();
    VekMathPoint before = image->EvalPoint(image->GetLimits().GetLow());
    for (int i = 1; i <= kParts; ++i) {
      VekCrvParam at;
      at.SetParam(i / double{kParts}, image->GetLimits());
      const VekMathPoint next = image->EvalPoint(at);
      length += next.DistanceTo(before), before = next;
    }
  }
  return length;
}

enum Cut { kSurface, kCurve };

void ExpectSameInParts(const std::string& surfaceKind, const std::string& curveKind, unsigned seed, bool isAlong,
                       Cut cut) {
  const CurveNearSurface given(surfaceKind, curveKind, seed);
  const VekMathDirection slanting(0.3, 0.4, 0.86), *const direction = isAlong ? &slanting : nullptr;
  VekSurLimits onSurface[2] = {given.onSurface, given.onSurface};
  VekCrvLimits onCurve[2] = {given.onCurve, given.onCurve};
  if (cut == kCurve) {
    VekCrvParam middle;
    middle.SetParam(0.4567, given.onCurve);
    onCurve[0].SetHigh(middle), onCurve[1].SetLow(middle);
  } else {
    double low[2], high[2];
    given.onSurface.GetExtremities(low[0], low[1], high[0], high[1]);
    const double middle = std::lerp(low[0], high[0], 0.437);
    onSurface[0] = VekSurLimits(low[0], low[1], middle, high[1], given.surface->GetParamReference());
    onSurface[1] = VekSurLimits(middle, low[1], high[0], high[1], given.surface->GetParamReference());
  }
  double sum = 0;
  for (const int i : {0, 1}) sum += MeasureImages(given, onSurface[i], onCurve[i], direction);
  const double whole = MeasureImages(given, given.onSurface, given.onCurve, direction);
  EXPECT_NEAR(sum, whole, 0.002 * whole + 20 * given.resolution)
      << surfaceKind << " " << curveKind << " " << seed << (isAlong ? " along" : "") << (cut ? " curve" : " surface");
}

}  // namespace

// What is cut in two has the same images. They end soon after they cross others, come in from beside a border, or turn
// back within a few resolutions of the curve.
TEST(Images, AreThoseOfTheParts) {
  ExpectSameInParts("sphere", "p-line", 0, true, kSurface);
  ExpectSameInParts("turned line", "line", 4, true, kCurve);
  ExpectSameInParts("closed NURBS", "NURBS", 1, false, kSurface);
  ExpectSameInParts("pointed NURBS", "closed NURBS", 4, false, kCurve);
  unsigned seed = 0;
  for (const std::string& surface : RandomSurfaces::Kinds())
    for (const std::string& curve : CurveNearSurface::CurveKinds())
      for (int run = RunLength(0); run > 0; --run, ++seed)
        for (const bool isAlong : {false, true})
          for (const Cut cut : {kSurface, kCurve})
            if (IsWanted(surface + " " + curve)) ExpectSameInParts(surface, curve, seed, isAlong, cut);
}
