/*
 * Builds the surface of a fillet whose sections stand across a spine, from rows that are already
 * computed. Two curves take part: one holds the planes of the sections, and the law of the radius
 * runs along the other.
 */
#include "VekVariableCircleFilletPiece.h"

#include "VekBlendArc.h"
#include "VekBlendLayout.h"
#include "VekConnectSupport.h"
#include "VekFilletSurface.h"
#include "VekGeoFactoryProtected.h"
#include "VekOzmVersionLevels.h"
#include "VekSoftwareConfiguration.h"
#include "pelmora/blend/VekVariableCircleFilletTool.h"

VekVariableCircleFilletPiece::VekVariableCircleFilletPiece(const VekBlendPieceInput& input) : VekArcPiece(input) {
  const auto& fillet = GetTool<VekVariableCircleFilletTool>();
  // The circle's spine goes first, in the order of the two unknowns in the rows.
  for (VekCurve* const spine : {fillet.GetCircleSpine(), fillet.GetRadiusSpine()}) AddSpine(spine);
}

// The detection applies below the configuration level and stops from that level on.
bool VekVariableCircleFilletPiece::IsTwistDetectionPertinent() const {
  return VekArcPiece::IsTwistDetectionPertinent() &&
         GetOzmLevel(softwareConfiguration_, "VekVariableCircleFilletPieceSurSurCx2::IsTwistDetectionPertinent") <
             VekOzmVersionLevel_CircleFillet_Twist;
}

VekCurve* VekVariableCircleFilletPiece::GetSpine() const {
  return GetTool<VekVariableCircleFilletTool>().GetCircleSpine();
}

// Contacts, centre, angle and spine are given as positions within a row, so the rows must follow
// this piece's layout.
VekSurface* VekVariableCircleFilletPiece::CreateArcSurface(const VekBlendArc& rows, int& orientation) {
  const auto& fillet = GetTool<VekVariableCircleFilletTool>();
  return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateSweepCircleSurface(
      rows.params, rows.points, rows.d1, rows.d2, layout_.contacts[0].point, layout_.contacts[1].point, layout_.centre,
      layout_.angle, static_cast<short>(rest_), fillet.GetCircleSpine(), fillet.GetRadiusSpine(), fillet.GetRadius(),
      fillet.GetMapping(), GetSupportGeometry(0), GetSupportGeometry(1), supports_[0]->orientation,
      supports_[1]->orientation, GetContactOn(0), GetContactOn(1), orientation, layout_.spine);
}
