#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekMathNurbsBipar;
class VekNurbsSurface;
class VekSurface;

// Makes one NURBS surface of the patches of a subdivision surface. Run returns 0, or 2 for any other kind of surface.
class PELMORA_EXPORT VekSubdivToNurbsSurface : public VekGeoOperator {
 public:
  VekSubdivToNurbsSurface(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual VekMathNurbsBipar* GetNurbsBipar() = 0;  // the caller's; null before a run, and the next time
  virtual VekNurbsSurface* GetNurbsSurface() = 0;  // new, of the factory
  virtual void GetNumberOfPatches(int& alongU, int& alongV) = 0;
  virtual void SetKeepParameterization(bool keep) = 0;  // from 0, 4 units a patch, instead of the surface's parameters
};
