#pragma once

class VekCone;
class VekCrvLimits;
class VekCurve;
class VekMathBox;
class VekSurface;
class VekSurLimits;

// Limits that lead round a closed conic more than once name the same places again: returns one turn of them, the
// curve's own if possible. Returns other limits as they are.
VekCrvLimits VekGetOneTurn(const VekCurve& curve, const VekCrvLimits& limits);

// The same, and of other curves only the part that lies in the model. Limits of 1e12 and the like say "endless": far
// outside the model places are rounded by more than the resolution, and a spline that goes on beyond its definition is
// anywhere.
VekCrvLimits VekGetSearchedPart(const VekCurve& curve, const VekCrvLimits& limits);

// Takes the maximal limits in place of some that are several times as wide.
VekSurLimits VekGetSearchedPart(const VekSurface& surface, const VekSurLimits& limits);

// Leaves out what is farther from the apex of a long cone than a box is, times a factor. Far out, angles count much
// more: speeds and steps that suit the whole cone are wrong near its apex.
VekSurLimits VekGetPartNearApex(const VekCone& cone, const VekSurLimits& limits, const VekMathBox& box,
                                double factor = 1);

// Leaves out what is far beside a box of an endless wall: an extruded profile, or its offset.
VekSurLimits VekGetPartNearBox(const VekSurface& surface, const VekSurLimits& limits, const VekMathBox& box);
