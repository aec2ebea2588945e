/*
 * Offers two protected operations of VekDistanceToolProtected through an interface, turning the
 * interface pointer it receives back into the operator that the geometry code works on.
 */
#pragma once

#include "VekForwarding.h"
#include "VekIPGMDistanceToolProtected.h"
#include "VekIPGMParallelConnectTool.h"
#include "VekOzmItfProtectedServices.h"
#include "pelmora/blend/VekDistanceToolProtected.h"
#include "pelmora/blend/VekParallelConnectTool.h"
#include "pelmora/interfaces/VekIPGMDistanceToolImpl.h"

class VekIPGMDistanceToolProtectedImpl
    : public VekForwarding<VekIPGMDistanceToolProtectedImpl, VekIPGMDistanceToolProtected,
                           IID_VekIPGMDistanceToolProtected, VekDistanceToolProtected, VekIPGMDistanceToolImpl> {
 public:
  using VekForwarding::VekForwarding;

  void ComputeExplicitFunction(VekSoftwareConfiguration* configuration, VekGeoFactory* factory,
                               VekIPGMParallelConnectTool* tool, VekRawColldouble& values) override {
    /* The operator takes a VekParallelConnectTool, not its interface, so the handled object is
       fetched first. The static_cast has no run-time check: tool must stand for a
       VekParallelConnectTool. */
    To(&Op::ComputeExplicitFunction, configuration, factory,
       static_cast<VekParallelConnectTool*>(VekOzmItfProtectedServices::GetHandledObject(tool)), values);
  }
  void RemoveExpliFunction() override { To(&Op::RemoveExpliFunction); }
};
