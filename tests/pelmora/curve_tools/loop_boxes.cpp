// Rectangles of patches around loops of curves on a surface.
#include <gtest/gtest.h>

#include <memory>

#include "MakeKnots.h"
#include "TestModel.h"
#include "VekFrFNurbsBipar.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekNurbsSurface.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekTolerance.h"
#include "pelmora/curve_tools/VekBoxUVFrom3DLoop.h"
#include "pelmora/factories/CurveToolsFactories.h"

// Looks for the smallest rectangle of whole patches that holds a loop of curves, on a flat surface
// whose parameters equal x and y. Each row is run on the surface itself and, unless its loop
// counts as p-curves, also on a VekFrFNurbsBipar made from it. Curves and tolerance are handed
// over before Run; the box, the kind of curves and the diagnostic are read after it.
TEST(LoopBoxes, HoldWholePatches) {
  TestModel m;
  // The plane z = 0 with a patch for each square of 10, 4 x 3 of them; parameters are coordinates.
  VekMathGridOfPoints poles(5, 4);
  for (int i = 0; i < 5; ++i)
    for (int j = 0; j < 4; ++j) poles(i, j) = VekMathPoint(10 * i, 10 * j, 0);
  VekNurbsSurface* const surface = m.factory->CreateNurbsSurface(MakeKnots(1, {0, 10, 20, 30, 40}),
                                                                 MakeKnots(1, {0, 10, 20, 30}), 0, poles, nullptr);
  const auto line = [&](double x0, double y0, double x1, double y1, double z) -> VekCurve* {
    return m.factory->CreateLine(VekMathPoint(x0, y0, z), VekMathPoint(x1, y1, z));
  };
  const auto border = [&](double u0, double v0, double u1, double v1) -> VekCurve* {
    return m.factory->CreatePLine(surface->CreateParam(u0, v0), surface->CreateParam(u1, v1), surface);
  };
  // A box is low u, low v, high u, high v. The first loop spans 12 to 28 and 13 to 17, which
  // widens to the knots around it: 10 to 30 and 10 to 20. Loops that run along a knot or touch it
  // must not pull in the patch behind it.
  const struct {
    const char* name;
    std::vector<VekCurve*> loop;
    double tolerance;
    // 1 if the whole loop lies on the surface by its parameters, which also holds for an empty
    // loop. A single line in space makes it 0, as in "both kinds".
    int arePCurves;
    std::vector<double> box;  // none: nothing found
  } cases[] = {
      {"lines", {line(12, 13, 28, 13, 0), line(28, 13, 12, 17, 0)}, 0, 0, {10, 10, 30, 20}},
      {"last patch", {line(32, 23, 38, 28, 0)}, 0, 0, {30, 20, 40, 30}},
      {"beside", {line(14, 14, 26, 14, 2)}, 1, 0, {}},
      {"beside within the tolerance", {line(14, 14, 26, 14, 2)}, 3, 0, {10, 10, 30, 20}},
      {"p-curves", {border(12, 3, 28, 3), border(28, 3, 12, 17)}, 0, 1, {10, 0, 30, 20}},
      {"along the borders of patches",
       {border(10, 10, 30, 10), border(30, 10, 30, 20), border(30, 20, 10, 20), border(10, 20, 10, 10)},
       0,
       1,
       {10, 10, 30, 20}},
      {"touching them",
       {m.factory->CreatePCircle(5, surface->CreateParam(15, 15), 0, Vek2PI, surface)},
       0,
       1,
       {10, 10, 20, 20}},
      {"both kinds", {border(12, 13, 18, 13), line(18, 13, 12, 17, 0)}, 0, 0, {10, 10, 20, 20}},
      {"no curve", {}, 0, 1, {}},
  };
  const std::unique_ptr<VekFrFNurbsBipar> data(new VekFrFNurbsBipar(surface, nullptr, surface->GetToleranceObject()));
  for (const auto& c : cases)
    for (const bool isConverted : {false, true}) {
      SCOPED_TRACE(testing::Message() << c.name << (isConverted ? ", on a description" : ""));
      // The p-curves were made on the surface, and the description is not that object. The empty
      // loop is skipped here too, since it counts as p-curves.
      if (isConverted && c.arePCurves) continue;  // of another surface
      const std::unique_ptr<VekBoxUVFrom3DLoop> op(isConverted
                                                       ? VekCreateBoxUVFrom3DLoop(m.factory, m.newest, data.get())
                                                       : VekCreateBoxUVFrom3DLoop(m.factory, m.newest, surface));
      for (VekCurve* const curve : c.loop) op->AddCurve(curve, curve->GetLimits());
      op->SetTolerance(c.tolerance);
      // Starts as a box with something in it, so that the check below shows that GetBoxUV empties
      // it when nothing has been run.
      VekMathBox2D box(VekMathPoint2D(0, 0), VekMathPoint2D(1, 1));
      op->GetBoxUV(box);
      EXPECT_TRUE(box.IsEmpty());
      op->Run();
      // A run that finds nothing still counts as run; only the diagnostic tells the two apart.
      EXPECT_EQ(op->GetRunned(), 1);
      EXPECT_EQ(op->GetTypeOfCurves(), c.arePCurves);
      EXPECT_EQ(op->GetDiagnostic(), !c.box.empty());
      op->GetBoxUV(box);
      ASSERT_EQ(box.IsEmpty(), c.box.empty());
      if (c.box.empty()) continue;
      VekMathPoint2D low, high;
      box.GetLow(low), box.GetHigh(high);
      // Compared without a tolerance, because the corners must be the knots themselves and not
      // computed places near them.
      EXPECT_EQ((std::vector<double>{low[0], low[1], high[0], high[1]}), c.box);
    }
}
