// Symmetrical parts have several nearest places, and several farthest ones. The same one is told wherever the part
// lies, however it is turned, and whichever surface is named first.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <vector>

#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCartesianPoint.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathLine.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathTransformation.h"
#include "VekNurbsSurface.h"
#include "VekSplineCurve.h"
#include "VekTabulatedCylinder.h"
#include "pelmora/distance/VekDistanceCrvSur.h"
#include "pelmora/distance/VekDistanceMinPtSur.h"
#include "pelmora/distance/VekDistanceSurSur.h"
#include "pelmora/factories/DistanceFactories.h"

TEST(EquallyNearPlaces, AreToldInASureOrder) {
  const TestModel model;
  VekGeoFactory* const factory = model.factory;
  // The axis misses the origin and is parallel to no coordinate axis, so a turn both shifts and
  // tilts the parts.
  const VekMathLine axis(VekMathPoint(13, -71, 29), VekMathVector(1, 2, 3));
  for (int size = 10; size < 16; ++size) {
    // Holds the places told for angle 0, where the turn changes nothing. It starts empty for each
    // size, as the shapes depend on size.
    std::vector<VekMathPoint> first;
    for (const double angle : {0., 0.7, 2., 3., 5.}) {
      const VekMathTransformation turn(angle, axis);
      VekMathSetOfPointsND section(3);
      for (const int x : {-20, -10, 0, 10, 20}) {
        // The nodes lie on a parabola that is even in x: for size 10 they are at height 12, 3, 0,
        // 3 and 12. They are turned before the spline is made, so the whole part is built in its
        // turned place.
        const VekMathPoint node = turn * VekMathPoint(x, 0, 0.003 * size * x * x);
        const double place[] = {node.GetX(), node.GetY(), node.GetZ()};
        section.AddPoint(place);
      }
      VekCurve* const profile = factory->CreateSpline(section);
      const VekSurface* const gutter = factory->CreateTabulatedCylinder(
          profile, profile->GetLimits(), VekMathDirection(turn * VekMathVector(0, 1, 0)), -10, 20);
      const auto makeHills = [&](double height, double top) {
        // Parameters from 0 to 1 map to x and y from -40 to 40. The height is even in both x and
        // y, which is what makes equal places come in pairs.
        const auto eval = [&](double u, double v) {
          const double x = 80 * u - 40, y = 80 * v - 40;
          return turn * VekMathPoint(x, y, height - top * std::cos(x * VekPI / 20) * std::cos(0.05 * y));
        };
        return MakeSplineSurface(factory, eval, 100, 100, 14, 14);
      };
      // The opposite sign of top turns crests towards crests. For size 10, at x = 20 or -20 and y
      // = 0, hills rises to 5 and hanging comes down to 25, so two places share the least gap of
      // 20.
      const VekSurface *const hills = makeHills(0, 0.5 * size), *const hanging = makeHills(30, -0.5 * size);

      std::vector<VekMathPoint> told;
      for (const VekSurface* const surface : {gutter, hills}) {
        // The point lies in the plane of symmetry, so a foot at x has an equal one at -x. For size
        // 10 it is at height 20, and on the exact parabola the nearest feet are near x = 10.5 and
        // -10.5.
        const std::unique_ptr<VekDistanceMinPtSur> toPoint(VekCreateDistanceMin(
            factory, model.newest, turn * VekMathPoint(0, 1, 10 + size), surface, 1, VekSkillRunNow));
        ASSERT_TRUE(toPoint->NextPoint());
        told.push_back(surface->EvalPoint(toPoint->GetSurParam()));
        const VekCurve* const line = factory->CreateLine(turn * VekMathPoint(-39, 1, 1), turn * VekMathPoint(39, 1, 1));
        for (const VekDistanceType type : {VekAbsoluteMinDist, VekAbsoluteMaxDist}) {
          const std::unique_ptr<VekDistanceCrvSur> toLine(
              VekCreateDistance(factory, model.newest, line, surface, type, VekSkillRunNow));
          ASSERT_TRUE(toLine->NextPoint());
          told.push_back(line->EvalPoint(toLine->GetCrvParam()));
        }
      }
      for (const bool isExchanged : {false, true}) {
        const std::unique_ptr<VekDistanceSurSur> toSurface(
            VekCreateDistance(factory, model.newest, isExchanged ? hanging : hills, isExchanged ? hills : hanging,
                              VekAbsoluteMinDist, VekSkillRunNow));
        ASSERT_TRUE(toSurface->NextPoint());
        // The place is read on hills in both orders, so the last two entries of told can be
        // compared directly.
        told.push_back(toSurface->GetCartesianPoint(hills)->GetMathPoint());
      }
      if (first.empty()) first = told;
      // Entries must be pushed in the same order for each angle, because first and told are
      // matched by index. Turning the places of angle 0 gives the places expected here.
      for (size_t i = 0; i < told.size(); ++i)
        EXPECT_NEAR(told[i].DistanceTo(turn * first[i]), 0, 1e-3) << size << " " << angle << " " << i;
      EXPECT_NEAR(told.back().DistanceTo(told[told.size() - 2]), 0, 1e-3) << size << " " << angle;
    }
  }
}
