// Which part of a blend belongs to the edge that a caller names, where both supports meet in several.

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <functional>
#include <limits>
#include <memory>
#include <numeric>
#include <utility>

#include "VekConnectComputer.h"
#include "VekConnectEquation.h"
#include "VekEdgeArcs.h"
#include "VekEdgeCurve.h"
#include "VekFindOnWay.h"
#include "VekFindPeak.h"
#include "VekMathChord.h"
#include "VekMathMarchingDiagnostic.h"
#include "VekTolerance.h"
#include "VekTrackCutter.h"

using Line = std::vector<VekMathVector>;  // points along a curve

// The mean of a line, wherever a closed one begins.
static VekMathVector FindCentre(const Line& line) {
  VekMathVector sum;
  double length = 0;
  for (size_t k = 1; k < line.size(); ++k) {
    const double step = (line[k] - line[k - 1]).Norm();
    sum += (line[k] + line[k - 1]) * (0.5 * step), length += step;
  }
  return length > 0 ? sum / length : line.front();
}

static VekMathVector FindMiddle(const Line& line) {
  std::vector<double> ways(1);
  for (size_t k = 1; k < line.size(); ++k) ways.push_back(ways.back() + (line[k] - line[k - 1]).Norm());
  const auto [k, part] = VekFindOnWay(ways, 0.5);
  return line[k - 1] + (line[k] - line[k - 1]) * part;
}

// All edges in which both supports meet, with the places from which marches beside them begin.
struct VekConnectComputer::Neighbours {
  Edges edges;
  std::vector<VekMathSetOfPointsND> onSupports, starts;
  std::vector<int> firstStarts;  // how many of them a run for the edge begins with
  size_t named = 0;
  std::vector<bool> areElsewhere;  // the tracks of other parts than the one that a place names; none: all are wanted

  bool IsNamedIdle() const { return starts[named].GetNumberOfPoints() == 0; }
  VekMathSetOfPointsND GetFirstStarts(size_t k) const {
    VekMathSetOfPointsND first(starts[k].GetDimension());
    for (int n = 0; n < std::min(std::max(1, firstStarts[k]), starts[k].GetNumberOfPoints()); ++n)
      first.AddPoint(starts[k][n]);
    return first;
  }
  void Remove(size_t k) {
    const auto at = static_cast<std::ptrdiff_t>(k);
    edges.erase(edges.begin() + at), onSupports.erase(onSupports.begin() + at), starts.erase(starts.begin() + at);
    firstStarts.erase(firstStarts.begin() + at);
    named -= k < named;
  }
};

// Their order does not depend on that of the supports.
VekConnectComputer::Neighbours VekConnectComputer::FindNeighbours() const {
  const VekMathVector kAnyWay(0.48, -0.36, 0.8);
  std::vector<VekMathSetOfPointsND> onSupports;
  const Edges edges = FindEdges(onSupports);
  std::vector<std::pair<double, size_t>> order;
  for (size_t k = 0; k < edges.size(); ++k) order.emplace_back(FindCentre(edges[k].GetPlaces()) * kAnyWay, k);
  std::sort(order.begin(), order.end());
  Neighbours all;
  for (const auto& [way, k] : order) all.edges.push_back(edges[k]), all.onSupports.push_back(onSupports[k]);
  if (!all.edges.empty()) all.named = FindNamed(all.edges);
  return all;
}

