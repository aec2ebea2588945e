#pragma once

#include "VekOzmMode.h"
#include "VekOzmVirtual.h"
#include "VekTolerance.h"

class VekGeoFactory;
class VekGeometry;
class VekGeometryContainer;
class VekOzmDocument;
class VekOzmObject;
class VekRootSharedDataOzm;

// A container owns every object of one model, with their attributes, one tolerance and one counter of tags. This is
// its reading side.
class PELMORA_EXPORT VekOzmContainer : public VekOzmVirtual {
 public:
  static VekOzmContainer* GetContainer(const VekGeoFactory* factory,
                                       int mode);  // VekOzmImplicit or VekOzmExplicit face

  // The object after `previous` (null: the first) in the order of the tags, which is the order of creation. A type
  // accepts the types derived from it; 0 accepts all. Others may be made and removed between two calls. Objects whose
  // removal is pending are skipped.
  VekGeometry* Next(const VekGeometry* previous, unsigned typeId = 0, int withImplicit = 1) const;
  VekGeometry* FindObject(unsigned persistentTag, int withImplicit = 1) const;  // null when there is none
  int GetNumberOfObjects(unsigned typeId = 0, int withImplicit = 1) const;

  VekOzmObject* GetImpl(int = 0) const;  // IsA() of it is "VekRootContainerOzm"
  VekOzmDocument* GetDocument() const;   // null for a container without document
  VekRootSharedDataOzm* GetRootSharedData() const;

 protected:
  explicit VekOzmContainer(VekGeometryContainer* core) : core_(core) {}
  VekGeometryContainer* const core_;  // shared by both faces
  friend class VekGeometryContainer;
};

// Opens a container with the length under which two points are one; its scale is that length / 0.001. An int is a
// category of scales. The result is the explicit face.
PELMORA_EXPORT VekGeoFactory* VekCreateOzmContainer(double resolution = 0.001);
PELMORA_EXPORT VekGeoFactory* VekCreateOzmContainer(VekOzmScaleCategory category);
// The same for a document, which may be null. Any class name but VekGeoFactory::ClassName() gives null.
PELMORA_EXPORT VekGeoFactory* OzmCreateRootContainer(VekOzmDocument* document, const char* className,
                                                     double resolution);
PELMORA_EXPORT VekGeoFactory* OzmCreateRootContainer(VekOzmDocument* document, const char* className,
                                                     VekOzmScaleCategory category);
// Destroys the container and everything in it. Either face will do, null does nothing, a second close is a null fault.
// A container that a replay still needs goes at the end of the replay.
PELMORA_EXPORT void VekCloseOzmContainer(VekGeoFactory* factory);

// A key for attributes that nobody else in the process gets; safe during static initialisation and from any thread.
// Keys below 1000 are the platform's own.
PELMORA_EXPORT int VekGiveUniqueAttributeKey();
// 1 when geometry of the container need only be C1 inside a chain of arcs: continuity checks then look for breaks of
// the second order. Off unless it was set; 0 for null.
PELMORA_EXPORT int VekOzmC1ModelerIsActive(const VekGeoFactory* factory);
PELMORA_EXPORT void VekOzmSetC1Modeler(VekGeoFactory* factory, int active);
// 0 for a live object; 1 null, 2 removed, 3 not an object of an open container. The pointer may be stale.
PELMORA_EXPORT int VekOzmValidObject(const VekGeometry* object);

constexpr int VekMAXKnotsCount = 32767;  // arc offsets have 16 bits in streams: callers sample no finer
