#include "VekTrackContest.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VekBlendStartSystem.h"
#include "VekConnectComputer.h"
#include "VekConnectEquation.h"
#include "VekCurve.h"
#include "VekTolerance.h"

static constexpr double kBesideEnd = 10;   // resolutions
static constexpr double kRounding = 0.01;  // of the resolution: widths are the same that differ by no more

// Several places of each step are compared: how long the steps are says nothing about the blend. Widths may be least
// at any of them, but others are below them only in the middle: beside that, chords differ too much.
static int CountPlaces(bool isAlongSpine, bool areWidths) { return isAlongSpine ? 8 : areWidths ? 9 : 1; }

VekTrackContest::VekTrackContest(const VekConnectComputer& blend, VekConnectEquation& equation,
                                 VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                 const std::vector<VekBlendTrack>& tracks, int unknown, const Measure& measure,
                                 const Test& areRivals)
    : blend_(blend),
      equation_(equation),
      configuration_(configuration),
      tolerance_(tolerance),
      tracks_(tracks),
      unknown_(unknown),
      dimension_(blend.GetLayout().unknowns),
      measure_(measure),
      areRivals_(areRivals),
      isAlongSpine_(unknown >= blend.GetSides().GetParam(blend.GetNumberOfSupports())),
      areWidths_(!isAlongSpine_ && !areRivals),
      places_(CountPlaces(isAlongSpine_, areWidths_)),
      turn_(FindTurn()),
      ranges_(FindRanges()),
      behindEnds_(FindBehindEnds()) {}

double VekTrackContest::FindTurn() const {
  const VekBlendSides& sides = blend_.GetSides();
  double turn = 0;
  for (int i = 0; i < sides.GetNumber(); ++i)
    if (const VekCurve* const curve = sides[i].GetCurve();
        curve && sides.GetParam(i) == unknown_ && curve->IsClosed()) {
      double low, high;
      curve->GetMaxLimits().GetExtremities(low, high);
      turn = (high - low) * sides[i].GetParamScale();
    }
  return turn;
}

std::vector<VekTrackContest::Range> VekTrackContest::FindRanges() const {
  std::vector<Range> ranges;
  for (const VekBlendTrack& track : tracks_) {
    const VekMathSetOfPointsND& points = *track.points;
    ranges.push_back({points[0][unknown_], points[0][unknown_]});
    for (int k = 1; k < points.GetNumberOfPoints(); ++k) ranges.back().Join({points[k][unknown_], points[k][unknown_]});
  }
  return ranges;
}

std::vector<double> VekTrackContest::FindBehindEnds() const {
  std::vector<double> values;
  for (size_t i = 0; i < tracks_.size() && areWidths_; ++i)
    for (const bool atEnd : {false, true}) {
      const double *const end = tracks_[i].GetEnd(atEnd), behind = 1.01 * GetGrace(end);
      values.push_back(end[unknown_] + (end[unknown_] > tracks_[i].GetEnd(!atEnd)[unknown_] ? behind : -behind));
    }
  return values;
}

bool VekTrackContest::IsOutdone(const std::vector<size_t>& blend, const std::vector<double>& lengths) {
  double length = 0;
  isOwn_.assign(tracks_.size(), false);
  for (const size_t track : blend) length += lengths[track], isOwn_[track] = true;
  const double enough = GetEnough(length);
  Standing standing;
  for (const size_t track : blend) Compare(track, lengths[track], enough, standing);
  if (areWidths_ && standing.most > tolerance_.Resolution() && standing.best <= enough &&
      std::any_of(blend.begin(), blend.end(), [this](size_t track) { return IsBestAtAnyEnd(track); }))
    return false;
  return standing.most > tolerance_.Resolution() && !IsWanted(standing, enough);
}

// A track that is the best one for a longer way than this is wanted.
double VekTrackContest::GetEnough(double length) const {
  constexpr double kLeastBest = 0.1, kLeastPart = 0.03;  // in reaches of the blend; and in parts of the track
  return isAlongSpine_ ? std::min(kLeastBest * blend_.GetReach(), kLeastPart * length) : 0;
}

