#pragma once

#include <optional>

#include "VekCrvLimits.h"
#include "VekOzmOperator.h"
#include "VekSurLimits.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCurve;
class VekSurface;

// Finds the place of a surface at which a parallel of one curve meets a parallel of another, with distances that are
// measured straight. It searches near the given places and within the limits. The first distance may be 0: the place
// then lies on the first curve, which must be a curve on the surface.
class PELMORA_EXPORT VekEuclidianCornerReconvergence : public VekOzmOperator {
 public:
  VekEuclidianCornerReconvergence(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface,
                                  VekCurve* curve1, VekCurve* curve2, double radius1, double radius2,
                                  VekSurLimits& surfaceLimits, VekCrvLimits& limits1, VekCrvLimits& limits2,
                                  VekSurParam& init, VekCrvParam& init1, VekCrvParam& init2);

  int GetNbOfSolutions() const { return solution_ ? 1 : 0; }
  void Beginning() { current_ = -1; }
  bool Next() { return ++current_ < GetNbOfSolutions(); }
  // Gives the place, and the corresponding places on both curves. Writes nothing without a current solution.
  void GetSolution(VekSurParam& place, VekCrvParam& on1, VekCrvParam& on2) const;

  const VekString* GetOperatorId() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 1 when the distances or the first curve are not valid

 private:
  struct Places {
    VekSurParam place;
    VekCrvParam onCurves[2];
  };
  std::optional<Places> Read(VekOzmStream& stream) const;  // a recorded solution
  void Tell(const std::optional<Places>& solution, VekOzmOutput& out) const;

  const VekConfigurationRef configuration_;
  VekSurface* const surface_;
  VekCurve* const curves_[2];
  const double radii_[2];
  const VekSurLimits surfaceLimits_;
  const VekCrvLimits limits_[2];
  const Places start_;
  std::optional<Places> solution_;
  int current_ = -1;
};
