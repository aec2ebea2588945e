#include "VekChamferPiece.h"

#include "VekBlendArc.h"
#include "VekBlendLayout.h"
#include "VekChamferComputer.h"
#include "VekChamferSurface.h"
#include "VekConnectSupport.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekPCurve.h"

VekChamferPiece::VekChamferPiece(VekGeoFactory* factory, VekSoftwareConfiguration* softwareConfiguration,
                                 const VekBlendKind& kind, const VekConnectSupport* supports,
                                 const VekChamferTool& tool, int configuration, VekBlendArc arc)
    : VekConnectPieceCx2(factory, softwareConfiguration, kind, supports, &tool, configuration, std::move(arc)),
      chamfer_(tool) {}

void VekChamferPiece::GetFilletRadius(int, const VekCrvParam&, double& radius) const {
  radius = VekChamferComputer::GetSize(chamfer_);
}

VekSurface* VekChamferPiece::CreateBlendSurface(int, const VekBlendArc& rows, int& orientation) {
  VekChamferSurface* const surface =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateChamferSurface(
          rows.params, rows.points, rows.d1, rows.d2, layout_.contacts[0].point, layout_.contacts[1].point, 1,
          chamfer_.GetType(), chamfer_.GetFirstValue(), chamfer_.GetSecondValue(), GetSupportGeometry(0),
          GetSupportGeometry(1), supports_[0]->orientation, supports_[1]->orientation, GetGuide(0), GetGuide(1));
  if (!surface) return nullptr;
  if (chamfer_.GetType() == VekChamferApproxD1D2ToolType) {
    double distances[2];
    chamfer_.GetOriginalChamferValues(distances[0], distances[1]);
    surface->SetOriginalDistances(distances[0], distances[1]);
  }
  orientation = GetContactOrientation(0);  // it runs along the contacts, from the first to the second
  return surface;
}
