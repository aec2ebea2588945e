// Points and planes, cylinders, cones, spheres and tori, against a search that only evaluates the surface.
// PELMORA_LONG_RUN=1000 tries that many of each kind and prints what was missed.
#include <gtest/gtest.h>

#include <chrono>
#include <cmath>
#include <map>
#include <memory>

#include "DenseSurface.h"
#include "RandomCurves.h"
#include "RunLength.h"
#include "TestModel.h"
#include "VekCone.h"
#include "VekCurve.h"
#include "VekCylinder.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "VekTolerance.h"
#include "VekTorus.h"
#include "pelmora/distance/VekPtSurCanonic.h"

namespace {

// Make compares these names as text, and they are the keys of the table of misses. "inside
// spindle" has no test of its own there: it is what remains at the end, so a new name without a
// branch would be built as that.
const std::vector<std::string> kKinds = {"plane",          "cylinder", "cone",          "cone to the apex",
                                         "both nappes",    "sphere",   "torus",         "spindle",
                                         "inside spindle", "lemon",    "centred limits"};

// Make leaves the axis of the surface in the scene and HardPoint reads it, so a point has to be
// asked for before the next surface is made. The model is held by reference and must outlive the
// scene. With a fixed seed the same calls in the same order give the same scenes.
struct Scene {
  Scene(TestModel& model, unsigned seed, double size, const VekMathPoint& centre)
      : model(model), random(model.factory, seed, size, centre), size(size) {}

  VekSurface* Make(const std::string& kind) {
    const VekMathVector x = random.Direction();
    // The cross product makes y perpendicular to x, but with a length that depends on the angle,
    // hence the normalising. About one frame in five is left-handed, as z is then y ^ x.
    VekMathVector y = x ^ random.Direction();
    y.Normalize();
    const VekMathVector z = random.Integer(0, 4) ? x ^ y : y ^ x;
    const VekMathPoint o = random.Point(0.5);
    axis = VekMathAxis(o, x, y, z);
    VekGeoFactory& f = *model.factory;
    const double r = random.Number(0.05, 0.5) * size, a0 = random.Number(-3, 3);
    // Half of the ranges are a full turn, so that seams occur often; the others stay below one, at
    // 6 radians or less.
    const double a1 = a0 + (random.Integer(0, 1) ? Vek2PI : random.Number(0.3, 6));
    const double b0 = random.Number(-3, 3), b1 = b0 + (random.Integer(0, 1) ? Vek2PI : random.Number(0.3, 6));
    if (kind == "plane") {
      VekSurface* plane = f.CreatePlane(VekMathPlane(o, x, y));
      plane->SetLimits(VekSurLimits(-r, -size, size, r, plane->GetParamReference()));
      return plane;
    }
    if (kind == "cylinder") return f.CreateCylinder(axis, r, -random.Number(0, 0.5) * size, r, a0, a1);
    if (kind.find("cone") == 0 || kind == "both nappes") {
      // The radius shrinks to nothing where r + l * cos(slope) = 0. With r = 4 and a slope of 45
      // degrees that is l = -5.66. A plain cone stops at 0.7 of this, "cone to the apex" exactly
      // there, and "both nappes" goes on to twice the length, out the other side.
      const double slope = random.Number(0.2, 1.4), apex = -r / std::cos(slope);
      const double l0 = kind == "cone" ? 0.7 * apex : kind == "both nappes" ? 2 * apex : apex;
      return f.CreateCone(axis, r, slope, a0, a1, l0, random.Number(0, 1) * size);
    }
    if (kind == "sphere") {
      if (random.Integer(0, 1)) return f.CreateSphere(axis, r, a0, a1);
      // The lower latitude is at most 1, so low + 0.2 remains below a quarter turn and the range
      // cannot be empty.
      const double low = random.Number(-1.5, 1);
      return f.CreateSphere(axis, r, a0, a1, low, random.Number(low + 0.2, VekPIBY2));
    }
    if (kind == "centred limits") return f.CreateTorus(axis, r, -1, 1, 0.4 * r, -1, 1);
    if (kind == "torus") return f.CreateTorus(axis, r, a0, a1, random.Number(0.1, 0.99) * r, b0, b1);
    // With a minor radius above the major one the tube crosses the axis, where r + minor * cos(v)
    // = 0. For r = 1 and minor = 2 that is at 120 degrees.
    const double minor = random.Number(1.05, 4) * r, crossing = std::acos(-r / minor);
    if (kind == "spindle") return f.CreateTorus(axis, r, a0, a1, minor, b0, b1);
    // Between the two crossings the tube is on the far side of the axis, which gives the inner
    // sheet; in the example from 120 to 240 degrees. The last return takes the rest, from -120 to
    // 120, the outer sheet.
    if (kind == "lemon") return f.CreateTorus(axis, r, a0, a1, minor, crossing, Vek2PI - crossing);
    return f.CreateTorus(axis, r, a0, a1, minor, -crossing, crossing);
  }

