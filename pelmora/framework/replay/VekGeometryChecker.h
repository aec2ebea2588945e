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
// A check looks at the current limits, writes what it finds to the output, and returns how much that was.
struct VekGeometryChecker {
  struct Findings {
    int errors = 0, warnings = 0;
  };
  using CheckCurve = Findings (*)(VekGeoFactory*, VekSoftwareConfiguration*, VekCurve*, VekOzmOutput&, bool advanced);
  using CheckSurface = Findings (*)(VekGeoFactory*, VekSoftwareConfiguration*, VekSurface*, VekOzmOutput&,
                                    bool advanced);
  explicit VekGeometryChecker(CheckCurve check);
  explicit VekGeometryChecker(CheckSurface check);

  // Raise VekGeoOpeInternError::UnavalaibleImplementation while nobody has declared the check.
  static Findings Check(VekGeoFactory*, VekSoftwareConfiguration*, VekCurve*, VekOzmOutput&, bool advanced);
  static Findings Check(VekGeoFactory*, VekSoftwareConfiguration*, VekSurface*, VekOzmOutput&, bool advanced);
};
