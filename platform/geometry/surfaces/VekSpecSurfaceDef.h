#pragma once

#include "VekOzmVirtual.h"

class VekGeoFactory;
class VekGeometryReader;
class VekGeometryWriter;
class VekReferenceVisitor;
class VekSpecSurface;
class VekSurface;
class VekSurLimits;

// A definition object that a specification surface owns. Kind 1: bisector.
class PELMORA_EXPORT VekSpecSurfaceDef : public VekOzmVirtual {
 public:
  virtual int GetKind() const { return 0; }
  // The basic surface; null when it cannot be made.
  virtual VekSurface* CreateCarrier(VekGeoFactory*) { return nullptr; }
  virtual void GetInternalLimits(VekSurLimits&) const {}  // cut to where the definition counts
  virtual void Write(VekGeometryWriter&) const {}
  virtual void VisitReferences(VekReferenceVisitor&) const {}
  // The surface that the definition belongs to, set by that surface. It is updated when the definition grows.
  void SetSurface(VekSpecSurface* surface) { surface_ = surface; }

 protected:
  VekSpecSurface* surface_ = nullptr;
};
