#pragma once

#include <memory>
#include <vector>

#include "pelmora/distance/VekPtSur.h"

struct VekPtSurPlace;

// The solver for projections on surfaces without a closed form. It finds all feet of perpendiculars from the point,
// including the farthest ones and saddles. Places on the limits are results, too, when their normals pass the point
// within the resolution, unless only interior places are wanted.
class PELMORA_EXPORT VekProjPtSurGen : public VekPtSur {
 public:
  using VekPtSur::GetSurParam;
  using VekPtSur::SetPoint;
  VekProjPtSurGen(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                  const VekSurface* surface);
  ~VekProjPtSurGen() override;
  const VekString* GetOperatorId() override;
  int GetSolverKind() override { return 5; }
  int GetDiagnostic() override { return diagnostic_; }

 protected:
  int RunOperator() override;

 private:
  struct Foot;
  struct Poles;
  struct Searched;
  bool IsFoot(const VekSurface& surface, const VekPtSurPlace& place, Foot& foot) const;
  void AddFoot(const VekPtSurPlace& place, std::vector<Foot>& feet) const;  // unless it is known
  std::vector<VekPtSurPlace> FindFeet(const double low[2], const double high[2]);
  bool RunOnTwin();
  void AddFeetAtPoles(const Poles& poles, std::vector<Foot>& feet);

  std::unique_ptr<Searched> searched_;  // made by the first run
  int diagnostic_ = 0;
};
