#pragma once

#include "VekBasicTypes.h"
#include "VekIPGMGeoOperator.h"
#include "VekMathDirection2D.h"
#include "VekMathPoint2D.h"

class VekMathVector2D;
class VekPCurve;
class VekSurface;

// The protected interface of VekPConicsComputation, whose header describes each operation.
class PELMORA_EXPORT VekIPGMPConicsComputation : public VekIPGMGeoOperator {
 public:
  virtual void SetPConicsDefinition(const VekMathPoint2D points[5]) = 0;
  virtual void SetPConicsDefinition(const VekMathPoint2D points[4], const VekMathVector2D& tangent, int index) = 0;
  virtual void SetPConicsDefinition(const VekMathPoint2D triangle[3], const double& ratio) = 0;
  virtual void SetPConicsDefinition(const VekMathPoint2D triangle[3], const VekMathPoint2D& point) = 0;
  virtual void SetPConicsDefinition(const VekMathPoint2D ends[2], const VekMathDirection2D tangents[2],
                                    const VekMathPoint2D& point) = 0;
  virtual void SetSurface(VekSurface* surface) = 0;
  virtual void SetTolerance(double tolerance) = 0;
  virtual void SetRelimitation(uchar isOn) = 0;
  virtual void SetCheckRelimitation(uchar isOn) = 0;
  virtual VekPCurve* GetPConic() = 0;
  virtual int GetOrientation() = 0;
  virtual void SetParabolaFirst(uchar isOn) = 0;
};

inline constexpr GUID IID_VekIPGMPConicsComputation = VekMakeInterfaceId("VekIPGMPConicsComputation");
