/*
 * Turns a crease drawn in a plane into the profile that folds along it when extruded. RunOperator
 * clears the former result and calls Compute, which takes the frame from ComputeFrame, expresses
 * the crease as f(s), integrates the profile's X' and derives Y from f and X. An approximation
 * then makes a curve of X and Y on a new plane. A place where the crease is too steep is kept for
 * GetInvalidHDerivative and the record. The record methods read items in the order in which they
 * are written.
 */
#include "VekUnfoldCreaseCurveToExtrudeProfileImpl.h"

#include <algorithm>
#include <cmath>

#include "Vek2DCurveToFunction.h"
#include "VekFactoryTools.h"
#include "VekFormulaBreaks.h"
#include "VekGetEnv.h"
#include "VekLocked.h"
#include "VekMathFunctionXPrimitive.h"
#include "VekPackedInput.h"
#include "VekPlane.h"
#include "VekSpreadOverArcs.h"
#include "VekSurParam.h"
#include "VekTemporary.h"
#include "pelmora/approximation/VekFrFApproxCurve.h"
#include "pelmora/factories/ApproximationFactories.h"
#include "pelmora/factories/CivilFactories.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasInvalidPlace = 2, kNewest = 2 };

}  // namespace

VEK_CLASS_RECORD(VekUnfoldCreaseCurveToExtrudeProfile, VekGeoOperator)

using Def = VekCivilCurveDef;

namespace {

// The crease, as y = f(s) along the extrusion, folds between the extrusion and the other direction. With S and k the
// sine of the angle between them and 1 less its cosine, the profile (X, Y) has k Y' = S f' - R X' and unit speed.
struct Fold {
  // S is 0 for equal and for opposite directions, k only for equal ones. At 90 degrees S = k = 1,
  // so with R = 0 a slope of 0.6 gives Y' = 0.6 and X' = 0.8.
  double S, k, R;

  // Putting Y' into X'^2 + Y'^2 = 1 gives a quadratic equation for X'; up to a positive factor
  // this is its discriminant. With S = k = 1, R = 0 and a slope of 0.6 it is 0.64.
  double GetRest(double slope) const { return k * k + R * R - S * S * slope * slope; }  // negative: too steep
  // The slope at which GetRest is 0. Callers must rule out S = 0 first. At 60 degrees with R = 0
  // it is 0.5 / 0.866, about 0.577.
  double GetSteepest() const { return std::sqrt(k * k + R * R) / S; }
};

// Gives X', the larger root of that quadratic equation, for the integration that yields X.
class SpeedAlongX : public VekMathBasisFunctionX {
 public:
  // `tooSteep` becomes the first abscissa that is met where the crease can not be folded; not a number before.
  SpeedAlongX(const VekTolerance& tolerance, const Vek2DCurveToFunction& crease, const Fold& fold, double& tooSteep)
      : VekMathBasisFunctionX(tolerance, 0, 1), crease_(crease), fold_(fold), tooSteep_(tooSteep) {}
  const char* IsA() const override { return "VekExtrudeProfileIntegrand"; }
  bool IsOption(int options) const override { return (options & VekEvalUpToFirst) == options; }
  using VekMathFunctionX::Eval;
  using VekMathFunctionX::EvalFirstDeriv;
  double Eval(const double& s) const override {
    const auto& [S, k, R] = fold_;
    const double slope = crease_.EvalFirstDeriv(s), rest = fold_.GetRest(slope);
    // A rest just below 0 may come from rounding and counts as 0: with k = 1 and R = 0, -8e-10
    // passes while -2e-9 is recorded.
    constexpr double kRounding = 1e-9;
    // Only the first failure is kept. Evaluation goes on with the root taken as 0, so the caller
    // must look at the recorded place afterwards.
    if (std::isnan(tooSteep_) && rest < -kRounding * (k * k + R * R)) tooSteep_ = s;
    return (R * S * slope + k * std::sqrt(std::fmax(0, rest))) / (k * k + R * R);
  }
  double EvalFirstDeriv(const double& s) const override {
    const auto& [S, k, R] = fold_;
    // The floor keeps the division finite where the crease reaches its steepest slope and the root
    // is 0.
    const double slope = crease_.EvalFirstDeriv(s), root = std::sqrt(std::fmax(1e-30, fold_.GetRest(slope)));
    return crease_.EvalSecondDeriv(s) * (R * S - k * S * S * slope / root) / (k * k + R * R);
  }
  // A copy refers to the same crease and the same failure place, so both must outlive every copy.
  SpeedAlongX* Duplicate() const override { return new SpeedAlongX(*this); }

