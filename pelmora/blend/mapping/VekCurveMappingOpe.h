#pragma once

#include "VekExplicitComputer.h"

// Marches a curve on a surface that mappings carry to another one, as far as the second mapping reaches.
class VekCurveMappingOpe : public VekExplicitComputer {
 public:
  explicit VekCurveMappingOpe(const VekBlendInput& input);
  double GetReach() const override { return 0; }

 protected:
  void SetupDomain() override;
};
