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

// For two curves that start at one place: finds out whether and where one follows the other to its own end. Curves that
// part earlier have no confusion.
//
// Each stretch runs from its start to its end. The common part ends at a confusion end on each curve. Created by
// VekCreateConfusionPropagation (pelmora/factories/ComparisonFactories.h).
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

  // Borrows a set of dimension 2, which runs fill with pairs of corresponding parameters. When the ends were given as
  // points, these are parameters of the edge curves.
  void FillParamMapping(VekMathSetOfPointsND& pairs);
  void Run();

  bool GetConfusion() const { return confusion_; }
  bool GetTotalConfusion() const;  // whether the curves stay together up to both ends
  // Give the ends on `curve`: the first curve, or for any other argument the second one.
  void GetConfusionEndOnCurve(const VekCurve* curve, VekCrvParam& param) const;
  void GetConfusionProjectionOnCurve(const VekCurve* curve, VekCrvParam& param) const;
  // Return a given point when it is at that place, else a new point of the factory.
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

// Returns where the segment from a to b is nearest to `point`: 0 at a, 1 at b. This is not a distance.
PELMORA_EXPORT double DistanceMinToSegment(const VekMathPoint& point, const VekMathPoint& a, const VekMathPoint& b,
                                           VekMathPoint& closest);
