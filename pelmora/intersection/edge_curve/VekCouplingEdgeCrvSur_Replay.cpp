// Record, replay and dumps of the coupling of an edge curve with a surface.

#include <memory>
#include <vector>

#include "VekEdgeCurve.h"
#include "VekExtOzmReplay.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekString.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/intersection/VekCouplingEdgeCrvSur.h"

using ScaleManager = VekGeoQBRScaleManager;

// From version 3 on, a record has the curve that carries each point, and the marks; from 4 on the gap at the points and
// the configuration, and its results have a pack whenever there is a merged curve.
static constexpr short kWithCarriers = 3, kWithGap = 4;

// The id is a function static, so the returned pointer stays valid after the call. Its text is the
// same name under which the loader below is registered.
const VekString* VekCouplingEdgeCrvSur::GetDefaultOperatorId() {
  static const VekString id("VekCouplingEdgeCrvSur");
  return &id;
}

// Writes the fields in the order in which the loader below reads them back, so a change here needs
// the same change there and a new version number. Later additions stand at the end, which lets the
// loader stop early on an older record.
void VekCouplingEdgeCrvSur::WriteInput(VekOzmStream& stream) {
  // The two points come last because they may be absent: leaving them out does not move the first
  // six objects, which the loader finds by position.
  const VekGeometry* const all[8] = {edgeCurve_, ends_[0], ends_[1],   curves_[0],
                                     curves_[1], surface_, points_[0], points_[1]};
  std::vector<VekGeometry*> given;
  // Null objects are left out, so the count must go into the stream ahead of the list. With both
  // points null it is 6, with both given 8.
  for (const VekGeometry* const geometry : all)
    if (geometry) given.push_back(const_cast<VekGeometry*>(geometry));
  stream.WriteLong(static_cast<int>(given.size()), "NbGeometry");
  stream.WriteGeometryZ9(given.data(), static_cast<int>(given.size()), "InputGeometry");
  stream.WriteSurParam(onSurface_[0], surface_, "_InputSurParam[0]");
  stream.WriteSurParam(onSurface_[1], surface_, "_InputSurParam[1]");
  stream.WriteLong(carriers_[0], " _Index[0] ");
  stream.WriteLong(carriers_[1], " _Index[1] ");
  stream.WriteBoolean(isConfused_[0], " _ConfusionPOEC[0] ");
  stream.WriteBoolean(isConfused_[1], " _ConfusionPOEC[1] ");
  stream.WriteBoolean(isTangent_, "_LogicalTangentCase");
  stream.WriteDouble(gapAtPoints_);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
}

