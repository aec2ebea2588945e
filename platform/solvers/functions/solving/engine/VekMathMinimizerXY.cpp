/*
 * Finds the minima of a function over a rectangle, or its maxima by working on the function times
 * `sign`. Minimize tries the strongest method first: a Bernstein form, then interpolation by
 * parts, then a grid of samples, to which a division of rectangles is added on request. The
 * searches hand candidates to one Selection, which as a rule descends from them, drops those
 * beyond the limit and merges repeated ones; its bound in turn lets searches skip hopeless
 * regions. Values inside Selection carry the sign, whereas `least` and `most` in Minimize are
 * plain function values. Deliver comes last, when the candidates are complete.
 */
#include "VekMathMinimizerXY.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekHoldsBetween.h"
#include "VekMathAttrList.h"
#include "VekMathAttrPointerValue.h"
#include "VekMathBernsteinXY.h"
#include "VekMathDescentXY.h"
#include "VekMathFunctionXY.h"
#include "VekMathInterruption.h"
#include "VekMathInterval2D.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathUnits.h"
#include "VekTolerance.h"

namespace {

constexpr double kSame = 1e-8;  // in parts of the box: two descents that end so near reached one minimum
constexpr double kNear = 1e-3;  // nearer ones are looked at twice

}  // namespace

VekMinimizerXY::Selection::Selection(const VekMathFunctionXY& f, const double low[2], const double high[2],
                                     const VekMathAttrList* attributes, double sign)
    : f_(f),
      valueUnit_(VekMathUnits::Of(f, attributes).value),
      sign_(sign),
      limit_(HUGE_VAL),
      least_(HUGE_VAL),
      special_(nullptr) {
  std::copy_n(low, 2, low_), std::copy_n(high, 2, high_);
  const bool has = attributes && attributes->GetSize() > 0;
  const double limit = has ? attributes->GetDouble("LimitValue", NAN) : NAN;
  // False for NaN, the mark of a missing limit, which leaves limit_ infinite. With sign -1 a limit
  // of 5 becomes -5: a maximum of 6 counts as -6 and passes, one of 4 counts as -4 and is dropped.
  if (limit == limit) limit_ = sign * limit;
  const bool isDirect = has && attributes->IsOn("DirectMethod");
  best_ = has && (attributes->IsOn("AbsoluteExtremum") || attributes->IsOn("GridGlobalOptimum") ||
                  (isDirect && !attributes->IsOn("AllExtrema")));
  interior_ = has && attributes->IsOn("InteriorExtremum");
  valuesOnly_ = isDirect;
  if (has)
    if (const auto* special = attributes->GetAttribute<VekMathAttrPointerValue>("SpecialPoints"))
      special_ = static_cast<VekMathSetOfPointsND*>(special->GetValue());
}

// When only the best is wanted, the bound sinks with the minima found, so searches that meet low
// values early skip more. Otherwise it stays at the limit.
double VekMinimizerXY::Selection::GetBound() const { return best_ ? std::min(limit_, least_) : limit_; }

void VekMinimizerXY::Selection::Add(double x, double y) {
  VekMathInterruption::Check();
  double point[2] = {x, y};
  // The descent moves `point` in place. A result that used up its steps is still kept, since the
  // place it reached may be useful; other failures drop the candidate.
  VekFunctionDescentXY descent(f_, low_, high_, valueUnit_, sign_, valuesOnly_);
  const VekMathDiagnostic diagnostic = descent.Run(point);
  if (diagnostic == VekMathOK || diagnostic == VekMathMaxIteration)
    AddReached(point[0], point[1], descent.GetValue(), descent.GetGradient(), descent.GetHessian());
}

