#pragma once

#include "VekLists.h"
#include "VekMathVector.h"
#include "VekOzmVirtual.h"
#include "VekSimpleDraftSurfaceCreationData.h"

class VekCurve;
class VekEdgeCurve;
class VekLaw;
class VekMathSetOfPointsND;
class VekPCurve;
class VekSoftwareConfiguration;

// Makes the sections of a draft surface from its definition. Draft surfaces keep one, to be extended.
class PELMORA_EXPORT VekDraftSurfaceTool : public VekOzmVirtual {
 public:
  explicit VekDraftSurfaceTool(const VekSimpleDraftSurfaceCreationData& draft) : draft_(draft) {}
  // Between two parameters of the profile, under an angle in degrees. There are sections at the stops, too; null: none.
  VekDraftSurfaceTool(VekSoftwareConfiguration* configuration, VekCurve* profile, const double ends[2],
                      const double direction[3], double angle, double length1, double length2,
                      const VekListPtrVekCrvParam* stops);
  // The angle is that to a support, on which the profile runs as the p-curve does. It follows a law, or is constant
  // where that is null or hardly varies.
  VekDraftSurfaceTool(VekSoftwareConfiguration* configuration, VekCurve* profile, const double ends[2],
                      VekEdgeCurve* edge, VekPCurve* onSupport, const double direction[3], VekLaw* angle,
                      VekLaw* mapping, double length1, double length2, unsigned char orientation, double constantAngle,
                      const VekListPtrVekCrvParam* stops);
  VekSimpleDraftSurfaceCreationData& Data() { return draft_; }
  const VekSimpleDraftSurfaceCreationData& Data() const { return draft_; }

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
  // The same. Null sets are made for the caller; the mapping, which may be null, gets the profile's parameter and that
  // of the surface for each section.
  void GetResultData(VekMathSetOfPointsND*& params, VekMathSetOfPointsND*& points, VekMathSetOfPointsND*& first,
                     VekMathSetOfPointsND*& second, VekMathSetOfPointsND* mapping = nullptr) const;

 private:
  VekSimpleDraftSurfaceCreationData draft_;
};
