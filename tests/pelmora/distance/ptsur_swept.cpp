// The solvers for surfaces that a profile sweeps, against a dense search on random profiles of all kinds and in known
// cases. PELMORA_LONG_RUN=1000 tries that many points for each kind and prints what was missed.
#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <map>
#include <memory>
#include <vector>

#include "DenseSurface.h"
#include "GrowsWithin.h"
#include "MakeKnots.h"
#include "MakeRing.h"
#include "MakeSine.h"
#include "RandomSurfaces.h"
#include "ReplayChecks.h"
#include "RunLength.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathInterruption.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsCurve.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSplineCurve.h"
#include "VekTabulatedCylinder.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekPtSurRevol.h"
#include "pelmora/distance/VekPtSurTabCyl.h"

namespace {

// Chooses the solver by the type of the surface: a tabulated cylinder gets VekPtSurTabCyl, and
// whatever else is passed is treated as a surface of revolution. The solver starts with a default
// point, so callers set their flags and the real point, then call Run. The caller owns the solver.
struct Model : TestModel {
  using TestModel::TestModel;
  std::unique_ptr<VekPtSur> Solve(const VekSurface* surface) const {
    if (surface->IsATypeOf(VekTabulatedCylinder::kType))
      return std::make_unique<VekPtSurTabCyl>(factory, newest, VekMathPoint(), surface);
    return std::make_unique<VekPtSurRevol>(factory, newest, VekMathPoint(), surface);
  }
};

// Any curve, turned about any axis or extruded along any direction.
VekSurface* MakeSwept(const Model& model, RandomSurfaces& random, VekCurve* profile, bool isTurned, double size) {
  // The lower end is at most 0 and the upper at least 0.02 of the size, so the extrusion never has
  // zero height. The result can be null, which the caller has to check.
  if (!isTurned)
    return model.factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(random.Direction()),
                                                  -random.Number(0, 0.5) * size, random.Number(0.02, 0.5) * size);
  const VekMathVector x = random.Direction();
  // The product is perpendicular to x, but its length is the sine of the angle between the two
  // directions, so it has to be normalized before it can serve as an axis.
  VekMathVector y = x ^ random.Direction();
  y.Normalize();
  // About half of the surfaces close in a full turn and have a seam. The others turn by 0.1 to 6
  // radians, less than a full turn, and have two borders.
  const double a0 = random.Number(-3, 3), a1 = a0 + (random.Integer(0, 1) ? Vek2PI : random.Number(0.1, 6));
  return model.factory->CreateRevolutionSurface(profile, profile->GetLimits(),
                                                VekMathAxis(random.Point(0.5), x, y, x ^ y), a0, a1);
}

// Counts over the points of one kind. Sum adds up only the five sorts of failure, so comparing it
// before and after a point tells whether that point failed. The times are in seconds and indexed
// by the mode given to Run: 0 for the best solution, 1 for all minima, 2 for feet.
struct Misses {
  int tried = 0, farther = 0, lostMinima = 0, falseMinima = 0, lostFeet = 0, falseFeet = 0;
  double worst = 0, time[3] = {0, 0, 0};
  int Sum() const { return farther + lostMinima + falseMinima + lostFeet + falseFeet; }
};

// One point against a part of a surface.
struct Comparison {
  const VekSurface* surface;
  const VekSurLimits limits;
  const DenseSurface dense;
  const double size;
  // Only a reference: the solver must outlive the comparison and must have been given the same
  // limits as the dense search, or the two would answer different questions.
  VekPtSur& op;
  // Replaced for each try, while the dense search and the solver are kept for the whole surface.
  VekMathPoint point;

  VekMathPoint At(double u, double v) const { return surface->EvalPoint(surface->CreateParam(u, v)); }

