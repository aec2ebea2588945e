#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"

class VekCrvLimits;
class VekCurve;
class VekMathBox;
class VekSoftwareConfiguration;
class VekSurface;
class VekSurLimits;
class VekSurParam;

// Returns whether a border of the limits shrinks to a point of the surface (a pole, an apex).
//
// The call moves the limits away from these borders, by about the resolution: pass a copy to keep yours. The arrays
// describe each pointed border, at most two, in the order found. `poles`: the parameter at its middle; `hasNormal`,
// `normals`: the normal, if there is one; `kinds`: 1 u low, 2 v low, 3 u high, 4 v high. `length`: without effect.
PELMORA_EXPORT VekBoolean VekIsPointedSurface(VekSoftwareConfiguration* configuration, VekSurface* surface,
                                              VekSurLimits& limits, double length, VekSurParam poles[2],
                                              VekBoolean hasNormal[2], double normals[6], int& count, short kinds[2]);
// The first pointed border alone; the limits are pulled away from that one only.
PELMORA_EXPORT VekBoolean VekIsPointedSurface(VekSoftwareConfiguration* configuration, VekSurface* surface,
                                              VekSurLimits& limits, double length, VekSurParam& pole,
                                              VekBoolean& hasNormal, double normal[3]);

// Return whether the box of an arc within the limits meets the given box within the tolerance. Whole arcs are tested,
// so only 0 is certain.
PELMORA_EXPORT VekBoolean VekIsBoxIntersecting(VekSoftwareConfiguration* configuration, const VekCurve* curve,
                                               const VekCrvLimits& limits, const VekMathBox& box, double tolerance);
PELMORA_EXPORT VekBoolean VekIsBoxIntersecting(const VekCurve* curve, const VekCrvLimits& limits, const VekMathBox& box,
                                               double tolerance);
