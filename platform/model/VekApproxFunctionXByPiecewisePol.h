#pragma once

#include "VekOzmVirtual.h"

class VekMathFunctionX;
class VekMathInterval;
class VekSoftwareConfiguration;
class VekTolerance;

// Approximates a function by polynomial arcs. Implemented by the operators; the platform uses only this class.
class PELMORA_EXPORT VekApproxFunctionXByPiecewisePol : public VekOzmVirtual {
 public:
  virtual int Run() = 0;
  virtual VekMathFunctionX* GetResult() = 0;
  virtual double GetMaxDeviation() const = 0;
  virtual int GetDiagnostic() const = 0;
  virtual void SetSideContinuity(int) = 0;
  virtual void SetInternalContinuity(int) = 0;
  virtual void SetCutMargin(double) = 0;
  virtual void SetMaxNumberOfArcs(int) = 0;
  virtual void SetMaxDegree(int) = 0;
};

// Implemented by the operators' library, not by the platform.
PELMORA_EXPORT VekApproxFunctionXByPiecewisePol* VekCreateApproxFunctionXByPiecewisePol(
    VekSoftwareConfiguration*, const VekMathFunctionX*, const VekMathInterval&, double tolerance, const VekTolerance&);
