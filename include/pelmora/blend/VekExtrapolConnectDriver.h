#pragma once

#include "VekOzmOperator.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekSurface;

// Lengthens a finished blend along its track, in place, by blending its supports anew from its last section on.
//
// `from` is a parameter at or near one of its ends, which moves to from + length: a negative length goes on beyond the
// low end. The parameter is v on a cylinder, which runs along its axis, else u. Run returns 1 when the surface has
// grown. A blend that cannot continue, or whose origin is unknown, stays unchanged.
class PELMORA_EXPORT VekExtrapolConnectDriver : public VekOzmOperator {
 public:
  VekExtrapolConnectDriver(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface,
                           double from, double length);
  ~VekExtrapolConnectDriver() override;

 protected:
  int RunOperator() override;

 private:
  const VekConfigurationRef configuration_;
  VekSurface* const surface_;
  const double from_, length_;
};
