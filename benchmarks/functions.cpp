// What solving costs: time, and evaluations of the function where it has no polynomial form. The same problems go to a
// general numerical library when it is there; its searches get as many samples as they need to find as much.
#include <benchmark/benchmark.h>

#include <atomic>
#include <cmath>
#include <cstdlib>
#include <memory>
#include <new>
#include <random>
#include <vector>

#ifdef PELMORA_HAS_GSL
#include <gsl/gsl_errno.h>
#include <gsl/gsl_integration.h>
#include <gsl/gsl_min.h>
#include <gsl/gsl_multimin.h>
#include <gsl/gsl_roots.h>
#endif

#include "MinimizeFunctionX.h"
#include "MinimizeFunctionXY.h"
#include "SolveFunctionX.h"
#include "VekEquationDistancePtSur.h"
#include "VekMathAttrDoubleValue.h"
#include "VekMathAttrList.h"
#include "VekMathAttrString.h"
#include "VekMathIntegration.h"
#include "VekMathInterval2D.h"
#include "VekMathMinimizeXY.h"
#include "VekMathPolynomXY.h"
#include "VekMathQuinticX.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSquareDistXYs.h"
#include "VekMathSumSquareX.h"
#include "VekTolerance.h"

// Measures one-dimensional and two-dimensional root finding, minimization and integration, on
// polynomials and on functions that only offer evaluations. Two counts go with the time: the
// replaced operator new counts allocations, and wrappers such as Counted, CountedXY and Speed
// count evaluations. A Round object, made after the setup and before the loop, turns both into
// averages per iteration when it goes out of scope. The Library benchmarks repeat the problems
// with GSL on the same waves, patch and coefficients, so their figures can be set beside the
// others.
static std::atomic<long> allocations{0};
// Replaces the global operator new, and through the standard array form also new[]. Memory taken
// by calling malloc directly is not counted. malloc(0) may return null, which would look like a
// failure here, so a size of zero asks for one byte.
[[gnu::noinline]] void* operator new(size_t size) {
  ++allocations;
  if (void* block = std::malloc(size ? size : 1)) return block;
  throw std::bad_alloc();
}
// Blocks come from malloc above, so both forms of delete must give them back with free.
[[gnu::noinline]] void operator delete(void* block) noexcept { std::free(block); }
[[gnu::noinline]] void operator delete(void* block, size_t) noexcept { std::free(block); }

namespace {

const VekTolerance& kTolerance = VekGetDefaultTolerance();
const VekMathInterval kUnit(0.0, 1.0);

// Reports what one round costs besides time.
class Round {
 public:
  // Remembers the allocations so far, so whatever was allocated before this object is left out.
  // Declare it after the test data.
  explicit Round(benchmark::State& state) : state_(state), before_(allocations) {}
  ~Round() {
    const auto perRound = benchmark::Counter::kAvgIterations;
    state_.counters["allocations"] = benchmark::Counter(double(allocations - before_), perRound);
    // Benchmarks that leave evaluations at zero, such as those on polynomials, show no such
    // counter.
    if (evaluations > 0) state_.counters["evaluations"] = benchmark::Counter(double(evaluations), perRound);
  }
  long evaluations = 0;

