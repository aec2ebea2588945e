#include "VekChamferComputer.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "VekConnectSupport.h"
#include "VekConstantFilletEquationR1R2.h"
#include "VekMathConstants.h"
#include "VekMathMarchingDiagnostic.h"
#include "VekSectionSearch.h"
#include "VekSurSurEquation.h"
#include "VekTolerance.h"
#include "VekTrackCutter.h"
#include "pelmora/framework/VekRaiseInput.h"

namespace {

// Across the line where the tangent planes meet, each contact stands at its setback from it.
struct Chamfer {
  static constexpr int kUnknowns = 4;
  VekBlendSide sides[2];
  int type;  // VekConnectToolType
  double first, second;
  // The least sine of the angle between a section and the second support. With a distance and an angle, the section
  // grows without bound as that angle closes.
  double leastSine = 1e-4;

  bool HasAngle() const { return type == VekChamferD1A1ToolType || type == VekChamferDA1ToolType; }
  // From the sine and cosine of the angle between the normals.
  template <class Real>
  void FindSetbacks(const Real& sine, const Real& cosine, Real* setbacks) const {
    if (type == VekChamferD1D2ToolType) {
      setbacks[0] = Real(first), setbacks[1] = Real(second);
      return;
    }
    // A triangle with `second` as the angle at the first contact: the law of sines.
    const Real opposite = Real(std::sin(second)), rest = sine * Real(std::cos(second)) - cosine * opposite;
    const Real ratio = Real(first) / (type == VekChamferD1A1ToolType ? VekAtLeast(rest, leastSine) : sine);
    setbacks[0] = rest * ratio, setbacks[1] = opposite * ratio;
  }
  // The least angle between the normals at which a section is not wider than `width`.
  double FindLeastAngle(double width) const {
    if (!HasAngle()) return 0;
    const double most = type == VekChamferD1A1ToolType ? first / width : 0;  // of the sines in the triangle
    return std::atan2(std::sin(second), std::cos(second) - most);
  }
  // The contacts stand at `first` and `second`. A section may touch both supports where these have one tangent plane.
  // The normals do not tell its direction there, but its contacts do: a little of that direction changes no solution.
  template <class Real>
  void FindGapOfSetbacks(const VekPlace<Real>& a, const VekPlace<Real>& b, Real* f) const {
    constexpr double kOfContacts = 1e-3, kLeastSquare = 1e-24;
    const Real cosine = a.N * b.N;
    const VekTriple<Real> way = (a.P - b.P) * Real(kOfContacts / ((first + second) * (first + second)));
    const VekTriple<Real> way1 = way * (Real(first) + cosine * Real(second)),
                          way2 = way * (Real(second) + cosine * Real(first)),
                          out1 = b.N - a.N * cosine + way1 - a.N * (way1 * a.N),
                          out2 = a.N - b.N * cosine - way2 + b.N * (way2 * b.N);
    const Real square2 = out2 * out2 + Real(kLeastSquare);
    VekCoincide(a.P - out1 * (Real(first) / VekSqrt(out1 * out1 + Real(kLeastSquare))),
                // Contacts that are one have no direction at all, and are no section.
                b.P - out2 * (Real(second) / VekSqrt(square2)) + b.N * (Real(kLeastSquare * second) / square2), f);
  }
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real> a = VekPlaceOnSurface(sides[0], x), b = VekPlaceOnSurface(sides[1], x + 2);
    if (type == VekChamferD1D2ToolType) return FindGapOfSetbacks(a, b, f);
    const VekTriple<Real> along = a.N ^ b.N;
    const Real cosine = a.N * b.N, sine = VekSqrt(along * along + Real(kVekLeastSquare));
    Real setbacks[2];
    FindSetbacks(sine, cosine, setbacks);
    VekCoincide(a.P - (b.N - a.N * cosine) * (setbacks[0] / sine),
                b.P - (a.N - b.N * cosine) * (setbacks[1] / sine) + b.N * (VekIsOneNormal(a.N, b.N) * setbacks[1]), f);
  }
  // The sine of the angle between a section and the second support.
  double FindSine(const double* x) const {
    const VekTriple<double> a = VekPlaceOnSurface(sides[0], x).N, b = VekPlaceOnSurface(sides[1], x + 2).N;
    return (a ^ b).Norm() * std::cos(second) - a * b * std::sin(second);
  }
  // A section of a given width may lie in the second support for a moment: its first contact touches the edge there.
  double GetRoom(const double* x) const {
    constexpr double kTouching = 1e-9;
    if (type == VekChamferD1D2ToolType) {
      const VekPlace<double> a = VekPlaceOnSurface(sides[0], x), b = VekPlaceOnSurface(sides[1], x + 2);
      return (a.P - b.P) * (b.N - a.N) / leastSine;
    }
    const double least = HasAngle() ? FindSine(x) + (type == VekChamferDA1ToolType ? kTouching : -leastSine) : 1;
    return least * sides[0].GetModelScale();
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
    return std::make_unique<VekConstantFilletEquationR1R2>(configuration_, sides_.begin(), first, second, tolerance_);
  return std::make_unique<VekSurSurEquation<Chamfer>>(configuration_, tolerance_,
                                                      Chamfer{{sides_[0], sides_[1]}, type, first, second});
}

VekSectionTest VekChamferComputer::TellSections() const {
  const VekChamferTool& tool = GetTool();
  const Chamfer chamfer{{}, tool.GetType(), tool.GetFirstValue(), tool.GetSecondValue()};
  return [&tool, chamfer, sine = std::sin(tool.GetSecondValue())](const VekSectionCells& cells) {
    const VekMathVector gap = cells.middles[1] - cells.middles[0], &normal = cells.normals[0];
    const double stray = cells.reaches[0] + cells.reaches[1], widest = gap.Norm() + stray;
    if (chamfer.HasAngle() && std::fabs(gap * normal - gap.Norm() * sine) > cells.GetExtent(0, normal) +
                                                                                cells.GetExtent(1, normal) +
                                                                                stray * sine + widest * cells.turns[0])
      return false;
    const double least = chamfer.FindLeastAngle(widest);
    return cells.mostAngle >= least && cells.CanMeet([&](double& angle, double* low, double* high) {
      angle = std::max(angle, least);
      FindHeights(tool, std::cos(angle), low);
      std::copy_n(low, 2, high);
      return true;
    });
  };
}

// A slight turn of the supports moves the far end of a wide section a long way: many places may be one.
int VekChamferComputer::GetPatience() const {
  constexpr int kForWideOnes = 12000;
  return GetTool().GetType() == VekChamferD1A1ToolType ? kForWideOnes : VekSectionSearch::kPatienceWithChords;
}

// A search on borders cannot exclude sections that are too wide, and takes very long for them.
void VekChamferComputer::FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) {
  constexpr double kLeastSine = 0.05;
  const VekChamferTool& tool = GetTool();
  std::unique_ptr<VekConnectEquation> whole;
  if (tool.GetType() == VekChamferD1A1ToolType)
    whole = std::exchange(
        system_,
        std::make_unique<VekSurSurEquation<Chamfer>>(
            configuration_, tolerance_,
            Chamfer{{sides_[0], sides_[1]}, tool.GetType(), tool.GetFirstValue(), tool.GetSecondValue(), kLeastSine}));
  VekConnectComputer::FindStarts(domain, starts);
  if (whole) system_ = std::move(whole);
}

