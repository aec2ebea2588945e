/*
 * Describes the ball by two contact parameters on each support and its radius, and demands that
 * all three supports lead to the same centre. That gives six equations for seven unknowns, so
 * solutions form curves. CompleteUnknowns estimates the radius from the contacts alone before a
 * solver refines it.
 */
#include "VekTriTangentBall.h"

#include "VekBlendArc.h"
#include "VekConnectSupport.h"
#include "VekCurve.h"
#include "VekFilletSurface.h"
#include "VekGeoFactoryProtected.h"
#include "VekTriTangentEquation.h"

namespace {

constexpr int kRadius = VekTriTangentComputer::kRadius;

// (u0, v0, u1, v1, u2, v2, r)
struct TouchingBall {
  static constexpr int kUnknowns = 7;
  VekBlendSides sides;
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekTriple<Real> centre = LocateCentre(x);
    // The second support supplies the reference centre. The outer ones fill f[0] to f[2] for i = 0
    // and f[3] to f[5] for i = 2.
    for (const int i : {0, 2})
      VekCoincide(VekCentreAbove(VekPlaceOnSurface(sides[i], x + 2 * i), x[kRadius]), centre, f + 3 * i / 2);
  }
  template <class Real>
  VekTriple<Real> LocateCentre(const Real* x) const {
    return VekCentreAbove(VekPlaceOnSurface(sides[1], x + 2), x[kRadius]);
  }
};

}  // namespace

std::unique_ptr<VekConnectEquation> VekTriTangentBall::CreateEquation(double) const {
  return std::make_unique<VekTriTangentEquation<TouchingBall>>(configuration_, tolerance_, TouchingBall{sides_});
}

double VekTriTangentBall::MeasureFromSection(const double* x, const VekMathVector& place) const {
  const VekMathVector middle = sides_.EvalPoint(1, x),
                      normal = (sides_.EvalPoint(0, x) - middle) ^ (sides_.EvalPoint(2, x) - middle);
  // Contacts in one line span no plane, and the distance is then 0.
  return normal.SquareNorm() > 0 ? (place - middle) * normal / normal.Norm() : 0;
}

// Where the normals on the second support and on the one that leans most against it come together.
void VekTriTangentBall::CompleteUnknowns(double* x) const {
  const auto normal = [&](int i) { return sides_[i].EvalNormalToBlend(x + 2 * i); };
  double least = 0;
  for (const int i : {0, 2}) {
    const VekMathVector way = normal(1) - normal(i);
    // Keeps the larger difference, and also skips a zero one before the division. If both are
    // zero, the radius stays unchanged.
    if (way.SquareNorm() <= least) continue;
    least = way.SquareNorm();
    // Equal centres mean r * way = Pi - P1, solved here by projection: with a difference of (5, 5)
    // and way (1, 1), r = 10 / 2 = 5.
    x[kRadius] = (sides_.EvalPoint(i, x) - sides_.EvalPoint(1, x)) * way / least;
  }
}

// Both faces share the centre, but each reads its own angle entry.
VekSurface* VekTriTangentBallPiece::CreateBlendSurface(int face, const VekBlendArc& rows, int& orientation) {
  constexpr double kOfSections = 0;
  const int first = layout_.faces[face].first, second = layout_.faces[face].second;
  return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateFilletSurface(
      rows.params, rows.points, rows.d1, rows.d2, layout_.contacts[first].point, layout_.contacts[second].point,
      layout_.centre, layout_.angle + face, static_cast<short>(rest_), kOfSections, GetSupportGeometry(first),
      GetSupportGeometry(second), supports_[first]->orientation, supports_[second]->orientation, GetGuide(first),
      GetGuide(second), orientation);
}