  // Whether no place around is nearer, inside the limits.
  bool IsLeast(double u, double v, double step = 1e-4) const {
    double u0, v0, u1, v1;
    limits.GetExtremities(u0, v0, u1, v1);
    // Walks around the place in 16 directions, 22.5 degrees apart in the parameters. With size 100
    // and distance 10 the default step is 0.01, and a place beside it must be nearer by more than
    // 1.1e-7 to count, so that rounding refutes nothing.
    const double least = At(u, v).DistanceTo(point);
    for (int i = 0; i < 16; ++i) {
      const double a = VekPI * i / 8;
      // Clamping pushes steps across a border back onto it. A minimum on the border is therefore
      // compared only with places that belong to the part.
      const VekMathPoint beside =
          At(std::clamp(u + step * size * std::cos(a), u0, u1), std::clamp(v + step * size * std::sin(a), v0, v1));
      if (beside.DistanceTo(point) < least - 1e-9 * (size + least)) return false;
    }
    return true;
  }
  // The same for all parameters of the place: at poles and where the surface closes ways lead on from each. Where two
  // feet become one the distance hardly changes at first.
  bool IsMinimum(const DensePlace& place) const {
    double u0, v0, u1, v1;
    limits.GetExtremities(u0, v0, u1, v1);
    std::vector<double> us = {place.u}, vs = {place.v};
    // The sum of both ends minus one end gives the other, so a place on one u border is also tried
    // from the opposite one, as is needed when the profile closes.
    if (place.u == u0 || place.u == u1) us.push_back(u0 + u1 - place.u);
    // At a pole each v gives the same point, so 33 values spread over the range stand for the ways
    // that lead away from it. The first and last of them cover a seam in v. Values that lead to
    // another point are sorted out below by the distance to the place.
    for (int i = 0; i <= 32; ++i) vs.push_back(v0 + (v1 - v0) * i / 32);
    for (const double u : us)
      for (const double v : vs)
        for (const double step : {1e-4, 1e-3, 1e-2})
          if (At(u, v).DistanceTo(place.point) < 1e-9 * size && !IsLeast(u, v, step)) return false;
    return true;
  }
  // Looks through the solutions of the latest Run and moves the solver's position in them, so it
  // must not be called within another loop over NextPoint.
  bool IsFound(const DensePlace& place) const {
    const double same = 1e-7 * (size + place.distance);
    op.BeginningPoint();
    while (op.NextPoint()) {
      double u, v;
      op.GetSurParam().GetParams(u, v);
      const double apart = At(u, v).DistanceTo(place.point);
      // The same place in space is enough here, whatever its parameters, since a seam or a pole
      // has several.
      if (apart <= 3 * surface->GetToleranceObject().Resolution()) return true;
      if (std::fabs(op.GetDistance() - place.distance) > same) continue;
      bool isOneValley = true;  // in which all are equally near: one place stands for it
      // Checks seven places on the straight way between both parameter pairs. If each is as far
      // from the point as the dense place, within the allowance, the two lie in one flat valley
      // and the solver may report either.
      for (int i = 1; i < 8; ++i)
        isOneValley &=
            std::fabs(At(place.u + (u - place.u) * i / 8, place.v + (v - place.v) * i / 8).DistanceTo(point) -
                      place.distance) <= same;
      // With equal distances, places up to a hundredth of the size apart also count as one,
      // because along a shallow valley the position is far less certain than the distance.
      if (apart <= 1e-2 * size || isOneValley) return true;
    }
    return false;
  }

  void Run(int mode, Misses& misses) const {
    // Both flags are set each time because the solver is reused, and a flag left from the mode
    // before would change what is searched.
    op.BestSolution = mode == 0, op.ProjMode = mode == 2;
    const auto start = std::chrono::steady_clock::now();
    op.SetPoint(point);
    op.Run();
    misses.time[mode] += std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  }

