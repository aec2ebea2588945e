// A plane and another surface: conics and rulings in closed form, everything else by search.

#include <gtest/gtest.h>

#include <cmath>
#include <ctime>
#include <memory>
#include <vector>

#include "CanalBank.h"
#include "DenseIntersection.h"
#include "RandomSurfaces.h"
#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCartesianPoint.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekEllipse.h"
#include "VekHyperbola.h"
#include "VekLine.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathPlane.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsSurface.h"
#include "VekPCircle.h"
#include "VekPCurve.h"
#include "VekParabola.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSetOfSurParams.h"
#include "VekSphere.h"
#include "VekTabulatedCylinder.h"
#include "VekTorus.h"
#include "pelmora/analysis/VekCheckGeometry.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekGeoOpeInputError.h"
#include "pelmora/framework/VekGeoOpeInternError.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

namespace {

using Op = std::unique_ptr<VekIntersectionSurSur>;
// On these vectors ^ is the cross product and * between two of them the scalar one, so x ^ z is
// -y. The order of the operands matters where a test compares signs.
const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);

// Carries the scale into the helpers: a test writes its numbers once, for scale 1, and the same
// section comes out at another scale without changing the expected counts.
struct Model : TestModel {
  using TestModel::TestModel;
  // Lengths are given for a model of scale 1. A square around the origin of the plane.
  VekPlane* Plane(const VekMathPoint& o, const VekMathVector& u, const VekMathVector& v, double half = 1000) const {
    // The origin and the limits are multiplied by s, but u and v are passed on as they are, since
    // they give directions. With s = 1000 an origin at z = 3 lands at 3000, and a half side of 9
    // becomes 9000.
    VekPlane* plane = factory->CreatePlane(VekMathPlane(VekMathPoint(o[0] * s, o[1] * s, o[2] * s), u, v));
    plane->SetLimits(VekSurLimits(-half * s, -half * s, half * s, half * s, plane->GetParamReference()));
    return plane;
  }
  // The factory takes the plane first, yet the operator numbers the other surface 0 and the plane
  // 1. Calls by index, such as HoldDomain, ReachBoundaryOf and GetPCurve, follow that numbering.
  // With VekSkillUnrun the caller sets its options and then calls Run.
  Op Intersect(const VekPlane* plane, const VekSurface* surface, VekSkillValue skill = VekSkillRunNow) const {
    return Op(VekCreateIntersectionPlnSur(factory, newest, plane, surface, skill));
  }
};

// A unit vector that rises by the angle, in radians, from x towards z. Together with y it spans a
// plane inclined by that angle to the horizontal: Tilted(0) is x and gives a level plane.
VekMathVector Tilted(double angle) { return {std::cos(angle), 0, std::sin(angle)}; }

}  // namespace

