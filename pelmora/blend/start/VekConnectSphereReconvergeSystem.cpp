/*
 * Evaluates the equations, and their derivatives, that hold when two balls meet the middle support
 * at one contact. Each ball's centre is reached from its outer and from its middle contact, and
 * the difference must vanish, which gives three equations per ball. The second class scales signed
 * unit distances by radius laws and adds one spine equation per ball. Its Eval must call
 * EvalCentres before writing its own rows, since that call clears the whole matrix.
 */
#include "VekConnectSphereReconvergeSystem.h"

#include <algorithm>
#include <array>

#include "VekCurve.h"
#include "VekMathFunctionX.h"
#include "VekMathNxNFullMatrix.h"
#include "VekOzmnull.h"
#include "VekSectionPlane.h"

using Base = VekConnectSphereReconvergeSystem;

// Which support each distance belongs to.
constexpr int kSupport[4] = {0, 1, 1, 2};

Base::VekConnectSphereReconvergeSystem(VekSoftwareConfiguration* configuration, const VekSurface* const supports[3],
                                       const double distances[4], const VekTolerance& tolerance)
    : VekConnectSphereReconvergeSystem(configuration, supports, distances, tolerance, 6) {}

Base::VekConnectSphereReconvergeSystem(VekSoftwareConfiguration* configuration, const VekSurface* const supports[3],
                                       const double distances[4], const VekTolerance& tolerance, int unknowns)
    : VekMathSystem(configuration, tolerance, unknowns),
      supports_{{supports[0], 1}, {supports[1], 1}, {supports[2], 1}} {
  std::copy_n(distances, 4, distances_);
  areOfOneKind_ = true;
}

void Base::EvalContacts(const double* x, bool withDerivatives, VekBlendContact contacts[3]) const {
  for (int i = 0; i < 3; ++i) supports_[i].Eval(x + 2 * i, withDerivatives, contacts[i]);
}

// Either f or J may be null. Entry k = 2, for example, is the second ball seen from the middle
// support: rows 3 to 5, columns 2 and 3, sign -1.
void Base::EvalCentres(const VekBlendContact contacts[3], const double distances[4], double* f,
                       VekMathNxNFullMatrix* J) {
  if (J) std::fill_n(J->GetData(), J->GetRows() * J->GetColumns(), 0.);
  // The values below are accumulated from two contacts per row, so they must start at zero.
  if (f) std::fill_n(f, 6, 0.);
  for (int k = 0; k < 4; ++k) {
    const VekBlendContact& c = contacts[kSupport[k]];
    const double sign = kSupport[k] == 1 ? -1 : 1;  // both differences are taken from the middle support
    const int row = k < 2 ? 0 : 3, column = 2 * kSupport[k];
    // The derivatives treat the distance as constant; what a varying radius adds comes in the Eval
    // of the second class.
    const VekMathVector centre = c.P + c.N * distances[k], du = c.Pu + c.Nu * distances[k],
                        dv = c.Pv + c.Nv * distances[k];
    for (int i = 0; i < 3; ++i) {
      if (f) f[row + i] += sign * centre[i];
      if (J) J->SetCoef(row + i, column, sign * du[i]), J->SetCoef(row + i, column + 1, sign * dv[i]);
    }
  }
}

void Base::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  VekBlendContact contacts[3];
  EvalContacts(x, J != nullptr, contacts);
  EvalCentres(contacts, distances_, f, J);
}

// The base receives the bare sides as distances for radius 1 and copies them, so the temporary
// array need not outlive the call.
VekConnectSphereReconvergeSystem2::VekConnectSphereReconvergeSystem2(VekSoftwareConfiguration* configuration,
                                                                     const VekSurface* const supports[3],
                                                                     const VekCurve* const spines[2],
                                                                     const VekMathFunctionX* const radii[2],
                                                                     const int sides[4], const VekTolerance& tolerance)
    : Base(configuration, supports,
           std::array<double, 4>{1. * sides[0], 1. * sides[1], 1. * sides[2], 1. * sides[3]}.data(), tolerance, 8),
      spines_{spines[0], spines[1]},
      radii_{radii[0], radii[1]} {
  if (radii[0] && radii[1]) return;
  VekOzmnull();
  complete_ = false;
}

void VekConnectSphereReconvergeSystem2::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  VekBlendContact contacts[3];
  EvalContacts(x, J != nullptr, contacts);
  double distances[4], growth[4];
  for (int k = 0; k < 4; ++k) {
    double radius, slope;
    radii_[k / 2]->Eval(x[6 + k / 2], VekEvalUpToFirst, &radius, &slope, nullptr);
    // A side of -1 with radius 4 and slope 0.5 gives distance -4 and growth -0.5.
    distances[k] = distances_[k] * radius, growth[k] = distances_[k] * slope;
  }
  EvalCentres(contacts, distances, f, J);
  for (int ball = 0; ball < 2; ++ball) {
    int arc;
    double local, spine[6];
    spines_[ball]->GetParamReference()->Locate(x[6 + ball], arc, local);
    spines_[ball]->EvalLocal(arc, local, VekEvalUpToFirst, spine);
    const VekMathVector place(spine), tangent(spine + 3);
    // The outer contact is 0 for the first ball and 2 for the second; contact 1 is shared.
    const VekBlendContact& outer = contacts[2 * ball];
    const VekSectionPlane plane(outer, contacts[1]);
    if (f) f[6 + ball] = plane.Measure(place);
    if (!J) continue;
    double d[4];
    plane.Derive(place, d);
    // The plane moves with both contacts: d[0] and d[1] go to the outer columns, 0 or 4 onwards,
    // d[2] and d[3] to the middle columns 2 and 3.
    for (int k = 0; k < 2; ++k) J->SetCoef(6 + ball, 4 * ball + k, d[k]), J->SetCoef(6 + ball, 2 + k, d[2 + k]);
    // Moving along the spine leaves the plane still, so only the tangent's part along the normal
    // counts.
    J->SetCoef(6 + ball, 6 + ball, plane.normal * tangent);
    // Indices 0 and 1 serve the first ball, 3 and 2 the second, matching the order of the
    // distances.
    const double outerGrowth = growth[3 * ball], middleGrowth = growth[1 + ball];
    for (int i = 0; i < 3; ++i)
      J->SetCoef(3 * ball + i, 6 + ball, outer.N[i] * outerGrowth - contacts[1].N[i] * middleGrowth);
  }
}
