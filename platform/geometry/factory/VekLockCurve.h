#pragma once

#include "PelmoraExport.h"

class VekCurve;
class VekMathFunctionGeneral;
class VekOzmOperator;

// Locks a curve on behalf of an owner. Until the matching unlock its functions stay valid and a removal waits; the
// curve may still be extended in place. Locks nest. A null curve is ignored.
PELMORA_EXPORT void VekLockCurve(const VekCurve* curve, const VekOzmOperator* owner);
PELMORA_EXPORT void VekLockCurve(const VekCurve* curve, const VekMathFunctionGeneral* owner);
PELMORA_EXPORT void VekUnlockCurve(const VekCurve* curve, const VekOzmOperator* owner);
PELMORA_EXPORT void VekUnlockCurve(const VekCurve* curve, const VekMathFunctionGeneral* owner);
