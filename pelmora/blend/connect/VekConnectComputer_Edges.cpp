// The edge that a caller names: whether its blend may run on beside others, and where marches along it begin.

#include <algorithm>
#include <array>
#include <limits>
#include <memory>
#include <numeric>
#include <utility>

#include "VekConnectComputer.h"
#include "VekConnectEquation.h"
#include "VekConnectSupport.h"
#include "VekEdgeArcs.h"
#include "VekEdgeCurve.h"
#include "VekEdgeStart.h"
#include "VekFindOnWay.h"
#include "VekFindPeak.h"
#include "VekMathChord.h"
#include "VekMathMarchingDiagnostic.h"
#include "VekMathSetOfPointsNDTwoTangents.h"
#include "VekPCurve.h"
#include "VekSpreadOverArcs.h"
#include "VekStartTest.h"
#include "VekSurParam.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

constexpr int kPlaces = 8;  // along an edge, where one is not enough

using Line = std::vector<VekMathVector>;  // points along a curve

// Where the tangent planes of both contacts meet, as near to these as possible, seen from the first one. False when
// they are parallel.
static bool MeetTangentPlanes(const VekBlendContact* contacts, VekMathVector& place) {
  const VekMathVector &a = contacts[0].N, &b = contacts[1].N, apart = contacts[1].P - contacts[0].P;
  const double cosine = a * b, square = 1 - cosine * cosine;
  if (!(square > 0)) return false;
  const VekMathVector middle = apart * 0.5;
  const double p = -(middle * a), q = (apart - middle) * b;
  place = middle + (a * (p - cosine * q) + b * (q - cosine * p)) / square;
  return true;
}

// Moves a place, given on two surfaces that meet near it, onto both of them.
static void MoveOntoBoth(const VekBlendSides& sides, double* on) {
  constexpr int kSteps = 4;
  for (int step = 0; step < kSteps; ++step) {
    VekBlendContact contacts[2];
    for (int i = 0; i < 2; ++i) sides[i].Eval(on + 2 * i, false, contacts[i]);
    VekMathVector place;
    if (!MeetTangentPlanes(contacts, place)) return;
    for (int i = 0; i < 2; ++i) {
      double move[2];
      if (!contacts[i].FindMove(place - (contacts[i].P - contacts[0].P), move)) return;
      on[2 * i] += move[0], on[2 * i + 1] += move[1];
    }
  }
}

static VekMathVector EvalPlace(const VekBlendSide& curve, double at) {
  VekMathVector place;
  curve.EvalCurve(at, &place, 0);
  return place;
}

static std::array<VekMathVector, 2> FindEndPlaces(const VekCurve& curve) {
  const VekBlendSide side(&curve);
  const VekCrvLimits limits = curve.GetLimits();
  return {EvalPlace(side, limits.GetLowParam()), EvalPlace(side, limits.GetHighParam())};
}

static double MeasureTo(const Line& line, const VekMathVector& place) {
  double least = std::numeric_limits<double>::infinity();
  for (size_t k = 1; k < line.size(); ++k)
    least = std::min(least, VekDistanceToChord(place - line[k - 1], line[k] - line[k - 1]));
  return least;
}

// Whether the border of a support on which the parameter lies is a single point.
bool VekConnectComputer::IsAtPole(int param, const double* x) const {
  const int side = param / 2, other = 2 * side + (param + 1) % 2;
  double opposite[4];
  std::copy_n(x, 4, opposite);
  opposite[other] +=
      (x[other] > domain_.GetInterval(other).Middle() ? -0.5 : 0.5) * domain_.GetInterval(other).Length();
  return (sides_.EvalPoint(side, opposite) - sides_.EvalPoint(side, x)).Norm() <= tolerance_.Resolution();
}

// False when the place does not lie on both supports.
bool VekConnectComputer::FindOnBoth(const VekMathVector& place, double* on) const {
  for (int i = 0; i < 2; ++i) {
    VekSurParam at;
    if (!supports_[i].surface->InvertPoint(VekMathPoint() + place, at)) return false;
    at.GetParams(on[2 * i], on[2 * i + 1]);
  }
  return true;
}

