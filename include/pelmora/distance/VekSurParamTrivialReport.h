#pragma once

#include "VekIsoParameter.h"
#include "pelmora/distance/VekSurParamReport.h"

class VekSurface;

// Keeps the parameter that runs along the shared line and gives the other one a fixed value: `value1` on the first
// surface, `value2` on the second. With VekIsoU the shared line has a constant u, else a constant v.
//
// The surfaces are borrowed. Where the one that a report needs is missing, `out` stays as it was.
class PELMORA_EXPORT VekSurParamTrivialReport : public VekSurParamReport {
 public:
  VekSurParamTrivialReport(const VekSurface* surface1, const VekSurface* surface2, VekIsoParameter iso, double value1,
                           double value2);

  void DirectReport(const VekSurParam& in, VekSurParam& out) override;
  void ReverseReport(const VekSurParam& in, VekSurParam& out) override;
  // On the first surface, at the one of the two values that lies farther from `in`; at `value1` when both are as far.
  void Report(const VekSurParam& in, VekSurParam& out) override;

 private:
  void Replace(const VekSurface* target, double value, const VekSurParam& in, VekSurParam& out) const;

  const VekSurface* surface1_;
  const VekSurface* surface2_;
  VekIsoParameter iso_;
  double value1_, value2_;
};
