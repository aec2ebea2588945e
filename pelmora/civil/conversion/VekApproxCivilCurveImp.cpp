/*
 * Turns a civil curve element, or a catenary cable, into a curve on a plane over an interval fixed
 * at creation. RunOperator lets Compute make the curve and return a status, and the getters answer
 * from these two. WriteInput and the loader form a pair that must handle the same items in the
 * same order, so that a recorded operator can be rebuilt. CheckOutput tests the result by having a
 * recogniser find the curve type again.
 */
#include "VekApproxCivilCurveImp.h"

#include "VekCivilCurveToNurbs.h"
#include "VekFactoryTools.h"
#include "VekLinearTransformed2DCurveEvaluator.h"
#include "VekMathPoint2D.h"
#include "VekPCurve.h"
#include "pelmora/civil/VekCivilCurveRecognizer.h"
#include "pelmora/civil/VekCivilPlainData.h"
#include "pelmora/factories/CivilFactories.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/framework/VekSwitchInteger.h"

VEK_CLASS_RECORD(VekApproxCivilCurve, VekGeoOperator)

using Def = VekCivilCurveDef;

int VekApproxCivilCurveImp::RunOperator() {
  // Drops the curve of an earlier run first, so that an early return from Compute leaves no stale
  // result behind.
  SetResult(nullptr);
  SetStatus(Compute());
  // Failure shows in the status, not in this value.
  return 0;
}

Def::VekCivilRunStatus VekApproxCivilCurveImp::Compute() {
  if (!GetFactory() || !GetPlane() || !HasElement()) return Def::BadInput;
  const VekBasis2DCurveEvaluator& curve = *element_->GetEvaluatorImp();
  const double resolution = GetModelTolerance().Resolution();
  double length = 0;
  if (curve.ComputeLength(interval_.GetMin(), interval_.GetMax(), length) != S_OK) return Def::ComputationIssue;
  // An element shorter than the resolution gets no curve: at a resolution of 0.001, a length of
  // 0.0005 ends here, and GetPoint then gives its place.
  if (length < resolution) return Def::ReducedToAPoint;
  const VekCivilCurveType type = element_->GetCivilDataImp()->GetCivilCurveType();
  // The two parabola types are built as polynomials of degree 2 and 3, and the other types are
  // approximated with the model resolution.
  SetResult(type == VekCivilCurve_Parabola_2 || type == VekCivilCurve_Parabola_3
                ? VekCreatePolynomialPNurbs(GetFactory(), curve, interval_, type == VekCivilCurve_Parabola_2 ? 2 : 3,
                                            GetPlane())
                : VekCreateApproximatePNurbs(GetFactory(), curve, interval_, GetPlane(), resolution));
  return GetMade() ? Def::OK : Def::ComputationIssue;
}

long VekApproxCivilCurveImp::IsAPoint(bool& isPoint) const {
  // Set even when the return value is 1; it is false then, since a reduced element counts as
  // success.
  isPoint = GetStatus() == Def::ReducedToAPoint;
  return GetStatusCode() == S_OK ? S_OK : 1;
}

long VekApproxCivilCurveImp::GetPoint(VekMathPoint2D& point) const {
  // Gives the start of the interval, for a full curve as well as for a reduced one. The status is
  // OK even before a run, so the element has to be tested here.
  return GetStatusCode() == S_OK && HasElement() ? element_->GetEvaluatorImp()->EvalPoint(interval_.GetMin(), point)
                                                 : 1;
}

long VekApproxCivilCurveImp::GetCurve(VekCurve*& curve) {
  // From here on the caller owns the curve and the operator no longer removes it. An element
  // reduced to a point gives null and 1.
  curve = TakeCurve();
  return curve ? S_OK : 1;
}

// --- Record, replay and dumps

VekExtOzmReplay* VekApproxCivilCurveImp::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  // WriteInput relies on the plane and the element, so without them there is no record.
  return GetFactory() && GetPlane() && HasElement() ? VekMakeRecordable(levelOfRuntime, versionOfStream, 2) : nullptr;
}

