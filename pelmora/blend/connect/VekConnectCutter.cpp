#include "VekConnectCutter.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <memory>
#include <optional>

#include "VekArcInterpol.h"
#include "VekBisect.h"
#include "VekBlendLayout.h"
#include "VekConnectComputer.h"
#include "VekConnectEquation.h"
#include "VekConnectInterpol.h"
#include "VekGeoFactory.h"
#include "VekHoldsBetween.h"
#include "VekOzmVersionLevels.h"
#include "VekRestingEquation.h"
#include "VekSoftwareConfiguration.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoOpeInternError.h"
#include "pelmora/framework/VekRaiseIntern.h"

// An arc may replace up to 2^kMergeDepth steps of the march. A small jog of a support needs shorter arcs than others:
// only where these leave it, halving goes on down to the resolution.
constexpr int kHalveDepth = 10, kJogDepth = 20, kMergeDepth = 10;
// Beside a singular place a track may bend without end: larger curvatures are noise. At scale 1.
constexpr double kMaxSquareCurvature = 1e6;

VekConnectCutter::VekConnectCutter(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                   const VekConnectComputer& computer)
    : factory_(factory), configuration_(configuration), computer_(computer) {}

VekConnectCutter::~VekConnectCutter() = default;

void VekConnectCutter::SetPointingData(VekPointingInput input) {
  pointing_ = std::move(input);
  if (!pointing_.objective.empty()) computer_.Complete(pointing_.objective);
}

void VekConnectCutter::Run() {
  arcs_.clear();
  computer_.GetImplicitSystem()->PrepareSections(*computer_.GetResult().points);
  for (const Stretch& stretch : VekTrackBreaks(computer_, factory_->GetToleranceObject(), GetAllowedLength()).Cut())
    Interpolate(stretch);
  FinishArcs();
  if (boundaries_ && callBacks_) DeformTracks(*boundaries_, *callBacks_);
  if (arcs_.empty()) return;
  const bool canPoint = CanPoint();
  if (canPoint && !pointing_.objective.empty() && computer_.GetRest() == VekBlendBallRests)
    isBallBlocked_ = GetOzmLevel(configuration_, "VekConstantFilletCutterSurSur::Run") >=
                     VekOzmVersionLevel_Fillet_PointingBlockedSphere;
  else if (canPoint && !pointing_.objective.empty())
    RunPointingDeformation(false);
  else if (canPoint && pointing_.commonEdge)
    RunInternalPointingPointDeformation();
  for (int end = 0; end < 2; ++end)
    if (isSingular_[end]) SimplifySingularEnd(end);
}

double VekConnectCutter::GetAllowedLength() const {
  constexpr double kSizePart = 1e-4;  // of a section
  return std::min(kVekArcLengthError * factory_->GetResolution(), kSizePart * GetSectionSize());
}

// Where a contact rests although the exact one moves a little, the blend leans on its support by so much.
double VekConnectCutter::GetAllowedAngle() const {
  constexpr double kSlack = 3;  // times what is measured at the points of the track
  double move = 0;
  const VekBlendTrack& track = computer_.GetResult();
  if (auto* const resting = dynamic_cast<VekRestingEquation*>(track.equation.get()))
    for (int k = 0; k < track.points->GetNumberOfPoints(); ++k)
      move = std::max(move, resting->MeasureMove((*track.points)[k]));
  return std::max(kVekArcAngleError, kSlack * move / computer_.GetReach());
}

std::unique_ptr<VekConnectInterpol> VekConnectCutter::CreateInterpolator() const {
  const VekTolerance& tolerance = factory_->GetToleranceObject();
  if (computer_.GetLayout().angle >= 0)
    return std::make_unique<VekArcInterpol>(configuration_, computer_.GetLayout(), computer_.GetSides(), std::nullopt,
                                            computer_.GetImplicitSystem(), computer_.GetDomain(), GetAllowedLength(),
                                            GetAllowedAngle(), tolerance);
  return std::make_unique<VekConnectInterpol>(configuration_, computer_.GetLayout(), computer_.GetSides(),
                                              computer_.GetImplicitSystem(), computer_.GetDomain(), GetAllowedLength(),
                                              GetAllowedAngle(), tolerance);
}

double VekConnectCutter::GetSectionSize() const {
  return computer_.GetLayout().angle >= 0 ? computer_.GetReach() : std::numeric_limits<double>::infinity();
}

