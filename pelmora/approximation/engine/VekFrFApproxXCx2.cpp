#include "VekFrFApproxXCx2.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <queue>

#include "VekFrFApproxCutting.h"
#include "VekFrFApproxFunctionX.h"
#include "VekFrFJacobiPolynomial.h"
#include "VekKnotVector.h"
#include "VekMathInterruption.h"
#include "VekMathPiecewiseXDel.h"
#include "VekMathPolynomX.h"
#include "VekTolerance.h"

namespace {

// An arc counts as good a little below the tolerance: the distance that the checks measure may be this part of the
// largest one.
constexpr double kCheckedPart = 0.98;
// A jump in derivatives matters when it moves an arc by more than this part of the tolerance.
constexpr double kNegligiblePart = 0.02;
constexpr double kShortest = 4;  // parameter epsilons that an arc is long at least

// The peak of a parabola through three places, the middle one the highest; never more than twice as high.
double FindPeak(const double t[3], const double e[3]) {
  const double a = (e[1] - e[0]) / (t[1] - t[0]), b = (e[2] - e[1]) / (t[2] - t[1]),
               curvature = (b - a) / (t[2] - t[0]);
  if (!(curvature < 0)) return e[1];
  const double slope = a + curvature * (t[1] - t[0]);
  return std::min(e[1] - slope * slope / (4 * curvature), 2 * e[1]);
}

}  // namespace

// A place where the function is less smooth than the result.
struct VekFrFApproxXCx2::Break {
  double place;
  int order;  // of the first derivative that jumps; 0 for the function itself
  std::vector<double> before, after;
};

struct VekFrFApproxXCx2::Choice {
  VekFrFApproxCutting::Cut cut;
  std::vector<double> middle;  // the end data there
};

VekFrFApproxXCx2::VekFrFApproxXCx2(const VekTolerance& tolerance, VekFrFApproxFunctionX& function,
                                   const VekFrFApproxCutting& cutting, double low, double high)
    : lengths_(tolerance),
      function_(function),
      cutting_(cutting),
      low_(low),
      high_(high),
      tolerance_(tolerance.MinLength()) {}
VekFrFApproxXCx2::~VekFrFApproxXCx2() = default;

bool VekFrFApproxXCx2::SetDegreeAndSegments(int maxDegree, int maxSegments) {
  maxDegree_ = std::clamp(maxDegree, 1, VekFrFJacobiPolynomial::kMaxDegree);
  if (maxSegments < 1) return false;
  maxSegments_ = maxSegments;
  return true;
}

void VekFrFApproxXCx2::SetTolerance(double tolerance) { tolerance_ = tolerance > 0 ? tolerance : lengths_.MinLength(); }

void VekFrFApproxXCx2::SetContinuities(int inner, int left, int right) {
  inner_ = std::clamp(inner, 0, VekFrFJacobiPolynomial::kMaxOrder);
  left_ = left, right_ = right;
}

double VekFrFApproxXCx2::GetMaxSecondRatio() const {
  double ratio = -1;
  for (const Segment& segment : segments_) ratio = std::max(ratio, segment.secondRatio);
  return ratio;
}

double VekFrFApproxXCx2::GetMaxError(int component) const {
  double error = -1;
  for (const Segment& segment : segments_) error = std::max(error, segment.errors[component]);
  return error;
}

std::vector<double> VekFrFApproxXCx2::EvalEnd(double t, int side) {
  const int dimension = function_.GetDimension();
  std::vector<double> rows(3 * dimension);
  function_.Eval(t, static_cast<VekFrFApproxFunctionX::Side>(side), rows.data(), rows.data() + dimension,
                 rows.data() + 2 * dimension);
  return rows;
}

double VekFrFApproxXCx2::MapFromUnit(const Segment& segment, double t) const {
  return t <= -1 ? segment.low : t >= 1 ? segment.high : segment.low + (segment.high - segment.low) * (t + 1) / 2;
}

