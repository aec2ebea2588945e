// Record, replay and dumps of the extrapolation of surfaces.

#include <memory>

#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekGeometryChecker.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekReadAs.h"
#include "VekScaledInput.h"
#include "VekSurface.h"
#include "VekTimerOf.h"
#include "VekWriteBanner.h"
#include "pelmora/extension/VekExtrapolSurface.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// Saves the inputs and the result of a surface extrapolation to a stream, rebuilds the operator
// from such a record, and prints or checks its surfaces. WriteInput and VekLoadVekExtrapolSurface
// are two halves of one format: they must treat the same items in the same order, and a change to
// one needs the other and a new number here, because the loader accepts an exact match only. The
// result travels separately: WriteOutput streams it as a geometry pack, which DumpOutput can print
// and ValidateOutput compares with the present result_.
constexpr short kRecordVersion = 4;

// GetExtremities gives the low corner and then the high one, each as u, v, and the text regroups
// them by direction. Corners (0, 2) and (10, 5) print as U [0 ; 10] and V [2 ; 5].
void TellLimits(VekOzmOutput& out, const char* label, const VekSurLimits& limits) {
  double u0, v0, u1, v1;
  limits.GetExtremities(u0, v0, u1, v1);
  out << label << " : U [" << u0 << " ; " << u1 << "]  V [" << v0 << " ; " << v1 << "]\n";
}

}  // namespace

VEK_CLASS_RECORD(VekExtrapolSurface, VekGeoOperator)

const VekString* VekExtrapolSurface::GetOperatorId() { return VekIdOf<"VekExtrapolSurface">(); }
VekGeoOpTimer* VekExtrapolSurface::GetTimer() { return VekTimerOf<"VekExtrapolSurface">(); }

// Null stands for an operator that cannot be recorded, here one without an input surface.
// WriteInput itself does not test surface_.
VekExtOzmReplay* VekExtrapolSurface::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  return surface_ ? VekMakeRecordable(levelOfRuntime, versionOfStream, kRecordVersion) : nullptr;
}

void VekExtrapolSurface::Dump(VekOzmOutput& out) {
  VekGeoOperator::Dump(out);
  if (surface_) {
    out << "InputSurface : " << VekGeoOpDebug::StringForID(surface_) << "\n";
    TellLimits(out, "MaxLimits of input surface", surface_->GetMaxLimits());
  }
  out << "StartParam : " << from_.GetParamU() << " ; " << from_.GetParamV() << "\nSurfaceSide : " << int{side_}
      << "\nInputVectorEstimation : " << extension_[0] << " ; " << extension_[1]
      << "\nVectorEstimationForm : " << int{form_} << "\nAllowSurfaceCreation : " << allowCreation_ << "\n";
}

// A null surface counts as an error, so CheckOutput also fails when there is no result. Otherwise
// a single error found by the checker is enough, and its details go to the same output.
static VekOzmOperator::VekCheckDiagnostic CheckSurface(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                       VekSurface* surface, VekOzmOutput& out) {
  if (!surface) return VekOzmnull(), VekOzmOperator::VekCheckError;
  out << "**Test validite de " << VekGeoOpDebug::StringForID(surface) << "\n";
  return VekGeometryChecker::Check(factory, configuration, surface, out, false).errors > 0
             ? VekOzmOperator::VekCheckError
             : VekOzmOperator::VekCheckOK;
}
VekOzmOperator::VekCheckDiagnostic VekExtrapolSurface::CheckInput(VekOzmOutput& out) {
  return CheckSurface(GetFactory(), configuration_.Get(), surface_, out);
}
VekOzmOperator::VekCheckDiagnostic VekExtrapolSurface::CheckOutput(VekOzmOutput& out) {
  return CheckSurface(GetFactory(), configuration_.Get(), result_, out);
}

