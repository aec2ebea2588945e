#pragma once

#include <optional>
#include <vector>

#include "VekRingOnSurface.h"

// The common areas of two parts of one ball, whatever their poles are. Their borders and seams divide the ball into
// faces; those inside both parts are shared.
struct VekSharedBall {
  struct Edge {
    VekRing ring;
    double start, end;  // angles on it
  };
  struct Use {  // of an edge, with the shared face on the left as seen from outside
    size_t edge;
    bool isForward;
    VekMathPoint inside;  // beside the edge's middle
  };
  std::vector<Edge> edges;
  std::vector<std::vector<Use>> faces;  // the loop around each
  std::vector<size_t> lines;            // edges along which the parts only adjoin, and those around a hole of a face
  std::vector<VekMathPoint> points;     // where they do in a single place
};

// Nothing where the borders can't be followed.
std::optional<VekSharedBall> VekFindSharedBall(const VekSurSurPair& pair);
