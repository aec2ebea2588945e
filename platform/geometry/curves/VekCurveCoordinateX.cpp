#include "VekCurveCoordinateX.h"

#include <algorithm>
#include <atomic>
#include <cmath>

#include "VekCurve.h"
#include "VekMathInterval.h"

namespace {
struct LastValue {
  uint64_t stamp = 0;
  unsigned changes = 0;
  int arc = 0, orders = 0;
  double local = 0;
  double rows[12];
};
thread_local LastValue lastValue;
}  // namespace

VekCurveCoordinateX::VekCurveCoordinateX(const VekCurve* curve, int arc, int coordinate, uint64_t stamp)
    : VekMathAnalyticFunctionX(0x7F), curve_(curve), arc_(arc), coordinate_(coordinate), stamp_(stamp) {}

uint64_t VekCurveCoordinateX::MakeStamp() {
  static std::atomic<uint64_t> last{0};
  return ++last;
}

void VekCurveCoordinateX::EvalJet(double t, int order, double* jet) const {
  int arc = arc_;
  double local = t;
  if (arc == kWhole) curve_->GetParamReference()->Locate(t, arc, local);
  const int orders = (2 << order) - 1;
  const unsigned changes = curve_->GetChangeCounter();
  LastValue& last = lastValue;
  if (last.stamp != stamp_ || last.local != local || last.arc != arc || last.changes != changes ||
      (last.orders & orders) != orders) {
    last.stamp = 0;  // an evaluation that throws leaves nothing behind
    curve_->EvalLocal(arc, local, orders, last.rows);
    last.stamp = stamp_, last.local = local, last.arc = arc, last.changes = changes, last.orders = orders;
  }
  for (int o = 0; o <= order; ++o) jet[o] = last.rows[3 * o + coordinate_];
}

void VekCurveCoordinateX::EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const {
  const double low = std::min(t.GetMin(), t.GetMax()), high = std::max(t.GetMin(), t.GetMax());
  const int known = std::min(order, 2), orders = (2 << known) - 1;
  VekMathInterval images[9];
  if (arc_ != kWhole) {
    curve_->EvalInterval(arc_, low, high, orders, images);
    for (int o = 0; o <= known; ++o) jet[o] = images[3 * o + coordinate_];
  } else {  // the union over all arcs touched
    int first, last;
    double start, end;
    curve_->GetParamReference()->Locate(low, first, start);
    curve_->GetParamReference()->Locate(high, last, end);
    for (int arc = first; arc <= last; ++arc) {
      VekCrvLimits span;
      curve_->GetInternalArcLimits(arc, span);
      curve_->EvalInterval(arc, arc == first ? start : 0, arc == last ? end : span.GetHigh().GetLocalParam(), orders,
                           images);
      for (int o = 0; o <= known; ++o) {
        const VekMathInterval& image = images[3 * o + coordinate_];
        jet[o] = arc == first ? image
                              : VekMathInterval(std::min(jet[o].GetMin(), image.GetMin()),
                                                std::max(jet[o].GetMax(), image.GetMax()));
      }
    }
  }
  // Not offered as an enclosure: the spread of the third derivative at a few places.
  for (int o = 3; o <= order; ++o) {
    double least = HUGE_VAL, most = -HUGE_VAL;
    for (int i = 0; i <= 4; ++i) {
      double point[4];
      EvalJet(low + (high - low) * i / 4, 3, point);
      least = std::min(least, point[3]), most = std::max(most, point[3]);
    }
    jet[o] = VekMathInterval(least - 0.1 * (most - least), most + 0.1 * (most - least));
  }
}

VekMathFunctionX* VekCurveCoordinateX::Duplicate() const { return new VekCurveCoordinateX(*this); }

const VekTolerance& VekCurveCoordinateX::GetTolerance() const { return curve_->GetToleranceObject(); }
