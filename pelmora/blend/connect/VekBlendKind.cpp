/*
 * Registers the kinds of blend in one constant table and finds the row for given supports and a
 * tool. FindBlendSupports turns a list of supports into a combination, FindOrNull takes the first
 * row that fits the combination, the tool's type and the row's own test, and CreateConnectComputer
 * lets that row build the computer. The same row holds the makers of the cutter and the piece that
 * go with it. The helpers above the table fill in what related rows share.
 */
#include "VekBlendKind.h"

#include <algorithm>

#include "VekArcInterpol.h"
#include "VekBlendArc.h"
#include "VekChamferComputer.h"
#include "VekChamferCutter.h"
#include "VekChamferPiece.h"
#include "VekChordalFilletComputer.h"
#include "VekChordalFilletCutter.h"
#include "VekChordalFilletPiece.h"
#include "VekConnectCutter.h"
#include "VekConnectSupport.h"
#include "VekConstantFillet.h"
#include "VekConstantFilletCrvCrvComputer.h"
#include "VekConstantFilletCutter.h"
#include "VekConstantFilletPiece.h"
#include "VekConstantFilletPtSurComputer.h"
#include "VekContactPiece.h"
#include "VekCurve.h"
#include "VekCurveMappingOpe.h"
#include "VekDraftBothSidesComputer.h"
#include "VekDraftBothSidesPiece.h"
#include "VekEuclidianCorner.h"
#include "VekEuclidianParallelComputer.h"
#include "VekFilletR1R2Computer.h"
#include "VekFilletR1R2Cutter.h"
#include "VekFilletR1R2Interpol.h"
#include "VekFilletR1R2Piece.h"
#include "VekHoldCurveChamferComputer.h"
#include "VekHoldCurveChamferPiece.h"
#include "VekHoldCurveCircleFilletComputer.h"
#include "VekHoldCurveCircleFilletPiece.h"
#include "VekHoldCurveFilletComputer.h"
#include "VekHoldCurveFilletPiece.h"
#include "VekHoldCurveKeepEdgeFilletComputer.h"
#include "VekHostParallelComputer.h"
#include "VekOzmOutput.h"
#include "VekOzmVersionLevels.h"
#include "VekParallelCutter.h"
#include "VekParallelPiece.h"
#include "VekReportIf.h"
#include "VekRollingEdgeComputer.h"
#include "VekRollingEdgeCutter.h"
#include "VekSmoothFilletCutter.h"
#include "VekSweepCircle.h"
#include "VekSweepSegment.h"
#include "VekTriTangentBall.h"
#include "VekTriTangentFillet.h"
#include "VekTwoDistancesComputer.h"
#include "VekTwoDistancesCutter.h"
#include "VekTwoDistancesPiece.h"
#include "VekVariableChordalFilletCutter.h"
#include "VekVariableChordalFilletPiece.h"
#include "VekVariableCircleFilletComputer.h"
#include "VekVariableCircleFilletCutter.h"
#include "VekVariableCircleFilletPiece.h"
#include "VekVariableFilletComputer.h"
#include "VekVariableFilletCutter.h"
#include "VekVariableFilletPiece.h"
#include "VekVariableRollingEdgeComputer.h"
#include "VekVertexMapping.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/blend/VekHoldCurveCircleFilletTool.h"
#include "pelmora/blend/VekTritangentFilletTool.h"
#include "pelmora/blend/VekVariableFilletTool.h"
#include "pelmora/framework/VekRaiseIntern.h"

