// Distance, projection and inclusion of a point on a surface, against a dense search on random surfaces of all kinds.
// PELMORA_LONG_RUN=1000 tries about that many points of each kind and prints what was missed; with PELMORA_KIND=torus
// of that kind alone.
#include <gtest/gtest.h>
#include <time.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <memory>

#include "DenseSurface.h"
#include "MakeKnots.h"
#include "RandomSurfaces.h"
#include "RunLength.h"
#include "TestModel.h"
#include "VekCrvLimits.h"
#include "VekGeoFactoryProtected.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekRevolutionSurface.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "factory_Scene.h"
#include "pelmora/distance/VekDistanceMinPtSurImp.h"
#include "pelmora/distance/VekInclusionPtSurImp.h"
#include "pelmora/distance/VekProjectionPtSurImp.h"
#include "pelmora/distance/VekPtSur.h"
#include "pelmora/factories/DistanceFactories.h"

namespace {

// Checks the operators for distance, projection and inclusion on random surfaces against a dense
// search, and adds up the failures by kind of surface. CheckSurface takes a surface or part of it,
// builds the dense search once, and sends random points through CheckNearest, CheckFeet,
// CheckMinima and CheckInclusion, which all write into one Misses. The first test repeats this at
// several scales and places; in a short run a miss fails the test, in a long one the counts are
// printed. Two more tests measure to offset surfaces that are torn at a tip or a cusp, where the
// right distance is known.
double GetProcessorTime() {
  timespec now;
  // The clock of this thread's processor time leaves out waiting and the work of other threads, so
  // the times stay comparable on a busy machine.
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
  return static_cast<double>(now.tv_sec) + 1e-9 * static_cast<double>(now.tv_nsec);
}

// One of these collects the results of a whole kind. `worst` is the largest excess over the true
// distance, and `time` covers the distance runs alone.
struct Misses {
  int tried = 0, farther = 0, wrongParam = 0, lostMinima = 0, lostFeet = 0, falseFeet = 0, notOn = 0;
  double worst = 0, time = 0;
  // Leaves out `tried`, `worst` and `time`, which are not counts of failures.
  int Sum() const { return farther + wrongParam + lostMinima + lostFeet + falseFeet + notOn; }
};

// One surface, part of it, and what a dense search says about it.
struct Case {
  // Held by reference, as the surface is by pointer: a case must not outlive the model it was made
  // from.
  const TestModel& model;
  const VekSurface* surface;
  VekSurLimits limits;
  double size, same;  // `same`: lengths below it are rounding
  DenseSurface dense;

