#pragma once

#include <memory>

#include "VekBlendSide.h"
#include "VekConnectInit.h"
#include "VekMathIntervalND.h"

class VekMathSystem;
class VekSurLimits;

// Starts of a blend between two surfaces in one of its sections. Points (u1, v1, u2, v2). A kind gives the equations.
class VekFilletInit : public VekConnectInit {
 public:
  VekFilletInit(VekSoftwareConfiguration* configuration, const VekBlendSide& first, const VekSurLimits& firstLimits,
                const VekBlendSide& second, const VekSurLimits& secondLimits);
  ~VekFilletInit() override;

  void Run() override;  // all starts inside the limits
  bool Reconverge(double* point) override;

 protected:
  // Made for the first search and kept. Null, when the kind lacks what it needs: then there are no starts.
  virtual std::unique_ptr<VekMathSystem> CreateInitSystem() const = 0;

  const VekBlendSide sides_[2];

 private:
  VekMathSystem* GetInitSystem();
  const VekMathIntervalND domain_;
  std::unique_ptr<VekMathSystem> system_;
};
