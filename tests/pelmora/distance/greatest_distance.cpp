// Operators that take a greatest distance, or a tolerance.

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <memory>
#include <random>

#include "MakeKnots.h"
#include "TestModel.h"
#include "VekCrvLimits.h"
#include "VekGeoFactory.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekNurbsSurface.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "pelmora/distance/VekDistanceCrvSur.h"
#include "pelmora/distance/VekDistanceMinPtCrv.h"
#include "pelmora/distance/VekDistanceMinPtSur.h"
#include "pelmora/distance/VekDistanceSurSur.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/intersection/VekIntersectionCrvCrv.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"
#include "pelmora/intersection/VekIntersectionPCrvPCrv.h"
#include "pelmora/projection/VekLayDownCrvSur.h"
#include "pelmora/projection/VekProjectionCrvSur.h"

namespace {

// A turned and moved part of the model, with what stands in it.
struct Position {
  // Held by reference and used to make the geometry, so the factory must outlive the position.
  VekGeoFactory& factory;
  VekMathPoint origin;
  // Unit vectors at right angles, with z as the normal of the plane and the sheet. Lengths given
  // to At are true distances only if this holds.
  VekMathVector x, y, z;

  // Turns local coordinates into a point of the model, so that the cases can be written as if they
  // stood at the origin.
  VekMathPoint At(double a, double b, double c) const { return origin + a * x + b * y + c * z; }
  VekLine* MakeLine(const VekMathPoint& from, const VekMathPoint& to) const { return factory.CreateLine(from, to); }
  VekPlane* MakePlane() const {
    VekPlane* const plane = factory.CreatePlane(VekMathPlane(origin, x, y));
    // Cut to 100 by 100 around origin, which leaves room for what the cases put above it.
    plane->SetLimits(VekSurLimits(-50, -50, 50, 50, plane->GetParamReference()));
    return plane;
  }
  VekSurface* MakeSheet() const {
    VekMathGridOfPoints poles(2, 2);
    // The corners are at -10 and 10 in both directions: 20 * 0 - 10 and 20 * 1 - 10. With knots 0
    // and 20, a step of the parameter is as long as the same step on the sheet.
    for (const int i : {0, 1})
      for (const int j : {0, 1}) poles(i, j) = At(20 * i - 10, 20 * j - 10, 0);
    return factory.CreateNurbsSurface(MakeKnots(1, {0, 20}), MakeKnots(1, {0, 20}), 0, poles, nullptr);
  }
};

}  // namespace

