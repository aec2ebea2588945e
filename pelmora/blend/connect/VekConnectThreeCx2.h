#pragma once

#include "VekConnectCx2.h"
#include "VekConnectEdge.h"
#include "VekCrvParam.h"

// Blends three supports: surfaces, and behind them curves; or two edges and the surface on which drafts from them meet.
class VekConnectThreeCx2 : public VekConnectCx2 {
 public:
  // `edges`: the first two supports with their faces; null where there are none.
  VekConnectThreeCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekConnectSupport* supports,
                     const VekConnectEdge* edges, VekIPGMConnectTool* tool);
  ~VekConnectThreeCx2() override;
  const VekString* GetOperatorId() override;
  // Between three surfaces: the edges on which the second one meets the first and the third. The blends beside the
  // middles of one of each are made, when there are some; else all. Null limits: those of the edge.
  void SetCommonCurves(int n12, int n23, VekEdgeCurve* const* curves12, VekEdgeCurve* const* curves23,
                       const VekCrvLimits* limits12, const VekCrvLimits* limits23) override;
  // Sweeps are made within the maximal limits of their supports, where these have some.
  void SetUseMaxLimits(bool on) override { useMaxLimits_ = on; }
  static VekOzmOperator* Load(VekOzmStream& stream, short version);

 protected:
  int RunOperator() override;
  bool CompleteInput(VekBlendInput& input) const override;
  void AddInputGeometry(VekGeometryPack& pack) const override;
  void WriteInputData(VekOzmStream& stream) const override;

 private:
  struct Edge {
    VekEdgeCurve* curve;
    VekCrvParam place;
  };
  std::unique_ptr<VekMathSetOfPointsND> FindStartsBesideEdges() const;
  bool IsSurfaceRepeated() const;
  bool ReadCommonEdges(VekOzmStream& stream, VekConnectInput& input);  // false when one is missing
  const VekConnectEdge edges_[2];
  std::vector<Edge> commonEdges_[2];
  bool useMaxLimits_ = false;
  mutable VekConnectSupport widest_[3];  // the supports of a computer that uses them
};
