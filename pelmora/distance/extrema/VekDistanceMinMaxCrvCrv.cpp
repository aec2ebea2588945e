/*
 * Finds where two limited curves are least or greatest apart, as a single best pair of places or,
 * in the local modes, with the local extrema beside it. The least distance comes from the base
 * operator. The greatest comes from projecting ends and corners onto the other curve and from a
 * search for stationary pairs, which a global maximum narrows first to arcs that can be far enough
 * apart. RunOperator gathers the results in solutions_, which the getters, dumps and stream
 * methods read, so it has to run before them. The input can be loaded again from a stream, and a
 * recorded output compared with the present one.
 */
#include "pelmora/distance/VekDistanceMinMaxCrvCrv.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <unordered_set>

#include "VekCartesianPoint.h"
#include "VekCrvArcSplitter.h"
#include "VekCurve.h"
#include "VekDistanceExtremaCrvCrvAbstract.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekHoldsBetween.h"
#include "VekIdOf.h"
#include "VekMathInterruption.h"
#include "VekNumberedValues.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPieceForm.h"
#include "VekPlacesInSpace.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekTimerOf.h"
#include "pelmora/distance/VekDistanceMinMaxPtCrv.h"
#include "pelmora/framework/VekCurvePieces.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekReplayLoader.h"

using ScaleManager = VekGeoQBRScaleManager;

VekDistanceMinMaxCrvCrv::VekDistanceMinMaxCrvCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 VekCurve* curve1, const VekCrvLimits& limits1, VekCurve* curve2,
                                                 const VekCrvLimits& limits2, unsigned int mode)
    : VekDistanceMinCrvCrvCx2(factory, configuration, curve1, curve2), mode_(mode) {
  // The limits follow in a call of their own, as the base constructor takes only the curves.
  SetLimits(limits1, limits2);
}

VekDistanceMinMaxCrvCrv::~VekDistanceMinMaxCrvCrv() = default;

const VekString* VekDistanceMinMaxCrvCrv::GetOperatorId() { return VekIdOf<"VekDistanceMinMaxCrvCrv">(); }
VekGeoOpTimer* VekDistanceMinMaxCrvCrv::GetTimer() { return VekTimerOf<"VekDistanceMinMaxCrvCrv">(); }

// --- The run

int VekDistanceMinMaxCrvCrv::RunOperator() {
  // The run returns 0 when at least one solution is left and 1 otherwise, also for a missing
  // factory or curve and for empty limits. Old results go first, so that an early return leaves
  // none of them behind.
  solutions_.clear();
  if (VekReportIf(!GetFactory() || !VekIsGiven(curve_[0]) || !VekIsGiven(curve_[1]))) return 1;
  if (limits_[0].IsEmpty() || limits_[1].IsEmpty()) return 1;
  // Relies on the order of the modes: both global ones come before LocalMinima, the local ones
  // from there on.
  const bool isLocal = mode_ >= LocalMinima;
  if (mode_ == GlobalMinimum || mode_ == LocalMinima || mode_ == LocalExtrema) {
    if (isLocal) solutions_ = FindInner(MinimalExtremum, IsLocalMinimum, {{{limits_[0]}, {limits_[1]}}});
    // The least distance may lie at an end, where there is no inner minimum.
    Solution least;
    // The least one goes to the front, and GetOthers drops the minima that only repeat it. If the
    // base finds none, the inner minima stay as they were found.
    if (FindLeast(least)) {
      solutions_ = GetOthers(solutions_, least);
      solutions_.insert(solutions_.begin(), least);
    }
  }
  // LocalExtrema passes through both blocks, so its solutions_ hold the least one, the other
  // minima, the other maxima and last the greatest one.
  if (mode_ == GlobalMaximum || mode_ == LocalMaxima || mode_ == LocalExtrema) {
    const FarParts parts = FindFarParts();
    Solution greatest = FindGreatestOnBorder(parts);
    // The local modes need lesser crests too, so they search the whole limits: the far parts are
    // only sure to hold places about as far apart as the greatest distance.
    const std::vector<Solution> inner =
        FindInner(MaximalExtremum, IsLocalMaximum, isLocal ? FarParts{{{limits_[0]}, {limits_[1]}}} : parts);
    // FindInner sorts by distance, so its last one is the greatest. On a tie the inner place wins
    // over the one on the border, and its nature has to be raised from local to global.
    if (!inner.empty() && !(greatest.distance > inner.back().distance))
      greatest = inner.back(), greatest.nature = IsGlobalMaximum;
    if (isLocal) {
      const std::vector<Solution> others = GetOthers(inner, greatest);
      solutions_.insert(solutions_.end(), others.begin(), others.end());
    }
    solutions_.push_back(greatest);
    // In LocalExtrema, param_ keeps what the base run in FindLeast put there, so the base goes on
    // telling of the least distance.
    if (mode_ != LocalExtrema) {  // what the operations of the base tell of
      square_ = greatest.distance * greatest.distance;
      for (int side = 0; side < 2; ++side) param_[side] = greatest.param[side];
    }
  }
  // A negative maxSquare_ means no limit. With a limit of 5 it is 25, and a solution at exactly 5
  // is dropped too.
  if (maxSquare_ >= 0)
    std::erase_if(solutions_, [&](const Solution& one) { return one.distance * one.distance >= maxSquare_; });
  return solutions_.empty() ? 1 : 0;
}

