#pragma once

#include "pelmora/blend/VekConnectPieceCx2.h"

// A piece of a chamfer between two surfaces.
class VekChamferPiece : public VekConnectPieceCx2 {
 public:
  using VekConnectPieceCx2::VekConnectPieceCx2;
  void GetFilletRadius(int support, const VekCrvParam& param, double& radius) const override;
  bool IsTwistDetectionPertinent() const override;
  // On a cylinder, a zone of more than half the range counts as all of it.
  bool RunTwistDetection(const VekCrvParam& start, const VekCrvParam& end, int support, VekMathSetOfLongs& kinds,
                         VekMathSetOfPointsND& zones) const override;

 protected:
  VekSurface* CreateBlendSurface(int face, const VekBlendArc& rows, int& orientation) override;
  // Also reports where a chamfer runs askew, if its tool detects bad shapes.
  std::vector<VekBlendTwistZone> FindTwists(const VekBlendLayout& layout) const override;

 private:
  bool HasRule(short since) const;
  bool DoContactsRunApart() const;
};
