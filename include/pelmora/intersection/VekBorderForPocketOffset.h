#pragma once

#include "VekOzmVirtual.h"

class VekCrvLimits;
class VekCrvParam;
class VekGeoFactory;
class VekMathSetOfPointsND;
class VekPCurve;
class VekPLine;
class VekSurface;
class VekSurLimits;
class VekSurParam;

// The wall of a pocket: the surface that stands on a support along a curve, from a negative to a positive offset.
//
// It is a plane or a cylinder where the curve allows it, else it is ruled by the support's normals there. Geometry is
// made in the factory, which owns it.
class PELMORA_EXPORT VekBorderForPocketOffset : public VekOzmVirtual {
 public:
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual int Run() = 0;  // 1 when there is a border
  // A plane or cylinder to use instead of a new one where it is the border.
  virtual void AddCandidateSurface(VekSurface* surface) = 0;
  virtual void SetGeneralCase(int mode) = 0;  // before Run: no plane (1), no plane and no cylinder (2)
  virtual VekPLine* CreateTransversePLine(const VekCrvParam& onCurve) = 0;  // across the border
  virtual VekSurface* GetBorderSurface() = 0;
  // Pairs (parameter on the curve, u on the border), in a new set that the caller deletes. Null for planes and
  // cylinders.
  virtual VekMathSetOfPointsND* GetParamMapping() = 0;
  virtual int GetSurParamFromCrvParam(const VekCrvParam& onCurve, VekSurParam& onBorder) = 0;  // 1 when there is one
  virtual void GetCurveLimitsOnBorder(VekSurLimits& limits) = 0;
  // The sign of (tangent of the curve, normal of the support, normal of the border) at the start of the curve; 0 when
  // they are coplanar.
  virtual int GetOrientation() = 0;
  virtual void SetOffsets(double negative, double positive) = 0;
  virtual VekPCurve* GetPCurve(VekCrvLimits* orNull) = 0;
};
