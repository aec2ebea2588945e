#pragma once

#include "VekTriTangentComputer.h"
#include "pelmora/blend/VekConnectPieceCx2.h"

// Fillets made by a ball that touches all three supports: two surfaces, which meet where it touches the second one.
class VekTriTangentBall : public VekTriTangentComputer {
 public:
  static constexpr VekBlendLayout kLayout = {21, 7, {{0, 7}, {2, 10}, {4, 13}}, 16, 19, -1, {{0, 1}, {1, 2}}};
  explicit VekTriTangentBall(const VekBlendInput& input) : VekTriTangentComputer(kLayout, input) {}

 protected:
  std::unique_ptr<VekConnectEquation> CreateEquation(double part) const override;
  double MeasureFromSection(const double* x, const VekMathVector& place) const override;  // the plane of the contacts
  void CompleteUnknowns(double* x) const override;
};

class VekTriTangentBallPiece : public VekConnectPieceCx2 {
 public:
  using VekConnectPieceCx2::VekConnectPieceCx2;
  bool IsTwistDetectionPertinent() const override { return false; }

 protected:
  VekSurface* CreateBlendSurface(int face, const VekBlendArc& rows, int& orientation) override;
};
