#include "VekGeodesicDifferentialSystem.h"

#include <cmath>

#include "VekTolerance.h"

int VekGeodesicDifferentialSystem::Eval(const double* Y, double, double* dY) {
  VekGeodesicChart::Jet jet;
  if (!chart_.Eval(Y, patch_, jet)) return 1;
  const auto& [Sx, Sy, Sxx, Sxy, Syy, E, F, G, determinant] = jet;
  const double p = Y[2], q = Y[3];
  const double dx = (G * p - F * q) / determinant, dy = (E * q - F * p) / determinant;
  // The acceleration in space points along the normal, so p and q change only with the derivatives of the surface.
  const VekMathVector tangent = Sx * dx + Sy * dy, bendX = Sxx * dx + Sxy * dy, bendY = Sxy * dx + Syy * dy;
  dY[0] = dx, dY[1] = dy, dY[2] = tangent * bendX, dY[3] = tangent * bendY;
  const VekMathVector bend = bendX * dx + bendY * dy;
  VekGeodesicChart::Resolve(jet, -bend, second_);
  if (_Dimension == kWithNeighbours) {
    const VekMathVector normal = Sx ^ Sy;  // its square is the determinant
    const double gauss =
        ((Sxx * normal) * (Syy * normal) - (Sxy * normal) * (Sxy * normal)) / (determinant * determinant);
    dY[4] = Y[5], dY[5] = -gauss * Y[4];
  }
  return 0;
}

int VekGeodesicDifferentialSystem::ComputeNextPoint(double, const double* Y, const double*) {
  constexpr int kGoOn = 0, kEnd = 32;
  return chart_.GetSide(Y) == side_ ? kGoOn : kEnd;
}

void VekGeodesicDifferentialSystem::GetTolerances(double& first, double& second) const {
  constexpr double kPart = 1e-11;  // of the way from the start
  first = precision_;
  second = kPart;
}

// Towards a pole a path turns faster and faster. A step that looks across it would miss that.
void VekGeodesicDifferentialSystem::BoundStep(const double* Y, double& maxStep) const {
  for (int k = 0; k < 2; ++k) {
    const double left = std::fabs(poles_[k][Y[2 + k] > 0] - Y[k]);
    maxStep = std::fmin(maxStep, std::fmax(0.5 * left, _TolObject->Resolution()));
  }
}

bool VekGeodesicDifferentialSystem::Start(const VekGeodesicChart& chart, const double xy[2],
                                          const VekMathVector& direction, double Y[4]) {
  VekGeodesicChart::Jet jet;
  Y[0] = xy[0], Y[1] = xy[1];
  return chart.Eval(xy, jet) && Turn(jet, direction, Y);
}

bool VekGeodesicDifferentialSystem::Turn(const VekGeodesicChart::Jet& jet, const VekMathVector& direction, double* Y) {
  VekMathVector normal = jet.Sx ^ jet.Sy;
  normal.Normalize();
  const VekMathVector tangent = direction - normal * (direction * normal);
  const double size = tangent.Norm();
  if (!(size > VekGeodesicChart::kAlongNormal * direction.Norm())) return false;
  Y[2] = jet.Sx * tangent / size, Y[3] = jet.Sy * tangent / size;
  return true;
}

VekMathVector VekGeodesicDifferentialSystem::GetTangent(const VekGeodesicChart::Jet& jet, const double* Y) {
  return jet.Sx * ((jet.G * Y[2] - jet.F * Y[3]) / jet.determinant) +
         jet.Sy * ((jet.E * Y[3] - jet.F * Y[2]) / jet.determinant);
}

// How the border turns to the left within the surface on one of its sides.
static double GetTurnOfBorder(const VekGeodesicChart::Jet& jet, bool acrossX) {
  const VekMathVector &first = acrossX ? jet.Sy : jet.Sx, &second = acrossX ? jet.Syy : jet.Sxx;
  return second * ((jet.Sx ^ jet.Sy) ^ first) / (std::sqrt(jet.determinant) * std::pow(first.SquareNorm(), 1.5));
}

void VekGeodesicDifferentialSystem::Cross(const VekGeodesicChart::Jet& from, const VekGeodesicChart::Jet& to,
                                          bool acrossX, double* Y) const {
  VekMathVector tangent = GetTangent(from, Y), edge = acrossX ? to.Sy : to.Sx;
  edge.Normalize();
  if (_Dimension == kWithNeighbours) {
    // The neighbour crosses the border elsewhere. At a bent crease that has turned there, by another angle on each
    // side.
    constexpr double kGrazing = 1e-6;
    const double sine = edge * ((from.Sx ^ from.Sy) ^ tangent) / std::sqrt(from.determinant);
    if (std::fabs(sine) > kGrazing)
      Y[5] += (GetTurnOfBorder(to, acrossX) - GetTurnOfBorder(from, acrossX)) * Y[4] / sine;
  }
  const double along = tangent * edge;
  // Away from the border, to the side of the derivative that leads across it.
  const double way[2] = {from.G * Y[2] - from.F * Y[3], from.E * Y[3] - from.F * Y[2]};
  VekMathVector across = acrossX ? to.Sx : to.Sy;
  across = across - edge * (across * edge);
  across.Normalize();
  const double away = (tangent - edge * along).Norm();  // exact, also for a path beside the border
  tangent = edge * along + across * (way[acrossX ? 0 : 1] < 0 ? -away : away);
  Y[2] = tangent * to.Sx, Y[3] = tangent * to.Sy;
}
