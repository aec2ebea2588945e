// What all solvers for a point and a surface share, the choice between them, and the operators that ask them.
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <limits>
#include <memory>
#include <tuple>

#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCartesianPoint.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekInputError.h"
#include "VekKnotVector.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekNurbsSurface.h"
#include "VekPlane.h"
#include "VekPointOnSurface.h"
#include "VekRevolutionSurface.h"
#include "VekSoftwareConfiguration.h"
#include "VekSphere.h"
#include "VekTabulatedCylinder.h"
#include "pelmora/distance/VekDistanceMinPtSurImp.h"
#include "pelmora/distance/VekInclusionPtSurImp.h"
#include "pelmora/distance/VekProjectionPtSurImp.h"
#include "pelmora/distance/VekPtSur.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/ProjectionFactories.h"

namespace {

// Tests the handling of solutions that all solvers share, the choice of a solver, and the
// operators for distance, inclusion and projection built on them. Told feeds a fixed list of
// places through the AddSolution of the base class, so that merging, bounds, sorting and resetting
// are seen without any geometry. The operators mostly work on one cylinder of this model, with
// points whose feet can be worked out by hand. They are set up, run and then read, and often get a
// new point to show what lasts from one run to the next. At the end their runs go through
// CheckReplay.
struct Model : TestModel {
  // Away from the origin and with its directions exchanged, so that mixing up local and global
  // coordinates changes the results. Angle 0 points along the global y, and the cylinder extends
  // along x.
  const VekMathAxis axis{VekMathPoint(300, -20, 7), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1),
                         VekMathVector(1, 0, 0)};
  // The limits are given as angles, but the parameter u is a length on the wall: a full turn is 10
  // * 2 pi = 20 pi.
  VekCylinder* cylinder = factory->CreateCylinder(axis, 10, -5, 20, 0, Vek2PI);
  VekSurface* Wave() {
    const double knots[] = {0, 40, 100};
    // 4 + 2 + 4 = 10 entries fit 6 poles of degree 3. The double knot at 40 leaves just the first
    // derivative continuous there.
    const int multiplicities[] = {4, 2, 4};
    VekKnotVector vector(3);
    vector.SetNonUniformKnotVector(3, 3, knots, multiplicities);
    VekMathGridOfPoints poles(6, 6);
    for (int i = 0; i < 6; ++i)
      for (int j = 0; j < 6; ++j) poles(i, j) = VekMathPoint(20 * i, 20 * j, 15 * std::sin(i + 2 * j));
    return factory->CreateNurbsSurface(vector, vector, 0, poles, nullptr);
  }
};

// Finds what it is told.
class Told : public VekPtSur {
 public:
  Told(const Model& model, std::vector<VekPtSurSolution> places)
      : VekPtSur(model.factory, model.newest, VekMathPoint(1, 2, 3), model.cylinder, true),
        places_(std::move(places)) {}
  int GetSolverKind() override { return 0; }
  // Gives the squares as they were stored, in the order in which the solver now tells its places;
  // comparing them exactly is therefore possible.
  std::vector<double> Read() {
    std::vector<double> distances;
    for (BeginningPoint(); NextPoint();) distances.push_back(GetSquareDistance());
    return distances;
  }

 protected:
  // Each place goes in through AddSolution, as the distance bound and the merging are applied to
  // what the base class is given.
  int RunOperator() override {
    for (const VekPtSurSolution& place : places_) AddSolution(place.Param, place.SquareDistance, place.Signature);
    return 0;
  }

 private:
  std::vector<VekPtSurSolution> places_;
};

using Distances = std::vector<double>;

}  // namespace

