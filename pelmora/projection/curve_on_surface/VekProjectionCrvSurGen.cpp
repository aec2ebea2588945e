/*
 * Projects a curve onto a surface, along the normals or along a given direction, and delivers
 * continuous images as curves and stretches that fall onto one place as points. A run clears the
 * old results, tries exact images on a plane, then ProjectOnTwin, and marches along the curve only
 * if neither succeeds. The raw points are then merged, the results ordered and their ends
 * numbered. Callers step through them with NextCurve and NextPoint, and the getters answer for the
 * current one. Setters for geometry and limits discard the results and the boxes, so boxes have to
 * be given after them.
 */
#include "pelmora/projection/VekProjectionCrvSurGen.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VekCartesianPoint.h"
#include "VekConic.h"
#include "VekCurve.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekLine.h"
#include "VekMapX.h"
#include "VekMathDirection.h"
#include "VekOzmnull.h"
#include "VekPConic.h"
#include "VekPCurve.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekPointOnSurface.h"
#include "VekProjectionCrvSurResultCurve.h"
#include "VekProjectionPair.h"
#include "VekReportIf.h"
#include "VekSearchedPart.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "VekWidenedBound.h"
#include "pelmora/comparison/VekExtractSameTangentVORNE.h"
#include "pelmora/framework/VekGeoTools.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/framework/VekRequireFinite.h"
#include "pelmora/projection/VekCanonicalProjectionCrvSur.h"

// Null geometry gets default limits here instead of being dereferenced; RunOperator then refuses
// to run.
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
  // A direction of length zero counts as none, which means projection along the normals.
  if (!direction || direction->SquareNorm() == 0) return;
  const double length = direction->Norm();
  // A length that is not finite is left in place, since dividing by infinity would hide it; the
  // check in Project can then still find it.
  direction_ = *direction * (VekIsFinite(length) ? 1 / length : 1);
}

VekProjectionCrvSurGen::~VekProjectionCrvSurGen() { CleanResults(); }

// Index -1 stands before the first result, so a Next call has to precede the getters.
void VekProjectionCrvSurGen::CleanResults() {
  points_.clear(), curves_.clear();
  currentPoint_ = currentCurve_ = -1;
}

// --- Inputs

void VekProjectionCrvSurGen::SetCurve(VekCurve* curve) {
  // A refused curve leaves the operator with its former input and results.
  if (!VekIsGiven(curve)) return VekOzmnull();
  CleanResults();
  curve_ = curve;
  // Limits set earlier are replaced by those of the new curve, so SetLimits has to come after this
  // call.
  onCurve_ = curve->GetLimits();
  boxes_.reset();
}

void VekProjectionCrvSurGen::SetSurface(VekSurface* surface) {
  if (!VekIsGiven(surface)) return VekOzmnull();
  CleanResults();
  surface_ = surface;
  // Here too the limits restart from the new surface.
  onSurface_ = surface->GetLimits();
  boxes_.reset();
}

void VekProjectionCrvSurGen::SetLimits(const VekCrvLimits& limits) {
  CleanResults();
  onCurve_ = limits;
  // The boxes may have been made for other limits and could wrongly rule out a meeting.
  boxes_.reset();
}

void VekProjectionCrvSurGen::SetLimits(const VekSurLimits& limits) {
  CleanResults();
  onSurface_ = limits;
  boxes_.reset();
}

void VekProjectionCrvSurGen::SetCanonicalMode(int mode) {
  // Mode 0 makes ProjectCanonically give up at once. Geometry and limits stay the same, so the
  // boxes may stay too.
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
  // A negative maximum means no bound, and the test below looks at that first. A maximum of 5 with
  // a resolution of 0.001 compares the squared distance with 5.001 squared.
  const double reach = options_.maxDistance + resolution;
  return options_.maxDistance < 0 || surface.SquareDistanceTo(curve) <= reach * reach;
}

