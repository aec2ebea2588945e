#pragma once

#include "VekConnectCutter.h"
#include "VekTriTangentComputer.h"
#include "pelmora/blend/VekConnectPieceCx2.h"

// Fillets whose sections are one arc: it touches the second support on its way from the first to the third.
class VekTriTangentFillet : public VekTriTangentComputer {
 public:
  static const VekBlendLayout kLayout;
  explicit VekTriTangentFillet(const VekBlendInput& input) : VekTriTangentComputer(kLayout, input) {}

 protected:
  std::unique_ptr<VekConnectEquation> CreateEquation(double part) const override;
  VekTriTangentSearch::Arm TellArm() const override;
};

class VekTriTangentFilletCutter : public VekConnectCutter {
 public:
  using VekConnectCutter::VekConnectCutter;

 protected:
  std::unique_ptr<VekConnectInterpol> CreateInterpolator() const override;
};

class VekTriTangentFilletPiece : public VekConnectPieceCx2 {
 public:
  using VekConnectPieceCx2::VekConnectPieceCx2;
  // The whole arc, whatever the pair of supports.
  void CreateCurve(VekCurve*& section, VekCrvLimits& limits, const VekCrvParam& param, int support, int first,
                   int second) override;

 protected:
  VekSurface* CreateBlendSurface(int face, const VekBlendArc& rows, int& orientation) override;
  VekPCurve* CreateInnerBorder(VekSurface* surface, const VekBlendArc& rows) const override;
};