// The curve in space is told by its kind; all of it lies in the plane and on the surface, and as much of it as a
// sampling finds.
TEST(PlaneSurface, SectionsAreConics) {
  for (const double scale : {1., 1e-3, 1e3}) {
    const Model m(scale);
    const VekMathAxis axis(VekMathPoint(), x, y, z);
    // Unlike the planes from Model, these surfaces come straight from the factory, so their
    // lengths have to be multiplied by the scale here. The cylinder reaches from z = -40 to 40 in
    // units of the scale.
    const double r = 10 * scale;
    VekSurface* const cylinder = m.factory->CreateCylinder(axis, r, -4 * r, 4 * r, 0, Vek2PI);
    // Opens by 45 degrees upwards from the apex at z = -10.
    VekSurface* const cone = m.factory->CreateCone(axis, r, 0.5 * VekPIBY2, 0, Vek2PI, -std::sqrt(2) * r, 5 * r);
    VekSurface* const sphere = m.factory->CreateSphere(axis, r);
    // The base of the pipe has half axes of 20 and 10. The pipe is extruded aslant, along (0, 0.2,
    // 1), so that a plane across it still cuts an ellipse, while one that holds this direction
    // cuts rulings.
    VekCurve* const profile = m.factory->CreateEllipse(2 * r, r, VekMathPlane(VekMathPoint(), x, y), 0, Vek2PI);
    VekSurface* const pipe =
        m.factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(0, 0.2, 1), -4 * r, 4 * r);
    // The slope of the cone's rulings, about 0.785, decides the kind of conic: a plane tilted by
    // 0.3 is flatter and cuts an ellipse, one tilted by exactly this much a parabola, and one
    // tilted by 1.3 a hyperbola.
    const double level = 0.5 * VekPIBY2;
    // Positions and half sides are for scale 1. Some counts need working out. The slanted ellipse
    // has half axes 13.07 and 10, so a square of half side 9 leaves four arcs near its corners. At
    // z = 36 the ellipse climbs by 8.42 to 44.4, past the border at 40. The hyperbola turns at x =
    // 4.46, y = 0, where the cone's angle starts and ends, and comes in two pieces. A plane 0.0005
    // off the cylinder touches it, one 0.002 off misses it. A kind of 0 goes with cases that have
    // no curve.
    const struct {
      const char* name;
      VekSurface* surface;
      VekMathPoint on;
      VekMathVector along;  // the other direction is y
      double half;
      unsigned kind;
      int curves, points;
    } cases[] = {
        {"cylinder across", cylinder, {0, 0, 3}, x, 1000, VekCircle::kType, 1, 0},
        {"cylinder aslant", cylinder, {0, 0, 3}, Tilted(0.7), 1000, VekEllipse::kType, 1, 0},
        {"cylinder aslant, cut by its border", cylinder, {0, 0, 36}, Tilted(0.7), 1000, VekEllipse::kType, 1, 0},
        {"cylinder aslant, cut by the plane's border", cylinder, {0, 0, 3}, Tilted(0.7), 9, VekEllipse::kType, 4, 0},
        {"cylinder along its axis", cylinder, {6, 0, 0}, z, 1000, VekLine::kType, 2, 0},
        {"cylinder touched from outside", cylinder, {10.0005, 0, 0}, z, 1000, VekLine::kType, 1, 0},
        {"cylinder missed", cylinder, {10.002, 0, 0}, z, 1000, VekLine::kType, 0, 0},
        {"border of a cylinder touched", cylinder, {-10, 0, 40}, Tilted(0.7), 1000, 0, 0, 1},
        {"cone across", cone, {0, 0, 3}, x, 1000, VekCircle::kType, 1, 0},
        {"cone in an ellipse", cone, {0, 0, 3}, Tilted(0.3), 1000, VekEllipse::kType, 1, 0},
        {"cone in a parabola", cone, {0, 0, 3}, Tilted(level), 1000, VekParabola::kType, 1, 0},
        {"cone in a hyperbola", cone, {6, 0, 0}, Tilted(1.3), 1000, VekHyperbola::kType, 2, 0},
        {"cone through its apex", cone, {0, 0, -10}, Tilted(1.3), 1000, VekLine::kType, 2, 0},
        {"cone along a ruling", cone, {0, 0, -10}, Tilted(level), 1000, VekLine::kType, 1, 0},
        {"sphere", sphere, {0, 0, 3}, Tilted(0.7), 1000, VekCircle::kType, 1, 0},
        {"extruded ellipse", pipe, {0, 0, 3}, Tilted(0.7), 1000, VekEllipse::kType, 1, 0},
        {"extruded ellipse, cut along", pipe, {3, 0, 3}, {0, 0.2, 1}, 1000, VekLine::kType, 2, 0},
        {"apex alone", cone, {0, 0, -10}, Tilted(0.3), 1000, 0, 0, 1},
    };
    // The quotient by 2 picks the case and the remainder the rules, so tests 0 and 1 both run the
    // first case, first with the newest rules, then with a null configuration.
    for (int test = 0; test < 2 * static_cast<int>(std::size(cases)); ++test) {  // by the newest and the oldest rules
      const auto& c = cases[test / 2];
      SCOPED_TRACE(std::string(c.name) + ", scale " + std::to_string(scale) + (test % 2 ? ", oldest rules" : ""));
      VekPlane* const plane = m.Plane(c.on, c.along, y, c.half);
      const Op op(
          VekCreateIntersectionPlnSur(m.factory, test % 2 ? nullptr : m.newest, plane, c.surface, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfPoints(), c.points);
      EXPECT_EQ(op->GetNumberOfCurves(), c.curves);
      // The order matches the operator's own numbering, the plane last, although the factory call
      // above names the plane first. The limits must follow the same order.
      VekSurface* const surfaces[2] = {c.surface, plane};
      const VekSurLimits limits[2] = {c.surface->GetLimits(), plane->GetLimits()};
      // The counts alone would not notice a curve that is too short or in the wrong place. This
      // check compares the result with the surfaces inside their limits.
      const IntersectionFaults faults = CheckIntersection(*op, surfaces, limits, m.factory->GetResolution(), 40);
      EXPECT_EQ(faults.missed + faults.broken + faults.doubled, 0) << faults.first;
      // Rulings may lie beside the plane, and on a sphere the section is followed.
      const double near = c.kind == VekLine::kType || c.surface == sphere ? m.factory->GetResolution() : 1e-9 * scale;
      EXPECT_LE(faults.gap, near);
      for (op->BeginningCurve(); op->NextCurve();) {
        const VekCurve* const curve = op->GetCurve();
        ASSERT_TRUE(curve);
        EXPECT_TRUE(curve->IsATypeOf(c.kind)) << curve->IsA();
        VekMathPlane frame;
        plane->GetPlane(frame);
        // The ratios 0 and 1 include both ends, so a curve that overshoots a border of the surface
        // is noticed as well, because its end can then no longer be inverted to a place on it.
        for (const double ratio : {0., 0.3, 0.8, 1.}) {
          VekCrvParam at;
          VekSurParam foot;
          at.SetParam(ratio, curve->GetLimits());
          const VekMathPoint p = curve->EvalPoint(at);
          EXPECT_LE(frame.DistanceTo(p), near);
          EXPECT_TRUE(c.surface->InvertPoint(p, foot));
        }
      }
    }
  }
}

// Places closer than the resolution are one: half a pipe to 3.14159 has both its borders in the plane.
TEST(PlaneSurface, BordersWithinTheResolutionCount) {
  const Model m;
  const VekMathAxis axis(VekMathPoint(), x, y, z);
  VekCurve* const line = m.factory->CreateLine(VekMathPoint(10, 0, 0), VekMathPoint(20, 10, 0));
  // The gaps to the borders are all below the resolution. The half pipe ends 2.65e-6 short of a
  // half turn, which at radius 10 is 2.65e-5 in length, and its other border lies in the plane
  // exactly, hence two curves. The other three planes pass 0.0005 beside a border, outside the
  // surface for the pipe's end and the cone, inside it for the wall, and find one curve.
  const struct {
    const char* name;
    VekSurface* surface;
    VekPlane* plane;
    int curves;
  } cases[] = {
      {"half a pipe", m.factory->CreateCylinder(axis, 10, 0, 40, 0, 3.14159), m.Plane({0, 0, 0}, x, z), 2},
      {"end of a pipe", m.factory->CreateCylinder(axis, 10, 0, 40, 0, Vek2PI), m.Plane({0, 0, 40.0005}, x, y), 1},
      {"quarter of a cone", m.factory->CreateCone(axis, 10, VekPI / 4, 0, VekPIBY2, 0, 9), m.Plane({-5e-4, 0, 0}, y, z),
       1},
      {"wall", m.factory->CreateTabulatedCylinder(line, line->GetLimits(), VekMathDirection(0, 0, 1), 0, 9),
       m.Plane({9.9995, 0, 0}, y, z), 1},
  };
  for (const auto& c : cases) EXPECT_EQ(m.Intersect(c.plane, c.surface)->GetNumberOfCurves(), c.curves) << c.name;
}

