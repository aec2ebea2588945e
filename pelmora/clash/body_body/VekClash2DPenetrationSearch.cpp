#include "VekClash2DPenetrationSearch.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <set>
#include <tuple>
#include <utility>

#include "VekClash2DContext.h"
#include "VekClash2DNewOverlaps.h"
#include "VekClash2DStretches.h"
#include "VekClashBody.h"
#include "VekMathInterruption.h"
#include "VekMathInterval.h"
#include "VekMathSetOfPointsND.h"
#include "VekSearchAttributes.h"
#include "VekSignedDistancePLinePCrv.h"
#include "pelmora/distance/VekDistanceExtremaCrvCrv.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/projection/VekProjectionPtCrv.h"

VekClash2DPenetrationSearch::VekClash2DPenetrationSearch(const Region& region, const VekClashBody& first,
                                                         const VekClashBody& second, VekClash2DNewOverlaps& newOverlaps)
    : region_(region), bodies_{&first, &second}, newOverlaps_(&newOverlaps), witnesses_(first, second) {
  const double near = first.GetContext().tolerance->Epsg();
  for (int k = 0; k < 2; ++k) {
    std::vector<Piece> all;
    for (const Region::BorderPiece& one : region.GetBorders())
      if (one.isOfBoth || &one.edge->GetBody() == bodies_[k]) all.push_back({one.edge, one.low, one.high});
    std::stable_sort(all.begin(), all.end(), [](const Piece& a, const Piece& b) {
      const auto getKey = [](const Piece& piece) {
        return std::tuple(piece.edge->GetBody().GetTag(), piece.edge->GetIndex(), piece.low);
      };
      return getKey(a) < getKey(b);
    });
    // Joins pieces of one edge that are separated by a mere touch.
    for (const Piece& piece : all) {
      std::vector<Piece>& pieces = pieces_[k];
      if (!pieces.empty() && pieces.back().edge == piece.edge &&
          piece.low <= pieces.back().high + near / piece.edge->GetSpeed())
        pieces.back().high = std::max(pieces.back().high, piece.high);
      else
        pieces.push_back(piece);
    }
    for (const Piece& piece : pieces_[k])
      for (const VekClashEdge::Chord& chord : piece.edge->GetChords(piece.low, piece.high)) {
        VekMathBox box;
        for (const VekMathPoint2D& end : chord.ends) box.AddInside(VekMathPoint(end[0], end[1], 0));
        box.Inflate(chord.beside);
        borderBoxes_[k].AddInside(box);
      }
    const int n = bodies_[k]->GetNumberOfEdges();
    for (const Piece& piece : pieces_[k]) {
      const VekClashEdge& edge = *piece.edge;
      if (&edge.GetBody() != bodies_[k]) continue;
      if (piece.Has(edge.GetFrom())) corners_[k].push_back(edge.GetIndex());
      if (piece.Has(edge.GetTo())) corners_[k].push_back((edge.GetIndex() + 1) % n);
    }
    std::ranges::sort(corners_[k]);
    for (size_t i = 1; i < pieces_[k].size(); ++i) {
      const Piece& last = pieces_[k][i - 1];
      Piece& piece = pieces_[k][i];
      for (const double t : {last.low, last.high})
        for (int end = 0; end < 2; ++end)
          if (last.edge->EvalPoint2D(t).DistanceTo(piece.edge->EvalPoint2D(end ? piece.high : piece.low)) <= near)
            piece.isNew[end] = false;
    }
  }
}
VekClash2DPenetrationSearch::~VekClash2DPenetrationSearch() = default;

VekBoxTree VekClash2DPenetrationSearch::GetBoxes(const std::vector<Piece>& pieces) {
  std::vector<VekMathBox> boxes;
  for (const Piece& piece : pieces) boxes.push_back(piece.edge->GetBody().GetEdgeBoxes()[piece.edge->GetIndex()]);
  return VekBoxTree(boxes);
}