// The local extrema beside the least or greatest one, by rising distances; of each level stretch the best.
std::vector<VekDistanceMinMaxCrvCrv::Solution> VekDistanceMinMaxCrvCrv::GetOthers(std::vector<Solution> inner,
                                                                                  const Solution& best) const {
  // The inner extrema come by rising distance. For a maximum they are turned round, so that the
  // farthest crest of a level stretch is met first and stands for it; the result is turned back at
  // the end.
  const bool isMaximum = best.nature == IsGlobalMaximum;
  if (isMaximum) std::reverse(inner.begin(), inner.end());
  std::vector<Solution> others;
  // Thousands of crests may be equally near. A level way to one of them leads over its neighbours on both curves.
  VekNumberedValues known[2];  // those of `others` that are equally near
  // From this index on, `others` are as far apart as the current candidate, and `known` holds just
  // these.
  size_t firstKnown = 0;
  const auto isKnown = [&](const Solution& one) {
    // Distances run one way, so those that fall out of reach stand at the front. With a resolution
    // of 0.001 and 5.0000 and 5.0004 kept, a candidate at 5.0012 drops the first and keeps the
    // second.
    for (; firstKnown < others.size() && !IsAsFar(others[firstKnown], one); ++firstKnown)
      for (const int side : {0, 1}) known[side].Remove(others[firstKnown].param[side].GetParam(), firstKnown);
    bool isLevel = false;
    // Asks whether the stretch to a neighbour on this curve is level. If it is level on the other
    // curve too, that neighbour alone proves the candidate known, and isLevel spares the remaining
    // tests.
    const auto isLikeNext = [&](int side) {
      return known[side].IsNextTo(one.param[side].GetParam(), [&](size_t i) {
        const bool isLike = IsLevel(one, others[i], side);
        isLevel = isLevel || (isLike && IsLevel(one, others[i], 1 - side));
        return isLike;
      });
    };
    // IsLevel has to project places, so the neighbours serve as a filter: where none on one of the
    // curves is level, the pass over all equally near ones is left out.
    return isLikeNext(0) && (isLevel || isLikeNext(1)) &&
           (isLevel || std::any_of(others.begin() + static_cast<std::ptrdiff_t>(firstKnown), others.end(),
                                   [&](const Solution& other) { return IsLevel(one, other); }));
  };
  for (const Solution& one : inner) {
    // The cheap comparison of places comes first, the walks along the curves after it.
    if (IsSame(one, best) || IsLevel(one, best) || isKnown(one)) continue;
    // The index is the one that push_back is about to fill. Remove is later given the same
    // parameter and index.
    for (const int side : {0, 1}) known[side].Add(one.param[side].GetParam(), others.size());
    others.push_back(one);
  }
  if (isMaximum) std::reverse(others.begin(), others.end());
  return others;
}

bool VekDistanceMinMaxCrvCrv::IsAsFar(const Solution& a, const Solution& b) const {
  // Agreement does not carry over: at a resolution of 0.001, 5.0000 agrees with 5.0008 and 5.0008
  // with 5.0016, but 5.0000 does not agree with 5.0016.
  return std::fabs(a.distance - b.distance) < GetFactory()->GetResolution();
}

bool VekDistanceMinMaxCrvCrv::IsSame(const Solution& a, const Solution& b) const {
  const double same = GetFactory()->GetResolution();
  // Places are compared in space and not by parameter, so the start and the end of a closed curve
  // count as one place.
  return IsAsFar(a, b) && curve_[0]->EvalPoint(a.param[0]).DistanceTo(curve_[0]->EvalPoint(b.param[0])) < same &&
         curve_[1]->EvalPoint(a.param[1]).DistanceTo(curve_[1]->EvalPoint(b.param[1])) < same;
}

// Whether the least or greatest distance is the same all the way from one place to the other, as along parallel lines.
bool VekDistanceMinMaxCrvCrv::IsLevel(const Solution& a, const Solution& b) const {
  return IsAsFar(a, b) && IsLevel(a, b, 0) && IsLevel(a, b, 1);
}

