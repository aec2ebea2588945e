// What a run makes of the marched tracks: their sense and their ends.

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <numeric>

#include "VekConnectComputer.h"
#include "VekConnectEquation.h"
#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekMathMarchingDiagnostic.h"
#include "VekMathSmallLinear.h"
#include "VekOzmVersionLevels.h"
#include "VekSoftwareConfiguration.h"
#include "VekTolerance.h"

namespace {

// Points nearer than this part of the resolution repeat each other.
constexpr double kRepeated = 0.03;

// Leaves the points first to last.
void Shorten(VekMathSetOfPointsNDWithVectors& track, int first, int last) {
  while (track.GetNumberOfPoints() > last + 1) track.RemovePoint(track.GetNumberOfPoints() - 1);
  for (; first > 0; --first) track.RemovePoint(0);
}

}  // namespace

void VekConnectComputer::OrientTracks() {
  for (size_t i = 0; i < tracks_.size(); ++i) {
    // In the middle: ends may be singular.
    const VekMathSetOfPointsNDWithVectors& points = *tracks_[i].points;
    const int middle = points.GetNumberOfPoints() / 2;
    double tangent[VekMathImplicitSystem::kMaxUnknowns];
    points.GetVector(middle, tangent);
    if (system_->GetTangentOrientation(sign_, points[middle], tangent) < 0) TurnRound(i);
  }
}

void VekConnectComputer::RunUpwards(int unknown) {
  for (size_t i = 0; i < tracks_.size(); ++i) {
    const VekMathSetOfPointsND& points = *tracks_[i].points;
    if (points[points.GetNumberOfPoints() - 1][unknown] < points[0][unknown]) TurnRound(i);
  }
}

void VekConnectComputer::TurnRound(size_t index) {
  VekBlendTrack& track = tracks_[index];
  const int last = track.points->GetNumberOfPoints() - 1;
  track.points->AutoInvert();
  std::swap(track.startDiagnostic, track.endDiagnostic), std::swap(track.startCode, track.endCode);
  for (int& kept : track.pointsToKeep) kept = last - kept;
  if (initTrack_ == static_cast<int>(index)) initIndex_ = last - initIndex_;
}

void VekConnectComputer::FindInit(const double* start) {
  if (tracks_.size() > 1 && GetOzmLevel(configuration_, "VekConnectComputer::GetInitIndex") <
                                VekOzmVersionLevel_Connect_InitIndexMultiplePieces)
    return;
  for (size_t i = 0; i < tracks_.size() && initTrack_ < 0; ++i) {
    if (!tracks_[i].points->IsContaining(start, tolerance_.Epsg())) continue;
    initTrack_ = static_cast<int>(i);
    tracks_[i].points->DistanceMin(start, initIndex_);
  }
}

// Removes points that repeat the end, which a march leaves where both contacts come to rest.
void VekConnectComputer::CleanResults() {
  const double least = kRepeated * factory_->GetResolution();
  for (size_t i = 0; i < tracks_.size(); ++i) {
    VekMathSetOfPointsNDWithVectors& track = *tracks_[i].points;
    const auto repeats = [&](int a, int b) { return MeasureMove(track[a], track[b]) < least; };
    int first = 0, last = track.GetNumberOfPoints() - 1;
    while (first < last && repeats(first, first + 1)) ++first;
    while (last > first && repeats(last, last - 1)) --last;
    if (first == 0 && last == track.GetNumberOfPoints() - 1) continue;
    Shorten(track, first, last);
    if (initTrack_ == static_cast<int>(i)) initIndex_ = std::clamp(initIndex_ - first, 0, last - first);
  }
}

// Whether two surfaces meet at an angle, as seen from a place on both.
bool VekConnectComputer::DoSupportsCross(const double* x) const {
  constexpr double kLeastSine = 0.05;
  return GetNumberOfSupports() == 2 && sides_[0].GetSurface() && sides_[1].GetSurface() &&
         (sides_[0].EvalNormal(x) ^ sides_[1].EvalNormal(x + sides_.GetParam(1))).Norm() > kLeastSine;
}