std::vector<VekClash2DPenetrationSearch::Candidate> VekClash2DPenetrationSearch::Run(double maxDepth,
                                                                                     bool& isExceeded) {
  isExceeded = false;
  // Of many edges, those near each other are compared first, as the shortest way out nearly always leads from one to
  // the other. Candidates may lie beside the region, too: whole edges count. Many straight ones need no candidates, nor
  // do many that are far from each other: all moves are looked at then.
  constexpr size_t kFew = 10000;
  const bool isHeld = bodies_[0]->IsAround() || bodies_[1]->IsAround();
  const bool isTouching = pieces_[0].empty() || pieces_[1].empty();
  const size_t contacts = region_.GetCrossings().size() * (pieces_[0].size() + pieces_[1].size());
  if (isTouching && (isHeld || contacts <= kFew)) ProjectCrossingsOnLineBorders();
  for (int k = 0; k < 2; ++k) {
    std::vector<VekClash2DStretches::Stretch> stretches;
    for (const Piece& piece : pieces_[k]) stretches.push_back({piece.edge, piece.low, piece.high});
    border_[k] = std::make_unique<VekClash2DStretches>(std::move(stretches), *bodies_[k], *bodies_[1 - k]);
  }
  leastDepth_ = GetLeastDepth();
  const VekTolerance& tolerance = *bodies_[0]->GetContext().tolerance;
  std::vector<Candidate> found;
  constexpr double kFarther = 3;
  const VekBoxTree boxes[2] = {GetBoxes(pieces_[0]), GetBoxes(pieces_[1])};
  VekMathBox all = bodies_[0]->GetBox();
  all.AddInside(bodies_[1]->GetBox());
  VekMathPoint corners[2];
  all.GetLow(corners[0]), all.GetHigh(corners[1]);
  double farthest = corners[0].DistanceTo(corners[1]) + tolerance.Resolution();
  const size_t pairs = pieces_[0].size() * pieces_[1].size();
  const double nearest =
      pairs <= kFew ? farthest : std::max(kFarther * leastDepth_, farthest / std::sqrt(static_cast<double>(pairs)));
  const auto isStraight = [](const std::vector<Piece>& pieces) {
    return !pieces.empty() &&
           std::ranges::all_of(pieces, [](const Piece& one) { return one.edge->GetType() == VekClashEdge::Line; });
  };
  isStraight_ = isStraight(pieces_[0]) && isStraight(pieces_[1]);
  // Two free curves take a hundred times as long.
  constexpr size_t kFewFree = 400;
  const auto countFree = [](const std::vector<Piece>& pieces) {
    return static_cast<size_t>(
        std::ranges::count_if(pieces, [](const Piece& one) { return one.edge->GetType() == VekClashEdge::General; }));
  };
  const auto countArcs = [](const std::vector<Piece>& pieces) {  // of whole edges
    size_t arcs = 0;
    for (size_t i = 0; i < pieces.size(); ++i)
      if (pieces[i].edge->GetType() == VekClashEdge::General && (i == 0 || pieces[i].edge != pieces[i - 1].edge))
        arcs += static_cast<size_t>(pieces[i].edge->GetNumberOfArcs());
    return arcs;
  };
  const size_t freePairs = countFree(pieces_[0]) * countFree(pieces_[1]);
  bool areMany = (pairs > kFew && isStraight_) || freePairs > kFewFree;
  // One curve may have as many arcs as other outlines have edges. Only one region is sure to get the shortest way from
  // the search of all moves.
  const auto countOwnArcs = [](const std::vector<Piece>& pieces) {
    size_t arcs = 0;
    for (const Piece& one : pieces)
      if (one.edge->GetType() == VekClashEdge::General) arcs += one.edge->GetPlacedArcs(one.low, one.high).size();
    return arcs;
  };
  if (freePairs > 0 && !areMany && !newOverlaps_->AreMany())
    areMany = countOwnArcs(pieces_[0]) * countOwnArcs(pieces_[1]) > kFew;
  const double past = GetWayPastOutline() + 2 * tolerance.Resolution();
  // What a hole holds on all sides may get deeper into it elsewhere by any move. Then only the region counts.
  std::vector<Candidate> everywhere;
  if (isHeld) {
    everywhere = FindShorter(past, false, false);
    countsOnlyRegion_ = everywhere.empty();
    if (!everywhere.empty()) farthest = std::min(farthest, everywhere.front().depth + tolerance.Resolution());
    for (const int k : {0, 1}) places_[k].clear(), hull_[k].clear(), speaker_[k] = 0;  // candidates add to them
    tested_.reset();
  }
  // The parts of free curves beside the region cost more, and are searched when nothing else leads out.
  for (const bool isBeside : {false, true}) {
    if (areMany) break;
    searchesBeside_ = isBeside;
    refutedDepth_ = 0;
    // Whole curves may have thousands of arcs. Of several regions, all share what the first one finds.
    const size_t arcs = isBeside && !newOverlaps_->AreMany() ? countArcs(pieces_[0]) * countArcs(pieces_[1]) : 0;
    const double start =
        arcs <= kFewFree ? nearest : std::max(kFarther * leastDepth_, farthest / std::sqrt(static_cast<double>(arcs)));
    for (reach_ = std::min(start, farthest); found.empty() && !isExceeded;
         refutedDepth_ = reach_, reach_ = std::min(kFarther * reach_, farthest)) {
      const auto nearPairs = VekBoxTree::FindNear(boxes[0], boxes[1], reach_ + tolerance.Epsg());
      areMany = nearPairs.size() > kFew && !countsOnlyRegion_;
      // Of whole curves it is their parts that are near each other.
      if (arcs > kFew) {
        const VekBoxTree &first = bodies_[0]->GetPartBoxes(), &second = bodies_[1]->GetPartBoxes();
        areMany =
            areMany || !VekBoxTree::FindFewNear({first, 0, first.GetSize() - 1}, {second, 0, second.GetSize() - 1},
                                                reach_ + tolerance.Epsg(), kFew);
      }
      if (areMany) break;
      std::set<std::pair<const VekClashEdge*, const VekClashEdge*>> whole;  // searched beside the region
      for (const VekBoxTree::Pair& pair : nearPairs) {
        VekMathInterruption::Check();
        const Piece &first = pieces_[0][size_t(pair.first)], &second = pieces_[1][size_t(pair.second)];
        const bool isFree =
            first.edge->GetType() == VekClashEdge::General || second.edge->GetType() == VekClashEdge::General;
        // An edge that belongs to both outlines has no distance from itself, unless it is round.
        if (first.edge == second.edge && first.edge->GetType() != VekClashEdge::Circle) continue;
        const bool isNewPair = whole.emplace(first.edge, second.edge).second;
        if (isBeside && !isNewPair) continue;
        if (!isBeside) ComputeEndCandidates(first, second);
        if (!isBeside && isNewPair) ComputeEndCandidatesBeside(*first.edge, *second.edge);
        if (!isBeside || isFree) ComputeExtremumCandidates(first, second);
      }
      std::make_heap(candidates_.begin(), candidates_.end(), IsLater);
      TestCandidates(reach_, maxDepth, found, isExceeded);
      if (reach_ == farthest) break;
      if (found.empty()) candidates_.clear();
    }
  }
  if (std::ranges::any_of(found, [this](const Candidate& one) { return IsShortest(one); })) return found;
  // Any other way out counts only when it is shorter. There always is one past the whole outline, but for what a hole
  // holds.
  const bool isOpen = found.empty();
  double longest = isOpen ? past : found.front().depth;
  if (isOpen && isExceeded) longest = std::min(longest, maxDepth);
  if (!isHeld) longest = std::min(longest, past);
  if (!isOpen) everywhere.clear();
  const bool isRegionAlone = countsOnlyRegion_;
  const auto search = [&] {
    return isRegionAlone             ? FindShorter(longest, true, true)
           : newOverlaps_->AreMany() ? FindOwn(longest, isOpen)
           : !everywhere.empty()     ? everywhere
                                     : FindShorter(longest, false, false);
  };
  std::vector<Candidate> others = search();
  if (others.empty() && !isHeld && longest == past) {
    // Two places may touch after it where the outlines are nearly parallel. To look for these costs more.
    crossesFlatly_ = true;
    newOverlaps_->ForgetMoves();
    others = search();
    if (others.empty()) others.push_back(GetPast());
    if (!isOpen && found.front().depth <= others.front().depth) return found;
  }
  if (!others.empty()) {
    isExceeded = maxDepth < others.front().depth;
    if (isExceeded) others.clear();
    return others;
  }
  if (!isOpen || isExceeded) return found;
  reach_ = 0;  // now only the deepest counts
  if (!deepest_ && isTouching) ProjectCrossingsOnLineBorders();
  if (!deepest_)
    for (const Piece& first : pieces_[0])
      for (const Piece& second : pieces_[1])
        if (first.edge != second.edge) ComputeEndCandidates(first, second);
  if (deepest_) found.push_back(*deepest_);
  return found;
}

