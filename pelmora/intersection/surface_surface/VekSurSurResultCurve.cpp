/*
 * Holds a curve along which two surfaces meet, as a track of places (u1, v1, u2, v2) with
 * directions, and answers questions about it: its ends, length, sides, and whether a place lies on
 * it. Surfaces, resolution and solvers come from a pair that the curves cut from one another
 * share. Construction data, where present, stands beside the track row by row and goes before it
 * for ends and end tangents. Signatures and the reach are worked out when first asked for and then
 * kept; the kind of contact builds on the signature. Cutting keeps the front part here and returns
 * the rest as a new curve.
 */
#include "pelmora/intersection/VekSurSurResultCurve.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <optional>

#include "VekCrvLimits.h"
#include "VekCrvParam.h"
#include "VekFactoryTools.h"
#include "VekIntCurve.h"
#include "VekMathConstants.h"
#include "VekMathCurvature.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekSurSurPair.h"
#include "VekSurSurResultPoint.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/intersection/GetCrossingAndSignature.h"

namespace {

// Without a domain, the surfaces are taken within their own limits. A domain has the unknowns in
// the order u1, v1, u2, v2, so the second surface finds its ranges at 2 and 3; the parameter
// reference still comes from the surface.
std::shared_ptr<VekSurSurPair> MakePair(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                        VekSurface* first, VekSurface* second, const VekMathIntervalND* domain) {
  VekSurface* const surfaces[2] = {first, second};
  VekSurLimits limits[2];
  for (int i = 0; i < 2; ++i) {
    limits[i] = surfaces[i]->GetLimits();
    if (domain)
      limits[i] = VekSurLimits(domain->GetMin(2 * i), domain->GetMin(2 * i + 1), domain->GetMax(2 * i),
                               domain->GetMax(2 * i + 1), surfaces[i]->GetParamReference());
  }
  return std::make_shared<VekSurSurPair>(factory, configuration, surfaces, limits);
}

// Where a crease of each surface runs along a curve, four sheets meet there. The surfaces cross if those of the second
// one lie on both sides of the first: 1 or -1, as the curve runs along the product of the normals or against it. Else
// one rests on the other: 0. Returns nothing where two sheets touch, so that only their curvature could tell.
std::optional<int> FindCrossingOnCreases(const VekSurSurPair& pair, const VekCrease* const creases[2],
                                         const VekMathSetOfPointsNDWithVectors& track) {
  // Two ways into sheets that differ by less than this sine, in the same direction, count as
  // touching: their order around the curve would be a matter of rounding.
  constexpr double kLeastSine = 1e-4;
  double x[4], t[4];
  track.GetPointWithVector(track.GetNumberOfPoints() / 2, x, t);
  VekMathVector along, sheets[2][2];  // ways from the curve into them: below and above each crease
  int sense = 1;
  for (const int side : {0, 1}) {
    for (const int above : {0, 1}) {
      const auto& [k, value] = *creases[side];
      // The value of a crease belongs to the sheet that begins there, so the next smaller number
      // is enough to evaluate the sheet below.
      x[k] = above ? value : std::nextafter(value, -HUGE_VAL);
      VekMathVector slopes[2];
      pair.surface[side]->EvalFirstDeriv(pair.CreateParam(side, x), slopes[0], slopes[1]);
      if (!IsARegularParam(slopes[0], slopes[1])) return std::nullopt;
      // The direction of the curve is taken once, from the first sheet of the first surface, and
      // serves both surfaces. Otherwise their angles around the curve could not be compared. The
      // loops must therefore begin with side 0 and the sheet below.
      if (side == 0 && !above) along = slopes[0] * t[0] + slopes[1] * t[1], along.Normalize();
      VekMathVector& way = sheets[side][above];
      // Without its component along the curve, the slope across the crease is the way into the
      // sheet at a right angle to the curve.
      way = slopes[k % 2] - along * (slopes[k % 2] * along);
      way.Normalize();
      // This compares the normal of the surface with the one that its upper sheet would have for a
      // curve in this direction. Each surface whose normal is opposite turns the sense, so two of
      // them cancel out. It has to come before the lower way is negated.
      if (above && (way ^ along) * (slopes[0] ^ slopes[1]) < 0) sense = -sense;
      if (!above) way = -way;
    }
  }
  // Angles start at the lower sheet of the first surface and run from 0 to a full turn, so the two
  // sheets of that surface divide the turn at 0 and at `corner`.
  const auto getAngle = [&](const VekMathVector& way) {  // around the curve
    const double angle = std::atan2((sheets[0][0] ^ way) * along, sheets[0][0] * way);
    return angle < 0 ? angle + Vek2PI : angle;
  };
  for (const VekMathVector& first : sheets[0])
    for (const VekMathVector& second : sheets[1])
      if (first * second > 0 && (first ^ second).Norm() <= kLeastSine) return std::nullopt;
  // With the upper sheet of the first surface at 180 degrees, sheets of the second one at 90 and
  // 270 lie on different sides, and the surfaces cross. At 90 and 120 both lie within the same
  // part, and the result is 0.
  const double corner = getAngle(sheets[0][1]);
  const bool comesInside = getAngle(sheets[1][0]) < corner, leavesInside = getAngle(sheets[1][1]) < corner;
  return comesInside == leavesInside ? 0 : comesInside ? sense : -sense;
}

}  // namespace

// The pair is shared, not copied: both parts of a cut curve refer to the same surfaces, limits and
// solvers.
VekSurSurResultCurve::VekSurSurResultCurve(std::shared_ptr<VekSurSurPair> pair,
                                           std::unique_ptr<VekMathSetOfPointsND> track, int creatorFlag)
    : pair_(std::move(pair)), track_(std::move(track)), creatorFlag_(creatorFlag) {}

VekSurSurResultCurve::VekSurSurResultCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           VekSurface* first, VekSurface* second, int creatorFlag)
    : VekSurSurResultCurve(MakePair(factory, configuration, first, second, nullptr), nullptr, creatorFlag) {}

