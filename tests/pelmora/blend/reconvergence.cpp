// Where two fillets touch a support that they have in common at one place.
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "BlendModel.h"
#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "VekCylinder.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekNurbsSurface.h"
#include "VekSplineLaw.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConnectSphereReconverge.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/blend/VekVariableFilletTool.h"
#include "pelmora/factories/BlendFactories.h"

namespace {

// Make passes this as the last constructor argument, where TurnedFilletsMeetAtTheSamePlace passes
// 0 to search from its starts only.
constexpr uchar kExhaustive = 1;

// The corner of a room of size s, whose floor z = 0 is between the walls x = 0 and y = 0.
struct Corner : BlendModel {
  using BlendModel::BlendModel;
  // The normal is towardsU cross towardsV, so the order of the two points decides which side of
  // the wall the balls lie on. Swapping them would turn the support over.
  VekSurface* Wall(const VekMathPoint& towardsU, const VekMathPoint& towardsV) {
    return Plane(VekMathPoint(0, 0, 0), towardsU, towardsV, 0, 0, 10 * s, 10 * s);
  }
  // The axes follow each other in a cycle: y cross z gives +x here, x cross y gives +z for the
  // floor, and z cross x gives +y for the other wall. All three normals thus point into the room,
  // which is why Make can pass 1 for each support.
  VekSurface* const wallX = Wall(VekMathPoint(0, 1, 0), VekMathPoint(0, 0, 1));
  VekSurface* const floor = Wall(VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0));
  VekSurface* const wallY = Wall(VekMathPoint(0, 0, 1), VekMathPoint(1, 0, 0));

  // The result keeps pointers to the tools, so both must outlive its last Run. A template lets
  // constant and variable tools share the same set-up.
  template <class Tool>
  VekConnectSphereReconverge Make(VekSurface* middle, Tool& tool1, Tool& tool2) {
    // All supports get the same lopsided start, which is none of the expected contacts, so a Run
    // that merely returned its input would fail.
    const auto at = [&](const VekSurface* surface) {
      VekSurParam param;
      param.SetParam(0.7, 0.4, surface->GetLimits());
      return param;
    };
    return VekConnectSphereReconverge(factory, newest, wallX, 1, wallX->GetLimits(), at(wallX), &tool1, middle, 1, 1,
                                      middle->GetLimits(), at(middle), wallY, 1, wallY->GetLimits(), at(wallY), &tool2,
                                      kExhaustive);
  }
};

// Compares points in space, not parameters, so the expected values do not depend on how a support
// is parametrised.
void ExpectAt(const VekSurface* surface, const VekSurParam& param, const VekMathPoint& expected) {
  EXPECT_LT(surface->EvalPoint(param).DistanceTo(expected), surface->GetToleranceObject().Epsg());
}

}  // namespace

TEST(SphereReconvergence, FilletsInACornerMeetWhereBothRadiiReach) {
  for (const double s : {1e-2, 1., 100.})
    for (const double r2 : {1., 3.}) {
      // Lengths grow with s, and so do their tolerances below, while the components of unit
      // normals keep a fixed 1e-9.
      Corner model(s);
      VekConstantFilletTool tool1(model.newest, s), tool2(model.newest, r2 * s);
      VekConnectSphereReconverge op = model.Make(model.floor, tool1, tool2);
      ASSERT_EQ(op.Run(), 0);
      VekSurParam on[3];
      VekMathPlane planes[3];
      EXPECT_EQ(op.GetPoints(on[0], on[1], on[2]), VekConnectSphereReconverge::kFound);
      // The first ball has its centre at x = z = s, the second at y = z = r2 * s. A common contact
      // on the floor must therefore be (s, r2 * s, 0). For s = 1 and r2 = 3 that is (1, 3, 0),
      // with wall contacts (0, 3, 1) and (1, 0, 3).
      ExpectAt(model.wallX, on[0], VekMathPoint(0, r2 * s, s));
      ExpectAt(model.floor, on[1], VekMathPoint(s, r2 * s, 0));
      ExpectAt(model.wallY, on[2], VekMathPoint(s, 0, r2 * s));
      op.GetMathPlanes(planes[0], planes[1], planes[2]);
      // The first two planes are the cross-sections of the fillets, each square to the edge its
      // fillet follows: the first lies at y = r2 * s.
      EXPECT_NEAR(std::fabs(planes[0].GetNormal().GetY()), 1, 1e-9);
      EXPECT_NEAR(planes[0].DistanceTo(VekMathPoint(0, r2 * s, 0)), 0, 1e-9 * s);
      EXPECT_NEAR(std::fabs(planes[1].GetNormal().GetX()), 1, 1e-9);
      // One ball: the plane of its three contacts' centre, wall and wall. Two balls: left as it was.
      EXPECT_NEAR(std::fabs(planes[2].GetNormal().GetZ()), 1, 1e-9);
      // With equal radii the centre (s, s, s) and both wall contacts have z = s. With r2 = 3 the
      // plane keeps its initial origin at z = 0.
      EXPECT_NEAR(planes[2].GetOrigin().GetZ(), r2 == 1 ? s : 0, 1e-9 * s);
    }
}

