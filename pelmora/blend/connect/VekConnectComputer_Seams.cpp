// Where blends go on over the seams of closed supports.

#include <algorithm>
#include <cmath>
#include <utility>

#include "VekConnectComputer.h"
#include "VekConnectEquation.h"
#include "VekEdgeCurve.h"
#include "VekMathMarchingDiagnostic.h"
#include "VekTolerance.h"
#include "VekTrackComparison.h"

void VekConnectComputer::GetSeamPlaces(int param, double& low, double& high) const {
  low = domain_.GetMin(param), high = domain_.GetMax(param);
  if (ownDomain_) low = std::max(low, ownDomain_->GetMin(param)), high = std::min(high, ownDomain_->GetMax(param));
}

double VekConnectComputer::GetRoomAtSeam(double speed) const {
  return std::max(tolerance_.Epsg(), tolerance_.Resolution() / speed);
}

// Moves a parameter from one end of its support, or spine, to the other one, where this ends in its own beginning.
bool VekConnectComputer::MoveOverSeam(int side, int param, double* x) const {
  double low, high;
  GetSeamPlaces(param, low, high);
  const bool isLow = x[param] - low <= tolerance_.Epsg();
  if (!isLow && high - x[param] > tolerance_.Epsg()) return false;
  const VekMathVector place = sides_.EvalPoint(side, x);
  const double from = std::exchange(x[param], isLow ? high : low);
  if ((sides_.EvalPoint(side, x) - place).Norm() <= tolerance_.Resolution()) return true;
  x[param] = from;
  return false;
}

// Replaces starts on seams by their twins on the other sides. A contact that only touches a seam has no way on from one
// of them. Returns false, and changes nothing, when there are no seams.
bool VekConnectComputer::MoveOverSeams(VekMathSetOfPointsND& starts) const {
  double x[kVekUnknowns];
  const int given = starts.GetNumberOfPoints();
  for (int side = 0; side < sides_.GetNumber(); ++side)
    for (int k = 0; k < sides_[side].GetNumberOfParams(); ++k)
      for (int n = 0, count = starts.GetNumberOfPoints(); n < count; ++n) {
        starts.GetPoint(n, x);
        if (MoveOverSeam(side, sides_.GetParam(side) + k, x)) starts.AddPoint(x);
      }
  if (starts.GetNumberOfPoints() == given) return false;
  for (int n = given; n-- > 0;) starts.RemovePoint(n);
  return true;
}

// Where a contact stays within the resolution of the seam of its support, all of the track has other parameters, too:
// one of them is moved. Nothing elsewhere. The middle of the track tells, as its ends may be poles.
std::optional<VekConnectComputer::WayOverSeam> VekConnectComputer::FindWayOverSeam(
    const VekMathSetOfPointsND& track) const {
  double x[kVekUnknowns], speeds[kVekUnknowns], tangent[kVekUnknowns];
  const int middle = track.GetNumberOfPoints() / 2;
  if (middle == 0 || !EvalBetween(track[middle - 1], track[middle], 0.5, x, tangent)) return std::nullopt;
  sides_.FindSpeeds(x, dimension_, speeds);
  for (int i = 0; i < GetNumberOfSupports(); ++i)
    for (int k = 0; k < sides_[i].GetNumberOfParams() && sides_[i].GetSurface(); ++k) {
      const int param = sides_.GetParam(i) + k;
      const double value = track[0][param], inside = std::exchange(x[param], value),
                   room = GetRoomAtSeam(speeds[param]);
      int point = 0;
      while (point < track.GetNumberOfPoints() && std::fabs(track[point][param] - value) <= room) ++point;
      if (point == track.GetNumberOfPoints() && MoveOverSeam(i, param, x)) return WayOverSeam{param, x[param] - value};
      x[param] = inside;
    }
  return std::nullopt;
}

// The twin also has the places halfway between the points: a short way over the seam may have no points but its ends,
// and these are on the tracks beside it.
bool VekConnectComputer::FindTwin(const VekMathSetOfPointsND& track, VekMathSetOfPointsND& twin) const {
  const std::optional<WayOverSeam> over = FindWayOverSeam(track);
  if (!over) return false;
  double x[kVekUnknowns], tangent[kVekUnknowns];
  for (int n = 0; n < track.GetNumberOfPoints(); ++n) {
    if (n > 0 && EvalBetween(track[n - 1], track[n], 0.5, x, tangent)) twin.AddPoint(x);
    twin.AddPoint(track[n]);
  }
  over->Move(twin, 1);
  return true;
}

