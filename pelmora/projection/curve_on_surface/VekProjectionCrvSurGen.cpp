#include "pelmora/projection/VekProjectionCrvSurGen.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VekCartesianPoint.h"
#include "VekCurve.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekMapX.h"
#include "VekMathDirection.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPConic.h"
#include "VekPCurve.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekPointOnSurface.h"
#include "VekProjectionCrvSurResultCurve.h"
#include "VekProjectionStarts.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/framework/VekRequireFinite.h"
#include "pelmora/projection/VekCanonicalProjectionCrvSur.h"

VekProjectionCrvSurGen::VekProjectionCrvSurGen(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               VekCurve* curve, VekSurface* surface)
    : VekProjectionCrvSurGen(factory, configuration, surface, surface ? surface->GetLimits() : VekSurLimits(), curve,
                             curve ? curve->GetLimits() : VekCrvLimits(), nullptr) {}

VekProjectionCrvSurGen::VekProjectionCrvSurGen(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               VekSurface* surface, const VekSurLimits& onSurface, VekCurve* curve,
                                               const VekCrvLimits& onCurve, const VekMathDirection* direction)
    : VekProjectionCrvSurR16(factory),
      configuration_(configuration),
      surface_(surface),
      curve_(curve),
      onSurface_(onSurface),
      onCurve_(onCurve) {
  if (!direction || direction->SquareNorm() == 0) return;
  const double length = direction->Norm();
  direction_ = *direction * (VekIsFinite(length) ? 1 / length : 1);
}

VekProjectionCrvSurGen::~VekProjectionCrvSurGen() { CleanResults(); }

void VekProjectionCrvSurGen::CleanResults() {
  points_.clear(), curves_.clear();
  currentPoint_ = currentCurve_ = -1;
}

// --- Inputs

void VekProjectionCrvSurGen::SetCurve(VekCurve* curve) {
  if (!curve) return VekOzmnull();
  CleanResults();
  curve_ = curve;
  onCurve_ = curve->GetLimits();
  boxes_.reset();
}

void VekProjectionCrvSurGen::SetSurface(VekSurface* surface) {
  if (!surface) return VekOzmnull();
  CleanResults();
  surface_ = surface;
  onSurface_ = surface->GetLimits();
  boxes_.reset();
}

void VekProjectionCrvSurGen::SetLimits(const VekCrvLimits& limits) {
  CleanResults();
  onCurve_ = limits;
  boxes_.reset();
}

void VekProjectionCrvSurGen::SetLimits(const VekSurLimits& limits) {
  CleanResults();
  onSurface_ = limits;
  boxes_.reset();
}

void VekProjectionCrvSurGen::SetCanonicalMode(int mode) {
  options_.canonicalMode = mode;
  CleanResults();
}

void VekProjectionCrvSurGen::SetBoxes(const VekMathBox& surface, const VekMathBox& curve) { boxes_ = {surface, curve}; }

// --- The run

bool VekProjectionCrvSurGen::CanMeet() const {
  if (!boxes_) return true;
  const auto& [surface, curve] = *boxes_;
  const double resolution = GetModelTolerance().Resolution();
  if (direction_ && !VekMathBox::IsIntersectingAlongDir(surface, curve, *direction_, resolution)) return false;
  const double reach = options_.maxDistance + resolution;
  return options_.maxDistance < 0 || surface.SquareDistanceTo(curve) <= reach * reach;
}

int VekProjectionCrvSurGen::RunOperator() {
  CleanResults();
  if (!GetFactory() || !surface_ || !curve_) {
    VekOzmnull();
    return 0;
  }
  try {
    Project();
  } catch (...) {  // a part of the results would look like all of them
    CleanResults();
    throw;
  }
  return 0;
}

void VekProjectionCrvSurGen::Project() {
  VekRequireFinite(*this, "VekCrvLimits", onCurve_, onSurface_);
  if (direction_) VekRequireFinite(*this, "VekMathDirection", direction_->Norm());
  if (onCurve_.IsEmpty() || onSurface_.IsEmpty() || !(onCurve_.GetLowParam() < onCurve_.GetHighParam())) return;
  if (!CanMeet()) return;
  // Of a curve near the surface, images on both sides of a pole end in one place. It takes long where the whole curve
  // has feet there.
  const double besidePoles = options_.maxDistance >= 0 ? 0.25 : 1;
  const auto pair = std::make_shared<VekProjectionPair>(GetFactory(), configuration_.Get(), curve_, onCurve_, surface_,
                                                        onSurface_, direction_ ? &*direction_ : nullptr, besidePoles);
  if (!ProjectCanonically(pair)) {
    March(pair, start_ ? start_->data() : nullptr);
    if (start_ && searchesRest_) MarchRest(*pair, besidePoles);
    if (direction_ && !start_) AddOwnImage();
  }
  MergeSamePoints(*pair);
  OrderResults();
  IndexPoints(*pair);
}

