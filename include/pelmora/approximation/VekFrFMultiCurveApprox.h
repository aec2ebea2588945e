#pragma once

#include "VekOzmOperator.h"
#include "VekRawColl.h"

class VekFrFNurbsMultiForm;

// Approximates several curves at once, so that all results have the same knots. Elements count from 1: first the
// curves, then the functions. All results have the parameters of one of them, the reference element. Created by
// VekCreateMultiCurveApprox (pelmora/factories/ApproximationFactories.h).
class PELMORA_EXPORT VekFrFMultiCurveApprox : public VekOzmOperator {
 public:
  explicit VekFrFMultiCurveApprox(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual VekFrFNurbsMultiForm* GetResult(int i) = 0;  // the caller deletes it; null before a successful run
  virtual void SetReferenceElement(int i) = 0;         // 1 by default
  virtual double GetDeviation() = 0;                   // the largest of all; -1 before a run
  virtual double GetElementDeviation(int i) = 0;
  virtual void SetElementTolerance(double tolerance, int i) = 0;
  // Makes no cut closer to the ends of an arc than this length along the element; 0 by default. The largest of these
  // lengths counts, or the smallest with SetCombineByMinimum.
  virtual void SetElementSecondTolerance(double tolerance, int i) = 0;
  virtual void SetCombineByMinimum(int byMinimum) = 0;
  virtual void SetElementOrientation(int orientation, int i) = 0;  // -1: runs against the reference
  virtual void SetMaxDegree(int degree) = 0;                       // 5 by default
  virtual void SetMaxNbSegments(int arcs) = 0;                     // 128 by default
  // Cuts are parameters of the element itself. Mandatory ones are always made.
  virtual void SetElementPreferenceCuts(const VekRawColldouble& cuts, int i) = 0;
  virtual void SetElementMandatoryCuts(const VekRawColldouble& cuts, int i) = 0;
  virtual void SetContinuity(int order) = 0;  // between arcs; 2 by default
  virtual void SetSideContinuities(int start, int end) = 0;
  virtual void SetSideContinuity(int both) = 0;
};
