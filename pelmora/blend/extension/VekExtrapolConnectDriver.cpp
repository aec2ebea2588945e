/*
 * Lengthens a wrapping surface at the end that the sign of the length picks, but only by what is
 * still missing there. A surface of another class, or one that already reaches far enough, gives
 * 0.
 */
#include "pelmora/blend/VekExtrapolConnectDriver.h"

#include "VekExtrapolConnect.h"
#include "VekOzmnull.h"
#include "VekWrappingSurface.h"

VekExtrapolConnectDriver::VekExtrapolConnectDriver(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   VekSurface* surface, double from, double length)
    : VekOzmOperator(factory), configuration_(configuration), surface_(surface), from_(from), length_(length) {}

VekExtrapolConnectDriver::~VekExtrapolConnectDriver() = default;

int VekExtrapolConnectDriver::RunOperator() {
  if (!surface_) return VekOzmnull(), 0;
  auto* const blend = dynamic_cast<VekWrappingSurface*>(surface_);
  if (!blend) return 0;
  double ends[4];
  blend->GetMaxLimits().GetExtremities(ends[0], ends[1], ends[2], ends[3]);
  const bool atHighEnd = length_ > 0;
  const int along = VekExtrapolConnect::RunsAlongV(*blend);
  // With from_ 10, length_ 5 and a high end at 12, the target is 15 and 3 are missing; a high end
  // at 15 or more leaves nothing to do.
  const double to = from_ + length_, missing = atHighEnd ? to - ends[2 + along] : ends[along] - to;
  return missing > 0 && VekExtrapolConnect(GetFactory(), configuration_.Get(), *blend).Run(atHighEnd, missing);
}
