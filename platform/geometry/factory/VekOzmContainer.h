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
  // accepts the types derived from it; 0 accepts all. Between two calls, objects may be created and removed. Objects
  // whose removal is pending are skipped.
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

// Creates a container. The argument is its resolution, the length below which two points are one; the scale is the
// resolution / 0.001. An int is a category of scales. The result is the explicit face.
//
// A model reaches 1e9 resolutions from the origin: 1,000,000 by default. Planes and endless lines through the origin
// end there; beyond it operators find nothing on them, or return null. National coordinates often lie beyond: subtract
// an offset from them, or take a coarser resolution. With 0.01, the model reaches 10,000,000.
PELMORA_EXPORT VekGeoFactory* VekCreateOzmContainer(double resolution = 0.001);
PELMORA_EXPORT VekGeoFactory* VekCreateOzmContainer(VekOzmScaleCategory category);
// The same for a document, which may be null. Returns null for any other class than VekGeoFactory::ClassName().
PELMORA_EXPORT VekGeoFactory* OzmCreateRootContainer(VekOzmDocument* document, const char* className,
                                                     double resolution);
PELMORA_EXPORT VekGeoFactory* OzmCreateRootContainer(VekOzmDocument* document, const char* className,
                                                     VekOzmScaleCategory category);
// Closes the container and deletes its geometry, at the end of a replay that still needs it. Null does nothing; closing
// it twice is a null fault. Operators may be deleted after their container is closed, until 256 others were closed,
// too.
PELMORA_EXPORT void VekCloseOzmContainer(VekGeoFactory* factory);

// Returns a key for attributes that is unique in the process. Safe during static initialisation and from any thread.
// Keys below 1000 are the platform's own.
PELMORA_EXPORT int VekGiveUniqueAttributeKey();
// Returns 1 when geometry of the container only has to be C1 inside a chain of arcs: continuity checks then search for
// breaks of the second order. By default, and for null, it is 0.
PELMORA_EXPORT int VekOzmC1ModelerIsActive(const VekGeoFactory* factory);
PELMORA_EXPORT void VekOzmSetC1Modeler(VekGeoFactory* factory, int active);
// Returns 0 for an existing object, 1 for null, 2 for a removed object, 3 for any other pointer, also a dangling one.
PELMORA_EXPORT int VekOzmValidObject(const VekGeometry* object);

constexpr int VekMAXKnotsCount = 32767;  // arc offsets have 16 bits in streams: callers sample no finer
