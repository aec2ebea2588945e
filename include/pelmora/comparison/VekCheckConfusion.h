#pragma once

#include "PelmoraExport.h"

class VekCrvParam;
class VekGeoFactory;
class VekPCurve;
class VekSoftwareConfiguration;

// Returns whether two p-curves coincide between their limits: 2 when each lies on the other within half the tolerance,
// 1 when it does so within the whole one, 0 otherwise.
PELMORA_EXPORT int VekCheckConfusion(VekGeoFactory* factory, VekSoftwareConfiguration* config, double tol,
                                     const VekPCurve* pcurve1, const VekCrvParam& start1, const VekCrvParam& end1,
                                     const VekPCurve* pcurve2, const VekCrvParam& start2, const VekCrvParam& end2);