int VekProjectionCrvSurGen::RunOperator() {
  CleanResults();
  if (VekReportIf(!GetFactory() || !VekIsGiven(surface_) || !VekIsGiven(curve_))) return 0;
  // Not used by name: the objects have to exist while Project runs, and they are destroyed on
  // leaving the function, also when it throws.
  const VekWidenedBound reaching[] = {{options_.maxDistance, GetModelTolerance()},
                                      {options_.layDownDistance, GetModelTolerance()}};
  try {
    Project();
  } catch (...) {  // a part of the results would look like all of them
    CleanResults();
    throw;
  }
  return 0;
}

std::shared_ptr<VekProjectionPair> VekProjectionCrvSurGen::CreatePair(const VekCrvLimits& onCurve) const {
  return CreatePair(onCurve, onSurface_);
}

std::shared_ptr<VekProjectionPair> VekProjectionCrvSurGen::CreatePair(const VekCrvLimits& onCurve,
                                                                      const VekSurLimits& onSurface) const {
  // When the curve is near the surface, images on both sides of a pole must end in one place. That takes long where the
  // whole curve has feet at the pole, so it is done for such curves only.
  const double besidePoles = options_.maxDistance >= 0 ? 0.25 : 1;
  auto pair = std::make_shared<VekProjectionPair>(GetFactory(), configuration_.Get(), curve_, onCurve, surface_,
                                                  onSurface, direction_ ? &*direction_ : nullptr, besidePoles);
  // The pair is changed before it is handed out, so all users of it see the same value.
  if (isAxisRounded_) pair->onAxis = pair->resolution;
  return pair;
}

// The whole run in order. Each early return leaves the results empty, as RunOperator has just
// cleared them.
void VekProjectionCrvSurGen::Project() {
  VekRequireFinite(*this, "VekCrvLimits", onCurve_, onSurface_);
  if (direction_) VekRequireFinite(*this, "VekMathDirection", direction_->Norm());
  // Written as a negated comparison, the last test turns away a curve part of no length as well as
  // a reversed one.
  if (onCurve_.IsEmpty() || onSurface_.IsEmpty() || !(onCurve_.GetLowParam() < onCurve_.GetHighParam())) return;
  if (!CanMeet()) return;
  // The member itself changes, so IsComplete later measures the results against one turn and not
  // against the limits first given.
  onCurve_ = VekGetOneTurn(*curve_, onCurve_);
  std::shared_ptr<VekProjectionPair> pair = CreatePair(onCurve_);
  // ProjectOnTwin is called only when the exact way has failed, and marching starts only when both
  // have.
  if (!ProjectCanonically(pair) && !ProjectOnTwin(pair)) {
    const VekCrvLimits part = VekGetSearchedPart(*curve_, onCurve_);
    // A pair carries the limits it was made with, so narrower limits need a new one.
    if (part != onCurve_) onCurve_ = part, pair = CreatePair(part);
    IgnoreKinks(*pair);
    March(pair, start_ ? start_->data() : nullptr);
    // With a start, the march follows only what is connected to it; the rest of the curve is
    // searched only on request.
    if (start_ && searchesRest_) MarchRest(*pair);
    if (direction_ && !start_) AddOwnImage();
  }
  // Merging comes first because it removes points, and ordering comes before numbering so that the
  // indices follow the final order.
  MergeSamePoints(*pair);
  OrderResults();
  IndexPoints(*pair);
}

