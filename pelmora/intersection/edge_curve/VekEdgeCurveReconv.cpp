/*
 * Tries to replace an edge curve by one that is a straight line in the parameters of one of its
 * two surfaces. A run fixes place and direction of both ends on either surface, chooses the side
 * where the curve is straighter, draws the line there and projects it onto the other surface. The
 * two curves become a new edge curve if they agree within the tolerance and stay near the given
 * edge. Constraints on end points and tangents have to be set before the run. If a step fails, the
 * result stays empty.
 */
#include "pelmora/intersection/VekEdgeCurveReconv.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>

#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekMathBox.h"
#include "VekPLine.h"
#include "VekPointOnEdgeCurve.h"
#include "VekTolerance.h"
#include "pelmora/comparison/VekTryConfusionCrvCrv.h"
#include "pelmora/distance/VekInclusionPtSur.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/projection/VekProjectionCrvSur.h"

VekEdgeCurveReconv::VekEdgeCurveReconv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       VekEdgeCurve* edgeCurve, VekPCurve* curve1, VekPCurve* curve2,
                                       const VekSurLimits& limits1, const VekSurLimits& limits2,
                                       VekPointOnEdgeCurve* start, VekPointOnEdgeCurve* end)
    : VekOzmOperator(factory),
      configuration_(configuration),
      edgeCurve_(edgeCurve),
      curves_{curve1, curve2},
      limits_{limits1, limits2},
      ends_{start, end} {}

VekEdgeCurveReconv::~VekEdgeCurveReconv() { VekGeoQBRScaleManager::DeleteScaleManager(this); }

VEK_CLASS_RECORD(VekEdgeCurveReconv, VekOzmOperator)

void VekEdgeCurveReconv::SetConstraints(const VekMathPoint* startPoint, const VekMathPoint* endPoint,
                                        const VekMathVector* startTangent, const VekMathVector* endTangent) {
  const VekMathPoint* const points[2] = {startPoint, endPoint};
  const VekMathVector* const tangents[2] = {startTangent, endTangent};
  for (int i = 0; i < 2; ++i) {
    // Cleared first, so a null argument lifts an earlier constraint. The values are copied, and
    // the caller's objects need not outlive the call.
    points_[i].reset(), tangents_[i].reset();
    if (points[i]) points_[i] = *points[i];
    if (tangents[i]) tangents_[i] = *tangents[i];
  }
}

// After a run that found nothing the pointers come out null, while the last argument is 1 in
// either case.
void VekEdgeCurveReconv::GetResult(VekEdgeCurve*& edgeCurve, VekPCurve*& curve1, VekPCurve*& curve2,
                                   VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end, short& one) const {
  edgeCurve = result_.edgeCurve;
  curve1 = result_.curves[0], curve2 = result_.curves[1];
  start = result_.ends[0], end = result_.ends[1];
  one = 1;
}

// The error of the curves of the edge curve.
double VekEdgeCurveReconv::GetTolerance() const { return edgeCurve_->GetMaxGap() + GetModelTolerance().Resolution(); }

int VekEdgeCurveReconv::RunOperator() {
  // If both ends are 4 degrees off the chord, the sum is 1.990 and passes; at 5 degrees it is
  // 1.985 and does not.
  constexpr double kBent = 0.01;  // by which the squared cosines between chord and end tangents may miss 2
  result_ = Result();
  if (VekReportMissing(GetFactory(), edgeCurve_, curves_[0], curves_[1], ends_[0], ends_[1])) return 0;
  End ends[2];
  if (!FindEnd(0, ends[0]) || !FindEnd(1, ends[1])) return 0;
  double straight[2] = {0, 0};
  for (int side = 0; side < 2; ++side) {
    // Chord and tangents are compared in the parameter plane, because the line will be straight
    // there and not in space.
    const VekMathVector chord(ends[1].place[side].GetParamU() - ends[0].place[side].GetParamU(),
                              ends[1].place[side].GetParamV() - ends[0].place[side].GetParamV(), 0);
    // Ends at the same place have no chord, and the division below would fail.
    if (!(chord.SquareNorm() > 0)) return 0;
    for (const End& end : ends) {
      // Squared, so a tangent against the chord counts like one along it. Dividing by both square
      // lengths makes normalizing unnecessary.
      const double cosine = chord * end.tangent[side];
      straight[side] += cosine * cosine / chord.SquareNorm() / end.tangent[side].SquareNorm();
    }
  }
  // If both sides are equally straight, the second one is taken.
  const int side = straight[0] > straight[1] ? 0 : 1;
  if (2 - straight[side] <= kBent) MakeLine(ends, side);
  return 0;
}

