#pragma once

class VekCurve;
class VekGeoFactory;
class VekMathTransformation;
class VekNurbsCurve;

// The image of a curve under a map that stretches directions differently, with the curve's parameters: quintic arcs
// that keep a thousandth of the resolution. Used for curves that do not keep their kind under such a map.
VekNurbsCurve* VekCreateStretchedCurve(VekGeoFactory* factory, const VekCurve* curve, const VekMathTransformation& map);
