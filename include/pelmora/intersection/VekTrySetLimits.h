#pragma once

class VekCrvLimits;
class VekCurve;
class VekError;

// Sets the limits of a curve. An input error that the curve raises is returned instead, for the caller to flush; null
// when the limits were taken. Other errors pass on.
void VekTrySetLimits(VekCurve* curve, const VekCrvLimits& limits, VekError*& inputError);
