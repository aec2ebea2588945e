#include "VekArcInterpol.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VekConnectEquation.h"
#include "VekMathConstants.h"
#include "VekTolerance.h"

const VekBlendLayout VekArcInterpol::kSurSur = {14, 4, {{0, 4}, {2, 7}, {}}, 10, 13};
const VekBlendLayout VekArcInterpol::kPtSur = {12, 2, {{-1, 2}, {0, 5}, {}}, 8, 11};
const VekBlendLayout VekArcInterpol::kCrvSur = {13, 3, {{0, 3}, {1, 6}, {}}, 9, 12};
const VekBlendLayout VekArcInterpol::kCrvCrv = {12, 5, {{0, 5}, {1, 8}, {}}, 2, 11};

VekArcInterpol::VekArcInterpol(VekSoftwareConfiguration* configuration, const VekBlendLayout& layout,
                               const VekBlendSides& sides, std::optional<double> radius, VekConnectEquation* equation,
                               const VekMathIntervalND& domain, double length, double angle,
                               const VekTolerance& tolerance)
    : VekConnectInterpol(configuration, layout, sides, equation, domain, length, angle, tolerance), radius_(radius) {}

VekBlendMotion VekArcInterpol::FindCentre(const VekBlendMotion* points, const VekBlendMotion* normals, const double* X,
                                          const double* dX, const double* d2X) const {
  if (layout_.centre < layout_.unknowns)
    return {VekMathVector(X + layout_.centre), VekMathVector(dX + layout_.centre), VekMathVector(d2X + layout_.centre)};
  VekBlendMotion centre;
  if (!radius_) {
    equation_->EvalCentre(X, dX, d2X, centre);
    return centre;
  }
  // The angle is computed once for each surface.
  const double share = sides_[0].GetSurface() && sides_[1].GetSurface() ? 0.5 : 1;
  for (int i = 0; i < 2; ++i) {
    if (!sides_[i].GetSurface()) continue;
    const double above = share * sides_[i].GetSide() * *radius_;
    centre.value += points[i].value * share + normals[i].value * above;
    centre.first += points[i].first * share + normals[i].first * above;
    centre.second += points[i].second * share + normals[i].second * above;
  }
  return centre;
}

void VekArcInterpol::ComputeSection(const VekBlendMotion* points, const VekBlendMotion* normals, double* X, double* dX,
                                    double* d2X) {
  const VekBlendMotion centre = FindCentre(points, normals, X, dX, d2X);
  centre.value.GetCoord(X + layout_.centre);
  centre.first.GetCoord(dX + layout_.centre);
  centre.second.GetCoord(d2X + layout_.centre);
  const auto reach = [&](int i) {
    return VekBlendMotion{points[i].value - centre.value, points[i].first - centre.first,
                          points[i].second - centre.second};
  };
  for (int arc = 0; arc + 1 < contacts_; ++arc) {
    VekBlendMotion a = reach(arc), b = reach(arc + 1);
    // Where a section shrinks to a point, its arms have the direction in which they grow.
    if (const double least = tolerance_->Epsg(); !radius_ && a.value.Norm() < least && b.value.Norm() < least)
      a = {a.first, a.second * 0.5, {}}, b = {b.first, b.second * 0.5, {}};
    const double c[3] = {a.value * b.value, a.first * b.value + a.value * b.first,
                         a.second * b.value + 2 * (a.first * b.first) + a.value * b.second};
    const double radius[3] = {radius_.value_or(a.value.Norm()), 0, 0};
    double angle[3];
    if (radius_ ? !VekSectionAngle(c, radius, angle) : !VekSectionAngle(a, b, angle)) {
      angle[0] = c[0] > 0 ? 0 : VekPI, angle[1] = angle[2] = 0;
      // Where the supports touch, a section opens or closes as fast as its contacts part.
      if (c[0] > 0) angle[1] = GetEndSense(X) * (a.first - b.first).Norm() / radius[0];
    }
    const int column = layout_.angle + arc;
    X[column] = angle[0], dX[column] = angle[1], d2X[column] = angle[2];
    // Rounding would direct the normals of a section without width. A march may end a little behind the place where its
    // contacts meet: they are exchanged there, and the normals turned round.
    const VekMathVector width = b.value - a.value, opening = (b.first - a.first) * GetEndSense(X);
    if (radius_ &&
        (width.Norm() <= tolerance_->Epsg() || (width.Norm() <= tolerance_->Resolution() && width * opening < 0)))
      for (int c = 0; c < 3; ++c) {
        double &first = X[layout_.contacts[arc].point + c], &second = X[layout_.contacts[arc + 1].point + c];
        first = second = std::midpoint(first, second);
      }
  }
}