namespace {

bool IsSimple(const VekPCurve& image) { return image.IsATypeOf(VekPLine::kType) || image.IsATypeOf(VekPConic::kType); }

// Whether an arc of the image is but a point, though that of the curve, which has this length as a whole, is not.
bool HasPointedArc(const VekPCurve& image, const VekCrvLimits& limits, double length, double resolution) {
  double low, high;
  int first, last;
  limits.GetLocalExtremities(low, high, first, last);
  const double whole = limits.GetHighParam() - limits.GetLowParam();
  for (int arc = first; arc <= last; ++arc) {
    VekCrvLimits own;
    if (first < last) image.GetArcLimits(arc, own);
    const double from = arc == first ? low : own.GetLow().GetLocalParam(),
                 to = arc == last ? high : own.GetHigh().GetLocalParam();
    if ((to - from) / whole * length <= 2 * resolution) continue;
    const VekMathPoint start = image.EvalPoint(image.CreateParam(from, arc));
    const auto isAtStart = [&](double share) {
      return image.EvalPoint(image.CreateParam(std::lerp(from, to, share), arc)).DistanceTo(start) <= resolution;
    };
    if (isAtStart(0.3) && isAtStart(0.6) && isAtStart(1)) return true;
  }
  return false;
}

}  // namespace

// Null where the curve has none. `low` and `high` belong to the ends of the curve.
VekPCurve* VekProjectionCrvSurGen::CreateExactImage(VekCrvParam& low, VekCrvParam& high) {
  VekPCurve* image = nullptr;
  if (curve_->CreatePlaneImage(GetFactory(), surface_, onCurve_.GetLow(), onCurve_.GetHigh(), image, low, high) != 0)
    image = nullptr;
  if (!curve_->IsATypeOf(VekEdgeCurve::kType) || (image && IsSimple(*image))) return image;
  // The supports of an edge may tell that it is a conic, but not where they lie apart.
  if (static_cast<const VekEdgeCurve*>(curve_.Get())->GetMaxGap() > GetFactory()->GetResolution()) return image;
  VekCanonicalProjectionCrvSur conic(GetFactory(), configuration_.Get(), curve_, surface_);
  conic.SetLimits(onCurve_);
  if (conic.Run() == 0 || !conic.NextCurve()) return image;
  VekPCurve* const arc = conic.GetPCurve();
  if (!arc || arc->IsATypeOf(VekPLine::kType)) {  // seen from its edge: one of several segments
    GetFactory()->Remove(arc);
    return image;
  }
  GetFactory()->Remove(image);
  arc->GetLimits().GetExtremities(low, high);
  if (conic.GetOrientation() < 0) std::swap(low, high);
  return arc;
}

// On a plane, along its normal: lines, conics and NURBS have exact images.
bool VekProjectionCrvSurGen::ProjectCanonically(const std::shared_ptr<VekProjectionPair>& pair) {
  if (start_ || options_.canonicalMode == 0 || options_.layDown) return false;
  const VekSurface* const basic = surface_->GetBasicSurface();
  if (!basic || !basic->IsATypeOf(VekPlane::kType)) return false;
  if (direction_) {
    VekMathVector normal;
    surface_->EvalNormal(onSurface_.GetLow(), normal);
    if ((normal ^ *direction_).Norm() > pair->tolerance.RelativeEpsilon()) return false;
  }
  VekCrvParam low, high;
  VekPCurve* const image = CreateExactImage(low, high);
  if (!image) return false;
  VekSurLimits range;
  const VekCrvLimits onImage(low, high, 1);
  image->GetBoxUV(onImage, range);
  // An image that leaves the surface has to be cut; so has one that turns back or is closed, when that is asked for.
  const bool isWhole =
      onSurface_.IsContaining(range, pair->tolerance.Epsg()) && (!options_.cuspCut || IsSimple(*image)) &&
      (!options_.noClosed || image->EvalPoint(low).DistanceTo(image->EvalPoint(high)) > pair->resolution);
  if (!isWhole ||
      HasPointedArc(*image, onImage, pair->domain.GetInterval(2).Length() * pair->speed[2], pair->resolution)) {
    GetFactory()->Remove(image);
    return false;
  }
  image->SetLimits(onImage);
  auto curve = std::make_unique<VekProjectionCrvSurResultCurve>(pair, image, low, high);
  if (options_.maxDistance < 0 || curve->ComesWithin(options_.maxDistance)) curves_.push_back(std::move(curve));
  return true;
}