TEST(PointSurfaceSolver, KeepsMergesAndSortsPlaces) {
  Model model;
  const auto at = [&](double u, double v, double square) {
    return VekPtSurSolution{model.cylinder->CreateParam(u, v), square, 1};
  };
  // The parameter u of the cylinder after a full turn, the same line in space as u = 0.
  const double turn = 20 * VekPI;
  // Places 1e-5 apart are one, and the nearer is kept: 4, 3 and 5 leave 3. The two sides of the
  // seam are far apart in u and both stay. With BestSolution the place added last wins even if it
  // is farther, so a solver has to compare before it adds. A bound of 1 drops the square 1.001.
  const struct {
    const char* name;
    std::vector<VekPtSurSolution> places;
    std::function<void(Told&)> options;
    Distances kept;
  } cases[] = {
      {"all", {at(1, 0, 4), at(5, 0, 1), at(3, 0, 9)}, nullptr, {4, 1, 9}},
      {"the last one", {at(1, 0, 4), at(5, 0, 9)}, [](Told& op) { op.BestSolution = true; }, {9}},
      {"within a bound", {at(1, 0, 1), at(5, 0, 1.001)}, [](Told& op) { op.SetMaxDistanceBound(1); }, {1}},
      {"one place twice: the nearer", {at(1, 0, 4), at(1 + 1e-5, 0, 3), at(1, 1e-5, 5)}, nullptr, {3}},
      {"one place on both sides of the seam", {at(0, 2, 4), at(turn, 2, 4)}, nullptr, {4, 4}},
      {"nearest first",
       {at(1, 0, 4), at(5, 0, 1), at(3, 0, 9)},
       [](Told& op) { op.SetSortCriteria(4, -1, -1); },
       {1, 4, 9}},
      {"decreasing u, then increasing v",
       {at(1, 3, 1), at(5, 2, 2), at(5 + 1e-9, 9, 3), at(5, 1, 4)},
       [](Told& op) { op.SetSortCriteria(1, 2, -1); },
       {4, 2, 3, 1}},
  };
  for (const auto& c : cases) {
    Told op(model, c.places);
    // -1 is the answer as long as there is no solution.
    EXPECT_EQ(op.GetDistance(), -1) << c.name;
    if (c.options) c.options(op);
    op.Run();
    // Without criteria the order of adding stays: 4, 1, 9. In the last case u = 5 and 5 + 1e-9
    // count as equal, so v decides among the three: 1, 2, 9 gives the squares 4, 2, 3.
    op.SortSolutions();
    EXPECT_EQ(op.Read(), c.kept) << c.name;
    // Nothing is left of a point when the next one comes.
    op.SetPoint(VekMathPoint(7, 7, 7));
    EXPECT_EQ(op.GetNumberOfPoints(), 0) << c.name;
    EXPECT_EQ(op.GetDistance(), -1) << c.name;
  }
}

TEST(PointSurfaceSolver, RefusesInputsThatAreNotNumbers) {
  Model model;
  const double nan = std::numeric_limits<double>::quiet_NaN();
  // Infinity is refused like a value that is not a number, and so is a bad starting parameter or a
  // bad limit.
  const std::function<void(VekPtSur&)> spoil[] = {
      [&](VekPtSur& op) { op.SetPoint(VekMathPoint(0, nan, 0)); },
      [&](VekPtSur& op) { op.SetPoint(VekMathPoint(0, 1 / 0., 0)); },
      [&](VekPtSur& op) { op.SetPoint(VekMathPoint(), model.cylinder->CreateParam(nan, 0)); },
      [&](VekPtSur& op) { op.SetMaxDistanceBound(nan); },
      [&](VekPtSur& op) { op.SetLimits(VekSurLimits(0, 0, nan, 1, model.cylinder->GetParamReference())); }};
  for (const auto& change : spoil) {
    Told op(model, {});
    // Outside the try block: the setters have to take the value without throwing, and the refusal
    // comes from Run.
    change(op);
    try {
      op.Run();
      ADD_FAILURE() << "accepted";
    } catch (const VekInputError::ThrowSmartPtr& caught) {
      // The number is compared so that an input error of another sort does not pass for this one.
      EXPECT_EQ(caught->GetId(), 0x20006u);
    }
  }
}