// Whether another edge may begin where an edge ends: on a seam, or, when so asked, where the supports touch. `places`:
// both ends and a place between them, on both supports.
bool VekConnectComputer::DoesEdgeGoOn(const EdgePlaces& places, bool isClosed, bool whereTouching) const {
  const auto isAtLimit = [this](const double* x, int k) {
    return std::min(x[k] - domain_.GetMin(k), domain_.GetMax(k) - x[k]) <= tolerance_.Epsg();
  };
  for (const size_t end : {0, 1}) {
    VekMathVector normals[2];
    double x[4];
    bool isOnSeam = false, isOnBorder = false;
    std::copy_n(places[end].begin(), 4, x);
    for (int i = 0; i < 2; ++i) normals[i] = sides_[i].EvalNormal(x + 2 * i);
    for (int k = 0; k < 4 && !isClosed; ++k)
      if (MoveOverSeam(k / 2, k, x))
        isOnSeam = true;
      else if (isAtLimit(x, k) && !isAtLimit(places[2].data(), k))  // one that runs along a border does not end there
        (IsAtPole(k, x) ? isOnSeam : isOnBorder) = true;
    if ((isOnSeam && !isOnBorder) ||
        (whereTouching && (normals[0] ^ normals[1]).Norm() <= tolerance_.AngularTolerance()))
      return true;
  }
  return false;
}

bool VekConnectComputer::DoesEdgeGoOn(bool whereTouching) const {
  const VekCrvLimits limits = commonEdge_->GetLimits();
  const double low = limits.GetLowParam(), high = limits.GetHighParam();
  EdgePlaces places;
  for (size_t k = 0; k < 3; ++k)
    if (const double at = k == 0   ? low
                          : k == 1 ? high
                                   : std::midpoint(low, high);
        !FindOnBoth(EvalPlace(VekBlendSide(commonEdge_), at), places[k].data()))
      return false;
  return DoesEdgeGoOn(places, commonEdge_->IsClosed(), whereTouching);
}

bool VekConnectComputer::DoesEdgeGoOn(const VekMathSetOfPointsND& onSupports) const {
  const int last = onSupports.GetNumberOfPoints() - 1;
  EdgePlaces places;
  for (size_t k = 0; k < 3; ++k) std::copy_n(onSupports[k == 0 ? 0 : k == 1 ? last : last / 2], 4, places[k].data());
  return DoesEdgeGoOn(places, IsClosed(onSupports), false);
}

static Line TakeChords(const VekCurve& curve) {
  constexpr int kChords = 32;
  const VekBlendSide side(&curve);
  const VekCrvLimits limits = curve.GetLimits();
  Line line;
  for (int k = 0; k <= kChords; ++k)
    line.push_back(EvalPlace(side, std::lerp(limits.GetLowParam(), limits.GetHighParam(), double(k) / kChords)));
  return line;
}

// Whether the blend gets away from the edge, and may run on beside another one. Beside an edge the tangent planes of
// its contacts meet.
bool VekConnectComputer::LeavesEdge(const VekCurve& common) const {
  const Line line = TakeChords(common);
  return std::any_of(tracks_.begin(), tracks_.end(),
                     [&](const VekBlendTrack& track) { return LeavesLine(line, track); });
}

// Whether places of the common edge are much farther from the blend than that ever is from the edge: the ball rolls
// round in a narrow place, and perhaps another one round the rest.
bool VekConnectComputer::LeavesPlacesOut() const {
  constexpr double kMuch = 2;
  const Line edge = TakeChords(*commonEdge_);
  std::vector<Line> blend(tracks_.size());
  double farthest = 0;
  for (size_t i = 0; i < tracks_.size(); ++i)
    for (int k = 0; k < tracks_[i].points->GetNumberOfPoints(); ++k) {
      blend[i].push_back(EvalMiddle((*tracks_[i].points)[k]));
      farthest = std::max(farthest, MeasureTo(edge, blend[i].back()));
    }
  return std::any_of(edge.begin(), edge.end(), [&](const VekMathVector& place) {
    return std::all_of(blend.begin(), blend.end(),
                       [&](const Line& line) { return MeasureTo(line, place) > kMuch * farthest; });
  });
}

// Whether a place is nearest to an end of an open line, and clearly lies behind it.
static bool IsBehindEnd(const Line& line, const VekMathVector& place, double distance) {
  constexpr double kClearly = 0.1;  // of the distance
  for (const bool atEnd : {false, true}) {
    const VekMathVector &end = atEnd ? line.back() : line.front(), way = end - (atEnd ? line.end()[-2] : line[1]);
    if ((place - end) * way > kClearly * distance * way.Norm() && (place - end).Norm() <= distance) return true;
  }
  return false;
}

