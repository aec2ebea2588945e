#pragma once

class VekCurve;
class VekMathPoint;

// Moves a parameter of a curve to the place nearest to a point, from one near it; returns the distance there.
double VekFindFoot(const VekCurve& curve, const VekMathPoint& point, double& t);