  // The surface's own limits, a part, across the seam, or more than one period.
  VekSurLimits Limits(const VekSurface* surface) {
    double u0, v0, u1, v1;
    surface->GetLimits().GetExtremities(u0, v0, u1, v1);
    const int choice = random.Integer(0, 4);
    if (choice < 2) return surface->GetLimits();
    const double a = random.Number(0, 0.9), b = random.Number(0, 0.9);
    const double du = u1 - u0, dv = v1 - v0;
    // The width is at most (1 - a) * du, so a part ends no later than u1, before the shift below
    // moves it.
    double low = u0 + a * du, high = low + random.Number(0.01, 1 - a) * du;
    if (choice == 3) low += 0.7 * surface->GetPeriodU(), high += 0.7 * surface->GetPeriodU();
    // Without a period, 1.3 times nothing would put high onto low and leave an empty range, so
    // such surfaces keep the part chosen above.
    if (choice == 4 && surface->GetPeriodU() > 0) high = low + 1.3 * surface->GetPeriodU();
    return VekSurLimits(low, v0 + b * dv, high, v0 + random.Number(b + 0.01, 1) * dv, surface->GetParamReference());
  }

  VekMathPoint HardPoint(const VekSurface* surface, const VekSurLimits& limits) {
    VekSurParam at;
    // The two numbers are fractions of the limits. About a quarter of the places are on the high
    // border in u and a quarter on the low one in v, where ends, seams, poles and apexes are met.
    at.SetParam(random.Integer(0, 3) ? random.Number(0, 1) : 1, random.Integer(0, 3) ? random.Number(0, 1) : 0, limits);
    const VekMathPoint p = surface->EvalPoint(at), o = axis.GetOrigin();
    const VekMathVector up = axis.GetThirdDirection();
    // Starting from the axis keeps the direction defined whatever EvalNormal makes of a pole or an
    // apex.
    VekMathVector normal = up;
    surface->EvalNormal(at, normal);
    // Eight of the ten numbers pick a special position; 8 and 9 fall to the default, an ordinary
    // point of the scene.
    switch (random.Integer(0, 9)) {
      case 0:
        return p;
      case 1:
        return o;
      case 2:
        return o + up * (random.Number(-1, 1) * size);
      case 3:  // over a pole or an apex, nearly
        return o + up * (random.Number(-1, 1) * size) + random.Direction() * (1e-4 * size);
      case 4:
        // Far off, up to a hundred times the spread of the default, where the feet hardly differ
        // in direction.
        return random.Point(100);
      case 5:  // towards the centres of curvature, and just beside the surface
        return p + normal * (random.Number(-1, 1) * 0.5 * size);
      case 6:
        return p + normal * random.Number(-1e-3, 1e-3);
      case 7:  // beside the axis or the centre of a tube, by less than lengths that count
        if (!surface->IsATypeOf(VekTorus::kType)) return o + up * random.Number(0, size) + random.Direction() * 5e-7;
        // Stepping back along the normal by the minor radius leads to the centre of the tube, from
        // which a whole circle is equally far.
        return p - normal * static_cast<const VekTorus*>(surface)->GetMinorRadius() + random.Direction() * 5e-7;
      default:
        return random.Point(1);
    }
  }

