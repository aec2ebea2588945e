/*
 * Finds the parameter pairs in a range where the distance of two curves is stationary, and answers
 * questions about single pairs. Solve measures how fast the curves run and, if needed, rescales
 * the parameters to rough lengths. It then searches the squared distance, brings the pairs back to
 * the original parameters and sorts them. The other methods pass their questions to the equation,
 * which the solver owns, or build their tests on its values.
 */
#include "VekDistanceExtremaSolver.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "VekDistanceExtremaEquation.h"
#include "VekMathVector2D.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekCrvArcRecord.h"

namespace {

// factors_ has room up to this order, so EvalJet must not be asked for a higher one.
constexpr int kMostOrders = 3;
// Order 2 gives 6 entries: the value, two first and three second derivatives.
constexpr int GetSize(int order) { return (order + 1) * (order + 2) / 2; }  // of a jet

// The squared distance by variables that are roughly lengths. Parameters of free forms may run from 0 to 1, however
// long these are; beside one of a length, the search would take every place for a valley along the other curve.
class ByLengths : public VekMathAnalyticFunctionXY {
 public:
  ByLengths(const VekMathSquareDistXYs& f, const double units[2]) : f_(f), units_{units[0], units[1]} {
    // The chain rule: a derivative taken order - k times by x and k times by y gains
    // units[0]^(order - k) * units[1]^k. With units 1 and 1/16, the second derivatives get the
    // factors 1, 1/16 and 1/256.
    for (int order = 0, i = 0; order <= kMostOrders; ++order)
      for (int k = 0; k <= order; ++k, ++i) factors_[i] = std::pow(units[0], order - k) * std::pow(units[1], k);
  }
  const char* IsA() const override { return "ByLengths"; }
  void EvalJet(double x, double y, int order, double* jet) const override {
    f_.EvalJet(units_[0] * x, units_[1] * y, order, jet);
    Scale(order, jet);
  }
  void EvalJet(const VekMathInterval& x, const VekMathInterval& y, int order, VekMathInterval* jet) const override {
    f_.EvalJet(units_[0] * x, units_[1] * y, order, jet);
    Scale(order, jet);
  }
  VekMathFunctionXY* Duplicate() const override { return new ByLengths(*this); }

 private:
  template <class T>
  void Scale(int order, T* jet) const {
    for (int i = 0; i < GetSize(order); ++i) jet[i] = factors_[i] * jet[i];
  }

  // Borrowed, so the squared distance must outlive this object and its duplicates.
  const VekMathSquareDistXYs& f_;
  const double units_[2];  // parameters for each unit of length
  double factors_[GetSize(kMostOrders)];
};

// Powers of 16 keep every digit, and leave ordinary parameters, which are about lengths, as they are.
double GetUnit(double speed) { return speed > 0 ? std::exp2(-4 * std::round(std::log2(speed) / 4)) : 1; }

}  // namespace

// The equation must not be null, as the methods use it without a test.
VekDistanceExtremaSolver::VekDistanceExtremaSolver(std::unique_ptr<VekDistanceExtremaEquation> equation, bool isLinear)
    : equation_(std::move(equation)), isLinear_(isLinear) {}

VekDistanceExtremaSolver::~VekDistanceExtremaSolver() = default;

