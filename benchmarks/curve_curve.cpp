// What it costs to intersect two curves: time, and evaluations where a curve has no polynomial form. Boxes that are
// apart should cost next to nothing, and long curves what the arcs cost that come near each other.
#include <benchmark/benchmark.h>

#include <atomic>
#include <cmath>

#include "TestModel.h"
#include "VekCircle.h"
#include "VekCosineImage.h"
#include "VekEllipse.h"
#include "VekHelix.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathFunctionX.h"
#include "VekMathInterval.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathVector2D.h"
#include "VekPCurveEquation.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekSplineCurve.h"
#include "pelmora/intersection/VekIntersectionCrvCrvCx2.h"

namespace {

// Builds pairs of curves in a fresh model and times repeated runs of one intersection operator on
// them. Most benchmarks make both curves with one lambda that differs in a single number, such as
// a turn, a height or a slope, and hand them to Run, which warms the operator up before the timed
// loop and reports the points found. The last benchmark goes its own way: its curves are given by
// function objects that add to one global counter, so that cost shows as evaluations per run and
// not as time alone.
struct Model : TestModel {
  const VekMathPlane ground{VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)};
  // Through n + 1 points of the ground plane.
  template <class Point>
  VekCurve* Spline(int n, Point point) {
    VekMathSetOfPointsND points(3);
    for (int i = 0; i <= n; ++i) {
      const VekMathVector2D p = point(i);
      const double row[] = {p[0], p[1], 0};
      points.AddPoint(row);
    }
    return factory->CreateSpline(points);
  }
};

void Run(benchmark::State& state, Model& model, VekCurve* a, VekCurve* b) {
  VekIntersectionCrvCrvCx2 op(model.factory, model.newest, a, b);
  op.Run();  // boxes and equations are made once a curve
  for (auto _ : state) op.Run();
  // Read after the loop, so it is the count of the last run. Shown beside the time, it reveals
  // when changed geometry has turned a case into another one.
  state.counters["points"] = op.GetNumberOfPoints();
}

void Kinds(benchmark::State& state, const char* kind1, const char* kind2) {
  Model model;
  // The turn is in radians and does two things: it rotates the directions x and y, and it shifts
  // the plane of circle and ellipse by 20 * turn along x. With 0 and 1 the second circle is
  // centred 20 away from the first. Line, helix and spline ignore the shift and only turn.
  const auto make = [&](const std::string& kind, double turn) -> VekCurve* {
    const VekMathVector x(std::cos(turn), std::sin(turn), 0), y(-std::sin(turn), std::cos(turn), 0);
    const VekMathPlane plane(VekMathPoint(20 * turn, 0, 0), x, y);
    if (kind == "line") return model.factory->CreateLine(VekMathPoint() - x * 90, VekMathPoint() + x * 90);
    if (kind == "circle") return model.factory->CreateCircle(50, plane);
    // 6.28 falls just short of 2 pi, so the ellipse is not quite closed.
    if (kind == "ellipse") return model.factory->CreateEllipse(60, 30, plane, 0, 6.28);
    if (kind == "helix")
      return model.factory->CreateHelix(VekMathAxis(VekMathPoint(0, 0, -50), x, y, x ^ y), VekMathPoint(30, 0, -50), 10,
                                        0, 60);
    // Any kind not named above ends here, so a misspelt name gives a spline and no error. Nine
    // points run from s = -80 to 80 along x and swing up to 30 along y.
    return model.Spline(8, [&](int i) {
      const double s = 20 * i - 80, w = 30 * std::sin(i * 2.1);
      return VekMathVector2D(s * x[0] + w * y[0], s * x[1] + w * y[1]);
    });
  };
  Run(state, model, make(kind1, 0), make(kind2, 1));
}
BENCHMARK_CAPTURE(Kinds, line_line, "line", "line");
BENCHMARK_CAPTURE(Kinds, line_circle, "line", "circle");
BENCHMARK_CAPTURE(Kinds, circle_circle, "circle", "circle");
BENCHMARK_CAPTURE(Kinds, line_spline, "line", "spline");
BENCHMARK_CAPTURE(Kinds, circle_spline, "circle", "spline");
BENCHMARK_CAPTURE(Kinds, ellipse_ellipse, "ellipse", "ellipse");
BENCHMARK_CAPTURE(Kinds, line_helix, "line", "helix");
BENCHMARK_CAPTURE(Kinds, spline_helix, "spline", "helix");
BENCHMARK_CAPTURE(Kinds, spline_spline, "spline", "spline");

void BoxesApart(benchmark::State& state) {
  Model model;
  const int n = static_cast<int>(state.range(0));
  const auto make = [&](double height) {
    // The points stay within 1 of their height, so those of the two curves lie in bands -1 to 1
    // and 9 to 11. The gap of 8 does not depend on n, which leaves only the number of arcs to
    // vary.
    return model.Spline(n, [&](int i) { return VekMathVector2D(i, height + std::sin(i)); });
  };
  Run(state, model, make(0), make(10));
}
BENCHMARK(BoxesApart)->Arg(10)->Arg(100)->Arg(1000);

// Two long waves that cross once, in an X.
void CrossOnce(benchmark::State& state) {
  Model model;
  const int n = static_cast<int>(state.range(0));
  const auto make = [&](double slope) {
    // Both slopes share the sine term, so the points of the two curves differ by 2 * (i - 0.4 * n)
    // and coincide at i = 0.4 * n. For n = 10 that is i = 4, a point both splines are made
    // through, so the crossing lies where two arcs join.
    return model.Spline(n, [&](int i) { return VekMathVector2D(i, slope * (i - 0.4 * n) + 0.2 * std::sin(i)); });
  };
  Run(state, model, make(1), make(-1));
}
BENCHMARK(CrossOnce)->Arg(10)->Arg(100)->Arg(1000);