// Determines point and tangent in space first and then expresses both in the parameters of either
// surface. After a false return, found may be partly filled.
bool VekEdgeCurveReconv::FindEnd(int end, End& found) const {
  VekMathPoint points[2];
  VekMathVector tangents[2];
  VekSurParam given[2];
  for (int side = 0; side < 2; ++side) {
    VekCrvParam param;
    ends_[end]->GetParam(curves_[side], param);
    curves_[side]->GetSurParam(param, given[side]);
    curves_[side]->Eval(param, VekCrvEvalCommand::EvalUpToFirstDerivative, &points[side], &tangents[side]);
    // Both tangents are turned to run along the edge; those of opposed curves would otherwise
    // cancel out in the sum below.
    tangents[side] = tangents[side] * edgeCurve_->GetOrientation(curves_[side]);
  }
  // Without a constraint the end lies halfway between the two curves, which may be a gap apart.
  const VekMathPoint point = points_[end].value_or(points[0] + (points[1] - points[0]) * 0.5);
  VekMathVector tangent = tangents_[end].value_or(tangents[0] + tangents[1]);
  tangent.Normalize();
  for (int side = 0; side < 2; ++side) {
    VekSurface* const surface = curves_[side]->GetSurface();
    const std::unique_ptr<VekInclusionPtSur> inclusion(
        VekCreateInclusion(GetFactory(), configuration_.Get(), point, surface, GetTolerance(), 1, VekSkillUnrun));
    inclusion->SetLimits(limits_[side]);
    inclusion->SetBorderSolutionMode(true);
    inclusion->Run();
    // On a seam there are two: the curve ends at one of them.
    double nearest = 1e300;
    for (inclusion->BeginningPoint(); inclusion->NextPoint();) {
      const VekSurParam place = inclusion->GetSurParam();
      // Measured in parameters, because the places on both sides of a seam are the same point in
      // space.
      const double away =
          std::hypot(place.GetParamU() - given[side].GetParamU(), place.GetParamV() - given[side].GetParamV());
      if (away < nearest) nearest = away, found.place[side] = place;
    }
    // The start value is still there: the surface has no place within its limits that is close
    // enough to the point.
    if (nearest == 1e300) return false;
    VekMathVector du, dv;
    surface->EvalFirstDeriv(found.place[side], du, dv);
    const double shortest = GetModelTolerance().SquareMinLength();
    // At a pole one derivative vanishes, and a direction in space has no counterpart in the
    // parameters.
    if (du.SquareNorm() <= shortest || dv.SquareNorm() <= shortest) return false;
    // As a combination of both derivatives, which need not be perpendicular.
    const double uu = du * du, uv = du * dv, vv = dv * dv, det = uu * vv - uv * uv;
    // The quotient det / (uu * vv) is the squared sine of the angle between the derivatives, so
    // they must be more than about a millionth of a radian from parallel.
    if (!(det > 1e-12 * uu * vv)) return false;
    const double a = tangent * du, b = tangent * dv;
    // With du = (2,0,0), dv = (0,1,0) and the tangent (1,0,0), a is 2, b is 0 and det is 4, which
    // gives (0.5, 0). A part of the tangent that is normal to the surface drops out.
    found.tangent[side] = VekMathVector((a * vv - b * uv) / det, (b * uu - a * uv) / det, 0);
    // A tangent normal to the surface leaves nothing, and RunOperator divides by this length.
    if (!(found.tangent[side].SquareNorm() > 0)) return false;
  }
  return true;
}

