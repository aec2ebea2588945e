#include "VekFilletR1R2Piece.h"

#include "VekBlendArc.h"
#include "VekConicalFilletConnect.h"
#include "VekConnectSupport.h"
#include "pelmora/blend/VekFilletR1R2Tool.h"

bool VekFilletR1R2Piece::RunTwistDetection(const VekCrvParam&, const VekCrvParam&, int, VekMathSetOfLongs&,
                                           VekMathSetOfPointsND&) const {
  return false;
}

VekSurface* VekFilletR1R2Piece::CreateBlendSurface(int, const VekBlendArc& rows, int& orientation) {
  const auto& fillet = GetTool<VekFilletR1R2Tool>();
  const double radius1 = fillet.GetRadius1(), radius2 = fillet.GetRadius2();
  return VekConicalFilletConnect(factory_, radius1, radius2, std::nullopt)
      .CreateConicalSurface(rows, layout_, 2, 0.5 * (radius1 + radius2), orientation);
}
