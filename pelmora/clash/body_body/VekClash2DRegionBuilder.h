#pragma once

#include <memory>
#include <vector>

#include "VekClash2DClashRegionImp.h"
#include "VekClash2DOverlay.h"
#include "pelmora/clash/VekClashRegionPenetrationOption.h"
#include "pelmora/clash/VekClashRegionSegmentationOption.h"

class VekClash2DNewOverlaps;
struct VekClash2DContext;
struct VekClash2DPairResult;

// Turns the crossings of a pair of bodies into regions: areas that both have in common, the whole of a body that lies
// in the other one and touches it, and stretches along which they only abut. It also measures the quantities that
// options request.
class VekClash2DRegionBuilder {
 public:
  using Outcome = VekClash2DClashRegionImp::Outcome;
  using Regions = std::vector<std::unique_ptr<VekClash2DClashRegionImp>>;

  explicit VekClash2DRegionBuilder(const VekClash2DContext& context);

  bool SetOption(const VekClashRegionOption* option);  // false for null
  void ResetOptions();                                 // switches both off
  std::vector<VekClashRegionOption*> GetOptions() { return {&penetration_, &segmentation_}; }
  const VekClashRegionPenetrationOption& GetPenetrationOption() const { return penetration_; }

  // Appends the regions of the pair. Other pairs need not be looked at unless it is done.
  Outcome ComputeClashRegions(VekClash2DPairResult& pair, bool isSecondMaster, Regions& regions);

 private:
  using Region = VekClash2DClashRegionImp;
  struct Work {
    VekClash2DPairResult& pair;
    const VekClash2DOverlay& overlay;
    VekClash2DNewOverlaps& newOverlaps;
    bool isSecondMaster;
    Regions& regions;
    std::vector<bool> isUsed;   // stretches on the border of a region
    std::vector<int> attached;  // nodes on the border of a region
  };
  std::unique_ptr<Region> BuildTracedRegion(Work& work, const VekClash2DOverlay::Loop& border) const;
  std::unique_ptr<Region> BuildContainmentRegion(Work& work, int contained) const;
  void BuildCoincidenceRegions(Work& work);
  void AddPiece(Work& work, const VekClash2DOverlay::Piece& piece, Region& region) const;
  void AddStretches(Work& work, const VekClashEdge& edge, int side, double low, double high, Region& region) const;
  void AttachCrossings(Work& work, std::vector<int> nodes, Region& region) const;
  Outcome FinishRegion(Work& work, std::unique_ptr<Region> region);

  const VekClash2DContext& context_;
  VekClashRegionPenetrationOption penetration_;
  VekClashRegionSegmentationOption segmentation_;
};
