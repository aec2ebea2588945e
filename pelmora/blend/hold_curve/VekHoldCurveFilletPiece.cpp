/*
 * Builds the surface of a fillet piece from its rows of contacts, centres and angles, and recovers
 * the radius of the ball from the smaller circle of a section.
 */
#include "VekHoldCurveFilletPiece.h"

#include <cmath>

#include "VekBlendArc.h"
#include "VekBlendLayout.h"
#include "VekBlendSide.h"
#include "VekConnectSupport.h"
#include "VekFilletSurface.h"
#include "VekGeoFactoryProtected.h"

// Seen from the contact, the centre of a section is the foot of the ball's centre on the section's plane.
void VekHoldCurveFilletPiece::GetFilletRadius(int support, const VekCrvParam& param, double& radius) const {
  const std::vector<double> row = EvalRow(support, param);
  const VekBlendLayout::Contact& held = layout_.contacts[0];
  const VekMathVector arm = VekMathVector(&row[size_t(layout_.centre)]) - VekMathVector(&row[size_t(held.point)]);
  const double rise = std::fabs(arm * VekBlendSide(*supports_[0]).EvalNormal(&row[size_t(held.param)]));
  // The contact, the foot and the ball's centre form a right-angled triangle, so rise = arm² /
  // radius. With a ball of radius 5 and an arm of (2.4, 0, 3.2) from a face with normal z, this is
  // 16 / 3.2 = 5. Without a rise the result is 0 instead of a division by it.
  radius = rise > 0 ? arm.SquareNorm() / rise : 0;
}

VekSurface* VekHoldCurveFilletPiece::CreateArcSurface(const VekBlendArc& rows, int& orientation) {
  constexpr double kVaries = -1;
  return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateFilletSurface(
      rows.params, rows.points, rows.d1, rows.d2, layout_.contacts[0].point, layout_.contacts[1].point, layout_.centre,
      layout_.angle, static_cast<short>(rest_), kVaries, GetSupportGeometry(0), GetSupportGeometry(1),
      supports_[0]->orientation, supports_[1]->orientation, GetContactOn(0), GetContactOn(1), orientation);
}
