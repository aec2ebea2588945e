// Curves that are moved to other surfaces by their parameters, and surfaces copied within limits.
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <memory>

#include "MakeKnots.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCreateCloneAndMovePCurve.h"
#include "VekCylinder.h"
#include "VekKnotVector.h"
#include "VekMathAxis.h"
#include "VekMathPlane.h"
#include "VekMathSystemXY.h"
#include "VekMathTransformation1D.h"
#include "VekMathTransformation2D.h"
#include "VekNurbsSurface.h"
#include "VekOzmnull.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPNurbs.h"
#include "VekPlane.h"
#include "pelmora/curve_tools/AdjustParamInSurface.h"
#include "pelmora/curve_tools/VekActiveCloneOnLimits.h"
#include "pelmora/curve_tools/VekCloneAndMovePCurve.h"
#include "pelmora/factories/CurveToolsFactories.h"

namespace {

using Map = std::function<VekMathPoint2D(double, double)>;

// Two planes, a cylinder and three kinds of curves on the first plane. The tests move a curve to
// one of the other surfaces through Make and compare the outcome with ExpectMoved.
struct Model : TestModel {
  VekPlane* const plane = factory->CreatePlane(VekMathPlane());
  // Has another origin and other axes than the first plane, so a moved curve lies elsewhere in
  // space and only its parameters can be compared.
  VekPlane* const other =
      factory->CreatePlane(VekMathPlane(VekMathPoint(5, 6, 7), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)));
  // Spans 3 radians at radius 20, which is 60 along u, and 50 to each side along v. The circle,
  // with u from 12 to 28, and the other curves fit inside without being cut.
  VekCylinder* const cylinder = factory->CreateCylinder(VekMathAxis(), 20, -50, 50, 0, 3);
  VekPLine* const line = factory->CreatePLine(plane->CreateParam(5, 5), plane->CreateParam(30, 20), plane);
  VekPCircle* const circle = factory->CreatePCircle(8, plane->CreateParam(20, 0), 0.5, 4, plane);
  VekPNurbs* MakeNurbs() {
    // Pairs of u and v. A cubic with one inner knot needs five poles, so there are ten numbers and
    // five weights.
    const double poles[] = {5, 0, 10, 12, 20, -5, 30, 15, 40, 5}, weights[] = {1, 0.8, 1.3, 1, 1};
    return factory->CreatePNurbs(MakeKnots(3, {0, 0.4, 1}), 1, poles, weights, plane);
  }
  std::unique_ptr<VekCloneAndMovePCurve> Make(VekPCurve* curve, VekSurface* target) {
    return std::unique_ptr<VekCloneAndMovePCurve>(
        VekCreateCloneAndMovePCurve(factory, newest, curve, curve->GetLimits(), target, 1e-4));
  }
  // The result has the mapped parameters of the curve, at the same or the changed curve parameters.
  void ExpectMoved(const VekCloneAndMovePCurve& op, const VekPCurve* curve, VekSurface* target, const Map& map,
                   double accuracy) {
    // Fails the test here if there is no result, since everything below reads from it.
    const VekPCurve* const result = op.GetResult();
    ASSERT_NE(result, nullptr);
    EXPECT_EQ(result->GetSurface(), target);
    VekMathTransformation1D change;
    // Takes a parameter of the old curve to the one of the same place on the result. All
    // comparisons go through it, so they hold for kept and for changed parameters.
    op.GetParameterTransformation(change);
    for (int i = 0; i <= 300; ++i) {
      VekCrvParam at;
      // Set as a ratio within the limits: 0 is the low end, 1 the high end, and both are among the
      // 301 samples.
      at.SetParam(i / 300., curve->GetLimits());
      double u, v, x, y;
      VekSurParam place;
      // The same variable first holds the place on the old surface and then the one on the target,
      // so u and v must be read before the next line overwrites it.
      curve->GetSurParam(at, place), place.GetParams(u, v);
      result->GetSurParam(result->CreateParam(change.Apply(at.GetParam())), place), place.GetParams(x, y);
      const VekMathPoint2D expected = map(u, v);
      ASSERT_NEAR(x, expected[0], accuracy);
      ASSERT_NEAR(y, expected[1], accuracy);
    }
    // The ends are checked on their own because the samples would not notice a result that runs on
    // beyond the mapped range.
    EXPECT_NEAR(result->GetLimits().GetLowParam(), change.Apply(curve->GetLimits().GetLowParam()), 1e-6);
    EXPECT_NEAR(result->GetLimits().GetHighParam(), change.Apply(curve->GetLimits().GetHighParam()), 1e-6);
  }
};