// A seam cuts the curve in which the supports meet into several edges, and their blend into pieces at other places.
// Each edge gets whole pieces, when there are enough; else what lies beside it. So all edges together get everything
// once.
void VekConnectComputer::KeepBesideEdge(bool isLonger) {
  Neighbours all = FindNeighbours();
  if (all.edges.empty()) return isLonger ? tracks_.resize(1) : void();  // that at the named place
  if (all.edges.size() == 1 || EndsBesideOther(all.edges, all.named)) return;
  const std::vector<VekBlendTrack> own = std::exchange(tracks_, {});
  MarchFromEdges(all, own);
  // The start may lie on the blend of another edge, where the supports touch nearby.
  double x[kVekUnknowns];
  VekMathSetOfPointsND middles(dimension_);
  for (const VekBlendTrack& track : own) FindMiddleOf(track, x), middles.AddPoint(x);
  RemoveTracks(AreBesideIdleEdge(all));
  if (all.IsNamedIdle()) return;
  LeaveOutSeparate(all);
  LeaveOutOthers(all);
  std::vector<bool> areThere(tracks_.size());
  const auto isAnyThere = [&](const VekMathSetOfPointsND& places) {
    for (size_t i = 0; i < tracks_.size(); ++i) areThere[i] = IsAnyOn(places, tracks_[i]);
    return std::find(areThere.begin(), areThere.end(), true) != areThere.end();
  };
  if (!isAnyThere(middles)) {
    // At a corner, be it one of rounding only, places are on no track. Others of the same blend are.
    VekMathSetOfPointsND inner(dimension_);
    for (const VekBlendTrack& track : own)
      for (int k = 1; k + 1 < track.points->GetNumberOfPoints(); ++k) inner.AddPoint((*track.points)[k]);
    if (!isAnyThere(inner)) return tracks_.clear();
  }
  // A place other than the middle names the part there, and so does a point to end in. Marches from other edges may
  // lead on to more.
  VekCrvParam middle;
  middle.SetParam(0.5, commonEdge_->GetLimits());
  if (!commonEdge_->IsClosed() && (pointingPoint_ || onCommonEdge_.GetParam() != middle.GetParam())) {
    for (bool isNew = true; std::exchange(isNew, false);) {
      SpreadOverSeams(areThere);
      for (size_t k = 0; k < all.edges.size(); ++k) {
        std::vector<size_t> reached;
        const VekMathSetOfPointsND first = all.GetFirstStarts(k);
        for (size_t i = 0; i < tracks_.size() && k != all.named; ++i)
          if (IsAnyOn(first, tracks_[i])) reached.push_back(i);
        if (std::any_of(reached.begin(), reached.end(), [&](size_t i) { return areThere[i]; }))
          for (const size_t i : reached) isNew = isNew || !areThere[i], areThere[i] = true;
      }
    }
    areThere.flip();
    all.areElsewhere = areThere;
  }
  KeepShare(all);
}

// Of the tracks that the edges have in common.
void VekConnectComputer::KeepShare(const Neighbours& all) {
  const bool isShared = all.edges.size() > 1;
  const std::vector<size_t> owners = isShared ? FindOwners(all.edges) : std::vector<size_t>();
  std::vector<bool> areUnwanted = all.areElsewhere;
  areUnwanted.resize(tracks_.size());
  for (size_t i = 0; i < owners.size(); ++i) areUnwanted[i] = areUnwanted[i] || owners[i] != all.named;
  RemoveTracks(areUnwanted);
  if (isShared && owners.empty()) CutBesideEdge(all);
}

// Marches from all edges, and from places all along them where the blend leaves the supports: so the edges share out
// the same tracks, whichever is named. `own`: what the run for the named edge has found; behind gaps that may be more.
void VekConnectComputer::MarchFromEdges(Neighbours& all, const std::vector<VekBlendTrack>& own) {
  constexpr int kPlacesAlong = 16;  // an edge whose blend has gaps
  VekMathSetOfPointsND starts(dimension_);
  const auto marchFrom = [&](size_t edge, int first) {
    for (int n = first; n < all.starts[edge].GetNumberOfPoints(); ++n) MarchFrom(all.starts[edge][n], starts);
  };
  auto table = std::make_unique<const KeptTable>(*this);  // for all marches
  all.starts.assign(all.edges.size(), VekMathSetOfPointsND(dimension_));
  for (size_t k = 0; k < all.edges.size(); ++k)
    all.firstStarts.push_back(FindStartsBeside(all.onSupports[k], all.starts[k])), marchFrom(k, 0);
  if (!RunsRound()) {
    const auto addStart = [&](size_t k, double part) {
      if (double x[kVekUnknowns]; FindStartBeside(all.onSupports[k], part, x)) all.starts[k].AddPoint(x);
    };
    for (size_t k = 0; k < all.edges.size(); ++k) {
      const int known = all.starts[k].GetNumberOfPoints();
      for (int n = 0; n < kPlacesAlong; ++n) addStart(k, (n + 0.5) / kPlacesAlong);
      marchFrom(k, known);
    }
    const VekNearestEdge nearestEdge(all.edges);
    for (const VekBlendTrack& track : own) {
      double x[kVekUnknowns];
      FindMiddleOf(track, x);
      if (FindTrackThrough(x)) continue;
      const size_t k = nearestEdge.Find(EvalMiddle(x), tolerance_.Resolution());
      all.starts[k].AddPoint(x), marchFrom(k, all.starts[k].GetNumberOfPoints() - 1);
    }
    // A run for the nearest edge finds it.
    for (size_t i = 0; i < tracks_.size(); ++i) {
      const size_t k = nearestEdge.Find(FindMiddleOf(tracks_[i]), tolerance_.Resolution());
      if (IsAnyOn(all.starts[k], tracks_[i])) continue;
      const int known = all.starts[k].GetNumberOfPoints();
      AddStartOf(tracks_[i], all.edges[k], all.onSupports[k], all.starts[k]), marchFrom(k, known);
    }
  }
  table.reset();
  TurnAtCrossings(starts);
  LetContactsRest();
  for (VekBlendTrack& track : tracks_) track.equation = nullptr;
}

