#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekCrvParam;

// Finds the places where a draft must be cut because its curve has a kink, as parameters of the
// edge. Created by CreateDraftCrvCutOnC1Discontinuities (pelmora/factories/BlendFactories.h).
class PELMORA_EXPORT VekDraftCrvCutOnC1Discontinuities : public VekGeoOperator {
 public:
  using VekGeoOperator::VekGeoOperator;
  virtual int GetNbOfCuts() = 0;
  virtual void Beginning() = 0;  // puts the cursor before the first cut
  virtual bool Next() = 0;       // false after the last cut
  virtual void GetCut(VekCrvParam& param) = 0;
};
