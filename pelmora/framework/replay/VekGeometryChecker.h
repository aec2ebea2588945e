#pragma once

class VekCurve;
class VekGeoFactory;
class VekOzmOutput;
class VekSoftwareConfiguration;
class VekSurface;

// Lets the framework check whether geometry is sound, with a check that a family above it implements. That family
// declares a static object for each of the two:
//
//   static const VekGeometryChecker curves(&CheckCurve);
//
// A check looks at the current limits, writes its findings to the output, and returns their number.
struct VekGeometryChecker {
  struct Findings {
    int errors = 0, warnings = 0;
  };
  using CheckCurve = Findings (*)(VekGeoFactory*, VekSoftwareConfiguration*, VekCurve*, VekOzmOutput&, bool advanced);
  using CheckSurface = Findings (*)(VekGeoFactory*, VekSoftwareConfiguration*, VekSurface*, VekOzmOutput&,
                                    bool advanced);
  explicit VekGeometryChecker(CheckCurve check);
  explicit VekGeometryChecker(CheckSurface check);

  // Raise VekGeoOpeInternError::UnavalaibleImplementation while no check is declared.
  static Findings Check(VekGeoFactory*, VekSoftwareConfiguration*, VekCurve*, VekOzmOutput&, bool advanced);
  static Findings Check(VekGeoFactory*, VekSoftwareConfiguration*, VekSurface*, VekOzmOutput&, bool advanced);
};
