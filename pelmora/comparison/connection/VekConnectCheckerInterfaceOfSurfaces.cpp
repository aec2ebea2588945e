/*
 * Measures how two faces join along a common edge: gap, angle between the normals, difference of
 * curvature, comb angle, overlap, and the gap split along and across the faces. Options come
 * first, then RunOperator, then the getters. The run has SampleEdge fill samples_ with matching
 * places on both p-curves, and Measure adds to each sample the values whose bits are set in
 * evaluation_. Extremes are either kept in extremes_ during the run or searched among the samples
 * on request. The getters ask Can first, which refuses when the last run failed or did not
 * evaluate their bit.
 */
#include "pelmora/comparison/VekConnectCheckerInterfaceOfSurfaces.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekConnectCheckerBounds.h"
#include "VekEdgeCurve.h"
#include "VekFindPeak.h"
#include "VekLocked.h"
#include "VekMathConstants.h"
#include "VekMathLocalConnectChecker.h"
#include "VekMathSurfaceGData.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekSpreadOverArcs.h"
#include "VekSurEvalCommand.h"
#include "VekSurEvalLocal.h"
#include "VekSurface.h"
#include "VekToleranceOf.h"
#include "pelmora/analysis/VekEdgeCurveSharpnessCut.h"
#include "pelmora/analysis/VekLocalAnalysis2D.h"
#include "pelmora/comparison/VekConnectCheckerSurUtilities.h"
#include "pelmora/factories/AnalysisFactories.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekSwitchInteger.h"

namespace {

// Bits that are added up in evaluation_. All of them together make 63, which is why
// SetTypeOfEvaluation objects to 64 and above.
enum Measure { kGaps = 1, kAngles = 2, kCurvatures = 4, kOverlaps = 8, kParts = 16, kCombs = 32 };

bool StartsWithNewSpecs() {
  // Read once and kept for the life of the process, so a later change of the switch has no effect
  // on new operators.
  static const bool isOn = VekSwitchInteger("CCNEWSPECS") == 1;
  return isOn;
}

// Lets a constructor run with a null surface; RunOperator is where a missing surface is refused.
VekSurLimits LimitsOf(const VekSurface* surface) { return surface ? surface->GetLimits() : VekSurLimits(); }

}  // namespace

using Checker = VekConnectCheckerInterfaceOfSurfaces;

// The other constructors delegate to this one. The two boxes have no name and are ignored. The
// curvature tolerances are divided by the scale because a curvature is the inverse of a length: at
// a scale of 1000 they are a thousandth of the constants.
Checker::VekConnectCheckerInterfaceOfSurfaces(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                              const VekEdgeCurve* edge, const VekSurface* surface1,
                                              const VekSurface* surface2, const VekSurLimits& limits1,
                                              const VekSurLimits& limits2, const VekMathBox*, const VekMathBox*,
                                              const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end,
                                              const VekPCurve* pcurve1, const VekPCurve* pcurve2, int orientation1,
                                              int orientation2, int extra1, int extra2)
    : VekGeoOperator(factory),
      configuration_(configuration),
      edge_(edge),
      sides_{{surface1, limits1, pcurve1, orientation1}, {surface2, limits2, pcurve2, orientation2}},
      ends_{start, end},
      extra_{extra1, extra2},
      newSpecs_(StartsWithNewSpecs()),
      curvatureTolerances_{kLeastCurvature / VekToleranceOf(factory).Scale(),
                           kMostCurvature / VekToleranceOf(factory).Scale()} {}

// Meant for the split of the gap: it starts with kParts as the only bit, so other getters are
// refused unless SetTypeOfEvaluation is called before the run.
Checker::VekConnectCheckerInterfaceOfSurfaces(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                              const VekEdgeCurve* edge, const VekSurface* surface1,
                                              const VekSurface* surface2, const VekSurLimits& limits1,
                                              const VekSurLimits& limits2, const VekPointOnEdgeCurve* start,
                                              const VekPointOnEdgeCurve* end, const VekPCurve* pcurve1,
                                              const VekPCurve* pcurve2, int orientation1, int orientation2,
                                              uchar edgeType)
    : Checker(factory, configuration, edge, surface1, surface2, limits1, limits2, nullptr, nullptr, start, end, pcurve1,
              pcurve2, orientation1, orientation2, 0, 0) {
  evaluation_ = kParts;
  SetEdgeType(edgeType);
}

