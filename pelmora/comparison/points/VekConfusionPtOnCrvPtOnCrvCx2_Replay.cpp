// The dumps of a confusion of two places of one curve, and its record.

#include "VekConfusionAnswer.h"
#include "VekCurve.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "pelmora/comparison/VekConfusionPtOnCrvPtOnCrvCx2.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/framework/VekCheckNotImplemented.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"

const VekString* VekConfusionPtOnCrvPtOnCrvCx2::GetOperatorId() { return VekIdOf<"VekConfusionPtOnCrvPtOnCrv">(); }

// Both parameters are reached through the indices low_ and high_, so the labels "First Point" and
// "Second Point" follow those indices and not the positions in params_.
void VekConfusionPtOnCrvPtOnCrvCx2::Dump(VekOzmOutput& out) {
  VekOzmOperator::Dump(out);
  // The limits below come from the curve itself, so a missing curve has to end the dump here.
  if (!curve_) {
    out << "No input curve specified (STREAM_ERROR)\n";
    return;
  }
  const VekCrvLimits limits = curve_->GetLimits();
  out << "\nInput curve : " << curve_->IsA() << "; Tag -- " << curve_->GetPersistentTag()
      << "\nCrvLimits of input curve:Low : " << limits.GetLowParam() << " ; High : " << limits.GetHighParam()
      << "\nCurve Parameter of First Point -- " << params_[low_].GetParam() << "\nCurve Parameter of Second Point -- "
      << params_[high_].GetParam() << "\nTolerance -- " << tolerance_ << "\n";
}

void VekConfusionPtOnCrvPtOnCrvCx2::DumpOutput(VekOzmOutput& out) {
  VekConfusionAnswer::Tell(out, confusion_, "curve !!! ");
}

// Tells the answer read from the stream and leaves confusion_ out of it, so it works on an
// operator that has not run.
void VekConfusionPtOnCrvPtOnCrvCx2::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  VekConfusionAnswer::Tell(out, VekConfusionAnswer::Read(stream), "curve !!! ");
}

VekOzmOperator::VekCheckDiagnostic VekConfusionPtOnCrvPtOnCrvCx2::CheckOutput(VekOzmOutput& out) {
  return VekCheckNotImplemented(out, "To Implement.");
}

// The names and the order here must match VekLoadVekConfusionPtOnCrvPtOnCrv: curve, start, end,
// then the terms. The curve goes first because the loader needs it to read both parameters.
void VekConfusionPtOnCrvPtOnCrvCx2::WriteInput(VekOzmStream& stream) {
  VekGeometry* curve = const_cast<VekCurve*>(curve_);
  stream.WriteGeometryZ9(&curve, 1, "_crv");
  stream.WriteCrvParam(params_[low_], curve_, "_StartParam");
  stream.WriteCrvParam(params_[high_], curve_, "_EndParam");
  VekConfusionAnswer::WriteTerms(stream, tolerance_, configuration_.Get());
}

void VekConfusionPtOnCrvPtOnCrvCx2::WriteOutput(VekOzmStream& stream) { VekConfusionAnswer::Write(stream, confusion_); }

uchar VekConfusionPtOnCrvPtOnCrvCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  return VekConfusionAnswer::Validate(stream, out, confusion_);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekConfusionPtOnCrvPtOnCrv(VekOzmStream& stream, short, short) {
  VekScaledInput input(stream, "_crv", "VekConfusionPtOnCrvPtOnCrv");
  // The type is tested before VekReadAs treats the geometry as a curve; a record with no geometry
  // or another kind of it gives no operator.
  if (VekReportIf(!input.geometry || !input.geometry->IsATypeOf(VekCurve::kType))) return nullptr;
  const auto* curve = VekReadAs<VekCurve>(input.geometry);
  VekCrvParam first, second;
  double tolerance = 0;
  VekGeoQBRScaleManager::ReadCrvParam(input.scale.get(), stream, curve, first, nullptr, "_StartParam");
  VekGeoQBRScaleManager::ReadCrvParam(input.scale.get(), stream, curve, second, nullptr, "_EndParam");
  VekSoftwareConfiguration* configuration = nullptr;
  VekConfusionAnswer::ReadTerms(input.scale.get(), stream, tolerance, configuration);
  // The unique_ptr holds the new operator until HandOver takes it. The factory function raises an
  // input error if a parameter does not carry the curve's own reference.
  return input.HandOver(std::unique_ptr<VekConfusionPtOnCrvPtOnCrv>(
      VekCreateConfusion(input.factory, configuration, first, second, curve, tolerance, VekSkillUnrun)));
}
// Registered during static initialisation, under the same name that GetOperatorId and the
// VekScaledInput above use; the three have to change together.
static const VekReplayLoader loader("VekConfusionPtOnCrvPtOnCrv", &VekLoadVekConfusionPtOnCrvPtOnCrv, 1);
