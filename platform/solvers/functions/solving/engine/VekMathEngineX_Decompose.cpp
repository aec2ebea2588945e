#include <algorithm>
#include <cmath>
#include <numeric>

#include "VekMathAttrList.h"
#include "VekMathBernstein.h"
#include "VekMathEngineX.h"
#include "VekMathFunctionX.h"
#include "VekMathInterruption.h"
#include "VekMathInterval.h"
#include "VekMathPiecewiseX.h"
#include "VekMathUnits.h"

namespace {

constexpr int kMaxHalvings = 12;  // of a sampling cell: what is not smooth then is a kink, a jump or a pole

// An interpolation is good when it meets fresh samples to this part of the range.
constexpr double kGoodFit = 1e-5;
// Where it stays far from zero, a rough one is enough.
constexpr double kFairFit = 1e-2;
constexpr double kFarFactor = 20.0;
// The error at the two fresh samples, against the largest one between.
constexpr double kErrorFactor = 4.0;
// How far a polynomial's zeros are followed: the function itself gives the other digits.
constexpr double kGuess = 1e-9;
// A misfit that halvings don't reduce, and that is this small against the function, is the function's own noise.
constexpr double kNoiseLike = 1e-7;

// The error of an interpolation's slope, per unit interval, relative to that of its values; and of the second
// derivative relative to that of the slope. Towards the ends of the interval the factor grows, as the slopes of
// polynomials do (Bernstein's and Markov's inequalities for degree 9).
constexpr double kSlopeError = 30.0;
double Steepness(double fromEnd) { return std::max(1.0, 0.3 / std::sqrt(std::max(fromEnd, 3e-3))); }

// Whether a polynomial may show another number of zeros than the target, from which it differs by up to `error`: where
// both are near zero, neither its slope nor its curvature keeps a sure sign. One sure extremum is no doubt, for it is
// looked at on the target itself; but at an end whose slope is not sure (bits of `openEnds`) it may lie on either side.
bool IsAmbiguous(const double* b, int n, double error, double slopeError, int openEnds, double from = 0.0,
                 double width = 1.0) {
  constexpr double kNarrow = 0x1p-12;
  const auto [low, high] = std::minmax_element(b, b + n + 1);
  if (*low > 10.0 * error || *high < -10.0 * error) return false;
  const double steep = Steepness(std::min(from, 1.0 - from - width));
  double d[VekBernstein::kMostCoefficients];
  bool isOpen = false;
  for (int order = 1; order <= std::min(n, 2); ++order) {  // the derivatives, from differences
    for (int i = 0; i <= n - order; ++i) d[i] = order == 1 ? n * (b[i + 1] - b[i]) : (n - 1) * (d[i + 1] - d[i]);
    const auto [least, most] = std::minmax_element(d, d + n - order + 1);
    const double doubt = width * steep * slopeError * (order == 1 ? 1.0 : width * steep * kSlopeError);
    if (*least > doubt || *most < -doubt) return isOpen;
    if (order == 1)
      isOpen = (openEnds & 1 && std::fabs(d[0]) <= doubt) || (openEnds & 2 && std::fabs(d[n - 1]) <= doubt);
  }
  if (width <= kNarrow) return true;
  double left[VekBernstein::kMostCoefficients], right[VekBernstein::kMostCoefficients];
  VekBernstein::Split(b, n, 0.5, left, right);
  return IsAmbiguous(left, n, error, slopeError, openEnds & 1, from, 0.5 * width) ||
         IsAmbiguous(right, n, error, slopeError, openEnds & 2, from + 0.5 * width, 0.5 * width);
}

}  // namespace

void VekEngineX::FindForm() { hasForm_ = f_.GetBernstein(VekMathInterval(low_, high_), form_) && IsUsable(form_); }

bool VekEngineX::IsUsable(const VekMathBernstein& form) const {
  double least, most;
  if (!form.Hull(least, most)) return false;
  // One that is hardly better than a guess is none.
  if (form.error > 1e-3 * (most - least) + 1e-6 * std::max(std::fabs(least), std::fabs(most))) return false;
  return !extrema_ || form.IsPolynomial() || 2 * form.degree - 1 <= VekBernstein::kMaxDegree;
}

