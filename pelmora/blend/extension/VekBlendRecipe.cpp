#include "VekBlendRecipe.h"

#include "VekChamferSurface.h"
#include "VekCurve.h"
#include "VekFilletSurface.h"
#include "VekLaw.h"
#include "pelmora/blend/VekChamferTool.h"
#include "pelmora/blend/VekChordalFilletTool.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/blend/VekVariableChordalFilletTool.h"
#include "pelmora/blend/VekVariableCircleFilletTool.h"
#include "pelmora/blend/VekVariableFilletTool.h"

static std::unique_ptr<VekConnectTool> MakeTool(const VekBlendSurface& blend, VekSoftwareConfiguration* configuration) {
  if (const auto* const chamfer = dynamic_cast<const VekChamferSurface*>(&blend)) {
    int kind;
    double first, second;
    chamfer->GetDefinition(kind, first, second);
    return std::make_unique<VekChamferTool>(configuration, first, second, kind);
  }
  const auto* const fillet = dynamic_cast<const VekFilletSurface*>(&blend);
  const VekFilletDescription* const made = fillet ? fillet->GetDescription() : nullptr;
  if (!made) return nullptr;
  switch (made->kind) {
    case 0:
      return std::make_unique<VekVariableFilletTool>(configuration, made->spine, made->firstLaw, made->secondLaw);
    case 1:
      return std::make_unique<VekConstantFilletTool>(configuration, fillet->GetRadius());
    case 3:
      return std::make_unique<VekVariableCircleFilletTool>(configuration, made->spine, made->secondCurve,
                                                           made->firstLaw, made->secondLaw);
    case 7:
      return std::make_unique<VekChordalFilletTool>(configuration, made->chord);
    case 8:
      return std::make_unique<VekVariableChordalFilletTool>(configuration, made->spine, made->firstLaw,
                                                            made->secondLaw);
    default:
      return nullptr;
  }
}

VekBlendRecipe::VekBlendRecipe(const VekBlendSurface& blend, VekSoftwareConfiguration* configuration) {
  if (blend.GetNumberOfSupports() != 2) return;
  for (int i = 0; i < 2; ++i) {
    int side;
    auto* const surface = dynamic_cast<VekSurface*>(blend.GetSupport(i, side));
    if (!surface) return;
    supports[i].SetSurface(surface, side);
  }
  tool = MakeTool(blend, configuration);
}

VekBlendRecipe::~VekBlendRecipe() = default;
