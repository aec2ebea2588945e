#pragma once

class VekCurve;

// The largest number that a computation handles on the curve between two global parameters, and at least the model
// scale: of a circle its radius and centre, of a NURBS curve half the length of its arcs. Mode 1 counts the arcs of
// splines as well, mode 2 also the points of p-curves in the plane of their parameters.
double ComputeCurveErrorScale(const VekCurve* curve, double low, double high, int mode);
