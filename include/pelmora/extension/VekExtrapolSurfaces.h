#pragma once

#include "VekMathPlane.h"
#include "VekOzmOperator.h"
#include "VekSurLimits.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCrvLimits;
class VekCurve;
class VekGeoOpTimer;
class VekSurface;

// Finds how far the limits of one of two surfaces must be widened so that it reaches the other one, going straight on
// from its borders. The geometry does not change, and the resulting limits never exceed the maximal ones.
//
// If one surface is a plane, the other one is widened to reach it, and the plane to cover that whole surface.
// Otherwise, the second surface is widened. Its borders of constant v move first, then those of constant u from the
// places where they end now. Created by VekCreateExtrapolSurfaces (pelmora/factories/ExtensionFactories.h).
class PELMORA_EXPORT VekExtrapolSurfaces : public VekOzmOperator {
 public:
  VekExtrapolSurfaces(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* s1,
                      const VekSurLimits* l1, VekSurface* s2, const VekSurLimits* l2);
  VekExtrapolSurfaces(VekGeoFactory* factory, VekSurface* s1, const VekSurLimits* l1, VekSurface* s2,
                      const VekSurLimits* l2);
  ~VekExtrapolSurfaces() override;

  void GetLimits(VekSurLimits& first, VekSurLimits& second) const;

  const VekString* GetOperatorId() override;
  static VekGeoOpTimer* GetTimer();
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  int RunOperator() override;  // 1

 private:
  void RunOnPlane();
  void WidenBorders(bool isAcrossV);
  double IntersectLineSurface(const VekMathPoint& point, const VekMathVector& direction) const;
  double IntersectLinePlane(const VekMathPoint& point, const VekMathVector& direction) const;

  VekConfigurationRef configuration_;
  VekSurface* surfaces_[2];  // the basic ones
  VekSurLimits limits_[2], results_[2];
  VekSurLimits bounds_[2];  // no result goes beyond these
  int target_ = 0, widened_ = 1;
  bool isOnPlane_ = false;
  VekMathPlane plane_;
};

// Predicts how much a surface must grow to meet a curve. It computes where the curve meets the tangent plane at `param`
// (`predicted`). `ratio`: how far that place lies outside the limits, in units of their size, at most 100; 0 when it
// lies inside. Returns false, and a ratio of 0, when nothing can be predicted.
PELMORA_EXPORT bool GetExtrapolSurfaceHeuristicRatio(const VekSurface* surface, const VekSurLimits& limits,
                                                     VekCurve* curve, const VekCrvLimits* curveLimits,
                                                     const VekSurParam& param, VekSurParam& predicted, double& ratio,
                                                     VekSoftwareConfiguration* configuration);