TEST(SphereReconvergence, VariableRadiiAreThoseOfTheSectionThere) {
  Corner model;
  // Radii 1 + y / 10 along the wall x = 0, and 2 + x / 5 along y = 0.
  VekCurve* const spine1 = model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(0, 10, 0));
  VekCurve* const spine2 = model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(10, 0, 0));
  // The mapping takes a spine parameter from 0 to 10 into the range 0 to 1 of the radius laws. At
  // y = 5 it gives 0.5, and radius1 gives 1.5 there.
  VekLaw *const radius1 = model.factory->CreateLinearLaw(0, 1, 1, 2),
                *const radius2 = model.factory->CreateLinearLaw(0, 2, 1, 4),
                *const mapping = model.factory->CreateLinearLaw(0, 0, 10, 1);
  VekVariableFilletTool tool1(model.newest, spine1, radius1, mapping), tool2(model.newest, spine2, radius2, mapping);
  VekConnectSphereReconverge op = model.Make(model.floor, tool1, tool2);
  ASSERT_EQ(op.Run(), 0);
  VekSurParam on[3];
  op.GetPoints(on[0], on[1], on[2]);
  // The contact needs x = 1 + y / 10 and y = 2 + x / 5 at once. Inserting the second into the
  // first gives 0.98 * x = 1.2, so x is about 1.224 and y about 2.245.
  const double x = 1.2 / 0.98, y = 2 + 0.2 * x;
  ExpectAt(model.floor, on[1], VekMathPoint(x, y, 0));
  ExpectAt(model.wallX, on[0], VekMathPoint(0, y, x));

  // One G1 tool is enough to rule out a meeting, although tool1 and the geometry stay as they
  // were. Run then returns 1 and the diagnostic is kNone.
  tool2.SetContinuityMode(VekVariableFilletTool::G1);
  VekConnectSphereReconverge none = model.Make(model.floor, tool1, tool2);
  EXPECT_EQ(none.Run(), 1);
  EXPECT_EQ(none.GetDiagnostic(), VekConnectSphereReconverge::kNone);
}

// Beside a pillar a ball fits on the left and on the right. From the middle no step leads to either.
TEST(SphereReconvergence, AllMeetingsAreLookedForWhereNoStepLeads) {
  Corner model;
  VekSurface* const pillar = model.factory->CreateCylinder(VekMathAxis(), 3, 0, 5, 0, 2 * VekPI);
  // The corner's own floor and walls start at 0 and would cut off the meeting on the left, so this
  // test builds planes that reach to -10.
  VekSurface* const floor =
      model.Plane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0), -10, -10, 10, 10);
  VekSurface* const wall =
      model.Plane(VekMathPoint(0, -1, 0), VekMathPoint(0, -1, 1), VekMathPoint(1, -1, 0), 0, -10, 10, 10);
  VekConstantFilletTool tool(model.newest, 1);
  for (const bool isExhaustive : {false, true}) {
    // The starts all lie at x = 0, halfway between the two solutions, so nothing in them favours a
    // side.
    const std::unique_ptr<VekConnectSphereReconverge> op(CreateVekConnectSphereReconverge(
        model.factory, model.newest, pillar, 1, pillar->GetLimits(), pillar->CreateParam(1.5 * VekPI, 1), floor, 1,
        floor->GetLimits(), floor->CreateParam(0, 4), wall, 1, wall->GetLimits(), wall->CreateParam(1, 0), &tool));
    op->SetSolverMode(isExhaustive);
    ASSERT_EQ(op->Run(), isExhaustive ? 0 : 1);
    if (!isExhaustive) continue;
    VekSurParam on[3];
    op->GetPoints(on[0], on[1], on[2]);
    const VekMathPoint contact = floor->EvalPoint(on[1]);
    // A ball of radius 1 outside the pillar of radius 3 has its centre 4 from the axis, and the
    // wall at y = -1 puts that centre at y = 0. Hence x is 4 or -4, and either is accepted.
    EXPECT_NEAR(std::fabs(contact.GetX()), 4, 1e-6);
    EXPECT_NEAR(contact.GetY(), 0, 1e-6);
  }
}

