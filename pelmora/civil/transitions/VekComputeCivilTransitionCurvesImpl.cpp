/*
 * Runs the computation of the curves between two lines and hands out its results, either one by
 * one or through functions that do it all in a single call. RunOperator picks the computation by
 * the type of the info and fills two lists, the curves and the geometries around them. A cursor,
 * current_, says which curve the getters speak of, so a caller has to run the operator and move
 * the cursor before asking. Pieces belong to the operator until a getter releases them to the
 * caller. The functions at the end build an operator, run it, copy out the results and delete it.
 */
#include "VekComputeCivilTransitionCurvesImpl.h"

#include "Vek2DCircleEvaluator.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekTolerance.h"
#include "VekToleranceOf.h"
#include "pelmora/civil/VekCivilVersioning.h"
#include "pelmora/factories/CivilFactories.h"

// Without a factory the default tolerance serves. The info must not be null, as RunOperator uses
// it unchecked.
VekComputeCivilTransitionCurvesImpl::VekComputeCivilTransitionCurvesImpl(VekGeoFactory* factory,
                                                                         VekSoftwareConfiguration* configuration,
                                                                         VekCivilCurveType type, const Line& first,
                                                                         const Line& second,
                                                                         std::unique_ptr<VekCivilTransitionInfo> info)
    : VekNamedOperator(configuration, factory),
      tolerance_(factory ? VekToleranceOf(factory) : VekGetDefaultTolerance()),
      type_(type),
      lines_{first, second},
      info_(std::move(info)) {}

// Clears everything first, so a second run doesn't add to the results of the first. The cursor at
// -1 stands before the first curve.
int VekComputeCivilTransitionCurvesImpl::RunOperator() {
  geometries_.clear();
  curves_.clear();
  isSelfIntersecting_ = false;
  current_ = -1;
  status_ = info_->GetTransitionType() == VekCivilTransitionLineCircleLine ? CreateLineCircleLineTransition()
            : info_->GetTransitionType() == VekCivilTransitionLineLine     ? CreateLineLineTransition()
                                                                           : VekCivilCurveDef::ComputationIssue;
  // Pieces made before a computation failed are dropped, so a failed run has no results.
  if (status_ != VekCivilCurveDef::OK) geometries_.clear(), curves_.clear();
  return status_;
}

// --- Results

const VekComputeCivilTransitionCurvesImpl::Piece* VekComputeCivilTransitionCurvesImpl::GetCurrent() const {
  // Null both before the first curve and after the last. The pointer leads into curves_, so it
  // doesn't outlast the next run.
  return current_ >= 0 && current_ < static_cast<int>(curves_.size()) ? &curves_[current_] : nullptr;
}

long VekComputeCivilTransitionCurvesImpl::GetCivilCurve(VekCivilCurveEvaluator*& curve) {
  curve = GetCurrent() ? GetCurrent()->curve : nullptr;
  if (!curve) return 1;
  // Goes through curves_ because GetCurrent gives a const piece. The piece keeps its plain
  // pointer, so a second call returns the same curve, which the caller must still delete only
  // once.
  static_cast<void>(curves_[current_].owned.release());  // the caller's now
  return S_OK;
}

long VekComputeCivilTransitionCurvesImpl::GetCivilCurveOrientation(uchar& isForward) const {
  if (!GetCurrent()) return 1;
  isForward = GetCurrent()->isForward;
  return S_OK;
}

long VekComputeCivilTransitionCurvesImpl::GetCivilCurveExtremities(VekMathPoint2D& start, VekMathPoint2D& end) const {
  const Piece* const piece = GetCurrent();
  if (!piece) return 1;
  const VekBasis2DCurveEvaluator& curve = *piece->curve->GetEvaluatorImp();
  double t[2];
  if (const long status = curve.GetCurDomain(t[0], t[1]); status != S_OK) return status;
  // The flag serves as an index into the domain. For a domain from 0 to 10, a forward curve starts
  // at t[0] = 0 and ends at t[1] = 10; a backward one starts at 10 and ends at 0.
  const long status = curve.EvalPoint(t[!piece->isForward], start);
  return status == S_OK ? curve.EvalPoint(t[piece->isForward], end) : status;
}

