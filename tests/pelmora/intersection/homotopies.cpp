// Points followed while surfaces and edges are offset.

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <memory>
#include <string>

#include "MakeKnots.h"
#include "ReplayChecks.h"
#include "RunElsewhere.h"
#include "TestModel.h"
#include "VekCartesianPoint.h"
#include "VekCylinder.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactoryProtected.h"
#include "VekGeometricObjectsInputError.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekNurbsSurface.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekSimCurve.h"
#include "VekSphere.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekHomotopy3Sur.h"
#include "pelmora/intersection/VekHomotopyCrvSur.h"

// Sends a point along with surfaces and edges while their offsets grow from a start to an end
// value, and checks where it arrives or how far it came. The tests build their inputs with a Model
// of their own and create operators with VekSkillRunNow, so results are read straight after
// creation. Parameters come back on the supports that were passed in, so a place on an offset is
// computed from them. The last two tests replay recorded runs and feed a wrong record directly to
// the loader declared here.
extern "C" VekOzmOperator* VekLoadVekHomotopyCrvSur(VekOzmStream& stream, short levelOfRuntime, short version);

namespace {

struct Model : TestModel {
  VekSurface* Plane(const VekMathPoint& origin, const VekMathVector& normal) {
    return factory->CreatePlane(VekMathPlane(origin, normal));
  }
  VekSurface* Ball(double radius) {
    return factory->CreateSphere(VekMathAxis(VekMathPoint(), {0, 0, 1}, {1, 0, 0}, {0, 1, 0}), radius);
  }
  VekEdgeCurve* Edge(VekCurve* curve) {
    return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateSimCurve(curve);
  }
  // By how far the normal of the surface there leads: offsets are measured along it.
  static VekMathPoint Offset(const VekSurface* surface, const VekSurParam& param, double by) {
    // The sign of `by` picks the side. It is a distance only while the normal has unit length,
    // which the exact places expected below depend on.
    VekMathVector normal;
    surface->EvalNormal(param, normal);
    return surface->EvalPoint(param) + normal * by;
  }
};

}  // namespace

// Three planes at general angles: all three offset places are one.
TEST(Homotopy, FollowsACorner) {
  Model m;
  const VekMathPoint corner(1, 2, 3);
  VekSurface* const s[3] = {m.Plane(corner, {1, 0, 0.2}), m.Plane(corner, {0.3, 1, 0}),
                            m.Plane(corner, {0.1, -0.4, 1})};
  // Each surface is followed by its offset at the start and at the end. The start point has to fit
  // the first ones: the corner lies on all three planes, whose offsets begin at 0.
  const std::unique_ptr<VekHomotopy3Sur> op(VekCreateHomotopy3Sur(m.factory, m.newest, s[0], 0, 2, s[1], 0, -3, s[2], 0,
                                                                  5, m.factory->CreateCartesianPoint(corner),
                                                                  VekSkillRunNow));
  ASSERT_EQ(op->GetDiagnostic(), 1);
  VekMathPoint places[3];
  const double offsets[3] = {2, -3, 5};
  for (int i = 0; i < 3; ++i) {
    VekSurParam param;
    // Surfaces are counted from 1 here, but from 0 in the arrays.
    op->GetSurParam(i + 1, param);
    places[i] = Model::Offset(s[i], param, offsets[i]);
  }
  // Planes with independent normals have just one point in common, so if the three places agree,
  // the corner is right without being computed here.
  EXPECT_LT(places[0].DistanceTo(places[1]), 1e-9);
  EXPECT_LT(places[0].DistanceTo(places[2]), 1e-9);
}

