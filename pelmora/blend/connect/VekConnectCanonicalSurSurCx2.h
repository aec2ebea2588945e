#pragma once

#include <array>

#include "VekConnectSurSurCx2.h"
#include "VekMathSetOfPointsNDWithVectors.h"

// Base of the drivers for two surfaces between which the blend has a closed form: no search and no march. Only the
// track comes from here, the sections and pieces are made as for any blend.
//
// Such a blend ignores where its supports end, so that it can be trimmed together with them. Where it misses a support
// altogether the general search decides.
class VekConnectCanonicalSurSurCx2 : public VekConnectSurSurCx2 {
 public:
  using VekConnectSurSurCx2::VekConnectSurSurCx2;
  VekConnectComputer* CreateComputer() override;

 protected:
  using Track = VekMathSetOfPointsNDWithVectors;
  // Exact points with their unit tangents, in the parameters of both supports. Null: the general search decides.
  virtual std::unique_ptr<Track> ComputeTrack() const = 0;
  bool IsGeneric() const override { return false; }
  // The distances from both supports of the place above the contacts, where the normals have this angle between them.
  std::array<double, 2> FindHeights(double cosine) const;
};
