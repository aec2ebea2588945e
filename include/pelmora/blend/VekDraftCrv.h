#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekCrvLimits;
class VekCrvParam;
class VekMathSetOfPointsND;
class VekPCurve;

// Where along a profile a draft can be built, and how long its rulings may be before they meet.
//
// Lengths are signed and count from the profile, against the pulling direction: the first is not positive, the second
// not negative. Nothing is built. Areas count from 1, along the profile.
class PELMORA_EXPORT VekDraftCrv : public VekGeoOperator {
 public:
  using VekGeoOperator::VekGeoOperator;
  // Samplings for SetDraftProfileSampling come in groups of 2 to this power.
  static constexpr int DraftCrv_DyadicSamplingFactor = 3;

  // The lengths that all areas can have. Returns 1: those asked for; 2: there is no draft; 3, 4: a cone ends in its
  // apex on the first or second side; 5, 6, 11: the first, the second or both are shorter.
  virtual int GetMaxLength(double& length1, double& length2) = 0;
  virtual int GetNumberOfValidAreas() = 0;
  // An area's own lengths, no longer than those asked for, and whether the neighbours begin where it ends. Pointers may
  // be null; an area that does not exist changes nothing.
  virtual void GetValidArea(int index, VekCrvParam& start, VekCrvParam& end, unsigned char* joinsPrevious,
                            unsigned char* joinsNext, double* length1, double* length2) = 0;
  virtual void SetLimits(const VekCrvLimits& limits) = 0;
  virtual void SetLengths(double length1, double length2) = 0;
  virtual void GetLengths(double& length1, double& length2) = 0;
  virtual int GetCanonicity() = 0;  // 0 general, 1 a plane, 2 a cone, 3 a cylinder
  // On, as at first: areas are wherever there are rulings. Off: only where rulings have the lengths that the whole
  // draft can have. Returns the new state.
  virtual int SetOnlyDraftableTest(int on) = 0;
  // The part of the profile that must be covered: what lies outside it does not shorten the whole draft.
  virtual void SetNecessaryLimits(const VekCrvLimits& limits) = 0;
  virtual void UpdateHeightsWithAngle() = 0;  // the lengths were given as heights along the pulling direction

  virtual void SetDraftReflectLineType() {}
  // 0: areas go on where the tangent planes turn through the pulling direction, as they can where the angle varies.
  virtual void SetCriticalPointOption(int, const VekPCurve*) {}
  // Areas are where rulings have the lengths asked for. GetDraftCrvTwistedZones returns the gaps between them as pairs
  // of parameters, in a set of the operator; null without this option.
  virtual void SetSplitAroundTwistZone() {}
  virtual void SetDraftProfileSampling(VekMathSetOfPointsND*) {}
  virtual void GetDraftCrvTwistedZones(VekMathSetOfPointsND*&) {}
  virtual void SetTwistDetectMode(int) {}  // negative: short areas at the ends of the profile are kept
};