// Of several regions each one has a way of its own, which may take the bodies deeper into each other in another one. At
// first only the region counts, and what touches on its border: all that is left out could only lengthen the way. If
// one of the shortest makes the bodies overlap nowhere anew, it is found. Else the shortest of them that does so is no
// shorter than the way out, and often is it: what touches elsewhere is looked at up to there.
std::vector<VekClash2DPenetrationSearch::Candidate> VekClash2DPenetrationSearch::FindOwn(double longest,
                                                                                         bool isOnlyWay) {
  // Needle gears have regions of thousands of pieces, which are left by moves that part all others, too.
  constexpr size_t kMany = 400;
  constexpr size_t kOfNear = 20000;  // steps: what touches near the region hardly ever takes as many
  std::vector<Candidate> ways;
  if (pieces_[0].size() + pieces_[1].size() > kMany) {
    ways = FindShorter(longest, false, false);
    if (!ways.empty() || !isOnlyWay) return ways;
  }
  ways = FindShorter(longest, true, true);
  if (ways.empty()) return ways;
  const double least = std::exchange(leastDepth_, std::max(leastDepth_, ways.front().depth));
  std::erase_if(ways, [&](const Candidate& one) { return newOverlaps_->Has(one.point[1] - one.point[0]); });
  if (ways.empty()) {
    const auto findShorter = [&](bool looksNear, bool mayOthersGrow) {
      newOverlaps_->StartWork(looksNear ? kOfNear : 0);
      mayOthersGrow_ = mayOthersGrow;
      std::vector<Candidate> others = FindShorter(ways.empty() ? longest : ways.front().depth, looksNear, false);
      mayOthersGrow_ = false;
      if (!others.empty()) ways = std::move(others);
    };
    findShorter(true, false), findShorter(false, true);
    if (newOverlaps_->IsWorkDone()) findShorter(false, false);
  }
  leastDepth_ = least;
  return ways;
}

// Tests the candidates, which form a heap, up to a depth. The shortest comes first, so that few are tested.
void VekClash2DPenetrationSearch::TestCandidates(double longest, double maxDepth, std::vector<Candidate>& found,
                                                 bool& isExceeded) {
  const double near = bodies_[0]->GetContext().tolerance->Epsg();
  while (!candidates_.empty()) {
    std::pop_heap(candidates_.begin(), candidates_.end(), IsLater);
    const Candidate candidate = candidates_.back();
    if (candidate.depth > (found.empty() ? longest : std::min(longest, found.back().depth + near))) {
      std::push_heap(candidates_.begin(), candidates_.end(), IsLater);
      return;
    }
    candidates_.pop_back();
    if (maxDepth < candidate.depth) {
      isExceeded = true;
      return;
    }
    VekMathInterruption::Check();
    if (LeadsOut(candidate.point[1] - candidate.point[0])) AddNew(candidate, found);
  }
}

// Whether it takes a place of the region to the outline by the shortest way: no other one leads out sooner.
bool VekClash2DPenetrationSearch::IsShortest(const Candidate& candidate) const {
  const double less = candidate.depth - bodies_[0]->GetContext().tolerance->Resolution();
  for (const int k : {0, 1})
    if (candidate.isOnBorder[k] && newOverlaps_->IsInside(k, candidate.point[k], {0, 0}, less)) return true;
  return false;
}

double VekClash2DPenetrationSearch::GetWayPastOutline() const {
  VekMathPoint low[2], high[2];
  for (int k = 0; k < 2; ++k) bodies_[k]->GetBox().GetLow(low[k]), bodies_[k]->GetBox().GetHigh(high[k]);
  double way = HUGE_VAL;
  for (int k = 0; k < 2; ++k)
    for (int i = 0; i < 2; ++i) way = std::min(way, high[k][i] - low[1 - k][i]);
  // Nothing leads past a hole: its body ends nowhere.
  for (int k = 0; k < 2; ++k)
    if (bodies_[k]->IsInMatter(
            VekMathPoint2D(high[k][0] + (high[k][0] - low[k][0]), high[k][1] + (high[k][1] - low[k][1])))) {
      VekMathBox all = bodies_[0]->GetBox();
      all.AddInside(bodies_[1]->GetBox());
      all.GetLow(low[0]), all.GetHigh(high[0]);
      return low[0].DistanceTo(high[0]);
    }
  return way;
}

