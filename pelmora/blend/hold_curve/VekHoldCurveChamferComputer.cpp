#include "VekHoldCurveChamferComputer.h"

#include "VekHeldChamfer.h"
#include "pelmora/blend/VekChamferTool.h"

static VekHeldChamfer::Size FindSize(const VekChamferTool& tool) {
  switch (tool.GetType()) {
    case VekHoldCurveChamferA1ToolType:
      return VekHeldChamfer::Size::kAngle;
    case VekHoldCurveChamferApproxD2ToolType:
      return VekHeldChamfer::Size::kOffset;
    case VekHoldCurveChamferD2ToolType:  // older than the two others, and either of them
      return tool.GetStatusOfApproxChamferMode() ? VekHeldChamfer::Size::kOffset : VekHeldChamfer::Size::kDistance;
    default:
      return VekHeldChamfer::Size::kDistance;
  }
}

const VekBlendLayout VekHoldCurveChamferComputer::kLayout = {9, 3, {{0, 3}, {1, 6}, {}}};

std::unique_ptr<VekConnectEquation> VekHoldCurveChamferComputer::CreateEquation(double) const {
  const auto& tool = static_cast<const VekChamferTool&>(*tool_);
  return std::make_unique<VekHeldEquation<VekHeldChamfer>>(
      configuration_, tolerance_, VekHeldChamfer{{sides_[0], sides_[1]}, FindSize(tool), tool.GetFirstValue()});
}
