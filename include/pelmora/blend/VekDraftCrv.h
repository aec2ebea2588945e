#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekCrvLimits;
class VekCrvParam;
class VekMathSetOfPointsND;
class VekPCurve;

// Finds the areas of a profile that can have a draft surface, and how long its rulings can be before they meet.
//
// Lengths are measured from the profile, against the pulling direction: the first one is zero or negative, the second
// one zero or positive. No surface is created. Areas count from 1 along the profile. Created by VekCreateDraftCrv or
// VekCreateVarDraftCrv (pelmora/factories/BlendFactories.h).
class PELMORA_EXPORT VekDraftCrv : public VekGeoOperator {
 public:
  using VekGeoOperator::VekGeoOperator;
  // The number of samples for SetDraftProfileSampling is a multiple of 2 to this power.
  static constexpr int DraftCrv_DyadicSamplingFactor = 3;

  // Gives the lengths that all areas allow. Returns 1 when they are the requested ones; 2 without a draft; 3 or 4 for
  // an apex on the first or second side; 5, 6 or 11 when the first, the second or both are shorter.
  virtual int GetMaxLength(double& length1, double& length2) = 0;
  virtual int GetNumberOfValidAreas() = 0;
  // Gives the ends of an area, the lengths that are possible there, up to the requested ones, and whether the previous
  // and the next area adjoin it. Pointers may be null. Changes nothing when there is no such area.
  virtual void GetValidArea(int index, VekCrvParam& start, VekCrvParam& end, unsigned char* joinsPrevious,
                            unsigned char* joinsNext, double* length1, double* length2) = 0;
  virtual void SetLimits(const VekCrvLimits& limits) = 0;
  virtual void SetLengths(double length1, double length2) = 0;
  virtual void GetLengths(double& length1, double& length2) = 0;
  virtual int GetCanonicity() = 0;  // 0 general, 1 a plane, 2 a cone, 3 a cylinder
  // When on, the default, areas are all places with rulings. When off, only those where the rulings have the lengths
  // that GetMaxLength returns. Returns the new state.
  virtual int SetOnlyDraftableTest(int on) = 0;
  // Sets the part of the profile that the draft must cover. Places outside it do not reduce the lengths of the draft.
  virtual void SetNecessaryLimits(const VekCrvLimits& limits) = 0;
  virtual void UpdateHeightsWithAngle() = 0;  // the lengths were given as heights along the pulling direction

  virtual void SetDraftReflectLineType() {}
  // With 0, areas go on where a tangent plane contains the pulling direction (for varying angles).
  virtual void SetCriticalPointOption(int, const VekPCurve*) {}
  // Restricts areas to places where the rulings have the requested lengths. GetDraftCrvTwistedZones then gives the gaps
  // between them as pairs of parameters, in a set that belongs to the operator; null without this option.
  virtual void SetSplitAroundTwistZone() {}
  virtual void SetDraftProfileSampling(VekMathSetOfPointsND*) {}
  virtual void GetDraftCrvTwistedZones(VekMathSetOfPointsND*&) {}
  virtual void SetTwistDetectMode(int) {}  // with a negative mode, short areas at the ends of the profile are kept
};
