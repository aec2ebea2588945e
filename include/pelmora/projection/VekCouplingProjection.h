#pragma once

#include <optional>

#include "VekCrvLimits.h"
#include "VekMathVector.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekEdgeCurve;
class VekMathDirection;
class VekPCurve;
class VekPointOnEdgeCurve;

// Finds out whether an edge runs along a border when it is projected on it, orthogonally or along a direction.
//
// With two points on the edge, the stretch between them is tested. With one point, the stretch from there to the high
// end of the edge is tested, then the one from the low end to there. Missing points on the border are found by the
// operator. The points that it creates belong to the factory.
class PELMORA_EXPORT VekCouplingProjection : public VekGeoOperator {
 public:
  // `border1`, `border2`: the border's curves on its two surfaces. One of the points on the edge is needed.
  VekCouplingProjection(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekEdgeCurve* toProject,
                        VekPointOnEdgeCurve* toProject1, VekPointOnEdgeCurve* toProject2, VekEdgeCurve* border,
                        VekPointOnEdgeCurve* onBorder1, VekPointOnEdgeCurve* onBorder2, VekPCurve* border1,
                        VekPCurve* border2, VekMathDirection* direction);
  ~VekCouplingProjection() override;
  // Limits one of the two edge curves; any other curve is ignored.
  void SetLimits(VekEdgeCurve* curve, VekPointOnEdgeCurve* low, VekPointOnEdgeCurve* high);

  uchar GetCoupling() const { return isCoupled_; }
  // Returns the border, and the points between which the edge runs along it. Without a coupling, or when it is a single
  // point, returns null and leaves the points unchanged.
  VekEdgeCurve* GetEdgeCurve(VekPointOnEdgeCurve*& first, VekPointOnEdgeCurve*& second) const;
  // With a single point on the edge: the point up to which the edge runs along the border, or null.
  VekPointOnEdgeCurve* GetPOECToProject() const { return reached_; }

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmOutput& out) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  static VekCouplingProjection* Read(VekOzmStream& stream);

 protected:
  int RunOperator() override;  // 0

 private:
  struct Ends {  // what the former rule works on: each point's place on the edge and on both curves of the border
    VekCrvLimits onCurve, onBorder[2];
    VekCrvParam curve[2], border[2][2];  // border[c][i]: of point i on curve c
  };
  bool RunCoupling();
  bool FollowBorder(const VekCrvLimits& part, const VekCrvParam& start, const VekPointOnEdgeCurve* onBorder,
                    VekCrvParam ends[2]);
  bool FindStart(const VekCrvParam& start, VekCrvParam& onBorder) const;
  bool TestCoupling();
  bool TestFromOnePOEC(short level, int given, const Ends& ends);
  bool TestBetweenTwoPOEC(short level, const Ends& ends);
  bool Deviates(const VekCrvParam& onCurve, const VekCurve* border, const VekCrvParam& onBorder) const;
  bool IsSame(const VekCrvParam& a, const VekCrvParam& b, const VekCurve* curve) const;
  VekPointOnEdgeCurve* CreatePoint(VekEdgeCurve* edge, VekCurve* curve, const VekCrvParam& param) const;

  const VekConfigurationRef configuration_;
  VekEdgeCurve *const toProject_, *const border_;
  VekPointOnEdgeCurve *const points_[2], *const onBorder_[2];
  VekPCurve* const images_[2];
  std::optional<VekMathVector> direction_;
  VekPointOnEdgeCurve *limitsToProject_[2] = {}, *limitsOnBorder_[2] = {};

  uchar isCoupled_ = 0;
  bool hasStretch_ = false;             // on the border, more than a point
  VekPointOnEdgeCurve* found_[2] = {};  // in place of what is missing on the border
  VekPointOnEdgeCurve* reached_ = nullptr;
};
