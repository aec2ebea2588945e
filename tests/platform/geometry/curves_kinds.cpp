// What every kind of curve has in common: its derivatives, functions, boxes and inversion agree with its points.
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <random>

#include "VekCircle.h"
#include "VekCone.h"
#include "VekCurve.h"
#include "VekCylinder.h"
#include "VekEllipse.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekKnotVector.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathAxis2D.h"
#include "VekMathBernstein.h"
#include "VekMathBox.h"
#include "VekMathCircle.h"
#include "VekMathConstants.h"
#include "VekMathFunctionX.h"
#include "VekMathGridOfPoints.h"
#include "VekMathInterval.h"
#include "VekMathOBB.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathTransformation2D.h"
#include "VekMathTrigonometricX.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekPCircle.h"
#include "VekPCurveEquation.h"
#include "VekPEllipse.h"
#include "VekPLine.h"
#include "VekPNurbs.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekProcCurve.h"
#include "VekProcOffsetTabProfileDef.h"
#include "VekProcSurface.h"
#include "VekScaledContainer.h"
#include "VekSimCurve.h"
#include "VekSphere.h"
#include "VekSplineCurve.h"
#include "VekTabulatedCylinder.h"
#include "VekTolerance.h"
#include "VekTorus.h"
#include "VekTransfoManager.h"
#include "curves_allocations.h"

namespace {

// A container that closes itself, and the curves of every kind.
struct Model {
  // The destructor closes this container through the bare pointer, so a copied Model would close
  // it twice. The creators below therefore take their Model by reference. Curves and surfaces made
  // here are handed around as plain pointers and must not be used after their Model is gone.
  VekGeoFactory* factory = VekCreateOzmContainer();
  ~Model() { VekCloseOzmContainer(factory); }

  // Both directions have length 1 and their product is zero, (2 + 2 - 4) / 9, so conics made in
  // this plane keep their stated radii. No direction follows a coordinate axis, so a mixed-up
  // coordinate shows.
  VekMathPlane plane{VekMathPoint(3, -2, 1), VekMathVector(1, 2, 2) / 3, VekMathVector(2, 1, -2) / 3};
  VekMathAxis axis{VekMathPoint(1, 2, 3), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1), VekMathVector(1, 0, 0)};

  // Builds a knot vector that is clamped at both ends. The inner list holds one multiplicity for
  // each knot between the first and the last, so it needs exactly two entries fewer than the
  // knots. A longer list would overwrite the end multiplicity or run past the array, and a shorter
  // one would leave full multiplicity inside.
  VekKnotVector Knots(int degree, std::vector<double> knots, std::vector<int> inner) {
    std::vector<int> multiplicities(knots.size(), degree + 1);
    // The ends keep degree + 1. For degree 3 with five knots and inner {1, 2, 3} this gives 4, 1,
    // 2, 3, 4, which sum to 14 and so stand for 14 - 4 = 10 control points.
    std::copy(inner.begin(), inner.end(), multiplicities.begin() + 1);
    VekError* error = nullptr;
    VekKnotVector vector(VekGetDefaultTolerance(), error, degree, 0, static_cast<int>(knots.size()), knots.data(),
                         multiplicities.data());
    // A fatal assertion is not possible here, because gtest allows those in functions returning
    // void only.
    EXPECT_EQ(error, nullptr);
    return vector;
  }
  VekCurve* Nurbs(int degree, bool isRational) {
    // The inner multiplicities 1, 2 and degree lower the smoothness from knot to knot. At 5.5 the
    // curve is merely continuous, so its derivatives may leap there.
    const VekKnotVector knots = Knots(degree, {2, 3, 5, 5.5, 9}, {1, 2, degree});
    const int n = knots.GetNumberOfControlPoints();
    VekMathSetOfPoints poles(n);
    std::vector<double> weights;
    // The seed is the degree, so a given kind gets the same poles in each run.
    std::mt19937 random(degree);
    std::uniform_real_distribution<> uniform(-1, 1);
    for (int i = 0; i < n; ++i) {
      // Successive poles lie 3 apart in x with a shift of at most 1 each, so x grows from pole to
      // pole. The curve then advances in x and cannot cross itself, which gives inversion a single
      // right answer.
      poles[i] = VekMathPoint(3 * i + uniform(random), 4 * uniform(random), 5 * uniform(random));
      // Weights lie between 0.5 and 2.5. Being positive, they keep the denominator of a rational
      // curve away from zero.
      weights.push_back(1.5 + uniform(random));
    }
    return factory->CreateNurbsCurve(knots, isRational, poles, isRational ? weights.data() : nullptr);
  }
  // Rows on a smooth curve, with their derivatives.
  template <class F>
  void Rows(int n, int width, const F& f, VekMathSetOfPointsND* sets) {
    // Fills four sets in step: the parameter goes to sets[0], and the value, first and second
    // derivative go to sets[1] to sets[3]. The function f gets the parameter, the coordinate and
    // the order. The width must equal the dimension of the last three sets and may not exceed 3,
    // the size of the row.
    for (int i = 0; i < n; ++i) {
      // The sine makes the spacing uneven, yet the parameters still increase, because it changes
      // by less than 0.1 per step against 0.4.
      const double t = 0.4 * i + 0.1 * std::sin(i);
      sets[0].AddPoint(&t);
      for (int order = 0; order < 3; ++order) {
        double row[3];
        for (int c = 0; c < width; ++c) row[c] = f(t, c, order);
        sets[order + 1].AddPoint(row);
      }
    }
  }
  VekCurve* Spline() {
    VekMathSetOfPointsND sets[4] = {VekMathSetOfPointsND(1), VekMathSetOfPointsND(3), VekMathSetOfPointsND(3),
                                    VekMathSetOfPointsND(3)};
    Rows(
        12, 3,
        [](double t, int c, int order) {
          // Each derivative of sin(w t + c) adds a quarter turn to the angle and a factor w, here
          // c + 1. One formula thus serves all three orders: for c = 1 the second derivative has
          // the factor 4 and is shifted by half a turn.
          return 2 * std::sin(t * (c + 1) + c + order * VekPIBY2) * std::pow(c + 1, order);
        },
        sets);
    return factory->CreateSpline(sets[0], sets[1], sets[2], sets[3]);
  }
  VekCurve* PSpline(VekSurface* surface) {
    VekMathSetOfPointsND sets[4] = {VekMathSetOfPointsND(1), VekMathSetOfPointsND(2), VekMathSetOfPointsND(2),
                                    VekMathSetOfPointsND(2)};
    // The constant 2.5 vanishes in the derivatives, so it is added for order 0 alone. The rows
    // stay between 1.2 and 3.8, inside the ranges of the cylinder and the NURBS surface that carry
    // such splines. The parameters span about 3.3, less than a full turn, so the curve does not
    // close.
    Rows(
        9, 2, [](double t, int c, int order) { return (order ? 0 : 2.5) + 1.3 * std::cos(t + c + order * VekPIBY2); },
        sets);
    return factory->CreatePSpline(sets[0], sets[1], sets[2], sets[3], 0, 1, surface);
  }
  VekSurface* NurbsSurface() {
    // The multiplicities are 4, 1, 1, 4 in u and 4, 1, 4 in v, which gives a grid of 6 by 5 poles.
    // Simple inner knots in a cubic keep the second derivatives continuous across the patches.
    const VekKnotVector u = Knots(3, {0, 2, 3, 6}, {1, 1}), v = Knots(3, {0, 1, 6}, {1});
    VekMathGridOfPoints grid(u.GetNumberOfControlPoints(), v.GetNumberOfControlPoints());
    for (int i = 0; i < u.GetNumberOfControlPoints(); ++i)
      for (int j = 0; j < v.GetNumberOfControlPoints(); ++j)
        grid(i, j) = VekMathPoint(1.2 * i, 1.4 * j, std::sin(1.7 * i) + std::cos(1.1 * j * i));
    return factory->CreateNurbsSurface(u, v, 0, grid, nullptr);
  }
};

