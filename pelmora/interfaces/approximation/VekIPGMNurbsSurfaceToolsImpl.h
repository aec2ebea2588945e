/*
 * Gives the NURBS surface tools operator two interfaces with one set of forwarding methods. The
 * template with the common methods is laid over either wrapper chain: VekForwardingAll receives it
 * as an argument for the VekIOzm interface, and the VekIPGM wrapper derives from an instance of
 * it. Calls run through To to the operator member of the same name, and the returned information
 * or surface comes back unchanged. Methods ending in U or V serve one direction, and those without
 * a suffix mostly carry arguments for both.
 */
#pragma once

#include "VekForwarding.h"
#include "VekIOzmGeoOperatorImpl.h"
#include "VekIOzmNurbsSurfaceTools.h"
#include "VekIPGMNurbsSurfaceTools.h"
#include "pelmora/approximation/VekNurbsSurfaceTools.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

// What both interfaces of the operator forward to it.
template <class Base>
class VekNurbsSurfaceToolsForwards : public Base {
 public:
  using Base::Base;
  using Base::To;
  using typename Base::Op;

  // The results are written through u and v, so the references have to reach the operator intact.
  // A copy made on the way would leave the caller's variables unchanged.
  VekNurbsToolsInfo GetDegree(int& u, int& v) override { return To(&Op::GetDegree, u, v); }
  VekNurbsToolsInfo GetNumberOfKnots(int& u, int& v) override { return To(&Op::GetNumberOfKnots, u, v); }
  VekNurbsToolsInfo GetNumberOfControlPoints(int& u, int& v) override {
    return To(&Op::GetNumberOfControlPoints, u, v);
  }
  VekNurbsToolsInfo GetKnotU(int rank, double& value) override { return To(&Op::GetKnotU, rank, value); }
  VekNurbsToolsInfo GetKnotV(int rank, double& value) override { return To(&Op::GetKnotV, rank, value); }
  // Reverses the roles of GetKnotU: here the value goes in and the rank comes out through the
  // reference.
  VekNurbsToolsInfo LocateKnotU(double value, int& rank) override { return To(&Op::LocateKnotU, value, rank); }
  VekNurbsToolsInfo LocateKnotV(double value, int& rank) override { return To(&Op::LocateKnotV, value, rank); }
  // The first argument is a parameter value and not a rank, unlike in KnotRemovalU. An int is
  // accepted without a warning being certain: KnotInsertionU(2, 1) passes on the value 2.0.
  VekNurbsToolsInfo KnotInsertionU(double value, int multiplicity) override {
    return To(&Op::KnotInsertionU, value, multiplicity);
  }
  VekNurbsToolsInfo KnotInsertionV(double value, int multiplicity) override {
    return To(&Op::KnotInsertionV, value, multiplicity);
  }
  // Both arrays share the one count, which is handed on unchecked together with the raw pointers.
  VekNurbsToolsInfo MultipleKnotInsertionU(int count, const double* values, const int* multiplicities) override {
    return To(&Op::MultipleKnotInsertionU, count, values, multiplicities);
  }
  VekNurbsToolsInfo MultipleKnotInsertionV(int count, const double* values, const int* multiplicities) override {
    return To(&Op::MultipleKnotInsertionV, count, values, multiplicities);
  }
  VekNurbsToolsInfo KnotRemovalU(int rank) override { return To(&Op::KnotRemovalU, rank); }
  VekNurbsToolsInfo KnotRemovalV(int rank) override { return To(&Op::KnotRemovalV, rank); }
  VekNurbsToolsInfo KnotReplaceU(int rank, double value, int left, int right) override {
    return To(&Op::KnotReplaceU, rank, value, left, right);
  }
  VekNurbsToolsInfo KnotReplaceV(int rank, double value, int left, int right) override {
    return To(&Op::KnotReplaceV, rank, value, left, right);
  }
  // Takes a surface and a left and right pair for both directions, while the U and V variants
  // below take a curve and one pair. The four integers go in the order leftU, rightU, leftV,
  // rightV.
  VekNurbsToolsInfo ImposeParametrization(const VekSurface* other, int leftU, int rightU, int leftV,
                                          int rightV) override {
    return To(&Op::ImposeParametrization, other, leftU, rightU, leftV, rightV);
  }
  VekNurbsToolsInfo ImposeParametrizationU(const VekCurve* other, int left, int right) override {
    return To(&Op::ImposeParametrizationU, other, left, right);
  }
  VekNurbsToolsInfo ImposeParametrizationV(const VekCurve* other, int left, int right) override {
    return To(&Op::ImposeParametrizationV, other, left, right);
  }
  VekNurbsToolsInfo ChangeKnotVectorU(const VekKnotVector* knots, int left, int right) override {
    return To(&Op::ChangeKnotVectorU, knots, left, right);
  }
  VekNurbsToolsInfo ChangeKnotVectorV(const VekKnotVector* knots, int left, int right) override {
    return To(&Op::ChangeKnotVectorV, knots, left, right);
  }
  VekNurbsToolsInfo ImposeMultiplicityU(int rank, int multiplicity) override {
    return To(&Op::ImposeMultiplicityU, rank, multiplicity);
  }
  VekNurbsToolsInfo ImposeMultiplicityV(int rank, int multiplicity) override {
    return To(&Op::ImposeMultiplicityV, rank, multiplicity);
  }
  // The bounds are grouped by direction, low before high: for 0 to 1 in U and 2 to 5 in V the call
  // is ActiveSplit(0, 1, 2, 5). No order between low and high is checked here.
  VekNurbsToolsInfo ActiveSplit(double lowU, double highU, double lowV, double highV) override {
    return To(&Op::ActiveSplit, lowU, highU, lowV, highV);
  }
  VekNurbsToolsInfo ActiveSplitU(double low, double high) override { return To(&Op::ActiveSplitU, low, high); }
  VekNurbsToolsInfo ActiveSplitV(double low, double high) override { return To(&Op::ActiveSplitV, low, high); }
  VekNurbsToolsInfo InvertU() override { return To(&Op::InvertU); }
  VekNurbsToolsInfo InvertV() override { return To(&Op::InvertV); }
  VekNurbsToolsInfo ExchangeUV() override { return To(&Op::ExchangeUV); }
  // Six integers of one type, so the compiler can't catch a wrong order. The degrees come first
  // and the sides follow by direction: ImposeDegree(5, 3, 1, 2, 0, 4) arrives as u 5, v 3, leftU
  // 1, rightU 2, leftV 0 and rightV 4.
  VekNurbsToolsInfo ImposeDegree(int u, int v, int leftU, int rightU, int leftV, int rightV) override {
    return To(&Op::ImposeDegree, u, v, leftU, rightU, leftV, rightV);
  }
  VekNurbsToolsInfo ImposeDegreeU(int degree, int left, int right) override {
    return To(&Op::ImposeDegreeU, degree, left, right);
  }
  VekNurbsToolsInfo ImposeDegreeV(int degree, int left, int right) override {
    return To(&Op::ImposeDegreeV, degree, left, right);
  }
  VekSurface* GetResultSurface() override { return To(&Op::GetResultSurface); }
  VekNurbsToolsInfo GetStatus() override { return To(&Op::GetStatus); }
  // Has three outputs, the distance first and then the u and v parameters, besides the returned
  // information.
  VekNurbsToolsInfo ComputeDeformation(double& distance, double& u, double& v) override {
    return To(&Op::ComputeDeformation, distance, u, v);
  }
  VekNurbsToolsInfo CheckKnots() override { return To(&Op::CheckKnots); }
};

