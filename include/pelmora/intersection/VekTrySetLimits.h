#pragma once

class VekCrvLimits;
class VekCurve;
class VekError;

// Sets the limits of a curve. If the curve refuses them with an input error, that error is returned, and the caller
// must flush it; else null. Other errors are passed on.
void VekTrySetLimits(VekCurve* curve, const VekCrvLimits& limits, VekError*& inputError);
