// Integrals, marches of differential systems, samplings, relations and the tables for approximation.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <tuple>
#include <vector>

#include "VekMathAttrList.h"
#include "VekMathAttrPointerValue.h"
#include "VekMathAttrRepartition.h"
#include "VekMathBooleanConstraint.h"
#include "VekMathDifferentialSampler.h"
#include "VekMathDifferentialSystem.h"
#include "VekMathIntegration.h"
#include "VekMathInterval.h"
#include "VekMathIntervalND.h"
#include "VekMathJacobiPolynomialXWeights.h"
#include "VekMathLatticeIntegralXY.h"
#include "VekMathMxNMatrix.h"
#include "VekMathPolynomX.h"
#include "VekMathPolynomXY.h"
#include "VekMathRelation.h"
#include "VekMathRelationSolver.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathVectorMass.h"
#include "VekTolerance.h"

namespace {

// Checks numerical integration, marching of differential systems, sampling of curves, solving of
// geometric relations and Jacobi tables against closed forms or brute force. Small subclasses
// supply the mathematics by overriding Eval, and the library calls back into them. Some also
// record how they are called, as a counter of evaluations or a log of parameters, so that a test
// can bound the cost or recognise the places asked for. The systems, curves and relation solvers
// share one default tolerance, and sets of points carry their results.
const VekTolerance& kTolerance = VekGetDefaultTolerance();

// Turns a lambda into an integrand of n values, all of which the lambda must fill. The counter is
// mutable because Eval is const, and it runs on over successive integrations of one object, so a
// bound on it covers every call so far.
template <class G>
class Integrands : public VekMathIntegration {
 public:
  Integrands(int n, G g) : VekMathIntegration(nullptr, n), g_(g) {}
  void Eval(const double& t, double* values) const override { ++count, g_(t, values); }
  mutable int count = 0;