// Takes ownership of `ownedTrack`. The function passed in is not used, because the new pair brings
// a system of its own; `domain` may be null.
VekSurSurResultCurve::VekSurSurResultCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           VekSurface* first, VekSurface* second, VekMathSetOfPointsND* ownedTrack,
                                           int creatorFlag, VekFunctionIntersectionSurSur*,
                                           const VekMathIntervalND* domain)
    : VekSurSurResultCurve(MakePair(factory, configuration, first, second, domain),
                           std::unique_ptr<VekMathSetOfPointsND>(ownedTrack), creatorFlag) {}

VekSurSurResultCurve::~VekSurSurResultCurve() { RemoveData(); }

// Takes ownership of the points. Data that belongs to the former track is removed first, and the
// curve no longer counts as a line.
void VekSurSurResultCurve::SetDefinitionPoints(VekMathSetOfPointsND* owned) {
  RemoveData();
  isLine_ = false;
  track_.reset(owned);
}

void VekSurSurResultCurve::SetSmoothPart(const VekMathIntervalND& part) {
  smoothPart_ = std::make_unique<VekMathIntervalND>(part);
}

// The points remain property of the curve. The pointer ends with the next cut or the next
// SetDefinitionPoints, as both replace the track.
VekMathSetOfPointsND* VekSurSurResultCurve::GetDefinitionPoints() { return track_.get(); }

// Copies the track if it is of the kind that has tangents at its ends; else `track` stays as it
// was.
void VekSurSurResultCurve::GetDefinitionPointsWithTangents(VekMathSetOfPointsNDTwoTangents& track) {
  if (const auto* tangents = dynamic_cast<const VekMathSetOfPointsNDTwoTangents*>(track_.get()))
    track = *tangents;
  else
    VekOzmnull();
}

// Cuts the curve at a place near `position`, a point index with the fraction of the way to the
// next one. This curve keeps what lies before it, and the rest is returned. On null nothing has
// changed: the track has no vectors, or one part would have fewer than two points.
std::unique_ptr<VekSurSurResultCurve> VekSurSurResultCurve::CutAt(const double* uvrs, double position) {
  const auto* track = dynamic_cast<const VekMathSetOfPointsNDWithVectors*>(track_.get());
  if (!track) return nullptr;
  // With construction data, a new point between two others would have no row in it, so such a
  // curve can be cut at its own points only.
  if (data_[0]) return CutAtCorner(uvrs, position);
  // The limit keeps a chord behind `before` even at the very end. Of 5 points, position 2.3 gives
  // 2, and position 4 gives 3, not 4.
  const int last = track->GetNumberOfPoints() - 1, before = std::min(static_cast<int>(position), last - 1);
  // An inexact place, although within the resolution, would bend the curve there.
  constexpr double kExact = 0.01;  // in resolutions
  double cut[4], away[4], along[4], length = 0;
  pair_->EvalOnTrack(*track, position, cut);
  for (int k = 0; k < 4; ++k) away[k] = uvrs[k] - cut[k];
  const bool isExact = pair_->ComputeLength(away) <= kExact * pair_->resolution;
  // A place this close to the track is used with its own numbers, so that the new ends equal what
  // the caller passed in.
  if (isExact) std::copy_n(uvrs, 4, cut);
  pair_->EvalDirection(*track, position, along);
  for (const double c : along) length += c * c;
  for (double& c : along) c /= std::sqrt(length);
  // Between its points the track is only a guess. The system gives the place of the curve beside the given one, and its
  // tangent.
  VekMathImplicitSystem& system = contactSystem_ ? *contactSystem_ : *pair_->system;
  double place[4], normal[4], tangent[4], offset = 0, sense = 0;
  std::copy_n(cut, 4, place);
  // The plane goes through the given place, as `offset` cancels the product of `normal` and
  // `uvrs`. The squared speeds make it perpendicular to the curve in lengths; with bare
  // parameters, an unknown of high speed would count too little.
  for (int k = 0; k < 4; ++k) normal[k] = along[k] * pair_->speed[k] * pair_->speed[k], offset -= normal[k] * uvrs[k];
  // The solver starts from the place on the track. Its answer counts only if it is still the same
  // place as the given one, as the solver could have run to another branch, and if the curve has a
  // tangent there.
  if (!isExact && system.SolveOnHyperPlane(pair_->domain, normal, offset, place) == VekMathOK &&
      pair_->IsSamePlace(uvrs, place) && system.EvalTangent(place, tangent) == VekMathOK) {
    const bool isCrossing = system.IsSingularPoint(place);
    // The system gives a tangent without regard to the way in which the track runs. A negative
    // product with the track's direction means that it has to be turned round.
    for (int k = 0; k < 4; ++k) sense += along[k] * tangent[k];
    std::copy_n(place, 4, cut);
    // Where another curve crosses this one, the system's tangent may be the other's.
    for (int k = 0; k < 4 && !isCrossing; ++k) along[k] = sense < 0 ? -tangent[k] : tangent[k];
  } else if (!isExact) {  // at a crossing the system may have no answer
    // The solver may have changed `place` before it failed, so the projection starts again from
    // the track. It keeps the place on the first surface and moves the one on the second; if that
    // fails too, the place on the track remains.
    std::copy_n(cut, 4, place);
    if (pair_->Project(0, place)) std::copy_n(place, 4, cut);
  }
  std::unique_ptr<VekMathSetOfPointsNDWithVectors> parts[2];
  for (auto& part : parts) part = std::make_unique<VekMathSetOfPointsNDWithVectors>(4);
  for (int i = 0; i <= last; ++i) {
    double x[4], vector[4];
    track->GetPointWithVector(i, x, vector);
    // The cut goes in just before point `before` + 1, as the last point of one part and the first
    // of the other. For 5 points and position 2.3 the parts are 0, 1, 2, cut and cut, 3, 4.
    if (i == before + 1) parts[0]->AddPointWithVector(cut, along), parts[1]->AddPointWithVector(cut, along);
    // A point in the same place as the cut is left out, or the part would have a chord without
    // length. At position 2 exactly, the parts are 0, 1, cut and cut, 3, 4.
    if (!pair_->IsSamePlace(x, cut)) parts[i > before]->AddPointWithVector(x, vector);
  }
  // This test has to come before `track_` is replaced, so that a curve that cannot be cut stays
  // whole.
  if (parts[0]->GetNumberOfPoints() < 2 || parts[1]->GetNumberOfPoints() < 2) return nullptr;  // it ends there already
  auto rest = std::make_unique<VekSurSurResultCurve>(pair_, std::move(parts[1]), creatorFlag_);
  if (smoothPart_) rest->SetSmoothPart(*smoothPart_);
  rest->contactSystem_ = contactSystem_, rest->isLine_ = isLine_, rest->isCrease_ = isCrease_;
  // This destroys the points to which `track` refers, so it must not be used from here on. Reach
  // and shape were found for the whole curve and have to be found again.
  track_ = std::move(parts[0]);
  reach_.reset();
  shape_ = NotTested;
  return rest;
}

