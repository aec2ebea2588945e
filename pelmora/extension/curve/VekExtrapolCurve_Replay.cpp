// Record, replay and dumps of the extrapolation of curves.

#include <cmath>
#include <memory>

#include "VekEdgeCurve.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekGeometryChecker.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekReadAs.h"
#include "VekScaledInput.h"
#include "VekTimerOf.h"
#include "VekWriteBanner.h"
#include "pelmora/extension/VekEdgeCurveTransientExtrapolManager.h"
#include "pelmora/extension/VekExtrapolCurve.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// WriteInput lays out its fields for this number and the loader refuses records with another one,
// so a change in the order or type of the fields needs a new number.
constexpr short kRecordVersion = 6;

// Replaces the caller's manager in a replay. The record keeps only the gap that it allowed.
class VekFixedGapExtrapolManager : public VekEdgeCurveTransientExtrapolManager {
 public:
  explicit VekFixedGapExtrapolManager(double gap) : gap_(gap) {}
  double GetMaxGap() override { return gap_; }
  // Status 1 is the value on which WriteInput stores the gap, so a replayed operator that owns
  // this manager can be recorded again with its gap.
  void GetGapStatus(VekCurve*, int& status) override { status = 1; }
  void NotifyExtrapolated(VekCurve*) override {}

 private:
  double gap_;
};

// Serves both DumpOutput methods, for the live result and for the one read back from a record. A
// null curve ends the text, since it has no limits to ask for.
void TellCurve(VekOzmOutput& out, const VekCurve* curve) {
  if (!curve) {
    out << "No Result curve!! \n";
    return;
  }
  const VekCrvLimits limits = curve->GetMaxLimits();
  out << "Resultant extrapolated Curve : " << VekGeoOpDebug::StringForID(curve) << "\nOutput maxLimits = [ "
      << limits.GetLowParam() << ", " << limits.GetHighParam() << "]\n";
  if (curve->IsATypeOf(VekEdgeCurve::kType))
    out << "Maximum gap = " << static_cast<const VekEdgeCurve*>(curve)->GetMaxGap() << "\n";
}

}  // namespace

VEK_CLASS_RECORD(VekExtrapolCurve, VekGeoOperator)

const VekString* VekExtrapolCurve::GetOperatorId() { return VekIdOf<"VekExtrapolCurve">(); }
VekGeoOpTimer* VekExtrapolCurve::GetTimer() { return VekTimerOf<"VekExtrapolCurve">(); }

// Gives null without a curve, because WriteOutput asks curve_ for its limits unchecked.
VekExtOzmReplay* VekExtrapolCurve::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  return curve_ ? VekMakeRecordable(levelOfRuntime, versionOfStream, kRecordVersion) : nullptr;
}

void VekExtrapolCurve::Dump(VekOzmOutput& out) {
  VekGeoOperator::Dump(out);
  if (curve_) out << " Curve = " << VekGeoOpDebug::StringForID(curve_) << "\n";
  out << "StartParam = " << from_.GetParam() << "\nExtrapolationLength = " << length_ << "\nDirection = " << direction_
      << "\n";
  if (curve_)
    out << "maxLimits = [ " << curve_->GetMaxLimits().GetLowParam() << ", " << curve_->GetMaxLimits().GetHighParam()
        << "]\n";
}

VekOzmOperator::VekCheckDiagnostic VekExtrapolCurve::CheckInput(VekOzmOutput& out) {
  if (!curve_) return VekOzmnull(), VekCheckError;
  const VekGeometryChecker::Findings found =
      VekGeometryChecker::Check(GetFactory(), configuration_.Get(), curve_, out, true);
  // Errors outrank warnings: two errors and three warnings give VekCheckError.
  return found.errors > 0 ? VekCheckError : found.warnings > 0 ? VekCheckWarning : VekCheckOK;
}
VekOzmOperator::VekCheckDiagnostic VekExtrapolCurve::CheckOutput(VekOzmOutput& out) {
  const VekCheckDiagnostic found = CheckInput(out);
  if (!curve_) return found;
  const VekCrvLimits limits = curve_->GetMaxLimits();
  // The length is a distance but the limits are parameters, so it is divided by the speed at the
  // start. With a length of 10 and a speed of 2, 5 units of parameter are wanted; from 8, a high
  // limit of 13 is enough. At zero speed the length itself serves as the amount.
  const double speed = curve_->EvalFirstDeriv(from_).Norm(), wanted = speed > 0 ? length_ / speed : length_;
  const double reached =
      direction_ > 0 ? limits.GetHighParam() - from_.GetParam() : from_.GetParam() - limits.GetLowParam();
  if (direction_ == 0)
    out << "Warning: The extrapolation direction is unspecified.\n";
  else if (reached >= wanted)
    out << "The curve has been extrapolated by at least the requested amount.\n";
  else
    out << "Warning: The curve has not been extrapolated by the requested amount.\n";
  // The remarks about the amount only go to the output; the diagnostic returned is that of the
  // geometry check.
  return found;
}

