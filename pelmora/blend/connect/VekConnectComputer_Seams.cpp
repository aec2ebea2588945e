// Where blends go on over the seams of closed supports.

#include <algorithm>
#include <limits>
#include <memory>

#include "VekConnectComputer.h"
#include "VekConnectEquation.h"
#include "VekConnectSupport.h"
#include "VekEdgeCurve.h"
#include "VekMathChord.h"
#include "VekMathMarchingDiagnostic.h"
#include "VekMathSetOfPointsNDTwoTangents.h"
#include "VekSurParam.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

constexpr int kRoom = VekMathImplicitSystem::kMaxUnknowns;
constexpr double kSameEnd = 10;  // resolutions

using Line = std::vector<VekMathVector>;  // points along a curve

static double MeasureTo(const Line& line, const VekMathVector& place) {
  double least = std::numeric_limits<double>::infinity();
  for (size_t k = 1; k < line.size(); ++k)
    least = std::min(least, VekDistanceToChord(place - line[k - 1], line[k] - line[k - 1]));
  return least;
}

static VekMathVector FindMiddle(const Line& line) {
  double length = 0, way = 0;
  for (size_t k = 1; k < line.size(); ++k) length += (line[k] - line[k - 1]).Norm();
  for (size_t k = 1; k < line.size(); ++k) {
    const double step = (line[k] - line[k - 1]).Norm();
    if (way + step >= 0.5 * length) return line[k - 1] + (line[k] - line[k - 1]) * ((0.5 * length - way) / step);
    way += step;
  }
  return line.back();
}

// Finds the place at which the blend continues where a support, or a spine, closes. Returns false when the blend ends
// there.
bool VekConnectComputer::CrossSeam(const VekBlendTrack& track, bool atEnd, double* y) const {
  const VekMathSetOfPointsND& points = *track.points;
  if ((atEnd ? track.endDiagnostic : track.startDiagnostic) != VekMathStopByDomain) return false;
  const double* const x = points[atEnd ? points.GetNumberOfPoints() - 1 : 0];
  std::copy_n(x, dimension_, y);
  bool isCrossing = false;
  for (int i = 0; i < sides_.GetNumber(); ++i)
    for (int k = 0; k < sides_[i].GetNumberOfParams(); ++k) {
      const int param = sides_.GetParam(i) + k;
      const VekMathInterval range = domain_.GetInterval(param);
      const bool isLow = x[param] - range.GetMin() <= tolerance_.Epsg();
      if (!isLow && range.GetMax() - x[param] > tolerance_.Epsg()) continue;
      double other[kRoom];
      std::copy_n(x, dimension_, other);
      other[param] = isLow ? range.GetMax() : range.GetMin();
      if ((sides_.EvalPoint(i, x) - sides_.EvalPoint(i, other)).Norm() > tolerance_.Resolution()) continue;
      y[param] = other[param], isCrossing = true;
    }
  return isCrossing && IsSolution(y);
}

void VekConnectComputer::CrossSeams(const VekBlendTrack& track, VekMathSetOfPointsND& starts) const {
  double x[kRoom];
  for (const bool atEnd : {false, true})
    if (CrossSeam(track, atEnd, x)) starts.AddPoint(x);
}