  // Evaluates the surface anew, so that a distance an operator claims is checked against the
  // parameter it gives.
  double Measure(const VekSurParam& param, const VekMathPoint& point) const {
    return surface->EvalPoint(param).DistanceTo(point);
  }
  // Of a curve of places that are equally near, one is enough; where two places become one, only their distance is
  // sharp.
  int CountLost(const std::vector<DensePlace>& expected, const std::vector<VekSurParam>& found,
                const VekMathPoint& point) const {
    // An expected place is lost if no found one has its distance and, where it is sharp, its
    // position too. With size 100 and distance 5 the distance may differ by 1e-6 + 1e-7 * 105 =
    // 1.15e-5, the position by about 0.1: near a minimum the distance hardly changes while the
    // place moves.
    return static_cast<int>(std::count_if(expected.begin(), expected.end(), [&](const DensePlace& place) {
      return std::none_of(found.begin(), found.end(), [&](const VekSurParam& param) {
        return std::fabs(Measure(param, point) - place.distance) <= same + 1e-7 * (size + place.distance) &&
               (!place.isSharp ||
                surface->EvalPoint(param).DistanceTo(place.point) <= 1e-3 * (size + 1e-3 * place.distance));
      });
    }));
  }
};

template <class Operator>
std::vector<VekSurParam> ReadPlaces(Operator& op) {
  std::vector<VekSurParam> places;
  // Going back to the beginning makes the result independent of how far the operator was read
  // before.
  for (op.BeginningPoint(); op.NextPoint();) places.push_back(op.GetSurParam());
  return places;
}

// The operator is used again for one point after another, so anything left over from the point
// before would show up as a miss.
void CheckNearest(const Case& c, VekDistanceMinPtSurImp& op, const VekMathPoint& point, Misses& misses) {
  op.SetPoint(point);
  const double start = GetProcessorTime();
  op.Run();
  misses.time += GetProcessorTime() - start;
  // With size 100 and a true distance of 50 the allowance is 1e-6 + 5e-8. The second term matters
  // for points far from a small surface.
  const double truth = c.dense.GetNearest(point).distance, noise = c.same + 1e-9 * truth;
  // NextPoint has to come first, since it steps to the solution whose parameter is read below. The
  // negated comparison also counts a distance that is not a number. A distance below the truth
  // passes here, but then the check of the parameter catches it.
  if (!op.NextPoint() || !(op.GetDistance() <= truth + noise)) {
    ++misses.farther;
    // If the distance is not a number, std::max keeps its first argument, so `worst` stays usable.
    misses.worst = std::max(misses.worst, op.GetDistance() - truth);
  }
  misses.wrongParam += !(std::fabs(c.Measure(op.GetSurParam(), point) - op.GetDistance()) <= noise) ||
                       !c.limits.IsContaining(op.GetSurParam(), 1e-9 * c.size);
}

// Looks for local minima that the operator does not report. Places it gives beyond those of the
// dense search are not counted.
void CheckMinima(const Case& c, const VekMathPoint& point, Misses& misses) {
  VekDistanceMinPtSurImp op(c.model.factory, c.model.newest, point, c.surface);
  op.SetLimits(c.limits);
  op.SetSolutionMode(2);
  op.Run();
  std::vector<DensePlace> minima = c.dense.FindMinima(point);
  std::erase_if(minima, [](const DensePlace& place) { return !place.isSharp; });  // rounding decides how many there are
  misses.lostMinima += c.CountLost(minima, ReadPlaces(op), point);
}

// Compares in both directions: feet of the dense search that are missing, and reported places that
// are no feet or lie outside the limits.
void CheckFeet(const Case& c, VekProjectionPtSurImp& op, const VekMathPoint& point, Misses& misses) {
  op.SetPoint(point);
  op.Run();
  const std::vector<VekSurParam> found = ReadPlaces(op);
  // When the operator answers with whole curves or surfaces of feet, single points need not stand
  // for them, so nothing is counted as lost.
  if (op.GetNumberOfCurves() + op.GetNumberOfSurfaces() == 0)
    misses.lostFeet += c.CountLost(c.dense.FindFeet(point), found, point);
  for (const VekSurParam& param : found) {
    VekMathVector normal;
    const VekMathVector apart = point - c.surface->EvalPoint(param);
    // At a foot the vector to the point runs along the normal and their cross product vanishes.
    // The allowance grows with the distance: at twice the size it is (1 + 2) * 10 = 30
    // resolutions. Where the surface has no normal, as at an apex, the place is accepted.
    const bool isFoot = !c.surface->EvalNormal(param, normal) ||
                        (apart ^ normal).Norm() <= c.model.factory->GetResolution() * (1 + apart.Norm() / c.size) * 10;
    misses.falseFeet += !isFoot || !c.limits.IsContaining(param, 1e-9 * c.size);
  }
}

// A place of the surface lies on it, within one resolution, wherever it is.
void CheckInclusion(const Case& c, double ratioU, double ratioV, Misses& misses) {
  VekSurParam param;
  // The ratios run from 0 to 1 across the limits, so 0 and 1 are places on the border.
  param.SetParam(ratioU, ratioV, c.limits);
  const VekMathPoint point = c.surface->EvalPoint(param);
  VekInclusionPtSurImp op(c.model.factory, c.model.newest, point, c.surface, c.model.factory->GetResolution());
  op.SetLimits(c.limits);
  op.Run();
  // Starting from infinity turns an empty answer into a miss.
  double nearest = HUGE_VAL;
  for (const VekSurParam& found : ReadPlaces(op)) nearest = std::min(nearest, c.Measure(found, point));
  misses.notOn += !(nearest <= c.same);
}

// A few random points for one surface, whole or in part.
void CheckSurface(const TestModel& model, RandomSurfaces& random, const VekSurface* surface, double size, int points,
                  Misses& misses) {
  const VekSurLimits limits = random.Integer(0, 1) ? surface->GetLimits() : random.PartOf(surface);
  // The dense search gets the same limits as the operators; otherwise the two would answer
  // different questions.
  const Case c{model, surface, limits, size, 1e-8 * size, DenseSurface(surface, limits)};
  // The point given here is a placeholder; CheckNearest sets the real one before it runs the
  // operator.
  VekDistanceMinPtSurImp distance(model.factory, model.newest, VekMathPoint(), surface);
  distance.SetLimits(limits);
  // Never run: it is made just to tell which kind of solver the surface gets.
  const std::unique_ptr<VekPtSur> solver(VekCreatePtSur(model.factory, model.newest, VekMathPoint(), surface, 1, 0));
  VekProjectionPtSurImp projection(model.factory, model.newest, VekMathPoint(), surface);
  projection.SetLimits(&limits);
  for (int k = 0; k < points; ++k) {
    const VekMathPoint point = random.HardPoint(surface, limits);
    ++misses.tried;
    CheckNearest(c, distance, point, misses);
    CheckFeet(c, projection, point, misses);
    // Minima are compared where the general solver, kind 0, is chosen, not where one made for a
    // plane, a cylinder or the like takes over.
    if (solver->GetSolverKind() == 0) CheckMinima(c, point, misses);
    // In one of three rounds the first check takes its place on a border in v and the second on a
    // border in u.
    const bool isOnBorder = random.Integer(0, 2) == 0;
    CheckInclusion(c, random.Number(0, 1), isOnBorder ? random.Integer(0, 1) : random.Number(0, 1), misses);
    CheckInclusion(c, isOnBorder ? random.Integer(0, 1) : random.Number(0, 1), random.Number(0, 1), misses);
  }
}

}  // namespace

