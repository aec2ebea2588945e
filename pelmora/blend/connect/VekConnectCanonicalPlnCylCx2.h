#pragma once

#include "VekConnectCanonicalSurSurCx2.h"

// Blends a plane and a cylinder that stands on it, all the way round. A ball that fills a hole fits there at any slope
// of the plane.
class VekConnectCanonicalPlnCylCx2 : public VekConnectCanonicalSurSurCx2 {
 public:
  using VekConnectCanonicalSurSurCx2::VekConnectCanonicalSurSurCx2;
  // `anySlope`: also when the plane is not normal to the axis.
  static bool IsPossible(const VekSurface& first, const VekSurface& second, bool anySlope);

 protected:
  std::unique_ptr<Track> ComputeTrack() const override;
};