void VekMinimizerXY::Selection::AddReached(double x, double y, double value, const double gradient[2],
                                           const double hessian[3]) {
  // `value` already carries the sign, like those in points_.
  if (!Respects(value)) return;
  const double point[2] = {x, y}, size = std::max(std::fabs(hessian[0]), std::fabs(hessian[2]));
  bool isStationary = true;
  for (int i = 0; i < 2; ++i) {
    const bool isBorder = high_[i] > low_[i] && (point[i] == low_[i] || point[i] == high_[i]);
    // Slope over curvature is roughly the distance to where the slope vanishes. A border point
    // whose slope is within that reach, or within rounding of the value, still counts as
    // stationary; a steeper one is a minimum only because the box ends there.
    if (isBorder && std::fabs(gradient[i]) > std::max(kVekMathEndReach * size, 0x1p-46 * std::fabs(value)))
      isStationary = false;
  }
  // With interior minima asked for, those that the border alone makes go to the special points if
  // the caller gave a set, and are lost otherwise.
  if (interior_ && !isStationary) {
    if (special_) special_->AddNewPoint(point, kSame * std::max(high_[0] - low_[0], high_[1] - low_[1]));
    return;
  }
  for (Point& known : points_)
    if (IsSameMinimum(known, {x, y, value})) {
      // A repeated minimum takes over only if it is lower by more than rounding, so that the
      // stored place does not wander between equal descents.
      if (value < known.value - noise_) known = {x, y, value};
      return;
    }
  points_.Add({x, y, value});
  least_ = std::min(least_, value);
}

// Nearness alone decides here: within a thousandth of both sides of a known point the new one is
// ignored, whatever its value.
void VekMinimizerXY::Selection::AddAsIs(double x, double y) {
  const Point point{x, y, sign_ * f_.Eval(x, y)};
  if (!Respects(point.value)) return;
  for (const Point& known : points_)
    if (std::fabs(known.x - x) <= kNear * (high_[0] - low_[0]) &&
        std::fabs(known.y - y) <= kNear * (high_[1] - low_[1]))
      return;
  points_.Add(point);
  least_ = std::min(least_, point.value);
}

// Two descents reached one minimum when they ended at one place; at a flat one they may stop apart, but then nothing
// rises between.
bool VekMinimizerXY::Selection::IsSameMinimum(const Point& a, const Point& b) const {
  // The tiny floor turns 0 / 0 into 0 for a side without width.
  const double dx = std::fabs(a.x - b.x) / std::max(high_[0] - low_[0], 1e-300);
  const double dy = std::fabs(a.y - b.y) / std::max(high_[1] - low_[1], 1e-300), apart = std::max(dx, dy);
  // On a side of 10, ends within 1e-7 are one minimum and ends more than 0.01 apart are two.
  // Between these, the function is followed along the straight line: a rise above the higher end,
  // beyond noise, separates them.
  if (apart <= kSame) return true;
  if (apart > kNear) return false;
  const double higher = std::max(a.value, b.value), most = higher + noise_ + 0x1p-50 * std::fabs(higher);
  return VekHoldsBetween(
      [&](double share) { return sign_ * f_.Eval(std::lerp(a.x, b.x, share), std::lerp(a.y, b.y, share)) <= most; });
}

void VekMinimizerXY::Selection::Deliver(VekMathSetOfPointsND& minima) {
  // Place breaks ties of value, so the order does not depend on which search found a point first.
  std::sort(points_.begin(), points_.end(), [](const Point& a, const Point& b) {
    return a.value != b.value ? a.value < b.value : a.x != b.x ? a.x < b.x : a.y < b.y;
  });
  if (best_ && points_.Size() > 1) {
    // Values that differ by rounding only are equal: the lowest parameters count.
    Point best = points_[0];
    // Values of 1 and 1 + 1e-15 count as equal here, as the margin is about 3.6e-15, and the one
    // with the lower x is chosen.
    const double noise = 0x1p-48 * std::fabs(best.value);
    for (const Point& p : points_)
      if (p.value <= best.value + noise && (p.x < best.x || (p.x == best.x && p.y < best.y))) best = p;
    points_[0] = best;
  }
  for (int i = 0; i < points_.Size() && !(best_ && i > 0); ++i) {
    const double point[2] = {points_[i].x, points_[i].y};
    minima.AddPoint(point);
  }
}

