/*
 * Turns rows of computed sections into a surface by sweeping a circle along the tool's spine. The
 * layout tells the factory at which positions in a row the contacts, centre, angle and spine
 * parameter stand.
 */
#include "VekHoldCurveCircleFilletPiece.h"

#include "VekBlendArc.h"
#include "VekBlendLayout.h"
#include "VekConnectSupport.h"
#include "VekFilletSurface.h"
#include "VekGeoFactoryProtected.h"
#include "pelmora/blend/VekHoldCurveCircleFilletTool.h"

bool VekHoldCurveCircleFilletPiece::IsTwistDetectionPertinent() const { return supports_[1]->curve; }

VekCurve* VekHoldCurveCircleFilletPiece::GetSpine() const {
  return GetTool<VekHoldCurveCircleFilletTool>().GetCircleSpine();
}

VekSurface* VekHoldCurveCircleFilletPiece::CreateArcSurface(const VekBlendArc& rows, int& orientation) {
  VekSurface* const surface = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateSweepCircleSurface(
      rows.params, rows.points, rows.d1, rows.d2, layout_.contacts[0].point, layout_.contacts[1].point, layout_.centre,
      layout_.angle, static_cast<short>(rest_), 0, GetSpine(), supports_[0]->GetGeometry(), GetSupportGeometry(1),
      supports_[0]->orientation, supports_[1]->orientation, GetContactOn(0), GetContactOn(1), orientation,
      layout_.spine);
  // Replaces the orientation that the factory call gave. Without a surface there is nothing to
  // measure, and the caller gets null.
  if (surface) orientation = FindOrientation(*surface, 0, rows);  // by the face: the curve alone has no side
  return surface;
}
