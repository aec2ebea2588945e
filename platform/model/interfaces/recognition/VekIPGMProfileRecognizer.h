/*
 * Abstract contract for recognizing a profile against reference curves. Curves and limits travel
 * in separate lists, so position is what pairs them; entries must be appended to both in the same
 * order.
 */
#pragma once

#include "VekIPGMGeoOperator.h"
#include "VekLists.h"
#include "VekRawColl.h"

// The protected interface of VekProfileRecognizer, whose header describes each operation.
class PELMORA_EXPORT VekIPGMProfileRecognizer : public VekIPGMGeoOperator {
 public:
  virtual void SetTolerance(double tolerance) = 0;
  virtual void SetReferenceCurves(const VekListPtrVekCurve& curves, const VekListPtrVekCrvLimits& limits) = 0;
  virtual void GetProfile(VekListPtrVekCurve& curves, VekListPtrVekCrvLimits& limits,
                          VekRawCollint& orientations) const = 0;
};

inline constexpr GUID IID_VekIPGMProfileRecognizer = VekMakeInterfaceId("VekIPGMProfileRecognizer");
