// Heights of curves and surfaces over a plane, and where a line along a direction meets a surface.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "RandomCurves.h"
#include "RandomSurfaces.h"
#include "TestModel.h"
#include "VekCurve.h"
#include "VekMathBernsteinXY.h"
#include "VekMathCheckFunctionX.h"
#include "VekMathInterval2D.h"
#include "VekMathSetOfPointsND.h"
#include "VekSurface.h"
#include "pelmora/distance/VekEquaProjectionInDirectionPtSur.h"
#include "pelmora/distance/VekEquationDistanceCrvPln.h"
#include "pelmora/distance/VekEquationDistanceSurPln.h"

TEST(HeightsOverAPlane, AreThoseOfCurves) {
  TestModel model;
  RandomCurves random(model.factory, 5);
  // The normals are not all of unit length. The expected value is the squared dot product with the
  // normal as given, so a point 3 away from the plane with normal (0, -2, 0) gives 36, not 9.
  const double origin[3] = {1, -2, 3}, normals[][3] = {{0, 0, 1}, {0, -2, 0}, {1, 0, 0}, {0.6, -0.3, 0.5}};
  for (const char* kind : {"rational NURBS", "helix"})
    for (const double* normal : normals) {
      const VekCurve* curve = random.Make(kind);
      const int arc = curve->GetStartLimit().GetArc();
      const VekMathFunctionX* c[3];
      curve->GetArcEquation(arc, c[0], c[1], c[2]);
      const VekEquationDistanceCrvPln height(model.newest, origin, normal, c[0], c[1], c[2],
                                             curve->GetToleranceObject());
      VekCrvLimits limits;
      curve->GetInternalArcLimits(arc, limits);
      const double low = limits.GetLow().GetLocalParam(), high = limits.GetHigh().GetLocalParam();
      // The equations take parameters local to the arc. The part runs from 30% to 35% of the arc,
      // so t, at 32.5%, has room on both sides for the derivative check.
      const VekMathInterval part(low + 0.3 * (high - low), low + 0.35 * (high - low));
      const double t = part.Middle();
      // The expected value comes from evaluating the curve itself, which also checks that the
      // local parameter t means the same place to the curve and to its arc equations.
      const double apart = (curve->EvalPoint(curve->CreateParam(t, arc)) - VekMathPoint(origin)) *
                           VekMathVector(normal[0], normal[1], normal[2]);
      EXPECT_NEAR(height.Eval(t), apart * apart, 1e-11 * (1 + apart * apart)) << kind;
      EXPECT_EQ(VekMathCheckFunctionX(height, 1e-6).CheckAll(t, part, 5), 0) << kind;
      // Evaluating over an interval must give bounds that hold everywhere in it. Samples at both
      // ends and at 40% of the part test this for the value and the first two derivatives, in the
      // same order as in jet.
      const VekMathInterval images[3] = {height.Eval(part), height.EvalFirstDeriv(part), height.EvalSecondDeriv(part)};
      for (const double s : {0., 0.4, 1.}) {
        double jet[3];
        height.Eval(part.GetMin() + s * part.Length(), 7, jet, jet + 1, jet + 2);
        for (int k = 0; k < 3; ++k) EXPECT_TRUE(images[k].Contains(jet[k], 1e-9)) << kind << k;
      }
    }
}

