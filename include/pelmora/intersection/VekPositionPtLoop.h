#pragma once

#include <memory>

#include "VekCrvParam.h"
#include "VekSurLimits.h"
#include "VekSurParam.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekLoopParts;
class VekPCurve;

// Whether a place of a surface lies inside a loop of curves on it, outside, or on it within a tolerance.
//
// Inside is the bounded region, whatever the sense of the loop; of a loop that runs round a closed surface, its left
// side. Each piece runs from its start to its end, which may lie before it; pieces that do not meet are joined by
// straight lines. The arrays are borrowed and must outlive the operator. The loop is prepared by the first run: further
// places cost little.
class PELMORA_EXPORT VekPositionPtLoop : public VekGeoOperator {
 public:
  // Within the resolution, in space.
  VekPositionPtLoop(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurParam& place, int n,
                    const VekPCurve* const* curves, const VekCrvParam* starts, const VekCrvParam* ends);
  // `parametric`: the tolerance is a distance in the parameter plane. With 0 nothing lies on the loop: of two loops
  // that share a piece, one holds each place beside it.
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

  void SetBoxUV(const VekSurLimits& box) { box_ = box; }  // what lies beyond it is outside
  void SetSurParam(const VekSurParam& place) { place_ = place, position_ = found_ = isInGap_ = 0; }
  void SetTolerance(const double& tolerance) { tolerance_ = tolerance; }
  void SetMultiRunOptimization(unsigned char = 1) {}  // loops are always prepared for many places

  int GetPosition() const { return position_; }  // 1 inside, -1 outside, 0 on the loop or not run
  // The nearest piece, from 0, and the place on it; 0 when the place is not on the loop.
  int GetPositionOnFrontier(int& index, VekCrvParam& param) const;
  int GetPositionOnFrontiers(int indexes[2], VekCrvParam params[2]) const;  // how many: 2 where pieces meet
  unsigned char IsInGap() const { return isInGap_; }                        // between pieces that do not meet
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
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  int RunOperator() override;  // 0, 1 after a null fault

 private:
  struct Metric {
    double e = 1, f = 0, g = 1;  // of a step (u, v): e u u + 2 f u v + g v v is the square of its length
    double reach[2];             // how far the tolerance leads in u and in v
  };
  const VekLoopParts& GetLoop() const;
  Metric GetMetric(const double uv[2]) const;
  bool LookAtBorder(const double uv[2]);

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