void VekFrFApproxXCx2::Fit(Segment& segment, const VekFrFJacobiPolynomial& basis) {
  const int dimension = function_.GetDimension(), order = basis.GetOrder();
  const double half = (segment.high - segment.low) / 2;
  std::vector<double> scaled[2] = {segment.ends[0], segment.ends[1]};
  const double* rows[6];
  for (int end = 0; end < 2; ++end)
    for (int k = 0; k <= order; ++k) {
      double* row = scaled[end].data() + k * dimension;
      for (int c = 0; c < dimension; ++c) row[c] *= std::pow(half, k);
      rows[end * (order + 1) + k] = row;
    }
  segment.coefficients.resize((basis.GetMaxDegree() + 1) * dimension);
  basis.HermiteCoefficients(dimension, rows, segment.coefficients.data());

  const std::vector<double>& gauss = basis.GaussAbscissae();
  const int n = static_cast<int>(gauss.size());
  std::vector<double> params(n), values(n * dimension);
  for (int i = 0; i < n; ++i) params[i] = MapFromUnit(segment, gauss[i]);
  function_.EvalAt(n, params.data(), values.data());
  segment.degree = basis.AddResidual(dimension, values.data(), 0.05 * tolerance_, segment.coefficients.data());

  segment.deviation = 0, segment.secondRatio = -1;
  segment.errors.assign(function_.GetNumberOfComponents(), 0.0);
  std::vector<double> errors(n);
  for (int i = 0; i < n; ++i) errors[i] = Measure(segment, gauss[i], values.data() + i * dimension);
  if (segment.deviation < tolerance_) MeasureBetween(segment, basis, errors);
  segment.ratio = segment.deviation / (kCheckedPart * tolerance_);
}

double VekFrFApproxXCx2::Measure(Segment& segment, double t, const double* value) {
  const int dimension = function_.GetDimension(), part = function_.GetComponentDimension();
  double own[3 * 64];
  std::vector<double> large;
  double* place = own;
  if (dimension > 3 * 64) large.resize(dimension), place = large.data();
  VekFrFEvalPolynomial(t, segment.degree, dimension, segment.coefficients.data(), place);
  double error = 0;
  for (int c = 0; c < dimension; c += part) {
    const double distance = function_.Distance(c / part, value + c, place + c);
    if (!(distance <= segment.errors[c / part])) segment.errors[c / part] = distance;
    if (!(distance <= error)) error = distance;  // also when it is no number
    segment.secondRatio = std::max(segment.secondRatio, function_.SecondaryErrorRatio(place + c));
  }
  if (!(error <= segment.deviation)) segment.deviation = error;
  return error;
}

// The largest distance may lie between Gauss's points, or in a narrow arc of the input: checks the middles, and
// estimates the peaks.
void VekFrFApproxXCx2::MeasureBetween(Segment& segment, const VekFrFJacobiPolynomial& basis,
                                      const std::vector<double>& gaussErrors) {
  const std::vector<double>& gauss = basis.GaussAbscissae();
  struct Check {
    double t, error;
  };
  std::vector<Check> checks;
  std::vector<double> extra;
  for (size_t i = 0; i <= gauss.size(); ++i) {
    const double before = i ? gauss[i - 1] : -1, after = i < gauss.size() ? gauss[i] : 1;
    extra.push_back((before + after) / 2);
    if (i < gaussErrors.size()) checks.push_back({after, gaussErrors[i]});
  }
  const std::vector<double> candidates = cutting_.GetCandidates(segment.low, segment.high);
  if (candidates.size() > 1) {
    double before = -1;
    for (const double place : candidates) {
      const double t = 2 * (place - segment.low) / (segment.high - segment.low) - 1;
      extra.push_back(t), extra.push_back((before + t) / 2);
      before = t;
    }
    extra.push_back((before + 1) / 2);
  }
  const int dimension = function_.GetDimension(), n = static_cast<int>(extra.size());
  std::vector<double> params(n), values(n * dimension);
  for (int i = 0; i < n; ++i) params[i] = MapFromUnit(segment, extra[i]);
  function_.EvalAt(n, params.data(), values.data());
  for (int i = 0; i < n; ++i) checks.push_back({extra[i], Measure(segment, extra[i], values.data() + i * dimension)});
  std::sort(checks.begin(), checks.end(), [](const Check& a, const Check& b) { return a.t < b.t; });
  for (size_t i = 1; i + 1 < checks.size(); ++i) {
    const Check *a = &checks[i - 1], *b = &checks[i], *c = &checks[i + 1];
    if (b->error < a->error || b->error < c->error || b->error < 0.5 * segment.deviation) continue;
    if (b->t - a->t < 1e-6 || c->t - b->t < 1e-6) continue;  // one place twice
    double t[] = {a->t, b->t, c->t}, e[] = {a->error, b->error, c->error};
    // Refines high peaks by more samples: the input may have a sharp turn there that no other check finds.
    for (int round = 0; round < 4 && e[1] >= 0.5 * tolerance_; ++round) {
      const double sides[] = {(t[0] + t[1]) / 2, (t[1] + t[2]) / 2};
      const double places[] = {MapFromUnit(segment, sides[0]), MapFromUnit(segment, sides[1])};
      function_.EvalAt(2, places, values.data());
      const double left = Measure(segment, sides[0], values.data()),
                   right = Measure(segment, sides[1], values.data() + dimension);
      if (left > e[1] && left >= right)
        t[2] = t[1], e[2] = e[1], t[1] = sides[0], e[1] = left;
      else if (right > e[1])
        t[0] = t[1], e[0] = e[1], t[1] = sides[1], e[1] = right;
      else
        t[0] = sides[0], e[0] = left, t[2] = sides[1], e[2] = right;
    }
    segment.deviation = std::max(segment.deviation, FindPeak(t, e));
  }
}

