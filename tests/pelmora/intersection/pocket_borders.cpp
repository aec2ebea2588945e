// Walls of pockets: the normals of a support along a curve, as plane or cylinder where they are one.

#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "Notched.h"
#include "RandomSurfaces.h"
#include "TestModel.h"
#include "VekCylinder.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekTabulatedCylinder.h"
#include "pelmora/factories/ExtensionFactories.h"
#include "pelmora/framework/VekGeoOpeInternError.h"
#include "pelmora/intersection/VekBorderForPocketOffset.h"

namespace {

using Border = std::unique_ptr<VekBorderForPocketOffset>;
const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);

// Lengths are multiplied by s and the angles of the arc are not, so one test body serves several
// sizes if its expected lengths and tolerances are scaled too.
struct Model : TestModel {
  using TestModel::TestModel;
  // The initializer reads factory and s, which belong to the base class and are therefore ready by
  // now. The places expected further down build on the origin (1, 2, 3).
  VekPlane* const plane = factory->CreatePlane(VekMathPlane(VekMathPoint(1 * s, 2 * s, 3 * s), x, y));
  // With s = 1 it runs from (2, 3, 3) to (5, 7, 3), so an upright wall along it has the direction
  // (3, 4, 0).
  VekPCurve* Line() const {
    return factory->CreatePLine(plane->CreateParam(1 * s, 1 * s), plane->CreateParam(4 * s, 5 * s), plane);
  }
  // With s = 1 the centre is (3, 2, 3) in space, and the arc goes from 0.5 to 2 radians.
  VekPCurve* Circle() const { return factory->CreatePCircle(5 * s, plane->CreateParam(2 * s, 0), 0.5, 2, plane); }
  // The operator is made without being run, so that a test can still add candidates or force the
  // general case. The caller has to call Run before asking for results.
  Border Make(const VekPCurve* curve, double offset) const {
    return Border(VekCreateBorderForPocketOffset(factory, newest, curve, nullptr, 0, offset * s, VekSkillUnrun));
  }
};

// Wherever it is asked, the border goes through the curve, and its cross lines stand upright on the support.
void CheckBorder(VekBorderForPocketOffset& border, double negative, double positive, double s) {
  VekCrvLimits limits;
  const VekPCurve* const curve = border.GetPCurve(&limits);
  VekSurface* const surface = border.GetBorderSurface();
  ASSERT_NE(surface, nullptr);
  // The ratios run from one end of the limits to the other, both ends included.
  for (const double ratio : {0., 0.2, 0.51, 0.8, 1.}) {
    SCOPED_TRACE(ratio);
    VekCrvParam at;
    at.SetParam(ratio, limits);
    VekSurParam onBorder, onSupport;
    // A failed ASSERT leaves this helper only; the test that called it goes on.
    ASSERT_EQ(border.GetSurParamFromCrvParam(at, onBorder), 1);
    const VekMathPoint point = curve->EvalPoint(at);
    EXPECT_LE(surface->EvalPoint(onBorder).DistanceTo(point), 1e-3 * s);
    VekMathVector normal;
    // The normal comes from the support itself, at the curve's own parameters, so it does not
    // depend on what the border has computed.
    curve->GetSurParam(at, onSupport);
    curve->GetSurface()->EvalNormal(onSupport, normal);
    const VekPLine* const across = border.CreateTransversePLine(at);
    ASSERT_NE(across, nullptr);
    // The line starts at the lower end and stops at the upper one, whichever side the wall is on:
    // for an offset of -5 it starts 5 below the curve and ends on it, for 5 it starts on the
    // curve.
    EXPECT_LE(across->EvalPoint(across->GetStartLimit()).DistanceTo(point + normal * (negative * s)), 2e-3 * s);
    EXPECT_LE(across->EvalPoint(across->GetEndLimit()).DistanceTo(point + normal * (positive * s)), 2e-3 * s);
  }
  VekSurLimits onBorder;
  border.GetCurveLimitsOnBorder(onBorder);
  EXPECT_FALSE(onBorder.IsEmpty());
  EXPECT_NE(border.GetOrientation(), 0);
}

}  // namespace