// Every kind of surface, with planes that touch it, pass beside it, run through its corners, or along its lines.
TEST(PlaneSurface, NothingIsMissed) {
  // The plane is taken out of the list because the operator under test expects a surface of
  // another kind beside its plane.
  std::vector<std::string> kinds = RandomSurfaces::Kinds();
  std::erase(kinds, "plane");
  int places = 0;
  for (const std::string& kind : kinds)
    for (unsigned seed = 0; seed < 12; ++seed) {
      SCOPED_TRACE(kind + " " + std::to_string(seed));
      // The seed picks the scale by its remainder by 3 and the position of the plane by its
      // remainder by 6. Since 6 is a multiple of 3, a position is tied to one scale: tangent
      // planes, seeds 1 and 7, come at scale 1e3.
      const double scales[] = {1, 1e3, 1e-3}, scale = scales[seed % 3], size = 100 * scale;
      const TestModel m(scale);
      RandomSurfaces random(m.factory, seed, size);
      VekSurface* const surface = random.Make(kind);
      VekSurParam at;
      // Seeds 0, 4 and 8 put the point on the low border in the first parameter; the others put it
      // anywhere within the limits.
      at.SetParam(seed % 4 == 0 ? 0 : random.Number(0, 1), random.Number(0, 1), surface->GetLimits());
      VekMathVector su, sv, own, n = random.Direction();
      VekMathPoint p = surface->EvalPoint(at);
      surface->EvalFirstDeriv(at, su, sv);
      // At a place without a normal, such as a tip, the random direction stands in, so that own
      // can be used below in either case.
      if (!surface->EvalNormal(at, own)) own = n;
      // The remainders 1 to 4 choose the special planes; 0 and 5 keep the random direction. Here
      // the plane touches the surface at p.
      if (seed % 6 == 1) n = own;
      // Parallel to the tangent plane but shifted to one side by up to a hundredth of the size,
      // which makes a tiny loop, a pair of close curves, or nothing near p.
      if (seed % 6 == 2) n = own, p = p + own * random.Number(-0.01, 0.01) * size;
      // The normal is square to su and to the surface normal, so the plane holds both and runs
      // along the line of the first parameter at p.
      if (seed % 6 == 3) n = su ^ own;
      if (seed % 6 == 4) n = sv;
      // Derivatives can vanish at a pole, which leaves a zero vector from su ^ own or from sv.
      // Written as a negation, the test also catches a norm that is not a number. It has to come
      // after all choices of n and before the plane is built.
      if (!(n.Norm() > 0)) n = own;
      VekPlane* const plane = m.factory->CreatePlane(VekMathPlane(p, n));
      const double half = random.Number(0.1, 2) * size;
      plane->SetLimits(VekSurLimits(-half, -half, half, half, plane->GetParamReference()));
      const Op op(VekCreateIntersectionPlnSur(m.factory, m.newest, plane, surface, VekSkillRunNow));
      VekSurface* const surfaces[2] = {surface, plane};
      const VekSurLimits limits[2] = {surface->GetLimits(), plane->GetLimits()};
      const IntersectionFaults faults = CheckIntersection(*op, surfaces, limits, m.factory->GetResolution(), 30);
      places += faults.places;
      EXPECT_EQ(faults.missed + faults.broken, 0) << faults.first;
      EXPECT_LE(faults.gap, m.factory->GetResolution());
    }
  // Keeps the test from passing with nothing to check: if the random planes met the surfaces too
  // rarely, the comparisons above would hold trivially.
  EXPECT_GT(places, 5000);
}

// One unit of a parameter is then as long as the model, and small differences of it are long ways.
TEST(PlaneSurface, KnotsFrom0To1SpanALargeSurface) {
  const Model m(1e3);
  // The model measures 1e5 across. With knots from 0 to 1, a step of 1e-5 in a parameter is then
  // about one unit of length, so a tolerance meant for lengths must not be applied to parameters.
  const double size = 100 * m.s;
  for (unsigned seed = 0; seed < 25; ++seed) {
    SCOPED_TRACE(seed);
    RandomSurfaces random(m.factory, seed, size);
    auto* const surface = static_cast<VekNurbsSurface*>(random.Make("NURBS"));
    VekNurbsBiparData data = surface->GetDefinition();
    // Multiplies the knots of both directions by 1 / size with no shift. The control points stay,
    // so the shape is the same and only its parameters shrink.
    for (const int direction : {1, 2})
      data.GetKnots(direction) = VekKnotVector(data.GetKnots(direction), 1 / size, 0, m.factory->GetToleranceObject());
    surface->SetDefinition(data);
    VekSurLimits whole;
    // The limits still belong to the old knots and would be far outside the new range. They are
    // renewed from the largest ones before a parameter is taken from them.
    surface->GetMaxLimits(whole), surface->SetLimits(whole);
    VekSurParam at;
    at.SetParam(random.Number(0, 1), random.Number(0, 1), whole);
    VekPlane* const plane = m.factory->CreatePlane(VekMathPlane(surface->EvalPoint(at), random.Direction()));
    const double half = random.Number(0.1, 2) * size;
    plane->SetLimits(VekSurLimits(-half, -half, half, half, plane->GetParamReference()));
    const Op op = m.Intersect(plane, surface);
    VekSurface* const surfaces[2] = {surface, plane};
    const VekSurLimits limits[2] = {whole, plane->GetLimits()};
    const IntersectionFaults faults = CheckIntersection(*op, surfaces, limits, m.factory->GetResolution(), 30);
    // The plane passes through a point evaluated on the surface, so there must be at least one
    // place to find, whatever the seed.
    EXPECT_GT(faults.places, 0);
    EXPECT_EQ(faults.missed + faults.broken, 0) << faults.first;
    EXPECT_LE(faults.gap, m.factory->GetResolution());
  }
}

