// What callers of an older level get from the solvers for a point and a surface: for each rule that changed, a case
// that tells the levels apart.
#include <gtest/gtest.h>

#include <cmath>
#include <cstdio>
#include <memory>

#include "RunElsewhere.h"
#include "TestModel.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekKnotVector.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekOzmVersionLevels.h"
#include "VekRevolutionSurface.h"
#include "VekSoftwareConfiguration.h"
#include "VekSphere.h"
#include "VekTorus.h"
#include "pelmora/distance/VekPtSur.h"
#include "pelmora/factories/DistanceFactories.h"

namespace {

// Runs the solvers for a point and a surface at two neighbouring software levels and compares
// short texts that sum up what they found. Model::Tell makes a solver for one point and one
// surface, sets its options, runs it and turns its points, curves and interior flag into such a
// text. The table of the first test gives the level at which a rule changed, and its loop sets the
// shared configuration to the level just below, then to that level itself. The last two tests get
// the older answer for a sphere through two settings, by running a disabled test elsewhere.
enum Option { kBest = 1, kInterior = 2, kFeet = 4 };

struct Model : TestModel {
  // The distances in their order, each with L or H at the low or high end of u and the side as a sign.
  std::string Tell(const VekSurface* surface, const VekMathPoint& point, int options, double bound) const {
    // A new solver in each call starts under the level that the caller has just set and carries
    // nothing over from the call before.
    const std::unique_ptr<VekPtSur> op(VekCreatePtSur(factory, newest, point, surface, 3, 0));
    op->BestSolution = options & kBest, op->InteriorSol = options & kInterior, op->ProjMode = options & kFeet;
    // A bound of 0 in the table means that the solver is left without one.
    if (bound > 0) op->SetMaxDistanceBound(bound);
    op->Run();
    std::string told;
    const VekSurLimits limits = surface->GetLimits();
    while (op->NextPoint()) {
      const double u = op->GetSurParam().GetParamU();
      char text[32];
      // The comparison with the limits is exact: a place gets its letter only if the solver
      // returns the limit itself, not a parameter a rounding error away from it.
      std::snprintf(text, sizeof text, "%.3g%s%s ", op->GetDistance(), u == limits.GetLow().GetParamU() ? "L" : "",
                    u == limits.GetHigh().GetParamU() ? "H" : "");
      told += text;
      // The text ends with a space, so inserting before its last character puts the sign beside
      // the number: "2 " becomes "2+ ". A signature of 0 leaves no mark.
      if (op->GetSignature() != 0) told.insert(told.size() - 1, op->GetSignature() > 0 ? "+" : "-");
    }
    op->BeginningCurve();
    while (op->NextCurve()) {
      // The deleter does nothing, so the curve stays alive in the factory after this pointer is
      // gone.
      const std::unique_ptr<VekCurve, void (*)(VekCurve*)> curve(op->GetCurve(), [](VekCurve*) {});
      told += curve->IsATypeOf(VekLine::kType) ? "line " : "circle ";
    }
    return told + (op->IsAnInteriorSolution() ? "inside" : "");
  }
};

}  // namespace