void VekEngineX::Decompose() {
  if (hasForm_) {
    AddForm(form_, low_, high_);
    return;
  }
  double cells = std::ceil(samples_ / 8.0);
  if (attributes_)
    if (const double ratio = attributes_->GetDouble("InternalMinWidthRatio", 0.0); ratio > 0.0)
      cells = std::max(cells, std::min(std::ceil(1.0 / ratio), 10000.0));
  DecomposeCells(cells);
  // Cells that are not smooth after all halvings are kinks. So many of them may be a long function that swings.
  constexpr int kMostKinks = 64;
  if (isComplete_ && kinks_ <= kMostKinks) return;
  const int fine = FindSmoothCells();
  if (fine <= cells) return;
  nodes_.Clear();
  isComplete_ = true;
  budget_ = polishBudget_ = 60 * fine;
  DecomposeCells(fine);
}

// How many cells a function that swings evenly needs to be smooth in each of them; 0: it does not, or there is no end
// to its swings.
int VekEngineX::FindSmoothCells() const {
  constexpr int kMost = 1 << 17, kEven = 16, n = 9;
  const auto isSmooth = [&](double place, int cells) {
    const double length = (high_ - low_) / cells, from = low_ + place * (high_ - low_ - length);
    double values[n], b[n], least = HUGE_VAL, most = -HUGE_VAL, misfit = 0.0;
    for (int i = 0; i < n; ++i) values[i] = f_.Eval(from + length * VekBernstein::LobattoPoint(n, i));
    for (int i = 0; i < n; ++i) {  // the swing is what a parabola leaves
      const double s = VekBernstein::LobattoPoint(n, i), r = 1.0 - s;
      const double rest =
          values[i] - r * (r - s) * values[0] - 4.0 * r * s * values[n / 2] - s * (s - r) * values[n - 1];
      least = std::min(least, rest), most = std::max(most, rest);
    }
    VekBernstein::Interpolate(values, nullptr, n, b);
    for (const double s : {0.22, 0.8})
      misfit = std::max(misfit, std::fabs(f_.Eval(from + s * length) - VekBernstein::Eval(b, n - 1, s)));
    return misfit <= 1e-3 * (most - least) + 1e-13 * size_;
  };
  int least = kMost, most = 0;
  for (const double place : {0.071, 0.263, 0.508, 0.734, 0.917}) {
    int cells = 64;
    while (cells <= kMost && !isSmooth(place, cells)) cells *= 2;
    least = std::min(least, cells), most = std::max(most, cells);
  }
  return most <= kMost && most <= kEven * least ? most : 0;
}

void VekEngineX::DecomposeCells(double cells) {
  // Known kinks are ends of parts.
  VekMathSmallArray<double, 16> ends;
  ends.Add(low_);
  if (f_.IsATypeOf(VekMathKindPiecewise))
    if (const auto* piecewise = dynamic_cast<const VekMathPiecewiseX*>(&f_))
      for (int i = 1; i < piecewise->GetNumberOfPieces(); ++i)
        if (const double bound = piecewise->GetBounds()[i]; bound > ends[ends.Size() - 1] && bound < high_)
          ends.Add(bound);
  ends.Add(high_);

  for (int i = 0; i + 1 < ends.Size(); ++i) {
    const double part = (ends[i + 1] - ends[i]) / (high_ - low_);
    DecomposePart(ends[i], ends[i + 1], std::max(1, static_cast<int>(std::ceil(cells * part - 1e-9))));
  }
}

void VekEngineX::DecomposePart(double low, double high, int cells) {
  VekMathBernstein form;
  if (high - low < high_ - low_ && f_.GetBernstein(VekMathInterval(low, high), form) && IsUsable(form)) {
    AddForm(form, low, high);
    return;
  }
  if (!native_) native_ = VekMathNativeOptions(f_);
  Sample first = Evaluate(low);
  for (int i = 1; i <= cells; ++i) {
    const double end = i == cells ? high : low + (high - low) * i / cells;
    const Sample middle = Evaluate(0.5 * (first.x + end)), last = Evaluate(end);
    Resolve(first, middle, last, 0);
    first = last;
  }
}

// Whether a denominator is so much smaller somewhere that bounds for all of the quotient tell nothing there.
static bool IsUneven(const VekMathBernstein& form) {
  constexpr double kMost = 100;
  if (form.IsPolynomial()) return false;
  const auto [least, most] = std::minmax_element(form.den, form.den + form.denDegree + 1);
  return std::max(std::fabs(*least), std::fabs(*most)) > kMost * std::min(std::fabs(*least), std::fabs(*most));
}

