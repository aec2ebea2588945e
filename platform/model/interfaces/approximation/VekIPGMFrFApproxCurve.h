/*
 * Controls the approximation of a curve and hands out its result. The setters bound degree, arcs
 * and continuity and propose cuts; GetCurve and GetDeviation return the curve and how far it
 * deviates.
 */
#pragma once

#include "VekIPGMOperator.h"
#include "VekRawColl.h"

class VekCurve;
class VekKnotVector;

// The protected interface of VekFrFApproxCurve, whose header describes each operation.
class PELMORA_EXPORT VekIPGMFrFApproxCurve : public VekIPGMOperator {
 public:
  virtual void SetMaximumDegree(int degree, bool minimizeArcs) = 0;
  virtual void SetMaximumNumberOfSegments(int arcs) = 0;
  virtual void SetInternalMinLength(double length) = 0;
  virtual VekCurve* GetCurve() = 0;
  virtual double GetDeviation() = 0;
  virtual void SetPreferenceCuts(const VekRawColldouble& parameters) = 0;
  virtual void SetFirstRankPreferenceCuts(const VekRawColldouble& parameters) = 0;
  virtual void SetSideContinuities(int left, int right) = 0;
  virtual void SetSideContinuity(int both) = 0;
  virtual void SetInternalContinuity(int order) = 0;
  // A spline of degree d is at least d - m times continuously differentiable at a knot of
  // multiplicity m: degree 5 with multiplicity 3 gives C2. Multiplicities therefore decide
  // continuity.
  virtual void SetKnotVector(const VekKnotVector* knots, int keepMultiplicities) = 0;
  virtual void SetMinDegree(int degree) = 0;
  virtual void SetToleranceIn3D() = 0;
  virtual void SetDoubleInsertion() = 0;
  virtual void SetC0Knots() = 0;
};

inline constexpr GUID IID_VekIPGMFrFApproxCurve = VekMakeInterfaceId("VekIPGMFrFApproxCurve");
