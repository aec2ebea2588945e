// Constructions with circles as other programs write them: of rational arcs whose control points have few decimals, so
// that there are slight kinks where these join. Contacts lie at such joints.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <vector>

#include "ImportedShapes.h"
#include "TestModel.h"
#include "VekMathPlane.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPNurbs.h"
#include "VekPlane.h"
#include "VekPointOnSurface.h"
#include "pelmora/construction/VekCornerPCrvPCrv.h"
#include "pelmora/construction/VekCornerPtPCrv.h"
#include "pelmora/construction/VekTangentLinePCrvPCrv.h"
#include "pelmora/construction/VekTangentLinePtPCrv.h"
#include "pelmora/construction/VekTriTangentPCrv.h"
#include "pelmora/factories/ConstructionFactories.h"

namespace {

// A drawing that is turned about its origin.
struct Drawing : TestModel {
  explicit Drawing(double angle) : angle(angle) {}
  VekSurParam At(double x, double y) const {
    return plane->CreateParam(x * std::cos(angle) - y * std::sin(angle), x * std::sin(angle) + y * std::cos(angle));
  }
  VekPointOnSurface* Point(double x, double y) { return factory->CreatePointOnSurface(At(x, y), plane); }
  VekPCurve* Line(double y) { return factory->CreatePLine(At(-200, y), At(200, y), plane); }
  // The points are turned first and rounded after, so each angle shifts them differently off the
  // true circle, by up to half a unit in either coordinate.
  VekPCurve* Circle(double x, double radius, double unit) {
    std::vector<double> poles, weights;
    for (const auto& [cosine, sine] : kImportedCorners) {
      const VekSurParam at = At(x + radius * cosine, radius * sine);
      for (const double value : {at.GetParamU(), at.GetParamV()}) poles.push_back(std::round(value / unit) * unit);
      // The size is read before the push, so the weights run 1, 0.7071, 1, 0.7071 and so on,
      // beginning with 1.
      weights.push_back(std::pow(0.5, 0.5 * (weights.size() % 2)));
    }
    return factory->CreatePNurbs(MakeKnots(2, {0, 1, 2, 3, 4}, {2, 2, 2}), 1, poles.data(), weights.data(), plane);
  }

  const double angle;
  VekPlane* const plane = factory->CreatePlane(VekMathPlane());
};

}  // namespace

TEST(ImportedCurves, AreTouchedOnceWhereTheirArcsJoin) {
  constexpr double R = 10, r = 100;
  for (const double unit : {1e-3, 1e-4, 1e-5, 1e-7})
    for (int turn = 0; turn < 20; ++turn) {
      SCOPED_TRACE(testing::Message() << "unit " << unit << ", turn " << turn);
      Drawing m(0.37 * turn);
      VekPCurve* const circle = m.Circle(0, R, unit);
      // Takes ownership of a new operator. The temporary lives to the end of the full expression,
      // so a count may be read from it directly before it is deleted.
      const auto hold = [](auto* op) { return std::unique_ptr<std::remove_pointer_t<decltype(op)>>(op); };
      const auto find = [&](const VekPCurve* other) {
        return hold(VekCreateTangentLinePCrvPCrv(m.factory, m.newest, circle, other, VekSkillRunNow, 1))
            ->GetNumberOfTangentLines();
      };
      // Radii of 10 with centres 50 apart leave the circles separate: two outer and two inner
      // lines. A contact at a joint that was found on both arcs would raise the count.
      EXPECT_EQ(find(m.Circle(50, R, unit)), 4);
      EXPECT_EQ(find(m.factory->CreatePCircle(R, m.At(50, 0), 0, 8 * std::atan(1), m.plane)), 4);
      const auto findThrough = [&](double x, double y) {
        return hold(VekCreateTangentLinePtPCrv(m.factory, m.newest, m.Point(x, y), circle, VekSkillRunNow, 1))
            ->GetNumberOfTangentLines();
      };
      // From (10, 10) the lines are x = 10 and y = 10, touching at (10, 0) and (0, 10). The next
      // two points lie on the circle itself, where both lines fall into one.
      EXPECT_EQ(findThrough(R, R), 2);
      EXPECT_EQ(findThrough(R, 0), 1);
      EXPECT_EQ(findThrough(0.6 * R, 0.8 * R), 1);
      // A circle between y = 8 and y = -8 has radius 8 and its centre on y = 0, and it meets the
      // big circle at (10, 0) or (-10, 0).
      EXPECT_EQ(
          hold(VekCreateTriTangentPCrv(m.factory, m.newest, circle, -1, m.Line(8), -1, m.Line(-8), 1, VekSkillRunNow))
              ->GetNumberOfPCircles(),
          2);
      // With radius 100 above y = -100 the centre lies on y = 0, so the contacts are again at (10,
      // 0) and (-10, 0).
      EXPECT_EQ(hold(VekCreateCornerPCrvPCrv(m.factory, m.newest, circle, -1, m.Line(-r), 1, r, VekSkillRunNow))
                    ->GetNumberOfCorners(),
                2);
      // The arc of a corner passes through its point, also where it is much larger than the circle.
      const auto corner =
          hold(VekCreateCornerPtPCrv(m.factory, m.newest, m.Point(R + r, r), circle, -1, r, VekSkillRunNow));
      // One solution has its centre at (110, 0): 100 from the point (110, 100) and 110 from the
      // origin, so it touches at (10, 0).
      EXPECT_EQ(corner->GetNumberOfCorners(), 2);
      while (corner->NextCorner()) {
        VekSurParam centre;
        static_cast<const VekPCircle*>(corner->GetCircle())->GetCenter(centre);
        EXPECT_NEAR(centre.DistanceTo(m.At(R + r, r)), r, 1e-4);
      }
    }
}
