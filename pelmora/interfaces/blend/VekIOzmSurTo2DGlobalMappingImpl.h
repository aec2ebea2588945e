/*
 * Connects the global mapping operator to its VekIOzm interface through inheritance alone, adding
 * no forwarding methods in the class body.
 */
#pragma once

#include "VekForwarding.h"
#include "VekIOzmOperatorImpl.h"
#include "VekIOzmSurTo2DGlobalMapping.h"
#include "pelmora/blend/VekSurTo2DGlobalMapping.h"

class VekIOzmSurTo2DGlobalMappingImpl
    : public VekForwarding<VekIOzmSurTo2DGlobalMappingImpl, VekIOzmSurTo2DGlobalMapping,
                           IID_VekIOzmSurTo2DGlobalMapping, VekSurTo2DGlobalMapping, VekIOzmOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;
  /* Reuses the operator wrapper's template unchanged under this class's name. */
  template <class S, class I, class W>
  using Forwards = VekIOzmOperatorImpl::Forwards<S, I, W>;
};
