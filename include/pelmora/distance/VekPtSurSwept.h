#pragma once

#include <memory>

#include "pelmora/distance/VekPtSur.h"

class VekCurve;
class VekMathAxis;
class VekSweptSearch;

// The base class of the solvers for surfaces swept by a profile. They search only the profile, with one variable
// instead of two, and are exact inside the limits and on them. Data about the profile are kept for later runs.
//
// When all points of a circle about the axis are equally near, its low end is returned; when all places are wanted,
// both ends are. A place on a seam is returned for both sides of it.
class PELMORA_EXPORT VekPtSurSwept : public VekPtSur {
 public:
  ~VekPtSurSwept() override;

 protected:
  VekPtSurSwept(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                const VekSurface* surface);
  // Must call SetProfile. It is called before the first run, and again after the surface has changed. Without a
  // profile, runs report a null pointer and find nothing.
  virtual void ReadProfile() = 0;
  // `isTurned`: the profile is rotated about the third direction of the frame; otherwise it is shifted along it.
  void SetProfile(const VekCurve* profile, const VekMathAxis& frame, bool isTurned);
  int RunOperator() override;

 private:
  VekSweptSearch& ChooseSearch();
  void FindPlaces(VekSweptSearch& search);

  struct Parts;
  std::unique_ptr<Parts> parts_;
};
