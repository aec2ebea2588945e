#include "VekHoldCurveChamferComputer.h"

#include <cmath>

#include "VekHeldChamfer.h"
#include "VekHoldsBetween.h"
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

// The curve stands above the surface, which meets the face at an angle, and not along the section. That has its angle
// on one side of the face.
struct HeldChamferSections : AnyHeldChamfer {
  template <class Real>
  void EvalRooms(const Real* x, Real* g) const {
    const VekPlace<Real> held = VekPlaceOnCurve(sides[0], x[0]), other = VekPlaceOnSurface(sides[1], x + 1);
    const VekTriple<Real> section = other.P - held.P;
    const Real along = (held.N ^ other.N) * held.D / held.D.Norm();
    g[0] = section * other.N * Real(-1);
    g[1] = (along * along - Real(kVekLeastOpening * kVekLeastOpening)) * Real(sides[0].GetModelScale());
    g[2] = kind == VekHeldChamfer::Size::kAngle ? section * held.N * Real(value < 0 ? -1 : 1) : Real(1);
    g[3] = Real(1);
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

VekBoundConditions VekHoldCurveChamferComputer::BoundSections() const {
  const auto& tool = static_cast<const VekChamferTool&>(*tool_);
  return VekMakeBounds(sides_, HeldChamferSections{{{sides_[0], sides_[1]}, FindSize(tool), tool.GetFirstValue()}});
}

// A curve on the other support has no chamfer: it would lie on that support. The points of a track may all lie beside
// the place where it stands clear of that.
bool VekHoldCurveChamferComputer::CheckLength(const VekMathSetOfPointsND& track) const {
  const auto isAbove = [this](const double* x) {
    const VekMathVector section = sides_.EvalPoint(1, x) - sides_.EvalPoint(0, x);
    return std::fabs(section * sides_[1].EvalNormal(x + sides_.GetParam(1))) > tolerance_.Resolution();
  };
  const int count = track.GetNumberOfPoints();
  bool isAnyAbove = false;
  for (int k = 0; k < count && !isAnyAbove; ++k) isAnyAbove = isAbove(track[k]);
  double x[VekHeldChamfer::kUnknowns], tangent[VekHeldChamfer::kUnknowns];
  for (int k = 1; k < count && !isAnyAbove; ++k)
    isAnyAbove = !VekHoldsBetween(
        [&](double share) { return !EvalBetween(track[k - 1], track[k], share, x, tangent) || !isAbove(x); });
  return isAnyAbove && VekHoldCurveComputer::CheckLength(track);
}
