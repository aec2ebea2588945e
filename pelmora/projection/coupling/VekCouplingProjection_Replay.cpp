// Record, replay and dumps of the coupling of edges.

#include <memory>

#include "VekEdgeCurve.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekMathDirection.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekPackedInput.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekTimerOf.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/projection/VekCouplingProjection.h"

const VekString* VekCouplingProjection::GetOperatorId() { return VekIdOf<"VekCouplingProjection">(); }
VekGeoOpTimer* VekCouplingProjection::GetTimer() { return VekTimerOf<"VekCouplingProjection">(); }

void VekCouplingProjection::WriteInput(VekOzmStream& stream) {
  // Read accepts nothing but four curves, so an input without all of them is not written.
  if (!toProject_ || !border_ || !images_[0] || !images_[1]) return VekOzmnull();
  const VekPointOnEdgeCurve* const points[] = {points_[0],         points_[1],          onBorder_[0],
                                               onBorder_[1],       limitsToProject_[0], limitsToProject_[1],
                                               limitsOnBorder_[0], limitsOnBorder_[1]};
  VekGeometryPack pack(configuration_.Get(), nullptr);
  for (const VekCurve* curve : std::initializer_list<const VekCurve*>{toProject_, border_, images_[0], images_[1]})
    pack.AddCurve(curve, curve->GetLimits());
  // Missing points are left out of the pack, and the flags written further down tell Read which
  // slots to fill. If only points_[0] and onBorder_[1] are given, the pack holds two points and
  // the flags are 1, 0, 0, 1, 0, 0, 0, 0.
  for (const VekPointOnEdgeCurve* point : points)
    if (point) pack.AddPoint(point);
  pack.Stream(stream);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  for (const VekPointOnEdgeCurve* point : points) stream.WriteBoolean(point != nullptr);
  stream.WriteBoolean(direction_.has_value());
  // Three numbers are written even without a direction, so that the layout of the stream does not
  // depend on it.
  for (int c = 0; c < 3; ++c) stream.WriteDouble(direction_ ? (*direction_)[c] : 0);
}

// Takes everything in the order in which WriteInput puts it: pack, configuration, eight flags,
// then the direction. A change to one of the two needs the same change in the other.
VekCouplingProjection* VekCouplingProjection::Read(VekOzmStream& stream) {
  VekPackedInput input(stream, nullptr);
  if (VekReportIf(input.pack.GetNumberOfCurves() != 4)) return nullptr;
  VekCurve* curves[4];
  for (VekCurve*& curve : curves) curve = input.pack.GetCurve();
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  VekPointOnEdgeCurve* points[8] = {};
  for (VekPointOnEdgeCurve*& point : points) {
    // A point is taken from the pack only for a set flag, which keeps the pack in step with the
    // slots. The other slots stay null.
    const bool isGiven = stream.Read<bool>();
    if (isGiven) point = static_cast<VekPointOnEdgeCurve*>(input.pack.GetPoint());
  }
  double d[3];
  const bool hasDirection = stream.Read<bool>();
  for (double& value : d) stream.ReadDouble(value);
  VekMathDirection direction(1, 0, 0);
  // A stored direction of no length is not used to build one, and the x axis stands in for it.
  if (hasDirection && d[0] * d[0] + d[1] * d[1] + d[2] * d[2] > 0) direction = VekMathDirection(d[0], d[1], d[2]);
  auto op = std::make_unique<VekCouplingProjection>(
      input.factory, configuration, static_cast<VekEdgeCurve*>(curves[0]), points[0], points[1],
      static_cast<VekEdgeCurve*>(curves[1]), points[2], points[3], static_cast<VekPCurve*>(curves[2]),
      static_cast<VekPCurve*>(curves[3]), hasDirection ? &direction : nullptr);
  op->SetLimits(op->toProject_, points[4], points[5]);
  // When one edge plays both parts, its limits were set by the call above, and points[6] and
  // points[7] are not used.
  if (op->border_ != op->toProject_) op->SetLimits(op->border_, points[6], points[7]);
  // Ownership of the operator moves into the call, so it must not be used here afterwards.
  return input.HandOver(std::move(op));
}