// Of the whole curve, what a search from the start has left over on either side.
void VekProjectionCrvSurGen::MarchRest(const VekProjectionPair& whole, double besidePoles) {
  double low = HUGE_VAL, high = -HUGE_VAL;
  for (const Curve& curve : curves_) {
    double ends[2][3];
    curve->GetUVWExtremities(ends[0], ends[1]);
    low = std::min(low, ends[0][2]), high = std::max(high, ends[1][2]);
  }
  for (const Point& point : points_) low = std::min(low, point.low), high = std::max(high, point.high);
  if (low > high) return;  // the start led nowhere
  for (const auto& [from, to] : {std::pair(onCurve_.GetLowParam(), low), std::pair(high, onCurve_.GetHighParam())})
    if ((to - from) * whole.speed[2] > whole.resolution)
      March(std::make_shared<VekProjectionPair>(GetFactory(), configuration_.Get(), curve_,
                                                VekCrvLimits(from, to, onCurve_.GetReference()), surface_, onSurface_,
                                                direction_ ? &*direction_ : nullptr, besidePoles),
            nullptr);
}

namespace {

// Whether a piece does no more than run over the many feet of one place of the curve.
bool IsSweep(const VekProjectionPair& pair, const double* from, const double* to) {
  constexpr double kShort = 10;  // resolutions
  constexpr double kFast = 10;   // times the speed of the curve
  const double way = pair.GetLengthOnCurve(from, to);
  return way <= kShort * pair.resolution && pair.GetLengthOnSurface(from, to) > kFast * way;
}

// The place of a piece whose foot serves all of it: the curve stands upright there. Where it passes a centre of
// curvature the piece may have been led aside. Null for others.
const double* FindStand(const VekProjectionPair& pair, const VekMathSetOfPointsNDWithVectors& piece) {
  constexpr double kShort = 10;  // resolutions
  const int last = piece.GetNumberOfPoints() - 1;
  if (pair.GetLengthOnCurve(piece[0], piece[last]) <= kShort * pair.resolution) return nullptr;
  for (const int own : {0, last / 2, last}) {
    const auto isUprightAt = [&](double w) {
      const double x[3] = {piece[own][0], piece[own][1], w};
      return pair.IsFoot(x);
    };
    bool isStand = true;
    for (int i = 0; i <= last && isStand; ++i)
      isStand = isUprightAt(piece[i][2]) && (i == 0 || isUprightAt(std::midpoint(piece[i - 1][2], piece[i][2])));
    if (isStand) return piece[own];
  }
  return nullptr;
}

}  // namespace