// One row of the table that drives the parameterized tests. The name also becomes part of the test
// name, so two names must still differ once their spaces and signs are replaced.
struct Kind {
  const char* name;
  // Runs inside the test and builds the curve, with any support it needs, in the container of that
  // test. Nothing is shared between tests.
  std::function<VekCurve*(Model&)> create;
};

const Kind kKinds[] = {
    {"line", [](Model& m) { return m.factory->CreateLine(VekMathPoint(1, 2, 3), VekMathPoint(4, 6, 3)); }},
    {"circle", [](Model& m) { return m.factory->CreateCircle(2.5, m.plane, 1, 5); }},
    {"ellipse", [](Model& m) { return m.factory->CreateEllipse(3, 1, m.plane, -1, 4); }},
    {"hyperbola", [](Model& m) { return m.factory->CreateHyperbola(2, 1, m.plane, -1.5, 2); }},
    {"parabola", [](Model& m) { return m.factory->CreateParabola(0.7, m.plane, -2, 3); }},
    {"helix", [](Model& m) { return m.factory->CreateHelix(m.axis, VekMathPoint(2, 5, 3), 1.5, 0, 9); }},
    {"conical helix", [](Model& m) { return m.factory->CreateHelix(m.axis, VekMathPoint(2, 5, 3), 1.5, 0, 9, 0.2); }},
    {"cubic NURBS", [](Model& m) { return m.Nurbs(3, false); }},
    {"rational quintic NURBS", [](Model& m) { return m.Nurbs(5, true); }},
    {"NURBS of degree 11", [](Model& m) { return m.Nurbs(11, false); }},
    {"spline", [](Model& m) { return m.Spline(); }},
    {"profile of an offset",
     [](Model& m) -> VekCurve* {
       // The direction (2, -2, 1) is perpendicular to both axes of the plane, since 2 - 4 + 2 = 0
       // and 4 - 2 - 2 = 0. The ellipse therefore lies square to it.
       return VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateProcCurve(
           new VekProcOffsetTabProfileDef(m.factory->CreateEllipse(3, 1.5, m.plane, 0, 3),
                                          VekMathDirection(VekMathVector(2, -2, 1)), 0.5, 0, 0));
     }},
    {"line on an extrusion of a line on an offset",
     [](Model& m) {
       // Stacks the supports deeply: a NURBS surface, its offset, a line on that, the extrusion of
       // the line, and a line on the extrusion. An offset uses the surface normal, so each
       // derivative asked of it needs one order more from the surface below.
       VekSurface* s = m.NurbsSurface();
       s = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateOffsetSurface(0.3, s, s->GetLimits());
       VekCurve* profile = m.factory->CreatePLine(s->CreateParam(2.1, 1.2), s->CreateParam(2.9, 5.5), s);
       s = m.factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(VekMathVector(2, -2, 1)),
                                              0, 9);
       // The line joins opposite corners of the extrusion, so it runs along the whole profile
       // while it also climbs.
       double u0, v0, u1, v1;
       s->GetLimits().GetExtremities(u0, v0, u1, v1);
       return m.factory->CreatePLine(s->CreateParam(u0, v0), s->CreateParam(u1, v1), s);
     }},
    {"line on a plane",
     [](Model& m) {
       VekSurface* s = m.factory->CreatePlane(m.plane);
       return m.factory->CreatePLine(s->CreateParam(1, 1), s->CreateParam(3, 5), s);
     }},
    {"oblique line on a cylinder",
     [](Model& m) {
       VekSurface* s = m.factory->CreateCylinder(m.axis, 2, 0, 8, 0, 4);
       // Both parameters change along the line, so in space it winds around the cylinder instead
       // of being a circle or a straight line.
       return m.factory->CreatePLine(s->CreateParam(1, 1), s->CreateParam(6, 5), s);
     }},
    {"line across patches",
     [](Model& m) {
       VekSurface* s = m.NurbsSurface();
       // The line passes v = 1, u = 2 and u = 3, the inner knots of the surface, at about 14, 38
       // and 58 percent of its way. It thus lies on four patches in turn.
       return m.factory->CreatePLine(s->CreateParam(0.2, 0.3), s->CreateParam(5, 5.5), s);
     }},
    {"circle on a sphere",
     [](Model& m) {
       VekSurface* s = m.factory->CreateSphere(m.axis, 3);
       return m.factory->CreatePCircle(1, s->CreateParam(2, 0.5), 0, 4, s);
     }},
    {"ellipse on a torus",
     [](Model& m) {
       VekSurface* s = m.factory->CreateTorus(m.axis, 5, 0, 6, 2, 0, 6);
       return m.factory->CreatePEllipse(2, 1, 0.3, s->CreateParam(6, 4), 0, 5, s);
     }},
    {"parabola on a cone",
     [](Model& m) {
       VekSurface* s = m.factory->CreateCone(m.axis, 3, 1, 0, 5, 0, 6);
       const double range[2] = {-1, 1.5};
       return m.factory->CreatePParabola(
           VekMathAxis2D(VekMathPoint2D(3, 2), VekMathVector2D(1, 0), VekMathVector2D(0, 1)), 1, range, s);
     }},
    {"hyperbola on a plane",
     [](Model& m) {
       VekSurface* s = m.factory->CreatePlane(m.plane);
       const double range[2] = {-1, 1.5};
       return m.factory->CreatePHyperbola(
           VekMathAxis2D(VekMathPoint2D(3, 2), VekMathVector2D(1, 0), VekMathVector2D(0, 1)), 1, 2, range, s);
     }},
    {"spline on a cylinder", [](Model& m) { return m.PSpline(m.factory->CreateCylinder(m.axis, 2, 0, 8, 0, 4)); }},
    {"spline on a NURBS surface", [](Model& m) { return m.PSpline(m.NurbsSurface()); }},
    {"spline on a plane", [](Model& m) { return m.PSpline(m.factory->CreatePlane(m.plane)); }},
    {"NURBS on a sphere",
     [](Model& m) -> VekCurve* {
       VekSurface* s = m.factory->CreateSphere(m.axis, 3);
       // The poles are pairs of u and v. Degree 2 with multiplicities 3, 1, 1, 3 asks for five of
       // them, and so for five weights.
       const double poles[] = {0, 0, 1, 2, 3, 1, 4, 3, 5, 0}, weights[] = {1, 2, 1, 3, 1};
       return m.factory->CreatePNurbs(m.Knots(2, {0, 1, 3, 4}, {1, 1}), 1, poles, weights, s);
     }},
    {"functions on a sphere",
     [](Model& m) -> VekCurve* {
       VekSurface* s = m.factory->CreateSphere(m.axis, 3);
       const VekMathTrigonometricX u(1, 0.5, 2, 0.7, VekGetDefaultTolerance()),
           v(0, 1, 0.2, 1.3, VekGetDefaultTolerance());
       return m.factory->CreatePCurveEquation(&u, &v, 0, 4, -1, 5, s);
     }},
    {"edge curve",
     [](Model& m) -> VekCurve* {
       return VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateSimCurve(m.Spline());
     }},
};

