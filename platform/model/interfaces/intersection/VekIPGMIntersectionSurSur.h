#pragma once

#include "VekBasicTypes.h"
#include "VekIPGMGeoOperator.h"
#include "VekIntersectionSign.h"
#include "VekLists.h"
#include "VekMathBox.h"

class VekCartesianPoint;
class VekCrvParam;
class VekCurve;
class VekEdgeCurve;
class VekMathSetOfLongs;
class VekMathSetOfPointsND;
class VekMathSetOfPointsNDTwoTangents;
class VekOzmAttribute;
class VekPCurve;
class VekPointOnEdgeCurve;
class VekPointOnSurface;
class VekSetOfCrvParams;
class VekSetOfSurParams;
class VekSurLimits;
class VekSurParam;
class VekSurface;

// The protected interface of VekIntersectionSurSur, whose header describes each operation.
class PELMORA_EXPORT VekIPGMIntersectionSurSur : public VekIPGMGeoOperator {
 public:
  virtual int GetNumberOfPoints() = 0;
  virtual int GetNumberOfCurves() = 0;
  virtual int GetNumberOfCurveSolutions() = 0;
  virtual int GetNumberOfSurfaces() = 0;
  virtual void GetDefinitionPoints(VekMathSetOfPointsNDTwoTangents& track) = 0;
  virtual void GetSingularPoints(VekSetOfCrvParams*& params) = 0;
  virtual void GetExitPoints(VekSetOfCrvParams*& params) = 0;
  virtual void GetExitPoint(int number, VekCrvParam& param) = 0;
  virtual VekMathSetOfLongs* GetExitNumero() = 0;
  virtual VekMathSetOfPointsND* GetInitPoints() = 0;
  virtual int GetTangentDiagnostic(int* gap) = 0;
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
  virtual VekIntersectionCrossing GetCrossingOn(VekSurface* surface) = 0;
  virtual void GetStartingPointsIndex(int& start, int& end) = 0;
  virtual void BeginningSurface() = 0;
  virtual uchar NextSurface() = 0;
  virtual VekListPtrVekEdgeCurve GetSurfaceBoundaries(short** sides, short* n1, short* n2, int*& first, int*& last) = 0;
  virtual VekListPtrVekEdgeCurve GetSurfaceBoundaries(short** sides, short* n1, short* n2) = 0;
  virtual VekListPtrVekPCurve GetSurfaceBoundaries(VekSurface* surface, short** sides, short* n) = 0;
  virtual void SetSurface(VekSurface* second) = 0;
  virtual void SearchInBox(VekMathBox box) = 0;
  virtual void SetLimits(VekSurLimits* first, VekSurLimits* second) = 0;
  virtual void HoldDomain(VekSurLimits* first, VekSurLimits* second) = 0;
  virtual void ReachBoundaryOf(int side) = 0;
  virtual void ReachBoundaryOf(VekSurface* surface) = 0;
  virtual void SetExtrapol(uchar on) = 0;
  virtual void SetStartingPoints(const VekSetOfSurParams& onFirst, const VekSetOfSurParams& onSecond,
                                 const VekIntersectionSign* signs, const double* tangents, uchar searchLoops) = 0;
  virtual void SetCanonicalPCurveOnPlane() = 0;
  virtual void SetUnstableWarning() = 0;
  virtual void SetNonCutting(uchar on) = 0;
  virtual void SetOnlyBetweenInits(uchar on) = 0;
  virtual void SetConvergeInit(uchar on) = 0;
  virtual void SetTangentSol(uchar on) = 0;
  virtual void SetAttribute(VekSurface* surface, VekOzmAttribute* attribute) = 0;
  virtual VekOzmAttribute* GetAttribute(VekSurface* surface) = 0;
  virtual void SetOptimizedAttribute() = 0;
};

inline constexpr GUID IID_VekIPGMIntersectionSurSur = VekMakeInterfaceId("VekIPGMIntersectionSurSur");
