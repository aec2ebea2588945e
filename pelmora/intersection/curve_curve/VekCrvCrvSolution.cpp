#include "pelmora/intersection/VekCrvCrvSolution.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "VekCurve.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekMathPoint.h"
#include "VekOzmnull.h"
#include "VekPointOnEdgeCurve.h"
#include "VekTolerance.h"
#include "VekToleranceOf.h"
#include "pelmora/framework/VekGeoTools.h"

VekCrvCrvSolution::VekCrvCrvSolution(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                     VekEdgeCurve* edgeCurve, VekCurve* curve1, VekCurve* curve2,
                                     const VekCrvLimits& limits1, const VekCrvLimits& limits2,
                                     const VekCrvParam& start1, const VekCrvParam& start2, const VekCrvParam& end1,
                                     const VekCrvParam& end2, int kind)
    : configuration_(configuration),
      factory_(factory),
      curve_{curve1, curve2},
      limits_{limits1, limits2},
      start_{start1, start2},
      end_{end1, end2},
      edgeCurve_(edgeCurve),
      kind_(kind) {}

VekCrvCrvSolution::~VekCrvCrvSolution() {
  // The edge curve of one that was met by itself is that one.
  if (edgeCurve_ && edgeCurve_ != curve_[0] && !isHandedOut_ && factory_) factory_->Remove(edgeCurve_);
}

void VekCrvCrvSolution::GetCurveLimits(const VekCurve* curve, VekCrvLimits& limits) const {
  for (int i = 0; i < 2; ++i)
    if (curve == curve_[i]) {
      limits = VekCrvLimits(start_[i], end_[i], 1);
      return;
    }
}

void VekCrvCrvSolution::GetFirstConfusionParam(VekCrvParam& on1, VekCrvParam& on2) const {
  on1 = start_[0], on2 = start_[1];
}

void VekCrvCrvSolution::GetSecondConfusionParam(VekCrvParam& on1, VekCrvParam& on2) const {
  on1 = end_[0], on2 = end_[1];
}

VekEdgeCurve* VekCrvCrvSolution::GetEdgeCurve(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end) {
  start = end = nullptr;
  if (kind_ == 1) {
    if (edgeCurve_ && factory_)
      if (VekCurve* first = edgeCurve_->GetNextCurve(nullptr)) {
        const auto create = [&](const VekCrvParam& place) {
          VekCrvParam onFirst;
          edgeCurve_->GetEquivalentParam(place, edgeCurve_, first, onFirst);
          return factory_->CreatePointOnEdgeCurve(first, onFirst, edgeCurve_);
        };
        start = create(edgeCurve_->GetStartLimit()), end = create(edgeCurve_->GetEndLimit());
      }
  } else {
    if (!factory_) {
      VekOzmnull();
      return nullptr;
    }
    if (!edgeCurve_) return nullptr;
    const auto create = [&](const VekCrvParam* place) {
      return curve_[0] == curve_[1]
                 ? factory_->CreatePointOnEdgeCurve(curve_[0], place[0], edgeCurve_)
                 : factory_->CreatePointOnEdgeCurve(curve_[0], place[0], curve_[1], place[1], edgeCurve_);
    };
    start = create(start_), end = create(end_);
    VekCrvParam low, high;
    if (start && end) start->GetParam(low), end->GetParam(high);
    if (low > high) {
      std::swap(start, end);
      for (int i = 0; i < 2; ++i) std::swap(start_[i], end_[i]);
    }
  }
  isHandedOut_ = isHandedOut_ || edgeCurve_;
  return edgeCurve_;
}

void VekCrvCrvSolution::EvaluateExtremityConfusion(VekBoolean& isPoint, VekBoolean& ambiguous, VekCrvParam& on1,
                                                   VekCrvParam& on2) {
  const double resolution = factory_ ? factory_->GetResolution() : 0;
  isPoint = ambiguous = tangentialWarning_ = 0;
  bool hasEnd = false;
  for (int k = 0; k < 2; ++k) {
    const bool rises = start_[k] < end_[k];
    const VekCrvParam near = rises ? limits_[k].GetLow() : limits_[k].GetHigh(),
                      far = rises ? limits_[k].GetHigh() : limits_[k].GetLow();
    for (const bool atStart : {true, false}) {
      const VekCrvParam* end = atStart ? start_ : end_;
      if (!VekGeoTools::VekGetConfusion(factory_, configuration_.Get(), end[k], atStart ? near : far, curve_[k],
                                        resolution, 0))
        continue;
      if (!hasEnd) {
        on1 = end[0], on2 = end[1], hasEnd = true;
      } else if (!IsEqualForCrvParam(on1, end[0], curve_[0], nullptr, configuration_.Get())) {
        tangentialWarning_ = ambiguous = 1;
        return;
      }
    }
  }
  // Curves that coincide begin to do so at an end of one of them, too, and go on: that is no tangency.
  VekCrvParam at1, at2;
  const Shape shape = FindTangency(at1, at2);
  if (hasEnd) {
    isPoint = shape != Shape::Coincident;
  } else if (shape == Shape::Tangent) {
    isPoint = 1, on1 = at1, on2 = at2;
  }
}

// Newton's method for the place where the distance is stationary, from the middle of the stretch.
VekCrvCrvSolution::Shape VekCrvCrvSolution::FindTangency(VekCrvParam& on1, VekCrvParam& on2) const {
  const VekTolerance& tolerance = VekToleranceOf(factory_);
  const double relative = tolerance.RelativeEpsilon(), small = tolerance.SquareEpsg();
  VekCrvParam t[2];
  double low[2], high[2];
  for (int i = 0; i < 2; ++i) {
    t[i].SetParam(0.5, start_[i], end_[i]);
    low[i] = std::min(start_[i].GetParam(), end_[i].GetParam());
    high[i] = std::max(start_[i].GetParam(), end_[i].GetParam());
  }
  double previous = 0;
  for (int iteration = 0; iteration < 20; ++iteration) {
    VekMathPoint p[2];
    VekMathVector d1[2], d2[2];
    for (int i = 0; i < 2; ++i)
      curve_[i]->Eval(t[i], VekCrvEvalCommand::EvalUpToSecondDerivative, &p[i], &d1[i], &d2[i]);
    const VekMathVector between = p[0] - p[1];
    const double g1 = between * d1[0], g2 = -(between * d1[1]), a = d1[0].SquareNorm(), b = d1[1].SquareNorm(),
                 c = -(d1[0] * d1[1]), h11 = between * d2[0] + a, h22 = b - between * d2[1], det = h11 * h22 - c * c;
    if (std::fabs(det) <= std::max(a + b, a * b) * relative) return iteration == 0 ? Shape::Coincident : Shape::Unclear;
    const double gradient = g1 * g1 + g2 * g2;
    if (iteration > 0 && gradient < (a + b + 1) * small && previous <= gradient) {
      on1 = t[0], on2 = t[1];
      return between.Norm() <= tolerance.Resolution() ? Shape::Tangent : Shape::Unclear;
    }
    previous = gradient;
    const double next[2] = {t[0].GetParam() - (h22 * g1 - c * g2) / det, t[1].GetParam() - (h11 * g2 - c * g1) / det};
    for (int i = 0; i < 2; ++i) {
      if (!(next[i] >= low[i] && next[i] <= high[i])) return Shape::Unclear;
      t[i].SetParam(next[i]);
    }
  }
  return Shape::Unclear;
}