// Without limits given, each face is bounded by the limits of its whole surface.
Checker::VekConnectCheckerInterfaceOfSurfaces(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                              const VekEdgeCurve* edge, const VekSurface* surface1,
                                              const VekSurface* surface2, const VekPointOnEdgeCurve* start,
                                              const VekPointOnEdgeCurve* end, const VekPCurve* pcurve1,
                                              const VekPCurve* pcurve2, int orientation1, int orientation2)
    : Checker(factory, configuration, edge, surface1, surface2, LimitsOf(surface1), LimitsOf(surface2), nullptr,
              nullptr, start, end, pcurve1, pcurve2, orientation1, orientation2, 0, 0) {}

Checker::~VekConnectCheckerInterfaceOfSurfaces() = default;

VEK_CLASS_RECORD(VekConnectCheckerInterfaceOfSurfaces, VekGeoOperator)

VekSoftwareConfiguration* Checker::GetSoftwareConfiguration() const {
  // Below this level the answer stays that of the base class, so the operator's own configuration
  // isn't shown to callers there.
  return GetOzmLevel(configuration_.Get(), "VekConnectCheckerInterfaceOfSurfaces::GetSoftwareConfiguration") >=
                 VekOzmVersionLevel_ConnectCheckers_Surf_GetSoftwareConfig
             ? configuration_.Get()
             : VekGeoOperator::GetSoftwareConfiguration();
}

// --- Options

void Checker::SetTypeOfEvaluation(int bits) {
  if (bits >= 64) VekOzmnull();
  evaluation_ = bits;
  isRunOk_ = false;
}

// Samples of another count no longer fit, so the results go too, and the getters refuse until the
// next run.
void Checker::SetCount(int n) {
  count_ = n;
  samples_.clear();
  extremes_ = Extremes();
  isRunOk_ = false;
}

void Checker::SetTypeOfDiscretization(int type) {
  static constexpr int kCounts[] = {5, 15, 30, 45};
  if (type < 0 || type > 3) VekOzmnull();
  // Type 2, for one, gives 30 samples. A type out of range keeps the count, but the results are
  // still dropped.
  SetCount(type < 0 || type > 3 ? count_ : kCounts[type]);
}

void Checker::SetOptimalSamplingMode() {
  SetCount(15);
  isOptimal_ = true;
}

void Checker::SetOpenSamplingMode(int n) {
  if (n < 3) VekOzmnull();
  SetCount(n);
  isOpen_ = true;
}

// Type 0 splits the gap for each face by its own normal, type 1 once by the mean of both. A wrong
// value leaves the former type in place.
void Checker::SetEdgeType(int type) {
  if (type < 0 || type > 1)
    VekOzmnull();
  else
    edgeType_ = type;
  isRunOk_ = false;
}

// Used by the next run, and there only under the new specifications. Results already computed stay
// readable.
void Checker::SetCurvatureTolerances(double low, double high) {
  curvatureTolerances_[0] = low, curvatureTolerances_[1] = high;
}

// A negative angle switches the stop off. It works only under the new specifications.
void Checker::SetStopOnAngleTolerance(double radians) { angleTolerance_ = radians; }

void Checker::SetExactG1MinMaxMode(uchar isOn, int side) { isExact_ = isOn, exactSide_ = side; }

// --- Results

bool Checker::Can(int bit, bool needsNewSpecs) const {
  // A value can be read only if its bit was evaluated, the last run succeeded, and the new
  // specifications are on where the value exists only with them.
  const bool can = (evaluation_ & bit) && isRunOk_ && (newSpecs_ || !needsNewSpecs);
  if (!can) VekOzmnull();
  return can;
}

// Each array that is given must have room for two points, one on each face, at the place of that
// extreme. A null array is skipped.
VekMathInterval Checker::GetMinMaxGap(VekMathPoint* minPoints, VekMathPoint* maxPoints) const {
  if (!Can(kGaps)) return {};
  if (minPoints) std::copy_n(gapPoints_[0], 2, minPoints);
  if (maxPoints) std::copy_n(gapPoints_[1], 2, maxPoints);
  return {extremes_.minGap, extremes_.maxGap};
}

VekMathInterval Checker::GetMinMax(double Sample::*value, VekMathPoint* points, VekMathVector* normals) const {
  // The angles may have ended before the last sample.
  const auto end = value == &Sample::angle ? samples_.begin() + angleCount_ : samples_.end();
  const auto isLess = [value](const Sample& a, const Sample& b) { return a.*value < b.*value; };
  // Taking the address is allowed because the range isn't empty here: a good run has at least two
  // samples and, if angles were asked for, at least one angle. Of equal values the earliest sample
  // is taken, for the smallest and the largest alike.
  const Sample* const found[2] = {&*std::min_element(samples_.begin(), end, isLess),
                                  &*std::max_element(samples_.begin(), end, isLess)};
  for (int i = 0; i < 2; ++i) {
    // Index 0 is the place of the smallest value and 1 that of the largest, both on the first
    // face.
    if (points) points[i] = found[i]->point[0];
    if (normals) normals[i] = found[i]->normal[0];
  }
  return {found[0]->*value, found[1]->*value};
}

