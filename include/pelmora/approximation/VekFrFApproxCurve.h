#pragma once

#include "VekOzmOperator.h"
#include "VekRawColl.h"

class VekCurve;
class VekKnotVector;

// Approximates a curve by one NURBS curve within a tolerance. A curve on a surface gives a p-NURBS. Functions of u and
// v must stay within the limits of their surface, or run on over its seam: otherwise there is no result.
//
// The result has the parameters of the input and belongs to the factory. Run returns 0 when there is a result.
// GetDeviation returns its largest distance from the input, which exceeds the tolerance only when the limits on degree
// and arcs allow no better curve. Created by VekCreateFrFApproxCurve (pelmora/factories/ApproximationFactories.h).
class PELMORA_EXPORT VekFrFApproxCurve : public VekOzmOperator {
 public:
  explicit VekFrFApproxCurve(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // 5 by default, and for -1. Without `minimizeArcs`, a higher degree is used only when 5 does not suffice.
  virtual void SetMaximumDegree(int degree, bool minimizeArcs) = 0;
  // 1024 by default, by the oldest rules 64. 0: as many as needed.
  virtual void SetMaximumNumberOfSegments(int arcs) = 0;
  virtual void SetInternalMinLength(double length) = 0;  // shorter arcs are not cut; the tolerance by default
  virtual VekCurve* GetCurve() = 0;                      // null without a successful run
  virtual double GetDeviation() = 0;                     // -1 before a run
  // Where a cut is needed, it is made at one of these parameters if possible. Those of first rank are always cut.
  virtual void SetPreferenceCuts(const VekRawColldouble& parameters) = 0;
  virtual void SetFirstRankPreferenceCuts(const VekRawColldouble& parameters) = 0;
  // The order up to which the result has the same derivatives as the input at its ends: 0, 1 or 2; 1 by default.
  virtual void SetSideContinuities(int left, int right) = 0;
  virtual void SetSideContinuity(int both) = 0;
  virtual void SetInternalContinuity(int order) = 0;  // between arcs; 2 by default
  // Gives the result these knots, stretched over the parameters of the input. `keepMultiplicities`: 1 also keeps their
  // degree.
  virtual void SetKnotVector(const VekKnotVector* knots, int keepMultiplicities) = 0;
  virtual void SetMinDegree(int degree) = 0;
  virtual void SetToleranceIn3D() = 0;    // measures the tolerance in space for a curve on a surface
  virtual void SetDoubleInsertion() = 0;  // bridges a break of the input by a short arc
  virtual void SetC0Knots() = 0;          // breaks of the input may stay
};
