/*
 * Ties the curve approximation base class to VekOzmOperator by constructor and class record.
 */
#include "pelmora/approximation/VekFrFApproxCurve.h"

VekFrFApproxCurve::VekFrFApproxCurve(VekGeoFactory* factory) : VekOzmOperator(factory) {}

VEK_CLASS_RECORD(VekFrFApproxCurve, VekOzmOperator)
