/*
 * Solves a clothoid from its geometric conditions and approximates it by a curve on a plane. The
 * factories at the end each wrap one set of conditions in a data object that the operator owns.
 * Nothing is solved until RunOperator calls Compute, which lets the data find its parameters, asks
 * it for an evaluator and approximates that. The getters combine the stored status with the solved
 * data, so a run must come first. WriteInput and WriteOutput set the layout that the loader,
 * ValidateOutput and the stream form of DumpOutput read back.
 */
#include "VekApproxClothoideImp.h"

#include <cmath>

#include "VekCivilCurveToNurbs.h"
#include "VekCivilHorizCurveDataCircleCircle.h"
#include "VekCivilHorizCurveDataLine.h"
#include "VekFactoryTools.h"
#include "VekMathInterval.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekSurParam.h"
#include "VekToleranceOf.h"
#include "pelmora/factories/CivilFactories.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kOldest = 2, kLacksFormerValues = 3, kNewest = 3 };

}  // namespace

VEK_CLASS_RECORD(VekApproxClothoide, VekGeoOperator)

using Def = VekCivilCurveDef;

int VekApproxClothoideImp::RunOperator() {
  // Clearing comes first, since Compute leaves the result alone when it returns early.
  SetResult(nullptr);
  SetStatus(Compute());
  return GetStatus();
}

Def::VekCivilRunStatus VekApproxClothoideImp::Compute() {
  if (!GetFactory() || !GetPlane()) return Def::BadInput;
  // Solves the conditions and translates the outcome to a run status. This must come before the
  // evaluator and the domain are asked for, as both depend on the solved parameters.
  switch (data_->ComputeMainParams()) {
    case Def::IsOK:
      break;
    case Def::IsAPoint:
      return Def::ReducedToAPoint;
    // Conditions with no solution and conditions too few to solve look the same to the caller.
    case Def::OutOfDomain:
    case Def::NotEnoughParam:
      return Def::BadInput;
    case Def::Inconsistent:
      return Def::InputConsistence;
    default:
      return Def::ComputationIssue;
  }
  // The data hands out a raw pointer, which is given an owner at once so that each return below
  // releases it.
  VekBasis2DCurveEvaluator* made = nullptr;
  data_->CreateEvaluator(made);
  const std::unique_ptr<VekBasis2DCurveEvaluator> curve(made);
  if (!curve) return Def::ComputationIssue;
  // The last argument follows the level of the configuration, 5 from the named level on and -1
  // below it, so that older configurations keep their own setting.
  SetResult(VekCreateApproximatePNurbs(
      GetFactory(), *curve, {data_->GetMinDomain(), data_->GetMaxDomain()}, GetPlane(),
      GetModelTolerance().Resolution(),
      GetOzmLevel(GetSoftwareConfiguration(), "VekApproxClothoideImp::ComputeApproximation") >=
              VekOzmVersionLevel_ApproxClothoid_LengthMin
          ? 5
          : -1));
  return GetMade() ? Def::OK : Def::ComputationIssue;
}

long VekApproxClothoideImp::IsAPoint(bool& isPoint) const {
  isPoint = GetStatus() == Def::ReducedToAPoint;
  // A clothoid reduced to a point is a success here, so callers must look at isPoint before they
  // ask for a curve.
  return GetStatusCode() == S_OK ? S_OK : 1;
}

long VekApproxClothoideImp::GetPoint(VekMathPoint2D& point) const {
  // The position comes from the solved data and not from the approximation, so it is there for a
  // reduced clothoid too.
  return GetStatusCode() == S_OK && data_->GetPosition(point) ? S_OK : 1;
}

long VekApproxClothoideImp::GetCurve(VekCurve*& curve) {
  // Ownership passes to the caller, and the operator will not remove this curve later.
  curve = TakeCurve();
  return curve ? S_OK : 1;
}

