// Curves that are carried from one surface to another through a plane.
#include <gtest/gtest.h>

#include <cmath>

#include "BlendModel.h"
#include "TemporaryFolder.h"
#include "VekCartesianPoint.h"
#include "VekCylinder.h"
#include "VekError.h"
#include "VekIPGMConnectTool.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathFunctionXY.h"
#include "VekMathInterval2D.h"
#include "VekMathPolynomXY.h"
#include "VekOzmItfProtectedServices.h"
#include "VekOzmOutput.h"
#include "VekOzmReplayRecord.h"
#include "VekOzmStream.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPoint.h"
#include "VekPointOnSurface.h"
#include "VekSphere.h"
#include "VekSurface.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekCurveMappingOpeTool.h"
#include "pelmora/blend/VekSurTo2DGlobalCompositionMapping.h"
#include "pelmora/blend/VekSurTo2DGlobalPlanarMapping.h"
#include "pelmora/blend/VekSurTo2DMapping.h"
#include "pelmora/factories/BlendFactories.h"

// Checks curves and points that are carried onto a surface by way of a shared plane. One mapping
// evaluates surface parameters into the plane, and a second one inverts the plane coordinates on
// the target surface. A VekCurveMappingOpeTool joins the two and is handed to a VekConnect, whose
// piece then holds the image as a guide curve or a contact point. Expected values come from closed
// formulas for circles, ellipses and planes. The tests cover built-in planar and polynomial
// mappings as well as small hand-written ones that stop early or keep parameters as they are.
TEST(MappedCurves, GoAlongADirectionFromPlaneToPlane) {
  BlendModel model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -50, 50, 50);
  // The second point lies 5 away from the first, (4, 0, 3) apart, so a limit of 12.5 along the
  // slope reaches x = 12.5 * 4 / 5 = 10. The height of the roof above a place is 50 + 3x / 4.
  VekSurface* const roof = model.Plane({0, 0, 50}, {4, 0, 53}, {0, 1, 50}, -50, -50, 12.5, 50);  // up to x = 10
  VekSurface* const ball = model.factory->CreateSphere(VekMathAxis(), 40);
  VekPCircle* const circle = model.factory->CreatePCircle(20, floor->CreateParam(0, 0), 0, Vek2PI, floor);

  // Turned by a third of a right angle in the plane, and back on the way to the roof: a written copy does as well.
  const double c = std::cos(VekPI / 6), s = std::sin(VekPI / 6);
  // Both mappings use this same frame, so its turn and its shifted origin cancel and what remains
  // is a projection along z. Were the turn lost on one side only, the images below would land
  // elsewhere.
  const VekMathAxis turned({3, 2, 1}, {c, s, 0}, {-s, c, 0}, {0, 0, 1});
  VekSurTo2DGlobalPlanarMapping* above = CreatePlanarMapping(model.factory, turned);
  VekOzmStream out;
  above->Stream(out);
  std::vector<char> bytes(out.GetLength());
  out.GetMemoryCopy(bytes.data(), bytes.size());
  VekOzmStream in(bytes.data(), bytes.size());
  VekSurTo2DGlobalMapping* copy;
  VekSurTo2DGlobalMapping::UnStream(in, model.factory, copy);
  ASSERT_NE(copy, nullptr);
  // The way in uses the original and the way out uses the copy read from the stream, so a frame
  // that was written or read wrongly shows up in the result.
  const std::unique_ptr<VekSurTo2DMapping> fromFloor(above->CreateLocalMapping(floor, 0, floor->GetLimits())),
      toRoof(copy->CreateLocalMapping(roof, 0, roof->GetLimits()));
  // A sphere is no plane, so a planar mapping has to refuse it by throwing.
  EXPECT_THROW(above->CreateLocalMapping(ball, 0, ball->GetLimits()), VekError::ThrowSmartPtr);

  // The tool gets bare pointers to the two local mappings, so they are declared before it and
  // outlive it. For the same reason the tool stands before the connects that work with it.
  VekCurveMappingOpeTool tool(model.newest, fromFloor.get(), toRoof.get());
  auto* const itf = static_cast<VekIPGMConnectTool*>(
      VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
  const std::unique_ptr<VekConnect> blend(
      CreateConnect(model.factory, model.newest, static_cast<VekCurve*>(circle), 1, roof, 1, itf, VekSkillUnrun));
  // Gives back the reference that QueryInterface took with VekOzmItfKeep. The tool itself lives on
  // the stack.
  itf->Release();
  blend->Run();
  ASSERT_EQ(blend->GetNumberOfResults(), 1);
  blend->Beginning(), blend->Next();
  // Guide 1 lies on the roof. It keeps the part of the circle with x up to 10, which is the arc
  // from 60 to 300 degrees because 20 * cos(60°) = 10.
  const VekCurve* const image = blend->GetPiece()->GetGuide(1);
  for (int k = 0; k <= 100; ++k) {
    VekCrvParam on;
    on.SetParam(k / 100., image->GetLimits());
    const VekMathPoint place = image->EvalPoint(on);
    EXPECT_NEAR(std::hypot(place.GetX(), place.GetY()), 20, 1e-3) << k;
    // True for the first and the last sample only. The circle starts at (20, 0), off the roof, so
    // both ends of the image lie on the border.
    if (k % 100 == 0) {
      EXPECT_NEAR(place.GetX(), 10, 1e-3);  // there the roof ends
    }
  }
  // A point goes the same way.
  const std::unique_ptr<VekConnect> corner =
      model.Create({nullptr, 1, model.factory->CreateCartesianPoint({4, 7, 0})}, {roof, 1}, tool);
  corner->Run();
  ASSERT_EQ(corner->GetNumberOfResults(), 1);
  corner->Beginning(), corner->Next();
  VekGeometry* contact;
  int orientation;
  corner->GetPiece()->GetSupportContact(1, contact, orientation);
  ASSERT_TRUE(dynamic_cast<VekPoint*>(contact));
  // x and y stay 4 and 7, and the roof is 50 + 3 * 4 / 4 = 53 high there.
  EXPECT_LE(static_cast<VekPoint*>(contact)->GetMathPoint().DistanceTo({4, 7, 53}), 1e-3);

  delete copy;
  RemoveMapping(above);
  EXPECT_EQ(above, nullptr);
}

