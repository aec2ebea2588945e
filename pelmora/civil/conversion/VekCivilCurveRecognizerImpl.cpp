/*
 * Finds the civil transition element, if there is one, that a parametric curve follows. A run
 * reads the curve's ends, builds candidate elements from them, keeps the one that ends nearest and
 * accepts it only if it also stays close in between. The getters, dumps and recorded output then
 * read what the last run left. The other functions write the input and output to a stream and read
 * them back, so writers and readers must keep the same order of items.
 */
#include "VekCivilCurveRecognizerImpl.h"

#include <cmath>

#include "VekCubicParabolaCurveFunction.h"
#include "VekFactoryTools.h"
#include "VekKnotVector.h"
#include "VekMathConstants.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekPackedInput.h"
#include "VekSurParam.h"
#include "VekToleranceOf.h"
#include "pelmora/factories/CivilFactories.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasAccuracy = 3, kNewest = 3 };

}  // namespace

VEK_CLASS_RECORD(VekCivilCurveRecognizer, VekGeoOperator)

using Def = VekCivilCurveDef;

VekCivilCurveRecognizer* VekCreateCivilCurveRecognizer(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                       const VekPCurve* curve) {
  return new VekCivilCurveRecognizerImpl(factory, configuration, VekGivenOrNull(curve));
}

VekCivilCurveRecognizerImpl::VekCivilCurveRecognizerImpl(VekGeoFactory* factory,
                                                         VekSoftwareConfiguration* configuration,
                                                         const VekPCurve* curve)
    : VekNamedOperator(configuration, factory), tolerance_(VekToleranceOf(factory)), curve_(curve) {}

int VekCivilCurveRecognizerImpl::RunOperator() {
  result_.reset();
  type_ = VekCivilCurve_Unknown;
  status_ = Recognize();
  // Recognize can fail after TryElement has stored a candidate, so a failed run must drop it here.
  if (status_ != Def::OK) result_.reset(), type_ = VekCivilCurve_Unknown;
  // A curve that agrees with the element only at its ends is not recognized. The element is kept for inspection.
  if (result_ && accuracy_ > 0) {
    // Only the part within the limits is held to the accuracy, at 51 points, while Recognize
    // compares over the whole knot range. A miss leaves the status OK, so the run succeeds without
    // a type.
    const VekCrvLimits limits = curve_->GetLimits();
    if (!(GetDeviation({limits.GetLowParam(), limits.GetHighParam()}, 50) <= accuracy_)) type_ = VekCivilCurve_Unknown;
  }
  return 0;
}

// The derivatives are by the curve's own parameter and need not have unit length, so callers
// divide by the norm of d1 where they want distances.
VekCivilCurveRecognizerImpl::Place VekCivilCurveRecognizerImpl::Eval(double t) const {
  Place place;
  VekSurParam uv;
  curve_->EvalUV(curve_->CreateParam(t), VekCrvEvalCommand::EvalUpToSecondDerivative, &uv, &place.d1, &place.d2);
  place.point.SetCoord(uv.GetParamU(), uv.GetParamV());
  return place;
}

// The whole curve, of which its limits may show a part.
VekMathInterval VekCivilCurveRecognizerImpl::GetRange() const {
  // A missing knot vector is not checked for here: Recognize must first have read a degree of 3 or
  // 5 from it.
  const VekKnotVector& knots = *curve_->GetKnotVector();
  return {knots.GetKnots()[0], knots.GetKnots()[knots.GetNumberOfKnots() - 1]};
}

// Compares points at equal parameters, not nearest points, so the right shape with another
// parametrization counts as far off. Needs result_, and takes samples + 1 points because both ends
// are included.
double VekCivilCurveRecognizerImpl::GetDeviation(const VekMathInterval& range, int samples) const {
  double largest = 0;
  for (int i = 0; i <= samples; ++i) {
    const double t = range.GetMin() + range.Length() * i / samples;
    VekMathPoint2D point;
    result_->GetEvaluatorImp()->EvalPoint(t, point);
    largest = std::max(largest, point.DistanceTo(Eval(t).point));
  }
  return largest;
}

