#pragma once

#include <memory>

#include "VekCrvLimits.h"
#include "VekSurLimits.h"
#include "pelmora/curve_tools/VekCouplingRibbon.h"

class VekCurve;
class VekDistanceTool;
class VekParallelComputer;
class VekParallelConnectTool;

// Reports whether the edge between two faces, from p3 to p4, is the parallel of a stretch of a guide, which then need
// not be computed. The stretch runs from p1 on the first guide edge to p2 on the second; they may be one edge.
//
// DecideGoodPOEC places p4, or both ends, before Run judges.
class PELMORA_EXPORT VekCouplingParallel : public VekCouplingRibbon {
 public:
  // `endByParameter`: p2 may be missing; the stretch ends where DecideGoodPOEC has found the end.
  VekCouplingParallel(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekEdgeCurve* e1,
                      const VekPointOnEdgeCurve* p1, VekEdgeCurve* e2, const VekPointOnEdgeCurve* p2, VekEdgeCurve* e3,
                      VekPointOnEdgeCurve* p3, VekPCurve* pc1, VekPointOnEdgeCurve* p4, VekPCurve* pc2, short tag,
                      uchar endByParameter);
  ~VekCouplingParallel() override;

  // `tool`: gives the distances. `shellGap`: how far the two faces may gape and the parallel lie off the edge. The rest
  // is for the host's distance tool, when distances are not straight; the faces and the last curve don't count.
  void SetParallelInfo(VekDistanceTool* tool, VekSurface* face1, VekSurface* face2, double shellGap, VekCurve* guide,
                       int guideOrientation, VekCrvLimits& guideLimits, VekSurface* support, int supportOrientation,
                       VekSurLimits& supportLimits, VekParallelConnectTool* parallelTool, VekEdgeCurve* parallelEdge);
  // The ends of the guide's stretch on the first edge, then those on the second one. Of kind 1: they don't count.
  void SetInputLimitsInfo(VekPointOnEdgeCurve*& first, VekPointOnEdgeCurve*& second, int orientation, int kind);
  // Follows the parallel along the edge from p3, at most to one of the two points, and places p4 where it leaves it;
  // with `bothEnds`, places both across the ends of the guide. True when the edge carries more than a resolution of it.
  // `gap`: between the faces there.
  bool DecideGoodPOEC(VekPointOnEdgeCurve* first, VekPointOnEdgeCurve* second, double& gap, uchar bothEnds);

  VekPointOnEdgeCurve* GetStartPOEC() const { return p3_; }
  VekPointOnEdgeCurve* GetEndPOEC() const { return p4_; }
  void GetStartParam(VekCrvParam& param) const { param = startParam_; }  // on the guide
  double GetEndParam() const { return endParam_; }

 protected:
  uchar TestCouplingFromTwoSurfaces() override;

 private:
  // A stretch of one guide edge.
  struct Guide {
    VekEdgeCurve* edge;
    double start, end;
  };
  Guide FindGuide() const;
  void EndAtSecondPoint(Guide& guide) const;
  bool AskHost(const Guide& guide);
  // How far the parallel lies off the edge at a place of the guide. `x`: on the edge, near before, across it after.
  double Measure(const Guide& guide, double t, double& x) const;
  bool Follow(const Guide& guide, double low, double high);
  void PlaceBothEnds();
  double GetParam(const VekPointOnEdgeCurve& point) const;  // on the edge
  double GetLength() const;                                 // of the edge, from p3 to p4
  double MeasureGap(const VekPointOnEdgeCurve& point) const;

  uchar endByParameter_;
  VekDistanceTool* tool_ = nullptr;
  VekParallelConnectTool* parallelTool_ = nullptr;
  VekSurface* surface_ = nullptr;
  int orientations_[2] = {1, 1};
  VekSurLimits surfaceLimits_;
  double distance_ = 0, spread_ = 0;  // of the law: its middle value, and how far it gets from that
  double shellGap_ = 0, endParam_ = 0;
  Limits ends_[2];  // of the guide, on each edge
  VekCrvParam startParam_;
  std::shared_ptr<VekParallelComputer> host_;  // null for straight distances; made anew for each use
};
