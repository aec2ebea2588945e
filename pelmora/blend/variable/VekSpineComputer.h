#pragma once

#include "VekConnectComputer.h"

// Base of what marches blends along two surfaces whose size varies along a spine, or along the second one of two. Where
// several stand at one place of the spine, the one beside it is wanted.
class VekSpineComputer : public VekConnectComputer {
 protected:
  VekSpineComputer(const VekBlendLayout& layout, const VekBlendInput& input, const VekCurve* spine);
  bool IsGoodStart(const double* x) const override;
  void FinishTracks() override;
};