  TestModel& model;
  RandomCurves random;
  double size;
  VekMathAxis axis;
};

// Each count is one way in which an answer can disagree with the dense search or with itself. The
// sum leaves out tried, worst and time, which are measurements, so comparing it before and after a
// scene shows whether that scene failed.
struct Misses {
  int tried = 0, farther = 0, wrong = 0, outside = 0, lostFeet = 0, falseFeet = 0, notOnSurface = 0, lostPlaces = 0;
  double worst = 0, time = 0;
  int Sum() const { return farther + wrong + outside + lostFeet + falseFeet + notOnSurface + lostPlaces; }
};

// The answer tells its own distance, and lies within the limits.
void CheckAnswers(VekPtSur& op, const VekSurface* surface, const VekSurLimits& limits, const VekMathPoint& point,
                  double noise, Misses& misses) {
  // The loop goes on from where the cursor stands, so the operator has to come here fresh from a
  // run. It is set back at the end for the caller's own loops.
  while (op.NextPoint()) {
    const VekSurParam param = op.GetSurParam();
    // Written as a negated comparison, so that a distance that is not a number counts as wrong
    // too.
    misses.wrong += !(std::fabs(surface->EvalPoint(param).DistanceTo(point) - op.GetDistance()) <= noise);
    misses.outside += !limits.IsContaining(param, 0.1 * noise);
  }
  op.BeginningPoint();
}

// Where the point is perpendicular above the surface, against the feet of the projection.
void CheckFeet(const TestModel& model, const VekSurface* surface, const VekSurLimits& limits, const VekMathPoint& point,
               double size, double noise, const DenseSurface& dense, Misses& misses) {
  VekPtSurCanonic op(model.factory, model.newest, point, surface);
  op.SetLimits(limits);
  // In this mode the operator gives perpendicular feet and not the nearest places on a border. It
  // is set before the run, like the limits.
  op.ProjMode = true;
  op.Run();
  CheckAnswers(op, surface, limits, point, noise, misses);
  while (op.NextPoint()) {
    const VekSurParam param = op.GetSurParam();
    VekMathVector su, sv;
    surface->EvalFirstDeriv(param, su, sv);
    // A foot that the limits miss by a resolution is moved onto them; on a small surface that is far.
    const VekMathVector apart = surface->EvalPoint(param) - point;
    // For a foot on the border, at size 100 and a distance of 10, the slip allowed along the
    // surface is 2e-3 * (1 + 3) = 8e-3. It grows with the distance, because a small shift of the
    // foot then tilts the connecting line less.
    const double allowed = (size < 1 ? HUGE_VAL : 2e-3 * (1 + 30 * op.GetDistance() / size)) + noise;
    // The part of the connecting line that lies along the surface, which is zero for a true foot.
    // At a pole or an apex su vanishes, and the small addend keeps 0 / 0 out of the result.
    const double off = std::max(std::fabs(apart * su) / (su.Norm() + 1e-9), std::fabs(apart * sv) / sv.Norm());
    // The limits are shrunk a little here, so a foot lying on the border gets the wider allowance
    // and one inside the strict one.
    const bool isInside = limits.IsContaining(param, -1e-9 * size);
    misses.falseFeet += off > (isInside ? 1e-6 + noise : allowed);
  }
  op.BeginningPoint();
  // On a circle or a surface of feet the dense search picks arbitrary places, which no list of
  // single points could match.
  if (op.GetNumberOfCurves() + op.GetNumberOfSurfaces() > 0) return;
  for (const DensePlace& foot : dense.FindFeet(point)) {
    bool isFound = false;
    while (op.NextPoint()) {
      const double apart = surface->EvalPoint(op.GetSurParam()).DistanceTo(foot.point);
      // A foot is found if an answer is at the same place, or if the distances agree and, for a
      // sharp foot, the places roughly do as well. Where the distance is nearly flat the place is
      // poorly determined, so the distance alone decides.
      isFound = isFound || apart <= 1e-3 ||  // one within the resolution
                (std::fabs(op.GetDistance() - foot.distance) <= 1e-7 * size + noise &&
                 (!foot.isSharp || apart <= 1e-3 * size + noise));
    }
    op.BeginningPoint();
    misses.lostFeet += !isFound;
  }
}

// A place of the surface is found again, with its parameters.
void CheckInclusion(const TestModel& model, const VekSurface* surface, const VekSurLimits& limits,
                    const VekSurParam& at, double noise, Misses& misses) {
  const VekMathPoint point = surface->EvalPoint(at);
  VekPtSurCanonic op(model.factory, model.newest, point, surface);
  op.SetLimits(limits);
  // The bound is the resolution, which turns the search for the nearest place into the question
  // whether the point is on the surface.
  op.SetMaxDistanceBound(model.factory->GetResolution());
  op.Run();
  CheckAnswers(op, surface, limits, point, noise, misses);
  misses.notOnSurface += op.GetNumberOfPoints() == 0;
  bool isFound = false;
  VekMathVector su, sv;
  surface->EvalFirstDeriv(at, su, sv);
  while (op.NextPoint()) {
    const VekSurParam param = op.GetSurParam();
    const double du = std::fabs(param.GetParamU() - at.GetParamU()), dv = std::fabs(param.GetParamV() - at.GetParamV());
    // The gap in u is turned into a length by the speed of the surface there, so at a pole or an
    // apex, where the speed is zero, each u is accepted as the same place.
    isFound = isFound || (du * su.Norm() <= 1e-3 + noise && dv <= 1e-3 + noise);
  }
  // Limits wider than a period hold some places twice, with different values of u, and finding the
  // other one is no loss.
  misses.lostPlaces += !isFound && limits.GetHigh().GetParamU() - limits.GetLow().GetParamU() <= surface->GetPeriodU();
}

}  // namespace

