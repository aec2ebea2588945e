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

// Computes the sections of a draft surface from its definition. Draft surfaces store it, to be extended later.
class PELMORA_EXPORT VekDraftSurfaceTool : public VekOzmVirtual {
 public:
  explicit VekDraftSurfaceTool(const VekSimpleDraftSurfaceCreationData& draft) : draft_(draft) {}
  // `ends`: two parameters of the profile. `angle`: in degrees. `stops`: where there must be sections, or null.
  VekDraftSurfaceTool(VekSoftwareConfiguration* configuration, VekCurve* profile, const double ends[2],
                      const double direction[3], double angle, double length1, double length2,
                      const VekListPtrVekCrvParam* stops);
  // The angle is measured to a support, on which the profile is the curve `onSupport`. It follows a law, or is
  // `constantAngle` if the law is null or nearly constant; both are in degrees.
  VekDraftSurfaceTool(VekSoftwareConfiguration* configuration, VekCurve* profile, const double ends[2],
                      VekEdgeCurve* edge, VekPCurve* onSupport, const double direction[3], VekLaw* angle,
                      VekLaw* mapping, double length1, double length2, unsigned char orientation, double constantAngle,
                      const VekListPtrVekCrvParam* stops);
  VekSimpleDraftSurfaceCreationData& Data() { return draft_; }
  const VekSimpleDraftSurfaceCreationData& Data() const { return draft_; }

  // Deforms the draft towards an end (0 low, 1 high): over the last part of the profile, the rulings are shifted and
  // turned increasingly, at the end by `shift` and `turn`.
  void SetEnd(int end, const VekMathVector& shift, const VekMathVector& turn, double over);
  // Widens the limits to a parameter, and lengthens the profile and its edge if necessary. Returns false, with
  // unchanged limits, when that is impossible, or when the rulings there meet before they reach both heights. A profile
  // that cannot become so long counts as impossible, or is followed to its end.
  bool ExtendTo(double t, VekSoftwareConfiguration* configuration, bool orToTheEnd = false);
  // Gives the sections within the limits of the definition, one in each row: the parameter of the profile, and the
  // points at both heights with two derivatives, as ruled surfaces need them.
  void GetResultData(VekMathSetOfPointsND& params, VekMathSetOfPointsND& points, VekMathSetOfPointsND& first,
                     VekMathSetOfPointsND& second) const;
  // The same; null sets are created, and the caller deletes them. `mapping`, unless null, receives the parameters of
  // the profile and of the surface for each section.
  void GetResultData(VekMathSetOfPointsND*& params, VekMathSetOfPointsND*& points, VekMathSetOfPointsND*& first,
                     VekMathSetOfPointsND*& second, VekMathSetOfPointsND* mapping = nullptr) const;

 private:
  VekSimpleDraftSurfaceCreationData draft_;
};