// Makes the element that starts as the curve does, and keeps it when it ends closer to the curve's end than the last
// one.
bool VekCivilCurveRecognizerImpl::TryElement(VekCivilCurveType type, const Place& start, const VekMathVector2D& side,
                                             double length, double radius) {
  VekCivilCurveEvaluator* made = nullptr;
  VekCreateCivilCurveEvaluator(tolerance_, configuration_.Get(), start.point, start.d1, side, length, radius, type,
                               made);
  std::unique_ptr<VekCivilCurveEvaluatorImp> element(VekCivilCurveEvaluatorImp::GetImpl(made));
  // False means that the element could not be made; a candidate that merely loses to the one held
  // still gives true.
  if (!element) return false;
  const double t = GetRange().GetMax();
  const auto getMiss = [&](const VekCivilCurveEvaluatorImp& tried) {
    VekMathPoint2D end;
    tried.GetEvaluatorImp()->EvalPoint(t, end);
    return end.DistanceTo(Eval(t).point);
  };
  // On a tie the earlier candidate stays, so the order in which the kinds are tried matters.
  if (result_ && getMiss(*result_) <= getMiss(*element)) return true;
  result_ = std::move(element);
  type_ = type;
  return true;
}

// Cubics are compared with a parabola that has x as its parameter, quintics with five other kinds
// that have their length as parameter. A quintic that fits none of them, or a curve of another
// degree, gives OK without a type, while a cubic that does not fit is an error.
Def::VekCivilRunStatus VekCivilCurveRecognizerImpl::Recognize() {
  if (!VekIsGiven(curve_)) return Def::BadInput;
  const VekKnotVector* const knots = curve_->GetKnotVector();
  const int degree = knots ? knots->GetDegree() : 0;
  if (degree != 3 && degree != 5) return Def::OK;
  const double low = GetRange().GetMin(), high = GetRange().GetMax();
  const bool startsAtLine = std::fabs(low) <= tolerance_.Epsg();  // elements count from there
  if (degree == 3 && (!startsAtLine || knots->GetNumberOfArcs() != 1)) return Def::ComputationIssue;
  const Place start = Eval(low), end = Eval(high);
  const VekMathVector2D chord = end.point - start.point;
  // The cross product is the length of d1 times the signed distance of the end from the start
  // tangent. With d1 = (2, 0) and chord = (30, 1.5) it is 3, for a distance of 1.5 to the left.
  const double away = start.d1 ^ chord;
  // The negated comparison refuses a NaN as well.
  if (!(chord.Norm() > tolerance_.Resolution())) return Def::BadInput;
  if (!(std::fabs(away) > chord.Norm() * tolerance_.RelativeEpsilon())) return Def::BadInput;  // straight
  // Tested only now, so that a quintic with coinciding ends or no bend is reported as bad input
  // first.
  if (!startsAtLine) return Def::OK;
  const VekMathVector2D side = VekMathVector2D(-start.d1[1], start.d1[0]) * (away > 0 ? 1 : -1);

  if (degree == 3) {
    // The end lies x^3 / 6 R L away from the line.
    const double a2 = high * high * high * start.d1.Norm() / (6 * std::fabs(away));
    VekCubicParabolaCurveFunction parabola(configuration_.Get(), tolerance_);
    // a2 is the product of radius and length. For high = 30 and an end 1.5 away it is 27000 / 9 =
    // 3000; the length comes out slightly above 30, and the radius, a2 / length, just under 100.
    parabola.SetCoefficient(6 * a2);
    const double length = parabola.GetLength(0, high);
    if (!TryElement(VekCivilCurve_Parabola_3, start, side, length, a2 / length)) return Def::ComputationIssue;
  } else {
    // The square norm to the power 1.5 is the cube of the length of d1. For d1 = (1, 0) and d2 =
    // (0, 0.01) the radius is 100; a curvature that is negligible at tolerance_.Scale() gives an
    // infinite radius instead of a division by almost zero.
    const double curvature = std::fabs(end.d1 ^ end.d2) / std::pow(end.d1.SquareNorm(), 1.5);
    const double radius =
        curvature * tolerance_.Scale() > tolerance_.RelativeEpsilon() ? 1 / curvature : VekMathInfinite;
    // All five get the same start, length and end radius, so they differ only in how the curvature
    // grows between, which shows in where they end.
    for (const VekCivilCurveType type : {VekCivilCurve_Clothoide, VekCivilCurve_Bloss, VekCivilCurve_Cosinusoidal,
                                         VekCivilCurve_Sinusoidal, VekCivilCurve_Helmert})
      if (!TryElement(type, start, side, high, radius)) return Def::ComputationIssue;
  }
  // The nearest kind must lie much nearer than kinds do to each other: they end some hundredths of their way from the
  // line apart. Adds the rounding of coordinates far from the origin.
  const double farthest = std::max({std::fabs(start.point[0]), std::fabs(start.point[1]), tolerance_.Scale()});
  // An end 1.5 from the tangent makes the first term of allowed 0.0015.
  const double width = std::fabs(away) / start.d1.Norm();
  const double allowed = 1e-3 * width + 10 * tolerance_.NoiseEpsilon() * farthest;
  VekMathPoint2D found;
  result_->GetEvaluatorImp()->EvalPoint(high, found);
  // Between its ends a curve follows its element within the resolution.
  constexpr int kBetween = 16;
  // The end is tested first, with the tighter bound; then 17 points over the whole range may stray
  // by two resolutions more.
  if (found.DistanceTo(end.point) <= allowed &&
      GetDeviation(GetRange(), kBetween) <= allowed + 2 * tolerance_.Resolution())
    return Def::OK;
  result_.reset();
  type_ = VekCivilCurve_Unknown;
  return degree == 3 ? Def::ComputationIssue : Def::OK;
}