VekMathInterval Checker::GetMinMaxAngle(VekMathPoint* points, VekMathVector* normals) const {
  if (!Can(kAngles)) return {};
  // Without an exact search, or when it could not be set up, the extremes are those of the
  // samples.
  if (!hasExact_) return GetMinMax(&Sample::angle, points, normals);
  for (int i = 0; i < 2; ++i) {
    if (points) points[i] = anglePlaces_[i].point;
    if (normals) normals[i] = anglePlaces_[i].normal;
  }
  return {extremes_.minAngle, extremes_.maxAngle};
}

VekMathInterval Checker::GetMinMaxCurvature(VekMathPoint* points, VekMathVector* normals) const {
  return Can(kCurvatures) ? GetMinMax(&Sample::curvature, points, normals) : VekMathInterval();
}

VekMathInterval Checker::GetMinMaxCurvatureCombAngles(VekMathPoint* points, VekMathVector* normals) const {
  return Can(kCombs, true) ? GetMinMax(&Sample::comb, points, normals) : VekMathInterval();
}

// The three arrays are allocated here with one entry a sample and belong to the caller, who frees
// them with delete[].
void Checker::GetAll(double Sample::*value, double*& values, VekMathPoint*& points, VekMathVector*& normals) const {
  values = new double[samples_.size()];
  points = new VekMathPoint[samples_.size()];
  normals = new VekMathVector[samples_.size()];
  for (size_t i = 0; i < samples_.size(); ++i)
    values[i] = samples_[i].*value, points[i] = samples_[i].point[0], normals[i] = samples_[i].normal[0];
}

void Checker::GetAllPoints(double*& gaps, VekMathPoint*& points1, VekMathPoint*& points2) const {
  // Set before the test, so a refused caller gets null pointers and not stale ones.
  gaps = nullptr, points1 = points2 = nullptr;
  if (!Can(kGaps)) return;
  gaps = new double[samples_.size()];
  points1 = new VekMathPoint[samples_.size()];
  points2 = new VekMathPoint[samples_.size()];
  for (size_t i = 0; i < samples_.size(); ++i)
    gaps[i] = samples_[i].gap, points1[i] = samples_[i].point[0], points2[i] = samples_[i].point[1];
}

void Checker::GetAllTangency(double*& angles, VekMathPoint*& points, VekMathVector*& normals) const {
  angles = nullptr, points = nullptr, normals = nullptr;
  if (Can(kAngles)) GetAll(&Sample::angle, angles, points, normals);
}

void Checker::GetAllCurvature(double*& deviations, VekMathPoint*& points, VekMathVector*& normals) const {
  deviations = nullptr, points = nullptr, normals = nullptr;
  if (Can(kCurvatures)) GetAll(&Sample::curvature, deviations, points, normals);
}

void Checker::GetAllCurvatureAndConvexities(double*& deviations, uchar*& sameConvexities, VekMathPoint*& points,
                                            VekMathVector*& normals) const {
  deviations = nullptr, sameConvexities = nullptr, points = nullptr, normals = nullptr;
  // Needs the new specifications because MeasureCurvature sets sameConvexity only in that branch.
  if (!Can(kCurvatures, true)) return;
  GetAll(&Sample::curvature, deviations, points, normals);
  sameConvexities = new uchar[samples_.size()];
  for (size_t i = 0; i < samples_.size(); ++i) sameConvexities[i] = samples_[i].sameConvexity;
}

void Checker::GetAllCurvatureCombAngles(double*& angles, VekMathPoint*& points, VekMathVector*& normals) const {
  angles = nullptr, points = nullptr, normals = nullptr;
  if (Can(kCombs, true)) GetAll(&Sample::comb, angles, points, normals);
}

// The caller frees the array with delete[]. A refusal gives null.
uchar* Checker::GetOverlap() const {
  if (!Can(kOverlaps)) return nullptr;
  uchar* const overlaps = new uchar[samples_.size()];
  for (size_t i = 0; i < samples_.size(); ++i) overlaps[i] = samples_[i].overlaps;
  return overlaps;
}

// Picks from one value per face. For edge type 1 the side must be null, and values[0] holds the
// common value; for type 0 it must be the very p-curve the operator was given, compared by
// address.
double Checker::GetPart(const VekPCurve* side, const double* values) const {
  if (!Can(kParts)) return 0;
  if (edgeType_ == 1 && !side) return values[0];
  if (edgeType_ == 0 && side)
    for (int i = 0; i < 2; ++i)
      if (side == sides_[i].pcurve) return values[i];
  VekOzmnull();
  return 0;
}

