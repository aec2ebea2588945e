/*
 * Integrates the speed of a curve between two parameters and keeps the sum as a signed length. Run
 * splits the stretch into parts, integrates each with a function of its own and negates the sum
 * when the first parameter lies behind the second. A missing curve or equal ends leave zero.
 */
#include "pelmora/mass/VekPCrvLengthUV.h"

#include <memory>

#include "VekArcParts.h"
#include "VekCrvLimits.h"
#include "VekFactoryTools.h"
#include "VekLocked.h"
#include "VekMathFunctionX.h"
#include "VekMathInterval.h"
#include "VekPCurve.h"
#include "pelmora/distance/VekEquationNormDerivPCrvUV.h"

VekPCrvLengthUV::VekPCrvLengthUV(VekSoftwareConfiguration* configuration, const VekCrvParam& first,
                                 const VekCrvParam& second, VekPCurve* curve, double tolerance)
    : tolerance_(tolerance), first_(first), second_(second), curve_(curve), configuration_(configuration) {}

void VekPCrvLengthUV::Run() {
  length_ = 0;
  if (VekReportMissing(curve_)) return;
  if (IsEqualForCrvParam(first_, second_, curve_, nullptr, configuration_.Get())) return;
  const bool isForward = first_ < second_;
  const VekCrvParam &low = isForward ? first_ : second_, &high = isForward ? second_ : first_;
  const VekLocked<const VekCurve> lock(curve_);
  const std::vector<VekArcPart> parts = VekGetArcParts(*curve_, VekCrvLimits(low, high, 1));
  for (const auto& [arc, from, to] : parts) {
    const std::unique_ptr<VekMathFunctionX> speed(VekCreateEquationNormDerivPCrvUV(configuration_.Get(), curve_, arc));
    // Equal shares keep the errors together within the tolerance: 0.001 over 4 parts gives 0.00025
    // for each.
    length_ += speed->Integrate(VekMathInterval(from, to), tolerance_ / static_cast<double>(parts.size()));
  }
  if (!isForward) length_ = -length_;
}