namespace {

bool IsSimple(const VekPCurve& image) {
  return image.IsATypeOf(VekPLine::kType) || dynamic_cast<const VekPConic*>(&image);
}

// Whether an arc of the image is but a point, though that of the curve, which has this length as a whole, is not.
bool HasPointedArc(const VekPCurve& image, const VekCrvLimits& limits, double length, double resolution) {
  double low, high;
  int first, last;
  limits.GetLocalExtremities(low, high, first, last);
  const double whole = limits.GetHighParam() - limits.GetLowParam();
  for (int arc = first; arc <= last; ++arc) {
    VekCrvLimits own;
    // With a single arc both bounds come from the limits, so its own limits are not needed.
    if (first < last) image.GetArcLimits(arc, own);
    const double from = arc == first ? low : own.GetLow().GetLocalParam(),
                 to = arc == last ? high : own.GetHigh().GetLocalParam();
    // The parameter share estimates how long the piece of the curve is: an arc over 1 of 4 units
    // on a curve of length 8 counts as 2. If that is already next to nothing, a pointed image is
    // no surprise.
    if ((to - from) / whole * length <= 2 * resolution) continue;
    const VekMathPoint start = image.EvalPoint(image.CreateParam(from, arc));
    const auto isAtStart = [&](double share) {
      return image.EvalPoint(image.CreateParam(std::lerp(from, to, share), arc)).DistanceTo(start) <= resolution;
    };
    // The end alone would not do, since a closed arc also returns to its start; the places between
    // tell them apart.
    if (isAtStart(0.3) && isAtStart(0.6) && isAtStart(1)) return true;
  }
  return false;
}

}  // namespace

// Null where the part of the curve has none. `low` and `high` belong to its ends.
VekPCurve* VekProjectionCrvSurGen::CreateExactImage(const VekCrvLimits& part, VekCrvParam& low, VekCrvParam& high) {
  VekPCurve* image = nullptr;
  // A result other than 0 means failure, and whatever the pointer holds then is not used.
  if (curve_->CreatePlaneImage(GetFactory(), surface_, part.GetLow(), part.GetHigh(), image, low, high) != 0)
    image = nullptr;
  if (!curve_->IsATypeOf(VekEdgeCurve::kType) || (image && IsSimple(*image))) return image;
  // The supports of an edge may show that it is a conic, unless they lie apart.
  if (static_cast<const VekEdgeCurve*>(curve_.Get())->GetMaxGap() > GetFactory()->GetResolution()) return image;
  // Reached only for an edge whose image is missing or is neither a line nor a conic.
  VekCanonicalProjectionCrvSur conic(GetFactory(), configuration_.Get(), curve_, surface_);
  conic.SetLimits(part);
  if (conic.Run() == 0 || !conic.NextCurve()) return image;
  VekPCurve* const arc = conic.GetPCurve();
  if (!arc || arc->IsATypeOf(VekPLine::kType)) {  // seen from its edge: one of several segments
    // Images belong to the factory, so one that is not returned has to be removed from it.
    GetFactory()->Remove(arc);
    return image;
  }
  GetFactory()->Remove(image);
  arc->GetLimits().GetExtremities(low, high);
  // An arc that runs against the curve has its ends exchanged, so that low still belongs to the
  // start of the part.
  if (conic.GetOrientation() < 0) std::swap(low, high);
  return arc;
}

bool VekProjectionCrvSurGen::IsUprightOnPlane() const {
  const VekSurface* const basic = surface_ ? surface_->GetBasicSurface() : nullptr;
  if (!basic || !basic->IsATypeOf(VekPlane::kType)) return false;
  // Without a direction the projection follows the normal anyway.
  if (!direction_) return true;
  VekMathVector normal;
  surface_->EvalNormal(onSurface_.GetLow(), normal);
  // For unit vectors this length is the sine of the angle between them, so a direction opposite to
  // the normal passes as well.
  return (normal ^ *direction_).Norm() <= GetModelTolerance().RelativeEpsilon();
}

