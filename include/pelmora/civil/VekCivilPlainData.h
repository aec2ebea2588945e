/*
 * Tells kinds of elements apart by class name and curve type alone. The classes add no fields and
 * keep the base class's hooks for comparing, dumping and recording, which report equality and
 * write nothing.
 */
#pragma once

#include "pelmora/civil/VekCivilCurveDataImp.h"

// Data of elements that their evaluators describe completely.

// Lines and arcs.
class PELMORA_EXPORT VekCivilCanonicCurveData : public VekCivilCurveDataImp {
 public:
  // The type is the same for a line and an arc, so it can't be used to tell them apart.
  VekCivilCanonicCurveData(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance)
      : VekCivilCurveDataImp(configuration, tolerance, VekCivilCurve_Unknown) {}
  const char* IsA() const override { return "VekCivilCanonicCurveData"; }
  int IsAKindOf(const char* name) const override;
};

// Curves in a vertical plane.
class PELMORA_EXPORT VekCivilVertCurveData : public VekCivilCurveDataImp {
 public:
  const char* IsA() const override { return "VekCivilVertCurveData"; }
  int IsAKindOf(const char* name) const override;

 protected:
  using VekCivilCurveDataImp::VekCivilCurveDataImp;
};

// The vertical base class has protected constructors, so its data are created through a derived
// class like this one, which fixes the type.
class PELMORA_EXPORT VekParabola2Data : public VekCivilVertCurveData {
 public:
  VekParabola2Data(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance)
      : VekCivilVertCurveData(configuration, tolerance, VekCivilCurve_Parabola_2) {}
  const char* IsA() const override { return "VekParabola2Data"; }
  int IsAKindOf(const char* name) const override;
};

class PELMORA_EXPORT VekCatenaryData : public VekCivilVertCurveData {
 public:
  VekCatenaryData(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance)
      : VekCivilVertCurveData(configuration, tolerance, VekCivilCurve_Catenary) {}
  const char* IsA() const override { return "VekCatenaryData"; }
  int IsAKindOf(const char* name) const override;
};
