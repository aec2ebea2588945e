/*
 * Declares the operator for two edges, which adds its own input, dump and replay data to what the
 * base class does.
 */
#pragma once

#include "VekConnectCx2.h"
#include "VekConnectEdge.h"

// Blends two edges.
class VekConnectCrvCrvCx2 : public VekConnectCx2 {
 public:
  VekConnectCrvCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekConnectEdge& first,
                      const VekConnectEdge& second, VekIPGMConnectTool* tool);
  ~VekConnectCrvCrvCx2() override;
  const VekString* GetOperatorId() override;
  void SetPointingPoint(const double*) override {}  // these blends end where they end
  void Dump(VekOzmOutput& out) override;

 protected:
  bool CompleteInput(VekBlendInput& input) const override;
  void AddInputGeometry(VekGeometryPack& pack) const override;
  void WriteInputData(VekOzmStream& stream) const override;

 private:
  // Copies of the constructor's arguments, constant because the supports are filled from them just
  // once.
  const VekConnectEdge edges_[2];
};