VekFrFApproxXCx2::Break VekFrFApproxXCx2::FindBreak(double t, double reach) {
  Break found{t, 0, EvalEnd(t, VekFrFApproxFunctionX::kEnd), EvalEnd(t, VekFrFApproxFunctionX::kStart)};
  const int dimension = function_.GetDimension();
  // How far half a jump moves an arc of length 1: the largest values of the polynomials that carry the end data.
  constexpr double kMoves[] = {0.5, 0.08, 0.009};
  for (double power = 1; found.order <= inner_; ++found.order, power *= reach)
    for (int c = found.order * dimension; c < (found.order + 1) * dimension; ++c)
      if (std::fabs(found.after[c] - found.before[c]) * kMoves[found.order] * power > kNegligiblePart * tolerance_)
        return found;
  for (size_t c = 0; c < found.before.size(); ++c) found.before[c] = (found.before[c] + found.after[c]) / 2;
  found.order = -1;  // smooth enough: one row of data for both sides
  return found;
}

void VekFrFApproxXCx2::Split(size_t index, double t, std::vector<double> before, std::vector<double> after) {
  Segment next;
  next.low = t, next.high = segments_[index].high;
  next.ends[0] = std::move(after), next.ends[1] = std::move(segments_[index].ends[1]);
  segments_[index].high = t, segments_[index].ends[1] = std::move(before);
  segments_.push_back(std::move(next));
}

// Puts a knot in the middle of the last arc without changing its shape.
void VekFrFApproxXCx2::Halve(double middle) {
  const int dimension = function_.GetDimension();
  Segment halves[] = {segments_.back(), segments_.back()};
  halves[0].high = halves[1].low = middle;
  for (const int side : {0, 1}) {
    const int degree = halves[side].degree;
    std::vector<double>& c = halves[side].coefficients;
    for (int k = 1; k <= degree; ++k)  // from powers of t to those of 2 t
      for (int i = 0; i < dimension; ++i) c[k * dimension + i] /= std::pow(2, k);
    for (int k = 0; k < degree; ++k)  // and of 2 t + 1, or 2 t - 1
      for (int j = degree - 1; j >= k; --j)
        for (int i = 0; i < dimension; ++i) c[j * dimension + i] += (side == 0 ? -1 : 1) * c[(j + 1) * dimension + i];
  }
  segments_.back() = std::move(halves[0]);
  segments_.push_back(std::move(halves[1]));
}

// The length of one unit of the parameter beside a place; 1 where the function stands still.
double VekFrFApproxXCx2::GetSpeed(double place) const {
  const int part = function_.GetComponentDimension(), dimension = function_.GetDimension();
  std::vector<double> value(dimension), first(dimension);
  double speed = 0;
  for (const auto side : {VekFrFApproxFunctionX::kEnd, VekFrFApproxFunctionX::kStart}) {
    function_.Eval(place, side, value.data(), first.data(), nullptr);
    for (int i = 0; i < dimension; i += part)
      speed = std::max(speed, std::sqrt(std::inner_product(&first[i], &first[i] + part, &first[i], 0.0)));
  }
  return speed > 0 ? speed : 1;
}

