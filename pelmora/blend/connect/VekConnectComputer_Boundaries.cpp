// Places where a blend crosses smooth boundaries of its supports.

#include <algorithm>
#include <cmath>
#include <functional>

#include "VekBlendStartSystem.h"
#include "VekConnectComputer.h"
#include "VekConnectEquation.h"
#include "VekConnectInit.h"
#include "VekConnectSupport.h"
#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekPLine.h"
#include "VekSpinePlaces.h"
#include "VekSurface.h"
#include "VekTemporary.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekConnectSmoothBoundaryData.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/intersection/VekIntersectionPCrvPCrv.h"

// A blend that grazes the line may miss it by less than the tolerance. A blend smaller or larger by that amount crosses
// it.
bool VekConnectComputer::MoveOntoCurve(const VekPCurve& curve, const VekCrvLimits& limits, int support, double& param,
                                       double* x) const {
  // The equation is scaled by a factor, so the permitted miss is divided by the reach: with a
  // resolution of 0.001 and a reach of 10, the factors are 1, 1 - 0.000001 and 1 + 0.000001. Using
  // at least the resolution as divisor avoids a division by zero and keeps the change at 0.01 or
  // less.
  constexpr double kMiss = 0.01;  // resolutions
  VekSupportLine line;
  curve.GetEquationUV(line.u, line.v);
  line.low = limits.GetLow().GetParam(), line.high = limits.GetHigh().GetParam();
  const double change = kMiss * tolerance_.Resolution() / std::max(GetReach(), tolerance_.Resolution());
  for (const double part : {1., 1 - change, 1 + change}) {
    const std::unique_ptr<VekConnectEquation> equation = CreateEquation(part);
    VekBlendStartSystem system(configuration_, *equation, sides_.GetParam(support), line, tolerance_);
    if (system.Reconverge(domain_, x, &param)) return true;
  }
  return false;
}

// Runs in one of three ways. Without a curve and with support -1 the start is free; with a curve,
// the contact on that support has to come to lie on it; with a support alone, that side's own
// parameter is held. On failure x and param keep the caller's values.
bool VekConnectComputer::ReportInit(const VekCurve* on, const VekCrvLimits& limits, int support, double* x,
                                    double& param, bool& isUnmoved) {
  const bool isFree = !on && support == -1;
  if (!isFree && (support < 0 || support >= sides_.GetNumber())) return false;
  const auto* const curve = dynamic_cast<const VekPCurve*>(on);
  // The curve must be a p-curve on the very surface of the side. Without one, the side must itself
  // be a curve, since a single parameter of it is held.
  if (on ? !curve || curve->GetSurface() != sides_[support].GetSurface() : !isFree && !sides_[support].GetCurve())
    return false;
  SetupRun();
  const int given = GetNumberOfGiven();
  // The caller's array holds just the given unknowns. They are converted to the sides first, and
  // the remaining ones up to the dimension are completed from them.
  std::vector<double> moved(x, x + given);
  moved.resize(size_t(dimension_));
  sides_.ToSides(moved.data());
  if (given < dimension_) CompleteFrom(given, moved.data());
  std::vector<double> start = moved;
  const auto keepPlace = [&] {
    const int place = sides_.GetParam(support);
    return VekBlendStartSystem(configuration_, *system_, place, moved[size_t(place)], tolerance_)
        .Reconverge(domain_, moved.data());
  };
  // Each try begins again from the start, so a failed one leaves nothing behind in the next. The
  // caller's parameter is replaced on success alone.
  const auto moveFrom = [&](double there, bool staysBeside) {
    moved = start;
    there = std::clamp(there, limits.GetLowParam(), limits.GetHighParam());
    if (!MoveOntoCurve(*curve, limits, support, there, moved.data()) ||
        (staysBeside && !IsBesideStart(start.data(), moved.data())))
      return false;
    param = there;
    return true;
  };
  // From a parameter far off, no step may lead to the blend, or one to that on the other side of the edge; then from
  // the place of the curve next to the contact, or from both sides of it.
  const auto moveOntoCurve = [&] {
    if (moveFrom(param, true)) return true;
    const double nearest =
        VekFindNearest(factory_, configuration_, VekBlendSide(curve), limits, sides_.EvalPoint(support, start.data()));
    // One reach along the curve, turned into a parameter step by its speed there: a reach of 5 at
    // speed 10 gives 0.5. At zero speed the step is 0, and both tries beside the place merely
    // repeat it.
    const double speed = curve->EvalFirstDeriv(curve->CreateParam(nearest)).Norm(),
                 beside = speed > 0 ? GetReach() / speed : 0;
    // The last try gives up the condition on the sides, so that a blend across the edge is
    // accepted when none was found on the side of the start.
    return moveFrom(nearest, true) || moveFrom(nearest - beside, true) || moveFrom(nearest + beside, true) ||
           moveFrom(nearest, false);
  };
  const std::vector<std::vector<double>> starts = AddBehindSeams(start);
  const auto leadsThere = [&](const std::vector<double>& from) {
    // The start is replaced too, because the tries for a curve go back to it and compare sides
    // with it.
    start = moved = from;
    return isFree ? IsSolution(moved.data()) || MoveAcross(moved.data()) : curve ? moveOntoCurve() : keepPlace();
  };
  // The search stops at the first start that succeeds, which leaves its solution in moved. The
  // original start comes first in the list, so those behind seams serve when it fails.
  if (std::none_of(starts.begin(), starts.end(), leadsThere)) return false;
  isUnmoved = MeasureMove(starts[0].data(), moved.data()) < factory_->GetResolution();
  sides_.ToSupports(moved.data());
  std::copy_n(moved.begin(), given, x);
  return true;
}