TEST(PointOnCanonicalSurface, FindsWhatADenseSearchFinds) {
  const int n = RunLength(6);
  std::map<std::string, Misses> table;
  for (const double size : {100., 0.1, 1e5}) {
    TestModel model;
    // The small and the large scenes lie some 3e5 from the origin, where the coordinates lose
    // digits to rounding; the middle one is centred on it.
    const VekMathPoint centre = size == 100 ? VekMathPoint() : VekMathPoint(3e5, -2e5, 1e5);
    Scene scene(model, 7, size, centre);
    for (const std::string& kind : kKinds) {
      Misses& misses = table[kind];
      // Rounded up, so the two further sizes get at least one scene each: of the default 6 they
      // get 2.
      const int count = size == 100 ? n : (n + 4) / 5;
      for (int i = 0; i < count; ++i) {
        const VekSurface* surface = nullptr;
        for (int k = 0; k < 100 && !surface; ++k) surface = scene.Make(kind);  // some are smaller than the resolution
        const VekSurLimits limits = scene.Limits(surface);
        const VekMathPoint point = scene.HardPoint(surface, limits);
        const int before = misses.Sum();
        // Null takes the place of model.newest, while CheckFeet and CheckInclusion pass the
        // newest, so both settings are tried on each scene.
        VekPtSurCanonic op(model.factory, nullptr, point, surface);
        op.SetLimits(limits);
        op.BestSolution = true;
        // The first run is not timed, so the time is that of a repeated run. The answers checked
        // are those of the second, which must not add to the points of the first: exactly one is
        // expected.
        op.Run();
        const auto start = std::chrono::steady_clock::now();
        op.Run();
        misses.time += std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
        ++misses.tried;
        const DenseSurface dense(surface, limits, 16, 32);
        const double truth = dense.GetNearest(point).distance;
        // Rounding of the coordinates and of the distance itself.
        const double noise = 1e-8 + 1e-9 * truth + 1e-12 * size;
        // The test is one-sided: the dense search can itself stop slightly short of the best
        // place, so an answer nearer than its own is right.
        if (!(op.GetNumberOfPoints() == 1 && op.GetDistance() <= truth + noise)) {
          ++misses.farther;
          misses.worst = std::max(misses.worst, op.GetDistance() - truth);
        }
        CheckAnswers(op, surface, limits, point, noise, misses);
        CheckFeet(model, surface, limits, point, size, noise, dense, misses);
        VekSurParam at;
        // The factor 0, 1 or 2 puts about a third of the places at the low border in u, where a
        // seam may be, and spreads the rest over the range.
        at.SetParam(scene.random.Integer(0, 2) * scene.random.Number(0, 0.5), scene.random.Number(0, 1), limits);
        CheckInclusion(model, surface, limits, at, noise, misses);
        // Above 10 scenes a miss does not fail the test but goes into the table printed at the
        // end; in a short run each scene with a miss is reported with its kind, number and size.
        EXPECT_TRUE(n > 10 || misses.Sum() == before) << kind << " " << i << " of size " << size;
      }
    }
  }
  if (n <= 10) return;
  std::printf("%-18s %6s %8s %5s %8s %6s %8s %10s %11s %8s %11s\n", "kind", "tried", "us each", "far", "by", "wrong",
              "outside", "lost feet", "false feet", "not on", "lost place");
  for (const auto& [kind, m] : table)
    std::printf("%-18s %6d %8.3f %5d %8.1g %6d %8d %10d %11d %8d %11d\n", kind.c_str(), m.tried, 1e6 * m.time / m.tried,
                m.farther, m.worst, m.wrong, m.outside, m.lostFeet, m.falseFeet, m.notOnSurface, m.lostPlaces);
}

