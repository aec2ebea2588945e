#pragma once

#include <memory>

#include "VekCrvLimits.h"
#include "VekIntersectionPCrvPCrvSign.h"
#include "VekPointPositionOnCurve.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekCurve;
class VekEdgeCurve;
class VekMathSetOfPointsND;
class VekMathVector2D;
class VekPCurve;
class VekPointOnCurve;
class VekPointOnEdgeCurve;

// Where two p-curves of one surface meet, searched in the parameter plane.
//
// Points come in increasing parameter on the first operand, then on the second. A place at the closing point of a
// closed operand is given at both of its ends. A confusion is a stretch along which the curves run together; its start
// and end are in the order of the first operand, and places in it do not count as points. The curves are compared as
// they lie in the plane: on a closed surface nothing is carried over a seam.
//
// All tolerances are lengths in space, the factory's resolution by default. The operator may be run again; each run
// replaces the results and leaves the cursors before the first one. Reading without a current solution raises
// InvalidGetUse, a curve that is no operand InvalidArgument, curves on different surfaces IncompatibleArgument.
class PELMORA_EXPORT VekIntersectionPCrvPCrv : public VekGeoOperator {
 public:
  // Over the current limits of the curves.
  VekIntersectionPCrvPCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPCurve* curve1,
                          const VekPCurve* curve2);
  // Limits are taken as given, also beyond the current ones; with `useLimits` 0 the current ones count.
  VekIntersectionPCrvPCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPCurve* curve1,
                          const VekCrvLimits& limits1, const VekPCurve* curve2, const VekCrvLimits& limits2,
                          unsigned char useLimits = 1);
  // For p-curves of two edge curves: solutions are returned on these, too. An edge curve's own curves agree only within
  // a gap, so an end point that is given may lie beside the end of its p-curve: the straight piece between the two
  // takes part in the search, and a solution on it is one at that end. Null points have no such piece.
  VekIntersectionPCrvPCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edge1,
                          const VekPCurve* curve1, const VekCrvLimits& limits1, const VekEdgeCurve* edge2,
                          const VekPCurve* curve2, const VekCrvLimits& limits2, const VekPointOnEdgeCurve* start1,
                          const VekPointOnEdgeCurve* end1, const VekPointOnEdgeCurve* start2,
                          const VekPointOnEdgeCurve* end2);
  ~VekIntersectionPCrvPCrv() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // --- Options, in force from the next run ---
  void SetExtremityTol(double length);  // a solution this close to an end of an operand is that end
  void SetConfusionTol(double length);  // largest distance along a confusion
  void SetTolerance(double length) { SetConfusionTol(length); }
  void SetTangentialTolerance(double length);                   // a closest approach up to this distance is a point
  void SetNoTangentialExtremitySolution(unsigned char on = 1);  // drop ends that are met tangentially
  void SetStabilizeConfusions(unsigned char on);                // a confusion that is in truth one point becomes one
  void SetPCurve(const VekPCurve* first, const VekCrvLimits& limits);
  void SetPCurve(const VekPCurve* first, const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end);
  void SetPCurves(const VekPCurve* curve1, const VekCrvLimits& limits1, const VekPCurve* curve2,
                  const VekCrvLimits& limits2, unsigned char useLimits = 1);

  // --- Points. `side` -1 or 0 finds the operand by its pointer, 1 and 2 name it.
  int GetNumberOfPoints() const;
  void BeginningPoint();
  unsigned char NextPoint();
  void GetCurveParam(const VekPCurve* curve, VekCrvParam& param, int side = -1) const;
  VekPointOnCurve* GetPointOnCurve(const VekPCurve* curve) const;            // a new one of the factory
  VekPointOnEdgeCurve* GetPointOnEdgeCurve(const VekEdgeCurve* edge) const;  // a new one of the factory
  VekPointPositionOnCurve GetPointPositionOnCurve(const VekPCurve* curve) const;
  VekPointPositionOnCurve GetPointPositionOnCurve(const VekEdgeCurve* edge) const;
  VekIntersectionPCrvPCrvSign GetPointSignature(const VekPCurve* curve) const;
  VekIntersectionPCrvPCrvSign GetPointSignature(const VekEdgeCurve* edge) const;
  VekIntersectionPCrvPCrvCrossing GetPointCrossing(const VekPCurve* curve) const;
  VekIntersectionPCrvPCrvCrossing GetPointCrossing(const VekEdgeCurve* edge) const;
  // The same seen along the edge curve, which may run against its p-curve.
  VekIntersectionPCrvPCrvSign GetPointSignatureOnEdgeCurve(const VekEdgeCurve* edge) const;
  VekIntersectionPCrvPCrvCrossing GetPointCrossingOnEdgeCurve(const VekEdgeCurve* edge) const;
  int GetPointSolutionType() const { return 0; }

  // --- Mixed points: one place in space, where a side of the surface collapses, but a stretch of the plane ---
  int GetNumberOfMixedPoints() const;
  void BeginningMixedPoint();
  unsigned char NextMixedPoint();
  void GetStartMixedSolution(const VekPCurve* curve, VekCrvParam& param) const;
  void GetEndMixedSolution(const VekPCurve* curve, VekCrvParam& param) const;
  void GetMixedLimits(const VekPCurve* curve, VekCrvLimits& limits) const;

  // --- Confusions ---
  int GetNumberOfConfusions() const;
  void BeginningConfusion();
  unsigned char NextConfusion();
  void GetStartConfusionParam(const VekPCurve* curve, VekCrvParam& param, int side = -1) const;
  void GetEndConfusionParam(const VekPCurve* curve, VekCrvParam& param, int side = -1) const;
  void GetCurrentConfusionExtremityParam(const VekPCurve* curve, int extremity, VekCrvParam& param) const;  // 0, 1
  void GetConfusionLimits(const VekPCurve* curve, VekCrvLimits& limits) const;
  // The edge curve on both operands along the confusion, made when first asked for. It belongs to the factory.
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
  // Pairs (parameter on the first, on the second operand) along the current confusion, in a new set that the caller
  // deletes; null without a confusion.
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
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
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