// An edge from which no march gets to any blend has what lies beside it, unless a march from another edge begins there.
// Returns which tracks belong to such an edge, or to any but the named one when that is such an edge itself.
std::vector<bool> VekConnectComputer::AreBesideIdleEdge(const Neighbours& all) const {
  const VekNearestEdge nearestEdge(all.edges);
  std::vector<bool> areUnwanted;
  for (const VekBlendTrack& track : tracks_) {
    const size_t nearest = nearestEdge.Find(FindMiddleOf(track), tolerance_.Resolution());
    const bool isBeside = all.starts[nearest].GetNumberOfPoints() == 0 &&
                          std::none_of(all.starts.begin(), all.starts.end(),
                                       [&](const VekMathSetOfPointsND& starts) { return IsAnyOn(starts, track); });
    const bool isRing = !researchLoop_ && track.startDiagnostic == VekMathStopByStartingPoint;
    areUnwanted.push_back(all.IsNamedIdle() ? !isBeside || nearest != all.named || isRing : isBeside);
  }
  return areUnwanted;
}

// The blend of an edge may stay beside it from end to end, or all round. Then the run for that edge looks for no
// others, and keeps all that it finds. Removes such edges with their tracks.
void VekConnectComputer::LeaveOutSeparate(Neighbours& all) {
  for (size_t k = all.edges.size(); k-- > 0;) {
    if (k == all.named || all.starts[k].GetNumberOfPoints() == 0) continue;
    const bool isClosed = IsClosed(all.onSupports[k]);
    std::vector<bool> areOwn;
    const auto mayShare = [&](const VekMathSetOfPointsND& starts) {
      areOwn.clear();
      for (const VekBlendTrack& track : tracks_) areOwn.push_back(IsAnyOn(starts, track));
      SpreadOverSeams(areOwn);
      bool isLeft = false, isRound = true;
      for (size_t i = 0; i < tracks_.size(); ++i)
        if (areOwn[i])
          isLeft = isLeft || LeavesLine(all.edges[k].GetPlaces(), tracks_[i]),
          isRound = isRound && RunsRound(tracks_[i]);
      return isLeft || isRound != isClosed;
    };
    if ((isClosed && !mayShare(all.GetFirstStarts(k))) ||
        (!DoesEdgeGoOn(all.onSupports[k]) && !mayShare(all.starts[k])))
      RemoveTracks(areOwn), all.Remove(k);
  }
}

// Keeps the tracks that hang together with the named edge, over seams and by edges beside them, and these edges.
void VekConnectComputer::LeaveOutOthers(Neighbours& all) {
  std::vector<bool> areEdgesHere(all.edges.size()), areHere(tracks_.size());
  areEdgesHere[all.named] = true;
  for (bool isNew = true; std::exchange(isNew, false); SpreadOverSeams(areHere))
    for (size_t k = 0; k < all.edges.size(); ++k)
      for (size_t i = 0; i < tracks_.size(); ++i)
        if (areEdgesHere[k] != areHere[i] && IsAnyOn(all.starts[k], tracks_[i]))
          areEdgesHere[k] = areHere[i] = isNew = true;
  areHere.flip();
  RemoveTracks(areHere);
  for (size_t k = all.edges.size(); k-- > 0;)
    if (!areEdgesHere[k]) all.Remove(k);
}

