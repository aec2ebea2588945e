// The measures of a region that options request.

#include <algorithm>

#include "VekClash2DClashRegionImp.h"
#include "VekClash2DContext.h"
#include "VekClash2DMasterSlaveSegmenter.h"
#include "VekClash2DPenetrationSearch.h"
#include "VekClashBody.h"

// Each contact that the search finds becomes one penetration entry, and `depth_` keeps the largest
// depth among them. What was found is kept also when the limit was exceeded; the outcome alone
// tells the difference.
VekClash2DClashRegionImp::Outcome VekClash2DClashRegionImp::ComputePenetration(double maxDepth,
                                                                               VekClash2DNewOverlaps& newOverlaps) {
  VekClash2DPenetrationSearch search(*this, *bodies_[0], *bodies_[1], newOverlaps);
  bool isExceeded = false;
  for (const VekClash2DPenetrationSearch::Contact& one : search.Run(maxDepth, isExceeded)) {
    const VekClashEdge& edge = *one.edge[0];
    VekMathDirection2D direction(one.point[1] - one.point[0]);
    // At such a small depth both points practically coincide, and their difference has no usable
    // direction. The tangent turned by 90 degrees replaces it: (1, 0) gives (0, 1).
    if (one.depth <= bodies_[0]->GetContext().tolerance->Epsg()) {  // square to the outline then
      const VekMathVector2D along = edge.EvalTangent2D(one.t[0]);
      direction = VekMathDirection2D(-along[1], along[0]);
    }
    penetrations_.push_back({edge.GetInputEdge(), edge.GetCrvParam(one.t[0]), one.point[0], direction, one.depth});
    depth_ = std::max(depth_, one.depth);
  }
  return isExceeded ? MaxDepthExceeded : Done;
}

VekClash2DClashRegionImp::Outcome VekClash2DClashRegionImp::ComputeSegmentation(
    bool isSecondMaster, const VekClashRegionSegmentationOption& option) {
  std::vector<VekClash2DMasterSlaveSegmenter::Piece> pieces[2];
  // The owner is told by address: index 0 is the first body, index 1 the second.
  for (const BorderPiece& one : borders_)
    pieces[&one.edge->GetBody() == bodies_[0] ? 0 : 1].push_back({one.edge, one.low, one.high});
  // Drops what an earlier segmentation left behind.
  segmentation_ = {};
  segmentation_.master = isSecondMaster;
  // The flag serves as index: when it is false, the master's pieces are those at 0 and the slave's
  // those at 1.
  VekClash2DMasterSlaveSegmenter(bodies_[0]->GetContext(), pieces[isSecondMaster], pieces[!isSecondMaster], option)
      .Compute(segmentation_);
  return Done;
}
