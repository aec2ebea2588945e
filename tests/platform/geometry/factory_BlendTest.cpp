// Blends of the factory: what the surface is, which way it faces, and what it remembers of its making.
#include <gtest/gtest.h>

#include <cmath>
#include <new>

#include "SplineSurface.h"
#include "VekChamferSurface.h"
#include "VekFilletDescription.h"
#include "VekFilletSurface.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekLaw.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsSurface.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "curves_allocations.h"

namespace {

// Fillets and chamfers are built from tabulated rows between two planes at right angles, then
// checked for shape, facing, clean-up after a failed allocation, and the kind of description they
// keep. The fixture supplies a container, two supports, a contact line on each, and rows with
// their derivatives; the tests hand these to the protected factory together with the column where
// each group starts. The rows and contact lines describe the same ball, so a change to the radius
// or to the range 0 to 5 has to reach both.
constexpr double kRadius = 2;

// A ball that rolls along the y axis in the corner of the planes z = 0 and x = 0. Rows: a column that is not asked for,
// contact on z = 0, contact on x = 0, centre, opening angle.
struct FactoryBlends : testing::Test {
  // Members are initialised in the order of declaration: the planes need the container, and the
  // contact lines need the planes.
  VekGeoFactory* const factory = VekCreateOzmContainer();
  VekGeoFactoryProtected* const inner = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory);
  VekPlane* const floor = factory->CreatePlane(VekMathPlane());
  // This plane's parameters are (y, z) and its normal is y cross z, so +x; a contact at (0, t, 2)
  // therefore has the parameters (t, 2), where the floor's contact (2, t, 0) has (2, t).
  VekPlane* const wall =
      factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)));
  VekPLine* const onFloor = factory->CreatePLine(floor->CreateParam(kRadius, 0), floor->CreateParam(kRadius, 5), floor);
  VekPLine* const onWall = factory->CreatePLine(wall->CreateParam(0, kRadius), wall->CreateParam(5, kRadius), wall);
  VekMathSetOfPointsND params{1}, values{11}, d1{11}, d2{11};

  FactoryBlends() {
    for (const double t : {0.0, 2.5, 5.0}) {
      const double r = kRadius;
      // For t = 2.5 the row is 7, then (2, 2.5, 0) from column 1, (0, 2.5, 2) from column 4, (2,
      // 2.5, 2) from column 7, and the angle in column 10. The three points move with t along y,
      // so the first derivative is 1 in columns 2, 5 and 8; the second derivatives are zero.
      const double row[] = {7, r, t, 0, 0, t, r, r, t, r, VekPIBY2}, first[] = {0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0},
                   second[11] = {};
      params.AddPoint(&t), values.AddPoint(row), d1.AddPoint(first), d2.AddPoint(second);
    }
  }
  ~FactoryBlends() override { VekCloseOzmContainer(factory); }
};

}  // namespace

TEST_F(FactoryBlends, LieOnTheBallAndFaceAsTheirSupportsDo) {
  for (const int o1 : {1, -1})
    for (const int o2 : {1, -1}) {
      int orientation = 0;
      // 1, 4, 7 and 10 are the first columns of the two contacts, the centre and the angle. The
      // call writes its answer about the facing into orientation.
      VekFilletSurface* const fillet = inner->CreateFilletSurface(params, values, d1, d2, 1, 4, 7, 10, 1, kRadius,
                                                                  floor, wall, o1, o2, onFloor, onWall, orientation);
      ASSERT_NE(fillet, nullptr);
      const VekSurLimits limits = fillet->GetLimits();
      for (int i = 0; i <= 4; ++i) {
        VekSurParam param;
        // The five places run across the patch from one corner to the opposite one, so both
        // parameters change together.
        param.SetParam(i / 4.0, 1 - i / 4.0, limits);
        const VekMathPoint p = fillet->EvalPoint(param);
        // The ball's axis is the line x = 2, z = 2. Distance from it alone would also accept the
        // far side of the ball; the next check keeps the points on the quarter towards the corner.
        EXPECT_NEAR(std::hypot(p[0] - kRadius, p[2] - kRadius), kRadius, 1e-12);
        EXPECT_LE(std::max(p[0], p[2]), kRadius + 1e-12);
      }
      VekSurParam contact;
      VekMathVector normal;
      ASSERT_NE(fillet->InvertPoint(VekMathPoint(kRadius, 2.5, 0), contact), 0);
      fillet->EvalNormal(contact, normal);
      // The floor's normal is +z, so the normal times orientation must point along o1 there: with
      // o1 = -1 and a normal of +z, orientation has to be -1.
      EXPECT_NEAR(normal[2] * orientation * o1, 1, 1e-12);
      int asGiven = 0;
      // Index 1 is the second support, the wall, and its orientation comes back through the
      // argument; index 0 below is the first contact.
      EXPECT_EQ(fillet->GetSupport(1, asGiven), wall);
      EXPECT_EQ(asGiven, o2);
      EXPECT_EQ(fillet->GetContact(0), onFloor);
    }
}

