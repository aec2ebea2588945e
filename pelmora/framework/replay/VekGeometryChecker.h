#pragma once

class VekCurve;
class VekGeoFactory;
class VekOzmOutput;
class VekSoftwareConfiguration;
class VekSurface;

// Through this the framework asks whether geometry is sound, which a family above it finds out. That family declares a
// static object for each of the two:
//
//   static const VekGeometryChecker curves(&CheckCurve);
//
// A check looks at the current limits, writes what it finds to the output, and answers the number of errors.
struct VekGeometryChecker {
  using CheckCurve = int (*)(VekGeoFactory*, VekSoftwareConfiguration*, VekCurve*, VekOzmOutput&, bool advanced);
  using CheckSurface = int (*)(VekGeoFactory*, VekSoftwareConfiguration*, VekSurface*, VekOzmOutput&, bool advanced);
  explicit VekGeometryChecker(CheckCurve check);
  explicit VekGeometryChecker(CheckSurface check);

  // Raise VekGeoOpeInternError::UnavalaibleImplementation while nobody has declared the check.
  static int CountErrors(VekGeoFactory*, VekSoftwareConfiguration*, VekCurve*, VekOzmOutput&, bool advanced);
  static int CountErrors(VekGeoFactory*, VekSoftwareConfiguration*, VekSurface*, VekOzmOutput&, bool advanced);
};