class Curves : public testing::TestWithParam<Kind> {
 protected:
  // gtest constructs a new fixture for each test, so every test has its own container and its
  // random numbers start afresh, whichever other tests run. Adding a call of Between shifts the
  // later numbers within the same test.
  Model model;
  std::mt19937 random{7};
  double Between(double low, double high) { return std::uniform_real_distribution<>(low, high)(random); }
};

// The derivative of a row of numbers by central differences of fourth order.
template <class F>
double Difference(const F& f, double t, double h) {
  // Over h the central difference is 2h f' + h^3 f'''/3, and over 2h it is 4h f' + 8h^3 f'''/3.
  // Eight times the first minus the second leaves 12h f' and cancels the cubic term. The function
  // must answer up to 2h on either side of t.
  return (8 * (f(t + h) - f(t - h)) - (f(t + 2 * h) - f(t - 2 * h))) / (12 * h);
}

// Checks three sources against each other on every arc. The derivatives of EvalArc are compared
// with differences of its next lower order, the functions of the arc and of the whole curve with
// the rows of EvalArc, and the interval images with points inside the interval.
TEST_P(Curves, DerivativesFunctionsAndImagesAgree) {
  const VekCurve* curve = GetParam().create(model);
  ASSERT_NE(curve, nullptr);
  const VekMathFunctionX *whole[3], *part[3];
  curve->GetEquation(whole[0], whole[1], whole[2]);
  // Arcs are numbered from the first arc of the knot vector where there is one, otherwise from 1.
  const int first = curve->GetKnotVector() ? curve->GetKnotVector()->GetFirstArc() : 1;
  for (int arc = first; arc < first + curve->GetNumberOfArcs(); ++arc) {
    VekCrvLimits limits;
    curve->GetArcLimits(arc, limits);
    if (limits.IsEmpty()) continue;
    curve->GetArcEquation(arc, part[0], part[1], part[2]);
    const double low = limits.GetLow().GetLocalParam(), high = limits.GetHigh().GetLocalParam();
    // At most 20 units of a long arc are examined. The reach also sets the step of the differences
    // and the scale of the tolerances, so short and long arcs are judged alike.
    const double reach = std::min(high - low, 20.), end = low + reach;
    for (int i = 0; i < 8; ++i) {
      // The first two rounds take the exact ends. The differences there read a little outside the
      // arc, so EvalArc has to continue the formula of the arc it was given.
      const double t = i == 0 ? low : i == 1 ? end : Between(low, end);
      double rows[12];
      curve->EvalArc(arc, &t, 1, VekCrvEvalCommand::EvalUpToThirdDerivative, rows);
      // Point, first, second and third derivative fill three numbers each, so coordinate c of
      // order o is rows[3 * o + c]. The 1 in size[0] keeps the tolerance of positions above zero
      // for a point near the origin.
      double size[4] = {1, 0, 0, 0};
      for (int o = 0; o < 4; ++o) size[o] += std::hypot(rows[3 * o], rows[3 * o + 1], rows[3 * o + 2]);
      for (int o = 1; o < 4; ++o)
        for (int c = 0; c < 3; ++c) {
          const double expected = Difference(
              [&](double x) {
                double other[12];
                curve->EvalArc(arc, &x, 1, VekCrvEvalCommand::EvalUpToThirdDerivative, other);
                return other[3 * (o - 1) + c];
              },
              t, 1e-3 * reach);
          // The second term covers the rounding of the lower order, which grows when it is divided
          // by a step proportional to the reach. It also leaves room where the derivative itself
          // is zero, as on a line.
          const double allowed = 1e-6 * (size[o] + size[o - 1] / reach);
          EXPECT_NEAR(rows[3 * o + c], expected, allowed) << "order " << o << " arc " << arc << " local " << t;
        }
      for (int c = 0; c < 3; ++c) {
        double f, df, d2f;
        part[c]->Eval(t, 7, &f, &df, &d2f);
        EXPECT_NEAR(f, rows[c], 1e-13 * size[0]);
        EXPECT_NEAR(df, rows[3 + c], 1e-12 * (size[1] + size[0] / reach));
        EXPECT_NEAR(d2f, rows[6 + c], 1e-11 * (size[2] + size[0] / (reach * reach)));
        if (i > 1) {  // at a knot the next arc may answer
          EXPECT_NEAR(whole[c]->Eval(curve->CreateParam(t, arc).GetParam()), rows[c], 1e-13 * size[0]);
        }
      }
      // Images of a random stretch contain what the curve does there.
      const double a = Between(low, end), b = std::min(end, a + Between(0, 1) * (i % 2 ? reach : 0.01 * reach));
      // Odd rounds take stretches of up to the whole reach, even rounds of at most one percent of
      // it. Wide and narrow intervals are both tried, and the upper end is cut at the end of the
      // examined part.
      for (int c = 0; c < 3; ++c) {
        VekMathInterval image[3];
        part[c]->Eval(VekMathInterval(a, b), 16 | 32 | 64, &image[0], &image[1], &image[2]);
        for (int k = 0; k < 6; ++k) {
          const double x = Between(a, b);
          // Reuses the array, so the comparisons at t have to be finished by now. The sizes still
          // belong to t and serve here as the scale of the rounding.
          curve->EvalArc(arc, &x, 1, VekCrvEvalCommand::EvalUpToSecondDerivative, rows);
          for (int o = 0; o < 3; ++o)
            EXPECT_TRUE(image[o].Contains(rows[3 * o + c], 1e-13 * size[o]))
                << o << " " << rows[3 * o + c] << " [" << image[o].GetMin() << ", " << image[o].GetMax() << "]";
        }
      }
    }
  }
}

