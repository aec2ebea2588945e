/*
 * Creates the fillet surface of a piece between two surfaces from rows that are already marched.
 * The constructor passes the arc on to the base class and keeps the tool's radius, which then
 * serves both the radius query and the surface. The factory reads the rows by the offsets of the
 * layout, so both must come from the same interpolation.
 */
#include "VekConstantFilletPieceSurSurCx2.h"

#include "VekBlendArc.h"
#include "VekConnectGuideContact.h"
#include "VekConnectSupport.h"
#include "VekConstantFilletInterpol.h"
#include "VekFilletSurface.h"
#include "VekGeoFactoryProtected.h"
#include "VekPCurve.h"
#include "pelmora/blend/VekConstantFilletTool.h"

VekConstantFilletPieceSurSurCx2::VekConstantFilletPieceSurSurCx2(VekGeoFactory* factory,
                                                                 VekSoftwareConfiguration* softwareConfiguration,
                                                                 const VekConnectSupport* supports,
                                                                 const VekConstantFilletTool& tool, int configuration,
                                                                 VekBlendArc arc)
    : VekConnectPieceSurSurCx2(factory, softwareConfiguration, VekConstantFilletInterpol::kLayout, supports, &tool,
                               configuration, std::move(arc)),
      radius_(tool.GetRadius()) {}

// Neither the support nor the place on it matters, since the ball keeps its size.
void VekConstantFilletPieceSurSurCx2::GetFilletRadius(int, const VekCrvParam&, double& radius) const {
  radius = radius_;
}

VekSurface* VekConstantFilletPieceSurSurCx2::CreateBlendSurface(const VekBlendArc& rows, int& orientation) {
  // Supports and guides go in the same order, 0 before 1, as the contact offsets; swapping one
  // pair alone would attach a contact to the wrong surface.
  return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateFilletSurface(
      rows.params, rows.points, rows.d1, rows.d2, layout_.contacts[0].point, layout_.contacts[1].point, layout_.centre,
      layout_.angle, static_cast<short>(configuration_), radius_, supports_[0]->surface, supports_[1]->surface,
      supports_[0]->orientation, supports_[1]->orientation, contacts_[0]->GetGuide(), contacts_[1]->GetGuide(),
      orientation);
}