// Another edge may be as near where this one ends, or where the tangent planes do not meet at the distance of the edge.
bool VekConnectComputer::LeavesLine(const std::vector<VekMathVector>& line, const VekBlendTrack& track) const {
  constexpr double kOther = 2;  // times as far, or as near, as the edge should be
  const bool isOpen = (line.front() - line.back()).Norm() > kSameEnd * tolerance_.Resolution();
  for (int k = 0; k < track.points->GetNumberOfPoints(); ++k) {
    const double* const x = (*track.points)[k];
    VekBlendContact contacts[2];
    for (int i = 0; i < 2; ++i) sides_[i].Eval(x + 2 * i, false, contacts[i]);
    const VekMathVector middle = (contacts[1].P - contacts[0].P) * 0.5, place = contacts[0].P + middle;
    VekMathVector meeting;
    if (!MeetTangentPlanes(contacts, meeting)) continue;
    const double distance = MeasureTo(line, place), expected = std::max((meeting - middle).Norm(), middle.Norm());
    if (distance > kOther * expected || expected > kOther * distance || (isOpen && IsBehindEnd(line, place, distance)))
      return true;
  }
  return false;
}

// Returns whether the spine is the edge. Then the blend ends with the edge, and all of it is wanted.
bool VekConnectComputer::IsEdgeSpine() const {
  const int side = GetNumberOfSupports();
  if (sides_.GetNumber() == side) return false;
  const VekMathInterval onSpine = domain_.GetInterval(sides_.GetParam(side));
  const std::array<VekMathVector, 2> ends = FindEndPlaces(*commonEdge_);
  const VekMathVector start = EvalPlace(sides_[side], onSpine.GetMin()),
                      end = EvalPlace(sides_[side], onSpine.GetMax());
  const auto areEnds = [&](const VekMathVector& a, const VekMathVector& b) {
    return std::max((a - ends[0]).Norm(), (b - ends[1]).Norm()) <= kSameEnd * tolerance_.Resolution();
  };
  return areEnds(start, end) || areEnds(end, start);
}

// Where the supports touch at an end of the edge, and its blend runs into that point, the piece from there belongs to
// the edge, and at most one other piece, behind a seam, to the next edge. Returns false when only a comparison with the
// other edges can tell.
bool VekConnectComputer::KeepFromTouch() {
  if (tracks_.size() > 2) return false;
  const std::array<VekMathVector, 2> ends = FindEndPlaces(*commonEdge_);
  const auto countTouches = [&](const VekBlendTrack& track) {
    const VekMathVector first = EvalMiddle(track.GetEnd(false)), last = EvalMiddle(track.GetEnd(true));
    int count = 0;
    for (const VekMathVector& end : ends)
      count += std::min((first - end).Norm(), (last - end).Norm()) <= kSameEnd * tolerance_.Resolution();
    return count;
  };
  if (tracks_.size() == 1) return countTouches(tracks_[0]) == 2;
  const int touches[2] = {countTouches(tracks_[0]), countTouches(tracks_[1])};
  if (touches[0] + touches[1] != 1 || FindBlendEnds().size() != 2) return false;
  if (!DoesEdgeGoOn(false)) return !LeavesEdge(*commonEdge_);
  RemoveTracks({touches[0] == 0, touches[1] == 0});
  return true;
}

// The curves in which both supports meet, and their points in the parameters of both. A surface that is blended with
// itself, along its seam, has none. `onWhole`: on all of the supports, not only on the wanted parts.
VekConnectComputer::Edges VekConnectComputer::FindEdges(std::vector<VekMathSetOfPointsND>& onSupports,
                                                        bool onWhole) const {
  if (supports_[0].surface == supports_[1].surface) return {};
  const std::unique_ptr<VekIntersectionSurSur> meeting(
      VekCreateIntersection(factory_, configuration_, supports_[0].surface, supports_[1].surface, VekSkillUnrun));
  VekSurLimits limits[2] = {supports_[0].GetSurLimits(), supports_[1].GetSurLimits()};
  if (!onWhole) meeting->SetLimits(&limits[0], &limits[1]);
  meeting->Run();
  Edges edges;
  for (meeting->BeginningCurve(); meeting->NextCurve();) {
    VekMathSetOfPointsNDTwoTangents track(4);
    meeting->GetDefinitionPoints(track);
    if (track.GetNumberOfPoints() < 2) continue;
    edges.emplace_back(sides_, track), onSupports.push_back(track);
  }
  return edges;
}

size_t VekConnectComputer::CountEdges() const {
  std::vector<VekMathSetOfPointsND> onSupports;
  return FindEdges(onSupports).size();
}