  void Count(Misses& misses) const {
    constexpr size_t kConstant = 20;  // rounding makes many places where all are equally near
    const std::vector<DensePlace> minima = dense.FindMinima(point), feet = dense.FindFeet(point);
    // Stays infinite if the dense search has no minimum. Then no distance is too far, but the
    // other conditions on the best solution still apply.
    double nearest = HUGE_VAL;
    for (const DensePlace& minimum : minima) nearest = std::min(nearest, minimum.distance);
    ++misses.tried;
    Run(0, misses);
    // The distance is measured again from the parameters, so that a right distance reported with a
    // wrong place is noticed as well.
    const double distance = surface->EvalPoint(op.GetSurParam()).DistanceTo(point),
                 noise = 1e-7 * size + 1e-9 * distance;
    // The comparisons are negated rather than turned round, so that a distance that is not a
    // number fails them. The count of farther results also takes in a wrong number of solutions, a
    // misreported distance and a place outside the limits.
    if (op.GetNumberOfPoints() != 1 || !(distance <= nearest + noise) ||
        !(std::fabs(distance - op.GetDistance()) <= noise) || !limits.IsContaining(op.GetSurParam(), 1e-9 * size)) {
      ++misses.farther;
      misses.worst = std::max(misses.worst, distance - nearest);
    }
    Run(1, misses);
    // With more than 20 dense minima only the search for lost ones is skipped. The solver's own
    // solutions are still checked below. A dense minimum that was not found counts as lost only if
    // IsMinimum confirms it.
    if (minima.size() <= kConstant)
      for (const DensePlace& minimum : minima) misses.lostMinima += !IsFound(minimum) && IsMinimum(minimum);
    op.BeginningPoint();
    while (op.NextPoint()) misses.falseMinima += !IsLeast(op.GetSurParam().GetParamU(), op.GetSurParam().GetParamV());
    Run(2, misses);
    VekMathVector su, sv, normal;
    if (feet.size() <= kConstant)
      for (const DensePlace& foot : feet) {
        // Along the axis the derivative in v vanishes, and this is how the tip or pole is
        // recognised in the next step.
        surface->EvalFirstDeriv(surface->CreateParam(foot.u, foot.v), su, sv);
        misses.lostFeet += !IsFound(foot) && sv.Norm() > 1e-9;  // at a tip nothing is perpendicular
      }
    op.BeginningPoint();
    while (op.NextPoint()) {
      const VekMathVector apart = point - surface->EvalPoint(op.GetSurParam());
      // Without a normal there is no direction to compare with, so such a solution is not judged.
      if (!surface->EvalNormal(op.GetSurParam(), normal)) continue;
      // What remains after taking away the part along the normal is how far the connection leans.
      // With normal (0, 0, 1) and connection (0.01, 0, 5) the slip is 0.01. For a foot it may be
      // twice the resolution, plus a share that grows with the distance.
      const double slip = (apart - normal * (apart * normal)).Norm();
      misses.falseFeet += slip > 2 * surface->GetToleranceObject().Resolution() + 1e-9 * apart.Norm();
    }
  }
};

}  // namespace

TEST(PointSweptSurface, FindsWhatADenseSearchFinds) {
  const int n = RunLength(2);
  std::vector<std::string> kinds = {"turned line",  "turned circle",   "turned ellipse",
                                    "turned NURBS", "extruded circle", "extruded NURBS"};
  for (const std::string& curve : RandomCurves::Kinds())
    for (const char* sweep : {"any turned ", "any extruded "}) kinds.push_back(sweep + curve);
  const struct { double size, scale; } sizes[] = {{100, 1}, {0.1, 1}, {1e5, 1}, {0.1, 1e-3}, {1e5, 1e3}};
  std::map<std::string, Misses> table;
  int rank = 0;
  for (const auto& [size, scale] : sizes)
    for (const std::string& kind : kinds) {
      // The rank runs on across the sizes, so the kinds take turns. This reaches each kind only
      // while the number of kinds is no multiple of 3: with 20 kinds the first has ranks 0, 20,
      // 40, 60 and 80 and is tried at 0 and 60.
      if (n <= 10 && rank++ % 3 != 0) continue;  // each kind in a size or two
      const Model model(scale);
      // Sizes other than 100 lie far from the origin. Near 3e5 neighbouring doubles are about
      // 6e-11 apart, which is still well below the noise of 1e-8 that is allowed for size 0.1.
      const VekMathPoint centre = size == 100 ? VekMathPoint() : VekMathPoint(3e5 * scale, -2e5 * scale, 1e5 * scale);
      RandomSurfaces random(model.factory, static_cast<unsigned>(n), size, centre);
      RandomCurves curves(model.factory, static_cast<unsigned>(n) + 1, size, centre);  // not about the same axis
      Misses& misses = table[kind];
      const int points = std::min(n, 10);
      // Each surface serves up to 10 points. With n = 1000 there are 100 surfaces of size 100 and
      // 10 of each other size; with n = 2 there is one surface with two points each time.
      for (int i = 0; i < (size == 100 ? n : (n + 9) / 10); i += points) {
        const bool isTurned = kind.find("any t") == 0, isAny = isTurned || kind.find("any") == 0;
        const VekSurface* surface = isAny ? nullptr : random.Make(kind);
        // The numbers 11 and 13 are the lengths of "any turned " and "any extruded ", so what is
        // left is the name of the curve. They must change together with those prefixes.
        while (!surface)  // a profile along the direction sweeps none
          surface = MakeSwept(model, random, curves.Make(kind.substr(isTurned ? 11 : 13)), isTurned, size);
        const VekSurLimits limits = random.Integer(0, 1) ? surface->GetLimits() : random.PartOf(surface);
        const std::unique_ptr<VekPtSur> op = model.Solve(surface);
        op->SetLimits(limits);
        Comparison comparison{surface, limits, DenseSurface(surface, limits), size, *op, VekMathPoint()};
        for (int k = 0; k < points; ++k) {
          const int before = misses.Sum();
          comparison.point = random.HardPoint(surface, limits);
          comparison.Count(misses);
          // In a short run each point with a miss fails the test and is named. In a long run
          // misses only go into the table.
          EXPECT_TRUE(n > 10 || misses.Sum() == before) << kind << " " << i << " " << k << " of size " << size;
        }
      }
    }
  if (n <= 10) return;
  std::printf("%-35s %6s %8s %8s %8s %5s %8s %6s %5s %5s %5s\n", "kind", "tried", "us best", "us all", "us feet", "far",
              "by", "minima", "false", "feet", "false");
  for (const auto& [kind, m] : table)
    std::printf("%-35s %6d %8.2f %8.2f %8.2f %5d %8.2g %6d %5d %5d %5d\n", kind.c_str(), m.tried,
                1e6 * m.time[0] / m.tried, 1e6 * m.time[1] / m.tried, 1e6 * m.time[2] / m.tried, m.farther, m.worst,
                m.lostMinima, m.falseMinima, m.lostFeet, m.falseFeet);
}

