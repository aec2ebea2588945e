#pragma once

#include "VekRollingEquation.h"

// (t1, t2, centre): a ball that touches two curves.
struct VekBallOnCurves {
  static constexpr int kUnknowns = 5;
  VekBlendSide sides[2];
  double radius;
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    for (int i = 0; i < 2; ++i) VekTouches(LocateCentre(x), Real(radius), VekPlaceOnCurve(sides[i], x[i]), f + 2 * i);
  }
  template <class Real>
  VekTriple<Real> LocateCentre(const Real* x) const {
    return {{x[2], x[3], x[4]}};
  }
};

class VekConstantFilletCrvCrvEquation : public VekRollingEquation<VekBallOnCurves> {
 public:
  using VekRollingEquation::VekRollingEquation;
  // The same as IsOnWantedSide for a start whose contact on an edge was moved: there the ball also stands on the right
  // side of the edge's first face. The sides of the edges count with the first edge alone.
  bool CheckReportedInit(int moved, const double* x) const {
    if (moved == 0 && !IsOnWantedSide(x)) return false;
    const VekMathVector arm = VekMathVector(x + 2) - formula_.sides[moved].EvalPoint(x + moved);
    const VekEdgeFaces& faces = faces_[static_cast<size_t>(moved)];
    return arm * faces.EvalNormal(0, x[moved]) * faces.GetEdge().faces[0].orientation >= 0;
  }
};
