/*
 * Finds the smallest of point, line, plane or space that holds one or more limited curves, and
 * gives it as a dimension from 0 to 3 with an origin and directions. RunOperator takes a single
 * line or circle as it stands; otherwise it fits sampled points and, depending on the
 * configuration level, measures the curves against the result. Fitting, measuring and orienting
 * share origin_, the directions and dimension_, so each step relies on the one before. Set the
 * curves first, then limits and orientations, because SetCurves builds the parts anew.
 */
#include "pelmora/comparison/VekCurveAffineSupportCx2.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekArcParts.h"
#include "VekFactoryTools.h"
#include "VekFarthestPlace.h"
#include "VekLocked.h"
#include "VekMathCircle.h"
#include "VekMathLine.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekSpreadOverArcs.h"
#include "VekToleranceOf.h"
#include "pelmora/distance/VekEquationDistanceCrvPln.h"
#include "pelmora/distance/VekEquationDistancePtCrv.h"
#include "pelmora/distance/VekFunctionSquareDistLnCrv.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/framework/VekRequireFinite.h"

VEK_CLASS_RECORD(VekCurveAffineSupport, VekGeoOperator)

namespace {

// Where a stretch is sampled: close to the Chebyshev points.
constexpr double kFractions[] = {0.006155, 0.054496, 0.14644, 0.273004, 0.421782,
                                 0.57821,  0.72699,  0.85355, 0.9455,   0.993844};
// Must equal the number of entries in kFractions: FitSamples sizes its point set with this
// constant but fills it by walking the array.
constexpr int kSamples = 10;
constexpr int kMostPoints = 30;  // of a curve whose support is searched for: waves just as high as allowed take 11

VekMathPoint EvalAt(const VekCurve& curve, const VekCrvLimits& limits, double fraction) {
  VekCrvParam param;
  param.SetParam(fraction, limits);
  return curve.EvalPoint(param);
}

}  // namespace

VekCurveAffineSupportCx2::VekCurveAffineSupportCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   VekCurve** curves, int count, const VekCrvLimits* limits)
    : VekCurveAffineSupport(factory), tolerance_(VekToleranceOf(factory).Resolution()), configuration_(configuration) {
  VekCurveAffineSupportCx2::SetCurves(curves, count);
  // Runs over parts_ and not up to count, so nothing is read from limits when SetCurves has turned
  // the curves down.
  for (size_t i = 0; limits && i < parts_.size(); ++i) parts_[i].limits = limits[i];
}

VekCurveAffineSupportCx2::VekCurveAffineSupportCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   VekCurve* curve)
    : VekCurveAffineSupportCx2(factory, configuration, &curve, 1) {}

void VekCurveAffineSupportCx2::SetCurves(VekCurve** curves, int count) {
  // The whole list is checked before parts_ is cleared, so a list with a missing curve leaves the
  // former parts in place.
  if (!curves || std::any_of(curves, curves + count, [](const VekCurve* curve) { return VekIsMissing(curve); })) {
    VekOzmnull();
    return;
  }
  parts_.clear();
  for (int i = 0; i < count; ++i) parts_.push_back({curves[i], curves[i]->GetLimits()});
}

void VekCurveAffineSupportCx2::SetLimits(VekCurve* curve, const VekCrvLimits& limits) {
  // A curve that was given more than once gets the new limits in each of its parts; a curve that
  // is not among the parts changes nothing.
  for (Part& part : parts_)
    if (part.curve == curve) part.limits = limits;
}

void VekCurveAffineSupportCx2::SetLimits(const VekCrvLimits& limits) {
  if (!parts_.empty()) parts_[0].limits = limits;
}

void VekCurveAffineSupportCx2::SetStabilizePlaneOrientation(const short* orientations) {
  if (!orientations ||
      std::any_of(orientations, orientations + parts_.size(), [](short one) { return one != 1 && one != -1; }))
    VekRaiseInput(VekGeoOpeInputError::InvalidArgument, "CurveOrientation", "SetStabilizePlaneOrientation");
  stabilizes_ = true;
  // One value is read per part, in the order of the curves. A later SetCurves replaces the parts,
  // and these values go with them.
  for (size_t i = 0; i < parts_.size(); ++i) parts_[i].orientation = orientations[i];
}

void VekCurveAffineSupportCx2::GetLine(VekMathLine& line) const { line.Set(origin_, first_); }
void VekCurveAffineSupportCx2::GetPlane(VekMathPlane& plane) const { plane = VekMathPlane(origin_, first_, second_); }

// --- The run