using VekIOzmNurbsSurfaceToolsImpl =
    VekForwardingAll<VekNurbsSurfaceToolsForwards, VekIOzmNurbsSurfaceTools, IID_VekIOzmNurbsSurfaceTools,
                     VekNurbsSurfaceTools, VekIOzmGeoOperatorImpl>;

// Holds just what the VekIPGM interface has beyond the shared methods. An override moved from here
// into the template would also need a matching virtual method in the VekIOzm interface, or that
// wrapper would no longer compile.
class VekIPGMNurbsSurfaceToolsImpl
    : public VekNurbsSurfaceToolsForwards<
          VekForwarding<VekIPGMNurbsSurfaceToolsImpl, VekIPGMNurbsSurfaceTools, IID_VekIPGMNurbsSurfaceTools,
                        VekNurbsSurfaceTools, VekIPGMGeoOperatorImpl>> {
 public:
  using VekNurbsSurfaceToolsForwards::VekNurbsSurfaceToolsForwards;

  VekNurbsToolsInfo SetTolerance(double tolerance) override { return To(&Op::SetTolerance, tolerance); }
  // Takes one degree with no direction, unlike the U and V pairs of ImposeDegree.
  VekNurbsToolsInfo SetMaxDegree(int degree) override { return To(&Op::SetMaxDegree, degree); }
  VekSurface* CreateSurface() override { return To(&Op::CreateSurface); }
};
