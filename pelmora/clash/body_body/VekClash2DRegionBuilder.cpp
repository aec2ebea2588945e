/*
 * Turns the crossings between two clash bodies into regions and measures them where options ask
 * for it. ComputeClashRegions lays an overlay over the pair, then either makes one containment
 * region or traces one region per border loop; coincidence regions follow, made from the stretches
 * that no border has used. The builders share a Work and fill its isUsed and attached lists as
 * they go, so the later steps depend on the earlier ones having run. Point crossings that no
 * region has attached in the end become the pair's clash points.
 */
#include "VekClash2DRegionBuilder.h"

#include <algorithm>

#include "VekClash2DContext.h"
#include "VekClash2DNewOverlaps.h"
#include "VekClash2DPairResult.h"
#include "VekClashBody.h"
#include "VekMathConstants.h"
#include "VekOzmReplayRecord.h"
#include "pelmora/framework/VekSwitchInteger.h"

// The context is kept by reference and has to outlive the builder.
VekClash2DRegionBuilder::VekClash2DRegionBuilder(const VekClash2DContext& context) : context_(context) {
  segmentation_.Desactivate();
}

bool VekClash2DRegionBuilder::SetOption(const VekClashRegionOption* option) {
  if (!option) return false;
  // An option that matches neither type changes nothing, yet the call still returns true.
  for (VekClashRegionOption* own : GetOptions())
    if (option->IsATypeOf(own->GetType())) *own = *option;
  // Read once, at the first call with a non-null option; a later change of the switch has no
  // effect in the same process.
  static const bool forcesSegmentation = VekSwitchInteger("Clash2D_ForceSegmentation") != 0;
  if (forcesSegmentation) penetration_.Desactivate(), segmentation_.Activate();
  return true;
}

void VekClash2DRegionBuilder::ResetOptions() {
  for (VekClashRegionOption* option : GetOptions()) option->Desactivate();
}

VekClash2DRegionBuilder::Outcome VekClash2DRegionBuilder::ComputeClashRegions(VekClash2DPairResult& pair,
                                                                              bool isSecondMaster, Regions& regions) {
  // The pair's own lists start afresh, whereas regions is only appended to and may already hold
  // those of other pairs.
  pair.regionKinds.clear(), pair.clashPoints.clear();
  const VekClash2DOverlay overlay(*pair.bodies[0], *pair.bodies[1], pair.crossings);
  VekClash2DNewOverlaps newOverlaps(*pair.bodies[0], *pair.bodies[1], overlay);
  // Work refers to the local overlay and newOverlaps, so nothing may keep it beyond this call.
  // isUsed has one flag per crossing, under the crossing's index.
  Work work{pair, overlay, newOverlaps, isSecondMaster, regions, std::vector<bool>(pair.crossings.size()), {}};

  const int contained = overlay.GetContained();
  Outcome outcome = Region::Done;
  if (contained >= 0) {
    outcome = FinishRegion(work, BuildContainmentRegion(work, contained));
  } else {
    std::vector<VekClash2DOverlay::Loop> borders;
    pair.hasFailed = !overlay.FindBorders(borders);
    // No region of this pair has been appended yet, and its kinds and clash points stay empty.
    if (pair.hasFailed) return Region::Failed;
    newOverlaps.SetNumberOfAreas(borders.size());
    for (size_t i = 0; i < borders.size() && outcome == Region::Done; ++i)
      outcome = FinishRegion(work, BuildTracedRegion(work, borders[i]));
  }
  // The region that ended the loop has been appended already; coincidences and clash points are
  // left out.
  if (outcome != Region::Done) return outcome;
  BuildCoincidenceRegions(work);

  // Several regions may attach the same node. Duplicates do no harm here, but the binary search
  // below needs the order.
  std::sort(work.attached.begin(), work.attached.end());
  for (size_t i = 0; i < pair.crossings.size(); ++i)
    if (!pair.crossings[i].isStretch &&
        !std::binary_search(work.attached.begin(), work.attached.end(), overlay.GetNode(i)))
      pair.clashPoints.push_back(&pair.crossings[i]);
  return outcome;
}

