#pragma once

#include "VekOzmOperator.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekSurface;

// Lengthens a blend surface in place: continues the blend between the same supports from the last section on.
//
// `from`: a parameter at or near one end of the surface. The new end is from + length, so a negative length extends the
// low end. The parameter is v on a cylinder, else u. Run returns 1 when the surface has grown. A blend that cannot
// continue, or whose origin is unknown, does not change. A fillet of constant radius ends where it would fold back over
// itself.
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