TEST(PointSweptSurface, MeetsKnownPlaces) {
  const Model model;
  const VekMathPlane upright(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
  const auto turn = [&](VekCurve* profile, double a1) {
    return model.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathOIJK, 0, a1);
  };
  VekCurve* half = model.factory->CreateCircle(10, upright, -VekPIBY2, VekPIBY2);
  // Turning the full circle covers the sphere twice, so one place in space belongs to two sheets
  // with different parameters.
  VekCurve* whole = model.factory->CreateCircle(10, upright, 0, Vek2PI);  // meets itself on the axis
  VekCurve* flat = model.factory->CreateCircle(10, VekMathPlane(), 0, Vek2PI);
  const VekSurface* ball = turn(half, Vek2PI);
  const VekSurface* quarter = turn(half, VekPIBY2);
  const VekSurface* crossing = turn(whole, Vek2PI);
  const VekSurface* cone = turn(model.factory->CreateLine(VekMathPoint(), VekMathPoint(10, 0, 10)), Vek2PI);
  const VekSurface* tube =
      model.factory->CreateTabulatedCylinder(flat, flat->GetLimits(), VekMathDirection(VekMathK), 0, 30);
  // The order matters: modes before All ask for the best solution only, and modes from Feet on ask
  // for feet. A new mode has to be put on the right side of both.
  enum Mode { Nearest, NearestInside, All, Feet, FeetInside };
  const double none = 0, root = std::sqrt(2.);
  // The expected values follow from radius 10. From (5, -20, 0) the nearest place of the quarter
  // is (10, 0, 0), at the root of 25 + 400, about 20.616, which lies between the bounds 20.6 and
  // 20.7. From (0, 0, 5) a cone of 45 degrees is 5 / root away, which is 2.5 * root.
  const struct {
    const char* name;
    const VekSurface* surface;
    VekMathPoint point;
    Mode mode;
    double bound;
    // In ascending order, with one entry for each expected solution, even where several have the
    // same distance. An empty list means that nothing may be found.
    std::vector<double> distances;
  } rows[] = {
      {"inside, on the axis", ball, {0, 0, 4}, Nearest, none, {6}},
      {"both poles are feet", ball, {0, 0, 4}, Feet, none, {6, 14}},
      {"the centre", ball, {}, Nearest, none, {10}},
      {"one stands for all about the centre", ball, {}, Feet, none, {10}},
      {"a pole", ball, {0, 0, 10}, All, 1e-3, {0}},
      {"both ends of a seam", ball, {10, 0, 0}, All, 1e-3, {0, 0}},
      {"through the centre", ball, {0, -30, 0}, Feet, none, {20, 40}},
      {"two sheets in one place, one at its seam", crossing, {0, 20, 0}, All, none, {10, 10, 10}},
      {"beyond a border", quarter, {5, -20, 0}, Nearest, none, {std::sqrt(425.)}},
      {"cut off by a border", quarter, {5, -20, 0}, NearestInside, none, {}},
      {"behind both borders the poles", quarter, {-20, -20, 0}, All, none, {30, 30}},
      {"just too far", quarter, {5, -20, 0}, All, 20.6, {}},
      {"just near enough", quarter, {5, -20, 0}, All, 20.7, {std::sqrt(425.)}},
      {"on a border", quarter, {20, 0, 0}, NearestInside, none, {10}},
      {"beyond a tip", cone, {0, 0, -5}, Nearest, none, {5}},
      {"the tip stands for a foot", cone, {0, 0, -5}, Feet, none, {5}},
      {"inside a cone, both ends of the parallel", cone, {0, 0, 5}, Feet, none, {2.5 * root, 2.5 * root}},
      {"the axis of a tube", tube, {0, 0, 15}, All, none, {10}},
      {"beyond the rim", tube, {20, 0, 40}, Nearest, none, {10 * root}},
      {"a hair beyond the rim", tube, {0, 20, 30.0005}, Feet, none, {std::hypot(10, 5e-4), std::hypot(30, 5e-4)}},
      {"a hair beyond the rim, nothing cut off", tube, {0, 20, 30.0005}, FeetInside, none, {}},
      {"no foot beyond the rim", tube, {20, 0, 40}, Feet, none, {}},
      {"two rulings, one at the seam", tube, {20, 0, 12}, Feet, none, {10, 10, 30}},
      {"very far", tube, {1e6, 0, 12}, Nearest, none, {1e6 - 10}},
  };
  std::map<const VekSurface*, std::unique_ptr<VekPtSur>> solvers;  // one for many points
  for (const auto& row : rows) {
    std::unique_ptr<VekPtSur>& op = solvers[row.surface];
    // A row without a bound gets a new solver, so that the bound of an earlier row cannot cut it
    // off. A row with a bound takes over the solver of its surface, if there is one, and sets its
    // own bound.
    if (!op || row.bound == none) op = model.Solve(row.surface);
    op->BestSolution = row.mode < All, op->ProjMode = row.mode >= Feet;
    op->InteriorSol = row.mode == NearestInside || row.mode == FeetInside;
    if (row.bound > 0) op->SetMaxDistanceBound(row.bound);
    op->SetPoint(row.point);
    // Zero is expected even for rows in which no solution exists.
    EXPECT_EQ(op->Run(), 0);
    if (row.mode == Nearest) {
      // The name is part of the test here: in mode Nearest a row whose name starts with "beyond"
      // must end on a border, and the others must not. Renaming a row can change what is expected.
      EXPECT_EQ(op->IsAnInteriorSolution(), std::string(row.name).find("beyond") != 0) << row.name;
    }
    std::vector<double> distances;
    // The distances are compared one by one with the row's list, so the solutions have to be
    // sorted first.
    op->SetSortCriteria(4, -1, -1);
    op->SortSolutions();
    while (op->NextPoint()) {
      distances.push_back(op->GetDistance());
      EXPECT_NEAR(row.surface->EvalPoint(op->GetSurParam()).DistanceTo(row.point), op->GetDistance(), 1e-9) << row.name;
    }
    // Stops the test if the numbers differ, since the loop below uses one index for both lists.
    ASSERT_EQ(distances.size(), row.distances.size()) << row.name;
    for (size_t i = 0; i < distances.size(); ++i) EXPECT_NEAR(distances[i], row.distances[i], 1e-9) << row.name;
  }
}

