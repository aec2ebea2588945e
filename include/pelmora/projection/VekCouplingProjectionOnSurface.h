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
class VekPLine;
class VekPointOnEdgeCurve;
class VekSimCurve;
class VekSurface;

// Whether two points on edges belong together when they are projected on the support of another one, orthogonally or
// along a direction, and by which edge they are joined there.
//
// - On a surface, with the place of each point: both places must be reached from either.
// - On a third edge, whose two faces are given by its curves there, for points on one edge: both points must be
//   projected onto the same place of the edge on either face.
// - The same for points on two edges: their middle line takes the place of the edge.
//
// A value that can be copied; it owns none of the geometry.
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

  // How far the points may be from their middle line: the resolution, and the distance of a place on the first edge
  // from one on the second.
  void SetGap1(VekPointOnEdgeCurve* onFirst, VekPointOnEdgeCurve* onSecond) { gaps_[0] = GetGap(onFirst, onSecond); }
  void SetGap2(VekPointOnEdgeCurve* onFirst, VekPointOnEdgeCurve* onSecond) { gaps_[1] = GetGap(onFirst, onSecond); }
  // On one of the three edges. `which`: 1 or 2, for the first or the second edge when these are the same.
  void SetLimits(VekEdgeCurve* curve, VekPointOnEdgeCurve* low, VekPointOnEdgeCurve* high, int which);
  // Checks only whether the points are coupled; the third edge need not be smooth then.
  void SetPosageMode(bool on) { asksOnly_ = on; }

  int Run();  // 0
  uchar GetCoupling() const { return isCoupled_; }
  // The edge that joins the points, with its ends; null, and the points unchanged, when there is none. On a surface it
  // is a new one for each call.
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
  VekCrvLimits GetLimits(const VekCurve* curve, VekPointOnEdgeCurve* const ends[2]) const;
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