void VekEngineX::AddForm(const VekMathBernstein& form, double low, double high) {
  if (const double middle = std::midpoint(low, high); IsUneven(form) && low < middle && middle < high) {
    VekMathBernstein half = form;
    half.Restrict(0, 0.5);
    AddForm(half, low, middle);
    half = form;
    half.Restrict(0.5, 1);
    AddForm(half, middle, high);
    return;
  }
  double least, most;
  form.Hull(least, most);
  size_ = std::max({size_, std::fabs(least), std::fabs(most)});
  least_ = std::min(least_, least), most_ = std::max(most_, most);
  const int n = form.degree;
  double b[VekBernstein::kMostCoefficients];
  const auto add = [&](const double* target, int degree, double error, const VekMathBernstein* divisor) {
    if (!AddClear(target, degree, low, high, error, 2.0 * degree * degree * error, divisor))
      AddCut(target, degree, low, high, error, divisor);
  };
  if (!extrema_) return add(form.num, n, form.error, form.IsPolynomial() ? nullptr : &form);
  // By Markov's inequality the slope of an error that is itself smooth is at most 2 n^2 times the error.
  const double error = std::max(1, 2 * n * n) * (form.error + 0x1p-52 * size_);
  if (form.IsPolynomial()) {
    VekBernstein::Derivative(form.num, n, b);
    return add(b, std::max(n - 1, 0), error, nullptr);
  }
  // The derivative of n / d has the sign of n' d - n d'.
  double dn[VekBernstein::kMostCoefficients], dd[VekBernstein::kMostCoefficients], c[VekBernstein::kMostCoefficients];
  VekBernstein::Derivative(form.num, n, dn);
  VekBernstein::Derivative(form.den, n, dd);
  const int degree = n > 0 ? 2 * n - 1 : 0;
  VekBernstein::Product(dn, std::max(n - 1, 0), form.den, n, b);
  VekBernstein::Product(form.num, n, dd, std::max(n - 1, 0), c);
  for (int i = 0; i <= degree; ++i) b[i] -= c[i];
  add(b, degree, error, &form);
}

void VekEngineX::AddCut(const double* b, int n, double low, double high, double error,
                        const VekMathBernstein* divisor) {
  VekBernstein::Nodes nodes;
  Cut(b, n, error, divisor, nodes);
  AddPolynomial(b, n, low, high, error, divisor, nodes);
}

// The most frequent parts need no cuts: the target surely has no zero there, or one that it passes steeply.
bool VekEngineX::AddClear(const double* b, int n, double low, double high, double error, double slopeError,
                          const VekMathBernstein* divisor) {
  const int changes = VekBernstein::CountClearChanges(b, n, GetBand(error, divisor));
  if (changes < 0 || changes > 1) return false;
  double zero = NAN, slope = NAN;
  if (changes == 1) {
    double value, bend = 0.0;
    zero = VekBernstein::FindZero(b, n, 0.0, 1.0, kGuess);
    VekBernstein::EvalWithSlope(b, n, zero, value, slope);
    for (int k = 0; k + 2 <= n; ++k) bend = std::max(bend, std::fabs(b[k + 2] - 2.0 * b[k + 1] + b[k]));
    // The slope keeps its sign as far as the error reaches.
    const double doubt = 4.0 * slopeError * Steepness(std::min(zero, 1.0 - zero));
    if (!(slope * slope > std::fabs(slope) * doubt + 20.0 * error * n * (n - 1) * bend)) return false;
  }
  VekBernstein::Nodes nodes;
  nodes.Add({0.0, b[0], VekBernstein::Node::Border}), nodes.Add({1.0, b[n], VekBernstein::Node::Border});
  AddPolynomial(b, n, low, high, error, divisor, nodes, zero, slope);
  return true;
}

// By how much a polynomial must differ from zero to have the target's sign.
double VekEngineX::GetBand(double error, const VekMathBernstein* divisor) const {
  const double size = divisor ? VekBernstein::LargestOf(divisor->den, divisor->denDegree) : 1.0;
  return std::max(extrema_ ? 0.0 : accuracy_.Zero(size_), 10.0 * error) * (extrema_ ? size * size : size);
}

