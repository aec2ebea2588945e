/*
 * Carries parameters from one surface to another by keeping one of the two and setting the other
 * to a fixed value, where iso_ tells which is fixed. DirectReport leads to the second surface and
 * ReverseReport to the first.
 */
#include "pelmora/distance/VekSurParamTrivialReport.h"

#include <cmath>

#include "VekFactoryTools.h"
#include "VekSurface.h"

VekSurParamTrivialReport::VekSurParamTrivialReport(const VekSurface* surface1, const VekSurface* surface2,
                                                   VekIsoParameter iso, double value1, double value2)
    : surface1_(surface1), surface2_(surface2), iso_(iso), value1_(value1), value2_(value2) {}

void VekSurParamTrivialReport::DirectReport(const VekSurParam& in, VekSurParam& out) {
  Replace(surface2_, value2_, in, out);
}

void VekSurParamTrivialReport::ReverseReport(const VekSurParam& in, VekSurParam& out) {
  Replace(surface1_, value1_, in, out);
}

// Stays on the first surface and takes the value farther from the present one. With values 0 and
// 6, 1 becomes 6 and 5 becomes 0. At equal distance value1_ is taken.
void VekSurParamTrivialReport::Report(const VekSurParam& in, VekSurParam& out) {
  const double x = iso_ == VekIsoU ? in.GetParamU() : in.GetParamV();
  Replace(surface1_, std::abs(x - value2_) > std::abs(x - value1_) ? value2_ : value1_, in, out);
}

void VekSurParamTrivialReport::Replace(const VekSurface* target, double value, const VekSurParam& in,
                                       VekSurParam& out) const {
  if (VekReportMissing(target)) return;
  out = iso_ == VekIsoU ? target->CreateParam(value, in.GetParamV()) : target->CreateParam(in.GetParamU(), value);
}
