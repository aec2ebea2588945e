/*
 * Keeps points, curves and surfaces, the last two with limits, hands them out one by one in a
 * cycle, and moves them to and from a stream. The Add methods fill the pack until Stream has
 * written it; from then on they take nothing more, until UnStream has emptied and refilled it.
 * Stream and Read must keep to the same order of records. A scaled read swaps the objects for
 * their scaled images through a scale manager, which Clear deletes unless it was lent or taken.
 */
#include "pelmora/framework/VekGeometryPack.h"

#include <utility>

#include "VekCloneManager.h"
#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekGeometryChecker.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekPoint.h"
#include "VekReportIf.h"
#include "VekScaledParameters.h"
#include "VekSoftwareConfiguration.h"
#include "VekSurface.h"
#include "VekUnicodeString.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRaiseInput.h"

VekGeometryPack::VekGeometryPack(VekSoftwareConfiguration* configuration, VekGeoFactory* factory)
    : configuration_(configuration), factory_(factory) {}

VekGeometryPack::~VekGeometryPack() { Clear(); }

// Runs in the destructor, before a read and after one that failed, so it must leave a pack that
// can be filled again. The cursors go back to 0, because an old index could lie beyond the end of
// a shorter vector.
void VekGeometryPack::Clear() {
  points_.clear();
  curves_.clear();
  surfaces_.clear();
  Beginning();
  VekGeoQBRScaleManager* manager = std::exchange(scaleManager_, nullptr);
  if (ownsScaleManager_) delete manager;
  // Ownership goes back to true after a manager was lent or taken, since ApplyScale does not set
  // it for a manager that it makes itself.
  ownsScaleManager_ = true;
}

// --- Contents

// A removed object has nothing left to write.
static void RequireAlive(const VekGeometry* object, const char* kind) {
  if (object && !VekIsGiven(object)) VekRaiseInput(VekGeoOpeInputError::InvalidObject, kind, "Add", "VekGeometryPack");
}

void VekGeometryPack::AddPoint(const VekPoint* point) {
  RequireAlive(point, "VekPoint");
  if (point && !streamed_) points_.push_back(const_cast<VekPoint*>(point));
}

void VekGeometryPack::AddCurve(const VekCurve* curve) { AddCurve(curve, {}); }

// Empty limits stand for the curve's own limits, as they are at the moment of the call; the
// overload without limits relies on this.
void VekGeometryPack::AddCurve(const VekCurve* curve, const VekCrvLimits& limits) {
  RequireAlive(curve, "VekCurve");
  if (curve && !streamed_)
    curves_.push_back({const_cast<VekCurve*>(curve), limits.IsEmpty() ? curve->GetLimits() : limits});
}

void VekGeometryPack::AddSurface(const VekSurface* surface) { AddSurface(surface, {}); }

void VekGeometryPack::AddSurface(const VekSurface* surface, const VekSurLimits& limits) {
  if (!surface) return VekOzmnull();
  RequireAlive(surface, "VekSurface");
  if (!streamed_)
    surfaces_.push_back({const_cast<VekSurface*>(surface), limits.IsEmpty() ? surface->GetLimits() : limits});
}

void VekGeometryPack::Beginning() { nextPoint_ = nextCurve_ = nextSurface_ = 0; }

// The element under the cursor, which moves on and returns to the first after the last; null when there is none.
template <class Element>
static const Element* Next(const std::vector<Element>& elements, size_t& next) {
  if (VekReportIf(elements.empty())) return nullptr;
  const Element* element = &elements[next];
  // With three elements the cursor runs 0, 1, 2, 0, so nothing marks the end and a caller that
  // wants one round has to go by the count. The index stays in range because the vectors shrink in
  // Clear, which also resets it.
  next = (next + 1) % elements.size();
  return element;
}

VekPoint* VekGeometryPack::GetPoint() {
  VekPoint* const* found = Next(points_, nextPoint_);
  return found ? *found : nullptr;
}

VekCurve* VekGeometryPack::GetCurve() {
  const LimitedCurve* found = Next(curves_, nextCurve_);
  return found ? found->curve : nullptr;
}

VekCurve* VekGeometryPack::GetCurve(VekCrvLimits& limits) {
  const LimitedCurve* found = Next(curves_, nextCurve_);
  if (!found) return nullptr;
  limits = found->limits;
  return found->curve;
}

VekSurface* VekGeometryPack::GetSurface() {
  const LimitedSurface* found = Next(surfaces_, nextSurface_);
  return found ? found->surface : nullptr;
}

