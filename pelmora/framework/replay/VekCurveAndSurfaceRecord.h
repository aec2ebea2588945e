#pragma once

#include "VekCrvLimits.h"
#include "VekSurLimits.h"

class VekCurve;
class VekGeoFactory;
class VekGeoQBRScaleManager;
class VekOzmStream;
class VekSoftwareConfiguration;
class VekSurface;

// The data with which the records of operators on a curve and a surface begin.
struct VekCurveAndSurfaceRecord {
  VekGeoFactory* factory = nullptr;
  VekGeoQBRScaleManager* scale = nullptr;  // for the operator; null when it replays at the recorded scale
  VekCurve* curve = nullptr;
  VekCrvLimits onCurve;
  VekSurface* surface = nullptr;
  VekSurLimits onSurface;
  VekSoftwareConfiguration* configuration = nullptr;

  // False when the record holds other geometry. The oldest ones have no configuration.
  bool Read(VekOzmStream& stream, bool hasConfiguration = true);
};
