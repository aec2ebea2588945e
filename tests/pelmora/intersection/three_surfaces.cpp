// Points common to three surfaces: closed forms, and random surfaces that are led through one point.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "RandomSurfaces.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCylinder.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekOffsetSurface.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekGeoOpeInputError.h"
#include "pelmora/intersection/VekIntersectionTriSur.h"

namespace {

using Op = std::unique_ptr<VekIntersectionTriSur>;
const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);

struct Model : TestModel {
  using TestModel::TestModel;
  // Lengths are given for a model of scale 1.
  VekMathPoint At(const VekMathPoint& p) const { return VekMathPoint(p[0] * s, p[1] * s, p[2] * s); }
  // The point o is a corner and not the middle: both parameters run from 0 to the scaled size. A
  // plane from {3, 0, -5} along y and z so covers y from 0 to 10 and z from -5 to 5, which decides
  // the points that the cases below may expect.
  VekSurface* Plane(const VekMathPoint& o, const VekMathVector& u, const VekMathVector& v, double size = 10) const {
    VekPlane* plane = factory->CreatePlane(VekMathPlane(At(o), u, v));
    plane->SetLimits(VekSurLimits(0, 0, size * s, size * s, plane->GetParamReference()));
    return plane;
  }
  VekSurface* Sphere(const VekMathPoint& o, double radius) const {
    return factory->CreateSphere(VekMathAxis(At(o), x, y, z), radius * s, 0, Vek2PI, -VekPIBY2, VekPIBY2);
  }
  // The axis runs along z, 20 to either side of o, and the angle starts at 0 on the side of +x.
  // With the default angle the seam therefore lies at +x, where the case on the seam looks for its
  // point.
  VekSurface* Cylinder(const VekMathPoint& o, double radius, double angle = Vek2PI) const {
    return factory->CreateCylinder(VekMathAxis(At(o), x, y, z), radius * s, -20 * s, 20 * s, 0, angle);
  }
  // The offset counts along the normal of the base: the ground moved by 1 is expected at z = 1,
  // and the sphere of radius 4 acts as one of radius 5.
  VekSurface* Offset(VekSurface* base, double offset) const {
    return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateOffsetSurface(offset * s, base,
                                                                                              base->GetLimits());
  }
  // The points found, after a look whether they lie on all surfaces and nothing else was left in the container.
  std::vector<VekMathPoint> Meet(VekSurface* const surfaces[3]) const {
    // Counted before the operator exists and compared while it is still alive, so anything it puts
    // into the container shows up, even if its destructor would remove it.
    const int objects = factory->GetNumberOfObjects();
    const Op op(VekCreateIntersectionTriSur(factory, newest, surfaces[0], surfaces[1], surfaces[2], VekSkillRunNow));
    std::vector<VekMathPoint> points;
    // The operator stands before its first point after the run, so NextPoint has to come before
    // GetParams. The point on the first surface is the reference, and the other two must hit it
    // within the resolution.
    while (op->NextPoint()) {
      VekSurParam on[3];
      op->GetParams(on[0], on[1], on[2]);
      points.push_back(surfaces[0]->EvalPoint(on[0]));
      for (int i = 1; i < 3; ++i)
        EXPECT_LE((surfaces[i]->EvalPoint(on[i]) - points.back()).Norm(), factory->GetResolution());
    }
    EXPECT_EQ(op->GetNumberOfPoints(), static_cast<int>(points.size()));
    EXPECT_EQ(factory->GetNumberOfObjects(), objects);
    return points;
  }
};

// Looks for one point only. Extra or doubled points pass here, so callers that know the full
// answer compare the sizes too.
bool Has(const std::vector<VekMathPoint>& points, const VekMathPoint& p, double tolerance) {
  return std::any_of(points.begin(), points.end(), [&](const VekMathPoint& q) { return (q - p).Norm() <= tolerance; });
}

}  // namespace

