/*
 * Replays recorded geometry at another scale. A manager works in one of two ways: on a container,
 * where the platform manager makes a scaled container and maps objects between the two, or on a
 * recorded scale alone, where only the ratio counts and no geometry can be mapped. Both ways end
 * in SetApplied, on which the scaling of values and geometry depends, so a scale has to be applied
 * first. Operators share a manager by a count, and the last one to let go deletes it. The scale
 * itself is also written to records and read back here.
 */
#include "pelmora/framework/VekGeoQBRScaleManager.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "VekError.h"
#include "VekExtGeoOperator.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekLaw.h"
#include "VekOzmDebug.h"
#include "VekOzmOperator.h"
#include "VekOzmOutput.h"
#include "VekOzmScaleValue.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekPGMQBRScaleManager.h"
#include "VekReportIf.h"
#include "VekRootSharedDataOzm.h"
#include "VekSoftwareConfiguration.h"
#include "VekUnicodeString.h"

namespace {
constexpr VekOzmScaleCategory kNominalScale = 3;

// Whether two scales are equal, up to the rounding of a file or an environment variable.
bool IsSameScale(double a, double b) {
  const double epsilon = VekGetDefaultTolerance().RelativeEpsilon();
  // Adding 1 keeps the limit from vanishing near zero: two scales around 0 may differ by about one
  // epsilon, two around 1000 by about 1001 epsilons.
  return std::fabs(a - b) <= (std::max(std::fabs(a), std::fabs(b)) + 1) * epsilon;
}

// Reads the scale from the environment. Keeps the given one when there is none.
VekOzmScaleCategory ReadScaleFromEnv(double& scale) {
  double asked = 1;
  const VekOzmScaleCategory category = ReadVekOzmScaleCategoryEnvValue(asked);
  // Category 0 together with a value of 0 means that no scale was asked for. The caller's scale
  // then stays as it is, and only its category is worked out.
  if (category == 0 && IsSameScale(asked, 0)) return VekTolerance::ConvertScaleToScaleCategory(scale);
  scale = asked;
  return category;
}
}  // namespace

VekGeoQBRScaleManager::VekGeoQBRScaleManager(VekGeoFactory* factory) : input_(factory) {
  // Without a container there is no platform manager. Such a manager can only take the overload of
  // ApplyScale with a recorded scale, which in turn refuses a manager that has a platform.
  if (!factory) return;
  platform_.reset(VekPGMCreateQBRScaleManager());
  platform_->SetFactory(factory);
}

VekGeoQBRScaleManager::~VekGeoQBRScaleManager() {
  platform_.reset();  // it refers to both containers
  CloseScaledFactory();
  if (ownsInput_) VekCloseOzmContainer(input_);
}

void VekGeoQBRScaleManager::CloseScaledFactory() {
  VekGeoFactory* const former = std::exchange(scaled_, nullptr);
  // Both collections hold pointers into the scaled container. If they outlived it, a new law at an
  // old address would pass for one already scaled.
  scaledLaws_.clear(), originals_.clear();
  if (ownsScaled_) VekCloseOzmContainer(former);
}

void VekGeoQBRScaleManager::SetApplied(double ratio) {
  state_ = State::Applied;
  ratio_ = ratio;
  transfo1D_ = VekMathTransformation1D(ratio, 0);
  // All three transformations enlarge about the origin without a translation: with ratio 2, the
  // point (1, 3, 5) goes to (2, 6, 10).
  const double homothety2D[6] = {ratio, 0, 0, ratio, 0, 0};
  transfo2D_.SetCoef(homothety2D);
  transfo3D_ = VekMathTransformation(
      VekMath3x3Matrix(VekMathVector(ratio, 0, 0), VekMathVector(0, ratio, 0), VekMathVector(0, 0, ratio)),
      VekMathVector(0, 0, 0));
}

bool VekGeoQBRScaleManager::ApplyScale(VekError*& error) {
  error = nullptr;
  if (VekReportIf(!platform_)) return false;
  const int status = platform_->ApplyScale(error);
  CloseScaledFactory();
  scaled_ = platform_->GetScaledFactory();
  // A status of 0 is a failure only when a scaled container came back. With neither container nor
  // error the input can be used as it is, and the scale counts as applied.
  if (error || (scaled_ && status == 0)) {
    ownsScaled_ = scaled_ != nullptr;  // no other object refers to it
    state_ = error ? State::Failed : State::Unusable;
    return false;
  }
  if (scaled_) {
    const int recorded = VekOzmDebug::GetOzmBuildVersion(input_);
    // The copy can carry another build version than the input, while the records that follow were
    // written with the input's. Reading is therefore forced to the recorded version.
    if (VekOzmDebug::GetOzmBuildVersion(scaled_) != recorded) VekExtOzmReplayForceUnstreamVersion(1, recorded);
  }
  required_ = scaled_ != nullptr;
  SetApplied(platform_->GetScaleRatio());
  return true;
}

