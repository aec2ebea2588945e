/*
 * Finds the tangents of the intersection of two surfaces at one given place where it is singular.
 * The constructor only stores the surfaces and their parameters there; Run hands the equations of
 * both to an intersection function, which classifies the place and computes the tangents.
 * GetTangent reads them from the array that Run filled, so Run has to come first.
 */
#include "pelmora/intersection/VekTangentSurSurSingular.h"

#include <algorithm>

#include "VekOzmnull.h"
#include "VekSurface.h"
#include "VekToleranceOf.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/intersection/VekFunctionIntersectionSurSur.h"

VekTangentSurSurSingular::VekTangentSurSurSingular(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   VekSurface* first, const VekSurParam& onFirst, VekSurface* second,
                                                   const VekSurParam& onSecond)
    : factory_(factory),
      configuration_(configuration),
      surfaces_{first, second},
      place_{onFirst.GetParamU(), onFirst.GetParamV(), onSecond.GetParamU(), onSecond.GetParamV()} {}

void VekTangentSurSurSingular::SetAngularTolForIsSingular(double angle) {
  if (angle > 0) angle_ = angle;
}

int VekTangentSurSurSingular::Run() {
  // The results of an earlier run are dropped first, so a missing surface leaves no tangents
  // behind.
  count_ = 0;
  isSingular_ = false;
  if (!VekIsGiven(surfaces_[0]) || !VekIsGiven(surfaces_[1])) {
    VekOzmnull();
    return 0;
  }
  const VekMathFunctionXY* equations[2][3];
  for (int i = 0; i < 2; ++i) surfaces_[i]->GetEquation(equations[i][0], equations[i][1], equations[i][2]);
  const VekTolerance& tolerance = VekToleranceOf(factory_);
  VekFunctionIntersectionSurSur system(configuration_.Get(), equations[0], equations[1], tolerance.Resolution(),
                                       tolerance.Resolution(), tolerance);
  system.SetAngularTolForIsSingular(angle_);
  system.SetFindsContacts(true);
  int count = 0;
  system.EvalTangents(place_, count, tangents_[0]);
  // Every class but Regular counts as singular. At a regular place the count stays 0, whatever was
  // computed, and GetTangent raises an error.
  isSingular_ = system.GetLastSingularPointClassification() != VekFunctionIntersectionSurSur::Regular;
  if (isSingular_) count_ = count;
  return count_;
}

void VekTangentSurSurSingular::GetTangent(double tangent[4]) const {
  if (current_ < 0 || current_ >= count_)
    VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "NextTangent", "GetTangent");
  std::copy_n(tangents_[current_], 4, tangent);
}
