// From the track of an intersection curve to its p-curves and edge curve.

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekCrvEvalCommand.h"
#include "VekCrvLimits.h"
#include "VekCrvParam.h"
#include "VekEdgeCurveGapUtil.h"
#include "VekFlatCell.h"
#include "VekFollowTrack.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekHoldsBetween.h"
#include "VekIdentityMapX.h"
#include "VekIntCurve.h"
#include "VekLeastJerk.h"
#include "VekLinearMapX.h"
#include "VekMathConstants.h"
#include "VekMathHermite.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekMathVector2D.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekQuinticMiddle.h"
#include "VekSplineCurve.h"
#include "VekSpreadOverArcs.h"
#include "VekSurSurPair.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"
#include "pelmora/intersection/VekUtilSurSurGen.h"

// Takes tracked points of four values, the first two on surface 0 and the last two on surface 1,
// and makes from them a curve on each surface, an edge curve over both and a curve in space. The
// shape is decided once per track: straight, round in one plane, or free. Straight and forward
// round shapes do without arcs; the others get them in data_ as parameters, points, first and
// second derivatives. Curves are built on first request and cached, and the keep flags decide
// which of them outlive RemoveData. Shape, arcs and curves all derive from the track, so replacing
// it means dropping them first.
static constexpr int kSamples = 16;  // along a line or a circle

// Curves that nobody asked to keep go back to the factory, while kept ones are just forgotten here
// and live on. The edge curve goes before the p-curves it was built on. The track is dropped too,
// so a caller that wants to continue must set a new one afterwards, as Reverse does.
void VekSurSurResultCurve::RemoveData() {
  VekGeoFactory* const factory = pair_->factory;
  if (!keepsCurve_) factory->Remove(curve_);
  if (!keepsEdgeCurve_) factory->Remove(edgeCurve_);
  curve_ = nullptr, edgeCurve_ = nullptr;
  for (int i = 0; i < 2; ++i) {
    if (!keepsPCurve_[i]) factory->Remove(pCurves_[i]);
    pCurves_[i] = nullptr, keepsPCurve_[i] = false;
  }
  keepsCurve_ = keepsEdgeCurve_ = false;
  track_.reset();
  reach_.reset();
  for (auto& set : data_) set.reset();
  gap_ = 0;
  shape_ = NotTested;
}

// Curves that run evenly along a straight line or a circle of each parameter plane need no arcs.
void VekSurSurResultCurve::RecogniseShape() {
  // Without a track the shape stays NotTested, so a later call can still decide it.
  if (shape_ != NotTested || !track_) return;
  shape_ = isLine_ || IsStraight() ? Straight : Free;
  const bool takesCircles =
      takesCircles_ || GetOzmLevel(pair_->configuration.Get(), "VekSurSurResultCurve::TestDataForPLinePCircle") >=
                           VekOzmVersionLevel_IntersectionSurSur_PLinePCircle_GEN;
  // The first side that yields a circle ends the loop, so circle_ and shape_ describe the same
  // side.
  for (int side = 0; side < 2 && shape_ == Free && takesCircles; ++side) shape_ = RecogniseCircle(side);
}

// Projects each inner point onto the chord between the ends and measures what is left over.
// Parameter differences are scaled by speed, so that all four count as lengths. With speeds of 1,
// a chord (3, 0, 4, 0) and an offset (1.5, 0.1, 2, 0), along is 12.5 and square is 25, so the
// share is 0.5 and (0, 0.1, 0, 0) remains.
bool VekSurSurResultCurve::IsStraight() const {
  const int n = track_->GetNumberOfPoints();
  const double *a = (*track_)[0], *b = (*track_)[n - 1];
  double chord[4], square = 0;
  for (int k = 0; k < 4; ++k) chord[k] = (b[k] - a[k]) * pair_->speed[k], square += chord[k] * chord[k];
  const double allowed = kArcTolerance * pair_->resolution;
  // A closed track has no chord to project on, and the division by square below needs one. Written
  // as a negation, the test turns away NaN as well.
  if (!(square > pair_->tolerance.SquareResolution())) return false;
  const auto isStraightAt = [&](const double* x) {
    double along = 0, away[4];
    for (int k = 0; k < 4; ++k) along += chord[k] * (x[k] - a[k]) * pair_->speed[k];
    for (int k = 0; k < 4; ++k) away[k] = x[k] - a[k] - along / square * (b[k] - a[k]);
    return pair_->ComputeLength(away) <= allowed;
  };
  for (int i = 1; i + 1 < n; ++i)
    if (!isStraightAt((*track_)[i])) return false;
  return pair_->MeetsBetween(a, b, allowed);  // the marched points may be few
}

