/*
 * Traces the pairs of parameters, one on the curve to project and one on the target, that form the
 * projection of one curve on another, along the target's normals or along a direction. RunOperator
 * moves the start onto a solution, marches down and up from it, joins both parts into one track
 * and judges how its ends stopped. ComputeImages reads that track later to find target parameters
 * for given ones, so it needs a run that left at least two pairs. New limits drop the track. The
 * equation object does the numerical work and is built anew by both methods.
 */
#include "pelmora/projection/VekProjectionCrvCrv.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekLocked.h"
#include "VekMathLine.h"
#include "VekMathMarchingDiagnostic.h"
#include "VekOzmVersionLevels.h"
#include "VekProjectionCrvCrvEquation.h"
#include "VekSearchedPart.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRequireFinite.h"

// A null pointer and a direction of zero length both select the projection along normals.
VekProjectionCrvCrv::VekProjectionCrvCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         VekCurve* toProject, const VekCrvLimits& onProjected, VekCurve* target,
                                         const VekCrvLimits& onTarget, const VekMathDirection* orNull)
    : VekOzmOperator(factory),
      configuration_(configuration),
      toProject_(toProject),
      target_(target),
      limits_{onProjected, onTarget},
      direction_(orNull && orNull->SquareNorm() > 0 ? std::optional<VekMathDirection>(*orNull) : std::nullopt) {}

VekProjectionCrvCrv::~VekProjectionCrvCrv() { VekGeoQBRScaleManager::DeleteScaleManager(this); }

VEK_CLASS_RECORD(VekProjectionCrvCrv, VekOzmOperator)

void VekProjectionCrvCrv::Forget() {
  result_.reset();
  startIndex_ = -1;
  diagnostics_[0] = diagnostics_[1] = NoPoint;
}

// The track has to go with the old limits, because ComputeImages would otherwise combine it with
// limits it was not computed for.
void VekProjectionCrvCrv::SetLimitsToProjects(const VekCrvLimits& limits) {
  Forget();
  limits_[0] = limits;
}

void VekProjectionCrvCrv::SetLimitsOnTarget(const VekCrvLimits& limits) {
  Forget();
  limits_[1] = limits;
}

void VekProjectionCrvCrv::SetInitParams(const VekCrvParam& onProjected, const VekCrvParam& onTarget) {
  start_[0] = onProjected.GetParam(), start_[1] = onTarget.GetParam();
}

void VekProjectionCrvCrv::SetAreWireLimits(bool start, bool end) { areWireLimits_[0] = start, areWireLimits_[1] = end; }

// The caller gets a copy of its own to delete, or null when there is no track.
void VekProjectionCrvCrv::GetResult(VekMathSetOfPointsND*& result) const {
  result = result_ ? new Pairs(*result_) : nullptr;
}

bool VekProjectionCrvCrv::IsComplete() const {
  return GetFactory() && VekIsGiven(toProject_) && VekIsGiven(target_) && !limits_[0].IsEmpty() &&
         !limits_[1].IsEmpty();
}

// A straight curve that is a perpendicular of the target itself has one foot.
bool VekProjectionCrvCrv::ProjectPoint(Pairs parts[2], int codes[2]) const {
  const int level = GetOzmLevel(configuration_.Get(), "VekProjectionCrvCrv::RunOperator");
  if (level < VekOzmVersionLevel_ProjCrvCrv_LineTreatment || direction_ || !toProject_->HasMathCurve()) return false;
  const std::unique_ptr<VekMathCurve> form(toProject_->CreateMathCurve());
  if (!dynamic_cast<const VekMathLine*>(form.get())) return false;
  const double r = GetFactory()->GetResolution();
  const VekMathPoint low = toProject_->EvalPoint(searched_.GetLow()), high = toProject_->EvalPoint(searched_.GetHigh());
  VekMathPoint foot;
  VekMathVector tangent;
  target_->Eval(target_->CreateParam(start_[1]), VekCrvEvalCommand::EvalUpToFirstDerivative, &foot, &tangent);
  const VekMathVector line = high - low;
  if (!(line.Norm() > r) || !(tangent.SquareNorm() > 0)) return false;
  // The whole line may advance at most r along the target's tangent, and the foot may lie at most
  // r off the line. All its points then share the foot start_[1], so both parts can be written
  // down without marching.
  if (std::fabs(line * tangent) > r * tangent.Norm() || ((foot - low) ^ line).Norm() > r * line.Norm()) return false;
  for (int i = 0; i < 2; ++i) {
    const double end[2] = {i == 0 ? searched_.GetLowParam() : searched_.GetHighParam(), start_[1]};
    const bool isThere = std::fabs(end[0] - start_[0]) <= GetModelTolerance().Epsg();
    parts[i].AddPoint(start_);
    if (!isThere) parts[i].AddPoint(end);
    codes[i] = isThere ? VekMathStopOnFirstPoint : VekMathStopByDomain;
  }
  return true;
}

