/*
 * Sets a curve's limits and hands a thrown input error back through inputError, null on success or
 * without a curve.
 */
#include "pelmora/intersection/VekTrySetLimits.h"

#include "VekCurve.h"
#include "VekInputError.h"

void VekTrySetLimits(VekCurve* curve, const VekCrvLimits& limits, VekError*& inputError) {
  inputError = nullptr;
  if (!curve) return;
  try {
    curve->SetLimits(limits);
  } catch (VekInputError::ThrowSmartPtr& error) {
    inputError = error.Detach();
  }
}