TEST(PointSurfaceSolver, IsChosenByTheKindOfTheSurface) {
  Model model;
  VekLine* line = model.factory->CreateLine(VekMathPoint(5, 0, 0), VekMathPoint(9, 0, 3));
  VekCircle* circle = model.factory->CreateCircle(5, VekMathPlane(), 0, 2);
  VekSurface* turned = model.factory->CreateRevolutionSurface(
      circle, circle->GetLimits(),
      VekMathAxis(VekMathPoint(20, 0, 0), VekMathVector(0, 0, 1), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)), 0,
      3);
  VekSurface* extruded =
      model.factory->CreateTabulatedCylinder(line, line->GetLimits(), VekMathDirection(0, 1, 0), 0, 5);
  // Plane and cylinder get kind 1, the revolution 2, the extrusion 3 and the NURBS surface 0. Mode
  // 0 gives even the cylinder kind 0, unless the code is 4, and then there is no solver. Mode 4
  // has one for the revolution but none for the NURBS surface.
  const struct {
    const VekSurface* surface;
    int mode, code, kind;  // -1: none
  } cases[] = {{model.factory->CreatePlane(VekMathPlane()), 3, 0, 1},
               {model.cylinder, 1, 0, 1},
               {turned, 2, 0, 2},
               {turned, 4, 0, 2},
               {extruded, 3, 0, 3},
               {model.Wave(), 1, 0, 0},
               {model.Wave(), 2, 0, 0},
               {model.Wave(), 4, 0, -1},
               {model.cylinder, 0, 0, 0},
               {model.cylinder, 0, 4, -1},
               {nullptr, 1, 0, -1}};
  for (const auto& c : cases) {
    const std::unique_ptr<VekPtSur> solver(
        VekCreatePtSur(model.factory, model.newest, VekMathPoint(), c.surface, c.mode, c.code));
    // A null solver is shown as -1, which none of the kinds in the table uses.
    EXPECT_EQ(solver ? solver->GetSolverKind() : -1, c.kind) << "mode " << c.mode << ", code " << c.code;
  }
}

// --- The operators

TEST(PointSurfaceOperators, HonourTheirOptions) {
  Model model;
  const VekSurface* cylinder = model.cylinder;  // radius 10 about x, from x = 295 to 320
  const VekSurParamReference* reference = cylinder->GetParamReference();
  // A quarter turn as a length: 10 * pi / 2.
  const double quarter = 5 * VekPI;
  // Lengths from -1 to 1 are angles from -0.1 to 0.1, a strip that crosses the seam at u = 0.
  const VekSurLimits facingY(-1, -5, 1, 20, reference);
  // A point at the given angle and height above the wall; a negative height puts it inside.
  const auto over = [&](double angle, double height) {
    return VekMathPoint(300, -20 + (10 + height) * std::cos(angle), 7 + (10 + height) * std::sin(angle));
  };
  // The border mode: a nearest place that a limit cut off counts, or nothing does.
  VekDistanceMinPtSurImp distance(model.factory, model.newest, over(VekPIBY2, 5), cylinder);
  // The point is 15 from the axis at a quarter turn, outside the strip. The nearest border is at
  // angle 0.1, so the distance is hypot(9.95, 14.0) = 17.18 with the border mode and -1 without
  // it.
  for (const auto& [limits, borders, expected] :
       {std::tuple{cylinder->GetLimits(), false, 5.},
        {facingY, true, std::hypot(10 * std::cos(0.1), 15 - 10 * std::sin(0.1))},
        {facingY, false, -1.}}) {
    distance.SetLimits(limits);
    distance.SetBorderSolutionMode(borders);
    // Run returns 1 in the third case too, so the return value does not tell whether anything was
    // found.
    EXPECT_EQ(distance.Run(), 1);
    EXPECT_NEAR(distance.GetDistance(), expected, 1e-9);
  }
  distance.SetBorderSolutionMode(true);
  // The limits are still the strip from the last case. Its border is 17.18 away, beyond the bound
  // of 16, so nothing is left.
  distance.SetMaxDistanceBound(16);
  distance.Run();
  EXPECT_FALSE(distance.NextPoint());

  VekInclusionPtSurImp inclusion(model.factory, model.newest, over(1, 5e-4), cylinder, 1e-3);
  inclusion.Run();
  EXPECT_EQ(inclusion.GetNumberOfPoints(), 1);
  EXPECT_EQ(inclusion.GetSignature(), 1);
  // 2e-3 inside the wall is too far for a tolerance of 1e-3; the same point is found once the
  // tolerance is 3e-3.
  inclusion.SetPoint(over(1, -2e-3));
  inclusion.Run();
  EXPECT_EQ(inclusion.GetNumberOfPoints(), 0);
  inclusion.SetTolerance(3e-3);
  inclusion.Run();
  EXPECT_EQ(inclusion.GetNumberOfPoints(), 1);

  // Limits outlast the point, except for callers of old.
  for (VekSoftwareConfiguration* configuration : {model.newest, static_cast<VekSoftwareConfiguration*>(nullptr)}) {
    VekProjectionPtSurImp projection(model.factory, configuration, over(VekPIBY2, 5), cylinder);
    projection.Run();
    // The near foot and the one on the opposite side, 25 away through the axis; the near one is
    // told first.
    EXPECT_EQ(projection.GetNumberOfPoints(), 2);
    EXPECT_TRUE(projection.NextPoint());
    EXPECT_NEAR(projection.GetSurParam().GetParamU(), quarter, 1e-9);
    projection.SetLimits(&facingY);
    // The point comes after the limits on purpose. By the newest rules the strip still holds and
    // leaves one foot. By the oldest the new point drops it, and the whole cylinder gives u = 0, u
    // = 20 pi and the far foot.
    projection.SetPoint(over(0, 3));
    projection.Run();
    EXPECT_EQ(projection.GetNumberOfPoints(), configuration ? 1 : 3);  // the foot, or both of its ends, and the far one
    projection.SetLimits(nullptr);
    projection.Run();
    EXPECT_EQ(projection.GetNumberOfPoints(), 3);
  }
}

