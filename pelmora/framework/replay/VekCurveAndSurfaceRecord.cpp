/*
 * Unpacks one curve and one surface with their limits, then the configuration that follows them in
 * the stream.
 */
#include "VekCurveAndSurfaceRecord.h"

#include "VekExtOzmReplay.h"
#include "VekPackedInput.h"
#include "VekReportIf.h"

bool VekCurveAndSurfaceRecord::Read(VekOzmStream& stream, bool hasConfiguration) {
  VekPackedInput input(stream, nullptr);
  if (VekReportIf(input.pack.GetNumberOfCurves() != 1 || input.pack.GetNumberOfSurfaces() != 1)) return false;
  // Assigned only after the check, so a refused record leaves the members unchanged.
  factory = input.factory, scale = input.scale.release();
  curve = input.pack.GetCurve(onCurve);
  surface = input.pack.GetSurface(onSurface);
  if (hasConfiguration) VekExtOzmReplay::UnStreamConfig(stream, configuration);
  return true;
}
