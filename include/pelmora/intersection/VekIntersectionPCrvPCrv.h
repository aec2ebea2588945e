#pragma once

#include <memory>

#include "VekCrvLimits.h"
#include "VekIntersectionPCrvPCrvSign.h"
#include "VekPointPositionOnCurve.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekEdgeCurve;
class VekMathSetOfPointsND;
class VekMathVector2D;
class VekPCurve;
class VekPointOnCurve;
class VekPointOnEdgeCurve;

// Intersects two p-curves of the same surface in the parameter plane.
//
// Points are sorted by the parameter on the first curve, then on the second. A place at the closing point of a closed
// curve is reported at both of its ends. A confusion is a stretch along which the curves coincide. Its start and end
// follow the first curve, and places inside it are not reported as points. The period of a closed surface is ignored:
// grooves of a drum that cross after a turn are found in space, by VekIntersectionCrvCrv. Pass them as const VekCurve*.
//
// All tolerances are lengths in space, by default the factory's resolution. The operator can be run again; each run
// replaces the results, and the cursors stand before the first one. Getters called without a current solution raise
// InvalidGetUse, those called with another curve than the two operands InvalidArgument. Curves on different surfaces
// raise IncompatibleArgument. Created by VekCreateIntersection or VekCreateIntersectionNoCheck
// (pelmora/factories/IntersectionFactories.h).
class PELMORA_EXPORT VekIntersectionPCrvPCrv : public VekGeoOperator {
 public:
  // Uses the current limits of the curves.
  VekIntersectionPCrvPCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPCurve* curve1,
                          const VekPCurve* curve2);
  // The limits may exceed the current ones. With `useLimits` 0, the current ones are used instead.
  VekIntersectionPCrvPCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPCurve* curve1,
                          const VekCrvLimits& limits1, const VekPCurve* curve2, const VekCrvLimits& limits2,
                          unsigned char useLimits = 1);
  // For p-curves of two edge curves: solutions are also returned as points of these. Because of the gaps of an edge
  // curve, a given end point may lie beside the end of its p-curve. The straight line between both is then searched,
  // too, and a solution on it is reported at that end. End points may be null.
  VekIntersectionPCrvPCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edge1,
                          const VekPCurve* curve1, const VekCrvLimits& limits1, const VekEdgeCurve* edge2,
                          const VekPCurve* curve2, const VekCrvLimits& limits2, const VekPointOnEdgeCurve* start1,
                          const VekPointOnEdgeCurve* end1, const VekPointOnEdgeCurve* start2,
                          const VekPointOnEdgeCurve* end2);
  ~VekIntersectionPCrvPCrv() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // --- Options. They take effect at the next run.
  void SetExtremityTol(double length);  // a solution this close to an end of a curve is moved to that end
  void SetConfusionTol(double length);  // the largest distance between the curves along a confusion
  void SetTolerance(double length) { SetConfusionTol(length); }
  void SetTangentialTolerance(double length);  // reports places where the curves only come this close to each other
  void SetNoTangentialExtremitySolution(unsigned char on = 1);  // leaves out ends at which the curves touch
  void SetStabilizeConfusions(unsigned char on);  // turns a confusion that is in truth a single point into that point
  void SetPCurve(const VekPCurve* first, const VekCrvLimits& limits);
  void SetPCurve(const VekPCurve* first, const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end);
  void SetPCurves(const VekPCurve* curve1, const VekCrvLimits& limits1, const VekPCurve* curve2,
                  const VekCrvLimits& limits2, unsigned char useLimits = 1);

  // --- Points. If both operands are the same curve, use `side` 1 or 2 to choose one.
  int GetNumberOfPoints() const;
  void BeginningPoint();
  unsigned char NextPoint();
  void GetCurveParam(const VekPCurve* curve, VekCrvParam& param, int side = -1) const;
  VekPointOnCurve* GetPointOnCurve(const VekPCurve* curve) const;            // creates a point in the factory
  VekPointOnEdgeCurve* GetPointOnEdgeCurve(const VekEdgeCurve* edge) const;  // creates a point in the factory
  VekPointPositionOnCurve GetPointPositionOnCurve(const VekPCurve* curve) const;
  VekPointPositionOnCurve GetPointPositionOnCurve(const VekEdgeCurve* edge) const;
  VekIntersectionPCrvPCrvSign GetPointSignature(const VekPCurve* curve) const;
  VekIntersectionPCrvPCrvSign GetPointSignature(const VekEdgeCurve* edge) const;
  VekIntersectionPCrvPCrvCrossing GetPointCrossing(const VekPCurve* curve) const;
  VekIntersectionPCrvPCrvCrossing GetPointCrossing(const VekEdgeCurve* edge) const;
  // The same in the direction of the edge curve, which may run against its p-curve.
  VekIntersectionPCrvPCrvSign GetPointSignatureOnEdgeCurve(const VekEdgeCurve* edge) const;
  VekIntersectionPCrvPCrvCrossing GetPointCrossingOnEdgeCurve(const VekEdgeCurve* edge) const;
  int GetPointSolutionType() const { return 0; }

  // --- Mixed points: a single point in space, at a collapsed side of the surface, but a stretch in the plane
  int GetNumberOfMixedPoints() const;
  void BeginningMixedPoint();
  unsigned char NextMixedPoint();
  void GetStartMixedSolution(const VekPCurve* curve, VekCrvParam& param) const;
  void GetEndMixedSolution(const VekPCurve* curve, VekCrvParam& param) const;
  void GetMixedLimits(const VekPCurve* curve, VekCrvLimits& limits) const;

  // --- Confusions
  int GetNumberOfConfusions() const;
  void BeginningConfusion();
  unsigned char NextConfusion();
  void GetStartConfusionParam(const VekPCurve* curve, VekCrvParam& param, int side = -1) const;
  void GetEndConfusionParam(const VekPCurve* curve, VekCrvParam& param, int side = -1) const;
  void GetCurrentConfusionExtremityParam(const VekPCurve* curve, int extremity, VekCrvParam& param) const;  // 0, 1
  void GetConfusionLimits(const VekPCurve* curve, VekCrvLimits& limits) const;
  // Returns the edge curve of both curves along the confusion, created by the first call. It belongs to the factory.
  VekEdgeCurve* GetEdgeCurve();
  VekPointOnEdgeCurve* GetConfusionStartPoint(const VekEdgeCurve* edge, const VekPCurve* curve, int side);
  VekPointOnEdgeCurve* GetConfusionEndPoint(const VekEdgeCurve* edge, const VekPCurve* curve, int side);
  VekPointOnCurve* GetConfusionStartPoint(const VekPCurve* curve);
  VekPointOnCurve* GetConfusionEndPoint(const VekPCurve* curve);
  VekPointPositionOnCurve GetConfusionStartPositionOnCurve(const VekPCurve* curve) const;
  VekPointPositionOnCurve GetConfusionStartPositionOnCurve(const VekEdgeCurve* edge) const;
  VekPointPositionOnCurve GetConfusionEndPositionOnCurve(const VekPCurve* curve) const;
  VekPointPositionOnCurve GetConfusionEndPositionOnCurve(const VekEdgeCurve* edge) const;
  int IsConfusionDegenerated(int) const { return 0; }
  // Gives pairs of parameters on both curves along the current confusion, in a new set, which the caller deletes. Null
  // without a confusion.
  void GetParamMapping(VekMathSetOfPointsND*& pairs) const;

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override;
  void Dump(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckInput(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0; 1 when an input is missing

 public:
  struct State;  // the implementation's own

 private:
  std::unique_ptr<State> state_;
};

// How the second curve passes the first, from tangents in the parameter plane.
PELMORA_EXPORT VekIntersectionPCrvPCrvSign VekIntersectionPCrvPCrvSignature(const VekMathVector2D& tangent1,
                                                                            const VekMathVector2D& tangent2);
PELMORA_EXPORT VekIntersectionPCrvPCrvSign VekIntersectionPCrvPCrvSignature(const VekPCurve* curve1,
                                                                            const VekCrvParam& param1,
                                                                            const VekPCurve* curve2,
                                                                            const VekCrvParam& param2);
PELMORA_EXPORT VekIntersectionPCrvPCrvSign VekIntersectionPCrvPCrvSignature(const VekPointOnCurve* point1,
                                                                            const VekPointOnCurve* point2);
PELMORA_EXPORT VekIntersectionPCrvPCrvSign VekIntersectionPCrvPCrvSignature(const VekPointOnEdgeCurve* point1,
                                                                            const VekPCurve* curve1,
                                                                            const VekPointOnEdgeCurve* point2,
                                                                            const VekPCurve* curve2);