// Closed forms and the general search give the same curves, also where these go on to the border of one surface.
TEST(PlaneSurface, ClosedFormsAgreeWithTheSearch) {
  int curves = 0;
  // The variable reaches is a set of two bits: 0 extends nothing, 1 goes on to the border of the
  // surface, 2 to that of the plane. The value 3, both at once, is left out here and covered for
  // rulings in TakesTheOptionsOfItsCaller.
  for (const char* kind : {"cylinder", "cone", "extruded circle", "extruded NURBS"})
    for (unsigned seed = 0; seed < 20; ++seed)
      for (int reaches = 0; reaches < 3; ++reaches) {
        SCOPED_TRACE(testing::Message() << kind << " " << seed << ", reaches " << reaches);
        const Model m;
        // Seeding anew for each value of reaches repeats the same surface, part and plane, so
        // those three runs differ in the option alone.
        RandomSurfaces random(m.factory, seed, 100);
        VekSurface* const surface = random.Make(kind);
        VekSurLimits part = random.PartOf(surface);
        VekSurParam at;
        // Taken within the part and not within the whole surface, so that the plane passes through
        // the region to which both operators are held.
        at.SetParam(random.Number(0, 1), random.Number(0, 1), part);
        VekPlane* const plane = m.factory->CreatePlane(VekMathPlane(surface->EvalPoint(at), random.Direction()));
        const double half = random.Number(5, 150);
        plane->SetLimits(VekSurLimits(-half, -half, half, half, plane->GetParamReference()));
        struct Answer {
          int points, curves;
          double length = 0;
        } answers[2];
        for (const bool isGeneral : {false, true}) {
          // The general factory gets the surface first and the plane second. That is also how the
          // plane operator numbers its sides, so the calls by index below mean the same surface
          // for both.
          const Op op = isGeneral ? Op(VekCreateIntersectionSurSurGen(m.factory, m.newest, surface, plane))
                                  : m.Intersect(plane, surface, VekSkillUnrun);
          op->HoldDomain(&part, nullptr);
          for (const int side : {0, 1})
            if (reaches & (1 << side)) op->ReachBoundaryOf(side);
          op->Run();
          Answer& answer = answers[isGeneral];
          answer.points = op->GetNumberOfPoints(), answer.curves = op->GetNumberOfCurves();
          while (op->NextCurve()) {
            const VekCurve* const edge = op->GetEdgeCurve();
            ASSERT_TRUE(edge);
            // Two operators may run a curve in opposite directions or with other parameters, so
            // points cannot be compared one by one. The length summed over 500 chords depends on
            // neither, and the chords fall short of the true length by nearly the same amount for
            // both.
            constexpr int kSteps = 500;
            VekMathPoint last;
            for (int i = 0; i <= kSteps; ++i) {
              VekCrvParam param;
              param.SetParam(1. * i / kSteps, edge->GetLimits());
              const VekMathPoint next = edge->EvalPoint(param);
              if (i > 0) answer.length += next.DistanceTo(last);
              last = next;
            }
          }
        }
        curves += answers[0].curves;
        EXPECT_EQ(answers[0].points, answers[1].points);
        EXPECT_EQ(answers[0].curves, answers[1].curves);
        // The 1 in the sum keeps the bound at a thousandth of a unit for very short curves, where
        // a purely relative one would shrink to nothing.
        EXPECT_NEAR(answers[0].length, answers[1].length, 1e-3 * (1 + answers[1].length));
      }
  EXPECT_GT(curves, 200);
}

// At the apex, where these curves end, the cone has no normal: it may not tell the side.
TEST(PlaneSurface, CurvesThroughAnApexKnowTheirSides) {
  for (const double scale : {0.01, 1., 100.}) {
    const Model m(scale);
    const VekSurface* const cone = m.factory->CreateCone(VekMathAxis(VekMathPoint(), x, y, z), 10 * scale, VekPI / 4, 0,
                                                         Vek2PI, -10 * std::sqrt(2) * scale, 0);
    // This plane, y = 0, holds the axis of the cone and so cuts it in two rulings that meet at the
    // apex, at z = -10 for scale 1.
    const VekPlane* const plane = m.Plane(VekMathPoint(), x, z);
    const Op op = m.Intersect(plane, cone);
    EXPECT_EQ(op->GetNumberOfCurves(), 2);
    for (op->BeginningCurve(); op->NextCurve();) {
      const VekPCurve* const line = op->GetPCurve(const_cast<VekSurface*>(cone));
      VekCrvParam middle;
      // Half way along the ruling the normal is well defined, which it is not at the apex, so the
      // expected sign can be computed independently here.
      middle.SetParam(0.5, line->GetLimits().GetLow(), line->GetLimits().GetHigh());
      VekSurParam place;
      line->GetSurParam(middle, place);
      VekMathVector outwards;
      cone->EvalNormal(place, outwards);
      // The normal of the cone times that of the plane, x ^ z. A curve that runs along this
      // product has the positive sign, one that runs against it the negative.
      const VekMathVector across = outwards ^ (x ^ z);
      EXPECT_EQ(op->GetSignatureOn(const_cast<VekSurface*>(cone)),
                across * line->EvalFirstDeriv(middle) > 0 ? VekIntersectionSignPositive : VekIntersectionSignNegative)
          << scale;
    }
  }
}