int VekProjectionCrvCrv::RunOperator() {
  constexpr int kIncomplete = -2, kNoTrack = -1;
  Forget();
  if (!IsComplete()) return kIncomplete;
  VekRequireFinite(*this, "VekCrvLimits", limits_[0], limits_[1], start_[0], start_[1]);
  const VekLocked<const VekCurve> locked[] = {toProject_, target_};
  limits_[0] = VekGetForwards(*toProject_, limits_[0]), limits_[1] = VekGetForwards(*target_, limits_[1]);
  searched_ = limits_[0];
  if (const VekCrvLimits turn = VekGetOneTurn(*toProject_, limits_[0]); turn != limits_[0]) {  // the one of the start
    // With a turn from 3 to 13, limits from 3 to 25 and a start at 24, floor(2.1) gives 2 and a
    // low end of 23. The clamp lowers it to 15, so that the full turn from 15 to 25 stays inside
    // the limits.
    const double from = turn.GetLowParam(), period = turn.GetHighParam() - from;
    const double low = std::clamp(from + period * std::floor((start_[0] - from) / period), limits_[0].GetLowParam(),
                                  limits_[0].GetHighParam() - period);
    searched_ = VekCrvLimits(low, low + period, turn.GetReference());
  }
  VekProjectionCrvCrvEquation equation(configuration_.Get(), *toProject_, searched_, *target_, limits_[1],
                                       GetModelTolerance(), direction_ ? &*direction_ : nullptr, isConstrained_);
  Pairs parts[2] = {Pairs(2), Pairs(2)};  // down and up the curve to project, both from the start
  int codes[2];
  if (!ProjectPoint(parts, codes)) {
    double start[2] = {start_[0], start_[1]}, tangent[2];
    if (!equation.MoveToSolution(start)) return kIncomplete;
    if (equation.EvalTangent(start, tangent) != VekMathOK) return kNoTrack;
    // The first part must run down the curve to project, since it is inverted below to precede the
    // second.
    if (tangent[0] > 0) tangent[0] = -tangent[0], tangent[1] = -tangent[1];
    for (int i = 0; i < 2; ++i) {
      codes[i] = equation.March(start, tangent, parts[i]);
      const VekMathInterval range = equation.GetDomain().GetInterval(1);
      // A part that stopped without reaching a border may go on with its foot held at an end of
      // the target, if that end is a wire limit. The test on last[1] is exact, so a foot merely
      // near the end does not qualify.
      const bool isStuck = codes[i] == VekMathStopOnFirstPoint || codes[i] == VekMathStopInsideDomain;
      double last[2];
      parts[i].GetPoint(parts[i].GetNumberOfPoints() - 1, last);
      for (int end = 0; end < 2 && isStuck; ++end)
        if (areWireLimits_[end] && last[1] == (end == 0 ? range.GetMin() : range.GetMax()) &&
            equation.FollowEnd(last, i == 1, parts[i]))
          codes[i] = VekMathStopByDomain;
      tangent[0] = -tangent[0], tangent[1] = -tangent[1];
    }
  }

  // Which end of the curve to project a part runs towards: a part may turn back when the constraint is disabled.
  int sides[2];
  for (int i = 0; i < 2; ++i) {
    const int n = parts[i].GetNumberOfPoints();
    // A single point has no last step to read, so part 0 then counts as running to the low end and
    // part 1 to the high one.
    sides[i] = n < 2 ? i : parts[i][n - 1][0] > parts[i][n - 2][0];
  }
  double ends[2][2];
  for (int i = 0; i < 2; ++i) {
    parts[i].GetPoint(parts[i].GetNumberOfPoints() - 1, ends[i]);
    diagnostics_[i] = Judge(equation, codes[i], sides[i], ends[i]);
  }
  // Inverting the down part puts the start last, and part 1 is added from its point 1 because it
  // begins with the same start. Parts of 4 and 3 points give a track of 6 with startIndex_ 3.
  startIndex_ = parts[0].GetNumberOfPoints() - 1;
  result_.emplace(2);
  parts[0].Invert(*result_);
  result_->AddSet(parts[1], 1);
  const auto isSame = [&](const double* a, const double* b) {
    const double epsg = GetModelTolerance().Epsg();
    return std::fabs(a[0] - b[0]) <= epsg && std::fabs(a[1] - b[1]) <= epsg;
  };
  // Between two ends that were moved onto limits there may be a track, though none leaves the start.
  if (result_->GetNumberOfPoints() == 1 && !isSame(ends[0], ends[1])) result_->AddPoint(ends[1]);
  const int n = result_->GetNumberOfPoints();
  // A short track is filled up to four or five pairs when the insertions succeed. n is not read
  // again, so the second test does not act on a track the first has just filled. With three pairs
  // the later gap is filled first, which leaves index 1 valid for the earlier one.
  if (n == 2) InsertOnArc(equation, 1, 0.667), InsertOnArc(equation, 1, 0.5);
  if (n == 3) InsertOnArc(equation, 2, 0.5), InsertOnArc(equation, 1, 0.5);
  // Judge may have moved the ends onto limits, so the track takes them over last, after the
  // insertions.
  result_->ReplacePoint(0, ends[0]);
  result_->ReplacePoint(result_->GetNumberOfPoints() - 1, ends[1]);
  return result_->GetNumberOfPoints() >= 2;
}

