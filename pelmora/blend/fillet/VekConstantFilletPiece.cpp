#include "VekConstantFilletPiece.h"

#include "VekBlendArc.h"
#include "VekBlendLayout.h"
#include "VekConnectSupport.h"
#include "VekFilletSurface.h"
#include "VekGeoFactoryProtected.h"
#include "VekPCurve.h"
#include "pelmora/blend/VekConstantFilletTool.h"

VekConstantFilletPiece::VekConstantFilletPiece(VekGeoFactory* factory, VekSoftwareConfiguration* softwareConfiguration,
                                               const VekBlendLayout& layout, const VekConnectSupport* supports,
                                               const VekConstantFilletTool& tool, int configuration, VekBlendArc arc)
    : VekConnectPieceCx2(factory, softwareConfiguration, layout, supports, 2, &tool, configuration, std::move(arc)),
      radius_(tool.GetRadius()) {}

void VekConstantFilletPiece::GetFilletRadius(int, const VekCrvParam&, double& radius) const { radius = radius_; }

VekSurface* VekConstantFilletPiece::CreateBlendSurface(const VekBlendArc& rows, int& orientation) {
  VekGeometry* contacts[2];
  for (int i = 0; i < 2; ++i)
    contacts[i] = GetGuide(i) ? static_cast<VekGeometry*>(GetGuide(i)) : GetSupportGeometry(i);
  return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateFilletSurface(
      rows.params, rows.points, rows.d1, rows.d2, layout_.contacts[0].point, layout_.contacts[1].point, layout_.centre,
      layout_.angle, static_cast<short>(configuration_), radius_, GetSupportGeometry(0), GetSupportGeometry(1),
      supports_[0]->orientation, supports_[1]->orientation, contacts[0], contacts[1], orientation);
}
