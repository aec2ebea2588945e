// Which part of a blend belongs to the edge that a caller names, where both supports meet in several.

#include <algorithm>
#include <array>
#include <cfloat>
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
#include "VekTrackCutter.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

constexpr int kRoom = VekMathImplicitSystem::kMaxUnknowns;
constexpr double kSameEnd = 10;  // resolutions
constexpr int kPlaces = 8;       // along an edge, where one is not enough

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

// Whether another edge may begin where this one ends: on a seam, or, when so asked, where the supports touch.
bool VekConnectComputer::DoesEdgeGoOn(bool whereTouching) const {
  const auto isAtLimit = [this](const double* x, int k) {
    return std::min(x[k] - domain_.GetMin(k), domain_.GetMax(k) - x[k]) <= tolerance_.Epsg();
  };
  const VekCrvLimits limits = commonEdge_->GetLimits();
  double middle[4];
  if (!FindOnBoth(EvalPlace(VekBlendSide(commonEdge_), std::midpoint(limits.GetLowParam(), limits.GetHighParam())),
                  middle))
    return false;
  for (const VekMathVector& place : FindEndPlaces(*commonEdge_)) {
    VekMathVector normals[2];
    double x[4];
    bool isOnSeam = false, isOnBorder = false;
    if (!FindOnBoth(place, x)) return false;
    for (int i = 0; i < 2; ++i) normals[i] = sides_[i].EvalNormal(x + 2 * i);
    for (int k = 0; k < 4 && !commonEdge_->IsClosed(); ++k)
      if (MoveOverSeam(k / 2, k, x))
        isOnSeam = true;
      else if (isAtLimit(x, k) && !isAtLimit(middle, k))  // an edge that runs along a border does not end there
        isOnBorder = isOnBorder || !IsAtPole(k, x);
    if ((isOnSeam && !isOnBorder) ||
        (whereTouching && (normals[0] ^ normals[1]).Norm() <= tolerance_.AngularTolerance()))
      return true;
  }
  return false;
}

