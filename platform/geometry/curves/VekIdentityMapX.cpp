/*
 * Builds maps between curves of one parametrisation and copies them on the heap for the caller.
 */
#include "VekIdentityMapX.h"

VekIdentityMapX::VekIdentityMapX(VekCurve* ref, const VekCrvLimits& onRef, VekCurve* curve, const VekCrvLimits& onCurve,
                                 double gap)
    : VekMapX(ref, onRef, curve, onCurve, gap, 1) {}

VekMapX* VekIdentityMapX::Duplicate() const { return new VekIdentityMapX(*this); }