VekMathDiagnostic VekMinimizerXY::Minimize(const VekMathFunctionXY& f, const VekMathInterval2D& box,
                                           VekMathSetOfPointsND& minima, const VekMathAttrList* attributes,
                                           double sign) {
  minima.Reset();
  if (minima.GetDimension() != 2) return VekMathInvalidDomain;
  double low[2] = {box.GetX().GetMin(), box.GetY().GetMin()}, high[2] = {box.GetX().GetMax(), box.GetY().GetMax()};
  for (int i = 0; i < 2; ++i) {
    if (low[i] > high[i]) std::swap(low[i], high[i]);
    // The searches spread samples by parts of the sides, which needs finite ends.
    if (!std::isfinite(low[i]) || !std::isfinite(high[i])) return VekMathInvalidDomain;
  }
  Selection selection(f, low, high, attributes, sign);
  const double asked = attributes ? std::fabs(attributes->GetDouble("TolForCst", 0.0)) : 0.0;
  // The tolerance asked for, or else a tiny part of the value unit, but not less than rounding at
  // the size of the values: around 1000, with a unit of 1, differences up to 1e-9 count as
  // constant.
  const auto isConstant = [&](double least, double most) {
    return most - least <= std::max(asked > 0.0 ? asked : 1e-12 * selection.GetValueUnit(),
                                    1e-12 * std::max(std::fabs(least), std::fabs(most)));
  };

  double least = HUGE_VAL, most = -HUGE_VAL;
  const bool isDirect = attributes && attributes->IsOn("DirectMethod");
  VekMathBernsteinXY form;
  // The form is used only if its error is small beside the spread of the values; otherwise its own
  // ripples could pass for minima.
  bool hasForm = !isDirect && f.GetBernstein(box, form) && form.IsPolynomial() && form.Hull(least, most) &&
                 form.error <= 1e-6 * (most - least) + 1e-9 * std::max(std::fabs(least), std::fabs(most));
  if (hasForm && !isConstant(least, most)) {
    // The coefficients enclose the values. If even the lowest signed one is beyond the limit, the
    // empty set is the answer.
    if (!selection.Respects(sign > 0.0 ? least : -most)) return VekMathOK;
    SearchForm(form, low, high, sign, attributes && attributes->IsOn("Relentlessly"), selection);
  } else {
    // The hull may have filled these with bounds from coefficients; from here on they must hold
    // sampled values.
    least = HUGE_VAL, most = -HUGE_VAL;
    // When a fine grid is requested, it is divided into parts.
    const int asked = attributes ? std::max(attributes->GetInteger("SamplingPointsX", 0),
                                            attributes->GetInteger("SamplingPointsY", 0))
                                 : 0;
    const bool isArea = low[0] < high[0] && low[1] < high[1];
    // A request for 25 samples forces one halving and allows three; one for 50 forces two and
    // allows four.
    const int forced = asked > 40 ? 2 : asked > 20 ? 1 : 0;
    const int usual = 2 + forced;
    bool isDone = !isDirect && isArea &&
                  SearchInterpolation(f, low, high, sign, asked > 7 ? 10 : 7, usual, forced, selection, least, most);
    // The first attempt may have left candidates behind. They stay, and Selection merges those
    // that are found again.
    if (!isDone && !isDirect && isArea) {  // many waves, or kinks
      int smoothest, roughest;
      FindHalvings(f, low, high, selection, smoothest, roughest);
      // Worth a second attempt only if some place needs more halvings than were allowed. Two more
      // are granted, as a few places cannot show the roughest spot.
      if (roughest > usual && roughest <= kMostHalvings)
        isDone = SearchInterpolation(f, low, high, sign, 10, roughest + 2, forced, selection, least, most);
      // Not even the smoothest place could be followed, so the grid below may miss minima and the
      // result says so.
      if (smoothest > kMostHalvings) selection.SetIncomplete();
    }
    // Also the way for a box without area and for the direct method.
    if (!isDone) SearchGrid(f, low, high, attributes, sign, selection, least, most);
    // Fails when no sample had a defined value: least is then still above most.
    if (!(least <= most)) return VekMathNoConvergence;
    if (isConstant(least, most)) {
      // One corner stands for the whole box; candidates gathered so far are not delivered.
      if (selection.Respects(sign * f.Eval(low[0], low[1]))) minima.AddPoint(low);
      return VekMathConstantFunction;
    }
    if (isDirect && selection.WantsBest()) SearchDirectly(f, low, high, sign, selection);
  }
  selection.Deliver(minima);
  return selection.IsComplete() ? VekMathOK : VekMathMaxIteration;
}