// Of a given place (u, v, w) only the branch through it is wanted; null: all there is.
void VekProjectionCrvSurGen::March(const std::shared_ptr<VekProjectionPair>& pair, const double* given) {
  std::vector<VekProjectionPlace> places, beside;
  if (given) {
    VekProjectionPlace place = {{given[0], given[1], given[2]}};
    for (const double end : {onCurve_.GetLowParam(), onCurve_.GetHighParam()})
      if (IsEnd(place.x[2], end)) place.x[2] = end;
    if ((pair->SolveAt(place.x[2], place.x) || pair->SolveAcross(place.x)) && pair->IsFoot(place.x)) places = {place};
  } else {
    VekProjectionStarts starts(*pair, options_.maxDistance);
    places = std::move(starts.places), beside = std::move(starts.beside);
  }
  std::vector<VekMarchedTrack> marched;
  std::vector<VekProjectionTrack> tracks, borders;
  for (const auto* const list : {&places, &beside})
    for (const VekProjectionPlace& start : *list) {
      if (given || pair->direction || VekIsOnTracks(*pair, borders, start.x, pair->resolution)) continue;
      if (VekProjectionTrack border = VekFollowWholeBorder(*pair, start)) borders.push_back(std::move(border));
    }
  std::vector<VekProjectionPlace> lonely;
  const size_t mostPlaces = 4 * places.size() + 1000;  // tracks cut where they cannot be told might go on for ever
  for (size_t i = 0; i < places.size(); ++i) {         // the list may grow
    const VekProjectionPlace start = places[i];
    CheckInterrupt();
    const auto isKnown = [&](const VekMarchedTrack& known) { return known.Holds(*pair, start.x); };
    if (std::any_of(marched.begin(), marched.end(), isKnown) ||
        VekIsOnTracks(*pair, borders, start.x, pair->resolution))
      continue;
    std::vector<VekProjectionTrack> found = VekMarchProjection(*pair, start);
    if (found.empty() && pair->IsFoot(start.x)) lonely.push_back(start);
    for (VekProjectionTrack& track : found) {
      VekReachEnds(*pair, *track);
      VekProjectionPlace next;
      for (const bool isEnd : {false, true})
        if (places.size() < mostPlaces &&
            (VekGoOnInside(*pair, *track, isEnd, next) || VekCrossCrease(*pair, *track, isEnd, next)))
          places.push_back(next);
      marched.emplace_back(*pair, std::move(track));
    }
  }
  const auto take = [&](const VekProjectionTrack& track) {
    for (VekProjectionTrack& piece : VekCutAtFolds(*pair, track)) {
      const int n = piece->GetNumberOfPoints();
      const double *from = (*piece)[0], *to = (*piece)[n - 1];
      bool isPoint = true, isNear = options_.maxDistance < 0 || VekComesWithin(*pair, *piece, options_.maxDistance);
      for (int i = 0; i < n && isPoint; ++i) isPoint = pair->GetLengthOnSurface(from, (*piece)[i]) <= pair->resolution;
      if (options_.layDown)
        isNear = isNear && std::min(pair->GetDistance(from), pair->GetDistance(to)) <= options_.layDownDistance;
      if (!isNear || !pair->IsFoot((*piece)[n / 2])) continue;
      if (const double* const stand = isPoint ? from : FindStand(*pair, *piece)) {
        const double ends[2][3] = {{stand[0], stand[1], from[2]}, {stand[0], stand[1], to[2]}};
        AddPoint(*pair, ends[0], ends[1]);
      } else if (!IsSweep(*pair, from, to)) {
        tracks.push_back(std::move(piece));
      }
    }
  };
  for (const VekMarchedTrack& known : marched) take(known.track);
  for (const VekProjectionTrack& border : borders) take(border);
  VekJoinTracks(*pair, tracks);
  VekDropRepeatedTracks(*pair, tracks);
  // What runs along a border, just outside, is on it. It stays a curve of its own: it is straight, and meets others at
  // an angle.
  for (const VekProjectionTrack& track : tracks)
    for (const bool isEnd : {false, true}) {
      VekProjectionPlace next;
      if (VekLeaveTrack(*pair, *track, isEnd, next)) beside.push_back(next);
    }
  for (const VekProjectionPlace& start : beside) {
    CheckInterrupt();
    if (const VekProjectionTrack track = VekFollowBorder(*pair, start, tracks))
      for (const VekProjectionTrack& piece : VekCutAtCusps(*pair, track)) take(piece);
  }
  const auto isWanted = [&](double distance) {
    return (options_.maxDistance < 0 || distance <= options_.maxDistance) &&
           (!options_.layDown || distance <= options_.layDownDistance);
  };
  for (const VekProjectionPlace& place : lonely)
    if (isWanted(pair->GetDistance(place.x))) AddPoint(*pair, place.x, place.x);
  for (const VekProjectionPair::Upright& stretch : pair->uprights) {
    if (given || !isWanted(stretch.distance)) continue;
    double ends[2][3];
    for (const int i : {0, 1}) std::copy_n(stretch.place, 2, ends[i]), ends[i][2] = i ? stretch.high : stretch.low;
    AddPoint(*pair, ends[0], ends[1]);
  }
  // Beside a pole, or where a march broke off, what is but a place may be one of an image that passes there.
  const double near = 5 * pair->resolution;
  std::erase_if(points_, [&](const Point& point) {
    const double last[3] = {point.x[0], point.x[1], point.high};
    return VekIsOnTracks(*pair, tracks, point.x, near, near) && VekIsOnTracks(*pair, tracks, last, near, near);
  });
  if (options_.closest) {
    std::vector<VekProjectionStand> stands;
    for (const Point& point : points_) stands.push_back({{point.x[0], point.x[1]}, point.low, point.high});
    tracks = VekKeepClosest(*pair, tracks, stands);
    points_.clear();
    for (const VekProjectionStand& stand : stands) {
      const double from[3] = {stand.foot[0], stand.foot[1], stand.low}, to[3] = {from[0], from[1], stand.high};
      AddPoint(*pair, from, to);
    }
  }
  // A closed image that turns back is cut there in any case: it would run over itself.
  const bool cutsClosed = GetOzmLevel(configuration_.Get(), "VekProjectionCrvSurGen::CutCurveAtSingularities") >=
                          VekOzmVersionLevel_ProjectionCrvSur_ClosureCupsPoint;
  const auto isClosed = [&](const VekProjectionTrack& track) {
    return pair->EvalFoot((*track)[0]).DistanceTo(pair->EvalFoot((*track)[track->GetNumberOfPoints() - 1])) <=
           pair->resolution;
  };
  std::vector<VekProjectionTrack> pieces;
  for (VekProjectionTrack& track : tracks)
    if (options_.cuspCut || (cutsClosed && isClosed(track)))
      for (VekProjectionTrack& piece : VekCutAtCusps(*pair, track)) pieces.push_back(std::move(piece));
    else
      pieces.push_back(std::move(track));
  tracks = std::move(pieces);
  std::stable_sort(tracks.begin(), tracks.end(),
                   [](const VekProjectionTrack& a, const VekProjectionTrack& b) { return (*a)[0][2] < (*b)[0][2]; });
  for (VekProjectionTrack& track : tracks) {
    const double *from = (*track)[0], *to = (*track)[track->GetNumberOfPoints() - 1];
    const double middle = 0.5 * (from[2] + to[2]);
    VekProjectionTrack halves[2];
    if (options_.noClosed && isClosed(track)) {
      halves[0] = VekCutTrack(*pair, track, from[2], middle);
      halves[1] = VekCutTrack(*pair, track, middle, to[2]);
    } else {
      halves[0] = std::move(track);
    }
    for (VekProjectionTrack& half : halves)
      if (half) curves_.push_back(std::make_unique<VekProjectionCrvSurResultCurve>(pair, std::move(half)));
  }
}

