#pragma once

#include <utility>

#include "VekIdOf.h"
#include "pelmora/framework/VekConfigurationRef.h"

// The base of an operator that implements an interface for callers: it has an identifier, under which its runs are
// recorded, and keeps its configuration.
template <class Interface, VekLiteral kId>
class VekNamedOperator : public Interface {
 public:
  template <class... Inputs>
  explicit VekNamedOperator(VekSoftwareConfiguration* configuration, Inputs&&... inputs)
      : Interface(std::forward<Inputs>(inputs)...), configuration_(configuration) {}
  const VekString* GetOperatorId() override { return VekIdOf<kId>(); }
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }

 protected:
  const VekConfigurationRef configuration_;
};
