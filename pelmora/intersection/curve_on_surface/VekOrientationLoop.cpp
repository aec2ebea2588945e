/*
 * Finds the sense in which a loop of curves on a surface runs, as the sign of its area in the
 * parameter plane. RunOperator collects the pieces, lets VekLoopParts chain them and stores area
 * and orientation; the output methods then write, print or compare the orientation alone. For
 * replay, the loader rebuilds the operator from the input that WriteInput recorded.
 */
#include "pelmora/intersection/VekOrientationLoop.h"

#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekLoopParts.h"
#include "VekLoopRecord.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekReportIf.h"
#include "pelmora/factories/CurveToolsFactories.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/framework/VekRequireFinite.h"

VEK_CLASS_RECORD(VekOrientationLoop, VekGeoOperator)

VekOrientationLoop::VekOrientationLoop(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int n,
                                       const VekPCurve* const* curves, const VekCrvParam* starts,
                                       const VekCrvParam* ends)
    : VekGeoOperator(factory), configuration_(configuration), n_(n), curves_(curves), starts_(starts), ends_(ends) {}

VekOrientationLoop::VekOrientationLoop(VekGeoFactory* factory, int n, const VekPCurve* const* curves,
                                       const VekCrvParam* starts, const VekCrvParam* ends)
    : VekOrientationLoop(factory, nullptr, n, curves, starts, ends) {}

VekOrientationLoop::~VekOrientationLoop() = default;

const VekString* VekOrientationLoop::GetOperatorId() { return VekIdOf<"VekOrientationLoop">(); }

// Both results are cleared first, so a run that returns 1 for missing input leaves 0 and not the
// values of an earlier run.
int VekOrientationLoop::RunOperator() {
  orientation_ = 0, area_ = 0;
  std::vector<VekLoopPiece> pieces;
  if (!VekCollectPieces(n_, curves_, starts_, ends_, pieces)) return 1;
  // Done before Prepare, which evaluates the curves at these bounds.
  for (const VekLoopPiece& piece : pieces) VekRequireFinite(*this, "VekCrvParam", piece.start, piece.end);
  VekLoopParts loop;
  loop.Prepare(configuration_.Get(), pieces);
  area_ = loop.GetArea();
  // GetArea rounds a vanishing area to exactly 0, so no tolerance is needed here. Orientation 0
  // also covers a loop without parts and a figure of eight whose lobes cancel.
  orientation_ = area_ > 0 ? 1 : area_ < 0 ? -1 : 0;
  return 0;
}

// Checks the count and the arrays but not the single curves; a null among those shows up in
// RunOperator. The constructor gets the arrays without copying their contents, so they must stay
// alive until the operator has run and been recorded.
VekOrientationLoop* VekCreateOrientationLoop(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int n,
                                             const VekPCurve* const* curves, const VekCrvParam* starts,
                                             const VekCrvParam* ends) {
  if (VekReportIf(!factory || n <= 0 || !curves || !starts || !ends)) return nullptr;
  return new VekOrientationLoop(factory, configuration, n, curves, starts, ends);
}

// --- Record, replay and dumps

void VekOrientationLoop::WriteInput(VekOzmStream& stream) { VekWriteLoop(stream, n_, curves_, starts_, ends_); }

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekOrientationLoop(VekOzmStream& stream, short, short) {
  const VekLoopRecord record(stream, "VekOrientationLoop");
  // A null here covers each way in which reading the record can fail.
  if (!record.curves) return nullptr;
  // The record is local, but its arrays belong to the replay by now, so the operator may keep
  // pointing to them.
  return record.input->HandOver(std::make_unique<VekOrientationLoop>(record.input->factory, nullptr, record.n,
                                                                     record.curves, record.starts, record.ends));
}
static const VekReplayLoader loader("VekOrientationLoop", &VekLoadVekOrientationLoop, 1);

void VekOrientationLoop::Dump(VekOzmOutput& out) {
  out << "Number of PCurves = " << n_ << "\n";
  for (int i = 0; i < n_; ++i)
    out << VekGeoOpDebug::StringForID(curves_[i]) << " from " << starts_[i].GetParam() << " to " << ends_[i].GetParam()
        << "\n";
}

// The area is not recorded. DumpOutput and ValidateOutput each read back this single number, so a
// change here must be made there too.
void VekOrientationLoop::WriteOutput(VekOzmStream& stream) { stream.WriteLong(orientation_); }

void VekOrientationLoop::DumpOutput(VekOzmOutput& out) { out << "Orientation: " << orientation_ << "\n"; }

void VekOrientationLoop::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  out << "Orientation: " << stream.Read<int>() << "\n";
}

// Compares the recorded value with orientation_, so the operator must have run before.
uchar VekOrientationLoop::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const bool agrees = stream.Read<int>() == orientation_;
  out << (agrees ? "Check OK: computed orientation agrees with reference orientation.\n"
                 : "Check KO: computed orientation differs from reference orientation.\n");
  return agrees;
}
