/*
 * Checks normals, equation solvers, root following and smoothness tests against answers that can
 * be worked out by hand. Product supplies coordinate functions with exact derivatives; three of
 * them make a Surface, whose pointer array goes into the systems under test. Most systems are
 * first checked at an ordinary point with VekMathCheckSystem and then solved within a box, where
 * ExpectRoots compares the roots in the order in which the solver returns them. The systems keep
 * pointers or references to functions declared just before them in the same block.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "VekMathCheckSystem.h"
#include "VekMathCurveGData.h"
#include "VekMathFunctionXY.h"
#include "VekMathHomotopyTwoSystems.h"
#include "VekMathInterval.h"
#include "VekMathInterval2D.h"
#include "VekMathIntervalND.h"
#include "VekMathLinearX.h"
#include "VekMathLocalConnectChecker.h"
#include "VekMathNormal.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSurfaceGData.h"
#include "VekMathSystem3x3sImp.h"
#include "VekMathSystemReturningPoints.h"
#include "VekMathSystemSingCrvSur.h"
#include "VekMathSystemSpecialPoints.h"
#include "VekMathSystemSpecialPointsConeApex.h"
#include "VekMathSystemXYc.h"
#include "VekMathSystemXYs.h"
#include "VekMathTrigonometricX.h"
#include "VekTolerance.h"

namespace {

constexpr double kPi = 3.14159265358979323846;
const VekTolerance& tolerance = VekGetDefaultTolerance();

// (a0 + a1 cos u + a2 sin u + a3 u)(b0 + b1 cos v + b2 sin v + b3 v) + c: coordinates of spheres, cones, tori and
// planes.
class Product : public VekMathFunctionXY {
 public:
  using Side = std::array<double, 4>;
  // Each side holds the factors of 1, cos, sin and the parameter itself, in this order; c shifts
  // the value alone and drops out of every derivative.
  Product(Side a, Side b, double c = 0) : a_(a), b_(b), c_(c) {}
  const char* IsA() const override { return "Product"; }
  VekMathFunctionXY* Duplicate() const override { return new Product(*this); }
  // Accepts combinations of the lowest four bits: 7 passes, 16 is refused.
  bool IsOption(int options) const override { return (options & ~15) == 0; }
  using VekMathFunctionXY::Eval;
  double Eval(const double& u, const double& v) const override { return At(a_, u, 0) * At(b_, v, 0) + c_; }
  // Bit 1 of options asks for the value, bit 2 for both first and bit 4 for the three second
  // derivatives. Outputs that are null or not asked for stay untouched.
  void Eval(const double& u, const double& v, int options, double* f, double* fu, double* fv, double* fuu, double* fuv,
            double* fvv) const override {
    double* const outputs[6] = {f, fu, fv, fuu, fuv, fvv};
    // A row of orders tells how often to differentiate in u and in v. The entry {1, 1} for fuv
    // gives the product of both first derivatives, which is exact because the variables are
    // separated.
    const int bits[6] = {1, 2, 2, 4, 4, 4}, orders[6][2] = {{0, 0}, {1, 0}, {0, 1}, {2, 0}, {1, 1}, {0, 2}};
    for (int i = 0; i < 6; ++i)
      if (options & bits[i] && outputs[i])
        *outputs[i] = At(a_, u, orders[i][0]) * At(b_, v, orders[i][1]) + (i == 0 ? c_ : 0);
  }
  void EvalUpToThirdDeriv(const double& u, const double& v, double* f, double* fu, double* fv, double* fuu, double* fuv,
                          double* fvv, double* fuuu, double* fuuv, double* fuvv, double* fvvv) const override {
    // The lower derivatives go through the virtual Eval, so an override in a derived class counts
    // here too. The four third derivatives are written without a null test, so their pointers must
    // be valid.
    Eval(u, v, 7, f, fu, fv, fuu, fuv, fvv);
    *fuuu = At(a_, u, 3) * At(b_, v, 0);
    *fuuv = At(a_, u, 2) * At(b_, v, 1);
    *fuvv = At(a_, u, 1) * At(b_, v, 2);
    *fvvv = At(a_, u, 0) * At(b_, v, 3);
  }

 private:
  // Derivative of one side. Cosine and sine are shifted by order times pi / 2: for order 1 and the
  // side {0, 1, 0, 0} this gives cos(x + pi / 2) = -sin x. The constant and linear part does not
  // turn and is added apart: s0 + s3 x, then s3, then 0.
  static double At(const Side& s, double x, int order) {
    const double c = std::cos(x + order * kPi / 2),
                 d = std::sin(x + order * kPi / 2);  // derivatives turn by right angles
    return s[1] * c + s[2] * d + (order == 0 ? s[0] + s[3] * x : order == 1 ? s[3] : 0);
  }
  Side a_, b_;
  double c_;
};

struct Surface {
  Product x, y, z;
  // Points at the members of this very object, in the order x, y, z that the systems expect.
  const VekMathFunctionXY* all[3] = {&x, &y, &z};
  Surface(Product a, Product b, Product c) : x(a), y(b), z(c) {}
  // A copied array would still point into the source object. Sphere and Cone can return a Surface
  // nevertheless, since the result is built in place.
  Surface(const Surface&) = delete;
};
const Product::Side one = {1, 0, 0, 0}, cosine = {0, 1, 0, 0}, sine = {0, 0, 1, 0}, linear = {0, 0, 0, 1};
// Around (cx, cy, cz).
Surface Sphere(double r, double cx, double cy, double cz) {
  // Here u is the longitude and v the latitude. At v = pi / 2 and -pi / 2 the factor cos v
  // vanishes and the derivative along u with it: these are the poles.
  return {{cosine, {0, r, 0, 0}, cx}, {sine, {0, r, 0, 0}, cy}, {one, {0, 0, r, 0}, cz}};
}
// The point is v (0.6 cos u, 0.6 sin u, 0.8). As 0.36 + 0.64 = 1, v measures length along the
// generatrix, and the apex is at v = 0.
Surface Cone() { return {{cosine, {0, 0, 0, 0.6}}, {sine, {0, 0, 0, 0.6}}, {one, {0, 0, 0, 0.8}}}; }

TEST(SystemsNormal, IsExactAndContinuousAtDegeneratePoints) {
  const Surface sphere = Sphere(1, 0, 0, 0), cone = Cone();
  const VekMathNormal onSphere(&sphere.x, &sphere.y, &sphere.z, 1, 0);
  double n[3], nu[3], nv[3], nuu[3], nuv[3], nvv[3], p[3], pu[3], pv[3], puu[3], puv[3], pvv[3];
  // The cross product of the first derivatives is cos v times the point itself, so it points
  // outwards but has length 0 at the poles. There the normal cannot come from first derivatives
  // alone.
  for (const double v : {0.3, -1.2, kPi / 2, -kPi / 2}) {  // the normal of a unit sphere is its point
    // The limit 1.5 lies between 1.2 and pi / 2 = 1.571. At the poles, the derivatives of the
    // normal are held to far looser bounds than the normal itself.
    const bool pole = std::fabs(v) > 1.5;
    for (int i = 0; i < 3; ++i) sphere.all[i]->Eval(0.7, v, 7, &p[i], &pu[i], &pv[i], &puu[i], &puv[i], &pvv[i]);
    ASSERT_TRUE(onSphere.EvalNormalDerivAndSecondDeriv(n, nu, nv, nuu, nuv, nvv, 0.7, v));
    for (int i = 0; i < 3; ++i) {
      EXPECT_NEAR(n[i], p[i], 1e-15);
      EXPECT_NEAR(nu[i], pu[i], pole ? 1e-6 : 1e-14);
      EXPECT_NEAR(nv[i], pv[i], pole ? 1e-6 : 1e-14);
      EXPECT_NEAR(nuu[i], puu[i], pole ? 1e-2 : 1e-13);
      EXPECT_NEAR(nuv[i], puv[i], pole ? 1e-2 : 1e-13);
      EXPECT_NEAR(nvv[i], pvv[i], pole ? 1e-2 : 1e-13);
    }
  }
  // At a cone's apex: the normal of the generatrix towards the centre of the domain.
  const VekMathNormal onCone(&cone.x, &cone.y, &cone.z, 0.4, 3);
  // The cross product on this cone changes its sign with v. The comparison point therefore lies at
  // v = 1e-6, on the same side of the apex as v = 3.
  double beside[3];
  ASSERT_TRUE(onCone.EvalNormal(n, 0.4, 0));
  ASSERT_TRUE(onCone.EvalNormal(beside, 0.4, 1e-6));
  for (int i = 0; i < 3; ++i) EXPECT_NEAR(n[i], beside[i], 1e-12);
  // A curve drawn as a surface has none.
  const VekMathNormal flat(&sphere.z, &sphere.z, &sphere.z, 1, 1);
  // With three equal coordinates both derivatives are parallel to (1, 1, 1), so no normal exists.
  // The call has to say so and to leave zeros in the outputs; the sum of squares below checks
  // three components at once.
  EXPECT_FALSE(flat.EvalNormalAndDeriv(n, nu, nv, 0.1, 0.2));
  for (int i = 0; i < 3; ++i) EXPECT_EQ(n[i] * n[i] + nu[i] * nu[i] + nv[i] * nv[i], 0);
}

// Bounds are given as low and high value for one unknown after the other. The expected roots must
// be listed in the order of the solver, because they are compared by index. A failed ASSERT leaves
// this function, not the calling test.
void ExpectRoots(VekMathSystem& system, const std::vector<double>& bounds, std::vector<std::vector<double>> expected) {
  const int n = system.GetDimension();
  VekMathSetOfPointsND roots(n);
  ASSERT_EQ(system.Solve(VekMathIntervalND(n, bounds.data()), roots), VekMathOK);
  EXPECT_FALSE(system.IsEasySolverOn());
  ASSERT_EQ(roots.GetNumberOfPoints(), static_cast<int>(expected.size()));
  for (int i = 0; i < roots.GetNumberOfPoints(); ++i)
    for (int k = 0; k < n; ++k) EXPECT_NEAR(roots[i][k], expected[i][k], 1e-8) << i << " " << k;
}

TEST(SystemsReady, SpecialPointsOfSurfaces) {
  // Five coordinates suffice for the systems below, which have three or four unknowns. The point
  // is not one of their roots.
  const double at[] = {0.4, 0.3, 0.2, 0.25, 0.3};
  {  // common normals of two spheres on a line through (3, 4, 0) / 5
    const Surface a = Sphere(1, 0, 0, 0), b = Sphere(2, 3, 4, 0);
    VekMathSystemSpecialPoints system(nullptr, tolerance, a.all, b.all);
    EXPECT_EQ(VekMathCheckSystem(&system, 1e-5).CheckAll(at), 0);
    // The direction to the second centre is atan2(4, 3) = 0.927. The first foot faces that centre
    // and the second one looks back, hence u + pi = 4.069. The line meets each sphere twice, but
    // the far points lie outside the box, for example 4.069 in the first range of 0.2 to 1.6.
    const double u = std::atan2(4, 3);
    ExpectRoots(system, {0.2, 1.6, -0.8, 0.7, 3.2, 5, -0.7, 0.8}, {{u, 0, u + kPi, 0}});
  }
  {  // a sphere cut by the plane z = 0.5: the loop turns back along the slant twice
    // The second surface is (u, v, 0.5), so its parameters are the x and y of the circle.
    const Surface a = Sphere(1, 0, 0, 0), b({linear, one}, {one, linear}, {{0.5, 0, 0, 0}, one});
    // The plane comes first here, so the first two unknowns of a root are its parameters and the
    // last two those of the sphere.
    VekMathSystemReturningPoints system(nullptr, tolerance, b.all, a.all);
    EXPECT_EQ(VekMathCheckSystem(&system, 1e-5).CheckAll(at), 0);
    VekMathSetOfPointsND roots(4);
    // The circle lies at latitude pi / 6 = 0.524, well inside the last range, and the third range
    // covers the longitudes of both turning points.
    const double bounds[] = {-1.5, 1.5, -1.5, 1.5, -3, 3.2, -0.2, 1.3};
    ASSERT_EQ(system.Solve(VekMathIntervalND(4, bounds), roots), VekMathOK);
    ASSERT_EQ(roots.GetNumberOfPoints(), 2);
    // About 0.507. Both roots satisfy x = -0.507 y, a line through the centre of the circle, where
    // the tangent runs along (1, 0.507). The test holds for either order of the roots.
    const double slant = 5 / (kPi * kPi);
    for (int i = 0; i < 2; ++i) EXPECT_NEAR(roots[i][0] + slant * roots[i][1], 0, 1e-9);  // across the circle
  }
  {  // the apex on a plane that holds the generatrix at angle 0.5
    const Surface cone = Cone();
    const double c = std::cos(0.5), s = std::sin(0.5), axis[] = {0, 0, 2};
    // Spanned by that generatrix and the horizontal direction (-s, c, 0).
    class Sum : public Product {
     public:
      // The constant sides matter for the inherited third derivatives: they yield zeros there,
      // which is right for a linear function. Value, first and second derivatives come from the
      // two overrides.
      Sum(double a, double b) : Product(one, one), a_(a), b_(b) {}
      using Product::Eval;
      double Eval(const double& u, const double& v) const override { return a_ * u + b_ * v; }
      void Eval(const double& u, const double& v, int options, double* f, double* fu, double* fv, double* fuu,
                double* fuv, double* fvv) const override {
        if (options & 1 && f) *f = a_ * u + b_ * v;
        if (options & 2 && fu) *fu = a_;
        if (options & 2 && fv) *fv = b_;
        for (double* second : {fuu, fuv, fvv})
          if (options & 4 && second) *second = 0;
      }

     private:
      double a_, b_;
    };
    // The point is u (0.6 c, 0.6 s, 0.8) + v (-s, c, 0): at v = 0 it runs along the cone's
    // generatrix at angle 0.5, and the apex is the origin of the plane. Hence the root 0.5, 0, 0,
    // 0.
    const Sum x(0.6 * c, -s), y(0.6 * s, c), z(0.8, 0);
    const VekMathFunctionXY* const sum[] = {&x, &y, &z};
    VekMathSystemSpecialPointsConeApex system(nullptr, tolerance, cone.all, sum, 1, axis);
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(system.GetApex()[i], 0, 1e-14);
    EXPECT_EQ(VekMathCheckSystem(&system, 1e-5).CheckAll(at), 0);
    ExpectRoots(system, {0, 1.4, -1, 1.3, -1, 1.1, -1.2, 1}, {{0.5, 0, 0, 0}});
  }
  {  // a line over a sphere runs parallel to it above its highest point
    const Surface a = Sphere(1, 0, 0, 0);
    // The line (t, 0, 2). Its nearest point on the sphere is the pole, where the longitude is
    // undetermined, so this system is checked at an ordinary point but not solved.
    const VekMathLinearX x(1, 0), y(0, 0), z(0, 2);
    VekMathSystemSingCrvSur system(nullptr, tolerance, &x, &y, &z, &a.x, &a.y, &a.z);
    EXPECT_EQ(VekMathCheckSystem(&system, 1e-5).CheckAll(at), 0);
    // The line (2, 0, t) runs parallel to the sphere at t = 0, opposite the point (1, 0, 0) with u
    // = v = 0. This root is regular.
    const VekMathLinearX upX(0, 2), up(1, 0);  // ... and one beside it, where no pole disturbs
    VekMathSystemSingCrvSur beside(nullptr, tolerance, &upX, &y, &up, &a.x, &a.y, &a.z);
    ExpectRoots(beside, {-1, 1.1, -1, 1.2, -1, 0.9}, {{0, 0, 0}});
  }
}

TEST(SystemsReady, CurvesAndSurfacesMeet) {
  // Circles of radius 1 around (0, 0) and (1, 0), by their angles.
  const VekMathTrigonometricX x1(1, 0, 0, 1, tolerance), y1(0, 1, 0, 1, tolerance), x2(1, 0, 1, 1, tolerance);
  // The functions are grouped by coordinate, not by curve: both x first, then both y. The circles
  // have the same y, so y1 serves twice.
  VekMathSystemXYs circles(nullptr, &x1, &x2, &y1, &y1, tolerance);
  VekMathSetOfPointsND roots(2);
  // One full turn, begun a little below 0 so that the ends stay clear of the roots. The circles
  // meet at (0.5, 0.866) and (0.5, -0.866); the first point has the angles pi / 3 and 2 pi / 3.
  const VekMathInterval turn(-0.1, 2 * kPi - 0.1);
  ASSERT_EQ(circles.Solve(VekMathInterval2D(turn, turn), roots), VekMathOK);
  ASSERT_EQ(roots.GetNumberOfPoints(), 2);
  EXPECT_NEAR(roots[0][0], kPi / 3, 1e-12);
  EXPECT_NEAR(roots[0][1], 2 * kPi / 3, 1e-12);
  // A circle meets itself everywhere, so there are no single roots to list, and Solve reports this
  // by its return value. A null function is reported in the same way instead of being called.
  VekMathSystemXYs same(nullptr, &x1, &x1, &y1, &y1, tolerance);
  EXPECT_EQ(same.Solve(VekMathInterval2D(turn, turn), roots), VekMathIllConditionnedSystem);
  VekMathSystemXYs missing(nullptr, &x1, nullptr, &y1, &y1, tolerance);
  EXPECT_EQ(missing.Solve(VekMathInterval2D(turn, turn), roots), VekMathNullFunction);

  const Product f(cosine, sine), g({0, 0, 0, 1}, one, -0.5);  // cos u sin v = 0 and u = 0.5
  VekMathSystemXYc two(nullptr, &f, &g, tolerance);
  // In the range 0 to 1 cos u has no zero, so sin v = 0 must hold: v is -pi, 0 or pi. Roots come
  // in ascending order, which makes pi the last one.
  ASSERT_EQ(two.Solve(VekMathInterval2D({0, 1}, {-4, 4}), roots), VekMathOK);
  ASSERT_EQ(roots.GetNumberOfPoints(), 3);
  EXPECT_NEAR(roots[2][1], kPi, 1e-12);

  const Surface torus({cosine, {2, 1, 0, 0}}, {sine, {2, 1, 0, 0}}, {one, sine});
  const VekMathLinearX x(1, 0), zero(0, 0);
  VekMathSystem3x3sImp line(nullptr, tolerance, &torus.x, &torus.y, &torus.z, &x, &zero, &zero);
  // The torus has radii 2 and 1, and the line is the x axis, met at -3, -1, 1 and 3. Starting at
  // 0.1 leaves out the angle 0 and keeps 2 pi, so that no point counts twice. For u = v = pi, x is
  // -(2 - 1) = -1.
  ExpectRoots(line, {0.1, 0.1 + 2 * kPi, 0.1, 0.1 + 2 * kPi, -5, 5},
              {{kPi, kPi, -1}, {kPi, 2 * kPi, -3}, {2 * kPi, kPi, 1}, {2 * kPi, 2 * kPi, 3}});
}

TEST(SystemsReady, HomotopyCarriesARootOver) {
  // Coefficients start with the constant term. As c falls from 0.5 to -3, the root followed from
  // -1.19 merges with another one at c = -0.385 and vanishes. Below that only the root that ends
  // at 1.67 is left, so a path that merely raises lambda cannot arrive.
  const VekMathPolynomX cubic(3, std::vector<double>{0.5, -1, 0, 1}.data()),
      shifted(3, std::vector<double>{-3, -1, 0, 1}.data());
  // x^3 - x + c = 0 with two folds on the way, where lambda runs back; y goes along.
  class Along : public VekMathSystem {
   public:
    // Keeps a reference to the polynomial, which must outlive the system.
    Along(const VekMathPolynomX& p, double y) : VekMathSystem(nullptr, tolerance, 2), p_(p), y_(y) {}
    using VekMathSystem::Eval;
    void Eval(const double* x, double* f) override { f[0] = p_.Eval(x[0]), f[1] = x[1] - y_ - 0.1 * x[0]; }

   private:
    const VekMathPolynomX& p_;
    double y_;
  } from(cubic, 0), to(shifted, 1);
  // Must be a root of the first system: 0.1 times -1.1915 gives the second coordinate.
  const double start[] = {-1.1914878839531187, -0.11914878839531187}, box[] = {-5, 5, -5, 5};
  VekMathSetOfPointsND lambdas(1), points(2);
  VekMathHomotopyTwoSystems homotopy(2, &from, &to);
  ASSERT_EQ(homotopy.SolveHomotopy(start, VekMathIntervalND(2, box), 0, lambdas, points), 0);
  // The two sets run in parallel, and the path ends with its last entry. There lambda must be
  // exactly 1, not merely close to it.
  const int last = points.GetNumberOfPoints() - 1;
  EXPECT_EQ(lambdas[last][0], 1);
  EXPECT_NEAR(points[last][0], 1.6716998816571609, 1e-9);
  EXPECT_NEAR(points[last][1], 1 + 0.16716998816571609, 1e-9);
}

TEST(SystemsConnection, ArcsAndSurfaces) {
  VekMathLocalConnectChecker checker(tolerance);
  double gap, angle, deviation, delta, error;
  int same;
  // Arcs of radius 1 and 2 joined smoothly at the origin, the second run backwards and twice as fast.
  VekMathCurveGData small, large;
  // 15 announces data up to the third derivative, 7 further down up to the second.
  small.SetDataOrder(15);
  small.SetFirstDeriv({1, 0, 0});
  small.SetSecondDeriv({0, 1, 0});
  small.SetThirdDeriv({-1, 0, 0});
  large.SetDataOrder(15);
  // For radius 2 at angular speed 2, the speed is 4, the second derivative 4 * 2 = 8 and the third
  // 4 * 4 = 16. The curvature is 4 * 8 / 4^3 = 0.5.
  large.SetFirstDeriv({-4, 0, 0});
  large.SetSecondDeriv({0, 8, 0});
  large.SetThirdDeriv({16, 0, 0});
  // The derivative points along -x while the small arc runs along x. With this sign the tangents
  // agree and the angle below is 0 instead of pi.
  large.SetTangentOrientation(-1);
  EXPECT_EQ(checker.G0Continuity(small, large, gap), 1);
  EXPECT_EQ(gap, 0);
  EXPECT_EQ(checker.G1Continuity(small, large, angle), 1);
  EXPECT_EQ(angle, 0);
  ASSERT_EQ(checker.G2Continuity(small, large, deviation, angle, delta, error), 1);
  // The curvatures are 1 and 0.5, and 200 * 0.5 / 1.5 = 66.7 is their difference in percent of
  // their mean.
  EXPECT_NEAR(deviation, 200.0 / 3, 1e-12);
  EXPECT_NEAR(delta, 0.5, 1e-15);
  EXPECT_NEAR(error, 0.5, 1e-15);
  EXPECT_EQ(angle, 0);
  ASSERT_EQ(checker.G3Continuity(small, small, angle), 1);
  EXPECT_EQ(angle, 0);
  // A cylinder of radius 1 that goes on as a plane across the edge x = y = 0, and as a sphere.
  VekMathSurfaceGData cylinder, plane;
  cylinder.SetDataOrder(7);
  cylinder.SetFirstDerivs({1, 0, 0}, {0, 0, 1});
  cylinder.SetSecondDerivs({0, 1, 0}, {0, 0, 0}, {0, 0, 0});
  // Normal and edge tangent have lengths 2 and 3, while the expected results are those of unit
  // vectors.
  cylinder.SetNormal({0, 2, 0});
  cylinder.SetEdgeTangent({0, 0, 3});
  // Copied after normal and tangent are set, so that both surfaces share them and differ in
  // curvature alone. The normal reversed further down belongs to the cylinder only, hence the
  // angle pi.
  plane = cylinder;
  plane.SetSecondDerivs({0, 0, 0}, {0, 0, 0}, {0, 0, 0});
  ASSERT_EQ(checker.G2Continuity(cylinder, plane, deviation, same), 1);
  // Curvatures 1 and 0 give 200 * 1 / 1, the largest value of this measure for curvatures of equal
  // sign.
  EXPECT_NEAR(deviation, 200, 1e-12);
  ASSERT_EQ(checker.G2Continuity(small, cylinder, deviation, same), 1);  // the arc lies on the cylinder
  EXPECT_NEAR(deviation, 0, 1e-12);
  EXPECT_EQ(same, 1);
  cylinder.SetNormal({0, -1, 0});
  EXPECT_EQ(checker.G1Continuity(cylinder, plane, angle), 1);
  EXPECT_NEAR(angle, kPi, 1e-15);
  EXPECT_EQ(checker.G3Continuity(cylinder, plane, angle), 0);  // no third derivatives were given
}

}  // namespace