long VekApproxClothoideImp::GetClothoideProperties(double* a2, double* length, double* radius, double* angle,
                                                   double* shifting) const {
  // Stricter than GetPoint: a clothoid reduced to a point has no properties to give, and the
  // arguments are then left untouched.
  return GetStatus() == Def::OK && data_->GetParams(a2, length, radius, angle, shifting) == S_OK ? S_OK : 1;
}

double VekApproxClothoideImp::GetA2() const {
  // Stays 0 when the data has no value to put there, which lets the dumps and the validation call
  // this in each state.
  double a2 = 0;
  data_->GetParam(Def::A2, a2);
  return a2;
}

void VekApproxClothoideImp::VisualizeSolution() {
  static constexpr int kOrange[3] = {15, 10, 0};
  if (!GetMade()) return;
  VekGeoOpDebug::PutColour(GetMade(), kOrange);
  data_->Visualize(GetFactory(), GetPlane());
}

// --- Record, replay and dumps

VekExtOzmReplay* VekApproxClothoideImp::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  // The version written is the newest one. It must rise whenever the layout of the input or output
  // record changes, as ValidateOutput picks its layout by it.
  return GetFactory() && GetPlane() ? VekMakeRecordable(levelOfRuntime, versionOfStream, kNewest) : nullptr;
}

void VekApproxClothoideImp::WriteInput(VekOzmStream& stream) {
  WritePlane(stream);
  VekCivilCurveDataImp::Stream(data_.get(), stream);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekApproxClothoideImp(VekOzmStream& stream, short, short version) {
  // Refused before anything is read, as the code below does not know the older layout.
  if (version < kOldest) {
    VekOzmOutput::GetOut() << "ERROR: Old stream replay detected - please recapture using JTR32-GA or R424-GA\n";
    return nullptr;
  }
  VekCivilPlaneRecord record(stream, "VekApproxClothoideImp");
  std::unique_ptr<VekCivilCurveDataImp> data(VekCivilCurveDataImp::UnStream(
      stream, record.configuration, record.factory->GetToleranceObject(), record.scale.get()));
  // This test is what permits the static_cast below; data of another kind cannot be used by this
  // operator.
  if (!data || !data->IsAKindOf("VekCivilHorizCurveDataImp")) return nullptr;
  data->Reset();
  auto op = std::make_unique<VekApproxClothoideImp>(
      record.factory, record.configuration, record.plane,
      std::unique_ptr<VekCivilHorizCurveDataImp>(static_cast<VekCivilHorizCurveDataImp*>(data.release())));
  return record.HandOver(std::move(op));
}
static const VekReplayLoader loader("VekApproxClothoideImp", &VekLoadVekApproxClothoideImp);

void VekApproxClothoideImp::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(GetStatus());
  // A2 is written for a made curve and for a reduced one. Readers must use the same condition, or
  // they will take the result flag for a part of A2.
  if (GetStatusCode() == S_OK) stream.WriteDouble(GetA2());
  WriteResult(stream);
}

uchar VekApproxClothoideImp::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  // A different status means a different layout from here on, so reading stops.
  if (!ValidateStatus(stream, out)) return 0;
  // Starts as the present value, so that when no A2 was recorded the comparison below holds.
  double a2 = GetA2(), unused;
  if (GetStatusCode() == S_OK) {
    VekGeoQBRScaleManager::ReadDouble(VekGeoQBRScaleManager::GetScaleManager(this), stream, 2, a2);
    // Version 2 has further numbers after A2, two for a clothoid between circles and one
    // otherwise. They are read and dropped to bring the stream to the result; version 3 has none.
    for (int i = data_->IsBetweenCircles() ? 2 : 1; version < kLacksFormerValues && i > 0; --i)
      stream.ReadDouble(unused);
  }
  // The tolerance is relative: for a recorded A2 of 10000 the difference may be 0.00001. The
  // negated form also rejects NaN.
  if (!(std::fabs(a2 - GetA2()) <= 1e-9 * a2)) {
    out << " The parameter A2 (" << a2 << ") recorded is too different from the A2 computed. \n";
    return 0;
  }
  return ValidateResult(stream, out);
}

