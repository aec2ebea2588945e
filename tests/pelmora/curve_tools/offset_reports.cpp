// How the parameters of a surface and its offset correspond.
#include <gtest/gtest.h>

#include <cmath>

#include "TestModel.h"
#include "VekCylinder.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekOffsetSurface.h"
#include "VekPlane.h"
#include "pelmora/curve_tools/VekOffsetReport.h"

namespace {

// Pairs surfaces with their offsets and asks VekOffsetReport to carry parameters from one to the
// other and back. The model makes cylinders and planes that can be turned or flipped, to be handed
// over as the shape of an offset. Such a shape has its parameters elsewhere than the surface it
// belongs to, and the report has to find the link through space. Everything is built at two
// scales.
struct Model : TestModel {
  using TestModel::TestModel;
  VekGeoFactoryProtected* const maker = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory);
  VekSurface* Cylinder(double radius, double turn, bool isUpsideDown = false) {
    const double c = std::cos(turn), d = std::sin(turn), up = isUpsideDown ? -1 : 1;
    // Turned over, the cylinder starts at the top and runs down, so it still covers heights 0 to
    // 20. The second direction is flipped along with the axis, which keeps the system
    // right-handed.
    const VekMathAxis axis({0, 0, isUpsideDown ? 20 * s : 0}, {c, d, 0}, VekMathVector(-d, c, 0) * up, {0, 0, up});
    return factory->CreateCylinder(axis, radius * s, 0, 20 * s, 0, Vek2PI);
  }
  VekSurface* Plane(double height, double turn) {
    const double c = std::cos(turn), d = std::sin(turn);
    return factory->CreatePlane(
        VekMathPlane(VekMathPoint(3 * s, 4 * s, height * s), VekMathVector(c, d, 0), VekMathVector(-d, c, 0)));
  }
};

}  // namespace

TEST(OffsetReports, FollowAnyShapeThroughSpace) {
  for (const double scale : {1., 1e-3}) {
    Model m(scale);
    VekSurface *const cylinder = m.Cylinder(10, 0), *const plane = m.Plane(0, 0);
    // With a shape the offset takes that surface as it is; without one the factory works it out
    // from the limits. The shapes below therefore need the fitting radius, 10 + 3 = 13 or 10 - 4 =
    // 6.
    const auto offset = [&](double d, VekSurface* of, VekSurface* shape) -> VekSurface* {
      return shape ? m.maker->CreateOffsetSurface(d * scale, of, shape)
                   : m.maker->CreateOffsetSurface(d * scale, of, of->GetMaxLimits());
    };
    VekSurface* const by3 = offset(3, cylinder, nullptr);
    // Distances add up along a chain: 3 + 2 = 5 for an offset of an offset, and 3 to one side with
    // 2 to the other are 5 apart. Parameters are the same only where no shape was given.
    const struct {
      const char* name;
      VekSurface *surface, *offset;
      double distance;
      bool isSame;
    } cases[] = {
        {"plain", cylinder, by3, 3, true},
        {"back", by3, cylinder, 3, true},
        {"of an offset", cylinder, offset(2, by3, nullptr), 5, true},
        {"of one surface", by3, offset(-2, cylinder, nullptr), 5, true},
        {"turned", cylinder, offset(3, cylinder, m.Cylinder(13, 2)), 3, false},
        {"turned back", offset(3, cylinder, m.Cylinder(13, -3)), cylinder, 3, false},
        {"half a turn", cylinder, offset(-4, cylinder, m.Cylinder(6, VekPI)), 4, false},
        {"upside down", cylinder, offset(3, cylinder, m.Cylinder(13, 1, true)), 3, false},
        {"plane", plane, offset(7, plane, m.Plane(7, 0.3)), 7, false},
    };
    for (const auto& c : cases) {
      SCOPED_TRACE(testing::Message() << c.name << " at scale " << scale);
      ASSERT_TRUE(c.surface && c.offset);
      VekOffsetReport report(m.factory, m.newest, c.surface, c.offset);
      ASSERT_TRUE(report.Run());
      EXPECT_EQ(report.IsIsoParametricUV(), c.isSame);
      VekMathTransformation2D map;
      // A linear map is handed out only where the parameters differ; for equal ones the answer is
      // no.
      EXPECT_EQ(report.GetLinearTransfoUV(map, false), !c.isSame);
      for (const double u : {1., 20., 45.})
        for (const double v : {2., 18.}) {
          const VekSurParam in = c.surface->CreateParam(u * scale, v * scale);
          VekSurParam out, back;
          ASSERT_TRUE(report.GetEquivalentParam(in, out, true));
          // Checks the way there by distance in space, then the way back by parameters. Dividing
          // by the scale makes 1e-9 equally strict for both models.
          EXPECT_NEAR(c.surface->EvalPoint(in).DistanceTo(c.offset->EvalPoint(out)) / scale, c.distance, 1e-9);
          ASSERT_TRUE(report.GetEquivalentParam(out, back, false));
          EXPECT_NEAR(in.DistanceTo(back) / scale, 0, 1e-9);
        }
    }

    // Neither pair belongs together: a cylinder with a plane, and a plane with the offset of the
    // cylinder. After the failed run the report must refuse each question.
    VekOffsetReport strangers(m.factory, m.newest, cylinder, plane), far(m.factory, m.newest, plane, by3);
    VekSurParam out;
    for (VekOffsetReport* report : {&strangers, &far}) {
      EXPECT_FALSE(report->Run());
      EXPECT_FALSE(report->IsIsoParametricUV());
      EXPECT_FALSE(report->GetEquivalentParam(cylinder->CreateParam(1, 1), out, true));
    }
  }
}