// A search of everything also finds the blends of other edges, when no march begins beside the named one.
void VekConnectComputer::LeaveToOtherEdges() {
  if (!commonEdge_ || inputInits_ || tracks_.empty() || IsEdgeSpine()) return;
  Neighbours all = FindNeighbours();
  if (all.edges.size() < 2) return;
  MarchFromEdges(all, {});
  RemoveTracks(AreBesideIdleEdge(all));
  if (!all.IsNamedIdle()) LeaveOutSeparate(all), LeaveOutOthers(all), KeepShare(all);
}

// A ball that is too large to go round an edge may roll on to another one, which lies apart from it. The edges may lie
// outside the wanted parts of the supports.
void VekConnectComputer::LeaveToSeparateEdges(const VekCurve& edge) {
  std::vector<VekMathSetOfPointsND> onSupports;
  const Edges edges = FindEdges(onSupports, true);
  if (edges.size() < 2) return;
  const double same = kSameEnd * tolerance_.Resolution();
  const VekCrvLimits limits = edge.GetLimits();
  VekMathVector middle;
  VekBlendSide(&edge).EvalCurve(std::midpoint(limits.GetLowParam(), limits.GetHighParam()), &middle, 0);
  const size_t named = VekNearestEdge(edges).Find(middle, 0);
  if (edges[named].Measure(middle) > same) return;
  const auto join = [&](const Line& a, const Line& b) {
    for (const VekMathVector& end : {a.front(), a.back()})
      if (std::min((end - b.front()).Norm(), (end - b.back()).Norm()) <= same) return true;
    return false;
  };
  std::vector<bool> areOwn(edges.size());
  areOwn[named] = true;
  for (bool isNew = true; std::exchange(isNew, false);)
    for (size_t i = 0; i < edges.size(); ++i)
      for (size_t k = 0; k < edges.size() && areOwn[i]; ++k)
        if (!areOwn[k] && join(edges[i].GetPlaces(), edges[k].GetPlaces())) areOwn[k] = isNew = true;
  if (std::find(areOwn.begin(), areOwn.end(), false) == areOwn.end()) return;
  const auto compare = [&](const double* x) {
    double least[2] = {DBL_MAX, DBL_MAX};  // to the others, and to its own
    for (size_t k = 0; k < edges.size(); ++k)
      least[areOwn[k]] = std::min(least[areOwn[k]], edges[k].Measure(EvalMiddle(x)));
    return least[0] - least[1];
  };
  // Without a blend beside the edge, that of another one counts.
  const bool isAnyBeside = std::any_of(tracks_.begin(), tracks_.end(), [&](const VekBlendTrack& track) {
    for (int k = 0; k < track.points->GetNumberOfPoints(); ++k)
      if (compare((*track.points)[k]) > 0) return true;
    return false;
  });
  if (isAnyBeside) KeepWhere(compare);
}

// Where the blend ends, and does not continue behind a seam.
Line VekConnectComputer::FindBlendEnds() const {
  Line ends;
  double x[kVekUnknowns];
  for (const VekBlendTrack& track : tracks_)
    for (const bool atEnd : {false, true})
      if (track.startDiagnostic != VekMathStopByStartingPoint && !CrossSeam(track, atEnd, x))
        ends.push_back(EvalMiddle(track.GetEnd(atEnd)));
  return ends;
}

