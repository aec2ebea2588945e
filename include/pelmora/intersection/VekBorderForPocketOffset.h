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

// Creates the wall of a pocket: a surface that stands on a support along a curve, between two offsets.
//
// The wall is a plane or a cylinder if the curve allows it, else a surface ruled by the normals of the support.
// Geometry is created in the factory, which owns it. Created by VekCreateBorderForPocketOffset
// (pelmora/factories/IntersectionFactories.h).
class PELMORA_EXPORT VekBorderForPocketOffset : public VekOzmVirtual {
 public:
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual int Run() = 0;  // 1 when there is a border
  // Adds a plane or cylinder, which is used instead of a new surface if it is the wall.
  virtual void AddCandidateSurface(VekSurface* surface) = 0;
  virtual void SetGeneralCase(int mode) = 0;  // call it before Run: 1 allows no plane, 2 neither a plane nor a cylinder
  virtual VekPLine* CreateTransversePLine(const VekCrvParam& onCurve) = 0;  // across the border
  virtual VekSurface* GetBorderSurface() = 0;
  // Returns pairs (parameter on the curve, u on the wall) in a new set, which the caller deletes. Null for planes and
  // cylinders.
  virtual VekMathSetOfPointsND* GetParamMapping() = 0;
  virtual int GetSurParamFromCrvParam(const VekCrvParam& onCurve, VekSurParam& onBorder) = 0;  // 1 when there is one
  virtual void GetCurveLimitsOnBorder(VekSurLimits& limits) = 0;
  // Returns the sign of the determinant of three vectors at the start of the curve: its tangent, the normal of the
  // support, and that of the wall. 0 when they are coplanar.
  virtual int GetOrientation() = 0;
  virtual void SetOffsets(double negative, double positive) = 0;
  virtual VekPCurve* GetPCurve(VekCrvLimits* orNull) = 0;
};