// Returns true when there is more to write.
static bool TellStatus(VekOzmOutput& out, int status) {
  out << " The approximation was performed with the RunStatus: " << VekGeoOpDebug::StringFromCivilCurveStatus(status)
      << "\n";
  if (status == Def::BadInput) out << " No approximation performed because the inputs parameters are incorrects\n";
  if (status == Def::InputConsistence)
    out << " No approximation performed because the input parameters are not consistent \n";
  // These are the two states in which WriteOutput writes A2, which the stream form of DumpOutput
  // relies on.
  return status == Def::OK || status == Def::ReducedToAPoint;
}

void VekApproxClothoideImp::DumpOutput(VekOzmOutput& out) {
  if (!TellStatus(out, GetStatus())) return;
  out << "----- Main Params -----\n A2: " << GetA2() << "\n Domain: " << data_->GetMinDomain() << " --> "
      << data_->GetMaxDomain() << "\n";
  // A reduced clothoid has no further parameters worth telling.
  if (GetStatus() != Def::OK) return;
  out << "----- Others Params -----\n";
  const auto tell = [&](const char* name, Def::ParamType type) {
    double value;
    // The value is not initialised, so it may be printed only when the data says that it has been
    // set.
    if (data_->GetParam(type, value)) out << name << value << "\n";
  };
  tell("L: ", Def::LENGTH);
  tell(" R: ", Def::RADIUS);
  tell(" T: ", Def::ANGLE);
  tell(" DR: ", Def::SHIFTING);
}

void VekApproxClothoideImp::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const int status = stream.Read<int>();
  if (!TellStatus(out, status)) return;
  // Reads as far as A2 and leaves the recorded curve in the stream.
  const double a2 = VekGeoQBRScaleManager::ReadDouble(VekGeoQBRScaleManager::GetScaleManager(this), stream, 2);
  out << " A2: " << a2 << "\n";
}

VekOzmOperator::VekCheckDiagnostic VekApproxClothoideImp::CheckInput(VekOzmOutput& out) {
  // The data needs no test, since the operator is never built without it.
  if (GetPlane()) return VekCheckOK;
  out << " The surface is NULL \n";
  return VekCheckError;
}

void VekApproxClothoideImp::Dump(VekOzmOutput& out) {
  VekGeoOpDebug::Dump_OzmReplay_OperatorInfo(this, out, GetSoftwareConfiguration());
  VekCivilCurveDataImp::Dump(data_.get(), out);
  data_->Visualize(GetFactory(), GetPlane());
}

// The curve must follow the clothoid, which it does by its length, and have its curvature at the end.
VekOzmOperator::VekCheckDiagnostic VekApproxClothoideImp::CheckOutput(VekOzmOutput& out) {
  if (GetStatus() == Def::ReducedToAPoint) return VekCheckOK;
  VekBasis2DCurveEvaluator* made = nullptr;
  // The evaluator is made only when there is a result, so the null test below covers a missing
  // result too, and the result can be dereferenced after it.
  if (GetMade()) data_->CreateEvaluator(made);
  const std::unique_ptr<VekBasis2DCurveEvaluator> curve(made);
  if (!curve) {
    out << " Issue with the input parameters \n";
    return VekCheckError;
  }
  constexpr int kSamples = 50;
  const auto& result = static_cast<const VekPCurve&>(*GetMade());
  const VekTolerance& tolerance = GetModelTolerance();
  const double start = data_->GetMinDomain(), end = data_->GetMaxDomain();
  // Takes 51 samples with both ends: a domain from 0 to 100 is tested at each multiple of 2.
  for (int i = 0; i <= kSamples; ++i) {
    const double s = start + (end - start) * i / kSamples;
    VekMathPoint2D wanted;
    curve->EvalPoint(s, wanted);
    // The same s is used on both curves, so a result of the right shape but with another
    // parametrisation fails as well.
    const VekSurParam found = result.GetSurParam(result.CreateParam(s));
    // The plane's parameters are compared directly with the evaluator's coordinates, and twice the
    // resolution is allowed.
    if (wanted.DistanceTo({found.GetParamU(), found.GetParamV()}) <= 2 * tolerance.Resolution()) continue;
    out << "The curve leaves the clothoid at " << s << "\n";
    return VekCheckError;
  }
  return VekCheckOK;
}

