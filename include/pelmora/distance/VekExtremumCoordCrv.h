#pragma once

#include "VekCrvParam.h"
#include "VekOzmVirtual.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCrvLimits;
class VekCurve;
class VekGeoFactory;

// Finds the least or greatest x, y or z that a set of limited curves reaches, and where. The arrays are borrowed and
// must outlive the object.
class PELMORA_EXPORT VekExtremumCoordCrv : public VekOzmVirtual {
 public:
  enum Direction { X = 0, Y = 1, Z = 2 };
  enum MinMax { Minimum = 0, Maximum = 1 };
  // Null curves are ignored.
  VekExtremumCoordCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekCurve* const* curves,
                      int numberOfCurves, const VekCrvLimits* limits, Direction direction, MinMax kind);
  void SetSearch(Direction direction, MinMax kind);
  int Run();  // 0
  // Gives the curve, counted from 0, and its parameter. If several curves reach equally far, it is the first one.
  // Without a solution, the former one is returned, or curve 0.
  void GetPointSolution(int& curve, VekCrvParam& param) const;
  double GetCoordinate() const { return coordinate_; }  // of the solution

 private:
  const VekCurve* const* curves_;
  VekConfigurationRef configuration_;
  double coordinate_ = 0;
  VekCrvParam param_;
  int curve_ = 0;
  VekGeoFactory* factory_;
  const VekCrvLimits* limits_;
  int numberOfCurves_;
  Direction direction_;
  MinMax kind_;
};