namespace {

// X = 2x + 1, Y = y, from the coordinates of a plane. It knows the way back up to X = `end`.
class Stretched : public VekSurTo2DMapping {
 public:
  // The validity is left at its default. The limit `end` is enforced by InvEval alone, through its
  // return code.
  Stretched(VekGeoFactory* factory, const VekSurface* plane, double end)
      : VekSurTo2DMapping(factory, plane, nullptr, VekMappingValidity{}), end_(end) {}
  unsigned char Eval(double u, double v, double& x, double& y, double& xu, double& xv, double& yu,
                     double& yv) const override {
    x = 2 * u + 1, y = v, xu = 2, xv = yu = 0, yv = 1;
    return 0;
  }
  // The way back is the identity and does not undo Eval. With such a mapping on both sides a curve
  // therefore comes out stretched instead of unchanged: (10, 0) goes to (21, 0) in the plane and
  // stays there on the target.
  unsigned char InvEval(double x, double y, double& u, double& v, double& ux, double& uy, double& vx,
                        double& vy) const override {
    // A nonzero code says that there is no image here. The outputs are left untouched in that
    // case.
    if (x > end_) return 1;
    u = x, v = y, ux = vy = 1, uy = vx = 0;
    return 0;
  }

 private:
  const double end_;
};

}  // namespace

