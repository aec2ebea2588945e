#pragma once

#include <memory>

#include "pelmora/distance/VekPtSur.h"

class VekCurve;
class VekMathAxis;
class VekSweptSearch;

// What the solvers for surfaces that a profile sweeps have in common: they search the profile, one variable in place of
// two, and answer exactly, on the borders of the limits too. What was learnt about the profile serves all later points.
//
// Where a whole parallel answers alike (a point on the axis), its low end stands for it; with all places, both ends do.
// A place on a seam is told at both of its ends, too.
class PELMORA_EXPORT VekPtSurSwept : public VekPtSur {
 public:
  ~VekPtSurSwept() override;

 protected:
  VekPtSurSwept(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                const VekSurface* surface);
  // Gives the profile by SetProfile: before the first run, and again when the surface has changed. Without one, runs
  // report that and find nothing.
  virtual void ReadProfile() = 0;
  // Turned about the third direction of the frame, or shifted along it.
  void SetProfile(const VekCurve* profile, const VekMathAxis& frame, bool isTurned);
  int RunOperator() override;

 private:
  void FindPlaces();

  struct Parts;
  std::unique_ptr<Parts> parts_;
};
