/*
 * Estimates the largest distance between two curves, or two surfaces, taken at equal parameters.
 * The constructor receives the first object and SetIsoparametricalMaxDistanceComputation the
 * second; both must be there before Run. Run samples the common knot spans, then climbs from the
 * highest samples towards the tops near them, and leaves the result in distance_. As only places
 * actually evaluated count, the true maximum may be slightly larger.
 */
#include "VekNurbsMaxDistance.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <vector>

#include "VekFrFNurbsBipar.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekKnotVector.h"
#include "VekMathVector.h"
#include "VekReportIf.h"
#include "VekSurEvalCommand.h"
#include "VekSurEvalLocal.h"

VekNurbsMaxDistance::VekNurbsMaxDistance(const VekFrFNurbsMultiForm* first, int) : firstForm_(first) {}
VekNurbsMaxDistance::VekNurbsMaxDistance(const VekFrFNurbsBipar* first, int) : first_(first) {}

void VekNurbsMaxDistance::SetIsoparametricalMaxDistanceComputation(const VekMathNurbsMultiForm* second,
                                                                   int samplesPerArc, int, int) {
  secondForm_ = second, samples_ = std::clamp(samplesPerArc, 2, 200);
}
void VekNurbsMaxDistance::SetIsoparametricalMaxDistanceComputation(const VekMathNurbsBipar* second, int samplesPerArc,
                                                                   int, int) {
  second_ = second, samples_ = std::clamp(samplesPerArc, 2, 200);
}
// With `stops` set, Run ends at the first sample above `deviation`, so distance_ then only shows
// that the limit is exceeded.
void VekNurbsMaxDistance::SetMaximumDeviation(double deviation, int stops) { deviation_ = deviation, stops_ = stops; }

namespace {

// Sample values over the knots of two vectors that cover one range.
std::vector<double> SampleKnots(const VekKnotVector& a, const VekKnotVector& b, int perArc) {
  std::vector<double> knots(a.GetKnots(), a.GetKnots() + a.GetNumberOfKnots());
  // The upper bound is read by index because back() changes as knots are appended. Knots 0, 1 and
  // 0, 0.5, 1 with 2 samples per arc give 0, 0.25, 0.5, 0.75, 1.
  for (int k = 0; k < b.GetNumberOfKnots(); ++k)
    if (b.GetKnots()[k] > knots.front() && b.GetKnots()[k] < knots[size_t(a.GetNumberOfArcs())])
      knots.push_back(b.GetKnots()[k]);
  std::sort(knots.begin(), knots.end());
  knots.erase(std::unique(knots.begin(), knots.end()), knots.end());
  std::vector<double> values;
  for (size_t k = 0; k + 1 < knots.size(); ++k)
    for (int s = 0; s < perArc; ++s) values.push_back(knots[k] + (knots[k + 1] - knots[k]) * s / perArc);
  values.push_back(knots.back());
  return values;
}

// Climbs from a sample to the top beside it, one variable after the other, by halved steps.
double Climb(const std::function<double(const double*)>& distance, double* x, int n, const double* step,
             const double* low, const double* high) {
  // For one variable the second step is 0, and x[1] and step[1] are not read.
  double best = distance(x), size[2] = {step[0], n > 1 ? step[1] : 0};
  for (int round = 0; round < 40; ++round) {
    bool hasMoved = false;
    for (int k = 0; k < n; ++k)
      for (const int side : {-1, 1}) {
        const double old = x[k];
        // Clamping keeps each try inside the sampled range, where both objects are defined.
        x[k] = std::clamp(old + side * size[k], low[k], high[k]);
        const double value = distance(x);
        if (value > best)
          best = value, hasMoved = true;
        else
          x[k] = old;
      }
    // The steps shrink only after a round without gain. 17 halvings bring them below 1e-5 of the
    // start, and 40 rounds are the limit in any case.
    if (!hasMoved) size[0] *= 0.5, size[1] *= 0.5;
    if (size[0] < 1e-5 * step[0]) break;
  }
  return best;
}

}  // namespace

