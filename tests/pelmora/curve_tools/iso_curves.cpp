// Curves of constant u or v of a surface.
#include <gtest/gtest.h>

#include "TestModel.h"
#include "VekCurve.h"
#include "VekCylinder.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekSphere.h"
#include "pelmora/curve_tools/VekExtractIsoParametricCurve.h"

// Extracts curves of constant u or v from a cylinder and a sphere, both of radius 10. Each row
// says how long the curve's parameter range must be, with 0 where no curve may come back. A curve
// that is made must also have its middle on the surface, halfway along the direction that was left
// free.
TEST(IsoCurves, RunAcrossTheSurfaceUnlessTheyShrinkToAPoint) {
  TestModel m;
  VekSurface* const tube = m.factory->CreateCylinder(VekMathAxis(), 10, -20, 20, 0, Vek2PI);
  VekSurface* const ball = m.factory->CreateSphere(VekMathAxis(), 10);
  const double far = 2 * m.factory->GetModelSize();
  // Lengths are measured along the surface: once around radius 10 is 20 pi, and a meridian of the
  // ball is half of that, 10 pi. Its pole is therefore at v = 5 pi.
  const struct {
    VekSurface* surface;
    int kind;
    double u, v, length;  // no length: no curve
  } cases[] = {
      {tube, 1, 7, 5, 40},         {tube, 2, 7, 5, 20 * VekPI},  // closed, yet no point
      {tube, 3, 7, 5, 20 * VekPI}, {tube, 2, 7, -far, 0},       {ball, 1, 7, 3, 10 * VekPI},
      {ball, 2, 7, 0, 20 * VekPI}, {ball, 2, 7, 5 * VekPI, 0},  // a pole
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << &c - cases);
    const VekSurParam param(c.u, c.v, c.surface->GetLimits().GetLow().GetReference());
    VekCurve* const curve = VekExtractIsoParametricCurve(c.kind, param, c.surface, m.factory, m.newest);
    ASSERT_EQ(curve != nullptr, c.length > 0);
    if (!curve) continue;
    const VekCrvLimits limits = curve->GetLimits();
    EXPECT_NEAR(limits.GetHighParam() - limits.GetLowParam(), c.length, 1e-9);
    VekSurParam middle = param;
    const VekSurParam low = c.surface->GetLimits().GetLow(), high = c.surface->GetLimits().GetHigh();
    // Kind 1 holds u, so v is halved; the other kinds hold v. For the tube at u = 7 the middle is
    // (7, 0).
    if (c.kind == 1)
      middle.SetParamV((low.GetParamV() + high.GetParamV()) / 2);
    else
      middle.SetParamU((low.GetParamU() + high.GetParamU()) / 2);
    VekCrvParam half = limits.GetLow();
    half.SetParam((limits.GetLowParam() + limits.GetHighParam()) / 2, curve->GetParamReference());
    EXPECT_LT(curve->EvalPoint(half).DistanceTo(c.surface->EvalPoint(middle)), 1e-9);
  }
}
