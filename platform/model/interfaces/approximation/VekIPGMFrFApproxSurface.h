/*
 * Controls the approximation of a surface by one NURBS surface and hands out the result with its
 * deviation. Most settings take a value for each parameter direction, so the two can be limited
 * independently.
 */
#pragma once

#include "VekIPGMOperator.h"
#include "VekRawColl.h"

class VekNurbsSurface;

// The protected interface of VekFrFApproxSurface, whose header describes each operation.
class PELMORA_EXPORT VekIPGMFrFApproxSurface : public VekIPGMOperator {
 public:
  virtual void SetMaxDegree(int u, int v, bool minimizeArcs) = 0;
  // The limits count per direction: 4 and 3 allow a grid of up to 12 patches.
  virtual void SetMaxNbPatches(int u, int v) = 0;
  virtual void SetInternalMinLength(double length) = 0;
  virtual VekNurbsSurface* GetResult() = 0;
  virtual double GetDeviation() = 0;
  virtual void SetPreferenceCuts(const VekRawColldouble& u, const VekRawColldouble& v) = 0;
  virtual void SetMandatoryCuts(const VekRawColldouble& u, const VekRawColldouble& v) = 0;
  virtual void SetIsoParamOfSecondApprox(int which) = 0;
  virtual void SetMinDegree(int u, int v) = 0;
  virtual void SetOrderIfOneArc(int u, int v) = 0;
  virtual void SetInternalContinuity(int u, int v) = 0;
  // This switch and SetC0Knots take no argument, and no function declared here turns them off
  // again.
  virtual void SetDoubleInsertion() = 0;
  virtual void SetC0Knots() = 0;
  virtual void GetNumberOfDoubleInsertions(int& u, int& v) = 0;
  virtual void SetMaxUsefulDeviation(double deviation) = 0;
  virtual int GetToleranceDiagnostic() = 0;
};

inline constexpr GUID IID_VekIPGMFrFApproxSurface = VekMakeInterfaceId("VekIPGMFrFApproxSurface");
