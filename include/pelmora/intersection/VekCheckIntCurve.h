#pragma once

#include "PelmoraExport.h"

class VekEdgeCurve;
class VekPCurve;
class VekSoftwareConfiguration;

// Check the results of intersections, and raise VekGeoOpeInternError for a fault.

// Works only while geometry checks are on. The first two curves must stay within the resolution of each other (else
// MaxDeviation), and neither may be shorter than that (ShortLength).
PELMORA_EXPORT void VekCheckIntCurve(const VekEdgeCurve* edgeCurve, VekSoftwareConfiguration* configuration);

// Both lists have `count` curves. No curve of the first list may be equal to a later one of the second, or join the
// same points where the surfaces are less than a radian apart (MaxDeviation).
PELMORA_EXPORT void VekCheckListPCurves(VekSoftwareConfiguration* configuration, VekPCurve** first, VekPCurve** second,
                                        int count);
