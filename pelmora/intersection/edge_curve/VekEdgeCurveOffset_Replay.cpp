// Record, replay and dumps of edge curves carried over to offset surfaces.

#include <memory>

#include "VekEdgeCurve.h"
#include "VekExtOzmReplay.h"
#include "VekIdOf.h"
#include "VekOzmName.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekSurface.h"
#include "pelmora/factories/ExtensionFactories.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/intersection/VekEdgeCurveOffset.h"

using ScaleManager = VekGeoQBRScaleManager;

// What is recorded besides the geometry. The defaults describe a run without a result.
struct VekEdgeCurveOffset::Record {
  int diagnostic = Unknown, method = kNone;
  short orientation = 0;
  double gap = -1;
};

const VekString* VekEdgeCurveOffset::GetOperatorId() { return VekIdOf<"VekEdgeCurveOffset">(); }

void VekEdgeCurveOffset::WriteInput(VekOzmStream& stream) {
  // The order is part of the record: after the edge comes each offset, followed by its base
  // surface. The loader picks them by position.
  VekGeometry* geometry[5] = {edgeCurve_, offsets_[0], surfaces_[0], offsets_[1], surfaces_[1]};
  // Without a second side three objects are written; the loader learns this from the count in
  // front.
  const int count = offsets_[1] ? 5 : 3;
  stream.WriteLong(count);
  stream.WriteGeometryZ9(geometry, count, "InputGeometry");
  // Comes after the geometry because the loader needs the edge to read the limits.
  stream.WriteCrvLimits(useful_, edgeCurve_);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
}

// Rebuilds the operator from what WriteInput wrote and has to read in the same order: count,
// geometry, limits, configuration.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekEdgeCurveOffset(VekOzmStream& stream, short, short) {
  const int count = stream.Read<int>();
  VekScaledInput input(stream, "InputGeometry", "VekEdgeCurveOffset", count);
  auto* const edge = input.geometry ? dynamic_cast<VekEdgeCurve*>(input.all[0]) : nullptr;
  VekSurface* surfaces[4] = {};
  // With three objects the loop stops after two surfaces, and the last two entries stay null,
  // which stands for an edge with one side.
  for (size_t i = 0; edge && i < 4 && i + 1 < input.all.size(); ++i)
    surfaces[i] = dynamic_cast<VekSurface*>(input.all[i + 1]);
  if (VekReportIf(!edge || !surfaces[0] || !surfaces[1])) return nullptr;
  VekCrvLimits limits = ScaleManager::ReadCrvLimits(input.scale.get(), stream, edge);
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  // Positions 1 and 3 hold the base surfaces, 0 and 2 the offsets. The operator is created unrun,
  // since the limits have to be set before it computes.
  std::unique_ptr<VekEdgeCurveOffset> op(VekCreateEdgeCurveOffset(
      input.factory, configuration, edge, surfaces[1], surfaces[3], surfaces[0], surfaces[2], VekSkillUnrun));
  op->SetUsefulLimits(limits);
  return input.HandOver(std::move(op));
}
// Registers the loader under the operator's name during static initialization.
static const VekReplayLoader loader("VekEdgeCurveOffset", &VekLoadVekEdgeCurveOffset, 4);

VekEdgeCurveOffset::Record VekEdgeCurveOffset::MakeRecord() const {
  // The check is asked for only with a result, as CheckECOffset would otherwise report its
  // absence.
  return {result_ ? CheckECOffset() : Unknown, method_, GetRelativeOrientation(), gap_};
}

// ValidateOutput and the dump of a record read these values in the same order and widths, so a
// change here has to be made in both of them.
void VekEdgeCurveOffset::WriteOutput(VekOzmStream& stream) {
  VekGeometryPack pack(configuration_.Get(), GetFactory());
  if (result_) pack.AddCurve(result_, ReportUsefulLimits());
  pack.Stream(stream);
  const Record record = MakeRecord();
  stream.WriteLong(record.diagnostic);
  stream.WriteShort(record.orientation);
  stream.WriteLong(record.method);
  stream.WriteDouble(record.gap);
}