// A circle becomes an ellipse, as far as the mapping goes. No record is written, for nobody could read it.
TEST(MappedCurves, EndWhereTheirFunctionsDo) {
  BlendModel model;
  const TemporaryFolder folder;
  VekOzmReplayRecord::Arm(folder.path.c_str(), "VekConnectCrvSur");
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -50, 50, 50);
  VekPCircle* const circle = model.factory->CreatePCircle(10, floor->CreateParam(0, 0), 0, Vek2PI, floor);
  // The ellipse spans X from -19 to 21. So 100 leaves it whole, 11 cuts it at X = 11, and -100
  // leaves nothing of it.
  for (const double end : {100., 11., -100.}) {
    SCOPED_TRACE(end);
    const Stretched mapping(model.factory, floor, end);
    VekCurveMappingOpeTool tool(model.newest, &mapping, &mapping);
    auto* const itf = static_cast<VekIPGMConnectTool*>(
        VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
    const std::unique_ptr<VekConnect> blend(
        CreateConnect(model.factory, model.newest, static_cast<VekCurve*>(circle), 1, floor, 1, itf, VekSkillUnrun));
    itf->Release();
    if (end == 100) {  // begins where the ellipse crosses a line, or at a place of the circle
      VekPLine* const wall = model.factory->CreatePLine(floor->CreateParam(11, -50), floor->CreateParam(11, 50), floor);
      // A rough guess: the parameter on the circle, then u and v on the floor. The wall parameter
      // is 57 above its low end at v = -50, which is v = 7 and agrees with start[2].
      double start[3] = {9, 13, 7}, param = wall->GetLimits().GetLowParam() + 57;
      unsigned char isUnmoved;
      ASSERT_TRUE(blend->ReportInit(wall, 1, start, param, isUnmoved, nullptr));
      // The wall stands at X = 11, so 2x + 1 = 11 gives x = 5 and an angle of 60 degrees. The
      // parameter of the circle runs by arc length, hence radius 10 times pi / 3.
      EXPECT_NEAR(start[0], 10 * VekPI / 3, 1e-3);
      EXPECT_NEAR(start[1], 11, 1e-3);
      EXPECT_NEAR(start[2], 10 * std::sin(VekPI / 3), 1e-3);
      // A quarter turn, 10 * pi / 2. Without a wall the place on the circle is given, and only its
      // image is sought: (0, 10) goes to (1, 10).
      start[0] = 5 * VekPI;
      ASSERT_TRUE(blend->ReportInit(nullptr, 0, start, param, isUnmoved, nullptr));
      EXPECT_NEAR(start[1], 1, 1e-3);
      EXPECT_NEAR(start[2], 10, 1e-3);
    }
    blend->Run();
    // The comparison counts as 1 or 0: one result while some of the ellipse can be reached, none
    // for -100.
    ASSERT_EQ(blend->GetNumberOfResults(), end > 0);
    if (end < 0) continue;
    VekOzmOutput out(VekOzmOutput::Memory);
    std::string told;
    blend->DumpOutput(out), out.Get(told);
    // Stopping at X = 11 is an ordinary end and must not be told as a warning.
    EXPECT_EQ(told.find("WARNING"), std::string::npos) << told;
    blend->Beginning(), blend->Next();
    const VekCurve* const image = blend->GetPiece()->GetGuide(1);
    // Starts below -19, the least X of the ellipse, so that the first sample replaces it.
    double most = -100;
    for (int k = 0; k <= 100; ++k) {
      VekCrvParam on;
      on.SetParam(k / 100., image->GetLimits());
      const VekMathPoint place = image->EvalPoint(on);
      EXPECT_NEAR(std::hypot((place.GetX() - 1) / 2, place.GetY()), 10, 1e-3) << k;
      most = std::max(most, place.GetX());
    }
    // Looser than the other checks because samples may miss the tip of the ellipse. With 100 equal
    // steps in angle the nearest is at most pi / 100 away, which costs 20 * (1 - cos(pi / 100)),
    // just under 0.01.
    EXPECT_NEAR(most, std::min(21., end), 0.01);
  }
  VekOzmReplayRecord::Arm(nullptr, nullptr);
  EXPECT_TRUE(folder.Files().empty());
}

// A circle passes the border of its surface by next to nothing.
TEST(MappedCurves, GoOnWhereTheyComeBack) {
  BlendModel model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -50, 50, 50);
  // Starting at 1.5, shortly before the top at pi / 2, puts the excursion near the start. With 0.1
  // beyond, the start itself lies off the plate. With 0.01 and 0.002 a short piece comes first,
  // then the gap, then the rest.
  VekPCircle* const circle = model.factory->CreatePCircle(20, floor->CreateParam(0, 0), 1.5, 1.5 + Vek2PI, floor);
  const Stretched mapping(model.factory, floor, 100);
  for (const double beyond : {0.1, 0.01, 0.002}) {
    SCOPED_TRACE(beyond);
    VekSurface* const plate = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -50, 50, 20 - beyond);
    const Stretched out(model.factory, plate, 100);
    VekCurveMappingOpeTool tool(model.newest, &mapping, &out);
    auto* const itf = static_cast<VekIPGMConnectTool*>(
        VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
    const std::unique_ptr<VekConnect> blend(
        CreateConnect(model.factory, model.newest, static_cast<VekCurve*>(circle), 1, plate, 1, itf, VekSkillUnrun));
    itf->Release();
    // The expected length is that of the circle, not of its stretched image. Off the plate is an
    // arc of 2 * acos(1 - beyond / 20) at radius 20. For 0.002 that is still about 0.57, well over
    // the tolerance, so a gap that was skipped unnoticed would fail.
    EXPECT_NEAR(RunAndMeasure(*blend, 2)[1], 40 * (VekPI - std::acos(1 - beyond / 20)), 0.1);
  }
}

