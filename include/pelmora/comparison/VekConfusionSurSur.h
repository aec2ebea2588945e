#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekSurLimits;
class VekSurParam;

// Reports whether two surfaces that share one closed loop of edges are the same surface inside that loop.
//
// The result is confused, not confused (with the place that shows it), or undetermined. GetConfusionState gives the
// reason.
class PELMORA_EXPORT VekConfusionSurSur : public VekGeoOperator {
 public:
  enum State {
    kUnknown = -1,  // not run yet
    kError = 0,
    kNotConfused = 1,
    kConfused = 2,
    kConfusedCanonicals = 3,  // shown by their definitions
    kGapsTooLarge = 4,        // the edges of the loop don't join, on either surface
    kNoSamples = 5,           // no place inside the loop could be compared
    kLoopTooSmall = 6
  };

  explicit VekConfusionSurSur(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  VekGeoOpTimer* GetTimer() override { return nullptr; }

  // --- Options. Tolerances that are not positive are ignored.
  // The part of each surface on which places of the other one are searched; limits without an extent are ignored.
  virtual void SetSurfaceLimits(const VekSurLimits* on1, const VekSurLimits* on2) = 0;
  // Sampling lines of constant u and of constant v, and places on each; at least 1. Both return 1.
  virtual int SetNumLines(int u, int v) = 0;
  virtual int SetNumPointsPerLine(int u, int v) = 0;
  virtual void SetConfusionTolerance(double length) = 0;
  virtual void SetCheckForIdenticalCanonicals(bool on) = 0;
  virtual void SetMaxAllowableGap(double length) = 0;  // between consecutive edges of the loop
  // Of the crossings of sampling lines with the loop; also how far lines stay away from corners of the loop.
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
  virtual double GetConfidenceLevel() = 0;  // percent of the planned places that could be compared
  virtual bool IsConfused() = 0;
  virtual bool IsNotConfused() = 0;
  virtual bool IsUndetermined() = 0;
  virtual int GetNumberOfSamplingPoints() = 0;
  virtual double GetMaxDistance() = 0;  // found, -1 without any; the next two return where
  virtual void GetSurParamOnSurface1(VekSurParam& param) = 0;
  virtual void GetSurParamOnSurface2(VekSurParam& param) = 0;
};
