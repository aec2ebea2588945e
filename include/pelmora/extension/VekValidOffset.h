#pragma once

#include "VekIsoParameter.h"
#include "VekOzmVirtual.h"
#include "VekSurLimits.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekGeoFactory;
class VekPCurve;
class VekSurface;

// Finds the line of constant u or v beyond which the offset of a surface folds. Only cones have one: the circle that
// the offset moves onto the axis. Created by VekCreateValidOffset (pelmora/factories/ExtensionFactories.h).
class PELMORA_EXPORT VekValidOffset : public VekOzmVirtual {
 public:
  VekValidOffset(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface,
                 double offset);
  void Run();
  int GetNumberOfCurves() const { return hasLine_; }
  void BeginningCurve() { current_ = -1; }
  bool NextCurve() { return ++current_ < GetNumberOfCurves(); }
  VekIsoParameter IsAnIsopar() const { return VekIsoV; }
  void GetIsopar(double& value) const { value = line_; }
  // Creates the line in the factory. `side`: where the offset is invalid, seen from outside: 1 left, 2 right.
  VekPCurve* GetCurve(int& side) const;
  int IsA3DPoint() const;  // 1 when the offset shrinks to a point along the line

 private:
  VekGeoFactory* factory_;
  VekConfigurationRef configuration_;
  const VekSurface* surface_;
  double offset_;
  VekSurLimits limits_;  // where the surface does not fold
  int hasLine_ = 0, current_ = 0;
  double line_ = 0;
  int side_ = 0;
};