// Where an edge meets others the blend may run into a point, and marches go on behind it: that is the blend of another
// edge. Keeps the tracks that are connected with the start.
void VekConnectComputer::EndWithoutWidth(const VekMathSetOfPointsND& starts) {
  if (!commonEdge_ || inputInits_ || commonEdge_->IsClosed() || tracks_.size() < 2 || !layout_.HasSurface()) return;
  const auto getEnd = [](const VekBlendTrack& track, bool atEnd) {
    return (*track.points)[atEnd ? track.points->GetNumberOfPoints() - 1 : 0];
  };
  const auto hangTogether = [&](const VekBlendTrack& a, const VekBlendTrack& b) {
    for (const bool atEnd : {false, true})
      for (const bool atOtherEnd : {false, true}) {
        const Contacts contacts = GetContacts(getEnd(a, atEnd));
        if (contacts[0].DistanceTo(contacts[1]) > tolerance_.Resolution() &&
            system_->EqualPoints(getEnd(a, atEnd), getEnd(b, atOtherEnd)))
          return true;
      }
    return false;
  };
  std::vector<bool> areUnwanted;
  for (const VekBlendTrack& track : tracks_)
    areUnwanted.push_back(!track.points->IsContaining(starts[0], tolerance_.Epsg()));
  if (std::find(areUnwanted.begin(), areUnwanted.end(), false) == areUnwanted.end()) return;
  for (bool isNew = true; isNew;) {
    isNew = false;
    for (size_t i = 0; i < tracks_.size(); ++i)
      for (size_t k = 0; k < tracks_.size(); ++k)
        if (!areUnwanted[i] && areUnwanted[k] && hangTogether(tracks_[i], tracks_[k]))
          areUnwanted[k] = false, isNew = true;
  }
  RemoveTracks(areUnwanted);
}

// False when there is nothing new.
bool VekConnectComputer::MarchOverSeam(size_t track, bool atEnd) {
  double x[kRoom];
  if (!CrossSeam(tracks_[track], atEnd, x) ||
      std::any_of(tracks_.begin(), tracks_.end(),
                  [&](const VekBlendTrack& some) { return system_->IsContaining(domain_, *some.points, x); }))
    return false;
  VekMathSetOfPointsND start(dimension_);
  start.AddPoint(x);
  const size_t known = tracks_.size();
  March(start);
  return tracks_.size() > known;
}

// Beside a closed edge all of the blend is wanted, also the part between the seams of both supports.
void VekConnectComputer::MarchOverSeams() {
  if (!commonEdge_ || inputInits_) return;
  const size_t known = tracks_.size();
  if (!commonEdge_->IsClosed() && known != 1) return;
  for (size_t i = 0; i < tracks_.size(); ++i)
    for (const bool atEnd : {false, true}) MarchOverSeam(i, atEnd);
  if (!commonEdge_->IsClosed() && tracks_.size() > known && !IsEdgeSpine()) KeepBesideEdge();
}

// Returns whether the spine is the edge. Then the blend ends with the edge, and all of it is wanted.
bool VekConnectComputer::IsEdgeSpine() const {
  const int side = GetNumberOfSupports();
  if (sides_.GetNumber() == side) return false;
  const VekBlendSide edge(commonEdge_);
  const VekCrvLimits limits = commonEdge_->GetLimits();
  const VekMathInterval onSpine = domain_.GetInterval(sides_.GetParam(side));
  const auto locate = [](const VekBlendSide& curve, double at) {
    VekMathVector place;
    curve.EvalCurve(at, &place, 0);
    return place;
  };
  const VekMathVector ends[2] = {locate(edge, limits.GetLowParam()), locate(edge, limits.GetHighParam())},
                      start = locate(sides_[side], onSpine.GetMin()), end = locate(sides_[side], onSpine.GetMax());
  const auto areEnds = [&](const VekMathVector& a, const VekMathVector& b) {
    return std::max((a - ends[0]).Norm(), (b - ends[1]).Norm()) <= kSameEnd * tolerance_.Resolution();
  };
  return areEnds(start, end) || areEnds(end, start);
}

