#pragma once

#include "VekBasicTypes.h"
#include "VekIPGMGeoOperator.h"
#include "VekMathDiagnostic.h"

class VekMathPoint2D;
class VekMathVector2D;

// The protected interface of VekRollLinesComputation, whose header describes each operation.
class PELMORA_EXPORT VekIPGMRollLinesComputation : public VekIPGMGeoOperator {
 public:
  virtual void AddPointData(double a, double b, double c, const VekMathPoint2D& point, const VekMathVector2D& v1,
                            const VekMathVector2D& v2, uchar* accepted = nullptr) = 0;
  virtual void SetNumberOfRollLines(int n) = 0;
  virtual void SetEnergyType(int type) = 0;
  virtual uchar GetDiagnostic(VekMathDiagnostic* diagnostic = nullptr) const = 0;
  virtual void GetRollLine(int k, VekMathPoint2D& start, VekMathPoint2D& end, double& curvature,
                           double& relativeEnergy) const = 0;
};

inline constexpr GUID IID_VekIPGMRollLinesComputation = VekMakeInterfaceId("VekIPGMRollLinesComputation");
