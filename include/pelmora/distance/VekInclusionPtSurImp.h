#pragma once

#include "pelmora/distance/VekInclusionPtSur.h"
#include "pelmora/distance/VekPtSurOperator.h"

struct VekPtSurSolution;

// Chooses the solver for the kind of the surface, and keeps the places within the tolerance. May be a local variable.
class PELMORA_EXPORT VekInclusionPtSurImp : public VekNearPtSurOperator<VekInclusionPtSur> {
 public:
  VekInclusionPtSurImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                       const VekSurface* surface, const double& tolerance);

  int GetNumberOfPoints() override;
  int GetSignature() override;
  double GetReservedValue() override { return 0; }
  void SetSurfaceBox(const VekMathBox& box) override;

  // Keys as in VekPtSur: (4, -1, -1) puts the nearest place first. Without keys the order is that of the search.
  void SetSortCriteria(int k1, int k2, int k3);
  void GetSolution(VekPtSurSolution& out);
  void SetTolerance(double tolerance);  // for the next run; deletes the places found
  bool IsAnInteriorSolution();          // false when the place had to be moved onto the limits

  const VekString* GetOperatorId() override;

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  int RunOperator() override;  // 1
};
