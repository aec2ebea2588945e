// What a run makes of the marched tracks: their sense, their cuts and their ends.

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
// Slower contacts rest for a moment, or for good: their sense is rounding.
constexpr double kRestingSpeed = 1e-7;

// Leaves the points first to last.
void Shorten(VekMathSetOfPointsNDWithVectors& track, int first, int last) {
  while (track.GetNumberOfPoints() > last + 1) track.RemovePoint(track.GetNumberOfPoints() - 1);
  for (; first > 0; --first) track.RemovePoint(0);
}

}  // namespace

// The solution between two points of a track that lie close together, with its tangent.
bool VekConnectComputer::EvalBetween(const double* from, const double* to, double part, double* x,
                                     double* tangent) const {
  double work[VekMathImplicitSystem::kMaxUnknowns], along = 0;
  if (system_->ComputeMiddlePoint(from, to, x, work, extendedDomain_, 1 - part) != 0 ||
      system_->EvalTangent(x, tangent) != VekMathOK)
    return false;
  for (int k = 0; k < dimension_; ++k) along += tangent[k] * (to[k] - from[k]);
  for (int k = 0; k < dimension_ && along < 0; ++k) tangent[k] = -tangent[k];
  return true;
}

// Which part of the step lies before the place where the unknown turns back.
double VekConnectComputer::FindTurn(const double* from, const double* to, int unknown) const {
  // False position: the speed of the contact is nearly linear there.
  constexpr int kSteps = 50, kRoom = VekMathImplicitSystem::kMaxUnknowns;
  constexpr double kClose = 1e-12;
  double low = 0, high = 1, x[kRoom], tangent[kRoom];
  if (!EvalBetween(from, to, 0, x, tangent)) return 1;
  double atLow = tangent[unknown];
  if (!EvalBetween(from, to, 1, x, tangent)) return 1;
  double atHigh = tangent[unknown];
  if (atLow * atHigh >= 0)
    return std::fabs(atLow) <= std::fabs(atHigh) ? 0 : 1;  // at one of the points, up to rounding
  for (int step = 0, last = 0; step < kSteps && high - low > kClose; ++step) {
    const double part = low + (high - low) * atLow / (atLow - atHigh);
    if (!EvalBetween(from, to, part, x, tangent)) break;
    const double speed = tangent[unknown];
    if (std::fabs(speed) <= kClose) return part;
    if (speed * atHigh > 0) {
      high = part, atHigh = speed;
      if (last == 1) atLow /= 2;
      last = 1;
    } else {
      low = part, atLow = speed;
      if (last == -1) atHigh /= 2;
      last = -1;
    }
  }
  return (low + high) / 2;
}

