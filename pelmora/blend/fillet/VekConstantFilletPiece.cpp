#include "VekConstantFilletPiece.h"

#include "VekBlendArc.h"
#include "VekBlendLayout.h"
#include "VekConicalFilletConnect.h"
#include "VekConnectComputer.h"
#include "VekConnectSupport.h"
#include "VekFilletSurface.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekOzmOutput.h"
#include "VekPCurve.h"
#include "VekPoint.h"
#include "pelmora/blend/VekConstantFilletTool.h"

VekConstantFilletPiece::VekConstantFilletPiece(VekGeoFactory* factory, VekSoftwareConfiguration* softwareConfiguration,
                                               const VekBlendKind& kind, const VekConnectSupport* supports,
                                               const VekConstantFilletTool& tool, int configuration, VekBlendArc arc)
    : VekConnectPieceCx2(factory, softwareConfiguration, kind, supports, &tool, configuration, std::move(arc)),
      radius_(tool.GetRadius()) {
  if (tool.GetSectionType() == 1) conicParameter_ = tool.GetConicParameter();
}

void VekConstantFilletPiece::GetFilletRadius(int, const VekCrvParam&, double& radius) const { radius = radius_; }

void VekConstantFilletPiece::CreateCurve(VekCurve*& section, VekCrvLimits& limits, const VekCrvParam& param,
                                         int support, int first, int second) {
  if (!conicParameter_) return VekConnectPieceCx2::CreateCurve(section, limits, param, support, first, second);
  FindFace(first, second, "VekConstantFilletPiece::CreateCurve");
  double track;
  ReportCI(support, param, track);
  const std::vector<double> row = EvalRow(track);
  const auto read = [&](int column) { return VekMathVector(&row[static_cast<size_t>(column)]); };
  section = VekConicalFilletConnect(factory_, radius_, radius_, conicParameter_)
                .CreateTransversalCurve(read(layout_.contacts[first].point), read(layout_.contacts[second].point),
                                        read(layout_.centre));
  if (section) limits = section->GetLimits();
}

VekSurface* VekConstantFilletPiece::CreateBlendSurface(int, const VekBlendArc& rows, int& orientation) {
  VekSurface* const surface = CreateSectionSurface(rows, orientation);
  // Whatever part of a twisted blend is made: along the sections it lies as its contacts tell.
  const bool hasSections = surface && (conicParameter_ || surface->GetBasicSurface()->IsATypeOf(VekGenericFilletType));
  if (hasSections && configuration_ == VekBlendRegular && AreSurfaces()) orientation = GetContactOrientation(0);
  return surface;
}

VekSurface* VekConstantFilletPiece::CreateSectionSurface(const VekBlendArc& rows, int& orientation) {
  if (conicParameter_) {
    if (configuration_ != VekBlendRegular) {
      VekOzmOutput::GetOut()
          << "VekConicalFilletConnect: Le connect n'est pas de type VekConnectRegular. Creation de la "
             "surface impossible !\n";
      return nullptr;
    }
    return VekConicalFilletConnect(factory_, radius_, radius_, conicParameter_)
        .CreateConicalSurface(rows, layout_, 5, radius_, orientation);
  }
  VekGeometry* contacts[2];
  for (int i = 0; i < 2; ++i) contacts[i] = GetGuide(i) ? static_cast<VekGeometry*>(GetGuide(i)) : supports_[i]->point;
  return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateFilletSurface(
      rows.params, rows.points, rows.d1, rows.d2, layout_.contacts[0].point, layout_.contacts[1].point, layout_.centre,
      layout_.angle, static_cast<short>(configuration_), radius_, GetSupportGeometry(0), GetSupportGeometry(1),
      supports_[0]->orientation, supports_[1]->orientation, contacts[0], contacts[1], orientation);
}