// A border over several faces has its arcs from the start. Other curves end where it passes a corner, and its arcs do,
// too.
std::unique_ptr<VekSurSurResultCurve> VekSurSurResultCurve::CutAtCorner(const double* uvrs, double position) {
  // The caller has checked that the track has vectors and that there is construction data, so
  // neither is tested again.
  const auto* track = dynamic_cast<const VekMathSetOfPointsNDWithVectors*>(track_.get());
  const int last = track->GetNumberOfPoints() - 1;
  const auto measureTo = [&](int i) {
    double way[4];
    for (int k = 0; k < 4; ++k) way[k] = uvrs[k] - (*track)[i][k];
    return pair_->ComputeLength(way);
  };
  // Starting from the nearest index, the search walks on as long as the neighbour is closer, first
  // forwards, then backwards. Position 2.6 starts at point 3 and can still end at 2 or 4.
  int corner = static_cast<int>(std::lround(position));  // its neighbours may lie within the resolution
  while (corner < last && measureTo(corner + 1) < measureTo(corner)) ++corner;
  while (corner > 0 && measureTo(corner - 1) < measureTo(corner)) --corner;
  // Rows of data and points of the track must correspond one to one, as both are split by the same
  // index. At the first or last point there is nothing to cut off.
  if (data_[0]->GetNumberOfPoints() != last + 1 || corner == 0 || corner == last ||
      !pair_->IsSamePlace(uvrs, (*track)[corner]))
    return nullptr;
  std::unique_ptr<VekSurSurResultCurve> parts[2];
  for (const int part : {0, 1}) {
    // `next` is the neighbour of the corner inside the part: the point before it for the first
    // part, the one after it for the second. Both parts receive the corner itself.
    const int first = part == 0 ? 0 : corner, end = part == 0 ? corner : last, next = corner + (part == 0 ? -1 : 1);
    // The corner has the direction of one of its sides. The other one gets the direction of its arc.
    double chord[4], near[4], own[4], along = 0, square = 0, cosine = 0;
    track->GetVector(next, near), track->GetVector(corner, own);
    for (int k = 0; k < 4; ++k)
      chord[k] = (*track)[next][k] - (*track)[corner][k], along += chord[k] * near[k], square += chord[k] * chord[k];
    // The tangents at both ends of an arc are mirror images about its chord. So the neighbour's
    // vector is reflected: with a chord along (1, 0), (0.8, 0.6) becomes (0.8, -0.6). The result
    // does not depend on which way the chord points.
    for (int k = 0; k < 4; ++k) near[k] = 2 * along / square * chord[k] - near[k], cosine += near[k] * own[k];
    constexpr double kCorner = 0.9999;
    // The cosine is that of the angle only because the vectors have length 1; 0.9999 is about 0.8
    // degrees. Beyond that, the stored direction belongs to the other side of the corner, and this
    // part needs its own.
    const bool isOther = cosine < kCorner;
    auto points = std::make_unique<VekMathSetOfPointsNDWithVectors>(4);
    std::unique_ptr<VekMathSetOfPointsND> data[4];
    // Set 0 has one number in a row, the others have four. A `row` of four has room for either.
    for (int set = 0; set < 4; ++set) data[set] = std::make_unique<VekMathSetOfPointsND>(set == 0 ? 1 : 4);
    for (int i = first; i <= end; ++i) {
      double vector[4];
      track->GetVector(i, vector);
      points->AddPointWithVector((*track)[i], i == corner && isOther ? near : vector);
      for (int set = 0; set < 4; ++set) {
        double row[4];
        // Set 3 has just one row at the corner, which belongs to the same side as the stored
        // direction. The other side takes the row of its neighbour instead.
        data_[set]->GetPoint(i == corner && isOther && set == 3 ? next : i, row);
        if (i == corner && isOther && set == 2) {
          double speed = 0;
          // Rows of set 2 are directions with a length. The corner gets the new direction with the
          // length of the neighbour's row: (3, 0, 4, 0) there gives a factor of 5.
          for (int k = 0; k < 4; ++k) speed += (*data_[2])[next][k] * (*data_[2])[next][k];
          for (int k = 0; k < 4; ++k) row[k] = near[k] * std::sqrt(speed);
        }
        data[set]->AddPoint(row);
      }
    }
    parts[part] = std::make_unique<VekSurSurResultCurve>(pair_, std::move(points), creatorFlag_);
    if (!parts[part]->IsPLinePLine())
      parts[part]->SetConstructionData(data[0].release(), data[1].release(), data[2].release(), data[3].release());
  }
  // From here on this curve is the first part. It takes over that part's data as well, so no rows
  // of the whole curve remain beside the shorter track.
  track_ = std::move(parts[0]->track_);
  std::move(parts[0]->data_, parts[0]->data_ + 4, data_);
  reach_.reset();
  shape_ = NotTested;
  parts[1]->isCrease_ = isCrease_;
  return std::move(parts[1]);
}

