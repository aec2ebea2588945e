#pragma once

#include "VekMathVector.h"
#include "VekOzmVirtual.h"
#include "VekSimpleDraftSurfaceCreationData.h"

class VekMathSetOfPointsND;
class VekSoftwareConfiguration;

// Makes the sections of a draft surface from its definition. Draft surfaces keep one, to go on with.
class PELMORA_EXPORT VekDraftSurfaceTool : public VekOzmVirtual {
 public:
  explicit VekDraftSurfaceTool(const VekSimpleDraftSurfaceCreationData& draft) : draft_(draft) {}
  VekSimpleDraftSurfaceCreationData& Data() { return draft_; }

  // Over the last part of the profile at an end (0 low, 1 high) the rulings are shifted and turned more and more, at
  // the end by what is given.
  void SetEnd(int end, const VekMathVector& shift, const VekMathVector& turn, double over);
  // Widens the limits to a parameter, for which the profile and its edge grow where they must. False, and the limits
  // stay, when they cannot, or when the rulings there meet before they reach both heights.
  bool ExtendTo(double t, VekSoftwareConfiguration* configuration);
  // One section for each point of the sets, over the limits of the definition: the profile's parameter, and the points
  // at both heights with two derivatives, as ruled surfaces take them.
  void GetResultData(VekMathSetOfPointsND& params, VekMathSetOfPointsND& points, VekMathSetOfPointsND& first,
                     VekMathSetOfPointsND& second) const;

 private:
  struct End {
    VekMathVector shift, turn;
    double at = 0, over = 0;
  };
  VekSimpleDraftSurfaceCreationData draft_;
  End ends_[2];
};