// Rounding lets a contact along a seam sway from side to side. Marches on both sides overlap then: the track ends where
// one on the other side begins. Returns false where a track runs along none.
bool VekConnectComputer::CutAlongSeam(size_t track) {
  VekMathSetOfPointsNDWithVectors& points = *tracks_[track].points;
  const std::optional<WayOverSeam> over = FindWayOverSeam(points);
  if (!over) return false;
  const VekTrackComparison comparison(*this, *system_, tolerance_);
  for (const int sense : {1, -1}) {
    over->Move(points, sense);
    for (size_t i = 0; i < tracks_.size(); ++i)
      if (i != track) comparison.CutWhereKnown(domain_, tracks_[track], tracks_[i], !creases_.empty(), true);
  }
  const VekMathInterval range = domain_.GetInterval(over->param);  // the other track may end a hair beyond the seam
  for (const int end : {0, points.GetNumberOfPoints() - 1})
    points.SetCoordAtPoint(end, over->param, std::clamp(points[end][over->param], range.GetMin(), range.GetMax()));
  return true;
}

// Finds the place at which the blend continues behind the seams that it has reached. Returns false when it ends there.
bool VekConnectComputer::CrossSeam(const VekBlendTrack& track, bool atEnd, double* y) const {
  if ((atEnd ? track.endDiagnostic : track.startDiagnostic) != VekMathStopByDomain) return false;
  std::copy_n(track.GetEnd(atEnd), dimension_, y);
  bool isCrossing = false;
  int onSpine = -1;
  for (int i = 0; i < sides_.GetNumber(); ++i)
    for (int k = 0; k < sides_[i].GetNumberOfParams(); ++k) {
      const int param = sides_.GetParam(i) + k;
      if (!MoveOverSeam(i, param, y)) continue;
      isCrossing = true;
      if (i >= GetNumberOfSupports()) onSpine = param;
    }
  if (!isCrossing || IsSolution(y)) return isCrossing;
  // A closed spine may have a slight corner where it begins: the section behind that is another one.
  VekMathSetOfPointsND behind(dimension_);
  if (onSpine < 0 || !AddAlongSpine(y, onSpine, y[onSpine], behind)) return false;
  behind.GetPoint(0, y);
  return true;
}

void VekConnectComputer::CrossSeams(const VekBlendTrack& track, VekMathSetOfPointsND& starts) const {
  double x[kVekUnknowns];
  for (const bool atEnd : {false, true})
    if (CrossSeam(track, atEnd, x)) starts.AddPoint(x);
}

// Where an edge meets others the blend may run into a point, and marches go on behind it: that is the blend of another
// edge. Keeps the tracks that are connected with a start.
void VekConnectComputer::EndWithoutWidth(const VekMathSetOfPointsND& starts) {
  if (!commonEdge_ || inputInits_ || commonEdge_->IsClosed() || tracks_.size() < 2 || !layout_.HasSurface()) return;
  const auto holdsStart = [&](const VekBlendTrack& track) {
    for (int k = 0; k < starts.GetNumberOfPoints(); ++k)
      if (track.points->IsContaining(starts[k], tolerance_.Epsg())) return true;
    return false;
  };
  std::vector<bool> areUnwanted;
  for (const VekBlendTrack& track : tracks_) areUnwanted.push_back(!holdsStart(track));
  if (std::find(areUnwanted.begin(), areUnwanted.end(), false) == areUnwanted.end()) return;
  const auto hasWidth = [this](const double* end) {
    const Contacts contacts = GetContacts(end);
    return contacts[0].DistanceTo(contacts[1]) > tolerance_.Resolution();
  };
  // Behind a corner of its spine a blend goes on at another place.
  std::vector<VekMathSetOfPointsND> behindCorners(tracks_.size(), VekMathSetOfPointsND(dimension_));
  for (size_t i = 0; i < tracks_.size(); ++i)
    for (const bool atEnd : {false, true})
      if (const double* const end = tracks_[i].GetEnd(atEnd); hasWidth(end) && IsAtCorner(end, GetCreaseRoom()))
        AddBehindCorner(tracks_[i], atEnd, behindCorners[i]);
  const auto goesOnIn = [&](size_t i, const VekBlendTrack& other) {
    for (const bool atEnd : {false, true})
      for (const bool atOtherEnd : {false, true})
        if (const double* const end = tracks_[i].GetEnd(atEnd);
            system_->EqualPoints(end, other.GetEnd(atOtherEnd)) && hasWidth(end))
          return true;
    return IsAnyOn(behindCorners[i], other);
  };
  for (bool isNew = true; isNew;) {
    isNew = false;
    for (size_t i = 0; i < tracks_.size(); ++i)
      for (size_t k = 0; k < tracks_.size(); ++k)
        if (!areUnwanted[i] && areUnwanted[k] && goesOnIn(i, tracks_[k])) areUnwanted[k] = false, isNew = true;
  }
  RemoveTracks(areUnwanted);
}

