#pragma once

#include <memory>

#include "pelmora/distance/VekPtSur.h"

class VekPtSurSearch;
struct VekPtSurPlace;

// The solver for surfaces without a closed form. It finds the place nearest to a point, or all local minima of the
// distance, inside the limits and on them.
//
// The surface is divided into pieces, and a piece is skipped only when its box proves that nothing in it can be nearer.
// The pieces are kept between runs: a caller with many points should keep the solver.
//
// With a start parameter, a run returns the local minimum that is reached from there. A caller who moves along a
// surface thus stays on the same sheet. The whole surface is searched only when this fails.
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
  void GetSurParam(VekSurParam& out) override;  // writes to the trace output when there is no place
  VekGeoOpTimer* GetTimer() override;

 protected:
  int RunOperator() override;

 private:
  void Keep(const VekPtSurPlace& place);  // what the options let pass
  void KeepAll();
  bool TurnsBack() const;

  std::unique_ptr<VekPtSurSearch> search_;  // made by the first run
  int diagnostic_ = 0;
};