long VekCivilCurveRecognizerImpl::GetRecognizedType(VekCivilCurveType& type) const {
  type = type_;
  return GetRunResult();
}

// Leaves evaluator as it was when nothing was recognized, even if the return is S_OK. The pointer
// comes from result_, which the next run resets, so fetch it again after each run.
long VekCivilCurveRecognizerImpl::GetEvaluator(Vek2DCurveEvaluator*& evaluator) const {
  if (result_ && type_ != VekCivilCurve_Unknown) evaluator = result_->GetEvaluatorImp();
  return GetRunResult();
}

// --- Record, replay and dumps

void VekCivilCurveRecognizerImpl::VisualiseResult() {
  if (curve_ && status_ == Def::OK)
    VekGeoOpDebug::CreateLabel("EXT", VekGeoOpDebug::StringFromCivilCurveType(type_),
                               static_cast<const VekCurve*>(curve_));
}

VekExtOzmReplay* VekCivilCurveRecognizerImpl::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  return curve_ ? VekMakeRecordable(levelOfRuntime, versionOfStream, kNewest) : nullptr;
}

void VekCivilCurveRecognizerImpl::Dump(VekOzmOutput& out) {
  out << "OzmLevel: " << GetOzmLevel(configuration_.Get(), "") << "\n";
}

void VekCivilCurveRecognizerImpl::WriteInput(VekOzmStream& stream) {
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  VekGeometryPack pack(configuration_.Get(), GetFactory());
  pack.AddCurve(curve_);
  pack.Stream(stream);
  stream.WriteDouble(accuracy_);
}