// The place of the blend that is nearest to another place: a new point of its track.
const double* VekConnectComputer::AddNearest(const VekMathVector& place) {
  double least = std::numeric_limits<double>::infinity(), x[kVekUnknowns], tangent[kVekUnknowns];
  VekMathSetOfPointsNDWithVectors* track = nullptr;
  int behind = 1;
  for (const VekBlendTrack& some : tracks_)
    for (int k = 1; k < some.points->GetNumberOfPoints(); ++k) {
      const VekMathVector start = EvalMiddle((*some.points)[k - 1]), end = EvalMiddle((*some.points)[k]);
      if (const double distance = VekDistanceToChord(place - start, end - start); distance < least)
        least = distance, track = some.points.get(), behind = k;
    }
  // The blend leaves its chords by more than a short edge is long.
  const VekTrackCutter cutter = GetCutter();
  const auto measure = [&](double part) {  // negative
    return cutter.EvalBetween((*track)[behind - 1], (*track)[behind], part, x, tangent)
               ? -(EvalMiddle(x) - place).Norm()
               : -std::numeric_limits<double>::infinity();
  };
  if (std::isinf(measure(VekFindPeak(measure, 0, 1)))) return (*track)[behind];
  for (const int k : {behind - 1, behind})  // it may have been added before
    if (MeasureMove((*track)[k], x) <= tolerance_.Resolution()) return (*track)[k];
  track->InsertPointWithVector(x, tangent, behind);
  return (*track)[behind];
}

// Which edges the blend runs along: those beside some place of it, and all that continue where these end, unless the
// blend ends there, too, or several edges meet.
std::vector<bool> VekConnectComputer::FindAlong(const Edges& edges, const std::vector<size_t>& owners) {
  const double resolution = tolerance_.Resolution();
  std::vector<bool> areAlong(edges.size());
  for (const size_t owner : owners) areAlong[owner] = true;
  for (size_t i = 0; i < edges.size(); ++i) {
    if (areAlong[i]) continue;
    const VekMathVector nearest = EvalMiddle(AddNearest(FindMiddle(edges[i].GetPlaces())));
    const double own = edges[i].Measure(nearest);
    areAlong[i] = std::all_of(edges.begin(), edges.end(), [&](const VekEdgeArcs& edge) {
      return &edge == &edges[i] || own < edge.Measure(nearest) - resolution;
    });
  }
  const Line blendEnds = FindBlendEnds();
  const auto findNext = [&](const VekMathVector& end) {
    std::vector<size_t> found;
    for (const VekMathVector& place : blendEnds)
      if ((place - end).Norm() <= kSameEnd * resolution) return found;
    for (size_t k = 0; k < edges.size(); ++k)
      for (const VekMathVector& other : {edges[k].GetPlaces().front(), edges[k].GetPlaces().back()})
        if ((other - end).Norm() <= kSameEnd * resolution) found.push_back(k);
    return found;
  };
  for (size_t changes = 1; changes > 0;) {
    changes = 0;
    for (const VekEdgeArcs& edge : edges)
      for (const VekMathVector& end : {edge.GetPlaces().front(), edge.GetPlaces().back()})
        if (const std::vector<size_t> next = findNext(end); next.size() == 2 && areAlong[next[0]] != areAlong[next[1]])
          areAlong[next[0]] = areAlong[next[1]] = true, ++changes;
  }
  return areAlong;
}

VekMathVector VekConnectComputer::EvalMiddle(const double* x) const {
  return (sides_.EvalPoint(0, x) + sides_.EvalPoint(1, x)) * 0.5;
}

// The section that halves the way of the contacts' middle.
void VekConnectComputer::FindMiddleOf(const VekBlendTrack& track, double* x) const {
  const VekMathSetOfPointsND& points = *track.points;
  std::vector<double> ways(1);
  for (int k = 1; k < points.GetNumberOfPoints(); ++k)
    ways.push_back(ways.back() + (EvalMiddle(points[k]) - EvalMiddle(points[k - 1])).Norm());
  const auto [k, part] = VekFindOnWay(ways, 0.5);
  const double *const from = points[int(k) - 1], *const to = points[int(k)];
  double tangent[kVekUnknowns];
  // At a corner, be it one of rounding only, no section may be found: then a known one takes its place.
  if (!EvalBetween(from, to, part, x, tangent)) std::copy_n(part < 0.5 ? from : to, dimension_, x);
}

VekMathVector VekConnectComputer::FindMiddleOf(const VekBlendTrack& track) const {
  double x[kVekUnknowns];
  FindMiddleOf(track, x);
  return EvalMiddle(x);
}