VekSurface* VekGeometryPack::GetSurface(VekSurLimits& limits) {
  const LimitedSurface* found = Next(surfaces_, nextSurface_);
  if (!found) return nullptr;
  limits = found->limits;
  return found->surface;
}

// The factory given to the pack wins; without one, the first curve decides, then the first
// surface, then the first point. An empty pack without a factory gives null.
VekGeoFactory* VekGeometryPack::GetFactory() {
  if (factory_) return factory_;
  const VekGeometry* first = nullptr;
  if (!curves_.empty())
    first = curves_.front().curve;
  else if (!surfaces_.empty())
    first = surfaces_.front().surface;
  else if (!points_.empty())
    first = points_.front();
  return first ? first->GetFactory() : nullptr;
}

// With take set, the pack no longer deletes the manager, which is then the caller's concern,
// though the pointer stays here until the next Clear.
VekGeoQBRScaleManager* VekGeometryPack::GetScaleManager(VekBoolean take) {
  if (take) ownsScaleManager_ = false;
  return scaleManager_;
}

// --- Records: the three counts, the geometry in one go, the limits of the curves and those of the surfaces

void VekGeometryPack::Stream(VekOzmStream& stream) {
  stream.WriteLong(GetNumberOfPoints());
  stream.WriteLong(GetNumberOfCurves());
  stream.WriteLong(GetNumberOfSurfaces());
  if (GetNumberOfGeometry() > 0) {
    std::vector<VekGeometry*> all(points_.begin(), points_.end());
    for (const LimitedCurve& curve : curves_) all.push_back(curve.curve);
    for (const LimitedSurface& surface : surfaces_) all.push_back(surface.surface);
    stream.WriteGeometryZ9(all.data(), GetNumberOfGeometry(), "DummyLabel");
    // The limits come after the geometry, since reading them back needs the curves and surfaces
    // they belong to.
    for (const LimitedCurve& curve : curves_) stream.WriteCrvLimits(curve.limits, curve.curve);
    for (const LimitedSurface& surface : surfaces_) stream.WriteSurLimits(surface.limits, surface.surface);
  }
  streamed_ = true;
  unstreamed_ = false;
}

void VekGeometryPack::UnStream(VekOzmStream& stream, VekBoolean scaled) {
  UnStream(stream, scaled ? XScaleReference : XScaleNone);
}

void VekGeometryPack::UnStream(VekOzmStream& stream, XScaleLevel level) {
  Clear();
  unstreamed_ = false;
  try {
    Read(stream, level);
  } catch (...) {
    // A failure can come after some objects are already in the vectors; clearing again leaves an
    // empty pack, with unstreamed_ still false.
    Clear();
    throw;
  }
  unstreamed_ = true;
  streamed_ = false;
}

// The object that a record gave, when it is of the kind that belongs there.
template <class Kind>
static Kind* Take(VekOzmStream& stream, VekGeometry* object, const char* kind) {
  if (!object || !object->IsATypeOf(Kind::kType)) stream.Fail(kind, object ? object->IsA() : "nothing");
  return static_cast<Kind*>(object);
}

void VekGeometryPack::Read(VekOzmStream& stream, XScaleLevel level) {
  // Each initialiser is completed before the next one starts, so the counts are read in the order
  // in which Stream writes them.
  const size_t points = stream.ReadCount(), curves = stream.ReadCount(), surfaces = stream.ReadCount();
  if (points + curves + surfaces == 0) return;
  std::vector<VekGeometry*> all(points + curves + surfaces);
  stream.ReadGeometryZ9(all.data(), static_cast<int>(all.size()), "DummyLabel");
  VekGeometry* const* next = all.data();
  for (size_t i = 0; i < points; ++i) points_.push_back(Take<VekPoint>(stream, *next++, "a point"));
  for (size_t i = 0; i < curves; ++i) curves_.push_back({Take<VekCurve>(stream, *next++, "a curve"), {}});
  for (size_t i = 0; i < surfaces; ++i) surfaces_.push_back({Take<VekSurface>(stream, *next++, "a surface"), {}});
  // Scaling has to come before the limits, because these are read against the objects that the
  // pack will keep. Without scaling the manager is null here, as Clear left it.
  if (level != XScaleNone) ApplyScale();
  for (LimitedCurve& curve : curves_)
    VekGeoQBRScaleManager::ReadCrvLimits(scaleManager_, stream, curve.curve, curve.limits);
  for (LimitedSurface& surface : surfaces_)
    VekGeoQBRScaleManager::ReadSurLimits(scaleManager_, stream, surface.surface, surface.limits);
}

