/*
 * Abstract contract for projecting a curve onto a surface, where the outcome can be points, curves
 * or both. Points and curves have separate cursors, each with its own count, Beginning and Next
 * calls. The limit and mapping queries relate a resulting curve to the input curve and to the
 * surface. The setters replace inputs or change options of the same operator.
 */
#pragma once

#include "VekIPGMGeoOperator.h"

class VekCartesianPoint;
class VekCrvLimits;
class VekCrvParam;
class VekCurve;
class VekMapX;
class VekMathBox;
class VekPCurve;
class VekPointOnSurface;
class VekSurLimits;
class VekSurParam;
class VekSurface;

// The protected interface of VekProjectionCrvSur, whose header describes each operation.
class PELMORA_EXPORT VekIPGMProjectionCrvSur : public VekIPGMGeoOperator {
 public:
  virtual double GetMaxDistance() = 0;
  virtual double GetDistance() = 0;
  virtual int GetNumberOfPoints() const = 0;
  virtual void BeginningPoint() = 0;
  virtual bool NextPoint() = 0;
  virtual VekPointOnSurface* GetPointOnSurface() = 0;
  virtual VekCartesianPoint* GetCartesianPoint() = 0;
  virtual int GetNumberOfCurves() const = 0;
  virtual void BeginningCurve() = 0;
  virtual bool NextCurve() = 0;
  virtual VekPCurve* GetCurve() = 0;
  virtual VekPCurve* GetPCurve() = 0;
  // The two forms differ in how the interval is delivered: two separate parameters, or one limits
  // object.
  virtual void GetLimitsOnCurve(VekCrvParam& start, VekCrvParam& end) = 0;
  virtual void GetLimitsOnCurve(VekCrvLimits& limits) = 0;
  virtual void GetLimitsOnProjection(VekCrvParam& start, VekCrvParam& end) = 0;
  virtual void GetLimitsOnProjection(VekCrvLimits& limits) = 0;
  virtual void GetLimitsOnSurface(VekSurParam& start, VekSurParam& end) = 0;
  // The first parameter is the input, on the curve; the second is overwritten with its counterpart
  // on the projection.
  virtual void GetMappingParam(const VekCrvParam& onCurve, VekCrvParam& onProjection) = 0;
  virtual VekMapX* GetMapX() = 0;
  virtual void GetStartingPointsIndex(int& begin, int& end) = 0;
  virtual bool IsComplete() = 0;
  virtual bool IsPartial() = 0;
  virtual bool IsCompletelyOnSurface() = 0;
  virtual bool IsPartiallyOnSurface() = 0;
  virtual void SetClosestProjection() = 0;
  virtual void SetMaxDistance(double length) = 0;
  virtual void SetLayDownDistance(double length) = 0;
  virtual void SetCuspCut(bool on) = 0;
  virtual void UnsetClosestProjection() = 0;
  virtual void SetNoClosedProjection() = 0;
  virtual void SetSurface(VekSurface* surface) = 0;
  // Overload resolution picks the domain to restrict: curve limits bound the input curve, surface
  // limits the surface.
  virtual void SetLimits(const VekCrvLimits& limits) = 0;
  virtual void SetLimits(const VekSurLimits& limits) = 0;
  virtual void SetCurve(VekCurve* curve) = 0;
  // The surface parameter comes first, then the curve parameter; RemoveStartPoint is the call that
  // withdraws the pair.
  virtual void SetStartPoint(const VekSurParam& onSurface, const VekCrvParam& onCurve) = 0;
  virtual void RemoveStartPoint() = 0;
  // Both boxes have the same type, so swapping them compiles without a warning; the surface's box
  // goes first.
  virtual void SetBoxes(const VekMathBox& surface, const VekMathBox& curve) = 0;
};

inline constexpr GUID IID_VekIPGMProjectionCrvSur = VekMakeInterfaceId("VekIPGMProjectionCrvSur");