// Replaces the arc by one up to the break, a short one across, and one from there on. The two outer ones are to be
// fitted.
bool VekFrFApproxXCx2::Bridge(size_t index, const Break& found) {
  const double low = segments_[index].low, high = segments_[index].high;
  const double reach =
      std::min(std::min(found.place - low, high - found.place) / 2, cutting_.GetDistanceToZones(found.place));
  if (reach < lengths_.Epsg()) return false;
  // Where the break may stay, a very short arc across it is not worth having.
  const double speed = GetSpeed(found.place), range = high_ - low_;
  const double least = mayKeepBreaks_
                           ? std::min(reach, std::clamp(0.05 * lengths_.Scale() / speed, range / 2000, range / 200))
                           : 0.5 * kShortest * lengths_.Epsg();
  const VekFrFJacobiPolynomial basis(inner_, maxDegree_);
  Segment best;
  double bestHalf = 0, half = std::min(reach, std::max(least, 100 * tolerance_ / speed));
  for (int attempt = 0; attempt < 16 && half >= least; ++attempt) {
    Segment middle;
    middle.low = found.place - half, middle.high = found.place + half;
    middle.ends[0] = EvalEnd(middle.low, VekFrFApproxFunctionX::kEnd);
    middle.ends[1] = EvalEnd(middle.high, VekFrFApproxFunctionX::kStart);
    Fit(middle, basis);
    const double ratio = middle.ratio;
    if (ratio < 1 && half > bestHalf) best = std::move(middle), bestHalf = half;
    if ((ratio < 1 && (ratio > 0.6 || half >= reach)) || !(ratio < 1e300)) break;
    const double wanted = half * std::pow(0.8 / std::max(ratio, 1e-3), 1.0 / std::max(found.order, 1));
    const double next = std::min(reach, wanted);
    if (bestHalf > 0 && next <= bestHalf) break;
    half = next;
  }
  if (bestHalf == 0) return false;
  best.isFinal = true;
  const std::vector<double> before = best.ends[0], after = best.ends[1];
  Split(index, best.high, after, after);
  segments_[index].high = best.low, segments_[index].ends[1] = before;
  segments_.push_back(std::move(best));
  ++bridges_;
  return true;
}

// Where to cut an arc; nothing when it cannot be cut.
std::optional<VekFrFApproxXCx2::Choice> VekFrFApproxXCx2::ChooseCut(const Segment& segment) {
  const int part = function_.GetComponentDimension(), dimension = function_.GetDimension();
  const double least =
      std::max({kShortest * lengths_.Epsg(), cutting_.GetMargin(), function_.GetCutMargin(segment.low, segment.high)});
  const double leastLength = function_.GetInternalMinLength();
  double low = segment.low + least, high = segment.high - least;
  for (;;) {
    const VekFrFApproxCutting::Cut cut = cutting_.ChooseCut(segment.low, segment.high, low, high);
    if (cut.place - segment.low < least || segment.high - cut.place < least || cutting_.IsExcluded(cut.place))
      return std::nullopt;
    std::vector<double> middle = EvalEnd(cut.place, VekFrFApproxFunctionX::kStart);
    double length = 0, before = 0, after = 0;
    for (int c = 0; c < dimension; c += part) {
      const double first = function_.Distance(c / part, segment.ends[0].data() + c, middle.data() + c),
                   second = function_.Distance(c / part, middle.data() + c, segment.ends[1].data() + c);
      length = std::max(length, first + second), before = std::max(before, first), after = std::max(after, second);
    }
    if (length < leastLength) return std::nullopt;
    // Only a break is worth an arc as short as that.
    if (!cut.isCandidate || std::min(before, after) >= leastLength ||
        FindBreak(cut.place, segment.high - segment.low).order >= 0)
      return Choice{cut, std::move(middle)};
    (cut.place < (segment.low + segment.high) / 2 ? low : high) = cut.place;
  }
}

// Cuts an arc in two, or in three at a break; false when it cannot be cut. The new arcs are to be fitted.
bool VekFrFApproxXCx2::Cut(size_t index) {
  const std::optional<Choice> choice = ChooseCut(segments_[index]);
  if (!choice) return false;
  const auto& [cut, middle] = *choice;
  const Segment& segment = segments_[index];
  if (!cut.isCandidate) {
    Split(index, cut.place, middle, middle);
    return true;
  }
  const Break found = FindBreak(cut.place, std::max(cut.place - segment.low, segment.high - cut.place));
  if (found.order < 1) {
    Split(index, cut.place, found.before, found.before);
    return true;
  }
  if (!keepsBreaks_ && static_cast<int>(segments_.size()) + 2 + cut.isMandatory <= maxSegments_ &&
      Bridge(index, found)) {
    if (cut.isMandatory) Halve(found.place);
    return true;
  }
  if (keepsBreaks_ || mayKeepBreaks_) {
    keptBreaks_.emplace_back(found.place, found.order - 1);
    Split(index, cut.place, found.before, found.after);
    return true;
  }
  // Both sides take the mean: short arcs beside the break will hold the tolerance.
  std::vector<double> mean = found.before;
  for (size_t c = 0; c < mean.size(); ++c) mean[c] = (mean[c] + found.after[c]) / 2;
  Split(index, cut.place, mean, mean);
  return true;
}

