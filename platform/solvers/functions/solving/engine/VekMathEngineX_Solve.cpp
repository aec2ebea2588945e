#include <algorithm>
#include <cmath>

#include "VekMathAttrList.h"
#include "VekMathAttrString.h"
#include "VekMathEngineX.h"
#include "VekMathFunctionX.h"
#include "VekMathInterval.h"
#include "VekMathPolish.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSolverTrace.h"
#include "VekMathUnits.h"
#include "VekTrace.h"

VekMathDiagnostic VekEngineX::Solve(const VekMathFunctionX& f, const VekMathInterval& domain,
                                    VekMathSetOfPointsND& roots, const VekMathAttrList* attributes) {
  roots.Reset();
  double low, high;
  if (roots.GetDimension() != 1 || !GetDomain(domain, low, high)) return VekMathInvalidDomain;

  VekEngineX engine(f, low, high, attributes, false);
  if (high - low <= engine.accuracy_.Root()) {  // one point
    const double value = f.Eval(low);
    if (!VekMathUnits::IsDefined(value, engine.accuracy_.ValueUnit())) return VekMathNoConvergence;
    if (std::fabs(value) <= engine.accuracy_.Zero(std::fabs(value))) roots.AddPoint(&low);
    return VekMathOK;
  }
  engine.FindForm();
  if (engine.IsNull()) return VekMathNullFunction;
  engine.Decompose();
  engine.ForgetPoles();
  if (!(engine.most_ >= engine.least_)) return VekMathNoConvergence;  // no value anywhere
  if (engine.nodes_.Size() == 2 && !engine.nodes_[0].isRough) {  // monotone, or far from zero: the most frequent end
    const Node &a = engine.nodes_[0], &b = engine.nodes_[1];
    const double doubt = std::max({engine.accuracy_.Zero(engine.size_), 1e-8 * engine.size_, 10.0 * a.error});
    if (a.value * b.value > 0.0 && std::min(std::fabs(a.value), std::fabs(b.value)) > doubt) return VekMathOK;
  }
  engine.SettleNodes();
  const VekMathDiagnostic diagnostic = engine.ReadRoots(roots);
  if (diagnostic == VekMathOK) engine.ProveNoMore(roots);
  if (diagnostic != VekMathOK || engine.isComplete_) return diagnostic;
  VekMathSolverTrace().Write("The search for the roots of a function ended before its time: roots may be missing\n");
  return VekMathMaxIteration;
}

constexpr double kGolden = 0.6180339887498949;  // no period of a function meets all its multiples

// Whether the function is nothing but rounding errors, whose many changes of sign are costly and mean nothing. Any
// other function shows that at its first value.
bool VekEngineX::IsNull() const {
  constexpr int kValues = 64;
  const double zero = accuracy_.Zero(0.0);
  if (hasForm_ && std::fabs(form_.Eval(0.0)) > zero + form_.error) return false;
  for (int i = 0; i < kValues; ++i) {
    const double s = i * kGolden - std::floor(i * kGolden);
    if (!(std::fabs(f_.Eval(low_ + s * (high_ - low_))) <= zero)) return false;
  }
  return true;
}

// Values beside a pole must not be used to estimate rounding elsewhere.
void VekEngineX::ForgetPoles() {
  if (hasForm_) return;
  constexpr int kValues = 16;
  constexpr double kSteepest = 1e9;  // nothing else grows so much beside all the places
  double most = 0;
  for (int i = 1; i <= kValues; ++i) {
    const double s = i * kGolden - std::floor(i * kGolden), value = std::fabs(f_.Eval(low_ + s * (high_ - low_)));
    if (!(kSteepest * value < size_)) return;
    most = std::max(most, value);
  }
  if (most > 0) size_ = most;
}