void VekExtrapolSurface::WriteInput(VekOzmStream& stream) {
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  // The stream takes the address of a VekGeometry pointer, and the address of a VekSurface pointer
  // does not convert to that, hence the local copy.
  VekGeometry* surface = surface_;
  stream.WriteGeometryZ9(&surface, 1, "InputSurface");
  stream.WriteSurParam(from_, surface_, "StartParam");
  stream.WriteLong(side_, "SurfaceSide");
  const double extension[] = {extension_[0], extension_[1]};
  stream.WriteDouble(extension, 2, "InputVectorEstimation");
  stream.WriteShort(allowCreation_, "AllowSurfaceCreation");
  stream.WriteLong(form_, "VectorEstimationForm");
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekExtrapolSurface(VekOzmStream& stream, short,
                                                                    short versionOfStream) {
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  VekScaledInput input(stream, "InputSurface", "VekExtrapolSurface");
  // The null test must stay ahead of the type test, which dereferences the geometry. The type test
  // in turn has to precede the read as a VekSurface below.
  if (versionOfStream != kRecordVersion || !input.geometry || !input.geometry->IsATypeOf(VekSurface::kType))
    return nullptr;
  auto* surface = VekReadAs<VekSurface>(input.geometry);
  VekSurParam from;
  // The start point is read against its surface, so the geometry has to come before it in the
  // record.
  VekGeoQBRScaleManager::ReadSurParam(input.scale.get(), stream, surface, from, nullptr, "StartParam");
  double extension[2];
  const int side = stream.Read<int>();
  stream.ReadDouble(extension, 2, "InputVectorEstimation");
  const short allowCreation = stream.Read<short>();
  const int form = stream.Read<int>();
  // The surface may come back at another scale than it was recorded in, and the extension must
  // follow it. With a ratio of 0.001 a recorded vector (20, 5) is passed on as (0.02, 0.005).
  const double ratio = input.GetRatio();
  return input.HandOver(std::make_unique<VekExtrapolSurface>(
      input.factory, surface, &from, static_cast<VekExtrapolSurface::VekSurfaceSide>(side),
      VekMathVector2D(extension[0] * ratio, extension[1] * ratio), allowCreation, configuration,
      static_cast<VekExtrapolSurface::VekExtrapolVectForm>(form)));
}
// Built during static initialisation, this ties the operator's name to its load function before
// any replay asks for it.
static const VekReplayLoader loader("VekExtrapolSurface", &VekLoadVekExtrapolSurface);

void VekExtrapolSurface::WriteOutput(VekOzmStream& stream) {
  VekGeometryPack pack(configuration_.Get(), nullptr);
  // Without a result the pack is still streamed, but empty. DumpOutput then finds zero surfaces in
  // it and can say so.
  if (result_) pack.AddSurface(result_, result_->GetMaxLimits());
  pack.Stream(stream);
}

void VekExtrapolSurface::DumpOutput(VekOzmOutput& out) {
  if (!result_) {
    out << "No result surface\n";
    return;
  }
  out << "Result Surface : " << VekGeoOpDebug::StringForID(result_) << "\n";
  TellLimits(out, "MaxLimits of result surface", result_->GetMaxLimits());
}

// Prints the result held in the record, not result_. GetSurface also fills in the limits stored
// with the surface, so it has to run before they are printed.
void VekExtrapolSurface::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  VekGeometryPack pack(configuration_.Get(), nullptr);
  pack.UnStream(stream, VekGeometryPack::XScaleNone);
  if (!pack.GetNumberOfSurfaces()) {
    out << "No result surface\n";
    return;
  }
  VekSurLimits limits;
  out << "Result Surface : " << VekGeoOpDebug::StringForID(pack.GetSurface(limits)) << "\n";
  TellLimits(out, "MaxLimits of result surface", limits);
}

// Gives 1 when the comparison finds both packs equal and 0 otherwise. A missing result_ leaves the
// present pack empty but does not skip the comparison.
uchar VekExtrapolSurface::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  VekWriteBanner(out, " ********************** ", " ** Validate output  ** ");
  VekGeometryPack recorded(configuration_.Get(), nullptr), present(configuration_.Get(), nullptr);
  recorded.UnStream(stream, VekGeometryPack::XScaleReference);
  if (result_) present.AddSurface(result_, result_->GetMaxLimits());
  return present.Compare(&recorded, &out) == VekCheckOK;
}