// A piece runs along its curves: where the contact on one turns back, a track is cut.
void VekConnectComputer::CutAtTurns() {
  constexpr int kRoom = VekMathImplicitSystem::kMaxUnknowns;
  std::vector<int> curves;
  for (int i = 0; i < GetNumberOfSupports(); ++i)
    if (sides_[i].GetCurve()) curves.push_back(i);
  if (curves.empty()) return;
  std::vector<VekBlendTrack> pieces;
  for (VekBlendTrack& track : tracks_) {
    const VekMathSetOfPointsNDWithVectors& points = *track.points;
    const size_t first = pieces.size();
    const auto begin = [&] {
      pieces.emplace_back();
      pieces.back().points = std::make_unique<VekMathSetOfPointsNDWithVectors>(dimension_);
      pieces.back().startCode = pieces.back().endCode = VekBlendTrack::kTurnsBack;
    };
    // The tangent at a cut, for the side of the track's point `next`. `sense`: 1 when that comes behind the cut.
    const auto orient = [&](const double* at, double* vector, int next, int sense) {
      constexpr double kOpposite = -0.9;  // a smooth track does not turn as far in one step
      double own[kRoom], cosine = 0, along = 0;
      points.GetVector(next, own);
      for (int c = 0; c < dimension_; ++c)
        cosine += vector[c] * own[c], along += sense * vector[c] * (points[next][c] - at[c]);
      if (cosine < kOpposite && along <= tolerance_.Epsg())
        std::transform(vector, vector + dimension_, vector, std::negate<>());
    };
    begin();
    pieces.back().startDiagnostic = track.startDiagnostic;
    double senses[3] = {0, 0, 0}, firstSenses[3] = {0, 0, 0};
    for (int k = 0; k < points.GetNumberOfPoints(); ++k) {
      double x[kRoom], tangent[kRoom], cut[kRoom], there[kRoom];
      points.GetPointWithVector(k, x, tangent);
      // Behind points[k - 1], as parts of the step; two contacts may turn in one step, and at one place.
      std::vector<double> cuts;
      for (const int i : curves) {
        const int param = sides_.GetParam(i);
        VekMathVector c[4];
        sides_[i].EvalCurve(x[param], c);
        // A march that ends at a singular point has no sense there that is worth the name.
        const bool isSingular =
            (k == 0 && track.startDiagnostic == VekMathStopBySingularPoint) ||
            (k + 1 == points.GetNumberOfPoints() && track.endDiagnostic == VekMathStopBySingularPoint);
        if (track.configuration == (i == 0 ? VekBlendFirstRests : VekBlendSecondRests) || isSingular ||
            std::fabs(tangent[param]) * c[1].Norm() <= kRestingSpeed)
          continue;
        if (senses[i] * tangent[param] < 0) cuts.push_back(FindTurn(points[k - 1], x, param));
        senses[i] = tangent[param];
        if (firstSenses[i] == 0) firstSenses[i] = senses[i];
      }
      std::sort(cuts.begin(), cuts.end());
      for (const double part : cuts) {
        if (!EvalBetween(points[k - 1], x, part, cut, there)) continue;
        const VekMathSetOfPointsND& piece = *pieces.back().points;
        if (piece.GetNumberOfPoints() == 1 && piece.IsContaining(cut, tolerance_.Epsg())) continue;
        // Where the curvature of a curve jumps, too, the track may turn a sharp corner: each side has its own sense.
        if (part == cuts.front()) orient(cut, there, k - 1, -1);
        pieces.back().points->AddPointWithVector(cut, there);
        begin();
        if (part == cuts.back()) orient(cut, there, k, 1);
        pieces.back().points->AddPointWithVector(cut, there);
      }
      if (cuts.empty() || !pieces.back().points->IsContaining(x, tolerance_.Epsg()))
        pieces.back().points->AddPointWithVector(x, tangent);
    }
    pieces.back().endDiagnostic = track.endDiagnostic;
    pieces[first].startCode = track.startCode, pieces.back().endCode = track.endCode;
    // A ring that turns back has no end where its march began, unless it turns there.
    const int last = points.GetNumberOfPoints() - 1;
    double away = 0;
    for (int c = 0; c < dimension_; ++c) away = std::max(away, std::fabs(points[0][c] - points[last][c]));
    if (pieces.size() > first + 1 && away <= tolerance_.Epsg() &&
        std::equal(senses, senses + 3, firstSenses, [](double a, double b) { return a * b >= 0; })) {
      VekBlendTrack& begun = pieces[first];
      pieces.back().points->AddSet(*begun.points, 1);
      pieces.back().endDiagnostic = begun.endDiagnostic, pieces.back().endCode = begun.endCode;
      pieces.erase(pieces.begin() + static_cast<std::ptrdiff_t>(first));
    }
    // What is left beside a cut may be too short for a piece: the one before or behind ends there.
    for (size_t i = pieces.size(); i-- > first;) {
      if (CheckLength(*pieces[i].points)) {
        pieces[i].configuration = FindConfiguration(*pieces[i].points);
        continue;
      }
      if (i > first)
        pieces[i - 1].endCode = pieces[i].endCode;
      else if (i + 1 < pieces.size())
        pieces[i + 1].startCode = pieces[i].startCode;
      pieces.erase(pieces.begin() + static_cast<std::ptrdiff_t>(i));
    }
  }
  tracks_ = std::move(pieces);
}

