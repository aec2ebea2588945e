#pragma once

#include <vector>

#include "VekMathImplicitSystem.h"
#include "VekMathVector.h"

class VekSurSurPair;

// The curve along which two surfaces touch, in the unknowns (u1, v1, u2, v2).
//
// There the equations of the intersection lose a rank. Instead the places must lie over each other, and the normals
// must not turn apart: off the curve they do so about its direction, which is the one in which both surfaces bend
// alike. Where the surfaces change sides at their contact the normals turn back instead, and it is the bend across the
// curve that must be the same. A march ends where the surfaces come apart by more than the resolution.
class VekFunctionContactSurSur : public VekMathImplicitSystem {
 public:
  explicit VekFunctionContactSurSur(const VekSurSurPair& pair, bool isCrossing = false);

  using VekMathImplicitSystem::Eval;
  void Eval(const double* x, double* f) override;
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override;
  using VekMathImplicitSystem::EvalConstraint;
  void EvalConstraint(const double* x, double& g) override;
  using VekMathImplicitSystem::IsNull;
  bool IsNull(const double* x, const double* f, double& norm, const VekMathNxNFullMatrix* J) override;
  bool EqualPoints(const double* x, const double* y) override;
  // Refuses a step that passes over a dimple, where the surfaces come apart.
  bool ValidateNextPoint(const double* x1, const double* x2, const double* T1, const double* T2) override;
  int IsSingularPoint(const double* x) override;  // only at a pole, where a surface has no normal

 private:
  const VekSurSurPair& pair_;
  const bool isCrossing_;
  // Turns angles into lengths. On a large surface the normals turn so slowly that an angle that counts as none is many
  // resolutions beside the curve.
  const double radius_;

  struct Sense {
    VekMathVector place, along;
    double way[2];  // the same in the parameters of the first surface: there a step turns little, also round a tube
    int side;       // on which the first surface bends away from the second one; 0: they bend alike
  };
  // Returns a place with that one of the two senses of the curve that holds all along it, however a march jumps back
  // and forth: it goes by the nearest place where the sense is known.
  const Sense& Orient(const Sense& found, bool isOnCurve);
  std::vector<Sense> senses_;
  size_t oldest_ = 0;
  Sense last_{};
  int firstSide_ = 0;  // a march that begins where the surfaces bend alike goes on when they no longer do
};
