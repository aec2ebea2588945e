#pragma once

#include "VekOzmOperator.h"
#include "VekRawColl.h"

class VekNurbsSurface;

// Approximates a surface, given as geometry or by functions, by one NURBS surface within a tolerance.
//
// The result has the parameters of the input and belongs to the factory. Run returns 0 when there is a result.
// GetDeviation returns its largest distance from the input, which exceeds the tolerance only when the limits on degrees
// and patches allow no better surface. Created by VekCreateFrFApproxSurface
// (pelmora/factories/ApproximationFactories.h).
class PELMORA_EXPORT VekFrFApproxSurface : public VekOzmOperator {
 public:
  explicit VekFrFApproxSurface(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // 5 by default, and for -1. Without `minimizeArcs`, higher degrees are used only when 5 does not suffice.
  virtual void SetMaxDegree(int u, int v, bool minimizeArcs) = 0;
  virtual void SetMaxNbPatches(int u, int v) = 0;        // 64 by default; 0: as many as needed
  virtual void SetInternalMinLength(double length) = 0;  // shorter patches are not cut
  virtual VekNurbsSurface* GetResult() = 0;              // null without a successful run
  virtual double GetDeviation() = 0;
  // Where a cut is needed, it is made at one of these parameters if possible. Mandatory cuts are always made.
  virtual void SetPreferenceCuts(const VekRawColldouble& u, const VekRawColldouble& v) = 0;
  virtual void SetMandatoryCuts(const VekRawColldouble& u, const VekRawColldouble& v) = 0;
  // Makes no cut closer to a centre than its radius.
  virtual void SetForbiddenCutZones(const VekRawColldouble& centresU, const VekRawColldouble& radiiU,
                                    const VekRawColldouble& centresV, const VekRawColldouble& radiiV) = 0;
  virtual void SetPolesFunctionSwitch() = 0;              // no effect
  virtual void SetIsoParamOfSecondApprox(int which) = 0;  // no effect
  virtual void SetMinDegree(int u, int v) = 0;
  virtual void SetOrderIfOneArc(int u, int v) = 0;       // derivatives kept at the borders of a single patch
  virtual void SetInternalContinuity(int u, int v) = 0;  // between patches; 2 by default
  virtual void SetDoubleInsertion() = 0;                 // bridges a break of the input by a narrow patch
  virtual void SetC0Knots() = 0;                         // breaks of the input may stay
  virtual void GetNumberOfDoubleInsertions(int& u, int& v) = 0;
  // When the deviation along u stays above this value for want of patches, no patches are spent on v. Off by default.
  virtual void SetMaxUsefulDeviation(double deviation) = 0;
  virtual int GetToleranceDiagnostic() = 0;  // 1: a patch outside the tolerance could not be cut
};
