/*
 * Runs the solving of one horizontal transition as an operator that can be recorded, replayed and
 * compared with its record. RunOperator computes the values in data_, builds a curve and moves
 * both into result_; without a curve the data stays in data_. WriteInput and Load agree on one
 * stream layout, WriteOutput and ReadOutput on another. ValidateOutput compares a run with the
 * recorded result, while CheckOutput tests the result against its own inputs.
 */
#include "VekComputeCivilCurve.h"

#include "VekGeoOpTimer.h"
#include "VekMathPlane.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/framework/VekSwitchInteger.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasPosition = 2, kHasStatus = 3, kNewest = 3 };

}  // namespace

using Def = VekCivilCurveDef;
using Str = VekGeoOpDebug;

// The configuration and the tolerance are taken from the data before it is moved away. Members are
// initialised in the order of their declaration, so both must be declared ahead of data_. The data
// must not be null, and the status counts as failed until a run.
VekComputeCivilCurve::VekComputeCivilCurve(Kind kind, std::unique_ptr<VekCivilHorizCurveDataImp> data)
    : VekGeoOperator(nullptr),
      kind_(kind),
      configuration_(data->GetSoftwareConfiguration()),
      tolerance_(data->GetToleranceObject()),
      data_(std::move(data)),
      runStatus_(E_FAIL) {}

// The return value is 0 whatever happens; the outcome is in runStatus_ and computeStatus_. After a
// run that gave no curve, another call solves again.
int VekComputeCivilCurve::RunOperator() {
  if (result_) return 0;  // an element is solved once
  computeStatus_ = data_->ComputeMainParams();
  // A point is a valid outcome, so it counts as success just like a proper curve. Issue is a
  // failure, and the remaining statuses, such as Inconsistent, give 1.
  runStatus_ = computeStatus_ == Def::IsOK || computeStatus_ == Def::IsAPoint ? S_OK
               : computeStatus_ == Def::Issue                                 ? E_FAIL
                                                                              : 1;
  VekBasis2DCurveEvaluator* curve = nullptr;
  // The status of building the curve replaces that of solving, so S_OK afterwards means that both
  // steps succeeded.
  if (runStatus_ == S_OK) runStatus_ = data_->CreateEvaluator(curve);
  // Ownership of the data passes to the result together with the curve, and data_ is null from
  // here on.
  if (curve) result_ = std::make_unique<VekCivilCurveEvaluatorImp>(curve, data_.release());
  return 0;
}

// Without a successful run the caller gets a default point.
VekMathPoint2D VekComputeCivilCurve::GetPosition() const {
  VekMathPoint2D position;
  if (runStatus_ == S_OK) GetData().GetPosition(position);
  return position;
}

// --- Record and replay

const VekString* VekComputeCivilCurve::GetOperatorId() {
  // Indexed by the number of the kind, so the entries must stay in the order of Kind. Each string
  // must also match the id registered for that kind at the end of the loaders.
  static const VekString ids[] = {
      VekString("VekComputeCivilCurveCircleCircle"), VekString("VekComputeCivilCurveCircleCircleFL"),
      VekString("VekComputeCivilCurveCircleParams"), VekString("VekComputeCivilCurveLineCircle"),
      VekString("VekComputeCivilCurveLineParams")};
  return &ids[kind_];
}

// Load reads these items back in the same order: configuration, scale, data.
void VekComputeCivilCurve::WriteInput(VekOzmStream& stream) {
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  stream.WriteDouble(tolerance_.Scale());
  VekCivilCurveDataImp::Stream(&GetData(), stream);
}

VekOzmOperator* VekComputeCivilCurve::Load(Kind kind, VekOzmStream& stream) {
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  const double scale = stream.Read<double>();
  VekGeoQBRScaleManager* manager = nullptr;
  VekGeoQBRScaleManager::GetScaleManager(scale, "VekComputeCivilCurve", manager);
  // Owns the manager until the operator takes it over, so the early return below does not leak it.
  std::unique_ptr<VekGeoQBRScaleManager> owned(manager);
  // Uses the category of the manager when there is one, and otherwise derives it from the recorded
  // scale.
  const VekTolerance& tolerance = *GetIsolatedScaledVekTolerance(
      manager ? manager->GetCurrScaleCategory() : VekTolerance::ConvertScaleToScaleCategory(scale));
  std::unique_ptr<VekCivilCurveDataImp> data(VekCivilCurveDataImp::UnStream(stream, configuration, tolerance, manager));
  // The static_cast below is valid only because of this kind query; other data gives no operator.
  if (!data || !data->IsAKindOf("VekCivilHorizCurveDataImp")) return nullptr;
  data->Reset();
  auto op = std::make_unique<VekComputeCivilCurve>(
      kind, std::unique_ptr<VekCivilHorizCurveDataImp>(static_cast<VekCivilHorizCurveDataImp*>(data.release())));
  // Attached only now because it belongs to an operator; ReadOutput and ValidateOutput look it up
  // again through this.
  VekGeoQBRScaleManager::SetScaleManager(op.get(), owned.release());
  // Static, so the switch is read once and a later change has no effect within the process.
  static const bool isMeasured = VekSwitchInteger("CIVIL_ComputeMultiRun") == 1;
  if (isMeasured && kind == CircleCircle) op->MeasureRuns();
  return op.release();
}

