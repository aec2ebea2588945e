/*
 * Forwards the timer, the request for curves and two settings to the wrapped
 * VekPLineOnMultiSurface. The settings are not stored here: they go to the operator at once.
 */
#pragma once

#include "VekIPGMPLineOnMultiSurface.h"
#include "VekOperatorItfImplementation.h"
#include "pelmora/curve_tools/VekPLineOnMultiSurface.h"

class VekIPGMPLineOnMultiSurfaceImpl
    : public VekIPGMOperatorImplementation<VekIPGMPLineOnMultiSurfaceImpl, VekIPGMPLineOnMultiSurface,
                                           VekPLineOnMultiSurface> {
 public:
  using VekIPGMOperatorImplementation::VekIPGMOperatorImplementation;
  static const VekOzmItfMetaClass& VekIPGMPLineOnMultiSurface_MetaClass();
  static const VekOzmItfMetaClass& Record() { return VekIPGMPLineOnMultiSurface_MetaClass(); }

  VekGeoOpTimer* GetTimer() override {
    return Call([](VekPLineOnMultiSurface& op) { return op.GetTimer(); });
  }
  /* The caller supplies the list; its pointer goes on unread, so a null one is not caught here. */
  void GetPCurves(VekListPtrVekPCurve* pcurves) override {
    Call([&](VekPLineOnMultiSurface& op) { op.GetPCurves(pcurves); });
  }
  void SetCreationFlag(unsigned char flag) override {
    Call([&](VekPLineOnMultiSurface& op) { op.SetCreationFlag(flag); });
  }
  /* Start comes first: both points have the same type, so a swap would still compile. */
  void SetEndPoints3D(const VekMathPoint& start, const VekMathPoint& end) override {
    Call([&](VekPLineOnMultiSurface& op) { op.SetEndPoints3D(start, end); });
  }
};