bool VekConnectComputer::HasNoWidth(const double* x) const {
  const Contacts contacts = GetContacts(x);
  return contacts[0].SquareDistanceTo(contacts[1]) < tolerance_.SquareResolution();
}

// Where the supports touch, a blend has no width: one such point stays at each end. Where they only come closer and
// closer, that is the place at which they have arrived: farther on a section is hardly defined. A blend whose size ends
// where the supports cross has an end that is as good as any.
void VekConnectComputer::RemoveDegenerateExtremities() {
  for (size_t i = 0; i < tracks_.size(); ++i) {
    VekMathSetOfPointsNDWithVectors& track = *tracks_[i].points;
    const int end = track.GetNumberOfPoints() - 1;
    int first = 0, last = end;
    while (first <= end && HasNoWidth(track[first])) ++first;
    while (last >= 0 && HasNoWidth(track[last])) --last;
    if (first > last) continue;
    if (first > 0 && DoSupportsCross(track[0])) first = 0;
    if (last < end && DoSupportsCross(track[end])) last = end;
    // Where one point alone has no width the supports may just touch, which is an end.
    if (first > 0) MoveToWhereWidthEnds(track, first, first - 1, first > 1);
    if (last < end) MoveToWhereWidthEnds(track, last, last + 1, last < end - 1);
    first = std::max(0, first - 1), last = std::min(end, last + 1);
    Shorten(track, first, last);
    if (initTrack_ == static_cast<int>(i)) initIndex_ = std::clamp(initIndex_ - first, 0, last - first);
  }
}

// Moves the point `closed` towards its neighbour `open`. `isStretch`: not it alone has no width. Else it stays, unless
// there are others between both.
void VekConnectComputer::MoveToWhereWidthEnds(VekMathSetOfPointsNDWithVectors& track, int open, int closed,
                                              bool isStretch) const {
  constexpr int kHalvings = 10, kRoom = VekMathImplicitSystem::kMaxUnknowns;
  double wide[kRoom], narrow[kRoom], middle[kRoom], work[kRoom], way[kRoom], tangent[kRoom];
  track.GetPoint(open, wide), track.GetPointWithVector(closed, narrow, way);
  for (int k = 0; k < kHalvings; ++k) {
    if (system_->ComputeMiddlePoint(wide, narrow, middle, work, domain_, 0.5) != 0) return;
    const bool isNarrow = HasNoWidth(middle);
    if (k == 0 && !isStretch && !isNarrow) return;
    std::copy_n(middle, dimension_, isNarrow ? narrow : wide);
  }
  if (system_->EvalTangent(narrow, tangent) != VekMathOK) return;
  if (VekMathDot(dimension_, tangent, way) < 0) std::transform(tangent, tangent + dimension_, tangent, std::negate<>());
  track.ReplacePoint(closed, narrow), track.ReplaceVector(closed, tangent);
}

// At a singular end the equation's own tangent is noise: the track arrives there as it has left the point before, seen
// from the middle between both.
void VekConnectComputer::StraightenEnds() {
  constexpr double kSlack = 0.01;  // of the cosine
  constexpr int kRoom = VekMathImplicitSystem::kMaxUnknowns;
  for (const VekBlendTrack& track : tracks_)
    for (const bool atEnd : {false, true}) {
      VekMathSetOfPointsNDWithVectors& points = *track.points;
      const int end = atEnd ? points.GetNumberOfPoints() - 1 : 0, inner = atEnd ? end - 1 : 1;
      if (!system_->IsSingularPoint(points[end]) || system_->IsSingularPoint(points[inner])) continue;
      double chord[kRoom], own[kRoom], beside[kRoom];
      points.GetVector(end, own), points.GetVector(inner, beside);
      for (int c = 0; c < dimension_; ++c) chord[c] = (points[end][c] - points[inner][c]) * (atEnd ? 1 : -1);
      const double length = std::sqrt(VekMathDot(dimension_, chord, chord));
      if (!(length > 0)) continue;
      for (double& part : chord) part /= length;
      const double along = VekMathDot(dimension_, beside, chord);
      if (VekMathDot(dimension_, own, chord) >= along - kSlack) continue;
      for (int c = 0; c < dimension_; ++c) own[c] = 2 * along * chord[c] - beside[c];
      points.ReplaceVector(end, own);
    }
}