// --- Factories

namespace {

// Takes ownership of the data. The factories below differ in the data they build; conditions that
// cannot be met show up in the status of the run, not as a null operator.
VekApproxClothoide* Make(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* plane,
                         VekCivilHorizCurveDataImp* data) {
  return new VekApproxClothoideImp(factory, configuration, const_cast<VekSurface*>(VekGivenOrNull(plane)),
                                   std::unique_ptr<VekCivilHorizCurveDataImp>(data));
}
constexpr VekCivilCurveType kType = VekCivilCurve_Clothoide;

}  // namespace

VekApproxClothoide* VekCreateApproxClothoide(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             const VekMathPoint2D& start, const VekMathVector2D& tangent,
                                             const VekMathPoint2D& end, const VekSurface* plane) {
  // Given by the start with its tangent and by the end point.
  return Make(factory, configuration, plane,
              new VekCivilHorizCurveDataPtPtDir(configuration, VekToleranceOf(factory), kType, start, tangent, end));
}

VekApproxClothoide* VekCreateApproxClothoide(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             const VekMathPoint2D& onLine, const VekMathVector2D& direction,
                                             const VekMathPoint2D& centre, double radius, const VekSurface* plane) {
  // Leads from a line, given by a point and a direction, to a circle.
  return Make(factory, configuration, plane,
              new VekCivilHorizCurveDataLineCircle(configuration, VekToleranceOf(factory), kType, onLine, direction,
                                                   centre, radius));
}

VekApproxClothoide* VekCreateApproxClothoide(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             const VekMathPoint2D& start, const VekMathVector2D& tangent,
                                             const VekMathVector2D& side, const VekSurface* plane, const double* a2,
                                             const double* length, const double* radius, const double* angle,
                                             const double* shifting) {
  // Starts on a line, with its size given by parameters passed as pointers. Too few of them are
  // noticed when the data is solved, and the run then ends in BadInput.
  return Make(factory, configuration, plane,
              new VekCivilHorizCurveDataLineParams(configuration, VekToleranceOf(factory), kType,
                                                   {VekToleranceOf(factory), a2, length, radius, angle, shifting},
                                                   start, tangent, side));
}

VekApproxClothoide* VekCreateApproxClothoide(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             const VekMathPoint2D& centre1, double radius1,
                                             VekCivilInput_ClockOrientation orientation, const VekMathPoint2D& centre2,
                                             double radius2, const VekSurface* plane) {
  // Joins two circles. The orientation is stored with the first circle, so exchanging the circles
  // is not neutral.
  return Make(factory, configuration, plane,
              new VekCivilHorizCurveDataCircleCircle(configuration, VekToleranceOf(factory), kType,
                                                     {centre1, radius1, orientation}, centre2, radius2));
}

VekApproxClothoide* VekCreateApproxClothoide(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             const VekMathPoint2D& centre, double radius1,
                                             VekCivilInput_ClockOrientation orientation, const VekMathPoint2D& start,
                                             double radius2, VekCivilCurve_CircleCircleTransition transition,
                                             double length, const VekSurface* plane) {
  // Here the length is given and the second circle has a radius but no centre; a start point takes
  // the centre's place.
  return Make(factory, configuration, plane,
              new VekCivilHorizCurveDataCircleCircleFixedLength(configuration, VekToleranceOf(factory), kType,
                                                                {centre, radius1, orientation}, start, radius2,
                                                                transition, length));
}
