#pragma once

#include "VekCrvLimits.h"
#include "VekMathPoint.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekPCurve;

// Two curves of one surface have a common place, but the known parameters are not exact. This operator moves them to
// the common place nearby, even where the curves run side by side or just miss each other.
//
// A clear crossing is computed exactly. Otherwise, both places are moved towards each other along their curves; they
// then come closer, but need not coincide.
class PELMORA_EXPORT VekSpecialPCrvPCrvInitReconvOp : public VekGeoOperator {
 public:
  VekSpecialPCrvPCrvInitReconvOp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekPCurve* curve0,
                                 VekPCurve* curve1, const VekCrvLimits& limits0, const VekCrvLimits& limits1,
                                 const VekCrvParam& place0, const VekCrvParam& place1);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // 0: the parameters are set; 1: nothing was found; -1: not run.
  int GetResult(VekCrvParam& on0, VekCrvParam& on1) const;
  void ForceSingular() { isSingular_ = true; }  // never computes a crossing
  // Searches crossings only between each place and the point that is nearest to the other place.
  virtual void SetUseRestrictedProjectionDomain(uchar on) { isRestricted_ = on != 0; }
  virtual uchar GetUseRestrictedProjectionDomain() const { return isRestricted_; }

  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  const VekString* GetOperatorId() override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmOutput& out) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0

 private:
  enum Result { kNotRun = -1, kFound = 0, kNothing = 1 };
  struct Feet {  // of each place on the other curve, and how far they are
    VekCrvParam on[2];
    double distance[2];
  };
  bool Project(Feet& feet) const;
  bool IsCrossing(const VekCrvParam& on0, const VekCrvParam& on1) const;
  bool SolveCrossing(const Feet& feet);
  bool Approach(const Feet& feet);
  VekMathPoint EvalPlace(int i) const;

  const VekConfigurationRef configuration_;
  VekPCurve* const curves_[2];
  const VekCrvLimits limits_[2];
  const VekCrvParam places_[2];
  bool isSingular_ = false, isRestricted_ = false;
  int result_ = kNotRun;
  VekCrvParam found_[2];
};

// Does the same in one call. Returns 0 when both parameters were replaced, 1 when nothing was found.
PELMORA_EXPORT int VekSpecialPCrvPCrvInitReconv(VekSoftwareConfiguration* configuration, VekPCurve* curve0,
                                                VekPCurve* curve1, const VekCrvLimits& limits0,
                                                const VekCrvLimits& limits1, VekCrvParam& on0, VekCrvParam& on1);