// Surfaces are compared by address, and whatever is not the first one counts as the second.
// Callers have to pass one of the two.
int VekSurSurResultCurve::GetSupportIndex(VekSurface* surface) { return surface == pair_->surface[0] ? 0 : 1; }
void VekSurSurResultCurve::GetIndexes(int& start, int& end) { start = indexes_[0], end = indexes_[1]; }
void VekSurSurResultCurve::SetIndexes(int start, int end) { indexes_[0] = start, indexes_[1] = end; }

// --- Ends and inner places

void VekSurSurResultCurve::GetExtremity(bool isStart, double* uvrs) {
  // The points of the construction data go before those of the track. If there are none at all,
  // `uvrs` is not written.
  const VekMathSetOfPointsND* points = data_[1] ? data_[1].get() : track_.get();
  if (!points || points->GetNumberOfPoints() == 0)
    VekOzmnull();
  else
    points->GetPoint(isStart ? 0 : points->GetNumberOfPoints() - 1, uvrs);
}

void VekSurSurResultCurve::GetExtremities(double* start, double* end) {
  GetExtremity(true, start), GetExtremity(false, end);
}

void VekSurSurResultCurve::GetExtremityParams(VekSurParam start[2], VekSurParam end[2]) {
  double x[4], y[4];
  GetExtremities(x, y);
  for (int i = 0; i < 2; ++i) start[i] = pair_->CreateParam(i, x), end[i] = pair_->CreateParam(i, y);
}

void VekSurSurResultCurve::GetExtremityPoints3D(VekMathPoint& start, VekMathPoint& end) {
  double x[4], y[4];
  GetExtremities(x, y);
  start = pair_->EvalPoint(x), end = pair_->EvalPoint(y);
}

bool VekSurSurResultCurve::IsClosed() {
  VekMathPoint start, end;
  GetExtremityPoints3D(start, end);
  // The length tells a closed curve from a tiny one, whose ends are also close together. At a
  // resolution of 0.001, ends 0.0005 apart close a curve of length 30, but not one of 0.0015.
  return start.DistanceTo(end) <= pair_->resolution && GetApproximateLength() > 2 * pair_->resolution;
}

void VekSurSurResultCurve::GetMiddlePoint(double* uvrs) {
  if (!track_) return VekOzmnull();
  const int n = track_->GetNumberOfPoints();
  // Of two points this is the first one, that is, an end. That is why such a track goes on to the
  // longest chord below, whatever the distances are.
  track_->GetPoint((n - 1) / 2, uvrs);
  // Most points may lie close together at one end, as where a border goes on until the surfaces are a resolution apart:
  // then half way along the longest chord is inside.
  constexpr double kBeside = 0.01;  // of the way to the other end
  const VekMathPoint middle = pair_->EvalPoint(0, uvrs);
  // The point in the middle is good enough if its way to the nearer end is more than a hundredth
  // of that to the farther one. With ways of 0.5 and 100 it is not.
  const double ways[2] = {middle.DistanceTo(pair_->EvalPoint(0, (*track_)[0])),
                          middle.DistanceTo(pair_->EvalPoint(0, (*track_)[n - 1]))};
  if (n > 2 && std::min(ways[0], ways[1]) > kBeside * std::max(ways[0], ways[1])) return;
  // Starting below 0 makes the first chord count even if it has no length, so `position` lies half
  // way along some chord whenever there are two points.
  double longest = -1, position = 0;
  VekMathPoint place = pair_->EvalPoint(0, (*track_)[0]);
  for (int i = 1; i < n; ++i) {
    const VekMathPoint next = pair_->EvalPoint(0, (*track_)[i]);
    if (const double length = next.DistanceTo(place); length > longest) longest = length, position = i - 0.5;
    place = next;
  }
  pair_->EvalOnTrack(*track_, position, uvrs);
}

// Counts points, not lengths: of 10 points it takes those with index 2 and 6. Of 4 points, three
// quarters would be the end itself, so index 2 is taken. With fewer than 4, both places are zeros
// and the result is false.
bool VekSurSurResultCurve::GetQuarterPoints(double* first, double* third) {
  std::fill_n(first, 4, 0.), std::fill_n(third, 4, 0.);
  const int n = track_ ? track_->GetNumberOfPoints() : 0;
  if (n < 4) return false;
  const int quarter = std::max(1, n / 4);
  track_->GetPoint(quarter, first), track_->GetPoint(n == 4 ? 2 : 3 * quarter, third);
  return true;
}

// The tangent stays zero where none is known, and callers have to expect that. Construction data
// goes first; the tangent of the track is used only if the caller allows it.
void VekSurSurResultCurve::GetTangentAtExtremity(bool isStart, double* tangent, bool allowMarchedTangent) {
  std::fill_n(tangent, 4, 0.);
  if (data_[2]) {
    data_[2]->GetPoint(isStart ? 0 : data_[2]->GetNumberOfPoints() - 1, tangent);
  } else if (const auto* track = dynamic_cast<const VekMathSetOfPointsNDTwoTangents*>(track_.get());
             track && allowMarchedTangent) {
    isStart ? track->GetFirstTangent(tangent) : track->GetLastTangent(tangent);
  }
}

void VekSurSurResultCurve::GetTangentsAtExtremities(double* start, double* end) {
  GetTangentAtExtremity(true, start, true), GetTangentAtExtremity(false, end, true);
}