// The same for the places of one curve alone.
bool VekDistanceMinMaxCrvCrv::IsLevel(const Solution& a, const Solution& b, int side) const {
  // Walks along this curve from a to b and projects the tested places onto the other curve. The
  // stretch is level if the least or greatest distance found there stays within the resolution of
  // a.distance. The nature of a alone chooses between least and greatest, so a and b must be of
  // the same kind.
  const double same = GetFactory()->GetResolution();
  const VekCrvLimits& on = limits_[side];
  const double low = on.GetLowParam(), high = on.GetHighParam(), length = high - low;
  const bool isLeast = a.nature == IsGlobalMinimum || a.nature == IsLocalMinimum;
  const auto isLevel = [&](double round) {
    return VekHoldsBetween([&](double share) {
      double at = std::lerp(a.param[side].GetParam(), b.param[side].GetParam() + round, share);
      // A walk through the closing point leaves the range and comes back in at the other end. With
      // limits 0 to 10, a at 9 and b at 1, it leads from 9 to 11, and 10.5 is taken as 0.5.
      if (at < low || at > high) at += at < low ? length : -length;
      VekDistanceMinMaxPtCrv extreme(
          GetFactory(), configuration_.Get(), curve_[side]->EvalPoint(curve_[side]->CreateParam(at)), curve_[1 - side],
          limits_[1 - side], isLeast ? VekDistanceMinMaxPtCrv::GlobalMinimum : VekDistanceMinMaxPtCrv::GlobalMaximum);
      extreme.Run();
      return extreme.IsSolution() && std::fabs(extreme.GetDistance() - a.distance) < same;
    });
  };
  // Closed means here that the ends of the limits meet in space. Then the way round the other side
  // is tried as well, against the sign of b - a.
  const bool isClosed = curve_[side]->EvalPoint(on.GetLow()).DistanceTo(curve_[side]->EvalPoint(on.GetHigh())) < same;
  return isLevel(0) || (isClosed && isLevel(b.param[side] - a.param[side] > 0 ? -length : length));
}

bool VekDistanceMinMaxCrvCrv::FindLeast(Solution& least) {
  // The base leaves its result in param_ and behind GetDistance, so both are copied after its run.
  // `least` is filled even if nothing was found and counts only when true is returned.
  VekDistanceMinCrvCrvCx2::RunOperator();
  least = {GetDistance(), {param_[0], param_[1]}, IsGlobalMinimum};
  return MinDistanceFound();
}

// From a pair of places on to one that is about as far apart as any near by. Each step passes all of a curve: a few of
// them are enough, as the distance only tells which arcs need not be searched.
VekDistanceMinMaxCrvCrv::Solution VekDistanceMinMaxCrvCrv::Climb(Solution from) const {
  // Even steps hold the place on the first curve and move the other to the farthest place from it,
  // odd steps do the reverse. The distance never falls, and two steps in a row without gain mean
  // that neither curve can better it. As the places stay within the limits, the result is a
  // distance that is really reached, and so a lower bound of the greatest one.
  constexpr int kSteps = 10;
  for (int step = 0, inVain = 0; step < kSteps && inVain < 2; ++step) {
    const int side = step % 2, other = 1 - side;
    VekDistanceMinMaxPtCrv farthest(GetFactory(), configuration_.Get(), curve_[side]->EvalPoint(from.param[side]),
                                    curve_[other], limits_[other], VekDistanceMinMaxPtCrv::GlobalMaximum);
    farthest.Run();
    const bool isBetter =
        farthest.IsSolution() && farthest.GetDistance() > from.distance + GetFactory()->GetResolution();
    inVain = isBetter ? 0 : inVain + 1;
    if (isBetter) from.distance = farthest.GetDistance(), from.param[other] = farthest.GetParam();
  }
  return from;
}

