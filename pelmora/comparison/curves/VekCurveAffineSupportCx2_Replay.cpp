// Record, replay and dumps of the smallest support of curves.

#include <cmath>

#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekMathBox.h"
#include "VekMathPlane.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPlane.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "VekWriteBanner.h"
#include "pelmora/comparison/VekCurveAffineSupportCx2.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekReplayLoader.h"

const VekString* VekCurveAffineSupportCx2::GetOperatorId() { return VekIdOf<"VekCurveAffineSupportCx2">(); }
VekGeoOpTimer* VekCurveAffineSupportCx2::GetTimer() { return VekTimerOf<"VekCurveAffineSupportCx2">(); }

// The order written here is the format that VekLoadVekCurveAffineSupportCx2 reads back: count,
// curves, limits, tolerance, flag, orientations, configuration. A change on one side needs the
// same change on the other.
void VekCurveAffineSupportCx2::WriteInput(VekOzmStream& stream) {
  const int count = static_cast<int>(parts_.size());
  stream.WriteLong(count);
  std::vector<VekGeometry*> curves;
  std::vector<short> orientations;
  for (const Part& part : parts_) curves.push_back(part.curve), orientations.push_back(part.orientation);
  stream.WriteGeometryZ9(curves.data(), count, "InputGeometry");
  for (const Part& part : parts_) stream.WriteCrvLimits(part.limits, part.curve, "InputCrvLimits");
  stream.WriteDouble(tolerance_);
  stream.WriteBoolean(stabilizes_);
  // The orientations are in the stream only if the flag just written is true; the loader tests the
  // same flag before it reads them.
  if (stabilizes_) stream.WriteShort(orientations.data(), count);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekCurveAffineSupportCx2(VekOzmStream& stream, short, short) {
  const int count = stream.ReadCount();
  VekScaledInput input(stream, "InputGeometry", "VekCurveAffineSupportCx2", count);
  if (!input.geometry) return nullptr;
  std::vector<VekCurve*> curves;
  std::vector<VekCrvLimits> limits(count);
  for (VekGeometry* one : input.all) {
    // The stream hands back plain geometry, so the type is checked before the cast below; one
    // object that is not a curve ends the loading.
    if (VekReportIf(!one->IsATypeOf(VekCurve::kType))) return nullptr;
    curves.push_back(static_cast<VekCurve*>(one));
  }
  VekGeoQBRScaleManager* const scale = input.scale.get();
  // The limits were written one per curve in the order of the curves, so each is read together
  // with the curve it belongs to.
  for (int i = 0; i < count; ++i)
    VekGeoQBRScaleManager::ReadCrvLimits(scale, stream, curves[i], limits[i], nullptr, "InputCrvLimits");
  const double tolerance = VekGeoQBRScaleManager::ReadDouble(scale, stream, 1);
  const bool stabilizes = stream.Read<bool>();
  std::vector<short> orientations(count);
  if (stabilizes) stream.ReadShort(orientations.data(), count);
  // The configuration comes last in the stream, yet the constructor needs it, so everything is
  // read before the operator is built.
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  auto op =
      std::make_unique<VekCurveAffineSupportCx2>(input.factory, configuration, curves.data(), count, limits.data());
  // The constructor starts with the resolution of the factory; the recorded tolerance has to
  // replace it afterwards for the replay to repeat the run.
  op->SetTolerance(tolerance);
  // Called only for a recorded true flag, because the setter itself switches stabilizing on.
  if (stabilizes) op->SetStabilizePlaneOrientation(orientations.data());
  return input.HandOver(std::move(op));
}
// Built during static initialization, which ties the operator's name to its load function before
// any replay asks for it.
static const VekReplayLoader loader("VekCurveAffineSupportCx2", &VekLoadVekCurveAffineSupportCx2, 1);

void VekCurveAffineSupportCx2::WriteOutput(VekOzmStream& stream) {
  // Distance first, then dimension: ValidateOutput reads them in this order.
  stream.WriteDouble(distance_);
  stream.WriteLong(dimension_);
}

// Returns 1 if the replayed result agrees with the recorded one and 0 if not. The early return
// also gives 1, without reading the stream or comparing.
uchar VekCurveAffineSupportCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  VekGeoQBRScaleManager* const scale = VekGeoQBRScaleManager::GetScaleManager(this);
  if (scale && VekGeoQBRScaleManager::IsClosedConfig(configuration_.Get(), out)) return 1;
  const double distance = VekGeoQBRScaleManager::ReadDouble(scale, stream, 1);
  const int dimension = stream.Read<int>();
  VekWriteBanner(out, " ********************** ", " ** Validate output  ** ");
  // The dimension is compared first, since distances to supports of different kinds say nothing
  // about each other.
  if (dimension != dimension_) {
    out << "Solution Dimension is differente\n";
    return 0;
  }
  // With a resolution of 0.001, distances of 0.0004 and 0.0012 still agree. Without a factory the
  // bound is 0 and they must be equal.
  if (std::fabs(distance - distance_) > (GetFactory() ? GetFactory()->GetResolution() : 0)) {
    out << "Dimension solution is the Same and Distance Solution is differnte\n";
    return 0;
  }
  out << "The Dimension and the Distance are the Same\n";
  return 1;
}

void VekCurveAffineSupportCx2::Dump(VekOzmOutput& out) {
  out << " number of curves " << static_cast<int>(parts_.size()) << "\n";
  for (const Part& part : parts_) {
    const VekCrvLimits whole = part.curve->GetMaxLimits();
    out << " Curve = " << part.curve->IsA() << "_" << part.curve->GetPersistentTag() << " Domaine= [ "
        << whole.GetLowParam() << ", " << whole.GetHighParam() << "]\nCrvLimits = [" << part.limits.GetLowParam()
        << ", " << part.limits.GetHighParam() << "]\n";
    VekMathBox box = part.curve->GetBoundingBox(part.limits);
    VekGeoOpDebug::DrawBox(GetFactory(), box);
  }
  if (stabilizes_) {
    out << "stabilisation d'orientation de courbes\n";
    for (size_t i = 0; i < parts_.size(); ++i)
      out << "courbes index, " << static_cast<int>(i) << "  ,orientation,  " << parts_[i].orientation << "\n";
  }
  if (configuration_.Get())
    out << "Type de l'operation AffineSupport \nLevel"
        << GetOzmLevel(configuration_.Get(), "VekCurveAffineSupportCx2::Dump") << "\n";
  out << " Tolerance = " << tolerance_ << "\n";
}

void VekCurveAffineSupportCx2::DumpOutput(VekOzmOutput& out) {
  // A direction without length cannot span the lines and planes drawn here; then only the text
  // below is written.
  if (GetFactory() && first_.Norm() > 0) {
    VekGeoOpDebug::DrawPoint(GetFactory(), origin_);
    for (const VekMathVector& direction : {first_, second_, third_})
      VekGeoOpDebug::DrawLine(GetFactory(), origin_, origin_ + direction * GetModelTolerance().Scale());
    for (const VekMathVector& direction : {second_, third_})
      VekGeoOpDebug::ShowAndExplicit(GetFactory()->CreatePlane(VekMathPlane(origin_, first_, direction)));
  }
  static const char* const names[] = {" la dimension est un point", " la dimension est une ligne",
                                      " la dimension est un plan", " la dimension est un espace"};
  // dimension_ is the index into names, so it must stay within 0 and 3.
  out << names[dimension_] << "\nla distance est " << distance_ << "\n";
}
