#pragma once

#include "VekBlendSide.h"
#include "VekMathSystem.h"

class VekCurve;
class VekMathFunctionX;

// Where two balls touch the surface between them at one place: the first rolls between supports 1 and 2, the second
// between 2 and 3. Unknowns (u1, v1, u2, v2, u3, v3). Borrows the surfaces.
class VekConnectSphereReconvergeSystem : public VekMathSystem {
 public:
  // `distances`: of the centres from their contacts along the normals, signed: of the first ball from support 1 and 2,
  // then of the second from 2 and 3.
  VekConnectSphereReconvergeSystem(VekSoftwareConfiguration* configuration, const VekSurface* const supports[3],
                                   const double distances[4], const VekTolerance& tolerance);

  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;
  void Eval(const double* x, double* f) override { Eval(x, f, nullptr); }
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override { Eval(x, nullptr, J); }

 protected:
  VekConnectSphereReconvergeSystem(VekSoftwareConfiguration* configuration, const VekSurface* const supports[3],
                                   const double distances[4], const VekTolerance& tolerance, int unknowns);
  void EvalContacts(const double* x, bool withDerivatives, VekBlendContact contacts[3]) const;
  // The first six equations.
  static void EvalCentres(const VekBlendContact contacts[3], const double distances[4], double* f,
                          VekMathNxNFullMatrix* J);

  double distances_[4];

 private:
  const VekBlendSide supports_[3];
};

// The same with radii that vary along two spines: unknowns (u1, v1, u2, v2, u3, v3, w1, w2). Two more equations put the
// places of the spines into the planes of the sections.
class VekConnectSphereReconvergeSystem2 : public VekConnectSphereReconvergeSystem {
 public:
  // `sides`: +1 or -1, in the order of the distances above. Borrows spines and radii.
  VekConnectSphereReconvergeSystem2(VekSoftwareConfiguration* configuration, const VekSurface* const supports[3],
                                    const VekCurve* const spines[2], const VekMathFunctionX* const radii[2],
                                    const int sides[4], const VekTolerance& tolerance);

  using VekConnectSphereReconvergeSystem::Eval;
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;

 private:
  const VekCurve* const spines_[2];
  const VekMathFunctionX* const radii_[2];
};