// The arcs of both curves that have places as far apart as a distance, or nearly so.
std::array<std::vector<int>, 2> VekDistanceMinMaxCrvCrv::FindFarArcs(double distance) const {
  constexpr int kHalvings = 4;  // of a pair of arcs: the rest is left to the search that follows
  // Piece numbers below 0 name blocks, the others cells, as getHull tells them apart. `halvings`
  // counts only the splits made while both pieces are cells.
  struct Pair {
    int piece[2], halvings;
  };
  VekCurvePieces pieces[2];
  for (const int side : {0, 1}) pieces[side].Set(*curve_[side], limits_[side]);
  std::array<std::vector<int>, 2> far;
  if (pieces[0].IsEmpty() || pieces[1].IsEmpty()) return far;
  const auto getHull = [&](int side, int piece) -> const VekCurvePieces::Hull& {
    return piece < 0 ? pieces[side].GetBlock(piece).hull : pieces[side].GetCell(piece).hull;
  };
  const auto isFar = [&](const Pair& pair) {
    const VekCurvePieces::Hull &a = getHull(0, pair.piece[0]), &b = getHull(1, pair.piece[1]);
    // An upper bound from two boxes: on each axis the gap between the middles plus both halves.
    // Middles 3 apart with halves of 1 and 2 give at most 6 on that axis. A pair whose bound is
    // below the distance holds nothing far enough.
    double square = 0;
    for (int c = 0; c < 3; ++c) square += std::pow(std::fabs(a.middle[c] - b.middle[c]) + a.half[c] + b.half[c], 2);
    if (square < distance * distance) return false;
    // The closer bound needs the forms of two cells, so a pair with a block in it passes on its
    // boxes alone.
    return pair.piece[0] < 0 || pair.piece[1] < 0 ||
           VekGetGreatestDistance(VekPieceForm(pieces[0].GetCell(pair.piece[0])),
                                  VekPieceForm(pieces[1].GetCell(pair.piece[1]))) >= distance;
  };
  // Holds arcs and not pairs: an arc stays as soon as one partner may be far enough from it.
  std::unordered_set<int> known[2];
  for (std::vector<Pair> waiting{{{VekCurvePieces::kAll, VekCurvePieces::kAll}, 0}}; !waiting.empty();) {
    VekMathInterruption::Check();
    // Taking the last pair follows one branch down to its arcs before the next, so `known` fills
    // early and spares work on later pairs.
    const Pair pair = waiting.back();
    waiting.pop_back();
    if (!isFar(pair)) continue;
    const bool areCells = pair.piece[0] >= 0 && pair.piece[1] >= 0;
    if (areCells) {
      const int arcs[2] = {pieces[0].GetCell(pair.piece[0]).arc, pieces[1].GetCell(pair.piece[1]).arc};
      // Both arcs are in the result already, so a finer look at this pair could add nothing.
      if (known[0].contains(arcs[0]) && known[1].contains(arcs[1])) continue;
      // After four halvings the pair is not proved to reach the distance, but its arcs could not
      // be ruled out either, so they are kept.
      if (pair.halvings == kHalvings) {
        for (const int side : {0, 1}) known[side].insert(arcs[side]);
        continue;
      }
    }
    // Cells in turn, and blocks before them.
    const double sizes[2] = {getHull(0, pair.piece[0]).GetSize(), getHull(1, pair.piece[1]).GetSize()};
    // Two cells are split alternately, by the parity of `halvings`. Otherwise a block has to be
    // split: the only one there is, or the larger of two.
    const int side = areCells                                                           ? pair.halvings % 2
                     : pair.piece[1] >= 0 || (pair.piece[0] < 0 && sizes[0] > sizes[1]) ? 0
                                                                                        : 1;
    int parts[2];
    const int count = pieces[side].Split(pair.piece[side], parts);
    for (int k = 0; k < count; ++k) {
      Pair part = pair;
      // The flag adds 1 for cells and 0 for blocks, so the way down through the blocks uses up no
      // halvings.
      part.piece[side] = parts[k], part.halvings += areCells;
      waiting.push_back(part);
    }
    // A cell that cannot be split counts as halved, so that the other curve gets its turn and the
    // pair still reaches kHalvings. Without this its arcs would be lost.
    if (count == 0 && areCells) waiting.push_back({{pair.piece[0], pair.piece[1]}, pair.halvings + 1});
  }
  // The sets have no order, but FindFarParts joins neighbouring arcs and needs them rising.
  for (const int side : {0, 1}) {
    far[side].assign(known[side].begin(), known[side].end());
    std::sort(far[side].begin(), far[side].end());
  }
  return far;
}

// The parts of both curves that may hold the greatest distance, with their neighbours.
VekDistanceMinMaxCrvCrv::FarParts VekDistanceMinMaxCrvCrv::FindFarParts() const {
  constexpr int kFew = 8;
  FarParts parts{{{limits_[0]}, {limits_[1]}}};
  int first[2], last[2];
  for (const int side : {0, 1})
    first[side] = limits_[side].GetLow().GetArc(), last[side] = limits_[side].GetHigh().GetArc();
  // If both curves have at most 8 arcs, the whole limits are the parts and nothing is ruled out.
  if (last[0] - first[0] < kFew && last[1] - first[1] < kFew) return parts;
  // The four pairs of ends give Climb its start. With -1 any distance wins, even 0.
  Solution farthest{-1, {}, IsGlobalMaximum};
  for (const VekCrvParam& on1 : {limits_[0].GetLow(), limits_[0].GetHigh()})
    for (const VekCrvParam& on2 : {limits_[1].GetLow(), limits_[1].GetHigh()})
      if (const double ends = curve_[0]->EvalPoint(on1).DistanceTo(curve_[1]->EvalPoint(on2)); ends > farthest.distance)
        farthest = {ends, {on1, on2}, IsGlobalMaximum};
  // One resolution below a distance that is really reached, so that rounding in the bounds does
  // not rule out the very arcs that hold it.
  const double distance = Climb(farthest).distance - GetFactory()->GetResolution();
  if (!(distance > 0)) return parts;
  const std::array<std::vector<int>, 2> arcs = FindFarArcs(distance);
  for (const int side : {0, 1}) {
    // A curve with few arcs, or with none found, keeps its whole limits, while the other one may
    // still be cut down.
    if (last[side] - first[side] < kFew || arcs[side].empty()) continue;
    const VekCrvLimits& on = limits_[side];
    const auto getStart = [&](int arc) {
      // The limits may begin inside their first arc, so the start of that arc must not be used.
      return arc <= first[side] ? on.GetLow() : curve_[side]->CreateParam(0., arc);
    };
    parts[side].clear();
    int end = first[side];
    for (const int arc : arcs[side]) {
      // Each arc is widened by a neighbour on either side, and runs that overlap are joined.
      // Within arcs 0 to 30, arcs 4, 6 and 20 give first 3 to 5, then 3 to 7, and 19 to 21 as a
      // second part. The joining relies on rising arcs.
      const int from = std::max(first[side], arc - 1), to = std::min(last[side], arc + 1);
      const bool goesOn = !parts[side].empty() && from <= end;
      const VekCrvParam low = goesOn ? parts[side].back().GetLow() : getStart(from);
      if (goesOn) parts[side].pop_back();
      // A part ends where the next arc starts, except at the last arc, where the limit may come
      // sooner.
      parts[side].emplace_back(low, to == last[side] ? on.GetHigh() : getStart(to + 1));
      end = to;
    }
  }
  return parts;
}