TEST(HeightsOverAPlane, AreThoseOfSurfaces) {
  TestModel model;
  RandomSurfaces random(model.factory, 5);
  const double origin[3] = {1, -2, 3}, normal[3] = {0.6, -0.3, 0.5};
  for (const char* kind : {"NURBS", "torus"}) {
    const VekSurface* surface = random.Make(kind);
    const VekMathFunctionXY* s[3];
    surface->GetPatchEquation(1, 1, s[0], s[1], s[2]);
    const VekEquationDistanceSurPln height(model.newest, origin, normal, s[0], s[1], s[2],
                                           surface->GetToleranceObject());
    double low[2], high[2];
    surface->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
    // x and y are passed straight to the equations of patch 1, 1, so they must lie within that
    // patch. The step h is far smaller than both, which keeps x - h and y - h above 0: spans of 1
    // and 2 give x = 0.01, y = 0.02 and h = 1e-6.
    const double x = 1e-2 * (high[0] - low[0]), y = 1e-2 * (high[1] - low[1]), h = 1e-4 * std::min(x, y);
    const double apart =
        VekMathVector(s[0]->Eval(x, y) - origin[0], s[1]->Eval(x, y) - origin[1], s[2]->Eval(x, y) - origin[2]) *
        VekMathVector(normal[0], normal[1], normal[2]);
    double jet[6], left[6], right[6], below[6], above[6];
    const auto eval = [&](double u, double v, double* out) {
      height.Eval(u, v, 7, out, out + 1, out + 2, out + 3, out + 4, out + 5);
    };
    eval(x, y, jet), eval(x - h, y, left), eval(x + h, y, right), eval(x, y - h, below), eval(x, y + h, above);
    EXPECT_NEAR(jet[0], apart * apart, 1e-11 * (1 + apart * apart)) << kind;
    // The order follows jet: first derivatives in x and y, then the second ones in xx, xy and yy.
    // Second derivatives are checked against differences of first derivatives, as differencing the
    // values twice with so small an h would lose too many digits.
    const double slopes[5] = {right[0] - left[0], above[0] - below[0], right[1] - left[1], above[1] - below[1],
                              above[2] - below[2]};
    for (int k = 0; k < 5; ++k)
      EXPECT_NEAR(jet[k + 1], slopes[k] / (2 * h), 1e-5 * (1 + std::fabs(jet[k + 1]))) << kind << k;
    const VekMathInterval overX(x - h, x + h), overY(y - h, y + h);
    // right was taken at (x + h, y), on the edge of the box, so the bounds must hold up to the
    // border.
    EXPECT_TRUE(height.Eval(overX, overY, model.factory->GetToleranceObject()).Contains(right[0], 1e-9)) << kind;
    VekMathBernsteinXY form;
    const bool hasForm = height.GetBernstein(VekMathInterval2D(overX, overY), form);
    // The form may be refused, and then nothing is asked of it. Otherwise its parameters run from
    // 0 to 1 over the box, so (0.5, 0.5) is (x, y), and the form may differ from jet[0] by its own
    // stated error plus rounding.
    EXPECT_TRUE(!hasForm || std::fabs(form.Eval(0.5, 0.5) - jet[0]) <= form.error + 1e-9 * (1 + jet[0])) << kind;
  }
}

TEST(LineOnAPatch, IsFoundForOnePointAfterTheOther) {
  TestModel model;
  RandomSurfaces random(model.factory, 7);
  const VekSurface* surface = random.Make("NURBS");
  for (const VekMathVector& way : {VekMathVector(1, 0, 0), VekMathVector(0, 0, 1), VekMathVector(0.6, 0, 0.8)}) {
    // One system serves both points of a direction; only SetPoint changes between solves, so the
    // second solve must not depend on the first point.
    const std::unique_ptr<VekEquaProjectionInDirectionPtSur> system(
        VekEquaProjectionInDirectionPtSur::Create(model.newest, surface, way, 1, 1));
    const VekMathFunctionXY* s[3];
    surface->GetPatchEquation(1, 1, s[0], s[1], s[2]);
    VekSurLimits patch;
    surface->GetInternalPatchLimits(1, 1, patch);
    double low[2], high[2];
    patch.GetExtremities(low[0], low[1], high[0], high[1]);
    // Patch parameters are local and start at 0, so the box has the size of the patch but not its
    // position in the surface.
    const VekMathInterval2D box(VekMathInterval(0, high[0] - low[0]), VekMathInterval(0, high[1] - low[1]));
    for (const double share : {0.2, 0.7}) {
      const double x = share * (high[0] - low[0]), y = 0.9 * share * (high[1] - low[1]);
      // The point is a known place of the patch moved 30 along the unit vector way. The line
      // through it along way therefore meets the patch at (x, y), which must be among the roots.
      system->SetPoint(VekMathPoint(s[0]->Eval(x, y), s[1]->Eval(x, y), s[2]->Eval(x, y)) + way * 30);
      VekMathSetOfPointsND roots(2);
      EXPECT_EQ(system->Solve(box, roots), VekMathOK);
      bool isFound = false;
      // A line can meet the patch more than once, so one root close to (x, y) is enough and the
      // others are not checked.
      for (int i = 0; i < roots.GetNumberOfPoints(); ++i)
        isFound = isFound || std::hypot(roots[i][0] - x, roots[i][1] - y) < 1e-6;
      EXPECT_TRUE(isFound) << share;
    }
  }
}