TEST(PocketBorders, SimpleOnes) {
  for (const double s : {1., 100.}) {
    const Model m(s);
    const struct {
      const char* name;
      VekPCurve* curve;
      unsigned type;
    } cases[] = {{"plane", m.Line(), VekPlaneType}, {"cylinder", m.Circle(), VekCylinderType}};
    for (const auto& c : cases) {
      SCOPED_TRACE(testing::Message() << c.name << " at " << s);
      // A negative offset here and a positive one below cover both sides of the support.
      const Border border = m.Make(c.curve, -5);
      ASSERT_EQ(border->Run(), 1);
      EXPECT_TRUE(border->GetBorderSurface()->IsATypeOf(c.type));
      // The plane and the cylinder come without a mapping of parameters; the general surface below
      // has one.
      EXPECT_EQ(border->GetParamMapping(), nullptr);
      CheckBorder(*border, -5, 0, s);
      // The same as normals along the curve.
      const Border general = m.Make(c.curve, 5);
      // This must come before Run, which otherwise finds the plane or cylinder again.
      general->SetGeneralCase(2);
      ASSERT_EQ(general->Run(), 1);
      EXPECT_FALSE(general->GetBorderSurface()->IsATypeOf(c.type));
      // The caller owns the mapping, so the temporary pointer both tests and deletes it.
      EXPECT_TRUE(std::unique_ptr<VekMathSetOfPointsND>(general->GetParamMapping()));
      CheckBorder(*general, 0, 5, s);
      // On the general surface V is the height over the support, as a length.
      EXPECT_EQ(general->GetBorderSurface()->GetLimits().GetHigh().GetParamV(), 5 * s);
    }
  }
}

TEST(PocketBorders, ThereMayBeOneAlready) {
  const Model m;
  // Parallel to the right wall but 0.06 away from it: 0.1 along y, times 3/5 for the slant.
  VekSurface* const beside = m.factory->CreatePlane(VekMathPlane(VekMathPoint(2, 3.1, 3), {3, 4, 0}, z));
  VekSurface* const wall = m.factory->CreatePlane(VekMathPlane(VekMathPoint(2, 3, 7), {3, 4, 0}, z));
  const Border plane = m.Make(m.Line(), 1);
  // The wrong plane comes first, so taking the first candidate of the right type would fail.
  plane->AddCandidateSurface(beside), plane->AddCandidateSurface(wall);
  plane->Run();
  EXPECT_EQ(plane->GetBorderSurface(), wall);
  CheckBorder(*plane, 0, 1, 1);

  // Its angles count from elsewhere, and backwards; they are widened to hold the arc.
  VekCylinder* const part = m.factory->CreateCylinder(VekMathAxis(VekMathPoint(3, 2, 3), y, x, -1 * z), 5, -9, 9, 0, 1);
  const Border cylinder = m.Make(m.Circle(), 1);
  cylinder->AddCandidateSurface(part);
  cylinder->Run();
  EXPECT_EQ(cylinder->GetBorderSurface(), part);
  CheckBorder(*cylinder, 0, 1, 1);
  double angles[2];
  part->GetAngles(angles[0], angles[1]);
  // The cylinder counts from y towards x, so an angle a of the circle is pi/2 - a here. The arc
  // from 0.5 to 2 becomes -0.43 to 1.07, which sticks out of the old range of 0 to 1 at both ends.
  EXPECT_NEAR(angles[0], std::acos(0.) - 2, 1e-9);
  EXPECT_NEAR(angles[1], std::acos(0.) - 0.5, 1e-9);
}