uchar VekEdgeCurveOffset::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  ScaleManager* const scale = ScaleManager::GetScaleManager(this);
  VekGeometryPack recorded(configuration_.Get(), nullptr), pack(configuration_.Get(), GetFactory());
  recorded.UnStream(stream, VekBoolean(scale != nullptr));
  Record was;
  stream.ReadLong(was.diagnostic);
  stream.ReadShort(was.orientation);
  stream.ReadLong(was.method);
  // Read through the scale manager, unlike the three values before it, which do not depend on the
  // scale of the model.
  ScaleManager::ReadDouble(scale, stream, 1, was.gap);
  if (result_) pack.AddCurve(result_, ReportUsefulLimits());
  const Record is = MakeRecord();
  // Geometry, diagnostic, orientation and method must all agree; one difference makes the replay
  // fail.
  return pack.Compare(&recorded, &out) != VekCheckError && was.diagnostic == is.diagnostic &&
         was.orientation == is.orientation && was.method == is.method;
}

void VekEdgeCurveOffset::Dump(VekOzmOutput& out) {
  constexpr int kNameAndTag = 3;
  out << "Init EdgeCurve: ";
  VekOzmName(edgeCurve_, out, kNameAndTag);
  out << "\nOffset surfaces: ";
  VekOzmName(offsets_[0], out, kNameAndTag);
  // The comma joins both outputs into one statement, so the condition covers the name as well.
  if (offsets_[1]) out << " and ", VekOzmName(offsets_[1], out, kNameAndTag);
  out << "\nUseLimits: ( " << useful_.GetLowParam() << " , " << useful_.GetHighParam() << " )\n";
}

// Serves both dumps, that of the operator's own result and that of a recorded one, and therefore
// works from the arguments alone.
void VekEdgeCurveOffset::Tell(VekOzmOutput& out, const Record& record, const VekEdgeCurve* curve) {
  out << "Output EdgeCurve: ";
  if (curve) VekOzmName(curve, out, 3);
  out << "\nGeometric check on output EdgeCurve: "
      << (record.diagnostic == Unknown                   ? "Unknown"
          : record.diagnostic == Valid                   ? "Valid"
          : record.diagnostic == EqualExtremReportParams ? "EqualExtremReportParams"
                                                         : "")
      << "\n";
  // Zero also appears for a run without a result, because GetRelativeOrientation starts from that
  // value.
  if (record.orientation == 0)
    out << " *** BAD ORIENTATION : RELATIVE ORIENTATION IS NULL (DEFAULT VALUE) *** \n";
  else
    out << "Relative orientation is " << (record.orientation > 0 ? "positive\n" : "negative\n");
  out << "\n";
  if (!curve) return;
  // The places in this table are the numeric values of the method, which also stand in the
  // records, so the order must not change.
  const char* const methods[4] = {" *** no computation performed *** ", " EdgeCurveComputation ", " CreateSimCurve ",
                                  " CloneManager "};
  // A method read from a stream may be any number, hence the check before it is used as an index.
  if (record.method >= 0 && record.method < 4)
    out << " EdgeCurveOffset computed with following method : " << methods[record.method] << "\n";
  if (record.gap >= 0) out << " EdgeCurveOffset maximum gap = " << record.gap << "\n";
}

void VekEdgeCurveOffset::DumpOutput(VekOzmOutput& out) { Tell(out, MakeRecord(), result_); }

void VekEdgeCurveOffset::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  VekGeometryPack recorded(configuration_.Get(), nullptr);
  recorded.UnStream(stream, VekBoolean(ScaleManager::GetScaleManager(this) != nullptr));
  Record record;
  stream.ReadLong(record.diagnostic);
  stream.ReadShort(record.orientation);
  stream.ReadLong(record.method);
  stream.ReadDouble(record.gap);
  // A recorded curve that is not an edge curve becomes null here, and Tell then leaves out method
  // and gap.
  Tell(out, record, recorded.GetNumberOfCurves() > 0 ? dynamic_cast<VekEdgeCurve*>(recorded.GetCurve()) : nullptr);
}
