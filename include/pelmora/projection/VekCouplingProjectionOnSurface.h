#pragma once

#include <optional>

#include "PelmoraExport.h"
#include "VekBasicTypes.h"
#include "VekCrvLimits.h"
#include "VekMathVector.h"
#include "VekOzmVirtual.h"
#include "VekSurParam.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekEdgeCurve;
class VekGeoFactory;
class VekMathDirection;
class VekMathPoint;
class VekPCurve;
class VekPointOnEdgeCurve;
class VekSurface;

// Finds out whether two points on edges correspond when they are projected on a common support, orthogonally or along a
// direction, and which edge joins them there.
//
// - The support is a surface, with a place for each point: the projection must lead from each point to both places.
// - The support is a third edge, given with its curves on two faces, and both points lie on one edge: they must be
//   projected onto the same place of the third edge on either face.
// - The same for points on two edges: the line in the middle between both edges takes the place of the one edge.
//
// A value that can be copied; it owns none of the geometry. Created by VekCreateCouplingProjectionOnSurface
// (pelmora/factories/ProjectionFactories.h).
class PELMORA_EXPORT VekCouplingProjectionOnSurface : public VekOzmVirtual {
 public:
  VekCouplingProjectionOnSurface(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekEdgeCurve* edge1,
                                 const VekPointOnEdgeCurve* point1, VekEdgeCurve* edge2,
                                 const VekPointOnEdgeCurve* point2, VekEdgeCurve* third, VekPointOnEdgeCurve* onThird1,
                                 VekPCurve* border1, VekPointOnEdgeCurve* onThird2, VekPCurve* border2, short mode,
                                 const VekMathDirection* direction);
  VekCouplingProjectionOnSurface(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekEdgeCurve* edge1,
                                 const VekPointOnEdgeCurve* point1, VekEdgeCurve* edge2,
                                 const VekPointOnEdgeCurve* point2, VekSurface* surface, const VekSurParam* onSurface1,
                                 const VekSurParam* onSurface2, const VekMathDirection* direction);
  ~VekCouplingProjectionOnSurface() override;

  // Allow the points a larger distance from that middle line: the resolution plus the distance between a place on the
  // first edge and one on the second.
  void SetGap1(VekPointOnEdgeCurve* onFirst, VekPointOnEdgeCurve* onSecond) { gaps_[0] = GetGap(onFirst, onSecond); }
  void SetGap2(VekPointOnEdgeCurve* onFirst, VekPointOnEdgeCurve* onSecond) { gaps_[1] = GetGap(onFirst, onSecond); }
  // Limits one of the three edges. `which`: 1 or 2, for the first or second edge when both are the same.
  void SetLimits(VekEdgeCurve* curve, VekPointOnEdgeCurve* low, VekPointOnEdgeCurve* high, int which);
  // Only asks whether the points correspond; the third edge then need not be smooth.
  void SetPosageMode(bool on) { asksOnly_ = on; }

  int Run();  // 0
  uchar GetCoupling() const { return isCoupled_; }
  // Returns the edge that joins the points, and its ends; null, with the points unchanged, when there is none. On a
  // surface, each call creates a new one.
  VekEdgeCurve* GetEdgeCurve(VekPointOnEdgeCurve*& first, VekPointOnEdgeCurve*& second);
  VekPCurve* GetPCurve(VekSurface* surface);  // of that new edge

 private:
  bool TestCouplingFromOneSurface();
  bool TestCouplingFromTwoSurfaces();
  bool TestCouplingFromTrouTrou();
  bool IsThirdSmooth();
  VekSurParam ProjectPoint(const VekMathPoint& point, const VekSurParam& start) const;
  bool MeetOnThird(VekCurve* const curves[2], const VekCrvLimits onCurves[2], const VekCrvParam starts[2],
                   bool searchesAll, const double* tolerances);
  double GetGap(const VekPointOnEdgeCurve* onFirst, const VekPointOnEdgeCurve* onSecond) const;
  bool IsSame(const VekCrvParam& a, const VekCrvParam& b, const VekCurve* curve) const;

  VekGeoFactory* factory_;
  VekConfigurationRef configuration_;
  VekEdgeCurve* edges_[3];  // the third may be missing
  const VekPointOnEdgeCurve* points_[2];
  VekPointOnEdgeCurve* onThird_[2] = {};
  VekPCurve* borders_[2] = {};
  short mode_ = 0;
  VekSurface* surface_ = nullptr;
  std::optional<VekSurParam> onSurface_[2];
  std::optional<VekMathVector> direction_;
  VekPointOnEdgeCurve* limits_[3][2] = {};
  double gaps_[2];
  bool asksOnly_ = false;

  uchar isCoupled_ = 0;
  bool isOnThird_ = false, isOnSurface_ = false;  // where the joining edge is
  VekPCurve* made_ = nullptr;
};
