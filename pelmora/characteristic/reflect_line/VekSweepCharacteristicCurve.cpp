/*
 * Finds the curves on a surface where the motion given by V1 and V2 is at a right angle to the
 * normal, by setting up the reflect line operator of the base class for it. SetMotion puts the
 * motion in place of the light, and GetGivenStarts turns rough places from the caller into places
 * on the curve. The rest serves recording and replay: WriteInput and the loader must agree on the
 * order of the data, and the loader builds its operator through the same creation function as
 * other callers.
 */
#include "pelmora/characteristic/VekSweepCharacteristicCurve.h"

#include "VekExtOzmReplay.h"
#include "VekFactoryTools.h"
#include "VekIdOf.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathImplicitSystem.h"
#include "VekOzmStream.h"
#include "VekReadAs.h"
#include "VekReflectLine.h"
#include "VekReflectPlane.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekSurface.h"
#include "VekTimerOf.h"
#include "pelmora/factories/CharacteristicFactories.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"

using ScaleManager = VekGeoQBRScaleManager;

// A null V1, as for a motion that only turns, has no direction to normalise, so the base gets a
// default one, which SetMotion replaces later.
VekSweepCharacteristicCurve::VekSweepCharacteristicCurve(VekGeoFactory* factory,
                                                         VekSoftwareConfiguration* configuration, VekSurface* surface,
                                                         const VekMathVector& V1, const VekMathVector& V2,
                                                         const VekMathSetOfPointsND& starts)
    : VekCylindricalReflectCurveCx2(factory, configuration, surface,
                                    V1.SquareNorm() > 0 ? VekMathDirection(V1) : VekMathDirection(), VekPIBY2),
      V1_(V1),
      V2_(V2),
      starts_(starts) {}

void VekSweepCharacteristicCurve::SetMotion(VekReflectLight& light) const {
  // At a right angle the length of V1 does not matter: (0, 0, 5) gives the same curve as (0, 0,
  // 1), so the direction from the constructor is kept. If both vectors are null, this does not
  // return, and the light gets two null vectors.
  if (V2_.SquareNorm() == 0 && V1_.SquareNorm() > 0) return;  // the silhouette along V1
  light.direction = V1_, light.turn = V2_;
}

// No value means that no usable starts were given. An empty list means that there were some, but
// none could be brought onto the curve.
std::optional<std::vector<std::array<double, 2>>> VekSweepCharacteristicCurve::GetGivenStarts(
    const VekReflectPlane& plane) const {
  if (starts_.GetNumberOfPoints() == 0 || starts_.GetDimension() != 2) return std::nullopt;
  std::vector<std::array<double, 2>> places;
  for (int i = 0; i < starts_.GetNumberOfPoints(); ++i) {
    double x[2] = {starts_[i][0], starts_[i][1]}, tangent[2];
    if (plane.equation->EvalTangent(x, tangent) != VekMathOK) continue;
    // The search is held to the line through the start and across the tangent, so the start moves
    // towards the curve and not along it. For x = (0.5, 0.2) and tangent (1, 0) the offset is
    // -0.5, which keeps the first unknown at 0.5 and leaves the second to be solved.
    const double offset = -(tangent[0] * x[0] + tangent[1] * x[1]);
    if (plane.equation->SolveOnHyperPlane(plane.domain, tangent, offset, x) == VekMathOK)
      places.push_back({x[0], x[1]});
  }
  return places;
}

// The sign is turned round: a side above 0 gives Negative, one below 0 gives Positive.
VekReflectCurveSign VekSweepCharacteristicCurve::GetSignatureOn() {
  const int side = VekReflectCurveBaseCx2::GetIntrinsicSignatureOn();
  return side == 0 ? VekReflectCurveSignNone : side > 0 ? VekReflectCurveSignNegative : VekReflectCurveSignPositive;
}

const VekString* VekSweepCharacteristicCurve::GetOperatorId() { return VekIdOf<"VekSweepCharacteristicCurve">(); }
VekGeoOpTimer* VekSweepCharacteristicCurve::GetTimer() { return VekTimerOf<"VekSweepCharacteristicCurve">(); }

// Streams of a lower version hold no starts, and the loader then takes their number as 0.
constexpr short kWithStarts = 2;  // versions of the inputs