// Polynomial forms, where a function offers one, keep the error that they state.
TEST_P(Curves, PolynomialFormsKeepTheirError) {
  const VekCurve* curve = GetParam().create(model);
  const VekMathFunctionX* f[3];
  int forms = 0;
  for (int arc = 1; arc <= curve->GetNumberOfArcs(); ++arc) {
    curve->GetArcEquation(arc, f[0], f[1], f[2]);
    VekCrvLimits limits;
    curve->GetArcLimits(arc, limits);
    const double low = limits.GetLow().GetLocalParam(), length = std::min(limits.GetHigh() - limits.GetLow(), 20.);
    for (int round = 0; round < 5; ++round) {
      // Round 0 takes the whole length and the others a tenth of it. A start at up to 0.9 of the
      // length keeps the end inside: with length 20 the start is at most low + 18 and the end at
      // most low + 20.
      const double a = low + (round ? Between(0, 0.9) : 0) * length, b = a + (round ? 0.1 : 1) * length;
      for (const VekMathFunctionX* g : f) {
        VekMathBernstein form;
        // A function may decline to give a form, which is no failure.
        if (!g->GetBernstein(VekMathInterval(a, b), form)) continue;
        ++forms;
        for (int i = 0; i < 20; ++i) {
          // The form runs over 0 to 1 whatever the interval, so s there corresponds to a + s (b -
          // a) in the function.
          const double s = Between(0, 1), value = g->Eval(a + s * (b - a));
          EXPECT_NEAR(form.Eval(s), value, form.error + 1e-13 * (1 + std::fabs(value)));
        }
      }
    }
  }
  // The count goes into the test report and is not checked, because a kind whose functions offer
  // no forms is allowed.
  RecordProperty("forms", forms);
}

