#pragma once

class VekBasis2DCurveEvaluator;
class VekCurve;
class VekGeoFactory;
class VekMathInterval;
class VekSurface;

// The curve over the interval as new geometry on the plane, by the same parameter; null when it can not be made, or
// ends outside the model.
//
// Polynomials of up to the third degree become one exact arc; all else a NURBS within the tolerance, which has the
// point and two derivatives of the curve at both ends.
VekCurve* VekCreatePolynomialPNurbs(VekGeoFactory* factory, const VekBasis2DCurveEvaluator& curve,
                                    const VekMathInterval& interval, int degree, VekSurface* plane);
VekCurve* VekCreateApproximatePNurbs(VekGeoFactory* factory, const VekBasis2DCurveEvaluator& curve,
                                     const VekMathInterval& interval, VekSurface* plane, double tolerance,
                                     int minDegree = 5);
