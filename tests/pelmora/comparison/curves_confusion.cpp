// Whether stretches of two curves are the same.
#include <gtest/gtest.h>

#include <cmath>

#include "RandomCurves.h"
#include "ReplayChecks.h"
#include "VekCircle.h"
#include "VekCylinder.h"
#include "VekGeoFactory.h"
#include "VekKnotVector.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsCurve.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekSplineCurve.h"
#include "VekTolerance.h"
#include "pelmora/comparison/VekConfusionCrvCrvCx2.h"
#include "pelmora/framework/VekConfigurationRef.h"

namespace {

// Curves around a tilted frame, all lengths in units of the model's scale.
struct Model {
  explicit Model(double scale = 1)
      : s(scale), factory(VekCreateOzmContainer(1e-3 * scale)), newest(VekCreateSoftwareConfiguration()) {}
  ~Model() {
    VekCloseOzmContainer(factory);
    VekSoftwareConfigurationRelease(newest, nullptr);
  }
  const double s;
  VekGeoFactory* factory;
  VekSoftwareConfiguration* newest;
  const VekMathVector x{0.6, 0.48, 0.64}, y{-0.8, 0.36, 0.48}, z{0, -0.8, 0.6};
  VekMathPoint At(double a, double b, double c = 0) const {
    return VekMathPoint(30 * s, -20 * s, 50 * s) + x * (a * s) + y * (b * s) + z * (c * s);
  }
};

}  // namespace

TEST(CurveConfusion, PairsTheSamePlaces) {
  Model m;
  const VekMathPlane plane(m.At(0, 0), m.x, m.y);
  const VekCurve* circle = m.factory->CreateCircle(10, plane, 0, Vek2PI);
  VekMathSetOfPointsND points(3);
  for (int i = 0; i <= 100; ++i) {
    const double a = -Vek2PI * i * i / 1e4;
    const VekMathPoint p = m.At(10 * std::cos(a), 10 * std::sin(a));
    const double row[] = {p[0], p[1], p[2]};
    points.AddPoint(row);
  }
  const VekCurve* spline = m.factory->CreateSpline(points);
  VekConfusionCrvCrvCx2 op(m.factory, m.newest, circle, spline, 1e-3, circle->GetEndLimit(), circle->GetStartLimit(),
                           spline->GetStartLimit(), spline->GetEndLimit(), nullptr, nullptr);
  VekMathSetOfPointsND pairs(2);
  op.FillParamMapping(pairs);
  op.Run();
  EXPECT_TRUE(op.GetConfusion());
  EXPECT_LT(op.GetMaxGap(), 1e-4);
  ASSERT_GE(pairs.GetNumberOfPoints(), 2);
  for (int i = 0; i < pairs.GetNumberOfPoints(); ++i)
    EXPECT_LE(circle->EvalPoint(circle->CreateParam(pairs[i][0]))
                  .DistanceTo(spline->EvalPoint(spline->CreateParam(pairs[i][1]))),
              op.GetMaxGap() + 1e-9);
}
