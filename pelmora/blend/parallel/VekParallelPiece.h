#pragma once

#include "VekContactPiece.h"

// A piece of a parallel, which can be bent to go through given places.
class VekParallelPiece : public VekContactPiece {
 public:
  using VekContactPiece::VekContactPiece;
  int DeformTracks(VekCrvParam* start, const VekSurParam* startTarget, VekCrvParam* end, const VekSurParam* endTarget,
                   int, int, const double* startDirection, const double* endDirection) override;
};
