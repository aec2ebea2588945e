#pragma once

#include "VekBasicTypes.h"
#include "VekIOzmGeoOperator.h"
#include "VekIntersectionSign.h"
#include "VekLists.h"

class VekCartesianPoint;
class VekCurve;
class VekEdgeCurve;
class VekPCurve;
class VekPointOnEdgeCurve;
class VekPointOnSurface;
class VekSurLimits;
class VekSurParam;
class VekSurface;

// The public interface of VekIntersectionSurSur, whose header describes each operation.
class PELMORA_EXPORT VekIOzmIntersectionSurSur : public VekIOzmGeoOperator {
 public:
  virtual int GetNumberOfPoints() = 0;
  virtual int GetNumberOfCurves() = 0;
  virtual int GetNumberOfSurfaces() = 0;
  virtual void BeginningPoint() = 0;
  virtual uchar NextPoint() = 0;
  virtual void GetSurParam(VekSurParam& onFirst, VekSurParam& onSecond) = 0;
  virtual VekPointOnSurface* GetPointOnSurface(VekSurface* surface) = 0;
  virtual VekCartesianPoint* GetCartesianPoint() = 0;
  virtual void BeginningCurve() = 0;
  virtual uchar NextCurve() = 0;
  virtual VekPCurve* GetPCurve(int side) = 0;
  virtual VekPCurve* GetPCurve(VekSurface* surface) = 0;
  virtual VekCurve* GetCurve() = 0;
  virtual VekEdgeCurve* GetEdgeCurve(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end) = 0;
  virtual VekEdgeCurve* GetEdgeCurve() = 0;
  virtual VekIntersectionSign GetSignatureOn(VekSurface* surface) = 0;
  virtual void BeginningSurface() = 0;
  virtual uchar NextSurface() = 0;
  virtual VekListPtrVekEdgeCurve GetSurfaceBoundaries(short** sides, short* n1, short* n2, int*& first, int*& last) = 0;
  virtual VekListPtrVekEdgeCurve GetSurfaceBoundaries(short** sides, short* n1, short* n2) = 0;
  virtual void SetLimits(VekSurLimits* first, VekSurLimits* second) = 0;
};

inline constexpr GUID IID_VekIOzmIntersectionSurSur = VekMakeInterfaceId("VekIOzmIntersectionSurSur");