std::unique_ptr<VekClash2DClashRegionImp> VekClash2DRegionBuilder::BuildTracedRegion(
    Work& work, const VekClash2DOverlay::Loop& border) const {
  auto region = std::make_unique<Region>(Region::Traced, *work.pair.bodies[0], *work.pair.bodies[1]);
  std::vector<int> nodes;
  for (const VekClash2DOverlay::Piece* piece : border) {
    AddPiece(work, *piece, *region);
    nodes.push_back(piece->start), nodes.push_back(piece->end);
  }
  AttachCrossings(work, nodes, *region);
  return region;
}

std::unique_ptr<VekClash2DClashRegionImp> VekClash2DRegionBuilder::BuildContainmentRegion(Work& work,
                                                                                          int contained) const {
  auto region = std::make_unique<Region>(Region::Containment, *work.pair.bodies[0], *work.pair.bodies[1]);
  // The border is the contained body's complete outline, so there is nothing to trace.
  for (const auto& edge : work.pair.bodies[contained]->GetEdges()) {
    region->AddBorder(*edge, edge->GetFrom(), edge->GetTo(), Region::Whole);
    AddStretches(work, *edge, contained, edge->GetLow(), edge->GetHigh(), *region);
  }
  // Both nodes of every crossing are attached, so a contained pair ends up without clash points.
  std::vector<int> nodes;
  for (size_t i = 0; i < work.pair.crossings.size(); ++i)
    nodes.push_back(work.overlay.GetNode(i)), nodes.push_back(work.overlay.GetNode(i, true));
  AttachCrossings(work, nodes, *region);
  return region;
}

void VekClash2DRegionBuilder::BuildCoincidenceRegions(Work& work) {
  for (size_t i = 0; i < work.pair.crossings.size(); ++i) {
    const VekClash2DCrossing& one = work.pair.crossings[i];
    if (!one.isStretch || work.isUsed[i]) continue;
    auto region = std::make_unique<Region>(Region::Coincidence, *work.pair.bodies[0], *work.pair.bodies[1]);
    for (int k = 0; k < 2; ++k) region->AddBorder(*one.edge[k], one.t[k], one.u[k], Region::Shared);
    // Checked before the nodes are attached: otherwise a region that is dropped would keep point
    // crossings at its nodes from becoming clash points.
    if (region->GetBorders().empty()) continue;
    AttachCrossings(work, {work.overlay.GetNode(i), work.overlay.GetNode(i, true)}, *region);
    FinishRegion(work, std::move(region));
  }
}

// Edge by edge, in the sense of the border.
void VekClash2DRegionBuilder::AddPiece(Work& work, const VekClash2DOverlay::Piece& piece, Region& region) const {
  struct Part {
    const VekClashEdge* edge;
    double from, to;
    int code;
  };
  const auto& edges = work.pair.bodies[piece.side]->GetEdges();
  const int n = static_cast<int>(edges.size());
  const VekClashEdge *const first = edges[static_cast<size_t>(piece.from.edge)].get(),
                            *const last = edges[static_cast<size_t>(piece.to.edge)].get();
  std::vector<Part> parts;
  // One edge holds the piece only if its end lies ahead of its start in the edge's sense.
  // Otherwise the piece goes round the whole loop and comes back: with four edges, sense 1, and
  // edge 2 left at 0.7 and reached again at 0.3, the parts are the rest of edge 2, edges 3, 0 and
  // 1, then edge 2 up to 0.3. Equal parameters also go all the way round.
  if (first == last && (piece.to.t - piece.from.t) * first->GetSense() > 0) {
    parts.push_back({first, piece.from.t, piece.to.t, Region::Whole});
  } else {
    parts.push_back({first, piece.from.t, first->GetTo(), Region::Partial});
    for (int i = (piece.from.edge + 1) % n; i != piece.to.edge; i = (i + 1) % n) {
      const VekClashEdge* const edge = edges[static_cast<size_t>(i)].get();
      parts.push_back({edge, edge->GetFrom(), edge->GetTo(), Region::Whole});
    }
    parts.push_back({last, last->GetFrom(), piece.to.t, Region::Partial});
  }
  // The parts were gathered along the body's loop; where the border runs against it, the last edge
  // has to come first.
  if (!work.overlay.RunsWithLoop(piece.side)) std::reverse(parts.begin(), parts.end());
  for (const Part& part : parts) {
    region.AddBorder(*part.edge, part.from, part.to, part.code);
    if (piece.state == VekClash2DOverlay::Same)
      AddStretches(work, *part.edge, piece.side, std::min(part.from, part.to), std::max(part.from, part.to), region);
  }
}

