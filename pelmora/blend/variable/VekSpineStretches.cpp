#include "VekSpineStretches.h"

#include <algorithm>
#include <cmath>

#include "VekBlendConditions.h"
#include "VekSectionCells.h"

bool VekSpineStretch::IsAcross(const VekMathVector& place, double room) const {
  const VekMathVector arm = place - middle;
  return std::fabs(arm * way) <= room + reach + arm.Norm() * turn;
}

static VekMathVector GetBend(const VekMathVector* derivatives) { return derivatives[2] / derivatives[1].SquareNorm(); }

std::vector<VekSpineStretch> VekCutSpine(const VekBlendSide& spine, const VekMathInterval& range,
                                         const VekMathFunctionX* first, const VekMathFunctionX* second) {
  constexpr int kStretches = 40, kSamples = 4;  // steps in each
  constexpr double kUnseen = 1.2;
  const VekMathFunctionX* const laws[2] = {first, second ? second : first};
  std::vector<VekSpineStretch> stretches(kStretches);
  for (int k = 0; k < kStretches; ++k) {
    VekSpineStretch& stretch = stretches[size_t(k)];
    const auto locate = [&](double part) { return std::lerp(range.GetMin(), range.GetMax(), (k + part) / kStretches); };
    VekMathVector place[3];
    stretch.range = {locate(0), locate(1)};
    spine.EvalCurve(locate(0.5), place, 2);
    stretch.middle = place[0], stretch.way = place[1] / place[1].Norm();
    stretch.bend = GetBend(place);
    stretch.reach = stretch.turn = stretch.stray = 0;
    for (int sample = 0; sample <= kSamples; ++sample) {
      const double t = locate(double(sample) / kSamples);
      spine.EvalCurve(t, place, 2);
      stretch.reach = std::max(stretch.reach, kUnseen * (place[0] - stretch.middle).Norm());
      stretch.turn = std::max(stretch.turn, kUnseen * (place[1] / place[1].Norm() - stretch.way).Norm());
      stretch.stray = std::max(stretch.stray, kUnseen * (GetBend(place) - stretch.bend).Norm());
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

// Behind the centre of curvature the planes across a spine come back: another place of it is nearer.
static bool IsBehind(const VekSpineStretch& stretch, const VekSectionCells& cells) {
  const VekMathVector way = (cells.middles[0] + cells.middles[1]) * 0.5 - stretch.middle;
  const double room = 0.5 * (cells.reaches[0] + cells.reaches[1]) + stretch.reach;
  return way * stretch.bend > 1 + room * stretch.bend.Norm() + (way.Norm() + room) * stretch.stray;
}

bool VekFindStretches(const std::vector<VekSpineStretch>& spine, const VekSectionCells& cells,
                      const std::function<bool(const VekSpineStretch&)>& mayHold) {
  bool isAny = false;
  for (const VekSpineStretch& stretch : spine) {
    if (!cells.onSpine.Contains(stretch.range.Middle()) || IsBehind(stretch, cells) || !mayHold(stretch)) continue;
    isAny = true, cells.places->stretches.push_back(stretch.range);
  }
  return isAny;
}
