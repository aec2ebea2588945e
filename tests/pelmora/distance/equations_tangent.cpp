// Where the tangent of a curve is perpendicular or parallel to a direction.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "RandomCurves.h"
#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekMathBernstein.h"
#include "VekMathCheckFunctionX.h"
#include "VekMathInterval.h"
#include "pelmora/distance/VekEquationExtractSameTangent.h"
#include "pelmora/distance/VekEquationExtractSameTangent3D.h"

// Builds two functions of a curve's parameter from one direction and checks them on four kinds of
// curve. The first must equal the dot product of direction and tangent, so it is zero where they
// are perpendicular; the second must equal the squared length of their cross product, zero where
// they are parallel. Derivatives, ranges over an interval and, where there is one, the Bernstein
// form are then held against values at single parameters.
TEST(SameTangent, EquationsFollowTheTangent) {
  VekGeoFactory* factory = VekCreateOzmContainer();
  RandomCurves random(factory, 5);
  for (const char* kind : {"NURBS", "rational NURBS", "helix", "p-line on sphere"}) {
    const VekCurve* curve = random.Make(kind);
    const VekMathVector direction = random.Direction();
    const int arc = curve->GetStartLimit().GetArc();
    const std::unique_ptr<VekMathFunctionX> across(
        VekEquationExtractSameTangent::Create(nullptr, direction, curve, arc)),
        along(VekEquationExtractSameTangent3D::Create(nullptr, direction, curve, arc));
    VekCrvLimits limits;
    curve->GetInternalArcLimits(arc, limits);
    const double low = limits.GetLow().GetLocalParam(), high = limits.GetHigh().GetLocalParam();
    // A twentieth of the arc, well inside its ends: limits 0 and 10 give 3 to 3.5, with middle
    // 3.25.
    const VekMathInterval part(low + 0.3 * (high - low), low + 0.35 * (high - low));
    const double t = part.Middle();
    const VekMathVector tangent = curve->EvalFirstDeriv(curve->CreateParam(t, arc));
    EXPECT_NEAR(across->Eval(t), direction * tangent, 1e-12 * tangent.Norm()) << kind;
    EXPECT_NEAR(along->Eval(t), (direction ^ tangent).SquareNorm(), 1e-12 * tangent.SquareNorm()) << kind;
    // The cref wrappers let f refer to the two pointers themselves, so that &f == &along below can
    // tell which function is under test.
    for (const std::unique_ptr<VekMathFunctionX>& f : {std::cref(across), std::cref(along)}) {
      const std::unique_ptr<VekMathFunctionX> copy(f->Duplicate());
      EXPECT_EQ(VekMathCheckFunctionX(*copy, 1e-6).CheckAll(t, part, 5), 0) << kind << f->IsA();
      VekMathInterval image[3];
      f->Eval(part, 112, image, image + 1, image + 2);
      VekMathBernstein form;
      const bool hasForm = f->GetBernstein(part, form);
      EXPECT_TRUE(hasForm || &f == &along || std::string(kind).find("NURBS") == std::string::npos);
      for (const double s : {0., 0.4, 1.}) {
        double jet[3];
        f->Eval(part.GetMin() + s * part.Length(), 7, jet, jet + 1, jet + 2);
        for (int k = 0; k < 3; ++k) EXPECT_TRUE(image[k].Contains(jet[k], 1e-12)) << kind << f->IsA() << k;
        // The form runs over 0 to 1, so s fits it directly, and its own error bound widens the
        // tolerance.
        EXPECT_TRUE(!hasForm || std::fabs(form.Eval(s) - jet[0]) <= form.error + 1e-11) << kind << f->IsA();
      }
    }
  }
  EXPECT_EQ(VekEquationExtractSameTangent::Create(nullptr, VekMathVector(1, 0, 0), nullptr, 1), nullptr);
  VekCloseOzmContainer(factory);
}
