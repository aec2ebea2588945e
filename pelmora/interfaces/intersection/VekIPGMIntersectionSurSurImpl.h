#pragma once

#include "VekForwarding.h"
#include "VekIOzmGeoOperatorImpl.h"
#include "VekIOzmIntersectionSurSur.h"
#include "VekIPGMIntersectionSurSur.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

// What both interfaces of the operator forward to it.
template <class Base>
class VekIntersectionSurSurForwards : public Base {
 public:
  using Base::Base;
  using Base::Call;
  using Base::To;
  using typename Base::Op;

  int GetNumberOfPoints() override { return To(&Op::GetNumberOfPoints); }
  int GetNumberOfCurves() override { return To(&Op::GetNumberOfCurves); }
  int GetNumberOfSurfaces() override { return To(&Op::GetNumberOfSurfaces); }
  void BeginningPoint() override { To(&Op::BeginningPoint); }
  uchar NextPoint() override { return To(&Op::NextPoint); }
  void GetSurParam(VekSurParam& onFirst, VekSurParam& onSecond) override { To(&Op::GetSurParam, onFirst, onSecond); }
  VekPointOnSurface* GetPointOnSurface(VekSurface* surface) override { return To(&Op::GetPointOnSurface, surface); }
  VekCartesianPoint* GetCartesianPoint() override { return To(&Op::GetCartesianPoint); }
  void BeginningCurve() override { To(&Op::BeginningCurve); }
  uchar NextCurve() override { return To(&Op::NextCurve); }
  VekPCurve* GetPCurve(int side) override {
    return Call([&](Op& op) { return op.GetPCurve(side); });
  }
  VekPCurve* GetPCurve(VekSurface* surface) override {
    return Call([&](Op& op) { return op.GetPCurve(surface); });
  }
  VekCurve* GetCurve() override { return To(&Op::GetCurve); }
  VekEdgeCurve* GetEdgeCurve(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end) override {
    return Call([&](Op& op) { return op.GetEdgeCurve(start, end); });
  }
  VekEdgeCurve* GetEdgeCurve() override {
    return Call([&](Op& op) { return op.GetEdgeCurve(); });
  }
  VekIntersectionSign GetSignatureOn(VekSurface* surface) override { return To(&Op::GetSignatureOn, surface); }
  void BeginningSurface() override { To(&Op::BeginningSurface); }
  uchar NextSurface() override { return To(&Op::NextSurface); }
  VekListPtrVekEdgeCurve GetSurfaceBoundaries(short** sides, short* n1, short* n2, int*& first, int*& last) override {
    return Call([&](Op& op) { return op.GetSurfaceBoundaries(sides, n1, n2, first, last); });
  }
  VekListPtrVekEdgeCurve GetSurfaceBoundaries(short** sides, short* n1, short* n2) override {
    return Call([&](Op& op) { return op.GetSurfaceBoundaries(sides, n1, n2); });
  }
  void SetLimits(VekSurLimits* first, VekSurLimits* second) override { To(&Op::SetLimits, first, second); }
};

using VekIOzmIntersectionSurSurImpl =
    VekForwardingAll<VekIntersectionSurSurForwards, VekIOzmIntersectionSurSur, IID_VekIOzmIntersectionSurSur,
                     VekIntersectionSurSur, VekIOzmGeoOperatorImpl>;

class VekIPGMIntersectionSurSurImpl
    : public VekIntersectionSurSurForwards<
          VekForwarding<VekIPGMIntersectionSurSurImpl, VekIPGMIntersectionSurSur, IID_VekIPGMIntersectionSurSur,
                        VekIntersectionSurSur, VekIPGMGeoOperatorImpl>> {
 public:
  using VekIntersectionSurSurForwards::VekIntersectionSurSurForwards;

  int GetNumberOfCurveSolutions() override { return To(&Op::GetNumberOfCurveSolutions); }
  void GetDefinitionPoints(VekMathSetOfPointsNDTwoTangents& track) override { To(&Op::GetDefinitionPoints, track); }
  void GetSingularPoints(VekSetOfCrvParams*& params) override { To(&Op::GetSingularPoints, params); }
  void GetExitPoints(VekSetOfCrvParams*& params) override { To(&Op::GetExitPoints, params); }
  void GetExitPoint(int number, VekCrvParam& param) override { To(&Op::GetExitPoint, number, param); }
  VekMathSetOfLongs* GetExitNumero() override { return To(&Op::GetExitNumero); }
  VekMathSetOfPointsND* GetInitPoints() override { return To(&Op::GetInitPoints); }
  int GetTangentDiagnostic(int* gap) override { return To(&Op::GetTangentDiagnostic, gap); }
  VekIntersectionCrossing GetCrossingOn(VekSurface* surface) override { return To(&Op::GetCrossingOn, surface); }
  void GetStartingPointsIndex(int& start, int& end) override { To(&Op::GetStartingPointsIndex, start, end); }
  VekListPtrVekPCurve GetSurfaceBoundaries(VekSurface* surface, short** sides, short* n) override {
    return Call([&](Op& op) { return op.GetSurfaceBoundaries(surface, sides, n); });
  }
  void SetSurface(VekSurface* second) override { To(&Op::SetSurface, second); }
  void SearchInBox(VekMathBox box) override { To(&Op::SearchInBox, box); }
  void HoldDomain(VekSurLimits* first, VekSurLimits* second) override { To(&Op::HoldDomain, first, second); }
  void ReachBoundaryOf(int side) override {
    Call([&](Op& op) { op.ReachBoundaryOf(side); });
  }
  void ReachBoundaryOf(VekSurface* surface) override {
    Call([&](Op& op) { op.ReachBoundaryOf(surface); });
  }
  void SetExtrapol(uchar on) override { To(&Op::SetExtrapol, on); }
  void SetStartingPoints(const VekSetOfSurParams& onFirst, const VekSetOfSurParams& onSecond,
                         const VekIntersectionSign* signs, const double* tangents, uchar searchLoops) override {
    To(&Op::SetStartingPoints, onFirst, onSecond, signs, tangents, searchLoops);
  }
  void SetCanonicalPCurveOnPlane() override { To(&Op::SetCanonicalPCurveOnPlane); }
  void SetUnstableWarning() override { To(&Op::SetUnstableWarning); }
  void SetNonCutting(uchar on) override { To(&Op::SetNonCutting, on); }
  void SetOnlyBetweenInits(uchar on) override { To(&Op::SetOnlyBetweenInits, on); }
  void SetConvergeInit(uchar on) override { To(&Op::SetConvergeInit, on); }
  void SetTangentSol(uchar on) override { To(&Op::SetTangentSol, on); }
  void SetAttribute(VekSurface* surface, VekOzmAttribute* attribute) override {
    To(&Op::SetAttribute, surface, attribute);
  }
  VekOzmAttribute* GetAttribute(VekSurface* surface) override { return To(&Op::GetAttribute, surface); }
  void SetOptimizedAttribute() override { To(&Op::SetOptimizedAttribute); }
};
