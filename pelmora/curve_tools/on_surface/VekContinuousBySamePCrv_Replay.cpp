/*
 * Records the input and result of the operator, dumps them, and rebuilds the operator from a
 * record. The loader must read what WriteInput wrote in the same order: the count, the geometry,
 * then the configuration. The result is a single boolean, which WriteOutput writes and which
 * ValidateOutput and the stream form of DumpOutput read back.
 */
#include "VekEdgeCurve.h"
#include "VekExtOzmReplay.h"
#include "VekIdOf.h"
#include "VekOzmName.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "pelmora/curve_tools/VekContinuousBySamePCrv.h"
#include "pelmora/factories/CurveToolsFactories.h"
#include "pelmora/framework/VekReplayLoader.h"

const VekString* VekContinuousBySamePCrv::GetOperatorId() { return VekIdOf<"VekContinuousBySamePCrv">(); }

void VekContinuousBySamePCrv::Dump(VekOzmOutput& out) {
  out << "\n Edge Curve 1: \n";
  VekOzmName(edges_[0], out, 3);
  out << "\n Edge Curve 2: \n";
  VekOzmName(edges_[1], out, 3);
}

void VekContinuousBySamePCrv::WriteInput(VekOzmStream& stream) {
  // The loader relies on this order: both edge curves first, then both points.
  VekGeometry* const inputs[] = {edges_[0], edges_[1], points_[0], points_[1]};
  stream.WriteLong(4);
  stream.WriteGeometryZ9(inputs, 4, "InputGeometry");
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
}

void VekContinuousBySamePCrv::WriteOutput(VekOzmStream& stream) { stream.WriteBoolean(continuity_); }

uchar VekContinuousBySamePCrv::ValidateOutput(VekOzmStream& stream, VekOzmOutput&, int) {
  return stream.Read<bool>() == continuity_;
}

static void Tell(VekOzmOutput& out, uchar continuity) {
  out << (continuity ? "\n Continuity  = TRUE" : "\n Continuity = FALSE");
}
void VekContinuousBySamePCrv::DumpOutput(VekOzmOutput& out) { Tell(out, continuity_); }
void VekContinuousBySamePCrv::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  // Shows the value from the record, not continuity_ of this object.
  Tell(out, stream.Read<bool>());
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekContinuousBySamePCrv(VekOzmStream& stream, short, short) {
  const int count = stream.Read<int>();
  if (VekReportIf(count != 4)) return nullptr;
  VekScaledInput input(stream, "InputGeometry", "VekContinuousBySamePCrv", count);
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  if (!input.geometry) return nullptr;
  const auto& all = input.all;
  // Checks each entry before the casts below: indices 0 and 1 must be edge curves, 2 and 3 points
  // on edge curves. One missing or wrong entry gives up the whole replay.
  for (int i = 0; i < 4; ++i)
    if (VekReportIf(!all[size_t(i)] ||
                    !all[size_t(i)]->IsATypeOf(i < 2 ? VekEdgeCurve::kType : VekPointOnEdgeCurve::kType)))
      return nullptr;
  return input.HandOver(std::unique_ptr<VekContinuousBySamePCrv>(VekCreateContinuousBySamePCrv(
      input.factory, configuration, static_cast<VekEdgeCurve*>(all[0]), static_cast<VekEdgeCurve*>(all[1]),
      static_cast<VekPointOnEdgeCurve*>(all[2]), static_cast<VekPointOnEdgeCurve*>(all[3]))));
}
// Registers the loader during static initialisation, under the same name that GetOperatorId gives.
static const VekReplayLoader loader("VekContinuousBySamePCrv", &VekLoadVekContinuousBySamePCrv, 1);
