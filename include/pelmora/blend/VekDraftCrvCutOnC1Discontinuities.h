#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekCrvParam;

// Where a draft has to be cut because its curve has a kink, as parameters of the edge. Models without kinks in their
// curves have no cuts.
class PELMORA_EXPORT VekDraftCrvCutOnC1Discontinuities : public VekGeoOperator {
 public:
  using VekGeoOperator::VekGeoOperator;
  virtual int GetNbOfCuts() = 0;
  virtual void Beginning() = 0;  // before the first
  virtual bool Next() = 0;       // false after the last
  virtual void GetCut(VekCrvParam& param) = 0;
};
