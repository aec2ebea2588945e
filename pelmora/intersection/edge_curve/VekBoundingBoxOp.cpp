/*
 * Computes the box around the part of a surface that lies within given limits, and lets that
 * operation be recorded, replayed and compared. The input goes to a stream, from which the load
 * function builds an equal operator. The output is written the same way and is later read back to
 * be judged against the present box. Writer and reader of each pair must agree on order and types,
 * as the stream is read strictly in sequence.
 */
#include "pelmora/intersection/VekBoundingBoxOp.h"

#include <algorithm>
#include <memory>

#include "VekExtOzmReplay.h"
#include "VekFactoryTools.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmVersionLevels.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekSurface.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"

using ScaleManager = VekGeoQBRScaleManager;

VekBoundingBoxOp::VekBoundingBoxOp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface)
    : VekGeoOperator(factory), configuration_(configuration), surface_(surface) {
  VekExtGeoOperator::SetConfig(this, configuration, VekOzmVersionLevel_GeometryOperator_GetSoftwareConfig);
  // The whole surface is the default, and limits set later replace it. Without a surface the
  // limits stay as default constructed.
  if (VekIsGiven(surface)) limits_ = surface->GetLimits();
}

VEK_CLASS_RECORD(VekBoundingBoxOp, VekGeoOperator)

int VekBoundingBoxOp::RunOperator() {
  // Cleared first, so that a run with no surface or with empty limits leaves no box from an
  // earlier run.
  box_ = VekMathBox();
  if (!VekReportMissing(surface_) && !limits_.IsEmpty()) surface_->GetBoundingBox(limits_, box_);
  return 0;
}

// --- Record

namespace {

// The stored form of a box: one range per axis, lower end first.
struct Record {
  bool isEmpty;
  double extents[3][2];
};

Record MakeRecord(const VekMathBox& box) {
  // The extents start as zeros and stay so for an empty box, whose extremities are not asked for.
  Record record = {box.IsEmpty() != 0, {}};
  if (record.isEmpty) return record;
  box.GetExtremities(record.extents[0][0], record.extents[0][1], record.extents[1][0], record.extents[1][1],
                     record.extents[2][0], record.extents[2][1]);
  return record;
}

// Mirrors WriteOutput: the flag as a short, then six doubles that pass through the scale manager.
Record Read(VekOzmStream& stream, ScaleManager* scale) {
  Record record;
  record.isEmpty = stream.Read<short>() != 0;
  for (auto& extent : record.extents)
    for (double& end : extent) ScaleManager::ReadDouble(scale, stream, 1, end);
  return record;
}

}  // namespace

const VekString* VekBoundingBoxOp::GetOperatorId() { return VekIdOf<"VekBoundingBoxOp">(); }
VekGeoOpTimer* VekBoundingBoxOp::GetTimer() { return VekTimerOf<"VekBoundingBoxOp">(); }

