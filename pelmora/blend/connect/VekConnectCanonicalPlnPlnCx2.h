#pragma once

#include "VekConnectCanonicalSurSurCx2.h"

// Blends two planes along the line where they meet, as far as one of them reaches.
class VekConnectCanonicalPlnPlnCx2 : public VekConnectCanonicalSurSurCx2 {
 public:
  using VekConnectCanonicalSurSurCx2::VekConnectCanonicalSurSurCx2;

 protected:
  std::unique_ptr<Track> ComputeTrack() const override;
};