void VekGeometryPack::ApplyScale() {
  // The container of the geometry that was read. It may differ from the one given to the pack.
  VekGeoFactory* const given = std::exchange(factory_, nullptr);
  // With factory_ null for the moment, GetFactory turns to the first object that was read; there
  // is one, since Read leaves early when the counts are zero.
  VekGeoFactory* const input = GetFactory();
  factory_ = given;
  if (lent_) {
    scaleManager_ = lent_, ownsScaleManager_ = false;
  } else {
    scaleManager_ = new VekGeoQBRScaleManager(input);
    VekGeoQBRScaleManager::ApplyScaleAndCheck(scaleManager_, "VekGeometryPack");
    if (!scaleManager_) return;
    // The next owner of the manager decides again whether it owns the container.
    scaleManager_->SetOwnerFactory(false);
    scaleManager_->SetOwnerFactoryScaled(true);
  }
  if (!scaleManager_->GetScaledFactory()) return;
  // The pack moves to the scaled container if the one it was given shares its implicit factory
  // with the input; otherwise it keeps the given one, or none.
  if (given && given->GetImplicitFactory() == input->GetImplicitFactory()) factory_ = scaleManager_->GetScaledFactory();
  const auto scale = [this](auto*& object) {
    using Kind = std::remove_reference_t<decltype(*object)>;
    object = static_cast<Kind*>(scaleManager_->GetScaledGeometry(object));
  };
  for (VekPoint*& point : points_) scale(point);
  for (LimitedCurve& curve : curves_) scale(curve.curve);
  for (LimitedSurface& surface : surfaces_) scale(surface.surface);
}

// --- Services

VekGeometryPack* VekGeometryPack::TransfertIntoOtherFactory(VekGeoFactory* factory) {
  // Held by a unique_ptr so that the copy is freed if cloning throws; the release at the end makes
  // the caller its owner.
  auto copy = std::make_unique<VekGeometryPack>(configuration_.Get(), factory);
  VekCloneManager clones(factory, VekCloneManagerDuplicate, nullptr);
  for (const VekPoint* point : points_) clones.Add(point);
  for (const LimitedCurve& curve : curves_) clones.Add(curve.curve);
  for (const LimitedSurface& surface : surfaces_) clones.Add(surface.surface);
  clones.Run();
  for (const VekPoint* point : points_) copy->AddPoint(static_cast<VekPoint*>(clones.ReadImage(point)));
  // A curve without an image is left out, because its limits have to be put onto the image. The
  // factor 1 leaves them unscaled.
  for (const LimitedCurve& curve : curves_)
    if (const auto* image = static_cast<VekCurve*>(clones.ReadImage(curve.curve)))
      copy->AddCurve(image, VekScaledOnto(curve.limits, 1, image));
  for (const LimitedSurface& surface : surfaces_)
    if (const auto* image = static_cast<VekSurface*>(clones.ReadImage(surface.surface)))
      copy->AddSurface(image, VekScaledOnto(surface.limits, 1, image));
  return copy.release();
}

// Points are not checked, so a pack of points alone is valid at once. Surfaces come before curves,
// and the first element with an error ends the check; warnings do not.
VekOzmOperator::VekCheckDiagnostic VekGeometryPack::CheckValidity(VekOzmOutput& out, VekBoolean advanced) {
  if (curves_.empty() && surfaces_.empty()) return VekOzmOperator::VekCheckOK;
  VekGeoFactory* const factory = GetFactory();
  if (VekReportIf(!factory)) return VekOzmOperator::VekCheckError;
  VekConfigurationRef configuration = configuration_;
  if (!configuration.Get()) {
    VekSoftwareConfiguration* made = VekCreateSoftwareConfiguration();
    // The local reference takes hold of the new configuration before the creator's hold is
    // released, so that it lasts until the checks are done; configuration_ itself is left as it
    // was.
    configuration = VekConfigurationRef(made);
    VekSoftwareConfigurationRelease(made, this);
  }
  out << "Geometry pack check validity\n----------------------------\n";
  const auto isSound = [&](auto* element) {
    out << "  Test validity of " << VekGeoOpDebug::StringForID(element) << "\n";
    return VekGeometryChecker::Check(factory, configuration.Get(), element, out, advanced).errors == 0;
  };
  for (const LimitedSurface& surface : surfaces_)
    if (!isSound(surface.surface)) return VekOzmOperator::VekCheckError;
  for (const LimitedCurve& curve : curves_)
    if (!isSound(curve.curve)) return VekOzmOperator::VekCheckError;
  return VekOzmOperator::VekCheckOK;
}
