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
  VekSharpnessQuickSampling = 2,  // without convexity unless it is asked for
  VekSharpnessConnectChecker = 3  // checks the joint, without convexity; faces folded back count as smooth
};

// Finds whether the edge between two faces is sharp along a stretch of its curve, and whether it is convex. Everything
// is borrowed.
class PELMORA_EXPORT VekOzmSharpnessEvaluator {
 public:
  // Returns null for an unknown kind. `points`, `params`: the ends of the stretch; only the check of the joint needs
  // the points. `side`: -1 reverses the edge. `order`: 1 when the first face counts first for the convexity.
  // `orientations1`, `orientations2`: two for each face, whose product is the orientation of its normal.
  // `skipsShortcuts`: the quick sampling examines the joint of a fillet with its support, too.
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
  struct Sample;
  bool Look(double ratio, Sample& sample) const;
  VekTopSharpness Judge(const Sample& sample) const;
  short GetConvexityByCurvatures(const Sample& sample) const;
  bool IsFilletOnSupport() const;
  void EvaluateByChecker();

  VekOzmSharpnessEvaluation kind_ = VekSharpnessSampling;
  VekSoftwareConfiguration* configuration_ = nullptr;
  double angularTolerance_ = 0;
  VekPointOnEdgeCurve* points_[2] = {nullptr, nullptr};
  VekCrvParam params_[2];
  short side_ = 1;
  VekEdgeCurve* edge_ = nullptr;
  VekPCurve* curves_[2] = {nullptr, nullptr};
  VekSurface* surfaces_[2] = {nullptr, nullptr};
  bool isFirstFirst_ = true, wantsConvexity_ = true, skipsShortcuts_ = false, isKnown_ = false;
  short orientations1_[2] = {1, 1}, orientations2_[2] = {1, 1};
  VekTopSharpness result_;
};

// A switch for the whole process: every evaluator that has the points of its stretch then checks the joint. On from the
// start where the environment switch of that name is 1 or more.
class PELMORA_EXPORT VekOzmSharpnessEvaluator_CONNECT_CHECKER {
 public:
  static bool IsForced();
  static void SetForced();
  static void ResetForced();
};