// Finds the nodes of a polynomial that approximates the target, as far as they may matter.
void VekEngineX::Cut(const double* b, int n, double error, const VekMathBernstein* divisor,
                     VekBernstein::Nodes& nodes) {
  const double band = GetBand(error, divisor);
  const double noise = std::max(8.0 * (n + 1) * 0x1p-53 * VekBernstein::LargestOf(b, n), divisor ? 0.0 : 0.01 * error);
  if (!VekBernstein::MonotonePieces(b, n, -band, band, noise, nodes)) isComplete_ = false;
}

void VekEngineX::AddPolynomial(const double* b, int n, double low, double high, double error,
                               const VekMathBernstein* divisor, const VekBernstein::Nodes& nodes, double zero,
                               double zeroSlope) {
  // From polynomial to target: derivatives are per unit of the variable; quotients are divided by their denominator, or
  // by its square.
  const double unit = extrema_ ? 1.0 / (high - low) : 1.0;
  const double largest = VekBernstein::LargestOf(b, n),
               divisorSize = divisor ? VekBernstein::LargestOf(divisor->den, divisor->denDegree) : 1.0;
  const auto target = [&](double s, double value) {
    if (!divisor) return value * unit;
    const double d = VekBernstein::Eval(divisor->den, divisor->denDegree, s);
    return value * unit / (extrema_ ? d * d : d);
  };
  targetSize_ = std::max(targetSize_, largest * unit / (extrema_ ? divisorSize * divisorSize : divisorSize));
  const double guessAccuracy = std::max(kGuess, 0.1 * error / std::max(largest, 1e-300));
  for (int i = 0; i < nodes.Size(); ++i) {
    const VekBernstein::Node& node = nodes[i];
    const double x = i == 0 ? low : i + 1 == nodes.Size() ? high : low + node.s * (high - low);
    double guess = NAN, slope = NAN;
    if (i + 1 < nodes.Size() && node.value * nodes[i + 1].value < 0.0) {
      double s = zero;
      if (s != s)
        s = VekBernstein::FindZero(b, n, node.s, nodes[i + 1].s, guessAccuracy, &slope);
      else
        slope = zeroSlope;
      guess = low + s * (high - low);
      slope = divisor ? NAN : slope * unit / (high - low);
    }
    AddNode({x, target(node.s, node.value), error * unit, error * unit, guess, slope,
             node.kind == VekBernstein::Node::Extremum, node.kind == VekBernstein::Node::Inflection, false});
  }
}

void VekEngineX::AddNode(const Node& node) {
  if (nodes_.Size() > 0) {
    Node& last = nodes_[nodes_.Size() - 1];
    if (extrema_ && last.x == node.x && last.value * node.value < 0.0 && std::fabs(last.value) > 10.0 * last.doubt &&
        std::fabs(node.value) > 10.0 * node.doubt) {  // a kink that is an extremum: the slope jumps across zero
      last.isRough = true, last.guess = last.slope = NAN;
      nodes_.Add(node);
      nodes_[nodes_.Size() - 1].x = std::nextafter(node.x, HUGE_VAL);
      return;
    }
    if (last.x >= node.x) {  // the common end of two parts
      if (node.error < last.error) last.value = node.value, last.error = node.error;
      last.doubt = std::max(last.doubt, node.doubt);
      last.guess = node.guess, last.slope = node.slope, last.isRough = node.isRough;
      last.isFlat = last.isFlat || node.isFlat;
      return;
    }
    // A cut that a monotone target passes through far from zero is not needed.
    if (nodes_.Size() > 1 && !last.isRough && !last.isExtremum) {
      const Node& before = nodes_[nodes_.Size() - 2];
      const double doubt = std::max({10.0 * last.error, extrema_ ? 0.0 : accuracy_.Zero(size_), 1e-12 * targetSize_});
      const bool passes = (before.value < last.value) == (last.value < node.value) && std::fabs(last.value) > doubt;
      if (passes && !before.isRough) {
        Node& kept = nodes_[nodes_.Size() - 2];
        if (kept.guess != kept.guess) kept.guess = last.guess, kept.slope = last.slope;
        nodes_[nodes_.Size() - 1] = node;
        return;
      }
    }
  }
  nodes_.Add(node);
}