// --- Points

void VekProjectionCrvSurGen::AddPoint(const VekProjectionPair& pair, const double* from, const double* to) {
  constexpr double kShort = 3;  // resolutions
  if (pair.GetLengthOnCurve(from, to) <= kShort * pair.resolution && pair.HasManyFeet(from)) return;
  points_.push_back(
      {{from[0], from[1], from[2]}, from[2], to[2], std::max(pair.GetDistance(from), pair.GetDistance(to))});
}

// Stretches that project onto one place and follow each other are one; places on a curve are no results of their own.
void VekProjectionCrvSurGen::MergeSamePoints(const VekProjectionPair& pair) {
  std::sort(points_.begin(), points_.end(), [](const Point& a, const Point& b) { return a.low < b.low; });
  std::vector<Point> kept;
  const double near = std::max(pair.resolution, sameWithin_);
  for (const Point& point : points_) {
    const VekMathPoint place = pair.EvalFoot(point.x);
    const double slack = near / pair.speed[2];
    const bool isShort = point.high - point.low <= slack;
    const bool isOnCurve =
        isShort && std::any_of(curves_.begin(), curves_.end(), [&](const Curve& curve) {
          double ends[2][3];
          curve->GetUVWExtremities(ends[0], ends[1]);
          return std::any_of(ends, ends + 2, [&](const double* end) {  // also over the closing point of the curve
            return pair.EvalCurve(end).DistanceTo(pair.EvalCurve(point.x)) <= near &&
                   pair.EvalFoot(end).DistanceTo(place) <= near;
          });
        });
    if (isOnCurve) continue;
    constexpr double kAside = 5;  // a single place beside a centre of curvature, from the foot of a stretch
    const auto same = std::find_if(kept.begin(), kept.end(), [&](const Point& other) {
      const double reach = isShort && other.high - other.low > slack ? kAside * near : near;
      return point.low <= other.high + slack && pair.EvalFoot(other.x).DistanceTo(place) <= reach;
    });
    if (same == kept.end())
      kept.push_back(point);
    else
      same->high = std::max(same->high, point.high), same->distance = std::max(same->distance, point.distance);
  }
  points_ = std::move(kept);
}