// --- The run

int Checker::RunOperator() {
  // Cleared before the inputs are tested, so a refused run can't leave the results of an earlier
  // one readable.
  isRunOk_ = hasStopped_ = hasExact_ = false;
  samples_.clear();
  extremes_ = Extremes();
  // At least two samples are needed, as SampleEdge divides by count_ - 1.
  bool isGiven = GetFactory() && evaluation_ != 0 && count_ > 1 && VekIsGiven(edge_) && VekIsGiven(ends_[0]) &&
                 VekIsGiven(ends_[1]);
  for (const Side& side : sides_)
    isGiven = isGiven && VekIsGiven(side.surface) && VekIsGiven(side.pcurve) && !side.limits.IsEmpty();
  if (VekReportIf(!isGiven)) return 0;
  // Kept until the function returns, so it spans both the sampling and the measuring.
  const VekLocked<const VekCurve> locked[] = {sides_[0].pcurve, sides_[1].pcurve};
  // The return value is 0 in either case; success is told by isRunOk_ alone.
  isRunOk_ = SampleEdge() && Measure();
  return 0;
}

// Samples between the places where both p-curves have a counterpart.
bool Checker::SampleEdge() {
  // Starts from the p-curve that is the edge's reference curve, or from the first if neither is.
  const int base = edge_->GetRefCurve() == sides_[1].pcurve ? 1 : 0;
  const VekPCurve *const near = sides_[base].pcurve, *const far = sides_[1 - base].pcurve;
  VekCrvParam range[2];
  for (int i = 0; i < 2; ++i) {
    // Each end goes from the edge to the near p-curve, on to the far one, and back to the edge. An
    // end with no exact counterpart on the far curve thus moves to where both curves have one.
    VekCrvParam given, onNear, onFar, back;
    if (!ends_[i]->GetParam(edge_, given) || edge_->GetEquivalentParam(given, edge_, near, onNear) != 0 ||
        edge_->GetEquivalentParam(onNear, near, far, onFar) != 0 ||
        edge_->GetEquivalentParam(onFar, far, near, back) != 0 ||
        edge_->GetEquivalentParam(back, near, edge_, range[i]) != 0)
      return false;
    // How far the round trip moved the end, measured on the near p-curve.
    if (evaluation_ & kParts) extremes_.snapping[i] = near->EvalPoint(onNear).DistanceTo(near->EvalPoint(back));
  }
  samples_.resize(count_);
  for (int i = 0; i < count_; ++i) {
    // With 5 samples the ratios are 0, 0.25, 0.5, 0.75 and 1, so on a range from 0 to 10 the
    // second sample lies at 2.5. The ends are copied from the range and not computed, to keep
    // rounding from pushing them past it.
    const double ratio = static_cast<double>(i) / (count_ - 1);
    samples_[i].onEdge = i == 0            ? range[0]
                         : i == count_ - 1 ? range[1]
                                           : edge_->CreateParam(range[0].GetParam() + ratio * (range[1] - range[0]));
    if (!Meet(samples_[i])) return false;
  }
  return true;
}

// Needs only onEdge and fills in the parameters, places, points and gap of both sides. It changes
// no member, so the searches can use it for trial places as well.
bool Checker::Meet(Sample& sample) const {
  for (int i = 0; i < 2; ++i) {
    const Side& side = sides_[i];
    if (edge_->GetEquivalentParam(sample.onEdge, edge_, side.pcurve, sample.on[i]) != 0) return false;
    side.pcurve->GetSurParam(sample.on[i], sample.place[i]);
    sample.point[i] = side.pcurve->EvalPoint(sample.on[i]);
  }
  sample.gap = sample.point[0].DistanceTo(sample.point[1]);
  // Refuses a NaN or infinite distance, which would upset the comparisons made later.
  return std::isfinite(sample.gap);
}

