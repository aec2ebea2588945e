#pragma once

#include "PelmoraExport.h"

class VekCircle;
class VekCurve;
class VekMathAxis;
class VekMathPlane;
class VekMultiSurface;
class VekTolerance;

// Whether the cells of a grid are parts of one simple surface, and what it is. A cell without surface is a null fault.

PELMORA_EXPORT void VekGetCircleData(const VekCircle* circle, VekMathPlane& plane, double& radius,
                                     const VekCurve*& basic);  // `basic` stays when there is no circle behind it
// Of the first cell: the axis moved to the apex, and the angle between the plane normal to it and the cone's lines.
// Both stay unchanged when that is no cone.
PELMORA_EXPORT void VekGetConeAxisAndAngle(const VekMultiSurface* grid, VekMathAxis& axis, double& angle);
PELMORA_EXPORT int VekGetMultiSurfaceCellData(const VekMultiSurface* grid, double& major, double& minor);  // of a torus
PELMORA_EXPORT bool VekIsMultiSurfaceOfType(const VekMultiSurface* grid);  // the first cell is a NURBS surface

// Up to two by two cells of one cone. Two cells in v must be its halves on both sides of the apex (`hasBothHalves`).
PELMORA_EXPORT bool VekIsSingleCone(const VekMultiSurface* grid, bool& hasBothHalves, const VekTolerance& tolerance);
// One or two cells in u, of cylinders that have the same radius and parallel axes.
PELMORA_EXPORT bool VekIsCoaxialMultiSurface(const VekMultiSurface* grid, const VekTolerance& tolerance);
// Four cells in u, which follow each other once around a sphere.
PELMORA_EXPORT bool VekIsFullRevolutionMultiSurface(const VekMultiSurface* grid, const VekTolerance& tolerance);