TEST(PointSweptSurface, FollowsAProfileThatChanges) {
  const Model model;
  VekCurve* near = model.factory->CreateLine(VekMathPoint(10, 0, 0), VekMathPoint(10, 0, 30));
  VekCurve* far = model.factory->CreateLine(VekMathPoint(25, 0, 0), VekMathPoint(25, 0, 30));
  VekRevolutionSurface* surface = model.factory->CreateRevolutionSurface(near, near->GetLimits(), VekMathOIJK, 0, 4);
  const std::unique_ptr<VekPtSur> op = model.Solve(surface);
  op->BestSolution = true;
  for (VekCurve* profile : {near, far}) {
    // The solver was made while the surface had the near profile and is not made again, so it has
    // to take the new profile into account by itself. The point is 12 from the axis, which gives 2
    // to radius 10 and 13 to radius 25, and its direction lies within the turn of 4 radians.
    surface->SetProfile(profile);
    op->SetPoint(VekMathPoint(0, 12, 7));
    op->Run();
    EXPECT_NEAR(op->GetDistance(), profile == near ? 2 : 13, 1e-9);
  }
}

TEST(PointSweptSurface, HasFeetWhereArcsOfTheProfileMeet) {
  const Model model;
  for (int turn = 1; turn <= 200; ++turn) {
    // Both vectors have length 1 and are perpendicular for each turn, so only the position of the
    // ring changes and not its shape.
    const VekMathVector x(std::cos(turn), std::sin(turn) * 0.6, std::sin(turn) * 0.8),
        y(-std::sin(turn), std::cos(turn) * 0.6, std::cos(turn) * 0.8);
    const VekMathPoint centre(500, -300, 20 * turn);
    VekCurve* const ring = MakeRing(model.factory, centre, x, y, 12);
    const VekSurface* const tube =
        model.factory->CreateTabulatedCylinder(ring, ring->GetLimits(), VekMathDirection(x ^ y), -5, 5);
    const std::unique_ptr<VekPtSur> op = model.Solve(tube);
    op->ProjMode = true;
    for (const double away : {20., 1e5}) {
      op->SetPoint(centre + away * y);
      op->Run();
      // One foot on the near side and one on the far side. A foot lost between two arcs, or
      // reported once for each of them, would change the number.
      EXPECT_EQ(op->GetNumberOfPoints(), 2) << turn << " " << away;
    }
  }
}

