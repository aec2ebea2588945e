#pragma once

#include "VekCrvParam.h"
#include "VekOzmVirtual.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCrvLimits;
class VekCurve;
class VekEdgeCurve;
class VekGeoFactory;
class VekMathPoint;
class VekMathSetOfPointsND;
class VekPointOnEdgeCurve;

// Finds how far two curves that begin together stay together, within a tolerance.
//
// Each stretch runs from its start to its end, in either sense of its curve. The confusion ends somewhere on each
// curve; the projection of that end is the place beside it on the other curve.
class PELMORA_EXPORT VekConfusionPropagationCrvCrv : public VekOzmVirtual {
 public:
  VekConfusionPropagationCrvCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                const VekCrvParam& start1, const VekCrvParam& end1, const VekCurve* curve1,
                                const VekCrvParam& start2, const VekCrvParam& end2, const VekCurve* curve2,
                                double tolerance);
  // A point that does not lie on its curve raises VekGeoOpeInputError.
  VekConfusionPropagationCrvCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                const VekPointOnEdgeCurve* start1, const VekPointOnEdgeCurve* end1,
                                const VekCurve* curve1, const VekPointOnEdgeCurve* start2,
                                const VekPointOnEdgeCurve* end2, const VekCurve* curve2, double tolerance);

  // Borrows a set of dimension 2 for the corresponding parameters; the next run that finds a confusion refills it. With
  // points they are parameters of the edge curves.
  void FillParamMapping(VekMathSetOfPointsND& pairs);
  void Run();

  bool GetConfusion() const { return confusion_; }
  bool GetTotalConfusion() const;  // up to the ends of both stretches
  // Any curve but the first counts as the second.
  void GetConfusionEndOnCurve(const VekCurve* curve, VekCrvParam& param) const;
  void GetConfusionProjectionOnCurve(const VekCurve* curve, VekCrvParam& param) const;
  // The point that was given when the place is one of them, else a new one of the factory.
  VekPointOnEdgeCurve* GetConfusionEndOnCurve(const VekEdgeCurve* edge);
  VekPointOnEdgeCurve* GetConfusionProjectionEndOnCurve(const VekEdgeCurve* edge);

 private:
  struct Stretch {
    const VekCurve* curve = nullptr;
    VekCrvParam start, end;
    const VekPointOnEdgeCurve *startPoint = nullptr, *endPoint = nullptr;
    const VekEdgeCurve* edge = nullptr;
    VekCrvParam confusionEnd, projectionEnd;
    double GetSense() const { return start.GetParam() < end.GetParam() ? 1 : -1; }
  };
  void SetPoints(Stretch& stretch, const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end);
  bool AreEqual(const VekCrvParam& a, const VekCrvParam& b) const;
  bool RunStraight();
  bool RunGeneral();
  bool DoMiddlesMeet() const;
  bool TreatEnds(const bool isReached[2]);
  // The place of the other stretch's point on this one between two parameters, farthest in a sense.
  bool Project(const Stretch& from, const VekCrvParam& param, const Stretch& on, const VekCrvParam& a,
               const VekCrvParam& b, double sense, VekCrvParam& result) const;
  VekPointOnEdgeCurve* GetPointAt(const Stretch& stretch, const VekCrvParam& param) const;

  VekGeoFactory* factory_;
  VekConfigurationRef configuration_;
  double tolerance_;
  Stretch stretches_[2];
  bool confusion_ = false;
  VekMathSetOfPointsND* pairs_ = nullptr;  // the caller's
};

// The ratio, from 0 to 1, of the point of a segment nearest to another one. It is not a distance.
PELMORA_EXPORT double DistanceMinToSegment(const VekMathPoint& point, const VekMathPoint& a, const VekMathPoint& b,
                                           VekMathPoint& closest);