namespace {

// The names give the supports in the order in which they have to be passed. kSurCrvCrv and
// kCrvCrvSur are different combinations: sweeps are registered for the first, a draft on both
// sides for the second.
constexpr VekBlendSupports kSurSur = VekBlendSupports::SurfaceSurface, kPtSur = VekBlendSupports::PointSurface,
                           kCrvCrv = VekBlendSupports::CurveCurve, kCrvSur = VekBlendSupports::CurveSurface,
                           kSurCrvCrv = VekBlendSupports::SurfaceCurveCurve,
                           kCrvCrvSur = VekBlendSupports::CurveCurveSurface,
                           kSurSurCrv = VekBlendSupports::SurfaceSurfaceCurve,
                           kSurSurSur = VekBlendSupports::SurfaceSurfaceSurface;

// Completes a row with the makers of its classes, whose constructors all take the same arguments.
template <class Computer, class Cutter, class Piece>
constexpr VekBlendKind Make(VekBlendKind kind) {
  // A lambda without captures becomes a plain function pointer, so the whole row is a constant and
  // needs no set-up at run time. The concrete classes are known just here; callers see their base
  // classes.
  kind.createComputer = [](const VekBlendInput& input) -> std::unique_ptr<VekConnectComputer> {
    return std::make_unique<Computer>(input);
  };
  kind.createCutter = [](VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                         const VekConnectComputer& computer) -> std::unique_ptr<VekConnectCutter> {
    return std::make_unique<Cutter>(factory, configuration, computer);
  };
  kind.createPiece = [](const VekBlendPieceInput& input) -> std::unique_ptr<VekConnectPieceCx2> {
    auto piece = std::make_unique<Piece>(input);
    // Runs on the finished object, after its constructor. Each row gets its createPiece here, so a
    // piece from the table is already prepared when the caller receives it. If Prepare throws, the
    // unique pointer deletes the piece.
    piece->Prepare();
    return piece;
  };
  return kind;
}

// The cast relies on MakeConstantFillet, which alone installs this function, together with
// VekConstantFilletToolType. A radius of 5 is written as " (R=5)".
void TellRadius(const VekConnectTool& tool, VekOzmOutput& out) {
  out << " (R=" << static_cast<const VekConstantFilletTool&>(tool).GetRadius() << ")";
}

void TellSpine(const VekConnectTool& tool, VekOzmOutput& out) {
  // The spine may be absent, and then nothing is written.
  if (const VekCurve* const spine = static_cast<const VekHoldCurveCircleFilletTool&>(tool).GetCircleSpine())
    out << " (CircleSpine: " << spine->GetPersistentTag() << ")";
}

// A ball that touches both supports has its centre at one radius from each, whatever the angle
// between them, so the cosine stays unnamed and unused. For a radius of 5 both heights are 5. The
// caller provides room for two values.
void FindBallHeights(const VekConnectTool& tool, double, double* heights) {
  heights[0] = heights[1] = static_cast<const VekConstantFilletTool&>(tool).GetRadius();
}

// Casts without a check, as the tests below do: FindOrNull calls them after it has compared the
// tool's type. Here G1 tools go to the smooth cutter between two surfaces, and to the smooth
// layout between a curve and a surface.
bool IsG1(const VekConnectTool& tool) {
  return static_cast<const VekVariableFilletTool&>(tool).GetContinuityMode() == VekVariableFilletTool::G1;
}

// Splits the tools of VekHoldCurveChamferD2ToolType between two rows. Both use the same classes
// and layout, so the answer changes just the title that dumps show.
bool IsApproximated(const VekConnectTool& tool) {
  return static_cast<const VekChamferTool&>(tool).GetStatusOfApproxChamferMode();
}

// True picks VekTriTangentBall with the plain cutter. False lets the tool fall through to the next
// row, VekTriTangentFillet with a cutter of its own. In the opposite order the ball would never be
// chosen, since the fillet's row has no test.
bool IsDoubleCircle(const VekConnectTool& tool) {
  return static_cast<const VekTritangentFilletTool&>(tool).IsDoubleCircleProfileSet();
}

// What fillets of constant radius have in common, whatever their supports.
template <class Computer, class Cutter = VekConstantFilletCutter>
constexpr VekBlendKind MakeConstantFillet(VekBlendSupports supports, const char* title, const VekBlendLayout& layout) {
  // The fields are named in the order of their declaration, which C++ demands, so a new one has to
  // go to its place in that order. The row keeps the address of the layout, which therefore has to
  // be a static object.
  return Make<Computer, Cutter, VekConstantFilletPiece>({.supports = supports,
                                                         .toolType = VekConstantFilletToolType,
                                                         .title = title,
                                                         .pieceTitle = "Constant Fillet",
                                                         .tellSizes = TellRadius,
                                                         .fit = VekBlendFit::IsTangent,
                                                         .growsToPoint = true,
                                                         .mayDropStart = true,
                                                         .runsOn = true,
                                                         .slidesAlong = true,
                                                         .layout = &layout,
                                                         .findHeights = FindBallHeights});
}

constexpr VekBlendKind MakeChamfer(int toolType, const char* title) {
  // Touches, not IsTangent: a chamfer generally meets its supports at an angle. No other row sets
  // closesFrom; the rest keep its default of 0. The four chamfers between surfaces differ in tool
  // type and title alone, so a change here reaches all of them.
  return Make<VekChamferComputer, VekChamferCutter, VekChamferPiece>(
      {.supports = kSurSur,
       .toolType = toolType,
       .title = title,
       .fit = VekBlendFit::Touches,
       .slidesAlong = true,
       .closesFrom = VekOzmVersionLevel_Chamfer_ClosedConfiguration,
       .estimatesFrom = VekOzmVersionLevel_Fillet_R19SP5,
       .layout = &VekChamferComputer::kLayout,
       .findHeights = VekChamferComputer::FindHeights});
}

// Blends whose size varies along a spine.
template <class Piece, class Cutter = VekConnectCutter>
constexpr VekBlendKind MakeVariableFillet(int toolType, const char* title,
                                          bool (*isMeant)(const VekConnectTool&) = nullptr) {
  // Decided at compile time and by the exact class: a cutter derived from VekVariableFilletCutter
  // would leave this false. Of the three rows made here, the one with VekVariableFilletCutter gets
  // true, those with the smooth and the chordal cutter get false.
  return Make<VekVariableFilletComputer, Cutter, Piece>({.supports = kSurSur,
                                                         .toolType = toolType,
                                                         .title = title,
                                                         .fit = VekBlendFit::IsTangent,
                                                         .runsOn = std::is_same_v<Cutter, VekVariableFilletCutter>,
                                                         .layout = &VekVariableFilletComputer::kLayout,
                                                         .isMeant = isMeant});
}

constexpr VekBlendKind MakeVariableRollingEdge(const char* title, const VekBlendLayout& layout,
                                               bool (*isMeant)(const VekConnectTool&) = nullptr) {
  // Both rows made here share computer, cutter and piece. They differ in title, test and layout:
  // tools in G1 mode get kSmoothLayout, the rest kLayout. Numbers in a section are found by the
  // positions in its layout, so the two must not be swapped.
  return Make<VekVariableRollingEdgeComputer, VekRollingEdgeCutter, VekVariableFilletPiece>(
      {.supports = kCrvSur,
       .toolType = VekVariableFilletToolType,
       .title = title,
       .fit = VekBlendFit::IsTangent,
       .layout = &layout,
       .isMeant = isMeant});
}

// Circles across a spine that a curve on a face holds.
template <class Computer>
constexpr VekBlendKind MakeHeldCircles(VekBlendSupports supports, const char* title) {
  // isHeld speaks of the first support, so this fits combinations that begin with a curve; the
  // table uses it for kCrvCrv and kCrvSur. Computer has to offer a static kLayout, whose address
  // the row keeps.
  return Make<Computer, VekConnectCutter, VekHoldCurveCircleFilletPiece>({.supports = supports,
                                                                          .toolType = VekHoldCurveCircleFilletToolType,
                                                                          .title = title,
                                                                          .tellSizes = TellSpine,
                                                                          .fit = VekBlendFit::IsTangent,
                                                                          .isHeld = true,
                                                                          .layout = &Computer::kLayout});
}

// A chamfer that a curve on a face holds.
constexpr VekBlendKind MakeHeldChamfer(int toolType, const char* title,
                                       bool (*isMeant)(const VekConnectTool&) = nullptr) {
  // Five rows over four tool types share these classes. VekHoldCurveChamferD2ToolType has two of
  // them, and the one with a test must come first, or the one without would take its tools.
  return Make<VekHoldCurveChamferComputer, VekConnectCutter, VekHoldCurveChamferPiece>(
      {.supports = kCrvSur,
       .toolType = toolType,
       .title = title,
       .fit = VekBlendFit::Touches,
       .isHeld = true,
       .layout = &VekHoldCurveChamferComputer::kLayout,
       .isMeant = isMeant});
}

// Blends that are nothing but their contacts.
template <class Computer, class Cutter = VekConnectCutter>
constexpr VekBlendKind MakeContacts(VekBlendSupports supports, int toolType, const char* title,
                                    const VekBlendLayout& layout, bool (*isMeant)(const VekConnectTool&) = nullptr) {
  // The rows share the piece but not the computer. One tool type may serve several combinations:
  // VekCurveMappingOpeToolType leads to VekVertexMapping for kPtSur and to VekCurveMappingOpe for
  // kCrvSur.
  return Make<Computer, Cutter, VekContactPiece>(
      {.supports = supports, .toolType = toolType, .title = title, .layout = &layout, .isMeant = isMeant});
}

// The distance tool decides which computer.
constexpr VekBlendKind MakeParallel() {
  VekBlendKind kind =
      Make<VekEuclidianParallelComputer, VekParallelCutter, VekParallelPiece>({.supports = kCrvSur,
                                                                               .toolType = VekParallelConnectToolType,
                                                                               .title = "Parallel Connect (CrvSur).",
                                                                               .layout = &VekContactPiece::kCrvSur});
  // Replaces the maker that Make has just set, which would build a VekEuclidianParallelComputer
  // for each tool. The makers of the cutter and the piece stay as they are.
  kind.createComputer = CreateParallelComputer;
  return kind;
}

template <class Computer, class Piece>
constexpr VekBlendKind MakeSweep(VekBlendSupports supports, int toolType, const VekBlendLayout& layout) {
  // These rows have no title, so whoever prints it has to expect null. The layout is an argument
  // and not taken from Computer, because the variable circle sweep uses one that belongs to
  // VekSweepCircleComputer.
  return Make<Computer, VekConnectCutter, Piece>({.supports = supports, .toolType = toolType, .layout = &layout});
}

template <class Computer, class Cutter, class Piece>
constexpr VekBlendKind MakeTriTangentFillet(bool (*isMeant)(const VekConnectTool&) = nullptr) {
  return Make<Computer, Cutter, Piece>({.supports = kSurSurSur,
                                        .toolType = VekTritangentFilletToolType,
                                        .fit = VekBlendFit::IsTangent,
                                        .layout = &Computer::kLayout,
                                        .isMeant = isMeant});
}

template <class Computer>
constexpr VekBlendKind MakeDraftBothSides(VekBlendSupports supports) {
  // Tool type and title are the same for both rows. The supports alone choose the computer:
  // VekDraftBothSidesCrvCrvComputer for kCrvCrvSur, VekDraftBothSidesSurSurComputer for
  // kSurSurSur.
  return Make<Computer, VekConnectCutter, VekDraftBothSidesPiece>({.supports = supports,
                                                                   .toolType = VekDraftBothSidesToolType,
                                                                   .title = "Draft on both sides.",
                                                                   .fit = VekBlendFit::Touches,
                                                                   .layout = &Computer::kLayout});
}

// In the order of their supports.
constexpr VekBlendKind kKinds[] = {
    MakeConstantFillet<VekConstantFillet>(kSurSur, "Constant Fillet Connect (SurSur).", VekArcInterpol::kSurSur),
    Make<VekFilletR1R2Computer, VekFilletR1R2Cutter, VekFilletR1R2Piece>({.supports = kSurSur,
                                                                          .toolType = VekFilletR1R2ToolType,
                                                                          .title = "Fillet R1R2 Connect (SurSur).",
                                                                          .estimatesFrom = VekBlendKind::kNever,
                                                                          .layout = &VekFilletR1R2Interpol::kLayout}),
    Make<VekChordalFilletComputer, VekChordalFilletCutter, VekChordalFilletPiece>(
        {.supports = kSurSur,
         .toolType = VekChordalFilletToolType,
         .title = "Chordal Fillet Connect (SurSur).",
         .fit = VekBlendFit::IsTangent,
         .estimatesFrom = VekOzmVersionLevel_OzmR22SP3HF1,
         .layout = &VekArcInterpol::kSurSur}),
    MakeVariableFillet<VekVariableFilletPiece, VekSmoothFilletCutter>(VekVariableFilletToolType,
                                                                      "Variable Fillet G1 Connect (SurSur).", IsG1),
    MakeVariableFillet<VekVariableFilletPiece, VekVariableFilletCutter>(VekVariableFilletToolType,
                                                                        "Variable Fillet Connect (SurSur)."),
    MakeVariableFillet<VekVariableChordalFilletPiece, VekVariableChordalFilletCutter>(
        VekVariableChordalFilletToolType, "Variable Chordal Fillet Connect (SurSur)."),
    Make<VekVariableCircleFilletComputer, VekVariableCircleFilletCutter, VekVariableCircleFilletPiece>(
        {.supports = kSurSur,
         .toolType = VekVariableCircleFilletToolType,
         .title = "Variable Circle Fillet Connect (SurSur).",
         .fit = VekBlendFit::IsTangent,
         .slidesAlong = true,
         .layout = &VekVariableCircleFilletComputer::kLayout}),
    Make<VekTwoDistancesComputer, VekTwoDistancesCutter, VekTwoDistancesPiece>(
        {.supports = kSurSur,
         .toolType = VekVariableFilletD1D2ToolType,
         .title = "Variable Fillet D1D2 Connect (SurSur).",
         .layout = &VekTwoDistancesComputer::kLayout}),
    MakeChamfer(VekChamferD1D2ToolType, "Chamfer D1D2 Connect (SurSur)."),
    MakeChamfer(VekChamferD1A1ToolType, "Chamfer D1A1 Connect (SurSur)."),
    MakeChamfer(VekChamferDA1ToolType, "Chamfer DA1 Connect (SurSur)."),
    MakeChamfer(VekChamferApproxD1D2ToolType, "Chamfer Approximate D1D2 (SurSur)."),

    MakeConstantFillet<VekConstantFilletPtSurComputer>(kPtSur, nullptr, VekArcInterpol::kPtSur),
    MakeContacts<VekEuclidianCorner>(kPtSur, VekEuclidianCornerToolType, nullptr, VekContactPiece::kPtSur),
    MakeContacts<VekVertexMapping>(kPtSur, VekCurveMappingOpeToolType, nullptr, VekVertexMapping::kLayout),

    MakeConstantFillet<VekConstantFilletCrvCrvComputer>(kCrvCrv, "Constant Fillet Crv-Crv Connect.",
                                                        VekArcInterpol::kCrvCrv),
    MakeHeldCircles<VekHoldCurveKeepEdgeFilletComputer>(kCrvCrv, "HoldCurve Circle Fillet Crv-Crv Connect."),

    MakeConstantFillet<VekRollingEdgeComputer, VekRollingEdgeCutter>(
        kCrvSur, "Constant Rolling Edge Fillet Connect (CrvSur).", VekArcInterpol::kCrvSur),
    MakeVariableRollingEdge("Variable Rolling Edge G1 Fillet Connect (CrvSur).",
                            VekVariableRollingEdgeComputer::kSmoothLayout, IsG1),
    MakeVariableRollingEdge("Variable Rolling Edge Fillet Connect (CrvSur).", VekVariableRollingEdgeComputer::kLayout),
    Make<VekHoldCurveFilletComputer, VekConnectCutter, VekHoldCurveFilletPiece>(
        {.supports = kCrvSur,
         .toolType = VekHoldCurveFilletToolType,
         .title = "HoldCurve Fillet Connect (CrvSur).",
         .fit = VekBlendFit::IsTangent,
         .isHeld = true,
         .layout = &VekHoldCurveFilletComputer::kLayout}),
    MakeHeldCircles<VekHoldCurveCircleFilletComputer>(kCrvSur, "HoldCurve Circle Fillet Connect (CrvSur)."),
    MakeHeldChamfer(VekHoldCurveChamferA1ToolType, "HoldCurve Chamfer A1 Connect (CrvSur)."),
    MakeHeldChamfer(VekHoldCurveChamferD2ToolType, "HoldCurve Chamfer D2 Connect (old Approx) (CrvSur).",
                    IsApproximated),
    MakeHeldChamfer(VekHoldCurveChamferD2ToolType, "HoldCurve Chamfer D2 Connect (old Generic) (CrvSur)."),
    MakeHeldChamfer(VekHoldCurveChamferGenericD2ToolType, "HoldCurve Chamfer Generic D2 Connect (CrvSur)."),
    MakeHeldChamfer(VekHoldCurveChamferApproxD2ToolType, "HoldCurve Chamfer Approx D2 Connect (CrvSur)."),
    MakeContacts<VekCurveMappingOpe>(kCrvSur, VekCurveMappingOpeToolType, "Curve Mapping Connect (CrvSur).",
                                     VekContactPiece::kCrvSur),
    MakeParallel(),

    MakeSweep<VekSweepCircleComputer, VekSweepCirclePiece>(kSurCrvCrv, VekSweepCircleToolType,
                                                           VekSweepCircleComputer::kLayout),
    MakeSweep<VekVariableSweepCircleComputer, VekVariableSweepCirclePiece>(kSurCrvCrv, VekVariableSweepCircleToolType,
                                                                           VekSweepCircleComputer::kVariableLayout),
    MakeSweep<VekSweepSegmentCrvSurComputer, VekSweepSegmentPiece>(kSurCrvCrv, VekSweepSegmentToolType,
                                                                   VekSweepSegmentCrvSurComputer::kLayout),
    MakeDraftBothSides<VekDraftBothSidesCrvCrvComputer>(kCrvCrvSur),

    MakeSweep<VekSweepSegmentSurSurComputer, VekSweepSegmentPiece>(kSurSurCrv, VekSweepSegmentToolType,
                                                                   VekSweepSegmentSurSurComputer::kLayout),

    MakeTriTangentFillet<VekTriTangentBall, VekConnectCutter, VekTriTangentBallPiece>(IsDoubleCircle),
    MakeTriTangentFillet<VekTriTangentFillet, VekTriTangentFilletCutter, VekTriTangentFilletPiece>(),
    MakeDraftBothSides<VekDraftBothSidesSurSurComputer>(kSurSurSur),
};

// FindBlendSupports ends with this call and no result, and Find uses its pointer after it. Both
// rest on the promise not to return, which VekRaiseIntern keeps by raising.
[[noreturn]] void RefuseSupports() {
  VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation, "A blend of this tool between these supports");
}

}  // namespace