// The plane leaves the sphere half way.
TEST(Homotopy, EndsWhereThePointVanishes) {
  Model m;
  VekSurface *const sphere = m.Ball(5), *const moving = m.Plane(VekMathPoint(), {1, 0, 0}),
                    *const still = m.Plane(VekMathPoint(), {0, 1, 0});
  const VekPoint* const start = m.factory->CreateCartesianPoint(0, 0, 5);
  // At 4 the plane still cuts the sphere, at the height √(5² - 4²) = 3. On the way to 10 it only
  // touches it at 5, and beyond that there is no point to follow.
  for (const double end : {4., 10.}) {
    const std::unique_ptr<VekHomotopy3Sur> op(
        VekCreateHomotopy3Sur(m.factory, m.newest, sphere, 0, 0, moving, 0, end, still, 0, 0, start, VekSkillRunNow));
    EXPECT_EQ(op->GetDiagnostic(), end < 5);
    // Reaching 5 of 10 is a ratio of 0.5.
    EXPECT_NEAR(op->GetReachedRatio(), end < 5 ? 1 : 0.5, 1e-3);
    VekSurParam param;
    op->GetSurParam(1, param);
    // Near the equator the height changes steeply: at x = 4.99, a ratio of 0.499, it is still √(25
    // - 24.9) ≈ 0.32. Hence the wide tolerance where the point vanishes.
    EXPECT_NEAR(sphere->EvalPoint(param)[2], end < 5 ? 3 : 0, end < 5 ? 1e-6 : 0.3);
  }
}

// A circle on the ground, raised and met by a plane that moves; then the same edge up to a plane far away.
TEST(Homotopy, FollowsAnEdge) {
  Model m;
  VekSurface *const ground = m.Plane(VekMathPoint(), {0, 0, 1}), *const wall = m.Plane(VekMathPoint(), {1, 0, 0});
  VekPCurve* const circle = m.factory->CreatePCircle(5, ground->CreateParam(0, 0), 0, VekPI, ground);
  VekEdgeCurve* const edge = m.Edge(circle);
  // It depends on the parameter directions of the plane whether this half circle meets the wall at
  // y = 5 or at y = -5, so the side is looked up.
  const VekMathPoint start = [&] {  // where the wall stands now
    for (double t = circle->GetStartLimit().GetParam();; t += 1e-3) {
      const VekMathPoint p = circle->EvalPoint(circle->CreateParam(t));
      // Returns the exact crossing instead of the sample, which may be up to 1e-3 beside the wall.
      if (std::fabs(p[0]) < 1e-3) return VekMathPoint(0, p[1] > 0 ? 5 : -5, 0);
    }
  }();
  const std::unique_ptr<VekHomotopyCrvSur> op(
      VekCreateHomotopyCrvSur(m.factory, m.newest, wall, 0, 3, edge, ground, nullptr, 1, 1, 0, 2,
                              m.factory->CreateCartesianPoint(start), VekSkillRunNow));
  ASSERT_EQ(op->GetDiagnostic(), 1);
  VekCrvParam onEdge;
  VekSurParam onWall;
  op->GetCurveParam(onEdge), op->GetSurParam(onWall);
  const VekMathPoint place = Model::Offset(wall, onWall, 3), foot = edge->EvalPoint(onEdge);
  // The wall moves by 3 and the circle has a radius of 5, so y is √(25 - 9) = 4, and z is the 2 by
  // which the edge is raised. Only sizes are compared, as the signs depend on normals and on the
  // side found above.
  EXPECT_NEAR(std::fabs(place[0]), 3, 1e-9);
  EXPECT_NEAR(std::fabs(place[1]), 4, 1e-6);
  EXPECT_NEAR(std::fabs(place[2]), 2, 1e-6);
  // The parameter belongs to the edge on the ground. Raising it changes only z, so the foot must
  // lie straight below the place.
  EXPECT_LT(std::hypot(place[0] - foot[0], place[1] - foot[1]), 1e-6);

  VekSurface* const other = m.Plane(VekMathPoint(3, 0, 0), {1, 0, 0});
  VekCrvParam from;
  // This operator starts from a parameter of the edge, not from a point, and `from` is of use only
  // if the inversion succeeds.
  ASSERT_TRUE(edge->InvertPoint(start, from));
  const std::unique_ptr<VekHomotopyCrvSur> toPlane(
      VekCreateHomotopyCrvSur(m.factory, m.newest, other, edge, from, 0, VekSkillRunNow));
  ASSERT_EQ(toPlane->GetDiagnostic(), 1);
  toPlane->GetCurveParam(onEdge), toPlane->GetSurParam(onWall);
  EXPECT_NEAR(edge->EvalPoint(onEdge)[0], 3, 1e-9);
  EXPECT_LT(edge->EvalPoint(onEdge).DistanceTo(other->EvalPoint(onWall)), 1e-9);
}

