#pragma once

#include <vector>

class VekSurface;
struct VekSurLine;

// The lines of a surface that come into a rectangle of its parameters, and perhaps others. Of the borders of patches
// only those near by are looked at, except for kinds that have lines of their own.
void VekFindLinesNear(const VekSurface& surface, const double low[2], const double high[2],
                      std::vector<VekSurLine>& lines);
