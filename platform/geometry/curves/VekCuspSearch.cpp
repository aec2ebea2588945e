/*
 * Finds where a vector function passes through zero and reverses, by halving a range and dropping
 * the halves on which interval bounds rule this out. Once the derivative is known to keep to one
 * side of a direction, the search becomes that of a single root, which is polished and then
 * checked against the full vector. For curves the vector is the first derivative, so the places
 * found are cusps. The range must be set before the search starts, because the thresholds depend
 * on its length.
 */
#include "VekCuspSearch.h"

#include <algorithm>
#include <cmath>

#include "VekConic.h"
#include "VekCurve.h"
#include "VekMathInterval.h"
#include "VekMathPolish.h"
#include "VekPConic.h"
#include "VekTolerance.h"

double VekCuspSearch::GetLength(double at) const {
  VekMathInterval vector[3], slope[3];
  Eval(at, at, vector, slope);
  double square = 0;
  for (int d = 0; d < dimension_; ++d) square += std::pow(vector[d].Middle(), 2);
  return std::sqrt(square);
}

void VekCuspSearch::Search(double low, double high) {
  constexpr double kRounding = 1e-12;
  const double middle = 0.5 * (low + high);
  const bool isWhole = low == low_ && high == high_;
  VekMathInterval vector[3], slope[3], middleVector[3], middleSlope[3];
  Eval(low, high, vector, slope);
  for (int d = 0; d < dimension_; ++d) {
    // One component that stays away from 0 is enough to rule out the stretch.
    if (!vector[d].Contains(0, GetNear())) return;
    // Nor does it turn round where it vanishes at the ends of the range only, as the speed of drawings does at corners.
    const double sides[2] = {-vector[d].GetMin(), vector[d].GetMax()}, most = std::max(sides[0], sides[1]);
    // Asked of the whole range only, since halving may cut right at a zero and leave one-sided
    // boxes such as [-1, 0] and [0, 1]. A component that is nearly 0 throughout, like the height
    // of a flat curve, must not end the search.
    if (isWhole && most > GetNear() && std::min(sides[0], sides[1]) <= kRounding * most) return;
  }
  Eval(middle, middle, middleVector, middleSlope);
  double least = 0, direction[3];
  for (int d = 0; d < dimension_; ++d) {
    // A profile that runs askew fills a wide box, however near it stays to a line.
    const double halfWay = 0.5 * (high - low) * std::max(std::fabs(slope[d].GetMin()), std::fabs(slope[d].GetMax()));
    // Over half the width the component moves at most `halfWay` from its middle value: width 0.2
    // and slopes up to 3 allow 0.3, so a middle value of 0.5 cannot reach 0.
    if (!middleVector[d].Contains(0, GetNear() + halfWay)) return;
    direction[d] = slope[d].Middle();
    least += std::min(direction[d] * slope[d].GetMin(), direction[d] * slope[d].GetMax());
  }
  // `least` bounds the growth along `direction` from below. Slopes [1, 3] and [-1, 3] give
  // directions 2 and 1 and the sum 2 - 1 = 1, so the growth is steady.
  if (least > 0) return AddTurn(low, high, direction);
  constexpr double kNarrowest = 1e-9;  // a vector that vanishes without turning round has no place here
  const auto isNone = [&](double share) { return GetLength(std::lerp(low, high, share)) <= GetNear(); };
  // Ends the recursion after about 30 halvings, and also where the vector is none at all four
  // samples, as on a stretch where the curve stands still.
  if (high - low <= kNarrowest * (high_ - low_) || (isNone(0) && isNone(0.31) && isNone(0.74) && isNone(1))) return;
  // The low half goes first: AddTurn compares a new place with the last one only.
  Search(low, middle), Search(middle, high);
}

// The vector changes steadily along a direction: it can vanish only where it turns round.
void VekCuspSearch::AddTurn(double low, double high, const double* direction) {
  VekMathInterval vector[3], slope[3];
  const auto evaluate = [&](double place, double& height, double& speed) {
    Eval(place, place, vector, slope);
    height = speed = 0;
    for (int d = 0; d < dimension_; ++d)
      height += direction[d] * vector[d].Middle(), speed += direction[d] * slope[d].Middle();
  };
  double atLow, atHigh, unused;
  evaluate(low, atLow, unused), evaluate(high, atHigh, unused);
  if (atLow * atHigh > 0) return;
  const double near = kAtEnd * (high_ - low_);
  const double at = VekPolishZero(evaluate, low, atLow, high, atHigh, 0.5 * (low + high), 0, near, 0);
  // A zero along the direction may leave a part across it, so the full length is checked. The last
  // condition keeps a zero on a common end of two stretches from being added twice.
  if (at > low_ + near && at < high_ - near && GetLength(at) <= GetNear() &&
      (found_.empty() || at > found_.back() + near))
    found_.push_back(at);
}

namespace {

class Cusps final : public VekCuspSearch {
 public:
  Cusps(const VekCurve& curve, int arc) : VekCuspSearch(3), curve_(curve), arc_(arc) {}

  std::vector<double> Run(double low, double high) {
    low_ = low, high_ = high;
    if (low < high) Search(low, high);
    return std::move(found_);
  }

 private:
  void Eval(double low, double high, VekMathInterval* speed, VekMathInterval* bend) const override {
    constexpr int kFirst = 2, kSecond = 4;
    VekMathInterval rows[9];
    curve_.EvalInterval(arc_, low, high, kFirst | kSecond, rows);
    // The rows have fixed places by order, so the first derivative starts at 3 though the values
    // were not asked for.
    std::copy_n(rows + 3, 3, speed), std::copy_n(rows + 6, 3, bend);
  }
  // A speed that covers less than the tolerance over the whole range: 0.001 over a range of 10
  // gives 0.0001.
  double GetNear() const override { return curve_.GetToleranceObject().Epsg() / (high_ - low_); }

  const VekCurve& curve_;
  const int arc_;
};

}  // namespace

void VekFindCusps(const VekCurve& curve, int arc, double low, double high, std::vector<double>& cusps) {
  if (dynamic_cast<const VekConic*>(&curve) || dynamic_cast<const VekPConic*>(&curve)) return;
  const std::vector<double> found = Cusps(curve, arc).Run(low, high);
  cusps.insert(cusps.end(), found.begin(), found.end());
}
