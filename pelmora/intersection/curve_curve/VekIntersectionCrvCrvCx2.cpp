/*
 * Keeps the two curves of an intersection with their limits and options, and hands out the
 * solutions: points, and stretches that both curves share. Two separate cursors, moved by
 * NextPoint and NextCurve, choose the solution that the getters read; Reset puts both at -1, so a
 * Next call has to come first. Solutions hold plain parameter values, from which parameters and
 * points on the curves are created on request. Changing the second curve drops all solutions.
 */
#include "pelmora/intersection/VekIntersectionCrvCrvCx2.h"

#include "VekArcsSideBySide.h"
#include "VekCurve.h"
#include "VekDebugTrace.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekKnownStretches.h"
#include "VekLine.h"
#include "VekMathCurve.h"
#include "VekMeetingPlaces.h"
#include "VekOzmOutput.h"
#include "VekOzmVersionLevels.h"
#include "VekPointOnCurve.h"
#include "VekReportIf.h"
#include "VekResultCursor.h"
#include "VekReturningCurves.h"
#include "VekSearchedPart.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekRaiseInput.h"

VekIntersectionCrvCrvCx2::VekIntersectionCrvCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   VekCurve* curve1, VekCurve* curve2)
    : VekIntersectionCrvCrv(factory), configuration_(configuration), confusions_(new VekKnownStretches) {
  Attach(0, curve1), Attach(1, curve2);
  // The resolution belongs to the factory, so it is read only where there is one.
  if (!VekReportMissing(factory)) tolerance_ = factory->GetResolution();
}

VekIntersectionCrvCrvCx2::~VekIntersectionCrvCrvCx2() {
  // The stretches refer to the curves and the locks hold them, so both go before the container is
  // closed.
  Reset();
  locked_[0] = locked_[1] = nullptr;
  VekGeoQBRScaleManager::DeleteScaleManager(this);  // closes the container of the curves
}

void VekIntersectionCrvCrvCx2::Attach(int side, VekCurve* curve) {
  // A missing curve is reported and leaves its side null. GetLimits uses the pointer unchecked, so
  // a search needs both sides.
  if (VekReportMissing(curve)) curve = nullptr;
  curve_[side] = curve, locked_[side] = curve;
}

void VekIntersectionCrvCrvCx2::Reset() {
  // GetReturning builds its object once, from the curves and their limits, and then keeps it. It
  // would describe the wrong pair if it outlived a change of curve.
  longStretches_.clear(), sideBySide_.reset(), returning_.reset();
  points_.clear(), places_.reset(), confusions_->Clear();
  // An index of -1 stands before the first solution.
  currentPoint_ = currentCurve_ = -1;
  improved_ = nullptr;
}

VekCrvLimits VekIntersectionCrvCrvCx2::GetLimits(int side) const {
  const VekCurve& curve = *curve_[side];
  // Without given limits the curve's own ones hold. Given limits are taken as they are for a line
  // only; for other curves they pass through VekGetSearchedPart first.
  if (!given_[side]) return curve.GetLimits();
  // An endless line is no effort, and may share all of itself.
  return curve.IsATypeOf(VekLine::kType) ? *given_[side] : VekGetSearchedPart(curve, *given_[side]);
}

const VekString* VekIntersectionCrvCrvCx2::GetOperatorId() { return VekIdOf<"VekIntersectionCrvCrv">(); }

VekExtOzmReplay* VekIntersectionCrvCrvCx2::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  return VekMakeRecordable(levelOfRuntime, versionOfStream, 2);
}

// --- Options

void VekIntersectionCrvCrvCx2::SetCurve(VekCurve* second) {
  Reset();
  Attach(1, second);
  // The old limits are values on the old curve and mean nothing on the new one. Those of the first
  // curve stay. Limits for the new curve must therefore be set after this call.
  given_[1].reset();
}