void VekClash2DPenetrationSearch::AddNew(const Candidate& candidate, std::vector<Candidate>& found) const {
  const double near = bodies_[0]->GetContext().tolerance->Resolution();
  const auto isSame = [&](const Candidate& other) {
    return candidate.point[0].DistanceTo(other.point[0]) <= near &&
           candidate.point[1].DistanceTo(other.point[1]) <= near;
  };
  if (std::none_of(found.begin(), found.end(), isSame)) found.push_back(candidate);
}

// A place inside the other body must move at least to that body's outline.
double VekClash2DPenetrationSearch::GetLeastDepth() const {
  double least = 0;
  for (int k = 0; k < 2; ++k)
    for (const Piece& piece : pieces_[k])
      for (int end = 0; end < 2; ++end)
        if (piece.isNew[end])
          least =
              std::max(least, bodies_[1 - k]->GetLeastDistance(piece.edge->EvalPoint2D(end ? piece.high : piece.low)));
  return least;
}

// Whether both bodies would lie on the same side of both edges where these touch.
static bool AreOnOneSide(const VekClashEdge& first, double t1, const VekClashEdge& second, double t2) {
  constexpr double kParallel = 1e-6;                                // sine
  const auto getTangent = [](const VekClashEdge& edge, double t) {  // with the matter on the left
    return edge.GetSense() * (edge.GetBody().IsMatterLeft() ? 1 : -1) * edge.EvalTangent2D(t);
  };
  const VekMathVector2D a = getTangent(first, t1), b = getTangent(second, t2);
  return a * b > 0 && a.IsParallel(b, kParallel);
}

void VekClash2DPenetrationSearch::Add(const VekClashEdge& first, double t1, const VekClashEdge& second, double t2,
                                      bool isFirstIn, bool isSecondIn) {
  const VekMathPoint2D from = first.EvalPoint2D(t1), to = second.EvalPoint2D(t2);
  const VekTolerance& tolerance = *bodies_[0]->GetContext().tolerance;
  const double depth = from.DistanceTo(to);
  const bool isInRegion = isFirstIn && isSecondIn;
  const bool isDeepest = isInRegion && (!deepest_ || depth > deepest_->depth);
  const bool isPossible = depth > tolerance.Resolution() && depth >= leastDepth_ - tolerance.Epsg() &&
                          depth > refutedDepth_ && depth <= reach_ + tolerance.Epsg();
  if (!isDeepest && !isPossible) return;
  if (!isInRegion && AreOnOneSide(first, t1, second, t2)) return;
  const Candidate candidate{{&first, &second}, {t1, t2}, {from, to}, depth, {isFirstIn, isSecondIn}};
  if (IsMarked(candidate)) return;
  if (isDeepest) deepest_ = candidate;
  if (isPossible) candidates_.push_back(candidate);
}

VekClash2DPenetrationSearch::Piece VekClash2DPenetrationSearch::GetWhole(const Piece& piece) {
  return {piece.edge, piece.edge->GetLow(), piece.edge->GetHigh()};
}

double VekClash2DPenetrationSearch::GetNearest(const Piece& piece, const VekMathPoint2D& point) const {
  const VekClashEdge& edge = *piece.edge;
  if (edge.GetType() == VekClashEdge::Line) return edge.GetNearestOnLine(point, piece.low, piece.high);
  if (edge.GetType() == VekClashEdge::Circle) return edge.GetNearestOnCircle(point, piece.low, piece.high);
  double nearest = piece.low, least = point.DistanceTo(edge.EvalPoint2D(piece.low));
  const auto look = [&](double t) {
    const double distance = point.DistanceTo(edge.EvalPoint2D(t));
    if (distance < least) least = distance, nearest = t;
  };
  look(piece.high);
  const VekPCurve* const curve = edge.GetTransformedPCurve();
  const double from = edge.ToPlaced(piece.low), to = edge.ToPlaced(piece.high);
  const VekClash2DContext& context = edge.GetBody().GetContext();
  const std::unique_ptr<VekProjectionPtCrv> feet(
      VekCreateProjection(context.copies, context.configuration.Get(), VekMathPoint(point[0], point[1], 0), curve,
                          VekCrvLimits(std::min(from, to), std::max(from, to), curve->GetParamReference())));
  feet->Run();
  feet->BeginningPoint();
  while (feet->NextPoint()) look(edge.FromPlaced(feet->GetParam().GetParam()));
  return nearest;
}