 private:
  benchmark::State& state_;
  long before_;
};

// exp(-t) cos(a t + b) - c: smooth, without a polynomial form, with up to four roots and extrema on [0, 1].
struct Wave {
  double a, b, c;
  double operator()(double t) const { return std::exp(-t) * std::cos(a * t + b) - c; }
  // Value, first and second derivative at t, each skipped if its pointer is null; the exponential
  // and the trigonometric terms are shared. For a = 2, b = 0, c = 0 at t = 0 they are 1, -1 and
  // -3.
  void Jet(double t, double* f, double* d, double* s) const {
    const double fall = std::exp(-t), cosine = std::cos(a * t + b), sine = std::sin(a * t + b);
    if (f) *f = fall * cosine - c;
    if (d) *d = -fall * (cosine + a * sine);
    if (s) *s = fall * ((1 - a * a) * cosine + 2 * a * sine);
  }
};
// Every second one comes within 1e-1 to 1e-9 of touching zero, as curves do that nearly touch; or none comes near.
std::vector<Wave> Waves(bool easy = false) {
  // The fixed seed gives the same waves in each run and to each benchmark, which makes their
  // counts comparable.
  std::mt19937 random(1);
  // The generator yields 32 bits, so this lies in [0, 1).
  const auto uniform = [&] { return random() * 0x1p-32; };
  std::vector<Wave> waves;
  while (waves.size() < 256) {
    Wave w{1 + 9 * uniform(), 6 * uniform(), 0.6 * uniform() - 0.3};
    if (easy) {
      const auto isClear = [&](int k) {
        // The slope vanishes where tan(a t + b) = -1 / a, which gives one extremum for each k. For
        // a = 5, b = 1, k = 1 it is at 0.389. One outside [0, 1], such as -0.239 for k = 0, is
        // clamped to the nearer end, so the value there is tested instead.
        const double top = (-std::atan(1 / w.a) + M_PI * k - w.b) / w.a;
        return std::fabs(w(std::clamp(top, 0.0, 1.0))) > 0.1;
      };
      if (!(isClear(0) && isClear(1) && isClear(2) && isClear(3) && isClear(4))) continue;
    } else if (waves.size() % 2) {
      const double top = (-std::atan(1 / w.a) + M_PI * std::floor(4 * uniform()) - w.b) / w.a;  // an extremum
      // A rejected wave is not added, so the size stays odd and the next try is again for a wave
      // that nearly touches.
      if (!(top > 0.05 && top < 0.95)) continue;
      const double value = std::exp(-top) * std::cos(w.a * top + w.b);
      // Shifts the wave so that its value at the extremum is the small gap, with the sign it had
      // before the shift. A maximum then rises just above zero and a minimum dips just below, with
      // two close roots around it. With value 0.5 and a gap of 1e-3, c becomes 0.499; for a = 5
      // the roots are about 0.025 apart.
      w.c = value - std::copysign(std::pow(10.0, -1 - 8 * uniform()), value);
    }
    waves.push_back(w);
  }
  return waves;
}

class Counted : public VekMathFunctionX {
 public:
  Counted(const Wave& w, bool slopes) : w_(w), slopes_(slopes) {}
  const char* IsA() const override { return "Counted"; }
  // Bit 1 stands for the value, 2 for the first derivative, 4 for the second. Without slopes only
  // the value is offered, so a request for 2 or 3 is refused.
  bool IsOption(int o) const override { return (o & ~(slopes_ ? 7 : 1)) == 0; }
  VekMathFunctionX* Duplicate() const override { return new Counted(*this); }
  using VekMathFunctionX::Eval;
  double Eval(const double& t) const override { return ++count, w_(t); }
  void Eval(const double& t, int o, double* f, double* d, double* s) const override {
    if (!slopes_) return VekMathFunctionX::Eval(t, o, f, d, s);
    // A call counts once, however many derivatives it asks for.
    ++count;
    w_.Jet(t, o & 1 ? f : nullptr, o & 2 ? d : nullptr, o & 4 ? s : nullptr);
  }
  mutable long count = 0;

