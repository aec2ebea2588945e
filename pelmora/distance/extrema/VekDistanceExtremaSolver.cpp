#include "VekDistanceExtremaSolver.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "VekDistanceExtremaEquation.h"
#include "VekMathVector2D.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekCrvArcRecord.h"

VekDistanceExtremaSolver::VekDistanceExtremaSolver(std::unique_ptr<VekDistanceExtremaEquation> equation, bool isLinear)
    : equation_(std::move(equation)), isLinear_(isLinear) {}

VekDistanceExtremaSolver::~VekDistanceExtremaSolver() = default;

std::vector<VekStationaryPair> VekDistanceExtremaSolver::Solve(const VekStationaryRange& range) const {
  std::vector<VekStationaryPair> found = VekFindStationaryPairs(equation_->GetSquareDistance(), range);
  // By their places on the first curve, then on the second. The search halves boxes as rounding wants.
  const auto getRank = [&](const VekStationaryPair& pair) {
    constexpr double kSteps = 1e7;  // of the range
    return std::pair(std::round(kSteps * (pair.x - range.low[0]) / (range.high[0] - range.low[0])),
                     std::round(kSteps * (pair.y - range.low[1]) / (range.high[1] - range.low[1])));
  };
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

bool VekDistanceExtremaSolver::IsCritical(double s, double t, double tolerance) const {
  return std::hypot(equation_->EvalF(s, t), equation_->EvalG(s, t)) < tolerance;
}

bool VekDistanceExtremaSolver::IsSameExtremum(double s, double t, double otherS, double otherT,
                                              double tolerance) const {
  const double here = EvalSquareDistance(s, t), there = EvalSquareDistance(otherS, otherT);
  if (std::fabs(here - there) >
      std::max(here, there) * VekGetDefaultTolerance().RelativeEpsilon() + tolerance * tolerance)
    return false;
  return IsCritical(otherS, otherT, tolerance) &&
         (!isLinear_ || equation_->TestParallelism(s, t, otherS, otherT, tolerance));
}

bool VekIsParamAtLimitsExtremity(const VekCrvArcRecord& arc, double param, const VekTolerance& tolerance) {
  double ends[2];
  arc.GetExtremities(ends[0], ends[1]);
  return std::any_of(ends, ends + 2, [&](double end) { return std::fabs(end - param) <= tolerance.Epsg(); });
}