int VekNurbsMaxDistance::Run() {
  distance_ = 0;
  const bool isCurve = firstForm_ && secondForm_;
  if (VekReportIf(!isCurve && (!first_ || !second_))) return 1;
  std::vector<double> values[2];
  std::function<double(const double*)> distance;
  if (isCurve) {
    values[0] = SampleKnots(*firstForm_->GetKnotVector(), *secondForm_->GetKnotVector(), samples_);
    // A single dummy value lets curves share the double loop over samples below; their distance
    // reads x[0] only.
    values[1] = {0};
    distance = [this](const double* x) {
      const int forms = std::min(firstForm_->GetNumberOfForms(), secondForm_->GetNumberOfForms());
      double largest = 0;
      for (int form = 1; form <= forms; ++form) {
        VekMathPoint p[2];
        VekMathVector tangent[2];
        const VekMathNurbsMultiForm* const curves[2] = {firstForm_, secondForm_};
        for (int k = 0; k < 2; ++k) {
          int arc;
          double local;
          curves[k]->GetKnotVector()->SearchArcFromParameter(x[0], arc, local);
          curves[k]->Eval(local, arc, VekCrvEvalCommand::EvalUpToFirstDerivative, &p[k], &tangent[k], nullptr, form);
        }
        VekMathVector gap = p[1] - p[0];
        const double speed = tangent[1].SquareNorm();
        // Removes the part of the gap along the second curve. A gap of (3, 4, 0) and a tangent of
        // (2, 0, 0) leave (0, 4, 0), so 4 counts instead of 5. A zero tangent has no direction,
        // and the whole gap counts.
        if (sliding_ && speed > 0) gap = gap - tangent[1] * ((gap * tangent[1]) / speed);
        largest = std::max(largest, gap.Norm());
      }
      return largest;
    };
  } else {
    values[0] = SampleKnots(*first_->GetKnotVectorU(), *second_->GetKnotVectorU(), samples_);
    values[1] = SampleKnots(*first_->GetKnotVectorV(), *second_->GetKnotVectorV(), samples_);
    distance = [this](const double* x) {
      VekSurEvalLocal a, b;
      first_->Eval(x[0], x[1], VekSurEvalCommand::EvalPoint, a);
      second_->Eval(x[0], x[1], VekSurEvalCommand::EvalPoint | VekSurEvalCommand::EvalNormal, b);
      const VekMathVector gap = VekMathPoint(b.values) - VekMathPoint(a.values);
      // To first order the nearest point lies below, along the normal.
      return sliding_ && b.hasNormal ? std::fabs(gap * VekMathVector(b.normal)) : gap.Norm();
    };
  }
  // The best samples, apart from each other, are refined.
  struct Sample {
    double value;
    size_t i, j;
  };
  std::vector<Sample> samples;
  for (size_t i = 0; i < values[0].size(); ++i)
    for (size_t j = 0; j < values[1].size(); ++j) {
      const double x[2] = {values[0][i], values[1][j]};
      samples.push_back({distance(x), i, j});
      distance_ = std::max(distance_, samples.back().value);
      if (stops_ && distance_ > deviation_) return 0;
    }
  // A stable sort keeps samples of equal distance in grid order, so that the choice of the 8 below
  // is reproducible.
  std::stable_sort(samples.begin(), samples.end(), [](const Sample& a, const Sample& b) { return a.value > b.value; });
  const double low[2] = {values[0].front(), values[1].front()}, high[2] = {values[0].back(), values[1].back()};
  for (size_t k = 0; k < std::min<size_t>(samples.size(), 8); ++k) {
    double x[2] = {values[0][samples[k].i], values[1][samples[k].j]};
    // Spacing to the next sample, or to the previous one at the end. Half of it is the first step,
    // so a climb starts by looking midway between neighbours.
    const auto step = [](const std::vector<double>& at, size_t i) {
      return at.size() < 2 ? 0 : i + 1 < at.size() ? at[i + 1] - at[i] : at[i] - at[i - 1];
    };
    const double steps[2] = {0.5 * step(values[0], samples[k].i), 0.5 * step(values[1], samples[k].j)};
    // Each climb may win, since a lower sample can stand beside a higher top.
    distance_ = std::max(distance_, Climb(distance, x, isCurve ? 1 : 2, steps, low, high));
  }
  return 0;
}