 private:
  const Vek2DCurveToFunction& crease_;
  Fold fold_;
  double& tooSteep_;
};

// Integrates k Y' = S f' - R X' in closed form as Y = (S f - R X) / k. The same combination serves
// the value and both derivatives. The crease and X are held by reference and must outlive it.
class ProfileY : public VekMathBasisFunctionX {
 public:
  ProfileY(const VekTolerance& tolerance, const Vek2DCurveToFunction& crease, const VekMathFunctionX& X,
           const Fold& fold)
      : VekMathBasisFunctionX(tolerance, 1, 1), crease_(crease), X_(X), fold_(fold) {}
  const char* IsA() const override { return "VekExtrudeProfileY"; }
  bool IsOption(int options) const override { return (options & VekEvalUpToSecond) == options; }
  using VekMathFunctionX::Eval;
  using VekMathFunctionX::EvalFirstDeriv;
  using VekMathFunctionX::EvalSecondDeriv;
  // With R = 0 the integral X has no weight, so it is not evaluated.
  double Eval(const double& s) const override { return Combine(crease_.Eval(s), fold_.R == 0 ? 0 : X_.Eval(s)); }
  double EvalFirstDeriv(const double& s) const override {
    return Combine(crease_.EvalFirstDeriv(s), X_.EvalFirstDeriv(s));
  }
  double EvalSecondDeriv(const double& s) const override {
    return Combine(crease_.EvalSecondDeriv(s), X_.EvalSecondDeriv(s));
  }
  ProfileY* Duplicate() const override { return new ProfileY(*this); }

 private:
  // Compute refuses a k near 0 before it builds this function, so the division holds.
  double Combine(double f, double x) const { return (fold_.S * f - fold_.R * x) / fold_.k; }
  const Vek2DCurveToFunction& crease_;
  const VekMathFunctionX& X_;
  Fold fold_;
};

}  // namespace

VekUnfoldCreaseCurveToExtrudeProfile* VekCreateVekUnfoldCreaseCurveToExtrudeProfile(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathDirection& extrusion,
    const VekMathDirection& other, const VekCrvParam& creasePoint, const VekPCurve* crease,
    const VekCrvLimits* limits) {
  auto op = std::make_unique<VekUnfoldCreaseCurveToExtrudeProfileImpl>(factory, configuration, extrusion, other,
                                                                       creasePoint, VekGivenOrNull(crease));
  // Without this call the limits that the constructor took from the crease remain.
  if (limits) op->SetLimits(*limits);
  return op.release();
}

VekUnfoldCreaseCurveToExtrudeProfileImpl::VekUnfoldCreaseCurveToExtrudeProfileImpl(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathDirection& extrusion,
    const VekMathDirection& other, const VekCrvParam& creasePoint, const VekPCurve* crease)
    : VekCivilCurveMaker(factory, configuration, nullptr),
      crease_(crease),
      creasePoint_(creasePoint),
      extrusion_(extrusion),
      other_(other) {
  if (crease_) limits_ = crease_->GetLimits();
}

int VekUnfoldCreaseCurveToExtrudeProfileImpl::RunOperator() {
  const VekLocked<const VekCurve> locked(crease_);
  // Clears what a former run left, so that a failure does not show an older curve or place.
  SetResult(nullptr);
  isInvalid_ = false;
  SetStatus(Compute());
  return GetStatus();
}

// Builds the profile's frame and checks that the crease's plane contains both the extrusion and u.
// For the extrusion (0, 0, 1) and the other direction (0, -1, 0) it gives v = (0, 1, 0), u = (1,
// 0, 0) and 90 degrees, so the crease must lie in a plane of x and z.
Def::VekCivilRunStatus VekUnfoldCreaseCurveToExtrudeProfileImpl::ComputeFrame(Frame& frame) const {
  if (VekIsMissing(GetFactory(), crease_) || !crease_->GetSurface()->IsATypeOf(VekPlane::kType)) return Def::BadInput;
  const double sine = GetModelTolerance().AngleEpsilon();
  VekMathPlane plane;
  static_cast<const VekPlane*>(crease_->GetSurface())->GetPlane(plane);
  const VekMathVector normal = plane.GetNormal();
  // The negated test also refuses a value that is not a number.
  if (!(std::fabs(normal * extrusion_) < sine)) return Def::BadInput;
  const double cosine = extrusion_ * other_;
  // Reverses the part of the other direction that is across the extrusion. Parallel directions
  // have no such part, so the plane's normal steps in; this serves opposite directions, as Compute
  // refuses equal ones.
  frame.v = (extrusion_ ^ other_).Norm() > sine ? extrusion_ * cosine - other_ : normal;
  frame.v.Normalize();
  frame.u = frame.v ^ extrusion_;
  frame.u.Normalize();
  frame.angle = std::atan2((extrusion_ ^ other_).Norm(), cosine);
  frame.origin = crease_->EvalPoint(creasePoint_);
  return std::fabs(normal * frame.u) < sine ? Def::OK : Def::BadInput;
}

