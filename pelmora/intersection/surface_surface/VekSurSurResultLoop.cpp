/*
 * Keeps the curves around a region together with their senses on both surfaces, and hands them out
 * as edge curves or as p-curves of one surface. The constructor fixes the number of edges; senses
 * are set afterwards and read as 0 until then. The getters give out pointers into the object's own
 * arrays, so these end with the loop, and what a caller writes there changes it.
 */
#include "VekSurSurResultLoop.h"

VekSurSurResultLoop::VekSurSurResultLoop(VekSurface* first, VekSurface* second, VekSurSurResultCurve* const* curves,
                                         int n)
    : surfaces_{first, second} {
  for (int i = 0; i < n; ++i) edges_.push_back(VekSurSurCurveRef::Share(curves[i]));
  // Both arrays get their final size here. A later resize would leave pointers that were handed
  // out dangling.
  for (int k = 0; k < 2; ++k) sides_[k].resize(edges_.size()), indexes_[k].resize(edges_.size());
}

void VekSurSurResultLoop::SetEdgeSides(int edge, short onFirst, short onSecond) {
  sides_[0][static_cast<size_t>(edge)] = onFirst, sides_[1][static_cast<size_t>(edge)] = onSecond;
}

void VekSurSurResultLoop::GetEdgeSides(int edge, short& onFirst, short& onSecond) const {
  onFirst = sides_[0][static_cast<size_t>(edge)], onSecond = sides_[1][static_cast<size_t>(edge)];
}

void VekSurSurResultLoop::GetBoundaryEdgeCurves(VekListPtrVekEdgeCurve& edges, short** sides, short* n1, short* n2) {
  edges.RemoveAll();
  for (const VekSurSurCurveRef& edge : edges_) edges.Append(edge->GetEdgeCurve(1));
  // These are the senses on the first surface only; those on the second come from
  // GetBoundaryPCurves.
  if (sides) *sides = sides_[0].data();
  if (n1) *n1 = orientations_[0];
  if (n2) *n2 = orientations_[1];
}

void VekSurSurResultLoop::GetBoundaryEdgeCurvesAndIndexes(VekListPtrVekEdgeCurve& edges, short** sides, short* n1,
                                                          short* n2, int*& first, int*& last) {
  GetBoundaryEdgeCurves(edges, sides, n1, n2);
  for (size_t i = 0; i < edges_.size(); ++i) edges_[i]->GetIndexes(indexes_[0][i], indexes_[1][i]);
  first = indexes_[0].data(), last = indexes_[1].data();
}

void VekSurSurResultLoop::GetBoundaryPCurves(VekSurface* surface, VekListPtrVekPCurve& pCurves, short** sides,
                                             short* n) {
  // Any surface other than the first is taken for the second, without a check.
  const int side = surface == surfaces_[0] ? 0 : 1;
  pCurves.RemoveAll();
  for (const VekSurSurCurveRef& edge : edges_) pCurves.Append(edge->GetPCurve(side, 1));
  if (sides) *sides = sides_[side].data();
  if (n) *n = orientations_[side];
}