// Keeps only the lines that are connected with `one`, whose index may change.
static void KeepRing(std::vector<Line>& lines, size_t& one, double near) {
  const auto areNext = [near](const Line& a, const Line& b) {
    return std::min({(a.front() - b.front()).Norm(), (a.front() - b.back()).Norm(), (a.back() - b.front()).Norm(),
                     (a.back() - b.back()).Norm()}) <= near;
  };
  std::vector<size_t> ring = {one};
  for (size_t i = 0; i < ring.size(); ++i)
    for (size_t k = 0; k < lines.size(); ++k)
      if (std::find(ring.begin(), ring.end(), k) == ring.end() && areNext(lines[ring[i]], lines[k])) ring.push_back(k);
  std::sort(ring.begin(), ring.end());
  std::vector<Line> kept;
  for (const size_t k : ring) kept.push_back(std::move(lines[k]));
  one = static_cast<size_t>(std::find(ring.begin(), ring.end(), one) - ring.begin());
  lines = std::move(kept);
}

static size_t FindNearest(const std::vector<Line>& lines, const VekMathVector& place) {
  size_t nearest = 0;
  for (size_t k = 1; k < lines.size(); ++k)
    if (MeasureTo(lines[k], place) < MeasureTo(lines[nearest], place)) nearest = k;
  return nearest;
}

// The curves in which both supports meet.
std::vector<Line> VekConnectComputer::FindEdges() const {
  const std::unique_ptr<VekIntersectionSurSur> meeting(
      VekCreateIntersection(factory_, configuration_, supports_[0].surface, supports_[1].surface, VekSkillUnrun));
  VekSurLimits limits[2] = {supports_[0].GetSurLimits(), supports_[1].GetSurLimits()};
  meeting->SetLimits(&limits[0], &limits[1]);
  meeting->Run();
  std::vector<Line> edges;
  for (meeting->BeginningCurve(); meeting->NextCurve();) {
    VekMathSetOfPointsNDTwoTangents track(4);
    meeting->GetDefinitionPoints(track);
    Line line;
    for (int k = 0; k < track.GetNumberOfPoints(); ++k) line.push_back(sides_.EvalPoint(0, track[k]));
    if (line.size() > 1) edges.push_back(std::move(line));
  }
  return edges;
}

// Seams cut a ring in which the supports meet into several edges, and its blend into about as many pieces, but at other
// places. To each edge belong the pieces whose middle lies beside it; one that has none gets the nearest piece of an
// edge that has several. So all edges together get the whole ring once. The first track is the one at the given place.
void VekConnectComputer::KeepBesideEdge() {
  constexpr double kNear = 5;  // reaches
  std::vector<Line> edges = FindEdges();
  std::vector<size_t> owners(tracks_.size(), 0);
  size_t named = 0;
  if (!edges.empty()) {
    VekMathVector place;
    VekBlendSide(commonEdge_).EvalCurve(onCommonEdge_.GetParam(), &place, 0);
    named = FindNearest(edges, place);
    KeepRing(edges, named, kSameEnd * tolerance_.Resolution());
  }
  std::vector<VekMathVector> middles;
  for (const VekBlendTrack& track : tracks_) {
    Line line;
    for (int k = 0; k < track.points->GetNumberOfPoints(); ++k)
      line.push_back((sides_.EvalPoint(0, (*track.points)[k]) + sides_.EvalPoint(1, (*track.points)[k])) * 0.5);
    middles.push_back(FindMiddle(line));
    owners[middles.size() - 1] = FindNearest(edges, middles.back());
  }
  const auto count = [&owners](size_t edge) { return std::count(owners.begin(), owners.end(), edge); };
  for (size_t i = 0; i < edges.size(); ++i) {
    if (count(i) > 0) continue;
    double least = kNear * GetReach();
    size_t nearest = owners.size();
    for (size_t k = 0; k < owners.size(); ++k)
      if (const double distance = MeasureTo(edges[i], middles[k]); distance < least && count(owners[k]) > 1)
        least = distance, nearest = k;
    if (nearest < owners.size()) owners[nearest] = i;
  }
  const bool hasNone = edges.empty() || count(named) == 0;
  std::vector<bool> areUnwanted;
  for (size_t k = 0; k < owners.size(); ++k) areUnwanted.push_back(hasNone ? k > 0 : owners[k] != named);
  RemoveTracks(areUnwanted);
}