// Whether a mandatory cut lies inside, far enough from the ends.
bool VekFrFApproxXCx2::MustBeCut(const Segment& segment) {
  if (segment.isFinal || !cutting_.HasMandatoryCut(segment.low, segment.high)) return false;
  const std::optional<Choice> choice = ChooseCut(segment);
  return choice && choice->cut.isMandatory;
}

// Whether the number of arcs allows a further cut. A function with more waves than arcs is as far off as it ever was;
// one that is rough by itself stays so whatever is cut, and that shows when twice as many arcs are no better.
bool VekFrFApproxXCx2::MayCutMore(double worst) {
  constexpr double kUnresolved = 100;        // tolerances
  constexpr size_t kMost = size_t{1} << 20;  // for the memory they take
  const size_t n = segments_.size();
  if (n >= size_t{1} << worst_.size()) worst_.push_back(worst);
  if (n < static_cast<size_t>(maxSegments_)) return true;
  const size_t doublings = worst_.size();
  const bool isUnresolved = worst > kUnresolved && worst * tolerance_ > lengths_.Resolution();  // rounding is less
  return mayGrow_ && n < kMost && (isUnresolved || doublings < 2 || worst_.back() < 0.5 * worst_[doublings - 2]);
}

bool VekFrFApproxXCx2::Run() {
  segments_.clear(), keptBreaks_.clear(), continuities_.clear(), worst_.clear();
  diagnostic_ = 0, bridges_ = 0, deviation_ = -1;
  if (!(high_ - low_ >= kShortest * lengths_.Epsg())) return false;
  const int possible = std::min((maxDegree_ - 1) / 2, VekFrFJacobiPolynomial::kMaxOrder);
  inner_ = std::min(inner_, possible);
  const int ends = std::clamp(std::max(left_, right_), 0, possible);

  Segment whole;
  whole.low = low_, whole.high = high_;
  whole.ends[0] = EvalEnd(low_, VekFrFApproxFunctionX::kStart);
  whole.ends[1] = EvalEnd(high_, VekFrFApproxFunctionX::kEnd);
  segments_.push_back(std::move(whole));
  const VekFrFJacobiPolynomial basis(std::max(inner_, ends), maxDegree_);
  if (!fixedKnots_.empty()) {
    for (size_t i = 1; i + 1 < fixedKnots_.size(); ++i) {
      Break found = FindBreak(fixedKnots_[i], 0);
      Split(segments_.size() - 1, fixedKnots_[i], found.before, found.before);
    }
    for (Segment& segment : segments_) Fit(segment, basis);
  } else {
    Fit(segments_[0], VekFrFJacobiPolynomial(ends, maxDegree_));
    const auto demand = [](const Segment& segment) {
      if (segment.isFinal) return -1.0;
      return std::isnan(segment.ratio) ? 1e300 : std::max(segment.ratio, segment.secondRatio);
    };
    std::priority_queue<std::pair<double, size_t>> bad;  // those that must be cut, the worst first
    const auto judge = [&](size_t index) {
      if (const double ratio = MustBeCut(segments_[index]) ? HUGE_VAL : demand(segments_[index]); ratio >= 1)
        bad.emplace(ratio, index);
    };
    judge(0);
    while (!bad.empty()) {
      VekMathInterruption::Check();
      if (!MayCutMore(bad.top().first)) {
        if (std::any_of(segments_.begin(), segments_.end(),
                        [&](const Segment& segment) { return demand(segment) >= 1; }))
          diagnostic_ |= kTooManySegments;
        break;
      }
      const size_t index = bad.top().second, first = segments_.size();
      bad.pop();
      if (!Cut(index)) {
        diagnostic_ |= kUncutSegment;
        continue;
      }
      Fit(segments_[index], basis);
      judge(index);
      for (size_t i = first; i < segments_.size(); ++i) {
        if (!segments_[i].isFinal) Fit(segments_[i], basis);
        judge(i);
      }
    }
  }
  std::sort(segments_.begin(), segments_.end(), [](const Segment& a, const Segment& b) { return a.low < b.low; });
  for (Segment& segment : segments_) {
    if (segment.deviation >= tolerance_) MeasureBetween(segment, basis, {});  // it stays: how far off is it really?
    if (!(segment.deviation <= deviation_)) deviation_ = segment.deviation;
  }
  for (size_t i = 1; i < segments_.size(); ++i) {
    continuities_.push_back(inner_);
    for (const auto& [place, continuity] : keptBreaks_)
      if (place == segments_[i].low) continuities_.back() = continuity;
  }
  if (segments_.size() == 1) {  // a line needs no quintic
    Segment& only = segments_[0];
    const int dimension = function_.GetDimension();
    // What is dropped moves the ends, too, and they stay where they are however far the rest may lie off.
    const double negligible = 1e-3 * std::min(tolerance_, lengths_.Resolution());
    double dropped = 0;
    for (; only.degree > std::max(minDegree_, 1); --only.degree) {
      for (int c = 0; c < dimension; ++c) dropped += std::fabs(only.coefficients[only.degree * dimension + c]);
      if (dropped > negligible) break;
    }
  }
  return true;
}

