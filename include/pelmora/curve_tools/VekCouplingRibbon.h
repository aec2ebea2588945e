#pragma once

#include "VekBasicTypes.h"
#include "VekOzmVirtual.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekEdgeCurve;
class VekGeoFactory;
class VekPCurve;
class VekPointOnEdgeCurve;
class VekSimCurve;
class VekSurface;
class VekSurParam;

// A ribbon that leads from one guide edge to another may run along existing geometry: a third edge, or a straight line
// on a single surface. This class finds out whether it does, and returns that geometry. Derived classes implement the
// test.
//
// All geometry is borrowed. Geometry that GetEdgeCurve creates stays in the factory.
class PELMORA_EXPORT VekCouplingRibbon : public VekOzmVirtual {
 public:
  // `tag` is stored, but not used.
  VekCouplingRibbon(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekEdgeCurve* e1,
                    const VekPointOnEdgeCurve* p1, VekEdgeCurve* e2, const VekPointOnEdgeCurve* p2, VekEdgeCurve* e3,
                    VekPointOnEdgeCurve* p3, VekPCurve* pc1, VekPointOnEdgeCurve* p4, VekPCurve* pc2, short tag);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // Limits one of the three edges; other edges are ignored. `side`: 1 or 2, says which guide is meant when both are the
  // same edge.
  void SetLimits(VekEdgeCurve* curve, VekPointOnEdgeCurve* start, VekPointOnEdgeCurve* end, int side);
  void SetPosageMode(uchar mode) { posageMode_ = mode; }  // used by the test of derived classes
  void Run();
  uchar GetCoupling() const { return isCoupled_; }
  // Returns the edge, and the points between which it carries the ribbon; null without one. A line's edge is new.
  VekEdgeCurve* GetEdgeCurve(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end);
  VekPCurve* GetPCurve(VekSurface*) const { return support_ ? pline_ : nullptr; }  // valid after GetEdgeCurve

 protected:
  struct Limits {
    VekPointOnEdgeCurve *start = nullptr, *end = nullptr;
  };
  // Whether the ribbon is carried. Sets one of the result flags, and what the line runs between.
  virtual uchar TestCouplingFromTwoSurfaces() = 0;

  VekGeoFactory* factory_;
  VekConfigurationRef configuration_;
  VekEdgeCurve *e1_, *e2_;
  const VekPointOnEdgeCurve *p1_, *p2_;
  VekSurface* support_ = nullptr;                    // of the line
  VekPointOnEdgeCurve *p3_, *p4_;                    // between which the third edge carries the ribbon
  const VekSurParam* ends_[2] = {nullptr, nullptr};  // of the line
  VekEdgeCurve* e3_;
  VekPCurve *pc1_, *pc2_;  // of the third edge on its two surfaces
  uchar isCoupled_ = 0, isEdge_ = 0, isLine_ = 0;
  VekPCurve* pline_ = nullptr;
  VekSimCurve* simCurve_ = nullptr;
  Limits limits1_, limits2_, limits3_;
  short tag_;
  double resolution_ = 0;
  uchar posageMode_ = 0;
};