// The order matters. The normals come first, as angles, curvatures and overlaps need them.
// RefineGap may move the points of a sample, so it precedes the steps that read these.
// FindOverlaps precedes SplitGaps, which takes a sign from it.
bool Checker::Measure() {
  // 1 when both normals point to the same side of the faces.
  const int sign = (sides_[0].orientation < 0) != (sides_[1].orientation < 0) ? 1 : -1;
  // Turns the second normal to the side of the first, also counting how each p-curve runs along
  // the edge. Equal face orientations give a sign of -1; p-curves running opposite ways, 1 and -1,
  // then make matter 1.
  const int matter = sign * edge_->GetOrientation(sides_[0].pcurve) * edge_->GetOrientation(sides_[1].pcurve);
  // Gaps alone need no normals, so a run for them isn't stopped by a normal that can't be
  // evaluated.
  if (evaluation_ & ~kGaps)
    for (Sample& sample : samples_)
      for (int i = 0; i < 2; ++i)
        if (!LookFromFace(sample, i)) return false;
  if (evaluation_ & (newSpecs_ ? kGaps | kParts : kGaps)) {
    RefineGap(false);
    RefineGap(true);
  }
  if (evaluation_ & kAngles) {
    angleCount_ = 0;
    for (Sample& sample : samples_) {
      const VekMathVector &a = sample.normal[0], b = sample.normal[1] * matter;
      // Gives 0 to pi from sine and cosine together, which stays precise near 0 and pi, where an
      // arc cosine loses digits. Perpendicular normals give pi / 2.
      sample.angle = std::atan2((a ^ b).Norm(), a * b);
      // Counted before the stop, so the sample that went over the tolerance takes part in the
      // extremes.
      ++angleCount_;
      hasStopped_ = newSpecs_ && angleTolerance_ >= 0 && sample.angle > angleTolerance_;
      if (hasStopped_) break;
    }
    // After a stop the answer is known to be over the tolerance, and the longer search is spared.
    if (newSpecs_ && isExact_ && !hasStopped_) hasExact_ = MeasureExactAngles(matter);
  }
  if (evaluation_ & (newSpecs_ ? kCurvatures | kCombs : kCurvatures))
    for (Sample& sample : samples_) {
      CheckInterrupt();
      if (!MeasureCurvature(sample, matter)) return false;
    }
  if (evaluation_ & (kOverlaps | kParts)) FindOverlaps();
  if (evaluation_ & kParts) SplitGaps(matter);
  return true;
}

// The normal, and from now on the derivatives, on the face's side of the edge: an edge may run along an inner knot
// line.
bool Checker::LookFromFace(Sample& sample, int index) const {
  const Side& side = sides_[index];
  VekSurParam& place = sample.place[index];
  VekMathVector& normal = sample.normal[index];
  // This first normal serves to find the face's side of the edge; the one that stays is evaluated
  // at the end, once the patch is chosen.
  if (!side.surface->EvalNormal(place, normal)) return false;
  VekMathVector Su, Sv;
  side.surface->EvalFirstDeriv(place, Su, Sv);
  VekCrvParam on = sample.on[index];
  VekSurParam from = place;
  double low[2], high[2];
  side.surface->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  const double resolution = GetModelTolerance().Resolution();
  // A derivative so short that the whole parameter range moves the point by no more than the
  // resolution marks a pole.
  if (Su.Norm() * (high[0] - low[0]) <= resolution || Sv.Norm() * (high[1] - low[1]) <= resolution) {
    // A pole has no sides: takes that of the edge just before it.
    VekCrvParam middle;
    middle.SetParam(0.5, side.pcurve->GetLimits());
    // A thousandth of the way to the middle of the p-curve: from 0 on limits 0 to 10 this gives
    // 0.005.
    on = side.pcurve->CreateParam(std::lerp(on.GetParam(), middle.GetParam(), 1e-3));
    side.pcurve->GetSurParam(on, from);
    if (!side.surface->EvalNormal(from, normal)) return false;
    side.surface->EvalFirstDeriv(from, Su, Sv);
  }
  const VekMathVector tangent = side.pcurve->EvalFirstDeriv(on);
  // Points from the edge into the face. FindOverlaps relies on the same convention with the
  // product the other way round.
  VekMathVector inwards = (normal ^ tangent) * (side.orientation < 0 ? -1 : 1);
  const double E = Su * Su, F = Su * Sv, G = Sv * Sv, det = E * G - F * F, length = inwards.Norm();
  // det / ( E * G ) is the squared sine of the angle between Su and Sv. When they are nearly
  // parallel the step can't be solved for u and v, and the choice of patch is left to
  // AttachInside.
  if (det > 1e-12 * E * G && length > 0) {
    inwards = inwards * (4 * GetModelTolerance().Epsg() / length);
    // An edge may end at a knot line that runs aslant: much farther along the edge than into the face.
    const bool isFirst = &sample == &samples_.front(), isLast = &sample == &samples_.back();
    // The ends are known by address, so the sample passed in must be an element of samples_ and
    // not a copy.
    const VekCrvParam &first = samples_.front().on[index], &last = samples_.back().on[index];
    // The step along the edge leads towards its other end whichever way the parameter runs:
    // forwards at the first sample if it grows, backwards at the last. At 400 against 4 it is a
    // hundred times the step into the face.
    if (isFirst || isLast)
      inwards += tangent * ((isFirst == (first < last) ? 400 : -400) * GetModelTolerance().Epsg() / tangent.Norm());
    // Solves for the step in u and v whose point moves by inwards. With E = 4, F = 0, G = 1, a = 2
    // and b = 3, det is 4, and the step is 0.5 in u and 3 in v.
    const double a = inwards * Su, b = inwards * Sv;
    VekSurParam beside = from;
    beside.SetParam(from.GetParamU() + (G * a - F * b) / det, from.GetParamV() + (E * b - F * a) / det);
    // Only the patch is taken from the point beside; u and v stay those of the edge.
    place.AttachTo(beside.GetPatchU(), beside.GetPatchV());
  }
  VekConnectCheckerSurUtilities(GetFactory(), configuration_.Get(), side.surface, side.limits).AttachInside(place);
  return side.surface->EvalNormal(place, normal) != 0;
}

