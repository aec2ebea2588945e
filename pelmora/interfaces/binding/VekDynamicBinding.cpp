/*
 * Decides which modeler handles some geometry by comparing class names at run time, and finds
 * functions of the older modeler's library by name. The container of a factory is asked first, and
 * a geometry is examined only if the container gives no answer. Lookups are cached per entry in an
 * atomic pointer, so threads can share an entry without a lock.
 */
#include "VekDynamicBinding.h"

#include <cstring>
#include <string>

#include "VekGeoFactory.h"
#include "VekGeometry.h"
#include "VekGetEntryPoint.h"
#include "VekOzmOutput.h"
#include "VekOzmVirtualMetaClass.h"
#include "VekPoint.h"

namespace {
constexpr char kLibrary[] = "VekTopDynamicOpe.dll";
constexpr char kError[] = "** GeoOperator Dynamic Binding ERROR : ";

// Compares names from the object's own class up through its parents, then falls back on the name
// the object gives itself through IsA.
bool IsAKindOf(const VekOzmObject* object, const char* name) {
  for (const VekOzmVirtualMetaClass* record = &object->GetMetaClass(); record; record = record->GetParent())
    if (std::strcmp(record->GetName(), name) == 0) return true;
  return std::strcmp(object->IsA(), name) == 0;
}
}  // namespace

VekBinding VekFindBinding(const VekGeoFactory* factory) {
  const VekOzmObject* const container = factory ? factory->GetImpl(0) : nullptr;
  if (!container) return VekBinding::Unknown;
  const char* const kind = container->IsA();
  if (std::strcmp(kind, "VekRootContainerOzm") == 0) return VekBinding::Own;
  const bool isOlder = std::strcmp(kind, "VekSOLCR") == 0 || std::strcmp(kind, "VekGEO3D") == 0;
  return isOlder ? VekBinding::LateBound : VekBinding::Unknown;
}

// The geometry must not be null. Points have to match one exact class name, and
// acceptsForeignCurves has no effect on them. Other geometry also matches through its ancestors.
bool VekIsLateBoundGeometry(const VekGeometry* geometry, bool acceptsForeignCurves) {
  const VekOzmObject* const object = geometry->GetImpl(0);
  if (!object) return false;
  if (geometry->IsATypeOf(VekPoint::kType)) return std::strcmp(object->IsA(), "Vek_1_1") == 0;
  return IsAKindOf(object, "VekElement") || (acceptsForeignCurves && IsAKindOf(object, "VekObjectFromKTRB9"));
}

VekBinding VekFindBinding(const VekGeoFactory* factory, const VekGeometry* geometry) {
  const VekBinding binding = VekFindBinding(factory);
  // The geometry is never reached when the container is known: a VekGEO3D container gives
  // LateBound even with a null geometry.
  if (binding != VekBinding::Unknown) return binding;
  if (!geometry) return VekBinding::NoGeometry;
  return VekIsLateBoundGeometry(geometry) ? VekBinding::LateBound : VekBinding::Unknown;
}

void VekReportUnknownBinding() { VekOzmOutput::GetErr() << std::string(kError) + "unknown binding \n"; }

void* VekLateBoundEntry::Find() {
  // The acquire load pairs with the release store below. A failed search stores nothing, so the
  // next call searches again.
  if (void* known = address_.load(std::memory_order_acquire)) return known;
  void* const found = VekGetEntryPoint(kLibrary, name_, nullptr, 1, 1, 0);
  if (found)
    address_.store(found, std::memory_order_release);  // two first calls find the same
  else
    VekOzmOutput::GetErr() << std::string(kError) + "\n** cannot find symbol " + name_ + " of library " + kLibrary +
                                  "\n";
  return found;
}