void VekConnectCutter::Interpolate(const Stretch& stretch) {
  std::vector<int> exact{keepInit_ ? stretch.init : -1}, rows;
  exact.insert(exact.end(), stretch.kept.begin(), stretch.kept.end());
  std::unique_ptr<VekConnectInterpol> interpol;
  std::optional<VekBlendArc> arc;
  const double allowed = factory_->GetToleranceObject().SquareResolution();
  for (const int depth : {kHalveDepth, kJogDepth}) {
    std::unique_ptr<VekConnectInterpol> next = CreateInterpolator();
    std::vector<int> nextRows(exact.size(), -1);
    next->SetExactPoints(exact.data(), static_cast<int>(exact.size()), nextRows.data());
    next->SetInternalMinLength(factory_->GetResolution());
    next->SetPointsRemoval(1);
    next->SetMaxDepth(depth, kMergeDepth, 0, 0, -1);
    next->SetMaxSquareSecondDeriv(kMaxSquareCurvature / factory_->GetToleranceObject().SquareScale());
    next->SetSecondDerivToNullIfTooBig(1);
    VekBlendArc found(next->GetDimension(), stretch.points.GetNumberOfPoints());
    const int answer = next->Run(stretch.points, found.params, found.points, found.d1, found.d2);
    if (answer == VekMathInterpol::kTooManyArcs && !interpol)
      VekRaiseIntern(VekGeoOpeInternError::MarchingStop, "VekMathMaxIteration");
    if (answer != 0) break;
    if (arc && next->GetMaxError() > allowed) break;  // only more arcs, which are off all the same
    interpol = std::move(next), arc.emplace(std::move(found)), rows = std::move(nextRows);
    if (interpol->GetMaxError() <= allowed) break;
  }
  if (!interpol) return;  // a crumb without two different points
  arc->initRow = rows[0];
  const size_t known = arcs_.size();
  const VekBlendSides& sides = computer_.GetSides();
  // When a blend is only its contacts, nothing else is measured between the rows.
  if (interpol->GetMaxError() > allowed || !computer_.GetLayout().HasSurface())
    AddArcs(std::move(*arc), *interpol);
  else if (arc->GetNumberOfRows() >= 2)
    arcs_.push_back(std::move(*arc));
  for (size_t k = known; k < arcs_.size(); ++k)
    for (int i = 0; i < sides.GetNumber(); ++i)
      if (const double scale = sides[i].GetParamScale(); scale != 1)
        arcs_[k].MultiplyColumn(sides.GetParam(i), 1 / scale);
}

// Adds the arc without the parts that lie elsewhere between two rows, where the march stepped over a place at which the
// solution turns off. Beside such a place nothing may be left.
void VekConnectCutter::AddArcs(VekBlendArc arc, const VekConnectInterpol& sections) {
  constexpr int kSamples = 8;
  constexpr double kLost = 3;    // resolutions; a contact may slide a little where the support bends like the ball
  constexpr double kLeast = 10;  // resolutions; of a blend beside such a place
  const double resolution = factory_->GetResolution();
  std::vector<double> row(static_cast<size_t>(arc.points.GetDimension()));
  const auto isWithin = [&](double t, double allowed) {
    arc.Eval(t, row.data());
    return sections.MeasureLengths(row.data()) <= allowed * allowed;
  };
  const auto isLost = [&](int i) {
    return !VekHoldsBetween([&](double share) {
      return isWithin(std::lerp(arc.GetParam(i), arc.GetParam(i + 1), share), kLost * resolution);
    });
  };
  // Where the arc leaves the solution on its way from a row to one beside it.
  const auto findTurn = [&](int from, int to) {
    const double start = arc.GetParam(from), step = (arc.GetParam(to) - start) / kSamples;
    const auto isOn = [&](double t) { return isWithin(t, GetAllowedLength()); };
    int k = 1;
    while (k < kSamples && isOn(start + k * step)) ++k;
    const double turn = VekBisect(start + (k - 1) * step, start + k * step, isOn).inside;
    return std::fabs(turn - start) > resolution ? turn : start;
  };
  const int last = arc.GetNumberOfRows() - 1;
  double start = 0;
  for (int i = 0; i <= last; ++i) {
    if (i < last && !isLost(i)) continue;
    if (start == 0 && i == last) {
      if (last > 0) arcs_.push_back(std::move(arc));
      return;
    }
    const double end = i < last ? findTurn(i, i + 1) : arc.GetLength();
    if (end > start) {
      VekBlendArc part = arc.GetRange(start, end, 0);
      if (computer_.MeasureMove(part.points[0], part.points[part.GetNumberOfRows() - 1]) > kLeast * resolution) {
        part.ShiftToZero();
        arcs_.push_back(std::move(part));
      }
    }
    if (i < last) start = findTurn(i + 1, i);
  }
}
