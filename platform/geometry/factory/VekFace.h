#pragma once

#include <vector>

#include "VekCell.h"
#include "VekGeometryUse.h"
#include "VekLists.h"
#include "VekSurLimits.h"

// A part of a surface, bounded by loops of edges.
class PELMORA_EXPORT VekFace : public VekCell {
 public:
  static constexpr unsigned kType = 0x8012005;
  VekFace(VekGeoFactory* holder, VekSurface* surface, const VekSurLimits& limits, short orientation,
          std::vector<VekGeometryUse<VekDomain>> loops);

  VekSurface* GetSurface(short* orientation = nullptr) const;  // +1: the face's outside is where the normal points
  VekSurLimits GetLimits() const { return limits_; }
  int GetNumberOfLoops() const { return static_cast<int>(loops_.size()); }
  VekDomain* GetLoop(int rank) const;
  VekDomain* AddLoop(int outer);
  short GetEdgeOrientation(const VekEdge* edge) const;  // in its loop; 0 when it bounds another face
  // The edge's curve on the surface. A seam edge has two: occurrence 1 and 2, in the order of the loop.
  VekPCurve* GetPCurve(const VekEdge* edge, int occurrence = 1) const;
  VekEdge* GetNextEdge(const VekEdge* edge) const;  // around the loop
  VekEdge* GetPreviousEdge(const VekEdge* edge) const;
  int IsExcludedFromSampling() const;  // 1 without surface or with empty limits

  int GetDimension() const override { return 2; }
  unsigned GetType() const override { return kType; }
  int IsATypeOf(unsigned typeId) const override { return typeId == kType || VekCell::IsATypeOf(typeId); }
  const char* IsA() const override { return "VekFace"; }
  void GetBoundingBox(VekMathBox& box) const override;
  void Write(VekGeometryWriter& out) const override;
  void VisitReferences(VekReferenceVisitor& visitor) const override;

 private:
  friend class VekBody;
  friend class VekDomain;
  VekEdge* GetNeighbour(const VekEdge* edge, int step) const;
  VekGeometryUse<VekSurface> surface_;
  VekSurLimits limits_;
  short orientation_;
  std::vector<VekGeometryUse<VekDomain>> loops_;
  VekBody* body_ = nullptr;
};