void VekIntersectionCrvCrvCx2::UseLimits(const VekCrvLimits* first, const VekCrvLimits* second) {
  // A null argument leaves that side as it was. The limits are copied, so the caller's may go
  // away.
  if (first) given_[0] = std::make_unique<VekCrvLimits>(*first);
  if (second) given_[1] = std::make_unique<VekCrvLimits>(*second);
}

void VekIntersectionCrvCrvCx2::SetStabilizeConfusions(VekBoolean on) {
  const bool isKnown = GetOzmLevel(configuration_.Get(), "VekIntersectionCrvCrvCx2::SetStabilizeConfusions") >=
                       VekOzmVersionLevel_VekIntersectionCrvCrvCx2_StabConf;
  // Stabilize lets the level decide while this value is negative. A call here settles it at 0 or
  // 1, and at a level below the one needed it becomes 0 even if switched on.
  stabilize_ = isKnown && on;
}

// --- Results

void VekIntersectionCrvCrvCx2::CheckOperand(const VekCurve* curve, const char* method) const {
  // Curves are compared by address, so an equal copy of an operand is refused too.
  if (curve != curve_[0] && curve != curve_[1])
    VekRaiseInput(VekGeoOpeInputError::InvalidArgument, "VekCurve", method, "VekIntersectionCrvCrv");
}

const VekIntersectionCrvCrvCx2::Point& VekIntersectionCrvCrvCx2::GetCurrentPoint(const char* method) const {
  return VekGetCurrent(points_, currentPoint_, "NextPoint", method);
}

VekConfusionStretch& VekIntersectionCrvCrvCx2::GetCurrentConfusion(const char* method) const {
  return VekGetCurrent(*confusions_, currentCurve_, "NextCurve", method);
}

int VekIntersectionCrvCrvCx2::GetNumberOfCurves() const { return static_cast<int>(confusions_->size()); }

int VekIntersectionCrvCrvCx2::GetNumberOfPointSolutions() const {
  // Gives the same count as GetNumberOfPoints and adds a notice to the debug trace.
  VekGetDebugTrace() << " You should replace the method GetNumberOfPointSolutions of"
                     << " VekIntersectionCrvCrv by GetNumberOfPoints \n";
  return GetNumberOfPoints();
}

int VekIntersectionCrvCrvCx2::GetNumberOfCurveSolutions() const {
  VekGetDebugTrace() << " You should replaced the method GetNumberOfCurveSolutions of"
                     << " VekIntersectionCrvCrv by GetNumberOfCurves \n";
  return GetNumberOfCurves();
}

VekBoolean VekIntersectionCrvCrvCx2::NextPoint() { return VekGoOn(currentPoint_, GetNumberOfPoints()); }
VekBoolean VekIntersectionCrvCrvCx2::NextCurve() { return VekGoOn(currentCurve_, GetNumberOfCurves()); }

VekCartesianPoint* VekIntersectionCrvCrvCx2::GetCartesianPoint() const {
  const Point& point = GetCurrentPoint("GetCartesianPoint");
  if (VekReportMissing(curve_[0])) return nullptr;  // removed since, or its container closed
  // The point is evaluated on the first curve; the second one may pass slightly beside it.
  return GetFactory()->CreateCartesianPoint(curve_[0]->EvalPoint(curve_[0]->CreateParam(point.w[0])));
}

// Which of the two values of a solution is meant: 0 or 1, or -1 for a side that does not exist.
int VekIntersectionCrvCrvCx2::GetSide(const VekCurve* curve, int side) const {
  // Side 0 finds the value by the curve, sides 1 and 2 name it directly: side 2 gives 1, side 3
  // gives -1. If both operands are the same curve, side 0 always gives 0, and only side 2 reaches
  // the second value.
  return side == 0 ? curve != curve_[0] : side == 1 || side == 2 ? side - 1 : -1;
}