VekMathDiagnostic VekEngineX::ReadRoots(VekMathSetOfPointsND& roots) const {
  const double zero = accuracy_.Zero(size_);
  const int n = nodes_.Size();
  bool isNull = true;
  for (const Node& node : nodes_) isNull = isNull && std::fabs(node.value) <= zero;
  if (isNull) return VekMathNullFunction;

  for (int i = 0; i < n; ++i) {
    const double size = std::fabs(nodes_[i].value);
    if (size <= zero) {
      int last = i;
      while (last + 1 < n && std::fabs(nodes_[last + 1].value) <= zero) ++last;
      double from, to;
      if ((i == 0 || std::fabs(nodes_[i - 1].value) > zero) && FindNullStretch(i, last, from, to)) {
        // A change of sign on the way into the stretch, or out of it, is the stretch's end.
        for (int k = roots.GetNumberOfPoints() - 1; k >= 0 && roots[k][0] > from; --k) roots.RemovePoint(k);
        AddRoot(from, roots);
        AddRoot(to, roots);
        i = last;
        continue;
      }
    }
    const int sign = Sign(i);
    if (sign == 0) {  // as null as rounding allows, perhaps over several nodes: one root
      int last = i;
      while (last + 1 < n && Sign(last + 1) == 0) ++last;
      int best = last == i ? i : -1;
      for (int k = i; k <= last && best < 0; ++k)
        if (nodes_[k].isFlat || (nodes_[k].isExtremum && i > 0 && last + 1 < n)) best = k;
      double x = best >= 0       ? nodes_[best].x
                 : i == 0        ? low_
                 : last + 1 == n ? high_
                                 : 0.5 * (nodes_[i].x + nodes_[last].x);
      if (i > 0 && last + 1 < n && Sign(i - 1) * Sign(last + 1) == -1 && (!nodes_[i].isFlat || IsSteep(i)))
        if (const double polished = PolishRoot(i - 1, last + 1, x); polished == polished) x = polished;
      AddRoot(x, roots);
      i = last;
      continue;
    }
    if (size <= zero && i > 0 && i + 1 < n && Sign(i - 1) == sign && Sign(i + 1) == sign &&
        size <= std::fabs(nodes_[i - 1].value) && size <= std::fabs(nodes_[i + 1].value))
      AddRoot(nodes_[i].x, roots);  // touching
    if (i + 1 < n && sign * Sign(i + 1) == -1) {
      const double x = PolishRoot(i, i + 1, nodes_[i].guess);
      if (x == x && (!nodes_[i].isRough || IsCrossing(x, i))) AddRoot(x, roots);
    }
  }
  AddEndRoots(roots);
  return VekMathOK;
}

void VekEngineX::AddRoot(double x, VekMathSetOfPointsND& roots) const {
  const double accuracy = accuracy_.Root();
  x = x <= low_ + accuracy ? low_ : x >= high_ - accuracy ? high_ : x;
  const int n = roots.GetNumberOfPoints();
  if (n > 0 && x - roots[n - 1][0] <= 2.0 * accuracy) return;
  roots.AddPoint(&x);
}

// Roots that lie outside by no more than their accuracy, and ends that the caller counts as roots.
void VekEngineX::AddEndRoots(VekMathSetOfPointsND& roots) const {
  const double zero = accuracy_.Zero(size_);
  const bool checks = attributes_ && attributes_->IsOn("CheckExtremities");
  for (const bool atLow : {true, false}) {
    const double x = atLow ? low_ : high_, size = std::fabs(nodes_[atLow ? 0 : nodes_.Size() - 1].value);
    const int n = roots.GetNumberOfPoints();
    if (n > 0 && roots[atLow ? 0 : n - 1][0] == x) continue;
    bool isRoot = checks && size <= zero;
    if (!isRoot && size <= 1e-8 * size_) {  // else a slope beyond any use would be needed
      double value, slope;
      EvalTarget(x, value, slope);
      const double step = 1e-6 * (high_ - low_) * (atLow ? 1.0 : -1.0);
      if (slope != slope) slope = (f_.Eval(x + step) - value) / step;
      isRoot = std::fabs(value) <= accuracy_.Root() * std::fabs(slope);
    }
    if (!isRoot) continue;
    // A multiple root at the end may have been found beside it, as far as rounding blurs it.
    const int nearest = atLow ? 0 : n - 1;
    if (n > 0 && std::fabs(f_.Eval(0.5 * (x + roots[nearest][0]))) <= noise_)
      roots.ReplacePoint(nearest, &x);
    else
      roots.InsertPoint(&x, atLow ? 0 : n);
  }
}