// How a part ended. An end that stopped just short of the limit is moved there when the place on the target allows it.
VekProjectionCrvCrv::Diagnostic VekProjectionCrvCrv::Judge(VekProjectionCrvCrvEquation& equation, int code, int side,
                                                           double* end) const {
  if (code == VekMathStopByUserConstraint) return NoPoint;
  const double r = GetFactory()->GetResolution();
  const int level = GetOzmLevel(configuration_.Get(), "VekProjectionCrvCrv::GetDiagnostic");
  // With a resolution of 0.001 an end is drawn to the limit from up to 0.05 away, or 0.03 at lower
  // levels.
  const double reach = (level >= VekOzmVersionLevel_UnfoldedAeroOperatorFix_RI202244 ? 50 : 30) * r;
  const VekMathPoint point = toProject_->EvalPoint(toProject_->CreateParam(end[0])),
                     foot = target_->EvalPoint(target_->CreateParam(end[1]));
  const VekCrvParam& limit = side == 0 ? searched_.GetLow() : searched_.GetHigh();
  const double distance = point.DistanceTo(toProject_->EvalPoint(limit));
  // The limit of the curve to project is tested first, so an end that is at limits of both curves
  // reports this one.
  if (distance <= r) return LimitOfProjected;
  if (distance <= reach) {
    const double moved[2] = {limit.GetParam(), end[1]};
    double norm;
    // The foot stays where it is, so the end moves only if the pair is still a solution at the
    // limit.
    if (equation.IsNull(moved, norm)) {
      end[0] = moved[0];
      return LimitOfProjected;
    }
  }
  for (const VekCrvParam& on : {limits_[1].GetLow(), limits_[1].GetHigh()})
    if (foot.DistanceTo(target_->EvalPoint(on)) <= r) return LimitOfTarget;
  return code == VekMathStopInsideDomain ? NoPoint : StoppedInside;
}

