#pragma once

#include "VekCrvLimits.h"
#include "VekCrvParam.h"
#include "VekOzmOperator.h"

class VekCartesianPoint;
class VekCurve;
class VekEdgeCurve;
class VekPointOnCurve;
class VekPointOnEdgeCurve;

// Intersects two curves of the same factory. Finds isolated points, and confusions: stretches along which the curves
// coincide within the tolerance.
//
// Every place is reported once. The closing point of a closed curve is reported at both of its ends, unless an end of
// the first curve lies there, or both curves lie in one parameter plane. Places inside a confusion are not reported as
// points. Points are sorted along the first curve, up or down; those that replace a confusion come last.
//
// After a run, both cursors stand before the first solution. Getters called without a current solution raise
// InvalidGetUse; those called with another curve than the two operands raise InvalidArgument.
//
// The operator can be run again: options are kept, and results are replaced. It keeps both curves locked. Created by
// VekCreateIntersection (pelmora/factories/IntersectionFactories.h).
class PELMORA_EXPORT VekIntersectionCrvCrv : public VekOzmOperator {
 public:
  explicit VekIntersectionCrvCrv(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // --- Points
  virtual int GetNumberOfPoints() const = 0;
  virtual int GetNumberOfPointSolutions() const = 0;  // deprecated: writes that to the trace output
  virtual void BeginningPoint() = 0;
  virtual VekBoolean NextPoint() = 0;
  virtual VekCartesianPoint* GetCartesianPoint() const = 0;  // creates a point in the factory
  // These read the place on the given curve. If both operands are the same curve, use `side` 1 or 2 to choose one.
  virtual VekPointOnCurve* GetPointOnCurve(const VekCurve* curve, int side = 0) const = 0;  // creates a point, too
  virtual void GetCurveParam(const VekCurve* curve, VekCrvParam& param, int side = 0) const = 0;  // other sides: as is
  virtual VekCrvParam GetCurveParam(const VekCurve* curve, int side = 0) const = 0;

  // --- Confusions
  virtual int GetNumberOfCurves() const = 0;
  virtual int GetNumberOfCurveSolutions() const = 0;  // deprecated: writes that to the trace output
  virtual void BeginningCurve() = 0;
  virtual VekBoolean NextCurve() = 0;
  virtual VekCrvLimits GetCurveLimits(const VekCurve* curve) const = 0;
  virtual void GetCurveLimits(const VekCurve* curve, VekCrvLimits& limits) const = 0;
  // Creates the edge curve of both curves along the confusion, and points at its ends. They belong to the caller. The
  // start lies before the end on the edge curve; for that, this call may exchange the first and the second extremity,
  // so call it before you read these. Gives null for everything without a current confusion.
  virtual VekEdgeCurve* GetEdgeCurve(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end) = 0;

  // --- Options, kept from run to run
  virtual void SetCurve(VekCurve* second) = 0;   // replaces the second curve; deletes its limits and all results
  virtual void SetTolerance(double length) = 0;  // the factory's resolution by default
  virtual void UseLimits(const VekCrvLimits* first, const VekCrvLimits* second) = 0;  // copied; null keeps what was set

  // --- The current confusion again
  // Returns whether the confusion reaches ends of the limits at two places. If so, it is certainly not a mere tangency.
  virtual VekBoolean GetTangentialWarningDiagnostic() const = 0;
  virtual void GetFirstConfusionParam(VekCrvParam& onFirst, VekCrvParam& onSecond) const = 0;
  virtual void GetSecondConfusionParam(VekCrvParam& onFirst, VekCrvParam& onSecond) const = 0;
  // Gives the place inside the confusion where the curves are closest; without SetReconvergence, the first extremity.
  virtual void GetBestConfusionParam(VekCrvParam& onFirst, VekCrvParam& onSecond) const = 0;

  // --- Options again
  virtual void Force3DCompute(VekBoolean on) = 0;  // never in the parameter plane of a common surface
  virtual void SetReconvergence(int on) = 0;       // searches the best parameters of every confusion
  virtual void SetPlaneMethod(VekBoolean on) = 0;  // solves coplanar pieces in their plane, at every level
};
