// Surfaces whose parameters are turned along the curves on them.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <vector>

#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCylinder.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekProcSurface.h"
#include "pelmora/curve_tools/VekGeoPreTransformation.h"
#include "pelmora/factories/CurveToolsFactories.h"

namespace {

// Checks an operator that turns a surface's parameters so that slanted curves on it fit a box
// along the new axes. Slot lays an elongated set of curves on a surface, Run builds the operator
// from them and their limits, and the tests read the 2D map and, where there is one, the new
// surface. Old parameters sent through the map have to meet the same points in space on the new
// surface.
struct Model : TestModel {
  using TestModel::TestModel;
  std::unique_ptr<VekGeoPreTransformation> Run(VekSurface* surface, const std::vector<const VekPCurve*>& curves) {
    std::vector<VekCrvLimits> limits;
    for (const VekPCurve* curve : curves) limits.push_back(curve->GetLimits());
    return std::unique_ptr<VekGeoPreTransformation>(CreateGeoPreTransformation(
        factory, surface, static_cast<int>(curves.size()), curves.data(), limits.data(), nullptr, VekSkillRunNow));
  }
  // Two long parallel lines at an angle about (30, 40), and an arc that joins them outside their ends.
  std::vector<const VekPCurve*> Slot(VekSurface* surface, double angle) {
    // A turn by the angle, then a shift, then the scale: at 90 degrees the arc's middle (12, 0)
    // lands on (30, 52) times s.
    const double c = std::cos(angle), d = std::sin(angle);
    const auto at = [&](double x, double y) {
      return surface->CreateParam((30 + c * x - d * y) * s, (40 + d * x + c * y) * s);
    };
    return {factory->CreatePLine(at(-10, -2), at(10, -2), surface),
            factory->CreatePLine(at(-10, 2), at(10, 2), surface),
            factory->CreatePCircle(at(10, -2), at(12, 0), at(10, 2), surface)};
  }
};

const VekMathAxis kAxis;

}  // namespace

TEST(PreTransformation, TurnsParametersAlongTheCurves) {
  for (const double scale : {1., 100.}) {
    Model m(scale);
    VekSurface* const surfaces[] = {
        m.factory->CreatePlane(VekMathPlane(VekMathPoint(1, 2, 3), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1))),
        m.factory->CreateCylinder(kAxis, 50 * scale, 0, 100 * scale, 0, Vek2PI)};
    for (VekSurface* surface : surfaces)
      for (const double degrees : {36., 72., -27., 0., 90.}) {
        SCOPED_TRACE(testing::Message() << surface->IsA() << ", " << degrees << " degrees, scale " << scale);
        const std::vector<const VekPCurve*> slot = m.Slot(surface, degrees * VekDegreeToRadian);
        const auto op = m.Run(surface, slot);
        VekMathTransformation2D map;
        op->GetMathTransformation2D(map);
        double lows[2] = {1e9, 1e9}, highs[2] = {-1e9, -1e9};
        for (const VekPCurve* curve : slot)
          for (int i = 0; i <= 20; ++i) {
            VekCrvParam t;
            VekSurParam at;
            // Twenty steps meet both ends of each line and, at the tenth, the middle of the arc,
            // where it reaches farthest, so the box of the samples is the box of the curves.
            t.SetParam(i / 20., curve->GetLimits());
            curve->GetSurParam(t, at);
            const VekMathPoint2D turned = map * VekMathPoint2D(at.GetParamU(), at.GetParamV());
            for (const int k : {0, 1}) lows[k] = std::min(lows[k], turned[k]), highs[k] = std::max(highs[k], turned[k]);
            if (!op->GetSurface()) continue;
            const VekMathPoint seen = op->GetSurface()->EvalPoint(op->GetSurface()->CreateParam(turned[0], turned[1]));
            EXPECT_NEAR(seen.DistanceTo(surface->EvalPoint(at)) / scale, 0, 1e-9);
          }
        // Along the slot the box runs from -10 to 12, across it from -2 to 2. The product holds
        // whichever axis the slot ends up along.
        EXPECT_NEAR((highs[0] - lows[0]) * (highs[1] - lows[1]) / (scale * scale), 22 * 4, 1e-6);
        if (degrees == 0 || degrees == 90) {
          EXPECT_EQ(op->GetSurface(), nullptr);
          continue;
        }
        ASSERT_TRUE(op->GetSurface());
        // The turned cylinder comes as a procedural surface and the turned plane does not; only
        // the cylinder goes on to the checks of limits below.
        EXPECT_EQ(op->GetSurface()->IsATypeOf(VekProcSurface::kType), surface == surfaces[1]);
        if (surface == surfaces[0]) continue;
        double limits[4];
        op->GetSurface()->GetLimits().GetExtremities(limits[0], limits[1], limits[2], limits[3]);
        for (const int k : {0, 1}) {
          EXPECT_NEAR(limits[k] / scale, lows[k] / scale, 1e-5);
          EXPECT_NEAR(limits[k + 2] / scale, highs[k] / scale, 1e-5);
        }
        // Slot takes radians: 1 is about 57 degrees, a slant between the 36 and 72 that do get a
        // new surface above.
        EXPECT_EQ(m.Run(op->GetSurface(), m.Slot(op->GetSurface(), 1))->GetSurface(), nullptr);  // turned already
      }
  }
}

TEST(PreTransformation, NeedsRoom) {
  Model m;
  VekSurface* const narrow = m.factory->CreateCylinder(kAxis, 50, 30, 50, 0, Vek2PI);
  // Both lines reach from 30 to 50 in the second parameter, the full length of the cylinder. A box
  // along them has corners at 27.5 and 52.5, beyond it, so no new surface is expected.
  const auto op =
      m.Run(narrow, {m.factory->CreatePLine(narrow->CreateParam(20, 30), narrow->CreateParam(40, 50), narrow),
                     m.factory->CreatePLine(narrow->CreateParam(25, 30), narrow->CreateParam(45, 50), narrow)});
  EXPECT_EQ(op->GetSurface(), nullptr);
  VekMathTransformation2D map;
  op->GetMathTransformation2D(map);
  // The map is still there and turns: at 45 degrees this component is about 0.71 in size.
  EXPECT_GT(std::fabs((map * VekMathVector2D(1, 0))[1]), 0.1);
}

TEST(PreTransformation, Replay) {
  CheckReplay("GeoPreTransformation", [](bool other) {
    Model m;
    VekSurface* const surface = m.factory->CreateCylinder(kAxis, 50, 0, 100, 0, Vek2PI);
    m.Run(surface, m.Slot(surface, other ? 0.6 : 1.1));
  });
}