// Whether the curve is a circle in the plane `side` and straight on the other surface, as a parallel or a meridian of a
// surface of revolution is.
VekSurSurResultCurve::Shape VekSurSurResultCurve::RecogniseCircle(int side) {
  // The circle is fitted in parameters, so this needs a plane whose two directions have the same
  // speed. With unequal speeds a circle in space would be an ellipse there.
  const double* speed = pair_->speed + 2 * side;
  constexpr double kSameSpeed = 1e-9;
  if (!pair_->surface[side]->IsATypeOf(VekPlane::kType) || std::fabs(speed[0] - speed[1]) > kSameSpeed * speed[0])
    return Free;
  // Offsets into the four values: side 0 gives own 0 and other 2, side 1 gives own 2 and other 0.
  const int n = track_->GetNumberOfPoints(), own = 2 * side, other = 2 - own;
  const double *a = (*track_)[0], *b = (*track_)[n - 1];
  const double allowed = kArcTolerance * pair_->resolution;
  // Three places of the line, as the plane sees them.
  const bool isClosed = std::hypot(a[own] - b[own], a[own + 1] - b[own + 1]) * speed[0] <= pair_->resolution;
  // An open curve is sampled at ratios 0, 1/2 and 1. A closed one takes 0, 1/3 and 2/3, because
  // its end would repeat its start and leave just two distinct places.
  double places[3][2];
  for (int i = 0; i < 3; ++i) {
    const double ratio = i / (isClosed ? 3. : 2.);
    double x[4];
    for (int k = 0; k < 2; ++k) x[other + k] = a[other + k] + ratio * (b[other + k] - a[other + k]);
    VekSurParam on;
    pair_->surface[side]->InvertPoint(pair_->EvalPoint(1 - side, x), pair_->limits[side], on);
    on.GetParams(places[i][0], places[i][1]);
  }
  // The track's own ends replace the inverted points, so that the circle passes through them.
  std::copy_n(a + own, 2, places[0]);
  if (!isClosed) std::copy_n(b + own, 2, places[2]);
  const double p[2] = {places[1][0] - places[0][0], places[1][1] - places[0][1]};
  const double q[2] = {places[2][0] - places[0][0], places[2][1] - places[0][1]};
  // The cross product is twice the signed area of the triangle, and its sign tells the direction
  // of the turn. It is compared with the longer squared side, which makes the test independent of
  // size.
  const double cross = p[0] * q[1] - p[1] * q[0], pp = p[0] * p[0] + p[1] * p[1], qq = q[0] * q[0] + q[1] * q[1];
  constexpr double kFlat = 1e-6;  // beyond it the centre is lost
  if (!(std::fabs(cross) > kFlat * std::max(pp, qq))) return Free;
  // The centre relative to the first place, from the circumcircle of the three. For p = (1, 1) and
  // q = (2, 0), cross is -2, pp is 2 and qq is 4, which gives away = (1, 0) and a radius of 1. The
  // start angle is then pi, the raw turn -pi becomes pi, and as cross is negative it ends as -pi:
  // over the top from (0, 0) to (2, 0).
  const double away[2] = {(q[1] * pp - p[1] * qq) / (2 * cross), (p[0] * qq - q[0] * pp) / (2 * cross)};
  const bool isBackwards = cross < 0;
  Circle circle{side, {places[0][0] + away[0], places[0][1] + away[1]}, std::hypot(away[0], away[1]), 0, 0};
  if (circle.radius > pair_->factory->GetMaxRadius()) return Free;  // almost straight: no circle could be made
  circle.start = std::atan2(-away[1], -away[0]);
  double turn = isClosed ? Vek2PI : std::atan2(q[1] - away[1], q[0] - away[0]) - circle.start;
  if (turn <= 0) turn += Vek2PI;
  if (isBackwards) turn -= Vek2PI;
  // A full turn minus a full turn is zero, so a closed clockwise circle has to be set apart.
  if (isBackwards && isClosed) turn = -Vek2PI;
  circle.end = circle.start + turn;
  const auto getPlace = [&](double ratio, double* x) {
    for (int k = 0; k < 2; ++k) x[other + k] = a[other + k] + ratio * (b[other + k] - a[other + k]);
    x[own] = circle.centre[0] + circle.radius * std::cos(circle.start + ratio * turn);
    x[own + 1] = circle.centre[1] + circle.radius * std::sin(circle.start + ratio * turn);
  };
  double x[4];
  // Any three places off a line fit some circle, so the places between them must show that both
  // surfaces really meet along this one.
  for (int i = 1; i < kSamples; ++i) {
    getPlace(static_cast<double>(i) / kSamples, x);
    if (pair_->ComputeGap(x) > allowed) return Free;
  }
  const auto eval = [&](int k, double ratio) {
    getPlace(ratio, x);
    return x[k];
  };
  if (!pair_->MeetsInPatches(eval, allowed)) return Free;
  // The marched points must lie there, too, and not on another way between the same ends.
  double square = 0;
  // The straight side supplies the ratio of each marched point by projection, and getPlace then
  // says where the circle should be at that ratio.
  for (int k = other; k < other + 2; ++k) square += std::pow((b[k] - a[k]) * pair_->speed[k], 2);
  for (int i = 1; i + 1 < n; ++i) {
    const double* at = (*track_)[i];
    double along = 0;
    for (int k = other; k < other + 2; ++k) along += (at[k] - a[k]) * (b[k] - a[k]) * pair_->speed[k] * pair_->speed[k];
    getPlace(along / square, x);
    for (int k = 0; k < 4; ++k) x[k] -= at[k];
    if (pair_->ComputeLength(x) > allowed) return Free;
  }
  // Stored on success alone. A clockwise circle keeps its negative turn, so its end lies below its
  // start.
  circle_ = circle;
  return isBackwards ? RoundBackwards : Round;
}