void VekConnectComputer::MarchOverSeam(size_t track, bool atEnd) {
  double x[kVekUnknowns];
  if (!CrossSeam(tracks_[track], atEnd, x) ||
      std::any_of(tracks_.begin(), tracks_.end(),
                  [&](const VekBlendTrack& some) { return system_->IsContaining(domain_, *some.points, x); }))
    return;
  VekMathSetOfPointsND start(dimension_);
  start.AddPoint(x);
  March(start);
}

// Whether a track ends where two branches of the blend cross.
bool VekConnectComputer::IsCrossing(const VekBlendTrack& track, bool atEnd) const {
  const Contacts contacts = GetContacts(track.GetEnd(atEnd));
  return (atEnd ? track.endDiagnostic : track.startDiagnostic) == VekMathStopBySingularPoint &&
         contacts[0].DistanceTo(contacts[1]) > tolerance_.Resolution() &&
         !IsAtCorner(track.GetEnd(atEnd), GetCreaseRoom());
}

void VekConnectComputer::MarchFrom(const double* x, VekMathSetOfPointsND& starts) {
  starts.AddPoint(x);
  VekMathSetOfPointsND start(dimension_);
  start.AddPoint(x);
  const size_t known = tracks_.size();
  if (FindTrackThrough(x)) return;
  March(start);
  for (size_t i = known; i < tracks_.size(); ++i)
    for (const bool atEnd : {false, true}) MarchOverSeam(i, atEnd);
  RemoveRepeats(known);
}

// Whether a track goes on at both ends in others, or in itself.
bool VekConnectComputer::RunsRound(const VekBlendTrack& track) const {
  VekMathSetOfPointsND next(dimension_);
  if (track.startDiagnostic == VekMathStopByStartingPoint) return true;
  CrossSeams(track, next);
  for (int k = 0; k < next.GetNumberOfPoints(); ++k)
    if (std::none_of(tracks_.begin(), tracks_.end(), [&](const VekBlendTrack& other) {
          return system_->IsContaining(domain_, *other.points, next[k]);
        }))
      return false;
  return next.GetNumberOfPoints() == 2;
}

bool VekConnectComputer::RunsRound() const {
  return std::all_of(tracks_.begin(), tracks_.end(), [this](const VekBlendTrack& track) { return RunsRound(track); });
}

void VekConnectComputer::SpreadOverSeams(std::vector<bool>& some, int unknown) const {
  double x[kVekUnknowns];
  const auto findWay = [unknown](const VekBlendTrack& track, double from) {
    const double ways[] = {track.GetEnd(false)[unknown] - from, track.GetEnd(true)[unknown] - from};
    return ways[std::fabs(ways[1]) > std::fabs(ways[0])];
  };
  const auto goesOn = [&](const VekBlendTrack& track, bool atEnd, const VekBlendTrack& next) {
    return CrossSeam(track, atEnd, x) && system_->IsContaining(domain_, *next.points, x) &&
           (unknown < 0 || findWay(track, track.GetEnd(atEnd)[unknown]) * findWay(next, x[unknown]) < 0);
  };
  for (bool isNew = true; std::exchange(isNew, false);)
    for (size_t i = 0; i < tracks_.size(); ++i)
      for (const bool atEnd : {false, true})
        for (size_t k = 0; k < tracks_.size() && some[i]; ++k)
          if (!some[k] && goesOn(tracks_[i], atEnd, tracks_[k])) some[k] = isNew = true;
}

