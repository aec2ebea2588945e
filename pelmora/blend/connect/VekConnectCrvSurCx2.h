#pragma once

#include "VekConnectCx2.h"
#include "VekConnectEdge.h"

// Blends a curve and a surface.
class VekConnectCrvSurCx2 : public VekConnectCx2 {
 public:
  // `edge` gives the faces at the curve, if any; `edge.curve` is ignored.
  VekConnectCrvSurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve, int orientation,
                      const VekConnectEdge& edge, VekSurface* surface, int side, VekIPGMConnectTool* tool);
  ~VekConnectCrvSurCx2() override;
  const VekString* GetOperatorId() override;
  // Of a curve that holds the blend, -1 and -2 mark all but its start, or its end; -3 neither may be passed.
  void MarkSupport(int support) override;
  bool ReportInit(VekGeometry* on, int support, double* point, double& param, uchar& unmoved,
                  const VekCrvLimits* limits) override;
  short SetCommonCurve(VekCurve*, const VekCrvParam*, const short* sides) override {
    return sides ? sides[1] : short{0};
  }

 protected:
  bool CompleteInput(VekBlendInput& input) const override;
  bool CompleteCutter(VekConnectCutter& cutter) const override;
  void FinishPieces(const std::vector<int>& firsts) override;
  int TellEnd(const VekBlendTrack& track, int code) const override;
  void AddInputGeometry(VekGeometryPack& pack) const override;
  void WriteInputData(VekOzmStream& stream) const override;

 private:
  const VekConnectEdge edge_;
};