TEST(PointSurfaceOperators, TellWholeCurvesAndSurfacesOfFeet) {
  Model model;
  const VekSurface* sphere = model.factory->CreateSphere(model.axis, 10);
  // Seen from the centre all of the sphere is equally near, so the answer is one surface and not a
  // choice of points.
  VekProjectionPtSurImp onSphere(model.factory, model.newest, model.axis.GetOrigin(), sphere);
  onSphere.Run();
  EXPECT_EQ(onSphere.GetNumberOfSurfaces(), 1);
  EXPECT_TRUE(onSphere.NextSurface());
  EXPECT_FALSE(onSphere.NextSurface());
  onSphere.SetPoint(VekMathPoint(300, -20, 9));  // of the point before nothing is left
  onSphere.Run();
  EXPECT_EQ(onSphere.GetNumberOfSurfaces(), 0);
  EXPECT_EQ(onSphere.GetNumberOfPoints(), 2);
  // About 2.4e-7 from the centre there is a direction again, and the answer goes back to a near
  // and a far foot.
  onSphere.SetPoint(model.axis.GetOrigin() + VekMathVector(1e-7, 2e-7, 1e-7));  // beside the centre
  onSphere.Run();
  EXPECT_EQ(onSphere.GetNumberOfSurfaces(), 0);
  EXPECT_EQ(onSphere.GetNumberOfPoints(), 2);

  const std::unique_ptr<VekPtSur> onCylinder(
      VekCreatePtSur(model.factory, model.newest, model.axis.GetOrigin(), model.cylinder, 3, 0));
  // Set directly on the solver, since no operator stands in between here.
  onCylinder->ProjMode = true;
  // After the second run the factory holds the new circle and the one that GetCurve gave out in
  // the first round.
  for (const int copies : {0, 1}) {
    onCylinder->Run();
    EXPECT_EQ(onCylinder->GetNumberOfCurves(), 1);
    EXPECT_EQ(model.factory->GetNumberOfObjects(VekCircle::kType), 1 + copies);  // the one of the run before is gone
    const VekCurve* circle = onCylinder->GetCurve();
    // ASSERT ends the test here, because the next line uses the pointer.
    ASSERT_NE(circle, nullptr);
    // The feet of a point on the axis form the circle through its own height, so the circle starts
    // one radius away.
    EXPECT_NEAR(circle->EvalPoint(circle->GetStartLimit()).DistanceTo(model.axis.GetOrigin()), 10, 1e-9);
    onCylinder->BeginningCurve();
    EXPECT_TRUE(onCylinder->NextCurve());
    EXPECT_FALSE(onCylinder->NextCurve());
  }
}

