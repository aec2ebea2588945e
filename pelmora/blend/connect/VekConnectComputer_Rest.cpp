// Tracks of balls that don't roll: they are blocked, or rest on a place of one support.

#include <algorithm>
#include <functional>

#include "VekConnectComputer.h"
#include "VekMathMarchingDiagnostic.h"
#include "VekRequireWholeMarch.h"
#include "VekRestingEquation.h"
#include "VekStartTest.h"

// A blocked ball has no other track, so its starts replace the given ones.
bool VekConnectComputer::MarchBlocked(VekMathSetOfPointsND& starts, bool mayMove) {
  if (starts.GetNumberOfPoints() == 0) return false;
  VekMathSetOfPointsND blocked(dimension_);
  std::unique_ptr<VekConnectEquation> equation = CreateBlockedEquation(starts[0], blocked, mayMove);
  if (!equation) return false;
  system_ = std::move(equation);
  starts = blocked;
  if (starts.GetNumberOfPoints() > 0) March(starts);
  for (VekBlendTrack& track : tracks_) track.rest = VekBlendBallRests;
  return true;
}

std::unique_ptr<VekConnectEquation> VekConnectComputer::CreateBlockedEquation(const double*, VekMathSetOfPointsND&,
                                                                              bool) const {
  return nullptr;
}

void VekConnectComputer::LetContactsRest() {
  for (size_t i = 0; i < tracks_.size(); ++i) {
    if (!SetRestEquation(tracks_[i])) continue;
    MarchAtRest(i);
    if (IsRestKnown(i))
      tracks_.erase(tracks_.begin() + static_cast<std::ptrdiff_t>(i--));
    else if (!ThinOutAtRest(i))
      tracks_[i].equation = nullptr;
  }
}

// The march follows the unevenness of the supports in short steps. Only the bends of the contact that moves need
// points, in space or among its parameters: the others are removed. False when one of the remaining places does not
// rest.
bool VekConnectComputer::ThinOutAtRest(size_t index) {
  constexpr double kTurn = 0.4;  // of the moving contact, from point to point
  VekBlendTrack& track = tracks_[index];
  auto& equation = static_cast<VekRestingEquation&>(*track.equation);
  const int moving = track.rest == VekBlendFirstRests ? 1 : 0, last = track.points->GetNumberOfPoints() - 1;
  int init = -1;
  auto kept = std::make_unique<VekMathSetOfPointsNDWithVectors>(dimension_);
  VekMathVector lastWay;
  double keptPlace[kVekUnknowns], keptTangent[kVekUnknowns];
  for (int k = 0; k <= last; ++k) {
    double x[kVekUnknowns], tangent[kVekUnknowns];
    track.points->GetPointWithVector(k, x, tangent);
    const VekBlendContact contact = sides_[moving].Eval(x + 2 * moving, false);
    const VekMathVector way = contact.GetWay(tangent + 2 * moving);
    if (k > 0 && k < last && k != track.init && way.GetAngleTo(lastWay) < kTurn) {
      double next[kVekUnknowns], nextTangent[kVekUnknowns];
      track.points->GetPointWithVector(k + 1, next, nextTangent);
      if (equation.IsMetBetween(keptPlace, keptTangent, next, nextTangent)) continue;
    }
    lastWay = way;
    if (k == track.init) init = kept->GetNumberOfPoints();
    if (!equation.Correct(extendedDomain_, x, tangent)) return false;
    kept->AddPointWithVector(x, tangent);
    std::copy_n(x, dimension_, keptPlace), std::copy_n(tangent, dimension_, keptTangent);
  }
  track.points = std::move(kept);
  track.init = init;
  return true;
}

