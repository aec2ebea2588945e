// Curves have the same images on imported shapes, whose control points have three decimals, as on exact ones.

#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "RoundedCopy.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCylinder.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekPCurve.h"
#include "VekSphere.h"
#include "pelmora/analysis/VekMaxCurveCurvature.h"
#include "pelmora/factories/AnalysisFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/mass/VekMassProperties1D.h"
#include "pelmora/projection/VekProjectionCrvSur.h"

TEST(ImportedShapes, HaveTheImagesOfExactOnes) {
  const TestModel m;
  const VekMathVector x = VekMathVector(1, 2, 2) * (1. / 3), y = VekMathVector(2, 1, -2) * (1. / 3), z = x ^ y;
  const VekMathPoint centre(std::sqrt(2.), -std::sqrt(30.), std::sqrt(7.));
  const VekMathAxis axis(centre, x, y, z);
  VekSurface *const ball = m.factory->CreateSphere(axis, 20), *const pipe = m.factory->CreateCylinder(axis, 20, -40, 40,
                                                                                                      0, Vek2PI);
  const auto makeLine = [&](const VekMathVector& way) { return m.factory->CreateLine(centre - way, centre + way); };
  const auto makeCircle = [&](double radius) {
    return m.factory->CreateCircle(radius, VekMathPlane(centre + z * 5, x, y), 0, Vek2PI);
  };
  const struct {
    const char* name;
    VekCurve* curve;
    VekSurface* shape;
    int points;
    double length;
  } cases[] = {{"through a ball", makeLine(x * 40), ball, 2, 0},
               {"along the axis of a pipe", makeLine(z * 20), pipe, 0, 0},
               {"around a pipe", makeCircle(30), pipe, 0, 2 * Vek2PI * 20},  // on both sides
               {"over the poles of a ball", m.factory->CreateCircle(30, VekMathPlane(centre, x, z), 0, Vek2PI), ball, 0,
                2 * Vek2PI * 20}};
  for (const auto& [name, curve, shape, points, length] : cases)
    for (VekSurface* const surface : {shape, MakeRoundedCopy(shape, 1e-3)}) {
      SCOPED_TRACE(testing::Message() << name << ", on a " << surface->IsA());
      const std::unique_ptr<VekProjectionCrvSur> op(
          VekCreateProjection(m.factory, m.newest, curve, nullptr, surface, nullptr, nullptr, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfPoints(), points);
      double sum = 0;
      while (op->NextCurve()) {
        VekPCurve* const image = op->GetPCurve();
        sum += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(image))->GetLength();
        const std::unique_ptr<VekMaxCurveCurvature> bend(
            VekCreateMaxCurveCurvature(m.factory, m.newest, image, image->GetLimits()));
        bend->Run();
        EXPECT_NEAR(bend->GetMaxCurvature(), 1. / 20, 1e-3);
      }
      EXPECT_NEAR(sum, length, 0.01);
    }
}