// A body inside another one that touches it: the way out leads through the contact.
void VekClash2DPenetrationSearch::ProjectCrossingsOnLineBorders() {
  const int missing = pieces_[0].empty() ? 0 : 1;
  std::optional<VekMathPoint2D> last;
  std::set<const VekClashEdge*> compared;  // a curve may touch in many places
  for (const Region::Crossing& crossing : region_.GetCrossings()) {
    const VekClashEdge& edge = *crossing.clashEdges[missing];
    const VekMathPoint2D point = edge.EvalPoint2D(crossing.t[missing]);
    // A corner that touches is a crossing for each of its edges.
    if (last && last->DistanceTo(point) <= bodies_[0]->GetContext().tolerance->Epsg()) continue;
    last = point;
    const Piece touched{&edge, edge.GetLow(), edge.GetHigh()};
    const bool isCompared = !compared.insert(&edge).second;
    for (const Piece& piece : pieces_[1 - missing]) {
      if (piece.edge->GetType() != VekClashEdge::Line) {
        if (isCompared) continue;
        missing == 0 ? ComputeExtremumCandidates(touched, piece) : ComputeExtremumCandidates(piece, touched);
        // A closed curve may begin where it is farthest from the contact.
        missing == 0 ? ComputeEndCandidates(touched, piece) : ComputeEndCandidates(piece, touched);
        continue;
      }
      for (const double t : {GetNearest(piece, point), piece.low, piece.high})  // a corner may have to go last
        missing == 0 ? Add(edge, crossing.t[0], *piece.edge, t) : Add(*piece.edge, t, edge, crossing.t[1]);
    }
  }
}

void VekClash2DPenetrationSearch::ComputeEndCandidates(const Piece& first, const Piece& second) {
  const auto visit = [this](const Piece& from, const Piece& to, const auto& add) {
    for (int end = 0; end < 2; ++end) {
      if (!from.isNew[end]) continue;
      const double t = end ? from.high : from.low;
      const VekMathPoint2D point = from.edge->EvalPoint2D(t);
      const double nearest = GetNearest(to, point);
      add(t, nearest, true);
      // The shortest way out may end on the same line or arc beside the region.
      if (to.edge->GetType() == VekClashEdge::General || (nearest > to.low && nearest < to.high)) continue;
      if (const double foot = GetNearest(GetWhole(to), point); foot != nearest) add(t, foot, false);
    }
  };
  visit(first, second, [&](double t1, double t2, bool isIn) { Add(*first.edge, t1, *second.edge, t2, true, isIn); });
  visit(second, first, [&](double t2, double t1, bool isIn) { Add(*first.edge, t1, *second.edge, t2, isIn, true); });
}

// An arc may come in quarters: its top is then where two curves end, maybe beside the region.
void VekClash2DPenetrationSearch::ComputeEndCandidatesBeside(const VekClashEdge& first, const VekClashEdge& second) {
  const auto isOn = [this](int body, const VekClashEdge& edge, double t,
                           bool isIn) {  // or beside a piece of the border
    return std::ranges::any_of(pieces_[body],
                               [&](const Piece& one) { return one.edge == &edge && one.Has(t) == isIn; });
  };
  const auto visit = [&](int body, const VekClashEdge& from, const VekClashEdge& to, const auto& add) {
    if (from.GetType() != VekClashEdge::General) return;
    for (const double t : {from.GetLow(), from.GetHigh()}) {
      if (!isOn(body, from, t, false)) continue;
      const double nearest = newOverlaps_->GetNearest(from, t, to, [&] {
        return GetNearest(GetWhole({&to, 0, 0}), from.EvalPoint2D(t));
      });
      add(t, nearest, isOn(1 - body, to, nearest, true));
    }
  };
  visit(0, first, second, [&](double t1, double t2, bool isIn) { Add(first, t1, second, t2, false, isIn); });
  visit(1, second, first, [&](double t2, double t1, bool isIn) { Add(first, t1, second, t2, isIn, false); });
}

void VekClash2DPenetrationSearch::ComputeExtremumCandidates(const Piece& first, const Piece& second) {
  const auto type = first.edge->GetType(), other = second.edge->GetType();
  if (type == VekClashEdge::General && other == VekClashEdge::Line) return ComputeLineGeneralCandidates(second, first);
  if (type == VekClashEdge::Line && other == VekClashEdge::General) return ComputeLineGeneralCandidates(first, second);
  if (type == VekClashEdge::General || other == VekClashEdge::General) return ComputeGeneralCandidates(first, second);
  if (type == VekClashEdge::Circle && other == VekClashEdge::Circle)
    return ComputeCircleCircleCandidates(first, second);
  if (type == VekClashEdge::Circle) return ComputeLineCircleCandidates(second, first, false);
  if (other == VekClashEdge::Circle) return ComputeLineCircleCandidates(first, second, true);
}

// Whether a place of the unlimited circle is on the edge.
static bool IsOnEdge(const VekClashEdge& circle, const VekMathPoint2D& point, double& t) {
  t = circle.GetNearestOnCircle(point, circle.GetLow(), circle.GetHigh());
  return circle.EvalPoint2D(t).DistanceTo(point) <= circle.GetBody().GetContext().tolerance->Epsg();
}

// Whether a place of a line is the foot of a point, and not only the end that is nearest.
static bool IsFoot(const VekClashEdge& line, double t, const VekMathPoint2D& point) {
  return std::fabs((point - line.EvalPoint2D(t)) * VekMathDirection2D(line.GetDirection())) <=
         line.GetBody().GetContext().tolerance->Epsg();
}