// At its ends another edge may be as near: a place a little inside counts.
size_t VekConnectComputer::FindNamed(const Edges& edges) const {
  constexpr double kInside = 0.01;  // of the edge
  const double low = commonEdge_->GetLimits().GetLowParam(), high = commonEdge_->GetLimits().GetHighParam(),
               named =
                   std::clamp(onCommonEdge_.GetParam(), std::lerp(low, high, kInside), std::lerp(high, low, kInside));
  return VekNearestEdge(edges).Find(EvalPlace(VekBlendSide(commonEdge_), named), 0);
}

// Whether the common edge runs along several of the edges, as a caller's own one may.
bool VekConnectComputer::EndsBesideOther(const Edges& edges, size_t named) const {
  const double slack = kSameEnd * tolerance_.Resolution();
  const std::array<VekMathVector, 2> ends = FindEndPlaces(*commonEdge_);
  const VekNearestEdge nearest(edges);
  return std::any_of(ends.begin(), ends.end(), [&](const VekMathVector& end) {
    return edges[nearest.Find(end, 0)].Measure(end) + slack < edges[named].Measure(end);
  });
}

// The place of both supports that leaves a part of the edge behind it, as its edge curve counts: by the length of the
// way in the parameters of both.
static void FindPlaceOnBoth(const VekBlendSides& sides, const VekMathSetOfPointsND& edge, double part, double* on) {
  const int last = edge.GetNumberOfPoints() - 1;
  const auto dot = [&](int i, int k) {  // of the chords that end there
    double sum = 0;
    for (int c = 0; c < 4; ++c) sum += (edge[i][c] - edge[i - 1][c]) * (edge[k][c] - edge[k - 1][c]);
    return sum;
  };
  const auto measureTurn = [&](int k) { return 1 - dot(k, k + 1) / std::sqrt(dot(k, k) * dot(k + 1, k + 1)); };
  std::vector<double> ways(1);
  for (int k = 1; k <= last; ++k) {
    const double turn = last == 1 ? 0 : 0.5 * (measureTurn(std::max(k - 1, 1)) + measureTurn(std::min(k, last - 1)));
    ways.push_back(ways.back() + std::sqrt(dot(k, k)) * (1 + turn / 12));  // the arc of a circle
  }
  const auto [k, between] = VekFindOnWay(ways, part);
  for (int c = 0; c < 4; ++c) on[c] = std::lerp(edge[int(k) - 1][c], edge[int(k)][c], between);
  MoveOntoBoth(sides, on);
}

// The place of both supports on an edge that is nearest to another place. `onSupports`: the points of the edge.
static void FindNearestOnBoth(const VekBlendSides& sides, const VekMathSetOfPointsND& onSupports,
                              const VekEdgeArcs& edge, const VekMathVector& place, double* on) {
  const size_t k = edge.FindNearestChord(place);
  const VekMathVector &start = edge.GetPlaces()[k], &end = edge.GetPlaces()[k + 1];
  const double part = VekNearestShare(place - start, end - start);
  for (int c = 0; c < 4; ++c) on[c] = std::lerp(onSupports[int(k)][c], onSupports[int(k) + 1][c], part);
  MoveOntoBoth(sides, on);
}

// The start in the section through a place of both supports.
bool VekConnectComputer::FindStartThrough(const VekMathIntervalND& domain, const double* on, double* x) const {
  return GetEdgeStart(domain).GrowFromPlace(on, nullptr, nullptr, x) && GetStartTest().HasDirection(x, true) &&
         VekConnectComputer::IsGoodStart(x);
}

// The start in the section through the place that leaves a part of an edge behind it.
bool VekConnectComputer::FindStartBeside(const VekMathSetOfPointsND& edge, double part, double* x) const {
  double on[4];
  FindPlaceOnBoth(sides_, edge, part, on);
  return FindStartThrough(domain_, on, x);
}

// Where marches from an edge begin: in its middle, or else beside its ends, as a run for that edge does. Behind these,
// of which it returns the number, stand those all round a closed one.
int VekConnectComputer::FindStartsBeside(const VekMathSetOfPointsND& edge, VekMathSetOfPointsND& starts) const {
  double x[kVekUnknowns];
  if (FindStartBeside(edge, 0.5, x))
    starts.AddPoint(x);
  else
    for (const double part : kAsideParts)
      if (FindStartBeside(edge, part, x)) starts.AddPoint(x);
  const int count = starts.GetNumberOfPoints();
  for (int k = 0; k < kPlaces && IsClosed(edge); ++k)
    if (FindStartBeside(edge, (k + 0.5) / kPlaces, x)) starts.AddPoint(x);
  return count;
}