TEST_P(Curves, BoxesEncloseTightly) {
  VekCurve* curve = GetParam().create(model);
  ASSERT_NE(curve, nullptr);
  const VekCrvLimits all = curve->GetLimits();
  for (int round = 0; round < 4; ++round) {
    VekCrvParam low = all.GetLow(), high = all.GetHigh();
    // Round 0 keeps the full limits. Later ones draw the low end from the first half and the high
    // end from the second, so the two cannot change places.
    if (round > 0) low.SetParam(Between(0, 0.5), all), high.SetParam(Between(0.5, 1), all);
    const VekCrvLimits limits(low, high);
    VekMathBox box, seen;
    VekMathOBB turned(box);
    curve->GetBoundingBox(limits, box);
    for (int i = 0; i <= 1000; ++i) {
      VekCrvParam param;
      param.SetParam(i / 1000., limits);
      const VekMathPoint point = curve->EvalPoint(param);
      EXPECT_TRUE(box.IsContaining(point, 1e-13));
      // This box grows from points of the curve alone, so it cannot exceed the exact box. It is
      // the yardstick for tightness below.
      seen.AddInside(point);
    }
    double outer[6], inner[6], size = 0;
    box.GetLimits(outer);
    seen.GetLimits(inner);
    for (int c = 0; c < 3; ++c) size = std::max(size, inner[2 * c + 1] - inner[2 * c]);
    // Each of the six sides may be off by 1.1 percent of the longest extent. Measuring by the
    // longest keeps the demand sensible for flat curves, whose extent in one coordinate may be
    // zero.
    for (int k = 0; k < 6; ++k) EXPECT_NEAR(outer[k], inner[k], 0.011 * size);
    ASSERT_TRUE(curve->GetOrientedBox(limits, turned));
    VekMathPoint corners[8];
    turned.GetCorners(corners);
    // These three corner differences are taken as the edges of the turned box, one in each of its
    // directions.
    const VekMathVector x = corners[1] - corners[0], y = corners[2] - corners[1], z = corners[4] - corners[0];
    for (int i = 0; i <= 100; ++i) {
      VekCrvParam param;
      param.SetParam(i / 100., limits);
      const VekMathVector d = curve->EvalPoint(param) - turned.GetCenter();
      // A point is inside if its distance from the centre along an edge is at most half that edge.
      // Both sides are multiplied by the length of the edge, so a flat box causes no division by
      // zero: an edge of 4 allows a product of up to 8, a distance of 2.
      for (const VekMathVector& side : {x, y, z})
        EXPECT_LE(std::fabs(d * side), 0.5 * side.SquareNorm() + 1e-12 * (1 + side.Norm()));
    }
  }
}

TEST_P(Curves, InversionReturnsTheParameter) {
  VekCurve* curve = GetParam().create(model);
  ASSERT_NE(curve, nullptr);
  const VekCrvLimits limits = curve->GetLimits();
  const double length = limits.GetHighParam() - limits.GetLowParam();
  for (int i = 0; i < 40; ++i) {
    VekCrvParam param, found;
    // The first two rounds give the shares 0 and 1, so both ends of the curve are inverted
    // exactly.
    param.SetParam(i < 2 ? i : Between(0, 1), limits);
    const VekMathPoint point = curve->EvalPoint(param);
    ASSERT_EQ(curve->InvertPoint(point, limits, found), 1) << param.GetParam();
    EXPECT_NEAR(found.GetParam(), param.GetParam(), 1e-13 * (length + std::fabs(param.GetParam()) + 10));
    const VekMathVector tangent = curve->EvalFirstDeriv(param);
    // The cross product is perpendicular to the tangent, so the step of 0.01 leads off the curve
    // and not along it. Such a point must be reported as not found.
    const VekMathVector aside = tangent ^ VekMathVector(0.3, 0.5, 0.8);
    EXPECT_EQ(curve->InvertPoint(point + 0.01 * aside / aside.Norm(), limits, found), 0);
  }
}