// The place that is wanted may lie just behind a seam of a support. No step leads there, but from the seam's other
// side.
std::vector<std::vector<double>> VekConnectComputer::AddBehindSeams(const std::vector<double>& start) const {
  std::vector<std::vector<double>> starts = {start};
  for (int side = 0; side < GetNumberOfSupports(); ++side)
    for (int k = 0; k < sides_[side].GetNumberOfParams(); ++k)
      for (size_t n = 0, count = starts.size(); n < count; ++n) {
        const int param = sides_.GetParam(side) + k;
        const VekMathInterval range = domain_.GetInterval(param);
        std::vector<double> there = starts[n];
        double& at = there[size_t(param)];
        // The start goes to the nearer border before it is moved over: in a range from 0 to 10, 3
        // becomes 0 and 7 becomes 10.
        at = at < range.Middle() ? range.GetMin() : range.GetMax();
        if (MoveOverSeam(side, param, there.data())) starts.push_back(there);
      }
  return starts;
}

bool VekConnectComputer::IsBesideStart(const double* start, const double* x) const {
  // The sides are recorded in the shared system first, as the test that follows compares with what
  // was recorded.
  system_->KeepSides(start);
  return system_->IsOnKeptSides(x);
}

bool VekConnectComputer::ReportInitTo(double param, const VekCrvLimits& limits, int support, double* x,
                                      bool& isUnmoved) {
  std::vector<double> there(x, x + GetNumberOfGiven());
  // With no curve passed on, the side's own parameter is held at this value while the others are
  // solved. The support must therefore name a side whose parameter is among the given ones. A copy
  // is used, so x stays as it was on failure.
  there[size_t(sides_.GetParam(support))] = param;
  if (!VekConnectComputer::ReportInit(nullptr, limits, support, there.data(), param, isUnmoved)) return false;
  std::copy(there.begin(), there.end(), x);
  return true;
}

void VekConnectComputer::InsertBoundaryCrossings() {
  if (!boundaries_) return;
  for (int i = 0; i < GetNumberOfResults(); ++i)
    for (size_t k = 0; k < boundaries_->size(); ++k) CrossingPCurveAnalysis(i, static_cast<int>(k));
}

static void KeepPoint(VekBlendTrack& track, int index) {
  std::vector<int>& kept = track.pointsToKeep;
  if (std::find(kept.begin(), kept.end(), index) == kept.end()) kept.push_back(index);
}