TEST(PointSurfaceOperators, AreNotMadeWithoutTheirInputs) {
  Model model;
  const VekMathPoint point;
  // The cast tells the compiler which overload is meant. Distance and inclusion answer a missing
  // input with a null pointer, whereas projection throws.
  EXPECT_EQ(
      VekCreateDistanceMin(model.factory, model.newest, point, static_cast<VekSurface*>(nullptr), 1, VekSkillRunNow),
      nullptr);
  EXPECT_EQ(VekCreateInclusion(model.factory, model.newest, static_cast<VekPoint*>(nullptr), model.cylinder, 1e-3, 1,
                               VekSkillRunNow),
            nullptr);
  EXPECT_THROW(VekCreateProjection(model.factory, model.newest, model.factory->CreateCartesianPoint(point),
                                   static_cast<VekSurface*>(nullptr), nullptr, VekSkillRunNow),
               VekInputError::ThrowSmartPtr);
  const VekSurLimits limits(0, 5, 10, 20, model.cylinder->GetParamReference());
  const std::unique_ptr<VekDistanceMinPtSur> run(VekCreateDistanceMinLim(model.factory, nullptr, model.axis.GetOrigin(),
                                                                         model.cylinder, &limits, 1, VekSkillRunNow));
  // The limits start at v = 5 and the point is on the axis at v = 0, so the border is nearest:
  // hypot(10, 5) = 11.18.
  EXPECT_NEAR(run->GetDistance(), std::hypot(10, 5), 1e-9);
}

TEST(PointSurfaceReplay, OperatorsAreRecordedAndCompared) {
  // Each of these functions builds a model of its own, so that two calls share nothing, and
  // `first` shifts the input a little so that the calls differ.
  const auto distance = [](bool first) {
    Model model;
    const VekSurface* wave = model.Wave();
    VekDistanceMinPtSurImp op(model.factory, model.newest, VekMathPoint(50, first ? 40 : 41, 30), wave);
    op.SetLimits(VekSurLimits(10, 5, 90, 80, wave->GetParamReference()));
    op.SetMaxDistanceBound(200);
    EXPECT_EQ(op.Run(), 1);
    EXPECT_TRUE(op.NextPoint());
  };
  const auto inclusion = [](bool first) {
    Model model;
    // Made from a parameter of the cylinder, so the point lies on it and exactly one place is
    // expected.
    const VekMathPoint point = model.cylinder->EvalPoint(model.cylinder->CreateParam(first ? 20 : 21, 3));
    VekInclusionPtSurImp op(model.factory, model.newest, point, model.cylinder, 1e-3);
    op.Run();
    EXPECT_EQ(op.GetNumberOfPoints(), 1);
  };
  const auto projection = [](bool first) {
    Model model;
    // 3 and 4 beside the axis make the point 5 from it, or 5.83 with `first` false. Both are
    // inside the wall and off the axis, which gives two feet.
    VekProjectionPtSurImp op(model.factory, model.newest, VekMathPoint(305, -17, first ? 11 : 12), model.cylinder);
    op.Run();
    EXPECT_EQ(op.GetNumberOfPoints(), 2);
  };
  const auto byOldestRules = [](bool first) {  // that tell one end of the seam only
    Model model;
    const VekSurface* cone = model.factory->CreateCone(model.axis, 10, 1, 0, Vek2PI, 0, 20);
    // At u = 0 the point lies on the seam of the cone, where the number of places told depends on
    // the level.
    VekInclusionPtSurImp op(model.factory, nullptr, cone->EvalPoint(cone->CreateParam(0, first ? 5 : 6)), cone, 1e-3);
    op.Run();
    EXPECT_EQ(op.GetNumberOfPoints(), 1);
  };
  // One run is checked under several names, since an operator calls a solver that is recorded as
  // well: the inclusion serves for itself and for VekPtSurCanonic.
  CheckReplay("VekPtSurCanonic", byOldestRules);
  CheckReplay("VekDistanceMinPtSur", distance);
  CheckReplay("VekAnalysisPtSurGen", distance);
  CheckReplay("VekInclusionPtSur", inclusion);
  CheckReplay("VekInclusionPtSur", inclusion, "VekInclusionPtSurImp");
  CheckReplay("VekPtSurCanonic", inclusion);
  CheckReplay("VekProjectionPtSur", projection);
}