TEST(ThreeSurfaces, KnownPointsInAnyOrder) {
  const double h = std::sqrt(0.5);
  for (const double scale : {1., 100.}) {
    const Model m(scale);
    VekSurface* const ground = m.Plane({0, 0, 0}, x, y);
    // For the planes, z = 0, x = 3 and y = 4 + x give (3, 7, 0). For the spheres, the first two
    // give x = 3 and y² + z² = 16, the third (y - 4)² + z² = 16, so y = 2 and z = ±√12. Where the
    // three share a whole line or arc, as the prism planes do along y = 5, z = 0, no point is
    // expected.
    const struct {
      const char* name;
      VekSurface* surfaces[3];
      std::vector<VekMathPoint> expected;
      // Touching surfaces need a wider tolerance, because the gap grows with the square of the way
      // aside: 0.1 from the foot of the sphere of radius 2 it is only 0.1² / 4 = 0.0025.
      double tolerance = 1e-8;
    } cases[] = {
        {"planes", {ground, m.Plane({3, 0, -5}, y, z), m.Plane({0, 4, -5}, {h, h, 0}, z)}, {{3, 7, 0}}},
        {"offset planes", {m.Offset(ground, 1), m.Plane({3, 0, -5}, y, z), m.Plane({0, 4, -5}, x, z)}, {{3, 4, 1}}},
        {"at a corner", {ground, m.Plane({10, 0, -5}, y, z), m.Plane({0, 10, -5}, x, z)}, {{10, 10, 0}}},
        {"beside the limits", {ground, m.Plane({10.01, 0, -5}, y, z), m.Plane({0, 4, -5}, x, z)}, {}},
        {"two planes apart", {ground, m.Plane({0, 0, 1}, x, y), m.Plane({0, 4, -5}, x, z)}, {}},
        {"two planes side by side", {ground, m.Plane({10, 0, 0}, x, y), m.Plane({5, 4, -5}, x, z)}, {{10, 4, 0}}, 1e-5},
        {"two planes the same", {ground, m.Plane({0, 0, 0}, x, y), m.Plane({5, 4, -5}, x, z)}, {}},
        {"planes round a prism", {ground, m.Plane({0, 0, 5}, x, {0, h, -h}), m.Plane({0, 5, -1}, x, z)}, {}},
        {"cylinder", {ground, m.Cylinder({0, 0, 0}, 5), m.Plane({3, 0, -5}, y, z)}, {{3, 4, 0}}},
        {"on the seam", {ground, m.Cylinder({0, 0, 0}, 5), m.Plane({0, 0, -5}, x, z)}, {{5, 0, 0}}},
        {"sphere on a plane", {ground, m.Sphere({4, 5, 2}, 2), m.Plane({4, 0, -5}, y, z)}, {{4, 5, 0}}, 0.1},
        {"an arc in common",
         {m.Cylinder({0, 0, 0}, 5), m.Cylinder({0, 0, 0}, 5, VekPIBY2), m.Sphere({0, 0, 0}, 5)},
         {}},
        {"spheres",
         {m.Sphere({0, 0, 0}, 5), m.Sphere({6, 0, 0}, 5), m.Sphere({3, 4, 0}, 4)},
         {{3, 2, std::sqrt(12.)}, {3, 2, -std::sqrt(12.)}}},
        {"offset sphere",
         {m.Offset(m.Sphere({0, 0, 0}, 4), 1), m.Plane({3, -9, -9}, y, z, 20), m.Cylinder({3, 0, 0}, 4)},
         {{3, 4, 0}, {3, -4, 0}},
         0.1},
    };
    for (const auto& c : cases) {
      // It must start sorted: next_permutation then passes through all six orders before it
      // returns false.
      int order[3] = {0, 1, 2};
      do {
        SCOPED_TRACE(testing::Message() << c.name << ' ' << order[0] << order[1] << order[2] << " at " << scale);
        VekSurface* const surfaces[3] = {c.surfaces[order[0]], c.surfaces[order[1]], c.surfaces[order[2]]};
        const std::vector<VekMathPoint> found = m.Meet(surfaces);
        EXPECT_EQ(found.size(), c.expected.size());
        for (const VekMathPoint& p : c.expected) EXPECT_TRUE(Has(found, m.At(p), c.tolerance * scale));
      } while (std::next_permutation(order, order + 3));
    }
  }
}