bool VekConnectComputer::IsClosed(const VekMathSetOfPointsND& edge) const {
  return (sides_.EvalPoint(0, edge[0]) - sides_.EvalPoint(0, edge[edge.GetNumberOfPoints() - 1])).Norm() <=
         kSameEnd * tolerance_.Resolution();
}

// Appends the start beside a track at the edge that is nearest to it, if there is one: a run for that edge finds it.
void VekConnectComputer::AddStartOf(const VekBlendTrack& track, const VekEdgeArcs& edge,
                                    const VekMathSetOfPointsND& onSupports, VekMathSetOfPointsND& starts) const {
  double on[4], x[kVekUnknowns];
  FindNearestOnBoth(sides_, onSupports, edge, FindMiddleOf(track), on);
  if (FindStartThrough(domain_, on, x)) starts.AddPoint(x);
}

// Returns what finds the start in the section through a place of the common edge. A caller's own edge may have no
// p-curves on the supports: then each place stands for the nearest one at which these meet.
VekConnectComputer::StartFinder VekConnectComputer::GetStartFinder(const VekMathIntervalND& domain) const {
  if (GetCommonEdgeOn(0) && GetCommonEdgeOn(1))
    return [this, domain](const VekCrvParam& at, double* x) { return FindStartAt(domain, at, x); };
  struct Known {
    std::vector<VekMathSetOfPointsND> onSupports;
    Edges edges;
    VekNearestEdge nearest;
    explicit Known(const VekConnectComputer& computer) : edges(computer.FindEdges(onSupports)), nearest(edges) {}
  };
  return [this, domain, known = std::make_shared<const Known>(*this)](const VekCrvParam& at, double* x) {
    if (known->edges.empty()) return false;
    const VekMathVector place = EvalPlace(VekBlendSide(commonEdge_), at.GetParam());
    const size_t nearest = known->nearest.Find(place, 0);
    double on[4];
    FindNearestOnBoth(sides_, known->onSupports[nearest], known->edges[nearest], place, on);
    return FindStartThrough(domain, on, x);
  };
}

// Where marches along the common edge begin, to find all that begins beside it: each patch of a support may end the
// blend anew, however short it is.
std::vector<VekCrvParam> VekConnectComputer::FindPlacesAlongEdge() const {
  constexpr int kLeast = 16 * kPlaces;
  const VekCrvLimits limits = commonEdge_->GetLimits();
  std::vector<double> places = VekSpreadOverArcs(commonEdge_, limits.GetLowParam(), limits.GetHighParam(), kLeast);
  for (int i = 0; i < 2; ++i) {
    const VekPCurve* const edge = GetCommonEdgeOn(i);
    if (!edge) continue;
    const VekCrvLimits own = edge->GetLimits();
    VekCrvParam there;
    for (const double at : VekSpreadOverArcs(edge, own.GetLowParam(), own.GetHighParam(), 1))
      if (commonEdge_->GetEquivalentParam(edge->CreateParam(at), edge, commonEdge_, there) == 0)
        places.push_back(std::clamp(there.GetParam(), limits.GetLowParam(), limits.GetHighParam()));
  }
  std::sort(places.begin(), places.end());
  std::vector<VekCrvParam> params;
  for (const double place : places)
    if (params.empty() || place > params.back().GetParam() + tolerance_.Epsg())
      params.push_back(commonEdge_->CreateParam(place));
  return params;
}

// A closed edge has no middle: its blend is all that begins beside it, also where a ball is too large to go round.
// Where supports end beside the edge, short pieces may remain, as in the corners of a square, which usually lie at
// eighths of the edge.
void VekConnectComputer::MarchAlongEdge(VekMathSetOfPointsND& starts) {
  const StartFinder findStart = GetStartFinder(domain_);
  const KeptTable table(*this);  // for all marches
  for (const VekCrvParam& place : FindPlacesAlongEdge())
    if (double x[kVekUnknowns]; findStart(place, x)) MarchFrom(x, starts);
}

