#pragma once

#include <optional>
#include <vector>

#include "VekCrvLimits.h"
#include "VekLists.h"
#include "VekRawColl.h"
#include "VekSurLimits.h"
#include "VekSurParam.h"
#include "pelmora/comparison/VekConfusionSurSur.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekPtSur;

// One object, or canonical surfaces with the same definition, are confused at once. Otherwise one surface is sampled
// along lines of constant u and v, clipped by the loop, and every sample is searched on the other surface. The first
// one beyond the tolerance decides.
class PELMORA_EXPORT VekConfusionSurSurImp : public VekConfusionSurSur {
 public:
  // The lists contain, for each edge of one loop after the other, the p-curves on both surfaces, the edge curve, and
  // the stretch of the edge curve that belongs to the loop. A tolerance that is not positive becomes the resolution.
  VekConfusionSurSurImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface1,
                        const VekSurface* surface2, const VekRawCollint& loopSizes, const VekListPtrVekPCurve& pcurves1,
                        const VekListPtrVekPCurve& pcurves2, const VekListPtrVekEdgeCurve& edges,
                        const VekListPtrVekCrvLimits& limits, double tolerance);
  ~VekConfusionSurSurImp() override;

  void SetSurfaceLimits(const VekSurLimits* on1, const VekSurLimits* on2) override;
  int SetNumLines(int u, int v) override;
  int SetNumPointsPerLine(int u, int v) override;
  void SetConfusionTolerance(double length) override;
  void SetCheckForIdenticalCanonicals(bool on) override { checkCanonicals_ = on; }
  void SetMaxAllowableGap(double length) override;
  void SetIntersectionTolerance(double length) override;
  void SetMinDistBetweenSamplingPoints(double length) override;
  void SetDebugPointInLoopTolerance(double length) override;
  void GetNumLines(int& u, int& v) override { u = numLines_[0], v = numLines_[1]; }
  void GetSurfaceLimits(VekSurLimits& on1, VekSurLimits& on2) override { on1 = limits_[0], on2 = limits_[1]; }
  void GetNumPointsPerLine(int& u, int& v) override { u = numPoints_[0], v = numPoints_[1]; }
  double GetConfusionTolerance() override { return tolerance_; }
  bool GetCheckForIdenticalCanonicals() override { return checkCanonicals_; }
  double GetMaxAllowableGap() override { return maxGap_; }
  double GetIntersectionTolerance() override { return intersectionTolerance_; }
  double GetMinDistBetweenSamplingPoints() override { return minSpacing_; }
  double GetDebugPointInLoopTolerance() override { return debugTolerance_; }

  int GetConfusionState() override { return state_; }
  double GetConfidenceLevel() override { return confidence_; }
  bool IsConfused() override { return state_ == kConfused || state_ == kConfusedCanonicals; }
  bool IsNotConfused() override { return state_ == kNotConfused; }
  bool IsUndetermined() override { return !IsConfused() && !IsNotConfused(); }
  int GetNumberOfSamplingPoints() override { return numSamples_; }
  double GetMaxDistance() override;
  void GetSurParamOnSurface1(VekSurParam& param) override { param = places_[0]; }
  void GetSurParamOnSurface2(VekSurParam& param) override { param = places_[1]; }

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0, or 1 when an error was met: the state is then kError

 private:
  struct Edge {
    const VekPCurve* pcurves[2];
    const VekEdgeCurve* edge;
    VekCrvLimits limits;  // on the reference curve
  };
  // An edge on one surface, from its start to its end as the loop runs.
  struct Side {
    VekCrvParam start, end;
    VekCrvLimits GetLimits() const;
  };
  struct Loop {
    std::vector<Side> sides;
    VekSurLimits box;
    double units[2] = {1, 1};  // how much of each parameter a unit of length takes, about
  };
  enum class Sample { Near, Far, Failed };

  void Decide();
  void Forget();  // the distance recorded
  bool AreSameCanonicals() const;
  int DecideBySampling();  // the state
  bool Orient(int surface, Loop& loop) const;
  void MeasureUnits(int surface, Loop& loop) const;
  double GetGap(int surface, const Loop& loop) const;
  int ChooseSurface(const Loop loops[2]) const;  // 0, 1, or -1 when both loops are open
  std::optional<std::vector<double>> PlaceLines(int surface, const Loop& loop, int direction) const;
  // Where a line of constant u (0) or v (1) enters and leaves the loop; empty when that is not clear, nothing on
  // failure.
  std::optional<std::vector<double>> Clip(int surface, const Loop& loop, int direction, double position) const;
  // `start` is the place found for the sample before, and becomes that of this one.
  Sample TestSample(VekPtSur& solver, int surface, const VekSurParam& param, std::optional<VekSurParam>& start);

  VekConfigurationRef configuration_;
  const VekSurface* surfaces_[2];
  std::vector<int> loopSizes_;
  std::vector<Edge> edges_;
  VekSurLimits limits_[2];
  double tolerance_, maxGap_, intersectionTolerance_, minSpacing_, debugTolerance_;
  int numLines_[2] = {20, 20}, numPoints_[2] = {10, 10};
  bool checkCanonicals_ = true;

  int state_ = kUnknown;
  int numSamples_ = 0;
  double confidence_ = 0;
  double squareDistance_ = -1;
  VekSurParam places_[2];
};
