#pragma once

#include "VekMathInterval.h"
#include "VekMathVector.h"
#include "pelmora/blend/VekConnectTool.h"

class VekCurve;
class VekGeometry;
class VekMathFunctionRN;

// Describes two drafts that meet. Each has a pulling direction and a least angle to it. The mixing determines both
// angles: either one depends on the other, or both stay as close to their least values as possible.
// Directions lead from the surface on which the drafts meet to what they leave. Between edges they may lead the other
// way, too; where the first one does, the drafts leave the faces of the edges to the other side.
class PELMORA_EXPORT VekDraftBothSidesTool : public VekConnectTool {
 public:
  enum VekMixingFunctionType { MasterSlave0 = 0, MasterSlave1 = 1, Ideal = 2 };

  // Angles are in radians. `smooth` is used for the ideal mixing only.
  VekDraftBothSidesTool(VekSoftwareConfiguration* configuration, const VekMathVector& direction1,
                        const VekMathVector& direction2, double alpha, double beta, VekMixingFunctionType type,
                        double smooth);

  int GetType() const override { return VekDraftBothSidesToolType; }
  void GetDirections(VekMathVector& first, VekMathVector& second) const;
  void GetMinimumAngles(double& alpha, double& beta) const { alpha = alpha_, beta = beta_; }
  VekMixingFunctionType GetMixingFunctionType() const { return type_; }
  double GetSmoothParameter() const { return smooth_; }
  // The ranges of the angles: by default from 0 to 0.9 right angles, with the sign of the least angle.
  VekMathInterval GetAlphaLimits() const { return alphaLimits_; }
  VekMathInterval GetBetaLimits() const { return betaLimits_; }
  void SetAlphaLimits(double low, double high) { alphaLimits_ = VekMathInterval(low, high); }
  void SetBetaLimits(double low, double high) { betaLimits_ = VekMathInterval(low, high); }

  // Creates the equation of both angles between these supports (two curves: ideal mixing only). The caller's.
  VekMathFunctionRN* CreateMixingFunction(VekGeometry* const* supports /*3*/) const;
  VekMathFunctionRN* CreateMixingFunction(VekCurve* curve1, VekCurve* curve2, VekSurface* surface) const;

  int GetCutterDimension(CutterType type) const override;
  const VekString* GetOperatorId() override;
  void WriteInput(VekOzmStream& stream) override;

 private:
  VekMathInterval MakeLimits(double least) const;

  const VekMathVector directions_[2];
  const double alpha_, beta_;
  const VekMixingFunctionType type_;
  const double smooth_;
  VekMathInterval alphaLimits_, betaLimits_;
};