// Each use defines a loading function with C linkage and a static object that registers it under
// the id during start-up. The first line below yields VekLoadVekComputeCivilCurveCircleCircle and
// loaderOfCircleCircle.
#define VEK_LOADER(id, kind)                                                                  \
  extern "C" PELMORA_EXPORT VekOzmOperator* VekLoad##id(VekOzmStream& stream, short, short) { \
    return VekComputeCivilCurve::Load(VekComputeCivilCurve::kind, stream);                    \
  }                                                                                           \
  static const VekReplayLoader loaderOf##kind(#id, &VekLoad##id, kNewest);
VEK_LOADER(VekComputeCivilCurveCircleCircle, CircleCircle)
VEK_LOADER(VekComputeCivilCurveCircleCircleFL, CircleCircleFixedLength)
VEK_LOADER(VekComputeCivilCurveCircleParams, CircleParams)
VEK_LOADER(VekComputeCivilCurveLineCircle, LineCircle)
VEK_LOADER(VekComputeCivilCurveLineParams, LineParams)
#undef VEK_LOADER

void VekComputeCivilCurve::MeasureRuns() const {
  static const int wanted = VekSwitchInteger("CIVIL_MultiRunRep");
  // A switch below 1 means the default number of runs.
  const int runs = wanted >= 1 ? wanted : 50000;
  VekGeoOpTimer timer("VekComputeCivilCurve::RunOperatorMultiRun");
  timer.StartTimer();
  for (int i = 0; i < runs; ++i) {
    // A run gives its data away, so each one works on a clone, and the time of cloning is part of
    // the measurement. It needs data_, so it has to happen before this operator has produced a
    // result.
    VekComputeCivilCurve op(kind_, std::unique_ptr<VekCivilHorizCurveDataImp>(data_->Clone()));
    op.RunOperator();
  }
  timer.StopTimer();
  const std::string rule = std::string(87, '-') + "\n";
  VekOzmOutput::GetOut() << "  Finished test of CSC performance (" << runs << " times) in " << timer.GetSeconds()
                         << " units\n"
                         << rule << "CSC_TIME: " << timer.GetSeconds() << "\n"
                         << rule << "\n";
}

// ReadOutput depends on this order. The position comes last and is written only for the kinds that
// have one.
void VekComputeCivilCurve::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(static_cast<int>(runStatus_));
  stream.WriteLong(computeStatus_);
  VekCivilCurveEvaluatorImp::Stream(result_.get(), stream);
  if (!HasPosition()) return;
  const VekMathPoint2D position = GetPosition();
  stream.WriteVector2D({position[0], position[1]});
}

// Version 3 added the compute status, version 2 the position.
VekComputeCivilCurve::Output VekComputeCivilCurve::ReadOutput(VekOzmStream& stream, int version) const {
  VekGeoQBRScaleManager* const manager = VekGeoQBRScaleManager::GetScaleManager(this);
  Output output{};
  stream.ReadLong(output.runStatus);
  if (version >= kHasStatus) stream.ReadLong(output.computeStatus);
  if (output.runStatus == S_OK && output.computeStatus == Def::IsOK)
    output.evaluator.reset(VekCivilCurveEvaluatorImp::UnStream(stream, configuration_.Get(), tolerance_, manager));
  // For an older record the position keeps its default, and ValidateOutput must not compare it.
  if (HasPosition() && version >= kHasPosition) VekGeoQBRScaleManager::ReadPoint2D(manager, stream, output.position);
  return output;
}

