/*
 * Gives access to the local shape of a surface at one parameter pair: fundamental forms,
 * curvatures, principal directions and regularity. SetParam moves the analysis to another pair,
 * and results with several parts come back through references.
 */
#pragma once

#include "VekIOzmVirtual.h"

class VekMathVector;
class VekMathVector2D;
class VekSurParam;

// The public interface of VekLocalAnalysis2D, whose header describes each operation.
class PELMORA_EXPORT VekIOzmLocalAnalysis2D : public VekIOzmVirtual {
 public:
  virtual void GetFirstFundamentalForm(double& E, double& F, double& G) = 0;
  virtual void GetSecondFundamentalForm(double& L, double& M, double& N) = 0;
  // By the usual definitions this is the product of the two principal curvatures and the mean
  // curvature half their sum: 2 and 4 give 8 and 3.
  virtual double GetGaussianCurvature() = 0;
  virtual double GetMeanCurvature() = 0;
  virtual void GetMinMaxCurvature(double& kmin, double& kmax) = 0;
  virtual void GetMinMaxCurvaturesAndDirections(double& kmin, double& kmax, VekMathVector2D& min2D,
                                                VekMathVector2D& max2D, VekMathVector& min3D, VekMathVector& max3D) = 0;
  virtual double GetCurvatureAlongDirection(const double& du, const double& dv) = 0;
  virtual int ProjectVector(const VekMathVector& vector, double& a, double& b) = 0;
  virtual int IsARegularParam() = 0;
  virtual void SetParam(const VekSurParam& param) = 0;
};

inline constexpr GUID IID_VekIOzmLocalAnalysis2D = VekMakeInterfaceId("VekIOzmLocalAnalysis2D");
