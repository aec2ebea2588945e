#pragma once

#include <memory>
#include <vector>

#include "VekBoxTree.h"
#include "VekClashEdge.h"

class VekBody;
struct VekClash2DContext;

// The data that all instances of an input body share. The curves are copies, because the caller may change his own.
struct VekClashBodyGeometry {
  struct Edge {  // between corners: several may belong to one of the caller's edges
    VekEdge* input;
    VekPCurve* curve;                // a copy
    double from, to;                 // in the order of the loop
    VekMathTransformation2D toBody;  // from the parameters of its plane to those of the body's plane
  };
  VekGeometryUse<VekBody> input;
  std::vector<Edge> edges;
  VekMathTransformation2D toModel;  // from the parameters of the body's plane, that of the first edge
};

// A placed instance of a body.
class VekClashBody {
 public:
  VekClashBody(const VekClash2DContext& context, const VekClashBodyGeometry& geometry, int tag, short orientation,
               bool isActive);

  const VekClash2DContext& GetContext() const { return context_; }
  VekBody* GetInputBody() const { return geometry_.input; }
  int GetTag() const { return tag_; }
  short GetOrientation() const { return orientation_; }
  bool IsActive() const { return isActive_; }
  void SetActive(bool on) { isActive_ = on; }
  const VekMathTransformation2D& GetTransformation() const { return placement_; }
  bool HasIdentityTransformation() const;
  // 0 replaces, 1 composes, others change nothing. False, and no change, for a placement that flattens the body.
  bool SetTransformation(const VekMathTransformation2D& placement, int mode);
  int GetChangeCount() const { return changes_; }

  int GetNumberOfEdges() const { return static_cast<int>(geometry_.edges.size()); }
  // In the order of the loop, placed. Made on first use after a change.
  const std::vector<std::unique_ptr<VekClashEdge>>& GetEdges() const;
  const VekMathBox& GetBox() const { return GetEdges(), box_; }
  const VekBoxTree& GetEdgeBoxes() const { return GetEdges(), *boxes_; }

  // The area that the loop encloses, to rounding: nothing lies on the loop.
  bool IsInLoop(const VekMathPoint2D& place) const;
  bool IsInMatter(const VekMathPoint2D& point) const { return IsInLoop(point) != isOutside_; }
  bool IsNearLoop(const VekMathPoint2D& point, double distance) const;
  // A lower bound of the distance to the loop: exact for lines and circles, 0 when there are other curves.
  double GetLeastDistance(const VekMathPoint2D& point) const;
  bool IsMatterLeft() const { return GetEdges(), isMatterLeft_; }  // of the loop's way

 private:
  void Place() const;
  void BuildChains() const;
  bool IsPassed(size_t chain, size_t first, size_t count, double x, double y) const;
  bool IsNearChain(size_t chain, size_t first, size_t count, const VekMathPoint2D& point, double square) const;
  template <class Visit>
  void VisitCurved(const VekMathPoint2D& point, const Visit& visit) const;
  bool IsOnChord(const VekMathPoint2D& point) const;

  const VekClash2DContext& context_;
  const VekClashBodyGeometry& geometry_;
  const int tag_;
  const short orientation_;
  bool isActive_;
  VekMathTransformation2D placement_;
  int changes_ = 0;

  // As placed.
  mutable bool isPlaced_ = false;
  mutable std::vector<std::unique_ptr<VekClashEdge>> edges_;
  mutable std::vector<VekMathPoint2D> vertices_;  // where the edges begin
  // Boxes around chains of sides of the polygon of the vertices: around each side, around two neighbours, and so on up
  // to the first one, around all. The halves of chain i are 2i and 2i + 1. Made by the first question.
  struct Chain {
    double low[2], high[2];
  };
  mutable std::vector<Chain> chains_;
  mutable bool isCurved_ = false;  // whether an edge has an area beside its chord
  mutable std::unique_ptr<VekBoxTree> boxes_;
  mutable VekMathBox box_;
  mutable bool isMatterLeft_ = true, isOutside_ = false;
};
