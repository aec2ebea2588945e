#include "VekBlendKind.h"

#include <algorithm>

#include "VekArcInterpol.h"
#include "VekBlendArc.h"
#include "VekConnectCutter.h"
#include "VekConnectSupport.h"
#include "VekConstantFillet.h"
#include "VekConstantFilletCrvCrvComputer.h"
#include "VekConstantFilletCutter.h"
#include "VekConstantFilletPiece.h"
#include "VekConstantFilletPtSurComputer.h"
#include "VekContactPiece.h"
#include "VekCurveMappingOpe.h"
#include "VekEuclidianCorner.h"
#include "VekEuclidianParallelComputer.h"
#include "VekFactoryTools.h"
#include "VekFilletR1R2Computer.h"
#include "VekFilletR1R2Cutter.h"
#include "VekFilletR1R2Interpol.h"
#include "VekFilletR1R2Piece.h"
#include "VekHostParallelComputer.h"
#include "VekOzmOutput.h"
#include "VekParallelCutter.h"
#include "VekRollingEdgeComputer.h"
#include "VekVertexMapping.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/blend/VekCurveMappingOpeTool.h"
#include "pelmora/blend/VekEuclidianCornerTool.h"
#include "pelmora/blend/VekFilletR1R2Tool.h"
#include "pelmora/blend/VekParallelConnectTool.h"
#include "pelmora/blend/VekVariableFilletTool.h"