Def::VekCivilRunStatus VekUnfoldCreaseCurveToExtrudeProfileImpl::Compute() {
  Frame frame;
  if (const Status status = ComputeFrame(frame); status != Def::OK) return status;
  const VekTolerance& tolerance = GetModelTolerance();
  const double half = std::sin(frame.angle / 2);
  // 2 sin^2(angle / 2) is 1 - cos(angle) without cancellation: at 1e-8 radians it gives 5e-17,
  // where the plain difference rounds to 0.
  const Fold fold{std::sin(frame.angle), 2 * half * half, R_};
  if (!(fold.k > tolerance.SquareAngleEpsilon())) return Def::BadInput;  // nothing to fold

  VekMathPlane plane;
  static_cast<const VekPlane*>(crease_->GetSurface())->GetPlane(plane);
  const auto project = [&](const VekMathVector& v) {
    return VekMathDirection2D(v * plane.GetFirstDirection(), v * plane.GetSecondDirection());
  };
  const VekMathFunctionX *u = nullptr, *v = nullptr;
  crease_->GetEquationUV(u, v);
  if (!u || !v) return Def::ComputationIssue;
  const VekSurParam origin = crease_->GetSurParam(creasePoint_);
  constexpr int kSamples = 200;
  const double from = limits_.GetLowParam(), to = limits_.GetHighParam();
  // The crease point becomes the origin, frame.u the axis of s and the extrusion that of f. A
  // crease that runs back along u would have several values at one s.
  const Vek2DCurveToFunction crease(tolerance, {origin.GetParamU(), origin.GetParamV()}, project(frame.u),
                                    project(extrusion_), *u, *v, from, to,
                                    VekSpreadOverArcs(crease_, from, to, kSamples));
  if (!crease.IsFunction()) return Def::BadInput;
  double low, high;
  crease.GetAbscissaRange(low, high);

  const auto refuse = [&](double s) {
    isInvalid_ = true;
    invalidAbscissa_ = s, invalidParam_ = crease.ParameterAt(s);
    return Def::InputConsistence;
  };
  // Where the crease becomes steeper than a fold can be.
  const double steepest = fold.S > tolerance.AngleEpsilon() ? fold.GetSteepest() : HUGE_VAL;
  // Takes 201 places with both ends: from -50 to 150 they lie 1 apart. A slope that is not a
  // number is refused too.
  for (int i = 0; i <= kSamples; ++i) {
    const double s = low + (high - low) * i / kSamples;
    if (!(std::fabs(crease.EvalFirstDeriv(s)) <= steepest)) return refuse(s);
  }

  // Declared before the functions that refer to it, with the approximation last, so that each
  // object outlives those that point to it.
  double tooSteep = NAN;  // between these places
  const SpeedAlongX speed(tolerance, crease, fold, tooSteep);
  std::vector<double> breaks;
  VekAddFormulaBreaks(crease_, from, to, breaks);
  // The breaks come as parameters of the crease, while the integral runs over the abscissa.
  for (double& place : breaks) place = crease.GetX(place);
  const VekMathFunctionXPrimitive X(tolerance, speed, 0, {low, high}, breaks);
  const ProfileY Y(tolerance, crease, X, fold);
  VekTemporary<VekPlane> support(GetFactory()->CreatePlane(VekMathPlane(frame.origin, frame.u, frame.v)));
  // Asks for a tenth of the resolution, though the test below accepts a deviation up to all of it.
  const std::unique_ptr<VekFrFApproxCurve> op(VekCreateFrFApproxCurve(GetFactory(), GetSoftwareConfiguration(), &X, &Y,
                                                                      VekMathInterval(low, high), support.get(),
                                                                      0.1 * tolerance.Resolution(), VekSkillUnrun));
  // When set, the profile is cut beside its start, or at the crease point.
  static const bool hasCut = VekGetEnv("UnfoldCreaseCurve_ActivateMandatoryCut") != nullptr;
  if (hasCut) {
    const double beside = tolerance.Resolution() + tolerance.Epsg();
    VekRawColldouble cuts;
    // A range on one side of the crease point is cut just inside its end nearer to that point. If
    // beside is 0.001, 0 to 100 is cut at 0.001, -100 to 0 at -0.001 and -50 to 50 at 0.
    cuts.Append(low >= -beside ? low + beside : high <= beside ? high - beside : 0);
    op->SetFirstRankPreferenceCuts(cuts);
  }
  op->SetSideContinuity(1);
  op->SetMinDegree(5);
  // A crease may have thousands of waves, of which the functions tell nothing.
  constexpr int kUsual = 1 << 14, kOfArc = 16;
  // Up to 1024 breaks the usual 16384 segments hold; 5000 breaks raise the limit to 80000.
  op->SetMaximumNumberOfSegments(std::max(kUsual, kOfArc * static_cast<int>(breaks.size())));
  if (op->Run() == 0) SetResult(op->GetCurve());
  if (!(op->GetDeviation() <= tolerance.Resolution())) SetResult(nullptr);
  // Evaluations during the approximation may still find a steep place, so this is tested after the
  // run. The result must go before the next line, or the plane would be released for a refused
  // profile.
  if (!std::isnan(tooSteep)) SetResult(nullptr);
  if (GetMade()) support.release();  // the profile is built on it
  if (!std::isnan(tooSteep)) return refuse(tooSteep);
  return GetMade() ? Def::OK : Def::ComputationIssue;
}