// The other body's outline where it runs along a border piece.
void VekClash2DRegionBuilder::AddStretches(Work& work, const VekClashEdge& edge, int side, double low, double high,
                                           Region& region) const {
  for (const size_t i : work.overlay.GetStretches(side, edge.GetIndex())) {
    const VekClash2DCrossing& one = work.pair.crossings[i];
    // The middle decides, since an end may just touch the limit of the part. For a part from 0 to
    // 5, a stretch from 5 to 8 has its middle at 6.5 and is left out.
    const double middle = 0.5 * (one.t[side] + one.u[side]);
    if (middle < low || middle > high) continue;
    // Keeps BuildCoincidenceRegions from making a region of its own out of this stretch.
    work.isUsed[i] = true;
    region.AddBorder(*one.edge[1 - side], one.t[1 - side], one.u[1 - side], Region::Shared, true);
  }
}

void VekClash2DRegionBuilder::AttachCrossings(Work& work, std::vector<int> nodes, Region& region) const {
  std::sort(nodes.begin(), nodes.end());
  nodes.erase(std::unique(nodes.begin(), nodes.end()), nodes.end());
  std::vector<size_t> crossings;
  for (const int node : nodes) {
    const std::vector<size_t>& here = work.overlay.GetCrossingsAt(node);
    crossings.insert(crossings.end(), here.begin(), here.end());
  }
  // Puts the crossings in the order of the pair, whatever the numbers of their nodes.
  std::sort(crossings.begin(), crossings.end());
  for (const size_t i : crossings) region.AddCrossing(work.pair.crossings[i]);
  work.attached.insert(work.attached.end(), nodes.begin(), nodes.end());
}

// Takes over the region and appends it whatever the outcome, together with its kind, so that
// regionKinds gets one entry per region of the pair.
VekClash2DRegionBuilder::Outcome VekClash2DRegionBuilder::FinishRegion(Work& work, std::unique_ptr<Region> region) {
  Outcome outcome = Region::Done;
  if (penetration_.IsOptionActivate() && region->GetKind() != Region::Coincidence) {
    const double most = penetration_.HasMaxDepth() ? penetration_.GetMaxDepth() : VekMathInfinite;
    outcome = region->ComputePenetration(most, work.newOverlaps);
    const double depth = region->GetPenetrationDepth();
    constexpr double kRemarkable = 10;  // clash tolerances
    if (depth > kRemarkable * context_.clashTolerance) VekOzmReplayRecord::ForceKeepWritingRecord(0);
    const double rounding = context_.tolerance->RelativeEpsilon() * std::max(most, depth);
    // Reaching the limit within rounding is enough, and it replaces the outcome of the
    // computation. With a limit of 5 and a relative epsilon of 1e-6, rounding is 5e-6, so a depth
    // of 4.999996 counts.
    if (penetration_.HasMaxDepth() && depth - most >= -rounding) outcome = Region::MaxDepthExceeded;
  }
  if (segmentation_.IsOptionActivate() && outcome == Region::Done)
    outcome = region->ComputeSegmentation(work.isSecondMaster, segmentation_);
  work.pair.regionKinds.push_back(region->GetKind());
  work.regions.push_back(std::move(region));
  return outcome;
}