std::vector<VekDistanceMinMaxCrvCrv::Solution> VekDistanceMinMaxCrvCrv::FindInner(int type, int nature,
                                                                                  const FarParts& parts) const {
  std::vector<Solution> found;
  for (const VekCrvLimits& on1 : parts[0])
    for (const VekCrvLimits& on2 : parts[1]) {
      VekDistanceExtremaCrvCrvImp extrema(GetFactory(), configuration_.Get(), curve_[0], curve_[1]);
      extrema.SetLimits(on1, on2);
      extrema.Run();
      for (extrema.BeginningExtremum(); extrema.NextExtremum();) {
        Solution one{0, {}, nature};
        // One level direction is allowed, as along parallel lines, but not two: at least one type
        // must be the one asked for.
        int types[2];
        // At the other types the distance rises in one direction and falls in another.
        if (extrema.GetExtremum(one.param[0], one.param[1], one.distance, &types[0], &types[1]) &&
            std::all_of(types, types + 2, [&](int t) { return t == type || t == ConstantExtremum; }) &&
            (types[0] == type || types[1] == type))
          found.push_back(one);
      }
    }
  // For GlobalMaximum the corners are left to FindGreatestOnBorder, which projects from them
  // itself.
  if (mode_ != GlobalMaximum)
    for (const int side : {0, 1}) AddCorners(side, nature, found);
  std::sort(found.begin(), found.end(), [](const Solution& a, const Solution& b) { return a.distance < b.distance; });
  // Corners that face each other were found from both.
  std::vector<Solution> once;
  VekPlacesInSpace places;  // the middles between the curves: these move less than the places do
  for (const Solution& one : found) {
    const VekMathPoint on1 = curve_[0]->EvalPoint(one.param[0]),
                       middle = on1 + 0.5 * (curve_[1]->EvalPoint(one.param[1]) - on1);
    bool isKnown = false;
    // If both places agree within the resolution, their middles do so too, so looking near the
    // middle misses no repeated one. IsSame then decides, as different pairs can share a middle.
    places.VisitNear(middle, GetFactory()->GetResolution(),
                     [&](size_t i) { isKnown = isKnown || IsSame(once[i], one); });
    if (isKnown) continue;
    // The numbers that VisitNear hands out are used as indices into `once`, so both must grow
    // together.
    places.Add(middle);
    once.push_back(one);
  }
  return once;
}

// By global values.
std::vector<double> VekDistanceMinMaxCrvCrv::FindCorners(int side) const {
  const VekCrvArcSplitter pieces(GetModelTolerance(), *curve_[side], limits_[side], false);
  std::vector<double> corners;
  // Begins at 1 because a corner lies where one piece meets the next: three pieces have two such
  // joints. The ends of the limits are not counted as corners.
  for (int i = 1; i < pieces.GetNumberOfArcs(); ++i)
    if (pieces.GetArc(i).IsSharp[0]) corners.push_back(pieces.GetArc(i).Limits.GetLow().GetParam());
  return corners;
}