// Does nothing once a p-curve exists, since that curve already fixes direction and form. Reverse
// resets the shape, so the questions after it examine the turned track afresh.
void VekSurSurResultCurve::TurnToCircle() {
  RecogniseShape();
  if (pCurves_[0] || pCurves_[1]) return;
  if (shape_ == RoundBackwards) Reverse();
  // Curves along borders come with arcs of their own, which a line or a circle does not need.
  if (IsPLinePLine() || IsPLinePCircle())
    for (auto& set : data_) set.reset();
}

// Builds the turned track and arcs completely before RemoveData, which destroys the ones being
// read. A track without vectors leaves everything as it was.
void VekSurSurResultCurve::Reverse() {
  const auto* track = dynamic_cast<const VekMathSetOfPointsNDWithVectors*>(track_.get());
  if (!track) return;
  auto turned = std::make_unique<VekMathSetOfPointsNDWithVectors>(4);
  for (int i = track->GetNumberOfPoints() - 1; i >= 0; --i) {
    double vector[4];
    track->GetVector(i, vector);
    for (double& value : vector) value = -value;
    turned->AddPointWithVector((*track)[i], vector);
  }
  // The old last tangent, negated, becomes the new first one, and the other way round.
  double ends[2][4];
  track->GetLastTangent(ends[0]), track->GetFirstTangent(ends[1]);
  for (auto& tangent : ends)
    for (double& value : tangent) value = -value;
  turned->SetFirstTangent(ends[0]), turned->SetLastTangent(ends[1]);
  std::unique_ptr<VekMathSetOfPointsND> data[4];
  const bool needsArcs = data_[0] && shape_ != RoundBackwards;  // that one becomes a circle
  // Mirrors a parameter within its range, so that the values still grow: 0, 1, 4 read from the
  // back become 0, 3, 4.
  const auto turn = [&](int i) {
    return (*data_[0])[0][0] + (*data_[0])[data_[0]->GetNumberOfPoints() - 1][0] - (*data_[0])[i][0];
  };
  for (int set = 0; set < 4 && needsArcs; ++set) {
    const int n = data_[set]->GetNumberOfPoints();
    data[set] = std::make_unique<VekMathSetOfPointsND>(set == 0 ? 1 : 4, n);
    for (int i = n - 1; i >= 0; --i) {
      if (i + 1 < n && !(turn(i) > turn(i + 1))) continue;  // they lie so close together that they are one now
      double row[4];
      data_[set]->GetPoint(i, row);
      if (set == 0) row[0] = turn(i);
      // Running backwards flips the sign of first derivatives. Second derivatives keep theirs, as
      // the sign enters twice.
      for (int k = 0; k < 4 && set == 2; ++k) row[k] = -row[k];
      data[set]->AddPoint(row);
    }
  }
  const double gap = needsArcs ? gap_ : 0;
  // Clears track, arcs and gap, so the new ones must be put in after this call.
  RemoveData();
  track_ = std::move(turned);
  std::move(data, data + 4, data_);
  gap_ = gap;
  std::swap(indexes_[0], indexes_[1]);
  signatures_[0] = signatures_[1] = VekIntersectionSignUnset;
}