// A hilly floor that ends before the place where the fillets meet.
TEST(SphereReconvergence, SupportsAreExtendedToTheMeeting) {
  for (const double parameters : {1., 4.})  // knots from 0 to 1, and as long as the floor
    for (const bool mustStay : {false, true}) {
      Corner model;
      const auto hill = [](double u, double v) { return VekMathPoint(4 * u, 4 * v, 0.1 * std::sin(u) * std::cos(v)); };
      VekSurface* const floor = MakeSplineSurface(model.factory, hill, parameters, parameters);
      // Read before any Run, because extending changes the floor itself. For the same reason each
      // round builds a new model and floor.
      const double reach = floor->GetMaxLimits().GetHigh().GetParamU();
      // The floor ends at x = 4, but a ball of radius 4.5 against the wall x = 0 touches it near x
      // = 4.5.
      VekConstantFilletTool tool1(model.newest, 4.5), tool2(model.newest, 2);
      VekConnectSphereReconverge op = model.Make(floor, tool1, tool2);
      EXPECT_EQ(op.Run(), 1);  // outside the limits
      // The flags are in the order of the supports, so the middle one is the floor; 1 forbids
      // extending it.
      const short flags[3] = {0, mustStay, 0};
      op.SetExtrapolationMode(flags);
      EXPECT_EQ(op.Run(), mustStay ? 1 : 0);
      EXPECT_EQ(floor->GetMaxLimits().GetHigh().GetParamU() > reach, !mustStay);
      if (mustStay) continue;
      VekSurParam on[3];
      op.GetPoints(on[0], on[1], on[2]);
      EXPECT_TRUE(floor->GetMaxLimits().IsContaining(on[1]));
      VekMathVector normal;
      floor->EvalNormal(on[1], normal);
      const VekMathPoint contact = floor->EvalPoint(on[1]);
      // Stepping from the shared contact along the normal by each radius gives that ball's centre,
      // which must be as far from its own wall. This holds on a sloping floor, where the contact
      // itself is not exactly at (4.5, 2).
      EXPECT_NEAR((contact + normal * 4.5).GetX(), 4.5, 1e-6);
      EXPECT_NEAR((contact + normal * 2).GetY(), 2, 1e-6);
    }
}

// Between hilly walls, from places far away.
TEST(SphereReconvergence, TurnedFilletsMeetAtTheSamePlace) {
  Corner model;
  VekSurface* walls[2][3];
  for (const bool isTurned : {false, true})
    for (int i = 0; i < 3; ++i)
      walls[isTurned][i] = MakeSplineSurface(
          model.factory,
          [&](double u, double v) {
            // Wall i lies near the plane where coordinate i is 0, with waves of up to 0.7 and a
            // slope that reaches -2 at u = 1.
            double x[3];
            x[i] = 0.7 * std::sin(9 * u) * std::cos(7 * v + i) - 2 * u, x[(i + 1) % 3] = 10 * u,
            x[(i + 2) % 3] = 10 * v;
            // A rigid turn about z, as 0.6 and 0.8 are a cosine and sine. It keeps distances, so
            // the same parameters must solve both cases.
            return isTurned ? VekMathPoint(0.6 * x[0] - 0.8 * x[1], 0.8 * x[0] + 0.6 * x[1], x[2]) : VekMathPoint(x);
          },
          10, 10, 12, 12);
  VekConstantFilletTool tool1(model.newest, 2), tool2(model.newest, 3);
  std::mt19937 random(1);
  for (int round = 0; round < 10; ++round) {
    VekSurParam starts[3], found[2][3];
    // The limits of one wall serve for all, since every wall is built with the same parameter
    // lengths. The starts fall on a grid of tenths.
    for (VekSurParam& start : starts)
      start.SetParam(random() % 11 / 10., random() % 11 / 10., walls[0][0]->GetLimits());
    int status[2];
    for (const int k : {0, 1}) {
      const auto& [first, middle, last] = walls[k];
      VekConnectSphereReconverge op(model.factory, model.newest, first, 1, first->GetLimits(), starts[0], &tool1,
                                    middle, 1, 1, middle->GetLimits(), starts[1], last, 1, last->GetLimits(), starts[2],
                                    &tool2, 0);
      status[k] = op.Run();
      op.GetPoints(found[k][0], found[k][1], found[k][2]);
    }
    // A round may find nothing, but then both cases must fail alike, and the parameters are not
    // compared.
    ASSERT_EQ(status[0], status[1]) << round;
    for (int i = 0; i < 3 && status[0] == 0; ++i)
      EXPECT_NEAR(found[0][i].GetParamU(), found[1][i].GetParamU(), 1e-6) << round;
  }
}

TEST(SphereReconvergence, IsReplayed) {
  Corner model;
  VekCurve* const spine = model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(0, 10, 0));
  VekLaw *const mapping = model.factory->CreateLinearLaw(0, 0, 10, 1), *const radius =
                                                                           model.factory->CreateLinearLaw(0, 1, 1, 2);
  CheckReplay("VekConnectSphereReconverge", [&](bool isFirst) {
    VekConstantFilletTool tool1(model.newest, 1), tool2(model.newest, isFirst ? 2 : 3);
    model.Make(model.floor, tool1, tool2).Run();
  });
  CheckReplay("VekConnectSphereReconverge", [&](bool isFirst) {
    // Passing the mapping as the radius law changes only the law: at y = 5 the radius is 0.05
    // instead of 1.5.
    VekVariableFilletTool tool(model.newest, spine, isFirst ? radius : mapping, mapping);
    model.Make(model.floor, tool, tool).Run();
  });
}