// To which edge each track belongs: that beside its middle. An edge that has none gets a track of one that has several:
// the one that lies least nearer to that, or else the nearest. Empty when there are too few, or rings.
std::vector<size_t> VekConnectComputer::FindOwners(const Edges& edges) {
  const VekNearestEdge nearestEdge(edges);
  const VekMathVector kAnyWay(0.48, -0.36, 0.8);  // decides between two that are equally near
  constexpr double kSameWay = 30;                 // as exactly as middles are known, in resolutions
  const double resolution = tolerance_.Resolution();
  std::vector<VekMathVector> middles;
  std::vector<size_t> owners;
  for (const VekBlendTrack& track : tracks_) {
    if (MeasureMove(track.GetEnd(false), track.GetEnd(true)) <= resolution) return {};  // a ring has no middle
    middles.push_back(FindMiddleOf(track));
    owners.push_back(nearestEdge.Find(middles.back(), resolution));
  }
  const std::vector<bool> areAlong = FindAlong(edges, owners);
  // Seams cut a blend at other places than its edges. What stands alone between gaps is not given away as a whole.
  std::vector<bool> areCut;
  double behind[kVekUnknowns];
  for (const VekBlendTrack& track : tracks_)
    areCut.push_back(CrossSeam(track, false, behind) || CrossSeam(track, true, behind));
  const auto count = [&owners](size_t edge) { return std::count(owners.begin(), owners.end(), edge); };
  for (size_t i = 0; i < edges.size(); ++i) {
    if (count(i) > 0 || !areAlong[i]) continue;
    double least = std::numeric_limits<double>::infinity(), leastWay = least;
    size_t nearest = owners.size();
    const auto getWay = [&](size_t k) { return edges[i].Measure(middles[k]) - edges[owners[k]].Measure(middles[k]); };
    for (size_t k = 0; k < owners.size(); ++k)
      if (areCut[k] && count(owners[k]) > 1) leastWay = std::min(leastWay, getWay(k));
    for (size_t k = 0; k < owners.size(); ++k) {
      const double distance = edges[i].Measure(middles[k]);
      if (!areCut[k] || count(owners[k]) < 2 || getWay(k) > leastWay + kSameWay * resolution ||
          distance > least + resolution)
        continue;
      if (distance < least - resolution || middles[k] * kAnyWay < middles[nearest] * kAnyWay) nearest = k;
      least = std::min(least, distance);
    }
    if (nearest == owners.size()) return {};
    owners[nearest] = i;
  }
  return owners;
}

// Returns what is positive beside the named edge, and negative beside the others.
std::function<double(const double*)> VekConnectComputer::MeasureShares(const Neighbours& all) const {
  const Edges& edges = all.edges;
  const size_t edge = all.named;
  constexpr double kBesideJoint = 2;  // times as far from the common end as from the edges
  constexpr double kTouching = 0.01;  // sine
  // Beside a common end the distances hardly differ: unless the supports touch there, the plane between both edges
  // parts them.
  struct Joint {
    VekMathVector end, ahead;
  };
  const auto findWay = [&](size_t k, bool atEnd, VekMathVector& way) {
    const double* const on = all.onSupports[k][atEnd ? all.onSupports[k].GetNumberOfPoints() - 1 : 0];
    way = sides_[0].EvalNormal(on) ^ sides_[1].EvalNormal(on + 2);
    if (way.Norm() <= kTouching) return false;
    const Line& line = edges[k].GetPlaces();
    const VekMathVector chord = atEnd ? line.end()[-2] - line.back() : line[1] - line[0];
    way = way * ((way * chord < 0 ? -1 : 1) / way.Norm());
    return true;
  };
  std::vector<std::vector<Joint>> joints(edges.size());
  for (size_t k = 0; k < edges.size(); ++k)
    for (const bool atOwnEnd : {false, true})
      for (const bool atEnd : {false, true}) {
        const Line &mine = edges[edge].GetPlaces(), &line = edges[k].GetPlaces();
        const VekMathVector &end = atOwnEnd ? mine.back() : mine.front(), &other = atEnd ? line.back() : line.front();
        VekMathVector own, next;
        if (k != edge && (other - end).Norm() <= kSameEnd * tolerance_.Resolution() && findWay(edge, atOwnEnd, own) &&
            findWay(k, atEnd, next) && (own - next).Norm() > kTouching)
          joints[k].push_back({end, own - next});
      }
  // Only the nearest two edges count: a third one may lie ahead of one of them, and behind the other.
  return [this, &edges, edge, joints = std::move(joints)](const double* x) {
    const VekMathVector place = EvalMiddle(x);
    size_t nearest = 0, next = 0;
    double least = std::numeric_limits<double>::infinity(), second = least, own = least;
    for (size_t k = 0; k < edges.size(); ++k) {
      const double square = edges[k].MeasureSquare(place, tolerance_.Resolution());
      if (k == edge) own = square;
      if (square < least)
        next = std::exchange(nearest, k), second = std::exchange(least, square);
      else if (square < second)
        next = k, second = square;
    }
    if (edge != nearest && edge != next) return -std::sqrt(own - least);
    const Joint* beside = nullptr;
    double closest = kBesideJoint * kBesideJoint * least;
    for (const Joint& joint : joints[edge == nearest ? next : nearest])
      if (const double square = (place - joint.end).SquareNorm(); square <= closest) closest = square, beside = &joint;
    if (const double ahead = beside ? (place - beside->end) * beside->ahead : 0; ahead != 0) return ahead;
    // One of them gets what is equally near. Of the squares, since these are smooth where one edge goes on in the next.
    return (edge == nearest ? 1 : -1) * std::max(DBL_MIN, std::sqrt(second - least));
  };
}