bool VekSurSurResultCurve::IsPLinePLine() {
  RecogniseShape();
  return shape_ == Straight;
}
// True for the counterclockwise form alone. A clockwise circle counts as needing arcs until
// TurnToCircle has reversed it.
bool VekSurSurResultCurve::IsPLinePCircle() {
  RecogniseShape();
  return shape_ == Round;
}
// Answers for both directions, with end below start when clockwise. On false the outputs are left
// untouched.
bool VekSurSurResultCurve::GetCircle(int& side, double centre[2], double& radius, double& start, double& end) {
  RecogniseShape();
  if (shape_ != Round && shape_ != RoundBackwards) return false;
  side = circle_.side, radius = circle_.radius, start = circle_.start, end = circle_.end;
  std::copy_n(circle_.centre, 2, centre);
  return true;
}

// True means that p-curves can be made, not that arcs exist: for lines and forward circles data_
// stays empty, so callers must test data_[0] themselves.
bool VekSurSurResultCurve::ComputeConstructionData() {
  if (data_[0] || IsPLinePLine() || IsPLinePCircle()) return true;
  const auto* const track = dynamic_cast<const VekMathSetOfPointsNDWithVectors*>(track_.get());
  if (!track) {
    VekOzmnull();
    return false;
  }
  VekArcSets sets;
  // The arcs go into a local set first, so a failure leaves data_ empty. The mark also keeps
  // GetEdgeCurve from trying.
  if (!VekFollowTrack(*pair_, *track, contactSystem_.get(), smoothPart_.get(), takesFewArcs_, checksInterpolation_,
                      sets)) {
    _RemovalMark = 1;
    return false;
  }
  std::move(sets, sets + 4, data_);
  return true;
}

// May return null, for a line or circle as well as after a failure. The object keeps ownership of
// the set.
VekMathSetOfPointsND* VekSurSurResultCurve::Data(int which) {
  if (!data_[which]) ComputeConstructionData();
  return data_[which].get();
}
VekMathSetOfPointsND* VekSurSurResultCurve::GetConstructionParams() { return Data(0); }
VekMathSetOfPointsND* VekSurSurResultCurve::GetConstructionPoints() { return Data(1); }
VekMathSetOfPointsND* VekSurSurResultCurve::GetConstructionFirstDerivatives() { return Data(2); }
VekMathSetOfPointsND* VekSurSurResultCurve::GetConstructionSecondDerivatives() { return Data(3); }

// Takes ownership of all four sets. A gap of 0 stands for not measured, which sends CreateIntCurve
// to the factory's own check.
void VekSurSurResultCurve::SetConstructionData(VekMathSetOfPointsND* params, VekMathSetOfPointsND* points,
                                               VekMathSetOfPointsND* first, VekMathSetOfPointsND* second) {
  data_[0].reset(params), data_[1].reset(points), data_[2].reset(first), data_[3].reset(second);
  gap_ = 0;
}

