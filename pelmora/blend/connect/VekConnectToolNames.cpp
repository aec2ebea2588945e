/*
 * Finds the name of a blend tool for dumps and the prefix for its records. Two kinds depend on a
 * mode as well as on the type and are settled first: variable fillets in G1 mode, and the D2
 * chamfer with a hold curve. The others are looked up by type in a table.
 */
#include "VekConnectToolNames.h"

#include "VekDebugTrace.h"
#include "VekOzmOutput.h"
#include "pelmora/blend/VekChamferTool.h"
#include "pelmora/blend/VekVariableFilletTool.h"

VekConnectToolNames VekConnectToolNames::Find(const VekConnectTool& tool) {
  // The strings are literals, so the pointers handed out stay valid after the call and are not to
  // be freed. The search ends at the first match, so a second row for a type would have no effect.
  static constexpr struct {
    int type;
    VekConnectToolNames names;
  } kNames[] = {
      {VekConstantFilletToolType, {"VekConstantFilletToolType", "_ConstFil"}},
      {VekVariableFilletToolType, {"VekVariableFilletToolType", "_VarFil"}},
      {VekChamferD1D2ToolType, {"VekChamferD1D2ToolType", "_ChamfD1D2"}},
      {VekChamferD1A1ToolType, {"VekChamferD1A1ToolType", "_ChamfD1A1"}},
      {VekChamferDA1ToolType, {"VekChamferDA1ToolType", "_ChamfDA1"}},
      {VekEuclidianParallelToolType, {"VekEuclidianParallelToolType", "_EuclidParallel"}},
      {VekEuclidianCornerToolType, {"VekEuclidianCornerToolType", "_EuclidCorner"}},
      {VekCurveMappingOpeToolType, {"VekCurveMappingOpeToolType", "_CurveMapOpe"}},
      {VekVariableCircleFilletToolType, {"VekVariableCircleFilletToolType", "_VarCircFil"}},
      {VekParallelConnectToolType, {"VekParallelConnectToolType", "_Parallel"}},
      {VekSweepSegmentToolType, {"VekSweepSegmentToolType", "_SweepSeg"}},
      {VekSweepCircleToolType, {"VekSweepCircleToolType", "_SweepCirc"}},
      {VekDraftBothSidesToolType, {"VekDraftBothSidesToolType", "_DraftBothSides"}},
      {VekHoldCurveCircleFilletToolType, {"VekHoldCurveCircleFilletToolType", "_HoldCrvCircFil"}},
      {VekFilletR1R2ToolType, {"VekFilletR1R2ToolType", "_FilR1R2"}},
      {VekChordalFilletToolType, {"VekChordalFilletToolType", "_ChordFil"}},
      {VekVariableSweepCircleToolType, {"VekVariableSweepCircleToolType", "_VarSweepCirc"}},
      {VekVariableChordalFilletToolType, {"VekVariableChordalFilletToolType", "_VarChordFil"}},
      {VekVariableFilletD1D2ToolType, {"VekVariableFilletD1D2ToolType", "_VarChordFilD1D2"}},
      {VekTritangentFilletToolType, {"VekTritangentFilletToolType", "_TriTanFil"}},
      {VekHoldCurveChamferA1ToolType, {"VekHoldCurveChamferA1ToolType", "_HoldCrvChamfA1"}},
      {VekHoldCurveFilletToolType, {"VekHoldCurveFilletToolType", "_HoldCrvFil"}},
      {VekChamferApproxD1D2ToolType, {"VekChamferApproxD1D2ToolType", "_ChamfApproxD1D2"}},
      {VekHoldCurveChamferGenericD2ToolType, {"VekHoldCurveChamferGenericD2ToolType", "_HoldCrvChamfGenericD2"}},
      {VekHoldCurveChamferApproxD2ToolType, {"VekHoldCurveChamferApproxD2ToolType", "_HoldCrvChamfApproxD2"}}};
  // Has to come before the table, where VekVariableFilletToolType would match and give "_VarFil"
  // instead of "_VarFilG1". The cast goes by class, so it also catches tools of derived classes,
  // whatever type they report.
  const auto* const fillet = dynamic_cast<const VekVariableFilletTool*>(&tool);
  if (fillet && fillet->GetContinuityMode() == VekVariableFilletTool::G1)
    return {"VekVariableFilletToolType (G1 mode)", "_VarFilG1"};
  // This type has no row in the table, so the block returns in either case. The warning goes out
  // at each call.
  if (tool.GetType() == VekHoldCurveChamferD2ToolType) {
    VekGetDebugTrace() << "!!! WARNING: The chamfer D2 tool type has been superseded by the chamfer generic D2 tool "
                          "type.\n";
    const auto* const chamfer = dynamic_cast<const VekChamferTool*>(&tool);
    // A tool of this type that is no VekChamferTool counts as generic.
    if (chamfer && chamfer->GetStatusOfApproxChamferMode())
      return {"VekHoldCurveChamferD2ToolType (old Approx)", "_HoldCrvChamfD2Old"};
    return {"VekHoldCurveChamferD2ToolType (old Generic)", "_HoldCrvChamfD2Generic"};
  }
  for (const auto& [type, names] : kNames)
    if (type == tool.GetType()) return names;
  return {"Type of tool unknown", ""};
}
