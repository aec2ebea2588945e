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
// own plane are cut, along the profile. `reduced` (null or four): the first two get 1 when u was cut at the low and at
// the high side, the others 0. With `middle` a surface of revolution is cut around the middle of its limits instead.
PELMORA_EXPORT void GetSurfaceValidMaxBox(VekGeoFactory* factory, const VekSurface* surface, const VekSurParam& around,
                                          VekSurLimits& box, int* reduced, int middle,
                                          VekSoftwareConfiguration* configuration);

// The exact box of a curve in the parameter plane between two of its parameters, from the roots of u'(t) and v'(t).
// `atExtremes` (null or four) gets where it touches: u low, v low, u high, v high.
PELMORA_EXPORT void VekExactUVBox(const VekPCurve* curve, const VekCrvParam& low, const VekCrvParam& high,
                                  VekSurLimits& box, VekCrvParam* atExtremes);
