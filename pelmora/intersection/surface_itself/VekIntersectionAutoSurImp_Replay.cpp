// Record, replay and dumps of the self-intersection of a surface.

#include <memory>

#include "VekCartesianPoint.h"
#include "VekEdgeCurve.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekMathConstants.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekSelfIntersection.h"
#include "VekSurSurState.h"
#include "VekSurface.h"
#include "VekTimerOf.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/intersection/VekIntersectionAutoSurImp.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasPasses = 2, kHasPlaces = 3, kHasFilters = 4, kNewest = 4 };

}  // namespace

using ScaleManager = VekGeoQBRScaleManager;

const VekString* VekIntersectionAutoSurImp::GetOperatorId() { return VekIdOf<"VekIntersectionAutoSurImp">(); }
VekGeoOpTimer* VekIntersectionAutoSurImp::GetTimer() { return VekTimerOf<"VekIntersectionAutoSurImp">(); }

// --- Inputs. Four values belong to a former search, which merged patches. They are still written.

void VekIntersectionAutoSurImp::WriteInput(VekOzmStream& stream) {
  // The order is part of the format: the loader reads the configuration first, then the geometry,
  // and ReadInput takes the limits and the rest.
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  VekGeometry* const geometry = surface_;
  stream.WriteGeometryZ9(&geometry, 1);
  stream.WriteSurLimits(limits_, surface_);
  // ReadInput reads these four and drops them. They must keep their types and order, or whatever
  // is read after them would be shifted.
  stream.WriteShort(5);
  stream.WriteDouble(45 * VekDegreeToRadian);
  stream.WriteBoolean(1);
  stream.WriteBoolean(1);
}

void VekIntersectionAutoSurImp::ReadInput(VekOzmStream& stream, int version, VekGeoQBRScaleManager* scale) {
  // Attached to the operator first, because ValidateOutput fetches it from there and the
  // destructor has it deleted.
  ScaleManager::SetScaleManager(this, scale);
  ScaleManager::ReadSurLimits(scale, stream, surface_, limits_);
  short passes;
  double angle;
  uchar filter;
  // A record of version 1 has none of the four values, one of version 2 or 3 only the short and
  // the double, and one of version 4 the two booleans as well. Reading an item that the version
  // lacks would eat into the next one.
  if (version >= kHasPasses) stream.ReadShort(passes), stream.ReadDouble(angle);
  for (int i = 0; i < 2 && version >= kHasFilters; ++i) stream.ReadBoolean(filter);
}

// Rebuilds an operator from a record, ready to run. The caller owns the result; it is null when
// the recorded geometry is no surface.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekIntersectionAutoSurImp(VekOzmStream& stream, short, short version) {
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  VekScaledInput input(stream, "", "VekIntersectionAutoSur");
  if (VekReportIf(!input.geometry || !input.geometry->IsATypeOf(VekSurface::kType))) return nullptr;
  auto op =
      std::make_unique<VekIntersectionAutoSurImp>(input.factory, configuration, VekReadAs<VekSurface>(input.geometry));
  // The constructor has set the surface's own limits; the recorded ones replace them here. The
  // scale manager is released because the operator is answerable for it from now on.
  op->ReadInput(stream, version, input.scale.release());
  return op.release();
}
// Registers the loader when the library is loaded, under the operator's name. Whoever changes what
// is written has to raise kNewest and let the readers ask for the new version, or older records
// would be misread.
static const VekReplayLoader loader("VekIntersectionAutoSurImp", &VekLoadVekIntersectionAutoSurImp, kNewest);

// --- Results

void VekIntersectionAutoSurImp::WriteCurvesToPack(VekGeometryPack* pack) {
  // WriteOutput and ValidateOutput both fill their packs here, so that recorded and current curves
  // come in the same order.
  if (!pack || !answer_) return;
  for (const VekSurSurCurveRef& curve : answer_->GetState().curves) pack->AddCurve(curve->GetEdgeCurve(1));
}

void VekIntersectionAutoSurImp::WriteOutput(VekOzmStream& stream) {
  // The counts come first, since they tell a reader how much follows. Regions are recorded by
  // their number alone.
  for (const int count : {GetNumberOfPoints(), GetNumberOfCurves(), GetNumberOfSurfaces()}) stream.WriteLong(count);
  if (!answer_) return;
  for (const auto& point : answer_->GetState().points)
    for (int i = 0; i < 2; ++i) stream.WriteSurParam(point->GetParam(i), surface_);
  // Without curves no pack is written, and ValidateOutput stops at the same point.
  if (GetNumberOfCurves() == 0) return;
  VekGeometryPack pack(configuration_.Get(), nullptr);
  WriteCurvesToPack(&pack);
  pack.Stream(stream);
}

