// Whether two surfaces are one, and how their parameters correspond.
#include <gtest/gtest.h>

#include <memory>

#include "RandomSurfaces.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathTransformation2D.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsSurface.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "VekTorus.h"
#include "pelmora/comparison/VekIdenticalSurSur.h"
#include "pelmora/factories/ComparisonFactories.h"

namespace {

// Compares two surfaces regardless of where their faces end, and checks the answer by evaluating
// both. Compare builds an operator that has already run; its orientation is 1 for equal normals,
// -1 for opposed ones and 0 for surfaces that are not one. Where they are one, CheckMap carries
// parameters of the first surface to the second and back, and compares places and normals. Further
// tests change single values of a free-form definition, give limits that the surface must hold,
// and record a run.
struct Model : TestModel {
  // Two perpendicular unit vectors and their cross product, oblique to the coordinate axes, so
  // that mixed-up coordinates would show. The order matters: z is computed from x and y, which
  // must be initialised before it.
  const VekMathVector x{0.6, 0.48, 0.64}, y{-0.8, 0.36, 0.48}, z = x ^ y;
  const VekMathPoint o{30, -20, 50};
  // The second direction is axis ^ first, which makes the frame right-handed for either sense of
  // the axis. A left-handed cylinder has to be made with the factory directly.
  VekSurface* Cylinder(const VekMathPoint& origin, const VekMathVector& first, const VekMathVector& axis,
                       double radius = 10) {
    return factory->CreateCylinder(VekMathAxis(origin, first, axis ^ first, axis), radius, 0, 50, 0, Vek2PI);
  }
  // The first direction is fixed to x, so passing -y instead of y turns the normal over.
  VekSurface* Plane(const VekMathPoint& origin, const VekMathVector& second) {
    return factory->CreatePlane(VekMathPlane(origin, x, second));
  }
  // The caller owns the operator, and the answer can be read at once because the creation also
  // runs it.
  std::unique_ptr<VekIdenticalSurSur> Compare(const VekSurface* a, const VekSurface* b) {
    return std::unique_ptr<VekIdenticalSurSur>(VekCreateIdentical(factory, newest, a, b, VekSkillRunNow));
  }
};

// Corresponding parameters must be one place, and the normals there as told.
void CheckMap(VekIdenticalSurSur& op, const VekSurface& a, const VekSurface& b) {
  VekMathTransformation2D *map, *back;
  op.GetTransformation2D(map), op.GetInverseTransformation2D(back);
  ASSERT_NE(back, nullptr);
  // The second ratio becomes 0.93, 0.685 and 0.44, so it differs from the first in each sample,
  // and a map that swaps the two parameters would be noticed.
  for (const double ratio : {0.1, 0.45, 0.8}) {
    VekSurParam at;
    at.SetParam(ratio, 1 - 0.7 * ratio, a.GetLimits());
    const VekMathPoint2D here(at.GetParamU(), at.GetParamV()), there = *map * here, again = *back * there;
    // The image may lie outside the limits of b, as with faces side by side, so b is evaluated as
    // an unbounded surface here.
    const VekSurParam image = b.CreateParam(there[0], there[1]);
    EXPECT_LT(a.EvalPoint(a.CreateParam(here[0], here[1])).DistanceTo(b.EvalPoint(image)), 1e-6);
    VekMathVector normals[2];
    a.EvalNormal(at, normals[0]), b.EvalNormal(image, normals[1]);
    // The product of the normals is near 1 or -1; multiplied by the orientation it must come out
    // near 1 in both cases.
    EXPECT_GT(normals[0] * normals[1] * op.GetOrientation(), 0.99);
    EXPECT_NEAR(again[0], here[0], 1e-9);
    EXPECT_NEAR(again[1], here[1], 1e-9);
  }
}

}  // namespace

