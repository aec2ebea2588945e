// The dumps of the lines that touch two curves, and their record.

#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPLine.h"
#include "VekPackedInput.h"
#include "VekPointOnCurve.h"
#include "VekReportIf.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "pelmora/construction/VekTangentLinePCrvPCrvCx2.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekReplayLoader.h"

using ScaleManager = VekGeoQBRScaleManager;

const VekString* VekTangentLinePCrvPCrvCx2::GetOperatorId() { return VekIdOf<"VekTangentLinePCrvPCrv">(); }
VekGeoOpTimer* VekTangentLinePCrvPCrvCx2::GetTimer() { return VekTimerOf<"VekTangentLinePCrvPCrv">(); }

// The loader below reads in this same order: configuration, flag, then the pack of curves with
// their limits. A change to one side needs the same change to the other, or records can no longer
// be read.
void VekTangentLinePCrvPCrvCx2::WriteInput(VekOzmStream& stream) {
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  stream.WriteShort(checksSupports_);
  VekGeometryPack pack(configuration_.Get(), nullptr);
  for (int i = 0; i < 2; ++i) pack.AddCurve(curves_[i], limits_[i]);
  pack.Stream(stream);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekTangentLinePCrvPCrv(VekOzmStream& stream, short, short) {
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  const short checksSupports = stream.Read<short>();
  VekPackedInput input(stream, configuration);
  const VekPCurve* curves[2] = {};
  VekCrvLimits limits[2];
  // The loop runs only for a pack of exactly two curves. With another count, or a curve of the
  // wrong type, an entry stays null and the test below ends the loading.
  for (int i = 0; i < 2 && input.pack.GetNumberOfCurves() == 2; ++i) {
    VekCurve* const curve = input.pack.GetCurve(limits[i]);
    if (!curve || !curve->IsATypeOf(VekPCurve::kType)) break;
    curves[i] = static_cast<const VekPCurve*>(curve);
    VekGeoOpDebug::ShowAndExplicit(curve, i ? VekGeoOpDebug::_Colour_Turqoise : VekGeoOpDebug::_Colour_Yellow);
  }
  if (VekReportIf(!curves[0] || !curves[1])) return nullptr;
  auto op =
      std::make_unique<VekTangentLinePCrvPCrvCx2>(input.factory, configuration, curves[0], curves[1], checksSupports);
  // The constructor took the curves' full limits; the recorded ones replace them here.
  for (int i = 0; i < 2; ++i) op->SetLimits(curves[i], limits[i]);
  return input.HandOver(std::move(op));
}
// The loader object is set up during static initialization and ties the operator's name to the
// function that rebuilds it from a stream.
static const VekReplayLoader loader("VekTangentLinePCrvPCrv", &VekLoadVekTangentLinePCrvPCrv, 1);

// The lines and their contacts as geometry, which is removed at the end.
class VekTangentLinePCrvPCrvCx2::PassingResults {
 public:
  explicit PassingResults(VekTangentLinePCrvPCrvCx2& op) : pack(op.configuration_.Get(), op.GetFactory()) {
    // Walking the solutions moves the operator's own position. A caller in the middle of a
    // NextTangentLine loop would lose its place, so this must not be built inside one.
    for (op.BeginningTangentLine(); op.NextTangentLine();) {
      short singular, confused;
      // Each solution adds its line, then the contacts on the first and second curve. What is
      // created goes into made_ as well, for the destructor to remove.
      if (VekPLine* const line = op.GetPLine()) made_.push_back(line), pack.AddCurve(line, line->GetLimits());
      for (const VekPCurve* curve : op.curves_)
        if (VekPointOnCurve* const point = op.GetPointOnPCurve(curve, singular, confused))
          made_.push_back(point), pack.AddPoint(point);
    }
    op.BeginningTangentLine();
  }
  ~PassingResults() {
    // The geometry goes back to the factory that made it. The body of a destructor runs before
    // members are destroyed, so the pack still exists at this point, but its contents must not be
    // used afterwards.
    for (VekGeometry* geometry : made_) geometry->GetFactory()->Remove(geometry);
  }
  VekGeometryPack pack;

 private:
  std::vector<VekGeometry*> made_;
};

void VekTangentLinePCrvPCrvCx2::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(GetNumberOfTangentLines());
  // The temporary lives to the end of the statement, so streaming is finished before its geometry
  // is removed. With no solutions nothing follows the count, and the readers must stop there.
  if (!solutions_.empty()) PassingResults(*this).pack.Stream(stream);
}

uchar VekTangentLinePCrvPCrvCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  // The count stands first in the record. If it differs, the geometry is not read at all, and 0
  // reports the failure.
  if (stream.Read<int>() != GetNumberOfTangentLines()) {
    out << " !! different numbers of solutions !! \n";
    return 0;
  }
  out << " same number of solutions\n";
  // Zero solutions on both sides agree, and there is no pack in the stream to read.
  if (GetNumberOfTangentLines() == 0) return 1;
  VekGeometryPack recorded(configuration_.Get(), nullptr);
  recorded.UnStream(stream, static_cast<VekBoolean>(ScaleManager::GetScaleManager(this) != nullptr));
  PassingResults current(*this);
  const double resolution = GetModelTolerance().Resolution();
  // The current solutions are built anew as geometry and compared with the recorded pack, with
  // tolerances taken from the model's resolution.
  return current.pack.Compare(&recorded, &out, 5 * resolution, resolution) == VekCheckOK;
}

void VekTangentLinePCrvPCrvCx2::Dump(VekOzmOutput& out) {
  out << "OzmLevel\t\t: " << GetOzmLevel(configuration_.Get(), "VekTangentLinePCrvPCrvCx2::Dump")
      << "\nTag des courbes\t\t: " << curves_[0]->IsA() << "_" << curves_[0]->GetPersistentTag() << " - "
      << curves_[1]->IsA() << "_" << curves_[1]->GetPersistentTag() << "\n";
  // Marks both ends of the limits on each curve; after a run these are the ends of the searched
  // parts.
  for (int i = 0; i < 2; ++i)
    for (const VekCrvParam& end : {limits_[i].GetLow(), limits_[i].GetHigh()})
      VekGeoOpDebug::DrawPointOnCurve(curves_[i], end, VekGeoOpDebug::_Colour_Black);
}

void VekTangentLinePCrvPCrvCx2::DumpOutput(VekOzmOutput& out) {
  static constexpr int kWhite[3] = {15, 15, 15};
  out << "number of tangent lines result = " << GetNumberOfTangentLines() << "\n";
  if (isSingular_) out << "singularity found !\n";
  for (BeginningTangentLine(); NextTangentLine();) {
    VekGeoOpDebug::ShowAndExplicit(GetPLine(), kWhite);
    short singular[2], confused = 0;
    // The singular flag belongs to one curve and is kept for each. The confused flag depends on
    // both contacts, so the second call merely writes the same answer again.
    for (int i = 0; i < 2; ++i)
      VekGeoOpDebug::ShowAndExplicit(GetPointOnPCurve(curves_[i], singular[i], confused), kWhite);
    if (singular[0]) out << "singular point on first PCurve !\n";
    if (singular[1]) out << "singular point on second PCurve !\n";
    if (confused) out << "confused points\n";
  }
  BeginningTangentLine();
}

void VekTangentLinePCrvPCrvCx2::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const int count = stream.Read<int>();
  out << "number of tangent lines result = " << count << "\n";
  // As in ValidateOutput, a count of zero has no geometry behind it.
  if (count == 0) return;
  VekGeometryPack pack(configuration_.Get(), nullptr);
  pack.UnStream(stream, VekGeometryPack::XScaleNone);
}