VekExtOzmReplay* VekSweepCharacteristicCurve::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  return VekMakeRecordable(levelOfRuntime, versionOfStream, kWithStarts);
}

// A change of the order or the content here needs the same change in the loader, and a higher
// version if older recordings are still to be read.
void VekSweepCharacteristicCurve::WriteInput(VekOzmStream& stream) {
  VekExtOzmReplay::StreamConfig(GetSoftwareConfiguration(), stream);
  VekGeometry* const surface = GetSurface();
  stream.WriteGeometryZ9(&surface, 1, "InputGeometry");
  stream.WriteSurLimits(GetLimits(), GetSurface());
  for (const VekMathVector& velocity : {V1_, V2_})
    for (int c = 0; c < 3; ++c) stream.WriteDouble(velocity[c]);
  stream.WriteLong(starts_.GetNumberOfPoints());
  for (int i = 0; i < starts_.GetNumberOfPoints(); ++i) stream.WriteDouble(starts_[i], 2);
}

// The results are written as those of reflect lines since their third version.
constexpr int kVersionOfResults = 3;

// The version handed in is ignored, here and in DumpOutput. Both pass the same constant, so that
// results are read in the layout they were written in.
uchar VekSweepCharacteristicCurve::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  return VekReflectCurveBaseCx2::ValidateOutput(stream, out, kVersionOfResults);
}

void VekSweepCharacteristicCurve::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  VekReflectCurveBaseCx2::DumpOutput(stream, out, kVersionOfResults);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekSweepCharacteristicCurve(VekOzmStream& stream, short,
                                                                             short version) {
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  VekScaledInput input(stream, "InputGeometry", "VekSweepCharacteristicCurve");
  // This comes before the limits are read, because reading them takes the surface.
  if (VekReportIf(!input.geometry || !input.geometry->IsATypeOf(VekSurface::kType))) return nullptr;
  ScaleManager* const manager = input.scale.get();
  const auto* const surface = VekReadAs<VekSurface>(input.geometry);
  VekSurLimits limits = ScaleManager::ReadSurLimits(manager, stream, surface);
  VekMathVector velocities[2];
  for (int i = 0; i < 2; ++i)  // a length, then an angle
    for (int c = 0; c < 3; ++c) ScaleManager::ReadDouble(manager, stream, 1 - i, velocities[i][c]);
  VekMathSetOfPointsND starts(2);
  for (int left = version >= kWithStarts ? stream.ReadCount(2 * sizeof(double)) : 0; left > 0; --left) {
    double place[2];
    for (double& coordinate : place) ScaleManager::ReadDouble(manager, stream, 1, coordinate);
    starts.AddPoint(place);
  }
  // The operator is created unrun because its limits are set only afterwards. The pointer owns it
  // until HandOver takes it.
  std::unique_ptr<VekReflectCurve> op(VekCreateSweepCharacteristicCurve(
      input.factory, configuration, surface, velocities[0], velocities[1], starts, VekSkillUnrun));
  op->SetLimits(&limits);
  return input.HandOver(std::move(op));
}
// The constructor of this static object ties the name to the loader function during static
// initialisation, so it is needed though nothing refers to it.
static const VekReplayLoader loader("VekSweepCharacteristicCurve", &VekLoadVekSweepCharacteristicCurve);

VekReflectCurve* VekCreateSweepCharacteristicCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   const VekSurface* surface, const VekMathVector& V1,
                                                   const VekMathVector& V2, const VekMathSetOfPointsND& starts,
                                                   VekSkillValue skill) {
  return VekFinishOperator(
      new VekSweepCharacteristicCurve(factory, configuration, const_cast<VekSurface*>(VekGivenOrNull(surface)), V1, V2,
                                      starts),
      skill);
}

// The empty set of dimension 2 makes GetGivenStarts return no value.
VekReflectCurve* VekCreateSweepCharacteristicCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   const VekSurface* surface, const VekMathVector& V1,
                                                   const VekMathVector& V2, VekSkillValue skill) {
  return VekCreateSweepCharacteristicCurve(factory, configuration, surface, V1, V2, VekMathSetOfPointsND(2), skill);
}