void VekConnectComputer::RemoveTracks(const std::vector<bool>& areUnwanted) {
  for (size_t i = tracks_.size(); i-- > 0;) {
    if (!areUnwanted[i]) continue;
    tracks_.erase(tracks_.begin() + static_cast<std::ptrdiff_t>(i));
    if (initTrack_ == static_cast<int>(i)) initTrack_ = initIndex_ = -1;
    if (initTrack_ > static_cast<int>(i)) --initTrack_;
  }
}

void VekConnectComputer::RemoveOutdone(int unknown, const std::function<double(const double*)>& measure,
                                       const std::function<bool(const double*, const double*)>& areRivals) {
  constexpr int kRoom = VekMathImplicitSystem::kMaxUnknowns;
  constexpr double kBesideEnd = 10;
  double turn = 0;  // of a closed curve, which blends may go round beyond its end
  for (int i = 0; i < sides_.GetNumber(); ++i)
    if (const VekCurve* const curve = sides_[i].GetCurve();
        curve && sides_.GetParam(i) == unknown && curve->IsClosed()) {
      double low, high;
      curve->GetMaxLimits().GetExtremities(low, high);
      turn = (high - low) * sides_[i].GetParamScale();
    }
  // By how much the best rival there is below it.
  const auto getDeficit = [&](size_t track, const double* x) {
    const double own = measure(x);
    double y[kRoom], deficit = -std::numeric_limits<double>::infinity();
    for (size_t i = 0; i < tracks_.size(); ++i) {
      const VekMathSetOfPointsND& other = *tracks_[i].points;
      for (int k = 1; k < other.GetNumberOfPoints() && i != track; ++k) {
        const double apart = x[unknown] - std::midpoint(other[k - 1][unknown], other[k][unknown]),
                     value = turn > 0 ? x[unknown] - turn * std::round(apart / turn) : x[unknown];
        const double before = value - other[k - 1][unknown], behind = value - other[k][unknown];
        // All of a blend may stand at one value, up to rounding.
        if (before * behind > 0 && std::min(std::fabs(before), std::fabs(behind)) > tolerance_.Epsg()) continue;
        const double part = before == behind ? 0.5 : std::clamp(before / (before - behind), 0., 1.);
        for (int c = 0; c < dimension_; ++c) y[c] = std::lerp(other[k - 1][c], other[k][c], part);
        if (!areRivals || areRivals(x, y)) deficit = std::max(deficit, own - measure(y));
      }
    }
    return deficit;
  };
  std::vector<bool> areOutdone(tracks_.size());
  for (size_t i = 0; i < tracks_.size(); ++i) {
    const VekMathSetOfPointsND& own = *tracks_[i].points;
    const int last = own.GetNumberOfPoints() - 1;
    double x[kRoom], least = std::numeric_limits<double>::infinity(), most = -least;
    for (int k = 1; k <= last && least >= -tolerance_.Resolution(); ++k) {
      for (int c = 0; c < dimension_; ++c) x[c] = std::midpoint(own[k - 1][c], own[k][c]);
      // A rival may end a little earlier.
      if (std::min(MeasureMove(x, own[0]), MeasureMove(x, own[last])) <= kBesideEnd * tolerance_.Resolution()) continue;
      const double deficit = getDeficit(i, x);
      least = std::min(least, deficit), most = std::max(most, deficit);
    }
    areOutdone[i] = least >= -tolerance_.Resolution() && most > tolerance_.Resolution();
  }
  RemoveTracks(areOutdone);
}

