#pragma once

#include <optional>

#include "VekConnectCx2.h"

class VekPointingEdge;

// Blends two surfaces.
class VekConnectSurSurCx2 : public VekConnectCx2 {
 public:
  // The sides give where the blend lies: +1 where the normal points to. An internal error when there is no such blend.
  VekConnectSurSurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface1, int side1,
                      VekSurface* surface2, int side2, VekIPGMConnectTool* tool);
  ~VekConnectSurSurCx2() override;
  // The driver for these supports: one with a closed form, where there is one and `genericOnly` allows it.
  static VekConnectSurSurCx2* Create(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                     VekSurface* surface1, int side1, VekSurface* surface2, int side2,
                                     VekIPGMConnectTool* tool, bool genericOnly);
  const VekString* GetOperatorId() override;

  // Only blends whose size varies have a spine; for the others these change nothing. Side 1 is the start of what is
  // used, any other its end; both must be given. Limits of a third support are those of the spine, too, and count
  // first; those of a fourth one belong to a second spine.
  bool SetSpineLimits(const VekCrvParam& param, int side) override;
  void SetSpineOrientation(short) override {}
  void SetRelaxDomainForInits(bool on) override { relaxDomain_ = on; }
  // The edge on which the supports meet, an edge curve with a p-curve on both, and a place on it (null: the middle):
  // the blend beside it is made. The two `sides` give on which side of the edge the contacts may not lie; null: they
  // may on either. Returns the second of them.
  short SetCommonCurve(VekCurve* curve, const VekCrvParam* middle, const short* sides) override;
  // `on`: a p-curve on the support; null limits: its own. The start moves to where the blend touches this curve, and
  // the next run begins there. False, and nothing changed, when there is no such place inside the supports' limits.
  bool ReportInit(VekGeometry* on, int support, double* point, double& param, uchar& unmoved,
                  const VekCrvLimits* limits) override;
  // The blend gets a section exactly where it crosses the boundary.
  void AddSmoothBoundary(int support, VekPCurve* boundary, const VekCrvLimits* limits, short side, VekPCurve* neighbour,
                         const VekCrvLimits* neighbourLimits) override;
  void AddSmoothBoundary(VekConnectSmoothBoundaryData* owned) override;
  // Where a smooth boundary ends on an edge; borrowed. Blends do not depend on it: it only appears in records and
  // dumps.
  void AddSmoothLimitingPoint(int support, VekPointOnEdgeCurve* point, short side) override;
  void SetG1TrackDeformation(bool on) override { deformTracks_ = on; }
  void SetTopologyCallBacks(VekTopologyCallBacks* callBacks) override { callBacks_ = callBacks; }
  VekConnectComputer* CreateComputer() override;
  int BuildPieces() override;
  void UseAutomaticCallBacks();  // the driver's own, for records
  void Dump(VekOzmOutput& out) override;
  using VekConnectCx2::DumpOutput;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;
  bool RunsOnce() const override { return true; }
  virtual bool IsGeneric() const { return true; }
  void AddInputGeometry(VekGeometryPack& pack) const override;
  void WriteInputData(VekOzmStream& stream) const override;
  void DumpOutputData(VekOzmStream& stream, VekOzmOutput& out, int version, int count) const override;
  bool CompleteInput(VekBlendInput& input) const override;
  bool CompleteCutter(VekConnectCutter& cutter) const override;

  const VekEdgeCurve* commonEdge_ = nullptr;

 private:
  bool IsCrossingPointInserted() const;
  bool IsExtrapolated(int support) const;  // the run has made it grow
  void ExtrapolateSupportsAtPointingPoint();
  void SetSingularEnds(VekConnectCutter& cutter) const;
  bool IsBeyondEdge(const double* start) const;
  void FindSingularPointingPoint(std::vector<double>& objective) const;
  bool CheckInitvsCCOri(const double* start, short* sides) const;
  VekSurLimits given_[2];  // of the supports, before the run
  bool relaxDomain_ = false;
  std::vector<std::unique_ptr<VekConnectSmoothBoundaryData>> boundaries_;
  struct LimitingPoint {
    int support;
    const VekPointOnEdgeCurve* point;
    short side;
  };
  std::vector<LimitingPoint> limitingPoints_;
  VekCrvParam onCommonEdge_;
  std::optional<double> spineEnds_[2];
  bool deformTracks_ = false;
  VekTopologyCallBacks* callBacks_ = nullptr;
  std::unique_ptr<VekTopologyCallBacks> ownCallBacks_;
  short sides_[2] = {0, 0};                              // of the common edge, forbidden to the contacts
  mutable std::shared_ptr<const VekPointingEdge> edge_;  // that edge, for all tracks of a run
};