// Between two points of a track, in parts of the step. It comes no nearer to 0 than its tangents do where they meet:
// two places that lie close together are found, too.
std::vector<double> VekConnectComputer::FindSignChanges(const VekMathSetOfPointsNDWithVectors& track, int first,
                                                        const std::function<double(const double*)>& function) const {
  constexpr int kSteps = 40, kDeepest = 12, kRoom = VekMathImplicitSystem::kMaxUnknowns;
  constexpr double kClose = 1e-12;
  struct Place {
    double part, value, slope;
  };
  const double *const from = track[first], *const to = track[first + 1], way = 10 * tolerance_.Epsg();
  double length = 0;
  for (int k = 0; k < dimension_; ++k) length += (to[k] - from[k]) * (to[k] - from[k]);
  const auto measure = [&](double part, const double* x, const double* tangent) {
    double beside[kRoom];
    for (int k = 0; k < dimension_; ++k) beside[k] = x[k] + way * tangent[k];
    const double value = function(x);
    return Place{part, value, (function(beside) - value) / way * std::sqrt(length)};
  };
  const auto look = [&](double part, Place& place) {
    double x[kRoom], tangent[kRoom];
    if (!EvalBetween(from, to, part, x, tangent)) return false;
    place = measure(part, x, tangent);
    return true;
  };
  std::vector<double> changes;
  const std::function<void(Place, Place, int)> search = [&](Place a, Place b, int depth) {
    Place middle;
    if (a.value * b.value < 0) {
      // False position, with the older end halved when it stays.
      for (int step = 0, last = 0; step < kSteps && b.part - a.part > kClose; ++step) {
        if (!look(std::lerp(a.part, b.part, a.value / (a.value - b.value)), middle)) break;
        if (middle.value == 0) a = b = middle;
        const bool isFirst = middle.value * a.value > 0;
        (isFirst ? a : b) = middle;
        if (last == (isFirst ? 1 : -1)) (isFirst ? b : a).value /= 2;
        last = isFirst ? 1 : -1;
      }
      changes.push_back(b.part);
      return;
    }
    const double side = a.value + b.value < 0 ? -1 : 1, width = b.part - a.part;
    if (!(side * a.slope < 0 && side * b.slope > 0) || depth == kDeepest) return;
    const double meet = (b.value - b.slope * width - a.value) / (a.slope - b.slope);
    if (side * (a.value + a.slope * meet) > 0 || !look(a.part + std::clamp(meet, 0.1 * width, 0.9 * width), middle))
      return;
    search(a, middle, depth + 1), search(middle, b, depth + 1);
  };
  double vectors[2][kRoom];
  track.GetVector(first, vectors[0]), track.GetVector(first + 1, vectors[1]);
  search(measure(0, from, vectors[0]), measure(1, to, vectors[1]), 0);
  return changes;
}

// Beside a singular place a solution's own tangent is noise: it leaves the chord by more than those of both ends do.
void VekConnectComputer::StraightenTangent(const VekMathSetOfPointsNDWithVectors& track, int first, double part,
                                           double* tangent) const {
  constexpr double kSlack = 0.01;
  double chord[VekMathImplicitSystem::kMaxUnknowns], ends[2][VekMathImplicitSystem::kMaxUnknowns];
  for (int c = 0; c < dimension_; ++c) chord[c] = track[first + 1][c] - track[first][c];
  const auto getCosine = [&](const double* way) {
    return VekMathDot(dimension_, way, chord) /
           std::sqrt(VekMathDot(dimension_, way, way) * VekMathDot(dimension_, chord, chord));
  };
  for (const int i : {0, 1}) track.GetVector(first + i, ends[i]);
  if (getCosine(tangent) >= std::min(getCosine(ends[0]), getCosine(ends[1])) - kSlack) return;
  for (int c = 0; c < dimension_; ++c) tangent[c] = std::lerp(ends[0][c], ends[1][c], part);
  const double length = std::sqrt(VekMathDot(dimension_, tangent, tangent));
  for (int c = 0; c < dimension_ && length > 0; ++c) tangent[c] /= length;
}