int VekCurveAffineSupportCx2::RunOperator() {
  // Space at distance 0 is the answer until something smaller is found, so the early return below
  // leaves a valid result.
  dimension_ = 3;
  distance_ = 0;
  if (parts_.empty() || std::any_of(parts_.begin(), parts_.end(), [](const Part& part) {
        return !VekIsGiven(part.curve) || part.limits.IsEmpty();
      })) {
    VekOzmnull();
    return 0;
  }
  for (const Part& part : parts_) VekRequireFinite(*this, "VekCrvLimits", part.limits);
  const short level = GetOzmLevel(configuration_.Get(), "VekCurveAffineSupportCx2::RunOperator");
  const bool isNew = level >= VekOzmVersionLevel_CurveAffineSupport_NewRun;
  // Older levels accept the plane under a PCurve at once. Newer ones skip that shortcut, so that a
  // straight PCurve on a plane can still come out as a line, with dimension 1 instead of 2.
  if (!TakeKnownForm(level < VekOzmVersionLevel_CurveAffineSupport_PCurveOnPlane)) {
    if (!isNew)
      FitSamples();
    else if (parts_.size() == 1)
      FitOneCurve();
    else
      FitSeveralCurves();
  }
  if (stabilizes_ && dimension_ == 2) OrientPlane(level >= VekOzmVersionLevel_Plane_FromCurve_Orientation_Stability);
  return 0;
}

VekCrvLimits VekCurveAffineSupportCx2::GetRange(const Part& part) const {
  const VekCrvLimits range(part.limits.GetLow(), part.limits.GetHigh(), 1);
  const double bound = GetModelTolerance().ModelSize();
  if (range.GetLowParam() >= -bound && range.GetHighParam() <= bound) return range;
  // Keeps evaluation within the model size. With a size of 10000, limits from -1000000 to 50
  // become -10000 to 50.
  return VekCrvLimits(std::clamp(range.GetLowParam(), -bound, bound), std::clamp(range.GetHighParam(), -bound, bound),
                      range.GetReference());
}

bool VekCurveAffineSupportCx2::TakeKnownForm(bool isPlaneKnown) {
  // Several curves have no single form to take over, so they go on to the fit.
  if (parts_.size() != 1) return false;
  if (isPlaneKnown && TakePlaneOfPCurve()) return true;
  const std::unique_ptr<VekMathCurve> form(parts_[0].curve->CreateMathCurve());
  if (form && form->IsATypeOf(VekMathCurve::kLine)) {
    const auto& line = static_cast<const VekMathLine&>(*form);
    // This plane serves to supply two directions across the line, so that all three directions are
    // set although the line itself needs one.
    const VekMathPlane across(line.GetOrigin(), line.GetDirection());
    origin_ = line.GetOrigin();
    first_ = line.GetDirection();
    across.GetDirections(second_, third_);
    dimension_ = 1;
    return true;
  }
  if (!form || !form->IsATypeOf(VekMathCurve::kCircle)) return false;
  // The limits play no part here: an arc of a circle, however short, gets the plane of the whole
  // circle.
  const auto& circle = static_cast<const VekMathCircle&>(*form);
  origin_ = circle.GetCenter();
  circle.GetDirections(first_, second_);
  third_ = first_ ^ second_;
  dimension_ = 2;
  return true;
}

bool VekCurveAffineSupportCx2::TakePlaneOfPCurve() {
  if (!parts_[0].curve->IsATypeOf(VekPCurve::kType)) return false;
  const VekSurface* support = static_cast<const VekPCurve*>(parts_[0].curve)->GetSurface();
  if (!support || !support->IsATypeOf(VekPlane::kType)) return false;
  VekMathPlane plane;
  static_cast<const VekPlane*>(support)->GetPlane(plane);
  origin_ = plane.GetOrigin();
  plane.GetDirections(first_, second_);
  third_ = plane.GetNormal();
  dimension_ = 2;
  distance_ = 0;
  return true;
}

void VekCurveAffineSupportCx2::Fit(const VekMathSetOfPoints& points, const double* weights, double tolerance) {
  points.ComputeAffineSpace(GetModelTolerance(), tolerance, weights, origin_, first_, second_, third_, dimension_,
                            distance_);
}

void VekCurveAffineSupportCx2::FitSamples() {
  VekMathSetOfPoints points(kSamples * static_cast<int>(parts_.size()));
  int count = 0;
  for (const Part& part : parts_)
    for (const double fraction : kFractions) points.Set(count++, EvalAt(*part.curve, part.limits, fraction));
  // The fit works with Epsg, and its distance is then held against tolerance_. If it is larger,
  // the answer falls back to space and the distance, which would mean nothing there, to 0.
  Fit(points, nullptr, GetModelTolerance().Epsg());
  if (distance_ > tolerance_) dimension_ = 3, distance_ = 0;
}

