#pragma once

#include "VekIOzmOperator.h"

class VekCrvLimits;
class VekCrvParam;
class VekEdgeCurve;

// The public interface of VekEdgeCurveComputation, whose header describes each operation.
class PELMORA_EXPORT VekIOzmEdgeCurveComputation : public VekIOzmOperator {
 public:
  virtual VekEdgeCurve* GetEdgeCurve() const = 0;
  virtual void SetParams(const VekCrvParam& start1, const VekCrvParam& end1, const VekCrvParam& start2,
                         const VekCrvParam& end2) = 0;
  virtual void SetLimits(const VekCrvLimits& limits1, const VekCrvLimits& limits2) = 0;
  virtual void SetMaxGap(double gap) = 0;
};

inline constexpr GUID IID_VekIOzmEdgeCurveComputation = VekMakeInterfaceId("VekIOzmEdgeCurveComputation");
