#pragma once

#include "VekLists.h"
#include "pelmora/comparison/PCurveDataElement.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekUnicodeString;

// Reports whether a closed loop of curves on a surface encloses nothing: whether it folds into two sides that run along
// each other, within a tolerance and over their whole length.
class PELMORA_EXPORT VekThinLoopDetector : public VekGeoOperator {
 public:
  enum Outcome { Unknown = -1, InvalidInput = 0, Error = 1, Thin = 2, NotThin = 3 };

  explicit VekThinLoopDetector(VekGeoFactory* factory = nullptr) : VekGeoOperator(factory) {}
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // Returns false and changes nothing for a negative one.
  virtual bool SetTolerance(double tolerance) = 0;
  // The loop is copied. False for an empty one, or when a curve, its limits or its edge index are missing; there is no
  // loop then.
  virtual bool SetInputLoop(const VekListValPCurveDataElement& loop) = 0;
  virtual void SetRecordName(const VekUnicodeString& name) = 0;  // begins the names of files with records

  virtual double GetTolerance() = 0;
  virtual bool GetInputLoop(VekListValPCurveDataElement& loop) = 0;  // false without a loop
  // Run returns 0 when the loop is thin or not, and 1 when that is undecided.
  virtual int GetOutcome() = 0;
  // The curves of both sides of a thin loop, in the order of the loop; else all are unused.
  virtual void GetNumberOfPCurves(int& first, int& second, int& unused) = 0;
  virtual void GetPCurves(VekListPtrVekPCurve& first, VekListPtrVekPCurve& second, VekListPtrVekPCurve& unused) = 0;
};
