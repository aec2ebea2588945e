#pragma once

#include "VekMathAxis.h"
#include "pelmora/blend/VekSurTo2DGlobalMapping.h"

// Projects planes along the third direction of an axis system. x and y are measured along the other two directions.
// Created by VekCreatePlanarMapping (pelmora/factories/BlendFactories.h).
class PELMORA_EXPORT VekSurTo2DGlobalPlanarMapping : public VekSurTo2DGlobalMapping {
 public:
  static constexpr const char* kCreatorName = "VekReadSurTo2DGlobalPlannarMapping";
  VekSurTo2DGlobalPlanarMapping(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                const VekMathAxis& axis)
      : VekSurTo2DGlobalMapping(factory, configuration), axis_(axis) {}
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  VekSurTo2DMapping* CreateLocalMapping(VekSurface* surface, const double& unused,
                                        const VekSurLimits& limits) const override;
  const VekMathAxis& GetAxis() const { return axis_; }

 protected:
  void GetCreatorId(const char*& creator, const char*& library) const override {
    creator = kCreatorName, library = "VekPelmora";
  }
  void Write(VekOzmStream& stream) const override;

 private:
  const VekMathAxis axis_;
};
