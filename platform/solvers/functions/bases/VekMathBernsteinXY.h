#pragma once

#include "PelmoraExport.h"

class VekMathInterval2D;

// The same as VekMathBernstein for two variables: coefficient (i, j) lies at i * (degreeY + 1) + j, i along x.
struct PELMORA_EXPORT VekMathBernsteinXY {
  static constexpr int kMaxDegree = 9;  // in each direction
  static constexpr int kSize = (kMaxDegree + 1) * (kMaxDegree + 1);

  int degreeX = 0, degreeY = 0;
  double num[kSize] = {0.0};
  int denDegreeX = -1, denDegreeY = -1;  // -1: no denominator
  double den[kSize];
  double error = 0.0;

  VekMathBernsteinXY() = default;
  VekMathBernsteinXY(const VekMathBernsteinXY& other) { *this = other; }
  VekMathBernsteinXY& operator=(const VekMathBernsteinXY& other);

  bool IsPolynomial() const { return denDegreeX < 0; }
  void SetConstant(double value);
  // The polynomial sum of c[i * (ny + 1) + j] (x - x0)^i (y - y0)^j over the box.
  bool SetPolynomial(int nx, int ny, const double* c, double x0, double y0, const VekMathInterval2D& box);

  void Scale(double factor);
  void AddConstant(double constant);
  bool Add(const VekMathBernsteinXY& other, double factor = 1.0);
  bool Multiply(const VekMathBernsteinXY& other);
  bool Square();
  bool Divide(const VekMathBernsteinXY& other);

  double Eval(double s, double t) const;
  bool Hull(double& low, double& high) const;
};
