#pragma once

#include <memory>

#include "pelmora/distance/VekPtSur.h"

class VekPtSurSearch;
struct VekPtSurPlace;

// The solver for surfaces without a closed form: the nearest place of a point, or all places where the distance is
// least in its neighbourhood, within the limits and on them.
//
// Pieces of the surface are left out only when their boxes prove that nothing in them can be nearer. They are kept
// between runs, so that a caller with many points pays for them once.
//
// With a start parameter a run returns the place to which the distance falls from there, so that a caller who moves
// along a surface stays on its sheet. The whole surface is searched only when this finds no place.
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
  void GetSurParam(VekSurParam& out) override;  // reports on the trace output when there is no place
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