void VekMinimizerXY::SearchGrid(const VekMathFunctionXY& f, const double low[2], const double high[2],
                                const VekMathAttrList* attributes, double sign, Selection& selection, double& least,
                                double& most) {
  const bool isDirect = attributes && attributes->IsOn("DirectMethod");
  int counts[2] = {10, 10};
  if (attributes) {
    counts[0] = std::clamp(attributes->GetInteger("SamplingPointsX", counts[0]), 3, 1000);
    counts[1] = std::clamp(attributes->GetInteger("SamplingPointsY", counts[1]), 3, 1000);
    if (attributes->IsOn("Relentlessly")) counts[0] *= 2, counts[1] *= 2;
  }
  if (isDirect && !selection.WantsBest()) counts[0] = std::max(counts[0], 21), counts[1] = std::max(counts[1], 21);
  // A side without width gets one sample, and the lambdas x and y below then avoid dividing by 0.
  const int nx = high[0] > low[0] ? counts[0] : 1, ny = high[1] > low[1] ? counts[1] : 1;
  const int size = nx * ny;
  const bool hasGradient = !isDirect && VekMathNativeOptions(f) & 2;
  std::vector<double> values(size), gx(hasGradient ? size : 0), gy(hasGradient ? size : 0);
  const int numbers[2] = {nx, ny};
  f.EvalGrid(VekMathInterval2D(VekMathInterval(low[0], high[0]), VekMathInterval(low[1], high[1])), numbers,
             hasGradient ? 3 : 1, values.data(), gx.data(), gy.data(), nullptr, nullptr, nullptr);
  // The order matters: least and most take the plain value before the sign is applied, and
  // undefined samples stay out of both.
  for (double& value : values) {
    if (!selection.IsDefined(value)) {
      value = HUGE_VAL;  // undefined there: never a minimum
      continue;
    }
    least = std::min(least, value), most = std::max(most, value);
    value *= sign;
  }
  const auto x = [&](double i) { return nx > 1 ? low[0] + (high[0] - low[0]) * i / (nx - 1) : low[0]; };
  const auto y = [&](double j) { return ny > 1 ? low[1] + (high[1] - low[1]) * j / (ny - 1) : low[1]; };

  std::vector<std::pair<double, int>> starts;  // by value, the most promising first
  for (int i = 0; i < nx; ++i)
    for (int j = 0; j < ny; ++j) {
      const double value = values[i * ny + j];
      // Compared with up to eight neighbours, fewer at the border. Equality is allowed, so a
      // minimum shared by two samples is not lost.
      bool isLeast = value < HUGE_VAL;
      for (int a = std::max(i - 1, 0); a <= std::min(i + 1, nx - 1) && isLeast; ++a)
        for (int b = std::max(j - 1, 0); b <= std::min(j + 1, ny - 1); ++b)
          isLeast = isLeast && value <= values[a * ny + b];
      if (isLeast) starts.emplace_back(value, i * ny + j);
    }
  std::sort(starts.begin(), starts.end());
  // A valley that is flat gives a start at each of its samples: a few of them do.
  const size_t enough = 64;
  // An index holds both places: with ny = 10, index 37 means i = 3, j = 7.
  for (size_t k = 0; k < std::min(starts.size(), enough); ++k)
    selection.Add(x(starts[k].second / ny), y(starts[k].second % ny));
  // The best alone needs no further cells, and without gradients there is nothing to read them
  // from.
  if (!hasGradient || selection.WantsBest()) return;
  // Cells that all four gradients at the corners lead into hold a minimum even where no sample shows it.
  int cells = 0;
  for (int i = 0; i + 1 < nx; ++i)
    for (int j = 0; j + 1 < ny; ++j) {
      const int k = i * ny + j;
      const auto falls = [&](const std::vector<double>& g, int at) { return sign * g[at] < 0.0; };
      // In x the function must fall at the two left corners and not at the two right ones;
      // likewise in y from lower to upper. The count stands last, so only matching cells use up
      // the 64.
      if (falls(gx, k) && falls(gx, k + 1) && !falls(gx, k + ny) && !falls(gx, k + ny + 1) && falls(gy, k) &&
          falls(gy, k + ny) && !falls(gy, k + 1) && !falls(gy, k + ny + 1) && ++cells <= 64)
        selection.Add(x(i + 0.5), y(j + 0.5));
    }
}

