#include <gtest/gtest.h>

#include <string>

#include "CurvedBodies.h"
#include "ReplayChecks.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "pelmora/clash/VekClashRegionPenetrationOption.h"
#include "pelmora/clash/VekClashRegionSegmentationOption.h"

namespace {

// Lines, circles and free curves that overlap, abut and touch.
void Fill(CurvedBodies& model, VekClash2D& clash) {
  const double places[][3] = {{0, 0, 0}, {6, 3, 0.4}, {30, 0, 0}, {30, 9, 2}, {60, 0, 0}, {76, 0, 0}};
  for (int i = 0; i < 6; ++i) {
    const double *p = places[i], c = std::cos(p[2]), s = std::sin(p[2]);
    const VekMathTransformation2D placement(VekMath2x2Matrix(c, -s, s, c), VekMathVector2D(p[0], p[1]));
    const int kind = i < 4 ? i : 0;
    ASSERT_TRUE(clash.AddBody(model.MakeBody(model.MakeLoop(kind, 8, model.plane)), i + 1, &placement, 1, true));
  }
}

}  // namespace

TEST(ClashRecords, AreReplayedAtAnyScale) {
  for (const bool isSegmented : {false, true})
    CheckReplay("VekClash2D", [&](bool first) {
      CurvedBodies model;
      auto clash = model.Make();
      Fill(model, *clash);
      const VekClashRegionSegmentationOption option(0.1, 0.3);
      if (isSegmented) clash->SetOption(&option);
      const VekMathTransformation2D aside(VekMath2x2Matrix(), VekMathVector2D(first ? 0 : 1, 0));
      clash->SetBodyTransformation(2, &aside, 1);
      clash->RequestContainmentData(true);
      clash->Run();
      EXPECT_EQ(clash->GetNumberOfClashPoints(), 1);
    });
}
