// Evaluation against closed forms and B-spline recursion in extended precision.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

#include "VekCone.h"
#include "VekCylinder.h"
#include "VekMathInterval.h"
#include "VekNurbsSurface.h"
#include "VekSphere.h"
#include "VekSurfaceJet.h"
#include "VekTorus.h"
#include "surfaces_scene.h"

namespace {

using Real = long double;

// A truth: values and derivatives to order 3 of x, y, z, in the order of VekSurEvalLocal.
using Truth = std::function<void(double u, double v, Real* thirty)>;

// The largest error of each order of derivation, the point's in parts of the largest coordinate, the others' in parts
// of the largest value of their order.
void Measure(const VekSurface& surface, const Truth& truth, double errors[4]) {
  std::mt19937 random(11);
  std::uniform_real_distribution<double> share(0, 1);
  double u0, v0, u1, v1, sizes[4] = {0, 0, 0, 0};
  surface.GetLimits().GetExtremities(u0, v0, u1, v1);
  std::fill(errors, errors + 4, 0.0);
  // Order n has n + 1 derivatives of three numbers each: 3, 6, 9 and 12 values, 30 in all.
  const int first[5] = {0, 3, 9, 18, 30};
  for (int trial = 0; trial < 400; ++trial) {
    // Twenty of the 400 places lie on the upper u border and twenty on the lower v border, which
    // random values would hardly hit.
    const double u = trial % 20 == 0 ? u1 : u0 + share(random) * (u1 - u0),
                 v = trial % 20 == 1 ? v0 : v0 + share(random) * (v1 - v0);
    Real expected[30];
    truth(u, v, expected);
    VekSurEvalLocal found;
    surface.Eval(surface.CreateParam(u, v), 27, found);
    for (int order = 0; order < 4; ++order)
      for (int k = first[order]; k < first[order + 1]; ++k) {
        errors[order] = std::max(errors[order], double(std::fabs(found.values[k] - expected[k])));
        sizes[order] = std::max(sizes[order], double(std::fabs(expected[k])));
      }
  }
  // Turns absolute errors into shares, which needs at least one expected value other than 0 in
  // each order.
  for (int order = 0; order < 4; ++order) errors[order] /= sizes[order];
}

// One digit may be lost with the first derivatives, four with the third.
void Check(const char* name, const double errors[4], double allowed) {
  // The bound grows by 30, 10 and 30: from 4e-16 to 1.2e-14, 1.2e-13 and 3.6e-12.
  for (int order = 0; order < 4; ++order, allowed *= order == 1 ? 10 : 30)
    EXPECT_LE(errors[order], allowed) << name << " order " << order;
}

// A turned meridian in extended precision: r(w) and z(w) with three derivatives.
Truth Turned(const VekCanonicalSurface& surface, const std::function<void(Real w, Real* r, Real* z)>& meridian) {
  VekMathAxis axis;
  surface.GetAxis(axis);
  const Real perU = 1 / Real(surface.GetParamUnit(1)), perV = 1 / Real(surface.GetParamUnit(2));
  return [=](double u, double v, Real* out) {
    VekMathVector x, y, z;
    axis.GetDirections(x, y, z);
    // Row i is the i-th derivative of (cos a, sin a).
    const Real a = u * perU, c = std::cos(a), s = std::sin(a), turn[4][2] = {{c, s}, {-s, c}, {-c, -s}, {s, -c}};
    Real r[4], h[4];
    meridian(v * perV, r, h);
    for (int n = 0; n < 4; ++n)
      for (int j = 0; j <= n; ++j, out += 3) {
        const int i = n - j;
        // The chain rule brings one factor for each derivation by a parameter of the surface. The
        // height h does not depend on u, so it drops out as soon as i > 0, and the origin counts
        // for the point alone.
        const Real scale = std::pow(perU, Real(i)) * std::pow(perV, Real(j));
        for (int k = 0; k < 3; ++k)
          out[k] = scale * (r[j] * (turn[i][0] * x[k] + turn[i][1] * y[k]) + (i == 0 ? h[j] * z[k] : 0)) +
                   (n == 0 ? Real(axis.GetOrigin()[k]) : 0);
      }
  };
}

TEST(SurfaceAccuracy, CanonicalKinds) {
  const SurfaceScene scene;
  const auto circle = [](Real shift, Real radius) {
    return [=](Real w, Real* r, Real* z) {
      const Real c = radius * std::cos(w), s = radius * std::sin(w);
      r[0] = shift + c, r[1] = -s, r[2] = -c, r[3] = s;
      z[0] = s, z[1] = c, z[2] = -s, z[3] = -c;
    };
  };
  const auto line = [](Real r0, Real slope, Real rise) {
    return [=](Real w, Real* r, Real* z) {
      r[0] = r0 + slope * w, r[1] = slope, r[2] = r[3] = 0;
      z[0] = rise * w, z[1] = rise, z[2] = z[3] = 0;
    };
  };
  // The sizes must agree with the surfaces that the scene holds under these names: the cylinder
  // has radius 3, the torus radii 5 and 2.
  const struct {
    const char* name;
    std::function<void(Real, Real*, Real*)> meridian;
  } cases[] = {{"cylinder", line(3, 0, 1)},
               {"cone", line(3, std::cos(Real(0.7)), std::sin(Real(0.7)))},
               {"sphere", circle(0, 4)},
               {"torus", circle(5, 2)}};
  for (const auto& row : cases) {
    const auto& surface = static_cast<const VekCanonicalSurface&>(*scene[row.name]);
    double errors[4];
    Measure(surface, Turned(surface, row.meridian), errors);
    Check(row.name, errors, 4e-16);
  }
}

// The recursion of B-splines and of their derivatives, over homogeneous control points.
std::vector<Real> Derive(const std::vector<Real>& poles, int width, std::vector<double>& knots, int& degree) {
  std::vector<Real> result;
  const int count = int(poles.size()) / width;
  for (int i = 0; i + 1 < count; ++i)
    for (int c = 0; c < width; ++c) {
      // Pole i of the derivative is degree * (P[i+1] - P[i]) over this span, or 0 where the knots
      // coincide. Degree 1, knots 0 0 2 2 and poles 0 and 4 give the one pole 1 * 4 / 2 = 2.
      const Real span = Real(knots[size_t(i + degree + 1)]) - Real(knots[size_t(i + 1)]);
      result.push_back(span > 0 ? degree * (poles[size_t((i + 1) * width + c)] - poles[size_t(i * width + c)]) / span
                                : 0);
    }
  // One pole and one degree less need two knots less, one from each end. knots and degree are
  // changed for the caller, so that Derive can be applied again.
  knots.erase(knots.begin()), knots.pop_back();
  --degree;
  return result;
}

std::vector<Real> DeBoor(std::vector<Real> poles, int width, std::vector<double> knots, int degree, double t,
                         int order) {
  for (int k = 0; k < order; ++k) {
    if (degree == 0) return std::vector<Real>(size_t(width), 0);
    poles = Derive(poles, width, knots, degree);
  }
  // Finds the span that holds t, an inner knot going to the span on its right. The first condition
  // stops at the last span, so t at the upper border is still evaluated there: with knots 0 0 1 2
  // 2 and degree 1, t = 2 gives span 2.
  int span = degree;
  while (span + 1 < int(knots.size()) - degree - 1 && t >= knots[size_t(span + 1)]) ++span;
  std::vector<Real> d(poles.begin() + (span - degree) * width, poles.begin() + (span + 1) * width);
  // j runs downwards because d[j] needs d[j - 1] from the level before. The result ends up in the
  // last pole.
  for (int level = 1; level <= degree; ++level)
    for (int j = degree; j >= level; --j) {
      const Real low = knots[size_t(span - degree + j)], high = knots[size_t(span + 1 + j - level)],
                 a = (t - low) / (high - low);
      for (int c = 0; c < width; ++c)
        d[size_t(j * width + c)] = (1 - a) * d[size_t((j - 1) * width + c)] + a * d[size_t(j * width + c)];
    }
  return std::vector<Real>(d.end() - width, d.end());
}

Truth Recursion(const VekNurbsBiparData& data) {
  // Holds data by reference, so it must be used while data still exists.
  return [&data](double u, double v, Real* out) {
    const int nU = data.GetCountU(), nV = data.GetCountV();
    std::vector<Real> rows;  // by u index, then v index
    for (int k = 0; k < nU * nV; ++k) {
      // Weighted coordinates with the weight as the fourth, so that the polynomial recursion
      // serves rational surfaces too; without weights it is 1.
      const Real w = data.IsRational() ? data.weights[size_t(k)] : 1;
      for (int c = 0; c < 3; ++c) rows.push_back(w * data.points[size_t(3 * k + c)]);
      rows.push_back(w);
    }
    Real n[10][4];
    for (int order = 0, k = 0; order < 4; ++order)
      for (int j = 0; j <= order; ++j, ++k) {
        // A whole row of nV poles is treated as one pole of width 4 * nV. The recursion in u
        // leaves a single row, which is then evaluated in v.
        const std::vector<Real> across = DeBoor(rows, 4 * nV, data.u.GetFlatKnots(), data.u.GetDegree(), u, order - j);
        const std::vector<Real> at = DeBoor(across, 4, data.v.GetFlatKnots(), data.v.GetDegree(), v, j);
        std::copy(at.begin(), at.end(), n[k]);
      }
    // Quotients by Leibniz' rule.
    const auto index = [](int i, int j) { return (i + j) * (i + j + 1) / 2 + j; };
    const auto choose = [](int a, int b) {
      return std::tgamma(Real(a + 1)) / std::tgamma(Real(b + 1)) / std::tgamma(Real(a - b + 1));
    };
    // Goes by rising order, as each quotient uses those of lower orders. The first u derivative is
    // (A_u - w_u * S) / w, with A the weighted point, w the weight and S the point.
    for (int order = 0; order < 4; ++order)
      for (int j = 0; j <= order; ++j)
        for (int c = 0; c < 3; ++c) {
          const int i = order - j;
          Real sum = n[index(i, j)][c];
          for (int a = 0; a <= i; ++a)
            for (int b = 0; b <= j; ++b)
              if (a + b > 0) sum -= choose(i, a) * choose(j, b) * n[index(a, b)][3] * out[3 * index(i - a, j - b) + c];
          out[3 * index(i, j) + c] = sum / n[0][3];
        }
  };
}

TEST(SurfaceAccuracy, Nurbs) {
  const SurfaceScene scene;
  for (const char* const name : {"bicubic", "rational", "high degree", "collapsed border"}) {
    const auto& surface = static_cast<const VekNurbsSurface&>(*scene[name]);
    double errors[4];
    Measure(surface, Recursion(surface.GetDefinition()), errors);
    Check(name, errors, 1e-15);
  }
}

}  // namespace

