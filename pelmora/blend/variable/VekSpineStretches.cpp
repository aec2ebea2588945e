#include "VekSpineStretches.h"

#include <algorithm>
#include <cmath>

#include "VekBlendConditions.h"

bool VekSpineStretch::IsAcross(const VekMathVector& place, double room) const {
  const VekMathVector arm = place - middle;
  return std::fabs(arm * way) <= room + reach + arm.Norm() * turn;
}

std::vector<VekSpineStretch> VekCutSpine(const VekBlendSide& spine, const VekMathInterval& range,
                                         const VekMathFunctionX* first, const VekMathFunctionX* second) {
  constexpr int kStretches = 40, kSamples = 4;  // steps in each
  constexpr double kUnseen = 1.2;
  const VekMathFunctionX* const laws[2] = {first, second ? second : first};
  std::vector<VekSpineStretch> stretches(kStretches);
  for (int k = 0; k < kStretches; ++k) {
    VekSpineStretch& stretch = stretches[size_t(k)];
    const auto locate = [&](double part) { return std::lerp(range.GetMin(), range.GetMax(), (k + part) / kStretches); };
    VekMathVector place[2];
    spine.EvalCurve(locate(0.5), place, 1);
    stretch.middle = place[0], stretch.way = place[1] / place[1].Norm();
    stretch.reach = stretch.turn = 0;
    for (int sample = 0; sample <= kSamples; ++sample) {
      const double t = locate(double(sample) / kSamples);
      spine.EvalCurve(t, place, 1);
      stretch.reach = std::max(stretch.reach, kUnseen * (place[0] - stretch.middle).Norm());
      stretch.turn = std::max(stretch.turn, kUnseen * (place[1] / place[1].Norm() - stretch.way).Norm());
      for (int i = 0; i < 2; ++i) {
        const double size = laws[i] ? VekEvalLaw(*laws[i], spine, t) : 0;
        stretch.low[i] = sample == 0 ? size : std::min(stretch.low[i], size);
        stretch.high[i] = sample == 0 ? size : std::max(stretch.high[i], size);
      }
    }
    for (int i = 0; i < 2; ++i) {
      const double more = (kUnseen - 1) * (stretch.high[i] - stretch.low[i]);
      stretch.low[i] -= more, stretch.high[i] += more;
    }
  }
  return stretches;
}