// The same seed gives the same surface at another place: each is moved so that a place of it lies on the common point.
TEST(ThreeSurfaces, RandomOnesMeetWhereTheyWereLed) {
  const std::vector<std::string>& kinds = RandomSurfaces::Kinds();
  const VekMathPoint common(20, -30, 10);
  int tried = 0;
  for (unsigned seed = 0; seed < 60; ++seed) {
    const Model m;
    VekSurface* surfaces[3];
    VekMathVector normals[3];
    std::string names;
    for (unsigned i = 0; i < 3; ++i) {
      // The factors 1, 3 and 5 let the three kinds advance at different speeds, and the whole
      // number seed / 20 shifts them against each other. Seed 21 takes the numbers 21, 71 and 121,
      // each modulo the count of kinds.
      const std::string& kind = kinds[(seed * (2 * i + 1) + seed / 20 * i + 7 * i) % kinds.size()];
      names += kind + ", ";
      RandomSurfaces first(m.factory, 3 * seed + i, 100);
      const VekSurface* const model = first.Make(kind);
      VekSurParam at;
      // Drawn after Make, so these two numbers do not disturb the shape. The surface is built
      // again below from the same seed and must not depend on them.
      at.SetParam(first.Number(0.1, 0.9), first.Number(0.1, 0.9), model->GetLimits());
      const VekMathVector move = common - model->EvalPoint(at);
      // A fresh generator is needed, since the first one has already moved on in its sequence.
      // Make has to be its first call to give the same shape.
      surfaces[i] = RandomSurfaces(m.factory, 3 * seed + i, 100, VekMathPoint() + move).Make(kind);
      // Checks the premise of the test: without it, a surface that came out differently would look
      // like a fault of the intersection.
      ASSERT_LE((surfaces[i]->EvalPoint(surfaces[i]->CreateParam(at.GetParamU(), at.GetParamV())) - common).Norm(),
                1e-6);
      // The normal may be taken from the unmoved surface, because a shift does not turn it.
      model->EvalNormal(at, normals[i]);
    }
    // The triple product nears zero when the three tangent planes almost share a line. The common
    // point is then poorly determined, and such a triple is left out.
    if (std::fabs((normals[0] ^ normals[1]) * normals[2]) < 0.05) continue;
    SCOPED_TRACE(names + std::to_string(seed));
    ++tried;
    const std::vector<VekMathPoint> found = m.Meet(surfaces);
    // Random surfaces may meet elsewhere too, so the number of points is not tested here.
    EXPECT_TRUE(Has(found, common, 1e-5));
    // A cyclic change of the order must give the same number of points at the same places.
    std::rotate(surfaces, surfaces + 1, surfaces + 3);
    const std::vector<VekMathPoint> again = m.Meet(surfaces);
    EXPECT_EQ(again.size(), found.size());
    for (const VekMathPoint& p : found) EXPECT_TRUE(Has(again, p, m.factory->GetResolution()));
  }
  // Guards against a test that skips nearly everything: more than 40 of the 60 triples must have
  // been intersected.
  EXPECT_GT(tried, 40);
}

TEST(ThreeSurfaces, MissingSurfacesAndPointsAreErrors) {
  const Model m;
  VekSurface* const plane = m.Plane({0, 0, 0}, x, y);
  // The error is expected from the creation itself, as the operator is not even run.
  EXPECT_THROW(VekCreateIntersectionTriSur(m.factory, m.newest, plane, nullptr, plane, VekSkillUnrun),
               VekGeoOpeInputError::ThrowSmartPtr);
  // These three do meet, at (0, 1, 0), so the error below comes from asking before NextPoint and
  // not from an empty result.
  const Op op(VekCreateIntersectionTriSur(m.factory, m.newest, plane, m.Plane({0, 0, 0}, y, z), m.Sphere({0, 0, 0}, 1),
                                          VekSkillRunNow));
  VekSurParam on[3];
  EXPECT_THROW(op->GetParams(on[0], on[1], on[2]), VekGeoOpeInputError::ThrowSmartPtr);
}

TEST(ThreeSurfaces, Replay) {
  CheckReplay("VekIntersectionTriSur", [](bool isFirst) {
    const Model m;
    // The two inputs differ in the last plane, at x = 3 or x = 4, and so do their results: (3, 4,
    // 0) or (4, 3, 0).
    VekSurface* const surfaces[3] = {m.Plane({0, 0, 0}, x, y), m.Cylinder({0, 0, 0}, 5),
                                     m.Plane({isFirst ? 3. : 4., 0, -5}, y, z)};
    m.Meet(surfaces);
  });
}
