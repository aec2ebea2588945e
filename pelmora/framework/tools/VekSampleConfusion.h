#pragma once

class VekCrvParam;
class VekCurve;

// Whether two stretches of curves lie within the tolerance of each other when their parameters correspond linearly: by
// their ends, by nine places between and, for curves that wind, by four more at no regular steps. Two straight curves
// are decided by their ends unless `alwaysSample`. `maxSquareGap` receives the largest squared distance met; it stays
// as it was when the starts are already apart.
bool VekSampleConfusion(const VekCurve* curve1, const VekCurve* curve2, const VekCrvParam& start1,
                        const VekCrvParam& end1, const VekCrvParam& start2, const VekCrvParam& end2, double tolerance,
                        double& maxSquareGap, bool alwaysSample);