 private:
  Wave w_;
  bool slopes_;
};

// Multiplies out the product of (x - r), lowest power first, with a leading coefficient of 1.
// Roots 2 and 3 give {1}, then {-2, 1}, then {6, -5, 1}.
VekMathPolynomX FromRoots(std::initializer_list<double> roots) {
  std::vector<double> c{1.0};
  for (const double r : roots) {
    c.push_back(0.0);
    // Runs downwards because c[k] needs the old c[k - 1]; upwards it would read one already
    // changed.
    for (size_t k = c.size(); k-- > 0;) c[k] = (k ? c[k - 1] : 0.0) - r * c[k];
  }
  return VekMathPolynomX(static_cast<int>(c.size()) - 1, c.data());
}

void QuinticWithDerivatives(benchmark::State& state) {
  const double c[6] = {0.3, -1, 2, 0.5, -0.7, 0.2};
  const VekMathQuinticX q(c);
  const VekMathFunctionX* f = &q;
  double t = 0.3, v = 0, d = 0, s = 0;
  // Hides from the compiler what f points to, so that the virtual call in the loop is really made.
  benchmark::DoNotOptimize(f);
  for (auto _ : state) {
    f->Eval(t, 7, &v, &d, &s);
    t += 1e-9;
    benchmark::DoNotOptimize(v);
    benchmark::DoNotOptimize(s);
  }
}
BENCHMARK(QuinticWithDerivatives);

void NewtonOnQuintic(benchmark::State& state) {
  const double c[6] = {-0.3, 1, 0.2, 0.5, -0.2, 0.2};
  const VekMathQuinticX f(c);
  for (auto _ : state) {
    // The variable is both start and result, so it is set back to 0.5 in each round.
    double t = 0.5;
    SolveNewtonFunctionX(f, kUnit, VekMathInterval(-0.3, 1.4), 0, t, kTolerance, nullptr, nullptr);
    benchmark::DoNotOptimize(t);
  }
}
BENCHMARK(NewtonOnQuintic);

void RootsOfPolynomial(benchmark::State& state) {
  // The first has three of its nine roots in [0, 1]: 0.2, 0.5 and 0.9. The second has none there,
  // so it shows what it costs to find that out.
  const VekMathPolynomX f = state.range(0) ? FromRoots({-2, -1.5, -0.2, 0.2, 0.5, 0.9, 1.3, 1.7, 3})
                                           : FromRoots({-2, -1.5, -0.9, -0.7, 2, 2.3, 2.7, 3, 4});
  VekMathSetOfPointsND roots(1, 8);
  Round round(state);
  for (auto _ : state) SolveFunctionX(f, kUnit, roots);
  state.SetLabel(std::to_string(roots.GetNumberOfPoints()) + " roots, degree 9");
}
BENCHMARK(RootsOfPolynomial)->Arg(0)->Arg(1);

void NearestPointOfCubicArc(benchmark::State& state) {
  const double x[4] = {0.2, 1, 0, 0.3}, y[4] = {-1, 0, 2, -1}, z[4] = {0, 0.5, 0.1, 0};
  const VekMathPolynomX X(3, x), Y(3, y), Z(3, z);
  const VekMathFunctionX* parts[3] = {&X, &Y, &Z};
  const VekMathSumSquareX f(3, parts);
  // On [0, 1] the first coordinate is at least 0.2, so the sum of squares is at least 0.04 and
  // cannot get down to 1e-3. A limit of 1e3 excludes nothing, as the sum is 1.04 at t = 0.
  VekMathAttrDoubleValue limit("LimitValue", state.range(0) ? 1e3 : 1e-3);
  VekMathAttrList attributes(&limit);
  VekMathSetOfPointsND minima(1, 8);
  Round round(state);
  for (auto _ : state) MinimizeFunctionX(f, kUnit, minima, &attributes);
  state.SetLabel(state.range(0) ? "found" : "excluded by the limit");
}
BENCHMARK(NearestPointOfCubicArc)->Arg(0)->Arg(1);

void RootsOfWaves(benchmark::State& state) {
  const std::vector<Wave> waves = Waves(state.range(1));
  VekMathSetOfPointsND roots(1, 8);
  Round round(state);
  size_t i = 0, found = 0, solves = 0;
  for (auto _ : state) {
    // Goes round the 256 waves, so the averages cover easy and hard ones alike once there are
    // enough iterations.
    const Counted f(waves[i++ % waves.size()], state.range(0));
    SolveFunctionX(f, kUnit, roots);
    round.evaluations += f.count;
    // Since i has already moved on, this counts the first pass over the waves only. The label then
    // does not grow with the number of iterations, and solves tells how many waves were reached.
    if (i <= waves.size()) found += roots.GetNumberOfPoints(), ++solves;
  }
  state.SetLabel(std::to_string(found) + " roots in " + std::to_string(solves) +
                 (state.range(0) ? ", slopes" : ", values"));
}
BENCHMARK(RootsOfWaves)->ArgNames({"slopes", "easy"})->ArgsProduct({{1, 0}, {1, 0}});

void MinimaOfWaves(benchmark::State& state) {
  const std::vector<Wave> waves = Waves();
  VekMathSetOfPointsND minima(1, 8);
  VekMathAttrString interior("InteriorExtremum");
  VekMathAttrList attributes(&interior);
  Round round(state);
  size_t i = 0, found = 0, solves = 0;
  for (auto _ : state) {
    const Counted f(waves[i++ % waves.size()], state.range(0));
    MinimizeFunctionX(f, kUnit, minima, &attributes);
    round.evaluations += f.count;
    if (i <= waves.size()) found += minima.GetNumberOfPoints(), ++solves;
  }
  state.SetLabel(std::to_string(found) + " minima in " + std::to_string(solves) +
                 (state.range(0) ? ", slopes" : ", values"));
}
BENCHMARK(MinimaOfWaves)->Arg(1)->Arg(0);

void MeetingsOfCubicArcs(benchmark::State& state) {
  // Both arcs have x equal to their parameter, so they meet where y and v agree at the same t. The
  // first bow stays at 2 or above while v is near zero; the second rises from -0.3 and crosses v
  // once, near 0.38. The third is (t - 0.3) squared and touches the zero line, used for v in that
  // case, at 0.3.
  const double t[2] = {0, 1}, bow[3][4] = {{2, 0.3, 0, 0.1}, {-0.3, 0.4, 1, 0.2}, {0.09, -0.6, 1, 0}},
               flat[4] = {0, 0.01, -0.02, 0.01};
  const VekMathPolynomX x(1, t), y(3, bow[state.range(0)]),
      v(3, state.range(0) == 2 ? std::vector<double>(4).data() : flat);
  const VekMathFunctionX *a[2] = {&x, &y}, *b[2] = {&x, &v};
  const VekMathSquareDistXYs f(2, a, b, nullptr);
  VekMathAttrDoubleValue limit("LimitValue", 1e-6);
  VekMathAttrList attributes(&limit);
  const VekMathInterval2D box(kUnit, kUnit);
  VekMathSetOfPointsND found(2, 8);
  Round round(state);
  for (auto _ : state) MinimizeFunctionXY(f, box, found, &attributes);
  state.SetLabel(std::vector<const char*>{"apart", "crossing", "touching"}[state.range(0)] + std::string(", found ") +
                 std::to_string(found.GetNumberOfPoints()));
}
BENCHMARK(MeetingsOfCubicArcs)->DenseRange(0, 2);

struct Patch {
  std::unique_ptr<VekMathPolynomXY> s[3];
  Patch() {
    const double x[16] = {0, 0, 0, 0, 1, 0.1, 0, 0, 0.1}, y[16] = {0, 1, 0.1, 0, 0.1},
                 z[16] = {0, 0.5, -0.5, 0.1, 0.4, 0.2, 0, 0, -0.5, 0, 0.3};
    const double* c[3] = {x, y, z};
    for (int i = 0; i < 3; ++i) s[i] = std::make_unique<VekMathPolynomXY>(3, 3, c[i], 0, 0);
  }
};
class CountedXY : public VekMathFunctionXY {  // hides the form
 public:
  // Keeps a reference, so the wrapped function must outlive this one and its duplicates.
  explicit CountedXY(const VekMathFunctionXY& f) : f_(f) {}
  const char* IsA() const override { return "CountedXY"; }
  bool IsOption(int o) const override { return (o & ~7) == 0; }
  VekMathFunctionXY* Duplicate() const override { return new CountedXY(*this); }
  using VekMathFunctionXY::Eval;
  double Eval(const double& x, const double& y) const override { return ++count, f_.Eval(x, y); }
  void Eval(const double& x, const double& y, int o, double* f, double* fx, double* fy, double* fxx, double* fxy,
            double* fyy) const override {
    ++count, f_.Eval(x, y, o, f, fx, fy, fxx, fxy, fyy);
  }
  mutable long count = 0;

