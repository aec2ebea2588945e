/*
 * Reads a recorded configuration and geometry pack, raises an input error unless there is exactly
 * one surface, and keeps that as plane.
 */
#include "VekCivilCurveMaker.h"
#include "pelmora/framework/VekRaiseInput.h"

VekCivilPlaneRecord::VekCivilPlaneRecord(VekOzmStream& stream, const char* operatorId)
    : VekPackedInput(stream, VekExtOzmReplay::UnStreamConfig(stream)) {
  if (pack.GetNumberOfSurfaces() != 1) VekRaiseInput(VekGeoOpeInputError::IncompatibleArgument, operatorId, "Surface");
  plane = pack.GetSurface();
}
