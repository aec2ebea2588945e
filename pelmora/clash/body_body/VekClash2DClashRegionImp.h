/*
 * Holds what is known of one clash between two bodies: pieces of their outlines, crossings,
 * penetrations and a segmentation. The Add and Compute methods fill it for the operator, and the
 * overridden methods let callers read it. Callers walk three of the lists, each with its own
 * cursor that stands before the first item, so a Next call has to come before the first Get. The
 * operator's bodies and edges are only pointed to, while input bodies, input edges and tags are
 * kept beside them for reading later.
 */
#pragma once

#include <unordered_map>
#include <vector>

#include "VekClash2DPenetrationData.h"
#include "VekClash2DSegmentationData.h"
#include "pelmora/clash/VekClash2DClashRegion.h"

class VekClash2DNewOverlaps;
class VekClashBody;
class VekClashEdge;
class VekClashRegionSegmentationOption;
struct VekClash2DCrossing;

class VekClash2DClashRegionImp : public VekClash2DClashRegion {
 public:
  // Each value is a bit of its own, so kinds can be told apart even when they are put together in
  // one number.
  enum Kind { Traced = 1, Coincidence = 2, Containment = 4 };
  enum Border { Whole = 0, Partial = 2, Shared = 3 };
  struct BorderPiece {
    const VekClashEdge* edge;  // the operator's: not to be used once the region was handed out
    int tag;
    char letter;
    double period;     // of the edge's parameter; 0 for none
    // AddBorder sorts the two ends, so low is below high by more than the tolerance, whichever way
    // the edge was followed.
    double low, high;  // parameters
    int code;
    bool isOfBoth;  // lies on the outline of the other body, too
  };
  struct Crossing {
    // The operator's edges and their parameters t serve the work inside; GetCrossing gives out the
    // input edges with params instead. In each pair, index 0 is the first edge of the crossing and
    // 1 the second.
    const VekClashEdge* clashEdges[2];  // the operator's
    int tags[2];
    char letters[2];
    double t[2], periods[2];
    VekEdge* edges[2];
    VekCrvParam params[2];
    VekMathPoint2D point;
    VekMathDirection2D direction;
  };

  VekClash2DClashRegionImp(Kind kind, const VekClashBody& first, const VekClashBody& second);

  // False when there is nothing to add: no length, or part of a piece that is there already.
  bool AddBorder(const VekClashEdge& edge, double t1, double t2, int code, bool isOfBoth = false);
  void AddCrossing(const VekClash2DCrossing& crossing);
  // A reference to the list itself: a later AddBorder may move the pieces, so don't keep pointers
  // to them across one.
  const std::vector<BorderPiece>& GetBorders() const { return borders_; }
  const std::vector<Crossing>& GetCrossings() const { return crossings_; }
  const VekClash2DPenetrationData& GetPenetrationData() const { return penetrations_; }
  const VekClash2DSegmentationData& GetSegmentationData() const { return segmentation_; }

  enum Outcome { Failed = 0, Done = 1, MaxDepthExceeded = 2 };
  Outcome ComputePenetration(double maxDepth, VekClash2DNewOverlaps& newOverlaps);
  double GetPenetrationDepth() const { return depth_; }  // the largest kept
  Outcome ComputeSegmentation(bool isSecondMaster, const VekClashRegionSegmentationOption& option);

  int GetKind() const override { return kind_; }
  void GetBodies(VekBody*& body1, int& tag1, VekBody*& body2, int& tag2) const override;
  int GetNumberOfPenetrations() const override { return static_cast<int>(penetrations_.size()); }
  void BeginningPenetration() override { penetration_ = 0; }
  // Moves first and then compares: with three penetrations it is true three times, and the fourth
  // call leaves the cursor past the end. BeginningPenetration is needed before another walk.
  bool NextPenetration() override { return ++penetration_ <= penetrations_.size(); }
  bool GetCurrentPenetration(VekEdge*& edge, VekCrvParam& param, VekMathPoint2D& point, VekMathDirection2D& direction,
                             double& depth) const override;
  int GetSegmentationStatus() const override { return segmentation_.status; }
  bool IsFirstBodyMaster() const override { return segmentation_.master == 0; }
  double GetMasterLengths(double& segments, double& border) const override;
  // The border is the only length kept for the slave, so it is both the result and the argument.
  double GetSlaveLength(double& border) const override { return border = segmentation_.slaveBorder; }
  int GetNumberOfSegments() const override { return static_cast<int>(segmentation_.segments.size()); }
  void InitSegmentIterator() override { segment_ = 0; }
  bool NextSegment() override { return ++segment_ <= segmentation_.segments.size(); }
  bool GetSegment(VekMathPoint2D& point, VekMathDirection2D& normal, double& chord, double& border,
                  double& slaveDistance) const override;
  int GetNumberOfCrossings() const override { return static_cast<int>(crossings_.size()); }
  void InitCrossingIterator() override { crossing_ = 0; }
  bool NextCrossing() override { return ++crossing_ <= crossings_.size(); }
  bool GetCrossing(VekEdge*& edge1, VekCrvParam& param1, VekEdge*& edge2, VekCrvParam& param2, VekMathPoint2D& point,
                   VekMathDirection2D& direction) const override;

 private:
  const Kind kind_;
  // AddBorder takes its tolerance from the first body's context, so the bodies must live for as
  // long as pieces are added.
  const VekClashBody* const bodies_[2];  // the operator's, as the edges
  // Fetched in the constructor together with the tags, so GetBodies works without the operator's
  // bodies.
  VekBody* const inputs_[2];
  const int tags_[2];
  std::vector<BorderPiece> borders_;
  // Numbers and not pointers, because the pieces move when borders_ grows. Pieces may only be
  // appended: removing or sorting them would make the numbers wrong.
  std::unordered_multimap<const VekClashEdge*, size_t> byEdge_;  // their numbers: there may be thousands
  std::vector<Crossing> crossings_;
  VekClash2DPenetrationData penetrations_;
  VekClash2DSegmentationData segmentation_;
  double depth_ = 0;
  // With 0 for "before the first", an unsigned type is enough, and item n is at index n - 1.
  size_t penetration_ = 0, segment_ = 0, crossing_ = 0;  // the current one, from 1
};