// Whether each end of the blend, unless it continues behind a seam, stands beside an end of the edge. Or one is a
// point: there the faces go on in each other, and what lies behind is no valley.
bool VekConnectComputer::EndsWithEdge() const {
  constexpr double kNear = 2;  // reaches
  const double same = kSameEnd * tolerance_.Resolution();
  const std::array<VekMathVector, 2> ends = FindEndPlaces(*commonEdge_);
  const auto standsAt = [&](const double* x, const VekMathVector& end) {
    return std::fabs(MeasureFromSection(x, end)) <= same && (EvalMiddle(x) - end).Norm() <= kNear * GetReach();
  };
  bool areBeside = true;
  double behind[kVekUnknowns];
  for (const VekBlendTrack& track : tracks_)
    for (const bool atEnd : {false, true}) {
      const double* const x = track.GetEnd(atEnd);
      if (track.startDiagnostic == VekMathStopByStartingPoint) continue;
      if ((sides_.EvalPoint(0, x) - sides_.EvalPoint(1, x)).Norm() <= same) return true;
      areBeside = areBeside && (standsAt(x, ends[0]) || standsAt(x, ends[1]) || CrossSeam(track, atEnd, behind));
    }
  return areBeside;
}

// The first one of the places along the edge that a track does not pass. It passes the given one near x.
size_t VekConnectComputer::FindPlaceBehind(const VekBlendTrack& track, const double* x, const Line& places,
                                           size_t place) const {
  const VekMathSetOfPointsND& points = *track.points;
  const VekMathVector& here = places[place];
  if (++place == places.size()) return place;
  // Each section knows its place on a spine. The planes of others may run on where a large ball leaves the edge.
  size_t most = places.size();
  if (IsEdgeSpine()) {
    constexpr double kOn = 0.5;  // times a chord: no farther does the edge leave it
    const VekBlendSide& spine = sides_[GetNumberOfSupports()];
    const int unknown = sides_.GetParam(GetNumberOfSupports());
    const auto [low, high] = std::minmax(track.GetEnd(false)[unknown], track.GetEnd(true)[unknown]);
    VekMathVector c[2];
    spine.EvalCurve(x[unknown], c, 1);
    const VekMathVector end = EvalPlace(spine, c[1] * (places[place] - here) < 0 ? low : high);
    double least = std::numeric_limits<double>::infinity();
    most = place;
    for (size_t i = place; i < places.size(); ++i) {
      const VekMathVector chord = places[i] - places[i - 1];
      const double distance = VekDistanceToChord(end - places[i - 1], chord);
      if (distance >= least && least <= kOn * (places[most] - places[most - 1]).Norm()) break;
      if (distance < least) least = distance, most = i;
    }
  }
  const double sense =
      std::copysign(1, MeasureFromSection(x, places[place]) - MeasureFromSection(x, here));  // of the planes
  const auto isSection = [&](int k) { return k >= 0 && k < points.GetNumberOfPoints(); };
  const auto isAhead = [&](int k) { return isSection(k) && sense * MeasureFromSection(points[k], here) < 0; };
  int k;
  points.DistanceMin(x, k);
  const int step = isAhead(k + 1) ? 1 : -1;
  if (!isAhead(k + step)) return place;
  // Beside a kink a blend may grow away from the place, onto a track that only begins ahead of it.
  int behind = k;
  while (isAhead(behind)) behind -= step;
  if (!isSection(behind)) return place;
  for (k += step; isSection(k); k += step) {
    // Up to the plane of the section, or to where the edge turns away from it.
    double last = -std::numeric_limits<double>::infinity();
    for (; place < places.size(); ++place) {
      const double ahead = sense * MeasureFromSection(points[k], places[place]);
      if (ahead >= 0 || ahead < last) break;
      last = ahead;
    }
  }
  return std::min(place, most);
}

// A blend that has left the supports is found soon when there is room: else its search goes on to the very border. And
// where there is none with room, there is none without.
VekMathIntervalND VekConnectComputer::GetDomainOverGaps() const {
  constexpr double kBeyond = 2;  // reaches
  VekMathIntervalND wider = GetWiderDomain(kBeyond * GetReach());
  for (int c = 0; c < 4; ++c) {
    double x[4];
    for (int k = 0; k < 4; ++k) x[k] = k == c ? domain_.GetMin(k) : domain_.GetInterval(k).Middle();
    if (MoveOverSeam(c / 2, c, x)) wider.SetInterval(c, domain_.GetInterval(c));
  }
  return wider;
}