// Grows a set of points by the one that lies farthest from their support until the whole curve is near enough.
void VekCurveAffineSupportCx2::FitOneCurve() {
  const Part& part = parts_[0];
  const VekLocked<const VekCurve> lock(part.curve);
  const VekCrvLimits range = GetRange(part);
  VekMathSetOfPoints points(2);
  points.Set(0, part.curve->EvalPoint(range.GetLow()));
  points.Set(1, part.curve->EvalPoint(range.GetHigh()));
  // Starts from the two ends and adds one point per round, so sizes 2 to 29 are fitted, 28 rounds
  // at most. If the ends coincide, the farthest point of the curve supplies the next one to fit.
  while (points.GetSize() < kMostPoints) {
    CheckInterrupt(points.GetSize(), kMostPoints);
    Fit(points, nullptr, tolerance_);
    // Adding points cannot bring the support back to a plane, so there is no use in going on.
    if (dimension_ == 3) break;
    const Farthest farthest = FindFarthest(part);
    // Replaces the distance of the few fitted points by that of the whole curve, which is what the
    // caller gets on return.
    distance_ = farthest.distance;
    if (distance_ <= tolerance_) return;
    points.SetSize(points.GetSize() + 1);
    points.Set(points.GetSize() - 1, farthest.point);
  }
  dimension_ = 3;
  distance_ = 0;
  // Last resort after a failed fit: a PCurve on a plane lies in that plane by construction, so
  // dimension 2 is still right. For other curves this changes nothing and the answer stays space.
  TakePlaneOfPCurve();
}

void VekCurveAffineSupportCx2::FitSeveralCurves() {
  const VekTolerance& tolerance = GetModelTolerance();
  const auto isInfinite = [&](const Part& part) {
    return std::max(std::fabs(part.limits.GetLowParam()), std::fabs(part.limits.GetHighParam())) >
           tolerance.ModelSize();
  };
  double finite = 0, shortest = HUGE_VAL;
  for (const Part& part : parts_) {
    const double span = std::fabs(part.limits.GetHigh() - part.limits.GetLow());
    if (!isInfinite(part)) finite += span;
    shortest = std::min(shortest, span);
  }
  // Spans are parameter lengths. For spans of 1 and 2000 the bound is 2.001, so the short curve is
  // below it and both curves get ten equal samples.
  if (parts_.size() == 2 && shortest < 0.001 * finite) {
    FitSamples();  // by length the short curve would not count
  } else {
    std::vector<VekMathPoint> points;
    std::vector<double> weights;
    double total = 0;
    for (const Part& part : parts_) {
      const VekLocked<const VekCurve> lock(part.curve);
      const VekCrvLimits range = GetRange(part);
      const double whole = range.GetHigh() - range.GetLow();
      // An unlimited curve counts as much as all limited ones together.
      const double factor = isInfinite(part) ? finite / whole : 1;
      for (const auto& [arc, from, to] : VekGetArcParts(*part.curve, range)) {
        for (const double fraction : kFractions) {
          points.push_back(part.curve->EvalPoint(part.curve->CreateParam(from + (to - from) * fraction, arc)));
          // The ten samples of an arc share its length, so an arc of span 4 gives each a weight of
          // 0.4, and long arcs count for more than short ones.
          weights.push_back((to - from) / kSamples * factor);
          total += weights.back();
        }
      }
    }
    // If all curves are unlimited, finite is 0 and so is each weight. Dividing by that total would
    // fail, so the fit then runs without weights.
    const bool isWeighted = total >= tolerance.Epsg();
    if (isWeighted)
      for (double& weight : weights) weight /= total;
    Fit(VekMathSetOfPoints(points.data(), static_cast<int>(points.size())), isWeighted ? weights.data() : nullptr,
        tolerance_);
  }
  // The samples may have missed what lies outside the plane.
  for (size_t i = 0; i < parts_.size() && dimension_ == 2; ++i) {
    const VekLocked<const VekCurve> lock(parts_[i].curve);
    const double distance = FindFarthest(parts_[i]).distance;
    distance_ = std::max(distance_, distance);
    // Going to dimension 3 also ends the loop, which matters because FindFarthest has no function
    // for space.
    if (distance > tolerance_) dimension_ = 3, distance_ = 0;
  }
}