// Rebuilds the operator from a record written by WriteInput. It returns null when the geometry is
// missing, when there are fewer than six objects, or when one of the first six has an unexpected
// type.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekCouplingEdgeCrvSur(VekOzmStream& stream, short, short version) {
  const int count = stream.Read<int>();
  VekScaledInput input(stream, "InputGeometry", "VekCouplingEdgeCrvSur", count);
  // Six objects are the least that can work: the edge curve, its two ends, two curves and the
  // surface. The check also keeps the fixed indices 0 to 5 below within the list.
  if (!input.geometry || count < 6) return nullptr;
  auto* const edge = dynamic_cast<VekEdgeCurve*>(input.all[0]);
  VekPointOnEdgeCurve *ends[2], *points[2];
  VekCurve* curves[2];
  for (size_t i = 0; i < 2; ++i) {
    ends[i] = dynamic_cast<VekPointOnEdgeCurve*>(input.all[1 + i]);
    curves[i] = dynamic_cast<VekCurve*>(input.all[3 + i]);
    // A record before version 3 that lacks a point uses the end on the same side instead; a later
    // one keeps it null. For example, with 6 objects and version 2, index 6 is past the list and
    // points[0] becomes ends[0].
    points[i] = 6 + i < input.all.size()  ? dynamic_cast<VekPointOnEdgeCurve*>(input.all[6 + i])
                : version < kWithCarriers ? ends[i]
                                          : nullptr;
  }
  auto* const surface = dynamic_cast<VekSurface*>(input.all[5]);
  if (VekReportIf(!edge || !ends[0] || !ends[1] || !curves[0] || !curves[1] || !surface)) return nullptr;
  ScaleManager* const scale = input.scale.get();
  VekSurParam places[2];
  for (VekSurParam& place : places) ScaleManager::ReadSurParam(scale, stream, surface, place);
  // These defaults stand for records before version 3: the first point is carried by the first
  // curve, the second by the second, and no mark is set.
  int carriers[2] = {0, 1};
  uchar isConfused[2] = {0, 0}, isTangent = 0;
  if (version >= kWithCarriers) {
    for (int& carrier : carriers) stream.ReadLong(carrier);
    for (uchar& mark : isConfused) stream.ReadBoolean(mark);
    stream.ReadBoolean(isTangent);
  }
  double gap = 0;
  VekSoftwareConfiguration* configuration = nullptr;
  if (version >= kWithGap) {
    // The gap is read through the scale manager, like the surface parameters above, while the
    // carriers and marks are plain values that need no scaling.
    ScaleManager::ReadDouble(scale, stream, 1, gap);
    VekExtOzmReplay::UnStreamConfig(stream, configuration);
  }
  auto op = std::make_unique<VekCouplingEdgeCrvSur>(input.factory, configuration, edge, ends[0], ends[1], curves[0],
                                                    curves[1], surface);
  // A first carrier other than 0 or 1 means that no point data is set at all. A second one out of
  // that range only gives a null curve: carriers 1 and -1 pass curves[1] and nullptr. The test
  // also guards the array index.
  if (carriers[0] == 0 || carriers[0] == 1)
    op->SetInputData(points[0], curves[carriers[0]], places[0], points[1],
                     carriers[1] == 0 || carriers[1] == 1 ? curves[carriers[1]] : nullptr, places[1]);
  // The mark is handed over by point and not by index, so it relies on points[] as filled above,
  // including the ends that replace missing points in old records.
  for (int i = 0; i < 2; ++i)
    if (isConfused[i]) op->SetConfusionPoint(points[i]);
  op->SetTangentCase(isTangent);
  op->SetGapVertex(gap);
  return input.HandOver(std::move(op));
}
// Registration happens during static initialization. The version given here is the newest layout
// the loader knows, so it has to grow together with WriteInput.
static const VekReplayLoader loader("VekCouplingEdgeCrvSur", &VekLoadVekCouplingEdgeCrvSur, kWithGap);

// Used for both writing and validating, so that the two packs hold their curves in the same order:
// first the curve on the surface, then the merged one.
void VekCouplingEdgeCrvSur::Fill(VekGeometryPack& pack) {
  VekPCurve* onSurface = nullptr;
  // GetMergedCurve also sets onSurface through its argument. When the curves are not distinct it
  // is not called, both pointers stay null and the pack stays empty.
  VekEdgeCurve* const merged = areDistinct_ ? GetMergedCurve(onSurface) : nullptr;
  if (onSurface) pack.AddCurve(onSurface);
  if (merged) pack.AddCurve(merged);
}

void VekCouplingEdgeCrvSur::WriteOutput(VekOzmStream& stream) {
  stream.WriteBoolean(isCoupled_);
  // An uncoupled result consists of the flag alone; ValidateOutput likewise stops reading after a
  // false flag.
  if (!isCoupled_) return;
  VekGeometryPack pack(configuration_.Get(), GetFactory());
  Fill(pack);
  pack.Stream(stream);
}