// The blend of an open edge may leave the supports and come back: marches from all places that no track has passed. A
// place other than the middle of the edge names the part there, and so does a point in which it shall end.
void VekConnectComputer::MarchBehindGaps(VekMathSetOfPointsND& starts) {
  VekCrvParam middle;
  middle.SetParam(0.5, commonEdge_->GetLimits());
  if (pointingPoint_ || onCommonEdge_.GetParam() != middle.GetParam() || EndsWithEdge()) return;
  const StartFinder findStart = GetStartFinder(domain_), findBeyond = GetStartFinder(GetDomainOverGaps());
  const KeptTable table(*this);  // for all marches
  const VekBlendSide edge(commonEdge_);
  const std::vector<VekCrvParam> params = FindPlacesAlongEdge();
  Line places;
  for (const VekCrvParam& param : params) places.push_back(EvalPlace(edge, param.GetParam()));
  double lengths[kVekUnknowns];
  FindLengths(lengths);
  // How far inside the supports the blend would be at a place; negative in a gap.
  constexpr double kPlenty = std::numeric_limits<double>::max();
  const auto measureRoom = [&](const VekCrvParam& at, double* x) {
    if (!findBeyond(at, x)) return -kPlenty;
    double room = kPlenty;
    for (int c = 0; c < 4; ++c)
      room = std::min(room, std::min(x[c] - domain_.GetMin(c), domain_.GetMax(c) - x[c]) * lengths[c]);
    return room;
  };
  std::vector<double> rooms(params.size(), kPlenty);  // where a track passes
  for (size_t k = 0; k < params.size();) {
    double x[kVekUnknowns];
    const double room = measureRoom(params[k], x);
    const VekBlendTrack* track = nullptr;
    if (room > -kPlenty && domain_.ContainsPoint(x, tolerance_.Epsg()) && findStart(params[k], x)) {
      MarchFrom(x, starts);
      track = FindTrackThrough(x);
    }
    if (!track) rooms[k] = room;
    size_t next = track ? FindPlaceBehind(*track, x, places, k) : k + 1;
    // The planes may run on along the edge where a large ball has left it: places there have sections of their own,
    // perhaps behind a gap.
    const auto isOnOther = [&](size_t place) { return findStart(params[place], x) && FindTrackThrough(x) != track; };
    while (next > k + 1 && isOnOther(next - 1)) next = std::midpoint(k + 1, next);
    k = next;
  }
  // Between two places the blend may just reach the supports: where it comes nearer to them than at the places beside,
  // by as much as is missing.
  for (size_t k = 1; k + 1 < rooms.size(); ++k) {
    const auto [less, more] = std::minmax(rooms[k - 1], rooms[k + 1]);
    if (rooms[k] >= 0 || rooms[k] <= more || 2 * rooms[k] <= less) continue;
    constexpr int kSteps = 20;
    double x[kVekUnknowns];
    const VekCrvParam peak =
        commonEdge_->CreateParam(VekFindPeak([&](double at) { return measureRoom(commonEdge_->CreateParam(at), x); },
                                             params[k - 1].GetParam(), params[k + 1].GetParam(), kSteps));
    if (findStart(peak, x)) MarchFrom(x, starts);
  }
}

// Does the same along all edges in which the supports meet.
void VekConnectComputer::MarchAlongEdges(VekMathSetOfPointsND& starts) {
  std::vector<VekMathSetOfPointsND> edges;
  FindEdges(edges);
  for (const VekMathSetOfPointsND& edge : edges)
    for (int k = 0; k < kPlaces; ++k)
      if (double x[kVekUnknowns]; FindStartBeside(edge, (k + 0.5) / kPlaces, x)) MarchFrom(x, starts);
}

// Where a contact runs along a seam, a march may have found it on either side.
bool VekConnectComputer::IsAnyOn(const VekMathSetOfPointsND& starts, const VekBlendTrack& track) const {
  const auto areAnyOn = [&](const VekMathSetOfPointsND& some) {
    for (int k = 0; k < some.GetNumberOfPoints(); ++k)
      if (system_->IsContaining(domain_, *track.points, some[k])) return true;
    return false;
  };
  if (areAnyOn(starts)) return true;
  VekMathSetOfPointsND twins(starts);
  return MoveOverSeams(twins) && areAnyOn(twins);
}

// The last track on which a start lies, or null.
const VekBlendTrack* VekConnectComputer::FindTrackThrough(const double* x) const {
  VekMathSetOfPointsND places(dimension_);
  places.AddPoint(x);
  if (MoveOverSeams(places)) places.AddPoint(x);
  const KeptTable table(*this);
  const VekBlendTrack* found = nullptr;
  for (int k = 0; k < places.GetNumberOfPoints(); ++k)
    table->VisitHolding(places[k], [&](size_t i) {
      if (&tracks_[i] > found && system_->IsContaining(domain_, *tracks_[i].points, places[k])) found = &tracks_[i];
    });
  return found;
}

