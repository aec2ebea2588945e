#pragma once

class VekCrvLimits;
class VekCurve;
class VekError;

// Sets the limits of a curve. An input error that the curve raises is handed back instead, and the caller flushes it;
// null when the limits were taken. Other errors pass on.
void VekTrySetLimits(VekCurve* curve, const VekCrvLimits& limits, VekError*& inputError);