// The two points compared are the ends of the current curve itself. Without a current curve the
// answer is false.
uchar VekComputeCivilTransitionCurvesImpl::IsEndExtremityConfusedWithNext() const {
  VekMathPoint2D start, end;
  return GetCivilCurveExtremities(start, end) == S_OK && start.DistanceTo(end) <= tolerance_.Resolution();
}

long VekComputeCivilTransitionCurvesImpl::GetGeometry(int index, VekCivilCurveEvaluator*& geometry, int* position,
                                                      uchar take) {
  geometry = nullptr;
  // No test for a negative index is needed: a current curve means current_ is at least 0, and the
  // callers pass that or one more.
  if (!GetCurrent() || index >= static_cast<int>(geometries_.size())) return 1;
  Piece& piece = geometries_[index];
  geometry = piece.curve;
  if (position) *position = piece.position;
  if (take) static_cast<void>(piece.owned.release());
  // The geometry is handed out even when the status is 1. With two curves and three geometries,
  // index 2 sets the pointer, releases it if asked, and returns 1, so a caller has to look at the
  // pointer too.
  return index < static_cast<int>(curves_.size()) ? S_OK : 1;
}

// Geometries and curves alternate: curve 0 lies between geometries 0 and 1, so the one before has
// the index of the curve and the one after the next index.
long VekComputeCivilTransitionCurvesImpl::GetPreviousTransitionGeometry(VekCivilCurveEvaluator*& geometry,
                                                                        int* position, uchar take) {
  return GetGeometry(current_, geometry, position, take);
}

long VekComputeCivilTransitionCurvesImpl::GetNextTransitionGeometry(VekCivilCurveEvaluator*& geometry, int* position,
                                                                    uchar take) {
  return GetGeometry(current_ + 1, geometry, position, take);
}

// Returns the first piece with that position, or null. The evaluator stays with its curve, so it
// must not be used once that is gone.
const VekBasis2DCurveEvaluator* VekComputeCivilTransitionCurvesImpl::FindGeometry(int position) const {
  for (const Piece& piece : geometries_)
    if (piece.position == position) return piece.curve->GetEvaluatorImp();
  return nullptr;
}

// --- Factories

VekComputeCivilTransitionCurves* CreateComputeCivilTransitionCurves(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint2D& point1,
    const VekMathVector2D& direction1, const VekMathVector2D& side1, const VekMathPoint2D& point2,
    const VekMathVector2D& direction2, const VekMathVector2D& side2, const VekPGMCivilTransitionInfo* info,
    VekCivilCurveType type) {
  if (!info) return nullptr;
  const auto makeLine = [](const VekMathPoint2D& point, const VekMathVector2D& direction, const VekMathVector2D& side) {
    const VekMathDirection2D along(direction);
    if (VekCivilVersioning::IsActive_R48_TSCST_RespectInputs())
      return VekComputeCivilTransitionCurvesImpl::Line{point, along, VekMathDirection2D(side)};
    // The side then only orients the line.
    const VekMathVector2D oriented = (along ^ side) > 0 ? VekMathVector2D(along) : -along;
    return VekComputeCivilTransitionCurvesImpl::Line{point, oriented, {-oriented[1], oriented[0]}};
  };
  // The operator gets its own copy of the info, so the caller keeps the one passed in. The caller
  // owns the operator.
  return new VekComputeCivilTransitionCurvesImpl(
      factory, configuration, type, makeLine(point1, direction1, side1), makeLine(point2, direction2, side2),
      std::unique_ptr<VekCivilTransitionInfo>(VekCivilTransitionInfo::Clone(info)));
}

