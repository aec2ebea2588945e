#pragma once

#include "VekMathDiagnostic.h"
#include "VekMathFunctionGeneral.h"

class VekMathAttrList;
class VekMathAttrScaleOption;
class VekMathInterval;
class VekMathInterval2D;
class VekMathSetOfPointsND;
class VekSoftwareConfiguration;
struct VekMathBernsteinXY;

// Bit 0x100000: surfaces compute all third derivatives in one combined call, which is faster; the results are the same.
PELMORA_EXPORT extern int _VekNewThirdDeriv;

// A function of two variables, such as a coordinate of a surface patch. A class must supply `Eval(x, y)`, `Duplicate`
// and `IsA`; the defaults do the rest with more evaluations. The rules of VekMathFunctionX hold here too.
class PELMORA_EXPORT VekMathFunctionXY : public VekMathFunctionGeneral {
 public:
  bool IsAKindOf(const char* name) const override;
  int GetNumberOfVariables() const override;

  virtual double Eval(const double& x, const double& y) const = 0;
  virtual void Eval(const double& x, const double& y, int options, double* f, double* fx, double* fy, double* fxx,
                    double* fxy, double* fyy) const;
  virtual double EvalFirstDerivX(const double& x, const double& y) const;
  virtual double EvalFirstDerivY(const double& x, const double& y) const;
  virtual double EvalSecondDerivX2(const double& x, const double& y) const;
  virtual double EvalSecondDerivXY(const double& x, const double& y) const;
  virtual double EvalSecondDerivY2(const double& x, const double& y) const;
  virtual double EvalThirdDerivX3(const double& x, const double& y) const;
  virtual double EvalThirdDerivX2Y(const double& x, const double& y) const;
  virtual double EvalThirdDerivXY2(const double& x, const double& y) const;
  virtual double EvalThirdDerivY3(const double& x, const double& y) const;
  virtual void EvalAllThirdDerivs(const double& x, const double& y, double& xxx, double& xxy, double& xyy,
                                  double& yyy) const;
  virtual void EvalUpToThirdDeriv(const double& x, const double& y, double* f, double* fx, double* fy, double* fxx,
                                  double* fxy, double* fyy, double* fxxx, double* fxxy, double* fxyy,
                                  double* fyyy) const;

  // The derivatives up to an order of the three coordinates of one surface, this function being the first: derivative k
  // of coordinate c at 3 * k + c, in the order of EvalUpToThirdDeriv. False where that is no faster than one by one,
  // and by default. See VekMathJet::Of.
  virtual bool EvalTogether(const VekMathFunctionXY* const xyz[3], double x, double y, int order, double* jet) const;

  // Give images over a box. They are enclosures only if the class offers bits 16, 32 and 64.
  virtual VekMathInterval Eval(const VekMathInterval& x, const VekMathInterval& y, const VekTolerance&) const;
  virtual VekMathInterval EvalFirstDerivX(const VekMathInterval& x, const VekMathInterval& y,
                                          const VekTolerance&) const;
  virtual VekMathInterval EvalFirstDerivY(const VekMathInterval& x, const VekMathInterval& y,
                                          const VekTolerance&) const;
  virtual VekMathInterval EvalSecondDerivX2(const VekMathInterval& x, const VekMathInterval& y,
                                            const VekTolerance&) const;
  virtual VekMathInterval EvalSecondDerivXY(const VekMathInterval& x, const VekMathInterval& y,
                                            const VekTolerance&) const;
  virtual VekMathInterval EvalSecondDerivY2(const VekMathInterval& x, const VekMathInterval& y,
                                            const VekTolerance&) const;

  // Values on a grid: (i, j) lies at i * ny + j, i along x. On even grids the last value of an axis lies exactly at its
  // high end, and a count of 1 takes the low end.
  virtual void EvalGrid(const VekMathInterval2D& box, const int counts[2], int options, double* f, double* fx,
                        double* fy, double* fxx, double* fxy, double* fyy) const;
  virtual void EvalGrid(int nx, const double* x, int ny, const double* y, int options, double* f, double* fx,
                        double* fy, double* fxx, double* fxy, double* fyy) const;

  // See MinimizeFunctionXY and MaximizeFunctionXY, which call these.
  virtual VekMathDiagnostic Minimize(const VekMathInterval2D&, VekMathSetOfPointsND& minima,
                                     const VekMathAttrList* = nullptr, VekSoftwareConfiguration* = nullptr) const;
  virtual VekMathDiagnostic Maximize(const VekMathInterval2D&, VekMathSetOfPointsND& maxima,
                                     const VekMathAttrList* = nullptr, VekSoftwareConfiguration* = nullptr) const;

  virtual VekMathFunctionXY* Duplicate() const = 0;  // shares what it borrows; the caller's
  virtual VekMathFunctionXY* DeepDuplicate() const;  // owns copies of everything
  virtual VekMathFunctionXY* DeepDuplicateWithTol(const VekTolerance*) const;
  virtual bool GetBernstein(const VekMathInterval2D&, VekMathBernsteinXY& out) const;
  virtual const VekTolerance& GetTolerance() const;
  virtual void GetScaleOption(VekMathAttrScaleOption& out) const;

  // Creates a VekMathPolynomXY about the middle of the box that approximates this function there. The caller deletes
  // it. Coefficients that add less than the tolerance are dropped.
  VekMathFunctionXY* ChebyshevApproximation(const VekMathInterval& x, const VekMathInterval& y, int degreeX,
                                            int degreeY, double tolerance) const;
  // t -> f(x(t), y(t)); borrows all three.
  static VekMathFunctionX* CreateCompositionX(const VekMathFunctionXY* f, const VekMathFunctionX* x,
                                              const VekMathFunctionX* y);
};
