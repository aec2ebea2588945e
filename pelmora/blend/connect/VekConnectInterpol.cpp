#include "VekConnectInterpol.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <numeric>

#include "VekBisect.h"
#include "VekConnectEquation.h"
#include "VekMathInterruption.h"
#include "VekMathIntervalND.h"
#include "VekMathQuinticX.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekTolerance.h"

namespace {
constexpr int kMostContacts = 3;

void Write(const VekBlendMotion& motion, int column, double* X, double* dX, double* d2X) {
  motion.value.GetCoord(X + column);
  motion.first.GetCoord(dX + column);
  motion.second.GetCoord(d2X + column);
}
}  // namespace

VekConnectInterpol::VekConnectInterpol(VekSoftwareConfiguration* configuration, const VekBlendLayout& layout,
                                       const VekBlendSides& sides, VekConnectEquation* equation,
                                       const VekMathIntervalND& domain, double length, double angle,
                                       const VekTolerance& tolerance)
    : VekMathCleverInterpol(configuration, layout.size, equation, domain, length * length, length * length, tolerance),
      layout_(layout),
      contacts_(layout.GetNumberOfContacts()),
      sides_(sides),
      equation_(equation),
      lengthPerAngle_(length / angle) {
  double lengths[kVekUnknowns];
  sides.FindLengths(layout.unknowns, lengths);
  SetLengths(lengths);
  SetQualityNeedsDerivatives(layout.contacts[0].point, layout.contacts[contacts_ - 1].point + 3);
}

// Between two points of the march, supports may have any number of ripples that it doesn't feel: as long as all arcs
// are good, there may be more of them.
int VekConnectInterpol::Run(const VekMathSetOfPointsNDWithVectors& track, VekMathSetOfPointsND& params,
                            VekMathSetOfPointsND& values, VekMathSetOfPointsND& firstDerivs,
                            VekMathSetOfPointsND& secondDerivs) {
  constexpr int kMore = 4, kMostArcs = 1000000;  // then the memory fills
  while (true) {
    const int answer = VekMathCleverInterpol::Run(track, params, values, firstDerivs, secondDerivs);
    if (answer != kTooManyArcs || GetMaxError() > squareTol_ || mostArcs_ >= kMostArcs) return answer;
    mostArcs_ *= kMore;
  }
}

void VekConnectInterpol::ComputeDataAtPoint(double* X, double* dX, double* d2X) {
  if (equation_->EvalSecondDerivative(X, dX, d2X)) {
    // Across the tangent in length, so that the arc length stays the parameter.
    const double along = Dot(d2X, dX) / Dot(dX, dX);
    for (int k = 0; k < layout_.unknowns && std::fabs(along) > 16 * DBL_EPSILON * std::sqrt(Dot(d2X, d2X)); ++k)
      d2X[k] -= along * dX[k];
    SetSecondDerivToNullIfTooBig(d2X);
  } else
    VekMathCleverInterpol::ComputeDataAtPoint(X, dX, d2X);
  CompleteSection(X, dX, d2X);
}

void VekConnectInterpol::CompleteSection(double* X, double* dX, double* d2X) {
  VekMathInterruption::Check();
  VekBlendMotion points[kMostContacts], normals[kMostContacts];
  for (int i = 0; i < contacts_; ++i) {
    const int uv = sides_.GetParam(i);
    sides_[i].EvalAlong(X + uv, dX + uv, d2X + uv, points[i], normals[i]);
    Write(points[i], layout_.contacts[i].point, X, dX, d2X);
  }
  ComputeSection(points, normals, X, dX, d2X);
}

// Adds the middle of each stretch that needs a check of its own.
void VekConnectInterpol::UpdateSamplingForQualityCheck(int, const double* X0, const double* dX0, const double* d2X0,
                                                       const double* X1, const double* dX1, const double* d2X1,
                                                       double length, VekMathSetOfPointsND& samples) {
  for (const VekConnectEquation::Stretch& stretch : equation_->GetWatched()) {
    if (!stretch.IsBetween(X0, X1)) continue;
    const int k = stretch.unknown;
    const VekMathQuinticX along(X0[k], dX0[k], d2X0[k], X1[k], dX1[k], d2X1[k], length);
    const double wanted = std::midpoint(stretch.low, stretch.high), sense = X1[k] > X0[k] ? 1 : -1;
    const auto isBefore = [&](double part) { return sense * (along.Eval(part * length) - wanted) < 0; };
    const double part = VekBisect(0, 1, isBefore).inside;
    samples.AddPoint(&part);
  }
}