// C linkage keeps the plain name of the function as its symbol. The two numbers are not used.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekCouplingProjection(VekOzmStream& stream, short, short) {
  return VekCouplingProjection::Read(stream);
}
// Constructed during static initialisation, which ties the operator's name to its load function
// without an explicit call.
static const VekReplayLoader loader("VekCouplingProjection", &VekLoadVekCouplingProjection, 1);

void VekCouplingProjection::WriteOutput(VekOzmStream& stream) {
  // Has to stay first, since ValidateOutput and the dump of a stream read this flag and nothing
  // after it.
  stream.WriteBoolean(isCoupled_);
  VekGeometryPack pack(configuration_.Get(), nullptr);
  VekPointOnEdgeCurve *first = nullptr, *second = nullptr;
  if (const VekEdgeCurve* const edge = GetEdgeCurve(first, second)) {
    pack.AddCurve(edge);
    pack.AddPoint(first), pack.AddPoint(second);
  }
  pack.AddPoint(reached_);
  pack.Stream(stream);
}

uchar VekCouplingProjection::ValidateOutput(VekOzmStream& stream, VekOzmOutput&, int) {
  const bool wasCoupled = stream.Read<bool>();
  // Gives 1 when the recorded and the present run agree on whether there is a coupling. The curve
  // and the points are not compared.
  return (wasCoupled != 0) == (isCoupled_ != 0);
}

namespace {

void Tell(VekOzmOutput& out, const char* label, const VekGeometry* object) {
  // A missing object leaves no line in the dump at all, not even its label.
  if (object) out << label << object->IsA() << "_" << object->GetPersistentTag() << "\n";
}

}  // namespace

void VekCouplingProjection::Dump(VekOzmOutput& out) {
  Tell(out, " ECrvToProject = ", toProject_);
  Tell(out, " POEC1_ToProject =", points_[0]), Tell(out, " POEC2_ToProject =", points_[1]);
  Tell(out, " ECrvBord= ", border_);
  Tell(out, " Bord1= ", images_[0]), Tell(out, " Bord2= ", images_[1]);
  Tell(out, " _POEC1_Bord=", onBorder_[0]), Tell(out, " _POEC2_Bord=", onBorder_[1]);
  Tell(out, " _LimECrvToProject[0]=", limitsToProject_[0]), Tell(out, " _LimECrvToProject[1]=", limitsToProject_[1]);
  Tell(out, " _LimECrv_Bord[0]=", limitsOnBorder_[0]), Tell(out, " _LimECrv_Bord[1]=", limitsOnBorder_[1]);
  // Without a direction the projection is along the normal, shown as "orthogonal".
  if (direction_)
    out << " Direction = [" << (*direction_)[0] << " ; " << (*direction_)[1] << " ; " << (*direction_)[2] << "]\n";
  else
    out << " orthogonal\n";
}

void VekCouplingProjection::DumpOutput(VekOzmOutput& out) {
  out << (isCoupled_ ? "Coupling   found\n" : "Coupling   not found \n");
  VekPointOnEdgeCurve *first = nullptr, *second = nullptr;
  // The edge can be missing although a coupling was found, so it is tested on its own.
  if (const VekEdgeCurve* const edge = GetEdgeCurve(first, second))
    Tell(out, " ECrv ", edge), Tell(out, " Start =", first), Tell(out, " End =", second);
  Tell(out, " PoecToProject= ", reached_);
}

void VekCouplingProjection::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  // Tells what the recorded run found, not this operator, whose own result is not consulted.
  const bool wasCoupled = stream.Read<bool>();
  out << "Version de la stream : " << version << "\n"
      << (wasCoupled ? "Coupling   found\n" : "Coupling   not found \n");
}