// Where both parameter curves are kept, the ratio refers to their own limits. Else it refers to
// the count of points and is rounded to the nearest one: of 11 points, 0.33 gives index 3. Without
// a track `params` is not written.
void VekSurSurResultCurve::GetParamsAtRatio(double ratio, VekSurParam params[2]) {
  ratio = std::clamp(ratio, 0., 1.);
  if (keepsPCurve_[0] && keepsPCurve_[1]) {
    for (int i = 0; i < 2; ++i) {
      VekCrvParam at;
      at.SetParam(ratio, pCurves_[i]->GetLimits());
      pCurves_[i]->GetSurParam(at, params[i]);
    }
    return;
  }
  if (!track_) return;
  const int last = track_->GetNumberOfPoints() - 1;
  const double* x = (*track_)[static_cast<int>(last * ratio + 0.5)];
  for (int i = 0; i < 2; ++i) params[i] = pair_->CreateParam(i, x);
}

bool VekSurSurResultCurve::IsLinearInParameterSpace() {
  const int n = track_ ? track_->GetNumberOfPoints() : 0;
  constexpr int kAll[4] = {0, 1, 2, 3};
  const double allowed = 0.1 * pair_->resolution;
  // Two points are straight by themselves, so for them the tangents at the ends decide alone.
  if (n < 2 || (n > 2 && !track_->IsLinear(4, kAll, allowed, pair_->tolerance))) return false;
  const auto* const track = dynamic_cast<const VekMathSetOfPointsNDTwoTangents*>(track_.get());
  if (!track) return true;
  // An end tangent that is off by this sine leaves the chord by no more than `allowed` over the
  // length of the track. The added scale keeps the divisor above zero.
  const double sine = allowed / (track_->Length() + pair_->tolerance.Scale());
  double ends[2][4], chord = 0;
  track->GetFirstTangent(ends[0]), track->GetLastTangent(ends[1]);
  const double *a = (*track_)[0], *b = (*track_)[n - 1];
  for (int k = 0; k < 4; ++k) chord += (b[k] - a[k]) * (b[k] - a[k]);
  for (const auto& tangent : ends) {
    double along = 0, square = 0;
    for (int k = 0; k < 4; ++k) along += tangent[k] * (b[k] - a[k]), square += tangent[k] * tangent[k];
    // The left side is the product of the squares times the squared sine of the angle, so no roots
    // are needed. For a chord (1, 0) and a tangent (3, 4) it is 25 - 9 = 16, a sine of 0.8. A
    // tangent of zero passes.
    if (square * chord - along * along > square * chord * sine * sine) return false;
  }
  return true;
}

// Adds up the chords on the first surface, and returns -1 without a track. The sum is at most the
// true length, as chords cut the bends.
double VekSurSurResultCurve::GetApproximateLength() {
  if (!track_) return -1;
  constexpr double kAround = 0.1;  // of its way in the unknowns: a chord so short may lead all around a long pipe
  double length = 0;
  VekMathPoint before = pair_->EvalPoint(0, (*track_)[0]);
  for (int i = 1; i < track_->GetNumberOfPoints(); ++i) {
    const double *const a = (*track_)[i - 1], *const b = (*track_)[i];
    const VekMathPoint place = pair_->EvalPoint(0, b);
    const double way[4] = {b[0] - a[0], b[1] - a[1], b[2] - a[2], b[3] - a[3]};
    double chord = before.DistanceTo(place);
    // A full turn around a pipe of radius 1 has a chord of 0 for a way of about 6.28. The place
    // half way in the parameters lies opposite, and the chord counts as 2 + 2 = 4.
    if (chord < kAround * pair_->ComputeLength(way)) {
      const double middle[2] = {std::midpoint(a[0], b[0]), std::midpoint(a[1], b[1])};
      const VekMathPoint between = pair_->EvalPoint(0, middle);
      chord = before.DistanceTo(between) + between.DistanceTo(place);
    }
    length += chord;
    before = place;
  }
  return length;
}

// --- Sides

double VekSurSurResultCurve::EvalSide(const double* uvrs, const double* tangent) const {
  // The signature gives the sign, the sine of the angle between the surfaces the size. So callers
  // can tell by size how clear a place is: a squared sine of 0.0025 with signature -1 gives -0.05.
  constexpr double kLeastSine = 1e-4;
  const VekSurParam params[2] = {pair_->CreateParam(0, uvrs), pair_->CreateParam(1, uvrs)};
  double squareSine;
  int normalsSign;
  const double signature = EvalLocalSignature(pair_->configuration.Get(), pair_->surface, params, tangent, kLeastSine,
                                              pair_->tolerance, squareSine, normalsSign);
  return signature != 0 ? signature * std::sqrt(squareSine) : 0;
}

// On one side of a crease the surfaces are parallel, on the other one they are not. Returns whether both sides lie on
// one side of the other surface.
bool VekSurSurResultCurve::RestsOnCrease(int k, double value, bool isParallelAbove) const {
  // Needs a track with vectors; the caller makes sure of that before it looks at creases.
  const auto& track = static_cast<const VekMathSetOfPointsNDWithVectors&>(*track_);
  double x[4], t[4], parting;
  track.GetPointWithVector(track.GetNumberOfPoints() / 2, x, t);
  const int side = k / 2;
  const auto setSide = [&](bool isAbove) { x[k] = isAbove ? value : std::nextafter(value, -HUGE_VAL); };
  // First the side that is not parallel: there the slope across the crease tells to which side of
  // the other surface the sheet leaves. The slope points upwards, so `rise` changes its sign for a
  // sheet below the crease.
  setSide(!isParallelAbove);
  VekMathVector slopes[2], normals[2];
  pair_->surface[side]->EvalFirstDeriv(pair_->CreateParam(side, x), slopes[0], slopes[1]);
  pair_->surface[1 - side]->EvalNormal(pair_->CreateParam(1 - side, x), normals[1 - side]);
  const double rise = (isParallelAbove ? -1 : 1) * (slopes[k % 2] * normals[1 - side]);
  // On the parallel side the slope tells nothing, so the curvatures have to. Where they are not
  // defined, the answer is false, and the side that is not parallel decides alone.
  setSide(isParallelAbove);
  if (!pair_->surface[side]->EvalNormal(pair_->CreateParam(side, x), normals[side]) || !EvalParting(x, t, parting))
    return false;
  // `parting` is that of the first surface from the second, along the first normal. It is
  // converted to the creased surface and the normal of the other one, as `rise` is. Equal signs
  // mean that both sheets leave to one side.
  return rise * parting * (side == 1 ? -1 : normals[0] * normals[1]) > 0;
}