// Marches the whole track again with the resting contact held: the first march may have turned back early, as the noise
// of that contact was larger than its steps. The old track is kept when the ball leaves its place on the way, and when
// it is a part of one that was marched so before: other edges have the rest.
void VekConnectComputer::MarchAtRest(size_t index) {
  VekBlendTrack& track = tracks_[index];
  if (track.startDiagnostic == VekMathNotMarched || track.endDiagnostic == VekMathNotMarched) return;
  auto& equation = static_cast<VekRestingEquation&>(*track.equation);
  double start[kVekUnknowns], way[kVekUnknowns];
  track.points->GetPointWithVector(std::max(track.init, 0), start, way);
  if (!equation.Correct(extendedDomain_, start, way)) return;
  // On a support without end it would take the march long to show that the ball does not rest.
  constexpr double kBeside = 0.1;  // times the reach
  for (const double step : {-kBeside * GetReach(), kBeside * GetReach()}) {
    double beside[kVekUnknowns], there[kVekUnknowns];
    std::copy_n(way, dimension_, there);
    for (int k = 0; k < dimension_; ++k) beside[k] = start[k] + step * way[k];
    if (equation.Correct(extendedDomain_, beside, there) && equation.MeasureMove(beside) > tolerance_.Resolution())
      return;
  }
  const auto march = [&](VekMathSetOfPointsNDWithVectors& found, int& diagnostic) {
    bool isFound = false;
    WithAttributes([&](const VekMathAttrList& attributes) {
      isFound = equation.Solve(domain_, start, way, found, &attributes) == VekMathOK;
    });
    VekRequireWholeMarch(equation);
    diagnostic = isFound ? equation.GetDiagnostic() : VekMathStopByDomain;
    return isFound;
  };
  auto whole = std::make_unique<VekMathSetOfPointsNDWithVectors>(dimension_);
  VekMathSetOfPointsNDWithVectors ahead(dimension_);
  int ends[2];
  const bool goesAhead = march(ahead, ends[1]);
  std::transform(way, way + dimension_, way, std::negate<>());
  if (goesAhead && ends[1] == VekMathStopByStartingPoint)
    ends[0] = ends[1];
  else if (march(*whole, ends[0]))
    whole->AutoInvert();
  if (whole->GetNumberOfPoints() < 2)
    *whole = ahead;
  else if (goesAhead)
    whole->AddSet(ahead, 1);
  if (whole->GetNumberOfPoints() < 2) return;
  for (int k = 0; k < whole->GetNumberOfPoints(); ++k)
    if (equation.MeasureMove((*whole)[k]) > tolerance_.Resolution()) return;
  track.points = std::move(whole);
  track.startDiagnostic = ends[0], track.endDiagnostic = ends[1];
  if (track.init >= 0) track.points->DistanceMin(start, track.init);
}

// Keeps a solution that has one contact on a pole. It has any direction there, so one stands for all.
void VekConnectComputer::KeepAtPole(const double* x) {
  double place[kVekUnknowns];
  std::copy_n(x, dimension_, place);
  bool isAny = false;
  for (const int i : {0, 1}) {
    const VekBlendContact contact = sides_[i].Eval(x + 2 * i, false);
    if (contact.isRegular) continue;
    const int around = 2 * i + (contact.Pu.SquareNorm() < contact.Pv.SquareNorm() ? 0 : 1);
    place[around] = domain_.GetInterval(around).Middle(), isAny = true;
  }
  if (isAny) atPoles_.AddPoint(place);
}

// No ball rolls from a pole, as the support has no directions there. But one may rest on it while its other contact
// moves. Where it fits only for a moment, a search comes upon the same place hundreds of times.
void VekConnectComputer::MarchAtPoles(VekMathSetOfPointsND& starts) {
  VekMathSetOfPointsND inVain(dimension_);
  for (int k = 0; k < atPoles_.GetNumberOfPoints(); ++k)
    if (const double* const x = atPoles_[k]; StartAtPole(x, inVain)) KeepStart(kBySystems, x), starts.AddPoint(x);
}