 private:
  G g_;
};

TEST(Integration, MeetsKnownIntegrals) {
  // Fresnel's integrals, one of them in another unit.
  Integrands fresnel(
      2, [](double t, double* v) { v[0] = std::cos(M_PI * t * t / 2), v[1] = 1e6 * std::sin(M_PI * t * t / 2); });
  // Each row holds the upper bound, the cosine integral and the sine integral. The second
  // component is scaled by 1e6, so its tolerance is too: 1e-12 becomes 1e-6, and both ask for the
  // same relative accuracy.
  const double tolerances[2] = {1e-12, 1e-6},
               known[2][3] = {{1, 0.7798934003768228, 0.4382591473903548}, {5, 0.5636311887040122, 0.4991913819171169}};
  double results[2], errors[2];
  for (const auto& [t, c, s] : known)
    for (const double sign : {1.0, -1.0}) {  // reversed bounds negate
      ASSERT_EQ(fresnel.Integration(sign > 0 ? 0 : t, sign > 0 ? t : 0, tolerances, results, errors), 0);
      EXPECT_NEAR(results[0], sign * c, 1e-11);
      EXPECT_NEAR(results[1], sign * s * 1e6, 1e-5);
      // The reported error must not be smaller than the true one; 1e-15 only allows for rounding
      // in the reference values.
      EXPECT_GE(errors[0], std::fabs(results[0] - sign * c) - 1e-15);
    }
  // The length of a cubic arc costs one panel or two; a kink and a pole end within the budget, and say so or not.
  Integrands length(1, [](double t, double* v) { v[0] = std::sqrt(1 + 4 * t * t + 9 * t * t * t * t); });
  double result;
  // The integrand is the speed of the curve (t, t^2, t^3), whose derivative is (1, 2t, 3t^2).
  EXPECT_EQ(length.Integration(0, 1, 1e-9, result), 0);
  EXPECT_LE(length.count, 45);
  EXPECT_NEAR(result, 1.8630229825, 1e-9);
  Integrands kink(1, [](double t, double* v) { v[0] = std::fabs(t - 0.3); });
  // Two triangles lie under the kink: 0.3^2 / 2 + 0.7^2 / 2 = 0.045 + 0.245 = 0.29.
  EXPECT_EQ(kink.Integration(0, 1, 1e-10, result), 0);
  EXPECT_NEAR(result, 0.29, 1e-10);
  // The two rules agree by chance on these dips, far from the truth.
  for (const auto& [at, width, tolerance] : {std::tuple{0.343, 0.02, 1e-5}, {0.243, 0.05, 1e-5}, {0.078, 0.05, 1e-6}}) {
    const auto root = [at, width](double t) { return std::hypot(t - at, width); };
    // With x = t - at, the derivative of this expression is sqrt(x^2 + width^2), which is the dip
    // itself, so the difference of two values is the exact integral.
    const auto primitive = [&](double t) {
      return 0.5 * ((t - at) * root(t) + width * width * std::asinh((t - at) / width));
    };
    Integrands dip(1, [&](double t, double* v) { v[0] = root(t); });
    EXPECT_EQ(dip.Integration(0, 1, tolerance, result), 0);
    EXPECT_NEAR(result, primitive(1) - primitive(0), tolerance) << at;
  }
  // Any number of waves is integrated; only what never settles is given up.
  Integrands waves(1, [](double t, double* v) { v[0] = std::pow(std::cos(8000 * M_PI * t), 2); });
  // The squared cosine is (1 + cos(16000 pi t)) / 2. The interval holds 8000 whole periods of it,
  // so the oscillating part cancels and 0.5 remains.
  EXPECT_EQ(waves.Integration(0, 1, 1e-9, result), 0);
  EXPECT_NEAR(result, 0.5, 1e-9);
  Integrands pole(1, [](double t, double* v) { v[0] = 1 / (t - 0.3); });
  // The integral across 0.3 diverges, so refinement cannot settle. A nonzero return has to say so,
  // and the count shows that the attempt ends.
  EXPECT_NE(pole.Integration(0, 1, 1e-10, result), 0);
  EXPECT_LT(pole.count, 100000);
  EXPECT_EQ(kink.Integration(0, HUGE_VAL, 1e-10, result), VekMathInvalidDomain);
  EXPECT_EQ(kink.Integration(2, 2, 1e-10, result), 0);
  EXPECT_EQ(result, 0);
}

TEST(Integration, OfASurfaceBelowACurve) {
  // The plane z = 2 over 0 <= u <= v^2 + 1, 0 <= v <= 1, whose area is 4/3; cut at u = 1.5 it loses a piece.
  const double cx[4] = {0, 0, 1, 0}, cy[4] = {0, 1, 0, 0}, cz[1] = {2}, ct[2] = {0, 1}, cu[3] = {1, 0, 1};
  const VekMathPolynomXY x(1, 1, cx, 0, 0), y(1, 1, cy, 0, 0), z(0, 0, cz, 0, 0);
  const VekMathPolynomX outer(1, ct), border(2, cu);
  double values[11], errors[11];
  VekMathVectorMass mass(nullptr, &x, &y, &z, VekMathPoint(0, 0, 0), false, &outer);
  const std::unique_ptr<VekMathLatticeIntegralXY> integral(VekMathCreateLatticeIntegralXY(nullptr, &mass, 0));
  // The solid stands between z = 0 and the plane z = 2, so its volume is twice the area. The
  // integral of z over each column is 2^2 / 2 = 2, which again gives 8/3 in all.
  ASSERT_EQ(integral->Integrate(0, 1, 0, &border), 0);
  integral->GetResults(values, errors);
  EXPECT_NEAR(values[0], 8.0 / 3, 1e-6);        // volume
  EXPECT_NEAR(values[10], 4.0 / 3, 1e-6);       // area
  EXPECT_NEAR(values[1], 2 * 14.0 / 15, 1e-6);  // x dV: the integral of (v^2 + 1)^2
  EXPECT_NEAR(values[3], 8.0 / 3, 1e-6);        // z dV
  integral->Limit(1.5);
  ASSERT_EQ(integral->Integrate(0, 1, 0, &border), 0);
  integral->GetResults(values, errors);
  // The limit removes the part where v^2 + 1 > 1.5, that is v > sqrt(0.5). The integral of v^2 -
  // 0.5 from there to 1 is about 0.069, which leaves an area of about 1.264.
  EXPECT_NEAR(values[10], 4.0 / 3 - (1.0 / 3 - 0.5 + std::sqrt(0.5) / 3), 1e-6);
  EXPECT_LT(integral->Integrate(0, 1, 0, nullptr), 0);
}

// From (1, 0) the state is (cos s, -sin s), so both components can be checked at any parameter.
// Eval logs each s it is given, which lets the test tell a place really evaluated from an
// interpolated one.
class Circle : public VekMathDifferentialSystem {  // Y'' = -Y
 public:
  Circle() : VekMathDifferentialSystem(2, kTolerance, nullptr) {}
  int Eval(const double* Y, double s, double* dY) override {
    asked.push_back(s);
    dY[0] = Y[1], dY[1] = -Y[0];
    return 0;
  }
  // Two orders finer than the 1e-8 the test allows, which leaves room for the errors that add up
  // along the march.
  void GetTolerances(double& a, double& r) const override { a = r = 1e-10; }
  std::vector<double> asked;
};

TEST(DifferentialSystems, MarchRoundACircle) {
  Circle circle;
  VekMathSetOfPointsND states(2), parameters(1), derivatives(2);
  const double start[2] = {1, 0};
  for (const double end : {7.0, -7.0}) {
    double s0 = 0;
    // The log must hold this march alone; otherwise parameters of the previous direction could
    // satisfy the search below.
    circle.asked.clear();
    ASSERT_EQ(circle.Solve(start, &s0, end, nullptr, states, parameters, derivatives), 0);
    const int n = parameters.GetNumberOfPoints();
    EXPECT_EQ(parameters[n - 1][0], end);
    for (int i = 0; i < n; ++i) {
      const double s = parameters[i][0];
      EXPECT_NEAR(states[i][0], std::cos(s), 1e-8);
      EXPECT_NEAR(derivatives[i][0], -std::sin(s), 1e-8);
      EXPECT_NE(std::find(circle.asked.begin(), circle.asked.end(), s), circle.asked.end());  // bit for bit
    }
  }
  // Out of a box: the last point lies on its border, where the path first meets it.
  const double bounds[2] = {-0.5, 2};
  // The box has one dimension and so bounds only the first component of the state. The cosine
  // falls to -0.5 at s = 2 pi / 3, about 2.094, long before the end at 7.
  const VekMathIntervalND box(1, bounds);
  double s0 = 0;
  ASSERT_EQ(circle.Solve(start, &s0, 7, &box, states, parameters, derivatives), 0);
  const int last = parameters.GetNumberOfPoints() - 1;
  EXPECT_EQ(states[last][0], -0.5);
  EXPECT_NEAR(parameters[last][0], 2 * M_PI / 3, 1e-6);

  VekMathDifferentialSampler sampler(nullptr, 1, 2, &circle, kTolerance);
  // The sampler is fed the points of the march that stopped at the border. They reach to about
  // 2.094, so the 1.234 asked for below lies inside them.
  for (int i = 0; i <= last; ++i) sampler.AddPoint(parameters[i][0], states[i], derivatives[i], nullptr);
  double value, slope;
  sampler.Eval(1.234, &value, &slope);
  EXPECT_NEAR(value, std::cos(1.234), 1e-8);
  EXPECT_NEAR(slope, -std::sin(1.234), 1e-8);
  EXPECT_EQ(sampler.MakeDOPRI(parameters[1][0], nullptr, nullptr), 3);
}

class Helix : public VekMathVectorialFunctionX {  // offers its values alone
 public:
  Helix() : VekMathVectorialFunctionX(nullptr, 3, kTolerance) {}
  using VekMathVectorialFunctionX::Eval;
  void Eval(const double& t, double* f) const override {
    EXPECT_TRUE(t >= 0 && t <= 10);  // nothing is known outside
    f[0] = 100 * std::cos(t), f[1] = 100 * std::sin(t), f[2] = t;
  }
};

TEST(VectorialFunctions, SampleThemselvesWithinTheSag) {
  Helix helix;
  VekMathSetOfPointsND values(3), parameters(1), stops(1);
  // The stops are given in descending order, the order in which the reversed sampling meets them.
  for (const double stop : {7.7, 3.3}) stops.AddPoint(&stop);
  VekMathAttrRepartition coarse(1e-3, 1e-4, 5.0), backwards(1e-3, 1e-4, 5.0, -1);
  VekMathAttrPointerValue stopAt("StopParam", &stops);
  VekMathAttrList forwards(&coarse), reversed(&backwards);
  reversed.AddAttribute(stopAt);
  ASSERT_EQ(helix.Sample(VekMathInterval(0, 10), values, parameters, &forwards), 0);
  const int n = parameters.GetNumberOfPoints();
  EXPECT_EQ(parameters[0][0], 0);
  EXPECT_EQ(parameters[n - 1][0], 10);
  // As the ends above show, 1 means ascending; the reversed sampling below must answer 2.
  EXPECT_EQ(parameters.IsMonotonousAlong(1), 1);
  EXPECT_TRUE(n > 5 && n < 40) << n;
  ASSERT_EQ(helix.Sample(VekMathInterval(0, 10), values, parameters, &reversed), 0);
  EXPECT_EQ(parameters.IsMonotonousAlong(1), 2);
  // Compared with ==, because a stop has to be a sample itself and not merely lie near one.
  for (const double stop : {7.7, 3.3})
    EXPECT_TRUE(std::any_of(parameters.GetData(), parameters.GetData() + parameters.GetNumberOfPoints(),
                            [stop](double t) { return t == stop; }));
  EXPECT_NE(helix.Sample(VekMathInterval(0, HUGE_VAL), values, parameters), 0);
}

// Between two places that are a wave apart, the values and slopes are those of a straight line, and so is the middle.
TEST(VectorialFunctions, SampleEachWave) {
  class Wave : public VekMathVectorialFunctionX {
   public:
    Wave() : VekMathVectorialFunctionX(nullptr, 1, kTolerance) {}
    using VekMathVectorialFunctionX::Eval;
    void Eval(const double& t, double* f) const override { f[0] = std::sin(2 * M_PI * t); }
  };
  VekMathSetOfPointsND values(1), parameters(1);
  VekMathAttrRepartition steps(1e-3, 1e-4, 1, 1, 1);
  VekMathAttrList attributes(&steps);
  ASSERT_EQ(Wave().Sample(VekMathInterval(0, 10), values, parameters, &attributes), 0);
  // Steps of one whole wave would give 11 points, all with value zero. More than 20 points over
  // ten waves shows that the waves were divided.
  EXPECT_GT(parameters.GetNumberOfPoints(), 20);
}

// A circle (u, v, r) through a point, with a radius, or touching a parabola v = t^2 at a parameter of its own.
class Through : public VekMathRelation {
 public:
  Through(double x, double y) : x_(x), y_(y) {}
  int GetInteriorDimension() const override { return 3; }
  using VekMathRelation::Eval;
  // Zero when the distance from the centre to the point equals the radius. Squares avoid the root,
  // whose slope does not exist at distance zero.
  void Eval(const double* c, const double*, double* f) const override {
    f[0] = (c[0] - x_) * (c[0] - x_) + (c[1] - y_) * (c[1] - y_) - c[2] * c[2];
  }