TEST(PointSurfaceDistance, FindsWhatADenseSearchFinds) {
  // A short run tries 2 points on each surface, a long one 10, so that building the dense search
  // pays off.
  const int n = RunLength(4), perSurface = n > 10 ? 10 : 2;
  const VekMathPoint origin, far(3e5, -2e5, 1e5);
  // The shares add up to 1. The far centre costs digits in the coordinates, and the scales of 1e-3
  // and 1e3 reveal tolerances that do not follow the size of the model.
  const struct {
    double scale;
    const VekMathPoint& centre;
    double share;
  } situations[] = {{1, origin, 0.4}, {1, far, 0.2}, {1e-3, origin, 0.2}, {1e3, origin, 0.2}};
  std::map<std::string, Misses> table;
  for (const auto& situation : situations) {
    // With n = 1000 this gives 40, 20, 20 and 20 surfaces of 10 points, 1000 in all. With n = 4 it
    // is 0.8 or 0.4 rounded up, so one surface for each situation.
    const int surfaces = static_cast<int>(std::ceil(situation.share * n / perSurface));
    const auto check = [&](const TestModel& model, RandomSurfaces& random, const std::string& kind, double size,
                           const std::function<const VekSurface*()>& make) {
      if (!IsWanted(kind)) return;
      Misses& misses = table[kind];
      // The entry of a kind goes on counting through the situations, so only what this call adds
      // may fail it.
      const int before = misses.Sum();
      for (int i = 0; i < surfaces; ++i) CheckSurface(model, random, make(), size, perSurface, misses);
      EXPECT_TRUE(n > 10 || misses.Sum() == before) << kind << " of size " << size;
    };
    const double size = 100 * situation.scale;
    for (const std::string& kind : RandomSurfaces::Kinds()) {
      const TestModel model(situation.scale);
      // A new generator with the same seed for each kind keeps its surfaces independent of the
      // kinds tried before it.
      RandomSurfaces random(model.factory, static_cast<unsigned>(n), size, situation.centre);
      check(model, random, kind, size, [&] { return random.Make(kind); });
    }
    // And one of every kind that a container can hold.
    const TestModel model(situation.scale);
    RandomSurfaces random(model.factory, static_cast<unsigned>(n), 0.1 * size);
    // Binding to a member of the temporary scene keeps the whole scene alive until the loop ends.
    for (const FactoryScene::Entry& entry : FactoryScene(model.factory).entries)
      if (entry.object->IsATypeOf(VekSurface::kType))
        check(model, random, "a " + entry.name, 0.1 * size, [&] { return static_cast<VekSurface*>(entry.object); });
  }
  if (n <= 10) return;
  std::printf("%-26s %6s %8s %5s %8s %6s %7s %5s %6s %6s\n", "kind", "tried", "us each", "far", "by", "param", "minima",
              "feet", "false", "not on");
  // `tried` cannot be 0 here: an entry is made just before at least one surface is checked.
  for (const auto& [kind, misses] : table)
    std::printf("%-26s %6d %8.2f %5d %8.1g %6d %7d %5d %6d %6d\n", kind.c_str(), misses.tried,
                1e6 * misses.time / misses.tried, misses.farther, misses.worst, misses.wrongParam, misses.lostMinima,
                misses.lostFeet, misses.falseFeet, misses.notOn);
}