// What lies exactly as far away as the caller allows is found in every position of the model: rounding decides nothing.
TEST(GreatestDistance, IncludesWhatIsExactlyThatFarAway) {
  const TestModel m(1);
  VekGeoFactory* const f = m.factory;
  VekSoftwareConfiguration* const rules = m.newest;
  constexpr double kTolerance = 0.001;
  // Each case builds its geometry at a given position so that the gap is exactly the listed
  // distance, then tells whether the operator finds it with a given limit. Operators that come
  // from a factory function are created unrun, because the limit has to be set before Run.
  const struct {
    const char* name;
    double distance;
    std::function<bool(const Position&, double)> finds;  // up to a distance
  } kCases[] = {
      {"point and plane", 3,
       [&](const Position& p, double d) {
         const std::unique_ptr<VekDistanceMinPtSur> op(
             VekCreateDistanceMin(f, rules, p.At(1, 2, 3), p.MakePlane(), 1, VekSkillUnrun));
         op->SetMaxDistanceBound(d), op->Run();
         // A positive distance counts as found; the real gap here is 3.
         return op->GetDistance() > 0;
       }},
      {"point and sheet", 3,
       [&](const Position& p, double d) {
         const std::unique_ptr<VekDistanceMinPtSur> op(
             VekCreateDistanceMin(f, rules, p.At(1, 2, 3), p.MakeSheet(), 1, VekSkillUnrun));
         op->SetMaxDistanceBound(d), op->Run();
         return op->GetDistance() > 0;
       }},
      {"point and line", 3,
       [&](const Position& p, double d) {
         // The foot of the point is at 0, inside the line from -9 to 7, so the gap is the full
         // height of 3 and not a distance to an end.
         const std::unique_ptr<VekDistanceMinPtCrv> op(
             VekCreateDistanceMin(f, rules, p.At(0, 1, 3), p.MakeLine(p.At(-9, 1, 0), p.At(7, 1, 0)), VekSkillUnrun));
         op->SetMaxDistance(d);
         return op->Run() == 0;
       }},
      {"line and ball", 3,
       [&](const Position& p, double d) {
         // The line passes 8 above the centre of a ball of radius 5, which leaves 8 - 5 = 3.
         const std::unique_ptr<VekDistanceCrvSur> op(VekCreateDistance(
             f, rules, p.MakeLine(p.At(-9, 0, 8), p.At(7, 0, 8)),
             f->CreateSphere(VekMathAxis(p.origin, p.x, p.y, p.z), 5), VekAbsoluteMinDist, VekSkillUnrun));
         op->SetMaxDistance(d), op->Run();
         return op->NextPoint();
       }},
      {"ball and plane", 3,
       [&](const Position& p, double d) {
         const std::unique_ptr<VekDistanceSurSur> op(
             VekCreateDistance(f, rules, f->CreateSphere(VekMathAxis(p.At(0, 0, 8), p.x, p.y, p.z), 5), p.MakePlane(),
                               VekAbsoluteMinDist, VekSkillUnrun));
         op->SetMaxDistance(d), op->Run();
         return op->NextPoint();
       }},
      {"lines that pass each other", kTolerance,
       [&](const Position& p, double d) {
         // Seen along z the lines cross at (1, 1), inside both, and there they are kTolerance
         // apart.
         const std::unique_ptr<VekIntersectionCrvCrv> op(
             VekCreateIntersection(f, rules, p.MakeLine(p.At(-9, 1, 0), p.At(7, 1, 0)),
                                   p.MakeLine(p.At(1, -6, kTolerance), p.At(1, 9, kTolerance)), VekSkillUnrun));
         op->SetTolerance(d), op->Run();
         return op->GetNumberOfPoints() == 1;
       }},
      {"a line that ends above a sheet", kTolerance,
       [&](const Position& p, double d) {
         // The lower end is the one point of the line within reach of the sheet, as the line rises
         // straight up from it.
         const std::unique_ptr<VekIntersectionCrvSur> op(VekCreateIntersection(
             f, rules, p.MakeLine(p.At(0, 0, kTolerance), p.At(0, 0, 9)), p.MakeSheet(), VekSkillUnrun));
         op->SetTolerance(d), op->Run();
         return op->NextPoint();
       }},
      {"a line that runs above a sheet", kTolerance,
       [&](const Position& p, double d) {
         // Parallel to the sheet and above it from end to end, so the result is a curve and not a
         // point.
         const std::unique_ptr<VekIntersectionCrvSur> op(VekCreateIntersection(
             f, rules, p.MakeLine(p.At(-7, 1, kTolerance), p.At(8, 3, kTolerance)), p.MakeSheet(), VekSkillUnrun));
         op->SetTolerance(d), op->Run();
         return op->NextCurve();
       }},
      {"parallel p-lines", kTolerance,
       [&](const Position& p, double d) {
         VekPlane* const plane = p.MakePlane();
         // The p-lines live in the parameters of the plane, where moving the plane changes
         // nothing. They are therefore turned and shifted there as well, by amounts taken from the
         // position so that they differ from round to round.
         const double turn = 3 * p.x[0], c = std::cos(turn), s = std::sin(turn);
         const auto at = [&](double a, double b) {
           return plane->CreateParam(20 * p.y[0] + a * c - b * s, 20 * p.y[1] + a * s + b * c);
         };
         // The first runs from 0 to 20 and the second from 3 to 25, kTolerance beside it, so they
         // run together from 3 to 20 and one confusion is expected.
         VekIntersectionPCrvPCrv op(f, rules, f->CreatePLine(at(0, 0), at(20, 0), plane),
                                    f->CreatePLine(at(3, kTolerance), at(25, kTolerance), plane));
         op.SetConfusionTol(d), op.Run();
         return op.GetNumberOfConfusions() == 1;
       }},
      {"a line that is projected", 5,
       [&](const Position& p, double d) {
         // The line is 5 above the sheet along its whole length and stays inside its edges, so the
         // limit alone decides whether it is projected.
         const VekLine* const line = p.MakeLine(p.At(-7, 1, 5), p.At(8, 3, 5));
         const std::unique_ptr<VekProjectionCrvSur> op(
             VekCreateProjection(f, rules, line, nullptr, p.MakeSheet(), nullptr, nullptr, VekSkillUnrun));
         op->SetLayDownDistance(d), op->Run();
         return op->GetNumberOfCurves() == 1;
       }},
      {"a line that is laid down", 5,
       [&](const Position& p, double d) {
         const VekLine* const line = p.MakeLine(p.At(-7, 1, 5), p.At(8, 3, 5));
         VekSurface* const sheet = p.MakeSheet();
         // Same line and sheet as in the projection, but here the limits of both are passed
         // explicitly.
         const std::unique_ptr<VekLayDownCrvSur> op(
             VekCreateLayDownCrvSur(f, rules, line, line->GetLimits(), sheet, sheet->GetLimits(), VekSkillUnrun));
         op->SetLayDownDistance(d), op->Run();
         return op->NextCurve();
       }},
  };
  for (const auto& [name, distance, finds] : kCases) {
    SCOPED_TRACE(name);
    // Seeded anew for each case, so that all cases are tried in the same 20 positions.
    std::mt19937 random(1);
    std::uniform_real_distribution<double> any(-1, 1);
    for (int i = 0; i < 20; ++i) {
      VekMathVector z(any(random), any(random), any(random));
      z.Normalize();
      // The cross product with a fixed vector gives a direction at right angles to z. It has to be
      // normalised, while z ^ x below has unit length already.
      VekMathVector x = z ^ VekMathVector(0.3, 0.5, 0.7);
      x.Normalize();
      const Position position{*f, VekMathPoint(100 * any(random), 100 * any(random), 100 * any(random)), x, z ^ x, z};
      // Large against rounding, yet small: a distance of 3 must be refused at 2.99997, and a
      // tolerance of 0.001 at 0.00099999.
      constexpr double kLess = 1e-5;
      EXPECT_TRUE(finds(position, distance)) << i;
      EXPECT_FALSE(finds(position, (1 - kLess) * distance)) << i;
    }
  }
}
