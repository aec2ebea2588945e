#pragma once

#include <memory>

#include "pelmora/characteristic/VekReflectCurve.h"

class VekMathDirection;
class VekSurface;

// Finds reflect lines in parallel light for callers of the older interface. The lines are those of
// VekCylindricalReflectCurveCx2, but without orientations and without the filter for borders. Runs are not recorded.
class PELMORA_EXPORT VekReflectCurveCx2 : public VekReflectCurve {
 public:
  VekReflectCurveCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface,
                     const VekMathDirection& direction, double angle);
  ~VekReflectCurveCx2() override;

  void BeginningCurve() override;
  uchar NextCurve() override;
  VekPCurve* GetPCurve() override;
  VekPCurve* GetCurve() override { return GetPCurve(); }
  VekReflectCurveSign GetSignatureOn() override;
  int GetNumberOfPCurves() override;
  void SetLimits(const VekSurLimits* limits) override;
  void BeginningSurface() override;
  uchar NextSurface() override;
  void GetEndPointIndexes(int& start, int& end) override;
  int GetIntrinsicSignatureOn() override;  // 0, with a warning in the trace output
  void SetExtractIsoCurves(uchar on) override;
  void EnableExtractIsoCurves() override;
  void EnableBorderSolutionFilter() override {}  // no effect

 protected:
  int RunOperator() override;  // 0

 private:
  class Lines;
  const std::unique_ptr<Lines> lines_;
};