// Where the curve runs parallel to the line: there its distance has an extremum.
void VekClash2DPenetrationSearch::ComputeLineGeneralCandidates(const Piece& line, const Piece& general) {
  const VekClash2DContext& context = line.edge->GetBody().GetContext();
  const VekMathDirection2D along(line.edge->GetDirection());
  const double origin[2] = {line.edge->GetOrigin()[0], line.edge->GetOrigin()[1]}, way[2] = {along[0], along[1]};
  VekSignedDistancePLinePCrv distance(context.configuration.Get(), *context.tolerance);
  distance.SetLine(origin, way);
  const VekSearchAttributes attributes(*context.tolerance, 1);
  const VekPCurve* const curve = general.edge->GetTransformedPCurve();
  const Piece searched = searchesBeside_ ? GetWhole(general) : general;
  for (const VekClashEdge::Arc& arc : general.edge->GetPlacedArcs(searched.low, searched.high)) {
    const VekMathInterval range(arc.low, arc.high);
    distance.SetCurve(arc.x, arc.y);
    for (const bool isLeast : {true, false}) {
      VekMathSetOfPointsND found(1);
      isLeast ? distance.Minimize(range, found, &attributes.list, context.configuration.Get())
              : distance.Maximize(range, found, &attributes.list, context.configuration.Get());
      for (int i = 0; i < found.GetNumberOfPoints(); ++i) {
        const double t = general.edge->FromPlaced(curve->CreateParam(found[i][0], arc.arc).GetParam());
        if (!(t > searched.low && t < searched.high)) continue;
        const double onLine = GetNearest(GetWhole(line), general.edge->EvalPoint2D(t));
        if (!IsFoot(*line.edge, onLine, general.edge->EvalPoint2D(t))) continue;
        const bool isOnLine = line.Has(onLine), isOnGeneral = general.Has(t);
        &line.edge->GetBody() == bodies_[0] ? Add(*line.edge, onLine, *general.edge, t, isOnLine, isOnGeneral)
                                            : Add(*general.edge, t, *line.edge, onLine, isOnGeneral, isOnLine);
      }
    }
  }
}

// Where the circle runs parallel to the line.
void VekClash2DPenetrationSearch::ComputeLineCircleCandidates(const Piece& line, const Piece& circle,
                                                              bool isLineFirst) {
  const VekMathDirection2D along(line.edge->GetDirection());
  for (const double side : {1.0, -1.0}) {
    const VekMathPoint2D top =
        circle.edge->GetOrigin() + side * circle.edge->GetRadius() * VekMathVector2D(-along[1], along[0]);
    double onCircle;
    if (!IsOnEdge(*circle.edge, top, onCircle)) continue;
    const double onLine = GetNearest(GetWhole(line), top);
    if (!IsFoot(*line.edge, onLine, top)) continue;
    const bool isOnLine = line.Has(onLine), isOnCircle = circle.Has(onCircle);
    isLineFirst ? Add(*line.edge, onLine, *circle.edge, onCircle, isOnLine, isOnCircle)
                : Add(*circle.edge, onCircle, *line.edge, onLine, isOnCircle, isOnLine);
  }
}

// The places on the line of the centres. When both centres coincide, any line through them is right: one for each piece
// is taken.
void VekClash2DPenetrationSearch::ComputeCircleCircleCandidates(const Piece& first, const Piece& second) {
  std::vector<VekMathVector2D> ways{second.edge->GetOrigin() - first.edge->GetOrigin()};
  if (ways[0].Norm() <= first.edge->GetBody().GetContext().tolerance->Epsg()) {
    ways.clear();
    for (const Piece* piece : {&first, &second})
      ways.push_back(piece->edge->EvalPoint2D(0.5 * (piece->low + piece->high)) - piece->edge->GetOrigin());
  }
  for (const VekMathVector2D& way : ways) {
    const VekMathDirection2D along(way);
    for (const double side : {-1.0, 1.0})
      for (const double other : {-1.0, 1.0}) {
        const VekMathPoint2D p = first.edge->GetOrigin() + side * first.edge->GetRadius() * along;
        const VekMathPoint2D q = second.edge->GetOrigin() + other * second.edge->GetRadius() * along;
        double t[2];
        if (IsOnEdge(*first.edge, p, t[0]) && IsOnEdge(*second.edge, q, t[1]))
          Add(*first.edge, t[0], *second.edge, t[1], first.Has(t[0]), second.Has(t[1]));
      }
  }
}

// Where the distance of a curve from a circle has an extremum, that from the centre has one, too. Null: everywhere.
std::optional<std::vector<std::array<double, 2>>> VekClash2DPenetrationSearch::FindExtremaOfCircle(const Piece& circle,
                                                                                                   const Piece& curve) {
  const VekClash2DContext& context = curve.edge->GetBody().GetContext();
  const double near = context.tolerance->Epsg(), from = curve.edge->ToPlaced(curve.low),
               to = curve.edge->ToPlaced(curve.high);
  const VekPCurve* const placed = curve.edge->GetTransformedPCurve();
  const VekMathPoint2D centre = circle.edge->GetOrigin();
  const std::unique_ptr<VekProjectionPtCrv> feet(
      VekCreateProjection(context.copies, context.configuration.Get(), VekMathPoint(centre[0], centre[1], 0), placed,
                          VekCrvLimits(std::min(from, to), std::max(from, to), placed->GetParamReference())));
  feet->Run();
  if (feet->GetNumberOfCurves() > 0) return std::nullopt;
  std::vector<std::array<double, 2>> found;
  for (feet->BeginningPoint(); feet->NextPoint();) {
    const double t = curve.edge->FromPlaced(feet->GetParam().GetParam());
    const VekMathDirection2D along(curve.edge->EvalTangent2D(t));
    for (const double side : {-1.0, 1.0}) {
      const VekMathPoint2D place = centre + side * circle.edge->GetRadius() * VekMathVector2D(along[1], -along[0]);
      const double u = circle.edge->GetNearestOnCircle(place, circle.low, circle.high);
      if (circle.edge->EvalPoint2D(u).DistanceTo(place) <= near) found.push_back({u, t});
    }
  }
  return found;
}

