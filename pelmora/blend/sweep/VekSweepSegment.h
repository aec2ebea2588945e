#pragma once

#include "VekSweepComputer.h"
#include "VekSweepPiece.h"

// Marches segments that leave a surface tangentially and end on a curve.
class VekSweepSegmentCrvSurComputer : public VekSweepComputer {
 public:
  static constexpr VekBlendLayout kLayout = {10, 4, {{0, 4}, {2, 7}, {3}}};
  explicit VekSweepSegmentCrvSurComputer(const VekBlendInput& input) : VekSweepComputer(kLayout, input) {}
  double GetReach() const override;

 protected:
  std::unique_ptr<VekConnectEquation> CreateEquation(double part) const override;
};

// Marches segments that touch two surfaces.
class VekSweepSegmentSurSurComputer : public VekSweepComputer {
 public:
  static constexpr VekBlendLayout kLayout = {11, 5, {{0, 5}, {2, 8}, {4}}};
  explicit VekSweepSegmentSurSurComputer(const VekBlendInput& input) : VekSweepComputer(kLayout, input) {}
  double GetReach() const override;

 protected:
  std::unique_ptr<VekConnectEquation> CreateEquation(double part) const override;
  bool IsSearchAllowed() const override;  // a plane is touched all along a segment or not at all
};

class VekSweepSegmentPiece : public VekSweepPiece {
 public:
  using VekSweepPiece::VekSweepPiece;
  // A contact runs back where it lies beyond the line in which neighbouring sections would meet.
  bool RunTwistDetection(const VekCrvParam& start, const VekCrvParam& end, int support, VekMathSetOfLongs& kinds,
                         VekMathSetOfPointsND& zones) const override;

 protected:
  VekSurface* CreateBlendSurface(int face, const VekBlendArc& rows, int& orientation) override;

 private:
  double EvalSpeed(int contact, double track) const;  // against that of the spine
};