// Across the edge.
bool Checker::MeasureCurvature(Sample& sample, int sign) const {
  VekMathVector tangents[2];
  for (int i = 0; i < 2; ++i)
    tangents[i] = sides_[i].pcurve->EvalFirstDeriv(sample.on[i]) * edge_->GetOrientation(sides_[i].pcurve);
  if (!newSpecs_) {
    double k[2];
    for (int i = 0; i < 2; ++i) {
      const VekConnectCheckerSurUtilities utilities(GetFactory(), configuration_.Get(), sides_[i].surface,
                                                    sides_[i].limits);
      VekMathVector Su, Sv;
      VekSurParam used;  // beside a pole
      if (!utilities.ComputeFirstDeriv(sample.place[i], Su, Sv, used)) return false;
      VekLocalAnalysis2D local(configuration_.Get(), sides_[i].surface, used);
      double du, dv;
      // Both faces use the tangent of the first, so the two curvatures are taken across the same
      // line.
      if (!local.ProjectVector(sample.normal[i] ^ tangents[0], du, dv)) return false;
      k[i] = VekWithoutRounding(local.GetCurvatureAlongDirection(du, dv), GetModelTolerance().Scale());
    }
    // The sign of a curvature follows its normal, so with opposite normals one of them must be
    // turned before they are compared.
    if (sample.normal[0] * sample.normal[1] < 0) k[1] = -k[1];
    const double least = 10 / VekMathInfinite / GetModelTolerance().Scale();
    // The difference in percent of the mean size. Curvatures 0.1 and 0.3 give 100, and 0.1 and
    // -0.1 give 200, the most there can be. The small term keeps two flat faces at 0 instead of
    // dividing by zero.
    sample.curvature = 100 * std::fabs(k[1] - k[0]) / (0.5 * (std::fabs(k[0]) + std::fabs(k[1])) + least);
    return true;
  }
  VekMathSurfaceGData data[2];
  const bool wantsComb = evaluation_ & kCombs;
  for (int i = 0; i < 2; ++i) {
    const Side& side = sides_[i];
    const VekConnectCheckerSurUtilities utilities(GetFactory(), configuration_.Get(), side.surface, side.limits);
    VekMathVector first[2], second[3], third[4];
    VekSurParam used;
    // The derivatives may come from a place beside a pole, so the higher ones below are evaluated
    // at used too and not at sample.place.
    if (!utilities.ComputeFirstDeriv(sample.place[i], first[0], first[1], used)) return false;
    VekSurEvalLocal local;
    side.surface->Eval(used, VekSurEvalCommand::EvalSecondDeriv | (wantsComb ? VekSurEvalCommand::EvalThirdDeriv : 0),
                       local);
    local.GetSecondDeriv(second[0], second[1], second[2]);
    data[i].SetDataOrder(wantsComb ? 15 : 7);
    data[i].SetPoint(sample.point[i]);
    data[i].SetFirstDerivs(first[0], first[1]);
    data[i].SetSecondDerivs(second[0], second[1], second[2]);
    if (wantsComb) {
      local.GetThirdDeriv(third[0], third[1], third[2], third[3]);
      data[i].SetThirdDerivs(third[0], third[1], third[2], third[3]);
    }
    data[i].SetNormal(i ? sample.normal[1] * sign : sample.normal[0]);
    data[i].SetEdgeTangent(tangents[i]);
  }
  VekMathLocalConnectChecker checker(GetModelTolerance(),
                                     GetOzmLevel(configuration_.Get(), "VekConnectCheckerInterfaceOfSurfaces::Run") >=
                                         VekOzmVersionLevel_Sweep_XScaleR32SP2);
  checker.SetCurvatureTolerances(curvatureTolerances_[0], curvatureTolerances_[1]);
  int isSame = 0;
  // Convexity is told only where the curvature is asked for. For a comb alone isSame stays 0.
  const int isDone = !wantsComb ? checker.G2Continuity(data[0], data[1], sample.curvature, isSame)
                     : evaluation_ & kCurvatures
                         ? checker.G3Continuity(data[0], data[1], sample.comb, sample.curvature, isSame)
                         : checker.G3Continuity(data[0], data[1], sample.comb);
  sample.sameConvexity = isSame != 0;
  return isDone != 0;
}

