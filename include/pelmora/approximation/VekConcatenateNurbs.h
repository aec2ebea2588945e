#pragma once

#include "PelmoraExport.h"
#include "VekLists.h"

class VekKnotVector;
class VekMathGridOfPoints;
class VekMathSetOfPoints;

// Join NURBS curves or surfaces of the same degree that follow one another, in space and in their parameters, within
// the resolution of their factory. The result is the data of one NURBS, continuous at the joins; the caller deletes
// them. When the pieces do not fit, the functions return false and null pointers.
PELMORA_EXPORT bool VekConcatenateNurbsCurves(const VekListPtrVekCurve* curves, VekMathSetOfPoints*& points,
                                              double*& weights, VekKnotVector*& knots);
// Joins nU by nV surfaces, listed with v running fastest. The resulting weights run fastest along u, for the factory.
PELMORA_EXPORT bool VekConcatenateNurbsSurfaces(const VekListPtrVekSurface* surfaces, int nU, int nV,
                                                VekMathGridOfPoints*& points, double*& weights, VekKnotVector*& knotsU,
                                                VekKnotVector*& knotsV);
