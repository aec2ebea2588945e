/*
 * Keeps the draft along one profile together with the state of its two joints, and offers it to
 * callers as lengths, valid areas, surfaces and limit curves. The input lies in the tool and is
 * read through Data(), so heights or limits that a joint changes show in later queries. Queries on
 * lengths and areas go through Analyse(). Neighbours must be linked by
 * SetPreviousDraftSurfaceComputer before ComputeJunctions settles their joint, and
 * GetJunctionState tells the outcome after that.
 */
#pragma once

#include <memory>
#include <optional>

#include "VekCrvLimits.h"
#include "VekDraftCrvCx2.h"
#include "VekMathPoint.h"
#include "pelmora/blend/VekDraftSurfaceComputer.h"
#include "pelmora/blend/VekDraftSurfaceTool.h"

// Drafts of constant and of variable angle alike.
class VekDraftSurfaceComputerCx2 : public VekDraftSurfaceComputer {
 public:
  // `side`: 1 when the chain runs along the profile, -1 against it.
  VekDraftSurfaceComputerCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int side,
                             const VekSimpleDraftSurfaceCreationData& draft);
  ~VekDraftSurfaceComputerCx2() override;

  int GetMaxLength(double& length1, double& length2) override { return Analyse().GetMaxLength(length1, length2); }
  int GetNumberOfValidAreas() override { return Analyse().GetNumberOfValidAreas(); }
  void GetValidArea(int index, VekCrvParam& start, VekCrvParam& end, unsigned char* joinsPrevious,
                    unsigned char* joinsNext, double* length1, double* length2) override {
    Analyse().GetValidArea(index, start, end, joinsPrevious, joinsNext, length1, length2);
  }
  void EvalDraft(const VekCrvParam& param, VekMathPoint& point, VekMathVector& tangent, VekMathVector& ruling) override;
  void GetHeightAdjustment(double heights[2], VekSoftwareConfiguration*) override;
  void ComputeLimitOverflow(const VekCrvParam& param, const VekMathPoint& point, VekSurface* surface,
                            VekMathSetOfPointsND* mapping, double overflow[4], double* box) override;
  void SetPreviousDraftSurfaceComputer(VekDraftSurfaceComputer* previous, const VekCrvParam& onPrevious,
                                       const VekCrvParam& onThis) override;
  void SetLimits(const VekCrvLimits& limits) override;
  void SetCriticalParameters(const VekListPtrVekCrvParam* params) override;
  void SetHeights(double height1, double height2) override;
  void GetHeights(double& height1, double& height2) override { height1 = Data().height1, height2 = Data().height2; }
  void ComputeJunctions() override;
  VekSurface* CreateDraftSurface(VekMathSetOfPointsND*& mapping) override;
  VekSurface* CreateCanonicDraftSurface(VekMathSetOfPointsND*& mapping, double from, double to) override;
  VekSurface* CreateCanonicMappingDraftSurface(VekMathSetOfPointsND*& mapping) override;
  void GetLimits(VekCrvLimits& limits) override { limits = Data().limits; }
  // Any side other than 0 means the end of the chain.
  int GetJunctionState(int side) override { return ends_[side != 0].state; }
  // A length of zero or less is ignored and the former tolerance stays. A joint takes the smaller
  // tolerance of its two drafts.
  void SetJunctionGapTolerance(double length) override { length > 0 ? gap_ = length : gap_; }
  void SetJunctionAngleTolerance(double radians) override { radians > 0 ? angle_ = radians : angle_; }
  void SetReflectLineMode(int) override {}
  void SetNoExtension() override { mayExtend_ = false; }
  void SetUseCanonicity(int on) override { usesCanonicity_ = on > 0; }
  void SetExtendWithinLimits(int on) override { extendsWithin_ = on > 0; }
  // Leave to go beyond the profile includes leave to go on within it. Switching this off again
  // does not take back extendsWithin_.
  void SetExtendBeyondLimits(int on) override { extendsBeyond_ = on > 0, extendsWithin_ |= extendsBeyond_; }
  void UpdateHeightsWithAngle() override;
  void GetSurfaceParam(const VekCrvParam& param, VekSurParam& onSurface, VekSurface* surface) override;
  VekCurve* CreateLowEndLimitCurve(VekSurface* surface) override { return CreateEndLimitCurve(surface, 0); }
  VekCurve* CreateHighEndLimitCurve(VekSurface* surface) override { return CreateEndLimitCurve(surface, 1); }
  VekCurve* CreateSurfaceCurve(VekSurface* surface, VekCrvSide side) override;
  void SetWholeCurveCanonic() override { coversProfile_ = true; }
  bool IsConical() override { return GetShape() > 1; }
  void SetHeightLimits(double lower, double upper) override { heightLimits_[0] = lower, heightLimits_[1] = upper; }
  void GetHeightLimits(double& lower, double& upper) override { lower = heightLimits_[0], upper = heightLimits_[1]; }
  void SetUntwistByNupletSplitting() override;

 private:
  // The draft at a place of its profile. It has no section where there is no ruling.
  struct Section {
    // The tangent keeps its length, since ReachTo uses it as the speed of the profile to turn
    // distances into parameters.
    VekMathVector point, tangent, ruling, normal;
  };
  // Slot 0 is the start in the sense of the chain, not of the parameter. IsHighEnd translates
  // between the two.
  struct End {  // start, end
    VekDraftSurfaceComputerCx2* neighbour = nullptr;
    VekCrvParam at;
    // 0 where the drafts meet, 1 or 2 where one has to go on within or beyond its profile, 3 where
    // free ends are turned or may not be, 4 where two known shapes stay as they are, 6 where no
    // join came about.
    int state = 0;
    // Set on both sides of a link and cleared on both, so that the joint is computed once,
    // whichever draft is asked first.
    bool isPending = false;
    std::optional<VekMathVector> corner;  // along which two planar drafts meet
  };
  VekSimpleDraftSurfaceCreationData& Data() const { return tool_->Data(); }
  VekDraftCrvCx2& Analyse();
  // 0 stands for a draft without a known shape, and also for each draft while canonicity is
  // switched off. The junctions treat 1 as a plane and 2 as a cone.
  int GetShape() const { return usesCanonicity_ ? analysis_->GetCanonicity() : 0; }
  // With orientation 1, side 1 is the high end of the parameter range. With orientation -1, side 1
  // is the low end and side 0 the high one.
  bool IsHighEnd(int side) const { return (side == 1) == (orientation_ > 0); }
  void GetCommonHeights(double heights[2]) const;
  std::optional<Section> EvalSection(double t) const;

  VekSurface* CreateSupport(const VekCrvLimits& over);
  VekSurface* CreateRound(const VekCrvLimits& over);
  VekSurface* CreateRuled();
  VekSurface* Wrap(VekSurface* support, VekMathSetOfPointsND*& mapping);
  VekCurve* CreateEndLimitCurve(VekSurface* surface, int end);

  void ComputeJunction(int side);
  int ReachTo(int side, const Section& own, const Section& other, const double heights[2]);
  bool TurnEnd(int side, const VekMathVector& shift, const VekMathVector& turn);

  VekGeoFactory* const factory_;
  const VekConfigurationRef configuration_;
  const int orientation_;
  const std::unique_ptr<VekDraftSurfaceTool> tool_;
  std::unique_ptr<VekDraftCrvCx2> analysis_;
  // ReachTo clears isAnalysed_ when it lengthens the draft, because an analysis made for the
  // shorter one no longer fits.
  bool isAnalysed_ = false, mayExtend_ = true, usesCanonicity_ = true, extendsWithin_ = true, extendsBeyond_ = true,
       coversProfile_ = false, untwists_ = false;
  double gap_, angle_, heightLimits_[2];
  End ends_[2];
  VekMathSetOfPointsND mapping_{2};
};
