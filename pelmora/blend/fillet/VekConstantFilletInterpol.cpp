#include "VekConstantFilletInterpol.h"

#include <cmath>

#include "VekConnectEquation.h"
#include "VekMathConstants.h"

const VekBlendLayout VekConstantFilletInterpol::kLayout = {14, 4, {{0, 4}, {2, 7}, {}}, 10, 13};

VekConstantFilletInterpol::VekConstantFilletInterpol(VekSoftwareConfiguration* configuration, const VekBlendSide* sides,
                                                     double radius, VekConnectEquation* equation,
                                                     const VekMathIntervalND& domain, double length, double angle,
                                                     const VekTolerance& tolerance)
    : VekConnectInterpol(configuration, kLayout, sides, equation, domain, length, angle, tolerance), radius_(radius) {}

void VekConstantFilletInterpol::ComputeSection(const VekBlendMotion* points, const VekBlendMotion* normals, double* X,
                                               double* dX, double* d2X) {
  // Both supports give the centre; the mean is as good at a pole of one of them.
  VekBlendMotion centre, toContact[2];
  for (int i = 0; i < 2; ++i) {
    const double half = 0.5 * sides_[i].GetSide() * radius_;
    centre.value += points[i].value * 0.5 + normals[i].value * half;
    centre.first += points[i].first * 0.5 + normals[i].first * half;
    centre.second += points[i].second * 0.5 + normals[i].second * half;
  }
  centre.value.GetCoord(X + kLayout.centre);
  centre.first.GetCoord(dX + kLayout.centre);
  centre.second.GetCoord(d2X + kLayout.centre);
  for (int i = 0; i < 2; ++i)
    toContact[i] = {points[i].value - centre.value, points[i].first - centre.first, points[i].second - centre.second};
  const VekBlendMotion &a = toContact[0], &b = toContact[1];
  const double c[3] = {a.value * b.value, a.first * b.value + a.value * b.first,
                       a.second * b.value + 2 * (a.first * b.first) + a.value * b.second};
  const double radius[3] = {radius_, 0, 0};
  double angle[3];
  if (!VekSectionAngle(c, radius, angle)) {
    angle[0] = c[0] > 0 ? 0 : VekPI, angle[1] = angle[2] = 0;
    // Where the supports touch, a section opens or closes as fast as its contacts part.
    if (c[0] > 0) angle[1] = GetEndSense(X) * (a.first - b.first).Norm() / radius_;
  }
  X[kLayout.angle] = angle[0], dX[kLayout.angle] = angle[1], d2X[kLayout.angle] = angle[2];
}

void VekConstantFilletInterpol::MeasureSection(const double* X, const VekBlendContact* contacts, double& squareLength,
                                               VekMathVector* directions) const {
  const VekMathVector centre(X + kLayout.centre);
  const double cosine = std::cos(X[kLayout.angle]);
  VekMathVector arms[2];
  for (int i = 0; i < 2; ++i) {
    arms[i] = VekMathVector(X + kLayout.contacts[i].point) - centre;
    // The ball touches the support: its centre stands above the contact.
    squareLength += (arms[i] + contacts[i].N * (sides_[i].GetSide() * radius_)).SquareNorm();
  }
  for (int i = 0; i < 2; ++i) directions[i] = (arms[1 - i] - arms[i] * cosine) / radius_;
  const double opening = arms[0] * arms[1] / radius_ - cosine * radius_;
  squareLength += opening * opening;
}
