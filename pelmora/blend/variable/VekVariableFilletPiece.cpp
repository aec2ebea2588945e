#include "VekVariableFilletPiece.h"

#include "VekBlendArc.h"
#include "VekBlendLayout.h"
#include "VekBlendSide.h"
#include "VekConnectSupport.h"
#include "VekFilletSurface.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathFunctionX.h"
#include "pelmora/blend/VekVariableFilletTool.h"

VekVariableFilletPiece::VekVariableFilletPiece(VekGeoFactory* factory, VekSoftwareConfiguration* softwareConfiguration,
                                               const VekBlendKind& kind, const VekConnectSupport* supports,
                                               const VekVariableFilletTool& tool, int configuration, VekBlendArc arc)
    : VekArcPiece(factory, softwareConfiguration, kind, supports, tool, configuration, std::move(arc)), fillet_(tool) {}

VekCurve* VekVariableFilletPiece::GetSpine() const { return fillet_.GetSpine(); }

void VekVariableFilletPiece::GetFilletRadius(int support, const VekCrvParam& param, double& radius) const {
  double track;
  ReportCI(support, param, track);
  radius = fillet_.GetRadiusFunction()->Eval(VekBlendSide(GetSpine()).GetOwnParam(arc_->Eval(track, layout_.spine)));
}

VekSurface* VekVariableFilletPiece::CreateArcSurface(const VekBlendArc& rows, int& orientation) {
  return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateFilletSurface(
      rows.params, rows.points, rows.d1, rows.d2, layout_.contacts[0].point, layout_.contacts[1].point, layout_.centre,
      layout_.angle, static_cast<short>(configuration_), fillet_.GetSpine(), fillet_.GetRadius(), fillet_.GetMapping(),
      GetSupportGeometry(0), GetSupportGeometry(1), supports_[0]->orientation, supports_[1]->orientation,
      GetContactOn(0), GetContactOn(1), orientation, fillet_.GetContinuityMode() == VekVariableFilletTool::G1,
      layout_.spine);
}
