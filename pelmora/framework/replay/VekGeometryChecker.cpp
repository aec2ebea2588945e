/*
 * Keeps one function pointer for curves and one for surfaces, and passes a Check on to the pointer
 * of its kind. Constructing a checker object stores the function here and nothing in the object; a
 * later one of the same kind replaces an earlier one.
 */
#include "VekGeometryChecker.h"

#include "pelmora/framework/VekRaiseIntern.h"

// Set during static initialisation; constant-initialised, so that the order of the files does not matter.
static constinit VekGeometryChecker::CheckCurve checkCurve = nullptr;
static constinit VekGeometryChecker::CheckSurface checkSurface = nullptr;

VekGeometryChecker::VekGeometryChecker(CheckCurve check) { checkCurve = check; }
VekGeometryChecker::VekGeometryChecker(CheckSurface check) { checkSurface = check; }

VekGeometryChecker::Findings VekGeometryChecker::Check(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                       VekCurve* curve, VekOzmOutput& out, bool advanced) {
  // The raise comes before the call, which would otherwise go through a null pointer; its text
  // tells which kind lacks a check.
  if (!checkCurve) VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation, "VekCheckCurve");
  return checkCurve(factory, configuration, curve, out, advanced);
}

VekGeometryChecker::Findings VekGeometryChecker::Check(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                       VekSurface* surface, VekOzmOutput& out, bool advanced) {
  if (!checkSurface) VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation, "VekCheckSurface");
  return checkSurface(factory, configuration, surface, out, advanced);
}
