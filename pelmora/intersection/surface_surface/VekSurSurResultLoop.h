#pragma once

#include <vector>

#include "VekLists.h"
#include "VekSurSurCurveRef.h"
#include "pelmora/framework/VekChainedItem.h"

class VekSurface;

// A region over which two surfaces lie on each other, by the closed chain of curves around it.
class VekSurSurResultLoop : public VekChainedItem {
 public:
  // Counts as one more holder of each curve.
  VekSurSurResultLoop(VekSurface* first, VekSurface* second, VekSurSurResultCurve* const* curves, int n);

  int GetNumberOfEdges() const { return static_cast<int>(edges_.size()); }
  VekSurSurResultCurve* GetEdge(int i) const { return edges_[static_cast<size_t>(i)].Get(); }
  // The sense of the chain in the parameter planes: 1 counter-clockwise, -1 clockwise, 0 before it was set.
  void SetOrientations(short onFirst, short onSecond) { orientations_[0] = onFirst, orientations_[1] = onSecond; }
  void GetOrientations(short& onFirst, short& onSecond) const {
    onFirst = orientations_[0], onSecond = orientations_[1];
  }
  // Whether the chain follows an edge in the edge's own sense: 1 or -1.
  void SetEdgeSides(int edge, short onFirst, short onSecond);
  void GetEdgeSides(int edge, short& onFirst, short& onSecond) const;

  // The lists are emptied first; arrays handed out stay this object's and may be left out.
  void GetBoundaryEdgeCurves(VekListPtrVekEdgeCurve& edges, short** sides, short* n1, short* n2);
  void GetBoundaryEdgeCurvesAndIndexes(VekListPtrVekEdgeCurve& edges, short** sides, short* n1, short* n2, int*& first,
                                       int*& last);
  void GetBoundaryPCurves(VekSurface* surface, VekListPtrVekPCurve& pCurves, short** sides, short* n);

 private:
  VekSurface* const surfaces_[2];
  std::vector<VekSurSurCurveRef> edges_;
  short orientations_[2] = {0, 0};
  std::vector<short> sides_[2];
  std::vector<int> indexes_[2];
};