void VekConnectInterpol::MeasureSection(const double* X, const VekBlendContact*, double& squareLength,
                                        VekMathVector*) const {
  double f[kVekUnknowns];
  equation_->Eval(X, f);
  for (int k = 0; k + 1 < layout_.unknowns; ++k) squareLength += f[k] * f[k];
}

int VekConnectInterpol::GetEndSense(const double* X) const {
  if (!track_) return 0;
  const auto isAt = [&](int point) { return std::equal(X, X + layout_.unknowns, (*track_)[point]); };
  return isAt(0) ? 1 : isAt(track_->GetNumberOfPoints() - 1) ? -1 : 0;
}

// The squared sine between a support's normal and that of the blend, which is spanned by the section's direction at the
// contact and the border. Where these two are parallel, or a contact stands still, each is checked alone. The section's
// direction is as long as the sine of its angle: at half a turn it is only rounding.
static double MeasureNormal(const VekMathVector& normal, const VekMathVector& across, const VekMathVector& along,
                            double least) {
  const VekMathVector own = across ^ along;
  const double square = own.SquareNorm(), product = across.SquareNorm() * along.SquareNorm();
  if (across.SquareNorm() > least && square > least * product) return (own ^ normal).SquareNorm() / square;
  double sum = 0;
  for (const VekMathVector& direction : {across, along})
    if (const double length = direction.SquareNorm(); length > least)
      sum += (direction * normal) * (direction * normal) / length;
  return sum;
}

double VekConnectInterpol::MeasureLengths(const double* X) const {
  VekBlendContact contacts[kMostContacts];
  VekMathVector directions[kMostContacts];
  return MeasureLengths(X, contacts, directions);
}

double VekConnectInterpol::MeasureLengths(const double* X, VekBlendContact* contacts, VekMathVector* directions) const {
  double squareLength = 0;
  for (int i = 0; i < contacts_; ++i) {
    if (sides_[i].GetNumberOfParams() == 0) continue;
    const double* const uv = X + sides_.GetParam(i);
    if (sides_[i].GetSurface())
      sides_[i].Eval(uv, false, contacts[i]);
    else
      contacts[i].P = sides_[i].EvalPoint(uv), contacts[i].N = sides_[i].EvalNormal(uv);
    squareLength += (contacts[i].P - VekMathVector(X + layout_.contacts[i].point)).SquareNorm();
  }
  MeasureSection(X, contacts, squareLength, directions);
  return squareLength;
}

double VekConnectInterpol::Quality(const double* X) {
  VekBlendContact contacts[kMostContacts];
  VekMathVector across[kMostContacts], along[kMostContacts];
  const double squareLength = MeasureLengths(X, contacts, across);
  // A curve on a surface can't leave its tangent planes, and goes on over slight kinks between them.
  if (!layout_.HasSurface()) return squareLength;
  double squareAngle = 0, fastest = 0;
  // A border that hardly moves has no reliable direction: the blend is as round there as about a point.
  constexpr double kSlow = 1e-3;  // of the fastest border's speed
  for (int i = 0; i < contacts_; ++i) {
    along[i] = VekMathVector(X + layout_.size + layout_.contacts[i].point - layout_.contacts[0].point);
    fastest = std::max(fastest, along[i].SquareNorm());
  }
  for (int i = 0; i < contacts_; ++i) {
    if (along[i].SquareNorm() < kSlow * kSlow * fastest) along[i] = VekMathVector();
    if (!sides_[i].HasNormal()) {
      // An edge without a ball has nothing to be tangent to.
      if (!sides_[i].GetCurve() || layout_.centre < 0 || layout_.contacts[i].isPassed) continue;
      // The section's own normal, which the edge must be orthogonal to.
      const VekMathVector arm = contacts[i].P - VekMathVector(X + layout_.centre);
      contacts[i].N = arm / arm.Norm();
    }
    squareAngle += MeasureNormal(contacts[i].N, across[i], along[i], tolerance_->SquareAngleEpsilon());
  }
  return squareLength + lengthPerAngle_ * lengthPerAngle_ * squareAngle;
}

// The quality of the sections covers what lies between the rows, so no search for the true curve is needed.
double VekConnectInterpol::GetSquareSpaceError(const double* X) { return Quality(X); }

double VekConnectInterpol::GetSquare3DDistance(const double* x1, const double* x2, double*&, double*&, unsigned char,
                                               unsigned char) {
  double most = 0;
  for (int i = 0; i < contacts_; ++i)
    most = std::max(most, (sides_.EvalPoint(i, x1) - sides_.EvalPoint(i, x2)).SquareNorm());
  return most;
}

double VekConnectInterpol::GetSquareTransverseLength(const double* X) {
  return (sides_.EvalPoint(0, X) - sides_.EvalPoint(1, X)).SquareNorm();
}