VekEngineX::Sample VekEngineX::Evaluate(double x) {
  Sample sample{x, NAN, NAN};
  --budget_;
  if (native_ & VekEvalFirst)
    f_.Eval(x, VekEvalUpToFirst, &sample.value, &sample.slope, nullptr);
  else
    sample.value = f_.Eval(x);
  if (!VekMathUnits::IsDefined(sample.value, accuracy_.ValueUnit()) ||
      (native_ & VekEvalFirst && !std::isfinite(sample.slope))) {
    sample.value = sample.slope = NAN;
    return sample;
  }
  size_ = std::max(size_, std::fabs(sample.value));
  least_ = std::min(least_, sample.value), most_ = std::max(most_, sample.value);
  return sample;
}

namespace {

// The samples of a function on a cell.
struct CellSamples {
  int n;                                 // values at the Lobatto points
  double values[9], slopes[5];           // slopes by the cell; only with `hasSlopes`
  double quarters[2], quarterSlopes[2];  // fresh ones, to check the interpolation
  double least = HUGE_VAL, most = -HUGE_VAL;
  bool hasSlopes;
};

// A polynomial through the values, and how far it is from the fresh ones.
struct Interpolation {
  double b[10];
  double misfit = HUGE_VAL, slopeMisfit = 0.0;
  bool isGood = false, isNoise = false, isFlat = false;
};

// `size`: the largest value met so far; `stalled`: how often halving did not reduce the misfit.
Interpolation Interpolate(const CellSamples& cell, bool extrema, const VekEngineX::Accuracy& accuracy, double size,
                          int stalled) {
  Interpolation fit;
  const int degree = cell.hasSlopes ? 9 : 8;
  VekBernstein::Interpolate(cell.values, cell.hasSlopes ? cell.slopes : nullptr, cell.n, fit.b);
  double v[2], d[2];
  VekBernstein::EvalQuarters(fit.b, degree, v, d);
  const double misfit = std::max(std::fabs(v[0] - cell.quarters[0]), std::fabs(v[1] - cell.quarters[1]));
  if (misfit < HUGE_VAL) fit.misfit = misfit;
  if (cell.hasSlopes)
    fit.slopeMisfit = std::max(std::fabs(d[0] - cell.quarterSlopes[0]), std::fabs(d[1] - cell.quarterSlopes[1]));
  const double range = cell.most - cell.least, rounding = 1e-13 * size;
  fit.isGood = fit.misfit <= std::max({kGoodFit * range, rounding, extrema ? 0.0 : 0.1 * accuracy.Zero(size)});
  if (extrema) {
    if (!cell.hasSlopes) fit.slopeMisfit = 30.0 * fit.misfit;
    fit.isGood = fit.isGood && fit.slopeMisfit <= std::max(1e-3 * range, 100.0 * rounding);
  } else if (!fit.isGood && fit.misfit <= kFairFit * range) {
    const double low = *std::min_element(fit.b, fit.b + degree + 1),
                 high = *std::max_element(fit.b, fit.b + degree + 1);
    fit.isGood = low > kFarFactor * fit.misfit || high < -kFarFactor * fit.misfit;
  }
  fit.isNoise = fit.misfit <= kNoiseLike * size && stalled >= (fit.misfit <= 1e-3 * range ? 2 : 5);
  // Null values that no polynomial follows are the rounding of larger summands, which `size` does not show.
  const double null = std::min(accuracy.Zero(size), 1e-10 * accuracy.ValueUnit());
  fit.isNoise =
      fit.isNoise || (!extrema && fit.misfit > 0.01 * range && std::max(-cell.least, cell.most) + fit.misfit <= null);
  // Where the function is constant within the tolerance, halving would only follow its noise.
  fit.isFlat = extrema && range + fit.misfit <= accuracy.Spread(size);
  fit.isGood = fit.isGood || fit.isNoise || fit.isFlat;
  return fit;
}

}  // namespace

