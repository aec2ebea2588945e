#pragma once

#include "VekCrvParam.h"
#include "VekSurLimits.h"
#include "VekSurParam.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekCurve;
class VekEdgeCurve;
class VekGeometryPack;
class VekMathPoint;
class VekPCurve;
class VekPointOnEdgeCurve;
class VekSurface;

// Finds out whether a surface follows an edge curve, within its gap, between two points that lie on both.
//
// The edge curve has two members, and each point lies on one of them. Two points on different members are also coupled
// when they are the same crossing with the surface, seen from both sides of the gap. A single point is always coupled;
// GetOutputPOEC then returns the corresponding point of the edge curve.
class PELMORA_EXPORT VekCouplingEdgeCrvSur : public VekGeoOperator {
 public:
  VekCouplingEdgeCrvSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekEdgeCurve* edgeCurve,
                        const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end, VekCurve* curve1,
                        VekCurve* curve2, VekSurface* surface);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // Sets the points, the members on which they lie, and their places on the surface. The second point may be null. If
  // `curve1` is no member, the member without the first point is used.
  void SetInputData(const VekPointOnEdgeCurve* point0, const VekCurve* curve0, const VekSurParam& onSurface0,
                    const VekPointOnEdgeCurve* point1, const VekCurve* curve1, const VekSurParam& onSurface1);
  void SetConfusionPoint(const VekPointOnEdgeCurve* point);  // at which the surface touches the edge curve
  void SetGapVertex(double gap) { gapAtPoints_ = gap; }      // allows the points this distance from the surface
  void SetTangentCase(uchar on) { isTangent_ = on != 0; }    // the surface is known to run along the edge curve

  uchar GetCoupling() const { return isCoupled_; }
  // For a single point: the end of the edge curve if the surface leaves it beyond that, else the point itself.
  const VekPointOnEdgeCurve* GetOutputPOEC() const { return output_; }
  // Returns an edge curve along the stretch that also has a curve on the surface. Both belong to the factory. Null when
  // both points are the same, or when there is no such curve, as over the seam of a free-form surface.
  VekEdgeCurve* GetMergedCurve(VekPCurve*& onSurface);
  VekPointOnEdgeCurve* GetCorrespondingPOEC(const VekPointOnEdgeCurve* point);  // on the merged curve

  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  const VekString* GetOperatorId() override { return GetDefaultOperatorId(); }
  static const VekString* GetDefaultOperatorId();
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmOutput& out) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0

 private:
  struct Domain {
    double low[2], high[2];
  };
  VekCrvParam At(int point, int curve) const;
  VekMathPoint EvalOnSurface(int point) const;
  double GetGap() const;
  void MeetPeriods();
  double GetDistanceToWay(const VekSurParam& place) const;
  bool FollowPoint(const VekMathPoint& point, double gap, double uv[2]) const;
  bool RepeatsBeyondSeams() const;
  void FollowEdge(const VekCrvParam ends[2], int steps);
  double GetSine(int point) const;
  void RunOnePoint();
  bool TestBetweenTwoCurves() const;
  bool TestEndGaps() const;
  bool TestOneCrossing(int target) const;
  bool TestAlong(double gap) const;
  bool TestPatches(const VekCurve& curve, double from, double to, const double start[2], const double end[2],
                   double gap) const;
  bool AreDistinct() const;
  void MakePCurve(const VekCrvParam ends[2]);
  void Merge(const VekCrvParam ends[2]);
  void Fill(VekGeometryPack& pack);

  const VekConfigurationRef configuration_;
  VekEdgeCurve* const edgeCurve_;
  const VekPointOnEdgeCurve* const ends_[2];
  VekCurve* const curves_[2];
  VekSurface* const surface_;
  const VekPointOnEdgeCurve* points_[2] = {nullptr, nullptr};
  int carriers_[2] = {-1, -1};  // of each point: the first or the second curve
  VekSurParam onSurface_[2];
  bool isConfused_[2] = {false, false};
  bool isTangent_ = false;
  double gapAtPoints_ = 0;

  double uv_[2][2] = {};  // of the points; on a closed surface without a turn between them
  Domain domain_ = {};
  bool isCoupled_ = false, areDistinct_ = false;
  const VekPointOnEdgeCurve* output_ = nullptr;
  VekPCurve* pCurve_ = nullptr;
  VekCrvParam onPCurve_[2];  // the points there
  VekEdgeCurve* merged_ = nullptr;
  VekPointOnEdgeCurve* corresponding_[2] = {nullptr, nullptr};
};
