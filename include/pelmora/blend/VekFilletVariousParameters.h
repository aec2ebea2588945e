#pragma once

#include "VekOzmVirtual.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekMathSetOfPointsND;

// Options of the variable fillet with two distances. `starts`: places at which it is looked for, when the operator gets
// no other ones. The continuities have no effect.
class PELMORA_EXPORT VekFilletVariousParameters : public VekOzmVirtual {
 public:
  VekFilletVariousParameters(int continuity1, int continuity2, VekMathSetOfPointsND* starts)
      : VekFilletVariousParameters(nullptr, continuity1, continuity2, starts) {}
  VekFilletVariousParameters(VekSoftwareConfiguration* configuration, int continuity1, int continuity2,
                             VekMathSetOfPointsND* starts)  // borrowed
      : configuration_(configuration), continuities_{continuity1, continuity2}, starts_(starts) {}

  int GetContinuityLevel1() const { return continuities_[0]; }
  int GetContinuityLevel2() const { return continuities_[1]; }
  VekMathSetOfPointsND* GetInitPoint() const { return starts_; }

 private:
  VekConfigurationRef configuration_;
  int continuities_[2];
  VekMathSetOfPointsND* starts_;
};