VekIntersectionSign VekSurSurResultCurve::GetSignatureOn(int side) {
  if (side < 0 || side > 1) return VekIntersectionSignUnset;
  // The answer is worked out once for both sides and kept. Unknown counts as an answer, too, and
  // is not looked for again.
  if (signatures_[0] != VekIntersectionSignUnset) return signatures_[side];
  // All regular places of a branch agree, so a clear one decides, or else the clearest. A contact has none, whatever
  // rounding makes of it. In an end on a crease, the surface would be the one behind it.
  const auto* track = IsContact() ? nullptr : dynamic_cast<const VekMathSetOfPointsNDWithVectors*>(track_.get());
  const auto findClearest = [&](int k, double value) {  // with that value of unknown k, if any
    double best = 0;
    const int count = track ? track->GetNumberOfPoints() : 0, ends = count > 2 ? 1 : 0;
    // The ends are left out if there are points between them. The search stops at the first place
    // that is clearer than `kSmoothSine`, so a clean crossing costs few evaluations.
    for (int i = ends; i < count - ends && std::fabs(best) <= kSmoothSine; ++i) {
      double x[4], t[4];
      track->GetPointWithVector(i, x, t);
      if (k >= 0) x[k] = value;
      const double sideHere = EvalSide(x, t);
      if (std::fabs(sideHere) > std::fabs(best)) best = sideHere;
    }
    return best;
  };
  double best = findClearest(-1, 0);
  // Along a crease both sides of it count. Where they disagree, one surface rests on it.
  std::vector<size_t> creases;  // on which it may run
  // The tolerance is a length; divided by the speed, it is a step of the unknown.
  const auto getNear = [&](int k) { return pair_->tolerance.Epsg() / pair_->speed[k]; };
  for (int k = 0; k < 4 && track && track->GetNumberOfPoints() > 0; ++k)
    pair_->creaseValues[k].VisitNear((*track)[0][k], 2 * getNear(k), [&](size_t i) { creases.push_back(i); });
  // Several creases may match, and later ones overwrite `best` and `along`. Sorting makes the
  // outcome independent of the order in which they were visited.
  std::sort(creases.begin(), creases.end());
  const VekCrease* along[2] = {nullptr, nullptr};  // the one of each surface on which it runs
  for (const size_t crease : creases) {
    const auto& [k, value] = pair_->creases[crease];
    int i = 0;
    while (i < track->GetNumberOfPoints() && std::fabs((*track)[i][k] - value) <= getNear(k)) ++i;
    // One point away from the crease is enough to show that the curve does not run along it.
    if (i < track->GetNumberOfPoints()) continue;
    along[k / 2] = &pair_->creases[crease];
    const double above = findClearest(k, value), below = findClearest(k, std::nextafter(value, -HUGE_VAL));
    // Opposite signs, such as 0.3 and -0.2, mean that one surface rests on the crease: 0. With 0.3
    // and 0.5, the clearer 0.5 counts. If one side is 0, the surfaces are parallel there, and
    // RestsOnCrease has to decide whether the other side counts.
    best = above * below < 0 || ((above == 0) != (below == 0) && RestsOnCrease(k, value, above == 0)) ? 0
           : std::fabs(above) > std::fabs(below)                                                      ? above
                                                                                                      : below;
  }
  // With creases of both surfaces along the curve, looking at one crease at a time is not enough.
  // If the four sheets give no answer, what was found before stays.
  if (along[0] && along[1]) best = FindCrossingOnCreases(*pair_, along, *track).value_or(best);
  const bool isSmooth = creatorFlag_ == VekIntersectionSurSurGen::CurveOnBorder && std::fabs(best) <= kSmoothSine;
  // On a border, a small angle that is still more than the angular tolerance is neither a clear
  // crossing nor a clear contact, so the signature becomes unknown.
  if (isSmooth && std::fabs(best) > pair_->tolerance.AngularTolerance()) {
    ResetSignatures();
  } else if (best != 0 && !isSmooth) {
    // Seen from the other surface, the crossing has the opposite sign.
    signatures_[0] = best > 0 ? VekIntersectionSignPositive : VekIntersectionSignNegative;
    signatures_[1] = best > 0 ? VekIntersectionSignNegative : VekIntersectionSignPositive;
  } else {
    // What remains is a contact. It has no sign, but the normals in the middle tell whether the
    // surfaces face the same way, which holds for both sides alike.
    double x[4];
    VekMathVector n[2];
    GetMiddlePoint(x);
    const bool known = pair_->surface[0]->EvalNormal(pair_->CreateParam(0, x), n[0]) &&
                       pair_->surface[1]->EvalNormal(pair_->CreateParam(1, x), n[1]);
    signatures_[0] = signatures_[1] = !known            ? VekIntersectionSignUnknown
                                      : n[0] * n[1] > 0 ? VekIntersectionSignSameDirection
                                                        : VekIntersectionSignOppositeDirection;
  }
  return signatures_[side];
}

VekIntersectionSign VekSurSurResultCurve::GetSignatureOn(VekSurface* surface) {
  return GetSignatureOn(GetSupportIndex(surface));
}

// Sets unknown, not unset: GetSignatureOn takes this for a finished answer and does not measure
// again.
void VekSurSurResultCurve::ResetSignatures() { signatures_[0] = signatures_[1] = VekIntersectionSignUnknown; }

