#pragma once

#include "pelmora/intersection/VekIntersectionSurSurGen.h"

class VekCurvesByPlace;
class VekFoldTest;

// The intersection of a surface with itself, by the engine for two surfaces: the surface is given twice, and what each
// place has in common with itself is left out.
//
// Every solution has a mirror image, the same places in the other order; one of both is kept.
class VekSelfIntersection : public VekIntersectionSurSurGen {
 public:
  VekSelfIntersection(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface);

  const VekSurSurState& GetState() const { return *state_; }

 protected:
  VekExtOzmReplay* IsRecordable(short&, short&) override { return nullptr; }  // its caller is
  int IsIntersecting() override;
  void ComputeBorderPoints() override;
  void ComputePointsBesideCreases() override;
  void MultiMarching() override;
  void SingleComponentMarching(VekSurSurResultPoint* start, uchar oneWay, uchar singular) override;
  int CleanSolutions() override;
  void ComputeConfusedFaces() override;
  bool FindPartner(const VekSurSurResultCurve& border, double* uvrs) const override;

 private:
  // Stores the stretch along which the line on which an unknown has the value lies on the surface.
  void FollowBorder(int unknown, double value, const double* near);

  // While all starts are marched:
  const VekFoldTest* fold_ = nullptr;
  VekCurvesByPlace* byPlace_ = nullptr;
};
