#pragma once

#include "VekIPGMGeoOperator.h"

class VekSurLimits;
class VekSurface;

// The protected interface of VekOffsetOperator, whose header describes each operation.
class PELMORA_EXPORT VekIPGMOffsetOperator : public VekIPGMGeoOperator {
 public:
  virtual void SetCutting(int canCut, const VekSurLimits* zone = nullptr) = 0;
  virtual void SetApproximation(double tolerance, int continuityAtCuts, int continuityInPatches = -1) = 0;
  virtual int GetDiagnostic() = 0;
  virtual int GetNumberOfResults() = 0;
  virtual void GetNumberOfCuts(int& u, int& v) = 0;
  virtual void GetCuts(double*& u, double*& v) = 0;
  virtual void GetResult(VekSurface*& surface) = 0;
  virtual void GetPatch(VekSurface*& surface) = 0;
  virtual void GetResults(VekSurface***& surfaces) = 0;
  virtual void GetPatches(VekSurface***& surfaces) = 0;
};

inline constexpr GUID IID_VekIPGMOffsetOperator = VekMakeInterfaceId("VekIPGMOffsetOperator");
