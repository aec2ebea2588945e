#pragma once

#include "VekConnectCutter.h"

// Base of cutters that use their blend's tool, which they borrow.
template <class Tool>
class VekToolCutter : public VekConnectCutter {
 public:
  VekToolCutter(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekConnectComputer& computer,
                const Tool& tool)
      : VekConnectCutter(factory, configuration, computer), tool_(tool) {}

 protected:
  const Tool& tool_;
};
