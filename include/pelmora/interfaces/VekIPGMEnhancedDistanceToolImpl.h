/*
 * Extends the forwarding of distance tools with further calls of the enhanced tool. The base is
 * the shared template, not VekIPGMDistanceToolImpl, so the inherited calls, too, are resolved
 * against VekEnhancedDistanceTool. Arguments go through untested, and return values come straight
 * from the tool.
 */
#pragma once

#include "VekIPGMEnhancedDistanceTool.h"
#include "pelmora/blend/VekEnhancedDistanceTool.h"
#include "pelmora/interfaces/VekIPGMDistanceToolImpl.h"

// The protected interface of a distance tool that determines sides.
class PELMORA_EXPORT VekIPGMEnhancedDistanceToolImpl
    : public VekDistanceToolItfImplementation<VekIPGMEnhancedDistanceToolImpl, VekIPGMEnhancedDistanceTool,
                                              VekEnhancedDistanceTool> {
  using Tool = VekEnhancedDistanceTool;

 public:
  using VekDistanceToolItfImplementation::VekDistanceToolItfImplementation;
  static const VekOzmItfMetaClass& VekIPGMEnhancedDistanceTool_MetaClass();
  static const VekOzmItfMetaClass& Record() { return VekIPGMEnhancedDistanceTool_MetaClass(); }

  // The tool gets the caller's own onGuide and place, and may change them; shift and value are
  // passed on without a test for null.
  int ValidateInitSide(VekCurve* guide, VekCrvParam& onGuide, VekSurface* surface, VekSurParam& place, double distance,
                       double* shift, double* value) override {
    return Call(
        [&](Tool& tool) { return tool.ValidateInitSide(guide, onGuide, surface, place, distance, shift, value); });
  }
  // As face and curve are references to pointers, the tool can make the caller's pointers point
  // elsewhere: keep a copy of one that is still needed.
  int ProjectOnOriginalSurface(VekCurve* guide, VekCrvParam& onGuide, VekSurface*& face, VekPCurve*& curve,
                               VekCrvParam& onCurve, VekSurParam& place) override {
    return Call([&](Tool& tool) { return tool.ProjectOnOriginalSurface(guide, onGuide, face, curve, onCurve, place); });
  }
  VekEdgeCurve* GetMaps2DCurve(VekCurve* guide, VekCrvParam& onGuide) override {
    return Call([&](Tool& tool) { return tool.GetMaps2DCurve(guide, onGuide); });
  }
  void GetNewSmoothing(int& smoothing) override {
    Call([&](Tool& tool) { tool.GetNewSmoothing(smoothing); });
  }
};
