#pragma once

#include <vector>

#include "VekCrvLimits.h"
#include "VekLocked.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekPCurve;

// Finds where a limited curve on a surface crosses or touches itself in the parameter plane. See VekAutoIntersection2D
// for the rules. Created by VekCreateAutoIntersectionPCrv (pelmora/factories/IntersectionFactories.h).
class PELMORA_EXPORT VekAutoIntersectionPCrv : public VekGeoOperator {
 public:
  VekAutoIntersectionPCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPCurve* curve,
                          const VekCrvLimits& limits);
  ~VekAutoIntersectionPCrv() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  void SetMaximumNumSolutions(int most) { most_ = most; }  // stops after so many results; 0: finds all

  int GetNumberOfSelfIntersection() const { return static_cast<int>(pairs_.size()); }
  void BeginningSelfIntersection() { current_ = -1; }
  int NextSelfIntersection();                        // 0 at the end
  void GetSelfIntersection(double params[2]) const;  // global values, the smaller one first
  // The parts of the limits that remain when all loops are cut out.
  int GetNumberOfCuttingLimits() const { return static_cast<int>(rest_.size()); }
  void BeginningCutout() { currentRest_ = -1; }
  int NextCuttingLimits();
  void GetCuttingLimits(VekCrvLimits& limits) const;

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0; 1 after a null fault

 private:
  struct Pair {
    double a, b;
  };
  void CutOutLoops();
  VekConfigurationRef configuration_;
  VekLocked<const VekPCurve> curve_;
  VekCrvLimits limits_;
  int most_ = 0, current_ = -1, currentRest_ = -1;
  std::vector<Pair> pairs_;
  std::vector<VekCrvLimits> rest_;
};