void VekSurSurResultCurve::SetConstructionDataAndTest(VekMathSetOfPointsND* params, VekMathSetOfPointsND* points,
                                                      VekMathSetOfPointsND* first, VekMathSetOfPointsND* second,
                                                      bool test) {
  if (!params) return VekOzmnull();
  SetConstructionData(params, points, first, second);
  if (!test || !points || !first || !second) return;
  bool isFound = false;
  VekSurParam ends[4];
  VekUtilSurSurGen::Test4dDataForTwoPLines(pair_->configuration.Get(), pair_->tolerance, params, points, first, second,
                                           pair_->surface[0], pair_->surface[1], pair_->system.get(), isFound, ends[0],
                                           ends[1], ends[2], ends[3]);
  if (!isFound) return;
  const int n = points->GetNumberOfPoints();
  // A straight line needs no more than its two ends, so the track is cut down to these, with the
  // first derivatives as vectors.
  auto track = std::make_unique<VekMathSetOfPointsNDWithVectors>(4, 2);
  for (const int end : {0, n - 1}) track->AddPointWithVector((*points)[end], (*first)[end]);
  SetDefinitionPoints(track.release());
  SetPLineFromDefinitionPoints();
}

bool VekSurSurResultCurve::MakeImplicitGeometry() {
  return GetOzmLevel(pair_->configuration.Get(), "VekSurSurResultCurve::MakeImplicitGeometry") >=
         VekOzmVersionLevel_IntersectionSurSur_ImplicitGeometry;
}

// Arcs take precedence over the recognised shape. Side 1 reads columns 2 and 3 of them. Without
// arcs a track must be present, which ComputeConstructionData has to establish beforehand.
VekPCurve* VekSurSurResultCurve::CreatePCurve(int side, VekGeoFactory* factory) const {
  VekSurface* const surface = pair_->surface[side];
  if (data_[0])
    return factory->CreatePSpline(*data_[0], *data_[1], *data_[2], *data_[3], 2 * side, 2 * side + 1, surface);
  if (shape_ == Round && side == circle_.side) {
    // The rest of its turn lies on both sides of an arc, so that it can grow at either end.
    const double rest = std::max(0., VekPI - 0.5 * (circle_.end - circle_.start));
    // An arc from 0 to pi/2 has a rest of 3pi/4, so the circle is made from -3pi/4 to 5pi/4, one
    // full turn in all.
    VekPCircle* const circle =
        factory->CreatePCircle(circle_.radius, surface->CreateParam(circle_.centre[0], circle_.centre[1]),
                               circle_.start - rest, circle_.end + rest, surface);
    // Narrows the full turn back to the arc itself. Limits are lengths, not angles: radius 2 and
    // angles 0 to pi/2 give 0 to pi. A closed circle has no rest and skips this.
    if (circle && rest > 0)
      circle->SetLimits(
          VekCrvLimits(circle_.radius * circle_.start, circle_.radius * circle_.end, circle->GetParamReference()));
    return circle;
  }
  const int n = track_->GetNumberOfPoints();
  return factory->CreatePLine(pair_->CreateParam(side, (*track_)[0]), pair_->CreateParam(side, (*track_)[n - 1]),
                              surface);
}

// Makes the curve once and returns the same one afterwards. Null means a side out of range or a
// failed construction. A later call without keep does not withdraw an earlier keep, because the
// flag is just set here.
VekPCurve* VekSurSurResultCurve::GetPCurve(int side, int keep) {
  if (side < 0 || side > 1) return nullptr;
  if (!pCurves_[side]) {
    if (!ComputeConstructionData()) return nullptr;
    // Geometry that the caller does not keep is made as working geometry.
    VekGeoFactory* const factory = keep ? pair_->factory : pair_->factory->GetImplicitFactory();
    pCurves_[side] = CreatePCurve(side, factory);
    if (!pCurves_[side]) {
      _RemovalMark = 1;
      return nullptr;
    }
    OnPCurveCreated(side);
  }
  if (keep) {
    keepsPCurve_[side] = true;
    pCurves_[side]->SetExplicit();  // it may have been made for another purpose
  }
  return pCurves_[side];
}

VekPCurve* VekSurSurResultCurve::GetPCurve(VekSurface* surface, int keep) {
  return GetPCurve(GetSupportIndex(surface), keep);
}

