#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "VekConnectSupport.h"
#include "VekIntersectionSign.h"
#include "VekMathSetOfPointsND.h"
#include "pelmora/framework/VekGeometryPack.h"

class VekIPGMConnectTool;

// The recorded input of any driver, and of operators on its pieces. The data that a combination of supports adds
// follows in the stream; its geometry stands in the pack behind that of the supports.
struct VekConnectInput {
  VekConnectInput() = default;
  VekConnectInput(const VekConnectInput&) = delete;
  VekConnectInput& operator=(const VekConnectInput&) = delete;
  ~VekConnectInput();
  bool Read(VekOzmStream& stream);  // false: no driver can be made of it
  void Write(VekOzmStream& stream, const std::function<void(VekGeometryPack&)>& addGeometry) const;

  VekGeoFactory* factory = nullptr;
  VekSoftwareConfiguration* configuration = nullptr;
  VekIPGMConnectTool* tool = nullptr;  // one reference
  VekGeoQBRScaleManager* scale = nullptr;
  short count = 0;  // of supports
  VekConnectSupport supports[4];
  std::unique_ptr<VekMathSetOfPointsND> inits;
  VekIntersectionSign sign = VekIntersectionSignUnset;
  std::vector<double> pointingPoint;
  bool researchLoop = false;
  VekGeometryPack pack{nullptr, nullptr};
};
