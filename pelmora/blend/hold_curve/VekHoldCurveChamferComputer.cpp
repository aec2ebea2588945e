#include "VekHoldCurveChamferComputer.h"

#include <cmath>

#include "VekHeldChamfer.h"
#include "VekTolerance.h"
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

// A curve on the other support has no chamfer: it would lie on that support.
bool VekHoldCurveChamferComputer::CheckLength(const VekMathSetOfPointsND& track) const {
  bool isAbove = false;
  for (int k = 0; k < track.GetNumberOfPoints() && !isAbove; ++k) {
    const double* const other = track[k] + sides_.GetParam(1);
    const VekMathVector section = sides_.EvalPoint(1, track[k]) - sides_.EvalPoint(0, track[k]);
    isAbove = std::fabs(section * sides_[1].EvalNormal(other)) > tolerance_.Resolution();
  }
  return isAbove && VekHoldCurveComputer::CheckLength(track);
}