// The loader reads these fields back one by one, so their order here and there must stay the same.
void VekExtrapolCurve::WriteInput(VekOzmStream& stream) {
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  VekGeometry* curve = curve_;
  stream.WriteGeometryZ9(&curve, 1, "InputGeometry");
  stream.WriteCrvParam(from_, curve_);
  stream.WriteDouble(length_);
  stream.WriteShort(direction_);
  // Starts at 0 so that without a manager the test for 1 below fails and the null manager is not
  // called.
  int status = 0;
  if (manager_) manager_->GetGapStatus(curve_, status);
  // The loader makes a manager only for a positive gap, so -1 stands for a record without one.
  stream.WriteDouble(status == 1 ? manager_->GetMaxGap() : -1.0);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekExtrapolCurve(VekOzmStream& stream, short, short versionOfStream) {
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  VekScaledInput input(stream, "InputGeometry", "VekExtrapolCurve");
  // The configuration and the geometry are already read here; the type must be known before the
  // geometry is taken as a curve.
  if (versionOfStream != kRecordVersion || !input.geometry || !input.geometry->IsATypeOf(VekCurve::kType))
    return nullptr;
  auto* curve = VekReadAs<VekCurve>(input.geometry);
  const VekCrvParam from = VekGeoQBRScaleManager::ReadCrvParam(input.scale.get(), stream, curve);
  const double length = stream.Read<double>();
  const short direction = stream.Read<short>();
  const double gap = stream.Read<double>();
  // Length and gap are distances and follow the scale of the replay: at a ratio of 0.1 a recorded
  // length of 50 becomes 5. The direction has no scale.
  auto op = std::make_unique<VekExtrapolCurve>(input.factory, curve, from, length * input.GetRatio(), direction,
                                               configuration);
  if (gap > 0) op->OwnManager(std::make_unique<VekFixedGapExtrapolManager>(gap * input.GetRatio()));
  return input.HandOver(std::move(op));
}
static const VekReplayLoader loader("VekExtrapolCurve", &VekLoadVekExtrapolCurve);

void VekExtrapolCurve::OwnManager(std::unique_ptr<VekEdgeCurveTransientExtrapolManager> manager) {
  // The plain pointer is taken before the move, which leaves the parameter empty. The operator
  // then owns the manager that it uses.
  manager_ = manager.get();
  ownedManager_ = std::move(manager);
}

void VekExtrapolCurve::WriteOutput(VekOzmStream& stream) {
  // The limits go first and the pack after them; DumpOutput and ValidateOutput read them in that
  // order.
  const VekCrvLimits limits = curve_->GetMaxLimits();
  stream.WriteDouble(limits.GetLowParam());
  stream.WriteDouble(limits.GetHighParam());
  VekGeometryPack pack(configuration_.Get(), nullptr);
  pack.AddCurve(curve_, limits);
  pack.Stream(stream);
}

void VekExtrapolCurve::DumpOutput(VekOzmOutput& out) {
  TellCurve(out, curve_);
  // Asked only when the edge curve did not grow, with its own present maximum gap as the measure.
  if (!hasEdgeGrown_ && curve_ && curve_->IsATypeOf(VekEdgeCurve::kType) &&
      CheckEdgeCurveExtrapol(curve_, direction_, length_, static_cast<VekEdgeCurve*>(curve_.Get())->GetMaxGap()))
    out << "Warning: Although the edge curve was not extrapolated, the gap at the approximate required extrapolation "
           "point appears to be acceptable.\n";
}

void VekExtrapolCurve::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  // Both limits are read just to bring the stream to the pack; TellCurve asks the recorded curve
  // for its own.
  stream.Read<double>();  // the limits
  stream.Read<double>();
  VekGeometryPack pack(configuration_.Get(), nullptr);
  pack.UnStream(stream, VekGeometryPack::XScaleNone);
  TellCurve(out, pack.GetNumberOfCurves() ? pack.GetCurve() : nullptr);
}

// Compares in two stages: the limits within the factory's resolution, then the curves themselves.
// Returns 1 only if both agree.
uchar VekExtrapolCurve::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  VekWriteBanner(out, " ********************** ", " ** Validate output  ** ");
  VekGeoQBRScaleManager* scale = VekGeoQBRScaleManager::GetScaleManager(this);
  const double low = VekGeoQBRScaleManager::ReadDouble(scale, stream, 1);
  const double high = VekGeoQBRScaleManager::ReadDouble(scale, stream, 1);
  VekGeometryPack recorded(configuration_.Get(), nullptr), present(configuration_.Get(), nullptr);
  recorded.UnStream(stream, VekGeometryPack::XScaleReference);
  const VekCrvLimits limits = curve_->GetMaxLimits();
  const double near = GetFactory()->GetResolution();
  // A difference in either limit settles the result, so the curves are not compared. With a
  // resolution of 0.001, a high limit of 12.002 against a recorded 12 fails.
  if (std::fabs(limits.GetLowParam() - low) > near || std::fabs(limits.GetHighParam() - high) > near) {
    out << "VekExtrapolCurve Error on Maxlim\n new " << limits.GetLowParam() << " | " << limits.GetHighParam()
        << "\n ref " << low << " | " << high << "\n";
    return 0;
  }
  present.AddCurve(curve_, limits);
  return present.Compare(&recorded, &out) == VekCheckOK;
}