// Whether the target passes node i, an inflection, like a line: at a multiple root its slope vanishes.
bool VekEngineX::IsSteep(int i) const {
  const Node &a = nodes_[i - 1], &b = nodes_[i + 1];
  const double x = nodes_[i].x, reach = 0.1 * std::min(x - a.x, b.x - x);
  double before, after, slope;
  EvalTarget(x - reach, before, slope);
  EvalTarget(x + reach, after, slope);
  return std::fabs(after - before) > 0.05 * std::min(std::fabs(a.value), std::fabs(b.value));
}

double VekEngineX::PolishRoot(int i, int j, double guess) const {
  if (!MayPolish()) return NAN;
  const Node &a = nodes_[i], &b = nodes_[j];
  const double chord = (b.value - a.value) / (b.x - a.x);
  const bool isKnown = j == i + 1 && guess == a.guess && a.slope * chord > 0.0;
  if (guess != guess) {
    // From an extremum the target leaves along a parabola.
    const double share = a.value / (a.value - b.value);
    guess = a.x + (b.x - a.x) * (a.isExtremum ? std::sqrt(share) : b.isExtremum ? 1.0 - std::sqrt(1.0 - share) : share);
  }
  // Without derivatives the first step needs a slope: the polynomial's, else that of the chord to the nearer node, by
  // far the better one.
  const Node& near = guess - a.x < b.x - guess ? a : b;
  const double slope = isKnown ? a.slope : guess != near.x ? -near.value / (guess - near.x) : chord;
  const auto target = [this](double x, double& value, double& slopeThere) { EvalTarget(x, value, slopeThere); };
  bool isSmooth = true;
  for (int k = i; k < j; ++k) isSmooth = isSmooth && !nodes_[k].isRough;
  return VekPolishZero(target, a.x, a.value, b.x, b.value, guess, slope, accuracy_.Root(), 4.0 * 0x1p-53 * targetSize_,
                       isSmooth);
}

// After a jump or a pole the target is not small where its sign changes.
bool VekEngineX::IsCrossing(double x, int i) const {
  double value, slope;
  EvalTarget(x, value, slope);
  const double size = std::fabs(value), before = std::min(std::fabs(nodes_[i].value), std::fabs(nodes_[i + 1].value));
  if (size <= (extrema_ ? noise_ : accuracy_.Zero(size_))) return true;
  if (slope != slope) {
    const double step = 1e-3 * (nodes_[i + 1].x - nodes_[i].x);
    double other, unused;
    EvalTarget(x + step, other, unused);
    slope = (other - value) / step;
  }
  return size <= 8.0 * accuracy_.Root() * std::fabs(slope) && size <= 0.1 * before;
}