void VekConnectComputer::CutWhere(const std::function<double(const double*)>& function) {
  std::vector<VekBlendTrack> pieces;
  for (VekBlendTrack& whole : tracks_) {
    const std::unique_ptr<VekMathSetOfPointsNDWithVectors> points = std::move(whole.points);
    const int endDiagnostic = whole.endDiagnostic, endCode = whole.endCode;
    pieces.push_back(std::move(whole));
    const auto begin = [&] { pieces.back().points = std::make_unique<VekMathSetOfPointsNDWithVectors>(dimension_); };
    begin();
    double x[VekMathImplicitSystem::kMaxUnknowns], tangent[VekMathImplicitSystem::kMaxUnknowns];
    for (int k = 0; k < points->GetNumberOfPoints(); ++k) {
      if (k > 0)
        for (const double part : FindSignChanges(*points, k - 1, function)) {
          if (!EvalBetween((*points)[k - 1], (*points)[k], part, x, tangent)) continue;
          StraightenTangent(*points, k - 1, part, tangent);
          pieces.back().points->AddPointWithVector(x, tangent);
          pieces.back().endDiagnostic = pieces.back().endCode = 0;
          pieces.emplace_back();
          begin();
          pieces.back().points->AddPointWithVector(x, tangent);
        }
      points->GetPointWithVector(k, x, tangent);
      // A cut may lie on a point.
      const VekMathSetOfPointsND& piece = *pieces.back().points;
      if (piece.GetNumberOfPoints() != 1 || k == 0 || !piece.IsContaining(x, tolerance_.Epsg()))
        pieces.back().points->AddPointWithVector(x, tangent);
    }
    pieces.back().endDiagnostic = endDiagnostic, pieces.back().endCode = endCode;
  }
  std::erase_if(pieces, [this](const VekBlendTrack& piece) { return !CheckLength(*piece.points); });
  for (VekBlendTrack& piece : pieces) piece.configuration = FindConfiguration(*piece.points);
  tracks_ = std::move(pieces);
}

void VekConnectComputer::OrientTracks() {
  for (VekBlendTrack& track : tracks_) {
    // In the middle: ends may be singular.
    const int middle = track.points->GetNumberOfPoints() / 2;
    double tangent[VekMathImplicitSystem::kMaxUnknowns];
    track.points->GetVector(middle, tangent);
    if (system_->GetTangentOrientation(sign_, (*track.points)[middle], tangent) < 0) Reverse(track);
  }
}

void VekConnectComputer::RunUpwards(int unknown) {
  for (VekBlendTrack& track : tracks_)
    if ((*track.points)[track.points->GetNumberOfPoints() - 1][unknown] < (*track.points)[0][unknown]) Reverse(track);
}