// Returns 1 when the last run stored a place that is too steep and 0 otherwise, leaving `place` as
// it was. The place is a parameter of the crease, hence E_FAIL when one is asked for without a
// crease.
long VekUnfoldCreaseCurveToExtrudeProfileImpl::GetInvalidHDerivative(VekCrvParam* place) const {
  if (place && !crease_) return E_FAIL;
  if (place && isInvalid_) *place = crease_->CreateParam(invalidParam_);
  return isInvalid_;
}

long VekUnfoldCreaseCurveToExtrudeProfileImpl::GetResult(VekCurve*& result) {
  result = TakeCurve();
  return result ? S_OK : 1;
}

long VekUnfoldCreaseCurveToExtrudeProfileImpl::GetPCurveResult(VekPCurve*& result) {
  result = dynamic_cast<VekPCurve*>(TakeCurve());
  return result ? S_OK : 1;
}

long VekUnfoldCreaseCurveToExtrudeProfileImpl::TakeResult() {
  VekCurve* result;
  return GetResult(result);
}

// --- Record, replay and dumps

VekExtOzmReplay* VekUnfoldCreaseCurveToExtrudeProfileImpl::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  return crease_ ? VekMakeRecordable(levelOfRuntime, versionOfStream, kNewest) : nullptr;
}

// The loader below reads the same items in the same order, so both must change together.
void VekUnfoldCreaseCurveToExtrudeProfileImpl::WriteInput(VekOzmStream& stream) {
  VekExtOzmReplay::StreamConfig(GetSoftwareConfiguration(), stream);
  VekGeometryPack pack(GetSoftwareConfiguration(), GetFactory());
  pack.AddCurve(crease_, limits_);
  pack.Stream(stream);
  stream.WriteCrvParam(creasePoint_, crease_);
  stream.WriteDouble(R_);
  stream.WriteVector(extrusion_);
  stream.WriteVector(other_);
}

// Rebuilds the operator from what WriteInput wrote. The crease has to be unpacked first, as the
// crease point is read with its help.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekUnfoldCreaseCurveToExtrudeProfileImpl(VekOzmStream& stream, short,
                                                                                          short) {
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  VekPackedInput input(stream, configuration);
  VekCrvLimits limits;
  VekPCurve* const crease =
      input.pack.GetNumberOfCurves() == 1 ? dynamic_cast<VekPCurve*>(input.pack.GetCurve(limits)) : nullptr;
  if (!crease)
    VekRaiseInput(VekGeoOpeInputError::IncompatibleArgument, "VekUnfoldCreaseCurveToExtrudeProfileImpl", "Curve");
  const VekCrvParam creasePoint = VekGeoQBRScaleManager::ReadCrvParam(input.scale.get(), stream, crease);
  VekMathVector extrusion, other;
  const double R = stream.Read<double>();
  stream.ReadVector(extrusion);
  stream.ReadVector(other);
  auto op = std::make_unique<VekUnfoldCreaseCurveToExtrudeProfileImpl>(
      input.factory, configuration, VekMathDirection(extrusion), VekMathDirection(other), creasePoint, crease);
  op->SetLimits(limits);
  op->SetR(R);
  return input.HandOver(std::move(op));
}
static const VekReplayLoader loader("VekUnfoldCreaseCurveToExtrudeProfileImpl",
                                    &VekLoadVekUnfoldCreaseCurveToExtrudeProfileImpl);

