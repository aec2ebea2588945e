#pragma once

#include <optional>
#include <vector>

#include "VekCrvLimits.h"
#include "VekMathPoint.h"
#include "VekRawColl.h"
#include "VekSurLimits.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekEdgeCurve;
class VekPCurve;
class VekPLine;
class VekPointOnEdgeCurve;
class VekSurface;

// Creates a ruled surface that leaves an edge along the normals of its faces. Its rules are straight lines across the
// edge, from a start to an end length. They run along the normal for a single face, and half way between both normals
// for two. When all rules lie on a plane, a cylinder or an extruded curve, the result is that surface. Created by
// CreatePCurvesOffset (pelmora/factories/ExtensionFactories.h).
class PELMORA_EXPORT VekPCurvesOffset : public VekGeoOperator {
 public:
  // A null edge curve is created from the two curves. The second curve may be null.
  VekPCurvesOffset(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekEdgeCurve* edge,
                   VekPCurve* first, VekPCurve* second, const VekCrvLimits& onFirst, const VekCrvLimits& onSecond,
                   double startLength, double endLength);

  // Chooses the direction of the rules. `choice`: 1 or 2 along the normals at the first or second curve, 3 half way
  // between both, any other value as described above. A surface chosen here is never replaced by a simpler one.
  void SetChoiceOfSurface(int choice);
  int GetChoiceOfSurface() const { return chosen_; }  // the curve last chosen, 0 or 1; 0 if a run chose by itself
  // Sets the point and the normal that the surface must have at an end of the first curve, and their derivatives along
  // the curve: pass both or neither. `side`: 0 for the low end, 1 for the high end.
  void SetConstraintsAtExtremities(const VekMathPoint& point, const VekMathVector& normal, short side,
                                   const VekMathVector* dPoint, const VekMathVector* dNormal);
  // Relax these constraints, by angles from 0 to pi / 2. When the free surface already has the wanted tangent plane up
  // to the G1 angle, no derivatives are imposed; up to the G0 angle, nothing is.
  void SetAlphaUserG0(double angle);
  void SetAlphaUserG1(double angle);
  void ForceThroughPoint(const VekMathPoint& point) { through_ = point; }
  void ForceSurface(VekSurface* plane, const VekSurLimits& limits);  // takes this plane as the result without any test
  void SetPreviousSurface(VekSurface* surface) { previous_.push_back(surface); }  // is the result if it has all rules
  void AppendPointsToForceEvalOn(const VekRawColldouble& params);  // makes the result exact at these parameters
  // When the result may be a plane, a cylinder or an extruded curve: 0 without constraints, 1 always, 2 never.
  void SetTryToMakeCanonicalIfPossible(short mode) { canonicalMode_ = mode; }

  VekSurface* GetSurface() const { return surface_; }  // belongs to the factory; null when none could be created
  // Sets new lengths, and returns whether the surface is free of folds between them.
  uchar IsLengthValid(double start, double end);
  // Finds where a place on one of the curves lies on the surface.
  void GetSurParamFromCrvParam(const VekCrvParam& param, const VekPCurve* curve, VekSurParam& on) const;
  void GetUVBox(const VekPCurve* curve, const VekCrvLimits& limits, VekSurLimits& box) const;
  VekPLine* CreateRuleLine(const VekCrvParam& param, const VekPCurve* curve);
  // The same, with the parameters of its ends.
  VekPLine* CreateRuleLine(const VekCrvParam& param, const VekPCurve* curve, VekCrvParam& start, VekCrvParam& end);
  // Returns on which side of the curve, seen on its face, the normal of the surface lies: 1, -1, or 0.
  int GetOrientation(const VekPCurve* curve) const;

  // Computes the arguments of SetConstraintsAtExtremities from a curve on a surface.
  static void EvalConstraintsData(const VekPCurve* curve, const VekCrvParam& param, VekMathPoint& point,
                                  VekMathVector& normal, VekMathVector* dPoint, VekMathVector* dNormal);
  // Computes how much each of two edges determines a common constraint: the shorter one, more.
  static void ComputeConstraintWeights(VekEdgeCurve* const edges[2], VekPointOnEdgeCurve* const starts[2],
                                       VekPointOnEdgeCurve* const ends[2], double weights[2]);

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  static VekOzmOperator* Read(VekOzmStream& stream, short version);  // of a record, unrun

 protected:
  int RunOperator() override;  // 1

 private:
  struct Constraint {
    VekMathPoint point;
    VekMathVector normal, dPoint, dNormal;
    bool hasDerivatives;
  };
  struct Rule {
    VekMathPoint point;
    VekMathVector direction;
  };
  Rule GetRule(double t) const;                                          // at a parameter of the leading curve
  double Carry(const VekCrvParam& param, const VekPCurve* curve) const;  // onto it
  std::vector<double> SpreadRules(double low, double high, int count) const;
  VekSurface* CreateRuled();
  void Relax(int orders[2]) const;
  VekSurface* FindSimpler() const;
  bool Invert(double t, VekSurParam& on) const;
  void CutToLengths();

  VekConfigurationRef configuration_;
  VekEdgeCurve* edge_;
  VekPCurve* curves_[2];
  VekCrvLimits limits_[2];
  double start_, end_;
  int choice_ = 0, chosen_ = 0;
  short canonicalMode_ = 0;
  std::optional<Constraint> constraints_[2];
  std::optional<double> alphas_[2];
  std::optional<VekMathPoint> through_;
  VekSurface* forced_ = nullptr;
  std::vector<VekSurface*> previous_;
  std::vector<double> params_;

  int leading_ = 0;  // the curve whose parameter is u
  bool isBisector_ = false, isRuled_ = false;
  VekSurface* surface_ = nullptr;
};