TEST(PointOnCanonicalSurface, OptionsChooseAmongThePlaces) {
  TestModel model;
  VekGeoFactory& f = *model.factory;
  const VekMathAxis axis(VekMathPoint(10, 20, 30), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1),
                         VekMathVector(1, 0, 0));
  // Turns coordinates relative to the axis, with z along it, into those of space, where that
  // direction is x. at(0, 7, 3) is the point (13, 20, 37), 7 from the axis and 3 up.
  const auto at = [](double x, double y, double z) { return VekMathPoint(10 + z, 20 + x, 30 + y); };
  const VekSurface* cylinder = f.CreateCylinder(axis, 5, -10, 10, 0, Vek2PI);
  const VekSurface* half = f.CreateCylinder(axis, 5, -10, 10, 0, VekPI);
  const VekSurface* sphere = f.CreateSphere(axis, 5);
  const VekSurface* cap = f.CreateSphere(axis, 5, 0, Vek2PI, 0.2, VekPIBY2);
  const VekSurface* cone = f.CreateCone(axis, 4, VekPI / 4, 0, Vek2PI, -4 * std::sqrt(2.), 20);  // the apex at z = -4
  // The tube starts at a quarter turn, so its seam runs along the top and crosses the other seam
  // at at(10, 0, 3). A point just above that has four equally near solutions, one for each pair of
  // ends.
  const VekSurface* torus = f.CreateTorus(axis, 10, 0, Vek2PI, 3, VekPIBY2, VekPIBY2 + Vek2PI);
  // The tube reaches 8 from the axis on one side and 2 beyond it on the other. From 3.5 the two
  // sheets are therefore 8 - 3.5 = 4.5 and 3.5 - 2 = 1.5 away.
  const VekSurface* spindle = f.CreateTorus(axis, 3, 0, Vek2PI, 5, 0, Vek2PI);
  const VekSurface* mapped =
      VekMakeGeometry<VekPlane>(&f, VekMathPlane(axis.GetOrigin(), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)),
                                VekSurNaturalMap{0.5, 3}, VekSurNaturalMap{2, -1});
  // Bits that can be combined. The first three set switches of the operator, while kOldest
  // replaces model.newest by null.
  enum { kBest = 1, kInterior = 2, kFeet = 4, kOldest = 8 };
  const struct {
    const char* name;
    const VekSurface* surface;
    VekMathPoint point;
    int options;
    double bound;  // 0: none
    // In the order in which NextPoint gives them, nearest first. At 15 from the axis of the torus
    // a section has radii 13, 7, -7 and -13, hence 2, 8, 22 and 28.
    std::vector<double> distances;
    // For the cylinder, a bound brings out the side: 1 outside, -1 inside and 0 on it, whereas
    // without a bound the same outside point gives 0. An empty list goes with -1, so -1 alone does
    // not mean inside.
    int signature;  // of the first
    // This is about the limits, not about whether something was found: half a thousandth over the
    // rim the two feet are still given, but the solution no longer counts as interior.
    bool isInterior;
    // Circles and whole surfaces of feet appear with kFeet, in place of points. On the axis of the
    // cylinder there is one circle; without that option a single point at 5 stands for it.
    int nCurves, nSurfaces;
  } cases[] = {
      {"beside a plane with its own parameters", mapped, at(7, 8, -2), 0, 0, {2}, -1, true, 0, 0},
      {"outside a cylinder", cylinder, at(0, 7, 3), 0, 0, {2}, 0, true, 0, 0},
      {"the side within a bound", cylinder, at(0, 7, 3), 0, 4, {2}, 1, true, 0, 0},
      {"inside", cylinder, at(0, 4, 3), 0, 4, {1}, -1, true, 0, 0},
      {"on it", cylinder, at(0, 5, 3), 0, 4, {0}, 0, true, 0, 0},
      {"beyond the bound", cylinder, at(0, 7, 3), 0, 1.9, {}, -1, true, 0, 0},
      {"both feet", cylinder, at(0, 7, 3), kFeet, 0, {2, 12}, 0, true, 0, 0},
      {"the nearer foot", cylinder, at(0, 7, 3), kFeet | kBest, 0, {2}, 0, true, 0, 0},
      {"over the rim", cylinder, at(0, 8, 14), 0, 0, {5}, 0, false, 0, 0},
      {"over the rim, no foot", cylinder, at(0, 8, 14), kFeet, 0, {}, -1, false, 0, 0},
      {"over the rim, not cut off", cylinder, at(0, 8, 14), kInterior, 0, {}, -1, false, 0, 0},
      {"a hair over the rim", cylinder, at(0, 7, 10 + 5e-4), kFeet, 0, {2, 12}, 0, false, 0, 0},
      {"two borders equally near", half, at(0, -5, 0), 0, 0, {std::sqrt(50), std::sqrt(50)}, 0, false, 0, 0},
      {"one of them", half, at(0, -5, 0), kBest, 0, {std::sqrt(50)}, 0, false, 0, 0},
      {"on the axis", cylinder, at(0, 0, 3), kBest, 0, {5}, 0, true, 0, 0},
      {"on the axis, a circle of feet", cylinder, at(0, 0, 3), kFeet, 0, {}, -1, true, 1, 0},
      {"on the axis beyond the bound", cylinder, at(0, 0, 3), kFeet, 4, {}, -1, false, 0, 0},
      {"a seam has two ends", cylinder, at(6, 0, 3), 0, 2, {1, 1}, 1, true, 0, 0},
      {"the nearest place has one", cylinder, at(6, 0, 3), kBest, 2, {1}, 1, true, 0, 0},
      {"a seam without options", cylinder, at(6, 0, 3), 0, 0, {1, 1}, 0, true, 0, 0},
      {"a seam by the oldest rule", cylinder, at(6, 0, 3), kOldest, 0, {1}, 0, true, 0, 0},
      {"the centre of a sphere", sphere, at(0, 0, 0), kFeet, 0, {}, -1, true, 0, 1},
      {"on the axis of a sphere", sphere, at(0, 0, 7), kFeet, 0, {2, 12}, 0, true, 0, 0},
      {"below a cap", cap, at(0, -1, -4), kInterior | kBest, 0, {5 + std::sqrt(17)}, 0, true, 0, 0},
      {"below a cap by the oldest rule", cap, at(0, -1, -4), kInterior | kBest | kOldest, 0, {}, -1, false, 0, 0},
      {"in a cone", cone, at(0, 0, 4), kFeet, 0, {}, -1, true, 1, 0},
      {"the axis of a cone", cone, at(0, 0, 4), 0, 0, {std::sqrt(32)}, -1, true, 0, 0},
      {"the axis of a cone within a bound", cone, at(0, 0, 4), 0, 9, {std::sqrt(32)}, -1, true, 0, 0},
      {"below the apex", cone, at(0, 1, -7), 0, 0, {std::sqrt(10)}, 0, false, 0, 0},
      {"below the apex, which no limit cuts off", cone, at(0, 1, -7), kInterior, 0, {std::sqrt(10)}, 0, false, 0, 0},
      {"below the apex, no foot", cone, at(0, 0, -7), kFeet, 0, {}, -1, false, 0, 0},
      {"both generatrices of a cone", cone, at(0, 4, 4), 0, 0, {std::sqrt(8), std::sqrt(72)}, -1, true, 0, 0},
      {"four feet on a torus", torus, at(0, 15, 0), kFeet, 0, {2, 8, 22, 28}, 0, true, 0, 0},
      {"the centre of the tube", torus, at(0, 10, 0), kFeet, 0, {17, 23}, 0, true, 1, 0},
      {"the axis of a torus", torus, at(0, 0, 0), kFeet, 0, {}, -1, true, 2, 0},
      {"where both seams cross", torus, at(10, 0, 4), 0, 2, {1, 1, 1, 1}, 1, true, 0, 0},
      {"between the sheets of a spindle", spindle, at(0, 3.5, 0), 0, 0, {1.5, 4.5}, 0, true, 0, 0},
      {"the axis of a spindle", spindle, at(0, 0, 1), 0, 0, {5 - std::sqrt(10)}, 0, true, 0, 0},
      {"outside a spindle", spindle, at(0, 10, 0), kBest, 0, {2}, 0, true, 0, 0},
  };
  for (const auto& c : cases) {
    VekPtSurCanonic op(model.factory, c.options & kOldest ? nullptr : model.newest, c.point, c.surface);
    op.BestSolution = c.options & kBest, op.InteriorSol = c.options & kInterior, op.ProjMode = c.options & kFeet;
    if (c.bound > 0) op.SetMaxDistanceBound(c.bound);
    op.Run();
    EXPECT_EQ(op.GetSignature(), c.signature) << c.name;
    EXPECT_EQ(op.IsAnInteriorSolution(), c.isInterior) << c.name;
    EXPECT_EQ(op.GetNumberOfCurves(), c.nCurves) << c.name;
    EXPECT_EQ(op.GetNumberOfSurfaces(), c.nSurfaces) << c.name;
    EXPECT_EQ(op.GetNumberOfPoints(), static_cast<int>(c.distances.size())) << c.name;
    for (const double distance : c.distances) {
      // Stops at the first lack, since the count above has already reported it and there would be
      // no current point to read.
      if (!op.NextPoint()) break;
      EXPECT_NEAR(op.GetDistance(), distance, 1e-6) << c.name;
      // Evaluating the parameters again catches an answer whose distance is right but whose
      // parameters belong to another place, as could happen on the plane with its own parameter
      // maps.
      EXPECT_NEAR(c.surface->EvalPoint(op.GetSurParam()).DistanceTo(c.point), distance, 1e-6) << c.name;
    }
  }
}

