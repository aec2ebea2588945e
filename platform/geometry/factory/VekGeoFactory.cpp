/*
 * Holds the tolerances of one face as cached numbers and hands status queries and removals to the
 * container core. Refresh copies the numbers from the shared data, so it must run before they are
 * read and again after a scale change.
 */
#include "VekGeoFactory.h"

#include "VekGeometryContainer.h"

VekGeoFactory::VekGeoFactory(VekGeometryContainer* core, VekOzmMode mode)
    : VekOzmContainer(core), mode_(mode), implicit_(nullptr) {}
VekGeoFactory::~VekGeoFactory() = default;

void VekGeoFactory::Refresh() {
  const VekRootSharedDataOzm& shared = core_->GetShared();
  tolerance_ = shared.GetToleranceObject();
  resolution_ = shared.GetResolution();
  angularTolerance_ = tolerance_.AngularTolerance();
  // A resolution of 0.001 gives 0.1 here.
  maxResolution_ = 100 * resolution_;
  modelSize_ = maxRadius_ = tolerance_.ModelSize();
}

int VekGeoFactory::GetStatus() const { return core_->IsOpen() ? 0 : 1; }

void VekGeoFactory::Remove(VekGeometry* object, int mode) { core_->Remove(object, mode); }

void VekGeoFactory::Remove(const VekListPtrVekGeometry& objects, int mode) {
  for (int i = 1; i <= objects.Size(); ++i) core_->Remove(objects[i], mode);
}
