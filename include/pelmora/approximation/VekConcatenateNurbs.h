#pragma once

#include "PelmoraExport.h"
#include "VekLists.h"

class VekKnotVector;
class VekMathGridOfPoints;
class VekMathSetOfPoints;

// Join NURBS that follow one another, in space and in their parameters, within the resolution of their factory, and
// have the same degree. The result is plain data of one NURBS, the caller's, continuous at the joins. False, and null
// pointers, when the pieces do not fit.
PELMORA_EXPORT bool VekConcatenateNurbsCurves(const VekListPtrVekCurve* curves, VekMathSetOfPoints*& points,
                                              double*& weights, VekKnotVector*& knots);
// A grid of nU by nV surfaces, v running fastest. Weights are given with u running fastest, as factories take them.
PELMORA_EXPORT bool VekConcatenateNurbsSurfaces(const VekListPtrVekSurface* surfaces, int nU, int nV,
                                                VekMathGridOfPoints*& points, double*& weights, VekKnotVector*& knotsU,
                                                VekKnotVector*& knotsV);
