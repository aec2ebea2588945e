#pragma once

#include "VekOzmVirtual.h"

class VekSurParam;

// Carries a place on one surface over to the matching place on another one, or on the same, across an iso-parameter
// line that they share.
class PELMORA_EXPORT VekSurParamReport : public VekOzmVirtual {
 public:
  virtual void DirectReport(const VekSurParam& in, VekSurParam& out) = 0;   // from the first side to the second
  virtual void ReverseReport(const VekSurParam& in, VekSurParam& out) = 0;  // from the second side to the first
  virtual void Report(const VekSurParam& in, VekSurParam& out) = 0;         // to the side on which `in` does not lie
};
