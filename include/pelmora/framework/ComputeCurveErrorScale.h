#pragma once

class VekCurve;

// Returns the largest number that occurs in computations on the curve between two global parameters, at least the model
// scale. For a circle, these are its radius and centre; for a NURBS curve, half the length of its arcs. `mode`: 1
// includes the arcs of splines, 2 also the points of p-curves in the parameter plane.
double ComputeCurveErrorScale(const VekCurve* curve, double low, double high, int mode);
