// Evaluation of curves, beside the bare arithmetic that bounds it: `bare_*` does the same Horner steps or trigonometry
// on local arrays. Read the others as multiples of them.
#include <benchmark/benchmark.h>

#include <cmath>

#include "VekCircle.h"
#include "VekCylinder.h"
#include "VekGeoFactory.h"
#include "VekKnotVector.h"
#include "VekMathAxis.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekMathFunctionX.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsCurve.h"
#include "VekPSpline.h"
#include "VekSplineCurve.h"

namespace {

// Times points, batches of points, single coordinate functions, inversion and bounding boxes of
// several curves, next to loops that do only the arithmetic. Each benchmark takes a pointer to a
// function that creates its curve in a fresh Model, so one body serves circle, NURBS curves and a
// spline on a cylinder. Model opens a container and closes it in its destructor, which is why it
// is declared first and handed on by reference: a copy would close the same container twice. The
// results pass through DoNotOptimize so that the work is not removed.
struct Model {
  VekGeoFactory* factory = VekCreateOzmContainer();
  ~Model() { VekCloseOzmContainer(factory); }

  VekCurve* Nurbs(int degree, bool isRational) {
    const double knots[] = {0, 1, 2, 3, 4};
    // End knots repeated degree + 1 times make the curve start and end at its first and last pole.
    // With the three single knots between them this gives degree + 4 poles, 7 for a cubic and 9
    // for a quintic, and four arcs.
    const int multiplicities[] = {degree + 1, 1, 1, 1, degree + 1};
    VekKnotVector vector(degree);
    vector.SetNonUniformKnotVector(degree, 5, knots, multiplicities);
    const int n = vector.GetNumberOfControlPoints();
    VekMathSetOfPoints poles(n);
    std::vector<double> weights;
    // The weights alternate between 1 and 2. Equal ones would cancel out and leave a polynomial
    // curve.
    for (int i = 0; i < n; ++i) poles[i] = VekMathPoint(i, std::sin(i), std::cos(i)), weights.push_back(1 + i % 2);
    return factory->CreateNurbsCurve(vector, isRational, poles, isRational ? weights.data() : nullptr);
  }
  VekCurve* OnCylinder() {
    VekMathSetOfPointsND points(2);
    for (int i = 0; i < 20; ++i) {
      // Parameters on the cylinder, not points in space: the first runs from 0 to 5.7, the second
      // stays within 1 of zero.
      const double row[2] = {0.3 * i, std::sin(0.5 * i)};
      points.AddPoint(row);
    }
    return factory->CreatePSpline(points, 0, 1, factory->CreateCylinder(VekMathAxis(), 2, -3, 5, 0, Vek2PI));
  }
};

// Three coordinates of a polynomial and their derivatives, without anything around them.
template <int Degree>
void Bare(benchmark::State& state) {
  double c[Degree + 1][3];
  for (int k = 0; k <= Degree; ++k)
    for (int j = 0; j < 3; ++j) c[k][j] = 1. / (1 + k + j);
  double t = 0.3;
  for (auto _ : state) {
    double p[3] = {c[Degree][0], c[Degree][1], c[Degree][2]}, d[3] = {0, 0, 0};
    // Makes the compiler treat t as unknown in each pass; otherwise it could work out the whole
    // polynomial beforehand.
    benchmark::DoNotOptimize(t);
    // The derivative has to be updated before the value, as it needs the old p. For 1 + 2t + 3t²
    // at t = 2: p = 3, d = 0, then d = 3, p = 8, then d = 14, p = 17.
    for (int k = Degree - 1; k >= 0; --k)
      for (int j = 0; j < 3; ++j) d[j] = d[j] * t + p[j], p[j] = p[j] * t + c[k][j];
    benchmark::DoNotOptimize(p);
    benchmark::DoNotOptimize(d);
  }
}
BENCHMARK(Bare<3>)->Name("bare_cubic");
BENCHMARK(Bare<5>)->Name("bare_quintic");

void BareCircle(benchmark::State& state) {
  double t = 0.3;
  for (auto _ : state) {
    benchmark::DoNotOptimize(t);
    double s = std::sin(t), c = std::cos(t);
    benchmark::DoNotOptimize(s);
    benchmark::DoNotOptimize(c);
  }
}
BENCHMARK(BareCircle)->Name("bare_circle");

// A point with its first derivative at a parameter.
void Point(benchmark::State& state, VekCurve* (*create)(Model&)) {
  Model model;
  const VekCurve* curve = create(model);
  // On the NURBS curves this lies in the second arc, between the knots 1 and 2, and not on a knot.
  const VekCrvParam param = curve->CreateParam(1.3);
  VekMathPoint point;
  VekMathVector d;
  for (auto _ : state) {
    curve->Eval(param, VekCrvEvalCommand::EvalUpToFirstDerivative, &point, &d);
    benchmark::DoNotOptimize(point);
    benchmark::DoNotOptimize(d);
  }
}

// 64 points of one arc at once; the time is that of one point.
void Batch(benchmark::State& state, VekCurve* (*create)(Model&)) {
  Model model;
  const VekCurve* curve = create(model);
  double local[64], out[64 * 3];
  // From 0 to 63/64, so the end of the arc is left out.
  for (int i = 0; i < 64; ++i) local[i] = i / 64.;
  for (auto _ : state) {
    curve->EvalArc(1, local, 64, VekCrvEvalCommand::EvalPoint, out);
    benchmark::DoNotOptimize(out);
  }
  // Each pass makes 64 points; with this the library reports a rate per point and not per batch.
  state.SetItemsProcessed(state.iterations() * 64);
}

// x, y and z one after the other, as solvers ask for them.
void Functions(benchmark::State& state, VekCurve* (*create)(Model&)) {
  Model model;
  const VekCurve* curve = create(model);
  const VekMathFunctionX* f[3];
  curve->GetArcEquation(1, f[0], f[1], f[2]);
  double t = 0.3, p[3], d[3];
  for (auto _ : state) {
    // t creeps from 0.1 to 0.9 and starts again, so each pass asks for a new place, while the
    // three calls within a pass share one t. A result remembered from the call before can thus
    // help with y and z but not with x.
    t = t < 0.9 ? t + 1e-6 : 0.1;
    // Options 3 asks for the value and the first derivative, so the second may be null.
    for (int c = 0; c < 3; ++c) f[c]->Eval(t, 3, p + c, d + c, nullptr);
    benchmark::DoNotOptimize(p);
  }
}

void Invert(benchmark::State& state, VekCurve* (*create)(Model&)) {
  Model model;
  const VekCurve* curve = create(model);
  // Taken from the curve itself, so the inversion has a solution to find.
  const VekMathPoint point = curve->EvalPoint(curve->CreateParam(2.2));
  VekCrvParam param;
  for (auto _ : state) benchmark::DoNotOptimize(curve->InvertPoint(point, param));
}

void Box(benchmark::State& state, VekCurve* (*create)(Model&)) {
  Model model;
  const VekCurve* curve = create(model);
  // Both ends lie inside arcs. On the NURBS curves the box covers part of the first arc, all of
  // the second and part of the third.
  const VekCrvLimits limits(0.2, 2.7, curve->GetParamReference());
  VekMathBox box;
  for (auto _ : state) {
    curve->GetBoundingBox(limits, box);
    benchmark::DoNotOptimize(box);
  }
}

VekCurve* Circle(Model& m) { return m.factory->CreateCircle(2, VekMathPlane()); }
VekCurve* Cubic(Model& m) { return m.Nurbs(3, false); }
VekCurve* Quintic(Model& m) { return m.Nurbs(5, false); }
// Same degree and poles as Quintic, so the difference between the two is the cost of the weights.
VekCurve* Rational(Model& m) { return m.Nurbs(5, true); }
VekCurve* OnCylinder(Model& m) { return m.OnCylinder(); }

BENCHMARK_CAPTURE(Point, circle, &Circle);
BENCHMARK_CAPTURE(Point, cubic, &Cubic);
BENCHMARK_CAPTURE(Point, quintic, &Quintic);
BENCHMARK_CAPTURE(Point, rational_quintic, &Rational);
BENCHMARK_CAPTURE(Point, spline_on_cylinder, &OnCylinder);
BENCHMARK_CAPTURE(Batch, cubic, &Cubic);
BENCHMARK_CAPTURE(Batch, quintic, &Quintic);
BENCHMARK_CAPTURE(Functions, quintic, &Quintic);
BENCHMARK_CAPTURE(Functions, spline_on_cylinder, &OnCylinder);
BENCHMARK_CAPTURE(Invert, circle, &Circle);
BENCHMARK_CAPTURE(Invert, quintic, &Quintic);
BENCHMARK_CAPTURE(Invert, spline_on_cylinder, &OnCylinder);
BENCHMARK_CAPTURE(Box, quintic, &Quintic);
BENCHMARK_CAPTURE(Box, spline_on_cylinder, &OnCylinder);

}  // namespace

BENCHMARK_MAIN();
