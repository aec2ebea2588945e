#pragma once

#include <memory>

#include "pelmora/distance/VekPtSur.h"

class VekPtSurSearch;
struct VekPtSurPlace;

// The solver for surfaces without a closed form: the nearest place of a point, or all places where the distance is
// least in its neighbourhood, within the limits and on them.
//
// The answer never depends on a start: pieces of the surface are left out only when their boxes prove that nothing in
// them can be nearer. The pieces are kept between runs, so that a caller with many points pays for them once; a start
// parameter, a distance bound, or BestSolution make a run cheaper and change nothing else.
class PELMORA_EXPORT VekAnalysisPtSurGen : public VekPtSur {
 public:
  using VekPtSur::GetSurParam;
  using VekPtSur::SetPoint;
  VekAnalysisPtSurGen(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                      const VekSurface* surface);
  ~VekAnalysisPtSurGen() override;
  const VekString* GetOperatorId() override;
  int GetSolverKind() override { return 0; }
  int GetDiagnostic() override { return diagnostic_; }
  void GetSurParam(VekSurParam& out) override;  // tells on the trace output when there is no place
  VekGeoOpTimer* GetTimer() override;

 protected:
  int RunOperator() override;

 private:
  void Keep(const VekPtSurPlace& place);  // what the options let pass

  std::unique_ptr<VekPtSurSearch> search_;  // made by the first run
  int diagnostic_ = 0;
};
