#include "VekBlendKind.h"

#include "VekBlendArc.h"
#include "VekConnectSupport.h"
#include "VekConstantFillet.h"
#include "VekConstantFilletCrvCrvComputer.h"
#include "VekConstantFilletCutter.h"
#include "VekConstantFilletPiece.h"
#include "VekConstantFilletPtSurComputer.h"
#include "VekFactoryTools.h"
#include "VekFilletR1R2Computer.h"
#include "VekFilletR1R2Cutter.h"
#include "VekFilletR1R2Piece.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/blend/VekFilletR1R2Tool.h"

namespace {

constexpr VekBlendSupports kSurSur = VekBlendSupports::SurfaceSurface, kPtSur = VekBlendSupports::PointSurface,
                           kCrvCrv = VekBlendSupports::CurveCurve, kCrvSur = VekBlendSupports::CurveSurface,
                           kSurCrvCrv = VekBlendSupports::SurfaceCurveCurve,
                           kSurSurCrv = VekBlendSupports::SurfaceSurfaceCurve,
                           kSurSurSur = VekBlendSupports::SurfaceSurfaceSurface;

// The three makers of a kind from its classes, whose constructors all take the same.
template <class Tool, class Computer, class Cutter, class Piece>
constexpr VekBlendKind MakeKind(VekBlendSupports supports, int toolType, const char* name) {
  return {supports,
          toolType,
          name,
          [](const VekBlendInput& input) -> std::unique_ptr<VekConnectComputer> {
            return std::make_unique<Computer>(input);
          },
          [](VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekConnectComputer& computer,
             const VekConnectTool& tool) -> std::unique_ptr<VekConnectCutter> {
            return std::make_unique<Cutter>(factory, configuration, computer, static_cast<const Tool&>(tool));
          },
          [](VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekBlendLayout& layout,
             const VekConnectSupport* supports, const VekConnectTool& tool, int track,
             VekBlendArc arc) -> std::unique_ptr<VekConnectPieceCx2> {
            return std::make_unique<Piece>(factory, configuration, layout, supports, static_cast<const Tool&>(tool),
                                           track, std::move(arc));
          }};
}
constexpr VekBlendKind Missing(int toolType, const char* name, VekBlendSupports supports = kSurSur) {
  return {supports, toolType, name, nullptr, nullptr, nullptr};
}

constexpr VekBlendKind kKinds[] = {
    MakeKind<VekConstantFilletTool, VekConstantFillet, VekConstantFilletCutter, VekConstantFilletPiece>(
        kSurSur, VekConstantFilletToolType, "VekConstantFillet"),
    MakeKind<VekConstantFilletTool, VekConstantFilletPtSurComputer, VekConstantFilletCutter, VekConstantFilletPiece>(
        kPtSur, VekConstantFilletToolType, "VekConstantFilletPtSurComputer"),
    MakeKind<VekConstantFilletTool, VekConstantFilletCrvCrvComputer, VekConstantFilletCutter, VekConstantFilletPiece>(
        kCrvCrv, VekConstantFilletToolType, "VekConstantFilletCrvCrvComputer"),
    Missing(VekVariableFilletToolType, "VekVariableFilletComputer"),
    Missing(VekChamferD1D2ToolType, "VekChamferGeneralComputer"),
    Missing(VekChamferD1A1ToolType, "VekChamferGeneralComputer"),
    Missing(VekChamferDA1ToolType, "VekChamferGeneralComputer"),
    Missing(VekChamferApproxD1D2ToolType, "VekChamferGeneralComputer"),
    Missing(VekVariableCircleFilletToolType, "VekVariableCircleFilletComputer"),
    MakeKind<VekFilletR1R2Tool, VekFilletR1R2Computer, VekFilletR1R2Cutter, VekFilletR1R2Piece>(
        kSurSur, VekFilletR1R2ToolType, "VekFilletR1R2Computer"),
    Missing(VekChordalFilletToolType, "VekChordalFilletComputer"),
    Missing(VekVariableChordalFilletToolType, "VekVariableChordalFilletComputer"),
    Missing(VekVariableFilletD1D2ToolType, "VekVariableFilletD1D2Computer"),
    Missing(VekHoldCurveCircleFilletToolType, "VekHoldCurveKeepEdgeFilletComputer", kCrvCrv),
    Missing(VekEuclidianCornerToolType, "VekEuclidianCorner", kPtSur),
    Missing(VekCurveMappingOpeToolType, "VekVertexMapping", kPtSur),
    Missing(VekHoldCurveCircleFilletToolType, "VekHoldCurveKeepEdgeFilletComputer", kCrvCrv),
    Missing(VekConstantFilletToolType, "VekRollingEdgeComputer", kCrvSur),
    Missing(VekVariableFilletToolType, "VekVariableRollingEdgeComputer", kCrvSur),
    Missing(VekCurveMappingOpeToolType, "VekCurveMappingOpe", kCrvSur),
    Missing(VekParallelConnectToolType, "VekEuclidianParallelComputer", kCrvSur),
    Missing(VekHoldCurveCircleFilletToolType, "VekHoldCurveCircleFilletComputer", kCrvSur),
    Missing(VekHoldCurveChamferA1ToolType, "VekHoldCurveComputer", kCrvSur),
    Missing(VekHoldCurveChamferD2ToolType, "VekHoldCurveComputer", kCrvSur),
    Missing(VekHoldCurveFilletToolType, "VekHoldCurveComputer", kCrvSur),
    Missing(VekHoldCurveChamferGenericD2ToolType, "VekHoldCurveComputer", kCrvSur),
    Missing(VekHoldCurveChamferApproxD2ToolType, "VekHoldCurveComputer", kCrvSur),
    Missing(VekSweepSegmentToolType, "VekSweepSegmentCrvSurComputer", kSurCrvCrv),
    Missing(VekSweepCircleToolType, "VekSweepCircleCrvSurComputer", kSurCrvCrv),
    Missing(VekVariableSweepCircleToolType, "VekVariableSweepCircleCrvSurComputer", kSurCrvCrv),
    Missing(VekDraftBothSidesToolType, "VekDraftBothSidesCrvCrvComputer", kSurCrvCrv),
    Missing(VekSweepSegmentToolType, "VekSweepSegmentSurSurComputer", kSurSurCrv),
    Missing(VekTritangentFilletToolType, "VekTriTangentFillet", kSurSurSur),
    Missing(VekDraftBothSidesToolType, "VekDraftBothSidesSurSurComputer", kSurSurSur),
};

}  // namespace

VekBlendSupports FindBlendSupports(const VekConnectSupport* two) {
  return two[0].point ? kPtSur : two[0].curve ? kCrvCrv : kSurSur;
}

const VekBlendKind& VekBlendKind::Find(VekBlendSupports supports, const VekConnectTool& tool) {
  for (const VekBlendKind& kind : kKinds) {
    if (kind.supports != supports || kind.toolType != tool.GetType()) continue;
    if (!kind.createComputer) VekNotBuiltYet(kind.name);
    return kind;
  }
  VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation, "A blend of this tool between these supports");
}

std::unique_ptr<VekConnectComputer> CreateConnectComputer(VekBlendSupports supports, const VekBlendInput& input) {
  if (!input.factory || !input.supports || !input.tool) {
    VekOzmnull();
    return nullptr;
  }
  return VekBlendKind::Find(supports, *input.tool).createComputer(input);
}