// A further pair between a pair and the one before it.
void VekProjectionCrvCrv::InsertOnArc(VekProjectionCrvCrvEquation& equation, int index, double weight) {
  double middle[2];
  if (equation.ComputeMiddlePoint((*result_)[index - 1], (*result_)[index], middle, nullptr, equation.GetDomain(),
                                  1 - weight) != 0)
    return;
  result_->InsertPoint(middle, index);
  // An insertion at or before the start pushes it up by one place.
  if (index <= startIndex_) ++startIndex_;
}

// Returns 1 with one image for each parameter, in the given order. Returns -1 with the images
// emptied as soon as one parameter has none, and -2 with the images untouched when the input or
// the track cannot be used.
int VekProjectionCrvCrv::ComputeImages(const VekMathSetOfPointsND& params, VekMathSetOfPointsND& images) const {
  constexpr int kUnusable = -2, kNoImage = -1;
  const int count = params.GetNumberOfPoints();
  if (!IsComplete() || !result_ || params.GetDimension() != 1 || images.GetDimension() != 1 ||
      result_->GetNumberOfPoints() < 2 || count == 0)
    return kUnusable;
  const Pairs given(params);  // may be the set of the images
  images.Reset();
  const VekLocked<const VekCurve> locked[] = {toProject_, target_};
  const VekTolerance& tolerance = GetModelTolerance();
  VekProjectionCrvCrvEquation equation(configuration_.Get(), *toProject_, searched_, *target_, limits_[1], tolerance,
                                       direction_ ? &*direction_ : nullptr, isConstrained_);
  for (int i = 0; i < count; ++i) {
    const double t = given[i][0];
    bool isFound = false;
    for (int k = 1; k < result_->GetNumberOfPoints() && !isFound; ++k) {
      const double *a = (*result_)[k - 1], *b = (*result_)[k];
      if (a[0] > b[0]) std::swap(a, b);
      if (t < a[0] - tolerance.Epsg() || t > b[0] + tolerance.Epsg()) continue;
      // The first guess is interpolated between neighbours: for pairs (0, 2) and (4, 6) and t = 1
      // the ratio is 0.25 and the guess 3. Neighbours with nearly the same t would make the ratio
      // meaningless, so the middle is taken.
      const double width = b[0] - a[0], ratio = width > tolerance.Epsg() ? std::clamp((t - a[0]) / width, 0., 1.) : 0.5;
      constexpr double kNormal[2] = {1, 0};
      double x[2] = {t, std::lerp(a[1], b[1], ratio)}, norm;
      // The plane holds the first parameter at t, which leaves the foot as the one unknown.
      isFound = equation.SolveOnHyperPlane(equation.GetDomain(), kNormal, -t, x) == VekMathOK;
      // The solver may have changed x, so the guess is restored before it is tested as a solution
      // by itself.
      if (!isFound) x[0] = t, x[1] = std::lerp(a[1], b[1], ratio), isFound = equation.IsNull(x, norm);  // an end
      if (isFound) images.AddPoint(&x[1]);
    }
    if (isFound) continue;
    images.Reset();
    return kNoImage;
  }
  return 1;
}

// Returns -1 for unusable input, 1 when a parameter lies within the resolution of t's point, 2
// when the nearest is within distance, and 0 otherwise. Distances are measured in space, not in
// parameters. The index is written only with 2, and of equally near parameters the first wins.
int VekProjectionCrvCrv::GetConfusion(const VekCurve* curve, const VekCrvParam& t, const VekCrvParam* params, int count,
                                      double distance, int* index) const {
  if (!GetFactory() || !VekIsGiven(curve) || !params || count <= 0) return -1;
  const VekMathPoint point = curve->EvalPoint(t);
  double nearest = HUGE_VAL;
  int at = 0;
  for (int i = 0; i < count; ++i)
    if (const double d = point.DistanceTo(curve->EvalPoint(params[i])); d < nearest) nearest = d, at = i;
  if (nearest <= GetFactory()->GetResolution()) return 1;
  if (!index || nearest > distance) return 0;
  *index = at;
  return 2;
}
