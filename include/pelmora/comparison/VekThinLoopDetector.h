#pragma once

#include "VekLists.h"
#include "pelmora/comparison/PCurveDataElement.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekUnicodeString;

// Finds out whether a closed loop of curves on a surface is thin: it encloses nothing, because it consists of two sides
// that run along each other over their whole length, within a tolerance. Created by VekCreateThinLoopDetector
// (pelmora/factories/ComparisonFactories.h).
class PELMORA_EXPORT VekThinLoopDetector : public VekGeoOperator {
 public:
  enum Outcome { Unknown = -1, InvalidInput = 0, Error = 1, Thin = 2, NotThin = 3 };

  explicit VekThinLoopDetector(VekGeoFactory* factory = nullptr) : VekGeoOperator(factory) {}
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // Returns false, and changes nothing, for a negative tolerance.
  virtual bool SetTolerance(double tolerance) = 0;
  // Copies the loop. Returns false when it is empty, or when a curve, its limits or its edge index are missing; the
  // operator then has no loop.
  virtual bool SetInputLoop(const VekListValPCurveDataElement& loop) = 0;
  virtual void SetRecordName(const VekUnicodeString& name) = 0;  // the names of record files begin with it

  virtual double GetTolerance() = 0;
  virtual bool GetInputLoop(VekListValPCurveDataElement& loop) = 0;  // false without a loop
  // Returns an Outcome. Run itself returns 0 when the question was decided, else 1.
  virtual int GetOutcome() = 0;
  // Give the curves of both sides of a thin loop, in its order. Of any other loop, all curves are unused.
  virtual void GetNumberOfPCurves(int& first, int& second, int& unused) = 0;
  virtual void GetPCurves(VekListPtrVekPCurve& first, VekListPtrVekPCurve& second, VekListPtrVekPCurve& unused) = 0;
};
