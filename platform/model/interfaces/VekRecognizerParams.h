#pragma once

#include "VekPooled.h"

class VekGeoFactory;
class VekSoftwareConfiguration;

// What feature recognisers accept. The constructor sets the factory's resolutions, and radii up to the model size.
struct PELMORA_EXPORT VekRecognizerParams : VekPooled {
  VekRecognizerParams(VekSoftwareConfiguration* configuration, VekGeoFactory* factory);
  double LinearTolerance, AngularTolerance;
  double FilletRadius[2];
  double FilletApproxQuality;
  double Chamfer[4];  // least and largest distance, least and largest angle
  double Draft[2];    // angles
  double SweepRadius[2];
};
