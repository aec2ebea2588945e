/*
 * Provides two operators on top of `VekCurveMeasure`: one is fixed to length, the other measures
 * length or turning according to its type. Each is made either by a create function or from a
 * record. Both readers first take the configuration and the type through `ReadCurve`, then
 * construct the operator, and only then read its settings, since the scaling of the settings
 * depends on the kind that the constructor chose.
 */
#include "pelmora/mass/VekCrvLengths.h"

#include "VekCurve.h"
#include "VekExtOzmReplay.h"
#include "VekFactoryTools.h"
#include "VekIdOf.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekReadAs.h"
#include "VekScaledInput.h"
#include "VekTimerOf.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/mass/VekCrvMeasures.h"

VEK_CLASS_RECORD(VekCrvLengths, VekCurveMeasure)

// Reads the data behind the geometry of a record. Returns null, after a null fault, when the record has no curve.
static const VekCurve* ReadCurve(VekOzmStream& stream, const VekScaledInput& input,
                                 VekSoftwareConfiguration*& configuration, int& type) {
  // These follow the geometry in the order of `VekCurveMeasure::WriteInput`. They are read before
  // the curve is tested.
  VekExtOzmReplay::UnStreamConfig(stream, configuration);
  stream.ReadLong(type);
  if (input.geometry && input.geometry->IsATypeOf(VekCurve::kType)) return VekReadAs<VekCurve>(input.geometry);
  VekOzmnull();
  return nullptr;
}

// --- Lengths

VekCrvLengths::VekCrvLengths(VekSoftwareConfiguration* configuration, const VekCurve* curve)
    : VekCurveMeasure(configuration, curve, kLength) {}

VekCrvLengths::~VekCrvLengths() = default;

const VekString* VekCrvLengths::GetOperatorId() { return VekIdOf<"VekCrvLengths">(); }
VekGeoOpTimer* VekCrvLengths::GetTimer() { return VekTimerOf<"VekCrvLengths">(); }

// The type has to be read to reach the settings behind it, but its value is dropped: this class
// always measures length.
VekCrvLengths* VekCrvLengths::Read(VekOzmStream& stream) {
  VekScaledInput input(stream, "", "VekCrvLengths");
  VekSoftwareConfiguration* configuration = nullptr;
  int type = 0;
  const VekCurve* const curve = ReadCurve(stream, input, configuration, type);
  if (!curve) return nullptr;
  // Owned here until it is handed over, so an exception while reading the settings doesn't leak
  // it.
  std::unique_ptr<VekCrvLengths> op(new VekCrvLengths(configuration, curve));
  op->ReadSettings(stream, input.scale.get());
  return input.HandOver(std::move(op));
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekCrvLengths(VekOzmStream& stream, short, short) {
  return VekCrvLengths::Read(stream);
}
static const VekReplayLoader lengths("VekCrvLengths", &VekLoadVekCrvLengths, 1);

VekCrvLengths* VekCreateVekCrvLengths(VekSoftwareConfiguration* configuration, const VekCurve* curve,
                                      VekSkillValue skill) {
  // A missing curve gives null, and no operator is made or run.
  if (!VekGivenOrNull(curve)) return nullptr;
  return VekFinishOperator(new VekCrvLengths(configuration, curve), skill);
}

VekCrvLengths* CreateVekCrvLengths(const VekCurve* curve, VekSkillValue skill) {
  return VekCreateVekCrvLengths(nullptr, curve, skill);
}

// --- Measures

VekCrvMeasures::VekCrvMeasures(VekSoftwareConfiguration* configuration, const VekCurve* curve,
                               VekBodyFromLengthOnWireMeasureType type)
    : VekCurveMeasure(configuration, curve, type == VekMeasureArcLength ? kLength : kTurning), type_(type) {}

VekCrvMeasures::~VekCrvMeasures() = default;

VekCrvMeasures* VekCrvMeasures::Create(VekSoftwareConfiguration* configuration, const VekCurve* curve,
                                       VekBodyFromLengthOnWireMeasureType type) {
  if (!VekGivenOrNull(curve)) return nullptr;
  return new VekCrvMeasures(configuration, curve, type);
}

// A factor of 1 gives half the resolution, the same as the default of a run; 2 gives one whole
// resolution. The resolution is linear or angular according to the kind. A factor of 0 or less
// ends in the default, because a run replaces a tolerance that isn't positive.
void VekCrvMeasures::SetRelativeTolerance(double factor) { tolerance_ = 0.5 * factor * GetResolution(); }

const VekString* VekCrvMeasures::GetOperatorId() { return VekIdOf<"VekCrvMeasures">(); }
VekGeoOpTimer* VekCrvMeasures::GetTimer() { return VekTimerOf<"VekCrvMeasures">(); }

VekCrvMeasures* VekCrvMeasures::Read(VekOzmStream& stream) {
  VekScaledInput input(stream, "", "VekCrvMeasures");
  VekSoftwareConfiguration* configuration = nullptr;
  int type = 0;
  const VekCurve* const curve = ReadCurve(stream, input, configuration, type);
  if (!curve) return nullptr;
  // The recorded number is the kind that `WriteInput` stored, read here as a measure type. The
  // numbers of the two enumerations must therefore stay in step, or old records change their
  // meaning.
  std::unique_ptr<VekCrvMeasures> op(
      new VekCrvMeasures(configuration, curve, static_cast<VekBodyFromLengthOnWireMeasureType>(type)));
  op->ReadSettings(stream, input.scale.get());
  return input.HandOver(std::move(op));
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekCrvMeasures(VekOzmStream& stream, short, short) {
  return VekCrvMeasures::Read(stream);
}
static const VekReplayLoader measures("VekCrvMeasures", &VekLoadVekCrvMeasures, 1);
