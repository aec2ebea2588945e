/*
 * Adds to an arc piece what depends on the variable fillet tool: the detection of twists, the
 * radius at a contact and the surface made from the rows. The layout ties these together, since
 * its column numbers tell where a row keeps contacts, centre, angle and spine parameter. The
 * continuity mode of the tool decides both how twists are sought and which form of surface is
 * requested.
 */
#include "VekVariableFilletPiece.h"

#include "VekBlendArc.h"
#include "VekBlendLayout.h"
#include "VekBlendSide.h"
#include "VekBlendTwists.h"
#include "VekConnectSupport.h"
#include "VekFilletSurface.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathFunctionX.h"
#include "VekOzmVersionLevels.h"
#include "VekSoftwareConfiguration.h"
#include "pelmora/blend/VekFilletTwistUtil.h"
#include "pelmora/blend/VekVariableFilletTool.h"

// By the older rule the smooth form reports one cause for each zone: the support that bends more in the middle.
std::vector<VekBlendTwistZone> VekVariableFilletPiece::FindTwists(const VekBlendLayout& layout) const {
  VekBlendLayout own = layout;
  // Set on a copy, since the given layout is const: the mode of the tool decides, whatever value
  // came in.
  own.isEnvelope = GetTool<VekVariableFilletTool>().GetContinuityMode() == VekVariableFilletTool::G1;
  std::vector<VekBlendTwistZone> zones = VekArcPiece::FindTwists(own);
  // The zones of the base class are final unless the form is smooth, both supports are surfaces
  // and the level is below the folding one.
  if (!own.isEnvelope || !AreSurfaces() ||
      GetOzmLevel(softwareConfiguration_, "VekVariableFilletG1PieceSurSurCx2::UseOldTwistDetection") >=
          VekOzmVersionLevel_FilletVariableG1_TwistOpe_Folding)
    return zones;
  const int columns[4] = {layout.contacts[0].point, layout.contacts[1].point, layout.centre, layout.angle};
  std::vector<double> row(static_cast<size_t>(layout.size)), way(row.size());
  for (VekBlendTwistZone& zone : zones) {
    // Only zones put down to both supports are judged again, each by its middle: one from 2 to 6
    // is evaluated at 4, and its single answer holds for the whole zone.
    if (zone.kind != VekBlendBothTwist) continue;
    arc_->Eval(0.5 * (zone.start + zone.end), row.data(), way.data());
    zone.kind = VekFilletTwistUtil::VekFilletTwistFindDiagnosticAtPoint(
        row.data(), way.data(), columns, supports_[0]->surface, supports_[1]->surface, supports_[0]->orientation,
        supports_[1]->orientation, softwareConfiguration_);
  }
  return zones;
}

VekCurve* VekVariableFilletPiece::GetSpine() const { return GetTool<VekVariableFilletTool>().GetSpine(); }

void VekVariableFilletPiece::GetFilletRadius(int support, const VekCrvParam& param, double& radius) const {
  const auto& fillet = GetTool<VekVariableFilletTool>();
  double track;
  // Two conversions lead to the law: ReportCI gives the place along the track for a parameter on
  // the contact curve, and the spine column of the row there is turned by GetOwnParam into the
  // spine's own parameter, which the law takes.
  ReportCI(support, param, track);
  radius = fillet.GetRadiusFunction()->Eval(VekBlendSide(GetSpine()).GetOwnParam(arc_->Eval(track, layout_.spine)));
}

VekSurface* VekVariableFilletPiece::CreateArcSurface(const VekBlendArc& rows, int& orientation) {
  const auto& fillet = GetTool<VekVariableFilletTool>();
  // The rows are handed over together with their column numbers, so both must come from the same
  // layout. The G1 flag uses the same test as FindTwists; change them together.
  return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateFilletSurface(
      rows.params, rows.points, rows.d1, rows.d2, layout_.contacts[0].point, layout_.contacts[1].point, layout_.centre,
      layout_.angle, static_cast<short>(rest_), fillet.GetSpine(), fillet.GetRadius(), fillet.GetMapping(),
      GetSupportGeometry(0), GetSupportGeometry(1), supports_[0]->orientation, supports_[1]->orientation,
      GetContactOn(0), GetContactOn(1), orientation, fillet.GetContinuityMode() == VekVariableFilletTool::G1,
      layout_.spine);
}