std::vector<std::array<double, 2>> VekClash2DPenetrationSearch::FindExtrema(const Piece& first, const Piece& second) {
  if (first.edge->GetType() == VekClashEdge::Circle)
    if (const auto found = FindExtremaOfCircle(first, second)) return *found;
  if (second.edge->GetType() == VekClashEdge::Circle)
    if (auto found = FindExtremaOfCircle(second, first)) {
      for (auto& [onCircle, onCurve] : *found) std::swap(onCircle, onCurve);
      return *found;
    }
  const Piece* const pieces[2] = {&first, &second};
  const VekPCurve* curves[2];
  VekCrvLimits limits[2];
  for (int k = 0; k < 2; ++k) {
    const Piece& piece = *pieces[k];
    curves[k] = piece.edge->GetTransformedPCurve();
    const double from = piece.edge->ToPlaced(piece.low), to = piece.edge->ToPlaced(piece.high);
    limits[k].SetExtremities(std::min(from, to), std::max(from, to), curves[k]->GetParamReference());
  }
  const VekClash2DContext& context = first.edge->GetBody().GetContext();
  const std::unique_ptr<VekDistanceExtremaCrvCrv> extrema(
      CreateVekDistanceExtremaPCrvPCrv(context.copies, context.configuration.Get(), curves[0], curves[1]));
  extrema->SetLimits(limits[0], limits[1]);
  extrema->Run();
  extrema->BeginningExtremum();
  std::vector<std::array<double, 2>> found;
  while (extrema->NextExtremum()) {
    VekCrvParam t[2];
    double distance;
    if (extrema->GetExtremum(t[0], t[1], distance))
      found.push_back({first.edge->FromPlaced(t[0].GetParam()), second.edge->FromPlaced(t[1].GetParam())});
  }
  return found;
}

// Only parts of the edges that come so near to the other one are searched. Where one ends, no extremum within the reach
// can lie.
std::vector<std::array<double, 2>> VekClash2DPenetrationSearch::FindExtremaWithin(const VekClashEdge& first,
                                                                                  const VekClashEdge& second,
                                                                                  double reach) {
  const VekClashEdge* const edges[2] = {&first, &second};
  VekMathBox all = first.GetBox();
  all.AddInside(second.GetBox());
  VekMathPoint corners[2];
  all.GetLow(corners[0]), all.GetHigh(corners[1]);
  if (corners[0].DistanceTo(corners[1]) <= reach)
    return FindExtrema(GetWhole({&first, 0, 0}), GetWhole({&second, 0, 0}));
  int from[2], to[2];
  for (const int k : {0, 1}) {
    const auto own = std::ranges::equal_range(edges[k]->GetBody().GetParts(), edges[k]->GetIndex(), {},
                                              [](const auto& one) { return one.edge->GetIndex(); });
    from[k] = static_cast<int>(own.begin() - edges[k]->GetBody().GetParts().begin());
    to[k] = from[k] + static_cast<int>(own.size()) - 1;
  }
  const VekBoxTree &a = first.GetBody().GetPartBoxes(), &b = second.GetBody().GetPartBoxes();
  const std::vector<VekBoxTree::Pair> pairs = VekBoxTree::FindNear({a, from[0], to[0]}, {b, from[1], to[1]}, reach);
  constexpr size_t kNone = SIZE_MAX;
  std::vector<size_t> runs[2];  // by the parts that belong to them
  std::vector<Piece> near[2];
  const auto getPart = [&](const VekBoxTree::Pair& pair, int k) {
    return static_cast<size_t>((k ? pair.second : pair.first) - from[k]);
  };
  for (const int k : {0, 1}) {
    runs[k].resize(static_cast<size_t>(to[k] - from[k] + 1), kNone);
    for (const VekBoxTree::Pair& pair : pairs) runs[k][getPart(pair, k)] = 0;
    for (size_t i = 0; i < runs[k].size(); ++i) {
      if (runs[k][i] == kNone) continue;
      const VekClashEdge::Mark* const ends = &edges[k]->GetMarks()[i];
      if (i == 0 || runs[k][i - 1] == kNone) near[k].push_back({edges[k], ends[0].t, ends[0].t});
      near[k].back().high = ends[1].t, runs[k][i] = near[k].size() - 1;
    }
  }
  std::set<std::pair<size_t, size_t>> facing;
  for (const VekBoxTree::Pair& pair : pairs) facing.emplace(runs[0][getPart(pair, 0)], runs[1][getPart(pair, 1)]);
  std::vector<std::array<double, 2>> found;
  for (const auto& [one, other] : facing) {
    const auto extrema = FindExtrema(near[0][one], near[1][other]);
    found.insert(found.end(), extrema.begin(), extrema.end());
  }
  return found;
}

void VekClash2DPenetrationSearch::ComputeGeneralCandidates(const Piece& first, const Piece& second) {
  const auto add = [&](const std::vector<std::array<double, 2>>& extrema) {
    for (const auto& [onFirst, onSecond] : extrema)
      Add(*first.edge, onFirst, *second.edge, onSecond, first.Has(onFirst), second.Has(onSecond));
  };
  if (searchesBeside_)
    add(newOverlaps_->GetExtrema(*first.edge, *second.edge, reach_ + bodies_[0]->GetContext().tolerance->Epsg(),
                                 [&](double reach) { return FindExtremaWithin(*first.edge, *second.edge, reach); }));
  else
    add(FindExtrema(first, second));
}