// A march may jump from one side of a tip to the other. What it makes there is no curve.
TEST(PlaneSurface, EachCurveBesideATipLiesOnTheCone) {
  const Model m;
  constexpr double kDegree = VekPI / 180;
  // Angles in degrees. The normal of the plane is raised by tilt, so the plane itself slopes by 90
  // - tilt: 20 degrees beside an opening of 20, and 62 beside one of 60. It is thus nearly
  // parallel to a ruling, where the section stays close to the cone for long.
  for (const auto& [opening, tilt] : {std::pair(20, 70), std::pair(60, 28)}) {
    const double side = 10 / std::cos(opening * kDegree);
    VekCone* const cone = m.factory->CreateCone(VekMathAxis(), 10, opening * kDegree, 0, Vek2PI, -3 * side, 2 * side);
    const VekMathPoint tip = cone->EvalPoint(cone->CreateParam(0, cone->GetApexParam()));
    const VekMathVector normal(std::cos(tilt * kDegree), 0, std::sin(tilt * kDegree));
    // Shifted off the tip by 1e-4, less than the 0.0005 that still counts as touching elsewhere in
    // these tests. The section misses the tip, but by less than the operator can tell apart.
    VekPlane* const plane = m.factory->CreatePlane(VekMathPlane(tip + 1e-4 * normal, y, normal ^ y));
    const Op op(VekCreateIntersection(m.factory, m.newest, cone, plane, VekSkillRunNow));
    EXPECT_GT(op->GetNumberOfCurves(), 0);
    while (op->NextCurve()) EXPECT_NE(op->GetPCurve(0), nullptr) << opening;
  }
}