// Reads what WriteOutput has written, in step with it, and compares it with the present results.
// Returns 1 when they agree.
uchar VekIntersectionAutoSurImp::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  ScaleManager* const scale = ScaleManager::GetScaleManager(this);
  // Here the record is accepted without reading or comparing anything.
  if (scale && ScaleManager::IsClosedConfig(configuration_.Get(), out)) return 1;
  // A wrong count ends the comparison at once: the loops below run over the present results and
  // would read the stream out of step.
  for (const int count : {GetNumberOfPoints(), GetNumberOfCurves(), GetNumberOfSurfaces()})
    if (stream.Read<int>() != count) return 0;
  if (!answer_) return 1;
  // With a resolution of 0.001, a place 0.0008 away passes, one 0.003 away gives a warning and one
  // 0.006 away an error. The warning makes the result invalid too.
  const double warning = GetFactory()->GetResolution(), error = 5 * warning;
  uchar isValid = 1;
  // For versions before 3 no places are read, so the points are compared by their number only.
  for (const auto& point : answer_->GetState().points)
    for (int i = 0; i < 2 && version >= kHasPlaces; ++i) {
      const VekSurParam recorded = ScaleManager::ReadSurParam(scale, stream, surface_);
      const double apart = recorded.DistanceTo(point->GetParam(i));
      if (apart <= warning) continue;
      out << (apart > error ? " !! Error !! : point solutions is different from the reference.\n"
                            : " ! Warning ! : point solutions are not exactly the same.\n");
      // No return yet: the remaining places have to be read to reach the curves, and each
      // deviation gets its message.
      isValid = 0;
    }
  if (GetNumberOfCurves() == 0) return isValid;
  VekGeometryPack recorded(configuration_.Get(), nullptr), current(configuration_.Get(), nullptr);
  recorded.UnStream(stream, scale != nullptr);
  WriteCurvesToPack(&current);
  // The order matters: curves are compared only if all points agreed and both packs hold equally
  // many.
  return isValid && recorded.GetNumberOfCurves() == current.GetNumberOfCurves() &&
         current.Compare(&recorded, &out, error, warning) == VekCheckOK;
}

// --- Dumps

void VekIntersectionAutoSurImp::Dump(VekOzmOutput& out) {
  VekGeoOpDebug::Dump_OzmReplay_OperatorInfo(this, out, configuration_.Get());
  out << "Surface: " << VekGeoOpDebug::StringForID(surface_)
      << "   Limits: " << VekGeoOpDebug::StringFromSurLimits(limits_) << "\n";
  VekGeoOpDebug::ShowAndExplicit(surface_);
}

// Reads only the three counts at the head of a recorded output, in the order in which WriteOutput
// puts them.
void VekIntersectionAutoSurImp::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  for (const char* name : {"NbPoints   = ", "NbCurves   = ", "NbSurfaces = "})
    out << name << stream.Read<int>() << "\n";
}

void VekIntersectionAutoSurImp::DumpOutput(VekOzmOutput& out) {
  out << "NbPoints   = " << GetNumberOfPoints() << "\nNbCurves   = " << GetNumberOfCurves()
      << "\nNbSurfaces = " << GetNumberOfSurfaces() << "\n";
  if (!answer_) return;
  const VekSurSurState& answer = answer_->GetState();
  for (const auto& point : answer.points)
    out << "Point (" << VekGeoOpDebug::StringForID(point->GetFactoryCartesianPoint()) << ") at "
        << VekGeoOpDebug::StringFromSurParam(point->GetParam(0)) << " x "
        << VekGeoOpDebug::StringFromSurParam(point->GetParam(1)) << "\n";
  for (const VekSurSurCurveRef& curve : answer.curves)
    if (VekEdgeCurve* edge = curve->GetEdgeCurve(1)) {
      out << "Edgecurve: " << VekGeoOpDebug::StringForID(edge) << "\n";
      VekGeoOpDebug::ShowAndExplicit(edge);
    }
  for (size_t i = 0; i < answer.regions.size(); ++i) {
    out << "*** Start of confusion region (" << static_cast<int>(i) << ") ***\n";
    for (int k = 0; k < answer.regions[i]->GetNumberOfEdges(); ++k) {
      VekEdgeCurve* const edge = answer.regions[i]->GetEdge(k)->GetEdgeCurve(1);
      // A missing edge curve gets a line of its own, so that the lines still match the region's
      // number of edges.
      out << (edge ? "\tEdgeCurve " : "\tEdgeCurve is NULL");
      if (edge) out << VekGeoOpDebug::StringForID(edge);
      out << "\n";
    }
    out << "*** End of confusion region ***\n";
  }
}
