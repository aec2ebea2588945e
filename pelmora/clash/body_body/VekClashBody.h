#pragma once

#include <cmath>
#include <memory>
#include <vector>

#include "VekBoxTree.h"
#include "VekClashEdge.h"

class VekBody;
class VekClash2DStretches;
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
  // Of each edge, from one mark to the next.
  struct Part {
    const VekClashEdge* edge;
    size_t mark;
  };
  const std::vector<Part>& GetParts() const;
  const VekBoxTree& GetPartBoxes() const { return GetParts(), *partBoxes_; }
  const VekClash2DStretches& GetOutline() const;  // all of it
  // The other side of a slit that is as good as closed: through it an outline reaches a hole, and comes back. Null for
  // all other edges.
  const VekClashEdge* GetAcrossSlit(const VekClashEdge& edge) const;

  // The area that the loop encloses, to rounding: nothing lies on the loop.
  bool IsInLoop(const VekMathPoint2D& place) const;
  bool IsInMatter(const VekMathPoint2D& point) const { return IsInLoop(point) != isOutside_; }
  bool IsNearLoop(const VekMathPoint2D& point, double distance) const;
  // Costs less, and rules most places out: all whose distance is larger by twice the slack.
  bool MayBeNearLoop(const VekMathPoint2D& point, double distance, double slack = HUGE_VAL) const;
  // A lower bound of the distance to the loop: exact for lines and circles, 0 when there are other curves.
  double GetLeastDistance(const VekMathPoint2D& point) const { return FindNearest(point).distance; }
  struct Nearest {
    double distance;
    const VekClashEdge* edge;  // null when there are other curves
    double t;
  };
  Nearest FindNearest(const VekMathPoint2D& point) const;
  bool IsAround() const { return GetEdges(), isOutside_; }         // the loop: it is a hole, and the body ends nowhere
  bool IsMatterLeft() const { return GetEdges(), isMatterLeft_; }  // of the loop's way

 private:
  void Place() const;
  void BuildChains() const;
  bool IsPassed(size_t chain, size_t first, size_t count, double x, double y) const;
  bool IsSidePassed(const VekClashEdge::Chord& side, const VekMathPoint2D& point) const;
  bool IsNearChain(size_t chain, size_t first, size_t count, const VekMathPoint2D& point, double distance,
                   double slack) const;
  double GetStraight() const;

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
  // Where the sides of a polygon begin: at each edge, and at the marks of free curves. Made by the first question, as
  // are the following.
  mutable std::vector<VekMathPoint2D> vertices_;
  mutable std::vector<VekClashEdge::Chord> sides_;  // when there are curves
  // Boxes around chains of sides: around each one with the curve beside it, around two neighbours, and so on up to the
  // first one, around all. The halves of chain i are 2i and 2i + 1.
  struct Chain {
    double low[2], high[2];
  };
  mutable std::vector<Chain> chains_;
  mutable bool isCurved_ = false;  // whether an edge is no line
  mutable std::unique_ptr<VekBoxTree> boxes_;
  mutable std::vector<Part> parts_;  // made by the first question
  mutable std::unique_ptr<VekBoxTree> partBoxes_;
  mutable std::shared_ptr<const VekClash2DStretches> outline_;
  mutable std::vector<const VekClashEdge*> acrossSlits_;
  mutable VekMathBox box_;
  mutable bool isMatterLeft_ = true, isOutside_ = false;
};
