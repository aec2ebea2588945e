#pragma once

#include "VekCrvSide.h"
#include "VekLists.h"
#include "VekOzmVirtual.h"

class VekCrvLimits;
class VekCrvParam;
class VekCurve;
class VekMathPoint;
class VekMathSetOfPointsND;
class VekMathVector;
class VekSoftwareConfiguration;
class VekSurParam;
class VekSurface;

// Makes the draft surface of one profile, and joins it with those of the profiles before and after it.
//
// Heights are signed lengths along the rulings, which run against the pulling direction, counted from the profile: the
// first is not positive, the second not negative. Start and end are those in the sense in which the chain of profiles
// runs; low and high those of the profile's parameter.
//
// How two drafts meet: 0 nothing was to be done; 1 the draft was to be longer, within its profile; 2 beyond the
// profile, which grew; 3 both turn to a common ruling; 4 two known shapes touch as they are; 6 they don't join.
class PELMORA_EXPORT VekDraftSurfaceComputer : public VekOzmVirtual {
 public:
  static bool AreMaxLimitsOfConeFixed() { return true; }  // a cone ends at its apex, however far it is extended

  // As in VekDraftCrv, for the current limits and heights.
  virtual int GetMaxLength(double& length1, double& length2) = 0;
  virtual int GetNumberOfValidAreas() = 0;
  virtual void GetValidArea(int index, VekCrvParam& start, VekCrvParam& end, unsigned char* joinsPrevious,
                            unsigned char* joinsNext, double* length1, double* length2) = 0;
  virtual void EvalDraft(const VekCrvParam& param, VekMathPoint& point, VekMathVector& tangent,
                         VekMathVector& ruling) = 0;
  // The heights at which the far border still runs 7 degrees away from the rulings at both ends.
  virtual void GetHeightAdjustment(double heights[2], VekSoftwareConfiguration*) = 0;
  // How far a point near the draft at a parameter lies beyond the limits of the surface: low u, low v, high u, high v;
  // 0 inside. The box, two ranges, is widened to hold the point.
  virtual void ComputeLimitOverflow(const VekCrvParam& param, const VekMathPoint& point, VekSurface* surface,
                                    VekMathSetOfPointsND* mapping, double overflow[4], double* box = nullptr) = 0;

  // The chain; a parameter outside the limits of its draft raises VekGeoOpInError.
  virtual void SetPreviousDraftSurfaceComputer(VekDraftSurfaceComputer* previous, const VekCrvParam& onPrevious,
                                               const VekCrvParam& onThis) = 0;
  virtual void SetLimits(const VekCrvLimits& limits) = 0;  // wider ones may make the heights smaller
  virtual void SetCriticalParameters(const VekListPtrVekCrvParam* params) = 0;  // the surface is exact there
  virtual void SetHeights(double height1, double height2) = 0;
  virtual void GetHeights(double& height1, double& height2) = 0;
  virtual void ComputeJunctions() = 0;  // with both neighbours

  // Null sets become the mapping, which stays the computer's: rows of the profile's parameter and the surface's u.
  virtual VekSurface* CreateDraftSurface(VekMathSetOfPointsND*& mapping) = 0;
  // A cone or cylinder between two parameters of its circle, or over the limits.
  virtual VekSurface* CreateCanonicDraftSurface(VekMathSetOfPointsND*& mapping, double from, double to) = 0;
  virtual VekSurface* CreateCanonicMappingDraftSurface(VekMathSetOfPointsND*& mapping) = 0;

  virtual void GetLimits(VekCrvLimits& limits) = 0;
  virtual int GetJunctionState(int side) = 0;  // 0 start, 1 end
  virtual void SetJunctionGapTolerance(double length) = 0;
  virtual void SetJunctionAngleTolerance(double radians) = 0;
  virtual void SetReflectLineMode(int mode) = 0;
  virtual void SetNoExtension() = 0;
  virtual void SetUseCanonicity(int on) = 0;
  virtual void SetExtendWithinLimits(int on) = 0;
  virtual void SetExtendBeyondLimits(int on) = 0;
  virtual void UpdateHeightsWithAngle() = 0;  // the heights were given along the pulling direction
  virtual void GetSurfaceParam(const VekCrvParam& param, VekSurParam& onSurface, VekSurface* surface) = 0;
  // The line in which the surface ends: a ruling, or where a planar draft meets its neighbour.
  virtual VekCurve* CreateLowEndLimitCurve(VekSurface* surface) = 0;
  virtual VekCurve* CreateHighEndLimitCurve(VekSurface* surface) = 0;
  virtual VekCurve* CreateSurfaceCurve(VekSurface* surface, VekCrvSide side) = 0;
  virtual void SetWholeCurveCanonic() = 0;                       // cones and cylinders reach over the whole profile
  virtual bool IsConical() = 0;                                  // or a cylinder
  virtual void SetHeightLimits(double lower, double upper) = 0;  // for junctions alone
  virtual void GetHeightLimits(double& lower, double& upper) = 0;
  virtual void SetUntwistByNupletSplitting() = 0;  // areas go around the places where rulings meet
};
