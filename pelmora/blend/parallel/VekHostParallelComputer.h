#pragma once

#include <vector>

#include "VekExplicitComputer.h"

class VekParallelComputer;
class VekParallelConnectTool;

// Creates the computer for the parallel of the tool: where its distance tool puts it, else straight across the guide.
std::unique_ptr<VekConnectComputer> CreateParallelComputer(const VekBlendInput& input);

// Marches the parallel that a host's distance tool computes.
class VekHostParallelComputer : public VekExplicitComputer {
 public:
  VekHostParallelComputer(const VekBlendInput& input, std::shared_ptr<VekParallelComputer> host);
  double GetReach() const override;
  // A curve that comes with a place of the guide does not count.
  bool ReportInit(const VekCurve* on, const VekCrvLimits& limits, int support, double* x, double& param,
                  bool& isUnmoved) override {
    return VekConnectComputer::ReportInit(support == 0 ? nullptr : on, limits, support, x, param, isUnmoved);
  }

 protected:
  std::vector<double> FindKinks(int side) const override;
  void CutAtTurns() override;

 private:
  // Goes on from a place, to higher or lower parameters, as the parallel bends there.
  struct Way {
    double from, to, uv[2], speed[2], bend[2];
    bool Has(double t) const { return (t - from) * (to - t) >= 0; }
    void Eval(double t, double* place, double* along) const;
  };
  void GoOnToBorders();
  bool FindWayToBorder(const VekBlendTrack& track, bool atEnd, Way& way) const;

  const VekParallelConnectTool& tool_;
  const std::shared_ptr<std::vector<Way>> ways_;  // beyond the places that the host knows
};