namespace {

constexpr VekBlendSupports kSurSur = VekBlendSupports::SurfaceSurface, kPtSur = VekBlendSupports::PointSurface,
                           kCrvCrv = VekBlendSupports::CurveCurve, kCrvSur = VekBlendSupports::CurveSurface,
                           kSurCrvCrv = VekBlendSupports::SurfaceCurveCurve,
                           kSurSurCrv = VekBlendSupports::SurfaceSurfaceCurve,
                           kSurSurSur = VekBlendSupports::SurfaceSurfaceSurface;

// Completes a row with the makers of its classes, whose constructors all take the same. A cutter need not know the
// tool.
template <class Tool, class Computer, class Cutter, class Piece>
constexpr VekBlendKind Make(VekBlendKind kind) {
  kind.createComputer = [](const VekBlendInput& input) -> std::unique_ptr<VekConnectComputer> {
    return std::make_unique<Computer>(input);
  };
  kind.createCutter = [](VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                         const VekConnectComputer& computer,
                         const VekConnectTool& tool) -> std::unique_ptr<VekConnectCutter> {
    if constexpr (std::is_constructible_v<Cutter, VekGeoFactory*, VekSoftwareConfiguration*, const VekConnectComputer&,
                                          const Tool&>)
      return std::make_unique<Cutter>(factory, configuration, computer, static_cast<const Tool&>(tool));
    else
      return std::make_unique<Cutter>(factory, configuration, computer);
  };
  kind.createPiece = [](VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekBlendKind& kind,
                        const VekConnectSupport* supports, const VekConnectTool& tool, int track,
                        VekBlendArc arc) -> std::unique_ptr<VekConnectPieceCx2> {
    auto piece = std::make_unique<Piece>(factory, configuration, kind, supports, static_cast<const Tool&>(tool), track,
                                         std::move(arc));
    piece->Prepare();
    return piece;
  };
  return kind;
}

void TellRadius(const VekConnectTool& tool, VekOzmOutput& out) {
  out << " (R=" << static_cast<const VekConstantFilletTool&>(tool).GetRadius() << ")";
}

bool IsG1(const VekConnectTool& tool) {
  return static_cast<const VekVariableFilletTool&>(tool).GetContinuityMode() == VekVariableFilletTool::G1;
}

// What fillets of constant radius have in common, whatever their supports.
template <class Computer, class Cutter = VekConstantFilletCutter>
constexpr VekBlendKind MakeConstantFillet(VekBlendSupports supports, const char* name, const char* title,
                                          const VekBlendLayout& layout) {
  return Make<VekConstantFilletTool, Computer, Cutter, VekConstantFilletPiece>({.supports = supports,
                                                                                .toolType = VekConstantFilletToolType,
                                                                                .name = name,
                                                                                .title = title,
                                                                                .pieceTitle = "Constant Fillet",
                                                                                .tellSizes = TellRadius,
                                                                                .fit = VekBlendFit::IsTangent,
                                                                                .growsToPoint = true,
                                                                                .mayDropStart = true,
                                                                                .runsOn = true,
                                                                                .slidesAlong = true,
                                                                                .layout = &layout});
}

constexpr VekBlendKind kKinds[] = {
    MakeConstantFillet<VekConstantFillet>(kSurSur, "VekConstantFillet", "Constant Fillet Connect (SurSur).",
                                          VekArcInterpol::kSurSur),
    MakeConstantFillet<VekConstantFilletPtSurComputer>(kPtSur, "VekConstantFilletPtSurComputer", nullptr,
                                                       VekArcInterpol::kPtSur),
    MakeConstantFillet<VekConstantFilletCrvCrvComputer>(kCrvCrv, "VekConstantFilletCrvCrvComputer",
                                                        "Constant Fillet Crv-Crv Connect.", VekArcInterpol::kCrvCrv),
    MakeConstantFillet<VekRollingEdgeComputer, VekConnectCutter>(
        kCrvSur, "VekRollingEdgeComputer", "Constant Rolling Edge Fillet Connect (CrvSur).", VekArcInterpol::kCrvSur),
    {.supports = kSurSur,
     .toolType = VekVariableFilletToolType,
     .name = "VekVariableFilletG1Computer",
     .title = "Variable Fillet G1 Connect (SurSur).",
     .isMeant = IsG1},
    {kSurSur, VekVariableFilletToolType, "VekVariableFilletComputer", "Variable Fillet Connect (SurSur)."},
    {kSurSur, VekChamferD1D2ToolType, "VekChamferGeneralComputer", "Chamfer D1D2 Connect (SurSur)."},
    {kSurSur, VekChamferD1A1ToolType, "VekChamferGeneralComputer", "Chamfer D1A1 Connect (SurSur)."},
    {kSurSur, VekChamferDA1ToolType, "VekChamferGeneralComputer", "Chamfer DA1 Connect (SurSur)."},
    {kSurSur, VekChamferApproxD1D2ToolType, "VekChamferGeneralComputer", "Chamfer Approximate D1D2 (SurSur)."},
    {kSurSur, VekVariableCircleFilletToolType, "VekVariableCircleFilletComputer",
     "Variable Circle Fillet Connect (SurSur)."},
    Make<VekFilletR1R2Tool, VekFilletR1R2Computer, VekFilletR1R2Cutter, VekFilletR1R2Piece>(
        {.supports = kSurSur,
         .toolType = VekFilletR1R2ToolType,
         .name = "VekFilletR1R2Computer",
         .title = "Fillet R1R2 Connect (SurSur).",
         .layout = &VekFilletR1R2Interpol::kLayout}),
    {kSurSur, VekChordalFilletToolType, "VekChordalFilletComputer", "Chordal Fillet Connect (SurSur)."},
    {kSurSur, VekVariableChordalFilletToolType, "VekVariableChordalFilletComputer",
     "Variable Chordal Fillet Connect (SurSur)."},
    {kSurSur, VekVariableFilletD1D2ToolType, "VekVariableFilletD1D2Computer", "Variable Fillet D1D2 Connect (SurSur)."},
    {kCrvCrv, VekHoldCurveCircleFilletToolType, "VekHoldCurveKeepEdgeFilletComputer",
     "HoldCurve Circle Fillet Crv-Crv Connect."},
    Make<VekEuclidianCornerTool, VekEuclidianCorner, VekConnectCutter, VekContactPiece>(
        {.supports = kPtSur,
         .toolType = VekEuclidianCornerToolType,
         .name = "VekEuclidianCorner",
         .layout = &VekContactPiece::kPtSur}),
    Make<VekCurveMappingOpeTool, VekVertexMapping, VekConnectCutter, VekContactPiece>(
        {.supports = kPtSur,
         .toolType = VekCurveMappingOpeToolType,
         .name = "VekVertexMapping",
         .layout = &VekVertexMapping::kLayout}),
    {.supports = kCrvSur,
     .toolType = VekVariableFilletToolType,
     .name = "VekVariableRollingEdgeComputerG1",
     .title = "Variable Rolling Edge G1 Fillet Connect (CrvSur).",
     .isMeant = IsG1},
    {kCrvSur, VekVariableFilletToolType, "VekVariableRollingEdgeComputer",
     "Variable Rolling Edge Fillet Connect (CrvSur)."},
    Make<VekCurveMappingOpeTool, VekCurveMappingOpe, VekConnectCutter, VekContactPiece>(
        {.supports = kCrvSur,
         .toolType = VekCurveMappingOpeToolType,
         .name = "VekCurveMappingOpe",
         .title = "Curve Mapping Connect (CrvSur).",
         .layout = &VekContactPiece::kCrvSur}),
    Make<VekParallelConnectTool, VekHostParallelComputer, VekParallelCutter, VekContactPiece>(
        {.supports = kCrvSur,
         .toolType = VekParallelConnectToolType,
         .name = "VekGeodesicParallelComputer",
         .title = "Parallel Connect (CrvSur).",
         .layout = &VekContactPiece::kCrvSur,
         .isMeant = VekHostParallelComputer::IsMeant}),
    Make<VekParallelConnectTool, VekEuclidianParallelComputer, VekParallelCutter, VekContactPiece>(
        {.supports = kCrvSur,
         .toolType = VekParallelConnectToolType,
         .name = "VekEuclidianParallelComputer",
         .title = "Parallel Connect (CrvSur).",
         .layout = &VekContactPiece::kCrvSur}),
    {kCrvSur, VekHoldCurveCircleFilletToolType, "VekHoldCurveCircleFilletComputer",
     "HoldCurve Circle Fillet Connect (CrvSur)."},
    {kCrvSur, VekHoldCurveChamferA1ToolType, "VekHoldCurveComputer", "HoldCurve Chamfer A1 Connect (CrvSur)."},
    {kCrvSur, VekHoldCurveChamferD2ToolType, "VekHoldCurveComputer",
     "HoldCurve Chamfer D2 Connect (old Generic) (CrvSur)."},
    {kCrvSur, VekHoldCurveFilletToolType, "VekHoldCurveComputer", "HoldCurve Fillet Connect (CrvSur)."},
    {kCrvSur, VekHoldCurveChamferGenericD2ToolType, "VekHoldCurveComputer",
     "HoldCurve Chamfer Generic D2 Connect (CrvSur)."},
    {kCrvSur, VekHoldCurveChamferApproxD2ToolType, "VekHoldCurveComputer",
     "HoldCurve Chamfer Approx D2 Connect (CrvSur)."},
    {kSurCrvCrv, VekSweepSegmentToolType, "VekSweepSegmentCrvSurComputer"},
    {kSurCrvCrv, VekSweepCircleToolType, "VekSweepCircleCrvSurComputer"},
    {kSurCrvCrv, VekVariableSweepCircleToolType, "VekVariableSweepCircleCrvSurComputer"},
    {kSurCrvCrv, VekDraftBothSidesToolType, "VekDraftBothSidesCrvCrvComputer"},
    {kSurSurCrv, VekSweepSegmentToolType, "VekSweepSegmentSurSurComputer"},
    {kSurSurSur, VekTritangentFilletToolType, "VekTriTangentFillet"},
    {kSurSurSur, VekDraftBothSidesToolType, "VekDraftBothSidesSurSurComputer"},
};

[[noreturn]] void RefuseSupports() {
  VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation, "A blend of this tool between these supports");
}

}  // namespace

