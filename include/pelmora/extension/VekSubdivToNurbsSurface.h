#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekMathNurbsBipar;
class VekNurbsSurface;
class VekSurface;

// Turns the patches of a subdivision surface into one NURBS surface. Run returns 0, or 2 for any other kind of surface.
// Created by VekCreateSubdivToNurbsSurface (pelmora/factories/ExtensionFactories.h).
class PELMORA_EXPORT VekSubdivToNurbsSurface : public VekGeoOperator {
 public:
  VekSubdivToNurbsSurface(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual VekMathNurbsBipar* GetNurbsBipar() = 0;  // the caller's; null before a run and at further calls
  virtual VekNurbsSurface* GetNurbsSurface() = 0;  // created in the factory
  virtual void GetNumberOfPatches(int& alongU, int& alongV) = 0;
  virtual void SetKeepParameterization(bool keep) = 0;  // parameters from 0, 4 a patch; false: those of the surface
};
