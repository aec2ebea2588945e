/*
 * Forwards the local analysis of a surface to the wrapped VekLocalAnalysis2D through To, by the
 * address of the operator's method. The point goes in with SetParam and is not repeated in the
 * getters, so their answers rest on the operator's state. Results of more than one number come
 * back through references.
 */
#pragma once

#include "VekForwarding.h"
#include "VekIOzmLocalAnalysis2D.h"
#include "VekIOzmVirtualImpl.h"
#include "pelmora/analysis/VekLocalAnalysis2D.h"

class VekIOzmLocalAnalysis2DImpl
    : public VekForwarding<VekIOzmLocalAnalysis2DImpl, VekIOzmLocalAnalysis2D, IID_VekIOzmLocalAnalysis2D,
                           VekLocalAnalysis2D, VekIOzmVirtualImpl> {
 public:
  using VekForwarding::VekForwarding;

  void GetFirstFundamentalForm(double& E, double& F, double& G) override { To(&Op::GetFirstFundamentalForm, E, F, G); }
  void GetSecondFundamentalForm(double& L, double& M, double& N) override {
    To(&Op::GetSecondFundamentalForm, L, M, N);
  }
  double GetGaussianCurvature() override { return To(&Op::GetGaussianCurvature); }
  double GetMeanCurvature() override { return To(&Op::GetMeanCurvature); }
  void GetMinMaxCurvature(double& kmin, double& kmax) override { To(&Op::GetMinMaxCurvature, kmin, kmax); }
  void GetMinMaxCurvaturesAndDirections(double& kmin, double& kmax, VekMathVector2D& min2D, VekMathVector2D& max2D,
                                        VekMathVector& min3D, VekMathVector& max3D) override {
    To(&Op::GetMinMaxCurvaturesAndDirections, kmin, kmax, min2D, max2D, min3D, max3D);
  }
  /* To strips const and reference before it compares types, so an operator that takes plain double
     matches these const double& arguments, while one that takes float does not compile. */
  double GetCurvatureAlongDirection(const double& du, const double& dv) override {
    return To(&Op::GetCurvatureAlongDirection, du, dv);
  }
  int ProjectVector(const VekMathVector& vector, double& a, double& b) override {
    return To(&Op::ProjectVector, vector, a, b);
  }
  int IsARegularParam() override { return To(&Op::IsARegularParam); }
  void SetParam(const VekSurParam& param) override { To(&Op::SetParam, param); }
};
