#pragma once

#include "PelmoraExport.h"

class VekCrvParam;
class VekGeoFactory;
class VekPCurve;
class VekSoftwareConfiguration;
class VekSurface;
class VekSurLimits;
class VekSurParam;

// The largest rectangle around a parameter on which the surface does not fold, starting from its maximal limits. Only a
// surface of revolution (where the profile meets the axis or runs along the rotation) and a circle extruded along its
// own plane are cut. `reduced` (null or four) gets 1 for each side that was cut: u low, v low, u high, v high. With
// `middle` the cut stands half-way between the parameter and the fold.
PELMORA_EXPORT void GetSurfaceValidMaxBox(VekGeoFactory* factory, const VekSurface* surface, const VekSurParam& around,
                                          VekSurLimits& box, int* reduced, int middle,
                                          VekSoftwareConfiguration* configuration);

// The exact box of a curve in the parameter plane between two of its parameters, from the roots of u'(t) and v'(t).
// `atExtremes` (null or four) gets where it touches: u low, v low, u high, v high.
PELMORA_EXPORT void VekExactUVBox(const VekPCurve* curve, const VekCrvParam& low, const VekCrvParam& high,
                                  VekSurLimits& box, VekCrvParam* atExtremes);