int VekChamferComputer::Run() {
  const int code = VekConnectComputer::Run();
  if (GetTool().GetType() != VekChamferDA1ToolType) return code;
  // Sections that lie in the second support all along are no chamfer.
  const Chamfer chamfer{
      {sides_[0], sides_[1]}, VekChamferDA1ToolType, GetTool().GetFirstValue(), GetTool().GetSecondValue()};
  std::vector<bool> areFlat;
  for (const VekBlendTrack& track : tracks_) {
    int k = 0;
    while (k < track.points->GetNumberOfPoints() && chamfer.FindSine((*track.points)[k]) < chamfer.leastSine) ++k;
    areFlat.push_back(k == track.points->GetNumberOfPoints());
  }
  RemoveTracks(areFlat);
  return code;
}

// A section that touches both supports where these have one tangent plane may be the end of a chamfer. All others in
// that plane meet the conditions, too: only the track just before shows which one it is.
void VekChamferComputer::SettleWhereTouching(VekBlendTrack& track, bool atEnd) const {
  constexpr double kBefore = 10;  // resolutions
  const VekMathSetOfPointsNDWithVectors& points = *track.points;
  const int last = points.GetNumberOfPoints() - 1, inwards = atEnd ? -1 : 1;
  const double before = kBefore * tolerance_.Resolution();
  const auto measureSine = [this](const double* x) {
    return (sides_[0].EvalNormal(x) ^ sides_[1].EvalNormal(x + 2)).Norm();
  };
  int inner = atEnd ? last : 0;
  double end[4], way = 0;
  points.GetPoint(inner, end);
  if (!system_->IsSingularPoint(end)) return;
  while (way <= 4 * before && inner + inwards >= 0 && inner + inwards <= last)
    inner += inwards, way = MeasureMove(end, points[inner]);
  if (way <= 4 * before) return;
  double x[4], tangent[4], beside[4], besideTangent[4];
  if (!GetCutter().EvalBetween(end, points[inner], before / way, x, tangent) ||
      !GetCutter().EvalBetween(end, points[inner], 2 * before / way, beside, besideTangent))
    return;
  double square = 0, steepest = 0;
  for (int k = 0; k < 4; ++k) square += (beside[k] - x[k]) * (beside[k] - x[k]);
  double step = std::sqrt(square) * measureSine(x) / (measureSine(beside) - measureSine(x));
  // The track may also pass such a place and end there at a seam.
  for (int k = 0; k < 4; ++k)
    if (std::min(end[k] - domain_.GetMin(k), domain_.GetMax(k) - end[k]) <= tolerance_.Epsg() &&
        std::fabs(tangent[k]) > steepest)
      steepest = std::fabs(tangent[k]), step = std::fabs((end[k] - x[k]) / tangent[k]);
  if (!(step > 0 && step < 4 * before)) return;
  for (int k = 0; k < 4; ++k) end[k] = x[k] - step * tangent[k], tangent[k] *= inwards;
  track.Shorten(atEnd ? 0 : inner - 1, atEnd ? inner + 1 : last);
  const int settled = atEnd ? inner + 1 : 0;
  track.points->ReplacePoint(settled, end), track.points->ReplaceVector(settled, tangent);
  (atEnd ? track.endDiagnostic : track.startDiagnostic) = VekMathStopBySingularPoint;
}