// Whether an end of the curve has its foot clearly beside the limits. Then an exact image would have to be cut, and a
// long curve above many small planes has none of them made in vain.
bool VekProjectionCrvSurGen::EndsBesidePlane() const {
  constexpr double kClearly = 10;  // resolutions
  const VekMathPoint origin = surface_->EvalPoint(onSurface_.GetLow());
  VekMathVector along[2];
  surface_->EvalFirstDeriv(onSurface_.GetLow(), along[0], along[1]);
  double low[2], high[2];
  onSurface_.GetExtremities(low[0], low[1], high[0], high[1]);
  const double clearly = kClearly * GetModelTolerance().Resolution();
  for (const VekCrvParam& end : {onCurve_.GetLow(), onCurve_.GetHigh()}) {
    const VekMathVector arm = curve_->EvalPoint(end) - origin;
    for (const int k : {0, 1}) {
      // Removing the share along the other derivative leaves the vector square to the border,
      // which is right for skewed axes too. For derivatives (2, 1, 0) and (0, 1, 0) it is (2, 0,
      // 0), and an arm of (6, 5, 0) lies 6 from the border.
      const VekMathVector across = along[k] - along[1 - k] * (along[k] * along[1 - k] / along[1 - k].SquareNorm());
      const double length = across.Norm(), place = arm * across / length;  // from the border
      // The parameter width times the length gives the real width of the plane in this direction.
      if (place < -clearly || place > (high[k] - low[k]) * length + clearly) return true;
    }
  }
  return false;
}

// On a plane, along its normal: lines, conics and NURBS have exact images.
bool VekProjectionCrvSurGen::ProjectCanonically(const std::shared_ptr<VekProjectionPair>& pair) {
  // A given start asks for one particular image and laying down for another kind of result, so
  // neither can be served here.
  if (start_ || options_.canonicalMode == 0 || options_.layDown || !IsUprightOnPlane() || EndsBesidePlane())
    return false;
  const std::vector<VekCrvLimits> parts = CutAtUprightPlaces();
  // All parts must succeed: after one failure the images already made are dropped, and the caller
  // searches the whole curve in another way. A single part can use the pair that exists already.
  for (const VekCrvLimits& part : parts)
    if (!AddExactImage(parts.size() > 1 ? CreatePair(part) : pair)) {
      curves_.clear();
      return false;
    }
  return true;
}

// The curve, or its parts between the places where it stands upright on the plane, if it shall be cut there.
std::vector<VekCrvLimits> VekProjectionCrvSurGen::CutAtUprightPlaces() const {
  std::vector<VekCrvLimits> parts = {onCurve_};
  // Lines and conics stay whole even when cutting is asked for.
  if (!options_.cuspCut || curve_->IsATypeOf(VekLine::kType) || curve_->IsATypeOf(VekConic::kType)) return parts;
  VekMathVector normal;
  surface_->EvalNormal(onSurface_.GetLow(), normal);
  VekExtractSameTangentVORNE upright(GetFactory(), configuration_.Get(), curve_, VekMathDirection(normal));
  upright.SetOption(true);
  upright.SetTolerance(GetModelTolerance().Resolution());
  upright.SetLimits(VekGetSearchedPart(*curve_, onCurve_));
  upright.Run();
  std::vector<VekCrvParam> cuts;
  for (upright.BeginningPoint(); upright.NextPoint();) {
    VekCrvParam cut;
    upright.GetParam(cut);
    // A cut at an end would create a part without length.
    if (!IsEnd(cut.GetParam(), onCurve_.GetLowParam()) && !IsEnd(cut.GetParam(), onCurve_.GetHighParam()))
      cuts.push_back(cut);
  }
  // The loop below splits the last part each time, which works only for rising cuts.
  std::sort(cuts.begin(), cuts.end());
  for (const VekCrvParam& cut : cuts) {
    // Limits 0 to 10 with cuts at 3 and 7 become 0 to 3 and 3 to 10, then 0 to 3, 3 to 7 and 7 to
    // 10.
    parts.push_back(parts.back());
    parts[parts.size() - 2].SetHigh(cut), parts.back().SetLow(cut);
  }
  return parts;
}

