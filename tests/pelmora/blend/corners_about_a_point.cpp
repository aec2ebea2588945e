// Places of surfaces at one distance from a point.
#include <gtest/gtest.h>

#include <cmath>

#include "BlendModel.h"
#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "VekCartesianPoint.h"
#include "VekError.h"
#include "VekMathConstants.h"
#include "VekNurbsSurface.h"
#include "VekPCircle.h"
#include "VekPoint.h"
#include "VekSphere.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekEuclidianCornerTool.h"

namespace {

// The length of all places. Each lies at the radius, and the places run round the point as the side says.
double ExpectCorner(VekConnect& blend, const VekMathPoint& point, const VekSurface& surface,
                    const VekEuclidianCornerTool& tool) {
  constexpr int kPlaces = 400;
  const double resolution = surface.GetToleranceObject().Resolution();
  double length = 0;
  blend.Run();
  for (blend.Beginning(); blend.Next();) {
    const auto* const contact = dynamic_cast<const VekPCurve*>(blend.GetPiece()->GetGuide(1));
    VekMathPoint last;
    for (int k = 0; k <= kPlaces; ++k) {
      VekCrvParam on;
      on.SetParam(double(k) / kPlaces, contact->GetLimits());
      const VekMathPoint place = contact->EvalPoint(on);
      EXPECT_NEAR(place.DistanceTo(point), tool.GetRadius(), resolution) << k;
      VekSurParam uv;
      VekMathVector normal;
      contact->GetSurParam(on, uv);
      surface.EvalNormal(uv, normal);
      // Circles of a parameter plane run to the left whatever the side.
      const int side = contact->IsATypeOf(VekPCircle::kType) ? 1 : tool.GetSide();
      if (k > 0) {
        EXPECT_GT((normal ^ (place - point)) * (place - last) * side, 0) << k;
        length += place.DistanceTo(last);
      }
      last = place;
    }
  }
  return length;
}

}  // namespace

TEST(Corners, AreCirclesOnPlanesAndSpheres) {
  BlendModel model;
  VekSurface* const plane = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, -50, 50, 50);
  VekSurface* const sphere = model.factory->CreateSphere(VekMathAxis(), 40);
  VekSurface* const flat = MakeSplineSurface(
      model.factory, [](double u, double v) { return VekMathPoint(60 * u - 30, 60 * v - 30, 0); }, 60, 60);
  const struct {
    VekMathPoint point;
    VekSurface* surface;
    double radius, length;
  } cases[] = {
      {{0, 0, 0}, plane, 10, 10 * VekPI},  // half of it
      {{20, 0, 0}, plane, 10, 10 * Vek2PI}, {{20, 0, 8}, plane, 10, 6 * Vek2PI},
      {{20, 0, 12}, plane, 10, 0},          {{40, 0, 0}, sphere, 20, 40 * std::sin(2 * std::asin(0.25)) * Vek2PI},
      {{1, 2, 0}, flat, 10, 10 * Vek2PI}};
  for (const auto& c : cases)
    for (const int side : {1, -1}) {
      VekEuclidianCornerTool tool(model.newest, side, c.radius);
      const std::unique_ptr<VekConnect> blend =
          model.Create({nullptr, 1, model.factory->CreateCartesianPoint(c.point)}, {c.surface, 1}, tool);
      EXPECT_NEAR(ExpectCorner(*blend, c.point, *c.surface, tool), c.length, 0.02) << &c - cases;
    }
}

TEST(Corners, CanBeReplayed) {
  CheckReplay("VekConnectPtSur", [](bool isFirst) {
    BlendModel model;
    VekSurface* const plane = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, -50, 50, 50);
    VekEuclidianCornerTool tool(model.newest, 1, isFirst ? 10 : 11);
    model.Create({nullptr, 1, model.factory->CreateCartesianPoint({5, 0, 0})}, {plane, 1}, tool)->Run();
  });
}
