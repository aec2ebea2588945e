#pragma once

#include "VekMathInterval.h"
#include "VekMathVector.h"
#include "pelmora/blend/VekConnectTool.h"

class VekCurve;
class VekGeometry;
class VekMathFunctionRN;

// Two drafts that meet: each leaves its side at an angle to a pulling direction, at least the given one. The mixing
// determines both angles: one follows the other, or both stay as near to their least as they can.
class PELMORA_EXPORT VekDraftBothSidesTool : public VekConnectTool {
 public:
  enum VekMixingFunctionType { MasterSlave0 = 0, MasterSlave1 = 1, Ideal = 2 };

  // Angles in radians; `smooth` counts for the ideal mixing.
  VekDraftBothSidesTool(VekSoftwareConfiguration* configuration, const VekMathVector& direction1,
                        const VekMathVector& direction2, double alpha, double beta, VekMixingFunctionType type,
                        double smooth);

  int GetType() const override { return VekDraftBothSidesToolType; }
  void GetDirections(VekMathVector& first, VekMathVector& second) const;
  void GetMinimumAngles(double& alpha, double& beta) const { alpha = alpha_, beta = beta_; }
  VekMixingFunctionType GetMixingFunctionType() const { return type_; }
  double GetSmoothParameter() const { return smooth_; }
  // The ranges of the angles. At first they have the sign of the least one, up to nine tenths of a right angle.
  VekMathInterval GetAlphaLimits() const { return alphaLimits_; }
  VekMathInterval GetBetaLimits() const { return betaLimits_; }
  void SetAlphaLimits(double low, double high) { alphaLimits_ = VekMathInterval(low, high); }
  void SetBetaLimits(double low, double high) { betaLimits_ = VekMathInterval(low, high); }

  // What the angles must satisfy between these supports; the caller's. Two curves support only the ideal mixing.
  VekMathFunctionRN* CreateMixingFunction(VekGeometry* const* supports /*3*/) const;
  VekMathFunctionRN* CreateMixingFunction(VekCurve* curve1, VekCurve* curve2, VekSurface* surface) const;

  int GetCutterDimension(CutterType type) const override;
  const VekString* GetOperatorId() override;
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  void WriteInput(VekOzmStream& stream) override;

 private:
  VekMathInterval MakeLimits(double least) const;

  const VekMathVector directions_[2];
  const double alpha_, beta_;
  const VekMixingFunctionType type_;
  const double smooth_;
  VekMathInterval alphaLimits_, betaLimits_;
};
