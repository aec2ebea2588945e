#pragma once

#include "VekOzmOperator.h"
#include "VekRawColl.h"

class VekCurve;
class VekKnotVector;

// Replaces a curve, given as geometry or by functions, by a NURBS curve within a tolerance; on a support, by a p-NURBS.
//
// The result runs over the parameters of the input and belongs to the factory. Run returns 0 when there is one. The
// deviation reports how far it lies from the input: above the tolerance only when the limits on degree and arcs leave
// no better curve.
class PELMORA_EXPORT VekFrFApproxCurve : public VekOzmOperator {
 public:
  explicit VekFrFApproxCurve(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // 5 by default, also for -1. Without `minimizeArcs` a higher degree is only used where 5 does not do.
  virtual void SetMaximumDegree(int degree, bool minimizeArcs) = 0;
  virtual void SetMaximumNumberOfSegments(int arcs) = 0;  // 0: as many as needed
  virtual void SetInternalMinLength(double length) = 0;   // arcs shorter than it are not cut; the tolerance by default
  virtual VekCurve* GetCurve() = 0;                       // null without a successful run
  virtual double GetDeviation() = 0;                      // -1 before a run
  // Cuts that are needed are preferably made at these parameters; those of first rank come before the others.
  virtual void SetPreferenceCuts(const VekRawColldouble& parameters) = 0;
  virtual void SetFirstRankPreferenceCuts(const VekRawColldouble& parameters) = 0;
  // Orders of the derivatives that the result shares with the input at its ends: 0, 1 or 2.
  virtual void SetSideContinuities(int left, int right) = 0;
  virtual void SetSideContinuity(int both) = 0;
  virtual void SetInternalContinuity(int order) = 0;  // between arcs; 2 by default
  // The result gets these knots, stretched over the input's parameters. `keepMultiplicities`: 1 keeps their degree,
  // too.
  virtual void SetKnotVector(const VekKnotVector* knots, int keepMultiplicities) = 0;
  virtual void SetMinDegree(int degree) = 0;
  virtual void SetToleranceIn3D() = 0;    // of a curve on a support: the tolerance counts in space
  virtual void SetDoubleInsertion() = 0;  // a short arc bridges a break of the input
  virtual void SetC0Knots() = 0;          // breaks of the input may stay
};