// At a corner of a curve the distance turns round without being stationary.
void VekDistanceMinMaxCrvCrv::AddCorners(int side, int nature, std::vector<Solution>& found) const {
  const VekCurve &own = *curve_[side], &other = *curve_[1 - side];
  // Lets one test serve both kinds: with -1, a fall of the distance passes where a rise does for a
  // minimum.
  const int sign = nature == IsLocalMinimum ? 1 : -1;
  double from, to, ends[2];
  limits_[side].GetExtremities(from, to);
  limits_[1 - side].GetExtremities(ends[0], ends[1]);
  // A vector without length gives 0, which fails the test against kLevel for either sign, so a
  // foot that falls on the corner itself adds nothing.
  const auto getCosine = [](const VekMathVector& a, const VekMathVector& b) {
    const double norms = a.Norm() * b.Norm();
    return norms > 0 ? a * b / norms : 0;
  };
  constexpr double kLevel = 1e-6;  // a cosine
  for (const double corner : FindCorners(side)) {
    const VekMathPoint place = own.EvalPoint(own.CreateParam(corner));
    // The step follows the width of the range: for 0 to 50 it is 5e-6. The two probes beside the
    // corner give the directions in which the curve leaves it.
    const double step = 1e-7 * (to - from);
    const VekMathVector before(place, own.EvalPoint(own.CreateParam(corner - step))),
        after(place, own.EvalPoint(own.CreateParam(corner + step)));
    VekDistanceMinMaxPtCrv across(GetFactory(), configuration_.Get(), place, &other, limits_[1 - side],
                                  sign > 0 ? VekDistanceMinMaxPtCrv::LocalMinima : VekDistanceMinMaxPtCrv::LocalMaxima);
    across.Run();
    VekRawColldouble distances, params;
    across.GetDistances(distances);
    across.GetParamValues(params);
    for (int i = 1; i <= distances.Size(); ++i) {
      const VekCrvParam foot = other.CreateParam(params[i]);
      const VekMathVector apart(other.EvalPoint(foot), place);
      // `apart` leads from the foot to the corner, and for a minimum both arms must lead on away
      // from the foot. With the foot at (0, -5), the corner at (0, 0) and arms along (1, 1) and
      // (-1, 1), both cosines are about 0.71 and pass. For a maximum the sign makes them -0.71,
      // and the corner is passed over. An arm at a right angle to `apart` fails for both kinds.
      if (sign * getCosine(apart, before) < kLevel || sign * getCosine(apart, after) < kLevel) continue;
      // As elsewhere, an end of the other curve counts where that is perpendicular.
      if (std::min(params[i] - ends[0], ends[1] - params[i]) <= GetModelTolerance().Epsg() &&
          std::fabs(getCosine(apart, other.EvalFirstDeriv(foot))) > kLevel)
        continue;
      // Both entries get the foot first; the one on this curve is then replaced by the corner.
      found.push_back({distances[i], {foot, foot}, nature});
      found.back().param[side] = own.CreateParam(corner);
    }
  }
}

// Over a rectangle of parameters the greatest distance lies inside or on a border, where the projection of an end or a
// corner finds it.
VekDistanceMinMaxCrvCrv::Solution VekDistanceMinMaxCrvCrv::FindGreatestOnBorder(const FarParts& parts) const {
  Solution best{-1, {}, IsGlobalMaximum};
  for (int side = 0; side < 2; ++side) {
    const int other = 1 - side;
    std::vector<VekCrvParam> places = {limits_[side].GetLow(), limits_[side].GetHigh()};
    // The ends are always tried, but corners only within the parts: beyond them no place is as far
    // apart as the distance that FindFarParts searched with.
    for (const double corner : FindCorners(side))
      if (std::ranges::any_of(parts[static_cast<size_t>(side)], [&](const VekCrvLimits& part) {
            return corner >= part.GetLowParam() && corner <= part.GetHighParam();
          }))
        places.push_back(curve_[side]->CreateParam(corner));
    for (const VekCrvParam& at : places) {
      // The projection covers the whole limits of the other curve, not only its parts.
      VekDistanceMinMaxPtCrv farthest(GetFactory(), configuration_.Get(), curve_[side]->EvalPoint(at), curve_[other],
                                      limits_[other], VekDistanceMinMaxPtCrv::GlobalMaximum);
      farthest.Run();
      // Of equal distances the first one found stays.
      if (!farthest.IsSolution() || farthest.GetDistance() <= best.distance) continue;
      best.distance = farthest.GetDistance();
      best.param[side] = at, best.param[other] = farthest.GetParam();
    }
  }
  return best;
}

// --- Results

void VekDistanceMinMaxCrvCrv::GetDistances(VekRawColldouble& distances) const {
  // Follows the order of solutions_, as GetParams does, so equal positions in both lists belong to
  // one solution.
  distances.RemoveAll();
  for (const Solution& solution : solutions_) distances.Append(solution.distance);
}

void VekDistanceMinMaxCrvCrv::GetParams(int side, VekListPtrVekCrvParam& params) const {
  // The list owns what it points to: its old entries are deleted here, and the new ones are left
  // for the caller to delete. It must come in empty or with objects made by new.
  for (int i = 1; i <= params.Size(); ++i) delete params[i];
  params.RemoveAll();
  for (const Solution& solution : solutions_) params.Append(new VekCrvParam(solution.param[side]));
}