TEST(PointSurfaceLevels, KeepTheirRules) {
  Model model;
  VekGeoFactory& f = *model.factory;
  const VekMathAxis axis;
  const VekSurface* sphere = f.CreateSphere(axis, 5);
  // The opening of 4 radians leaves a gap centred on the negative x axis. Seen from (-8, 0, 0)
  // both borders are equally far: sqrt(64 + 25 + 80 cos 2) = 7.46.
  const VekSurface* openSphere = f.CreateSphere(axis, 5, -2, 2);
  // It begins 0.2 above the equator. For (0, -1, -4), which is 4.12 from the centre, the near foot
  // is below that border, while the far one, at 5 + 4.12 = 9.12, is on the dome.
  const VekSurface* dome = f.CreateSphere(axis, 5, 0, Vek2PI, 0.2, VekPIBY2);
  const VekSurface* cylinder = f.CreateCylinder(axis, 5, -10, 10, 0, Vek2PI);
  const VekSurface* openCylinder = f.CreateCylinder(axis, 5, -10, 10, -2, 2);
  // At 45 degrees the radius of 4 shrinks to 0 over a slant length of 4 sqrt(2), while z falls by
  // 4. From 0.0008 above the apex the wall is 0.0008 / sqrt(2) = 0.000566 away, less than the apex
  // itself.
  const VekSurface* cone = f.CreateCone(axis, 4, VekPI / 4, 0, Vek2PI, -4 * std::sqrt(2.), 20);  // the apex at z = -4
  // At the low end of u the outermost place is (10 + 3, 0, 0). The point in the table lies 5e-4
  // beside it, just off the part that is turned.
  const VekSurface* torus = f.CreateTorus(axis, 10, 0, 2, 3, 0, Vek2PI);
  const auto turn = [&](VekCurve* profile) {
    return f.CreateRevolutionSurface(profile, profile->GetLimits(), VekMathOIJK, 0, 2);
  };
  // The profile starts on the axis, so the surface has its tip at the origin, 5 away from (0, 0,
  // -5).
  const VekSurface* tip = turn(f.CreateLine(VekMathPoint(), VekMathPoint(10, 0, 10)));
  VekKnotVector unit(1);
  const double knots[] = {0, 1};
  const int multiplicities[] = {2, 2};
  // Two knots of multiplicity 2 make the 4 entries that 2 poles of degree 1 need.
  unit.SetNonUniformKnotVector(1, 2, knots, multiplicities);
  // A length of 40 for one unit of parameter sets lengths and parameters apart: 5e-4 beyond the
  // end is just 1.25e-5 of the parameter.
  const VekMathPoint ends[] = {{5, 0, 0}, {5, 0, 40}};
  const VekSurface* fast =
      turn(f.CreateNurbsCurve(unit, 0, VekMathSetOfPoints(ends, 2), nullptr));  // 40 lengths for one of the parameter
  const struct {
    const char* name;
    const VekSurface* surface;
    VekMathPoint point;
    int options;
    double bound;  // 0: none
    short since;
    const char *older, *newer;
  } rows[] = {
      {"sphere: equal borders",
       openSphere,
       {-8, 0, 0},
       0,
       0,
       VekOzmVersionLevel_ProjectionOnSphere_LimitsAndPoleManagement,
       "7.46L ",
       "7.46L 7.46H "},
      {"sphere: one of equal borders",
       openSphere,
       {-8, 0, 0},
       kBest,
       0,
       VekOzmVersionLevel_ProjectionOnSphere_LimitsAndPoleManagement,
       "7.46L ",
       "7.46H "},
      {"sphere: the near foot is cut off",
       dome,
       {0, -1, -4},
       kFeet | kInterior,
       0,
       VekOzmVersionLevel_ProjectionOnSphere_LimitsAndPoleManagement,
       "",
       "9.12 inside"},
      {"sphere: the side of the far foot",
       sphere,
       {0, 7, 0},
       kFeet,
       20,
       VekOzmVersionLevel_ProjectionOnSphere_LimitsAndPoleManagement,
       "2+ 12 inside",
       "2+ 12- inside"},
      {"cylinder: one of equal borders",
       openCylinder,
       {-8, 0, 0},
       kBest,
       0,
       VekOzmVersionLevel_PtSurCanonic_RunWithImprovedLimit,
       "7.46L ",
       "7.46H "},
      {"cylinder: feet beyond the rim",
       cylinder,
       {0, 7, 10.0005},
       kFeet | kInterior,
       0,
       VekOzmVersionLevel_PtSurCanonic_RunWithImprovedLimit,
       "2 12 ",
       ""},
      {"cylinder: a hair beyond the rim",
       cylinder,
       {0, 7, 10 + 5e-7},
       kInterior,
       0,
       VekOzmVersionLevel_DistanceMinPtSur_CylinderCaseStabilization,
       "",
       "2 inside"},
      {"cylinder: on the axis",
       cylinder,
       {0, 0, 3},
       kFeet,
       0,
       VekOzmVersionLevel_PtSurCanonic_IsoCylinder,
       "line inside",
       "circle inside"},
      {"cone: far below the apex", cone, {0, 0, -7}, kFeet, 0, VekOzmVersionLevel_PtSurCan_ProjOnConeApex, "3L- ", ""},
      {"cone: just above the apex",
       cone,
       {0, 0, -3.9992},
       kFeet,
       0,
       VekOzmVersionLevel_PtSurCan_ProjOnConeApexTol,
       "0.000566L inside",
       "0.0008L- "},
      {"cone: the side of the apex",
       cone,
       {0, 0, -7},
       0,
       0,
       VekOzmVersionLevel_PtSurCan_ProjPtCone_Closure,
       "3L- ",
       "3L "},
      {"cone: the seam",
       cone,
       {4, 0, 4},
       0,
       4,
       VekOzmVersionLevel_PtSurCan_ProjPtCone_Closure,
       "2.83L- inside",
       "2.83H- 2.83L- inside"},
      {"torus: beside the rim",
       torus,
       {13, -5e-4, 0},
       kFeet,
       0,
       VekOzmVersionLevel_PtSurCan_ProjPtTore_Resolution,
       "",
       "0.0005L "},
      {"revolution: beyond a tip",
       tip,
       {0, 0, -5},
       kFeet,
       0,
       VekOzmVersionLevel_PtSurRevol_EdgeFixDist,
       "",
       "5L- inside"},
      {"revolution: beside the end of the profile",
       fast,
       {7, 1, -5e-4},
       kFeet,
       0,
       VekOzmVersionLevel_PtSurRevol_EdgeFixDist,
       "",
       "2.07L- inside"},
  };
  // The surfaces are made once and serve both levels, so a difference between the two texts comes
  // from the level alone.
  for (const auto& row : rows) {
    // The last level under the old rule; the subtraction yields an int, hence the cast back to
    // short.
    VekSetOzmLevel(model.newest, static_cast<short>(row.since - 1));
    EXPECT_EQ(model.Tell(row.surface, row.point, row.options, row.bound), row.older) << row.name << ", before";
    VekSetOzmLevel(model.newest, row.since);
    EXPECT_EQ(model.Tell(row.surface, row.point, row.options, row.bound), row.newer) << row.name << ", since";
  }
}

TEST(PointSurfaceLevels, DevelopersCanAskForTheOldSphere) {
  // GoogleTest skips names that begin with DISABLED_ in a normal run, so the test below does its
  // work when it is called from here with the two settings.
  EXPECT_EQ(RunElsewhere("VekOzmDebug=1 OldRunSphere=1", "PointSurfaceLevels.DISABLED_OldSphere"), 0);
}
TEST(PointSurfaceLevels, DISABLED_OldSphere) {
  const Model model;
  // The same point and bound as in the row on the side of the far foot, with the older answer
  // expected although no level is set here: the 12 has no sign.
  EXPECT_EQ(model.Tell(model.factory->CreateSphere(VekMathAxis(), 5), {0, 7, 0}, kFeet, 20), "2+ 12 inside");
}