// A failure is remembered in _RemovalMark, which RemoveData does not clear, so later calls return
// null without building again.
VekEdgeCurve* VekSurSurResultCurve::GetEdgeCurve(int keep) {
  if (!edgeCurve_ && _RemovalMark != 1) {
    // With implicit geometry the p-curves start as working geometry even if the edge is to be
    // kept.
    const int keepsParts = keep && !MakeImplicitGeometry();
    if (GetPCurve(0, keepsParts) && GetPCurve(1, keepsParts)) edgeCurve_ = CreateIntCurve();
    if (!edgeCurve_) _RemovalMark = 1;
  }
  // The edge curve rests on both p-curves, so keeping it must keep them too, or RemoveData would
  // take them away beneath it.
  if (edgeCurve_ && keep) keepsEdgeCurve_ = keepsPCurve_[0] = keepsPCurve_[1] = true;
  return edgeCurve_;
}

VekEdgeCurve* VekSurSurResultCurve::CreateIntCurve() {
  VekGeoFactoryProtected* const factory = VekGeoFactoryProtected::GetFactoryProtectedInterface(pair_->factory);
  constexpr double kSure =
      0.5;  // in resolutions. Between the measured places it may be wider, and then needs a closer look
  // Both p-curves of arcs share one parameter, so an identity map joins them. With a resolution of
  // 0.001, an unsure gap of 0.0004 is accepted here, while 0.0008 goes on to the factory.
  if (data_[0] && gap_ > 0 && (isGapSure_ || gap_ <= kSure * pair_->resolution)) {
    const VekIdentityMapX map(pCurves_[0], pCurves_[0]->GetLimits(), pCurves_[1], pCurves_[1]->GetLimits(), gap_);
    const VekMapX* maps[] = {&map};
    return factory->CreateIntCurve(1, maps, gap_);
  }
  if (VekEdgeCurve* const edge = factory->CreateIntCurve(pCurves_[0], pCurves_[1])) return edge;
  // Sides that are meant to be one may lie a little farther apart than the resolution, for typing has moved both. Their
  // edge has this gap. Other arcs that part have left their curve.
  const double gap = kOneCorner * pair_->resolution;
  if (data_[0]) {
    // A second chance is given just to arcs already known to lie wider apart than the resolution.
    // Their gap is measured along the whole curve before the wider tolerance is granted.
    if (!(gap_ > pair_->resolution)) return nullptr;
    const VekIdentityMapX map(pCurves_[0], pCurves_[0]->GetLimits(), pCurves_[1], pCurves_[1]->GetLimits(), gap);
    const VekMapX* maps[] = {&map};
    return VekMeasureGap(map, pCurves_[0]->GetLimits()) <= gap ? factory->CreateIntCurve(1, maps, gap) : nullptr;
  }
  // A line and a circle may have limits of different lengths, so places are compared at equal
  // ratios of each, and a linear map joins them.
  const VekCrvLimits limits[] = {pCurves_[0]->GetLimits(), pCurves_[1]->GetLimits()};
  const auto areNear = [&](double ratio) {
    VekCrvParam at[2];
    for (const int i : {0, 1}) at[i].SetParam(ratio, limits[i]);
    return pCurves_[0]->EvalPoint(at[0]).DistanceTo(pCurves_[1]->EvalPoint(at[1])) <= gap;
  };
  if (!areNear(0) || !areNear(1) || !VekHoldsBetween(areNear)) return nullptr;
  const VekLinearMapX map(pCurves_[0], limits[0], pCurves_[1], limits[1], gap, false);
  const VekMapX* maps[] = {&map};
  return factory->CreateIntCurve(1, maps, gap);
}

