// Record, replay, check and dumps of stretches of edge curves that are rebuilt as straight curves on a surface.

#include <memory>

#include "VekEdgeCurve.h"
#include "VekEdgeCurveIterator.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekSurface.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/intersection/VekEdgeCurveReconv.h"

using ScaleManager = VekGeoQBRScaleManager;

const VekString* VekEdgeCurveReconv::GetOperatorId() { return VekIdOf<"VekEdgeCurveReconv">(); }

// The values are written without names, so the order here is a contract with
// VekLoadVekEdgeCurveReconv: the count, the five geometries, four doubles per side, two optional
// points, two optional tangents. A change here needs the same change there.
void VekEdgeCurveReconv::WriteInput(VekOzmStream& stream) {
  VekGeometry* geometry[5] = {edgeCurve_, curves_[0], curves_[1], ends_[0], ends_[1]};
  stream.WriteLong(5);
  stream.WriteGeometryZ9(geometry, 5, "InputGeometry");
  for (const VekSurLimits& limits : limits_) {
    double u0 = 0, v0 = 0, u1 = 0, v1 = 0;
    limits.GetExtremities(u0, v0, u1, v1);
    for (const double end : {u0, v0, u1, v1}) stream.WriteDouble(end);
  }
  for (const auto& point : points_) {
    // The flag is written for an absent point too, so that the loader knows whether coordinates
    // follow. With just an end point set, the stream gets false, true and then that point.
    stream.WriteBoolean(point.has_value());
    if (point) stream.WritePoint(*point);
  }
  for (const auto& tangent : tangents_) {
    stream.WriteBoolean(tangent.has_value());
    for (int k = 0; k < 3 && tangent; ++k) stream.WriteDouble((*tangent)[k]);
  }
}

// Rebuilds the operator from what WriteInput recorded, reading in the same order. It gives null,
// before an operator is made, when the geometry is incomplete or of the wrong type.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekEdgeCurveReconv(VekOzmStream& stream, short, short) {
  const int count = stream.Read<int>();
  VekScaledInput input(stream, "InputGeometry", "VekEdgeCurveReconv", count);
  if (!input.geometry || count != 5) return nullptr;
  auto* const edge = dynamic_cast<VekEdgeCurve*>(input.all[0]);
  VekPCurve* curves[2];
  VekPointOnEdgeCurve* ends[2];
  // The positions follow the array in WriteInput: the edge curve at 0, the PCurves at 1 and 2, the
  // end points at 3 and 4.
  for (size_t i = 0; i < 2; ++i)
    curves[i] = dynamic_cast<VekPCurve*>(input.all[1 + i]),
    ends[i] = dynamic_cast<VekPointOnEdgeCurve*>(input.all[3 + i]);
  // A dynamic_cast gives null for an object of another type as well, so one test covers a missing
  // and a wrong object. It must come before the loop below, which asks both curves for their
  // surfaces.
  if (VekReportIf(!edge || !curves[0] || !curves[1] || !ends[0] || !ends[1])) return nullptr;
  ScaleManager* const scale = input.scale.get();
  VekSurLimits limits[2];
  for (int side = 0; side < 2; ++side) {
    double x[4];
    for (double& end : x) ScaleManager::ReadDouble(scale, stream, 1, end);
    limits[side] = VekSurLimits(x[0], x[1], x[2], x[3], curves[side]->GetSurface()->GetParamReference());
  }
  VekMathPoint points[2];
  VekMathVector tangents[2];
  uchar hasPoint[2] = {0, 0}, hasTangent[2] = {0, 0};
  for (int i = 0; i < 2; ++i) {
    stream.ReadBoolean(hasPoint[i]);
    if (hasPoint[i]) ScaleManager::ReadPoint(scale, stream, points[i]);
  }
  for (int i = 0; i < 2; ++i) {
    stream.ReadBoolean(hasTangent[i]);
    double x[3] = {0, 0, 0};
    for (int k = 0; k < 3 && hasTangent[i]; ++k) stream.ReadDouble(x[k]);
    tangents[i] = VekMathVector(x[0], x[1], x[2]);
  }
  auto op = std::make_unique<VekEdgeCurveReconv>(input.factory, nullptr, edge, curves[0], curves[1], limits[0],
                                                 limits[1], ends[0], ends[1]);
  // An absent constraint is passed as null, because the default value that its array slot holds
  // would pass for a given one.
  op->SetConstraints(hasPoint[0] ? &points[0] : nullptr, hasPoint[1] ? &points[1] : nullptr,
                     hasTangent[0] ? &tangents[0] : nullptr, hasTangent[1] ? &tangents[1] : nullptr);
  return input.HandOver(std::move(op));
}
static const VekReplayLoader loader("VekEdgeCurveReconv", &VekLoadVekEdgeCurveReconv, 1);

// A lone false stands for no result; after a true come the count and the five geometries.
// ValidateOutput and the DumpOutput that takes a stream read the flag first and rely on this.
void VekEdgeCurveReconv::WriteOutput(VekOzmStream& stream) {
  stream.WriteBoolean(result_.edgeCurve != nullptr);
  if (!result_.edgeCurve) return;
  VekGeometry* geometry[5] = {result_.edgeCurve, result_.curves[0], result_.curves[1], result_.ends[0],
                              result_.ends[1]};
  stream.WriteLong(5);
  stream.WriteGeometryZ9(geometry, 5, "OutputGeometry");
}

