#pragma once

#include "VekIsoParameter.h"
#include "pelmora/distance/VekSurParamReport.h"

class VekSurface;

// Keeps the parameter that runs along the common line, and sets the other one to a fixed value: `value1` on the first
// surface, `value2` on the second. With VekIsoU the common line has a constant u, otherwise a constant v.
//
// The surfaces are borrowed. When the target surface is null, `out` does not change.
class PELMORA_EXPORT VekSurParamTrivialReport : public VekSurParamReport {
 public:
  VekSurParamTrivialReport(const VekSurface* surface1, const VekSurface* surface2, VekIsoParameter iso, double value1,
                           double value2);

  void DirectReport(const VekSurParam& in, VekSurParam& out) override;
  void ReverseReport(const VekSurParam& in, VekSurParam& out) override;
  // Maps to the first surface, and takes the value that lies farther from `in`, or `value1` if both are equally far.
  void Report(const VekSurParam& in, VekSurParam& out) override;

 private:
  void Replace(const VekSurface* target, double value, const VekSurParam& in, VekSurParam& out) const;

  const VekSurface* surface1_;
  const VekSurface* surface2_;
  VekIsoParameter iso_;
  double value1_, value2_;
};