VekBlendSupports FindBlendSupports(const VekConnectSupport* supports, int count) {
  static constexpr struct {
    std::ptrdiff_t points, curves, surfaces;
    VekBlendSupports supports;
  } kCombinations[] = {{0, 0, 2, kSurSur},    {1, 0, 1, kPtSur},     {0, 2, 0, kCrvCrv},   {0, 1, 1, kCrvSur},
                       {0, 2, 1, kSurCrvCrv}, {0, 1, 2, kSurSurCrv}, {0, 0, 3, kSurSurSur}};
  const auto countKind = [&](VekConnectSupport::Kind kind) {
    return std::count_if(supports, supports + count,
                         [kind](const VekConnectSupport& support) { return support.kind == kind; });
  };
  for (const auto& known : kCombinations)
    if (known.points == countKind(VekConnectSupport::kPoint) && known.curves == countKind(VekConnectSupport::kCurve) &&
        known.surfaces == countKind(VekConnectSupport::kSurface))
      return known.supports;
  RefuseSupports();
}

const VekBlendKind& VekBlendKind::Find(VekBlendSupports supports, const VekConnectTool& tool) {
  for (const VekBlendKind& kind : kKinds) {
    if (kind.supports != supports || kind.toolType != tool.GetType() || (kind.isMeant && !kind.isMeant(tool))) continue;
    if (!kind.createComputer) VekNotBuiltYet(kind.name);
    return kind;
  }
  RefuseSupports();
}

std::unique_ptr<VekConnectComputer> CreateConnectComputer(VekBlendSupports supports, const VekBlendInput& input) {
  if (!input.factory || !input.supports || !input.tool) {
    VekOzmnull();
    return nullptr;
  }
  return VekBlendKind::Find(supports, *input.tool).createComputer(input);
}
