#include "VekFilletR1R2Interpol.h"

#include "VekBlendLayout.h"
#include "pelmora/blend/VekFilletR1R2Tool.h"

const VekBlendLayout VekFilletR1R2Interpol::kLayout = {16, 4, {{0, 4}, {2, 7}, {}}, 10};

VekFilletR1R2Interpol::VekFilletR1R2Interpol(VekSoftwareConfiguration* configuration, const VekBlendSides& sides,
                                             const VekFilletR1R2Tool& tool, VekConnectEquation* equation,
                                             const VekMathIntervalND& domain, double length, double angle,
                                             const VekTolerance& tolerance, VekGeoFactory* factory)
    : VekConnectInterpol(configuration, kLayout, sides, equation, domain, length, angle, tolerance),
      radii_{tool.GetRadius1(), tool.GetRadius2()},
      sections_(factory, radii_[0], radii_[1], std::nullopt) {}

void VekFilletR1R2Interpol::ComputeSection(const VekBlendMotion* points, const VekBlendMotion* normals, double* X,
                                           double* dX, double* d2X) {
  VekBlendMotion centre, arms[2], pole;
  for (int i = 0; i < 2; ++i) {
    const double above = sides_[i].GetSide() * radii_[i];
    arms[i] = {normals[i].value * -above, normals[i].first * -above, normals[i].second * -above};
    centre.value += (points[i].value - arms[i].value) * 0.5;
    centre.first += (points[i].first - arms[i].first) * 0.5;
    centre.second += (points[i].second - arms[i].second) * 0.5;
  }
  VekConicalFilletConnect::Number weight;
  // Without a pole the section is closed, or a half turn: no surface is made of it.
  if (!sections_.EvalPole(centre, arms, pole, weight)) pole = centre;
  int column = kLayout.centre;
  for (const VekBlendMotion& point : {centre, pole}) {
    point.value.GetCoord(X + column), point.first.GetCoord(dX + column), point.second.GetCoord(d2X + column);
    column = kPole;
  }
}

void VekFilletR1R2Interpol::MeasureSection(const double* X, const VekBlendContact* contacts, double& squareLength,
                                           VekMathVector* directions) const {
  const VekMathVector centre(X + kLayout.centre), pole(X + kPole);
  for (int i = 0; i < 2; ++i) {
    const VekMathVector contact(X + kLayout.contacts[i].point);
    squareLength += (contact - centre + contacts[i].N * (sides_[i].GetSide() * radii_[i])).SquareNorm();
    directions[i] = (pole - contact) / radii_[i];
  }
}
