#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekSurLimits;
class VekSurface;

// Makes the surface at a signed distance from another one, along its normal: the exact offset, or, when asked for,
// offsets carried by NURBS surfaces within a tolerance. Arrays belong to the operator; results that nobody took are
// removed with it.
class PELMORA_EXPORT VekOffsetOperator : public VekGeoOperator {
 public:
  explicit VekOffsetOperator(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // Whether the result may be cut, and where; without a zone, everywhere.
  virtual void SetCutting(int canCut, const VekSurLimits* zone = nullptr) = 0;
  virtual void SetApproximation(double tolerance, int continuityAtCuts, int continuityInPatches = -1) = 0;
  virtual int GetDiagnostic() = 0;  // -1 not run, 0 failed, 1 done, 2 exact because no approximation was found
  virtual int GetNumberOfResults() = 0;
  virtual void GetNumberOfCuts(int& u, int& v) = 0;  // -1 before there is a result
  virtual void GetCuts(double*& u, double*& v) = 0;  // null when there are none
  // The only result, and the surface that carries it; null when there are several.
  virtual void GetResult(VekSurface*& surface) = 0;
  virtual void GetPatch(VekSurface*& surface) = 0;
  // One row more than cuts along u, one surface a row more than cuts along v.
  virtual void GetResults(VekSurface***& surfaces) = 0;
  virtual void GetPatches(VekSurface***& surfaces) = 0;
};
