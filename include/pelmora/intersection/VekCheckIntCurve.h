#pragma once

#include "PelmoraExport.h"

class VekEdgeCurve;
class VekPCurve;
class VekSoftwareConfiguration;

// Checks of the results of intersections. They raise a fault as VekGeoOpeInternError.

// Checks, while geometry checks are on, that the first two curves stay within the resolution of each other (else
// MaxDeviation) and that neither is shorter than that (ShortLength).
PELMORA_EXPORT void VekCheckIntCurve(const VekEdgeCurve* edgeCurve, VekSoftwareConfiguration* configuration);

// Checks that no curve of the first list equals a later one of the second, or joins the same two points where the
// normals of both surfaces are within a radian of each other (MaxDeviation, with the distance). `count` curves each.
PELMORA_EXPORT void VekCheckListPCurves(VekSoftwareConfiguration* configuration, VekPCurve** first, VekPCurve** second,
                                        int count);