TEST(IdenticalSurfaces, AreToldWithTheirMap) {
  Model m;
  VekSurface* const cylinder = m.Cylinder(m.o, m.x, m.z);
  // With -y in place of y and the same z the frame is left-handed, which turns the normal inside
  // out though the points stay the same.
  VekSurface* const mirrored = m.factory->CreateCylinder(VekMathAxis(m.o, m.x, -m.y, m.z), 10, 0, 50, 0, Vek2PI);
  VekSurface* const plane = m.Plane(m.o, m.y);
  // Faces of a part side by side: their surfaces have no place in common, or only a border.
  VekSurface *const left = m.Plane(m.o, m.y), *const right = m.Plane(m.o + m.x * 3, -m.y);
  // In the frame of the first plane, this face covers 0 to 10 along x and y, the other 23 to 33
  // along x and -10 to 0 along y. The map takes (u, v) to (u - 3, -v), far from the limits of the
  // second face.
  left->SetLimits(VekSurLimits(0, 0, 10, 10, left->GetParamReference()));
  right->SetLimits(VekSurLimits(20, 0, 30, 10, right->GetParamReference()));
  // Turning both y and z keeps the second frame right-handed, so the ring with the opposite axis
  // still has orientation 1.
  const VekMathAxis axis(m.o, m.x, m.y, m.z), opposite(m.o, m.x, -m.y, -m.z);
  const auto half = [&](const VekMathAxis& frame, int side) {
    return m.factory->CreateTorus(frame, 10, side * VekPI, (side + 1) * VekPI, 3, 0, Vek2PI);
  };
  // From 0 to 5 and from 8 to 13 the cones leave a gap, yet they lie on one cone if their radius
  // at height 0 agrees.
  const auto cone = [&](double radius, double low) {
    return m.factory->CreateCone(axis, radius, 0.5, 0, Vek2PI, low, low + 5);
  };
  const struct {
    const char* name;
    const VekSurface *a, *b;
    int orientation;
  } cases[] = {
      {"faces on one plane", left, right, -1},
      {"halves of a ring", half(axis, 0), half(axis, 1), 1},
      {"halves of a ring, opposite axes", half(axis, 0), half(opposite, 0), 1},
      {"cones above each other", cone(10, 0), cone(10, 8), 1},
      {"cones of other radii above each other", cone(10, 0), cone(10.01, 8), 0},
      {"one object", cylinder, cylinder, 1},
      {"turned and shifted along the axis", cylinder, m.Cylinder(m.o + m.z * 7, m.y, m.z), 1},
      {"far along the axis", cylinder, m.Cylinder(m.o + m.z * 500, m.y, m.z), 1},
      {"opposite axes", cylinder, m.Cylinder(m.o, m.x, -m.z), 1},
      {"a left-handed frame", cylinder, mirrored, -1},
      {"another radius", cylinder, m.Cylinder(m.o, m.x, m.z, 10.01), 0},
      {"beside", cylinder, m.Cylinder(m.o + m.x * 0.01, m.x, m.z), 0},
      {"one plane", plane, m.Plane(m.o + m.x * 3 + m.y * 5, m.y), 1},
      {"one plane upside down", plane, m.Plane(m.o, -m.y), -1},
      {"parallel planes", plane, m.Plane(m.o + m.z * 0.01, m.y), 0},
      {"different kinds", plane, cylinder, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const auto op = m.Compare(c.a, c.b);
    EXPECT_EQ(op->GetOrientation(), c.orientation);
    EXPECT_EQ(op->IsIdentical(), c.orientation != 0);
    // Without identity there is no map to check.
    if (c.orientation) CheckMap(*op, *c.a, *c.b);
  }
}

TEST(IdenticalSurfaces, OfFreeFormHaveTheSameDefinition) {
  Model m;
  // A new generator with the same seed on each call gives equal surfaces that are separate
  // objects.
  const auto make = [&] { return dynamic_cast<VekNurbsSurface*>(RandomSurfaces(m.factory, 5).Make("rational NURBS")); };
  VekNurbsSurface* const surface = make();
  // The change is made in a local definition and set on a second surface, so the reference keeps
  // its own for the next comparison.
  const auto compare = [&](const auto& change) {
    VekNurbsBiparData data = surface->GetDefinition();
    change(data);
    VekNurbsSurface* const other = make();
    other->SetDefinition(data);
    return m.Compare(surface, other)->GetOrientation();
  };
  // The unchanged definition must give 1 first; otherwise the zeros below would prove nothing
  // about the weight or the point.
  EXPECT_EQ(compare([](VekNurbsBiparData&) {}), 1);
  EXPECT_EQ(compare([](VekNurbsBiparData& data) { data.weights[4] *= 1.001; }), 0);
  EXPECT_EQ(compare([](VekNurbsBiparData& data) { data.points[4] += 0.01; }), 0);
}

TEST(IdenticalSurfaces, MustHoldTheLimitsThatAreGiven) {
  Model m;
  VekSurface* const whole = m.factory->CreateSphere(VekMathAxis(m.o, m.x, m.y, m.z), 10);
  // Created without running, because the limits have to be set before the first Run.
  const std::unique_ptr<VekIdenticalSurSur> op(VekCreateIdentical(m.factory, m.newest, whole, whole, VekSkillUnrun));
  // The parameters are lengths at radius 10, so the pole lies at 10 * pi / 2, about 15.7. A second
  // parameter of 30 is past it, while -5 to 5 in the first only crosses the seam.
  const VekSurLimits across(-5, -3, 5, 3, whole->GetParamReference()), beyond(0, 0, 5, 30, whole->GetParamReference());
  op->SetLimits(&across, nullptr);
  op->Run();
  EXPECT_TRUE(op->IsIdentical()) << "across the seam is still on the sphere";
  op->SetLimits(nullptr, &beyond);
  op->Run();
  EXPECT_FALSE(op->IsIdentical()) << "beyond the pole, and the former answer is forgotten";
  op->SetSurfaces(whole, whole);
  op->Run();
  EXPECT_TRUE(op->IsIdentical()) << "other surfaces begin without limits";
}

TEST(IdenticalSurfaces, AreRecorded) {
  // The radius decides the answer: 10 gives one cylinder turned about its axis, 11 gives two.
  CheckReplay("VekIdenticalSurSur", [](bool first) {
    Model m;
    m.Compare(m.Cylinder(m.o, m.x, m.z), m.Cylinder(m.o, m.y, m.z, first ? 10 : 11));
  });
}