bool VekGeoQBRScaleManager::ApplyScale() {
  VekError* error = nullptr;
  const bool applied = ApplyScale(error);
  Flush(error);
  return applied;
}

bool VekGeoQBRScaleManager::ApplyScale(double recordedScale) {
  // NaN, infinity, zero and negative scales are refused before the division below.
  if (platform_ || !std::isfinite(recordedScale) || recordedScale <= 0) return false;
  requestedScale_ = recordedScale_ = recordedScale;
  category_ = ReadScaleFromEnv(requestedScale_);
  required_ = !IsSameScale(recordedScale_, requestedScale_);
  // A record of scale 10 replayed at 100 gets the ratio 10. Scales that differ only by rounding
  // get exactly 1, so that values stay unchanged to the last bit.
  SetApplied(required_ ? requestedScale_ / recordedScale_ : 1);
  return true;
}

void VekGeoQBRScaleManager::ApplyScaleAndCheck(Sca& manager, const VekUnicodeString&) {
  VekError* error = nullptr;
  if (manager && manager->ApplyScale(error)) return;
  // The manager is deleted and the caller's pointer cleared before the throw, since nothing after
  // the throw would run.
  delete std::exchange(manager, nullptr);
  if (error) error->Throw(__FILE__, __LINE__);
  VekOzmnull();
}

VekGeoQBRScaleManager* VekGeoQBRScaleManager::KeepForReplay(Sca applied, VekGeoFactory*& factory) {
  if (!applied) return nullptr;
  VekGeoFactory* const scaled = applied->GetScaledFactory();
  // Takes over the manager. With a scaled container it owns both containers, and the caller's
  // factory becomes the scaled one. Otherwise it owns neither, so that deleting it leaves the
  // caller's input open.
  applied->SetOwnerFactory(scaled != nullptr);
  applied->SetOwnerFactoryScaled(scaled != nullptr);
  if (!scaled) {
    delete applied;
    return nullptr;
  }
  factory = scaled;
  return applied;
}

// --- The manager of an operator

void VekGeoQBRScaleManager::Release(Sca manager) {
  if (--manager->operators_ <= 0) delete manager;
}

void VekGeoQBRScaleManager::SetScaleManager(VekOzmOperator* op, Sca manager) {
  if (!op) return VekOzmnull();
  // Setting the same manager again must not count the operator twice, or the manager would never
  // be deleted.
  if (manager && manager == GetScaleManager(op)) return;
  if (manager) ++manager->operators_;
  op->RequireExtensible()->SetDataForScaleManager(manager, manager ? manager->input_ : nullptr, Release);
}

VekGeoQBRScaleManager* VekGeoQBRScaleManager::GetScaleManager(const VekOzmOperator* op) {
  const VekExtGeoOperator* extension = op ? op->GetExtensible() : nullptr;
  return extension ? extension->GetQBRScaleManager() : nullptr;
}

void VekGeoQBRScaleManager::DeleteScaleManager(VekOzmOperator* op) {
  VekExtGeoOperator* extension = op ? op->GetExtensible() : nullptr;
  if (!extension) return;
  if (Sca manager = extension->GetQBRScaleManager()) {
    // The operator forgets the manager first, because Release may delete it.
    extension->SetDataForScaleManager(nullptr, nullptr);
    Release(manager);
    return;
  }
  if (!extension->IsReplayedAtScale()) return;
  // A scaled replay whose loader made no manager: right only when the operator works at that scale already.
  double asked = 0;
  ReadVekOzmScaleCategoryEnvValue(asked);
  const VekGeoFactory* factory = op->GetFactory();
  // With 10 asked for, a container of scale 10 gives 1 and passes silently, while one of scale 1
  // gives 10 and is reported. An operator without a container is reported too.
  if (factory && IsSameScale(asked / factory->GetToleranceObject().Scale(), 1)) return;
  VekOzmOutput& out = VekOzmOutput::GetOut();
  out << " XScaleKO No ScaleManager for operator through VekGeoQBRScaleManager::DeleteScaleManager";
  extension->Report(out);
  out << "\n";
}

bool VekGeoQBRScaleManager::GetScaleManager(double recordedScale, const VekUnicodeString&, Sca& manager) {
  manager = nullptr;
  auto made = std::make_unique<VekGeoQBRScaleManager>(nullptr);
  if (!made->ApplyScale(recordedScale)) return false;
  // True with a null manager means that the scales agree and nothing needs scaling; false means
  // that the recorded scale was refused. A manager that is returned belongs to the caller.
  if (made->ScalingRequired()) manager = made.release();
  return true;
}

// --- Geometry

