// The dumps of a confusion of two places of one surface, and its record.

#include "VekConfusionAnswer.h"
#include "VekIdOf.h"
#include "VekOzmIsUnderQBR.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPointOnSurface.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekSurface.h"
#include "VekUnicodeString.h"
#include "pelmora/comparison/VekConfusionPtOnSurPtOnSurCx2.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/framework/VekCheckNotImplemented.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"

const VekString* VekConfusionPtOnSurPtOnSurCx2::GetOperatorId() { return VekIdOf<"VekConfusionPtOnSurPtOnSur">(); }

// A missing surface is reported in place of the inputs, since both points are described by their
// parameters on it.
void VekConfusionPtOnSurPtOnSurCx2::Dump(VekOzmOutput& out) {
  VekGeoOpDebug::Dump_OzmReplay_OperatorInfo(this, out, configuration_.Get());
  out << "*************\n  Please open the 3D window and push CheckInputs to visualise the inputs\n*************\n";
  if (surface_)
    out << "\nSurface : " << VekGeoOpDebug::StringForID(surface_)
        << "\n    Point 1: " << VekGeoOpDebug::StringFromSurParam(params_[0])
        << "\n    Point 2: " << VekGeoOpDebug::StringFromSurParam(params_[1]) << "\n\nTolerance: " << tolerance_;
  else
    out << "No input surface specified (STREAM_ERROR)\n";
  out << "\n";
}

// Draws the surface and both points to be looked at and does not judge them: the result is
// VekCheckOK on both ways out. Without a factory, or under QBR, nothing is drawn.
VekOzmOperator::VekCheckDiagnostic VekConfusionPtOnSurPtOnSurCx2::CheckInput(VekOzmOutput&) {
  if (!GetFactory() || VekOzmIsUnderQBR::IsUnderQBR()) return VekCheckOK;
  VekGeoOpDebug::ShowAndExplicit(const_cast<VekSurface*>(surface_.Get()));
  const char* const names[2] = {"P0", "P1"};
  for (int i = 0; i < 2; ++i)
    VekGeoOpDebug::CreateLabel(VekUnicodeString("CONF_PTSPTS"), VekUnicodeString(names[i]),
                               VekGeoOpDebug::DrawPointOnSurface(surface_, params_[i]));
  return VekCheckOK;
}

// The two texts differ by one space before the exclamation marks, which matters to anyone
// comparing dumps. The overload below uses the spaced text for either answer.
void VekConfusionPtOnSurPtOnSurCx2::DumpOutput(VekOzmOutput& out) {
  VekConfusionAnswer::Tell(out, confusion_, confusion_ ? "surface !!! " : "surface!!! ");
}

// Tells the recorded answer from the stream; confusion_ is not consulted.
void VekConfusionPtOnSurPtOnSurCx2::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  VekConfusionAnswer::Tell(out, VekConfusionAnswer::Read(stream), "surface !!! ");
}

VekOzmOperator::VekCheckDiagnostic VekConfusionPtOnSurPtOnSurCx2::CheckOutput(VekOzmOutput& out) {
  return VekCheckNotImplemented(out, "To Implement.");
}

// The surface goes first because the loader reads both parameters against it. The names and their
// order have to match VekLoadVekConfusionPtOnSurPtOnSur, or old and new records stop being
// readable alike.
void VekConfusionPtOnSurPtOnSurCx2::WriteInput(VekOzmStream& stream) {
  // The stream takes the address of a non-const geometry pointer, hence the local copy without
  // const.
  VekGeometry* surface = const_cast<VekSurface*>(surface_.Get());
  stream.WriteGeometryZ9(&surface, 1, "_sur");
  stream.WriteSurParam(params_[0], surface_, "_StartSurParam");
  stream.WriteSurParam(params_[1], surface_, "_EndSurParam");
  VekConfusionAnswer::WriteTerms(stream, tolerance_, configuration_.Get());
}

void VekConfusionPtOnSurPtOnSurCx2::WriteOutput(VekOzmStream& stream) { VekConfusionAnswer::Write(stream, confusion_); }

uchar VekConfusionPtOnSurPtOnSurCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  return VekConfusionAnswer::Validate(stream, out, confusion_);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekConfusionPtOnSurPtOnSur(VekOzmStream& stream, short, short) {
  VekScaledInput input(stream, "_sur", "VekConfusionPtOnSurPtOnSur");
  // Without a geometry, or with one that is not a surface, there is nothing to read the parameters
  // against, and no operator is built.
  if (VekReportIf(!input.geometry || !input.geometry->IsATypeOf(VekSurface::kType))) return nullptr;
  const auto* surface = VekReadAs<VekSurface>(input.geometry);
  VekSurParam first, second;
  double tolerance = 0;
  VekGeoQBRScaleManager::ReadSurParam(input.scale.get(), stream, surface, first, nullptr, "_StartSurParam");
  VekGeoQBRScaleManager::ReadSurParam(input.scale.get(), stream, surface, second, nullptr, "_EndSurParam");
  VekSoftwareConfiguration* configuration = nullptr;
  // The tolerance and the configuration come last, as WriteInput leaves them.
  VekConfusionAnswer::ReadTerms(input.scale.get(), stream, tolerance, configuration);
  // The operator is built through the public factory function, which takes its parameters in the
  // recorded order. The unique_ptr owns it until HandOver takes over.
  return input.HandOver(std::unique_ptr<VekConfusionPtOnSurPtOnSur>(
      VekCreateConfusion(input.factory, configuration, first, second, surface, tolerance, VekSkillUnrun)));
}
// Static initialisation registers the loader; its name has to equal the one from GetOperatorId, or
// records would not find their way back here.
static const VekReplayLoader loader("VekConfusionPtOnSurPtOnSur", &VekLoadVekConfusionPtOnSurPtOnSur, 1);
