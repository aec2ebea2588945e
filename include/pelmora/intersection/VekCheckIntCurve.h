#pragma once

#include "PelmoraExport.h"

class VekEdgeCurve;
class VekPCurve;
class VekSoftwareConfiguration;

// Checks of what intersections made. What they find is raised as VekGeoOpeInternError.

// While the check of geometry is switched on: the first two curves of an intersection curve stay within the resolution
// of each other (else MaxDeviation), and neither is shorter than that (ShortLength).
PELMORA_EXPORT void VekCheckIntCurve(const VekEdgeCurve* edgeCurve, VekSoftwareConfiguration* configuration);

// No curve of the first list is the same as a later one of the second, nor does it join the same two points where the
// normals of both surfaces are within a radian of each other (MaxDeviation, with the distance). `count` curves each.
PELMORA_EXPORT void VekCheckListPCurves(VekSoftwareConfiguration* configuration, VekPCurve** first, VekPCurve** second,
                                        int count);
