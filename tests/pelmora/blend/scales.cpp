// A blend does not depend on the scale of its model.
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <string>
#include <vector>

#include "BlendModel.h"
#include "RandomSurfaces.h"
#include "SplineSurface.h"
#include "VekCartesianPoint.h"
#include "VekCircle.h"
#include "VekCylinder.h"
#include "VekGeoFactoryProtected.h"
#include "VekIPGMConnectTool.h"
#include "VekLaw.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMergedCurve.h"
#include "VekNurbsSurface.h"
#include "VekOzmItfProtectedServices.h"
#include "pelmora/blend/VekChamferTool.h"
#include "pelmora/blend/VekChordalFilletTool.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/blend/VekVariableChordalFilletTool.h"
#include "pelmora/blend/VekVariableCircleFilletTool.h"
#include "pelmora/blend/VekVariableFilletTool.h"
#include "pelmora/factories/BlendFactories.h"

namespace {

// Shapes are described in the sizes of scale 1: lengths are multiplied by s on their way to the
// factory, while angles pass unchanged. A shape added here must do the same, or the models
// compared below are no longer similar to one another.
struct ScaledModel : BlendModel {
  using BlendModel::BlendModel;

  // With a radius of 20 and s = 100 the cylinder has the radius 2000 and reaches 3000 to either
  // side of the origin. The start angle moves just the seam, since a full turn follows it.
  VekSurface* Hole(const VekMathVector& x, const VekMathVector& y, const VekMathVector& axis, double radius,
                   double start = 0) {
    return factory->CreateCylinder(VekMathAxis({}, x, y, axis), radius * s, -30 * s, 30 * s, start, start + 2 * VekPI);
  }
  VekSurface* Hill() {
    return MakeSplineSurface(
        factory,
        [this](double u, double v) {
          // x and y stay unscaled to the end, because the sine and the square are not linear:
          // scaled arguments would give a hill of another shape. At u = 0.5 and v = 1 they are 50
          // and 60, and the height is 36 - 4.2 + 14.4 = 46.2 times s.
          const double x = 100 * u, y = 120 * v - 60;
          return VekMathPoint(x * s, y * s, (0.6 * y + 8 * std::sin(0.05 * x + 0.02 * y) + 0.004 * y * y) * s);
        },
        100 * s, 120 * s);
  }
  VekEdgeCurve* Edge(VekCurve* curve) {
    return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateMergedCurve(curve);
  }
  std::unique_ptr<VekConnect> Connect(VekCurve* first, VekCurve* second, VekConnectTool& tool) {
    auto* const itf = static_cast<VekIPGMConnectTool*>(
        VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
    std::unique_ptr<VekConnect> blend(CreateConnect(factory, newest, Edge(first), nullptr, 0, 0, nullptr, 0, 0,
                                                    Edge(second), nullptr, 0, 0, nullptr, 0, 0, itf, VekSkillUnrun));
    itf->Release();
    return blend;
  }
};

// What a caller sees of a blend, with all lengths in model units.
std::vector<double> Describe(VekConnect& blend, double scale) {
  // The list holds three counts, then ten numbers for each piece: four without a unit and the
  // coordinates of two points. Two pieces thus give 23 numbers, and blends with different numbers
  // of pieces differ in length.
  std::vector<double> told;
  for (const short kind : {1, 2, 3}) told.push_back(blend.GetNumberOfInits(kind));
  for (blend.Beginning(); blend.Next();) {
    VekConnectPieceCx2& piece = *blend.GetPiece();
    const int along = piece.GetGuide(0) ? 0 : 1;
    VekCrvParam start, end;
    int orientation, kind;
    // The limits have to be read first: start and end are empty until then, and TwistedSurface and
    // the points below need them.
    piece.GetSupportCurveLimits(start, end, orientation, along);
    piece.TwistedSurface(start, end, along, kind);
    for (const double number :
         {double(orientation), double(kind), double(piece.GetConfiguration()), double(piece.GetNumberOfPoints())})
      told.push_back(number);
    const VekCurve* const guide = piece.GetGuide(along);
    for (const VekCrvParam& at : {start, end}) {
      const VekMathPoint place = guide->EvalPoint(guide->CreateParam(at.GetParam()));
      // Dividing by the scale makes the models comparable: 500 at scale 100 and 0.05 at scale 0.01
      // are both told as 5.
      for (const double x : {place.GetX(), place.GetY(), place.GetZ()}) told.push_back(x / scale);
    }
  }
  return told;
}

}  // namespace

// Half of them hold whole stretches of places that a search may take for a start.
TEST(Blends, AreTheSameAtAnyScale) {
  using Maker = std::function<std::unique_ptr<VekConnect>(ScaledModel&, VekConnectTool&)>;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  constexpr unsigned kFoldingPair = 94;  // of random surfaces: a blend ends where one of them folds
  const struct {
    const char* name;
    double radius;
    Maker make;
  } cases[] = {
      {"on a hill", 6,
       [](ScaledModel& m, VekConnectTool& tool) {
         VekSurface* const floor =
             m.Plane({}, VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0), 0, -60 * m.s, 100 * m.s, 60 * m.s);
         return m.Create({floor, 1}, {m.Hill(), 1}, tool);
       }},
      {"to a fold", 10,
       [](ScaledModel& m, VekConnectTool& tool) {
         // Both supports are drawn in turn from one generator with a fixed seed, so another draw
         // before them would change the pair.
         RandomSurfaces random(m.factory, kFoldingPair, 100 * m.s);
         VekSurface* supports[2];
         for (VekSurface*& support : supports) support = random.MakeAny();
         std::unique_ptr<VekConnect> blend = m.Create({supports[0], 1}, {supports[1], 1}, tool);
         blend->MarkSupport(0), blend->MarkSupport(1);
         return blend;
       }},
      {"resting in two holes", 20,
       [=](ScaledModel& m, VekConnectTool& tool) {
         // The ball is as wide as the holes, so its centre lies on both axes, at the origin, and
         // it touches each hole along a whole circle. The 0.3 turns the seam of the second hole.
         return m.Create({m.Hole(x, y, z, 20), -1}, {m.Hole(y, z, x, 20, 0.3), -1}, tool);
       }},
      {"about a point on an axis", 3,
       [=](ScaledModel& m, VekConnectTool& tool) {
         // A ball of radius 3 in a hole of radius 4 has its centre 1 off the axis. To pass through
         // the origin as well, the centre must lie sqrt(9 - 1) = 2.83 along the axis, at whatever
         // angle, so the contacts fill whole circles.
         return m.Create({nullptr, 0, m.factory->CreateCartesianPoint({})}, {m.Hole(x, y, z, 4), -1}, tool);
       }},
      {"about a point on an axis, beyond it", 5,
       [=](ScaledModel& m, VekConnectTool& tool) {
         // The radius now exceeds that of the hole: seen from the contact, the centre lies 1
         // beyond the axis, and sqrt(25 - 1) = 4.90 along it.
         return m.Create({nullptr, 0, m.factory->CreateCartesianPoint({})}, {m.Hole(x, y, z, 4), -1}, tool);
       }},
      {"resting on an edge", 5,
       [=](ScaledModel& m, VekConnectTool& tool) {
         // The line is the axis of the circle. A centre 5 away from the line is 2 outside the
         // circle, so it lies sqrt(25 - 4) = 4.58 above or below it: one contact stays at its
         // height while the other runs along the arc.
         return m.Connect(m.factory->CreateLine(VekMathPoint(0, 0, -20 * m.s), VekMathPoint(0, 0, 20 * m.s)),
                          m.factory->CreateCircle(3 * m.s, VekMathPlane({}, x, y), 0, 2), tool);
       }},
      {"between edges", 30,
       [=](ScaledModel& m, VekConnectTool& tool) {
         return m.Connect(
             m.factory->CreateLine(VekMathPoint(-50 * m.s, 3 * m.s, 0), VekMathPoint(60 * m.s, 0, 9 * m.s)),
             m.factory->CreateCircle(25 * m.s, VekMathPlane({}, x, y), 0, 5), tool);
       }},
  };
  for (const auto& c : cases) {
    std::vector<double> expected;
    for (const double scale : {1., 100., 0.01}) {
      SCOPED_TRACE(testing::Message() << c.name << " at " << scale);
      ScaledModel model(scale);
      VekConstantFilletTool tool(model.newest, c.radius * scale);
      const std::unique_ptr<VekConnect> blend = c.make(model, tool);
      ASSERT_EQ(blend->Run(), 0);
      ASSERT_GT(blend->GetNumberOfResults(), 0);
      const std::vector<double> told = Describe(*blend, scale);
      // A description holds at least its three counts, so expected is empty in the first round
      // alone, and scale 1 becomes the reference.
      if (expected.empty()) expected = told;
      ASSERT_EQ(told.size(), expected.size());
      // The tolerance is in units of scale 1, so it means 0.1 at scale 100 and 1e-5 at scale 0.01.
      // Counts are whole numbers and have to agree exactly.
      for (size_t k = 0; k < told.size(); ++k) EXPECT_NEAR(told[k], expected[k], 1e-3) << k;
    }
  }
}