// Each place where the track crosses the boundary becomes a point of it that stays, so that blends on both sides of the
// boundary can meet there.
void VekConnectComputer::CrossingPCurveAnalysis(int index, int boundaryIndex) {
  VekBlendTrack& track = tracks_[static_cast<size_t>(index)];
  VekMathSetOfPointsNDWithVectors& points = *track.points;
  const VekConnectSmoothBoundaryData& boundary = *(*boundaries_)[static_cast<size_t>(boundaryIndex)];
  if (!VekIsGiven(boundary.boundary) || boundary.support < 0 || boundary.support >= GetNumberOfSupports() ||
      boundary.boundary->GetSurface() != supports_[boundary.support].surface)
    return;
  VekSurface* const surface = supports_[boundary.support].surface;
  const VekCrvLimits limits = boundary.GetLimits();
  const VekSurLimits box = boundary.boundary->GetBoxUV(limits);
  const int on = sides_.GetParam(boundary.support);
  const double epsilon = tolerance_.Epsg();
  const auto at = [&](int k) { return surface->CreateParam(points[k][on], points[k][on + 1]); };

  for (int k = 0; k + 1 < points.GetNumberOfPoints(); ++k) {
    const VekSurParam from = at(k), to = at(k + 1);
    VekSurLimits step(from, from);
    step.AddInside(to);
    // Very short steps are left out, which also keeps the length by which crossings are divided
    // below from being zero. The comparison of boxes spares an intersection where the step stays
    // clear of the boundary.
    if (from.DistanceTo(to) <= epsilon || !step.IsIntersecting(box, epsilon)) continue;
    const VekTemporary<VekPLine> chord(factory_->CreatePLine(from, to, surface));
    const std::unique_ptr<VekIntersectionPCrvPCrv> meeting(VekCreateIntersection(
        factory_, configuration_, chord.get(), chord->GetLimits(), boundary.boundary, limits, VekSkillRunNow));
    std::vector<std::pair<double, double>> crossings;  // part of the step, and place on the boundary
    for (meeting->BeginningPoint(); meeting->NextPoint();) {
      VekCrvParam onChord, onBoundary;
      meeting->GetCurveParam(chord.get(), onChord, 1);
      meeting->GetCurveParam(boundary.boundary, onBoundary, 2);
      // The chord's parameter counts as length: a crossing 1 behind the start of a chord of length
      // 4 lies at part 0.25.
      crossings.emplace_back((onChord.GetParam() - chord->GetStartLimit().GetParam()) / from.DistanceTo(to),
                             onBoundary.GetParam());
    }

    // Copies, since points are inserted below while the remaining crossings still refer to the
    // whole original step.
    const std::vector<double> start(points[k], points[k] + dimension_), end(points[k + 1], points[k + 1] + dimension_);
    for (auto& [part, onBoundary] : crossings) {
      double x[kVekUnknowns], tangent[kVekUnknowns];
      // The straight mix of both ends is a first guess, which is then moved onto the boundary. A
      // crossing that does not converge there, or has no tangent, is dropped.
      for (size_t c = 0; c < start.size(); ++c) x[c] = start[c] + part * (end[c] - start[c]);
      if (!MoveOntoCurve(*boundary.boundary, limits, boundary.support, onBoundary, x) ||
          system_->EvalTangent(x, tangent) != VekMathOK)
        continue;
      // A point of the track on the boundary is found from both sides.
      const bool isKnown = std::any_of(track.crossings.begin(), track.crossings.end(), [&](const VekBlendCrossing& c) {
        double square = 0;
        for (size_t k = 0; k < c.point.size(); ++k) square += (c.point[k] - x[k]) * (c.point[k] - x[k]);
        return c.boundary == boundaryIndex && square <= tolerance_.SquareEpsg();
      });
      if (!isKnown) track.crossings.push_back({boundaryIndex, std::vector<double>(x, x + dimension_)});
      if (pointingPoint_) continue;  // the sections are chosen for the way to that point
      double sense = 0, way = 0, along = 0;
      for (size_t c = 0; c < start.size(); ++c) {
        const double step = end[c] - start[c];
        // With the step as d, way is its squared length, and along is the distance covered in its
        // direction times its length. For a step of length 2 and a point 0.5 along it, way is 4
        // and along is 1.
        sense += tangent[c] * step, way += step * step, along += (x[c] - start[c]) * step;
      }
      // The tangent may point against the track, so it is turned to run with the step before it is
      // stored.
      if (sense < 0) std::transform(tangent, tangent + dimension_, tangent, std::negate<>());
      // Beside an existing point no other one is needed.
      const double nearby = epsilon * std::sqrt(way);
      // Both sides carry the factor of the step's length, so this compares distances with epsilon.
      // A point that lands before the start or past the end of the step also counts as beside that
      // end.
      if (along <= nearby || way - along <= nearby) {
        KeepPoint(track, along <= nearby ? k : k + 1);
        continue;
      }
      // The index moves on to the new point, so the outer loop continues with the step after the
      // old end and does not search the rest of this one again.
      track.Insert(x, tangent, ++k);
      isCrossingInserted_ = true;
      KeepPoint(track, k);
    }
  }
}