// Each wave has two feet. When each foot is compared with all others, four times as many take twelve times as long.
TEST(PointSweptSurface, ThousandsOfFeetAreToldApart) {
  const auto measure = [](int waves) {
    const Model model;
    VekMathSetOfPointsND nodes(3);
    for (int i = 0; i <= 2 * waves; ++i) {
      // Nodes 10 apart alternate between 2 and -2, so a wave is 20 long.
      const double node[] = {10. * i, 0, i % 2 ? 2. : -2.};
      nodes.AddPoint(node);
    }
    VekCurve* const profile = model.factory->CreateSpline(nodes);
    const std::unique_ptr<VekPtSur> op = model.Solve(model.factory->CreateTabulatedCylinder(
        profile, profile->GetLimits(), VekMathDirection(VekMathVector(0, 1, 0)), -5, 5));
    op->ProjMode = true;
    // Above the middle and very high: with 1500 waves the height is 300000 and the ends are only
    // 15000 to the side. The connections lean by about 1 in 20 at most, much less than the waves
    // rise, so there is still a foot near each inner crest and trough, which makes 2 * waves - 1.
    op->SetPoint(VekMathPoint(10 * waves + 3, 1, 200 * waves));
    const double time = TimeOf([&] { op->Run(); });
    EXPECT_EQ(op->GetNumberOfPoints(), 2 * waves - 1);
    return time;
  };
  // Four times as many waves may take up to nine times as long, which lies between the fourfold
  // time of linear growth and the twelvefold time of comparing all pairs.
  EXPECT_TRUE(GrowsWithin(9, measure, 1500, 6000));
}