// Where two branches of a blend cross, a march ends or goes straight on. The blend of an edge stays beside edges: there
// it turns into the next branch that begins at one.
void VekConnectComputer::TurnAtCrossings(const VekMathSetOfPointsND& starts) {
  if (std::none_of(tracks_.begin(), tracks_.end(),
                   [this](const VekBlendTrack& track) { return IsCrossing(track, false) || IsCrossing(track, true); }))
    return;
  VekMathSetOfPointsND beside(starts);
  MarchAlongEdges(beside);
  const auto meet = [&](const VekBlendTrack& a, const VekBlendTrack& b) {
    for (const bool atEnd : {false, true})
      for (const bool atOtherEnd : {false, true})
        if (IsCrossing(a, atEnd) && IsCrossing(b, atOtherEnd) &&
            system_->EqualPoints(a.GetEnd(atEnd), b.GetEnd(atOtherEnd)))
          return true;
    return false;
  };
  std::vector<bool> areWanted, areBeside;
  for (const VekBlendTrack& track : tracks_)
    areWanted.push_back(IsAnyOn(starts, track)), areBeside.push_back(IsAnyOn(beside, track));
  // All that hangs together over seams counts as one branch.
  SpreadOverSeams(areWanted), SpreadOverSeams(areBeside);
  for (bool isNew = true; std::exchange(isNew, false); SpreadOverSeams(areWanted))
    for (size_t i = 0; i < tracks_.size(); ++i)
      for (size_t k = 0; k < tracks_.size(); ++k)
        if (areWanted[i] && !areWanted[k] && areBeside[k] && meet(tracks_[i], tracks_[k])) areWanted[k] = isNew = true;
  areWanted.flip();
  RemoveTracks(areWanted);
}

// Tracks are compared by the points between their ends. One that gets to its end in a single long step gets a point
// halfway.
void VekConnectComputer::AddInnerPoint(VekMathSetOfPointsNDWithVectors& track) const {
  constexpr double kLongStep = 0.75;  // of the way
  double way = 0, longest = 0, x[kVekUnknowns], tangent[kVekUnknowns];
  int behind = 1;
  for (int k = 1; k < track.GetNumberOfPoints(); ++k) {
    double square = 0;
    for (int c = 0; c < dimension_; ++c) square += std::pow(track[k][c] - track[k - 1][c], 2);
    way += std::sqrt(square);
    if (std::sqrt(square) > longest) longest = std::sqrt(square), behind = k;
  }
  if (longest < kLongStep * way || !EvalBetween(track[behind - 1], track[behind], 0.5, x, tangent)) return;
  track.InsertPointWithVector(x, tangent, behind);
}

// All of the blend is wanted, also what lies between the seams of both supports, unless other edges get a part.
void VekConnectComputer::MarchOverSeams(const VekMathSetOfPointsND& starts) {
  if (!commonEdge_ || inputInits_ || tracks_.empty()) return;
  const size_t known = tracks_.size();
  for (size_t i = 0; i < tracks_.size(); ++i)
    for (const bool atEnd : {false, true}) MarchOverSeam(i, atEnd);
  if (tracks_.size() > 1) {
    for (VekBlendTrack& track : tracks_) AddInnerPoint(*track.points);
    RemoveRepeats(1);
  }
  double x[kVekUnknowns];
  const bool hasEnds = tracks_[0].startDiagnostic != VekMathStopByStartingPoint && !CrossSeam(tracks_[0], false, x) &&
                       !CrossSeam(tracks_[0], true, x);
  VekMathSetOfPointsND beside(starts);
  const bool isEdgeSpine = IsEdgeSpine();
  if (!commonEdge_->IsClosed())
    MarchBehindGaps(beside);
  else if (!RunsRound() || (!isEdgeSpine && LeavesEdge(*commonEdge_)) || LeavesPlacesOut())
    MarchAlongEdge(beside);
  TurnAtCrossings(beside);
  // Where a contact rests, marches may have turned back early, at different places for each edge.
  LetContactsRest();
  for (VekBlendTrack& track : tracks_) track.equation = nullptr;
  if (isEdgeSpine) return;
  const bool goesRoundEnds = !commonEdge_->IsClosed() && RunsRound();
  if (DoesEdgeGoOn(!hasEnds) ? !KeepFromTouch() : goesRoundEnds || LeavesEdge(*commonEdge_))
    KeepBesideEdge(known == 1 && tracks_.size() > 1);
}