// --- Record, replay and dumps

struct VekDistanceMinMaxCrvCrv::Record {
  int mode = 0;
  uchar isFound = 0;
  std::vector<Solution> solutions;
  std::vector<VekMathPoint> points;  // two for each solution

  // Reads what WriteOutput writes, value by value in the same order, so the two must change
  // together.
  Record(VekOzmStream& stream, const VekCurve* const curves[2], ScaleManager* scale) {
    stream.ReadLong(mode, "OptMode");
    stream.ReadBoolean(isFound, "_IsSolution");
    const int count = stream.Read<int>();
    for (int i = 0; i < count; ++i) {
      Solution one;
      ScaleManager::ReadDouble(scale, stream, 1, one.distance);
      for (int k = 0; k < 2; ++k) ScaleManager::ReadCrvParam(scale, stream, curves[k], one.param[k]);
      stream.ReadLong(one.nature);
      solutions.push_back(one);
      // The points of solution i end up at 2 * i and 2 * i + 1, which DumpOutput and
      // ValidateOutput count on.
      for (int k = 0; k < 2; ++k) {
        points.emplace_back();
        ScaleManager::ReadPoint(scale, stream, points.back(), "PointOnCurve");
      }
    }
  }
};

// VekLoadVekDistanceMinMaxCrvCrv reads these values back in this order, the count of 2 included,
// so a change here needs the same change there.
void VekDistanceMinMaxCrvCrv::WriteInput(VekOzmStream& stream) {
  stream.WriteShort(1, "iVersion");
  stream.WriteLong(static_cast<int>(mode_), "OptMode");
  stream.WriteLong(2);
  VekGeometry* const geometry[2] = {curve_[0], curve_[1]};
  stream.WriteGeometryZ9(geometry, 2, "InputGeometry");
  stream.WriteCrvLimits(limits_[0], curve_[0], "Crv1Limits");
  stream.WriteCrvLimits(limits_[1], curve_[1], "Crv2Limits");
  // The member holds a square, the stream the distance itself. -1 stands for no limit; the loader
  // sets only values above 0.
  stream.WriteDouble(maxSquare_ >= 0 ? std::sqrt(maxSquare_) : -1);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
}

// Builds the operator again from what WriteInput wrote. It returns null if the count is not 2 or
// one of the geometries is no curve; this is tested before they are read as curves.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekDistanceMinMaxCrvCrv(VekOzmStream& stream, short, short) {
  stream.Read<short>();  // the version, which nothing depends on
  const int mode = stream.Read<int>();
  const int count = stream.Read<int>();
  if (VekReportIf(count != 2)) return nullptr;
  VekScaledInput input(stream, "InputGeometry", "VekDistanceMinMaxCrvCrv", 2);
  if (VekReportIf(!input.geometry || !input.all[0]->IsATypeOf(VekCurve::kType) ||
                  !input.all[1]->IsATypeOf(VekCurve::kType)))
    return nullptr;
  ScaleManager* const scale = input.scale.get();
  VekCurve* const curves[2] = {VekReadAs<VekCurve>(input.all[0]), VekReadAs<VekCurve>(input.all[1])};
  VekCrvLimits limits[2];
  ScaleManager::ReadCrvLimits(scale, stream, curves[0], limits[0], nullptr, "Crv1Limits");
  ScaleManager::ReadCrvLimits(scale, stream, curves[1], limits[1], nullptr, "Crv2Limits");
  double most = -1;
  ScaleManager::ReadDouble(scale, stream, 1, most, "MaxDist");
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  auto op = std::make_unique<VekDistanceMinMaxCrvCrv>(input.factory, configuration, curves[0], limits[0], curves[1],
                                                      limits[1], static_cast<unsigned int>(mode));
  if (most > 0) op->SetMaxDistance(most);
  return input.HandOver(std::move(op));
}
// Ties the operator's name to its loading function. The name is the same as in GetOperatorId.
static const VekReplayLoader loader("VekDistanceMinMaxCrvCrv", &VekLoadVekDistanceMinMaxCrvCrv, 1);

void VekDistanceMinMaxCrvCrv::Dump(VekOzmOutput& out) {
  // Indexed by the mode, so the titles must keep the order of the modes.
  static const char* const titles[] = {"Global Minimisation", "Global Maximisation", "Local Minimisation",
                                       "Local Maximisation", "Local Extrema"};
  if (mode_ <= LocalExtrema) out << "\n" << titles[mode_] << " of the distance between :\n";
  DumpCurves(out, VekGeoOpDebug::_Colour_Black, VekGeoOpDebug::_Colour_Black);
}

// The mode may come from a recorded stream, so it is compared with the last one before it serves
// as an index.
static void TellTitle(VekOzmOutput& out, unsigned int mode) {
  static const char* const titles[] = {"Minimum Distance :", "Maximum Distance :", "Local Minima of the distance :",
                                       "Local Maximisation of the distance :", "Local Extrema of the distance :"};
  if (mode <= VekDistanceMinMaxCrvCrv::LocalExtrema) out << "\n" << titles[mode] << "\n";
}