// The start of a closed guide is no end of the blend: two tracks that meet there are one.
void VekConnectComputer::JoinRings() {
  for (int side = 0; side < sides_.GetNumber(); ++side) {
    if (!sides_[side].GetCurve() || layout_.IsTouched(side) || !sides_[side].GetCurve()->IsClosed()) continue;
    const size_t count = tracks_.size();
    for (size_t i = 0; i < tracks_.size(); ++i)
      for (size_t next = 0; next < tracks_.size(); ++next)
        if (next != i && JoinAcrossEnd(side, i, next)) i = next = 0;
    if (tracks_.size() == count) continue;
    sides_.GoRound(side);
    MakeEquation();
    system_->KeepSides((*tracks_[0].points)[tracks_[0].points->GetNumberOfPoints() / 2]);
  }
}

// From then on the parameter on the guide runs on beyond its end. Where nobody asked for a sense, either track may have
// the other one's.
bool VekConnectComputer::JoinAcrossEnd(int side, size_t index, size_t next) {
  VekBlendTrack &track = tracks_[index], &other = tracks_[next];
  if (track.configuration != other.configuration || track.equation != other.equation) return false;
  double shift;
  if (DoMeetAcrossEnd(side, track, true, other, true, shift))
    TurnRound(next);
  else if (DoMeetAcrossEnd(side, track, false, other, false, shift))
    TurnRound(index);
  else if (!DoMeetAcrossEnd(side, track, true, other, false, shift))
    return false;
  VekMathSetOfPointsNDWithVectors moved = *other.points;
  const int column = sides_.GetParam(side), last = track.points->GetNumberOfPoints() - 1;
  for (int k = 0; k < moved.GetNumberOfPoints(); ++k) {
    moved.SetCoordAtPoint(k, column, moved[k][column] + shift);
    WidenDomains(moved[k]);
  }
  track.points->AddSet(moved, 1);
  track.pointsToKeep.push_back(last);
  for (const int kept : other.pointsToKeep) track.pointsToKeep.push_back(kept + last);
  track.endDiagnostic = other.endDiagnostic, track.endCode = other.endCode;
  if (initTrack_ == static_cast<int>(next)) initTrack_ = static_cast<int>(index), initIndex_ += last;
  if (initTrack_ > static_cast<int>(next)) --initTrack_;
  tracks_.erase(tracks_.begin() + static_cast<std::ptrdiff_t>(next));
  return true;
}

// Whether an end of a track, or its start, is that of another one on the other side of a closed guide's beginning, and
// the way goes on there. `shift`: of the other one's parameters, so that they go on, too.
bool VekConnectComputer::DoMeetAcrossEnd(int side, const VekBlendTrack& track, bool atEnd, const VekBlendTrack& other,
                                         bool atOtherEnd, double& shift) const {
  constexpr int kRoom = VekMathImplicitSystem::kMaxUnknowns;
  constexpr double kSameWay = 1e-3;  // between both directions
  const auto getEnd = [](const VekBlendTrack& of, bool isLast, double* x, double* way) {
    of.points->GetPointWithVector(isLast ? of.points->GetNumberOfPoints() - 1 : 0, x, way);
  };
  double x[kRoom], way[kRoom], y[kRoom], onward[kRoom], low, high;
  getEnd(track, atEnd, x, way), getEnd(other, atOtherEnd, y, onward);
  sides_[side].GetCurve()->GetMaxLimits().GetExtremities(low, high);
  const int column = sides_.GetParam(side);
  const double scale = sides_[side].GetParamScale(), turn = (high - low) * scale;
  // Elsewhere they may touch, too, when one has gone round.
  if (std::fabs(std::remainder(x[column] - low * scale, turn)) > tolerance_.Resolution()) return false;
  shift = turn * std::round((x[column] - y[column]) / turn);
  if (shift == 0) return false;
  y[column] += shift;
  const double sense = atEnd == atOtherEnd ? -1 : 1;
  double apart = 0, length = 0;
  for (int k = 0; k < dimension_; ++k) {
    if (std::fabs(x[k] - y[k]) > tolerance_.Resolution()) return false;
    apart += std::pow(way[k] - sense * onward[k], 2), length += way[k] * way[k];
  }
  return apart <= kSameWay * kSameWay * length;
}