// Along a smooth edge two surfaces stay tangent however far both are offset.
TEST(Homotopy, FollowsASmoothEdge) {
  Model m;
  VekSurface* const floor = m.Plane(VekMathPoint(), {0, 0, 1});
  // The axis runs along y at height 5, as much as the radius, so the tube touches the floor along
  // the y axis.
  VekSurface* const tube = m.factory->CreateCylinder(
      VekMathAxis(VekMathPoint(0, 0, 5), {1, 0, 0}, {0, 0, 1}, {0, 1, 0}), 5, -20, 20, 0, Vek2PI);
  VekSurface* const wall = m.Plane(VekMathPoint(), {0, 1, 0});
  VekSurParam onTube;
  ASSERT_TRUE(tube->InvertPoint(VekMathPoint(), onTube));
  VekMathVector down;
  tube->EvalNormal(onTube, down);
  // The factor down[2] is 1 or -1 and makes up for the direction of the tube's normal: either way
  // its lowest line rises to z = 2, together with the floor. The wall takes the point to y = 3.
  const std::unique_ptr<VekHomotopy3Sur> op(
      VekCreateHomotopy3Sur(m.factory, m.newest, floor, 0, 2, tube, 0, 2 * down[2], wall, 0, 3,
                            m.factory->CreateCartesianPoint(0, 0, 0), VekSkillRunNow));
  ASSERT_EQ(op->GetDiagnostic(), 1);
  VekSurParam onFloor;
  op->GetSurParam(1, onFloor);
  // Tangent surfaces hardly fix the place across their contact: on the offset tube with radius 3,
  // going 0.05 aside changes the height by only 0.0004.
  EXPECT_LT(Model::Offset(floor, onFloor, 2).DistanceTo(VekMathPoint(0, 3, 2)), 0.05);
}

// Supports end, unless developers ask for longer ones. A seam is an end in any case.
TEST(Homotopy, ExtendsSupports) {
  EXPECT_EQ(RunElsewhere("VekOzmDebug=1 VekHomotopy_Extrapol=1 _CheckHomotopy=1", "HomotopyElsewhere.DISABLED_Extends"),
            0);
  EXPECT_EQ(RunElsewhere("VekOzmDebug=1", "HomotopyElsewhere.DISABLED_Extends"), 0);
}

// The prefix DISABLED_ keeps this out of ordinary runs. The test above asks for it twice, with and
// without the switch for extending.
TEST(HomotopyElsewhere, DISABLED_Extends) {
  // True as soon as the variable is set, whatever its value.
  const bool extends = std::getenv("VekHomotopy_Extrapol");
  Model m;
  VekMathGridOfPoints poles(2, 2);
  // A flat patch with z = x / 10 that ends at x = 10, so (8, 5, 0.8) lies on it.
  for (int i = 0; i < 2; ++i)
    for (int k = 0; k < 2; ++k) poles(i, k) = VekMathPoint(10 * i, 10 * k, i);
  VekSurface* const patch =
      m.factory->CreateNurbsSurface(MakeKnots(1, {0, 10}), MakeKnots(1, {0, 10}), 0, poles, nullptr);
  VekSurface *const moving = m.Plane(VekMathPoint(8, 0, 0), {1, 0, 0}), *const still = m.Plane({0, 5, 0}, {0, 1, 0});
  const std::unique_ptr<VekHomotopy3Sur> op(VekCreateHomotopy3Sur(m.factory, m.newest, patch, 0, 0, moving, 0, 8, still,
                                                                  0, 0, m.factory->CreateCartesianPoint(8, 5, 0.8),
                                                                  VekSkillRunNow));
  EXPECT_EQ(op->GetDiagnostic(), extends);
  EXPECT_EQ(op->HasExtended() != 0, extends);
  // The plane goes from x = 8 to 16. Without an extension the point stops at the border x = 10,
  // after 2 of 8, a ratio of 0.25.
  EXPECT_NEAR(op->GetReachedRatio(), extends ? 1 : 0.25, 1e-3);
  VekSurParam param;
  op->GetSurParam(1, param);
  EXPECT_NEAR(patch->EvalPoint(param)[0], extends ? 16 : 10, 0.01);
  VekOzmOutput out(VekOzmOutput::Memory);
  EXPECT_EQ(op->CheckOutput(out), VekOzmOperator::VekCheckOK);
  std::string text;
  out.Get(text);
  // The environment that allows extending also sets _CheckHomotopy, so `extends` tells as well
  // whether residuals are to be written.
  EXPECT_EQ(text.find("Residual") != std::string::npos, extends);

  VekSurface* const tube = m.factory->CreateCylinder(VekMathAxis(), 10, -20, 20, 0, Vek2PI);
  // The plane goes from y = 2 to y = -2 and the point starts at x = √(100 - 4). Half way, at y =
  // 0, it meets the seam and has to stop in both environments.
  const std::unique_ptr<VekHomotopy3Sur> round(VekCreateHomotopy3Sur(
      m.factory, m.newest, tube, 0, 0, m.Plane({0, 2, 0}, {0, -1, 0}), 0, 4, m.Plane(VekMathPoint(), {0, 0, 1}), 0, 0,
      m.factory->CreateCartesianPoint(std::sqrt(96), 2, 0), VekSkillRunNow));
  EXPECT_NEAR(round->GetReachedRatio(), 0.5, 1e-3);
  EXPECT_FALSE(round->HasExtended());
}