// Division of rectangles: of those with equal size the best is divided, for every size that may still hold the minimum.
void VekMinimizerXY::SearchDirectly(const VekMathFunctionXY& f, const double low[2], const double high[2], double sign,
                                    Selection& selection) {
  struct Rectangle {
    double x, y, value;
    int dx, dy;  // sides are 3^-dx, 3^-dy of the box
    // The number of divisions made: equal sizes have equal area, 3^-size of the box.
    int GetSize() const { return dx + dy; }
  };
  constexpr int kEvaluations = 1000, kSizes = 12;  // down to less than a hundredth of the box
  std::vector<Rectangle> rectangles;
  // Takes places in parts of the box. Undefined ones become HUGE_VAL and so lose against places
  // with a value.
  const auto at = [&](double s, double t) {
    const double value = sign * f.Eval(low[0] + s * (high[0] - low[0]), low[1] + t * (high[1] - low[1]));
    return selection.IsDefined(value) ? value : HUGE_VAL;
  };
  rectangles.push_back({0.5, 0.5, at(0.5, 0.5), 0, 0});
  int evaluations = 1;
  for (bool divided = true; divided && evaluations < kEvaluations;) {
    VekMathInterruption::Check();
    divided = false;
    // For each size, the index of its best rectangle. Indices stay right while the vector grows,
    // where references would not.
    int best[kSizes];
    std::fill_n(best, kSizes, -1);
    double least = HUGE_VAL;
    for (size_t i = 0; i < rectangles.size(); ++i) {
      const int size = rectangles[i].GetSize();
      least = std::min(least, rectangles[i].value);
      if (size < kSizes && (best[size] < 0 || rectangles[i].value < rectangles[best[size]].value))
        best[size] = static_cast<int>(i);
    }
    // A smaller rectangle is worth dividing only when it is better than every larger one.
    double bound = HUGE_VAL;
    for (int size = 0; size < kSizes; ++size) {
      const int i = best[size];
      // Sizes run from large to small, and bound holds the best value of the larger ones. While
      // that is still HUGE_VAL, rectangles with undefined middles are divided too; otherwise an
      // undefined centre would end the search at once.
      if (i < 0 || !(rectangles[i].value < bound || bound == HUGE_VAL)) continue;
      bound = rectangles[i].value;
      // Too small to divide, but its value has already tightened the bound.
      if (size >= kSizes - 2) continue;
      Rectangle middle = rectangles[i];
      const bool alongX = middle.dx <= middle.dy;
      // The longer side is cut in three. After one division along x that side is 1/3, so the new
      // middles lie 1/9 to either side of the old one.
      const double third = std::pow(3.0, -(alongX ? middle.dx : middle.dy)) / 3.0;
      ++(alongX ? middle.dx : middle.dy);
      // The middle third keeps its centre and hence its value: a division costs two evaluations,
      // not three.
      rectangles[i] = middle;
      for (const double side : {-third, third}) {
        Rectangle next = middle;
        (alongX ? next.x : next.y) += side;
        next.value = at(next.x, next.y);
        rectangles.push_back(next);
        ++evaluations;
      }
      divided = true;
    }
  }
  const auto best = std::min_element(rectangles.begin(), rectangles.end(),
                                     [](const Rectangle& a, const Rectangle& b) { return a.value < b.value; });
  // The division only finds the right valley; the descent started here gives the exact place.
  if (best->value < HUGE_VAL)
    selection.Add(low[0] + best->x * (high[0] - low[0]), low[1] + best->y * (high[1] - low[1]));
}