// Measures how much the first surface bends away from the second along the first one's normal, across a curve of
// contact. Returns false where that is not defined.
bool VekSurSurResultCurve::EvalParting(const double* uvrs, const double* tangent, double& parting) const {
  // The first call serves only to find whether the normals agree. That sign turns the second
  // curvature into the direction of the first normal: 1 and -0.5 with opposite normals give 1 -
  // 0.5 = 0.5. `parting` is written even when the result is false.
  const VekSurParam params[2] = {pair_->CreateParam(0, uvrs), pair_->CreateParam(1, uvrs)};
  double curvatures[2], squareSine;
  int normalsSign;
  EvalLocalSignature(pair_->configuration.Get(), pair_->surface, params, tangent, 0, pair_->tolerance, squareSine,
                     normalsSign);
  const int isFound =
      EvalNormalCurvatures(pair_->configuration.Get(), pair_->surface, params, tangent, pair_->tolerance, curvatures);
  parting = curvatures[0] - normalsSign * curvatures[1];
  return isFound != 0;
}

VekIntersectionCrossing VekSurSurResultCurve::GetTangencyType(int side) {
  if (side < 0 || side > 1) return VekIntersectionCrossingUnset;
  const VekIntersectionSign sign = GetSignatureOn(side);
  if (sign == VekIntersectionSignPositive || sign == VekIntersectionSignNegative) return VekIntersectionCrossingTrue;
  const auto* track = dynamic_cast<const VekMathSetOfPointsNDWithVectors*>(track_.get());
  if (!track || sign == VekIntersectionSignUnknown) return VekIntersectionCrossingUnknown;
  // A contact has a side only if the surfaces part to the same side at all points of the track.
  // One point without curvatures makes the answer unknown.
  double low = 1e300, high = -1e300;
  for (int i = 0; i < track->GetNumberOfPoints(); ++i) {
    double x[4], t[4], parting;
    track->GetPointWithVector(i, x, t);
    if (!EvalParting(x, t, parting)) return VekIntersectionCrossingUnknown;
    low = std::min(low, parting), high = std::max(high, parting);
  }
  const auto isPlane = [](const VekSurface* surface) { return surface->GetBasicSurface()->IsATypeOf(VekPlane::kType); };
  // A curvature. Beside a plane, every round that fits into the model tells.
  const double least = isPlane(pair_->surface[0]) || isPlane(pair_->surface[1]) ? 1 / pair_->tolerance.ModelSize()
                                                                                : 1e-3 / pair_->tolerance.Scale();
  // The whole range must lie beyond `least` on one side of zero. With 0.01, a range from 0.02 to
  // 0.5 is decided, but one from -0.005 to 0.5 is not.
  if (low < least && high > -least) return VekIntersectionCrossingUnknown;
  // The other surface lies where the normal of this one points to, or behind.
  const bool isBehindFirst = low > 0, hasSameNormals = sign == VekIntersectionSignSameDirection;
  // From the second surface one looks the other way, which swaps front and behind. Opposite
  // normals swap them once more, so the answer is the same for both sides then.
  const bool isBehind = side == 0 || !hasSameNormals ? isBehindFirst : !isBehindFirst;
  return isBehind ? VekIntersectionCrossingFalseNegative : VekIntersectionCrossingFalsePositive;
}

VekIntersectionCrossing VekSurSurResultCurve::GetTangencyType(VekSurface* surface) {
  return GetTangencyType(GetSupportIndex(surface));
}

// --- Relations

// Each place is compared with each curve, and most curves are far away.
const VekSurSurResultCurve::Reach& VekSurSurResultCurve::RequireReach() {
  double ends[2][4];
  GetExtremities(ends[0], ends[1]);
  // The stored reach is good for as long as the ends are exactly the same numbers.
  if (reach_ && std::equal(ends[0], ends[0] + 4, reach_->ends[0]) && std::equal(ends[1], ends[1] + 4, reach_->ends[1]))
    return *reach_;
  reach_ = std::make_unique<Reach>();
  for (const int end : {0, 1}) {
    std::copy_n(ends[end], 4, reach_->ends[end]);
    reach_->points[end] = pair_->EvalPoint(ends[end]);
  }
  // The margin is a length. Divided by the speed of each unknown, it widens the box so that it
  // also holds the bends between points: 0.2 at a speed of 10 adds 0.02.
  const double margin = pair_->GetReachOfTrack(*track_);
  for (int k = 0; k < 4; ++k) {
    double low = 1e300, high = -1e300;
    for (int i = 0; i < track_->GetNumberOfPoints(); ++i)
      low = std::min(low, (*track_)[i][k]), high = std::max(high, (*track_)[i][k]);
    reach_->low[k] = low - margin / pair_->speed[k], reach_->high[k] = high + margin / pair_->speed[k];
  }
  return *reach_;
}

// False proves that a place is not on the track; true only means that the exact test is worth its
// cost.
bool VekSurSurResultCurve::Reach::Holds(const double* uvrs) const {
  for (int k = 0; k < 4; ++k)
    if (uvrs[k] < low[k] || uvrs[k] > high[k]) return false;
  return true;
}

int VekSurSurResultCurve::IsContaining(const double* uvrs) { return IsContaining(uvrs, pair_->resolution); }

// Returns 1 at an end, 2 elsewhere on the curve and 0 beside it. Ends are tested first, as the
// track itself contains them, too. `tolerance` applies to the distance from the ends alone.
int VekSurSurResultCurve::IsContaining(const double* uvrs, double tolerance) {
  if (!track_) return 0;
  const Reach& reach = RequireReach();
  const VekMathPoint p = pair_->EvalPoint(uvrs);
  for (const int end : {0, 1})
    if (p.DistanceTo(reach.points[end]) <= tolerance && pair_->IsSamePlace(uvrs, reach.ends[end])) return 1;
  return reach.Holds(uvrs) && pair_->IsOnTrack(*track_, uvrs) ? 2 : 0;
}

