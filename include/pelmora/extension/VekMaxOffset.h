#pragma once

#include <optional>
#include <utility>
#include <vector>

#include "VekMaxOffsetOption.h"
#include "VekOzmOperator.h"
#include "VekSurLimits.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCrvLimits;
class VekPCurve;
class VekShapeTwin;
class VekSurface;

// Finds how far a surface can be offset along its normal, and against it, before the result folds. Offsets and
// thresholds along the normal are positive, those against it negative.
class PELMORA_EXPORT VekMaxOffset : public VekOzmOperator {
 public:
  VekMaxOffset(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface,
               const VekSurLimits& limits);
  ~VekMaxOffset() override;
  // Planes, quadrics, tori and surfaces of revolution always compute both sides.
  void SetRunOption(VekMaxOffsetRunOption sides) { sides_ = sides; }
  void DisableSubdivide() {}  // no effect, like the next
  void DisableDirectMinimizerMode() {}
  void HoldDomain(VekSurLimits* limits);  // must lie inside the limits of the surface; deletes all results

  // The results of the run.
  VekThresholdType GetPositiveFlag() const { return positive_.type; }
  VekThresholdType GetNegativeFlag() const { return negative_.type; }
  double GetPositiveThreshold() const { return positive_.value; }
  double GetNegativeThreshold() const { return negative_.value; }
  void GetPositiveUV(double& u, double& v) const { u = positive_.uv[0], v = positive_.uv[1]; }  // where it is reached
  void GetNegativeUV(double& u, double& v) const { u = negative_.uv[0], v = negative_.uv[1]; }
  // Returns whether the whole domain can be offset by this distance; InvalidGetUse for a side not computed.
  bool CheckOffset(double& offset) const;
  // Finds the regions of the domain that can be offset by this distance, and returns their number. A surface that bends
  // along one parameter only is cut along lines of constant u or v; any other gives one region or none.
  int IsoparametricPatches(double offset);
  int GetNumberIsoparamRegions() const { return static_cast<int>(regions_.size()); }
  void Beginning() { region_ = -1; }
  bool GetNextRegion(VekSurLimits** region);

  // The following functions need no run.

  // Finds the largest offset at a place, along the normal for a positive `side`, else against it.
  VekThresholdType LocalMaxOffset(const VekSurParam& param, double side, double& threshold);
  // Finds the place with the largest local threshold. Returns 1 without thresholds, or with some on both sides.
  long MaximizeMaxOffset(VekSurLimits& limits, double& value, VekSurParam& param, double tolForCst);
  // Does the same as a run, but only along a curve on the surface. Returns 0 when the curve lies on another surface.
  int RunWithGuidePCurve(VekPCurve* guide, VekCrvLimits& limits, VekMaxOffsetRunOption sides,
                         VekThresholdType& positiveType, VekThresholdType& negativeType, double& positiveValue,
                         double& negativeValue, short* diagnostics = nullptr);

  // The twist analysis finds out whether the surface folds, or bends more sharply than a threshold.
  void SetCurvatureThreshold(double curvature) { sharpest_ = curvature; }
  void RunTwistAnalysis();
  bool IsTwisted() const { return twist_.has_value(); }
  bool GetTwistUV(double& u, double& v) const;  // false, without output, when it is not twisted

  VekSurLimits GetUVLimits() const { return limits_; }
  const VekSurface* GetSurfacePtr() const { return surface_; }
  VekGeoFactory* GetFactoryPtr() const { return GetFactory(); }

  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  const VekString* GetOperatorId() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput&) override { return VekCheckOK; }
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0

 private:
  struct Threshold {
    VekThresholdType type = VekThresholdUndefined;
    double value = 0, uv[2] = {0, 0};
    bool isEverywhere = false;  // the same at every place
  };
  // The threshold for a bend of the surface that is offset in the end.
  Threshold MakeThreshold(double bend, bool isPositive) const;
  // `twin`: the exact shape of an imported surface, if it has one.
  Threshold FindThreshold(bool isPositive, const VekShapeTwin* twin) const;
  bool HasWidth(int direction) const;  // the domain, along u (0) or v (1)
  bool HasCrossedRulings() const;
  bool EndsBeforeSpine(bool isPositive) const;

  VekConfigurationRef configuration_;
  const VekSurface* surface_;
  const VekSurface* base_;  // under all offsets
  double offset_ = 0;       // of the surface from it
  VekSurLimits limits_;
  VekMaxOffsetRunOption sides_ = VekMaxOffsetBothSides;
  Threshold positive_, negative_;
  std::vector<VekSurLimits> regions_;
  int region_ = -1;
  std::optional<double> sharpest_;
  std::optional<std::pair<double, double>> twist_;
};