TEST(PlaneSurface, FactoriesChooseByThePair) {
  const Model m;
  const VekMathAxis axis(VekMathPoint(), x, y, z);
  VekSurface* const cylinder = m.factory->CreateCylinder(axis, 10, -20, 20, 0, Vek2PI);
  VekSurface* const cone = m.factory->CreateCone(axis, 10, 1, 0, Vek2PI, 0, 20);
  // Here isSpecial says which pairs the common factory hands to the plane operator: circles and
  // pairs of rulings on a cylinder, and a circle on a cone away from its border. Touching, slanted
  // and border sections and the sphere go elsewhere.
  const struct {
    const char* name;
    VekPlane* plane;
    VekSurface* surface;
    bool isSpecial;
  } cases[] = {
      {"cylinder across", m.Plane({0, 0, 0}, x, y), cylinder, true},
      {"cylinder along", m.Plane({5, 0, 0}, y, z), cylinder, true},
      {"cylinder touched", m.Plane({10, 0, 0}, y, z), cylinder, false},
      {"cylinder aslant", m.Plane({0, 0, 0}, Tilted(1), y), cylinder, false},
      {"cone across", m.Plane({0, 0, 3}, x, y), cone, true},
      {"cone at its border", m.Plane({0, 0, 0}, x, y), cone, false},
      {"sphere", m.Plane({0, 0, 0}, x, y), m.factory->CreateSphere(axis, 10), false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    for (const bool isPlaneFirst : {true, false}) {
      VekSurface* const surfaces[2] = {isPlaneFirst ? c.plane : c.surface, isPlaneFirst ? c.surface : c.plane};
      const Op op(VekCreateIntersection(m.factory, m.newest, surfaces[0], surfaces[1], VekSkillRunNow));
      EXPECT_EQ(*op->GetOperatorId() == VekString("VekIntersectionPlnSur"), c.isSpecial);
      // Every case here has a curve, the touched cylinder too, which gives a ruling. Without a
      // current curve the calls below would have nothing to read.
      ASSERT_TRUE(op->NextCurve());
      EXPECT_EQ(op->GetPCurve(0)->GetSurface(), surfaces[0]);  // the caller's order
      EXPECT_EQ(op->GetPCurve(1)->GetSurface(), surfaces[1]);
    }
    // Called directly, the plane factory gives its own operator for every pair in the list, also
    // for those that the common factory sends elsewhere.
    EXPECT_EQ(*m.Intersect(c.plane, c.surface)->GetOperatorId(), VekString("VekIntersectionPlnSur"));
  }
}

TEST(PlaneSurface, TakesTheOptionsOfItsCaller) {
  const Model m;
  const VekMathAxis axis(VekMathPoint(), x, y, z);
  VekSurface* const cylinder = m.factory->CreateCylinder(axis, 10, -20, 20, 0, Vek2PI);
  // The half side of 9 is less than the radius of 10, but the corners lie 12.7 from the centre.
  // The circle leaves the square at its four sides, and four arcs remain.
  VekPlane* const plane = m.Plane({0, 0, 0}, x, y, 9);
  // Runs the operator again each time, so an option changed between two calls shows in the new
  // count. Results of the earlier run must not be used after it.
  const auto count = [](VekIntersectionSurSur& op) {
    op.Run();
    return op.GetNumberOfCurves();
  };
  const Op op = m.Intersect(plane, cylinder, VekSkillUnrun);
  EXPECT_EQ(count(*op), 4);  // the corners of the plane
  // The circle is no longer cut by the plane's square and closes, so one curve replaces the four
  // arcs.
  op->ReachBoundaryOf(cylinder);
  EXPECT_EQ(count(*op), 1);
  // Rulings held to z > 0, and a plane that ends at z = -9: with both borders to reach, the last one counts.
  VekSurLimits upper = cylinder->GetLimits();
  // The extremities come as both low values, then both high ones. The second parameter is the
  // height, so setting low[1] to 0 keeps z from 0 to 20.
  double low[2], high[2];
  upper.GetExtremities(low[0], low[1], high[0], high[1]);
  upper.SetExtremities(low[0], 0, high[0], high[1]);
  for (const bool reachesBoth : {false, true}) {
    // The plane x = 5 meets the cylinder at y = 8.66 and -8.66, inside its half side of 9, hence
    // two rulings. Without reaching they run from z = 0 to 9. Reaching both borders takes the
    // farther one at either end, from -9 to 20, which is 29.
    const Op lines = m.Intersect(m.Plane({5, 0, 0}, y, z, 9), cylinder, VekSkillUnrun);
    lines->HoldDomain(&upper, nullptr);
    for (const int side : {0, 1})
      if (reachesBoth) lines->ReachBoundaryOf(side);
    EXPECT_EQ(count(*lines), 2);
    ASSERT_TRUE(lines->NextCurve());
    const VekCrvLimits limits = lines->GetCurve()->GetLimits();
    EXPECT_NEAR(limits.GetHighParam() - limits.GetLowParam(), reachesBoth ? 29 : 9, 1e-9);
  }
  const Op boxed = m.Intersect(plane, cylinder, VekSkillUnrun);
  // The circle lies at z = 0 and the box starts at z = 1, so nothing is left, although both
  // surfaces meet within their limits.
  boxed->SearchInBox(VekMathBox(VekMathPoint(0, 0, 1), VekMathPoint(20, 20, 20)));
  EXPECT_EQ(count(*boxed), 0);
  // Another plane; limits that the caller held stay.
  const Op other = m.Intersect(m.Plane({0, 0, 30}, x, y), cylinder, VekSkillUnrun);
  EXPECT_EQ(count(*other), 0);
  // The first plane lies at z = 30, above the cylinder's end at 20. The new one brings its own
  // square of half side 9, since no domain has been held for it yet, and gives the four arcs
  // again.
  other->SetSurface(plane);
  EXPECT_EQ(count(*other), 4);
  VekSurLimits whole(-50, -50, 50, 50, plane->GetParamReference());
  other->HoldDomain(nullptr, &whole);
  EXPECT_EQ(count(*other), 1);
  // This plane has a square of half side 9 too, which would give four arcs. One curve shows that
  // the held domain still replaces it.
  other->SetSurface(m.Plane({0, 0, 5}, x, y, 9));
  EXPECT_EQ(count(*other), 1);

  VekSurface* const sphere = m.factory->CreateSphere(axis, 10);
  VekPlane* const aslant = m.Plane({0, 0, 3}, Tilted(0.5), y);
  const Op canonical = m.Intersect(aslant, sphere, VekSkillUnrun);
  // The option has to be set before the run. It asks for the section on the plane as a true
  // circle.
  canonical->SetCanonicalPCurveOnPlane();
  EXPECT_EQ(count(*canonical), 1);
  ASSERT_TRUE(canonical->NextCurve());
  EXPECT_TRUE(canonical->GetPCurve(aslant)->IsATypeOf(VekPCircle::kType));
  // Asking by surface or by number gives the same object, not two equal ones. The edge curve below
  // refers to it as well.
  EXPECT_EQ(canonical->GetPCurve(aslant), canonical->GetPCurve(1));
  const VekEdgeCurve* const edge = canonical->GetEdgeCurve();
  ASSERT_TRUE(edge);
  EXPECT_EQ(edge->GetCurveOn(aslant), canonical->GetPCurve(1));
  EXPECT_LE(const_cast<VekEdgeCurve*>(edge)->ComputeMaxGap(), m.factory->GetResolution());

  // Of all geometry only what the caller has read stays in the model.
  for (const bool isInPlane : {false, true}) {
    const int objects = m.factory->GetNumberOfObjects();
    // The temporary operator passed in lives until the end of the calling statement. When the
    // objects are counted on the next line it is gone, with whatever it had not handed out.
    const auto read = [&](const Op& section) {
      section->SetCanonicalPCurveOnPlane();
      section->Run();
      EXPECT_TRUE(section->NextCurve());
      EXPECT_TRUE(isInPlane ? section->GetPCurve(aslant) : section->GetCurve());
    };
    read(m.Intersect(aslant, sphere, VekSkillUnrun));
    EXPECT_EQ(m.factory->GetNumberOfObjects(), objects + 1);
  }

  // Sides are numbered 0 and 1, so 2 is refused, as is a surface that does not belong to the
  // operator or a sphere in place of the plane.
  EXPECT_THROW(op->ReachBoundaryOf(2), VekGeoOpeInputError::ThrowSmartPtr);
  EXPECT_THROW(op->ReachBoundaryOf(sphere), VekGeoOpeInputError::ThrowSmartPtr);
  EXPECT_THROW(op->SetSurface(sphere), VekGeoOpeInputError::ThrowSmartPtr);
  EXPECT_THROW(canonical->GetPCurve(cylinder), VekGeoOpeInputError::ThrowSmartPtr);
}

// Held to a part of the surface, the curves still reach the border of the plane, beyond a seam, too.
TEST(PlaneSurface, CurvesReachABorderBehindASeam) {
  const Model m;
  const VekMathAxis axis(VekMathPoint(), x, y, z);
  VekPlane* const plane = m.Plane({0, 0, 1}, x, y, 100);
  // Moves the low border in y to -3. On the cylinder the section then runs from -17.5 to 197.5
  // degrees and so passes the seam at 0.
  plane->SetLimits(VekSurLimits(-100, -3, 100, 100, plane->GetParamReference()));
  for (VekSurface* const surface :
       {static_cast<VekSurface*>(m.factory->CreateCylinder(axis, 10, -20, 20, 0, Vek2PI)),
        static_cast<VekSurface*>(m.factory->CreateSphere(axis, 10)),
        static_cast<VekSurface*>(m.factory->CreateTorus(axis, 30, 0, Vek2PI, 10, 0, Vek2PI))}) {
    SCOPED_TRACE(surface->IsA());
    VekSurParam low, high;
    // The part covers 108 to 216 degrees and does not touch the seam at 0. To reach the plane's
    // border at -17.5 degrees the curve has to leave the part and cross the seam.
    low.SetParam(0.3, 0, surface->GetLimits()), high.SetParam(0.6, 1, surface->GetLimits());
    VekSurLimits part(low, high);
    const Op op = m.Intersect(plane, surface, VekSkillUnrun);
    op->HoldDomain(&part, nullptr);
    op->ReachBoundaryOf(plane);
    op->Run();
    // The whole surface, cut without options, serves as the reference. Pieces split at the seam
    // count alike on both sides.
    EXPECT_EQ(op->GetNumberOfCurves(), m.Intersect(plane, surface)->GetNumberOfCurves());
  }
}

// Nor does a pole end them, or the apex of a cone: there the section goes on on the other side. What lies on
// the seam comes once.
TEST(PlaneSurface, CurvesReachABorderBehindAPole) {
  const Model m;
  const VekMathAxis axis(VekMathPoint(), x, y, z);
  // Turned about the axis, this line makes a cone with its tip at (0, 0, 10), where the sphere has
  // its pole and the cone below its apex. The vertical planes of the sections pass through that
  // point in all three cases.
  VekLine* const slope = m.factory->CreateLine(VekMathPoint(15, 0, 0), VekMathPoint(0, 0, 10));
  const struct {
    VekSurface* surface;
    bool isUAngle;
  } cases[] = {
      {m.factory->CreateSphere(axis, 10), true},
      {m.factory->CreateCone(VekMathAxis(VekMathPoint(0, 0, 10), x, y, -1 * z), 0, 0.6, 0, Vek2PI, 0, 20), true},
      {m.factory->CreateRevolutionSurface(slope, slope->GetLimits(), axis, 0, Vek2PI), false}};
  for (const auto& [surface, isUAngle] : cases) {
    SCOPED_TRACE(surface->IsA());
    const struct {
      double angle, from, to;  // the section runs at the angle and half a turn on; the part is given in turns
      // An angle of 1 radian is 0.159 of a turn, its opposite 0.659. The part from 0.1 to 0.3
      // holds the first, and going past the pole adds the second: 2. The part from 0.2 to 0.6
      // holds neither: 0. At angle 0 the section lies on the seam, which a part ending at 1 holds
      // as much as one starting at 0.
      int count;
    } sections[] = {{1, 0.1, 0.3, 2}, {1, 0.2, 0.6, 0}, {0, 0, 0.1, 2}, {0, 0.9, 1, 2}};
    for (const auto& [angle, from, to, count] : sections) {
      SCOPED_TRACE(from);
      VekPlane* const plane = m.Plane({0, 0, 10}, {std::cos(angle), std::sin(angle), 0}, z, 9);
      VekSurParam low, high;
      // On the surface of revolution the first parameter runs along the line and the second is the
      // angle; on the other two it is the reverse. The range from 0.3 to 0.7 keeps the pole itself
      // out of the part.
      low.SetParam(isUAngle ? from : 0.3, isUAngle ? 0.3 : from, surface->GetLimits());
      high.SetParam(isUAngle ? to : 0.7, isUAngle ? 0.7 : to, surface->GetLimits());
      VekSurLimits part(low, high);
      const Op op = m.Intersect(plane, surface, VekSkillUnrun);
      op->HoldDomain(&part, nullptr);
      op->ReachBoundaryOf(plane);
      op->Run();
      EXPECT_EQ(op->GetNumberOfCurves(), count);
    }
  }
}

TEST(PlaneSurface, EdgeCurvesAreCheckedOnDemand) {
  const Model m;
  const Op op = m.Intersect(m.Plane({0, 0, 0}, x, y), m.factory->CreateSphere(VekMathAxis(), 10));
  ASSERT_TRUE(op->NextCurve());
  VekPCurve* const damaged = op->GetPCurve(0);
  VekCrvParam near;
  near.SetParam(1e-5, damaged->GetLimits());
  // Cuts the curve on the first surface down to a hundred-thousandth of its length, so it no
  // longer matches its partner on the other surface.
  damaged->SetLimits(VekCrvLimits(damaged->GetStartLimit(), near));
  EXPECT_NO_THROW(op->GetEdgeCurve());
  SetCheckGeometry(1);
  EXPECT_THROW(op->GetEdgeCurve(), VekGeoOpeInternError::ThrowSmartPtr);
  // The switch is global and would also act on the tests that follow. The expectations above do
  // not end the test when they fail, so this line is still reached.
  SetCheckGeometry(0);
}

// A slope that the plane cuts from border to border, and two hills whose feet it cuts in loops.
TEST(PlaneSurface, GoesOutFromStartingPoints) {
  const Model m;
  VekPlane* const plane = m.Plane({0, 0, 0}, x, y);
  VekSurface* const hills = MakeSplineSurface(
      m.factory,
      [](double u, double v) {
        // With u and v from 0 to 1 the ground lies at -5 below the slope and rises through 0 at v
        // = 0.8. A hill crosses 0 where 20 exp(-80 d²) = 5, at d = 0.13. The two hills stand 0.4
        // apart, so their loops stay separate: three curves with the slope.
        const auto hill = [&](double a, double b) { return std::exp(-80 * (std::pow(u - a, 2) + std::pow(v - b, 2))); };
        return VekMathPoint(100 * u, 100 * v, 20 * (hill(0.3, 0.3) + hill(0.7, 0.3)) + 5 * std::tanh(20 * (v - 0.8)));
      },
      100, 100);
  EXPECT_EQ(m.Intersect(plane, hills)->GetNumberOfCurves(), 3);
  // The starting point lies on the waterline of the slope, half way along it at x = 50, so the way
  // to either border is 50.
  VekSetOfSurParams on[2];
  on[0].Add(hills->CreateParam(50, 80)), on[1].Add(plane->CreateParam(0, 0));  // beside the plane, and no place on it
  for (const auto sign : {VekIntersectionSignPositive, VekIntersectionSignNegative, VekIntersectionSignUnknown})
    for (const bool searchesLoops : {false, true}) {
      SCOPED_TRACE(testing::Message() << sign << searchesLoops);
      const Op op = m.Intersect(plane, hills, VekSkillUnrun);
      op->SetStartingPoints(on[0], on[1], &sign, nullptr, searchesLoops);
      op->Run();
      EXPECT_EQ(op->GetNumberOfPoints(), 0);
      // Without the search for loops, only the curve through the starting point is found. The
      // hills have none and are missed.
      ASSERT_EQ(op->GetNumberOfCurves(), searchesLoops ? 3 : 1);
      ASSERT_TRUE(op->NextCurve());
      const VekCurve* const edge = op->GetEdgeCurve();
      const VekMathPoint start = edge->EvalPoint(edge->GetLimits().GetLow());
      const VekMathPoint end = edge->EvalPoint(edge->GetLimits().GetHigh());
      // The product of the normals, hills x plane, points to smaller x.
      const double way = sign == VekIntersectionSignPositive ? -50 : sign == VekIntersectionSignNegative ? 50 : 100;
      if (sign == VekIntersectionSignUnknown)
        EXPECT_NEAR(std::fabs(end[0] - start[0]), way, 1e-2);
      else
        EXPECT_NEAR(end[0] - start[0], way, 1e-2);
    }
}

// Exact ones, which run with their angle whatever the signs say. Their ends keep the numbers of the starting points.
TEST(PlaneSurface, CirclesOfACylinderGoOutFromStartingPoints) {
  const Model m;
  VekPlane* const plane = m.Plane({0, 0, 3}, x, y);
  VekSurface* const cylinder = m.factory->CreateCylinder(VekMathAxis(), 10, -20, 20, 0, Vek2PI);
  VekSetOfSurParams on[2];
  // Both points lie on the same circle, at height 3 and at lengths 10 and 30 along it, which are 1
  // and 3 radians at radius 10. They split it into two arcs.
  for (const double u : {10., 30.}) on[0].Add(cylinder->CreateParam(u, 3)), on[1].Add(plane->CreateParam(0, 0));
  const VekIntersectionSign apart[2] = {VekIntersectionSignPositive, VekIntersectionSignNegative};
  for (VekSoftwareConfiguration* const rules : {m.newest, static_cast<VekSoftwareConfiguration*>(nullptr)})
    for (const VekIntersectionSign* const signs : {apart, static_cast<const VekIntersectionSign*>(nullptr)}) {
      const Op op(VekCreateIntersectionPlnSur(m.factory, rules, plane, cylinder, VekSkillUnrun));
      op->SetStartingPoints(on[0], on[1], signs, nullptr, 0);
      op->Run();
      EXPECT_EQ(op->GetNumberOfCurves(), 2);
      while (op->NextCurve()) {
        EXPECT_TRUE(op->GetPCurve(plane)->IsATypeOf(VekPCircle::kType));
        const VekCurve* const edge = op->GetEdgeCurve();
        const VekMathPoint ends[2] = {edge->EvalPoint(edge->GetStartLimit()), edge->EvalPoint(edge->GetEndLimit())};
        int numbers[2];
        op->GetStartingPointsIndex(numbers[0], numbers[1]);
        for (const int i : {0, 1}) {
          // There are two starting points, numbered 0 and 1. A higher number marks an end that is
          // none of them, such as one at the seam, and cannot be used as an index into the set.
          if (numbers[i] >= 2) continue;
          EXPECT_LE(ends[i].DistanceTo(cylinder->EvalPoint(on[0].Get(numbers[i]))), 1e-9);
        }
      }
    }
}

// The waterline of a canal is a chain of as many short curves as its bank has patches.
TEST(PlaneSurface, LongWaterlinesAreFoundAtOnce) {
  constexpr int kPatches = 1500;
  TestModel model;
  VekSurface* const bank = MakeCanalBank(model.factory, kPatches);
  VekSurface* const level = model.factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, 5), x, y));
  // The clock has to start before the factory call, because with VekSkillRunNow the search runs
  // inside it. It measures processor time, so waiting for other processes does not count.
  const std::clock_t start = std::clock();
  const Op op(VekCreateIntersection(model.factory, model.newest, level, bank, VekSkillRunNow));
  [[maybe_unused]] const std::clock_t taken = std::clock() - start;