void VekProjectionCrvSurGen::IndexPoints(const VekProjectionPair& pair) {
  struct Numbered {
    VekMathPoint place;
    double w;
  };
  std::vector<Numbered> known;
  const double near = std::max(pair.resolution, sameWithin_);
  const auto getIndex = [&](const double* x, double w) {
    const VekMathPoint place = pair.EvalFoot(x);
    for (size_t i = 0; i < known.size(); ++i)
      if (place.DistanceTo(known[i].place) <= near && std::fabs(w - known[i].w) * pair.speed[2] <= near)
        return static_cast<int>(i);
    known.push_back({place, w});
    return static_cast<int>(known.size()) - 1;
  };
  for (Curve& curve : curves_) {
    double ends[2][3];
    curve->GetUVWExtremities(ends[0], ends[1]);
    curve->begin = getIndex(ends[0], ends[0][2]);
    const bool isClosed = curve->IsClosed() && pair.EvalCurve(ends[0]).DistanceTo(pair.EvalCurve(ends[1])) <= near;
    curve->end = isClosed ? curve->begin : getIndex(ends[1], ends[1][2]);
  }
  if (!options_.pointIndexing) return;
  for (Point& point : points_) point.begin = getIndex(point.x, point.low), point.end = getIndex(point.x, point.high);
}

// --- Results

// After the last one there is none: what both kinds of results offer is then the other kind's.
bool VekProjectionCrvSurGen::NextPoint() {
  currentPoint_ = currentPoint_ + 1 < GetNumberOfPoints() ? currentPoint_ + 1 : -1;
  return currentPoint_ >= 0;
}

bool VekProjectionCrvSurGen::NextCurve() {
  currentCurve_ = currentCurve_ + 1 < GetNumberOfCurves() ? currentCurve_ + 1 : -1;
  return currentCurve_ >= 0;
}

void VekProjectionCrvSurGen::RaiseNoResult(const char* first, const char* getter) const {
  VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, first, getter);
}

VekProjectionCrvSurResultCurve& VekProjectionCrvSurGen::Current(const char* getter) const {
  if (currentCurve_ < 0) RaiseNoResult("NextCurve", getter);
  return *curves_[static_cast<size_t>(currentCurve_)];
}

VekProjectionCrvSurGen::Point& VekProjectionCrvSurGen::CurrentPoint(const char* getter) {
  if (currentPoint_ < 0) RaiseNoResult("NextPoint", getter);
  return points_[static_cast<size_t>(currentPoint_)];
}

VekPointOnSurface* VekProjectionCrvSurGen::GetPointOnSurface() {
  const Point& point = CurrentPoint("GetPointOnSurface");
  return GetFactory()->CreatePointOnSurface(surface_->CreateParam(point.x[0], point.x[1]), surface_);
}

VekCartesianPoint* VekProjectionCrvSurGen::GetCartesianPoint() {
  const Point& point = CurrentPoint("GetCartesianPoint");
  return GetFactory()->CreateCartesianPoint(surface_->EvalPoint(surface_->CreateParam(point.x[0], point.x[1])));
}

void VekProjectionCrvSurGen::GetPointsIndex(int& begin, int& end) {
  const Point& point = CurrentPoint("GetPointsIndex");
  begin = point.begin, end = point.end;
}

double VekProjectionCrvSurGen::GetDistance() {
  if (currentCurve_ < 0 && currentPoint_ >= 0) return CurrentPoint("GetDistance").distance;
  return Current("GetDistance").GetDistance();
}

VekPCurve* VekProjectionCrvSurGen::GetPCurve() { return Current("GetPCurve").GetPCurve(true); }

void VekProjectionCrvSurGen::GetLimitsOnCurve(VekCrvLimits& limits) {
  if (currentCurve_ < 0 && currentPoint_ >= 0) {
    const Point& point = CurrentPoint("GetLimitsOnCurve");
    limits = VekCrvLimits(point.low, point.high, curve_->GetParamReference());
  } else {
    limits = Current("GetLimitsOnCurve").GetLimitsOnCurve();
  }
}

void VekProjectionCrvSurGen::GetLimitsOnCurve(VekCrvParam& start, VekCrvParam& end) {
  VekCrvLimits limits;
  GetLimitsOnCurve(limits);
  limits.GetExtremities(start, end);
}