 private:
  double x_, y_;
};
class Radius : public VekMathRelation {
 public:
  int GetInteriorDimension() const override { return 3; }
  bool IsLinear() const override { return true; }
  using VekMathRelation::Eval;
  void Eval(const double* c, const double*, double* f) const override { f[0] = c[2] - 1; }
};
// Brings one unknown of its own, the parameter of contact, and two equations. The first puts the
// point (t, t^2) on the circle; the second makes the radius there perpendicular to the tangent (1,
// 2t). The circle (0, 1, 1) with t = 0 gives dx = 0 and dy = 1, so both vanish.
class Touching : public VekMathRelation {
 public:
  int GetInteriorDimension() const override { return 3; }
  int GetExteriorDimension() const override { return 1; }
  VekMathInterval GetExteriorDomain(int) const override { return VekMathInterval(-3, 3); }
  using VekMathRelation::Eval;
  void Eval(const double* c, const double* t, double* f) const override {
    const double x = t[0], y = x * x, dx = c[0] - x, dy = c[1] - y;
    f[0] = dx * dx + dy * dy - c[2] * c[2], f[1] = dx + dy * 2 * x;
  }
};
// Adds no equation and only filters solutions: the centre has to lie above the height of the
// parabola at the parameter of contact.
class Above : public VekMathBooleanConstraint {
 public:
  int GetInteriorDimension() const override { return 3; }
  int GetExteriorDimension() const override { return 1; }
  bool IsSatisfied(const double* c, const double* t) const override { return c[1] > t[0] * t[0]; }
};

TEST(Relations, GiveEveryCircle) {
  Through a(0, 0), b(1, 0);
  Radius radius;
  Touching touching;
  const double bounds[6] = {-4, 4, -4, 4, 0, 3};
  const VekMathIntervalND box(3, bounds);
  VekMathSetOfPointsND circles(3);
  VekMathRelationSolver twoPoints(nullptr, 3);
  int indexes[2];
  EXPECT_EQ(twoPoints.AddRelation(&a, indexes), 0);
  EXPECT_EQ(twoPoints.AddRelation(&radius), 1);
  // Two equations face three unknowns, so there is a whole family of circles. Solve has to report
  // this until the second point adds the third equation.
  EXPECT_FALSE(twoPoints.IsSquare());
  EXPECT_EQ(twoPoints.Solve(box, circles, kTolerance), VekMathIllConditionnedSystem);
  twoPoints.AddRelation(&b);
  ASSERT_EQ(twoPoints.Solve(box, circles, kTolerance), VekMathOK);
  ASSERT_EQ(circles.GetNumberOfPoints(), 2);
  for (int i = 0; i < 2; ++i) {
    // The centre is equally far from (0, 0) and (1, 0), hence u = 0.5, and v^2 = 1 - 0.25 gives
    // one circle above and one below.
    EXPECT_NEAR(circles[i][0], 0.5, 1e-9);
    EXPECT_NEAR(std::fabs(circles[i][1]), std::sqrt(0.75), 1e-9);
    EXPECT_NEAR(circles[i][2], 1, 1e-10);
  }
  // Unit circles through (0.1, 2) that touch the parabola.
  Through top(0.1, 2);
  Above above;
  VekMathRelationSolver tangent(nullptr, 3);
  tangent.AddRelation(&top), tangent.AddRelation(&radius), tangent.AddRelation(&touching, indexes);
  // The contact parameter is the first exterior unknown, at index 0. The same index is given to
  // the constraint later, so that it judges the parameter that the touching relation solved for.
  EXPECT_EQ(indexes[1], 0);
  // Each solution holds u, v, r and then the contact parameter, which is why all[i] + 3 is passed
  // as the exterior part below.
  VekMathSetOfPointsND all(4), inside(4);
  ASSERT_EQ(tangent.Solve(box, all, kTolerance), VekMathOK);
  tangent.AddBooleanConstraint(&above, indexes + 1);
  ASSERT_EQ(tangent.Solve(box, inside, kTolerance), VekMathOK);
  int above2 = 0;
  for (int i = 0; i < all.GetNumberOfPoints(); ++i) {
    double f[2];
    touching.Eval(all[i], all[i] + 3, f);
    EXPECT_NEAR(std::hypot(f[0], f[1]), 0, 1e-9);
    above2 += above.IsSatisfied(all[i], all[i] + 3);
  }
  // Brute force: centres at distance 1 beside the parabola and from the point.
  int truth = 0;
  for (int k = 0; k < 60000; ++k) {
    const double t = -3 + k * 1e-4;
    for (const double side : {1.0, -1.0}) {
      const auto gap = [&](double s) {
        // The vector (-2s, 1) / w is the unit normal of the parabola, so (x, y) is the centre of a
        // unit circle touching it at s on the chosen side. The gap is zero when that circle also
        // passes through (0.1, 2).
        const double w = std::sqrt(1 + 4 * s * s), x = s - side * 2 * s / w, y = s * s + side / w;
        return std::hypot(x - 0.1, y - 2) - 1;
      };
      // Each change of sign within a step of 1e-4 counts as one circle.
      truth += gap(t) * gap(t + 1e-4) < 0;
    }
  }
  EXPECT_EQ(all.GetNumberOfPoints(), truth);
  EXPECT_EQ(inside.GetNumberOfPoints(), above2);
}

TEST(JacobiTables, ProjectTheirOwnMembers) {
  const int rules[] = {8, 10, 15, 20, 25, 30, 40, 50, 61}, n = 20;
  for (const int q : {-1, 0, 1, 2}) {
    const double *weights = VekMathJacobiPolynomialXWeights::GetWeightsDB(q),
                 *powers = VekMathJacobiPolynomialXWeights::GetTransMatrix(q);
    for (const int rule : rules) {
      if (rule == n) break;
      // The blocks of the rules follow one another, so those before n are skipped. For q = 0 the
      // rules 8, 10 and 15 take 6 * 4 + 8 * 5 + 13 * 7 = 155 entries.
      weights += (rule - 2 - 2 * q) * (rule / 2);
    }
    // The abscissae from the Legendre polynomial itself.
    std::vector<double> abscissae;
    // P20 is even, so its ten positive roots suffice; the negative ones are their mirror images. A
    // change of sign brackets a root, and a straight line through the two values refines it.
    for (double t = 1e-5, last = std::legendre(n, t); t < 1; t += 1e-5) {
      const double value = std::legendre(n, t);
      if (value * last < 0) abscissae.push_back(t - 1e-5 * value / (value - last));
      last = value;
    }
    ASSERT_EQ(abscissae.size(), 10u);
    const int members = 8, ends = 2 * q + 2;
    const auto eval = [&](int i, double t) {  // J_i from its powers
      // Even and odd members lie in two blocks of 31 by 31, and a row holds only the powers of its
      // own parity. For q = 0 and i = 1 the member is 3: row 1 of the odd block, with powers t,
      // t^3 and so on.
      const int member = i + ends, odd = member % 2;
      double sum = 0;
      for (int k = 0; k < 31; ++k) sum += powers[odd * 31 * 31 + (member / 2) * 31 + k] * std::pow(t, 2 * k + odd);
      return sum;
    };
    for (int i = 0; i < members; ++i) {
      double largest = 0;
      for (double t = -1; t <= 1; t += 1e-3) largest = std::max(largest, std::fabs(eval(i, t)));
      EXPECT_NEAR(VekMathJacobiPolynomialXWeights::GetMaxValuesDB(q)[i], largest, 1e-3 * largest);
      for (int j = 0; j < members; ++j) {
        double sum = 0;
        // Row i of the weights projects onto member i. The mirrored abscissa is added for even i
        // and subtracted for odd i, so half the nodes suffice. Applied to member j, the sum must
        // be 1 for i = j and 0 otherwise.
        for (int k = 0; k < 10; ++k)
          sum += weights[i * 10 + k] * (eval(j, abscissae[k]) + (i % 2 ? -1 : 1) * eval(j, -abscissae[k]));
        EXPECT_NEAR(sum, i == j, 1e-7) << "q " << q << ": " << i << ", " << j;
      }
    }
  }
  EXPECT_EQ(VekMathJacobiPolynomialXWeights::GetWeightsDB(5), nullptr);
}

}  // namespace