// A quick test before IsContaining, in which true means no more than perhaps. `point` has to be
// the place of `uvrs` in space, which the caller evaluates once for many curves.
bool VekSurSurResultCurve::MayContain(const double* uvrs, const VekMathPoint& point) {
  if (!track_) return false;
  const Reach& reach = RequireReach();
  // Without this margin, rounding could exclude a place that lies just at the resolution from an
  // end and that IsContaining would accept.
  constexpr double kForRounding = 1.001;
  const double near = kForRounding * pair_->resolution;
  return reach.Holds(uvrs) || point.DistanceTo(reach.points[0]) <= near || point.DistanceTo(reach.points[1]) <= near;
}

// Tells what this curve leaves of a start point: 0 when it does not use it, 1 when one of its two
// ways remains, 2 when the point is covered and marked so.
int VekSurSurResultCurve::EliminateInit(VekSurSurResultPoint* start, bool checkTangent, bool checkInteriorTangent) {
  if (!start) {
    VekOzmnull();
    return 0;
  }
  double x[4], position;
  start->GetUVRS(x);
  if (!track_ || !RequireReach().Holds(x) || !pair_->IsOnTrack(*track_, x, &position)) return 0;
  const int last = track_->GetNumberOfPoints() - 1;
  const bool atEnd = position < 1e-9 || position > last - 1e-9;
  if ((atEnd ? checkTangent : checkInteriorTangent) && start->HasTangent()) {
    // Branches that cross at a singular place share it, not their directions.
    const int i = std::min(static_cast<int>(position), last - 1);
    double own[4], chord[4], tangents[4 * 3];
    for (int k = 0; k < 4; ++k) chord[k] = (*track_)[i + 1][k] - (*track_)[i][k];
    start->GetTangent(own);
    constexpr double kSameBranch = 0.95;
    const double cosine = pair_->ComputeCosine(chord, own);
    // Within the curve, either sense will do. At an end, the start point must lead into the curve:
    // along the chord at its beginning, against it at its end.
    const double wanted = !atEnd ? std::fabs(cosine) : position < 1 ? cosine : -cosine;
    // A point from which the march goes both ways loses only the way that this curve has taken. If
    // its tangent leads into the curve, it is reversed to point to the way that remains.
    if (atEnd && start->_Type == VekIntersectionSurSurGen::PtBothWays && std::fabs(cosine) > kSameBranch &&
        GetOzmLevel(pair_->configuration.Get(), "VekSurSurResultCurve::EliminateInitWithTangentFlags") >=
            VekOzmVersionLevel_IntersectionSurSurWithInits_EliminateSingularInit) {
      start->_Type = VekIntersectionSurSurGen::PtPlain;
      if (wanted > 0) start->ReverseTangentSense();
      return 1;
    }
    // Written as a negation so that a cosine that is NaN, from a way without length, also counts
    // as no match.
    if (!(wanted > kSameBranch)) return 0;
    // Where branches cross at a small angle, the curve is the one that it is nearest to.
    int n = 0;
    if (start->_Type == VekIntersectionSurSurGen::PtBranchCopy) pair_->system->EvalTangents(x, n, tangents);
    // If another branch fits the chord better than the point's own tangent, the curve belongs to
    // that branch. The small addition keeps the own tangent, which may be among them, from beating
    // itself by rounding.
    for (int k = 0; k < n; ++k)
      if (std::fabs(pair_->ComputeCosine(chord, tangents + 4 * k)) > std::fabs(cosine) + 1e-9) return 0;
  }
  start->SetStatus(VekSurSurResultPoint::Covered);
  return 2;
}

namespace {

// Returns `wanted` (1 or -1) when the tangents agree in that sense, or 0 for a bend of more than a degree.
int Continue(const double* a, const double* b, int wanted) {
  // If one tangent is zero, because it is unknown, both sides of the comparison are 0 and the ends
  // count as continuing each other.
  double dot = 0, square[2] = {};
  for (int k = 0; k < 4; ++k) dot += a[k] * b[k], square[0] += a[k] * a[k], square[1] += b[k] * b[k];
  constexpr double kDegree = 0.999847;
  return dot * wanted >= kDegree * std::sqrt(square[0] * square[1]) ? wanted : 0;
}

}  // namespace

// Returns 1 if the start of this curve joins the end of the other, so that both run in one sense,
// and -1 if two ends meet and one curve would have to be reversed. Both curves must have the same
// surfaces in the same order.
int VekSurSurResultCurve::GetConnectionWithEndOf(VekSurSurResultCurve* other, bool withTangents) {
  if (VekReportMissingItems(1, other)) return 0;
  double own[2][4], tangents[2][4], place[4], tangent[4];
  GetExtremities(own[0], own[1]), GetTangentsAtExtremities(tangents[0], tangents[1]);
  other->GetExtremity(false, place), other->GetTangentAtExtremity(false, tangent, true);
  // The start goes first: if it matches in place but bends, the result is 0 without a look at the
  // end.
  if (pair_->IsSamePlace(place, own[0])) return withTangents ? Continue(tangents[0], tangent, 1) : 1;
  if (pair_->IsSamePlace(place, own[1])) return withTangents ? Continue(tangents[1], tangent, -1) : -1;
  return 0;
}

// The mirror image for the other curve's start: 1 if it follows the end of this curve, -1 if two
// starts meet.
int VekSurSurResultCurve::GetConnectionWithStartOf(VekSurSurResultCurve* other, bool withTangents) {
  if (VekReportMissingItems(1, other)) return 0;
  double own[2][4], tangents[2][4], place[4], tangent[4];
  GetExtremities(own[0], own[1]), GetTangentsAtExtremities(tangents[0], tangents[1]);
  other->GetExtremity(true, place), other->GetTangentAtExtremity(true, tangent, true);
  if (pair_->IsSamePlace(place, own[0])) return withTangents ? Continue(tangents[0], tangent, -1) : -1;
  if (pair_->IsSamePlace(place, own[1])) return withTangents ? Continue(tangents[1], tangent, 1) : 1;
  return 0;
}