void VekProjectionCrvSurGen::GetLimitsOnProjection(VekCrvLimits& limits) {
  const VekPCurve* const image = Current("GetLimitsOnProjection").GetPCurve(false);
  if (!image) return VekOzmnull();
  limits = image->GetLimits();
}

void VekProjectionCrvSurGen::GetLimitsOnProjection(VekCrvParam& start, VekCrvParam& end) {
  VekCrvLimits limits;
  GetLimitsOnProjection(limits);
  limits.GetExtremities(start, end);
  if (Current("GetLimitsOnProjection").GetOrientation() < 0) std::swap(start, end);
}

void VekProjectionCrvSurGen::GetLimitsOnSurface(VekSurParam& start, VekSurParam& end) {
  double ends[2][3];
  Current("GetLimitsOnSurface").GetUVWExtremities(ends[0], ends[1]);
  start = surface_->CreateParam(ends[0][0], ends[0][1]), end = surface_->CreateParam(ends[1][0], ends[1][1]);
}

void VekProjectionCrvSurGen::GetExtremities(VekMathPoint& start, VekMathPoint& end) {
  double ends[2][3];
  const VekProjectionCrvSurResultCurve& curve = Current("GetExtremities");
  curve.GetUVWExtremities(ends[0], ends[1]);
  start = curve.GetPair().EvalFoot(ends[0]), end = curve.GetPair().EvalFoot(ends[1]);
}

void VekProjectionCrvSurGen::GetUVWExtremities(double start[3], double end[3]) {
  Current("GetPCurve").GetUVWExtremities(start, end);
}

void VekProjectionCrvSurGen::GetMiddlePoint(VekMathPoint& middle) {
  double x[3];
  const VekProjectionCrvSurResultCurve& curve = Current("GetMiddlePoint");
  curve.GetMiddle(x);
  middle = curve.GetPair().EvalFoot(x);
}

VekMapX* VekProjectionCrvSurGen::GetMapX() { return Current("GetMapX").CreateMapX().release(); }

void VekProjectionCrvSurGen::GetMappingParam(const VekCrvParam& onCurve, VekCrvParam& onProjection) {
  VekProjectionCrvSurResultCurve& curve = Current("GetMappingParam");
  if (!curve.GetLimitsOnCurve().IsContaining(onCurve, curve.GetPair().tolerance.Epsg()))
    VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "Curve", "GetMappingParam");
  const VekPCurve* const image = curve.GetPCurve(false);
  if (!image) return VekOzmnull();
  image->CreateParam(curve.GetParamOnImage(onCurve.GetParam()), onProjection);
}

void VekProjectionCrvSurGen::GetStartingPointsIndex(int& begin, int& end) {
  const VekProjectionCrvSurResultCurve& curve = Current("GetStartingPointsIndex");
  begin = curve.begin, end = curve.end;
}

// A piece that ends within the resolution of an end of the curve reaches it.
bool VekProjectionCrvSurGen::IsEnd(double w, double end) const {
  const VekTolerance& tolerance = GetModelTolerance();
  const double gap = std::fabs(w - end);
  return gap <= tolerance.Epsg() ||
         gap * curve_->EvalFirstDeriv(curve_->CreateParam(end)).Norm() <= tolerance.Resolution();
}

bool VekProjectionCrvSurGen::IsComplete() {
  if (currentCurve_ >= 0 && currentPoint_ >= 0) return false;
  if (currentCurve_ < 0 && currentPoint_ < 0) Current("IsComplete");
  VekCrvLimits limits;
  GetLimitsOnCurve(limits);
  return IsEnd(limits.GetLowParam(), onCurve_.GetLowParam()) && IsEnd(limits.GetHighParam(), onCurve_.GetHighParam());
}
bool VekProjectionCrvSurGen::IsPartial() {
  if (currentCurve_ < 0 && currentPoint_ < 0) Current("IsPartial");
  return !IsComplete();
}
bool VekProjectionCrvSurGen::IsCompletelyOnSurface() {
  if (currentCurve_ < 0 && currentPoint_ < 0) Current("IsCompletelyOnSurface");
  return IsComplete() && GetDistance() <= GetModelTolerance().Resolution();
}
bool VekProjectionCrvSurGen::IsPartiallyOnSurface() {
  if (currentCurve_ < 0 && currentPoint_ < 0) Current("IsPartiallyOnSurface");
  return IsPartial() && GetDistance() <= GetModelTolerance().Resolution();
}