// --- Starts beside it

VekEdgeStart VekConnectComputer::GetEdgeStart(const VekMathIntervalND& domain, double size) const {
  return {{size * GetReach(), [this, size](double part) { return CreateEquation(size * part); },
           [this](double* x) { CompleteFrom(4, x); }},
          sides_,
          domain,
          tolerance_};
}

// The start in the section through a place of the common edge.
bool VekConnectComputer::FindStartAt(const VekMathIntervalND& domain, const VekCrvParam& named, double* x) const {
  const VekPCurve* edge[2];
  VekCrvParam place[2];
  for (int i = 0; i < 2; ++i) {
    edge[i] = GetCommonEdgeOn(i);
    if (!edge[i] || commonEdge_->GetEquivalentParam(named, commonEdge_, edge[i], place[i]) != 0) return false;
  }
  return GetEdgeStart(domain).GrowFromEdge(edge, place, nullptr, x) && GetStartTest().HasDirection(x, true) &&
         VekConnectComputer::IsGoodStart(x);
}

const VekPCurve* VekConnectComputer::GetCommonEdgeOn(int support) const {
  const bool isSeam = support == 1 && supports_[0].surface == supports_[1].surface;
  return commonEdge_->GetCurveOn(supports_[support].surface, isSeam ? 2 : 1);
}

// The supports end where an edge does. The section through its very end may lie a hair outside them, and the blend
// begins there all the same.
static void AddInsideEnds(const VekCurve& edge, double resolution, std::vector<VekCrvParam>& places) {
  constexpr double kInside = 10;  // resolutions
  const VekCrvLimits limits = edge.GetLimits();
  const double low = limits.GetLowParam(), high = limits.GetHighParam();
  for (size_t i = 0, count = places.size(); i < count; ++i) {
    const double place = places[i].GetParam();
    VekMathVector there[2];
    VekBlendSide(&edge).EvalCurve(place, there, 1);
    const double hair = kInside * resolution / there[1].Norm();
    if (!(2 * hair < high - low)) continue;
    if (const double inside = std::clamp(place, low + hair, high - hair); inside != place)
      places.push_back(edge.CreateParam(inside));
  }
}

bool VekConnectComputer::ComputeInitOnCommonEdge(const VekMathIntervalND& domain, const VekCrvParam& named,
                                                 VekMathSetOfPointsND& starts) {
  const VekPCurve* const edge[2] = {GetCommonEdgeOn(0), GetCommonEdgeOn(1)};
  const StartFinder findStart = GetStartFinder(domain);
  const auto add = [&](const VekCrvParam& place) {
    double x[kVekUnknowns];
    if (!findStart(place, x)) return false;
    KeepStart(kByContinuation, x);
    starts.AddPoint(x);
    return true;
  };
  std::vector<VekCrvParam> places(1, named);
  if (edge[0] && edge[1]) places = VekEdgeStart::FindSharpPlaces(*commonEdge_, named, edge, configuration_, tolerance_);
  AddInsideEnds(*commonEdge_, tolerance_.Resolution(), places);
  if (std::any_of(places.begin(), places.end(), add)) return true;
  // Where the edge bends sharply there may be room on both sides only.
  for (const double part : kAsideParts) {
    VekCrvParam aside;
    aside.SetParam(part, commonEdge_->GetLimits());
    add(aside);
  }
  return starts.GetNumberOfPoints() > 0;
}

bool VekConnectComputer::ComputeBlockedInitOnCommonEdge(VekMathSetOfPointsND& starts) {
  std::vector<VekCrvParam> places(1, onCommonEdge_);
  for (const double part : kAsideParts) places.emplace_back().SetParam(part, commonEdge_->GetLimits());
  double x[kVekUnknowns];
  if (!FindBlockedStart(places, x)) return false;
  KeepStart(kByContinuation, x);
  starts.AddPoint(x);
  return true;
}

bool VekConnectComputer::GrowBesideEdge(const VekCrvParam& place, double size, double* x) const {
  double on[4];
  return FindOnBoth(commonEdge_->EvalPoint(place) - VekMathPoint(), on) &&
         GetEdgeStart(domain_, size).GrowFromPlace(on, nullptr, nullptr, x);
}

bool VekConnectComputer::FindStartBesideEdge(const VekPCurve* const* edge, const VekCrvParam* place,
                                             const double* directions, double* x) {
  SetupRun();
  return GetEdgeStart(domain_).GrowFromEdge(edge, place, directions, x);
}
