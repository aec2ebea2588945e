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

// How far a parallel lies from its curve, and on which side of it. Hosts derive their own from it.
class PELMORA_EXPORT VekDistanceTool : public VekOzmVirtual {
 public:
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  static const VekOzmVirtualMetaClass& VekDistanceTool_MetaClass() { return StaticMetaClass(); }

  ~VekDistanceTool() override;

  // Odd: distances are straight. Odd and above 4: the tool is a VekEnhancedDistanceTool.
  virtual short GetType() const = 0;
  // Creates the computer of a parallel whose distances are not straight but, for example, along the surface. The caller
  // owns it. By default it raises an input error, FailingCreation: distances are straight.
  virtual VekParallelComputer* GetParallelComputer(VekCurve* curve, VekCrvLimits& onCurve, int curveOrientation,
                                                   unsigned char isCurveMarked, VekSurface* surface,
                                                   VekSurLimits& onSurface, int surfaceOrientation,
                                                   unsigned char isSurfaceMarked, VekParallelConnectTool* tool,
                                                   VekMathSetOfPointsND* inits, unsigned char creationFlag);

  VekCompositeLaw* GetCompositeLaw() const { return law_.get(); }  // null for none
  VekCompositeLaw* GetLaw() const { return law_.get(); }
  short GetSide() const { return side_; }  // 1 on the left of the curve, -1 on the right; 0, at first: both
  void SetSide(short side) { side_ = side; }

 protected:
  // The law is borrowed. From one that is not composite, the tool makes a composite one, in the factory or else in that
  // of the law. The last copy of the tool removes it.
  VekDistanceTool(VekGeoFactory* factory, VekCompositeLaw* law);
  VekDistanceTool(VekGeoFactory* factory, VekLaw* law);
  VekDistanceTool(const VekDistanceTool&) = default;
  VekDistanceTool& operator=(const VekDistanceTool&) = default;

 private:
  std::shared_ptr<VekCompositeLaw> law_;
  short side_ = 0;
};
