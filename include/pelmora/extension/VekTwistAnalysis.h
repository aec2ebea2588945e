#pragma once

#include "VekRawColl.h"
#include "VekSurLimits.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekSurface;
struct VekSmoothCell;

// Finds the places where a surface is twisted: it folds there, so that its normal vanishes, or it bends more sharply
// than a curvature threshold, if one was set. A side that shrinks to a point is no twist. Created by
// VekCreateTwistAnalysis (pelmora/factories/ExtensionFactories.h).
class PELMORA_EXPORT VekTwistAnalysis : public VekGeoOperator {
 public:
  VekTwistAnalysis(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface,
                   const VekSurLimits& limits);
  VekTwistAnalysis(VekGeoFactory* factory, const VekSurface* surface, const VekSurLimits& limits)
      : VekTwistAnalysis(factory, nullptr, surface, limits) {}

  // Planes, spheres, cylinders and cones are not compared with the threshold.
  void SetCurvatureThreshold(double curvature) { threshold_ = curvature, hasThreshold_ = true; }
  void SetRecordMaxCurvature() { recordsCurvature_ = true; }
  void SetSearchAllTwist(bool all) { searchesAll_ = all; }
  void SetDirectMode(int) {}  // no effect, like the next two
  void SetActiveOptimizedGridEval(int) {}
  void SetTipsProcess(int) {}

  bool IsTwisted() { return !twists_.empty(); }
  void GetTwistUV(double& u, double& v);                 // the first twist; unchanged when there is none
  void GetTwistUVs(bool& filled, VekRawColldouble& uv);  // all twists that were found: u and v of each
  // Gives the largest curvature; false, and infinity, without SetRecordMaxCurvature or above its threshold.
  bool GetMaxCurvature(double& curvature);

  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  int RunOperator() override;  // 0

 private:
  struct Place {
    double u, v;
  };
  bool AnalyseCanonical(const VekSurface& shape);
  VekSurLimits LeaveTipsOut(const VekSurface& shape) const;
  void FollowNormal(const VekSurface& shape, const VekSmoothCell& cell, const VekSurLimits& inner, double u, double v);
  void FindFolds(const VekSurface& shape, const VekSurLimits& inner);
  void FindSharpBends(const VekSurface& shape, const VekSurLimits& inner);

  VekConfigurationRef configuration_;
  const VekSurface* surface_;
  VekSurLimits limits_;
  double threshold_ = 0;
  bool hasThreshold_ = false, recordsCurvature_ = false, searchesAll_ = false, hasRun_ = false;
  std::vector<Place> twists_;
  double maxCurvature_ = 0;
};