TEST(Helix, IsInvertedOnEachTurn) {
  Model model;
  // Each share below gives a whole number of turns, 0.73 for instance 14600. The points then lie
  // in line along the axis, and their height alone tells the turns apart.
  constexpr int kTurns = 20000;
  const VekCurve* const thread =
      model.factory->CreateHelix(VekMathAxis(), VekMathPoint(10, 0, 0), 1, 0, Vek2PI * kTurns);
  for (const double share : {0.1, 0.5, 0.73, 0.99}) {
    VekCrvParam param, found;
    param.SetParam(share, thread->GetLimits());
    ASSERT_EQ(thread->InvertPoint(thread->EvalPoint(param), found), 1) << share;
    // The tolerance is tiny against a turn, so an answer on a neighbouring turn fails.
    EXPECT_NEAR(found.GetParam(), param.GetParam(), 1e-6);
  }
}

// The image of a curve in a plane is its shadow, at parameters that correspond evenly.
TEST_P(Curves, ImagesInAPlaneAreShadows) {
  const VekCurve* curve = GetParam().create(model);
  const VekMathVector normal = VekMathVector(0.2, -0.1, 0.9) / VekMathVector(0.2, -0.1, 0.9).Norm();
  VekSurface* plane = model.factory->CreatePlane(VekMathPlane(VekMathPoint(1, 1, 1), normal));
  const VekCrvLimits limits = curve->GetLimits();
  VekPCurve* image = nullptr;
  VekCrvParam low, high;
  // A result other than 0 means that this curve has no such image. The test then asks just that
  // the pointer was left null.
  if (curve->CreatePlaneImage(model.factory, plane, limits.GetLow(), limits.GetHigh(), image, low, high) != 0) {
    EXPECT_EQ(image, nullptr);
    return;
  }
  for (int i = 0; i <= 20; ++i) {
    VekCrvParam param, there;
    param.SetParam(i / 20., limits);
    // The same share is taken of both ranges, so the parameters have to correspond linearly and
    // not merely trace the same shape.
    there.SetParam(i / 20., low, high);
    const VekMathPoint point = curve->EvalPoint(param);
    // Subtracts the height above the plane along the normal. This needs the unit normal and the
    // same point (1, 1, 1) through which the plane was made.
    const VekMathPoint foot = point - ((point - VekMathPoint(1, 1, 1)) * normal) * normal;
    EXPECT_LT(image->EvalPoint(there).DistanceTo(foot), 1e-11) << i;
  }
}

TEST_P(Curves, EvaluationAllocatesNothing) {
  const VekCurve* curve = GetParam().create(model);
  const VekMathFunctionX* f[3];
  curve->GetEquation(f[0], f[1], f[2]);
  curve->EvalPoint(curve->GetStartLimit());  // makes the tables
  VekCrvEvalLocal result;
  // The count is read after the functions, the tables and the result exist, so what it compares is
  // the evaluation in the loop.
  const long before = CountAllocations();
  double sum = 0;
  for (int i = 0; i <= 10; ++i) {
    VekCrvParam param;
    param.SetParam(i / 10., curve->GetLimits());
    curve->Eval(param, VekCrvEvalCommand::EvalUpToThirdDerivative, result);
    for (const VekMathFunctionX* g : f) sum += g->Eval(param.GetParam()) + g->EvalSecondDeriv(param.GetParam());
  }
  EXPECT_EQ(CountAllocations(), before);
  // Using the sum keeps the compiler from dropping the evaluations, and shows that no value was
  // infinite or undefined.
  EXPECT_TRUE(std::isfinite(sum));
}

// Parameters are lengths: a model scaled by 1000 has the point 1000 P(t) at 1000 t.
TEST_P(Curves, FollowTheScaleOfTheModel) {
  const VekCurve* curve = GetParam().create(model);
  std::unique_ptr<VekTransfoManager> manager;
  VekGeoFactory* large = VekCreateScaledContainer(model.factory, 1000, manager);
  // The scaled container holds the counterpart under the same persistent tag. The cast gives null
  // if there is none or if it is no curve.
  const auto* image = dynamic_cast<const VekCurve*>(large->FindObject(curve->GetPersistentTag()));
  ASSERT_NE(image, nullptr);
  const VekCrvLimits limits = curve->GetLimits(), there = image->GetLimits();
  EXPECT_NEAR(there.GetLowParam(), 1000 * limits.GetLowParam(), 1e-9);
  EXPECT_NEAR(there.GetHighParam(), 1000 * limits.GetHighParam(), 1e-9);
  for (int i = 0; i <= 10; ++i) {
    VekCrvParam param;
    param.SetParam(i / 10., limits);
    const VekMathPoint point = curve->EvalPoint(param);
    const VekMathPoint scaled = image->EvalPoint(image->CreateParam(1000 * param.GetParam()));
    // Points are turned into vectors from the origin first, because the scaling is about the
    // origin.
    EXPECT_LT((scaled - VekMathPoint() - 1000 * (point - VekMathPoint())).Norm(), 1e-9) << param.GetParam();
  }
  // The model closes its own container only, so the scaled one is closed here, while the manager
  // and the model still exist.
  VekCloseOzmContainer(large);
}