// A bent map of the plane.
struct Bend : VekMathSystemXY {
  Bend() : VekMathSystemXY(nullptr, VekGetDefaultTolerance()) {}
  // Together with EvalG this takes (20, 10) to (21, 6). The squared and mixed terms bend straight
  // lines, so the image of a line or circle is in general neither.
  double EvalF(double u, double v) const override { return u + 0.01 * v * v; }
  double EvalG(double u, double v) const override { return v - 0.02 * u * v; }
};

}  // namespace

TEST(MovedCurves, KeepTheirParametersUnderTheMap) {
  // Four numbers of the matrix, then the shift. The stretch takes (5, 5) to (11, 5). The turn
  // keeps lengths, as 0.36 + 0.64 = 1, so a circle stays a circle under it.
  const double turn[] = {0.6, 0.8, -0.8, 0.6, 3, -2}, stretch[] = {2, 0, 0, 1, 1, 0}, shift[] = {1, 0, 0, 1, 4, -3};
  const struct {
    const char* name;
    const double* transformation;
    int curve;  // 0 line, 1 circle, 2 NURBS
    // The line stretched grows from about 29.2 to 52.2 in length. Its row gives no leave to change
    // the parameter, so an approximation is expected there, while the NURBS curves stay exact
    // without that leave.
    bool toCylinder, mayChange, isExact;
  } cases[] = {
      {"line, same surface type", nullptr, 0, false, false, true},
      {"circle on a cylinder", nullptr, 1, true, false, true},
      {"NURBS on a cylinder", nullptr, 2, true, false, true},
      {"line turned", turn, 0, false, true, true},
      {"circle turned", turn, 1, false, true, true},
      {"circle stretched to an ellipse", stretch, 1, false, true, true},
      {"line stretched", stretch, 0, false, false, false},
      {"NURBS stretched", stretch, 2, false, false, true},
      {"NURBS shifted", shift, 2, false, false, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Model m;
    VekPCurve* const curve = c.curve == 0   ? static_cast<VekPCurve*>(m.line)
                             : c.curve == 1 ? static_cast<VekPCurve*>(m.circle)
                                            : m.MakeNurbs();
    VekSurface* const target = c.toCylinder ? static_cast<VekSurface*>(m.cylinder) : m.other;
    VekMathTransformation2D transformation;
    if (c.transformation) transformation.SetCoef(c.transformation);
    // Used for the simulation and for the real run, so that both answer the same question.
    const auto set = [&](VekCloneAndMovePCurve& op) {
      if (c.transformation) op.SetTransformation2D(transformation);
      if (c.mayChange) op.AllowReparameterisation();
    };
    const auto test = m.Make(curve, target);
    set(*test);
    // A simulation says whether the image would be exact and leaves the model alone: no result and
    // no new object. It is run only for the rows that are exact.
    test->SetSimulation();
    // Counted after the curve, the target and the simulating operator are made, so the one object
    // more that is expected below can only come from the real run.
    const int before = m.factory->GetNumberOfObjects();
    if (c.isExact) {
      EXPECT_EQ(test->Run(), 0);
      EXPECT_TRUE(test->IsExactImage());
      EXPECT_EQ(test->GetResult(), nullptr);
      EXPECT_EQ(m.factory->GetNumberOfObjects(), before);
    }
    const auto op = m.Make(curve, target);
    set(*op);
    EXPECT_EQ(op->Run(), 0);
    EXPECT_EQ(op->IsExactImage(), c.isExact);
    EXPECT_EQ(m.factory->GetNumberOfObjects(), before + 1);
    // An exact image must agree up to rounding, an approximated one only within the 1e-4 that Make
    // asks for.
    m.ExpectMoved(
        *op, curve, target, [&](double u, double v) { return transformation * VekMathPoint2D(u, v); },
        c.isExact ? 1e-9 : 1e-4);
  }
}

TEST(MovedCurves, MayChangeTheirParameterByOlderRules) {
  Model m;
  const double stretch[] = {2, 0, 0, 2, 1, 0};
  VekMathTransformation2D transformation;
  transformation.SetCoef(stretch);
  // Nothing here allows a change of parameter. With the newest configuration the parameter is kept
  // and the image is approximated; with none it is changed without asking and the image is exact.
  for (VekSoftwareConfiguration* const level : {m.newest, static_cast<VekSoftwareConfiguration*>(nullptr)}) {
    const std::unique_ptr<VekCloneAndMovePCurve> op(
        CreateCloneAndMovePCurve(level, m.line, m.line->GetLimits(), m.other, 1e-4));
    op->SetTransformation2D(transformation);
    EXPECT_EQ(op->Run(), 0);
    VekMathTransformation1D change;
    EXPECT_EQ(op->GetParameterTransformation(change), level == nullptr);
    EXPECT_EQ(op->IsExactImage(), level == nullptr);
  }
}

TEST(MovedCurves, AreApproximatedUnderABentMapAndOutsideTheTarget) {
  Model m;
  Bend bend;
  std::vector<double> knots, poles;  // of a long wave
  // Knots 0 to 200 make 200 spans, and a cubic over them needs 203 poles, so the loop goes on for
  // two poles after the last knot. The poles are pairs: u advances by 0.5 and v swings between -3
  // and 3.
  for (int i = 0; i < 203; ++i) {
    if (i <= 200) knots.push_back(i);
    poles.push_back(0.5 * i), poles.push_back(3 * std::sin(i));
  }
  VekPNurbs* const wave = m.factory->CreatePNurbs(MakeKnots(3, knots), 0, poles.data(), nullptr, m.plane);
  for (VekPCurve* const curve : {static_cast<VekPCurve*>(m.circle), static_cast<VekPCurve*>(wave)})
    for (VekSoftwareConfiguration* const rules : {m.newest, static_cast<VekSoftwareConfiguration*>(nullptr)}) {
      const std::unique_ptr<VekCloneAndMovePCurve> bent(
          VekCreateCloneAndMovePCurve(m.factory, rules, curve, curve->GetLimits(), m.other, 1e-4));
      // The operator gets the address of the map, which is declared before it and so lives longer.
      bent->SetMappingSystem(&bend);
      EXPECT_EQ(bent->Run(), 0);
      EXPECT_FALSE(bent->IsExactImage());
      m.ExpectMoved(
          *bent, curve, m.other, [&](double u, double v) { return VekMathPoint2D(bend.EvalF(u, v), bend.EvalG(u, v)); },
          1e-4);
    }

  const auto outside = m.Make(m.circle, m.other);
  // The circle begins near (27.0, 3.8), already beyond u = 20, and later goes below v = 0. The
  // result must still follow it over its whole length, but is no longer called exact.
  outside->SetTargetLimits(VekSurLimits(0, 0, 20, 20, m.other->GetParamReference()));
  EXPECT_EQ(outside->Run(), 0);
  EXPECT_FALSE(outside->IsExactImage());
  m.ExpectMoved(
      *outside, m.circle, m.other, [](double u, double v) { return VekMathPoint2D(u, v); }, 1e-4);

  const int faults = VekOzmGetFaultCount();
  // Without a curve there is no operator at all, and one fault is counted.
  EXPECT_EQ(CreateCloneAndMovePCurve(m.newest, nullptr, VekCrvLimits(), m.other, 1e-3), nullptr);
  EXPECT_EQ(VekOzmGetFaultCount(), faults + 1);
}

TEST(ClonesOnLimits, AreTheSameSurfaceWithinThem) {
  TestModel m;
  // A wavy sheet over the unit square, cast down because the clone is asked for a VekNurbsSurface.
  VekNurbsSurface* const surface = static_cast<VekNurbsSurface*>(MakeSplineSurface(
      m.factory, [](double u, double v) { return VekMathPoint(50 * u, 50 * v, 10 * std::sin(3 * u + 2 * v)); }, 1, 1, 6,
      6));
  const VekSurLimits limits(0.2, 0.35, 0.6, 0.9, surface->GetParamReference());
  const std::unique_ptr<VekActiveCloneOnLimits> op(VekCreateActiveCloneOnLimits(m.factory, m.newest, surface, limits));
  EXPECT_EQ(op->GetResult(), nullptr);
  EXPECT_EQ(op->Run(), 0);
  const VekSurface* const part = op->GetResult();
  ASSERT_NE(part, nullptr);
  double box[4];
  // Asks for the maximum limits, not the current ones: the copy itself must end there and not just
  // be limited to a part.
  part->GetMaxLimits().GetExtremities(box[0], box[1], box[2], box[3]);
  const double expected[] = {0.2, 0.35, 0.6, 0.9};
  for (int i = 0; i < 4; ++i) EXPECT_NEAR(box[i], expected[i], 1e-12);
  for (int i = 0; i <= 400; ++i) {
    // Sweeps u in 20 steps again and again while v climbs slowly: i = 30 gives u = 0.4 and v =
    // 0.39125. The products begin with a double, so nothing is cut off by whole-number division.
    const double u = 0.2 + 0.4 * (i % 20) / 20, v = 0.35 + 0.55 * i / 400;
    EXPECT_LT(part->EvalPoint(part->CreateParam(u, v)).DistanceTo(surface->EvalPoint(surface->CreateParam(u, v))),
              1e-9);
  }

  VekPlane* const plane = m.factory->CreatePlane(VekMathPlane());
  const std::unique_ptr<VekActiveCloneOnLimits> whole(
      VekCreateActiveCloneOnLimits(m.factory, m.newest, plane, VekSurLimits(0, 0, 1, 1, plane->GetParamReference())));
  whole->Run();
  ASSERT_NE(whole->GetResult(), nullptr);
  EXPECT_NE(whole->GetResult(), plane);
  // A plane is copied whole: the clone covers all of the limits of the original, although only 0
  // to 1 was asked for. It is still an object of its own.
  EXPECT_TRUE(whole->GetResult()->GetLimits().IsContaining(plane->GetLimits(), 1e-9));
}

TEST(AdjustedParameters, ComeBackInsideFromNearby) {
  TestModel m;
  VekPlane* const plane = m.factory->CreatePlane(VekMathPlane());
  plane->SetLimits(VekSurLimits(0, 0, 10, 20, plane->GetParamReference()));
  // The answer is 1 if the parameter is inside or was brought back. At tolerance 0 a miss of 5e-4
  // is mended, but 8e-4 both ways, about 1.13e-3 in all, is not and comes back unchanged.
  const struct {
    double u, v, tolerance;
    int answer;
    double adjustedU, adjustedV;
  } cases[] = {{3, 4, 0, 1, 3, 4},
               {-5e-4, 4, 0, 1, 0, 4},
               {10 + 8e-4, 20 + 8e-4, 0, 0, 10 + 8e-4, 20 + 8e-4},
               {10 + 8e-4, 20 + 8e-4, 0.01, 1, 10, 20},
               {12, 4, 0, 0, 12, 4}};
  for (const auto& c : cases) {
    VekSurParam param = plane->CreateParam(c.u, c.v), adjusted;
    EXPECT_EQ(AdjustParamInSurface(m.factory, plane, param, adjusted, nullptr, c.tolerance, nullptr), c.answer);
    double u, v;
    adjusted.GetParams(u, v);
    // Equal to the last digit: a mended parameter lies exactly on the limit, and a refused one is
    // not touched.
    EXPECT_EQ(u, c.adjustedU);
    EXPECT_EQ(v, c.adjustedV);
  }
}

// A line that is moved straight across itself keeps its parameters, but for rounding.
TEST(MovedCurves, LinesMovedAcrossThemselves) {
  Model m;
  // The line runs along (25, 15), and 25 * 3 - 15 * 5 = 0, so the shift is square to it. The
  // farther the shift, the more digits the ends lose, and that must not be taken for a change of
  // length.
  for (const double far : {0.1, 1234.5, 123456.7}) {
    const auto op = m.Make(m.line, m.other);
    op->SetTransformation2D(VekMathTransformation2D(VekMath2x2Matrix(), VekMathVector2D(3 * far, -5 * far)));
    op->Run();
    EXPECT_TRUE(op->IsExactImage()) << far;
  }
}