TEST(Homotopy, IsReplayed) {
  // The two variants differ in a single end offset, 2 or 3. Results aren't read here, so the
  // operator is deleted as soon as it has run.
  CheckReplay("VekHomotopy3Sur", [](bool isFirst) {
    Model m;
    const VekMathPoint corner(1, 2, 3);
    delete VekCreateHomotopy3Sur(m.factory, m.newest, m.Plane(corner, {1, 0, 0}), 0, isFirst ? 2 : 3,
                                 m.Plane(corner, {0, 1, 0}), 0, 0, m.Plane(corner, {0, 0, 1}), 0, 5,
                                 m.factory->CreateCartesianPoint(corner), VekSkillRunNow);
  });
  CheckReplay("VekHomotopyCrvSur", [&](bool isFirst) {
    Model m;
    VekSurface *const ground = m.Plane(VekMathPoint(), {0, 0, 1}), *const wall = m.Plane(VekMathPoint(), {1, 0, 0});
    // The ends are opposite each other, so the line passes the origin, where the wall stands at
    // the start, whichever way the plane's parameters run.
    VekPCurve* const line = m.factory->CreatePLine(ground->CreateParam(-9, -9), ground->CreateParam(9, 9), ground);
    delete VekCreateHomotopyCrvSur(m.factory, m.newest, wall, 0, isFirst ? 2 : 3, m.Edge(line), ground, nullptr, 1, 1,
                                   0, 1, m.factory->CreateCartesianPoint(0, 0, 0), VekSkillRunNow);
  });
}

// A damaged record may name objects of other kinds than the operator takes.
TEST(Homotopy, RefusesARecordOfOtherInputs) {
  Model m;
  VekGeometry* points[5];
  // The reference is needed to fill the array itself.
  for (VekGeometry*& point : points) point = m.factory->CreateCartesianPoint(1, 2, 3);
  VekOzmStream out;
  out.WriteGeometryZ9(points, 5);
  // The numbers that follow the objects are all zero.
  for (int i = 0; i < 4; ++i) out.WriteDouble(0);
  for (int i = 0; i < 3; ++i) out.WriteLong(0);
  VekExtOzmReplay::StreamConfig(m.newest, out);
  std::vector<char> bytes(out.GetLength());
  out.GetMemoryCopy(bytes.data(), bytes.size());
  VekOzmStream in(bytes.data(), bytes.size());
  // Exceptions are thrown as smart pointers, so that is the type to expect; an exception of an
  // unrelated type fails the test.
  EXPECT_THROW(VekLoadVekHomotopyCrvSur(in, 1, 1), VekGeometricObjectsInputError::ThrowSmartPtr);
  // The stream was built from bytes alone, without the factory of the model, so its container is
  // closed separately. EXPECT_THROW has caught the exception, so this line is reached.
  VekCloseOzmContainer(in.GetFactory());
}