// Where the patches of the support meet in an edge, the image of a smooth p-curve has a corner.
TEST(CurvesOverEdges, AreEnclosedAndFound) {
  Model model;
  VekMathSetOfPoints corners(5);
  const double heights[] = {0, 3, -4, 0.5, 2};
  for (int i = 0; i < 5; ++i) corners.Set(i, VekMathPoint(i, heights[i], 0));
  // At degree 1 the profile is the polygon through the five poles, reached at the parameters 0, 2,
  // 5, 7 and 11. Its extrusion has a fold at 2, 5 and 7.
  VekCurve* profile = model.factory->CreateNurbsCurve(model.Knots(1, {0, 2, 5, 7, 11}, {1, 1, 1}), 0, corners, nullptr);
  VekSurface* folded = model.factory->CreateTabulatedCylinder(profile, profile->GetLimits(),
                                                              VekMathDirection(VekMathVector(0, 0, 1)), 0, 4);
  for (const double direction : {1., -1.}) {
    // The line runs from u = 0.5 to 10.5 or back, so it crosses all three folds in either
    // direction.
    const double start = direction > 0 ? 0.5 : 10.5;
    const VekCurve* curve = model.factory->CreatePLine(folded->CreateParam(start, 1),
                                                       folded->CreateParam(start + 10 * direction, 3), folded);
    VekMathBox box;
    VekMathOBB turned(box);
    curve->GetBoundingBox(box);
    ASSERT_TRUE(curve->GetOrientedBox(curve->GetLimits(), turned));
    VekMathPoint ends[8];
    turned.GetCorners(ends);
    for (int i = 0; i <= 1000; ++i) {
      VekCrvParam param, found;
      param.SetParam(i / 1000., curve->GetLimits());
      const VekMathPoint point = curve->EvalPoint(param);
      EXPECT_TRUE(box.IsContaining(point, 1e-9)) << i;
      for (const VekMathVector& side : {ends[1] - ends[0], ends[2] - ends[1], ends[4] - ends[0]})
        EXPECT_LE(std::fabs((point - turned.GetCenter()) * side), 0.5 * side.SquareNorm() + 1e-9) << i;
      ASSERT_EQ(curve->InvertPoint(point, found), 1) << i;
      EXPECT_NEAR(found.GetParam(), param.GetParam(), 1e-9);
    }
    double limits[6];
    box.GetLimits(limits);
    // The corners at heights -4 and 3 are both on the curve, so the box must reach them. The
    // tolerance bounds how far it may exceed them, which the containment checks cannot show.
    EXPECT_NEAR(limits[2], -4, 0.1);
    EXPECT_NEAR(limits[3], 3, 0.1);
    const VekCrvParam low = curve->GetLimits().GetLow(), high = curve->GetLimits().GetHigh();
    // FindKinks has to append to the list. The earlier entry stays first, and the three folds make
    // four entries in all.
    std::vector<double> kinks{-7};  // known before
    curve->FindKinks(low.GetArc(), 1, low.GetLocalParam(), high.GetLocalParam(), kinks);
    EXPECT_EQ(kinks.size(), 4u);
    EXPECT_EQ(kinks[0], -7);
  }
}

// There the slope of the distance is rounding before a place is exact.
TEST(CurvesFarAway, AreFound) {
  Model model;
  const double places[][3] = {{0, 0, 0}, {20, 5, 1}, {40, 40, 5}, {70, 30, 20}, {100, 50, -10}};
  for (const double away : {1e4, 1e5, 1e6}) {
    VekMathSetOfPoints poles(5);
    // Moving the curve away costs digits: near 1e6 neighbouring doubles are about 1e-10 apart,
    // while the curve itself keeps its size of about 100.
    for (int i = 0; i < 5; ++i) poles.Set(i, VekMathPoint(places[i]) + VekMathVector(away, -0.4 * away, 30));
    const VekCurve* const curve = model.factory->CreateNurbsCurve(model.Knots(4, {0, 100}, {}), 0, poles, nullptr);
    for (int i = 0; i <= 5000; ++i) {
      VekCrvParam at, found;
      at.SetParam(i / 5000., curve->GetLimits());
      ASSERT_EQ(curve->InvertPoint(curve->EvalPoint(at), found), 1) << away << ", " << i;
    }
  }
  // Also on a line that is much longer than the model.
  VekSurface* const wall = model.factory->CreatePlane(
      VekMathPlane(VekMathPoint(120'000, -50'000, 0), VekMathVector(0.6, 0, 0.8), VekMathVector(0, 1, 0)));
  const VekCurve* const line =
      model.factory->CreatePLine(wall->CreateParam(-1e6, -1.1e6), wall->CreateParam(1e6, 0.9e6), wall);
  for (int i = 0; i <= 1000; ++i) {
    VekCrvParam at, found;
    // The shares cover 0.49 to 0.51 of a line about 2.8 million long. The points thus stay around
    // its middle, on a stretch of roughly 57000.
    at.SetParam(0.49 + 2e-5 * i, line->GetLimits());
    ASSERT_EQ(line->InvertPoint(line->EvalPoint(at), found), 1) << i;
  }
}

