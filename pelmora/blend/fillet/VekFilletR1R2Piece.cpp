#include "VekFilletR1R2Piece.h"

#include "VekBlendArc.h"
#include "VekConicalFilletConnect.h"
#include "VekConnectSupport.h"
#include "pelmora/blend/VekFilletR1R2Tool.h"

VekFilletR1R2Piece::VekFilletR1R2Piece(VekGeoFactory* factory, VekSoftwareConfiguration* softwareConfiguration,
                                       const VekBlendKind& kind, const VekConnectSupport* supports,
                                       const VekFilletR1R2Tool& tool, int rest, VekBlendArc arc)
    : VekConnectPieceCx2(factory, softwareConfiguration, kind, supports, &tool, rest, std::move(arc)),
      radii_{tool.GetRadius1(), tool.GetRadius2()} {}

bool VekFilletR1R2Piece::RunTwistDetection(const VekCrvParam&, const VekCrvParam&, int, VekMathSetOfLongs&,
                                           VekMathSetOfPointsND&) const {
  return false;
}

VekSurface* VekFilletR1R2Piece::CreateBlendSurface(int, const VekBlendArc& rows, int& orientation) {
  return VekConicalFilletConnect(factory_, radii_[0], radii_[1], std::nullopt)
      .CreateConicalSurface(rows, layout_, 2, 0.5 * (radii_[0] + radii_[1]), orientation);
}