 private:
  const VekMathFunctionXY& f_;
};

void NearestPointOfPatch(benchmark::State& state) {
  const Patch patch;
  const double P[3] = {0.4, 0.6, 1};
  const VekEquationDistancePtSur distance(nullptr, P, patch.s[0].get(), patch.s[1].get(), patch.s[2].get(), kTolerance);
  const CountedXY counted(distance);
  VekMathAttrString absolute("AbsoluteExtremum");
  VekMathAttrList attributes(&absolute);
  VekMathSetOfPointsND found(2, 8);
  const VekMathInterval2D box(kUnit, kUnit);
  Round round(state);
  // The polynomial case bypasses the wrapper. Its count stays zero and no evaluations are
  // reported.
  const VekMathFunctionXY& f = state.range(0) ? static_cast<const VekMathFunctionXY&>(distance) : counted;
  for (auto _ : state) MinimizeFunctionXY(f, box, found, &attributes);
  round.evaluations = counted.count;
  state.SetLabel(state.range(0) ? "polynomial" : "without form");
}
BENCHMARK(NearestPointOfPatch)->Arg(1)->Arg(0);

void DescentOnPatch(benchmark::State& state) {
  const Patch patch;
  const double P[3] = {0.4, 0.6, 1};
  const VekEquationDistancePtSur distance(nullptr, P, patch.s[0].get(), patch.s[1].get(), patch.s[2].get(), kTolerance);
  const CountedXY counted(distance);
  Round round(state);
  for (auto _ : state) {
    // The descent starts from the same point in each round, which LibraryDescentOnPatch uses too.
    double x = 0.1, y = 0.9;
    VekMathMinimizeXY(counted, kTolerance).LocalMinimization(0, 1, 0, 1, x, y);
    benchmark::DoNotOptimize(x);
  }
  round.evaluations = counted.count;
}
BENCHMARK(DescentOnPatch);

class Speed : public VekMathIntegration {
 public:
  Speed() : VekMathIntegration(nullptr, 1) {}
  // The length of the derivative of (t, t^2, t^3), which is (1, 2 t, 3 t^2): 1 at t = 0 and the
  // root of 14 at t = 1.
  void Eval(const double& t, double* v) const override { ++count, v[0] = std::sqrt(1 + 4 * t * t + 9 * t * t * t * t); }
  mutable long count = 0;
};
void LengthOfCubicArc(benchmark::State& state) {
  Speed speed;
  Round round(state);
  double length = 0;
  for (auto _ : state) speed.Integration(0, 1, 1e-9, length);
  round.evaluations = speed.count;
}
BENCHMARK(LengthOfCubicArc);

#ifdef PELMORA_HAS_GSL
struct CountedWave {
  const Wave* wave;
  long count = 0;
};

// All roots: a scan for changes of sign, each polished by Brent's method to 1e-13.
void LibraryRootsOfWaves(benchmark::State& state) {
  const std::vector<Wave> waves = Waves(state.range(1));
  // One solver serves all waves; setting it for a new bracket starts it afresh, so its allocation
  // is not in the figures.
  gsl_root_fsolver* solver = gsl_root_fsolver_alloc(gsl_root_fsolver_brent);
  CountedWave counted{};
  gsl_function f{
      [](double t, void* p) { return ++static_cast<CountedWave*>(p)->count, (*static_cast<CountedWave*>(p)->wave)(t); },
      &counted};
  const int n = static_cast<int>(state.range(0));
  Round round(state);
  size_t i = 0, found = 0, solves = 0;
  for (auto _ : state) {
    counted.wave = &waves[i++ % waves.size()];
    double last = f.function(0, f.params);
    int here = 0;
    for (int k = 1; k <= n; ++k) {
      const double value = f.function(k / double(n), f.params);
      // Two roots between neighbouring samples leave the sign unchanged and go unseen. Roots 0.025
      // apart can slip through a scan of 32, with cells of 0.031, but not through one of 128.
      if (last * value < 0) {
        gsl_root_fsolver_set(solver, &f, (k - 1) / double(n), k / double(n));
        for (int step = 0; step < 100; ++step) {
          gsl_root_fsolver_iterate(solver);
          if (gsl_root_test_interval(gsl_root_fsolver_x_lower(solver), gsl_root_fsolver_x_upper(solver), 1e-13, 0) ==
              GSL_SUCCESS)
            break;
        }
        ++here;
      }
      last = value;
    }
    if (i <= waves.size()) found += here, ++solves;
  }
  round.evaluations = counted.count;
  gsl_root_fsolver_free(solver);
  state.SetLabel(std::to_string(found) + " roots in " + std::to_string(solves) + ", scan of " + std::to_string(n));
}
// The hard waves have roots so close together that they get scans up to 16384; 32 is the largest
// for the easy ones.
BENCHMARK(LibraryRootsOfWaves)
    ->ArgNames({"scan", "easy"})
    ->ArgsProduct({{8, 16, 32}, {1}})
    ->ArgsProduct({{8, 32, 128, 1024, 16384}, {0}});

// All minima: a scan for triples with a low middle, each polished by Brent's method to 1e-8.
void LibraryMinimaOfWaves(benchmark::State& state) {
  const std::vector<Wave> waves = Waves();
  gsl_min_fminimizer* solver = gsl_min_fminimizer_alloc(gsl_min_fminimizer_brent);
  CountedWave counted{};
  gsl_function f{
      [](double t, void* p) { return ++static_cast<CountedWave*>(p)->count, (*static_cast<CountedWave*>(p)->wave)(t); },
      &counted};
  const int n = static_cast<int>(state.range(0));
  std::vector<double> v(n + 1);
  Round round(state);
  size_t i = 0, found = 0, solves = 0;
  for (auto _ : state) {
    counted.wave = &waves[i++ % waves.size()];
    for (int k = 0; k <= n; ++k) v[k] = f.function(k / double(n), f.params);
    int here = 0;
    for (int k = 1; k < n; ++k)
      if (v[k] < v[k - 1] && v[k] < v[k + 1]) {
        // Hands over the three sampled values, so the solver need not evaluate them again.
        gsl_min_fminimizer_set_with_values(solver, &f, k / double(n), v[k], (k - 1) / double(n), v[k - 1],
                                           (k + 1) / double(n), v[k + 1]);
        for (int step = 0; step < 100; ++step) {
          if (gsl_min_fminimizer_iterate(solver) != GSL_SUCCESS) break;
          // A function is flat at its minimum, so rounding blurs the place to about the square
          // root of the machine precision, near 1e-8. The roots above can be asked for to 1e-13.
          if (gsl_min_test_interval(gsl_min_fminimizer_x_lower(solver), gsl_min_fminimizer_x_upper(solver), 1e-8, 0) ==
              GSL_SUCCESS)
            break;
        }
        ++here;
      }
    if (i <= waves.size()) found += here, ++solves;
  }
  round.evaluations = counted.count;
  gsl_min_fminimizer_free(solver);
  state.SetLabel(std::to_string(found) + " minima in " + std::to_string(solves) + ", scan of " + std::to_string(n));
}
BENCHMARK(LibraryMinimaOfWaves)->Arg(8)->Arg(32)->Arg(128)->Arg(512);

void LibraryNewtonOnQuintic(benchmark::State& state) {
  static const double c[6] = {-0.3, 1, 0.2, 0.5, -0.2, 0.2};
  // Static, because a lambda that becomes a plain function pointer cannot capture it.
  static const VekMathQuinticX q(c);
  gsl_root_fdfsolver* solver = gsl_root_fdfsolver_alloc(gsl_root_fdfsolver_newton);
  gsl_function_fdf f{[](double t, void*) { return q.Eval(t); },
                     [](double t, void*) {
                       double d;
                       q.Eval(t, 2, nullptr, &d, nullptr);
                       return d;
                     },
                     [](double t, void*, double* v, double* d) { q.Eval(t, 3, v, d, nullptr); }, nullptr};
  for (auto _ : state) {
    gsl_root_fdfsolver_set(solver, &f, 0.5);
    // Before each step last takes the current root, so the test compares two successive iterates
    // and ends once they differ by less than 1e-13.
    for (double last = 0.5;; last = gsl_root_fdfsolver_root(solver)) {
      gsl_root_fdfsolver_iterate(solver);
      if (gsl_root_test_delta(gsl_root_fdfsolver_root(solver), last, 1e-13, 0) == GSL_SUCCESS) break;
    }
    benchmark::DoNotOptimize(gsl_root_fdfsolver_root(solver));
  }
  gsl_root_fdfsolver_free(solver);
}
BENCHMARK(LibraryNewtonOnQuintic);

void LibraryDescentOnPatch(benchmark::State& state) {
  const Patch patch;
  const double P[3] = {0.4, 0.6, 1};
  const VekEquationDistancePtSur distance(nullptr, P, patch.s[0].get(), patch.s[1].get(), patch.s[2].get(), kTolerance);
  CountedXY counted(distance);
  gsl_multimin_function_fdf f{[](const gsl_vector* x, void* p) {
                                return static_cast<CountedXY*>(p)->Eval(gsl_vector_get(x, 0), gsl_vector_get(x, 1));
                              },
                              [](const gsl_vector* x, void* p, gsl_vector* g) {
                                // The two slopes go straight into the vector's storage, which is
                                // right for a stride of 1, as gsl_vector_alloc gives.
                                static_cast<CountedXY*>(p)->Eval(gsl_vector_get(x, 0), gsl_vector_get(x, 1), 2, nullptr,
                                                                 g->data, g->data + 1, nullptr, nullptr, nullptr);
                              },
                              [](const gsl_vector* x, void* p, double* v, gsl_vector* g) {
                                static_cast<CountedXY*>(p)->Eval(gsl_vector_get(x, 0), gsl_vector_get(x, 1), 3, v,
                                                                 g->data, g->data + 1, nullptr, nullptr, nullptr);
                              },
                              2, &counted};
  gsl_multimin_fdfminimizer* solver = gsl_multimin_fdfminimizer_alloc(gsl_multimin_fdfminimizer_vector_bfgs2, 2);
  gsl_vector* start = gsl_vector_alloc(2);
  Round round(state);
  for (auto _ : state) {
    gsl_vector_set(start, 0, 0.1), gsl_vector_set(start, 1, 0.9);
    gsl_multimin_fdfminimizer_set(solver, &f, start, 0.1, 0.1);
    // Ends when no further progress is reported, when the gradient is below 1e-12, or after 200
    // steps. Unlike LocalMinimization, this search is given no bounds.
    for (int step = 0; step < 200; ++step)
      if (gsl_multimin_fdfminimizer_iterate(solver) != GSL_SUCCESS ||
          gsl_multimin_test_gradient(solver->gradient, 1e-12) == GSL_SUCCESS)
        break;
  }
  round.evaluations = counted.count;
  gsl_vector_free(start);
  gsl_multimin_fdfminimizer_free(solver);
}
BENCHMARK(LibraryDescentOnPatch);

void LibraryLengthOfCubicArc(benchmark::State& state) {
  Speed speed;
  gsl_function f{[](double t, void* p) {
                   double v;
                   static_cast<Speed*>(p)->Eval(t, &v);
                   return v;
                 },
                 &speed};
  gsl_integration_workspace* workspace = gsl_integration_workspace_alloc(100);
  Round round(state);
  double length, error;
  // The absolute error of 1e-9 decides alone, as the relative one is 0. The limit of 100 intervals
  // must not exceed the size of the workspace, and each interval takes 15 evaluations.
  for (auto _ : state) gsl_integration_qag(&f, 0, 1, 1e-9, 0, 100, GSL_INTEG_GAUSS15, workspace, &length, &error);
  round.evaluations = speed.count;
  gsl_integration_workspace_free(workspace);
}
BENCHMARK(LibraryLengthOfCubicArc);
#endif

}  // namespace

int main(int argc, char** argv) {
#ifdef PELMORA_HAS_GSL
  // By default GSL aborts the program on an error. Switched off, it returns a status instead,
  // which the minimizing loops test to stop early. This has to happen before any benchmark runs,
  // hence a main of its own.
  gsl_set_error_handler_off();
#endif
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
  benchmark::Shutdown();
}