// Curves whose support itself bends sharply, or leaps, where nothing of its own tells so.
TEST(CurvesOverEdges, OfOtherCurvesAreEnclosed) {
  Model model;
  VekGeoFactory* const factory = model.factory;
  VekMathSetOfPoints corners(5);
  const double heights[] = {0, 3, -4, 0.5, 2};
  for (int i = 0; i < 5; ++i) corners.Set(i, VekMathPoint(i, heights[i], 0));
  VekCurve* profile = factory->CreateNurbsCurve(model.Knots(1, {0, 2, 5, 7, 11}, {1, 1, 1}), 0, corners, nullptr);
  VekSurface* folded =
      factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(VekMathVector(0, 0, 1)), 0, 4);
  // The normal of the folded surface changes abruptly at a fold, so the offset along it leaps
  // there.
  VekSurface* offset = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateOffsetSurface(
      0.4, folded, folded->GetLimits());
  // The numbers describe a rotation, since 0.64 + 0.36 = 1 and the two pairs are perpendicular. It
  // turns the parameters, so the folds run obliquely through the domain of the new surface.
  const double turn[6] = {0.8, 0.6, -0.6, 0.8, 0, 0};
  VekMathTransformation2D oblique;
  oblique.SetCoef(turn);
  // Draws a slanting line by shares of the domain, from 5 and 10 percent to 90 and 80. It works on
  // any of the supports, whatever their ranges, and stays within them.
  const auto across = [&](VekSurface* s) {
    VekSurParam low, high;
    low.SetParam(0.05, 0.1, s->GetLimits()), high.SetParam(0.9, 0.8, s->GetLimits());
    return factory->CreatePLine(s->CreateParam(low.GetParamU(), low.GetParamV()),
                                s->CreateParam(high.GetParamU(), high.GetParamV()), s);
  };
  const auto sweep = [&](VekCurve* curve) {
    return factory->CreateTabulatedCylinder(curve, curve->GetLimits(), VekMathDirection(VekMathVector(1, 1, 3)), 0, 4);
  };
  VekSurface* const supports[] = {
      offset, sweep(across(folded)), sweep(across(offset)),
      VekMakeGeometry<VekProcSurface>(factory, folded, oblique, folded->GetLimits()),
      VekMakeGeometry<VekProcSurface>(factory, sweep(across(folded)), oblique, sweep(across(folded))->GetLimits())};
  for (VekSurface* const support : supports) {
    const VekCurve* const curve = across(support);
    VekMathBox onCurve, onSurface;
    curve->GetBoundingBox(onCurve);
    support->GetBoundingBox(onSurface);
    for (int i = 0; i <= 2000; ++i) {
      VekCrvParam param;
      param.SetParam(i / 2000., curve->GetLimits());
      const VekMathPoint point = curve->EvalPoint(param);
      ASSERT_TRUE(onCurve.IsContaining(point, 1e-11)) << &support - supports << " " << i;
      // The curve lies on its support, so its points test the box of the surface as well.
      ASSERT_TRUE(onSurface.IsContaining(point, 1e-11)) << &support - supports << " " << i;
    }
  }
}

// Damaged files hold such splines. However short a stretch of one is, rounding spans all patches there.
TEST(CurvesOverEdges, OfARunawaySplineAreEnclosed) {
  Model model;
  // Multiplicities 4, 1, 1, 4 give six poles, which matches the grid in both directions.
  const VekKnotVector knots = model.Knots(3, {0, 1, 2, 3}, {1, 1});
  VekMathGridOfPoints grid(6, 6);
  for (int i = 0; i < 6; ++i)
    for (int j = 0; j < 6; ++j) grid(i, j) = VekMathPoint(3 * i, 3 * j, i * j % 2);
  VekSurface* const surface = model.factory->CreateNurbsSurface(knots, knots, 0, grid, nullptr);
  VekMathSetOfPointsND params(1), points(2), first(2), second(2);
  for (const double t : {0., 1.}) {
    // The second derivative of 1e17 at the start dwarfs the domain of 0 to 3. After a step of 1e-8
    // it has already moved the parameters by about 0.5 * 1e17 * 1e-16 = 5.
    const double point[] = {1 + t, 1.5}, speed[] = {1, 1}, bend[] = {1e17 * (1 - t), -1e17 * (1 - t)};
    params.AddPoint(&t), points.AddPoint(point), first.AddPoint(speed), second.AddPoint(bend);
  }
  const VekCurve* const curve = model.factory->CreatePSpline(params, points, first, second, 0, 1, surface);
  VekMathBox box;
  curve->GetBoundingBox(box);
  // The start is at the parameters (1, 1.5), inside the surface, so the box must hold its point
  // however wildly the curve goes on.
  EXPECT_TRUE(box.IsContaining(curve->EvalPoint(curve->GetStartLimit())));
}

// gtest accepts letters, digits and underscores in these names, so "line on a plane" becomes
// line_on_a_plane.
INSTANTIATE_TEST_SUITE_P(Kinds, Curves, testing::ValuesIn(kKinds), [](const auto& info) {
  std::string name = info.param.name;
  for (char& c : name)
    if (!isalnum(c)) c = '_';
  return name;
});

}  // namespace
