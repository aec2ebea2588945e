#pragma once

#include <array>
#include <vector>

#include "VekConnectComputer.h"

// Base of what marches blends along two surfaces whose size varies along a spine, or along the second one of two. Where
// several stand at one place of the spine, the one beside it is wanted.
class VekSpineComputer : public VekConnectComputer {
 protected:
  VekSpineComputer(const VekBlendLayout& layout, const VekBlendInput& input, const VekCurve* spine);
  bool IsGoodStart(const double* x) const override;
  std::vector<double> FindKinks(int side) const override;
  void FinishTracks() override;

 private:
  struct Kinks {
    double low = 0, high = 0;  // where they were looked for
    std::vector<double> places;
  };
  mutable std::array<Kinks, VekBlendSides::kMost> kinks_;  // each march asks for them
};
