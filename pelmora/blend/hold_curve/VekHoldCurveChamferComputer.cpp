#include "VekHoldCurveChamferComputer.h"

#include "VekHeldEquation.h"
#include "pelmora/blend/VekChamferTool.h"

namespace {

enum class Measure { kAngle, kDistance, kOffset };

// (t, u, v): the section lies across the line where the tangent planes meet.
struct HeldChamfer {
  static constexpr int kUnknowns = 3;
  VekBlendSide sides[2];
  Measure measure;
  double value;
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real> held = VekPlaceOnCurve(sides[0], x[0]), other = VekPlaceOnSurface(sides[1], x + 1);
    const VekTriple<Real> section = other.P - held.P, line = held.N ^ other.N, along = line.Unit();
    f[0] = section * along;
    if (measure == Measure::kAngle)
      f[1] = section * (held.N * Real(std::cos(value)) - (held.N ^ along) * Real(std::sin(value)));
    else
      f[1] = section * (measure == Measure::kDistance ? held.N : other.N ^ along) - line.Norm() * Real(value);
  }
  // How high the curve stands above the surface; and an angle tells a direction, not a line.
  double GetRoom(const double* x) const {
    const VekPlace<double> held = VekPlaceOnCurve(sides[0], x[0]), other = VekPlaceOnSurface(sides[1], x + 1);
    const VekTriple<double> section = other.P - held.P;
    const double height = -(section * other.N);
    if (measure != Measure::kAngle) return height;
    const VekTriple<double> inFace = held.N ^ (held.N ^ other.N).Unit();
    return std::min(height, section * (held.N * std::sin(value) + inFace * std::cos(value)));
  }
};

Measure FindMeasure(const VekChamferTool& tool) {
  switch (tool.GetType()) {
    case VekHoldCurveChamferA1ToolType:
      return Measure::kAngle;
    case VekHoldCurveChamferApproxD2ToolType:
      return Measure::kOffset;
    case VekHoldCurveChamferD2ToolType:  // older than the two others, and either of them
      return tool.GetStatusOfApproxChamferMode() ? Measure::kOffset : Measure::kDistance;
    default:
      return Measure::kDistance;
  }
}

}  // namespace

const VekBlendLayout VekHoldCurveChamferComputer::kLayout = {9, 3, {{0, 3}, {1, 6}, {}}};

std::unique_ptr<VekConnectEquation> VekHoldCurveChamferComputer::CreateEquation(double) const {
  const auto& tool = static_cast<const VekChamferTool&>(*tool_);
  return std::make_unique<VekHeldEquation<HeldChamfer>>(
      configuration_, tolerance_, HeldChamfer{{sides_[0], sides_[1]}, FindMeasure(tool), tool.GetFirstValue()});
}
