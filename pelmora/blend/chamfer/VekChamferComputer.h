#pragma once

#include "VekConnectComputer.h"
#include "pelmora/blend/VekChamferTool.h"

// Marches chamfers between two surfaces, by any two values.
class VekChamferComputer : public VekConnectComputer {
 public:
  static constexpr VekBlendLayout kLayout = {10, 4, {{0, 4}, {2, 7}, {}}};  // the unknowns, P1, P2

  explicit VekChamferComputer(const VekBlendInput& input);
  int Run() override;
  double GetReach() const override { return GetSize(GetTool()); }
  static double GetSize(const VekChamferTool& tool);  // what stands for the radius of a ball
  static void FindHeights(const VekConnectTool& tool, double cosine, double* heights);  // for the kind's row

 protected:
  std::unique_ptr<VekConnectEquation> CreateEquation(double part) const override;
  VekSectionTest TellSections() const override;
  int GetPatience() const override;
  void FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) override;
  // A distance and an angle may be met a second time far away: that is wanted only where there is no nearer one.
  void FinishTracks() override;

 private:
  void SettleWhereTouching(VekBlendTrack& track, bool atEnd) const;
  const VekChamferTool& GetTool() const { return static_cast<const VekChamferTool&>(*tool_); }
};
