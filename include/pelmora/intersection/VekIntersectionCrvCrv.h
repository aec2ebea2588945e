#pragma once

#include "VekCrvLimits.h"
#include "VekCrvParam.h"
#include "VekOzmOperator.h"

class VekCartesianPoint;
class VekCurve;
class VekEdgeCurve;
class VekPointOnCurve;
class VekPointOnEdgeCurve;

// Where two curves of one factory meet: isolated points, and confusions, which are stretches along which the curves run
// together within the tolerance.
//
// Every place is reported once; only the closing point of a curve stands at both of its ends, unless an end of the
// first curve lies on it, or both curves lie in one parameter plane. Places in a confusion do not count as points.
// Points come monotonously along the first curve, rising or falling; those that replace a confusion come last. Both
// cursors stand before the first solution after a run. Reading without a current solution raises InvalidGetUse, a curve
// that is no operand InvalidArgument.
//
// The operator may be run again; options stay as they are set, results are made anew. It keeps both curves locked as
// long as it holds them.
class PELMORA_EXPORT VekIntersectionCrvCrv : public VekOzmOperator {
 public:
  explicit VekIntersectionCrvCrv(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // --- Points ---
  virtual int GetNumberOfPoints() const = 0;
  virtual int GetNumberOfPointSolutions() const = 0;  // deprecated: says so on the trace output
  virtual void BeginningPoint() = 0;
  virtual VekBoolean NextPoint() = 0;
  virtual VekCartesianPoint* GetCartesianPoint() const = 0;  // a new one of the factory
  // On the given operand. `side` 0 finds it by its pointer, 1 and 2 name it, when both are one curve.
  virtual VekPointOnCurve* GetPointOnCurve(const VekCurve* curve, int side = 0) const = 0;  // a new one of the factory
  virtual void GetCurveParam(const VekCurve* curve, VekCrvParam& param, int side = 0) const = 0;  // other sides: as is
  virtual VekCrvParam GetCurveParam(const VekCurve* curve, int side = 0) const = 0;

  // --- Confusions ---
  virtual int GetNumberOfCurves() const = 0;
  virtual int GetNumberOfCurveSolutions() const = 0;  // deprecated: says so on the trace output
  virtual void BeginningCurve() = 0;
  virtual VekBoolean NextCurve() = 0;
  virtual VekCrvLimits GetCurveLimits(const VekCurve* curve) const = 0;
  virtual void GetCurveLimits(const VekCurve* curve, VekCrvLimits& limits) const = 0;
  // The edge curve on both operands along the confusion, the caller's from now on, with new points at its ends. The
  // start lies before the end on the edge curve; to keep that, the first and the second extremity may be exchanged: ask
  // for the edge curve before the extremities. All null without a current confusion.
  virtual VekEdgeCurve* GetEdgeCurve(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end) = 0;

  // --- Options, kept from run to run ---
  virtual void SetCurve(VekCurve* second) = 0;   // replaces the second curve; its limits and all results go
  virtual void SetTolerance(double length) = 0;  // the factory's resolution by default
  virtual void UseLimits(const VekCrvLimits* first, const VekCrvLimits* second) = 0;  // copied; null keeps what was set

  // --- The current confusion again ---
  // Whether it reaches ends of the limits at two places: then it surely is no tangency.
  virtual VekBoolean GetTangentialWarningDiagnostic() const = 0;
  virtual void GetFirstConfusionParam(VekCrvParam& onFirst, VekCrvParam& onSecond) const = 0;
  virtual void GetSecondConfusionParam(VekCrvParam& onFirst, VekCrvParam& onSecond) const = 0;
  // Where the curves come closest inside the confusion. Without reconvergence: the first extremity.
  virtual void GetBestConfusionParam(VekCrvParam& onFirst, VekCrvParam& onSecond) const = 0;

  // --- Options again ---
  virtual void Force3DCompute(VekBoolean on) = 0;  // never in the parameter plane of a common surface
  virtual void SetReconvergence(int on) = 0;       // look for the best parameters of every confusion
  virtual void SetPlaneMethod(VekBoolean on) = 0;  // solve coplanar pieces in their plane, at every level
};