// False when the part of the curve has no exact image, or one that must be cut.
bool VekProjectionCrvSurGen::AddExactImage(const std::shared_ptr<VekProjectionPair>& pair) {
  VekCrvParam low, high;
  VekPCurve* const image = CreateExactImage(pair->onCurve, low, high);
  if (!image) return false;
  const VekCrvLimits onImage(low, high, 1);
  // The box in parameters is enough to decide whether the image stays inside the limits of the
  // surface.
  const VekSurLimits range = image->GetBoxUV(onImage);
  // An image that leaves the surface has to be cut; so has a closed one, when that is asked for, and an arc that runs
  // over the start of a whole circle.
  const bool isWhole =
      image->GetMaxLimits().IsContaining(onImage, pair->tolerance.Epsg()) &&
      onSurface_.IsContaining(range, pair->tolerance.Epsg()) &&
      (!options_.noClosed || image->EvalPoint(low).DistanceTo(image->EvalPoint(high)) > pair->resolution);
  // HasPointedArc gets the estimated length of the curve, its parameter width times its speed, and
  // rejects an image that shrinks to a point where the curve does not.
  if (!isWhole ||
      HasPointedArc(*image, onImage, pair->domain.GetInterval(2).Length() * pair->speed[2], pair->resolution)) {
    GetFactory()->Remove(image);
    return false;
  }
  image->SetLimits(onImage);
  auto curve = std::make_unique<VekProjectionCrvSurResultCurve>(pair, image, low, high);
  // An image that is too far away is left out, yet the answer is still true: the part has been
  // dealt with, and a march would gain nothing.
  if (options_.maxDistance < 0 || curve->ComesWithin(options_.maxDistance)) curves_.push_back(std::move(curve));
  return true;
}

// Searches the parts of the whole curve on either side that the search from the start has left out.
void VekProjectionCrvSurGen::MarchRest(const VekProjectionPair& whole) {
  // Collects the range of the curve that is covered by results, starting from an empty one whose
  // low exceeds its high.
  double low = HUGE_VAL, high = -HUGE_VAL;
  for (const Curve& curve : curves_) {
    double ends[2][3];
    curve->GetUVWExtremities(ends[0], ends[1]);
    low = std::min(low, ends[0][2]), high = std::max(high, ends[1][2]);
  }
  for (const Point& point : points_) low = std::min(low, point.low), high = std::max(high, point.high);
  if (low > high) return;  // the start led nowhere
  // With a curve from 0 to 10 and results from 3 to 6, the pieces are 0 to 3 and 6 to 10. Both are
  // fixed before the first march, so what it adds does not shift the second.
  for (const auto& [from, to] : {std::pair(onCurve_.GetLowParam(), low), std::pair(high, onCurve_.GetHighParam())})
    if ((to - from) * whole.speed[2] > whole.resolution)
      March(CreatePair(VekCrvLimits(from, to, onCurve_.GetReference())), nullptr);
}

// --- Points

void VekProjectionCrvSurGen::AddPoint(const VekProjectionPair& pair, const double* from, const double* to) {
  constexpr double kShort = 3, kTouch = 10;  // resolutions
  const double length = pair.GetLengthOnCurve(from, to);
  // Very short stretches where one end has many feet are dropped.
  if (length <= kShort * pair.resolution && (pair.HasManyFeet(from) || pair.HasManyFeet(to))) return;
  double low = from[2], high = to[2];
  // How long a curve stays within the resolution of the place that it touches is no more than rounding.
  if (length <= kTouch * pair.resolution &&
      !(IsEnd(low, onCurve_.GetLowParam()) && IsEnd(high, onCurve_.GetHighParam())))
    low = high = IsEnd(low, onCurve_.GetLowParam())     ? low
                 : IsEnd(high, onCurve_.GetHighParam()) ? high
                                                        : std::midpoint(low, high);
  // The larger distance of both ends is kept.
  points_.push_back({{from[0], from[1], low}, low, high, std::max(pair.GetDistance(from), pair.GetDistance(to))});
}