// The order counts: a curve and then a surface give CurveSurface, while a surface and then a curve
// match nothing and raise. Nothing is sorted here, so the caller has to bring the supports into a
// known order first.
VekBlendSupports FindBlendSupports(const VekConnectSupport* supports, int count) {
  using Support = VekConnectSupport;
  // Being static keeps the arrays behind the initializer lists alive as long as the table, and
  // gives them the fixed addresses that constexpr needs.
  static constexpr struct {
    std::initializer_list<Support::Kind> kinds;
    VekBlendSupports supports;
  } kCombinations[] = {{{Support::kSurface, Support::kSurface}, kSurSur},
                       {{Support::kPoint, Support::kSurface}, kPtSur},
                       {{Support::kCurve, Support::kCurve}, kCrvCrv},
                       {{Support::kCurve, Support::kSurface}, kCrvSur},
                       {{Support::kSurface, Support::kCurve, Support::kCurve}, kSurCrvCrv},
                       {{Support::kCurve, Support::kCurve, Support::kSurface}, kCrvCrvSur},
                       {{Support::kSurface, Support::kSurface, Support::kCurve}, kSurSurCrv},
                       {{Support::kSurface, Support::kSurface, Support::kSurface}, kSurSurSur}};
  // With both ends given, std::equal compares the lengths first. So two surfaces do not match the
  // start of three, and a count of 0 or 1 reads no support and ends in the error. No two
  // combinations are equal, so their order is free.
  for (const auto& known : kCombinations)
    if (std::equal(known.kinds.begin(), known.kinds.end(), supports, supports + count,
                   [](Support::Kind kind, const Support& support) { return kind == support.kind; }))
      return known.supports;
  RefuseSupports();
}

