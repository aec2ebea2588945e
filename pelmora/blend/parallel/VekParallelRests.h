#pragma once

#include <vector>

#include "VekBlendSides.h"
#include "VekMathIntervalND.h"
#include "VekMathSetOfPointsND.h"
#include "VekSurLimits.h"
#include "VekSurfaceFeatures.h"

class VekConnectEquation;
class VekGeoFactory;
class VekMathFunctionX;
class VekSoftwareConfiguration;

// Where the parallels of a guide have no direction, so that no march gets on.
struct VekParallelRest {
  enum Kind {
    InPole,     // of the surface: the whole guide has it straight across at the distance
    InCentre,   // the same in the centre of a circle
    OfCircle,   // a place of the guide that has a whole circle there
    AtCrossing  // of two parallels
  } kind;
  double uv[2] = {};           // on the surface
  bool isOnBothSides = false;  // of the guide
  double at = 0;               // on the guide
};

// Finds such places, and where parallels cross them: each step adds to both.
class VekParallelRests {
 public:
  // Guide and surface, with the surface's limits and those of (t, u, v). `distance`: by the parameter of the guide's
  // curve; `reach`: its largest value. All borrowed.
  VekParallelRests(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekBlendSides& sides,
                   const VekSurLimits& limits, const VekMathIntervalND& domain, const VekMathFunctionX& distance,
                   double reach);

  void FindPoles();
  // Among places where parallels may cross. `equation`: that of places at the distance.
  void FindCrossings(VekConnectEquation& equation, const VekMathSetOfPointsND& places);
  void FindCentre();
  void FindCircles();  // for a distance that is the same everywhere

  const std::vector<VekParallelRest>& GetRests() const { return rests_; }
  const VekMathSetOfPointsND& GetCrossings() const { return crossings_; }  // (t, u, v)

  // How far the place x of a parallel is from one at which it rests.
  static double MeasureWay(const VekBlendSides& sides, const VekParallelRest& rest, const double* x);
  // On this length a circle that touches a surface leaves it by the resolution.
  static double GetMoment(double radius, double resolution);

 private:
  double MeasureGap(const double* x) const;
  bool IsResting(const double* uv) const;
  std::vector<double> FindCrossingsOfCentre(const VekParallelRest& centre) const;
  void FindCirclesInPlane();
  void FindCirclesOfBall();
  void AddCircle(double at);
  bool FindFoot(const VekMathVector& place, double* uv) const;
  void AddCrossings(double t, const double* uv);

  VekGeoFactory* const factory_;
  VekSoftwareConfiguration* const configuration_;
  const VekBlendSides& sides_;
  const VekSurLimits limits_;
  const VekMathIntervalND& domain_;
  const VekMathFunctionX& distance_;
  const double reach_, resolution_, moment_;
  const VekSurfaceFeatures features_;
  std::vector<VekParallelRest> rests_;
  VekMathSetOfPointsND crossings_{3};
};