// A closed curve ends where it starts. Returns how long it is by its parameter, and for others infinity.
double VekProjectionCrvSurGen::GetRound(const VekProjectionPair& pair) const {
  const double low[] = {0, 0, onCurve_.GetLowParam()}, high[] = {0, 0, onCurve_.GetHighParam()};
  const bool isClosed = pair.EvalCurve(low).DistanceTo(pair.EvalCurve(high)) <= std::max(pair.resolution, sameWithin_);
  // Infinity lets the callers use one formula: the way round over the closing point is then longer
  // than the direct one and drops out of the minimum.
  return isClosed ? high[2] - low[2] : HUGE_VAL;
}

// Stretches that project onto one place and follow each other are one; places on a curve are no results of their own.
void VekProjectionCrvSurGen::MergeSamePoints(const VekProjectionPair& pair) {
  // After sorting, a stretch can only continue one that begins no later, so kept entries need to
  // grow at their high end alone.
  std::sort(points_.begin(), points_.end(), [](const Point& a, const Point& b) { return a.low < b.low; });
  std::vector<Point> kept;
  const double near = std::max(pair.resolution, sameWithin_), round = GetRound(pair);
  for (const Point& point : points_) {
    const VekMathPoint place = pair.EvalFoot(point.x);
    // Turns a distance into a parameter difference: 0.001 at speed 2 is 0.0005.
    const double slack = near / pair.speed[2];
    const bool isShort = point.high - point.low <= slack;
    const bool isOnCurve =
        isShort && std::any_of(curves_.begin(), curves_.end(), [&](const Curve& curve) {
          double ends[2][3];
          curve->GetUVWExtremities(ends[0], ends[1]);
          return std::any_of(ends, ends + 2, [&](const double* end) {  // also over the closing point of the curve
            // Both the place on the curve and its foot must agree. The foot alone would also drop
            // a point where another part of the curve passes over the end.
            return pair.EvalCurve(end).DistanceTo(pair.EvalCurve(point.x)) <= near &&
                   pair.EvalFoot(end).DistanceTo(place) <= near;
          });
        });
    if (isOnCurve) continue;
    // A single place may stand beside the foot of a stretch, at a centre of curvature, and where the curve touches a
    // border or a fold several are found for one.
    constexpr double kAside = 5;
    const auto same = std::find_if(kept.begin(), kept.end(), [&](const Point& other) {
      const bool isSingle = isShort && other.high - other.low <= slack;
      // Negative when the two overlap, which counts as following each other for stretches.
      const double apart = point.low - other.high;
      // Single places get five times the slack and may also meet over the closing point; stretches
      // must follow directly.
      return (isSingle ? std::min(apart, round - apart) <= kAside * slack : apart <= slack) &&
             pair.EvalFoot(other.x).DistanceTo(place) <= (isShort ? kAside : 1) * near;
    });
    if (same == kept.end())
      kept.push_back(point);
    else if (isShort && same->high - same->low <= slack)
      *same = pair.GetMiss(point.x) < pair.GetMiss(same->x) ? point : *same;
    else
      same->high = std::max(same->high, point.high), same->distance = std::max(same->distance, point.distance);
  }
  points_ = std::move(kept);
}

// Gives ends that coincide the same number, counted from 0 in the order in which they are met, so
// that callers can see which results join.
void VekProjectionCrvSurGen::IndexPoints(const VekProjectionPair& pair) {
  struct Numbered {
    VekMathPoint place;
    double w;
  };
  std::vector<Numbered> known;
  const double near = std::max(pair.resolution, sameWithin_), round = GetRound(pair);
  const auto getIndex = [&](const double* x, double w) {
    const VekMathPoint place = pair.EvalFoot(x);
    for (size_t i = 0; i < known.size(); ++i) {
      // On a closed curve from 0 to 10, w 0.0001 and 9.9999 are 0.0002 apart over the closing
      // point and can share a number.
      const double apart = std::fabs(w - known[i].w);
      // The foot and the place on the curve must both match, so where an image crosses itself the
      // two passages keep their own numbers.
      if (place.DistanceTo(known[i].place) <= near && std::min(apart, std::fabs(round - apart)) * pair.speed[2] <= near)
        return static_cast<int>(i);
    }
    known.push_back({place, w});
    return static_cast<int>(known.size()) - 1;
  };
  for (Curve& curve : curves_) {
    double ends[2][3];
    curve->GetUVWExtremities(ends[0], ends[1]);
    curve->begin = getIndex(ends[0], ends[0][2]);
    // The image may close while the curve does not, as below a turn of a helix; the end then gets
    // a number of its own.
    const bool isClosed = curve->IsClosed() && pair.EvalCurve(ends[0]).DistanceTo(pair.EvalCurve(ends[1])) <= near;
    curve->end = isClosed ? curve->begin : getIndex(ends[1], ends[1][2]);
  }
  if (!options_.pointIndexing) return;
  // Points come after the curves and reuse their numbers where they touch an end.
  for (Point& point : points_) point.begin = getIndex(point.x, point.low), point.end = getIndex(point.x, point.high);
}