// Returns false when the ball does not rest there, or its track is known. `inVain`: from where marches led nowhere.
bool VekConnectComputer::StartAtPole(const double* x, VekMathSetOfPointsND& inVain) {
  constexpr double kStill = 1e-6;  // turn of the normal on a way as long as the reach: at an apex it turns
  VekBlendContact contacts[2];
  for (const int i : {0, 1}) sides_[i].Eval(x + 2 * i, true, contacts[i]);
  if (contacts[0].isRegular == contacts[1].isRegular) return false;
  for (const VekBlendTrack& track : tracks_)
    if (system_->IsContaining(domain_, *track.points, x)) return false;
  const int resting = contacts[0].isRegular ? 1 : 0;
  const VekBlendContact& pole = contacts[resting];
  const VekMathVector& turn = pole.Pu.SquareNorm() < pole.Pv.SquareNorm() ? pole.Nu : pole.Nv;
  if (turn.Norm() * GetReach() > kStill || !system_->IsOnWantedSide(x) || GetStartTest().IsTouching(x)) return false;
  double allowed;  // half of the places that a search finds belong to the far side of a closed spine
  system_->KeepSides(x);
  system_->EvalConstraint(x, allowed);
  int nearest;
  if (allowed < -tolerance_.Epsg() || inVain.DistanceMin(x, nearest) <= tolerance_.Resolution()) return false;
  VekBlendTrack track;
  track.rest = resting == 0 ? VekBlendFirstRests : VekBlendSecondRests;
  track.points = std::make_unique<VekMathSetOfPointsNDWithVectors>(dimension_);
  const double anyWay[kVekUnknowns] = {};
  track.points->AddPointWithVector(x, anyWay);
  track.startDiagnostic = track.endDiagnostic = VekMathStopInsideDomain;  // until it is marched
  if (!SetRestEquation(track)) return false;
  tracks_.push_back(std::move(track));
  MarchAtRest(tracks_.size() - 1);
  const bool isNew = tracks_.back().points->GetNumberOfPoints() > 1 && !IsRestKnown(tracks_.size() - 1);
  if (!isNew) tracks_.pop_back(), inVain.AddPoint(x);
  return isNew;
}

namespace {
struct RestEnds {
  double places[2][kVekUnknowns];
  VekMathVector ways[2];  // of the contact that moves, into the track
};
}  // namespace

static RestEnds GetRestEnds(const VekBlendSides& sides, const VekBlendTrack& track) {
  const int moving = track.rest == VekBlendFirstRests ? 1 : 0, last = track.points->GetNumberOfPoints() - 1;
  RestEnds ends;
  for (const int i : {0, 1}) {
    double tangent[kVekUnknowns];
    track.points->GetPointWithVector(i ? last : 0, ends.places[i], tangent);
    const VekBlendContact contact = sides[moving].Eval(ends.places[i] + 2 * moving, false);
    ends.ways[i] = contact.GetWay(tangent + 2 * moving) * (i ? -1 : 1);
  }
  return ends;
}

// Starts whose resting contacts differ by the noise lead along one way. Two parts of a ring have the same ends, too,
// but leave them in opposite directions.
bool VekConnectComputer::IsRestKnown(size_t index) {
  const RestEnds own = GetRestEnds(sides_, tracks_[index]);
  for (size_t i = 0; i < index; ++i) {
    if (tracks_[i].rest != tracks_[index].rest || !tracks_[i].equation) continue;
    const RestEnds other = GetRestEnds(sides_, tracks_[i]);
    for (const int k : {0, 1}) {
      if (own.ways[0] * other.ways[k] <= 0 || MeasureMove(own.places[0], other.places[k]) > tolerance_.Resolution() ||
          MeasureMove(own.places[1], other.places[1 - k]) > tolerance_.Resolution())
        continue;
      TakeInit(tracks_[index], tracks_[i]);
      return true;
    }
  }
  return false;
}

void VekConnectComputer::TakeInit(const VekBlendTrack& from, VekBlendTrack& to) const {
  if (from.init >= 0) to.points->DistanceMin((*from.points)[from.init], to.init);
}

// The resting contact stands in the middle of where it has been.
bool VekConnectComputer::SetRestEquation(VekBlendTrack& track) const {
  if ((track.rest != VekBlendFirstRests && track.rest != VekBlendSecondRests) || GetNumberOfSupports() != 2 ||
      !sides_[0].GetSurface() || !sides_[1].GetSurface() ||
      (sides_.GetNumber() > 2 && layout_.angle < 0))  // the contacts of all but balls are tied to their spine
    return false;
  const int resting = track.rest == VekBlendFirstRests ? 0 : 1, count = track.points->GetNumberOfPoints();
  double x[kVekUnknowns];
  track.points->GetPoint(count / 2, x);
  for (int column = 2 * resting; column < 2 * resting + 2; ++column) {
    double sum = 0;
    for (int k = 0; k < count; ++k) sum += (*track.points)[k][column];
    x[column] = sum / count;
  }
  track.equation = std::make_shared<VekRestingEquation>(CreateEquation(1), sides_, resting, x, *track.points);
  track.equation->WatchAs(*system_);
  return true;
}
