/*
 * Declares locking and unlocking of surfaces, overloaded by the type of the owner, so that
 * operators, functions and connect initialisers can each pass their own pointer without a cast.
 */
#pragma once

#include "PelmoraExport.h"

class VekConnectInit;
class VekMathFunctionGeneral;
class VekOzmOperator;
class VekSurface;

// Locks a surface on behalf of an owner, as VekLockCurve does a curve.
PELMORA_EXPORT void VekLockSurface(const VekSurface* surface, const VekOzmOperator* owner);
PELMORA_EXPORT void VekLockSurface(const VekSurface* surface, const VekMathFunctionGeneral* owner);
PELMORA_EXPORT void VekLockSurface(const VekSurface* surface, const VekConnectInit* owner);
// Each lock needs one unlock of the same surface, since locks nest.
PELMORA_EXPORT void VekUnlockSurface(const VekSurface* surface, const VekOzmOperator* owner);
PELMORA_EXPORT void VekUnlockSurface(const VekSurface* surface, const VekMathFunctionGeneral* owner);
PELMORA_EXPORT void VekUnlockSurface(const VekSurface* surface, const VekConnectInit* owner);