// The profile is one formula with thousands of waves. Only a part of them was cut into pieces, and the rest was
// searched as one for every point.
TEST(PointSweptSurface, OnlyTheNearWavesOfAFormulaAreSearched) {
  const Model m;
  constexpr int kHalfWaves = 3000, kPoints = 50;
  VekCurve* const wave =
      MakeSine(m.factory, m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathI, VekMathJ)), kHalfWaves, 5);
  const VekSurface* const spindle = m.factory->CreateRevolutionSurface(
      wave, wave->GetLimits(), VekMathAxis(VekMathPoint(0, -20, 0), VekMathJ, VekMathK, VekMathI), 0, Vek2PI);
  const auto op = m.Solve(spindle);
  op->BestSolution = true;
  // Static, because the function that counts captures nothing and can still reach it. It keeps its
  // value between runs of the test in one process, hence the reset.
  static long steps;
  steps = 0;
  // Counts how often the interruption is asked, as a measure of work that does not depend on the
  // speed of the machine. The comma makes the function return 0 after counting.
  const VekMathInterruption counts([](int, int) -> unsigned char { return ++steps, 0; });
  for (int i = 0; i < kPoints; ++i) {
    // A half wave is 100 / 3000 long and the crest is in its middle. The index 50 * i is even, so
    // the wave points away from the axis there. The crest is 25 from the axis and the point is 50,
    // which leaves 25.
    const double crest = (50 * i + 0.5) * 100 / kHalfWaves;
    op->SetPoint(VekMathPoint(crest, 30, 0));
    op->Run();
    ASSERT_TRUE(op->NextPoint());
    EXPECT_NEAR(op->GetDistance(), 25, 1e-9);
  }
  // At most 20 calls for each point on average, far fewer than the 3000 half waves.
  EXPECT_LT(steps, 20 * kPoints);
}

// A straight line across many creases of a sheet is extruded: the box around each crease took ever longer.
TEST(PointSweptSurface, CreasesBelowTheProfileCostLittle) {
  const auto measure = [](int creases) {
    const Model m;
    std::vector<double> values(static_cast<size_t>(creases + 1));
    VekMathSetOfPoints poles(creases + 1);
    // The heights repeat as 0, 2, 4, 1, 3, so the sheet is creased at each inner pole.
    for (int i = 0; i <= creases; ++i) values[static_cast<size_t>(i)] = i, poles.Set(i, VekMathPoint(i, 0, 7 * i % 5));
    VekCurve* const zigzag = m.factory->CreateNurbsCurve(MakeKnots(1, values), 0, poles, nullptr);
    VekSurface* const sheet =
        m.factory->CreateTabulatedCylinder(zigzag, zigzag->GetLimits(), VekMathDirection(VekMathJ), -5, 5);
    // Drawn in the parameters of the sheet from one end to the other and slightly slanted, so that
    // it passes over each crease.
    VekCurve* const line = m.factory->CreatePLine(sheet->CreateParam(0, -2), sheet->CreateParam(creases, -1.99), sheet);
    const VekSurface* const wall =
        m.factory->CreateTabulatedCylinder(line, line->GetLimits(), VekMathDirection(VekMathJ), -3, 3);
    std::unique_ptr<VekPtSur> op;
    // Making the solver is timed too, so that work done while it is set up counts as well. The
    // solver is declared outside to be still there for the checks.
    const double time = TimeOf([&] {
      op = m.Solve(wall);
      op->BestSolution = true;
      op->SetPoint(VekMathPoint(22, -2, 6));
      op->Run();
    });
    EXPECT_TRUE(op->NextPoint());
    // Pole 22 has height 154 % 5 = 4 and its neighbours are lower, so the point at height 6 is 2
    // above the crest.
    EXPECT_NEAR(op->GetDistance(), 2, 1e-6);
    return time;
  };
  // Six times as many creases may take up to 40 times as long. This leaves room for quadratic
  // growth, which would be 36, but not for cubic growth, which would be 216.
  EXPECT_TRUE(GrowsWithin(40, measure, 100, 600));
}

TEST(PointSweptSurface, IsRecordedAndCompared) {
  CheckReplay("VekPtSurRevol", [](bool first) {
    const Model model;
    VekCurve* profile = model.factory->CreateLine(VekMathPoint(10, 0, 0), VekMathPoint(20, 0, 30));
    const VekSurface* surface =
        model.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathOIJK, 0.2, 4);
    const std::unique_ptr<VekPtSur> op = model.Solve(surface);
    op->ProjMode = true;
    // Only this coordinate depends on the flag, so the two variants differ in their input and in
    // nothing else. In both the foot falls well inside the profile, roughly 6.3 and 6.5 along its
    // length of about 31.6, so there is a solution to record.
    op->SetPoint(VekMathPoint(first ? 3 : 4, 5, 8));
    op->Run();
    EXPECT_GT(op->GetNumberOfPoints(), 0);
  });
}