VekTransfoManager* VekGeoQBRScaleManager::GetTransfoManager() const {
  if (platform_) return platform_->GetTransfoManager();
  VekOzmnull();
  return nullptr;
}

const VekRootSharedDataOzm* VekGeoQBRScaleManager::GetDataFromFactory(VekGeoFactory* factory) {
  return factory ? factory->GetRootSharedData() : nullptr;
}

VekGeometry* VekGeoQBRScaleManager::GetScaledGeometry(const VekGeometry* geometry) const {
  if (!ScaleAppliedOK()) return nullptr;
  if (VekReportIf(!geometry || !platform_)) return nullptr;
  VekGeometry* const scaled = platform_->GetScaledObject(geometry);
  // Remembered for GetOriginalGeometry, which tries this map before it compares tags.
  if (scaled) originals_[scaled] = const_cast<VekGeometry*>(geometry);
  return scaled;
}

VekGeometry* VekGeoQBRScaleManager::GetScaledObject(const VekGeometry* object) const {
  return GetScaledGeometry(object);
}

VekGeometry* VekGeoQBRScaleManager::GetScaledObject(Sca manager, VekGeometry* object) {
  return manager && object ? manager->GetScaledGeometry(object) : object;
}

VekGeometry* VekGeoQBRScaleManager::GetOriginalGeometry(const VekGeometry* scaled) const {
  if (!scaled || !input_) return nullptr;
  // Geometry that was read after the container had been copied has a tag of its own.
  const auto known = originals_.find(scaled);
  return known != originals_.end() ? known->second : input_->FindObject(scaled->GetPersistentTag());
}

VekGeometry* VekGeoQBRScaleManager::GetScaledLaw(Sca manager, VekGeometry* law, int parameterExponent,
                                                 int valueExponent, const VekUnicodeString&) {
  if (!manager) return law;
  VekGeometry* const copy = manager->GetScaledGeometry(law);
  if (!copy || !manager->ScalingRequired()) return copy;
  std::vector<VekGeometry*>& done = manager->scaledLaws_;
  // A law can be asked for several times, but its copy is changed in place, so a second pass would
  // apply the ratio twice.
  if (std::find(done.begin(), done.end(), copy) != done.end()) return copy;
  if (VekReportIf(!copy->IsATypeOf(VekLaw::kType))) return nullptr;
  done.push_back(copy);
  auto* scaled = static_cast<VekLaw*>(copy);
  // An exponent of -1 leaves that side of the law alone. With ratio 10, exponents 1 and 2 multiply
  // the parameters by 10 and the values by 100.
  if (parameterExponent != -1) scaled->ScaleParams(std::pow(manager->ratio_, parameterExponent));
  if (valueExponent != -1) scaled->ScaleValues(std::pow(manager->ratio_, valueExponent));
  return copy;
}

// --- Records

// An empty container carries the scale.
static void WriteScale(VekOzmStream& stream, VekOzmScaleCategory category) {
  const bool scaled = category != kNominalScale;
  stream.WriteBoolean(scaled);
  if (!scaled) return;
  VekGeoFactory* container = OzmCreateRootContainer(nullptr, VekGeoFactory::ClassName(), category);
  VekOzmDebug::VekSaveOzmContainer(container, stream);
  VekCloseOzmContainer(container);
}

void VekGeoQBRScaleManager::WriteScaleInfo(VekOzmStream& stream) {
  double scale = 1;
  WriteScale(stream, ReadScaleFromEnv(scale));
}

void VekGeoQBRScaleManager::WriteScaleInfo(VekOzmStream& stream, double scale) {
  WriteScale(stream, VekTolerance::ConvertScaleToScaleCategory(scale));
}

void VekGeoQBRScaleManager::ReadScaleInfo(VekOzmStream& stream, double& scale) {
  scale = 1;
  // Mirrors WriteScale: first the flag, then a container only if the flag is set. When that
  // container can't be loaded, the scale stays 1.
  const bool scaled = stream.Read<bool>();
  if (!scaled) return;
  VekGeoFactory* container = VekOzmDebug::OzmLoadRootContainer(stream, nullptr, 0);
  if (!container) return VekOzmnull();
  scale = container->GetToleranceObject().Scale();
  VekCloseOzmContainer(container);
}

bool VekGeoQBRScaleManager::IsClosedConfig(const VekSoftwareConfiguration* configuration) {
  return !configuration || GetOzmLevel(configuration, "VekGeoQBRScaleManager::IsOpenConfig") < VekOzmGetBuildLevel();
}

bool VekGeoQBRScaleManager::IsClosedConfig(VekSoftwareConfiguration* configuration, VekOzmOutput& out) {
  if (!IsClosedConfig(configuration)) return false;
  out << "Closed config --> no validate output check in X-scale mode\n";
  return true;
}