// How well a ball of the given radius touches both supports.
void VekArcInterpol::MeasureBall(const double* X, const VekBlendContact* contacts, const VekMathVector* arms,
                                 double& squareLength) const {
  for (int i = 0; i < 2; ++i) {
    // Its centre stands above the contact.
    const double reach = arms[i].Norm() - *radius_;
    squareLength += sides_[i].GetSurface() ? (arms[i] + contacts[i].N * (sides_[i].GetSide() * *radius_)).SquareNorm()
                                           : reach * reach;
    if (!sides_[i].GetCurve()) continue;
    VekMathVector derivatives[4];
    sides_[i].EvalCurve(X[layout_.contacts[i].param], derivatives);
    // The distance from the foot of the centre to the contact. It grows as the curve bends more like the ball, and is
    // meaningless where both bend alike.
    constexpr double kLeastBend = 0.01;
    const double along = arms[i] * derivatives[1], square = derivatives[1].SquareNorm();
    const double bend = std::max(std::fabs(1 + arms[i] * derivatives[2] / square), kLeastBend);
    squareLength += along * along / (square * std::min(bend * bend, 1.0));
  }
}

// The square of how far an arc moves that leads from a to b, as seen from its centre, when the centre moves. That of a
// flat arc is far away, and its place may be noise.
static double MeasureMove(const VekMathVector& a, const VekMathVector& b, const VekMathVector& move) {
  constexpr double kFlat = 10;  // times as far away as the arc is wide
  const double width = (b - a).SquareNorm();
  if (a.SquareNorm() <= kFlat * kFlat * width) return move.SquareNorm();
  const VekMathVector now = (a + b) * 0.5, then = now + move;
  return (now / now.SquareNorm() - then / then.SquareNorm()).SquareNorm() * width * width / 64;  // how high it stands
}

void VekArcInterpol::MeasureSection(const double* X, const VekBlendContact* contacts, double& squareLength,
                                    VekMathVector* directions) const {
  const VekMathVector centre(X + layout_.centre);
  VekMathVector arms[3];
  for (int i = 0; i < contacts_; ++i) arms[i] = VekMathVector(X + layout_.contacts[i].point) - centre;
  if (radius_) {
    MeasureBall(X, contacts, arms, squareLength);
  } else {
    squareLength += MeasureMove(arms[0], arms[contacts_ - 1], centre - equation_->LocateCentre(X));
    VekConnectInterpol::MeasureSection(X, contacts, squareLength, directions);
  }
  for (int arc = 0; arc + 1 < contacts_; ++arc) {
    const VekMathVector &a = arms[arc], &b = arms[arc + 1];
    const double radius = radius_ ? *radius_ : 0.5 * (a.Norm() + b.Norm()), angle = X[layout_.angle + arc];
    const double cosine = std::cos(angle), opening = a * b / radius - cosine * radius;
    directions[arc] = (b - a * cosine) / radius, directions[arc + 1] = (a - b * cosine) / radius;
    squareLength += opening * opening;
    // The middle of the arc: near a half turn its error is much larger than those of its data.
    constexpr double kLeastCosine = 1e-3;
    const double half = std::cos(0.5 * angle);
    if (half < kLeastCosine) continue;
    const double stray = (a + b).Norm() / (2 * half) - radius;
    squareLength += stray * stray;
  }
}
