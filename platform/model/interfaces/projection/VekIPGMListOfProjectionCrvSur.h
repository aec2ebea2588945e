/*
 * Abstract contract for an operator whose curve results come as an array of lists instead of
 * through a cursor.
 */
#pragma once

#include "VekIPGMOperator.h"
#include "VekLists.h"

// The protected interface of VekListOfProjectionCrvSur, whose header describes each operation.
class PELMORA_EXPORT VekIPGMListOfProjectionCrvSur : public VekIPGMOperator {
 public:
  // The array comes back through the reference, replacing the caller's pointer; the int is a
  // separate result.
  virtual int GetResult(VekListPtrVekPCurve**& lists) = 0;
  virtual void SetMaxDistance(double distance) = 0;
  // The overloads narrow from a curve and surface pair, to a curve, to the whole; the integers are
  // non-const references, so literals cannot be passed.
  virtual double GetMaxDistance(int& curve, int& surface) = 0;
  virtual double GetMaxDistance(int& curve) = 0;
  virtual double GetMaxDistance() = 0;
};

inline constexpr GUID IID_VekIPGMListOfProjectionCrvSur = VekMakeInterfaceId("VekIPGMListOfProjectionCrvSur");