// A pipe is unrolled: the two ends of a ring round it are one place in space.
TEST(MappedCurves, KeepTheirVerticesAtASeam) {
  class Same : public VekSurTo2DMapping {
   public:
    Same(VekGeoFactory* factory, const VekSurface* surface)
        : VekSurTo2DMapping(factory, surface, nullptr, VekMappingValidity{}) {}
    unsigned char Eval(double u, double v, double& x, double& y, double& xu, double& xv, double& yu,
                       double& yv) const override {
      x = u, y = v, xu = yv = 1, xv = yu = 0;
      return 0;
    }
    unsigned char InvEval(double x, double y, double& u, double& v, double& ux, double& uy, double& vx,
                          double& vy) const override {
      // The identity is its own inverse, and the derivatives come in the same order both ways, so
      // Eval serves for both.
      return Eval(x, y, u, v, ux, uy, vx, vy);
    }
  };
  BlendModel model;
  VekSurface* const pipe = model.factory->CreateCylinder(VekMathAxis(), 10, 0, 30, 0, Vek2PI);
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  const Same in(model.factory, pipe), out(model.factory, floor);
  VekCurveMappingOpeTool tool(model.newest, &in, &out);
  // Parameters on the pipe run by arc length, so 0 and 20 * pi are the two sides of the seam at
  // radius 10.
  for (const double u : {0., 20 * VekPI}) {
    VekPoint* const vertex = model.factory->CreatePointOnSurface(pipe->CreateParam(u, 5), pipe);
    const std::unique_ptr<VekConnect> blend = model.Create({nullptr, 1, vertex}, {floor, 1}, tool);
    blend->Run();
    ASSERT_EQ(blend->GetNumberOfResults(), 1);
    blend->Beginning(), blend->Next();
    VekGeometry* contact;
    int orientation;
    blend->GetPiece()->GetSupportContact(1, contact, orientation);
    ASSERT_TRUE(dynamic_cast<VekPoint*>(contact));
    // The images lie about 62.8 apart although the vertices coincide in space. The vertex has to
    // be mapped by its own parameters, since projecting its position back onto the pipe could not
    // tell the two apart.
    EXPECT_LE(static_cast<VekPoint*>(contact)->GetMathPoint().DistanceTo({u, 5, 0}), 1e-3);
  }
}

TEST(MappedCurves, MayBeDeformed) {
  BlendModel model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -50, 50, 50);
  // X = 2x + y^2 / 100, Y = y, and back.
  constexpr double kX[] = {0, 0, 0.01, 2, 0, 0}, kBack[] = {0, 0, -0.005, 0.5, 0, 0}, kY[] = {0, 1};
  const VekMathPolynomXY x(1, 2, kX, 0, 0), back(1, 2, kBack, 0, 0), y(0, 1, kY, 0, 0);
  VekSurTo2DGlobalPlanarMapping* above = CreatePlanarMapping(model.factory, VekMathAxis());
  VekSurTo2DGlobalCompositionMapping* both = CreateCompositionMapping(model.factory, above, &x, &y, &back, &y);
  // Without functions for the way back this one can only evaluate forwards.
  VekSurTo2DGlobalCompositionMapping* oneWay = CreateCompositionMapping(model.factory, above, &x, &y, nullptr, nullptr);
  const std::unique_ptr<VekSurTo2DMapping> mapping(both->CreateLocalMapping(floor, 0, floor->GetLimits()));
  double at[2], d[4], uv[2], e[4];
  // X = 2 * 3 + 20^2 / 100 = 10, and back 10 / 2 - 0.005 * 20^2 = 3.
  EXPECT_EQ(mapping->Eval(3, 20, at[0], at[1], d[0], d[1], d[2], d[3]), 0);
  EXPECT_NEAR(at[0], 10, 1e-9);
  EXPECT_EQ(mapping->InvEval(at[0], at[1], uv[0], uv[1], e[0], e[1], e[2], e[3]), 0);
  EXPECT_NEAR(uv[0], 3, 1e-9);
  EXPECT_NEAR(uv[1], 20, 1e-9);
  // The derivatives there and back cancel each other.
  for (int i = 0; i < 2; ++i)
    for (int k = 0; k < 2; ++k) EXPECT_NEAR(e[2 * i] * d[k] + e[2 * i + 1] * d[2 + k], i == k, 1e-9);
  VekMathInterval2D image;
  EXPECT_EQ(mapping->ComputeImage(image), 0);
  // X is greatest at x = 50 and y = 50 or -50: 100 + 25.
  EXPECT_NEAR(image.GetX().GetMax(), 125, 1e-9);
  const std::unique_ptr<VekSurTo2DMapping> forwards(oneWay->CreateLocalMapping(floor, 0, floor->GetLimits()));
  EXPECT_THROW(forwards->InvEval(1, 1, uv[0], uv[1]), VekError::ThrowSmartPtr);
  // The compositions were built on `above`, so they go before it.
  RemoveMapping(both), RemoveMapping(oneWay), RemoveMapping(above);
}