VekPointOnCurve* VekIntersectionCrvCrvCx2::GetPointOnCurve(const VekCurve* curve, int side) const {
  // Null is turned away before CheckOperand, where it would match a side that has no curve.
  if (VekReportIf(!curve)) return nullptr;
  CheckOperand(curve, "GetPointOnCurve");
  const Point& point = GetCurrentPoint("GetPointOnCurve");
  const int i = GetSide(curve, side);
  return i < 0 ? nullptr
               : GetFactory()->CreatePointOnCurve(curve->CreateParam(point.w[i]), const_cast<VekCurve*>(curve));
}

void VekIntersectionCrvCrvCx2::GetCurveParam(const VekCurve* curve, VekCrvParam& param, int side) const {
  CheckOperand(curve, "GetCurveParam");
  const Point& point = GetCurrentPoint("GetCurveParam");
  // A side that does not exist leaves param unchanged, so the overload that returns a value then
  // gives a default one.
  if (const int i = GetSide(curve, side); i >= 0) curve_[i]->CreateParam(point.w[i], param);
}

VekCrvParam VekIntersectionCrvCrvCx2::GetCurveParam(const VekCurve* curve, int side) const {
  VekCrvParam param;
  GetCurveParam(curve, param, side);
  return param;
}

void VekIntersectionCrvCrvCx2::GetCurveLimits(const VekCurve* curve, VekCrvLimits& limits) const {
  if (!curve) VekOzmnull();
  CheckOperand(curve, "GetCurveLimits");
  GetCurrentConfusion("GetCurveLimits").record.GetCurveLimits(curve, limits);
}

VekCrvLimits VekIntersectionCrvCrvCx2::GetCurveLimits(const VekCurve* curve) const {
  VekCrvLimits limits;
  GetCurveLimits(curve, limits);
  return limits;
}

VekEdgeCurve* VekIntersectionCrvCrvCx2::GetEdgeCurve(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end) {
  // Both ends are cleared first, so they are null when there is no current stretch. That case
  // returns null here and does not go through GetCurrentConfusion.
  start = end = nullptr;
  if (currentCurve_ < 0 || currentCurve_ >= GetNumberOfCurves()) return nullptr;
  VekConfusionStretch& stretch = (*confusions_)[static_cast<size_t>(currentCurve_)];
  // The edge curve is made on the first request and then kept in the record. For a stretch from
  // TryConfusion this walks the finished attempt again up to its rank: rank 2 takes three steps.
  if (!stretch.record.HasEdgeCurve()) stretch.record.SetEdgeCurve(stretch.MakeEdgeCurve());
  return stretch.record.GetEdgeCurve(start, end);
}

VekBoolean VekIntersectionCrvCrvCx2::GetTangentialWarningDiagnostic() const {
  return GetCurrentConfusion("GetTangentialWarningDiagnostic").record.GetTangentialWarningDiagnostic();
}

void VekIntersectionCrvCrvCx2::GetFirstConfusionParam(VekCrvParam& onFirst, VekCrvParam& onSecond) const {
  GetCurrentConfusion("GetFirstConfusionParam").record.GetFirstConfusionParam(onFirst, onSecond);
}

void VekIntersectionCrvCrvCx2::GetSecondConfusionParam(VekCrvParam& onFirst, VekCrvParam& onSecond) const {
  GetCurrentConfusion("GetSecondConfusionParam").record.GetSecondConfusionParam(onFirst, onSecond);
}

void VekIntersectionCrvCrvCx2::GetBestConfusionParam(VekCrvParam& onFirst, VekCrvParam& onSecond) const {
  const VekConfusionStretch& stretch = GetCurrentConfusion("GetBestConfusionParam");
  // ImproveBest sets hasBest. Until it has run for this stretch, the first end serves as the best
  // place.
  if (!stretch.hasBest) return stretch.record.GetFirstConfusionParam(onFirst, onSecond);
  curve_[0]->CreateParam(stretch.best[0], onFirst), curve_[1]->CreateParam(stretch.best[1], onSecond);
}