// Stops as soon as the blend is wanted.
void VekTrackContest::Compare(size_t track, double length, double enough, Standing& standing) {
  const VekMathSetOfPointsND& own = *tracks_[track].points;
  const int last = own.GetNumberOfPoints() - 1;
  constexpr double kLeastTwins = 10;  // in the way behind ends that still counts: blends that meet are alike just there
  const double resolution = tolerance_.Resolution();
  for (int n = 0; n < places_ * last && standing.best <= enough; ++n) {
    const int k = n / places_;
    const Place place = MakePlace(own, k + 1, (n % places_ + 0.5) / places_);
    const double* const x = place.x;
    if (!isAlongSpine_ && (areWidths_ ? IsStandingStill(place) : IsBesideEnd(own, length, x))) continue;
    const double deficit = GetDeficit(place, GetGrace(x));
    const double step = isAlongSpine_ ? blend_.MeasureMove(own[k], own[k + 1]) / places_ : 1,
                 onUnknown = std::fabs(own[k + 1][unknown_] - own[k][unknown_]) / places_;
    if (isAlongSpine_ && std::isinf(deficit))
      standing.alone.push_back({measure_(x), step, onUnknown});
    else if (deficit < -resolution)
      standing.best += step;
    else if (deficit <= kRounding * resolution && isBesideTwin_ &&
             (standing.besideTwins += onUnknown / GetGrace(x)) > kLeastTwins)
      standing.best += step;
    if (deficit > resolution) {
      standing.farthest = std::max(standing.farthest, measure_(x) - deficit);
      standing.outdone += onUnknown;
    }
    if (isAlongSpine_ || n % places_ == places_ / 2)
      standing.most = std::max(standing.most, areWidths_ && deficit > resolution ? GetDeficit(place, 0) : deficit);
  }
}

// No place of Compare may lie in a short gap that others leave, or where two blends change places: looks right at its
// own ends, and where others end.
bool VekTrackContest::IsBestAtAnyEnd(size_t track) {
  const VekMathSetOfPointsND& own = *tracks_[track].points;
  std::vector<double> values = {own[0][unknown_], own[own.GetNumberOfPoints() - 1][unknown_]};
  for (size_t i = 0; i < behindEnds_.size(); ++i)
    if (!isOwn_[i / 2]) values.push_back(behindEnds_[i]);
  std::erase_if(values, [&](double value) { return !ranges_[track].Contains(value, tolerance_.Epsg()); });
  Place place;
  for (const double value : values)
    for (int k = 1; k < own.GetNumberOfPoints(); ++k)
      if (EvalAt(own, k, value, 0, place) && GetDeficit(place, GetGrace(place.x)) < -tolerance_.Resolution())
        return true;
  return false;
}

// How far behind their ends others still count on the unknown, near this place: they may have ended a little early. Of
// widths only.
double VekTrackContest::GetGrace(const double* x) const {
  if (!areWidths_) return 0;
  double speeds[kVekUnknowns];
  blend_.GetSides().FindSpeeds(x, dimension_, speeds);
  return speeds[unknown_] > 0 ? kBesideEnd * tolerance_.Resolution() / speeds[unknown_] : 0;
}

// Of widths: where the unknown hardly moves, rounding makes them as large or small as it likes.
bool VekTrackContest::IsStandingStill(const Place& place) const {
  return std::fabs(place.to[unknown_] - place.from[unknown_]) * kBesideEnd <= GetGrace(place.x);
}

// Of drafts: where others may have ended a little earlier, nothing is compared.
bool VekTrackContest::IsBesideEnd(const VekMathSetOfPointsND& track, double length, const double* x) const {
  const double beside = kBesideEnd * tolerance_.Resolution();
  const double* const end = track[track.GetNumberOfPoints() - 1];
  return length > 4 * beside && std::min(blend_.MeasureMove(x, track[0]), blend_.MeasureMove(x, end)) <= beside;
}

// Where there are no others, it counts as the best one only as near to the spine as they get elsewhere, times kBeside.
// Farther away it is wanted when it is alone on the longer part.
bool VekTrackContest::IsWanted(const Standing& standing, double enough) const {
  constexpr double kBeside = 2;
  double best = standing.best, farAlone = 0;
  for (const Standing::Step& step : standing.alone)
    if (step.measure > kBeside * standing.farthest)
      farAlone += step.onUnknown;
    else
      best += step.length;
  return best > enough || farAlone > standing.outdone;
}

