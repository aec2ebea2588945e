/*
 * Gives two interfaces of one operator class the same forwarding code. VekLocalAnalysis2DForwards
 * takes its base as a parameter: VekForwarding supplies the interface, the record and To, and the
 * template lays the common overrides over it. VekForwardingAll makes the IOzm wrapper from it with
 * nothing added, while the IPGM wrapper is a class because it has one operation more.
 */
#pragma once

#include "VekForwarding.h"
#include "VekIOzmLocalAnalysis2D.h"
#include "VekIOzmVirtualImpl.h"
#include "VekIPGMLocalAnalysis2D.h"
#include "VekIPGMVirtualImpl.h"
#include "pelmora/analysis/VekLocalAnalysis2D.h"

// What both interfaces of the operator forward to it.
template <class Base>
class VekLocalAnalysis2DForwards : public Base {
 public:
  using Base::Base;
  using Base::To;
  using typename Base::Op;

  // To and Op come from a base that depends on the template parameter, so these bodies find them
  // through the using declarations above.
  void GetFirstFundamentalForm(double& E, double& F, double& G) override { To(&Op::GetFirstFundamentalForm, E, F, G); }
  void GetSecondFundamentalForm(double& L, double& M, double& N) override {
    To(&Op::GetSecondFundamentalForm, L, M, N);
  }
  double GetGaussianCurvature() override { return To(&Op::GetGaussianCurvature); }
  double GetMeanCurvature() override { return To(&Op::GetMeanCurvature); }
  void GetMinMaxCurvature(double& kmin, double& kmax) override { To(&Op::GetMinMaxCurvature, kmin, kmax); }
  // Minimum and maximum have the same type in each pair, so exchanging two of them would compile
  // and mix up the results.
  void GetMinMaxCurvaturesAndDirections(double& kmin, double& kmax, VekMathVector2D& min2D, VekMathVector2D& max2D,
                                        VekMathVector& min3D, VekMathVector& max3D) override {
    To(&Op::GetMinMaxCurvaturesAndDirections, kmin, kmax, min2D, max2D, min3D, max3D);
  }
  double GetCurvatureAlongDirection(const double& du, const double& dv) override {
    return To(&Op::GetCurvatureAlongDirection, du, dv);
  }
  int ProjectVector(const VekMathVector& vector, double& a, double& b) override {
    return To(&Op::ProjectVector, vector, a, b);
  }
  int IsARegularParam() override { return To(&Op::IsARegularParam); }
  void SetParam(const VekSurParam& param) override { To(&Op::SetParam, param); }
};

using VekIOzmLocalAnalysis2DImpl = VekForwardingAll<VekLocalAnalysis2DForwards, VekIOzmLocalAnalysis2D,
                                                    IID_VekIOzmLocalAnalysis2D, VekLocalAnalysis2D, VekIOzmVirtualImpl>;

// Names itself as Self, through which Record reaches the two Make functions.
class VekIPGMLocalAnalysis2DImpl
    : public VekLocalAnalysis2DForwards<
          VekForwarding<VekIPGMLocalAnalysis2DImpl, VekIPGMLocalAnalysis2D, IID_VekIPGMLocalAnalysis2D,
                        VekLocalAnalysis2D, VekIPGMVirtualImpl>> {
 public:
  using VekLocalAnalysis2DForwards::VekLocalAnalysis2DForwards;

  // In the shared template, override would not compile for an interface that lacks this operation.
  void ReservedSlot9() override { To(&Op::ReservedSlot9); }
};