// Taylor terms against the surface's own, and enclosures against the terms at places of the part.
TEST(SurfaceAccuracy, SquareDistancesOfNurbsAreExpanded) {
  SurfaceScene scene;
  const VekMathPoint point(3, -2, 7);
  const double half[2] = {0.15, 0.2};
  for (const int degree : {2, 5})
    for (const bool isRational : {false, true}) {
      const VekNurbsSurface* waves = VekMakeGeometry<VekNurbsSurface>(
          scene.factory, MakeWaves(MakeKnots(degree, {0, 1, 2}), MakeKnots(3, {0, 1}), isRational));
      const auto expand = [&](double u, double v, double share, double* terms, VekMathInterval* over) {
        // The part must stay inside the patch named by 2 and 1: at full share u runs from 1.35 to
        // 1.65 between knots 1 and 2, and v from 0.4 to 0.8 between 0 and 1.
        const double a = share * half[0], b = share * half[1];
        return waves->ExpandSquareDistance({2, 1, u - a, v - b, u + a, v + b}, point, terms, over);
      };
      double terms[10], at[10];
      VekMathInterval over[10], unused[10];
      ASSERT_TRUE(expand(1.5, 0.6, 1, terms, over));
      double jet[3 * VekJetSize(3)];
      waves->EvalJet(2, 1, 1.5, 0.6, 3, jet);
      VekJet<double, 3> square(0.);
      for (int c = 0; c < 3; ++c) {
        VekJet<double, 3> gap;
        // The point is subtracted from the constant term alone, since it has no derivatives.
        for (int k = 0; k < 10; ++k) gap.c[k] = jet[3 * k + c] - (k == 0 ? point[c] : 0);
        square = square + gap * gap;
      }
      // The terms belong to parameters that run from -1 to 1 over the part, so a coefficient is
      // multiplied by half[0] or half[1] once for each power.
      for (int n = 0, k = 0; n <= 3; ++n)
        for (int b = 0; b <= n; ++b, ++k)
          EXPECT_NEAR(terms[k], square.c[k] * std::pow(half[0], n - b) * std::pow(half[1], b), 1e-11 * terms[0])
              << degree << isRational << k;
      for (const double x : {-1., -0.3, 0.8, 1.})
        for (const double y : {-1., 0.1, 1.}) {
          // Expands a part a twentieth as large around a place of the first one. Its terms of
          // order n are smaller by 20 to the power n, which the check undoes before it looks for
          // them in the enclosure.
          ASSERT_TRUE(expand(1.5 + x * half[0], 0.6 + y * half[1], 0.05, at, unused));
          for (int n = 0, k = 0; n <= 3; ++n)
            for (int b = 0; b <= n; ++b, ++k)
              EXPECT_TRUE(over[k].Contains(at[k] * std::pow(20, n), 1e-9 * terms[0])) << degree << isRational << k;
        }
    }
}