// --- Results

// After the last one there is no current point, and queries that both kinds of results answer refer to the current
// curve.
bool VekProjectionCrvSurGen::NextPoint() {
  // As -1 also stands before the first point, a further call after the end starts over.
  currentPoint_ = currentPoint_ + 1 < GetNumberOfPoints() ? currentPoint_ + 1 : -1;
  return currentPoint_ >= 0;
}

bool VekProjectionCrvSurGen::NextCurve() {
  // Running through all curves is what lets the shared getters turn to the points.
  currentCurve_ = currentCurve_ + 1 < GetNumberOfCurves() ? currentCurve_ + 1 : -1;
  return currentCurve_ >= 0;
}

// The callers index the results directly after this, so it must not return.
void VekProjectionCrvSurGen::RaiseNoResult(const char* first, const char* getter) const {
  VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, first, getter);
}

VekProjectionCrvSurResultCurve& VekProjectionCrvSurGen::Current(const char* getter) const {
  // Names the call that is missing, NextCurve, and the getter that needed it.
  if (currentCurve_ < 0) RaiseNoResult("NextCurve", getter);
  return *curves_[static_cast<size_t>(currentCurve_)];
}

VekProjectionCrvSurGen::Point& VekProjectionCrvSurGen::CurrentPoint(const char* getter) {
  if (currentPoint_ < 0) RaiseNoResult("NextPoint", getter);
  return points_[static_cast<size_t>(currentPoint_)];
}

VekPointOnSurface* VekProjectionCrvSurGen::GetPointOnSurface() {
  const Point& point = CurrentPoint("GetPointOnSurface");
  // Every call creates a new object in the factory, so callers should keep the result instead of
  // asking again.
  return GetFactory()->CreatePointOnSurface(surface_->CreateParam(point.x[0], point.x[1]), surface_);
}

VekCartesianPoint* VekProjectionCrvSurGen::GetCartesianPoint() {
  const Point& point = CurrentPoint("GetCartesianPoint");
  return GetFactory()->CreateCartesianPoint(surface_->EvalPoint(surface_->CreateParam(point.x[0], point.x[1])));
}

void VekProjectionCrvSurGen::GetPointsIndex(int& begin, int& end) {
  const Point& point = CurrentPoint("GetPointsIndex");
  // These are assigned by a run only when point indexing is switched on.
  begin = point.begin, end = point.end;
}

double VekProjectionCrvSurGen::GetDistance() {
  // The current curve has precedence. With neither a curve nor a point, Current raises the error.
  if (currentCurve_ < 0 && currentPoint_ >= 0) return CurrentPoint("GetDistance").distance;
  return Current("GetDistance").GetDistance();
}

VekPCurve* VekProjectionCrvSurGen::GetPCurve() { return Current("GetPCurve").GetPCurve(true); }

