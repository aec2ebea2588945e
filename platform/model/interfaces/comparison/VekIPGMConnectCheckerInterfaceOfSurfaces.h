#pragma once

#include "VekBasicTypes.h"
#include "VekIPGMGeoOperator.h"
#include "VekMathInterval.h"

class VekMathPoint;
class VekMathVector;
class VekPCurve;

// The protected interface of VekConnectCheckerInterfaceOfSurfaces, whose header describes each operation.
class PELMORA_EXPORT VekIPGMConnectCheckerInterfaceOfSurfaces : public VekIPGMGeoOperator {
 public:
  virtual bool IsRunOK() const = 0;
  virtual void SetNewSpecs(short isOn) = 0;
  virtual void SetTypeOfEvaluation(int bits) = 0;
  virtual void SetTypeOfDiscretization(int type) = 0;
  virtual void SetExactG1MinMaxMode(uchar isOn, int side = 1) = 0;
  virtual void SetOptimalSamplingMode() = 0;
  virtual void SetOpenSamplingMode(int n) = 0;
  virtual void SetEdgeType(int type) = 0;
  virtual void SetStopOnAngleTolerance(double radians) = 0;
  virtual void SetCurvatureTolerances(double low, double high) = 0;
  virtual int GetNumberOfPoints() const = 0;
  virtual VekMathInterval GetMinMaxGap(VekMathPoint* minPoints = nullptr, VekMathPoint* maxPoints = nullptr) const = 0;
  virtual void GetAllPoints(double*& gaps, VekMathPoint*& points1, VekMathPoint*& points2) const = 0;
  virtual VekMathInterval GetMinMaxAngle(VekMathPoint* points = nullptr, VekMathVector* normals = nullptr) const = 0;
  virtual void GetAllTangency(double*& angles, VekMathPoint*& points, VekMathVector*& normals) const = 0;
  virtual bool GetStopOnAngleTolerance() const = 0;
  virtual VekMathInterval GetMinMaxCurvature(VekMathPoint* points = nullptr,
                                             VekMathVector* normals = nullptr) const = 0;
  virtual void GetAllCurvature(double*& deviations, VekMathPoint*& points, VekMathVector*& normals) const = 0;
  virtual void GetAllCurvatureAndConvexities(double*& deviations, uchar*& sameConvexities, VekMathPoint*& points,
                                             VekMathVector*& normals) const = 0;
  virtual void GetAllCurvatureCombAngles(double*& angles, VekMathPoint*& points, VekMathVector*& normals) const = 0;
  virtual VekMathInterval GetMinMaxCurvatureCombAngles(VekMathPoint* points = nullptr,
                                                       VekMathVector* normals = nullptr) const = 0;
  virtual uchar* GetOverlap() const = 0;
  virtual double GetMaxTgtGap(const VekPCurve* side) const = 0;
  virtual double GetMaxTgtGap() const = 0;
  virtual double GetMinTgtGap(const VekPCurve* side) const = 0;
  virtual double GetMinTgtGap() const = 0;
  virtual double GetMaxNoGap(const VekPCurve* side) const = 0;
  virtual double GetMaxNoGap() const = 0;
  virtual void GetSnapping(double& start, double& end) const = 0;
};

inline constexpr GUID IID_VekIPGMConnectCheckerInterfaceOfSurfaces =
    VekMakeInterfaceId("VekIPGMConnectCheckerInterfaceOfSurfaces");