// Whether the nodes first to last, all within the zero tolerance, lie on a stretch that is longer than a sampling cell
// and flat: neither a crossing nor a touching parabola varies by less than an eighth of the tolerance over its middle
// half.
bool VekEngineX::FindNullStretch(int first, int last, double& from, double& to) const {
  const double zero = accuracy_.Zero(size_), cell = (high_ - low_) / std::max(samples_ - 1, 1);
  const int n = nodes_.Size();
  const double before = first > 0 ? nodes_[first - 1].x : low_, after = last + 1 < n ? nodes_[last + 1].x : high_;
  from = nodes_[first].x, to = nodes_[last].x;
  if (after - before <= cell) return false;
  if (to - from <= cell) {  // it must reach out by half of what is missing, on one side at least
    const double reach = 0.5 * (cell - (to - from));
    const bool left = from - reach >= low_ && std::fabs(f_.Eval(from - reach)) <= zero;
    if (!left && !(to + reach <= high_ && std::fabs(f_.Eval(to + reach)) <= zero)) return false;
  }
  if (first > 0) from = FindLevel(from, before, zero);
  if (last + 1 < n) to = FindLevel(to, after, zero);
  if (!(to - from > cell)) return false;

  double least = HUGE_VAL, most = -HUGE_VAL;
  const auto count = [&](double value) { least = std::min(least, value), most = std::max(most, value); };
  for (int k = 2; k <= 6; ++k) count(f_.Eval(from + (to - from) * k / 8.0));
  for (int k = first; k <= last; ++k)
    if (std::fabs(nodes_[k].x - 0.5 * (from + to)) <= 0.25 * (to - from)) count(nodes_[k].value);
  return most - least < 0.125 * zero;
}

// Where |f| passes the level between a point inside it and one outside.
double VekEngineX::FindLevel(double inside, double outside, double level) const {
  const double sign = f_.Eval(outside) < 0.0 ? -1.0 : 1.0;
  const auto above = [&](double x, double& value, double& slope) {
    EvalTarget(x, value, slope);
    value = sign * value - level, slope *= sign;
  };
  const bool rises = inside < outside;
  const double x = VekPolishZero(above, std::min(inside, outside), rises ? -1.0 : 1.0, std::max(inside, outside),
                                 rises ? 1.0 : -1.0, 0.5 * (inside + outside), NAN, accuracy_.Root(), 0.0);
  return x == x ? x : inside;
}

// Where the function gives enclosures, every part of the interval must be excluded by them, or hold a known root. What
// cannot be, within a few boxes, is searched once more from more samples.
void VekEngineX::ProveNoMore(VekMathSetOfPointsND& roots) const {
  constexpr int kBoxes = 64, kBits = VekEvalRange | VekEvalFirstRange;
  if (hasForm_ || (native_ & kBits) != kBits || (attributes_ && attributes_->IsOn("DiscretizationMethod"))) return;
  const double small = 1e-3 * (high_ - low_), same = 1e-9 * (high_ - low_) + 4.0 * accuracy_.Root();
  struct Box {
    double from, to;
  };
  VekMathSmallArray<Box, 64> boxes;
  VekMathSetOfPointsND more(1);
  boxes.Add({low_, high_});
  for (int done = 0; boxes.Size() > 0; ++done) {
    const Box box = boxes[boxes.Size() - 1];
    boxes.Resize(boxes.Size() - 1);
    const VekMathInterval part(box.from, box.to);
    const bool isKnown = std::any_of(roots.GetData(), roots.GetData() + roots.GetNumberOfPoints(),
                                     [&](double root) { return part.Contains(root, same); });
    if (isKnown && box.to - box.from <= small) continue;
    VekMathInterval image, slope;
    f_.Eval(part, kBits, &image, &slope, nullptr);
    if (!image.Contains(0.0)) continue;
    const double middle = part.Middle();
    if (!(slope * (part - middle) + f_.Eval(middle)).Contains(0.0)) continue;
    if (!slope.Contains(0.0)) {  // one root at most, and its signs show it
      if (isKnown || f_.Eval(box.from) * f_.Eval(box.to) > 0.0) continue;
    }
    if (done < kBoxes) {
      boxes.Add({middle, box.to}), boxes.Add({box.from, middle});
      continue;
    }
    VekMathAttrString samples("DiscretizationMethod");
    VekMathAttrList attributes = attributes_ ? *attributes_ : VekMathAttrList();
    attributes.AddAttribute(samples);
    Solve(f_, part, more, &attributes);
    for (int i = 0; i < more.GetNumberOfPoints(); ++i) roots.AddNewPoint(more[i], same);
    if (done > 2 * kBoxes) break;
  }
  roots.Sort(0);
}