void VekProjectionCrvSurGen::GetLimitsOnCurve(VekCrvLimits& limits) {
  if (currentCurve_ < 0 && currentPoint_ >= 0) {
    const Point& point = CurrentPoint("GetLimitsOnCurve");
    // For a point this is the stretch of the curve that falls onto it; both bounds are equal for a
    // single place.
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
  // Without an image the limits of the caller stay untouched.
  if (!image) return VekOzmnull();
  limits = image->GetLimits();
}

void VekProjectionCrvSurGen::GetLimitsOnProjection(VekCrvParam& start, VekCrvParam& end) {
  VekCrvLimits limits;
  GetLimitsOnProjection(limits);
  limits.GetExtremities(start, end);
  // The start is to match the start of the curve: an image with limits 0 to 5 that runs against it
  // gives 5 and 0.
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
  // The feet are evaluated through the pair with which the curve was found, not through the image.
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

// The caller takes over the ownership of the map.
VekMapX* VekProjectionCrvSurGen::GetMapX() { return Current("GetMapX").CreateMapX().release(); }

void VekProjectionCrvSurGen::GetMappingParam(const VekCrvParam& onCurve, VekCrvParam& onProjection) {
  VekProjectionCrvSurResultCurve& curve = Current("GetMappingParam");
  // Only parameters within the part that this image covers have a counterpart, so others raise an
  // error instead of being extrapolated.
  if (!curve.GetLimitsOnCurve().IsContaining(onCurve, curve.GetPair().tolerance.Epsg()))
    VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "Curve", "GetMappingParam");
  const VekPCurve* const image = curve.GetPCurve(false);
  if (!image) return VekOzmnull();
  image->CreateParam(curve.GetParamOnImage(onCurve.GetParam()), onProjection);
}

void VekProjectionCrvSurGen::GetStartingPointsIndex(int& begin, int& end) {
  const VekProjectionCrvSurResultCurve& curve = Current("GetStartingPointsIndex");
  // Both are equal when the image and its part of the curve are closed.
  begin = curve.begin, end = curve.end;
}

// A piece that ends within the resolution of an end of the curve reaches it. The speed there does not tell: many curves
// stand still at their ends.
bool VekProjectionCrvSurGen::IsEnd(double w, double end) const {
  const VekTolerance& tolerance = GetModelTolerance();
  // Equal parameters settle it cheaply; only otherwise are the places on the curve compared, which
  // catches ends where a visible step in the parameter hardly moves the point.
  return std::fabs(w - end) <= tolerance.Epsg() ||
         VekGeoTools::VekGetConfusion(GetFactory(), configuration_.Get(), curve_->CreateParam(w),
                                      curve_->CreateParam(end), curve_, tolerance.Resolution(), 0);
}

bool VekProjectionCrvSurGen::IsComplete() {
  // With a current curve and a current point at once the question has no single answer, and the
  // result is false.
  if (currentCurve_ >= 0 && currentPoint_ >= 0) return false;
  // Called only for the error it raises when there is no current result.
  if (currentCurve_ < 0 && currentPoint_ < 0) Current("IsComplete");
  VekCrvLimits limits;
  GetLimitsOnCurve(limits);
  return IsEnd(limits.GetLowParam(), onCurve_.GetLowParam()) && IsEnd(limits.GetHighParam(), onCurve_.GetHighParam());
}
bool VekProjectionCrvSurGen::IsPartial() {
  if (currentCurve_ < 0 && currentPoint_ < 0) Current("IsPartial");
  // The plain opposite, so it is true when a curve and a point are both current.
  return !IsComplete();
}
bool VekProjectionCrvSurGen::IsCompletelyOnSurface() {
  if (currentCurve_ < 0 && currentPoint_ < 0) Current("IsCompletelyOnSurface");
  // The distance is asked for only if the result covers the whole curve.
  return IsComplete() && GetDistance() <= GetModelTolerance().Resolution();
}
bool VekProjectionCrvSurGen::IsPartiallyOnSurface() {
  if (currentCurve_ < 0 && currentPoint_ < 0) Current("IsPartiallyOnSurface");
  // The same distance test for a result that misses at least one end of the curve.
  return IsPartial() && GetDistance() <= GetModelTolerance().Resolution();
}