// Where a march could not go on, as at a fold of a support, nothing but rounding reports how it arrived: such an end
// stands a resolution before that place.
void VekConnectComputer::LeaveLostEnds() {
  constexpr double kFarthest = 10;  // resolutions
  const double resolution = tolerance_.Resolution();
  for (size_t i = 0; i < tracks_.size(); ++i)
    for (const bool atEnd : {false, true}) {
      VekBlendTrack& track = tracks_[i];
      if ((atEnd ? track.endDiagnostic : track.startDiagnostic) != VekMathStopInsideDomain) continue;
      VekMathSetOfPointsNDWithVectors& points = *track.points;
      const int count = points.GetNumberOfPoints(), end = atEnd ? count - 1 : 0, inwards = atEnd ? -1 : 1;
      double way = 0;
      int inner = end;
      while (way <= 2 * resolution && inner + inwards >= 0 && inner + inwards < count) {
        inner += inwards;
        way = MeasureMove(points[end], points[inner]);
      }
      double x[VekMathImplicitSystem::kMaxUnknowns], tangent[VekMathImplicitSystem::kMaxUnknowns], along = 0;
      if (way <= 2 * resolution) continue;
      // Where a whole resolution before it is still lost, the last point that stands farther off is the end.
      const bool isFound =
          system_->ComputeMiddlePoint(points[inner], points[end], x, nullptr, extendedDomain_, resolution / way) == 0 &&
          system_->EvalTangent(x, tangent) == VekMathOK;
      if (!isFound && (way > kFarthest * resolution || inner == 0 || inner == count - 1)) continue;
      if (!isFound) points.GetPointWithVector(inner, x, tangent);
      for (int k = 0; k < dimension_; ++k) along += tangent[k] * (points[end][k] - points[inner][k]);
      if ((along < 0) == atEnd) std::transform(tangent, tangent + dimension_, tangent, std::negate<>());
      points.ReplacePoint(end, x), points.ReplaceVector(end, tangent);
      // What lies between is as uncertain.
      const int first = std::min(inner, end) + (isFound || !atEnd), removed = std::abs(inner - end) - isFound;
      for (int k = 0; k < removed; ++k) points.RemovePoint(first);
      const auto follow = [&](int& index) {
        index = index < first ? index : index >= first + removed ? index - removed : atEnd ? first : first - 1;
      };
      for (int& kept : track.pointsToKeep) follow(kept);
      if (initTrack_ == static_cast<int>(i)) follow(initIndex_);
    }
}

int VekConnectComputer::GetInitIndex() const {
  const VekMathSetOfPointsND& track = *GetCurrent("GetInitIndex").points;
  // Beside a common edge the start may lie where nobody needs the blend.
  if (current_ == initTrack_ && (HasInputInit() || GetNumberOfResults() > 1 ||
                                 (exactDomain_.ContainsPoint(track[initIndex_]) &&
                                  GetOzmLevel(configuration_, "VekConstantFillet::GetInitIndex") >=
                                      VekOzmVersionLevel_ConstantFillet_InitIndexH)))
    return initIndex_;
  const int count = track.GetNumberOfPoints();
  if (count <= 2) return system_->IsSingularPoint(track[0]) != 0;
  int first = -1, last = -1;
  for (int k = 0; k < count; ++k)
    if (exactDomain_.ContainsPoint(track[k])) last = k, first = first < 0 ? k : first;
  const int middle = (first + last) / 2;
  return first >= 0 && !system_->IsSingularPoint(track[middle]) ? middle : count / 2;
}