// At one of two crossings a candidate may lead along the outlines only, and does not count.
bool VekClash2DPenetrationSearch::IsMarked(const Candidate& candidate) const {
  if (region_.GetCrossings().size() != 2) return false;
  constexpr double kAlong = std::numbers::pi / 90;
  const double near = bodies_[0]->GetContext().tolerance->Resolution();
  const VekMathVector2D way = candidate.point[1] - candidate.point[0];
  for (const Region::Crossing& crossing : region_.GetCrossings())
    for (int k = 0; k < 2; ++k) {
      const VekClashEdge& edge = *crossing.clashEdges[k];
      if (candidate.edge[k] == &edge && std::fabs(candidate.t[k] - crossing.t[k]) * edge.GetSpeed() <= near &&
          way.IsParallel(edge.EvalTangent2D(crossing.t[k]), std::sin(kAlong)))
        return true;
    }
  return false;
}

void VekClash2DPenetrationSearch::CollectPlaces() {
  for (int k = 0; k < 2; ++k) {
    std::vector<VekMathPoint2D>& places = places_[k];
    for (const Piece& piece : pieces_[k]) {
      const int n = piece.edge->GetType() == VekClashEdge::Line ? 2 : 8;
      for (int i = 0; i <= n; ++i)
        places.push_back(piece.edge->EvalPoint2D(std::lerp(piece.low, piece.high, static_cast<double>(i) / n)));
    }
    for (const Candidate& one : candidates_)  // contacts, and tops of curves
      if ((one.edge[k]->GetType() != VekClashEdge::Line && one.isOnBorder[k]) || pieces_[k].empty())
        places.push_back(one.point[k]);
    const auto isBefore = [](const VekMathPoint2D& a, const VekMathPoint2D& b) {
      return a[0] != b[0] ? a[0] < b[0] : a[1] < b[1];
    };
    std::sort(places.begin(), places.end(), isBefore);
    const auto isSame = [](const VekMathPoint2D& a, const VekMathPoint2D& b) { return a[0] == b[0] && a[1] == b[1]; };
    places.erase(std::unique(places.begin(), places.end(), isSame), places.end());
    if (places.empty()) continue;  // this body only surrounds the other one
    // A free curve may have as many tops as another outline has corners.
    std::vector<VekMathPoint2D> tops = places;
    for (const Piece& piece : pieces_[k])
      if (piece.edge->GetType() == VekClashEdge::General)
        for (const VekClashEdge::Chord& chord : piece.edge->GetChords(piece.low, piece.high))
          tops.push_back(chord.ends[0]);
    std::sort(tops.begin(), tops.end(), isBefore);
    tops.erase(std::unique(tops.begin(), tops.end(), isSame), tops.end());
    // The hull, against the clock from the first place: below, and back above.
    std::vector<Corner>& hull = hull_[k];
    const auto add = [&](const VekMathPoint2D& place, size_t fixed) {
      while (hull.size() > fixed &&
             ((hull.back().place - hull[hull.size() - 2].place) ^ (place - hull.back().place)) <= 0)
        hull.pop_back();
      hull.push_back({place, 0});
    };
    for (const VekMathPoint2D& place : tops) add(place, 1);
    const size_t below = hull.size();
    for (size_t i = tops.size() - 1; i-- > 0;) add(tops[i], below);
    for (size_t i = 0; i + 1 < hull.size(); ++i) {
      const VekMathVector2D side = hull[i + 1].place - hull[i].place;
      hull[i].last = std::atan2(-side[0], side[1]);
    }
    if (hull.size() > 1) hull.pop_back();  // the first place again
    std::ranges::rotate(hull, std::ranges::min_element(hull, {}, &Corner::last));
  }
}

// Of the corners of the hull, the one that leaves the other body last.
size_t VekClash2DPenetrationSearch::GetHindmost(int body, const VekMathVector2D& move) const {
  const double angle = body == 0 ? std::atan2(-move[1], -move[0]) : std::atan2(move[1], move[0]);
  const auto found = std::ranges::lower_bound(hull_[body], angle, {}, &Corner::last);
  return found == hull_[body].end() ? 0 : static_cast<size_t>(found - hull_[body].begin());
}

bool VekClash2DPenetrationSearch::PartsBodies(const VekMathVector2D& move, double slack) {
  if (places_[0].empty() && places_[1].empty()) CollectPlaces();
  // Tests the places that leave last first: they nearly always refute a move that is too short.
  for (int k = 0; k < 2; ++k) {
    if (places_[k].empty()) continue;
    constexpr size_t kLast = 5;
    const size_t n = hull_[k].size(), hindmost = GetHindmost(k, move);
    for (size_t i = 0; i < std::min(n, kLast); ++i)
      if (newOverlaps_->IsInside(k, hull_[k][(hindmost + (i % 2 ? n - (i + 1) / 2 : i / 2)) % n].place, move, slack))
        return false;
  }
  // Then tests the place that refuted the last move, and those around it.
  for (int k = 0; k < 2; ++k) {
    const size_t n = places_[k].size();
    for (size_t i = 0; i < n; ++i) {
      VekMathInterruption::Check();
      const size_t at = (speaker_[k] + (i % 2 ? n - (i + 1) / 2 : i / 2)) % n;
      if (!newOverlaps_->IsInside(k, places_[k][at], move, slack)) continue;
      speaker_[k] = at;
      return false;
    }
  }
  return true;
}

bool VekClash2DPenetrationSearch::LeadsOut(const VekMathVector2D& move) {
  const double near = bodies_[0]->GetContext().tolerance->Epsg(), same = 0.01 * near;  // no more than rounding
  if (!tested_ || (move - tested_->move).Norm() > same)
    tested_ = {move, !AreKnownRefuted(move, 0) && !LeaveBorder(move, 0) && (isStraight_ || PartsBodies(move, near)) &&
                         LeavesNothing(move)};
  return tested_->leadsOut;
}
