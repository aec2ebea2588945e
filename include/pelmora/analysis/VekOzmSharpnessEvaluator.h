#pragma once

#include <vector>

#include "PelmoraExport.h"
#include "VekCrvParam.h"

class VekEdgeCurve;
class VekPCurve;
class VekPointOnEdgeCurve;
class VekSoftwareConfiguration;
class VekSurface;

// How two faces meet. Sharpness: 1 sharp, 2 smooth, 0 unknown. Convexity: 1 convex, -1 concave, 0 unknown or varying.
struct VekTopSharpness {
  short sharpness = 0, convexity = 0;
};

enum VekOzmSharpnessEvaluation {
  VekSharpnessSampling = 1,
  VekSharpnessQuickSampling = 2,  // finds the convexity on request only
  VekSharpnessConnectChecker = 3  // measures the joint, without convexity; faces folded back count as smooth
};

// Finds out whether the edge between two faces is sharp along a stretch of its curve, and whether it is convex. All
// arguments are borrowed.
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
  std::vector<double> FindRatiosInArcs() const;
  double GetLargestSmoothAngle() const;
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

// A switch for the whole process. While it is on, every evaluator that was given points uses
// VekSharpnessConnectChecker. The developers' switch of the same name sets its initial state.
class PELMORA_EXPORT VekOzmSharpnessEvaluator_CONNECT_CHECKER {
 public:
  static bool IsForced();
  static void SetForced();
  static void ResetForced();
};
