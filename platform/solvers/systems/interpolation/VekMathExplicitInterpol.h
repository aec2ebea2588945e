#pragma once

#include "VekMathInterpol.h"

class VekMathVectorialFunctionX;

// Interpolates a function of one parameter with `dimension` values, which it borrows.
class PELMORA_EXPORT VekMathExplicitInterpol : public VekMathInterpol {
 public:
  VekMathExplicitInterpol(VekSoftwareConfiguration*, int dimension, VekMathVectorialFunctionX*, double squareTol,
                          const VekTolerance&);
  // From samples of the function's parameter, in increasing or decreasing order, to the four sets, which are emptied
  // first. 0: done.
  virtual int Run(const VekMathSetOfPointsND& startParams, VekMathSetOfPointsND& params, VekMathSetOfPointsND& values,
                  VekMathSetOfPointsND& d1, VekMathSetOfPointsND& d2);
  // The resulting parameter: the arc length of the values (1), or the function's own parameter from 0 on (0, the
  // default).
  void SetParametrizedByDistance(int);
  void SetBestParametrization(bool);  // whether errors are measured at the nearest point of the quintic; on by default

  int AddPointAtParam(int& interval, double offset, VekMathSetOfPointsND& p, VekMathSetOfPointsND& x,
                      VekMathSetOfPointsND& d1, VekMathSetOfPointsND& d2, int reconverge = 1) override;

 protected:
  using VekMathInterpol::Quality;
  // Squared error at a ratio of the arc from t0 to t1 of the function, `length` the quintic's interval.
  virtual double QualityExplicit(double ratio, double t0, double t1, double length);
  // Finds the parameter of the quintic nearest to the point P, starting at s. When it returns 0, s does not change.
  virtual int NewtonOnQuintic(const double* P, double& s) const;
  double Quality(double ratio, double start, double end, double length, unsigned char& inDomain) override;
  double BestInterpol(double start, double end, const double* X0, const double* dX0, const double* d2X0,
                      const double* X1, const double* dX1, const double* d2X1, double& length, int n, int scanAll,
                      int& diagnostic) override;
  int ComputeDataAt(double start, const Node& a, const Node& b, Node& node) override;

  VekMathVectorialFunctionX* function_;
  int byDistance_ = 0;
  bool bestParametrization_ = true;

 private:
  bool DataAt(double t, Node& node);
  double sense_ = 1;            // -1 when the samples run backwards
  std::vector<double> starts_;  // the function's parameter at the nodes of the last run
};
