#pragma once

#include "PelmoraExport.h"

class VekCircle;
class VekCurve;
class VekMathAxis;
class VekMathPlane;
class VekMultiSurface;
class VekTolerance;

// These functions find out whether a grid is one simple surface. Cells without a surface are reported (VekOzmnull).

PELMORA_EXPORT void VekGetCircleData(const VekCircle* circle, VekMathPlane& plane, double& radius,
                                     const VekCurve*& basic);  // `basic` is unchanged when there is no circle
// Gives, for the cone of the first cell, the axis with its origin in the apex, and the angle between the rulings and
// the plane across the axis, in radians. Both are unchanged when the cell is no cone.
PELMORA_EXPORT void VekGetConeAxisAndAngle(const VekMultiSurface* grid, VekMathAxis& axis, double& angle);
PELMORA_EXPORT int VekGetMultiSurfaceCellData(const VekMultiSurface* grid, double& major, double& minor);  // of a torus
PELMORA_EXPORT bool VekIsMultiSurfaceOfType(const VekMultiSurface* grid);  // the first cell is a NURBS surface

// Returns whether up to two by two cells are one cone; `hasBothHalves`: two cells along v, on both sides of the apex.
PELMORA_EXPORT bool VekIsSingleCone(const VekMultiSurface* grid, bool& hasBothHalves, const VekTolerance& tolerance);
// Returns whether the grid has one or two cells along u, and these are cylinders of the same radius with parallel axes.
PELMORA_EXPORT bool VekIsCoaxialMultiSurface(const VekMultiSurface* grid, const VekTolerance& tolerance);
// Returns whether the grid has four cells along u that go once around a sphere.
PELMORA_EXPORT bool VekIsFullRevolutionMultiSurface(const VekMultiSurface* grid, const VekTolerance& tolerance);