std::vector<VekStationaryPair> VekDistanceExtremaSolver::Solve(const VekStationaryRange& range) const {
  double speeds[2] = {0, 0}, units[2];
  // One sample could hit a place where a curve's speed vanishes, so the greatest of three counts.
  for (const double ratio : {0.25, 0.5, 0.75}) {
    double here[2];
    equation_->EvalTangentNorms(std::lerp(range.low[0], range.high[0], ratio),
                                std::lerp(range.low[1], range.high[1], ratio), here);
    for (int k = 0; k < 2; ++k) speeds[k] = std::max(speeds[k], here[k]);
  }
  VekStationaryRange scaled = range;
  // A speed of 256 gives the unit 1/256, and a range from 0 to 1 becomes 0 to 256. A speed of 3
  // rounds to the unit 1 and changes nothing.
  for (int k = 0; k < 2; ++k)
    units[k] = GetUnit(speeds[k]), scaled.low[k] = range.low[k] / units[k], scaled.high[k] = range.high[k] / units[k];
  const VekMathSquareDistXYs square = equation_->GetSquareDistance();
  const bool isScaled = units[0] != 1 || units[1] != 1;
  std::vector<VekStationaryPair> found =
      isScaled ? VekFindStationaryPairs(ByLengths(square, units), scaled) : VekFindStationaryPairs(square, range);
  // Has to come before the sort, which ranks the pairs within the original range.
  for (VekStationaryPair& pair : found) pair.x *= units[0], pair.y *= units[1];
  // By their places on the first curve, then on the second. The search halves boxes as rounding wants.
  const auto getRank = [&](const VekStationaryPair& pair) {
    // Ranks are whole steps, so tiny differences on the first curve seldom outweigh the place on
    // the second. Comparing within a tolerance instead would not be transitive, which a sort
    // needs. The range must have a width on both curves, since it divides.
    constexpr double kSteps = 1e7;  // of the range
    return std::pair(std::round(kSteps * (pair.x - range.low[0]) / (range.high[0] - range.low[0])),
                     std::round(kSteps * (pair.y - range.low[1]) / (range.high[1] - range.low[1])));
  };
  // Pairs of equal rank stay in the order in which the search found them.
  std::stable_sort(found.begin(), found.end(),
                   [&](const VekStationaryPair& a, const VekStationaryPair& b) { return getRank(a) < getRank(b); });
  return found;
}

double VekDistanceExtremaSolver::EvalSquareDistance(double s, double t) const {
  return equation_->EvalSquareDistance(s, t);
}

bool VekDistanceExtremaSolver::AnalyseHessian(double s, double t, double values[2],
                                              VekMathVector2D directions[2]) const {
  return equation_->AnalyseHessian(s, t, values, directions);
}

void VekDistanceExtremaSolver::GetSpeeds(double s, double t, double speeds[2]) const {
  equation_->EvalTangentNorms(s, t, speeds);
}

// The size of both conditions taken together. The test is strict, so a tolerance of 0 accepts
// nothing, and NaN fails too.
bool VekDistanceExtremaSolver::IsCritical(double s, double t, double tolerance) const {
  return std::hypot(equation_->EvalF(s, t), equation_->EvalG(s, t)) < tolerance;
}

// Compares distances first, then conditions; how far apart the parameters lie plays no part. Only
// the other pair is tested for being critical, so the order of the arguments matters.
bool VekDistanceExtremaSolver::IsSameExtremum(double s, double t, double otherS, double otherT,
                                              double tolerance) const {
  const double here = EvalSquareDistance(s, t), there = EvalSquareDistance(otherS, otherT);
  // The relative part allows for rounding in large squares, and the squared tolerance takes over
  // where both distances are near zero.
  if (std::fabs(here - there) >
      std::max(here, there) * VekGetDefaultTolerance().RelativeEpsilon() + tolerance * tolerance)
    return false;
  // With the linear option, equal distances are not enough: the two segments must be parallel as
  // well.
  return IsCritical(otherS, otherT, tolerance) &&
         (!isLinear_ || equation_->TestParallelism(s, t, otherS, otherT, tolerance));
}

// Compares in parameters, from either side of an end; a gap of exactly Epsg still counts as being
// there.
bool VekIsParamAtLimitsExtremity(const VekCrvArcRecord& arc, double param, const VekTolerance& tolerance) {
  double ends[2];
  arc.GetExtremities(ends[0], ends[1]);
  return std::any_of(ends, ends + 2, [&](double end) { return std::fabs(end - param) <= tolerance.Epsg(); });
}
