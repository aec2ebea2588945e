/*
 * Completes the abstract point-to-surface search as a class that can be instantiated: the template
 * base supplies the queries and setters not overridden here, such as the limits and the point.
 */
#pragma once

#include "pelmora/distance/VekDistanceMinPtSur.h"
#include "pelmora/distance/VekPtSurOperator.h"

// Chooses the solver for the kind of the surface. May be a local variable.
class PELMORA_EXPORT VekDistanceMinPtSurImp : public VekNearPtSurOperator<VekDistanceMinPtSur> {
 public:
  VekDistanceMinPtSurImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                         const VekSurface* surface);

  int GetDiagnostic() override;
  void SetSolutionMode(int mode) override;
  void SetMaxDistanceBound(double distance) override;
  double GetMinDistance() override;
  bool IsAnInteriorSolution() override;

  const VekString* GetOperatorId() override;

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  // The result doesn't tell whether a place was found; callers learn that from GetDistance, which
  // is -1 for none.
  int RunOperator() override;  // 1
};