// By how much the best other track is below a place, or any that is below it by more than the resolution. They also
// count so far beyond their ends, as they are there. The track that is below one place is mostly below the next one,
// too, and so comes first.
double VekTrackContest::GetDeficit(const Place& own, double beyond) {
  const double measure = measure_(own.x), value = own.x[unknown_];
  Place place;
  double deficit = Standing::kNone;
  isBesideTwin_ = false;
  const auto isThere = [&, room = std::max(beyond, tolerance_.Epsg())](const Range& range) {
    return turn_ != 0 || range.Contains(value, room);
  };
  const auto compare = [&](size_t i) {
    if (isOwn_[i] || deficit > tolerance_.Resolution()) return;
    rival_ = i;
    const VekMathSetOfPointsND& other = *tracks_[i].points;
    for (int k = 1; k < other.GetNumberOfPoints() && deficit <= tolerance_.Resolution(); ++k)
      if (EvalAt(other, k, value, beyond, place) && (!areRivals_ || areRivals_(own.x, place.x))) {
        const double lead = MeasureLead(place, own, measure);
        deficit = std::max(deficit, lead);
        isBesideTwin_ = isBesideTwin_ || (areWidths_ && IsTwin(own, place, lead));
      }
  };
  const size_t first = rival_;
  if (isThere(ranges_[first])) compare(first);
  if (deficit <= tolerance_.Resolution())
    ranges_.VisitWhere(isThere, [&](size_t i) { i != first ? compare(i) : void(); });
  return deficit;
}

VekTrackContest::Place VekTrackContest::MakePlace(const VekMathSetOfPointsND& track, int step, double part) const {
  Place place{track[step - 1], track[step], part, {}};
  for (int c = 0; c < dimension_; ++c) place.x[c] = std::lerp(place.from[c], place.to[c], part);
  return place;
}

// The place of the step at which the unknown has the value, or the end of the track when it has that so little beyond.
// False when it has the value elsewhere.
bool VekTrackContest::EvalAt(const VekMathSetOfPointsND& track, int step, double value, double beyond,
                             Place& place) const {
  const double apart = value - std::midpoint(track[step - 1][unknown_], track[step][unknown_]);
  if (turn_ > 0) value -= turn_ * std::round(apart / turn_);
  const double before = value - track[step - 1][unknown_], behind = value - track[step][unknown_];
  const bool isAtEnd = std::fabs(before) < std::fabs(behind) ? step == 1 : step + 1 == track.GetNumberOfPoints();
  // All of a blend may stand at one value, up to rounding.
  const double room = std::max(isAtEnd ? beyond : 0, tolerance_.Epsg());
  if (before * behind > 0 && std::min(std::fabs(before), std::fabs(behind)) > room) return false;
  place = MakePlace(track, step, before == behind ? 0.5 : std::clamp(before / (before - behind), 0., 1.));
  return true;
}

// Whether both are as wide but for rounding, and different sections, not one on the chords of two tracks.
bool VekTrackContest::IsTwin(const Place& own, const Place& other, double lead) const {
  constexpr double kStray = 0.1;  // of a chord
  return std::fabs(lead) <= kRounding * tolerance_.Resolution() &&
         blend_.MeasureMove(own.x, other.x) >
             kBesideEnd * tolerance_.Resolution() +
                 kStray * (blend_.MeasureMove(own.from, own.to) + blend_.MeasureMove(other.from, other.to));
}

// By how much the other place is below the own one, which has the measure given. Both lie on chords of their tracks:
// small differences of widths are measured on the blends themselves, so that they don't depend on where the points of
// the tracks lie.
double VekTrackContest::MeasureLead(const Place& other, const Place& own, double measure) const {
  constexpr double kStray = 0.5;  // how far a blend strays from a chord at most, in its length
  const double lead = measure - measure_(other.x);
  if (!areWidths_ ||
      std::fabs(lead) > kStray * (blend_.MeasureMove(other.from, other.to) + blend_.MeasureMove(own.from, own.to)))
    return lead;
  return MeasureExactly(own) - MeasureExactly(other);
}

// From the chord itself the solver may get to another blend.
double VekTrackContest::MeasureExactly(const Place& place) const {
  double x[kVekUnknowns], work[kVekUnknowns];
  if (equation_.ComputeMiddlePoint(place.from, place.to, x, work, blend_.GetDomain(), 1 - place.part) != 0)
    std::copy_n(place.x, dimension_, x);
  x[unknown_] = place.x[unknown_];
  VekBlendStartSystem(configuration_, equation_, unknown_, x[unknown_], tolerance_).Reconverge(blend_.GetDomain(), x);
  return measure_(x);
}
