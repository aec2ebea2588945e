/*
 * Turns the type of a blend tool into a constant row of functions that build the computer, the
 * cutter and the piece of a blend between two surfaces. Callers get the row from Find and call its
 * makers with that same tool. The computer comes before the cutter, which takes it as an argument.
 */
#include "VekSurSurBlendKind.h"

#include "VekBlendArc.h"
#include "VekConstantFillet.h"
#include "VekConstantFilletCutterSurSur.h"
#include "VekConstantFilletPieceSurSurCx2.h"
#include "VekFactoryTools.h"
#include "pelmora/blend/VekConstantFilletTool.h"

namespace {

// The three makers of a kind from its classes, whose constructors all take the same.
template <class Tool, class Computer, class Cutter, class Piece>
constexpr VekSurSurBlendKind MakeKind(int toolType, const char* name, int unknowns) {
  // The values follow the order of the struct's fields. The lambdas capture nothing, so they
  // convert to plain function pointers and the row stays a constant expression.
  return {toolType,
          name,
          unknowns,
          [](const VekFilletInput& input) -> std::unique_ptr<VekConnectComputer> {
            return std::make_unique<Computer>(input);
          },
          [](VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekConnectComputer& computer,
             const VekConnectTool& tool) -> std::unique_ptr<VekConnectCutter> {
            // The cast is unchecked: it holds only while `Tool` is the class that reports this
            // row's `toolType`.
            return std::make_unique<Cutter>(factory, configuration, computer, static_cast<const Tool&>(tool));
          },
          [](VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekConnectSupport* supports,
             const VekConnectTool& tool, int track, VekBlendArc arc) -> std::unique_ptr<VekConnectPieceCx2> {
            return std::make_unique<Piece>(factory, configuration, supports, static_cast<const Tool&>(tool), track,
                                           std::move(arc));
          }};
}
// All three makers are null together, since Find tests only the first.
constexpr VekSurSurBlendKind Missing(int toolType, const char* name) {
  return {toolType, name, 0, nullptr, nullptr, nullptr};
}

// The first row of a type wins, so a second one would never be reached. Names may repeat, as for
// the chamfers.
constexpr VekSurSurBlendKind kKinds[] = {
    MakeKind<VekConstantFilletTool, VekConstantFillet, VekConstantFilletCutterSurSur, VekConstantFilletPieceSurSurCx2>(
        VekConstantFilletToolType, "VekConstantFillet", 4),
    Missing(VekVariableFilletToolType, "VekVariableFilletComputer"),
    Missing(VekChamferD1D2ToolType, "VekChamferGeneralComputer"),
    Missing(VekChamferD1A1ToolType, "VekChamferGeneralComputer"),
    Missing(VekChamferDA1ToolType, "VekChamferGeneralComputer"),
    Missing(VekChamferApproxD1D2ToolType, "VekChamferGeneralComputer"),
    Missing(VekVariableCircleFilletToolType, "VekVariableCircleFilletComputer"),
    Missing(VekFilletR1R2ToolType, "VekFilletR1R2Computer"),
    Missing(VekChordalFilletToolType, "VekChordalFilletComputer"),
    Missing(VekVariableChordalFilletToolType, "VekVariableChordalFilletComputer"),
    Missing(VekVariableFilletD1D2ToolType, "VekVariableFilletD1D2Computer"),
};

}  // namespace

const VekSurSurBlendKind& VekSurSurBlendKind::Find(const VekConnectTool& tool) {
  for (const VekSurSurBlendKind& kind : kKinds) {
    if (kind.toolType != tool.GetType()) continue;
    // A chordal fillet, for example, matches its row but has a null maker, so its name is reported
    // here.
    if (!kind.createComputer) VekNotBuiltYet(kind.name);
    return kind;
  }
  // Reached only when no row has the tool's type.
  VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation, "A blend of this tool between two surfaces");
}
