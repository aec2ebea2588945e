// Blends on shapes as other programs write them: rational, with few decimals, so that there are slight kinks between
// their patches.

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <memory>
#include <vector>

#include "BlendModel.h"
#include "MakeKnots.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathLine.h"
#include "VekMathTransformation.h"
#include "VekNurbsSurface.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

namespace {

constexpr double kCorners[][2] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}, {1, 0}};

// A circle of radius r around (x, height), turned about the upright axis: from its corner `first` to `last`.
VekSurface* MakeTurned(const BlendModel& model, const VekMathTransformation& place, double x, double height, double r,
                       int first, int last) {
  constexpr double kUnit = 1e-4;
  const auto round = [](double value) { return std::round(value / kUnit) * kUnit; };
  const int n = last - first + 1;
  VekMathGridOfPoints poles(9, n);
  std::vector<double> weights, knots;
  for (int j = 0; j < n; ++j)
    for (int i = 0; i < 9; ++i) {
      const double *const corner = kCorners[(first + j) % 8], radius = x + r * corner[0];
      const VekMathPoint at =
          place * VekMathPoint(radius * kCorners[i][0], radius * kCorners[i][1], height + r * corner[1]);
      poles(i, j) = VekMathPoint(round(at.GetX()), round(at.GetY()), round(at.GetZ()));
      weights.push_back(std::pow(0.5, 0.5 * (i % 2 + (first + j) % 2)));
    }
  for (int i = 0; i <= (n - 1) / 2; ++i) knots.push_back(i);
  return model.factory->CreateNurbsSurface(MakeKnots(2, {0, 1, 2, 3, 4}, {2, 2, 2}),
                                           MakeKnots(2, knots, std::vector<int>(knots.size() - 2, 2)), 1, poles,
                                           weights.data());
}

}  // namespace

// The centres of ball, or ring, and fillet are equally high: so the contact runs along a line between patches, or along
// the seam.
TEST(ImportedSupports, AreTouchedAlongLinesBetweenPatches) {
  constexpr double kHeight = 3;
  const struct {
    const char* name;
    double x, r;  // of the circle that was turned
    int first, last;
  } shapes[] = {{"ball", 0, 12, 6, 10}, {"ring", 30, 9, 0, 8}};
  for (const auto& [name, x, r, first, last] : shapes)
    for (int turn = 0; turn < 8; ++turn) {
      SCOPED_TRACE(testing::Message() << name << ", turn " << turn);
      BlendModel model;
      const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
      VekSurface* const shape = MakeTurned(model, place, x, kHeight, r, first, last);
      VekSurface* const floor = model.Plane(place * VekMathPoint(0, 0, 0), place * VekMathPoint(1, 0, 0),
                                            place * VekMathPoint(0, 1, 0), -90, -90, 90, 90);
      const std::unique_ptr<VekIntersectionSurSur> meeting(
          VekCreateIntersection(model.factory, model.newest, floor, shape, VekSkillRunNow));
      std::array<double, 2> lengths{};
      while (meeting->NextCurve()) {
        VekConstantFilletTool tool(model.newest, kHeight);
        const std::unique_ptr<VekConnect> fillet = model.Create({floor, 1}, {shape, 1}, tool, true);
        fillet->SetCommonCurve(meeting->GetEdgeCurve(), nullptr, nullptr);
        const std::vector<double> answer = RunAndMeasure(*fillet, 2);
        for (const size_t i : {0, 1}) lengths[i] += answer[i + 1];
      }
      const double circles = x > 0 ? 2 * x : r;  // on the ring, the inner and the outer one
      EXPECT_NEAR(lengths[0], Vek2PI * (x > 0 ? circles : r + kHeight), 0.2);
      EXPECT_NEAR(lengths[1], Vek2PI * circles, 0.2);
    }
}