// Compares just whether there was a result then and is one now, so two runs without a result
// match. The count and the geometry stay unread in the stream.
uchar VekEdgeCurveReconv::ValidateOutput(VekOzmStream& stream, VekOzmOutput&, int) {
  return stream.Read<bool>() == (result_.edgeCurve != nullptr);
}

// Checks 1 and 2 end the method when they fail, check 3 decides the returned value, and check 4 is
// merely printed. The first has to stay first, since the others dereference the result.
VekOzmOperator::VekCheckDiagnostic VekEdgeCurveReconv::CheckOutput(VekOzmOutput& out) {
  const auto tell = [&](bool isSound) {
    out << (isSound ? "[OK]\n" : "[ERROR]\n");
    return isSound;
  };
  out << "\n 1. Check that a result was found: ";
  if (!tell(result_.edgeCurve)) return VekCheckError;
  out << "\n 2. Check that the new PCurves belong to the new EdgeCurve: ";
  if (!tell(result_.edgeCurve->IsOwning(result_.curves[0]) && result_.edgeCurve->IsOwning(result_.curves[1])))
    return VekCheckError;
  out << "\n 3. Check that the new PCurves lie on the correct surfaces: ";
  const bool areOnSurfaces = tell(result_.curves[0]->GetSurface() == curves_[0]->GetSurface() &&
                                  result_.curves[1]->GetSurface() == curves_[1]->GetSurface());
  out << "\n 4. Compare the maxgaps of the original edgecurve and the result edgecurve: ";
  // The verdict is dropped here. With an old gap of 0.001 and a new one of 0.002 this prints
  // [ERROR], yet the method still gives VekCheckOK if the surfaces match.
  tell(result_.edgeCurve->GetMaxGap() <= edgeCurve_->GetMaxGap());
  out << " (original gap = " << edgeCurve_->GetMaxGap() << " / new gap = " << result_.edgeCurve->GetMaxGap()
      << ")\n<this check can be wrong - its result is ignored>\n";
  return areOnSurfaces ? VekCheckOK : VekCheckError;
}

void VekEdgeCurveReconv::Dump(VekOzmOutput& out) {
  const auto id = [](const VekGeometry* geometry) { return VekGeoOpDebug::StringForID(geometry); };
  if (!edgeCurve_ || !curves_[0] || !curves_[1]) return VekOzmnull();
  out << "EdgeCurve = " << id(edgeCurve_) << "\nPCurve1 = " << id(curves_[0]) << "\nPCurve2 = " << id(curves_[1])
      << "\n";
  for (int side = 0; side < 2; ++side) {
    double u0 = 0, v0 = 0, u1 = 0, v1 = 0;
    limits_[side].GetExtremities(u0, v0, u1, v1);
    // GetExtremities gives corners but the text shows ranges: the corners (0, 1) and (2, 5) come
    // out as u = ( 0 , 2 ), v = ( 1 , 5 ).
    out << "Support PCurve" << side + 1 << " = " << id(curves_[side]->GetSurface()) << "\n  Limites: u = ( " << u0
        << " , " << u1 << " ), v = ( " << v0 << " , " << v1 << " ).\n";
  }
  out << "StartPOEC = " << id(ends_[0]) << "\nEndPOEC = " << id(ends_[1]) << "\n";
  if (points_[0] || points_[1] || tangents_[0] || tangents_[1]) out << "  Constraints:\n";
  // Generic, because it serves the points as well as the tangents; an absent value prints nothing.
  const auto tell = [&](const char* name, const auto& value) {
    if (value) out << name << (*value)[0] << "  " << (*value)[1] << "  " << (*value)[2] << "\n";
  };
  tell("  StartPoint: ", points_[0]), tell("  EndPoint: ", points_[1]);
  tell("  StartTangent: ", tangents_[0]), tell("  EndTangent: ", tangents_[1]);
}

// Shared by both DumpOutput methods, so that a live and a recorded result read alike. The names
// match the order of the array in WriteOutput.
static void Tell(VekOzmOutput& out, const VekGeometry* const objects[5]) {
  const char* const names[5] = {
      "New edge curve = ", "New PCurve 1 = ", "New PCurve 2 = ", "New StartPOEC = ", "New EndPOEC = "};
  for (int i = 0; i < 5; ++i) out << names[i] << VekGeoOpDebug::StringForID(objects[i]) << "\n";
}

void VekEdgeCurveReconv::DumpOutput(VekOzmOutput& out) {
  const VekGeometry* const objects[5] = {result_.edgeCurve, result_.curves[0], result_.curves[1], result_.ends[0],
                                         result_.ends[1]};
  if (result_.edgeCurve)
    Tell(out, objects);
  else
    out << "No result edge curve\n";
}

// Prints the result recorded in the stream, not the one in result_. A false flag must end the
// method, as WriteOutput puts nothing after it.
void VekEdgeCurveReconv::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  if (!stream.Read<bool>()) {
    out << "No result edge curve\n";
    return;
  }
  stream.Read<int>();  // their number, which is known
  VekGeometry* objects[5] = {};
  stream.ReadGeometryZ9(objects, 5, "OutputGeometry");
  Tell(out, objects);
}