static void JoinNext(std::vector<VekBlendTrack>& pieces, size_t i) {
  VekBlendTrack &piece = pieces[i], &next = pieces[i + 1];
  const int before = piece.points->GetNumberOfPoints() - 1;
  if (next.init >= 0) piece.init = before + next.init;
  for (const int k : next.pointsToKeep) piece.pointsToKeep.push_back(before + k);
  piece.points->AddSet(*next.points, 1);
  piece.endDiagnostic = next.endDiagnostic, piece.endCode = next.endCode;
  pieces.erase(pieces.begin() + static_cast<std::ptrdiff_t>(i) + 1);
}

// Leaves the parts of all tracks that are nearer to the named edge than to the others.
void VekConnectComputer::CutBesideEdge(const Neighbours& all) {
  const std::function<double(const double*)> measure = MeasureShares(all);
  AddNearest(FindMiddle(all.edges[all.named].GetPlaces()));  // a short edge may lie between two points
  std::vector<VekBlendTrack> kept;
  for (VekBlendTrack& track : tracks_) {
    const bool isClosed = track.startDiagnostic == VekMathStopByStartingPoint;
    std::vector<VekBlendTrack> pieces = GetCutter().CutWhere(measure, std::move(track));
    const auto isWanted = [&](const VekBlendTrack& piece) {
      const VekMathSetOfPointsND& points = *piece.points;
      const int middle = points.GetNumberOfPoints() / 2;
      double x[kVekUnknowns];
      for (int c = 0; c < dimension_; ++c) x[c] = std::midpoint(points[middle - 1][c], points[middle][c]);
      return measure(x) > 0;
    };
    // A ring has no end where its march began.
    if (isClosed && pieces.size() > 2) {
      pieces.back().points->AddSet(*pieces.front().points, 1);
      pieces.back().endDiagnostic = pieces.front().endDiagnostic, pieces.back().endCode = pieces.front().endCode;
      pieces.erase(pieces.begin());
    }
    // Edges that end at a seam part the blend there as exactly as they are known. A hair that is left of the track
    // beside the seam goes with the rest.
    const auto isHair = [&](const VekBlendTrack& piece) {
      const double most = kSameEnd * tolerance_.Resolution();
      return MeasureLength(*piece.points, most) <= most;
    };
    if (pieces.size() > 1 && isHair(pieces.front())) JoinNext(pieces, 0);
    if (pieces.size() > 1 && isHair(pieces.back())) JoinNext(pieces, pieces.size() - 2);
    for (VekBlendTrack& piece : pieces)
      if (isWanted(piece) && CheckLength(*piece.points)) {
        piece.rest = FindRest(*piece.points);
        kept.push_back(std::move(piece));
      }
  }
  tracks_ = std::move(kept);
}