// Returns 1 when the run agrees with the record and 0 at the first difference, which is reported
// to the output.
uchar VekComputeCivilCurve::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  // With a scale manager and a closed configuration, the replay passes before the record is read.
  if (VekGeoQBRScaleManager::GetScaleManager(this) && VekGeoQBRScaleManager::IsClosedConfig(configuration_.Get(), out))
    return 1;
  const Output reference = ReadOutput(stream, version);
  const auto fail = [&](const char* what, const char* value, const VekUnicodeString& recorded,
                        const VekUnicodeString& found) {
    out << "ValidateOutput --> different " << what << " --> FAIL\n  ref " << value << ": " << recorded << "\n  out "
        << value << ": " << found << "\n";
    // Typed as uchar so that a caller can report and return in one statement.
    return uchar{0};
  };
  if (reference.runStatus != static_cast<int>(runStatus_))
    return fail("run status", "status", Str::StringFromStatus(reference.runStatus),
                Str::StringFromStatus(static_cast<int>(runStatus_)));
  if (version >= kHasStatus && reference.computeStatus != computeStatus_)
    return fail("compute status", "status",
                VekCivilHorizCurveDataImp::StringFromParamValue(static_cast<CheckParamValue>(reference.computeStatus)),
                VekCivilHorizCurveDataImp::StringFromParamValue(computeStatus_));
  // True when exactly one of the two evaluators exists. Past this block there are either both or
  // none, so testing result_ is enough before the reference is dereferenced.
  if (!reference.evaluator != !result_) {
    out << (result_ ? "Validate output --> mising reference evaluator --> FAIL\n"
                    : "Validate output --> reference has a result evaluator but none calculated --> FAIL\n");
    return 0;
  }
  if (result_ && !GetData().CompareComputedParams(&GetResultData(*reference.evaluator), true, true, &out)) {
    out << "ValidateOutput --> different computed parameters --> FAIL\n";
    return 0;
  }
  // Where nothing was recorded, the reference stands on both sides, so the distance is 0 and the
  // test passes.
  const VekMathPoint2D position = HasPosition() && version >= kHasPosition ? GetPosition() : reference.position;
  // Written as a negated <= so that a distance that is not a number fails too.
  if (!(position.DistanceTo(reference.position) <= tolerance_.Epsg()))
    return fail("characteristic point", "point", Str::StringFromMathPoint2D(reference.position),
                Str::StringFromMathPoint2D(position));
  return 1;
}

// --- Checks and dumps

VekOzmOperator::VekCheckDiagnostic VekComputeCivilCurve::CheckOutput(VekOzmOutput& out) {
  if (!result_) {
    // Values that describe no element, and elements that are points, have no curve.
    const bool isExpected = computeStatus_ == Def::IsAPoint || computeStatus_ == Def::Inconsistent;
    if (!isExpected) out << "NULL evaluator --> CheckOutput KO\n";
    return isExpected ? VekCheckOK : VekCheckError;
  }
  VekCheckDiagnostic diagnostic = VekCheckOK;
  // Notes a failure without stopping, so one call reports every check that fails.
  const auto check = [&](const char* what, bool isGood) {
    if (isGood) return;
    out << "Evaluator validation (" << what << ") failed --> CheckOutput KO\n";
    diagnostic = VekCheckError;
  };
  const VekCivilCurveEvaluatorImp* const curve = result_.get();
  using Imp = VekCivilCurveEvaluatorImp;
  check("parameters", Imp::ValidateEvaluator(tolerance_, curve));
  // These two kinds start on a line; the others start on a circle.
  if (kind_ == LineCircle || kind_ == LineParams)
    check("line", Imp::ValidateEvaluator_Line(tolerance_, curve, true));
  else
    check("start circle", Imp::ValidateEvaluator_Circle(tolerance_, curve, true));
  // The end circle is tested for kinds with a characteristic point and for a line to a circle. The
  // rest are checked for agreement with their input values instead.
  if (HasPosition() || kind_ == LineCircle)
    check("end   circle", Imp::ValidateEvaluator_Circle(tolerance_, curve, false));
  else
    check("inputs", VekCivilHorizCurveDataImp::ValidateCivilCurveData(tolerance_, &GetData()));
  return diagnostic;
}

void VekComputeCivilCurve::Dump(VekOzmOutput& out) {
  VekGeoOpDebug::Dump_OzmReplay_OperatorInfo(this, out, configuration_.Get());
  out << "\n========= Common CivilCurve options =========\n\nTransition data\n";
  VekCivilCurveDataImp::Dump(&GetData(), out);
}

// Prints the result of this run; the overload below prints the recorded one.
void VekComputeCivilCurve::DumpOutput(VekOzmOutput& out) {
  out << "Run status is " << Str::StringFromStatus(static_cast<int>(runStatus_)) << "\nCompute status is "
      << VekCivilHorizCurveDataImp::StringFromParamValue(computeStatus_) << "\nOutput civil curve evaluator data\n";
  VekCivilCurveEvaluatorImp::Dump(result_.get(), out);
}

void VekComputeCivilCurve::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  // A record older than version 3 has no compute status, so the one printed is the initial 0.
  const Output reference = ReadOutput(stream, version);
  out << "Reference result:\n  run     status: " << Str::StringFromStatus(reference.runStatus) << "\n  compute status: "
      << VekCivilHorizCurveDataImp::StringFromParamValue(static_cast<CheckParamValue>(reference.computeStatus)) << "\n";
  VekCivilCurveEvaluatorImp::Dump(reference.evaluator.get(), out);
}
