/*
 * Gives the NURBS curve tools operator two interfaces with one set of forwarding methods. The
 * methods common to both sit in a template that derives from its own base, so they can be laid
 * over either wrapper chain. The VekIOzm wrapper is an alias that hands this template to
 * VekForwardingAll, while the VekIPGM wrapper derives from it and adds methods that only its
 * interface has here. A call goes from the interface override through To to the operator member,
 * and its VekNurbsToolsInfo comes back unchanged.
 */
#pragma once

#include "VekForwarding.h"
#include "VekIOzmGeoOperatorImpl.h"
#include "VekIOzmNurbsCurveTools.h"
#include "VekIPGMNurbsCurveTools.h"
#include "pelmora/approximation/VekNurbsCurveTools.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

// What both interfaces of the operator forward to it.
template <class Base>
class VekNurbsCurveToolsForwards : public Base {
 public:
  using Base::Base;
  using Base::To;
  using typename Base::Op;

  // To and Op come from a base that depends on the template parameter, so the using declarations
  // above are what make these short names visible here.
  VekNurbsToolsInfo GetDegree(int& degree) override { return To(&Op::GetDegree, degree); }
  VekNurbsToolsInfo GetNumberOfKnots(int& count) override { return To(&Op::GetNumberOfKnots, count); }
  VekNurbsToolsInfo GetNumberOfControlPoints(int& count) override { return To(&Op::GetNumberOfControlPoints, count); }
  VekNurbsToolsInfo GetKnot(int rank, double& value) override { return To(&Op::GetKnot, rank, value); }
  VekNurbsToolsInfo LocateKnot(double value, int& rank) override { return To(&Op::LocateKnot, value, rank); }
  // Takes a parameter value, whereas KnotRemoval and KnotReplace take a rank first. An int
  // converts silently: KnotInsertion(3, 1) passes on the value 3.0 and not rank 3.
  VekNurbsToolsInfo KnotInsertion(double value, int multiplicity) override {
    return To(&Op::KnotInsertion, value, multiplicity);
  }
  // The one count is handed on for both arrays, and nothing here checks it against their lengths.
  VekNurbsToolsInfo MultipleKnotInsertion(int count, const double* values, const int* multiplicities) override {
    return To(&Op::MultipleKnotInsertion, count, values, multiplicities);
  }
  VekNurbsToolsInfo KnotRemoval(int rank) override { return To(&Op::KnotRemoval, rank); }
  VekNurbsToolsInfo KnotReplace(int rank, double value, int left, int right) override {
    return To(&Op::KnotReplace, rank, value, left, right);
  }
  VekNurbsToolsInfo ImposeParametrization(const VekCurve* other, int left, int right) override {
    return To(&Op::ImposeParametrization, other, left, right);
  }
  VekNurbsToolsInfo ChangeKnotVector(const VekKnotVector* knots, int left, int right) override {
    return To(&Op::ChangeKnotVector, knots, left, right);
  }
  VekNurbsToolsInfo ImposeMultiplicity(int rank, int multiplicity) override {
    return To(&Op::ImposeMultiplicity, rank, multiplicity);
  }
  VekNurbsToolsInfo ActiveSplit(double low, double high) override { return To(&Op::ActiveSplit, low, high); }
  VekNurbsToolsInfo Invert() override { return To(&Op::Invert); }
  VekNurbsToolsInfo ImposeDegree(int degree, int left, int right) override {
    return To(&Op::ImposeDegree, degree, left, right);
  }
  VekCurve* GetResultCurve() override { return To(&Op::GetResultCurve); }
  VekNurbsToolsInfo GetStatus() override { return To(&Op::GetStatus); }
  VekNurbsToolsInfo ComputeDeformation(double& distance, double& param) override {
    return To(&Op::ComputeDeformation, distance, param);
  }
  VekNurbsToolsInfo CheckKnots() override { return To(&Op::CheckKnots); }
};

using VekIOzmNurbsCurveToolsImpl =
    VekForwardingAll<VekNurbsCurveToolsForwards, VekIOzmNurbsCurveTools, IID_VekIOzmNurbsCurveTools, VekNurbsCurveTools,
                     VekIOzmGeoOperatorImpl>;

// Wraps VekForwarding in the shared methods, so a method added to the template must exist in both
// interfaces, or its override fails to compile. What only this interface declares belongs in this
// class.
class VekIPGMNurbsCurveToolsImpl
    : public VekNurbsCurveToolsForwards<
          VekForwarding<VekIPGMNurbsCurveToolsImpl, VekIPGMNurbsCurveTools, IID_VekIPGMNurbsCurveTools,
                        VekNurbsCurveTools, VekIPGMGeoOperatorImpl>> {
 public:
  using VekNurbsCurveToolsForwards::VekNurbsCurveToolsForwards;

  VekNurbsToolsInfo SetTolerance(double tolerance) override { return To(&Op::SetTolerance, tolerance); }
  VekNurbsToolsInfo SetMaxDegree(int degree) override { return To(&Op::SetMaxDegree, degree); }
  VekCurve* CreateCurve() override { return To(&Op::CreateCurve); }
};