// Whether the blend gets away from the edge, and may run on beside another one. Beside an edge the tangent planes of
// its contacts meet.
bool VekConnectComputer::LeavesEdge(const VekCurve& common) const {
  constexpr int kChords = 32;
  constexpr double kFar = 2;  // times as far as the edge should be
  const VekBlendSide edge(&common);
  const VekCrvLimits limits = common.GetLimits();
  Line line;
  for (int k = 0; k <= kChords; ++k)
    line.push_back(EvalPlace(edge, std::lerp(limits.GetLowParam(), limits.GetHighParam(), double(k) / kChords)));
  const auto isAway = [&](const double* x) {
    VekBlendContact contacts[2];
    for (int i = 0; i < 2; ++i) sides_[i].Eval(x + 2 * i, false, contacts[i]);
    const VekMathVector middle = (contacts[1].P - contacts[0].P) * 0.5;
    VekMathVector meeting;
    return MeetTangentPlanes(contacts, meeting) &&
           MeasureTo(line, contacts[0].P + middle) > kFar * std::max((meeting - middle).Norm(), middle.Norm());
  };
  return std::any_of(tracks_.begin(), tracks_.end(), [&](const VekBlendTrack& track) {
    for (int k = 0; k < track.points->GetNumberOfPoints(); ++k)
      if (isAway((*track.points)[k])) return true;
    return false;
  });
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

// Seams cut a ring in which the supports meet into several edges, and its blend into pieces at other places. Each edge
// gets whole pieces, when there are enough; else what lies beside it. So all edges together get the whole ring once:
// whatever decides here must not depend on the edge at which the march began.
void VekConnectComputer::KeepBesideEdge(bool isLonger) {
  std::vector<VekMathSetOfPointsND> onSupports;
  Edges edges = FindEdges(onSupports);
  if (edges.empty()) return isLonger ? tracks_.resize(1) : void();  // that at the named place
  size_t named = FindNamed(edges);
  if (edges.size() == 1 || EndsBesideOther(edges, named)) return;
  LeaveOutOthers(edges, onSupports, named);
  if (edges.size() == 1) return;
  const std::vector<size_t> owners = FindOwners(edges);
  if (owners.empty()) return CutBesideEdge(edges, onSupports, named);
  std::vector<bool> areUnwanted;
  for (const size_t owner : owners) areUnwanted.push_back(owner != named);
  RemoveTracks(areUnwanted);
}

// Keeps the edges whose marches get to this blend. Where one of them also begins elsewhere, that is marched, too: then
// each of the edges has the same tracks to share.
void VekConnectComputer::LeaveOutOthers(Edges& edges, std::vector<VekMathSetOfPointsND>& onSupports, size_t& named) {
  std::vector<VekMathSetOfPointsND> starts(edges.size(), VekMathSetOfPointsND(dimension_));
  for (size_t k = 0; k < edges.size(); ++k)
    if (k != named) FindStartsBeside(onSupports[k], starts[k]);
  const auto getsHere = [this](const VekMathSetOfPointsND& some) {
    return std::any_of(tracks_.begin(), tracks_.end(),
                       [&](const VekBlendTrack& track) { return IsAnyOn(some, track); });
  };
  // Behind a gap another edge may have a part at which no march from its middle arrives.
  const bool hasGaps = !RunsRound();
  const VekNearestEdge nearestEdge(edges);
  const auto addBeside = [&](const VekBlendTrack& track) {
    const size_t nearest = nearestEdge.Find(FindMiddleOf(track), tolerance_.Resolution());
    if (hasGaps && nearest != named) AddStartOf(track, edges[nearest], onSupports[nearest], starts[nearest]);
  };
  for (size_t known = 0; known < tracks_.size();) {
    for (; known < tracks_.size(); ++known) addBeside(tracks_[known]);
    for (const VekMathSetOfPointsND& some : starts) {
      if (some.GetNumberOfPoints() < 2 || !getsHere(some)) continue;
      for (int k = 0; k < some.GetNumberOfPoints(); ++k) {
        VekMathSetOfPointsND start(dimension_);
        start.AddPoint(some[k]);
        if (!getsHere(start)) March(start);
      }
    }
    for (size_t i = known; i < tracks_.size(); ++i)
      for (const bool atEnd : {false, true}) MarchOverSeam(i, atEnd);
    known = RemoveRepeats(known);
  }
  for (size_t k = edges.size(); k-- > 0;) {
    if (k == named || getsHere(starts[k])) continue;
    edges.erase(edges.begin() + static_cast<int>(k)), onSupports.erase(onSupports.begin() + static_cast<int>(k));
    named -= k < named;
  }
}

// The place of both supports that leaves a part of the edge behind it.
static void FindPlaceOnBoth(const VekBlendSides& sides, const VekMathSetOfPointsND& edge, double part, double* on) {
  std::vector<double> ways(1);
  for (int k = 1; k < edge.GetNumberOfPoints(); ++k) {
    double square = 0;
    for (int c = 0; c < 4; ++c) square += std::pow(edge[k][c] - edge[k - 1][c], 2);
    ways.push_back(ways.back() + std::sqrt(square));
  }
  const double wanted = part * ways.back();
  size_t k = 1;
  while (k + 1 < ways.size() && ways[k] < wanted) ++k;
  const double between = (wanted - ways[k - 1]) / (ways[k] - ways[k - 1]);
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
         IsGoodStart(x);
}

// The start in the section through the place that leaves a part of an edge behind it.
bool VekConnectComputer::FindStartBeside(const VekMathSetOfPointsND& edge, double part, double* x) const {
  double on[4];
  FindPlaceOnBoth(sides_, edge, part, on);
  return FindStartThrough(domain_, on, x);
}

// Where marches from an edge begin: in its middle, or else beside its ends, and all round a closed one. These are the
// places at which a run for that edge begins.
void VekConnectComputer::FindStartsBeside(const VekMathSetOfPointsND& edge, VekMathSetOfPointsND& starts) const {
  double x[kRoom];
  const bool isClosed =
      (sides_.EvalPoint(0, edge[0]) - sides_.EvalPoint(0, edge[edge.GetNumberOfPoints() - 1])).Norm() <=
      tolerance_.Resolution();
  for (int k = 0; k < kPlaces && isClosed; ++k)
    if (FindStartBeside(edge, (k + 0.5) / kPlaces, x)) starts.AddPoint(x);
  if (FindStartBeside(edge, 0.5, x)) return void(starts.AddPoint(x));
  for (const double part : kAsideParts)
    if (FindStartBeside(edge, part, x)) starts.AddPoint(x);
}

// Appends the start beside a track at the edge that is nearest to it, if there is one: a run for that edge finds it.
void VekConnectComputer::AddStartOf(const VekBlendTrack& track, const VekEdgeArcs& edge,
                                    const VekMathSetOfPointsND& onSupports, VekMathSetOfPointsND& starts) const {
  double on[4], x[kRoom];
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
    if (double x[kRoom]; findStart(place, x)) MarchFrom(x, starts);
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
  double behind[kRoom];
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
  double lengths[kRoom];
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
    double x[kRoom];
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
    double x[kRoom];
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
      if (double x[kRoom]; FindStartBeside(edge, (k + 0.5) / kPlaces, x)) MarchFrom(x, starts);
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

// A search of everything also finds the blends of other edges. Removes those, with all that continues them behind
// seams, unless it lies beside the named edge. Of the others each belongs to the nearest edge at which no blend begins.
void VekConnectComputer::LeaveToOtherEdges() {
  if (!commonEdge_ || inputInits_ || tracks_.empty()) return;
  std::vector<VekMathSetOfPointsND> onSupports;
  const Edges edges = FindEdges(onSupports);
  if (edges.size() < 2) return;
  const size_t named = FindNamed(edges);
  VekMathSetOfPointsND starts(dimension_);
  Edges without;
  size_t own = 0;  // among those
  for (size_t k = 0; k < edges.size(); ++k) {
    const int known = starts.GetNumberOfPoints();
    if (k == named)
      own = without.size();
    else
      FindStartsBeside(onSupports[k], starts);
    if (starts.GetNumberOfPoints() == known) without.push_back(edges[k]);
  }
  const VekNearestEdge nearestEdge(edges), nearestWithout(without);
  for (const VekBlendTrack& track : tracks_) {
    const size_t nearest = nearestEdge.Find(FindMiddleOf(track), tolerance_.Resolution());
    if (nearest != named) AddStartOf(track, edges[nearest], onSupports[nearest], starts);
  }
  std::vector<bool> areUnwanted(tracks_.size());
  VekMathSetOfPointsND behind(dimension_);
  const auto isOfOther = [&](const VekBlendTrack& track) {
    return IsAnyOn(starts, track) ||
           (IsAnyOn(behind, track) && nearestEdge.Find(FindMiddleOf(track), tolerance_.Resolution()) != named);
  };
  for (bool isNew = starts.GetNumberOfPoints() > 0; isNew;) {
    isNew = false;
    for (size_t i = 0; i < tracks_.size(); ++i)
      if (!areUnwanted[i] && isOfOther(tracks_[i])) areUnwanted[i] = isNew = true, CrossSeams(tracks_[i], behind);
  }
  for (size_t i = 0; i < tracks_.size(); ++i)
    areUnwanted[i] = areUnwanted[i] || nearestWithout.Find(FindMiddleOf(tracks_[i]), tolerance_.Resolution()) != own;
  // A ball that just fits between the supports may stand beside several edges: each gets its part.
  const bool isShared = std::find(areUnwanted.begin(), areUnwanted.end(), false) == areUnwanted.end();
  if (isShared) {
    starts.Reset();
    FindStartsBeside(onSupports[named], starts);
    for (size_t i = 0; i < tracks_.size(); ++i) areUnwanted[i] = !IsAnyOn(starts, tracks_[i]);
  }
  RemoveTracks(areUnwanted);
  if (isShared && !tracks_.empty()) CutBesideEdge(edges, onSupports, named);
}

// A ball that is too large to go round an edge may roll on to another one, which lies apart from it. The edges may lie
// outside the wanted parts of the supports.
void VekConnectComputer::LeaveToSeparateEdges(const VekCurve& edge) {
  std::vector<VekMathSetOfPointsND> onSupports;
  const Edges edges = FindEdges(onSupports, true);
  if (edges.size() < 2) return;
  const double same = kSameEnd * tolerance_.Resolution();
  const VekCrvLimits limits = edge.GetLimits();
  const VekMathVector middle =
      EvalPlace(VekBlendSide(&edge), std::midpoint(limits.GetLowParam(), limits.GetHighParam()));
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
  double x[kRoom];
  for (const VekBlendTrack& track : tracks_)
    for (const bool atEnd : {false, true})
      if (track.startDiagnostic != VekMathStopByStartingPoint && !CrossSeam(track, atEnd, x))
        ends.push_back(EvalMiddle(track.GetEnd(atEnd)));
  return ends;
}

// The place of the blend that is nearest to another place: a new point of its track.
const double* VekConnectComputer::AddNearest(const VekMathVector& place) {
  constexpr int kSteps = 24;
  double least = std::numeric_limits<double>::infinity(), x[kRoom], tangent[kRoom];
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
  const auto measure = [&](double part) {
    return cutter.EvalBetween((*track)[behind - 1], (*track)[behind], part, x, tangent)
               ? (EvalMiddle(x) - place).Norm()
               : std::numeric_limits<double>::infinity();
  };
  double low = 0, high = 1;
  for (int step = 0; step < kSteps; ++step) {
    const double a = std::lerp(low, high, 1. / 3), b = std::lerp(low, high, 2. / 3);
    if (measure(a) < measure(b))
      high = b;
    else
      low = a;
  }
  if (std::isinf(measure(std::midpoint(low, high))) || track->IsContaining(x, 0)) return (*track)[behind];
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

VekMathVector VekConnectComputer::FindMiddleOf(const VekBlendTrack& track) const {
  Line line;
  for (int k = 0; k < track.points->GetNumberOfPoints(); ++k) line.push_back(EvalMiddle((*track.points)[k]));
  return FindMiddle(line);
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
  double behind[kRoom];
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

static void JoinNext(std::vector<VekBlendTrack>& pieces, size_t i) {
  VekBlendTrack &piece = pieces[i], &next = pieces[i + 1];
  const int before = piece.points->GetNumberOfPoints() - 1;
  if (next.init >= 0) piece.init = before + next.init;
  for (const int k : next.pointsToKeep) piece.pointsToKeep.push_back(before + k);
  piece.points->AddSet(*next.points, 1);
  piece.endDiagnostic = next.endDiagnostic, piece.endCode = next.endCode;
  pieces.erase(pieces.begin() + static_cast<std::ptrdiff_t>(i) + 1);
}

// Leaves the parts of all tracks that are nearer to this edge than to the others.
void VekConnectComputer::CutBesideEdge(const Edges& edges, const std::vector<VekMathSetOfPointsND>& onSupports,
                                       size_t edge) {
  constexpr double kBesideJoint = 2;  // times as far from the common end as from the edges
  constexpr double kTouching = 0.01;  // sine
  // Of the squares, since it is smooth where one edge goes on in the next one.
  const auto measureSquare = [&](size_t k, const VekMathVector& place) {
    return edges[k].MeasureSquare(place, tolerance_.Resolution());
  };
  // Beside a common end the distances hardly differ: unless the supports touch there, the plane between both edges
  // parts them.
  struct Joint {
    VekMathVector end, ahead;
  };
  const auto findWay = [&](size_t k, bool atEnd, VekMathVector& way) {
    const double* const on = onSupports[k][atEnd ? onSupports[k].GetNumberOfPoints() - 1 : 0];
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
  const auto measure = [&](const double* x) {
    const VekMathVector place = EvalMiddle(x);
    size_t other = edge;
    double least = std::numeric_limits<double>::infinity();
    for (size_t k = 0; k < edges.size(); ++k)
      if (const double square = k == edge ? least : measureSquare(k, place); square < least) least = square, other = k;
    const double own = measureSquare(edge, place);
    for (const Joint& joint : joints[other])
      if ((place - joint.end).SquareNorm() <= kBesideJoint * kBesideJoint * std::min(least, own))
        if (const double ahead = (place - joint.end) * joint.ahead; ahead != 0) return ahead;
    const double ahead = least - own;
    if (ahead == 0) return edge < other ? DBL_MIN : -DBL_MIN;  // so that one of them gets it
    return std::copysign(std::sqrt(std::fabs(ahead)), ahead);
  };
  AddNearest(FindMiddle(edges[edge].GetPlaces()));  // a short edge may lie between two points
  std::vector<VekBlendTrack> kept;
  for (VekBlendTrack& track : tracks_) {
    const bool isClosed = track.startDiagnostic == VekMathStopByStartingPoint;
    std::vector<VekBlendTrack> pieces = GetCutter().CutWhere(measure, std::move(track));
    const auto isWanted = [&](const VekBlendTrack& piece) {
      const VekMathSetOfPointsND& points = *piece.points;
      const int middle = points.GetNumberOfPoints() / 2;
      double x[kRoom];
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
