#pragma once

#include <memory>
#include <vector>

#include "VekClash2DSegmentationData.h"
#include "VekClashEdge.h"
#include "pelmora/clash/VekClashRegionSegmentationOption.h"

class VekBoxTree;
struct VekClash2DContext;

// Cuts the master's part of a region's border into segments, and looks from the middle of each, square to it and into
// the master's matter, for the border of the slave.
class VekClash2DMasterSlaveSegmenter {
 public:
  struct Piece {
    const VekClashEdge* edge;
    double low, high;
  };
  VekClash2DMasterSlaveSegmenter(const VekClash2DContext& context, std::vector<Piece> master, std::vector<Piece> slave,
                                 const VekClashRegionSegmentationOption& option);
  ~VekClash2DMasterSlaveSegmenter();

  void Compute(VekClash2DSegmentationData& data);

 private:
  static double ComputeBorderLength(const std::vector<Piece>& pieces);
  void SegmentBorder(const Piece& piece);
  void SegmentGeneralBorder(const Piece& piece);
  void Add(const VekClashEdge& edge, double from, double to, double border);
  void CollectTargets();
  double FindSlaveDistance(const VekMathPoint2D& point, const VekMathDirection2D& direction) const;  // -1: none
  void HitLineBorder(const Piece& piece, const VekMathPoint2D& point, const VekMathDirection2D& direction,
                     double& distance) const;
  void HitCircleBorder(const Piece& piece, const VekMathPoint2D& point, const VekMathDirection2D& direction,
                       double& distance) const;
  void HitGeneralBorder(const VekClashEdge::Arc& arc, const VekMathPoint2D& point, const VekMathDirection2D& direction,
                        double& distance) const;

  const VekClash2DContext& context_;
  const std::vector<Piece> master_, slave_;
  const double sagitta_, maxRelativeLength_;
  double maxLength_ = 0;
  std::vector<VekClash2DSegment> segments_;
  struct Target {  // of the slave: a piece, or an arc of a free one
    const Piece* piece;
    VekClashEdge::Arc arc;
  };
  std::vector<Target> targets_;
  std::unique_ptr<VekBoxTree> boxes_;
};
