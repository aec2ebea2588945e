#include "VekChamferComputer.h"

#include <algorithm>
#include <cmath>

#include "VekConnectSupport.h"
#include "VekConstantFilletEquationR1R2.h"
#include "VekMathConstants.h"
#include "VekSurSurEquation.h"
#include "pelmora/framework/VekRaiseInput.h"

namespace {

// Across the line where the tangent planes meet, each contact stands at its setback from it.
struct Chamfer {
  static constexpr double kLeastSine = 0.05;  // of a section's angle with the second support: it would hardly arrive
  static constexpr int kUnknowns = 4;
  VekBlendSide sides[2];
  int type;  // VekConnectToolType
  double first, second;

  // From the sine and cosine of the angle between the normals.
  template <class Real>
  void FindSetbacks(const Real& sine, const Real& cosine, Real* setbacks) const {
    if (type == VekChamferD1D2ToolType) {
      setbacks[0] = Real(first), setbacks[1] = Real(second);
      return;
    }
    // A triangle with `second` as the angle at the first contact: the law of sines.
    const Real opposite = Real(std::sin(second)), rest = sine * Real(std::cos(second)) - cosine * opposite;
    const Real ratio = Real(first) / (type == VekChamferD1A1ToolType ? VekAtLeast(rest, kLeastSine) : sine);
    setbacks[0] = rest * ratio, setbacks[1] = opposite * ratio;
  }
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    constexpr double kLeastSquare = 1e-20;  // between parallel planes there is no such line: the contacts would be one
    const VekPlace<Real> a = VekPlaceOnSurface(sides[0], x), b = VekPlaceOnSurface(sides[1], x + 2);
    const VekTriple<Real> along = a.N ^ b.N;
    const Real cosine = a.N * b.N, sine = VekSqrt(along * along + Real(kLeastSquare));
    Real setbacks[2];
    FindSetbacks(sine, cosine, setbacks);
    VekCoincide(a.P - (b.N - a.N * cosine) * (setbacks[0] / sine),
                b.P - (a.N - b.N * cosine) * (setbacks[1] / sine) + b.N * (VekIsOneNormal(a.N, b.N) * setbacks[1]), f);
  }
  double GetRoom(double sine, double cosine) const {
    const bool hasAngle = type == VekChamferD1A1ToolType || type == VekChamferDA1ToolType;
    return hasAngle ? sine * std::cos(second) - cosine * std::sin(second) - kLeastSine : 1;
  }
  double GetRoom(const double* x) const {
    const VekPlace<double> a = VekPlaceOnSurface(sides[0], x), b = VekPlaceOnSurface(sides[1], x + 2);
    return GetRoom((a.N ^ b.N).Norm(), a.N * b.N);
  }
};

}  // namespace

VekChamferComputer::VekChamferComputer(const VekBlendInput& input) : VekConnectComputer(kLayout, input) {
  const double first = GetTool().GetFirstValue(), second = GetTool().GetSecondValue();
  const bool hasAngle = GetTool().GetType() == VekChamferD1A1ToolType || GetTool().GetType() == VekChamferDA1ToolType;
  CheckBall(first);
  if (!hasAngle)
    CheckBall(second);
  else if (!(second > 0 && second < VekPI))
    VekRaiseInput(VekGeoOpeInputError::InvalidArgument, "angle", "VekChamferTool", "VekConnect");
}

double VekChamferComputer::GetSize(const VekChamferTool& tool) {
  switch (tool.GetType()) {
    case VekChamferD1A1ToolType:
      return tool.GetFirstValue();
    case VekChamferDA1ToolType:
      return tool.GetFirstValue() / 2;
    default:
      return (tool.GetFirstValue() + tool.GetSecondValue()) / 2;
  }
}

void VekChamferComputer::FindHeights(const VekConnectTool& tool, double cosine, double* heights) {
  const auto& values = static_cast<const VekChamferTool&>(tool);
  heights[0] = values.GetFirstValue(), heights[1] = values.GetSecondValue();
  if (values.GetType() == VekChamferApproxD1D2ToolType) return;
  const double sine = std::sqrt(1 - cosine * cosine);
  double setbacks[2];
  Chamfer{{}, values.GetType(), heights[0], heights[1]}.FindSetbacks(sine, cosine, setbacks);
  for (int i = 0; i < 2; ++i) heights[i] = (setbacks[1 - i] + cosine * setbacks[i]) / sine;
}

std::unique_ptr<VekConnectEquation> VekChamferComputer::CreateEquation(double part) const {
  const int type = GetTool().GetType();
  const bool areLengths = type == VekChamferD1D2ToolType || type == VekChamferApproxD1D2ToolType;
  const double first = part * GetTool().GetFirstValue(), second = (areLengths ? part : 1) * GetTool().GetSecondValue();
  // The contacts are the feet of a place above both supports, as with a ball of two radii.
  if (type == VekChamferApproxD1D2ToolType)
    return std::make_unique<VekConstantFilletEquationR1R2>(configuration_, supports_[0].surface,
                                                           supports_[0].orientation, supports_[1].surface,
                                                           supports_[1].orientation, first, second, tolerance_);
  return std::make_unique<VekSurSurEquation<Chamfer>>(configuration_, tolerance_,
                                                      Chamfer{{sides_[0], sides_[1]}, type, first, second});
}

VekSectionTest VekChamferComputer::TellSections() const {
  return [this](const VekSectionCells& cells) {
    const Chamfer chamfer{{}, GetTool().GetType(), GetTool().GetFirstValue(), GetTool().GetSecondValue()};
    const auto hasRoom = [&](double angle) { return chamfer.GetRoom(std::sin(angle), std::cos(angle)) >= 0; };
    const bool canMeet = cells.CanMeet([&](double& angle, double* low, double* high) {
      if (!hasRoom(angle)) {
        // The widest sections stand where there just begins to be some.
        if (!hasRoom(cells.mostAngle)) return false;
        angle = chamfer.second + std::asin(Chamfer::kLeastSine);
      }
      FindHeights(GetTool(), std::cos(angle), low);
      std::copy_n(low, 2, high);
      return true;
    });
    // At a distance and an angle, sections grow beyond all bounds as the angle between the supports shrinks to theirs.
    constexpr double kNarrow = 0.6, kClose = 0.2;
    if (canMeet && chamfer.type == VekChamferD1A1ToolType && cells.mostAngle - cells.leastAngle < kNarrow &&
        cells.leastAngle < chamfer.second + kClose)
      hasMetWide_ = true;
    return canMeet;
  };
}

void VekChamferComputer::FinishTracks() {
  if (HasInputInit() || GetTool().GetType() != VekChamferD1A1ToolType) return;
  const double reach = (std::fabs(std::tan(GetTool().GetSecondValue())) + 2) * std::fabs(GetTool().GetFirstValue());
  const auto isFar = [&](const VekBlendTrack& track) {
    for (int k = 0; k < track.points->GetNumberOfPoints(); ++k) {
      const double* const x = (*track.points)[k];
      if ((sides_.EvalPoint(0, x) - sides_.EvalPoint(1, x)).Norm() < reach) return false;
    }
    return true;
  };
  std::vector<bool> areFar;
  for (const VekBlendTrack& track : tracks_) areFar.push_back(isFar(track));
  if (std::find(areFar.begin(), areFar.end(), false) != areFar.end()) RemoveTracks(areFar);
}
