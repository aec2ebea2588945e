#pragma once

#include "VekMathVector.h"
#include "pelmora/distance/VekPtSur.h"

class VekError;

// The solver for planes, cylinders, cones, spheres and tori. It
// works in closed form, and allocates no memory for a single
// result.
//
// The nearest place is exact inside the limits and on them, since each border is a line or a circle.
class PELMORA_EXPORT VekPtSurCanonic : public VekPtSur {
 public:
  using VekPtSur::GetSurParam;
  // `errorOut`, unless null, receives an error of reading the surface: then delete the solver without a run.
  VekPtSurCanonic(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                  const VekSurface* surface, VekError** errorOut = nullptr);
  ~VekPtSurCanonic() override;
  const VekString* GetOperatorId() override;
  int GetSolverKind() override { return 1; }
  VekGeoOpTimer* GetTimer() override;
  void SetLimits(const VekSurLimits& limits) override;

  // Projects on a plane without creating a solver. `scales`: lengths per unit of u and v. Returns whether there is a
  // result that fits the limits and the options. `signature`: 0 when the result was moved onto the limits.
  static bool ProjectOnPlane(const VekMathPoint& p, const VekMathPoint& origin, const VekMathVector& d1,
                             const VekMathVector& d2, const VekMathVector& normal, const VekSurLimits& limits,
                             const VekTolerance& tolerance, bool distanceBoundMode, bool projMode, bool interiorSol,
                             double maxDistance, const double scales[2], bool& interior, double& squareDistance,
                             int& signature, double uv[2]);

 protected:
  int RunOperator() override;

 private:
  struct Search;  // a cylinder, cone, sphere or torus and the point, in the frame of the axis
  struct Rules;   // that the caller's level asks for
  struct Place;
  struct Places;
  void ReadFrame();
  void RunOnPlane();
  void RunOnTurned();
  void FindNearest(const Search& search, const Rules& rules);
  void FindFeet(const Search& search, const Rules& rules);
  bool FindApex(const Search& search, const Rules& rules);
  bool CountsOnLimit(const Search& search, const Rules& rules, const Place& place, bool isFirst) const;
  bool WantsTwins(const Search& search, const Rules& rules, const Place& place) const;
  void RecordPlaces(const Search& search, const Rules& rules, const Places& places);
  void RecordParallel(const Search& search, const Place& place);
  void RecordMeridian(const Search& search, const Place& place);
  void RecordRuling(const Search& search, const Place& place);

  VekMathPoint o_;              // the parameters (0, 0) of a plane; centre, or a point of the axis
  VekMathVector d1_, d2_, d3_;  // d3: the normal or the axis
  double uMin_ = 0, uMax_ = 0, vMin_ = 0, vMax_ = 0;
};