TEST(PointOnCanonicalSurface, TheNextRunSeesThatASurfaceHasMoved) {
  TestModel model;
  VekPlane* const plane = model.factory->CreatePlane(VekMathPlane());
  VekCylinder* const tube = model.factory->CreateCylinder(VekMathAxis(), 20, -40, 40, 0, Vek2PI);
  const VekMathPoint point(30, 0, 10);
  // The operators are made once, before the surfaces move. If they kept the geometry from their
  // construction or first run, the second round would still answer 10.
  VekPtSurCanonic toPlane(model.factory, model.newest, point, plane), toTube(model.factory, model.newest, point, tube);
  for (const double moved : {0., 4.}) {
    plane->SetPlane(VekMathPlane(VekMathPoint(0, 0, moved), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
    // Moving the plane up by 4 and the tube sideways by 4 brings each 4 nearer to the point: 10 -
    // 4 = 6 from the plane, and 30 - 4 - 20 = 6 from the tube.
    tube->SetOrigin(VekMathPoint(moved, 0, 0));
    for (VekPtSurCanonic* const op : {&toPlane, &toTube}) {
      op->Run();
      ASSERT_TRUE(op->NextPoint());
      EXPECT_NEAR(op->GetDistance(), 10 - moved, 1e-9);
    }
  }
}

TEST(PointOnCanonicalSurface, CirclesOfFeetEndAtTheLimits) {
  TestModel model;
  const VekSurface* torus = model.factory->CreateTorus(VekMathAxis(), 10, 0, Vek2PI, 3, 0, Vek2PI);
  // The first point is on the axis, where a circle around the axis is equally far; the second is
  // the centre of the tube, where it is a circle around the tube. So the ends are cut once by the
  // limits in u and once by those in v.
  for (const VekMathPoint& point : {VekMathPoint(0, 0, 4), VekMathPoint(0, 10, 0)}) {
    VekPtSurCanonic op(model.factory, nullptr, point, torus);
    op.SetLimits(VekSurLimits(10, 2, 20, 9, torus->GetParamReference()));
    op.ProjMode = true;
    op.Run();
    // On a whole torus the axis gives two circles, one near and one far; these limits leave one of
    // them.
    ASSERT_EQ(op.GetNumberOfCurves(), 1);
    const VekCurve* curve = op.GetCurve();
    double distance = 0;
    for (const VekCrvParam& end : {curve->GetStartLimit(), curve->GetEndLimit()}) {
      const VekMathPoint place = curve->EvalPoint(end);
      // Zero stands for no end seen yet. At the second end the distance has to be that of the
      // first, as the curve keeps equally far from the point.
      EXPECT_TRUE(distance == 0 || std::fabs(place.DistanceTo(point) - distance) < 1e-9);
      distance = place.DistanceTo(point);
      VekSurParam param;
      ASSERT_TRUE(torus->InvertPoint(place, param));
      const double u = param.GetParamU(), v = param.GetParamV();
      // It is enough that one of the four borders is met, since an arc along u ends at 10 and 20
      // and one along v at 2 and 9.
      EXPECT_LT(std::min({std::fabs(u - 10), std::fabs(u - 20), std::fabs(v - 2), std::fabs(v - 9)}), 1e-9);
    }
  }
}