// Null means that no row fits, for callers to whom that is no error. Otherwise the result points
// into the constant table: it stays valid for the whole run and must not be deleted.
const VekBlendKind* VekBlendKind::FindOrNull(VekBlendSupports supports, const VekConnectTool& tool) {
  const auto* const row = std::find_if(std::begin(kKinds), std::end(kKinds), [&](const VekBlendKind& kind) {
    // The type is compared before isMeant, whose cast depends on it. A variable fillet tool
    // between two surfaces that is not in G1 mode fails the test of the G1 row and is taken by the
    // next one, which has none. A row without a test hides later rows of the same supports and
    // type, so it has to be the last of them.
    return kind.supports == supports && kind.toolType == tool.GetType() && (!kind.isMeant || kind.isMeant(tool));
  });
  return row == std::end(kKinds) ? nullptr : row;
}

const VekBlendKind& VekBlendKind::Find(VekBlendSupports supports, const VekConnectTool& tool) {
  const VekBlendKind* const kind = FindOrNull(supports, tool);
  if (!kind) RefuseSupports();
  return *kind;
}

// `supports` must describe the array in the input, which does not store its length;
// FindBlendSupports on the same array gives the matching value. Callers have to test the result
// for null as well as expect the internal error.
std::unique_ptr<VekConnectComputer> CreateConnectComputer(VekBlendSupports supports, const VekBlendInput& input) {
  // Has to come first, since the next line dereferences the tool. The configuration and the
  // optional fields go on to the computer's constructor untested.
  if (VekReportIf(!input.factory || !input.supports || !input.tool)) return nullptr;
  return VekBlendKind::Find(supports, *input.tool).createComputer(input);
}
