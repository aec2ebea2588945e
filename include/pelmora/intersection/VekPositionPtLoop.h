#pragma once

#include <memory>

#include "VekCrvParam.h"
#include "VekSurLimits.h"
#include "VekSurParam.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekLoopParts;
class VekPCurve;

// Finds out whether a place of a surface lies inside a loop of curves on that surface, outside, or on the loop within a
// tolerance.
//
// The inside is the bounded region, whatever the orientation of the loop. For a loop that runs around a closed surface,
// it is the region on its left. Each curve runs from its start to its end, which may be the smaller parameter. The loop
// may cross the seam of the surface; gaps between curves are closed by straight lines. The arrays must outlive the
// operator. The first run reads the curves: after a change of these, make a new operator.
class PELMORA_EXPORT VekPositionPtLoop : public VekGeoOperator {
 public:
  // The tolerance is the resolution, in space.
  VekPositionPtLoop(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurParam& place, int n,
                    const VekPCurve* const* curves, const VekCrvParam* starts, const VekCrvParam* ends);
  // `parametric`: the tolerance is a distance in the parameter plane. With tolerance 0, no place lies on the loop; a
  // place at a curve that two loops share then lies inside exactly one of them.
  VekPositionPtLoop(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurParam& place, int n,
                    const VekPCurve* const* curves, const VekCrvParam* starts, const VekCrvParam* ends,
                    double tolerance, unsigned char parametric = 1);
  VekPositionPtLoop(VekGeoFactory* factory, const VekSurParam& place, int n, const VekPCurve* const* curves,
                    const VekCrvParam* starts, const VekCrvParam* ends);
  VekPositionPtLoop(VekGeoFactory* factory, const VekSurParam& place, int n, const VekPCurve* const* curves,
                    const VekCrvParam* starts, const VekCrvParam* ends, double tolerance, unsigned char parametric = 1);
  ~VekPositionPtLoop() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  void SetBoxUV(const VekSurLimits& box) { box_ = box; }  // places beyond the box are outside
  void SetSurParam(const VekSurParam& place) { place_ = place, position_ = found_ = isInGap_ = 0; }
  void SetTolerance(const double& tolerance) { tolerance_ = tolerance; }
  void SetMultiRunOptimization(unsigned char = 1) {}  // no effect

  int GetPosition() const { return position_; }  // 1 inside, -1 outside, 0 on the loop or not run
  // Gives the nearest curve, counted from 0, and the parameter on it. Returns 0 when the place is not on the loop.
  int GetPositionOnFrontier(int& index, VekCrvParam& param) const;
  int GetPositionOnFrontiers(int indexes[2], VekCrvParam params[2]) const;  // how many curves: 2 where they meet
  unsigned char IsInGap() const { return isInGap_; }                        // whether it lies in a gap between curves
  unsigned char IsInVertex() const { return found_ == 2; }
  int GetOrientation() const;  // of the loop: 1 counter-clockwise, -1 clockwise, 0 no area

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0; 1 when an input is null

 private:
  struct Metric {
    double e = 1, f = 0, g = 1;  // of a step (u, v): e u u + 2 f u v + g v v is the square of its length
    double reach[2];             // how far the tolerance leads in u and in v
  };
  const VekLoopParts& GetLoop() const;
  Metric GetMetric(const double uv[2]) const;
  bool LookAtBorder(const double uv[2], const Metric& metric);

  VekConfigurationRef configuration_;
  VekSurParam place_;
  const int n_;
  const VekPCurve* const* const curves_;
  const VekCrvParam *const starts_, *const ends_;
  double tolerance_;
  const bool isParametric_;
  VekSurLimits box_;  // empty: that of the loop
  mutable std::unique_ptr<VekLoopParts> loop_;

  int position_ = 0, found_ = 0, indexes_[2] = {0, 0};
  VekCrvParam params_[2];
  unsigned char isInGap_ = 0;
};