void VekApproxCivilCurveImp::WriteInput(VekOzmStream& stream) {
  WritePlane(stream);
  VekCivilCurveEvaluatorImp::Stream(element_, stream);
  stream.WriteDouble(interval_.GetMin());
  stream.WriteDouble(interval_.GetMax());
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekApproxCivilCurveImp(VekOzmStream& stream, short, short version) {
  VekCivilPlaneRecord record(stream, "VekApproxCivilCurveImp");
  const VekTolerance& tolerance = record.factory->GetToleranceObject();
  std::unique_ptr<VekCivilCurveEvaluatorImp> element(
      VekCivilCurveEvaluatorImp::UnStream(stream, record.configuration, tolerance, record.scale.get(), version));
  // Two statements, because the stream holds the start before the end and the order in which call
  // arguments are evaluated is not fixed.
  double start = VekGeoQBRScaleManager::ReadDouble(record.scale.get(), stream, 1);
  double end = VekGeoQBRScaleManager::ReadDouble(record.scale.get(), stream, 1);
  // With this switch the current domain of the rebuilt curve replaces the recorded interval.
  if (VekSwitchInteger("Ozm_CivilCurve_UseCurDomain") == 1 && element && element->GetEvaluatorImp())
    element->GetEvaluatorImp()->GetCurDomain(start, end);
  // Moving the owner does not move the element, so this pointer stays valid inside the operator.
  const VekCivilCurveEvaluatorImp* const borrowed = element.get();
  auto op = std::make_unique<VekApproxCivilCurveImp>(record.factory, record.configuration, borrowed,
                                                     VekMathInterval(start, end), record.plane, std::move(element));
  return record.HandOver(std::move(op));
}
static const VekReplayLoader loader("VekApproxCivilCurveImp", &VekLoadVekApproxCivilCurveImp);

void VekApproxCivilCurveImp::Dump(VekOzmOutput& out) {
  VekGeoOpDebug::Dump_OzmReplay_OperatorInfo(this, out, GetSoftwareConfiguration());
  const VekCivilCurveDataImp* const data = element_ ? element_->GetCivilDataImp() : nullptr;
  out << "\nCivil curve type: "
      << VekGeoOpDebug::StringFromCivilCurveType(data ? data->GetCivilCurveType() : VekCivilCurve_Unknown) << "\n";
  VekCivilCurveDataImp::Dump(data, out);
  VekBasis2DCurveEvaluator::Dump(element_ ? element_->GetEvaluatorImp() : nullptr, out);
  if (!HasElement() || !GetPlane()) return;
  constexpr int kPoints = 20;
  VekGeoOpDebug::Hide(GetPlane());
  // Both ends are included, which makes 21 points: an interval from 0 to 100 is drawn at 0, 5, 10
  // and so on to 100.
  for (int i = 0; i <= kPoints; ++i) {
    VekMathPoint2D point;
    element_->GetEvaluatorImp()->EvalPoint(interval_.GetMin() + interval_.Length() * i / kPoints, point);
    VekGeoOpDebug::DrawPointOnSurface(GetPlane(), point);
  }
}

VekOzmOperator::VekCheckDiagnostic VekApproxCivilCurveImp::CheckInput(VekOzmOutput&) {
  return HasElement() ? VekCheckOK : VekCheckError;
}

// The curve must be recognised as what it was made from.
VekOzmOperator::VekCheckDiagnostic VekApproxCivilCurveImp::CheckOutput(VekOzmOutput& out) {
  if (GetStatus() == Def::ReducedToAPoint) return VekCheckOK;
  if (!GetMade()) {
    out << "ERROR : _Approx is NULL\n";
    return VekCheckError;
  }
  // A curve has been made, so Compute found the element complete and it needs no test here.
  const VekCivilCurveType type = element_->GetCivilDataImp()->GetCivilCurveType();
  // Types without this kind of data, and the sine type named here, pass without being compared.
  if (!element_->GetCivilDataImp()->IsAKindOf("VekCivilHorizCurveDataLine") ||
      type == VekCivilCurve_SineHalfWavelengthDiminishingTangent) {
    out << "Recognition is not implemented for this curve type --> OK\n";
    return VekCheckOK;
  }
  const std::unique_ptr<VekCivilCurveRecognizer> recognizer(
      VekCreateCivilCurveRecognizer(GetFactory(), GetSoftwareConfiguration(), static_cast<VekPCurve*>(GetMade())));
  // The recogniser works with the same resolution that the approximation was given.
  recognizer->SetTolerance(GetModelTolerance().Resolution());
  recognizer->Run();
  VekCivilCurveType found = VekCivilCurve_Unknown;
  if (recognizer->GetRecognizedType(found) == S_OK && found == type) return VekCheckOK;
  out << "ERROR: Civil curve recogniser found incorrect type --> KO\n";
  return VekCheckError;
}

// --- Factories

static VekMathInterval GetDomain(const VekBasis2DCurveEvaluator* curve) {
  // A null evaluator gives the interval from 0 to 0. The operator is still built and reports
  // BadInput when run.
  double start = 0, end = 0;
  if (curve) curve->GetCurDomain(start, end);
  return {start, end};
}

VekApproxCivilCurve* VekCreateApproxCivilCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               const VekCivilCurveEvaluator* element, const VekSurface* plane) {
  if (!element) return nullptr;
  const VekCivilCurveEvaluatorImp* const imp = VekCivilCurveEvaluatorImp::GetImpl(element);
  // The domain is read now and kept by value, so a later change of the evaluator's domain does not
  // reach the operator.
  return new VekApproxCivilCurveImp(factory, configuration, imp, GetDomain(imp->GetEvaluatorImp()),
                                    const_cast<VekSurface*>(VekGivenOrNull(plane)));
}

VekApproxCivilCurve* VekCreateApproxCivilCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               const VekBasis2DCurveEvaluator* cable, const VekSurface* plane) {
  if (!cable) return nullptr;
  // The kind is judged by the curve beneath a linear transformation, but the element wraps the
  // cable itself, so the transformation still counts. For another kind of curve the element stays
  // null and the run ends in BadInput.
  const VekBasis2DCurveEvaluator* const basis = VekLinearTransformed2DCurveEvaluator::GetBasis(cable);
  std::unique_ptr<VekCivilCurveEvaluatorImp> element;
  if (basis && basis->IsAKindOf("Vek2DCatenaryEvaluator")) {
    element = std::make_unique<VekCivilCurveEvaluatorImp>(const_cast<VekBasis2DCurveEvaluator*>(cable),
                                                          new VekCatenaryData(configuration, cable->GetTolerance()));
    element->SetEvaluatorMemoryToBeManaged(0);  // the caller's
  }
  // Taken before the call below, where the move could empty the owner before another argument is
  // evaluated.
  const VekCivilCurveEvaluatorImp* const borrowed = element.get();
  return new VekApproxCivilCurveImp(factory, configuration, borrowed, GetDomain(cable),
                                    const_cast<VekSurface*>(VekGivenOrNull(plane)), std::move(element));
}
