#pragma once

#include "VekBlendSide.h"
#include "VekMathSystem3x3s.h"

class VekMathFunctionX;
struct VekSupportLine;

// Where a ball touches one surface at (u, v) and another, which may be of another size around the same centre, a second
// surface at the place w of a curve that is drawn on it. Borrows the functions u(w) and v(w) of the curve.
class VekConstantFilletInitSystem : public VekMathSystem3x3s {
 public:
  VekConstantFilletInitSystem(VekSoftwareConfiguration* configuration, const VekBlendSide& first,
                              const VekBlendSide& second, double radius1, double radius2,
                              const VekTolerance& tolerance);
  void SetCurve(const VekMathFunctionX* u, const VekMathFunctionX* v) { curve_[0] = u, curve_[1] = v; }
  void SetLine(const VekSupportLine& line);  // for a search of all places

  // The centre seen from the curve, and its derivative by w.
  VekMathVector EvalCentre(double w, VekMathVector* derivative) const;
  // How the contact on the curve and the centre above it move with w.
  void EvalMotion(double w, VekMathVector& contact, VekMathVector& centre) const;

  void EvalF(double u, double v, int option, double* F, double* Fu, double* Fv, double* Fuu = nullptr,
             double* Fuv = nullptr, double* Fvv = nullptr) const override;
  void EvalG(double w, int option, double* G, double* dG, double* d2G) const override;
  void EvalGrid(const int* counts, const double* low, const double* high, double* f, double* J) override;

 private:
  void EvalContact(int support, const double* uv, bool withNormalDerivs, VekBlendContact& contact) const;
  void GetEquations(const VekMathVector& vector, double* f) const;

  const VekBlendSide sides_[2];
  const double distances_[2];
  // Behind a pole on a border of a support normals point to the other side: searches, which look a little beyond
  // borders, see the pole there.
  double low_[2][2], high_[2][2];
  const VekMathFunctionX* curve_[2] = {nullptr, nullptr};
  bool isAskew_ = false;
};
