#pragma once

#include <memory>

#include "VekCrvLimits.h"
#include "VekSurLimits.h"
#include "pelmora/curve_tools/VekCouplingRibbon.h"

class VekCurve;
class VekDistanceTool;
class VekParallelComputer;
class VekParallelConnectTool;

// Finds out whether an existing edge between two faces, from p3 to p4, is the parallel of a stretch of a guide; then
// the parallel need not be computed. The stretch runs from p1 on the first guide edge to p2 on the second one.
//
// Call DecideGoodPOEC before Run: it finds p4, or both p3 and p4.
class PELMORA_EXPORT VekCouplingParallel : public VekCouplingRibbon {
 public:
  // `endByParameter`: p2 may be null; the stretch then ends where DecideGoodPOEC has found the end.
  VekCouplingParallel(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekEdgeCurve* e1,
                      const VekPointOnEdgeCurve* p1, VekEdgeCurve* e2, const VekPointOnEdgeCurve* p2, VekEdgeCurve* e3,
                      VekPointOnEdgeCurve* p3, VekPCurve* pc1, VekPointOnEdgeCurve* p4, VekPCurve* pc2, short tag,
                      uchar endByParameter);
  ~VekCouplingParallel() override;

  // `tool`: the distances of the parallel. `shellGap`: the largest gap between the two faces, and between the parallel
  // and the edge. All else is for a host's distance tool; both faces and `parallelEdge` are ignored.
  void SetParallelInfo(VekDistanceTool* tool, VekSurface* face1, VekSurface* face2, double shellGap, VekCurve* guide,
                       int guideOrientation, VekCrvLimits& guideLimits, VekSurface* support, int supportOrientation,
                       VekSurLimits& supportLimits, VekParallelConnectTool* parallelTool, VekEdgeCurve* parallelEdge);
  // Sets the ends of the guide's stretch: call it for the first guide edge, then for the second. `kind` 1: none.
  void SetInputLimitsInfo(VekPointOnEdgeCurve*& first, VekPointOnEdgeCurve*& second, int orientation, int kind);
  // Follows the parallel along the edge from p3, no farther than to one of the two given points, and sets p4 where the
  // parallel leaves the edge. With `bothEnds`, sets p3 and p4 opposite the ends of the guide. Returns whether the
  // parallel follows the edge for more than a resolution. `gap`: the gap between the faces there.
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