// Returns 1 when the recorded result agrees with the present one. The flags are compared first,
// because a pack follows only if the coupling succeeded.
uchar VekCouplingEdgeCrvSur::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  const bool wasCoupled = stream.Read<bool>();
  if ((wasCoupled != 0) != isCoupled_) return 0;
  if (!isCoupled_ || version < kWithGap) return 1;  // older records have a pack only at times
  // The recorded pack gets no factory, since its geometry is read from the stream, while the
  // present one is filled from this operator's own results.
  VekGeometryPack recorded(configuration_.Get(), nullptr), pack(configuration_.Get(), GetFactory());
  recorded.UnStream(stream, VekBoolean(ScaleManager::GetScaleManager(this) != nullptr));
  Fill(pack);
  const double resolution = GetModelTolerance().Resolution();
  // Both limits follow the model's resolution: at a resolution of 0.001 the values passed are 0.1
  // and 0.001.
  return pack.Compare(&recorded, &out, 100 * resolution, resolution) == VekCheckOK;
}

void VekCouplingEdgeCrvSur::Dump(VekOzmOutput& out) {
  VekGeoOpDebug::Dump_OzmReplay_OperatorInfo(this, out, configuration_.Get());
  // Prints one line for an object and nothing for a null one. The pair of parameters is added only
  // if a point is given and has a parameter on both curves.
  const auto tell = [&](const char* name, const VekGeometry* geometry, const VekPointOnEdgeCurve* point) {
    if (!geometry) return;
    out << name << VekGeoOpDebug::StringForID(geometry);
    VekCrvParam on[2];
    if (point && point->GetParam(curves_[0], on[0]) && point->GetParam(curves_[1], on[1]))
      out << " (" << on[0].GetParam() << " ; " << on[1].GetParam() << ")";
    out << "\n";
  };
  tell(" Crv1 = ", curves_[0], nullptr), tell(" Crv2 = ", curves_[1], nullptr), tell(" ECrv = ", edgeCurve_, nullptr);
  tell(" StartECrv = ", ends_[0], ends_[0]), tell(" EndECrv = ", ends_[1], ends_[1]);
  tell(" Surface = ", surface_, nullptr);
  tell(" POEC[0] = ", points_[0], points_[0]), tell(" POEC[1] = ", points_[1], points_[1]);
  const auto text = [](bool value) { return value ? "TRUE" : "FALSE"; };
  out << " _Index[0] = " << carriers_[0] << "  ;;   _Index[1] " << carriers_[1]
      << "\n _ConfusionPOEC[0] = " << text(isConfused_[0]) << "  ;;   _ConfusionPOEC[1] " << text(isConfused_[1])
      << "\n _LogicalTangentCase = " << text(isTangent_) << "\n";
}

void VekCouplingEdgeCrvSur::DumpOutput(VekOzmOutput& out) {
  VekPCurve* onSurface = nullptr;
  // Asks for the merged curve under the same condition as Fill, so the dump shows the curves that
  // a record would hold.
  const VekEdgeCurve* const merged = areDistinct_ ? GetMergedCurve(onSurface) : nullptr;
  out << "Coupling? " << (isCoupled_ ? "TRUE" : "FALSE") << "\n\n";
  if (merged) out << "Output EC    : " << VekGeoOpDebug::StringForID(merged) << "\n";
  if (onSurface) out << "Output pCurve: " << VekGeoOpDebug::StringForID(onSurface) << "\n";
}

void VekCouplingEdgeCrvSur::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  // Only the flag is taken from the stream. The curve and the points printed below are those that
  // this operator holds.
  const bool wasCoupled = stream.Read<bool>();
  out << "lecoupling   = " << static_cast<int>(wasCoupled) << "\n";
  if (!wasCoupled) return;
  if (merged_)
    out << "Edgecurve " << VekGeoOpDebug::StringForID(merged_) << "\n";
  else
    out << "Edgecurve not created \n";
  for (int i = 0; i < 2; ++i) {
    out << "POEC[" << i << "] ";
    if (corresponding_[i])
      out << VekGeoOpDebug::StringForID(corresponding_[i]) << "\n";
    else
      out << "not created \n";
  }
}