// A curve with the point and two derivatives of the first surface's image at every node of the arcs, and at as many
// more places as it takes to stay on that surface: it may bend suddenly between nodes. `data` is that of the p-curves,
// null for straight ones, which run from end to end.
static VekCurve* CreateSplineInSpace(const VekSurSurPair& pair, const std::unique_ptr<VekMathSetOfPointsND>* data,
                                     const double (*ends)[4]) {
  struct Node {
    double t, x[4], d[4], dd[4];
    VekMathVector point, first, second;
  };
  // Carries a node from the parameter plane into space by the chain rule. The terms with dd add
  // the bending of the track itself to that of the surface. It needs x, d and dd to be filled in.
  const auto lift = [&](Node& node) {
    const auto& [t, x, d, dd, point, first, second] = node;
    const VekSurParam at = pair.CreateParam(0, x);
    VekMathVector su, sv, suu, suv, svv;
    pair.surface[0]->EvalFirstDeriv(at, su, sv);
    pair.surface[0]->EvalSecondDeriv(at, suu, suv, svv);
    node.point = pair.EvalPoint(0, x) - VekMathPoint();
    node.first = su * d[0] + sv * d[1];
    node.second = suu * (d[0] * d[0]) + suv * (2 * d[0] * d[1]) + svv * (d[1] * d[1]) + su * dd[0] + sv * dd[1];
  };
  // Lays two nodes side by side as a track of a single arc and evaluates that. The space values
  // stay unset, so the result has to be lifted before use.
  const auto getBetween = [](const Node& a, const Node& b, double ratio) {  // on the arc
    double params[2] = {a.t, b.t}, rows[3][8];
    for (int k = 0; k < 4; ++k)
      rows[0][k] = a.x[k], rows[0][4 + k] = b.x[k], rows[1][k] = a.d[k], rows[1][4 + k] = b.d[k], rows[2][k] = a.dd[k],
      rows[2][4 + k] = b.dd[k];
    Node node;
    node.t = std::lerp(a.t, b.t, ratio);
    VekEvalTrack({params, 2, 4, rows[0], rows[1], rows[2]}, 0, node.t, node.x, node.d, node.dd);
    return node;
  };
  std::vector<Node> nodes;
  if (data[0]) {
    for (int i = 0; i < data[0]->GetNumberOfPoints(); ++i) {
      Node& node = nodes.emplace_back();
      node.t = (*data[0])[i][0];
      data[1]->GetPoint(i, node.x), data[2]->GetPoint(i, node.d), data[3]->GetPoint(i, node.dd);
    }
  } else {
    // A straight track gets 33 nodes. Its parameter is the length along the chord, hence the
    // constant derivative chord / length and no second derivative.
    constexpr int kArcsOfStraight = 32;
    double chord[4];
    for (int k = 0; k < 4; ++k) chord[k] = ends[1][k] - ends[0][k];
    const double length = pair.ComputeLength(chord);
    for (int i = 0; i <= kArcsOfStraight; ++i) {
      Node& node = nodes.emplace_back();
      const double share = i / static_cast<double>(kArcsOfStraight);
      node.t = share * length;
      for (int k = 0; k < 4; ++k)
        node.x[k] = ends[0][k] + share * chord[k], node.d[k] = chord[k] / length, node.dd[k] = 0;
    }
  }
  // Arcs may run straight over the waves of a surface, so each has nodes in all patches that it crosses.
  constexpr size_t kOfOnePatch = 5;
  std::vector<Node> spread;
  for (size_t i = 0; i + 1 < nodes.size(); ++i) {
    const Node &a = nodes[i], &b = nodes[i + 1];
    spread.push_back(a);
    const std::vector<double> ratios = VekSpreadOverArcs(pair.surface[0], a.x, b.x, 1);
    if (ratios.size() <= kOfOnePatch) continue;
    for (const double ratio : ratios) {
      constexpr double kApart = 1e-6;
      const Node node = getBetween(a, b, ratio);
      // Leaves out places within a millionth of the arc's range from the previous node or from its
      // end, so that parameters keep growing strictly.
      if (std::min(node.t - spread.back().t, b.t - node.t) > kApart * (b.t - a.t)) spread.push_back(node);
    }
  }
  spread.push_back(nodes.back());
  nodes = std::move(spread);
  for (Node& node : nodes) lift(node);
  constexpr double kTolerance = 0.1;  // in resolutions
  constexpr size_t kMostNodes = 2000, kMostOfNode = 8;
  // Bounds the splitting: 33 nodes may grow to about 2000 + 8 * 33 = 2264.
  const size_t mostNodes = kMostNodes + kMostOfNode * nodes.size();
  // Compares the middle of the space arc with the true middle on the surface, in place and slope.
  // Where they differ too much the true middle is inserted and i stays, so the left half is tested
  // next. The references a and b are invalid after the insertion and must not be used past it.
  for (size_t i = 0; i + 1 < nodes.size() && nodes.size() < mostNodes;) {
    const Node &a = nodes[i], &b = nodes[i + 1];
    const double h = b.t - a.t;
    Node middle = getBetween(a, b, 0.5);
    lift(middle);
    const VekQuinticMiddle arc(h, a.point, a.first, a.second, b.point, b.first, b.second);
    const double stray = VekGetStray(h, (arc.value - middle.point).Norm(), (arc.slope - middle.first).Norm());
    // Arcs whose ends are closer than the resolution are not split further, however much they
    // stray.
    if (!(stray > kTolerance * pair.resolution) || !((b.point - a.point).Norm() > pair.resolution))
      ++i;
    else
      nodes.insert(nodes.begin() + static_cast<long>(i) + 1, middle);
  }
  const int n = static_cast<int>(nodes.size());
  VekMathSetOfPointsND params(1, n), points(3, n), first(3, n), second(3, n);
  for (const Node& node : nodes) {
    double row[3];
    params.AddPoint(&node.t);
    node.point.GetCoord(row), points.AddPoint(row);
    node.first.GetCoord(row), first.AddPoint(row);
    node.second.GetCoord(row), second.AddPoint(row);
  }
  return pair.factory->CreateSpline(params, points, first, second);
}