void VekUnfoldCreaseCurveToExtrudeProfileImpl::WriteOutput(VekOzmStream& stream) {
  VekCivilCurveMaker::WriteOutput(stream);
  stream.WriteBoolean(isInvalid_);
  // The place follows only a set flag, so readers must test the flag before they read on.
  if (!isInvalid_) return;
  stream.WriteDouble(invalidAbscissa_);
  stream.WriteDouble(invalidParam_);
}

// Returns 0 when the run differs from the record. A different flag fails, while a different place
// only leaves a message.
uchar VekUnfoldCreaseCurveToExtrudeProfileImpl::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  if (!VekCivilCurveMaker::ValidateOutput(stream, out, version)) return 0;
  if (version < kHasInvalidPlace) return 1;
  const bool isInvalid = stream.Read<bool>();
  if ((isInvalid != 0) != isInvalid_) {
    out << "Different evaluation status\n";
    return 0;
  }
  if (!isInvalid) return 1;
  double abscissa = 0, place = 0;
  for (double* value : {&abscissa, &place})
    VekGeoQBRScaleManager::ReadDouble(VekGeoQBRScaleManager::GetScaleManager(this), stream, 1, *value);
  // The place that is found first may differ.
  const double allowed = GetModelTolerance().Resolution();
  if (!(std::fabs(abscissa - invalidAbscissa_) <= allowed) || !(std::fabs(place - invalidParam_) <= allowed))
    out << " Difference on the param where the bad evaluation occurs\n";
  return 1;
}

static void TellStatus(VekOzmOutput& out, int status) {
  out << " The computation was performed with the RunStatus: " << status << "\n"
      << (status == Def::BadInput           ? " No computation performed because the inputs parameters are incorrects\n"
          : status == Def::ComputationIssue ? " There was a computation issue\n"
          : status == Def::InputConsistence
              ? " No computation performed because the input parameters are not consistent \n"
              : " Computation OK\n");
}

static void TellInvalidPlace(VekOzmOutput& out, double abscissa, double param) {
  out << "Invalide H Derivative at pCurve param: " << param << " and at profile param: " << abscissa << "\n";
}

void VekUnfoldCreaseCurveToExtrudeProfileImpl::DumpOutput(VekOzmOutput& out) {
  TellStatus(out, GetStatus());
  if (isInvalid_) TellInvalidPlace(out, invalidAbscissa_, invalidParam_);
}

void VekUnfoldCreaseCurveToExtrudeProfileImpl::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  uchar isInvalid = 0;
  const int status = stream.Read<int>();
  TellStatus(out, status);
  const bool hasResult = stream.Read<bool>();
  // The geometry is unpacked only to bring the stream to the flag that follows it.
  if (hasResult)
    VekGeometryPack(GetSoftwareConfiguration(), nullptr).UnStream(stream, VekGeometryPack::XScaleReference);
  // For older records the flag stays 0 and the dump ends with the status.
  if (version >= kHasInvalidPlace) stream.ReadBoolean(isInvalid);
  if (!isInvalid) return;
  double abscissa = 0, place = 0;
  for (double* value : {&abscissa, &place})
    VekGeoQBRScaleManager::ReadDouble(VekGeoQBRScaleManager::GetScaleManager(this), stream, 1, *value);
  TellInvalidPlace(out, abscissa, place);
}

void VekUnfoldCreaseCurveToExtrudeProfileImpl::Dump(VekOzmOutput& out) {
  if (!crease_ || !GetFactory()) return;
  out << "Crease Curve TAG=" << crease_->GetPersistentTag() << "\nR = " << R_ << "\n";
  VekGeoOpDebug::DrawPointOnCurve(crease_, creasePoint_);
}

VekOzmOperator::VekCheckDiagnostic VekUnfoldCreaseCurveToExtrudeProfileImpl::CheckInput(VekOzmOutput& out) {
  Frame frame;
  // The same check as at the start of Compute, so both judge the frame alike.
  if (ComputeFrame(frame) == Def::OK) return VekCheckOK;
  out << (crease_ ? "Issue with the provided inputs\n" : " The unfold crease curve is not provided \n");
  return VekCheckError;
}

VekOzmOperator::VekCheckDiagnostic VekUnfoldCreaseCurveToExtrudeProfileImpl::CheckOutput(VekOzmOutput&) {
  return GetMade() ? VekCheckOK : VekCheckError;
}