// Also lines of constant u or v, which some supports have plane walls along and others not.
TEST(PocketBorders, AlongLinesOfAnySurface) {
  size_t planes = 0, others = 0;
  for (const std::string& kind : RandomSurfaces::Kinds())
    for (unsigned seed = 0; seed < 2; ++seed) {
      SCOPED_TRACE(kind + " " + std::to_string(seed));
      const Model m;
      RandomSurfaces random(m.factory, seed);
      VekSurface* const surface = random.Make(kind);
      VekSurParam ends[2];
      // The first parameter stays at 0.4 of its range while the second goes from 0.3 to 0.6, which
      // makes a line of constant u.
      ends[0].SetParam(0.4, 0.3, surface->GetLimits()), ends[1].SetParam(0.4, 0.6, surface->GetLimits());
      const Border border = m.Make(m.factory->CreatePLine(ends[0], ends[1], surface), 0.1);
      ASSERT_EQ(border->Run(), 1);
      CheckBorder(*border, 0, 0.1, 1);
      ++(border->GetBorderSurface()->IsATypeOf(VekPlaneType) ? planes : others);
    }
  // Without these counts the test could pass though one of the two sorts of wall never came up.
  EXPECT_GT(planes, 5);
  EXPECT_GT(others, 5);
}

// The wall round a tube is a plane, and the curve on it a whole circle.
TEST(PocketBorders, RoundATube) {
  const Model m;
  VekSurface* const tube = m.factory->CreateCylinder(VekMathAxis(), 10, -5, 5, 0, Vek2PI);
  // U on a cylinder is an arc length, so a whole turn ends at 10 * 2 pi.
  const Border border =
      m.Make(m.factory->CreatePLine(tube->CreateParam(0, 2), tube->CreateParam(10 * Vek2PI, 2), tube), 1);
  ASSERT_EQ(border->Run(), 1);
  VekSurLimits circle;
  border->GetCurveLimitsOnBorder(circle);
  // The limits must hold the whole circle, 20 across both ways. Its two ends coincide, so a box
  // round these alone would have no size.
  EXPECT_NEAR(circle.GetHigh().GetParamU() - circle.GetLow().GetParamU(), 20, 1e-9);
  EXPECT_NEAR(circle.GetHigh().GetParamV() - circle.GetLow().GetParamV(), 20, 1e-9);
}

// Across an extruded profile with a notch in a short arc.
TEST(PocketBorders, FollowANotch) {
  const Model m;
  VekCurve* const profile = Notched{.isSmooth = true}.MakeLine(m.factory);
  VekSurface* const sheet =
      m.factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(z), 0, 9);
  const Border border =
      m.Make(m.factory->CreatePLine(sheet->CreateParam(0, 5), sheet->CreateParam(100, 5), sheet), 0.1);
  ASSERT_EQ(border->Run(), 1);
  // Small steps are needed here: the ratios of CheckBorder would fall at 0, 20, 51, 80 and 100 and
  // miss this stretch.
  for (double t = 43; t < 44.1; t += 0.05) {
    const VekPCurve* const curve = border->GetPCurve(nullptr);
    VekSurParam on;
    ASSERT_EQ(border->GetSurParamFromCrvParam(curve->CreateParam(t), on), 1);
    EXPECT_LE(border->GetBorderSurface()->EvalPoint(on).DistanceTo(curve->EvalPoint(curve->CreateParam(t))), 1e-3);
  }
}

TEST(PocketBorders, UprightAndOfSomeHeightOnly) {
  const Model m;
  VekPCurve* const line = m.Line();
  // Counted before the calls that fail, to show below that they leave no new objects in the
  // factory.
  const int objects = m.factory->GetNumberOfObjects();
  // A height of 0 is refused with an exception, and so is the 0.1 in the next call where the other
  // tests pass 0. A missing curve just gives a null pointer.
  EXPECT_THROW(VekCreateBorderForPocketOffset(m.factory, m.newest, line, nullptr, 0, 0, VekSkillRunNow),
               VekGeoOpeInternError::ThrowSmartPtr);
  EXPECT_THROW(CreateBorderForPocketOffset(m.factory, line, nullptr, 0.1, 1, VekSkillRunNow),
               VekGeoOpeInternError::ThrowSmartPtr);
  EXPECT_EQ(VekCreateBorderForPocketOffset(m.factory, m.newest, nullptr, nullptr, 0, 1, VekSkillRunNow), nullptr);
  EXPECT_EQ(m.factory->GetNumberOfObjects(), objects);
}
