#pragma once

#include "VekEdgeFaces.h"
#include "VekFormulaEquation.h"

// (t1, t2, centre): a ball that touches two curves.
struct VekBallOnCurves {
  static constexpr int kUnknowns = 5;
  VekBlendSide curves[2];
  double radius;
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekTriple<Real> centre{{x[2], x[3], x[4]}};
    for (int i = 0; i < 2; ++i) VekTouches(centre, Real(radius), VekPlaceOnCurve(curves[i], x[i]), f + 2 * i);
  }
};

// The balls that touch two edges. A march ends where one rolls over an edge onto a face.
class VekConstantFilletCrvCrvEquation : public VekFormulaEquation<VekBallOnCurves> {
 public:
  VekConstantFilletCrvCrvEquation(VekSoftwareConfiguration* configuration, const VekBlendSide* sides,
                                  const VekConnectEdge* edges, double radius, const VekTolerance& tolerance);

  int IsSingularPoint(const double* x) override;  // where the section is closed or a half turn
  using VekConnectEquation::EvalConstraint;
  void EvalConstraint(const double* x, double& g) override;
  void KeepSides(const double* x) override;  // of the faces
  bool IsOnKeptSides(const double* x) const override;
  bool IsOnWantedSide(const double* x) const override;  // that which the edges ask for
  // The faces that the ball rolls onto: 16, 32 for those of the first edge, 64, 128 for the second's.
  int GetEndCode(const double* x) const override;

  // The same as IsOnWantedSide for a start whose contact on an edge was moved: there the ball also stands on the right
  // side of the edge's first face. The sides of the edges count with the first edge alone.
  bool CheckReportedInit(int moved, const double* x) const;

 private:
  VekEdgeFaces faces_[2];
};
