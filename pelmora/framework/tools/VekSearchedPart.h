#pragma once

class VekCone;
class VekCrvLimits;
class VekCurve;
class VekMathBox;
class VekSurface;
class VekSurLimits;

// On an open curve, limits that end before they start are the same stretch: returns it forwards. On a closed one they
// lead over its closing point, and are returned as they are, like all others.
VekCrvLimits VekGetForwards(const VekCurve& curve, const VekCrvLimits& limits);

// Limits that lead round a closed conic more than once name the same places again: returns one turn of them, the
// curve's own if possible. Returns other limits as they are.
VekCrvLimits VekGetOneTurn(const VekCurve& curve, const VekCrvLimits& limits);

// The same, forwards, and of other curves only the part that lies in the model. Limits of 1e12 and the like say
// "endless": far outside the model places are rounded by more than the resolution, and a spline that goes on beyond its
// definition is anywhere.
VekCrvLimits VekGetSearchedPart(const VekCurve& curve, const VekCrvLimits& limits);

// Takes one turn in place of several, and the maximal limits in place of others that are several times as wide.
VekSurLimits VekGetSearchedPart(const VekSurface& surface, const VekSurLimits& limits);

// For results: no surface can be made that reaches beyond the model. Where a surface goes on endlessly, its limits are
// cut there.
VekSurLimits VekGetPartInModel(const VekSurface& surface, const VekSurLimits& limits);

// Of a much longer plane, cylinder, cone, extruded surface or turned line, or the offset of one of the former, only the
// part opposite a box, and a little more. Perpendiculars from places in the box end nowhere else.
VekSurLimits VekGetFacingPart(const VekSurface& surface, const VekSurLimits& limits, const VekMathBox& box);

// The same for a line.
VekCrvLimits VekGetFacingPart(const VekCurve& curve, const VekCrvLimits& limits, const VekMathBox& box);

// The same for a line or a long helix, and a part of a surface.
VekCrvLimits VekGetFacingPart(const VekCurve& curve, const VekCrvLimits& limits, const VekSurface& surface,
                              const VekSurLimits& part);

// Leaves out what is farther from the apex of a long cone than a box is, times a factor. Far out, angles count much
// more: speeds and steps that suit the whole cone are wrong near its apex.
VekSurLimits VekGetPartNearApex(const VekCone& cone, const VekSurLimits& limits, const VekMathBox& box,
                                double factor = 1, double muchLonger = 100);