// Reads in the order of WriteInput: configuration, pack, accuracy. Records before version 3 have
// no accuracy, so it stays 0 and the check against it is off. The pack must hold exactly one
// curve, and that a VekPCurve.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekCivilCurveRecognizerImpl(VekOzmStream& stream, short,
                                                                             short version) {
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  VekPackedInput input(stream, configuration);
  VekPCurve* const curve =
      input.pack.GetNumberOfCurves() == 1 ? dynamic_cast<VekPCurve*>(input.pack.GetCurve()) : nullptr;
  if (!curve) VekRaiseInput(VekGeoOpeInputError::IncompatibleArgument, "VekCivilCurveRecognizer", "Curve");
  auto op = std::make_unique<VekCivilCurveRecognizerImpl>(input.factory, configuration, curve);
  double accuracy = 0;
  if (version >= kHasAccuracy) VekGeoQBRScaleManager::ReadDouble(input.scale.get(), stream, 1, accuracy);
  op->SetTolerance(accuracy);
  return input.HandOver(std::move(op));
}
static const VekReplayLoader loader("VekCivilCurveRecognizerImpl", &VekLoadVekCivilCurveRecognizerImpl);

// The type follows only an OK status, and the evaluator only a known type. ValidateOutput and the
// stream form of DumpOutput rely on this to know where to stop.
void VekCivilCurveRecognizerImpl::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(status_);
  if (status_ != Def::OK) return;
  stream.WriteLong(type_);
  if (type_ != VekCivilCurve_Unknown) VekCivilCurveEvaluatorImp::Stream(result_.get(), stream);
}

uchar VekCivilCurveRecognizerImpl::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  int type = VekCivilCurve_Unknown;
  const int status = stream.Read<int>();
  if (status == Def::OK) stream.ReadLong(type);
  if (status != status_ || type != type_) {
    out << (status != status_ ? "Different run status\n" : "Different civil curve type\n");
    return 0;
  }
  // Covers failed runs as well, whose type is unknown on both sides; no evaluator follows in the
  // stream.
  if (type == VekCivilCurve_Unknown) return 1;
  const std::unique_ptr<VekCivilCurveEvaluatorImp> reference(VekCivilCurveEvaluatorImp::UnStream(
      stream, configuration_.Get(), tolerance_, VekGeoQBRScaleManager::GetScaleManager(this), version));
  // The values come from a curve, whose numbers are rounded.
  const VekMathPoint2D ends[2] = {Eval(GetRange().GetMin()).point, Eval(GetRange().GetMax()).point};
  double start = 0, end = 0, recordedStart = 0, recordedEnd = 0;
  result_->GetEvaluatorImp()->GetCurDomain(start, end);
  reference->GetEvaluatorImp()->GetCurDomain(recordedStart, recordedEnd);
  VekMathPoint2D first, last;
  reference->GetEvaluatorImp()->EvalPoint(recordedStart, first);
  reference->GetEvaluatorImp()->EvalPoint(recordedEnd, last);
  // The recorded element is held against the ends of the input curve, not against result_.
  if (first.DistanceTo(ends[0]) <= tolerance_.Epsg() && last.DistanceTo(ends[1]) <= tolerance_.Epsg()) return 1;
  out << "The evaluators don't share the same properties\n";
  return 0;
}

// Also shows an element that missed the accuracy, since it tests result_ and not type_.
void VekCivilCurveRecognizerImpl::DumpOutput(VekOzmOutput& out) {
  out << "RunStatus: " << VekGeoOpDebug::StringFromCivilCurveStatus(status_) << "\n";
  if (result_) VekCivilCurveEvaluatorImp::Dump(result_.get(), out);
  VisualiseResult();
}

void VekCivilCurveRecognizerImpl::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const int status = stream.Read<int>();
  out << "RunStatus: " << status << "\n";
  if (status != Def::OK) return;
  const int type = stream.Read<int>();
  out << "CivilType: " << VekGeoOpDebug::StringFromCivilCurveType(type) << "\n";
}
