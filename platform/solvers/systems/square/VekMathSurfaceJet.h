#pragma once

class VekMathFunctionX;
class VekMathFunctionXY;

// A vector in space that depends on up to two parameters, with its derivatives.
struct VekMathVectorJet {
  double x[3], du[3], dv[3];
  void MakeUnit();  // null stays null
};

inline double VekMathDot3(const double* a, const double* b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }
void VekMathCross3(const double* a, const double* b, double* out);

// A surface's point with its tangents and normal, all three of unit length, and the derivatives of all of these.
struct VekMathSurfaceJet {
  double P[3], Su[3], Sv[3];
  VekMathVectorJet tangentU, tangentV, normal;
  void Evaluate(const VekMathFunctionXY* const* xyz, double u, double v);
  VekMathVectorJet Along(double cu, double cv) const;  // cu Su + cv Sv, not unit

 private:
  double second_[3][3];  // Suu, Suv, Svv
};