#ifndef PELMORA_SANITIZED  // sanitizers take most of the time
  EXPECT_LT(taken, 4 * CLOCKS_PER_SEC);
#endif
  EXPECT_EQ(op->GetNumberOfCurves(), kPatches);
}

TEST(PlaneSurface, IsReplayed) {
  // Builds a complete model for each run. The two runs differ in the height of the plane and, when
  // guided, in the sign.
  const auto run = [](bool isFirst, bool isGuided) {
    const Model m;
    VekSurface* const torus = m.factory->CreateTorus(VekMathAxis(VekMathPoint(), x, y, z), 10, 0, Vek2PI, 3, 0, Vek2PI);
    VekPlane* const plane = m.Plane({0, 0, isFirst ? 1. : 1.5}, Tilted(0.1), y);
    const Op op = m.Intersect(plane, torus, VekSkillUnrun);
    if (isGuided) {
      VekSetOfSurParams on[2];
      on[0].Add(torus->CreateParam(5, 1)), on[1].Add(plane->CreateParam(0, 0));
      const auto sign = isFirst ? VekIntersectionSignPositive : VekIntersectionSignNegative;
      const double tangent[4] = {0, 1, 1, 0};
      // The starting points, the sign and the tangent are inputs too, and so have to pass through
      // the replay like the surfaces.
      op->SetStartingPoints(on[0], on[1], &sign, tangent, 0);
    }
    op->Run();
    EXPECT_GT(op->GetNumberOfCurves(), 0);
  };
  CheckReplay("VekIntersectionPlnSur", [&](bool isFirst) { run(isFirst, false); });
  CheckReplay("VekIntersectionPlnSur", [&](bool isFirst) { run(isFirst, true); });
}
