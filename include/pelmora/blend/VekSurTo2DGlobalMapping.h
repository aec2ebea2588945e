#pragma once

#include "VekOzmOperator.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekOzmStream;
class VekSurLimits;
class VekSurTo2DMapping;
class VekSurface;

// Maps any number of surfaces onto one common plane, each by its own local mapping.
class PELMORA_EXPORT VekSurTo2DGlobalMapping : public VekOzmOperator {
 public:
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // Creates the mapping of a surface, which RemoveLocalMapping deletes, or raises an error.
  virtual VekSurTo2DMapping* CreateLocalMapping(VekSurface* surface, const double& unused,
                                                const VekSurLimits& limits) const = 0;
  virtual void RemoveLocalMapping(VekSurTo2DMapping* local) const;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }

  // Only planar mappings can be read back: for others UnStream returns null.
  void Stream(VekOzmStream& stream, const char* label = "") const;
  static void UnStream(VekOzmStream& stream, VekGeoFactory* factory, VekSurTo2DGlobalMapping*& result,
                       const char* label = "");

 protected:
  VekSurTo2DGlobalMapping(VekGeoFactory* factory, VekSoftwareConfiguration* configuration)
      : VekOzmOperator(factory), configuration_(configuration) {}
  // The names, in a stream, of the function that reads what Write wrote, and of its library.
  virtual void GetCreatorId(const char*& creator, const char*& library) const { creator = library = "undefined"; }
  virtual void Write(VekOzmStream&) const {}

 private:
  const VekConfigurationRef configuration_;
};