void VekConnectComputer::Reverse(VekBlendTrack& track) {
  track.points->AutoInvert();
  std::swap(track.startDiagnostic, track.endDiagnostic), std::swap(track.startCode, track.endCode);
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

// Where the supports touch, a blend has no width: one such point stays at each end. Where they only come closer and
// closer, that is the place at which they have arrived: farther on a section is hardly defined. A blend whose size ends
// where the supports cross has an end that is as good as any.
void VekConnectComputer::RemoveDegenerateExtremities() {
  for (size_t i = 0; i < tracks_.size(); ++i) {
    VekMathSetOfPointsNDWithVectors& track = *tracks_[i].points;
    const auto isClosed = [&](const double* x) {
      const Contacts contacts = GetContacts(x);
      return contacts[0].SquareDistanceTo(contacts[1]) < tolerance_.SquareResolution();
    };
    const int count = track.GetNumberOfPoints();
    int first = 0, last = count - 1;
    while (first < count && isClosed(track[first])) ++first;
    while (last >= 0 && isClosed(track[last])) --last;
    if (first > last) continue;
    if (first > 0 && DoSupportsCross(track[0])) first = 0;
    if (last < count - 1 && DoSupportsCross(track[count - 1])) last = count - 1;
    // `isKnown`: the last point before `to` is closed, too. Else the supports may just touch there, which is an end.
    const auto arrive = [&](int from, int to, bool isKnown) {
      constexpr int kHalvings = 10;
      double open[VekMathImplicitSystem::kMaxUnknowns], closed[VekMathImplicitSystem::kMaxUnknowns],
          middle[VekMathImplicitSystem::kMaxUnknowns], work[VekMathImplicitSystem::kMaxUnknowns],
          way[VekMathImplicitSystem::kMaxUnknowns], product = 0;
      track.GetPoint(from, open), track.GetPointWithVector(to, closed, way);
      for (int k = 0; k < kHalvings; ++k) {
        if (system_->ComputeMiddlePoint(open, closed, middle, work, domain_, 0.5) != 0) return;
        const bool isMiddleClosed = isClosed(middle);
        if (k == 0 && !isKnown && !isMiddleClosed) return;
        std::copy_n(middle, dimension_, isMiddleClosed ? closed : open);
      }
      if (system_->EvalTangent(closed, work) != VekMathOK) return;
      for (int k = 0; k < dimension_; ++k) product += work[k] * way[k];
      if (product < 0) std::transform(work, work + dimension_, work, std::negate<>());
      track.ReplacePoint(to, closed), track.ReplaceVector(to, work);
    };
    if (first > 0) arrive(first, first - 1, first > 1);
    if (last < count - 1) arrive(last, last + 1, last < count - 2);
    first = std::max(0, first - 1), last = std::min(count - 1, last + 1);
    Shorten(track, first, last);
    if (initTrack_ == static_cast<int>(i)) initIndex_ = std::clamp(initIndex_ - first, 0, last - first);
  }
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
    double x[kRoom], least = std::numeric_limits<double>::infinity(), most = -least;
    for (int k = 1; k < own.GetNumberOfPoints() && least >= -tolerance_.Resolution(); ++k) {
      for (int c = 0; c < dimension_; ++c) x[c] = std::midpoint(own[k - 1][c], own[k][c]);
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
  constexpr int kRoom = VekMathImplicitSystem::kMaxUnknowns;
  constexpr double kSameWay = 1e-3;  // between both directions
  VekBlendTrack &track = tracks_[index], &other = tracks_[next];
  if (track.configuration != other.configuration || track.equation != other.equation) return false;
  const int column = sides_.GetParam(side), last = track.points->GetNumberOfPoints() - 1;
  double low, high, shift = 0;
  sides_[side].GetCurve()->GetMaxLimits().GetExtremities(low, high);
  const double turn = (high - low) * sides_[side].GetParamScale();
  // `atStart`, `atEnd`: of the first one, of the other one.
  const auto doMeet = [&](bool atStart, bool atEnd) {
    double x[kRoom], way[kRoom], y[kRoom], onward[kRoom], apart = 0, length = 0;
    track.points->GetPointWithVector(atStart ? 0 : last, x, way);
    other.points->GetPointWithVector(atEnd ? other.points->GetNumberOfPoints() - 1 : 0, y, onward);
    // Elsewhere they may touch, too, when one has gone round.
    if (std::fabs(std::remainder(x[column] - low * sides_[side].GetParamScale(), turn)) > tolerance_.Resolution())
      return false;
    shift = turn * std::round((x[column] - y[column]) / turn);
    y[column] += shift;
    const double sense = atStart == atEnd ? 1 : -1;
    for (int k = 0; k < dimension_; ++k) {
      if (std::fabs(x[k] - y[k]) > tolerance_.Resolution()) return false;
      apart += std::pow(way[k] - sense * onward[k], 2), length += way[k] * way[k];
    }
    return shift != 0 && apart <= kSameWay * kSameWay * length;
  };
  const auto turnRound = [this](size_t i) {
    const int behind = tracks_[i].points->GetNumberOfPoints() - 1;
    Reverse(tracks_[i]);
    for (int& kept : tracks_[i].pointsToKeep) kept = behind - kept;
    if (initTrack_ == static_cast<int>(i)) initIndex_ = behind - initIndex_;
  };
  if (doMeet(false, true))
    turnRound(next);
  else if (doMeet(true, false))
    turnRound(index);
  else if (!doMeet(false, false))
    return false;
  VekMathSetOfPointsNDWithVectors moved = *other.points;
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