VekCurveAffineSupportCx2::Farthest VekCurveAffineSupportCx2::FindFarthest(const Part& part) const {
  const VekTolerance& tolerance = GetModelTolerance();
  const VekFarthestPlace place = VekFarthestPlace::Find(
      *part.curve, GetRange(part), tolerance, configuration_.Get(),
      [&](const VekMathFunctionX* const* xyz) -> std::unique_ptr<VekMathFunctionX> {
        if (dimension_ == 0)
          return std::make_unique<VekEquationDistancePtCrv>(configuration_.Get(), origin_, xyz[0], xyz[1], xyz[2],
                                                            tolerance);
        if (dimension_ == 1)
          return std::make_unique<VekFunctionSquareDistLnCrv>(configuration_.Get(), xyz, origin_,
                                                              VekMathDirection(first_), tolerance);
        double origin[3], normal[3];
        origin_.GetCoord(origin), VekMathPlane(origin_, first_, second_).GetNormal().GetCoord(normal);
        return std::make_unique<VekEquationDistanceCrvPln>(configuration_.Get(), origin, normal, xyz[0], xyz[1], xyz[2],
                                                           tolerance);
      });
  // The place carries a squared distance. Rounding can leave it slightly below zero, which the
  // maximum keeps away from the root.
  return {std::sqrt(std::max(place.square, 0.)), part.curve->EvalPoint(place.param)};
}

// --- Orientation

// The plane is turned over when the curves run clockwise about their common centre: as the first curve starts, or as
// all of them do, weighted by their chords.
void VekCurveAffineSupportCx2::OrientPlane(bool byAllCurves) {
  const VekMathPlane plane(origin_, first_, second_);
  const VekTolerance& tolerance = GetModelTolerance();
  const size_t count = parts_.size();
  // Chords of 1 give the samples equal weight under the old rule; the newer rule overwrites them
  // below.
  std::vector<double> chords(count, 1);
  VekMathVector sum;
  double weight = 0;
  for (size_t i = 0; i < count; ++i) {
    const Part& part = parts_[i];
    if (byAllCurves) {
      chords[i] = EvalAt(*part.curve, part.limits, 0).DistanceTo(EvalAt(*part.curve, part.limits, 1));
      if (chords[i] <= tolerance.Epsg()) chords[i] = 0;  // a closed curve has no say beside open ones
    }
    // The oldest rule leaves the last three samples out.
    const int samples = !byAllCurves && i + 1 == count ? kSamples - 3 : kSamples;
    for (int k = 0; k < samples; ++k) {
      // A reversed curve is walked from its far end. This decides which samples the old rule
      // drops: the last curve uses indices 0 to 6 when forward and 9 to 3 when reversed.
      const double fraction = kFractions[part.orientation > 0 ? k : kSamples - 1 - k];
      sum = sum + (EvalAt(*part.curve, part.limits, fraction) - VekMathPoint()) * chords[i];
      weight += chords[i];
    }
  }
  double centre[2];
  plane.Project(VekMathPoint() + (weight > 0 ? sum * (1 / weight) : sum), centre[0], centre[1]);

  double turning = 0;
  if (weight == 0)  // closed curves alone: the area that they run round decides
    for (const Part& part : parts_) {
      constexpr int kSteps = 64;
      double u = 0, v = 0, toU, toV;
      bool isFirst = true;
      for (const double t :
           VekSpreadOverArcs(part.curve, part.limits.GetLowParam(), part.limits.GetHighParam(), kSteps)) {
        plane.Project(part.curve->EvalPoint(part.curve->CreateParam(t)), toU, toV);
        // Twice the signed area of the triangle with the plane's origin: from (1, 0) to (0, 1) it
        // adds 1, so counterclockwise is positive.
        if (!isFirst) turning += part.orientation * (u * toV - v * toU);
        isFirst = false, u = toU, v = toV;
      }
    }
  for (size_t i = 0; i < (byAllCurves ? count : 1); ++i) {
    const Part& part = parts_[i];
    const VekCrvParam& start = part.orientation > 0 ? part.limits.GetLow() : part.limits.GetHigh();
    const VekMathPoint from = part.curve->EvalPoint(start);
    double u, v, toU, toV;
    plane.Project(from, u, v);
    plane.Project(from + part.curve->EvalFirstDeriv(start) * (part.orientation * chords[i]), toU, toV);
    // Positive when the centre lies to the left of the starting direction. A start at (1, 0)
    // heading for (1, 1) around centre (0, 0) gives 0 * 0 - 1 * (0 - 1) = 1, counterclockwise. A
    // chord of 0 makes the vote 0.
    const double vote = (toU - u) * (centre[1] - v) - (toV - v) * (centre[0] - u);
    // Two halves of one closed contour can cancel each other: then the others decide.
    const double noise = std::max(std::fabs(turning), std::fabs(vote)) * tolerance.RelativeEpsilon();
    // With votes of 5 and -5 the sum would be 0 and decide nothing, so the last vote is left out
    // and turning stays at 5.
    if (i > 0 && i + 1 == count && std::fabs(turning + vote) <= noise + tolerance.SquareEpsg()) break;
    turning += vote;
  }
  // GetPlane builds its plane from first_ and second_, so turning one of them over reverses the
  // normal.
  if (turning < 0) second_ = -second_;
}
