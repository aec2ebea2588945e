/*
 * Extends each point of a track, which has only unknowns and tangents, to a full section row with
 * contacts, centre and angle, and with their first derivatives. Run picks the column layout by the
 * number of unknowns, sets the parameter and, for four unknowns, may rescale the tangents;
 * ComputeSection then derives the geometry from them. The four output sets grow together, one
 * entry for each point.
 */
#include "VekConnectSingularityInterpol.h"

#include <cmath>

#include "VekMathConstants.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekSoftwareConfiguration.h"
#include "VekTolerance.h"

namespace {

constexpr int kMostColumns = 18;

struct Columns {
  int unknowns, contacts[2], centre, angle;
};
// Contacts and centre take three columns each, the angle one. With four unknowns the angle is in
// column 13, so a row has 14 columns; the widest layout has 18, and kMostColumns must not be
// smaller.
constexpr Columns kColumns[] = {{4, {4, 7}, 10, 13}, {5, {5, 8}, 11, 14}, {8, {11, 14}, 8, 17}};

double Distance(const double* a, const double* b, int from, int to) {
  double square = 0;
  for (int k = from; k < to; ++k) square += (a[k] - b[k]) * (a[k] - b[k]);
  return std::sqrt(square);
}

}  // namespace

// Values and first derivatives. The centre is computed from the first support only.
void VekConnectSingularityInterpol::ComputeSection(const double* X, const double* dX, VekMathVector centre[2],
                                                   VekMathVector contacts[2][2], double angle[2]) const {
  VekBlendContact c[2];
  for (int i = 0; i < 2; ++i) {
    const double* const d = dX + 2 * i;
    sides_[i].Eval(X + 2 * i, true, c[i]);
    contacts[i][0] = c[i].P, contacts[i][1] = c[i].Pu * d[0] + c[i].Pv * d[1];
  }
  const double above = sides_[0].GetSide() * radius_;
  centre[0] = c[0].P + c[0].N * above;
  // The radius is constant, so the centre moves with the contact plus the change of the normal
  // times the signed radius.
  centre[1] = contacts[0][1] + (c[0].Nu * dX[0] + c[0].Nv * dX[1]) * above;
  const VekMathVector a = contacts[0][0] - centre[0], b = contacts[1][0] - centre[0];
  const VekMathVector da = contacts[0][1] - centre[1], db = contacts[1][1] - centre[1];
  const double square = radius_ * radius_, product = a * b, opening = product + square;
  angle[0] = VekPI, angle[1] = 0;
  if (opening <= 0) return;
  // With a radius of 2 and a product of 0, this is 4 / 4 = 1 and the angle is 2 * atan(1), a right
  // angle. Opposite contacts have no opening and returned above with VekPI.
  const double tangent2 = (square - product) / opening;  // of the half angle, squared
  // Here the contacts nearly coincide and the general derivative would divide by almost zero. It
  // is taken instead from the change of the cross product along the centre's motion, or left 0
  // when the centre hardly moves. Slightly negative values end here too, before the root.
  if (tangent2 <= tolerance_.RelativeEpsilon()) {
    angle[0] = 0;
    const double speed = centre[1].Norm();
    if (speed > tolerance_.AngleEpsilon() * radius_) angle[1] = ((da ^ b) + (a ^ db)) * centre[1] / (speed * square);
    return;
  }
  const double tangent = std::sqrt(tangent2);
  angle[0] = 2 * std::atan(tangent);
  angle[1] = -2 * square * (da * b + a * db) / (opening * opening * (1 + tangent2) * tangent);
}

void VekConnectSingularityInterpol::Run(const VekMathSetOfPointsNDWithVectors& track, VekMathSetOfPointsND& params,
                                        VekMathSetOfPointsND& rows, VekMathSetOfPointsND& tangents,
                                        VekMathSetOfPointsND& seconds) const {
  const int unknowns = track.GetDimension(), count = track.GetNumberOfPoints();
  const Columns* columns = nullptr;
  for (const Columns& kind : kColumns)
    if (kind.unknowns == unknowns) columns = &kind;
  if (!columns || rows.GetDimension() != columns->angle + 1) return VekOzmnull();
  if (count == 0) return;
  const bool followsWay = unknowns == 4;
  const bool scalesTangents = followsWay && GetOzmLevel(configuration_, "VekConnectSingularityInterpol::Run") >=
                                                VekOzmVersionLevel_Fillet_R19SP2;
  // This even step stays for more than four unknowns: five points whose ends are 10 apart get the
  // parameters 0, 2, 4, 6 and 8.
  double param = 0, step = Distance(track[0], track[count - 1], 0, unknowns) / count;
  for (int i = 0; i < count; ++i) {
    params.AddPoint(&param);
    double X[kMostColumns], dX[kMostColumns], none[kMostColumns] = {};
    track.GetPointWithVector(i, X, dX);
    if (followsWay && i + 1 < count) {
      const double* const next = track[i + 1];
      step = Distance(X, next, 0, unknowns);
      // Each support's pair of tangent components is scaled by its share of the step: moves of 3
      // and 4 make a step of 5 and factors of 0.6 and 0.8. Steps below Epsg are left out, as they
      // would be the divisor.
      for (int k = 0; k < 4 && scalesTangents && step >= tolerance_.Epsg(); ++k)
        dX[k] *= Distance(X, next, k & ~1, (k & ~1) + 2) / step;
    }
    VekMathVector centre[2], contacts[2][2];
    double angle[2];
    // Must follow the scaling, since the derivatives of contacts, centre and angle are built from
    // dX.
    ComputeSection(X, dX, centre, contacts, angle);
    for (int order = 0; order < 2; ++order) {
      double* const row = order == 0 ? X : dX;
      for (int k = 0; k < 2; ++k) contacts[k][order].GetCoord(row + columns->contacts[k]);
      centre[order].GetCoord(row + columns->centre);
      row[columns->angle] = angle[order];
    }
    rows.AddPoint(X);
    tangents.AddPoint(dX);
    // The track gives no second derivatives, so zeros keep this set as long as the others.
    seconds.AddPoint(none);
    param += step;
  }
}
