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

// Creates the draft surface of one profile, and joins it with those of the previous and the next profile in a chain.
//
// Heights are lengths along the rulings, measured from the profile against the pulling direction: first a negative one
// or 0, then a positive one or 0. "Start" and "end" follow the chain; "low" and "high" the profile.
//
// The state of a junction between two drafts: 0 nothing was necessary; 1 the draft was lengthened within its profile; 2
// it was lengthened together with its profile; 3 both were turned to a common ruling; 4 two canonical surfaces touch
// without a change; 6 they cannot be joined. Created by CreateDraftSurfaceComputer or VekCreateVarDraftSurfaceComputer
// (pelmora/factories/BlendFactories.h).
class PELMORA_EXPORT VekDraftSurfaceComputer : public VekOzmVirtual {
 public:
  static bool AreMaxLimitsOfConeFixed() { return true; }  // cones are never extended beyond their apex

  // These are the functions of VekDraftCrv for the current limits and heights.
  virtual int GetMaxLength(double& length1, double& length2) = 0;
  virtual int GetNumberOfValidAreas() = 0;
  virtual void GetValidArea(int index, VekCrvParam& start, VekCrvParam& end, unsigned char* joinsPrevious,
                            unsigned char* joinsNext, double* length1, double* length2) = 0;
  virtual void EvalDraft(const VekCrvParam& param, VekMathPoint& point, VekMathVector& tangent,
                         VekMathVector& ruling) = 0;
  // Gives the largest heights at which the far border, at both ends, still has an angle of 7 degrees to the rulings.
  virtual void GetHeightAdjustment(double heights[2], VekSoftwareConfiguration*) = 0;
  // Computes how far a point near the draft lies beyond the limits of the surface: low u, low v, high u, high v; 0
  // inside. `box`, two ranges, is widened to contain the point.
  virtual void ComputeLimitOverflow(const VekCrvParam& param, const VekMathPoint& point, VekSurface* surface,
                                    VekMathSetOfPointsND* mapping, double overflow[4], double* box = nullptr) = 0;

  // Sets the previous profile of the chain. Parameters outside the limits of their draft raise VekGeoOpInError.
  virtual void SetPreviousDraftSurfaceComputer(VekDraftSurfaceComputer* previous, const VekCrvParam& onPrevious,
                                               const VekCrvParam& onThis) = 0;
  virtual void SetLimits(const VekCrvLimits& limits) = 0;                       // wider limits can reduce the heights
  virtual void SetCriticalParameters(const VekListPtrVekCrvParam* params) = 0;  // the surface is exact there
  virtual void SetHeights(double height1, double height2) = 0;
  virtual void GetHeights(double& height1, double& height2) = 0;
  virtual void ComputeJunctions() = 0;  // with both neighbours

  // The surface has the heights that were set, also where its rulings then cross each other: GetMaxLength tells how
  // long they can be. `mapping`, if null, receives a set that belongs to this object: rows (parameter of the profile, u
  // of the surface).
  virtual VekSurface* CreateDraftSurface(VekMathSetOfPointsND*& mapping) = 0;
  // Create a cone or cylinder between two parameters of its circle, or within the limits.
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
  virtual void UpdateHeightsWithAngle() = 0;  // declares that the heights were given along the pulling direction
  virtual void GetSurfaceParam(const VekCrvParam& param, VekSurParam& onSurface, VekSurface* surface) = 0;
  // Create the line at which the surface ends: a ruling, or the line in which a planar draft meets its neighbour.
  virtual VekCurve* CreateLowEndLimitCurve(VekSurface* surface) = 0;
  virtual VekCurve* CreateHighEndLimitCurve(VekSurface* surface) = 0;
  virtual VekCurve* CreateSurfaceCurve(VekSurface* surface, VekCrvSide side) = 0;
  virtual void SetWholeCurveCanonic() = 0;                       // makes cones and cylinders cover the whole profile
  virtual bool IsConical() = 0;                                  // true for cones and cylinders
  virtual void SetHeightLimits(double lower, double upper) = 0;  // used for junctions only
  virtual void GetHeightLimits(double& lower, double& upper) = 0;
  virtual void SetUntwistByNupletSplitting() = 0;  // leaves out the places where rulings meet
};