// Chamfers of a distance and an angle that are wide all along are none that anybody wants. Behind a seam a narrow one
// may continue as a wide piece.
void VekChamferComputer::FinishTracks() {
  if (GetTool().GetType() == VekChamferD1D2ToolType)
    for (VekBlendTrack& track : tracks_)
      for (const bool atEnd : {false, true}) SettleWhereTouching(track, atEnd);
  if (HasInputInit() || GetTool().GetType() != VekChamferD1A1ToolType) return;
  const double reach = (std::fabs(std::tan(GetTool().GetSecondValue())) + 2) * std::fabs(GetTool().GetFirstValue());
  const auto isFar = [&](const VekBlendTrack& track) {
    for (int k = 0; k < track.points->GetNumberOfPoints(); ++k) {
      const double* const x = (*track.points)[k];
      if ((sides_.EvalPoint(0, x) - sides_.EvalPoint(1, x)).Norm() < reach) return false;
    }
    return true;
  };
  const auto areConnected = [&](const VekBlendTrack& a, const VekBlendTrack& b) {
    const auto isSame = [&](const double* x, const double* y) {
      return (sides_.EvalPoint(0, x) - sides_.EvalPoint(0, y)).Norm() <= tolerance_.Resolution() &&
             (sides_.EvalPoint(1, x) - sides_.EvalPoint(1, y)).Norm() <= tolerance_.Resolution();
    };
    for (const int i : {0, a.points->GetNumberOfPoints() - 1})
      for (const int j : {0, b.points->GetNumberOfPoints() - 1})
        if (isSame((*a.points)[i], (*b.points)[j])) return true;
    return false;
  };
  std::vector<size_t> near;
  std::vector<bool> areFar;
  for (size_t i = 0; i < tracks_.size(); ++i) {
    areFar.push_back(isFar(tracks_[i]));
    if (!areFar[i]) near.push_back(i);
  }
  if (near.empty()) return;
  for (size_t k = 0; k < near.size(); ++k)
    for (size_t i = 0; i < tracks_.size(); ++i)
      if (areFar[i] && areConnected(tracks_[near[k]], tracks_[i])) areFar[i] = false, near.push_back(i);
  RemoveTracks(areFar);
}