// One cell, from its ends and middle. `halvings` counts how deep it lies; the upper half of the word, how often halving
// did not reduce the misfit.
void VekEngineX::Resolve(const Sample& first, const Sample& middle, const Sample& last, int halvings) {
  struct Step {
    Sample first, middle, last;
    int depth, stalled;
    double misfit;
  };
  // The cells to come, nearest on top; each halving adds one.
  VekMathSmallArray<Step, kMaxHalvings + 2> steps;
  steps.Add({first, middle, last, halvings, 0, HUGE_VAL});
  while (steps.Size() > 0) {
    VekMathInterruption::Check();
    const Step step = steps[steps.Size() - 1];
    steps.Resize(steps.Size() - 1);
    const double a = step.first.x, length = step.last.x - a;
    const bool hermite = native_ & VekEvalFirst;
    const int n = hermite ? 5 : 9;
    Sample samples[11];  // in order, the two fresh ones included
    const int quarter = hermite ? 2 : 3;
    samples[0] = step.first, samples[n + 1] = step.last, samples[(n + 1) / 2] = step.middle;
    samples[quarter] = Evaluate(a + 0.25 * length), samples[n + 1 - quarter] = Evaluate(a + 0.75 * length);
    CellSamples cell;
    cell.n = n, cell.hasSlopes = hermite;
    bool defined = true, anyDefined = false;
    for (int i = 0, at = 0; i < n; ++i, ++at) {
      if (at == quarter || at == n + 1 - quarter) ++at;
      if (i > 0 && i < n - 1 && 2 * i != n - 1) samples[at] = Evaluate(a + length * VekBernstein::LobattoPoint(n, i));
      const double value = cell.values[i] = samples[at].value;
      if (hermite) cell.slopes[i] = samples[at].slope * length;
      defined = defined && value == value;
      anyDefined = anyDefined || value == value;
      cell.least = std::min(cell.least, value), cell.most = std::max(cell.most, value);
    }

    Interpolation fit;
    if (defined) {
      const Sample quarters[] = {samples[quarter], samples[n + 1 - quarter]};
      for (const int i : {0, 1}) {
        cell.quarters[i] = quarters[i].value;
        if (hermite) cell.quarterSlopes[i] = quarters[i].slope * length;
      }
      fit = Interpolate(cell, extrema_, accuracy_, size_, step.stalled);
    }
    if (fit.isGood) {
      double* const b = fit.b;
      double error = kErrorFactor * fit.misfit + 1e-15 * size_;
      int n = hermite ? 9 : 8;
      if (extrema_) {
        VekBernstein::Derivative(b, n--, b);
        error = kErrorFactor * fit.slopeMisfit + 1e-14 * size_;
      }
      const double slopeError =
          hermite && !extrema_ ? kErrorFactor * fit.slopeMisfit + 1e-14 * size_ : kSlopeError * error;
      const bool isSure = fit.misfit <= 4e-15 * size_ || fit.isNoise || fit.isFlat || step.depth >= kMaxHalvings;
      const bool isClear = !isSure && AddClear(b, n, a, step.last.x, error, slopeError, nullptr);
      if (isClear || isSure || !IsAmbiguous(b, n, error, slopeError, hermite && !extrema_ ? 0 : 3)) {
        if (!isClear) AddCut(b, n, a, step.last.x, error, nullptr);
        if (!extrema_) nodes_[nodes_.Size() - 1].value = step.last.value, nodes_[nodes_.Size() - 1].error = 0.0;
        continue;
      }
    }
    const bool deep = step.depth >= kMaxHalvings || length <= 64.0 * accuracy_.Root();
    if (deep || !anyDefined || budget_ < 0) {
      if (budget_ < 0 && !deep) isComplete_ = false;
      ++kinks_;
      AddRough(samples, n + 2);
      continue;
    }
    const int stalled = fit.misfit > 0.3 * step.misfit ? step.stalled + 1 : 0;
    steps.Add({step.middle, samples[n + 1 - quarter], step.last, step.depth + 1, stalled, fit.misfit});
    steps.Add({step.first, samples[quarter], step.middle, step.depth + 1, stalled, fit.misfit});
  }
}

void VekEngineX::AddRough(const Sample* samples, int n) {
  for (int i = 0; i < n; ++i) {
    double value = samples[i].value;
    if (extrema_) {
      value = samples[i].slope;
      if (!(native_ & VekEvalFirst) && i + 1 < n)  // the slope of the chord that begins here
        value = (samples[i + 1].value - samples[i].value) / (samples[i + 1].x - samples[i].x);
      if (!(native_ & VekEvalFirst) && i + 1 == n)
        value = (samples[i].value - samples[i - 1].value) / (samples[i].x - samples[i - 1].x);
      if (value == value) targetSize_ = std::max(targetSize_, std::fabs(value));
    }
    AddNode({samples[i].x, value, 0.0, 0.0, NAN, NAN, false, false, i + 1 < n});
  }
}
