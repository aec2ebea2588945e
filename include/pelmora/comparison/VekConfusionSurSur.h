#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekSurLimits;
class VekSurParam;

// Finds out whether two surfaces that share a closed loop of edges are the same surface inside that loop.
//
// The result is confused (the same), not confused, with a place where they differ, or undetermined. GetConfusionState
// returns the reason. Created by VekCreateConfusion (pelmora/factories/ComparisonFactories.h).
class PELMORA_EXPORT VekConfusionSurSur : public VekGeoOperator {
 public:
  enum State {
    kUnknown = -1,  // not run yet
    kError = 0,
    kNotConfused = 1,
    kConfused = 2,
    kConfusedCanonicals = 3,  // decided by comparing their definitions
    kGapsTooLarge = 4,        // on both surfaces, the edges of the loop have gaps between them
    kNoSamples = 5,           // no place inside the loop could be compared
    kLoopTooSmall = 6
  };

  explicit VekConfusionSurSur(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  VekGeoOpTimer* GetTimer() override { return nullptr; }

  // --- Options. Tolerances that are not positive are ignored.
  // Restricts each surface to a part, on which places of the other one are searched. Empty limits are ignored.
  virtual void SetSurfaceLimits(const VekSurLimits* on1, const VekSurLimits* on2) = 0;
  // The numbers of sampling lines of constant u and v, and of places on each; at least 1. Both return 1.
  virtual int SetNumLines(int u, int v) = 0;
  virtual int SetNumPointsPerLine(int u, int v) = 0;
  virtual void SetConfusionTolerance(double length) = 0;
  virtual void SetCheckForIdenticalCanonicals(bool on) = 0;
  virtual void SetMaxAllowableGap(double length) = 0;  // between consecutive edges of the loop
  // For crossings of sampling lines with the loop; also the distance of these lines from its corners.
  virtual void SetIntersectionTolerance(double length) = 0;
  virtual void SetMinDistBetweenSamplingPoints(double length) = 0;
  virtual void SetDebugPointInLoopTolerance(double length) = 0;  // recorded, without effect
  virtual void GetNumLines(int& u, int& v) = 0;
  virtual void GetSurfaceLimits(VekSurLimits& on1, VekSurLimits& on2) = 0;
  virtual void GetNumPointsPerLine(int& u, int& v) = 0;
  virtual double GetConfusionTolerance() = 0;
  virtual bool GetCheckForIdenticalCanonicals() = 0;
  virtual double GetMaxAllowableGap() = 0;
  virtual double GetIntersectionTolerance() = 0;
  virtual double GetMinDistBetweenSamplingPoints() = 0;
  virtual double GetDebugPointInLoopTolerance() = 0;

  // --- Results
  virtual int GetConfusionState() = 0;
  virtual double GetConfidenceLevel() = 0;  // the percentage of the planned places that could be compared
  virtual bool IsConfused() = 0;
  virtual bool IsNotConfused() = 0;
  virtual bool IsUndetermined() = 0;
  virtual int GetNumberOfSamplingPoints() = 0;
  virtual double GetMaxDistance() = 0;  // the largest distance found, or -1; the next two functions return where
  virtual void GetSurParamOnSurface1(VekSurParam& param) = 0;
  virtual void GetSurParamOnSurface2(VekSurParam& param) = 0;
};
