#pragma once

#include <vector>

class VekGeometry;

// Gives the free forms among these shapes, in place, the numbers that other programs would have written for them, as
// the scene wants (Description.h): other knots, a higher degree, fewer decimals. Parameters stay, and so does each
// place, within a tenth of the resolution. What is built on the shapes must be among them.
void DescribeAsOthersDo(const std::vector<VekGeometry*>& shapes);
