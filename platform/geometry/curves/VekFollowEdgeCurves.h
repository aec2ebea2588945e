#pragma once

class VekCurve;

// The curve that an edge curve stands for, however deep, and any other curve itself: they share their parameters. Null
// only when one is missing on the way.
const VekCurve* VekFollowEdgeCurves(const VekCurve* curve);
