/*
 * Implements the reading side of a container and the free functions that open, close and query
 * one. Nearly everything is passed on to the VekGeometryContainer behind the faces, which is
 * reached from a factory through Of. The creating functions all end in Open, after working out a
 * scale and a resolution that fit together.
 */
#include "VekOzmContainer.h"

#include <atomic>
#include <cstring>

#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekGeometry.h"
#include "VekGeometryContainer.h"
#include "VekGeometryPool.h"
#include "VekOzmnull.h"
#include "VekReportIf.h"

VekOzmContainer* VekOzmContainer::GetContainer(const VekGeoFactory* factory, int mode) {
  return VekReportIf(!factory) ? nullptr : VekGeometryContainer::Of(factory)->GetFace(mode);
}

VekGeometry* VekOzmContainer::Next(const VekGeometry* previous, unsigned typeId, int withImplicit) const {
  return core_->Next(previous, typeId, withImplicit);
}
VekGeometry* VekOzmContainer::FindObject(unsigned persistentTag, int withImplicit) const {
  VekGeometry* const object = core_->Find(persistentTag);
  // An implicit object is found by its tag but withheld unless the caller asked for implicit ones.
  return object && (withImplicit || object->IsExplicit()) ? object : nullptr;
}
int VekOzmContainer::GetNumberOfObjects(unsigned typeId, int withImplicit) const {
  int count = 0;
  // Walks the whole container by Next, so the count follows the same rules as the iteration and
  // costs as much.
  for (const VekGeometry* object = nullptr; (object = Next(object, typeId, withImplicit));) ++count;
  return count;
}
VekOzmObject* VekOzmContainer::GetImpl(int) const { return core_->GetImpl(); }
VekOzmDocument* VekOzmContainer::GetDocument() const { return core_->GetDocument(); }
VekRootSharedDataOzm* VekOzmContainer::GetRootSharedData() const { return &core_->GetShared(); }

namespace {

constexpr double kResolutionOfScaleOne = 1e-3;

VekGeoFactory* Open(VekOzmDocument* document, double scale, double resolution) {
  VekGeometryContainer::Options options;
  options.scale = scale;
  options.resolution = resolution;
  options.document = document;
  return VekGeometryContainer::Open(options)->GetFace(VekOzmExplicit);
}
VekGeoFactory* OpenAtResolution(VekOzmDocument* document, double resolution) {
  // The usual resolution gives the scale 1 exactly: a quotient near it would switch the scale options on.
  const double scale = resolution / kResolutionOfScaleOne;
  // A resolution of 0.01 gives about the scale 10.
  return Open(document, resolution == kResolutionOfScaleOne ? 1.0 : scale, resolution);
}
// Goes the other way round: the category gives the scale and the resolution follows, so a scale of
// 10 means 0.01.
VekGeoFactory* OpenInCategory(VekOzmDocument* document, VekOzmScaleCategory category) {
  const double scale = GetIsolatedScaledVekTolerance(category)->Scale();
  return Open(document, scale, scale * kResolutionOfScaleOne);
}
bool IsFactoryClass(const char* className) {
  return className && std::strcmp(className, VekGeoFactory::ClassName()) == 0;
}

}  // namespace

VekGeoFactory* VekCreateOzmContainer(double resolution) { return OpenAtResolution(nullptr, resolution); }
VekGeoFactory* VekCreateOzmContainer(VekOzmScaleCategory category) { return OpenInCategory(nullptr, category); }
VekGeoFactory* OzmCreateRootContainer(VekOzmDocument* document, const char* className, double resolution) {
  // The class name is tested first, so a wrong or null one opens nothing.
  return IsFactoryClass(className) ? OpenAtResolution(document, resolution) : nullptr;
}
VekGeoFactory* OzmCreateRootContainer(VekOzmDocument* document, const char* className, VekOzmScaleCategory category) {
  return IsFactoryClass(className) ? OpenInCategory(document, category) : nullptr;
}

void VekCloseOzmContainer(VekGeoFactory* factory) {
  if (!factory) return;
  VekGeometryContainer* const container = VekGeometryContainer::Of(factory);
  // A closed container is reported before the replay is asked; only an open one may be deferred or
  // closed.
  if (!container->IsOpen())
    VekOzmnull();
  else if (!VekReplayDefersClosing(container->GetFace(VekOzmExplicit)))
    container->Close();
}

int VekGiveUniqueAttributeKey() {
  constinit static std::atomic<int> next{1000};  // no initialiser runs: callers come during static initialisation
  // Returns the value before the addition, so the first key is 1000. Relaxed order is enough,
  // because only uniqueness matters and no other data depend on the counter.
  return next.fetch_add(1, std::memory_order_relaxed);
}

int VekOzmC1ModelerIsActive(const VekGeoFactory* factory) {
  return factory ? VekGeometryContainer::Of(factory)->GetShared().IsC1Modeler() : 0;
}
void VekOzmSetC1Modeler(VekGeoFactory* factory, int active) {
  // Setting on null is reported, while asking above quietly answers 0.
  if (!factory) return VekOzmnull();
  VekGeometryContainer::Of(factory)->SetC1Modeler(active != 0);
}

int VekOzmValidObject(const VekGeometry* object) {
  if (!object) return 1;
  // The pointer may dangle, so it goes to the pool's lookup and no member of the object is called
  // here.
  switch (VekGeometryPool::Look(object)) {
    case VekGeometryPool::kLive:
      return 0;
    case VekGeometryPool::kRemoved:
      return 2;
    default:
      return 3;
  }
}
