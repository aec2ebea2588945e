#include "VekChamferPiece.h"

#include <cmath>

#include "VekBlendArc.h"
#include "VekBlendLayout.h"
#include "VekBlendTwists.h"
#include "VekChamferComputer.h"
#include "VekChamferSurface.h"
#include "VekConnectSupport.h"
#include "VekCylinder.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathSetOfLongs.h"
#include "VekPCurve.h"
#include "pelmora/framework/VekSwitchInteger.h"

VekChamferPiece::VekChamferPiece(VekGeoFactory* factory, VekSoftwareConfiguration* softwareConfiguration,
                                 const VekBlendKind& kind, const VekConnectSupport* supports,
                                 const VekChamferTool& tool, int configuration, VekBlendArc arc)
    : VekConnectPieceCx2(factory, softwareConfiguration, kind, supports, &tool, configuration, std::move(arc)),
      chamfer_(tool) {}

void VekChamferPiece::GetFilletRadius(int, const VekCrvParam&, double& radius) const {
  radius = VekChamferComputer::GetSize(chamfer_);
}

std::vector<VekBlendTwistZone> VekChamferPiece::FindTwists(const VekBlendLayout& layout) const {
  static const bool isAlwaysBad = VekSwitchPresent("HMZ_ChamferBadShapeTreatment");
  std::vector<VekBlendTwistZone> zones = VekConnectPieceCx2::FindTwists(layout);
  if (zones.empty() && (chamfer_.GetBadShapeStatus() || isAlwaysBad))
    zones = VekFindBadShapes(*arc_, layout, GetSides(), factory_->GetToleranceObject(), softwareConfiguration_);
  return zones;
}

bool VekChamferPiece::RunTwistDetection(const VekCrvParam& start, const VekCrvParam& end, int support,
                                        VekMathSetOfLongs& kinds, VekMathSetOfPointsND& zones) const {
  const int known = zones.GetNumberOfPoints();
  const bool isTwisted = VekConnectPieceCx2::RunTwistDetection(start, end, support, kinds, zones);
  for (int k = known; k < zones.GetNumberOfPoints(); ++k) {
    const int kind = kinds.GetElement(k);
    if (kind != VekBlendFirstTwists && kind != VekBlendSecondTwists) continue;
    const auto* const sharper = static_cast<const VekSurface*>(GetSupportGeometry(kind == VekBlendFirstTwists ? 0 : 1));
    const double whole[2] = {start.GetParam(), end.GetParam()};
    if (sharper && sharper->GetBasicSurface()->IsATypeOf(VekCylinder::kType) &&
        std::fabs(zones[k][1] - zones[k][0]) > 0.5 * std::fabs(whole[1] - whole[0]))
      zones.ReplacePoint(k, whole);
  }
  return isTwisted;
}

VekSurface* VekChamferPiece::CreateBlendSurface(int, const VekBlendArc& rows, int& orientation) {
  // The surface knows nothing of the mode that tools of old have.
  const bool isApproximated =
      chamfer_.GetType() == VekHoldCurveChamferD2ToolType && chamfer_.GetStatusOfApproxChamferMode();
  VekChamferSurface* const surface =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateChamferSurface(
          rows.params, rows.points, rows.d1, rows.d2, layout_.contacts[0].point, layout_.contacts[1].point, 1,
          isApproximated ? VekHoldCurveChamferApproxD2ToolType : chamfer_.GetType(), chamfer_.GetFirstValue(),
          chamfer_.GetSecondValue(), GetSupportGeometry(0), GetSupportGeometry(1), supports_[0]->orientation,
          supports_[1]->orientation, GetGuide(0), GetGuide(1));
  if (!surface) return nullptr;
  if (chamfer_.GetType() == VekChamferApproxD1D2ToolType) {
    double distances[2];
    chamfer_.GetOriginalChamferValues(distances[0], distances[1]);
    surface->SetOriginalDistances(distances[0], distances[1]);
  }
  orientation = GetContactOrientation(0);  // it runs along the contacts, from the first to the second
  return surface;
}