void VekBoundingBoxOp::WriteInput(VekOzmStream& stream) {
  // The stream takes the address of a VekGeometry pointer, and a pointer to a VekSurface pointer
  // does not convert to that, hence the local copy.
  VekGeometry* const surface = surface_;
  stream.WriteGeometryZ9(&surface, 1, "InputGeometry");
  double low[2] = {0, 0}, high[2] = {0, 0};
  if (!limits_.IsEmpty()) limits_.GetExtremities(low[0], low[1], high[0], high[1]);
  // The four numbers follow even when the limits are empty, as zeros, so that the record has the
  // same length in both cases.
  stream.WriteShort(limits_.IsEmpty());
  // Writes the range of u, then that of v. Limits from (0,5) to (2,7) give 0, 2, 5, 7, which the
  // load function reads as ends {0,2} and {5,7} and turns back into the corners (0,5) and (2,7).
  for (int k = 0; k < 2; ++k) stream.WriteDouble(low[k]), stream.WriteDouble(high[k]);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekBoundingBoxOp(VekOzmStream& stream, short, short) {
  VekScaledInput input(stream, "InputGeometry", "VekBoundingBoxOp");
  // The type is tested before the geometry is taken as a surface.
  if (VekReportIf(!input.geometry || !input.geometry->IsATypeOf(VekSurface::kType))) return nullptr;
  auto* const surface = VekReadAs<VekSurface>(input.geometry);
  const short isEmpty = stream.Read<short>();
  double ends[2][2];
  for (auto& range : ends)
    for (double& end : range) ScaleManager::ReadDouble(input.scale.get(), stream, 1, end);
  VekSurLimits limits;
  // Empty limits must stay default constructed: corners made from the stored zeros would describe
  // a place instead.
  if (!isEmpty)
    limits =
        VekSurLimits(surface->CreateParam(ends[0][0], ends[1][0]), surface->CreateParam(ends[0][1], ends[1][1]), 1);
  auto op = std::make_unique<VekBoundingBoxOp>(input.factory, nullptr, surface);
  // Replaces the limits of the whole surface that the constructor has set.
  op->SetLimits(limits);
  return input.HandOver(std::move(op));
}
static const VekReplayLoader loader("VekBoundingBoxOp", &VekLoadVekBoundingBoxOp, 1);

void VekBoundingBoxOp::WriteOutput(VekOzmStream& stream) {
  const Record record = MakeRecord(box_);
  stream.WriteShort(record.isEmpty);
  for (const auto& extent : record.extents)
    for (const double end : extent) stream.WriteDouble(end);
}

// Boxes may be computed more or less tightly, but must hold the surface.
uchar VekBoundingBoxOp::ValidateOutput(VekOzmStream& stream, VekOzmOutput&, int) {
  constexpr double kTightest = 0.9, kWidest = 1.5;
  constexpr int kSteps = 4;
  const Record recorded = Read(stream, ScaleManager::GetScaleManager(this)), present = MakeRecord(box_);
  // Where one box is empty and the other is not, there are no widths to compare.
  if (recorded.isEmpty != present.isEmpty) return 0;
  const double epsg = GetModelTolerance().Epsg();
  for (int k = 0; k < 3 && !present.isEmpty; ++k) {
    const double was = recorded.extents[k][1] - recorded.extents[k][0],
                 is = present.extents[k][1] - present.extents[k][0];
    // For a recorded width of 10 the present one may be from 9 to 15, widened by epsg at both
    // ends. The term also keeps flat boxes, of width near 0, from failing on rounding.
    if (is < kTightest * was - epsg || is > kWidest * was + epsg) return 0;
  }
  if (limits_.IsEmpty()) return 1;
  if (VekReportMissing(surface_)) return 0;
  for (int i = 0; i <= kSteps; ++i)
    for (int j = 0; j <= kSteps; ++j) {
      VekSurParam at;
      // Ratios 0, 0.25, 0.5, 0.75 and 1 in both directions give 25 places, those on the borders of
      // the limits included.
      at.SetParam(i / double{kSteps}, j / double{kSteps}, limits_);
      const VekMathPoint point = surface_->EvalPoint(at);
      for (int k = 0; k < 3; ++k)
        if (point[k] < present.extents[k][0] - epsg || point[k] > present.extents[k][1] + epsg) return 0;
    }
  return 1;
}

void VekBoundingBoxOp::Dump(VekOzmOutput& out) {
  VekGeoOperator::Dump(out);
  double u0 = 0, v0 = 0, u1 = 0, v1 = 0;
  if (!limits_.IsEmpty()) limits_.GetExtremities(u0, v0, u1, v1);
  out << "Surface = " << VekGeoOpDebug::StringForID(surface_) << "\nLimits : u : (" << u0 << "," << u1
      << ")\n         v : (" << v0 << "," << v1 << ")\n";
}

// Shows the recorded box from the stream, not the one held in box_.
void VekBoundingBoxOp::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const Record record = Read(stream, ScaleManager::GetScaleManager(this));
  out << "Output box : \n";
  for (const auto& extent : record.extents) out << "    (" << extent[0] << "," << extent[1] << ")\n";
  out << "Box empty = " << static_cast<int>(record.isEmpty) << "\n";
}