// Two waves against each other: every arc crosses one of the other curve.
void CrossEverywhere(benchmark::State& state) {
  Model model;
  const int n = static_cast<int>(state.range(0));
  const auto make = [&](double height) {
    // Neighbouring points lie on opposite sides of the x axis, and the other curve has the signs
    // swapped. Between i = 0 and 1 one goes from -1 to 1 and the other from 1 to -1, so they must
    // cross there, and so on for each step.
    return model.Spline(n, [&](int i) { return VekMathVector2D(i, i % 2 ? height : -height); });
  };
  Run(state, model, make(1), make(-1));
}
BENCHMARK(CrossEverywhere)->Arg(10)->Arg(100)->Arg(1000);

// Two p-splines of ten arcs on one plane.
void OnOnePlane(benchmark::State& state) {
  Model model;
  VekPlane* plane = model.factory->CreatePlane(model.ground);
  const auto make = [&](double phase) {
    // Two coordinates a point, not three, as these are parameters on the plane.
    VekMathSetOfPointsND points(2);
    for (int i = 0; i <= 10; ++i) {
      const double row[] = {10.0 * i, 20 * std::sin(i + phase)};
      points.AddPoint(row);
    }
    return model.factory->CreatePSpline(points, 0, 1, plane);
  };
  Run(state, model, make(0), make(2));
}
BENCHMARK(OnOnePlane);

// --- Evaluations, of curves that are given by functions alone

std::atomic<long> evaluations{0};

// a t + b sin(c t)
class Counted : public VekMathFunctionX {
 public:
  Counted(double a, double b, double c) : a_(a), b_(b), c_(c) {}
  const char* IsA() const override { return "Counted"; }
  // True if no bit outside 0x77 is set: 7 passes, 8 does not.
  bool IsOption(int options) const override { return (options & ~0x77) == 0; }
  // The copy counts into the same global counter, so evaluations are not lost when a copy is the
  // one that is called.
  VekMathFunctionX* Duplicate() const override { return new Counted(*this); }
  double Eval(const double& t) const override {
    double f;
    Eval(t, 1, &f, nullptr, nullptr);
    return f;
  }
  void Eval(const double& t, int options, double* f, double* df, double* d2f) const override {
    // One call counts once, whether it is asked for the value alone or for both derivatives too.
    ++evaluations;
    // The bits 1, 2 and 4 choose value, first and second derivative. Options 3 writes f and df and
    // leaves d2f alone; a null pointer is skipped even if its bit is set.
    if (options & 1 && f) *f = a_ * t + b_ * std::sin(c_ * t);
    if (options & 2 && df) *df = a_ + b_ * c_ * std::cos(c_ * t);
    if (options & 4 && d2f) *d2f = -b_ * c_ * c_ * std::sin(c_ * t);
  }
  // All three bounds use one cosine, moved by quarter turns: sin(x) = cos(x - pi/2) gives -1 here,
  // the first derivative needs no shift, and -sin(x) = cos(x + pi/2) gives 1 for the second.
  VekMathInterval Eval(const VekMathInterval& t) const override { return a_ * t + Cosine(b_, t, -1); }
  VekMathInterval EvalFirstDeriv(const VekMathInterval& t) const override { return Cosine(b_ * c_, t, 0) + a_; }
  VekMathInterval EvalSecondDeriv(const VekMathInterval& t) const override { return Cosine(b_ * c_ * c_, t, 1); }
  using VekMathFunctionX::Eval;
  using VekMathFunctionX::EvalFirstDeriv;
  using VekMathFunctionX::EvalSecondDeriv;

 private:
  VekMathInterval Cosine(double amplitude, const VekMathInterval& t, int quarter) const {
    ++evaluations;
    // Expects c_ to be positive, as are the 1, 0.2 and 0.31 used here; a negative one would hand
    // over the ends in falling order.
    return VekCosineImage(amplitude, c_ * t.GetMin() + quarter * 0.5 * VekPI, c_ * t.GetMax() + quarter * 0.5 * VekPI);
  }
  double a_, b_, c_;
};

void Evaluations(benchmark::State& state, double height) {
  Model model;
  VekPlane* planes[2] = {model.factory->CreatePlane(model.ground), model.factory->CreatePlane(model.ground)};
  VekCurve* curves[2];
  for (int i = 0; i < 2; ++i) {
    // u is just t, as its sine has the factor 0. The height acts as a slope: with 0.01 the curves
    // drift to -0.6 and 0.6 at t = 60, on top of sines of different frequency. At t = 0 both are
    // at (0, 0).
    const Counted u(1, 0, 1), v(i ? height : -height, 3, i ? 0.2 : 0.31);
    curves[i] = model.factory->CreatePCurveEquation(&u, &v, 0, 60, 0, 60, planes[i]);
  }
  VekIntersectionCrvCrvCx2 op(model.factory, model.newest, curves[0], curves[1]);
  op.Run();
  // Taken after the first run, so that what is done only once does not enter the average.
  const long before = evaluations;
  for (auto _ : state) op.Run();
  state.counters["evaluations"] =
      benchmark::Counter(static_cast<double>(evaluations - before), benchmark::Counter::kAvgIterations);
  state.counters["points"] = op.GetNumberOfPoints();
}
BENCHMARK_CAPTURE(Evaluations, crossing, 0.01);

}  // namespace

BENCHMARK_MAIN();