void VekDistanceMinMaxCrvCrv::TellSolution(VekOzmOutput& out, int rank, const Solution& solution,
                                           const VekMathPoint points[2]) const {
  // Natures count from 1, from the global minimum to the global maximum, hence the - 1 in the
  // index. A nature outside of these, as a record might hold, prints nothing.
  static const char* const names[] = {
      "- Global Minimum = ", "- Local Minimum = ", "- Local Maximum = ", "- Global Maximum = "};
  if (solution.nature < IsGlobalMinimum || solution.nature > IsGlobalMaximum) return;
  out << rank << names[solution.nature - 1] << solution.distance << " in " << solution.param[0].GetParam()
      << " on Crv1 & in " << solution.param[1].GetParam() << " on Crv2 :\n";
  for (int i = 0; i < 2; ++i) {
    // Where no point was drawn, its tag is told as 0.
    const VekCartesianPoint* const drawn = VekGeoOpDebug::DrawPoint(GetFactory(), points[i]);
    out << (i ? "  (Pt2_" : "       (Pt1_") << (drawn ? drawn->GetPersistentTag() : 0) << " : (" << points[i].GetX()
        << ", " << points[i].GetY() << ", " << points[i].GetZ() << (i ? ")) \n" : ") & ");
  }
}

void VekDistanceMinMaxCrvCrv::DumpOutput(VekOzmOutput& out) {
  TellTitle(out, mode_);
  if (solutions_.empty()) out << "none\n";
  int rank = 0;
  for (const Solution& one : solutions_) {
    const VekMathPoint points[2] = {curve_[0]->EvalPoint(one.param[0]), curve_[1]->EvalPoint(one.param[1])};
    TellSolution(out, ++rank, one, points);
  }
}

// Prints a recorded result in the same form as the present one. The points come from the record
// and are not evaluated on the curves again.
void VekDistanceMinMaxCrvCrv::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const Record recorded(stream, curve_, ScaleManager::GetScaleManager(this));
  TellTitle(out, static_cast<unsigned int>(recorded.mode));
  if (!recorded.isFound) out << "none\n";
  for (size_t i = 0; i < recorded.solutions.size(); ++i)
    TellSolution(out, static_cast<int>(i + 1), recorded.solutions[i], &recorded.points[2 * i]);
}

// The points are written beside the parameters because ValidateOutput compares places in space.
void VekDistanceMinMaxCrvCrv::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(static_cast<int>(mode_), "OptMode");
  stream.WriteBoolean(!solutions_.empty(), "_IsSolution");
  stream.WriteLong(static_cast<int>(solutions_.size()), "SolNb");
  for (const Solution& one : solutions_) {
    stream.WriteDouble(one.distance);
    for (int k = 0; k < 2; ++k) stream.WriteCrvParam(one.param[k], curve_[k]);
    stream.WriteLong(one.nature);
    for (int k = 0; k < 2; ++k) stream.WritePoint(curve_[k]->EvalPoint(one.param[k]), "PointOnCurve");
  }
}

// Returns 1 only if the number of solutions agrees and, rank by rank, the distance, the nature and
// both places. The first difference is told and ends the check. As solutions are paired by rank,
// the same ones in another order fail too.
uchar VekDistanceMinMaxCrvCrv::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  if (VekReportIf(!GetFactory())) return 0;
  const Record recorded(stream, curve_, ScaleManager::GetScaleManager(this));
  // Has to come first, as both lists are read with one index below.
  if (recorded.solutions.size() != solutions_.size()) {
    out << "The solution number is different from the reference\n";
    return 0;
  }
  const double resolution = GetFactory()->GetResolution();
  for (size_t i = 0; i < solutions_.size(); ++i) {
    const Solution &old = recorded.solutions[i], &own = solutions_[i];
    const auto tell = [&](const char* what, double before, double now) {
      out << "The " << what << "of the " << static_cast<int>(i + 1) << "th extremum  (" << before
          << ") is different from the reference (" << now << ")\n";
      return uchar(0);
    };
    // The negated comparison makes a NaN count as a difference.
    if (!(std::fabs(old.distance - own.distance) <= resolution)) return tell("distance ", old.distance, own.distance);
    if (old.nature != own.nature) return tell("nature ", old.nature, own.nature);
    // A parameter may differ by rounding: the places must agree.
    for (int k = 0; k < 2; ++k)
      if (!(recorded.points[2 * i + size_t(k)].DistanceTo(curve_[k]->EvalPoint(own.param[k])) <= resolution))
        return tell("geometric localization ", old.param[k].GetParam(), own.param[k].GetParam());
  }
  return 1;
}