// The samples, and places on every arc of both p-curves between them, in order.
std::vector<Checker::Sample> Checker::GetPlacesOfGaps() const {
  std::vector<Sample> places = samples_;
  for (int i = 0; i < 2; ++i) {
    const VekPCurve* const curve = sides_[i].pcurve;
    // With a single arc the samples are taken as enough.
    if (curve->GetNumberOfArcs() < 2) continue;
    for (const double at :
         VekSpreadOverArcs(curve, samples_.front().on[i].GetParam(), samples_.back().on[i].GetParam(), 1)) {
      Sample place;
      // An extra place without a counterpart on the other curve is left out, whereas a failing
      // sample ends the run.
      if (edge_->GetEquivalentParam(curve->CreateParam(at), curve, edge_, place.onEdge) == 0 && Meet(place))
        places.push_back(place);
    }
  }
  // The edge parameter may fall from the first sample to the last. From 10 down to 0 the sense is
  // -10, and 8 sorts before 6, as ( 6 - 8 ) * -10 is positive.
  const double sense = samples_.back().onEdge - samples_.front().onEdge;
  std::stable_sort(places.begin(), places.end(),
                   [&](const Sample& a, const Sample& b) { return (b.onEdge - a.onEdge) * sense > 0; });
  return places;
}

// The smallest or largest gap: from every place that has none better beside it, on between its neighbours. The sample
// nearest to what is found takes its gap and points.
void Checker::RefineGap(bool isMax) {
  const auto isBetter = [isMax](double a, double b) { return isMax ? a > b : a < b; };
  const std::vector<Sample> places = GetPlacesOfGaps();
  const size_t last = places.size() - 1;
  Sample best = samples_[0];
  for (const Sample& sample : samples_)
    if (isBetter(sample.gap, best.gap)) best = sample;
  const double noise = GetModelTolerance().Epsg();
  bool isRefined = false;
  // Keeps the best place seen, whatever search it comes from, and notes when it isn't one of the
  // samples.
  const auto take = [&](const Sample& place) {
    if (isBetter(place.gap, best.gap)) best = place, isRefined = true;
  };
  for (size_t i = 0; i <= last; ++i) {
    const Sample &low = places[i > 0 ? i - 1 : 0], &high = places[std::min(i + 1, last)];
    const double here = places[i].gap;
    // Equal neighbours don't rule a place out, so a level stretch is still searched. Where all
    // three gaps are within the tolerance a search would only follow rounding.
    if (isBetter(low.gap, here) || isBetter(high.gap, here) || std::max({low.gap, here, high.gap}) <= noise) continue;
    CheckInterrupt();
    take(places[i]);
    const auto look = [&](double at) {
      Sample tried;
      tried.onEdge = edge_->CreateParam(at);
      // A place that can't be met counts as the worst value, so the search turns away from it.
      if (!Meet(tried)) return -HUGE_VAL;
      take(tried);
      // The search looks for a peak, so the gap changes sign when the smallest is wanted.
      return isMax ? tried.gap : -tried.gap;
    };
    // Its result isn't needed, since look hands each place it meets to take.
    VekFindPeak(look, low.onEdge.GetParam(), high.onEdge.GetParam());
  }
  (isMax ? extremes_.maxGap : extremes_.minGap) = best.gap;
  std::copy_n(best.point, 2, gapPoints_[isMax]);
  if (!isRefined) return;
  Sample& nearest = *std::min_element(samples_.begin(), samples_.end(), [&](const Sample& a, const Sample& b) {
    return std::fabs(a.onEdge - best.onEdge) < std::fabs(b.onEdge - best.onEdge);
  });
  // Only the gap and the points move. The parameters and the normal stay those of the sample.
  nearest.gap = best.gap;
  std::copy_n(best.point, 2, nearest.point);
}

