#pragma once

#include "VekLists.h"
#include "VekTolerance.h"

class VekFrFNurbsBipar;
class VekFrFNurbsMultiForm;
class VekMathSetOfPointsND;
class VekOzmStream;
class VekSoftwareConfiguration;

// Writes free-form curves and surfaces, which live outside any container, into a record, and reads them back, larger by
// the ratio of a scaled replay: coordinates, limits and knots alike. Objects that were read belong to the caller.
class VekFrFStreamUtil {
 public:
  double GetScaleRatio() const { return ratio_; }
  void ForceScaleRatio(double ratio);  // what is read gets the tolerance of a model of that scale
  static void ApplyScaling(VekMathSetOfPointsND* points, double ratio);

  // Null is written too, and read back. The integer has no effect. Data that make no curve or surface raise an error.
  void WriteFrFNurbsMultiForm(VekOzmStream& stream, int, const VekFrFNurbsMultiForm* curve) const;
  void ReadFrFNurbsMultiForm(VekOzmStream& stream, VekFrFNurbsMultiForm*& curve) const;
  void WriteFrFNurbsBipar(VekOzmStream& stream, int, const VekFrFNurbsBipar* surface) const;
  void ReadFrFNurbsBipar(VekOzmStream& stream, VekFrFNurbsBipar*& surface) const;

  // Reading replaces the contents of the list.
  static void WriteListOfDouble(VekOzmStream& stream, const VekRawColldouble& list);
  static void ReadListOfDouble(VekOzmStream& stream, VekRawColldouble& list);
  static void WriteListOfInt(VekOzmStream& stream, const VekRawCollint& list);
  static void ReadListOfInt(VekOzmStream& stream, VekRawCollint& list);

  static void WriteSoftwareConfiguration(VekOzmStream& stream, VekSoftwareConfiguration* configuration);
  static VekSoftwareConfiguration* ReadSoftwareConfiguration(VekOzmStream& stream);

 private:
  double ratio_ = 1;
  const VekTolerance* tolerance_ = &VekGetDefaultTolerance();
};
