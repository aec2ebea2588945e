#pragma once

class VekCurve;

// Returns the curve that an edge curve refers to, through any number of levels, or the curve itself when it is none.
// Both have the same parameters. Returns null only when a curve is missing on the way.
const VekCurve* VekFollowEdgeCurves(const VekCurve* curve);
