#pragma once

#include "VekOzmVirtual.h"

class VekGeoFactory;
class VekGeometryWriter;
class VekReferenceVisitor;
class VekSurface;

// A definition object that a specification surface holds. Kind 1: bisector.
class PELMORA_EXPORT VekSpecSurfaceDef : public VekOzmVirtual {
 public:
  virtual int GetKind() const;                               // 0 here
  virtual VekSurface* CreateCarrier(VekGeoFactory* holder);  // the basic surface; null when it cannot be made
  virtual void Write(VekGeometryWriter& out) const;
  virtual void VisitReferences(VekReferenceVisitor& visitor) const;
};
