#pragma once

#include "VekOzmVirtual.h"

class VekSurParam;

// Maps a place on one surface to the corresponding place on another one, or on the same one, across a common line of
// constant u or v.
class PELMORA_EXPORT VekSurParamReport : public VekOzmVirtual {
 public:
  virtual void DirectReport(const VekSurParam& in, VekSurParam& out) = 0;   // from the first side to the second
  virtual void ReverseReport(const VekSurParam& in, VekSurParam& out) = 0;  // from the second side to the first
  virtual void Report(const VekSurParam& in, VekSurParam& out) = 0;         // to the side opposite that of `in`
};
