/*
 * Turns a track of points on a curve, a function or a row of samples into quintic Hermite arcs,
 * and measures how far those arcs leave the true curve. For curves given by equations, a small
 * system class states them, TrackThrough or a direct solve marches along them, and an
 * interpolator's Run fills an Arcs with nodes. Arcs::Worst then evaluates the arcs between the
 * nodes with an error function written from the known form of the curve. Settings are made before
 * the Run they are meant for. The tolerances given to the interpolators' constructors are squares
 * of distances: 1e-16 stands for 1e-8.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <memory>
#include <string>
#include <vector>

#include "VekMathAttrList.h"
#include "VekMathAttrRepartition.h"
#include "VekMathAttrString.h"
#include "VekMathCheapInterpol.h"
#include "VekMathCleverInterpol.h"
#include "VekMathExplicitInterpol.h"
#include "VekMathHermite.h"
#include "VekMathImplicitSystem.h"
#include "VekMathIntervalND.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathPoint.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekMathVectorialFunctionX.h"
#include "VekTolerance.h"

namespace {

using Point = std::vector<double>;
constexpr double kPi = 3.14159265358979323846;

// A unit sphere by angles (u3, v3) on the plane z = 0.3 by lengths (u1, u2): the unknowns are (x, y, u, v).
class SphereOnPlane : public VekMathImplicitSystem {
 public:
  SphereOnPlane() : VekMathImplicitSystem(nullptr, 4, VekGetDefaultTolerance()) {}
  using VekMathImplicitSystem::Eval;
  void Eval(const double* x, double* f) override { Eval(x, f, nullptr); }
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override {
    // The shared Eval writes its values unconditionally, so a caller who wants derivatives alone
    // still needs room for the three of them.
    double f[3];
    Eval(x, f, J);
  }
  // The other two forms end here. J may be null, and then the values alone are written.
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override {
    ++evaluations;
    const double cu = std::cos(x[2]), su = std::sin(x[2]), cv = std::cos(x[3]), sv = std::sin(x[3]);
    f[0] = x[0] - cu * cv;
    f[1] = x[1] - su * cv;
    f[2] = 0.3 - sv;
    // Three rows of four, one row per equation, with the derivatives by x, y, u and v in that
    // order. They are written by hand, so a change to an equation above needs its row changed too:
    // f[2] = 0.3 - sv gives 0, 0, 0, -cv.
    const double rows[12] = {1, 0, su * cv, cu * sv, 0, 1, -cu * cv, su * sv, 0, 0, 0, -cv};
    if (J) std::copy_n(rows, 12, J->GetData());
  }
  int evaluations = 0;
};

// What a Run fills in. Node i has its parameter in p[i][0] and its position, first and second
// derivative by that parameter in x[i], d1[i] and d2[i]. The four sets run in parallel, so a node
// has to be added to all of them. n counts the components of a position, which may be more than
// the unknowns of the system.
struct Arcs {
  explicit Arcs(int n) : p(1), x(n), d1(n), d2(n) {}
  int Count() const { return p.GetNumberOfPoints(); }
  // The largest value of `error` on the quintics, measured densely.
  double Worst(const std::function<double(const double*)>& error) const {
    const int n = x.GetDimension();
    double worst = 0;
    for (int i = 0; i + 1 < Count(); ++i) {
      const double length = p[i + 1][0] - p[i][0];
      // At a crease two neighbouring nodes share one parameter. There is no arc between them, and
      // a length of zero is no use for the quintic. Written this way round, the test also skips a
      // length that is not a number.
      if (!(length > 0)) continue;
      for (int k = 0; k <= 40; ++k) {
        Point at(n);
        for (int j = 0; j < n; ++j) {
          double c[6];
          // Each component is a polynomial of its own, fixed by value, slope and second derivative
          // at both ends. The derivatives are by the parameter, so the length of the interval has
          // to go in as well.
          VekMathHermiteQuintic(x[i][j], d1[i][j], d2[i][j], x[i + 1][j], d1[i + 1][j], d2[i + 1][j], length, c);
          const double s = length * k / 40;
          // Horner's scheme from the highest power down, with s counted from the start of the
          // interval. It relies on at[j] being zero at first: the first turn leaves c[5], the next
          // c[5] * s + c[4], and so on.
          for (int a = 5; a >= 0; --a) at[j] = at[j] * s + c[a];
        }
        worst = std::max(worst, error(at.data()));
      }
    }
    return worst;
  }
  VekMathSetOfPointsND p, x, d1, d2;
};

// Marches from the start and hands back the first track found, owned by the caller, or null if
// there is none; callers assert on that before they go on. Sag, shortest and longest step are tied
// together: a sag of 1e-3 gives steps between 1e-6 and 1.
std::unique_ptr<VekMathSetOfPointsNDWithVectors> TrackThrough(VekMathImplicitSystem& system,
                                                              const VekMathIntervalND& domain, const Point& start,
                                                              double sag) {
  const int n = domain.GetDimension();
  VekMathAttrRepartition steps(sag, 1e-3 * sag, 1e3 * sag);
  // The list is given the address of steps, so steps has to live as long as the list is in use.
  VekMathAttrList list(&steps);
  // Goes in as the number of starts and comes back as the number of tracks, which can be larger
  // than one.
  int count = 1;
  auto** tracks = new VekMathSetOfPointsNDWithVectors* [1] {};
  VekMathSetOfPointsND starts(n);
  starts.AddPoint(start.data());
  // The array goes in with room for one track and may come back as a larger one, so it has to be
  // released through the pointer as it stands after the call.
  system.SolveMultipleSolutions(domain, count, 1, starts, tracks, &list);
  std::unique_ptr<VekMathSetOfPointsNDWithVectors> track(count > 0 ? tracks[0] : nullptr);
  // The first track now belongs to the unique_ptr. The others and the array itself are still to be
  // released here.
  for (int i = 1; i < count; ++i) delete tracks[i];
  delete[] tracks;
  return track;
}

TEST(SystemsInterpolation, ParallelOfASphere) {
  SphereOnPlane system;
  // The plane cuts the unit sphere where sin v = 0.3, in a circle of radius sqrt(1 - 0.09) =
  // sqrt(0.91). The bounds come in pairs for x, y, u and v, so the curve ends at u = 0 and u = 2
  // pi.
  const double bounds[] = {-2, 2, -2, 2, 0, 2 * kPi, -kPi / 2, kPi / 2}, r = std::sqrt(0.91);
  const VekMathIntervalND domain(4, bounds);
  const auto track = TrackThrough(system, domain, {r * std::cos(1), r * std::sin(1), 1, std::asin(0.3)}, 1e-3);
  ASSERT_TRUE(track);
  // The larger of two errors: the distance of (x, y) from the circle, and its distance from the
  // place on the circle that the angle u names. The second also notices a point that is on the
  // circle but out of step with its angle.
  const auto off = [&](const double* x) {
    return std::max(std::fabs(std::hypot(x[0], x[1]) - r),
                    std::hypot(x[0] - r * std::cos(x[2]), x[1] - r * std::sin(x[2])));
  };
  // Points of the track that the second Run must keep as nodes. The -1 names no point, and its
  // position is expected to come back as -1.
  const int last = track->GetNumberOfPoints() - 1, indices[] = {last / 2, -1, 5};
  for (const bool sparse : {true, false}) {
    VekMathCleverInterpol interpol(nullptr, 4, &system, domain, 1e-16, 0, VekGetDefaultTolerance());
    interpol.SetSkipAll(sparse);
    interpol.SetPointsRemoval(sparse);
    Arcs arcs(4);
    ASSERT_EQ(interpol.Run(*track, arcs.p, arcs.x, arcs.d1, arcs.d2), 0);
    if (sparse) {
      EXPECT_LE(arcs.Count(), 24);
    }
    // The parameter is the length in all four unknowns. Per unit of u the point (x, y) moves by
    // sqrt(0.91) and u itself by 1, which makes sqrt(0.91 + 1) = sqrt(1.91), times 2 pi for the
    // full turn.
    EXPECT_NEAR(arcs.p[arcs.Count() - 1][0], 2 * kPi * std::sqrt(1.91), 1e-7);
    EXPECT_LE(arcs.Worst(off), 1e-8 * 1.001);
    EXPECT_LE(interpol.GetMaxError(), 1e-16);
    for (const int end : {0, last}) {  // bit by bit
      const double* own = arcs.x[end ? arcs.Count() - 1 : 0];
      EXPECT_TRUE(std::equal(own, own + 4, (*track)[end]));
    }

    int positions[3];
    // Where these points end up among the nodes is known only once Run has chosen the nodes, so
    // positions is read after the next Run and has to stay alive until then.
    interpol.SetExactPoints(indices, 3, positions);
    ASSERT_EQ(interpol.Run(*track, arcs.p, arcs.x, arcs.d1, arcs.d2), 0);
    EXPECT_EQ(positions[1], -1);
    for (const int j : {0, 2}) {
      // Both are inner points of the track, so neither may land on node 0.
      ASSERT_GT(positions[j], 0);
      EXPECT_TRUE(std::equal(arcs.x[positions[j]], arcs.x[positions[j]] + 4, (*track)[indices[j]]));
    }
    EXPECT_LE(arcs.Worst(off), 1e-8 * 1.001);

    // A node put in afterwards lies on the curve and leaves the rest alone.
    const int before = arcs.Count();
    int interval = before / 2;
    // The parameter is counted from the start of the interval, here 0.3 of its length. The
    // interval goes in as the index of its left node and comes back as the index of the new node,
    // one higher. Success is 1 here, whereas Run reports it as 0.
    ASSERT_EQ(interpol.AddPointAtParam(interval, 0.3 * (arcs.p[interval + 1][0] - arcs.p[interval][0]), arcs.p, arcs.x,
                                       arcs.d1, arcs.d2),
              1);
    EXPECT_EQ(interval, before / 2 + 1);
    EXPECT_EQ(arcs.Count(), before + 1);
    EXPECT_LE(off(arcs.x[interval]), 1e-13);
    EXPECT_LE(arcs.Worst(off), 1e-8 * 1.001);
    int arc = interval, status = -1;
    // The point asked for is a node already, so nothing may be added: the answer is 0, with a
    // status of 1.
    EXPECT_EQ(interpol.AddPointOnArc(arc, arcs.x[interval], arcs.p, arcs.x, arcs.d1, arcs.d2, status), 0);
    EXPECT_EQ(status, 1);
  }
}

// Three more components: the point in space. Its error is measured with its derivative, as a tangent of the sphere.
class WithPoint : public VekMathCleverInterpol {
 public:
  WithPoint(SphereOnPlane& system, const VekMathIntervalND& domain)
      : VekMathCleverInterpol(nullptr, 7, &system, domain, 0, 0, VekGetDefaultTolerance()) {
    // Asks for the derivatives of components 4 to 6 to be put behind the position, where Quality
    // reads them from X[7] on.
    SetQualityNeedsDerivatives(4, 7);
    // Replaces the tolerance of 0 given to the base class. Like that one it is compared with
    // squares: 1e-14 stands for 1e-7.
    squareTol_ = 1e-14;
  }

 protected:
  using VekMathCleverInterpol::Quality;
  void ComputeDataAtPoint(double* X, double* dX, double* d2X) override {
    // Has to come first, since the lines below copy components 0 and 1 that the base class
    // computes here.
    VekMathCleverInterpol::ComputeDataAtPoint(X, dX, d2X);
    // The point lies on the plane: its coordinates are the first two unknowns.
    for (double* a : {X, dX, d2X}) a[4] = a[0], a[5] = a[1], a[6] = 0;
    X[6] = 0.3;
  }
  double Quality(const double* X) override {
    // The point on the sphere at the interpolated angles. On a unit sphere it is also the normal
    // there, so its product with a tangent is zero.
    const double P[] = {std::cos(X[2]) * std::cos(X[3]), std::sin(X[2]) * std::cos(X[3]), std::sin(X[3])};
    double off = 0, along = 0;
    for (int k = 0; k < 3; ++k) {
      off += (X[4 + k] - P[k]) * (X[4 + k] - P[k]);
      along += P[k] * X[7 + k];
    }
    // Two squares in one measure. A total of 1e-14 allows the point to be 1e-7 off, or the
    // derivative to have a part of 1e-5 along the normal, since 1e-4 * 1e-10 = 1e-14.
    return off + 1e-4 * along * along;
  }
};

TEST(SystemsInterpolation, MoreComponentsThanUnknowns) {
  SphereOnPlane system;
  const double bounds[] = {-2, 2, -2, 2, 0, 2 * kPi, -kPi / 2, kPi / 2}, r = std::sqrt(0.91);
  const VekMathIntervalND domain(4, bounds);
  const auto track = TrackThrough(system, domain, {r * std::cos(1), r * std::sin(1), 1, std::asin(0.3)}, 1e-3);
  ASSERT_TRUE(track);
  WithPoint interpol(system, domain);
  interpol.SetSkipAll(1);
  interpol.SetPointsRemoval(1);
  Arcs arcs(7);
  ASSERT_EQ(interpol.Run(*track, arcs.p, arcs.x, arcs.d1, arcs.d2), 0);
  EXPECT_LE(interpol.GetMaxError(), 1e-14);
  EXPECT_LE(arcs.Count(), 30);
  // Looks at the added components, not at x[0] and x[1]. The limit is the distance of 1e-7 from
  // squareTol_, with a tenth to spare.
  EXPECT_LE(arcs.Worst([&](const double* x) { return std::fabs(std::hypot(x[4], x[5]) - r); }), 1.1e-7);
}

// --- Plane curves

class PlaneCurve : public VekMathImplicitSystem {
 public:
  using Function = std::function<double(double, double)>;
  // One equation in two unknowns. It gives values alone, so derivatives have to come from the base
  // class.
  explicit PlaneCurve(Function f) : VekMathImplicitSystem(nullptr, 2, VekGetDefaultTolerance()), f_(f) {}
  using VekMathImplicitSystem::Eval;
  void Eval(const double* x, double* f) override { *f = f_(x[0], x[1]); }

 private:
  Function f_;
};

TEST(SystemsInterpolation, StaysWithinTheToleranceOfAnyCurve) {
  struct Case {
    const char* name;
    double scale;
    PlaneCurve::Function f;
    Point start;
  };
  std::vector<Case> cases;
  // Curves, domain, sag and tolerance all grow with s, so an absolute length hidden in the
  // interpolation would show at one of the scales.
  for (const double s : {1.0, 1e-2, 1e3}) {
    cases.push_back({"ellipse", s, [s](double x, double y) { return x * x / 25 + y * y - s * s; }, {5 * s, 0}});
    cases.push_back({"wave",
                     s,
                     [s](double x, double y) { return y - s * std::sin(3 * x / s) * std::exp(-x * x / s / s); },
                     {0, 0}});
    // The product of the distances from (-s, 0) and (s, 0) is 1.02 s^2. On the x axis that gives
    // x^2 - s^2 = 1.02 s^2, hence the start at s * sqrt(2.02). At x = 0 it leaves y = +-0.14 s, a
    // narrow waist with two branches close together.
    cases.push_back({"oval",
                     s,
                     [s](double x, double y) {
                       const double a = std::hypot(x - s, y), b = std::hypot(x + s, y);
                       return a * b / s - 1.02 * s;
                     },
                     {s * std::sqrt(2.02), 0}});
  }
  for (const Case& c : cases) {
    SCOPED_TRACE(std::string(c.name) + " " + std::to_string(c.scale));
    PlaneCurve system(c.f);
    const double bounds[] = {-6 * c.scale, 6 * c.scale, -3 * c.scale, 3 * c.scale};
    const VekMathIntervalND domain(2, bounds);
    const auto track = TrackThrough(system, domain, c.start, 1e-3 * c.scale);
    ASSERT_TRUE(track);
    const double tolerance = 1e-7 * c.scale;
    VekMathCleverInterpol interpol(nullptr, 2, &system, domain, tolerance * tolerance, 0, VekGetDefaultTolerance());
    interpol.SetSkipAll(1);
    interpol.SetPointsRemoval(1);
    Arcs arcs(2);
    ASSERT_EQ(interpol.Run(*track, arcs.p, arcs.x, arcs.d1, arcs.d2), 0);
    EXPECT_LT(arcs.Count(), track->GetNumberOfPoints());
    // The bare value is no length: for the ellipse of scale 1e3 a value of 0.04 at (5000, 0),
    // where the gradient is 400, means a distance of 1e-4.
    const auto distance = [&](const double* x) {  // value over gradient, to first order
      const double h = 1e-5 * c.scale, f = c.f(x[0], x[1]);
      const double fx = (c.f(x[0] + h, x[1]) - c.f(x[0] - h, x[1])) / (2 * h);
      const double fy = (c.f(x[0], x[1] + h) - c.f(x[0], x[1] - h)) / (2 * h);
      return std::fabs(f) / std::hypot(fx, fy);
    };
    EXPECT_LE(arcs.Worst(distance), 1.001 * tolerance);
  }
}

// Somewhere between the places that are looked at first, long arcs are no numbers.
TEST(SystemsInterpolation, RefusesArcsThatAreNoNumbers) {
  static constexpr double kLongest = 0.1, kThere = 0.37;
  class Partial : public VekMathCleverInterpol {
   public:
    using VekMathCleverInterpol::VekMathCleverInterpol;

   protected:
    // Comparisons with a value that is not a number are false, so a check of the kind "error above
    // tolerance" would let such an arc pass. The exact == works because kThere reaches the samples
    // as this very double.
    double Quality(double ratio, double start, double end, double length, unsigned char& inDomain) override {
      return ratio == kThere && length > kLongest ? std::numeric_limits<double>::quiet_NaN()
                                                  : VekMathCleverInterpol::Quality(ratio, start, end, length, inDomain);
    }
    // Adds the one place where Quality fails. Without it a long arc might be accepted before
    // anyone looked there.
    void UpdateSamplingForQualityCheck(int, const double*, const double*, const double*, const double*, const double*,
                                       const double*, double, VekMathSetOfPointsND& samples) override {
      samples.AddPoint(&kThere);
    }
  };
  PlaneCurve system([](double x, double y) { return y - 0.01 * x * x; });
  const double bounds[] = {-1, 1, -1, 1};
  const VekMathIntervalND domain(2, bounds);
  const auto track = TrackThrough(system, domain, {0, 0}, 1e-5);
  ASSERT_TRUE(track);
  for (const bool sparse : {true, false}) {
    Partial interpol(nullptr, 2, &system, domain, 1e-14, 0, VekGetDefaultTolerance());
    interpol.SetSkipAll(sparse);
    interpol.SetPointsRemoval(1);
    Arcs arcs(2);
    ASSERT_EQ(interpol.Run(*track, arcs.p, arcs.x, arcs.d1, arcs.d2), 0);
    // Both settings must have split down to arcs on which Quality gives numbers again.
    for (int i = 1; i < arcs.Count(); ++i) EXPECT_LE(arcs.p[i][0] - arcs.p[i - 1][0], kLongest) << i;
  }
}

// Two places of a track, between which the curve lies far off, where the equation hardly says anything; and two tight
// bends. An arc between them must not run out there.
TEST(SystemsInterpolation, ArcsStayBesideTheirTrack) {
  struct Case {
    PlaneCurve::Function f;
    double shortest;
  };
  // In the first case inside is 0 at y = 0 and y = 1, where x = 0 solves the equation, but 1 at y
  // = 0.5, where 1 - x / 40 = 0 puts the curve at x = 40. The second is a ripple between x = -0.02
  // and 0 whose second derivative at both ends is about -39.5, much for an arc of length 1.
  const Case cases[] = {
      {[](double x, double y) {
         const double inside = 16 * y * y * (1 - y) * (1 - y);
         return inside * (1 - x / 40) + (1 - inside) * x;
       },
       1e-6},
      {[](double x, double y) { return x - 0.01 * (std::cos(20 * kPi * y) - 1); }, 1},
  };
  for (const auto& c : cases) {
    PlaneCurve system(c.f);
    const double bounds[] = {-100, 100, -100, 100}, ends[2][2] = {{0, 0}, {0, 1}}, along[] = {0, 1};
    // Built by hand, with nothing between the two ends. Both vectors are unit tangents, as the
    // curves run straight along y there.
    VekMathSetOfPointsNDWithVectors track(2);
    for (const auto& end : ends) track.AddPointWithVector(end, along);
    VekMathCleverInterpol interpol(nullptr, 2, &system, VekMathIntervalND(2, bounds), 1e-8, 0,
                                   VekGetDefaultTolerance());
    // In the second case the shortest length equals the distance between the two points, so
    // splitting can't come to the rescue.
    interpol.SetInternalMinLength(c.shortest);
    Arcs arcs(2);
    ASSERT_EQ(interpol.Run(track, arcs.p, arcs.x, arcs.d1, arcs.d2), 0);
    EXPECT_LE(arcs.Worst([](const double* x) { return std::fabs(x[0]); }), 2) << c.shortest;
  }
}

// What callers ask of the nodes: how many of the track's may be merged, and the last word on each.
TEST(SystemsInterpolation, NodesFollowTheSettings) {
  // Counts how often the nodes are submitted for a check, and can refuse the inner ones.
  class Watched : public VekMathCleverInterpol {
   public:
    using VekMathCleverInterpol::VekMathCleverInterpol;
    int inner = 0, last = 0, refused = 0;

   protected:
    void CheckValidityOfPoint(const VekMathSetOfPointsND& track, double* X, double* dX, double* d2X, double step,
                              unsigned char& valid) override {
      VekMathCleverInterpol::CheckValidityOfPoint(track, X, dX, d2X, step, valid);
      ++inner;
      if (refused) valid = 0;
    }
    void CheckValidityOfLastPoint(const double*, const double* before, double* X, double*, double*, double,
                                  unsigned char&) override {
      ++last;
      // The march ends at a bound of x, so the last node must lie farther out than the one before
      // it.
      EXPECT_LT(std::fabs(before[0]), std::fabs(X[0]));
    }
  };
  PlaneCurve system([](double x, double y) { return y - 0.01 * x * x; });
  const double bounds[] = {-1, 1, -1, 1};
  const VekMathIntervalND domain(2, bounds);
  const auto track = TrackThrough(system, domain, {0, 0}, 1e-5);
  ASSERT_TRUE(track);
  const int arcs = track->GetNumberOfPoints() - 1;
  // The curve is nearly flat, so the longest step of 0.01 rules, and a way of 2 in x takes about
  // 200 arcs. Fewer would make the counts below say little.
  ASSERT_GT(arcs, 100);
  for (const int depth : {0, 1, 3, 20}) {
    Watched interpol(nullptr, 2, &system, domain, 1e-14, 0, VekGetDefaultTolerance());
    interpol.SetPointsRemoval(1);
    interpol.SetMaxDepth(10, depth, 0, 0, -1);
    Arcs found(2);
    ASSERT_EQ(interpol.Run(*track, found.p, found.x, found.d1, found.d2), 0);
    // A depth of d lets up to 2^d arcs of the track become one, if the track has that many. With
    // 200 arcs a depth of 3 gives 200 / 8 = 25, and a depth of 20 a single one. The quotient below
    // is rounded up, and one arc more or less is accepted.
    const int merged = std::min(1 << depth, arcs);
    EXPECT_NEAR(found.Count() - 1, (arcs + merged - 1) / merged, 1) << depth;
    EXPECT_GE(interpol.inner, found.Count() - 1);
    EXPECT_EQ(interpol.last, 1);
  }
  // Refused nodes are replaced by the track's own.
  Watched interpol(nullptr, 2, &system, domain, 1e-22, 0, VekGetDefaultTolerance());
  interpol.SetSkipAll(1);
  interpol.refused = 1;
  Arcs found(2);
  ASSERT_EQ(interpol.Run(*track, found.p, found.x, found.d1, found.d2), 0);
  for (int i = 0; i < found.Count(); ++i) {
    bool known = false;
    // Comparing x is enough, as the curve has one y for each x. The track has arcs + 1 points,
    // hence the <=.
    for (int k = 0; k <= arcs && !known; ++k) known = std::fabs((*track)[k][0] - found.x[i][0]) < 1e-9;
    EXPECT_TRUE(known) << i;
  }
}

TEST(SystemsInterpolation, ACreaseMakesTwoPieces) {
  const double slope = std::tan(5 * kPi / 180), corner = 0.3217;
  PlaneCurve system([=](double x, double y) { return y - slope * std::max(0.0, x - corner) - 0.1 * x * x; });
  const double bounds[] = {-1, 1, -1, 1};
  const VekMathIntervalND domain(2, bounds);
  const auto track = TrackThrough(system, domain, {0, 0}, 1e-3);
  ASSERT_TRUE(track);
  VekMathCleverInterpol interpol(nullptr, 2, &system, domain, 1e-14, 0, VekGetDefaultTolerance());
  interpol.SetSkipAll(1);
  interpol.SetPointsRemoval(1);
  interpol.SetCutOnC1Discontinuities(0.008726535498374);
  Arcs arcs(2);
  ASSERT_EQ(interpol.Run(*track, arcs.p, arcs.x, arcs.d1, arcs.d2), 0);
  ASSERT_EQ(interpol.GetNbOfC1Discontinuities(), 1);
  // Index of the first node after the crease. The node before it has the same parameter, but the
  // derivatives of the other side.
  const int cut = interpol.GetC1Discontinuities()[0];
  EXPECT_EQ(arcs.p[cut][0], arcs.p[cut - 1][0]);
  EXPECT_NEAR(arcs.x[cut][0], corner, 1e-7);
  const double turn =
      std::atan2(arcs.d1[cut][1], arcs.d1[cut][0]) - std::atan2(arcs.d1[cut - 1][1], arcs.d1[cut - 1][0]);
  // The slope is 0.2 * corner on the left and larger by slope on the right, a turn of about 0.086.
  // The absolute value allows for a march in either direction.
  EXPECT_NEAR(std::fabs(turn), std::atan(slope + 0.2 * corner) - std::atan(0.2 * corner), 1e-6);
  int total = 0;
  for (int k = 0; k < 2; ++k) {
    Arcs piece(2);
    interpol.GetPiece(k, arcs.p, arcs.x, arcs.d1, arcs.d2, piece.p, piece.x, piece.d1, piece.d2);
    EXPECT_GE(piece.Count(), 2);
    total += piece.Count();
  }
  // Both nodes at the crease are among the arcs already, one for each piece, so the pieces add up
  // without a shared node.
  EXPECT_EQ(total, arcs.Count());
  const auto off = [&](const double* x) {
    return std::fabs(x[1] - slope * std::max(0.0, x[0] - corner) - 0.1 * x[0] * x[0]);
  };
  EXPECT_LE(arcs.Worst(off), 2e-7);
}

// One arc through the place where two branches cross, from the data of its neighbours.
TEST(SystemsInterpolation, OneArcAcrossASingularPoint) {
  // The branches y = 0.2 sin x and y = -x cross at the origin. Both factors vanish there and the
  // gradient with them, so the equation gives no tangent at that place.
  PlaneCurve system([](double x, double y) { return (y - 0.2 * std::sin(x)) * (y + x); });
  const double bounds[] = {-1, 1, -1, 1}, x0[] = {-0.3, 0.2 * std::sin(-0.3)}, x1[] = {0.4, 0.2 * std::sin(0.4)};
  VekMathCleverInterpol interpol(nullptr, 2, &system, VekMathIntervalND(2, bounds), 0, 0, VekGetDefaultTolerance());
  double a[4][2], length = 0;
  // Bit 0 of the answer tells success. The arc comes back as first derivatives in a[0] and a[1],
  // second ones in a[2] and a[3], and its length; the loop below puts them into an Arcs for
  // measuring.
  ASSERT_EQ(interpol.RunSingular(x0, x1, 15, a[0], a[1], a[2], a[3], length, 1e-6, 1e-6, 0) & 1, 1);
  Arcs arcs(2);
  const double ends[] = {0, length};
  for (int i = 0; i < 2; ++i) {
    arcs.p.AddPoint(ends + i);
    arcs.x.AddPoint(i ? x1 : x0);
    arcs.d1.AddPoint(a[i]);
    arcs.d2.AddPoint(a[2 + i]);
  }
  // Measured against the one branch on which both ends lie. The product in the equation would also
  // be zero on the other branch.
  EXPECT_LE(arcs.Worst([](const double* x) { return std::fabs(x[1] - 0.2 * std::sin(x[0])); }), 3e-6);
}

// A track that ends where branches cross: the equation tells no direction there, the points beside it do.
TEST(SystemsInterpolation, EndsAtACrossing) {
  PlaneCurve system([](double x, double y) { return std::pow(x * x + y * y, 2) - x * x + y * y; });
  const double bounds[] = {-2, 2, -2, 2}, start[] = {1, 0}, up[] = {0, 1};
  const VekMathIntervalND domain(2, bounds);
  VekMathAttrRepartition steps(1e-3, 1e-6, 0.5);
  VekMathAttrString singularity("VekMathSingularity");
  VekMathAttrList list(&steps);
  // With this attribute the march stops at the crossing instead of stepping across it, which the
  // diagnostic below confirms.
  list.AddAttribute(singularity);
  VekMathSetOfPointsNDWithVectors track(2);
  ASSERT_EQ(system.Solve(domain, start, up, track, &list), VekMathOK);
  ASSERT_EQ(system.GetDiagnostic(), VekMathStopBySingularPoint);
  VekMathCleverInterpol interpol(nullptr, 2, &system, domain, 1e-12, 0, VekGetDefaultTolerance());
  interpol.SetSkipAll(1);
  interpol.SetPointsRemoval(1);
  Arcs arcs(2);
  ASSERT_EQ(interpol.Run(track, arcs.p, arcs.x, arcs.d1, arcs.d2), 0);
  EXPECT_LE(interpol.GetMaxError(), 1e-12);
  // In polar form the curve is r^2 = cos(2 angle), with curvature 3 r, so it has none at the node.
  EXPECT_LT(std::hypot(arcs.d2[arcs.Count() - 1][0], arcs.d2[arcs.Count() - 1][1]), 1e-3);  // straight there
}

// Once round a cylinder, from one side of its seam to the other: the ends are one point in space, yet the curve is
// long.
class RoundCylinder : public VekMathCleverInterpol {
 public:
  using VekMathCleverInterpol::VekMathCleverInterpol;

 protected:
  using VekMathCleverInterpol::Get3DPosition;
  // Angles of 0 and 2 pi give the same point but for rounding, while in the unknowns they are a
  // full turn apart.
  void Get3DPosition(const double* X, VekMathPoint& p) override {
    p = VekMathPoint(std::cos(X[0]), std::sin(X[0]), X[1]);
  }
};

TEST(SystemsInterpolation, ClosesAcrossASeam) {
  const auto wave = [](double x) { return 1e-3 * std::sin(3 * x); };
  PlaneCurve system([&](double x, double y) { return y - wave(x); });
  const double bounds[] = {0, 2 * kPi, -1, 1};
  const VekMathIntervalND domain(2, bounds);
  const auto track = TrackThrough(system, domain, {1, wave(1)}, 1e-2);
  ASSERT_TRUE(track);
  RoundCylinder interpol(nullptr, 2, &system, domain, 1e-14, 0, VekGetDefaultTolerance());
  // In space the ends of the track are closer than this length. That must not make the whole turn
  // pass for an arc too short to split.
  interpol.SetInternalMinLength(1e-3);
  interpol.SetSkipAll(1);
  interpol.SetPointsRemoval(1);
  Arcs arcs(2);
  ASSERT_EQ(interpol.Run(*track, arcs.p, arcs.x, arcs.d1, arcs.d2), 0);
  EXPECT_LE(arcs.Worst([&](const double* x) { return std::fabs(x[1] - wave(x[0])); }), 2e-7);
}

// --- Functions and samples

class Helix : public VekMathVectorialFunctionX {
 public:
  Helix() : VekMathVectorialFunctionX(nullptr, 3, VekGetDefaultTolerance()) {}
  using VekMathVectorialFunctionX::Eval;
  void Eval(const double& t, double* f) const override { Eval(t, f, nullptr, nullptr); }
  void Eval(const double& t, double* f, double* df) const override { Eval(t, f, df, nullptr); }
  // Any of the outputs may be null, which lets the shorter forms share this one. With w = t^2 the
  // chain rule brings in the factor 2 t, and 4 t^2 = 4 w in the second derivatives.
  void Eval(const double& t, double* f, double* df, double* d2f) const override {
    const double w = t * t, c = std::cos(w), s = std::sin(w);  // uneven speed
    const double values[] = {c, s, 0.5 * w}, first[] = {-2 * t * s, 2 * t * c, t};
    const double second[] = {-2 * s - 4 * w * c, 2 * c - 4 * w * s, 1};
    if (f) std::copy_n(values, 3, f);
    if (df) std::copy_n(first, 3, df);
    if (d2f) std::copy_n(second, 3, d2f);
  }
};

// Waves of 10 by 8, far from the origin.
class FarWaves : public VekMathVectorialFunctionX {
 public:
  explicit FarWaves(double away) : VekMathVectorialFunctionX(nullptr, 2, VekGetDefaultTolerance()), away_(away) {}
  using VekMathVectorialFunctionX::Eval;
  void Eval(const double& t, double* f) const override { Eval(t, f, nullptr, nullptr); }
  void Eval(const double& t, double* f, double* df) const override { Eval(t, f, df, nullptr); }
  void Eval(const double& t, double* f, double* df, double* d2f) const override {
    const double w = kPi / 5, x[2] = {away_ + t, 4 * std::sin(w * t)}, first[2] = {1, 4 * w * std::cos(w * t)},
                 second[2] = {0, -4 * w * w * std::sin(w * t)};
    if (f) std::copy_n(x, 2, f);
    if (df) std::copy_n(first, 2, df);
    if (d2f) std::copy_n(second, 2, d2f);
  }

 private:
  const double away_;
};

TEST(SystemsInterpolation, AsManyArcsFarFromTheOrigin) {
  int nearby = 0;
  // The 0 has to come first, as its count is what the others are compared with. At 5e5
  // neighbouring doubles are about 6e-11 apart, far below the distance of 1e-4 that the tolerance
  // allows.
  for (const double away : {0., 2e4, 5e5}) {
    FarWaves waves(away);
    VekMathSetOfPointsND starts(1);
    for (int i = 0; i <= 40; ++i) {
      // A wave is 10 long, so each start falls on a zero of the sine, and the starts alone show
      // nothing of the height.
      const double t = 5 * i;
      starts.AddPoint(&t);
    }
    VekMathExplicitInterpol interpol(nullptr, 2, &waves, 1e-8, VekGetDefaultTolerance());
    interpol.SetSkipAll(1);
    interpol.SetParametrizedByDistance(1);
    interpol.SetBestParametrization(true);
    Arcs arcs(2);
    ASSERT_EQ(interpol.Run(starts, arcs.p, arcs.x, arcs.d1, arcs.d2), 0) << away;
    if (away == 0) nearby = arcs.Count();
    EXPECT_NEAR(arcs.Count(), nearby, 0.05 * nearby) << away;
  }
}

TEST(SystemsInterpolation, FunctionsAndSamples) {
  Helix helix;
  const auto off = [](const double* x) {  // from the nearest point of the helix
    // On the helix z = 0.5 w, so the height gives a first guess. Each turn then moves w by the
    // offset along the tangent (-s, c, 0.5), divided by its squared length 1 + 0.25 = 1.25.
    double w = 2 * x[2];
    for (int i = 0; i < 5; ++i) {
      const double c = std::cos(w), s = std::sin(w), along = (x[1] - s) * c - (x[0] - c) * s + 0.5 * (x[2] - 0.5 * w);
      w += along / 1.25;
    }
    return std::hypot(x[0] - std::cos(w), x[1] - std::sin(w), x[2] - 0.5 * w);
  };
  for (const int byDistance : {0, 1})
    for (const bool backwards : {false, true}) {
      VekMathSetOfPointsND starts(1);
      for (int i = 0; i <= 40; ++i) {
        const double t = 1 + 0.05 * (backwards ? 40 - i : i);
        starts.AddPoint(&t);
      }
      VekMathExplicitInterpol interpol(nullptr, 3, &helix, 1e-14, VekGetDefaultTolerance());
      interpol.SetSkipAll(1);
      interpol.SetParametrizedByDistance(byDistance);
      Arcs arcs(3);
      ASSERT_EQ(interpol.Run(starts, arcs.p, arcs.x, arcs.d1, arcs.d2), 0);
      EXPECT_LT(arcs.Count(), 41);
      // By t the parameter runs over 3 - 1 = 2. By distance w goes from 1 to 9 at a length of
      // sqrt(1.25) per unit, which makes 8 * sqrt(1.25). Both stay positive when the starts run
      // backwards.
      EXPECT_NEAR(arcs.p[arcs.Count() - 1][0], byDistance ? 8 * std::sqrt(1.25) : 2, 1e-6);
      EXPECT_LE(arcs.Worst(off), 1e-7);
      // The height is 0.5 t^2, so the first node shows the direction: 4.5 from t = 3, or 0.5 from
      // t = 1.
      EXPECT_NEAR(arcs.x[0][2], backwards ? 4.5 : 0.5, 1e-15);
    }

  VekMathSetOfPointsND w(1), samples(3), wOut(1);
  for (int i = 0; i <= 400; ++i) {
    double t = 1 + 0.005 * i, x[3];
    helix.Eval(t, x);
    w.AddPoint(&t);
    samples.AddPoint(x);
  }
  // Sees nothing but the samples and their parameters, not the helix. Its 1e-10 stands for the
  // 1e-5 checked at the end, and wOut gets one parameter per node kept.
  VekMathCheapInterpol cheap(nullptr, 3, 1e-10, VekGetDefaultTolerance());
  cheap.SetSkipAll(1);
  Arcs arcs(3);
  ASSERT_EQ(cheap.Run(w, samples, arcs.p, arcs.x, arcs.d1, arcs.d2, wOut), 0);
  EXPECT_LT(arcs.Count(), 60);
  EXPECT_EQ(wOut.GetNumberOfPoints(), arcs.Count());
  EXPECT_LE(arcs.Worst(off), 1e-5);
}

}  // namespace
