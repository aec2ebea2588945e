#pragma once

#include "VekOzmOperator.h"
#include "VekRawColl.h"

class VekNurbsSurface;

// Replaces a surface, given as geometry or by functions, by one NURBS surface within a tolerance.
//
// The result runs over the parameters of the input and belongs to the factory. Run returns 0 when there is one. The
// deviation reports how far it lies from the input: above the tolerance only when the limits on degrees and patches
// leave no better surface.
class PELMORA_EXPORT VekFrFApproxSurface : public VekOzmOperator {
 public:
  explicit VekFrFApproxSurface(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // 5 by default, also for -1. Without `minimizeArcs` higher degrees are only used where 5 does not do.
  virtual void SetMaxDegree(int u, int v, bool minimizeArcs) = 0;
  virtual void SetMaxNbPatches(int u, int v) = 0;        // 0: as many as needed
  virtual void SetInternalMinLength(double length) = 0;  // patches shorter than it are not cut
  virtual VekNurbsSurface* GetResult() = 0;              // null without a successful run
  virtual double GetDeviation() = 0;
  // Cuts that are needed are preferably made at these parameters; mandatory ones come before the others.
  virtual void SetPreferenceCuts(const VekRawColldouble& u, const VekRawColldouble& v) = 0;
  virtual void SetMandatoryCuts(const VekRawColldouble& u, const VekRawColldouble& v) = 0;
  // No cut closer to a centre than its radius.
  virtual void SetForbiddenCutZones(const VekRawColldouble& centresU, const VekRawColldouble& radiiU,
                                    const VekRawColldouble& centresV, const VekRawColldouble& radiiV) = 0;
  virtual void SetPolesFunctionSwitch() = 0;              // accepted: both directions are treated alike,
  virtual void SetIsoParamOfSecondApprox(int which) = 0;  // likewise
  virtual void SetMinDegree(int u, int v) = 0;
  virtual void SetOrderIfOneArc(int u, int v) = 0;       // derivatives kept at the borders of a single patch
  virtual void SetInternalContinuity(int u, int v) = 0;  // between patches; 2 by default
  virtual void SetDoubleInsertion() = 0;                 // a narrow patch bridges a break of the input
  virtual void SetC0Knots() = 0;                         // breaks of the input may stay
  virtual void GetNumberOfDoubleInsertions(int& u, int& v) = 0;
  // When the limits keep the deviation along u above this, no patches are spent on v. Off by default.
  virtual void SetMaxUsefulDeviation(double deviation) = 0;
  virtual int GetToleranceDiagnostic() = 0;  // 1: a patch outside the tolerance could not be cut
};