long VekComputeCivilTransitionCurvesInformation(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                const VekMathPoint2D& point1, const VekMathVector2D& direction1,
                                                const VekMathVector2D& side1, const VekMathPoint2D& point2,
                                                const VekMathVector2D& direction2, const VekMathVector2D& side2,
                                                const VekPGMCivilTransitionInfo* info, VekCivilCurveType type,
                                                VekMathPoint2D& start, VekCivilCurveEvaluator*& curve,
                                                VekMathPoint2D& end) {
  // Set first, so that each early return leaves a null curve.
  curve = nullptr;
  if (VekIsMissing(factory) || !info || info->GetTransitionType() != VekCivilTransitionLineLine) return E_FAIL;
  const std::unique_ptr<VekComputeCivilTransitionCurves> op(CreateComputeCivilTransitionCurves(
      factory, configuration, point1, direction1, side1, point2, direction2, side2, info, type));
  op->Run();
  if (op->GetRunStatus() != S_OK) return op->GetRunStatus();
  // Puts the cursor on the first curve, the only one this function returns.
  op->BeginCivilCurve();
  if (!op->NextCivilCurve()) return 1;
  const long status = op->GetCivilCurveExtremities(start, end);
  // Taken last: the curve then outlives the operator, and if the ends can't be had it stays with
  // the operator and is deleted with it.
  return status == S_OK ? op->GetCivilCurve(curve) : status;
}

long VekComputeCivilTransitionCurvesInformation(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                const VekMathPoint2D& point1, const VekMathVector2D& direction1,
                                                const VekMathVector2D& side1, const VekMathPoint2D& point2,
                                                const VekMathVector2D& direction2, const VekMathVector2D& side2,
                                                const VekPGMCivilTransitionInfo* info, VekCivilCurveType type,
                                                VekMathPoint2D& start, VekMathPoint2D& centre, double& radius,
                                                VekMathPoint2D& end, uchar& isSelfIntersecting, uchar& isConfused,
                                                uchar reverse) {
  if (VekIsMissing(factory) || !info || info->GetTransitionType() != VekCivilTransitionLineCircleLine) return E_FAIL;
  const std::unique_ptr<VekComputeCivilTransitionCurves> op(CreateComputeCivilTransitionCurves(
      factory, configuration, point1, direction1, side1, point2, direction2, side2, info, type));
  // The mode has to be set before the run that depends on it.
  if (reverse) op->SetReverseMode();
  op->Run();
  if (op->GetRunStatus() != S_OK) return op->GetRunStatus();
  // With the version switch off the flag is not written, so the caller should give it a value
  // beforehand; the same holds for isConfused below.
  if (VekCivilVersioning::IsActive_R48_IR894848()) isSelfIntersecting = op->IsSelfIntersecting();

  const auto& made = static_cast<const VekComputeCivilTransitionCurvesImpl&>(*op);
  // Position 0 is the geometry before the arc, -1 the arc and 1 the geometry after it. All three
  // have to exist after a good run, and the arc has to be a circle, since neither is checked.
  const VekBasis2DCurveEvaluator *before = made.FindGeometry(0), *arc = made.FindGeometry(-1),
                                 *after = made.FindGeometry(1);
  // Both outer geometries are read at parameter 0, which is where the transition starts and ends.
  // The results are values, so they remain when the operator is deleted.
  before->EvalPoint(0, start);
  after->EvalPoint(0, end);
  centre = static_cast<const Vek2DCircleEvaluator*>(arc)->GetCenter();
  radius = static_cast<const Vek2DCircleEvaluator*>(arc)->GetRadius();
  if (VekCivilVersioning::IsActive_R48_TSCST_ConfusedEndPoints())
    isConfused = start.DistanceTo(end) < VekToleranceOf(factory).Resolution();
  return S_OK;
}

long VekComputeCivilTransitionCurvesInformation(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                const VekMathPoint2D& point1, const VekMathVector2D& direction1,
                                                const VekMathVector2D& side1, const VekMathPoint2D& point2,
                                                const VekMathVector2D& direction2, const VekMathVector2D& side2,
                                                const VekPGMCivilTransitionInfo* info, VekCivilCurveType type,
                                                VekMathPoint2D& start, VekMathPoint2D& centre, VekMathPoint2D& end,
                                                uchar& isSelfIntersecting, uchar& isConfused, uchar reverse) {
  // Needed only for the call; this form is for callers who don't want the radius.
  double radius;
  return VekComputeCivilTransitionCurvesInformation(factory, configuration, point1, direction1, side1, point2,
                                                    direction2, side2, info, type, start, centre, radius, end,
                                                    isSelfIntersecting, isConfused, reverse);
}