TEST(Blends, OfEveryMeasureAreTheSameAtAnyScale) {
  // An index into what Describe returns: 0 to 2 are the counts of starts, 3 to 5 the orientation,
  // kind and configuration of the first piece, and 6 its number of points.
  constexpr size_t kRows = 6;  // what tells their number: rounding may lead to a few more
  constexpr double kMore = 3;
  std::vector<std::vector<double>> expected;
  for (const double scale : {1., 100., 0.01}) {
    ScaledModel model(scale);
    const double s = scale;
    VekSurface* const floor =
        model.Plane({}, VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0), 0, -60 * s, 100 * s, 60 * s);
    VekSurface* const hill = model.Hill();
    VekCurve* const spine = model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(100 * s, 0, 0));
    const VekCrvLimits on = spine->GetLimits();
    // The mapping takes the spine's own parameter to 0..1 and the size law takes that to a length,
    // so the middle of the spine gets 6 * s whatever the range of its parameter is.
    VekLaw *const size = model.factory->CreateLinearLaw(0, 4 * s, 1, 8 * s), *const mapping =
                                                                                 model.factory->CreateLinearLaw(
                                                                                     on.GetLowParam(), 0,
                                                                                     on.GetHighParam(), 1);
    // Distances grow with the scale, but the angle of 0.4 must not.
    const std::unique_ptr<VekConnectTool> tools[] = {
        std::make_unique<VekChamferTool>(model.newest, 6 * s, 4 * s, VekChamferD1D2ToolType),
        std::make_unique<VekChamferTool>(model.newest, 6 * s, 0.4, VekChamferD1A1ToolType),
        std::make_unique<VekChamferTool>(model.newest, 6 * s, 0.4, VekChamferDA1ToolType),
        std::make_unique<VekChamferTool>(model.newest, 6 * s, 5 * s, VekChamferApproxD1D2ToolType),
        std::make_unique<VekChordalFilletTool>(model.newest, 6 * s),
        std::make_unique<VekVariableFilletTool>(model.newest, spine, size, mapping),
        std::make_unique<VekVariableChordalFilletTool>(model.newest, spine, size, mapping),
        std::make_unique<VekVariableCircleFilletTool>(model.newest, spine, spine, size, mapping)};
    for (size_t i = 0; i < std::size(tools); ++i) {
      SCOPED_TRACE(testing::Message() << tools[i]->GetType() << " at " << scale);
      const std::unique_ptr<VekConnect> blend = model.Create({floor, 1}, {hill, 1}, *tools[i]);
      blend->Run();
      ASSERT_GT(blend->GetNumberOfResults(), 0);
      const std::vector<double> told = Describe(*blend, scale);
      // Holds at the first scale alone, when the list grows by one entry for each tool; later it
      // is longer than i.
      if (expected.size() == i) expected.push_back(told);
      ASSERT_EQ(told.size(), expected[i].size());
      for (size_t k = 0; k < told.size(); ++k) EXPECT_NEAR(told[k], expected[i][k], k == kRows ? kMore : 1e-3) << k;
    }
  }
}
