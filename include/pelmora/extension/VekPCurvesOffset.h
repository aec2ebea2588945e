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

// Makes a surface that starts on an edge and leaves it along the normals of the faces: half way between them for two
// faces, along the one normal for a single curve on a surface. Rules run across the edge from a start to an end length.
// Where all rules lie on a plane, a cylinder or an extruded curve, that is the result.
class PELMORA_EXPORT VekPCurvesOffset : public VekGeoOperator {
 public:
  // Without an edge curve one is made for the two curves; the second curve may be null.
  VekPCurvesOffset(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekEdgeCurve* edge,
                   VekPCurve* first, VekPCurve* second, const VekCrvLimits& onFirst, const VekCrvLimits& onSecond,
                   double startLength, double endLength);

  // `choice`: 1 or 2: along the normals at that curve; 3: half way between both; any other: as described above. An
  // imposed surface is never replaced by a simpler one.
  void SetChoiceOfSurface(int choice);
  int GetChoiceOfSurface() const { return chosen_; }  // the curve last chosen, 0 or 1; 0 once a run chose itself
  // Sets the point and the normal that the surface must have at an end of the first curve, and their derivatives along
  // the curve, both or none. `side`: 0 the low end, 1 the high end.
  void SetConstraintsAtExtremities(const VekMathPoint& point, const VekMathVector& normal, short side,
                                   const VekMathVector* dPoint, const VekMathVector* dNormal);
  // Angles from 0 to a right one. When the surface alone leaves an end along the wanted tangent planes, up to the
  // second angle, it need not keep the derivatives there; nor anything when its normal agrees, too, up to the first.
  void SetAlphaUserG0(double angle);
  void SetAlphaUserG1(double angle);
  void ForceThroughPoint(const VekMathPoint& point) { through_ = point; }
  void ForceSurface(VekSurface* plane, const VekSurLimits& limits);               // the result, without question
  void SetPreviousSurface(VekSurface* surface) { previous_.push_back(surface); }  // used when it holds the rules
  void AppendPointsToForceEvalOn(const VekRawColldouble& params);                 // exact there
  // 0: simpler surfaces only without constraints; 1: also with them; 2: never.
  void SetTryToMakeCanonicalIfPossible(short mode) { canonicalMode_ = mode; }

  VekSurface* GetSurface() const { return surface_; }  // of the factory; null when nothing could be made
  // Sets new lengths, and returns whether the surface does not fold between them.
  uchar IsLengthValid(double start, double end);
  // Finds where a place on one of the curves lies on the surface.
  void GetSurParamFromCrvParam(const VekCrvParam& param, const VekPCurve* curve, VekSurParam& on) const;
  void GetUVBox(const VekPCurve* curve, const VekCrvLimits& limits, VekSurLimits& box) const;
  VekPLine* CreateRuleLine(const VekCrvParam& param, const VekPCurve* curve);
  // The same, with the parameters of its ends.
  VekPLine* CreateRuleLine(const VekCrvParam& param, const VekPCurve* curve, VekCrvParam& start, VekCrvParam& end);
  // The side on which the surface's normal lies for a walk along the curve on its face: 1, -1, or 0.
  int GetOrientation(const VekPCurve* curve) const;

  // What SetConstraintsAtExtremities wants, taken from a curve on a surface.
  static void EvalConstraintsData(const VekPCurve* curve, const VekCrvParam& param, VekMathPoint& point,
                                  VekMathVector& normal, VekMathVector* dPoint, VekMathVector* dNormal);
  // Shares of two edges in what they have in common: the shorter one gets the larger.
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
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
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