VekMathFunctionX* VekFrFApproxXCx2::GetPiecewisePolynomial(int coordinate) const {
  const int dimension = function_.GetDimension(), n = static_cast<int>(segments_.size());
  std::vector<double> bounds{segments_.front().low};
  std::vector<VekMathFunctionX*> pieces;
  for (const Segment& segment : segments_) {
    bounds.push_back(segment.high);
    const double half = (segment.high - segment.low) / 2;
    std::vector<double> coefficients(segment.degree + 1);
    for (int k = 0; k <= segment.degree; ++k)
      coefficients[k] = segment.coefficients[k * dimension + coordinate] / std::pow(half, k);
    pieces.push_back(new VekMathPolynomX(segment.degree, coefficients.data(), half));
  }
  return new VekMathPiecewiseXDel(n, bounds.data(), pieces.data());
}

VekKnotVector VekFrFApproxXCx2::GetKnotVectorAndPoles(std::vector<double>& poles) const {
  int degree = std::max(minDegree_, 1);
  for (const Segment& segment : segments_) degree = std::max(degree, segment.degree);
  std::vector<double> knots{segments_.front().low}, flat(degree + 1, segments_.front().low);
  std::vector<int> multiplicities{degree + 1};
  std::vector<int> spans(degree + 1, 0);  // the arc that starts at a flat knot
  for (size_t i = 0; i < segments_.size(); ++i) {
    const bool isLast = i + 1 == segments_.size();
    knots.push_back(segments_[i].high);
    multiplicities.push_back(isLast ? degree + 1 : degree - continuities_[i]);
    flat.insert(flat.end(), multiplicities.back(), segments_[i].high);
    spans.insert(spans.end(), multiplicities.back(), static_cast<int>(i) + 1);
  }
  const int dimension = function_.GetDimension(), count = static_cast<int>(flat.size()) - degree - 1;
  poles.assign(count * dimension, 0.0);
  std::vector<double> symmetric(degree + 1);
  for (int i = 0; i < count; ++i) {
    // Every arc that the pole stands on gives it; the longest does so with the least loss of digits.
    int used = i;
    for (int j = i; j <= i + degree; ++j)
      if (flat[j + 1] - flat[j] > flat[used + 1] - flat[used]) used = j;
    const Segment& segment = segments_[spans[used]];
    std::fill(symmetric.begin(), symmetric.end(), 0.0);
    symmetric[0] = 1;
    for (int j = 1; j <= degree; ++j) {
      const double t = 2 * (flat[i + j] - segment.low) / (segment.high - segment.low) - 1;
      for (int k = j; k > 0; --k) symmetric[k] += t * symmetric[k - 1];
    }
    double binomial = 1;
    for (int k = 0; k <= segment.degree; ++k) {
      for (int c = 0; c < dimension; ++c)
        poles[i * dimension + c] += segment.coefficients[k * dimension + c] * symmetric[k] / binomial;
      binomial *= static_cast<double>(degree - k) / (k + 1);
    }
  }
  VekKnotVector result(degree);
  result.SetNonUniformKnotVector(degree, static_cast<int>(knots.size()), knots.data(), multiplicities.data());
  return result;
}
