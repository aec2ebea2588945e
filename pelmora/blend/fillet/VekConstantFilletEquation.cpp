/*
 * Computes the equations of a rolling ball in four parameters, two per support, by comparing the
 * centres found from both contacts. Values, second derivatives along a track and the motion of the
 * centre rest on the same signed distances along the normals.
 */
#include "VekConstantFilletEquation.h"

// The distances are read from sides_, which therefore has to be declared before them. A side of -1
// and a radius of 2 give -2: the centre then lies against the normal.
VekConstantFilletEquation::VekConstantFilletEquation(VekSoftwareConfiguration* configuration, VekSurface* surface1,
                                                     int side1, VekSurface* surface2, int side2, double radius1,
                                                     double radius2, const VekTolerance& tolerance)
    : VekConnectEquation(configuration, tolerance, 4),
      sides_{{surface1, side1}, {surface2, side2}},
      distances_{sides_[0].GetSide() * radius1, sides_[1].GetSide() * radius2} {}

void VekConstantFilletEquation::Eval(const double* x, double* f) { Eval(x, f, nullptr); }

// The matrix may be null, and then no derivatives of the normals are asked for; EvalJacobian
// passes a null f instead.
void VekConstantFilletEquation::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  VekBlendContact contacts[2];
  for (int i = 0; i < 2; ++i) sides_[i].Eval(x + 2 * i, J != nullptr, contacts[i]);
  VekEvalCentres(contacts[0], distances_[0], contacts[1], distances_[1], f, J);
}

void VekConstantFilletEquation::EvalJacobian(const double* x, VekMathNxNFullMatrix* J) { Eval(x, nullptr, J); }

bool VekConstantFilletEquation::EvalBend(const double* x, const double* t, double* bend) const {
  VekBlendMotion points[2], normals[2];
  for (int i = 0; i < 2; ++i) sides_[i].EvalAlong(x + 2 * i, t + 2 * i, points[i], normals[i]);
  (points[0].second + normals[0].second * distances_[0] - points[1].second - normals[1].second * distances_[1])
      .GetCoord(bend);
  return true;
}

void VekConstantFilletEquation::EvalCentre(const double* x, const double* d1, const double* d2,
                                           VekBlendMotion& centre) const {
  // The mean of both centres: they agree on a solution, and beside it the error is split evenly
  // between the supports.
  centre = {};
  for (int i = 0; i < 2; ++i) {
    VekBlendMotion point, normal;
    sides_[i].EvalAlong(x + 2 * i, d1 + 2 * i, d2 + 2 * i, point, normal);
    centre.value += (point.value + normal.value * distances_[i]) * 0.5;
    centre.first += (point.first + normal.first * distances_[i]) * 0.5;
    centre.second += (point.second + normal.second * distances_[i]) * 0.5;
  }
}
