/*
 * Turns the marched rows of a fillet of constant radius into a fillet surface. The constructor
 * takes the radius from the tool, and CreateArcSurface hands it to the protected factory with the
 * rows, the layout offsets, the supports and their contacts.
 */
#include "VekConstantFilletPiece.h"

#include "VekBlendArc.h"
#include "VekBlendLayout.h"
#include "VekConnectSupport.h"
#include "VekFilletSurface.h"
#include "VekGeoFactoryProtected.h"
#include "pelmora/blend/VekConstantFilletTool.h"

VekConstantFilletPiece::VekConstantFilletPiece(const VekBlendPieceInput& input) : VekArcPiece(input) {
  // Must be set before a surface is created, as CreateArcSurface dereferences it.
  radius_ = GetTool<VekConstantFilletTool>().GetRadius();
}

VekSurface* VekConstantFilletPiece::CreateArcSurface(const VekBlendArc& rows, int& orientation) {
  return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateFilletSurface(
      rows.params, rows.points, rows.d1, rows.d2, layout_.contacts[0].point, layout_.contacts[1].point, layout_.centre,
      layout_.angle, static_cast<short>(rest_), *radius_, GetSupportGeometry(0), GetSupportGeometry(1),
      supports_[0]->orientation, supports_[1]->orientation, GetContactOn(0), GetContactOn(1), orientation);
}
