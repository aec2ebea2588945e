// Blends on shapes as other programs write them: rational, with few decimals, so that there are slight kinks between
// their patches.

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <memory>
#include <vector>

#include "BlendModel.h"
#include "ImportedShapes.h"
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

// The centres of ball, or ring, and fillet are equally high: so the contact runs along a line between patches, or along
// the seam.
TEST(ImportedSupports, AreTouchedAlongLinesBetweenPatches) {
  constexpr double kHeight = 3;
  const struct {
    const char* name;
    ImportedProfile profile;
    double lengths[2];  // of the contacts with the floor and the shape; on the ring, of the inner and the outer one
  } shapes[] = {{"ball", MakeBall(0, 12, kHeight), {Vek2PI * (12 + kHeight), Vek2PI * 12}},
                {"ring", MakeRing(30, 9, kHeight), {Vek2PI * 60, Vek2PI * 60}}};
  for (const auto& [name, profile, wanted] : shapes)
    for (int turn = 0; turn < 8; ++turn) {
      SCOPED_TRACE(testing::Message() << name << ", turn " << turn);
      BlendModel model;
      const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
      VekSurface* const shape = Import(model.factory, place, profile);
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
      for (const size_t i : {0, 1}) EXPECT_NEAR(lengths[i], wanted[i], 0.2);
    }
}