#ifndef PELMORA_SANITIZED
TEST_F(FactoryBlends, AreNotLeftBehindWithoutMemory) {
  VekSurface* const sheet = MakeSplineSurface(
      factory, [](double u, double v) { return VekMathPoint(10 * u, 10 * v, 0); }, 10, 10);
  // Counted after the sheet exists, so that a refused creation must come back to exactly this
  // number.
  const int before = factory->GetNumberOfObjects();
  VekFilletSurface* fillet = nullptr;
  long refused = 0;
  // Each round raises the number given to FailAllocations by one, until a creation gets through. A
  // creation that throws leaves fillet null, and so does one that returns null, so both lead to
  // another round.
  for (;; ++refused) {
    int orientation;
    FailAllocations(true, refused);
    try {
      fillet = inner->CreateFilletSurface(params, values, d1, d2, 1, 4, 7, 10, 1, kRadius, sheet, wall, 1, 1, onFloor,
                                          onWall, orientation);
    } catch (const std::bad_alloc&) {
    }
    // Switched off before the assertion, which may itself need memory for its message.
    FailAllocations(false);
    if (fillet) break;
    ASSERT_EQ(factory->GetNumberOfObjects(), before) << refused;
  }
  // Without this a loop that succeeded at once would pass and prove nothing.
  EXPECT_GT(refused, 5);
}
#endif

TEST_F(FactoryBlends, RememberHowTheyWereMade) {
  VekLine* const spine = factory->CreateLine(VekMathPoint(), VekMathPoint(0, 5, 0));
  VekLaw *const radius = factory->CreateConstantLaw(0, 5, kRadius), *const mapping =
                                                                        factory->CreateLinearLaw(0, 0, 5, 5);
  int o = 1;
  const int before = factory->GetNumberOfObjects();
  // The list is built from top to bottom, each creation overwriting o. The entry of kind 9 is
  // given -1 as its radius and must still report 2, the distance from centre to contact in the
  // rows.
  const std::pair<int, VekFilletSurface*> made[] = {
      {1, inner->CreateFilletSurface(params, values, d1, d2, 1, 4, 7, 10, 1, kRadius, floor, wall, 1, 1, onFloor,
                                     onWall, o)},
      {9,
       inner->CreateFilletSurface(params, values, d1, d2, 1, 4, 7, 10, 1, -1.0, floor, wall, 1, 1, onFloor, onWall, o)},
      {0, inner->CreateFilletSurface(params, values, d1, d2, 1, 4, 7, 10, 1, spine, radius, mapping, floor, wall, 1, 1,
                                     onFloor, onWall, o)},
      {6, inner->CreateFilletSurface(params, values, d1, d2, 1, 4, 7, 10, 1, spine, radius, mapping, floor, wall, 1, 1,
                                     onFloor, onWall, o, 1)},
      {7, inner->CreateChordalFilletSurface(params, values, d1, d2, 1, 4, 7, 10, 1, 2 * kRadius, floor, wall, 1, 1,
                                            onFloor, onWall, o)},
      {8, inner->CreateChordalFilletSurface(params, values, d1, d2, 1, 4, 7, 10, 1, spine, radius, mapping, floor, wall,
                                            1, 1, onFloor, onWall, o)},
      {4, inner->CreateSweepCircleSurface(params, values, d1, d2, 1, 4, 7, 10, 1, 0.0, spine, floor, wall, 1, 1,
                                          onFloor, onWall, o)},
      {3, inner->CreateSweepCircleSurface(params, values, d1, d2, 1, 4, 7, 10, 1, spine, spine, radius, mapping, floor,
                                          wall, 1, 1, onFloor, onWall, o)},
  };
  for (const auto& [kind, fillet] : made) {
    ASSERT_NE(fillet, nullptr) << kind;
    EXPECT_EQ(fillet->GetDescription()->GetKind(), kind);
    EXPECT_NEAR(fillet->GetRadius(fillet->GetLimits().GetLow()), kRadius, 1e-12) << kind;
  }
  VekChamferSurface* const chamfer = inner->CreateChamferSurface(params, values, d1, d2, 1, 4, 0, 3, kRadius, kRadius,
                                                                 floor, wall, 1, 1, onFloor, onWall);
  // The chamfer is sqrt(8) = 2.83 wide, from (2, y, 0) to (0, y, 2). Its second parameter is a
  // length, so 2 / sqrt(2) = 1.41 is halfway across, at (1, 2.5, 1).
  const VekMathPoint middle = chamfer->EvalPoint(chamfer->CreateParam(2.5, kRadius / VekSQRT2));
  EXPECT_LT(middle.DistanceTo(VekMathPoint(kRadius / 2, 2.5, kRadius / 2)), 1e-12);

  // Blends keep what they stand on, and leave nothing when they go.
  factory->Remove(spine), factory->Remove(radius), factory->Remove(mapping);
  for (const auto& [kind, fillet] : made) factory->Remove(fillet, 1);
  factory->Remove(chamfer, 1);
  // The spine and the two laws were already there when before was taken, hence three fewer at the
  // end.
  EXPECT_EQ(factory->GetNumberOfObjects(), before - 3);
  EXPECT_EQ(VekOzmValidObject(spine), 2);
}