void VekEdgeCurveReconv::MakeLine(const End ends[2], int side) {
  const int other = 1 - side;
  struct Unfinished {  // a part of the result, also when the run is interrupted, goes again
    ~Unfinished() {
      // The order goes from the dependent objects to their bases: end points, edge curve, then the
      // curves under it.
      for (VekGeometry* const object : std::initializer_list<VekGeometry*>{made.ends[0], made.ends[1], made.edgeCurve,
                                                                           made.curves[0], made.curves[1]})
        if (object) factory->Remove(object);
    }
    VekGeoFactory* const factory;
    Result made;
  } unfinished{GetFactory(), {}};
  Result& made = unfinished.made;
  VekPLine* const line =
      GetFactory()->CreatePLine(ends[0].place[side], ends[1].place[side], curves_[side]->GetSurface());
  made.curves[side] = line;
  const VekCrvLimits whole = line->GetLimits();
  VekCrvLimits onLine, onProjection;
  // The speed turns a length into a parameter: a resolution of 0.001 at speed 10 allows 0.0001.
  // Its lower bound prevents a division by zero.
  const double resolution = GetFactory()->GetResolution(),
               speed = std::max(line->EvalFirstDeriv(line->GetStartLimit()).Norm(), 1e-300);
  {
    const std::unique_ptr<VekProjectionCrvSur> projection(
        VekCreateProjection(GetFactory(), configuration_.Get(), static_cast<const VekCurve*>(line), &whole,
                            curves_[other]->GetSurface(), &limits_[other], nullptr, VekSkillUnrun));
    projection->SetClosestProjection();
    projection->Run();
    // Several pieces would mean that the projection is interrupted, and one edge curve could not
    // cover the line.
    if (projection->GetNumberOfCurves() == 1 && projection->NextCurve()) {
      projection->GetLimitsOnCurve(onLine);
      // A projection that covers just a part of the line is dropped, and the missing second curve
      // then ends the attempt.
      if (onLine.IsContaining(whole, resolution / speed)) {
        made.curves[other] = projection->GetPCurve();
        projection->GetLimitsOnProjection(onProjection);
      }
    }
  }
  if (made.curves[other]) {
    constexpr double kSampled = 0.98;  // between the places where it is measured the gap may be a little wider
    VekTryConfusionCrvCrv confusion(GetFactory(), configuration_.Get(), line, onLine, made.curves[other], onProjection,
                                    kSampled * GetTolerance());
    confusion.Run();
    if (confusion.NextConfusion()) made.edgeCurve = confusion.GetEdgeCurve(made.ends[0], made.ends[1]);
  }
  // The exchange leaves made empty, so the destructor removes nothing. If a condition fails, it
  // removes all that was created.
  if (made.edgeCurve && made.ends[0] && made.ends[1] && StaysInBox(made)) result_ = std::exchange(made, Result());
}

// Keeps out a line that joins the right ends but strays from the given edge in between.
bool VekEdgeCurveReconv::StaysInBox(const Result& made) const {
  constexpr int kSamples = 6;
  VekCrvParam given[2], ends[2];
  for (int i = 0; i < 2; ++i) ends_[i]->GetParam(given[i]), made.ends[i]->GetParam(ends[i]);
  VekMathBox box = edgeCurve_->GetBoundingBox(VekCrvLimits(given[0], given[1], 1));
  // Prescribed end points may lie off the given edge, and the new curve must be able to reach
  // them.
  for (const auto& point : points_)
    if (point) box.AddInside(*point);
  box.Inflate(GetTolerance());
  for (int i = 0; i < kSamples; ++i) {
    VekCrvParam at;
    // Six samples fall at 0, 0.2, 0.4, 0.6, 0.8 and 1 of the way, so both ends are tested as well.
    at.SetParam(i / (kSamples - 1.), ends[0], ends[1]);
    if (!box.IsContaining(made.edgeCurve->EvalPoint(at))) return false;
  }
  return true;
}
