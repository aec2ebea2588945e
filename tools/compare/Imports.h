#pragma once

#include <vector>

class VekGeoFactory;
class VekGeometry;
class VekSurface;

// Gives the free forms among these shapes, in place, the numbers that other programs would have written for them, as
// the scene wants (Description.h): other knots, a higher degree, fewer decimals. Parameters stay, and so does each
// place, within a tenth of the resolution. What is built on the shapes must be among them.
void DescribeAsOthersDo(const std::vector<VekGeometry*>& shapes);

// A copy of a known shape as other systems write it, whose control points are multiples of `unit`: of rational arcs, or
// of polynomials with many control points. In the scene `exact` the shape itself.
VekSurface* Import(VekGeoFactory* factory, VekSurface* shape, double unit, bool isRational);
