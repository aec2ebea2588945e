#pragma once

#include "pelmora/blend/VekConnectPieceCx2.h"

// A piece of a fillet with two distances from a spine. Its sections are conics towards their corner.
class VekTwoDistancesPiece : public VekConnectPieceCx2 {
 public:
  using VekConnectPieceCx2::VekConnectPieceCx2;
  // The distance of the support's contact from the spine; -1 for others.
  void GetFilletRadius(int support, const VekCrvParam& param, double& radius) const override;
  void CreateCurve(VekCurve*& section, VekCrvLimits& limits, const VekCrvParam& param, int support, int first,
                   int second) override;
  // There is no twist test for such fillets yet: it reports nothing, and writes that to the trace output.
  bool RunTwistDetection(const VekCrvParam& start, const VekCrvParam& end, int support, VekMathSetOfLongs& kinds,
                         VekMathSetOfPointsND& zones) const override;
  bool IsTwistDetectionPertinent() const override;

 protected:
  VekCurve* GetSpine() const override;
  VekSurface* CreateBlendSurface(int face, const VekBlendArc& rows, int& orientation) override;
};
