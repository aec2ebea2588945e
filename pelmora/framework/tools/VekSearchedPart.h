#pragma once

class VekCrvLimits;
class VekCurve;

// Limits that lead round a closed conic more than once name the same places again: returns one turn of them, the
// curve's own if possible. Returns other limits as they are.
VekCrvLimits VekGetOneTurn(const VekCurve& curve, const VekCrvLimits& limits);

// The same, and of other curves only the part that lies in the model. Limits of 1e12 and the like
// say "endless": far outside the model places are rounded by more than the resolution, and a spline that goes on beyond
// its definition is anywhere.
VekCrvLimits VekGetSearchedPart(const VekCurve& curve, const VekCrvLimits& limits);