// The offset of a double cone inwards ends in two rings around the tip.
TEST(PointSurfaceDistance, IsMeasuredToTheRingInWhichAnOffsetLeaps) {
  const TestModel m;
  // The line crosses the axis at z = 20, which makes two cones that meet in a tip. Moving it by
  // 0.5 along its normal (2, 0, 1) / sqrt(5) shifts the tip by 1 / sqrt(5) across the axis and 0.5
  // / sqrt(5) along it.
  VekCurve* const line = m.factory->CreateLine(VekMathPoint(10, 0, 0), VekMathPoint(-10, 0, 40));
  VekSurface* const cone = m.factory->CreateRevolutionSurface(line, line->GetLimits(), VekMathAxis(), 0, Vek2PI);
  const VekSurface* const shell = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateOffsetSurface(
      0.5, cone, cone->GetLimits());
  const std::unique_ptr<VekDistanceMinPtSur> op(
      VekCreateDistanceMin(m.factory, m.newest, VekMathPoint(3, 4, 20), shell, 0, VekSkillRunNow));
  // The point is 5 from the axis at the height of the tip, so a ring is hypot(4.553, 0.224) =
  // 4.558 away.
  EXPECT_NEAR(op->GetDistance(), std::hypot(5 - 1 / std::sqrt(5), 0.5 / std::sqrt(5)), 1e-6);
}

// A search that halves pieces beside a tear by the widths of their parameters does not end: one side may have knots
// from 0 to 1, the other one lengths.
TEST(PointSurfaceDistance, OffsetsThatAreTornAreMeasuredAtAnyScale) {
  for (const double s : {1., 1000.}) {
    SCOPED_TRACE(s);
    const TestModel m(s);
    const auto at = [s](double x, double y, double z) { return VekMathPoint(s * x, s * y, s * z); };
    // The first derivative of this cubic vanishes at parameter 1/2, at (7, 0, 30) times the scale.
    // In this cusp the normal turns round, and the offset is torn there.
    VekMathSetOfPoints profile(4);
    profile.Set(0, at(2, 0, 0)), profile.Set(1, at(12, 0, 40)), profile.Set(2, at(2, 0, 40)),
        profile.Set(3, at(12, 0, 0));
    VekCurve* const cusp = m.factory->CreateNurbsCurve(MakeKnots(3, {0, 1}), 0, profile, nullptr);
    VekMathGridOfPoints fan(2, 3);  // nothing tells where its tip is
    for (const int i : {0, 1})
      for (int j = 0; j < 3; ++j) {
        // The height passes through 0 at the parameter 1.3 / 2.3 = 0.565, which is no knot. There
        // the whole row shrinks to the point (0, 0, 20), and beyond it the normal is reversed.
        const double height = i == 0 ? 1.3 : -1;
        fan(i, j) = at(10 * height, (j - 1) * 8 * height, 20 - 20 * height);
      }
    // The fan is flat, in the plane 2x + z = 20, from which the point (0, 0, 21) is 1 / sqrt(5)
    // away. The offset sheet on that side lies at 0.5, which leaves 0.5 - 0.447 = 0.053.
    const struct {
      VekSurface* base;
      double distance;
    } cases[] = {
        {m.factory->CreateRevolutionSurface(cusp, cusp->GetLimits(), VekMathAxis(), 0, Vek2PI), 5.61862},
        {m.factory->CreateNurbsSurface(MakeKnots(1, {0, 1}), MakeKnots(2, {0, 1}), 0, fan, nullptr),
         0.5 - 1 / std::sqrt(5)},
    };
    for (const auto& [base, distance] : cases) {
      const VekSurface* const shell =
          VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateOffsetSurface(0.5 * s, base,
                                                                                               base->GetLimits());
      // The clock starts before the operator is made, because with VekSkillRunNow the search runs
      // while it is created.
      const std::clock_t start = std::clock();
      const std::unique_ptr<VekDistanceMinPtSur> op(
          VekCreateDistanceMin(m.factory, m.newest, at(0, 0, 21), shell, 0, VekSkillRunNow));
      EXPECT_LT(std::clock() - start, 3 * CLOCKS_PER_SEC);
      EXPECT_NEAR(op->GetDistance(), s * distance, 1e-5 * s);
    }
  }
}
