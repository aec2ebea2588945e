/*
 * Passes calls on a global mapping's protected interface to the mapping, and translates local
 * mappings on the way. Callers see these as VekIPGMSurTo2DMapping, while the wrapped mapping is
 * given VekSurTo2DMapping objects to remove. Creation therefore asks the new object for its
 * interface, and removal goes back from the interface to the object.
 */
#pragma once

#include "VekIPGMSurTo2DGlobalMapping.h"
#include "VekIPGMSurTo2DMapping.h"
#include "VekOperatorItfImplementation.h"
#include "VekOzmItfProtectedServices.h"
#include "pelmora/blend/VekSurTo2DGlobalMapping.h"
#include "pelmora/blend/VekSurTo2DMapping.h"

// What the protected interfaces of all global mappings share. Local mappings are passed as interfaces, too.
template <class Self, class Interface, class Wrapped>
class VekGlobalMappingItfImplementation : public VekIPGMOperatorImplementation<Self, Interface, Wrapped> {
  using Base = VekIPGMOperatorImplementation<Self, Interface, Wrapped>;

 public:
  using Base::Base;
  // The static cast relies on the identifier in the query naming the same interface as the cast,
  // so change both together. Despite its name, the argument `unused` is handed to the mapping.
  VekIPGMSurTo2DMapping* CreateLocalMapping(VekSurface* surface, const double& unused,
                                            const VekSurLimits& limits) const override {
    return this->Call([&](Wrapped& mapping) {
      return static_cast<VekIPGMSurTo2DMapping*>(VekOzmItfProtectedServices::QueryInterface(
          mapping.CreateLocalMapping(surface, unused, limits), IID_VekIPGMSurTo2DMapping, VekOzmItfDelete));
    });
  }
  void RemoveLocalMapping(VekIPGMSurTo2DMapping* local) const override {
    // The cast from the handled object is not checked at run time: the interface must belong to a
    // VekSurTo2DMapping, as one from CreateLocalMapping does.
    this->Call([&](Wrapped& mapping) {
      mapping.RemoveLocalMapping(static_cast<VekSurTo2DMapping*>(VekOzmItfProtectedServices::GetHandledObject(local)));
    });
  }
  void Stream(VekOzmStream& stream, const char* label) const override {
    this->Call([&](Wrapped& mapping) { mapping.Stream(stream, label); });
  }
};

// The protected interface of any global mapping.
class PELMORA_EXPORT VekIPGMSurTo2DGlobalMappingImpl
    : public VekGlobalMappingItfImplementation<VekIPGMSurTo2DGlobalMappingImpl, VekIPGMSurTo2DGlobalMapping,
                                               VekSurTo2DGlobalMapping> {
 public:
  using VekGlobalMappingItfImplementation::VekGlobalMappingItfImplementation;
  static const VekOzmItfMetaClass& VekIPGMSurTo2DGlobalMapping_MetaClass();
  static const VekOzmItfMetaClass& Record() { return VekIPGMSurTo2DGlobalMapping_MetaClass(); }
  template <class S, class I, class W>
  using Forwards = VekGlobalMappingItfImplementation<S, I, W>;
};
