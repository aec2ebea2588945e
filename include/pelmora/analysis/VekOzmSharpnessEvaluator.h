#pragma once

#include "PelmoraExport.h"
#include "VekCrvParam.h"

class VekEdgeCurve;
class VekPCurve;
class VekPointOnEdgeCurve;
class VekSoftwareConfiguration;
class VekSurface;

// How two faces meet: 1 sharply, 2 smoothly, 0 not known; convexity 1 or -1, 0 when it is unknown or changes.
struct VekTopSharpness {
  short sharpness = 0, convexity = 0;
};

enum VekOzmSharpnessEvaluation {
  VekSharpnessSampling = 1,
  VekSharpnessQuickSampling = 2,
  VekSharpnessConnectChecker = 3  // all three look at the same places
};

// Whether the edge between two faces is sharp along a stretch of its curve, and whether it is convex. Everything is
// borrowed.
class PELMORA_EXPORT VekOzmSharpnessEvaluator {
 public:
  // params: the ends of the stretch. side: -1 turns the edge round. order: 1 when the first face counts first for the
  // convexity. Two orientations for each face: that of its normal is their product. Null for an unknown kind.
  static VekOzmSharpnessEvaluator* CreateSharpnessEvaluator(
      VekOzmSharpnessEvaluation kind, VekSoftwareConfiguration* configuration, double angularTolerance,
      VekPointOnEdgeCurve* const points[2], const VekCrvParam params[2], short side, VekEdgeCurve* edge,
      VekPCurve* const curves[2], unsigned char order, const short orientations1[2], const short orientations2[2],
      VekSurface* const surfaces[2], unsigned char wantsConvexity, unsigned char skipsShortcuts);
  virtual ~VekOzmSharpnessEvaluator();
  virtual void Evaluate();
  bool GetSharpness(VekTopSharpness& result) const;  // false without a successful evaluation

 private:
  VekOzmSharpnessEvaluator() = default;
  bool EvaluateAt(double ratio, VekTopSharpness& found) const;

  double angularTolerance_ = 0;
  VekCrvParam params_[2];
  short side_ = 1;
  VekEdgeCurve* edge_ = nullptr;
  VekPCurve* curves_[2] = {nullptr, nullptr};
  VekSurface* surfaces_[2] = {nullptr, nullptr};
  bool isFirstFirst_ = true, wantsConvexity_ = true, isKnown_ = false;
  int orientations_[2] = {1, 1};
  VekTopSharpness result_;
};
