#pragma once

#include <memory>

#include "pelmora/distance/VekPtSur.h"

class VekCurve;
class VekMathAxis;
class VekSweptSearch;

// The base of the solvers for surfaces swept by a profile. They search only the profile, in one variable instead of
// two, and are exact, also on the borders of the limits. What a run learns about the profile serves all later points.
//
// Where a whole parallel is equally near (a point on the axis), its low end stands for it; with all places wanted, both
// ends do. A place on a seam is reported on both of its sides, too.
class PELMORA_EXPORT VekPtSurSwept : public VekPtSur {
 public:
  ~VekPtSurSwept() override;

 protected:
  VekPtSurSwept(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                const VekSurface* surface);
  // Passes the profile to SetProfile. Called before the first run, and again when the surface has changed. Without a
  // profile, runs report that and find nothing.
  virtual void ReadProfile() = 0;
  // `isTurned`: the profile turns about the third direction of the frame, else it is shifted along it.
  void SetProfile(const VekCurve* profile, const VekMathAxis& frame, bool isTurned);
  int RunOperator() override;

 private:
  void FindPlaces();

  struct Parts;
  std::unique_ptr<Parts> parts_;
};
