#pragma once

#include <memory>

#include "VekOzmVirtual.h"

class VekCompositeLaw;
class VekCrvLimits;
class VekCurve;
class VekGeoFactory;
class VekLaw;
class VekMathSetOfPointsND;
class VekParallelComputer;
class VekParallelConnectTool;
class VekSurLimits;
class VekSurface;

// Says how far a parallel lies from its curve, and on which side. Hosts derive their own tools from it.
class PELMORA_EXPORT VekDistanceTool : public VekOzmVirtual {
 public:
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  static const VekOzmVirtualMetaClass& VekDistanceTool_MetaClass() { return StaticMetaClass(); }

  ~VekDistanceTool() override;

  // Odd when distances are measured straight. Odd and above 4 for a VekEnhancedDistanceTool.
  virtual short GetType() const = 0;
  // Creates the object that computes a parallel whose distances are not straight but, for example, along the surface.
  // The caller deletes it. By default, distances are straight, and this raises FailingCreation.
  virtual VekParallelComputer* GetParallelComputer(VekCurve* curve, VekCrvLimits& onCurve, int curveOrientation,
                                                   unsigned char isCurveMarked, VekSurface* surface,
                                                   VekSurLimits& onSurface, int surfaceOrientation,
                                                   unsigned char isSurfaceMarked, VekParallelConnectTool* tool,
                                                   VekMathSetOfPointsND* inits, unsigned char creationFlag);

  VekCompositeLaw* GetCompositeLaw() const { return law_.get(); }  // null when there is none
  VekCompositeLaw* GetLaw() const { return law_.get(); }
  short GetSide() const { return side_; }  // 1 on the left of the curve, -1 on the right, 0 (the default) on both sides
  void SetSide(short side) { side_ = side; }

 protected:
  // The law is borrowed. If it is not composite, the tool creates a composite copy, in `factory` or else in the factory
  // of the law. The last copy of the tool removes it.
  VekDistanceTool(VekGeoFactory* factory, VekCompositeLaw* law);
  VekDistanceTool(VekGeoFactory* factory, VekLaw* law);
  VekDistanceTool(const VekDistanceTool&) = default;
  VekDistanceTool& operator=(const VekDistanceTool&) = default;

 private:
  std::shared_ptr<VekCompositeLaw> law_;
  short side_ = 0;
};