// A line or a circle where it is one.
VekCurve* VekSurSurResultCurve::GetCurve(int keep) {
  // Exact forms come first: CreateExactCurve, then the space curve of whichever p-curve can give
  // one. The p-curves are requested without keep, as they serve only as a source here.
  if (!curve_) curve_ = CreateExactCurve();
  const bool isCanonical = !curve_ && ComputeConstructionData() && !data_[0];
  for (int side = 0; side < 2 && isCanonical && !curve_; ++side)
    if (const VekPCurve* on = GetPCurve(side, 0)) curve_ = on->Create3DCurve(pair_->factory);
  // The spline is the last resort, for arcs and for lines that have no exact form in space.
  if (!curve_ && ComputeConstructionData() && (data_[0] || IsPLinePLine())) {
    double ends[2][4];
    GetExtremities(ends[0], ends[1]);
    curve_ = CreateSplineInSpace(*pair_, data_, ends);
  }
  if (keep) keepsCurve_ = true;
  return curve_;
}

// Side 0 keeps what lies before the parameter and side 1 what lies after it; the cut point becomes
// the new last or first point. Cutting nodes 0, 1, 2, 3 at 1.5 leaves 0, 1, 1.5 or 1.5, 2, 3. The
// kept nodes become a new track.
bool VekSurSurResultCurve::CutAtParameter(const VekCrvParam& param, int side, int expectedSide) {
  // Lines and circles are not cut.
  if (side != expectedSide || !GetPCurve(0, 0) || !GetPCurve(1, 0) || !data_[0]) return false;
  const double t = param.GetParam();
  auto cut = std::make_unique<VekMathSetOfPointsNDWithVectors>(4);
  double x[4], d[4];
  // Arcs give both p-curves the same parameter, so one t yields matching places on the two
  // surfaces.
  for (int i = 0; i < 2; ++i) {
    VekSurParam p;
    VekMathVector2D first;
    pCurves_[i]->EvalUV(pCurves_[i]->CreateParam(t), VekCrvEvalCommand::EvalUpToFirstDerivative, &p, &first);
    p.GetParams(x[2 * i], x[2 * i + 1]);
    d[2 * i] = first[0], d[2 * i + 1] = first[1];
  }
  if (side == 1) cut->AddPointWithVector(x, d);
  for (int i = 0; i < data_[0]->GetNumberOfPoints(); ++i) {
    const double at = (*data_[0])[i][0];
    // Strict comparisons drop a node that lies exactly at the cut, which would otherwise appear
    // twice.
    if (side == 0 ? at < t : at > t) cut->AddPointWithVector((*data_[1])[i], (*data_[2])[i]);
  }
  if (side == 0) cut->AddPointWithVector(x, d);
  SetDefinitionPoints(cut.release());
  return true;
}
