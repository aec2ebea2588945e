#pragma once

#include "VekSweepComputer.h"
#include "VekSweepPiece.h"

// Marches segments that touch surfaces. A plane is touched all along a segment or not at all: there is no blend.
class VekSweepSegmentComputer : public VekSweepComputer {
 public:
  using VekSweepComputer::VekSweepComputer;
  int Run() override;
  double GetReach() const override;  // how far the first two supports are apart, about
};

// Segments that leave a surface and end on a curve.
class VekSweepSegmentCrvSurComputer : public VekSweepSegmentComputer {
 public:
  static constexpr VekBlendLayout kLayout = {10, 4, {{0, 4}, {2, 7}, {3}}};
  explicit VekSweepSegmentCrvSurComputer(const VekBlendInput& input) : VekSweepSegmentComputer(kLayout, input) {}

 protected:
  std::unique_ptr<VekConnectEquation> CreateEquation(double part) const override;
};

// Segments between two surfaces.
class VekSweepSegmentSurSurComputer : public VekSweepSegmentComputer {
 public:
  static constexpr VekBlendLayout kLayout = {11, 5, {{0, 5}, {2, 8}, {4}}};
  explicit VekSweepSegmentSurSurComputer(const VekBlendInput& input) : VekSweepSegmentComputer(kLayout, input) {}

 protected:
  std::unique_ptr<VekConnectEquation> CreateEquation(double part) const override;
};

class VekSweepSegmentPiece : public VekSweepPiece {
 public:
  using VekSweepPiece::VekSweepPiece;
  // -1 between two surfaces; an internal error else.
  void GetFilletRadius(int support, const VekCrvParam& param, double& radius) const override;

 protected:
  VekSurface* CreateBlendSurface(int face, const VekBlendArc& rows, int& orientation) override;
};
