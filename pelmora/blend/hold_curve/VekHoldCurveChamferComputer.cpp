#include "VekHoldCurveChamferComputer.h"

#include <cmath>

#include "VekHeldChamfer.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekChamferTool.h"

namespace {

VekHeldChamfer::Size FindSize(const VekChamferTool& tool) {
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

// Bounds the conditions of a chamfer: met wherever these are, and elsewhere, too. Free of divisions by the length of
// `line`, so that cells in which the planes may be parallel are bounded as well.
struct AnyHeldChamfer {
  static constexpr int kUnknowns = VekHeldChamfer::kUnknowns;
  VekBlendSide sides[2];
  VekHeldChamfer::Size kind;
  double value;
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    constexpr double kClear = 10;  // the line hardly turns in a cell where it is so much longer than it strays
    const VekPlace<Real> held = VekPlaceOnCurve(sides[0], x[0]), other = VekPlaceOnSurface(sides[1], x + 1);
    const VekTriple<Real> section = other.P - held.P, line = held.N ^ other.N;
    const Real rise = section * held.N;
    switch (kind) {
      case VekHeldChamfer::Size::kAngle:
        if (const Real square = line * line; square.value > kClear * square.GetReach())
          f[0] = rise * VekSqrt(square) * Real(std::cos(value)) - section * (held.N ^ line) * Real(std::sin(value));
        else  // on a cone, whichever way the line runs
          f[0] = rise * rise - section * section * Real(std::sin(value) * std::sin(value));
        break;
      case VekHeldChamfer::Size::kDistance:
        f[0] = rise - line.Norm() * Real(value);
        break;
      case VekHeldChamfer::Size::kOffset:
        f[0] = section * (other.N ^ line) - line * line * Real(value);
    }
    f[1] = section * line;
  }
};

}  // namespace

const VekBlendLayout VekHoldCurveChamferComputer::kLayout = {9, 3, {{0, 3}, {1, 6}, {}}};

std::unique_ptr<VekConnectEquation> VekHoldCurveChamferComputer::CreateEquation(double) const {
  const auto& tool = static_cast<const VekChamferTool&>(*tool_);
  return std::make_unique<VekHeldEquation<VekHeldChamfer>>(
      configuration_, tolerance_, VekHeldChamfer{{sides_[0], sides_[1]}, FindSize(tool), tool.GetFirstValue()});
}

VekBoundConditions VekHoldCurveChamferComputer::BoundSearchConditions() const {
  const auto& tool = static_cast<const VekChamferTool&>(*tool_);
  return VekMakeBounds(sides_, AnyHeldChamfer{{sides_[0], sides_[1]}, FindSize(tool), tool.GetFirstValue()});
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
