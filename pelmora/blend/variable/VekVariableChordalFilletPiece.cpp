/*
 * Turns the rows of a chordal fillet into a surface. The general steps stay with the base class,
 * and what is added here is the spine, a trace of the section type and the call that hands rows,
 * laws and supports to the factory.
 */
#include "VekVariableChordalFilletPiece.h"

#include "VekBlendArc.h"
#include "VekBlendLayout.h"
#include "VekBlendTrace.h"
#include "VekConnectSupport.h"
#include "VekFilletSurface.h"
#include "VekGeoFactoryProtected.h"
#include "VekOzmOutput.h"
#include "VekOzmVersionLevels.h"
#include "VekSoftwareConfiguration.h"
#include "pelmora/blend/VekVariableChordalFilletTool.h"

// The base class has the first word: a configuration level can only withhold the detection, never
// force it.
bool VekVariableChordalFilletPiece::IsTwistDetectionPertinent() const {
  return VekArcPiece::IsTwistDetectionPertinent() &&
         GetOzmLevel(softwareConfiguration_, "VekVariableChordalFilletPieceSurSurCx2::IsTwistDetectionPertinent") >=
             VekOzmVersionLevel_ChordalFillet_TwistDetection;
}

VekCurve* VekVariableChordalFilletPiece::GetSpine() const { return GetTool<VekVariableChordalFilletTool>().GetSpine(); }

// The section type changes nothing but the trace text here: 1 and 2 have names of their own, and
// every other value is reported as circular.
VekSurface* VekVariableChordalFilletPiece::CreateBlendSurface(int face, const VekBlendArc& rows, int& orientation) {
  const int section = GetTool<VekVariableChordalFilletTool>().GetSectionType();
  VekGetBlendTrace() << " VekVariableChordalFilletPieceSurSurCx2::CreateSurface, section "
                     << (section == 1   ? "CONIQUE"
                         : section == 2 ? "G2"
                                        : "CIRCULAIRE")
                     << "\n";
  return VekArcPiece::CreateBlendSurface(face, rows, orientation);
}

// The layout's numbers are positions within a row of points, so they must belong to the same
// layout with which the rows were marched. The orientation is passed on for the factory to use.
VekSurface* VekVariableChordalFilletPiece::CreateArcSurface(const VekBlendArc& rows, int& orientation) {
  const auto& fillet = GetTool<VekVariableChordalFilletTool>();
  return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateChordalFilletSurface(
      rows.params, rows.points, rows.d1, rows.d2, layout_.contacts[0].point, layout_.contacts[1].point, layout_.centre,
      layout_.angle, static_cast<short>(rest_), fillet.GetSpine(), fillet.GetChord(), fillet.GetMapping(),
      GetSupportGeometry(0), GetSupportGeometry(1), supports_[0]->orientation, supports_[1]->orientation,
      GetContactOn(0), GetContactOn(1), orientation, layout_.spine);
}