bool Checker::MeasureExactAngles(int sign) {
  const std::unique_ptr<VekEdgeCurveSharpnessCut> op(VekCreateEdgeSharpnessCut(
      GetFactory(), configuration_.Get(), edge_, ends_[0], ends_[1], static_cast<short>(exactSide_), sides_[0].pcurve,
      sides_[0].surface, 1, sides_[1].pcurve, sides_[1].surface, static_cast<short>(sign)));
  if (!op) return false;
  op->SetAngularTol(0.00436332313);  // a quarter of a degree
  op->SetMinMaxAngleComputation(true);
  op->Run();
  double angles[2] = {0, 0};
  VekCrvParam at[2];
  op->GetMinMaxAngle(angles[0], angles[1], &at[0], &at[1]);
  // The angles come with a sign, and only their size counts. Thus -0.3 and 0.1 become 0.3 and 0.1,
  // and are then swapped together with their places.
  for (double& angle : angles) angle = std::fabs(angle);
  if (angles[0] > angles[1]) std::swap(angles[0], angles[1]), std::swap(at[0], at[1]);
  VekMathPoint points[2];
  VekMathVector normals[2];
  const VekMathInterval sampled = GetMinMax(&Sample::angle, points, normals);
  for (int i = 0; i < 2; ++i) {
    const double known = i ? sampled.GetMax() : sampled.GetMin();
    double& exact = i ? extremes_.maxAngle : extremes_.minAngle;
    // Starts from the sampled extreme. The found one replaces it only if it goes beyond and its
    // point and normal can be evaluated, so the result is no narrower than the samples.
    exact = known;
    anglePlaces_[i] = {points[i], normals[i]};
    Sample found;
    found.onEdge = at[i];
    if ((i ? angles[i] > known : angles[i] < known) && Meet(found) &&
        sides_[0].surface->EvalNormal(found.place[0], found.normal[0])) {
      exact = angles[i];
      anglePlaces_[i] = {found.point[0], found.normal[0]};
    }
  }
  // True even if no sampled extreme was improved, since extremes_ and anglePlaces_ are filled
  // either way.
  return true;
}

// A sample overlaps where the edge of one face lies on the other face's side of that one's edge.
void Checker::FindOverlaps() {
  const double resolution = GetModelTolerance().Resolution();
  const double least = resolution / GetModelTolerance().Scale();
  for (Sample& sample : samples_)
    for (const int i : {1, 0}) {
      // Ends the work on this sample: points that coincide can't overlap, and one face overlapping
      // is enough.
      if (sample.gap <= resolution || sample.overlaps) break;
      const VekMathVector tangent = sides_[i].pcurve->EvalFirstDeriv(sample.on[i]);
      const VekMathVector outside = tangent ^ sample.normal[i];
      // Skips a side whose tangent or normal is too short to give a direction, before the division
      // by its length.
      if (!(outside.Norm() > least)) continue;
      const double away = (sample.point[1 - i] - sample.point[i]) * outside / outside.Norm();
      // For orientation 1, outside points away from the face, so an away of -0.02 puts the other
      // edge's point on the face. For orientation -1 it is +0.02 that does.
      sample.overlaps = std::fabs(away) > resolution && sides_[i].orientation * away < 0;
    }
}

// Along and across each face, or the mean of both.
void Checker::SplitGaps(int sign) {
  for (size_t k = 0; k < samples_.size(); ++k) {
    Sample& sample = samples_[k];
    const VekMathVector gap = sample.point[1] - sample.point[0];
    for (int i = 0; i < (edgeType_ == 1 ? 1 : 2); ++i) {
      // For edge type 1 the second normal is first turned to the side of the first, or the sum
      // would cancel on a smooth joint.
      VekMathVector normal = edgeType_ == 1 ? sample.normal[0] + sample.normal[1] * sign : sample.normal[i];
      // Normals that cancel leave a zero vector, and both parts of the gap then come out as 0.
      if (normal.Norm() > 0) normal = normal / normal.Norm();
      sample.across[i] = std::fabs(gap * normal);
      // A gap of ( 3, 0, 4 ) with normal ( 0, 0, 1 ) has 4 across and 3 along, or -3 along if the
      // sample overlaps.
      sample.along[i] = (gap ^ normal).Norm() * (sample.overlaps ? -1 : 1);
      const auto widen = [k](double& extreme, double value, bool isMax) {
        // The first sample sets the extreme whatever it held before, which a largest value below
        // zero needs.
        if (k == 0 || (isMax ? value > extreme : value < extreme)) extreme = value;
      };
      widen(extremes_.maxAlong[i], sample.along[i], true);
      widen(extremes_.minAlong[i], sample.along[i], false);
      widen(extremes_.maxAcross[i], sample.across[i], true);
    }
  }
}
