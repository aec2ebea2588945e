// How a track is made to end in a given point.

#include <algorithm>
#include <cmath>

#include "VekBisect.h"
#include "VekBlendLayout.h"
#include "VekConnectCutter.h"
#include "VekConnectInterpol.h"
#include "VekConnectPointingDeformation.h"
#include "VekGeoFactory.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekPointingEdge.h"
#include "VekSoftwareConfiguration.h"
#include "VekTolerance.h"
#include "pelmora/intersection/VekTrackTools.h"

// A ball whose contacts lie nearer to one place, or to opposite ones, is blocked: the cosine of ten degrees.
constexpr double kBlocked = 0.98481;

// A negative column means that a row holds no angle. The functions below read the angle through
// this column, so a kind that allows pointing has to provide one.
bool VekConnectCutter::CanPoint() const { return computer_.GetLayout().angle >= 0; }

bool VekConnectCutter::IsNearlyClosed(const double* row) const {
  const VekBlendLayout& layout = computer_.GetLayout();
  // Measures the gap between the two contact points in space, not along the arc: at a resolution
  // of 0.001, contacts less than 0.1 apart count as closed.
  return (VekMathVector(row + layout.contacts[0].point) - VekMathVector(row + layout.contacts[1].point)).Norm() <
         kNearlyClosed * factory_->GetResolution();
}

// Chooses by the angle of the row nearest to the point and by the level of the configuration. The
// stable way depends on the level alone; the two older ways also need a blocked ball.
VekConnectCutter::PointingWays VekConnectCutter::FindPointingWays(const double* nearestRow) const {
  const int level = GetOzmLevel(configuration_, "VekConstantFilletCutterSurSur::RunPointingDeformation");
  // The absolute value accepts angles near zero as well as near 180 degrees: 5 degrees gives 0.996
  // and 175 degrees -0.996, which both pass, while 20 degrees gives 0.940 and does not.
  const bool isOld = std::fabs(std::cos(nearestRow[computer_.GetLayout().angle])) >= kBlocked &&
                     level < VekOzmVersionLevel_Fillet_StablePointingDeformationOnly;
  // Bending by rows needs a common edge or a high enough level; insertion needs neither, so it can
  // be the one older way that is left.
  return {.isStable = level >= VekOzmVersionLevel_Fillet_PointingDeformationPowerFill,
          .byRows = isOld &&
                    (pointing_.commonEdge || level >= VekOzmVersionLevel_ConstantFillet_PointDeformWithoutCommonCurve),
          .byInsertion = isOld};
}

// Samples the arcs and returns the parameter with the least sum of the two squared contact
// distances. The answer is as fine as the samples, not an exact foot point. If no arc has two
// rows, it returns 0 and leaves `arc` as it was, so callers set that beforehand.
double VekConnectCutter::FindNearest(const double* unknowns, size_t& arc) const {
  constexpr int kPerInterval = 16;
  const VekBlendLayout& layout = computer_.GetLayout();
  // ToSides works in place, so the caller's unknowns are copied first; the computer evaluates
  // contacts from values of the sides, not of the supports.
  std::vector<double> onSides(unknowns, unknowns + layout.unknowns);
  computer_.GetSides().ToSides(onSides.data());
  const VekConnectComputer::Contacts contacts = computer_.GetContacts(onSides.data());
  double best = 0, least = -1;
  std::vector<double> row(static_cast<size_t>(layout.size));
  for (size_t k = 0; k < arcs_.size(); ++k)
    for (int i = 0; i + 1 < arcs_[k].GetNumberOfRows(); ++i)
      for (int part = 0; part <= kPerInterval; ++part) {
        // Both ends of an interval are sampled: between rows at 2 and 4, part 0 gives 2, part 4
        // gives 2.5 and part 16 gives 4.
        const double t = arcs_[k].GetParam(i) + (arcs_[k].GetParam(i + 1) - arcs_[k].GetParam(i)) * part / kPerInterval;
        arcs_[k].Eval(t, row.data());
        double square = 0;
        for (size_t c = 0; c < 2; ++c)
          square +=
              (VekMathPoint() + VekMathVector(&row[size_t(layout.contacts[c].point)])).SquareDistanceTo(contacts[c]);
        // The negative start value lets the first sample win. Equal distances keep the earlier
        // sample, so a row that two arcs share goes to the first of them.
        if (least < 0 || square < least) least = square, best = t, arc = k;
      }
  return best;
}

// The last resort of the older rule: replaces the section beside the point by one that is closed in it.
void VekConnectCutter::InsertBlockedSection(VekBlendArc& arc, VekConnectInterpol& sections, double start) const {
  // Completes the section at the objective, closes it, and has it interpolated into the arc. Of
  // the result the part on the side of `start` is kept. All work is done on copies, so each early
  // return leaves `arc` unchanged.
  const VekBlendLayout& layout = computer_.GetLayout();
  std::vector<double> closed(static_cast<size_t>(layout.size)), still(closed), even(closed);
  // The objective fills the first columns, and CompleteSection gets the values in terms of the
  // sides. They are turned back afterwards because the rows of the arcs refer to the supports.
  std::copy(pointing_.objective.begin(), pointing_.objective.end(), closed.begin());
  computer_.GetSides().ToSides(closed.data());
  sections.CompleteSection(closed.data(), still.data(), even.data());
  computer_.GetSides().ToSupports(closed.data());
  // Both contacts move to their midpoint: coordinates 4 and 6 both become 5. With the angle set to
  // zero below, the section is a single point.
  for (int c = 0; c < 3; ++c) {
    double &first = closed[size_t(layout.contacts[0].point + c)],
           &second = closed[size_t(layout.contacts[1].point + c)];
    first = second = 0.5 * (first + second);
  }
  closed[size_t(layout.angle)] = 0;

  VekBlendArc bent = arc;
  VekMathSetOfPointsND* sets[8] = {&bent.points, &bent.d1, &bent.d2, &bent.params};
  const int parts = VekInterpolatePointSetsWithScaling(configuration_, sets, closed.data(), 0, -1,
                                                       factory_->GetToleranceObject(), nullptr);
  // Takes over the four sets that the call may have created, before the first return, so that they
  // are freed on each way out.
  const std::unique_ptr<VekMathSetOfPointsND> behind[4] = {
      std::unique_ptr<VekMathSetOfPointsND>(sets[4]), std::unique_ptr<VekMathSetOfPointsND>(sets[5]),
      std::unique_ptr<VekMathSetOfPointsND>(sets[6]), std::unique_ptr<VekMathSetOfPointsND>(sets[7])};
  if (parts <= 0) return;
  // With two parts the cut is the end of the first. With one part, the new section is taken to lie
  // at the end farther from the start: on an arc of length 10, a start at 2 puts the cut at 10, a
  // start at 8 puts it at 0.
  const double cut = parts == 2 ? bent.GetLength() : start < 0.5 * arc.GetLength() ? arc.GetLength() : 0;
  const bool atEnd = start < cut;
  // The start lies behind the cut, so the second part replaces the first.
  if (parts == 2 && !atEnd)
    bent.points = *behind[0], bent.d1 = *behind[1], bent.d2 = *behind[2], bent.params = *behind[3];
  const int last = bent.GetNumberOfRows() - 1;
  if (last < 1) return;
  // The start row is found again by its exact parameter. This has to precede ShiftToZero, after
  // which the parameters of a second part no longer match those of the old arc. If the row is
  // gone, -1 remains.
  bent.initRow = -1;
  for (int row = 0; row <= last && arc.initRow >= 0; ++row)
    if (bent.GetParam(row) == arc.GetParam(arc.initRow)) bent.initRow = row;
  // The bend reaches over the one interval beside the new section. As an index, `atEnd` picks
  // entry 0 for the start of the arc and 1 for its end.
  const double reach = atEnd ? bent.GetParam(last) - bent.GetParam(last - 1) : bent.GetParam(1) - bent.GetParam(0);
  bent.ShiftToZero();
  bent.pointing.isBent[atEnd] = true, bent.pointing.reach[atEnd] = reach;
  bent.pointing.status = VekPointingByInsertion;
  arc = std::move(bent);
}

// Drops the part beyond the point.
bool VekConnectCutter::RunPointingDeformation(bool isInternal) {
  // Finds the arcs nearest to the start and to the objective, bends the latter by the first way
  // that works, and records the outcome on it. Arcs beyond a bent end are erased, so indices into
  // arcs_ that a caller holds are stale afterwards.
  size_t from = 0, bent = 0;
  double start = FindNearest(pointing_.start.data(), from);
  double nearest = FindNearest(pointing_.objective.data(), bent);
  // Where two arcs meet the point belongs to that on the side of the start.
  const double slack = factory_->GetToleranceObject().Epsg();
  // With the start on arc 0 and the objective at parameter 0 of arc 1, the point becomes the end
  // of arc 0. In the other direction, the end of arc 0 becomes parameter 0 of arc 1.
  if (from < bent && nearest <= slack)
    nearest = arcs_[--bent].GetLength();
  else if (from > bent && nearest >= arcs_[bent].GetLength() - slack)
    nearest = 0, ++bent;
  VekBlendArc& arc = arcs_[bent];
  // A start on another arc is replaced by the end of this arc that faces it, which tells the
  // deformation which side to keep.
  if (from != bent) start = from < bent ? 0 : arc.GetLength();

  const std::unique_ptr<VekConnectInterpol> sections = CreateInterpolator();
  // Tries one way on the arc itself. The status is written on success alone, so a negative status
  // later means that nothing has bent the arc yet.
  const auto bend = [&](VekConnectPointingDeformation&& deformation, int status) {
    if (pointing_.commonEdge) deformation.SetSpineLimit(pointing_.commonEdge, pointing_.forbidden);
    deformation.SetAuxiliaryData(pointing_.boundaries);
    const VekPointingDiagnostic diagnostic = deformation.Run(arc, start, pointing_.objective.data());
    if (diagnostic != VekPointingSucceeded) return diagnostic;
    arc.pointing.status = status, arc.pointing.length = deformation.GetDeformationRatio();
    return diagnostic;
  };
  std::vector<double> row(static_cast<size_t>(computer_.GetLayout().size));
  arc.Eval(nearest, row.data());
  const PointingWays ways = FindPointingWays(row.data());
  int diagnostic = VekPointingNotTried;
  if (ways.isStable)
    diagnostic = bend(VekConnectStablePointingDeformation(factory_, configuration_, *sections), VekPointingStable);
  // An answer of not pertinent also ends the search: the older ways are for a stable way that
  // failed or was not tried.
  const bool isDone = diagnostic == VekPointingSucceeded || diagnostic == VekPointingNotPertinent;
  if (!isDone && ways.byRows)
    bend(VekFilletSurSurPointingDeformation(factory_, configuration_, *sections), VekPointingByRows);
  if (!isDone && ways.byInsertion && arc.pointing.status < 0) InsertBlockedSection(arc, *sections, start);
  VekPointingRecord& record = arc.pointing;
  // Once set, the flag stays for the whole cutter. Outside the internal case it is also set when
  // insertion was allowed but no way succeeded.
  isBallBlocked_ = isBallBlocked_ || record.status >= 0 || (ways.byInsertion && !isInternal);
  // An internal attempt that bent nothing leaves no record. True then tells the caller that the
  // cut arcs are good as they are, false that another point or the whole track is needed.
  if (isInternal && record.status < 0) return diagnostic == VekPointingNotPertinent;
  record.isRequested = true, record.diagnostic = diagnostic;
  if (record.status < 0) record.status = VekPointingUndeformed;

  // FinishPointing may change the record, so the flags that decide about erasing are read before
  // it.
  const bool isStartBent = record.isBent[0], isEndBent = record.isBent[1];
  FinishPointing(record);
  const std::ptrdiff_t at = static_cast<std::ptrdiff_t>(bent);
  // The rear is erased first, while `at` still counts from the old front. With five arcs and a
  // bend at the end of arc 2, arcs 3 and 4 go; with one at its start, arcs 0 and 1 go.
  if (isEndBent) arcs_.erase(arcs_.begin() + at + 1, arcs_.end());
  if (isStartBent) arcs_.erase(arcs_.begin(), arcs_.begin() + at);
  return true;
}

// Supports that touch in a point of their edge do so only up to a gap: beside that point the ball finds a way off the
// edge, with both contacts on one side of it. The blend ends where the first contact crosses the edge.
void VekConnectCutter::RunInternalPointingPointDeformation() {
  // Walks from the start along the track in both directions to the first row where a contact has
  // crossed the edge, cuts there, and bends the new end into a point of the edge. A direction
  // without a crossing keeps its arcs.
  const VekBlendLayout& layout = computer_.GetLayout();
  const auto isThin = [&](const VekBlendArc& arc) {
    // Without an absolute value here: contacts close together count, opposite ones do not.
    for (int row = 0; row < arc.GetNumberOfRows(); ++row)
      if (std::cos(arc.points[row][layout.angle]) > kBlocked) return true;
    return false;
  };
  if (std::none_of(arcs_.begin(), arcs_.end(), isThin)) return;
  const VekPointingEdge edge(factory_, configuration_, pointing_.commonEdge, pointing_.forbidden,
                             computer_.GetSides().begin());
  if (!edge.IsOnSupports()) return;
  const double resolution = factory_->GetResolution();
  double along, distances[2];
  for (int i = 0; i < 2; ++i) {
    // The sign of the distance tells the side of the edge. A start within the resolution of the
    // edge lies on neither side, so nothing can be decided from it.
    distances[i] = edge.GetDistance(i, &pointing_.start[size_t(layout.contacts[i].param)], along);
    if (std::fabs(distances[i]) <= resolution) return;
  }
  // A caller who forbids both sides on which the start lies means the others; one alone makes no sense.
  if (edge.IsForbidden(0, distances[0]) != edge.IsForbidden(1, distances[1])) return;
  // The side opposite to the start becomes forbidden, so that distance times `forbidden` is
  // positive just beyond the edge: a start at 2 gives -1, and a contact at -0.5 then gives 0.5.
  for (int i = 0; i < 2; ++i) pointing_.forbidden[i] = distances[i] > 0 ? -1 : 1;
  for (const int way : {1, -1}) {
    size_t arc = 0;
    // Looked up anew for each direction, since the first pass may have erased or shortened arcs.
    const double start = FindNearest(pointing_.start.data(), arc);
    int row = arcs_[arc].GetInterval(start) + (way > 0);
    bool isFound = false;
    while (!isFound) {
      const double* const x = arcs_[arc].points[row];
      for (int i = 0; i < 2 && !isFound; ++i) {
        const double distance = edge.GetDistance(i, x + layout.contacts[i].param, along) * pointing_.forbidden[i];
        const VekCrvLimits limits = edge.GetCurve(i)->GetLimits();
        const double slack = factory_->GetToleranceObject().Epsg();
        // The crossing has to be larger than the resolution and to lie strictly within the curve:
        // passing beside an end of the edge does not count.
        isFound =
            distance > resolution && along > limits.GetLowParam() + slack && along < limits.GetHighParam() - slack;
      }
      if (isFound) break;
      // Steps to the next row and, past the last one of an arc, to the facing row of its
      // neighbour; the walk stops at the end of the track.
      row += way;
      if (row >= 0 && row < arcs_[arc].GetNumberOfRows()) continue;
      if (way > 0 ? arc + 1 == arcs_.size() : arc == 0) break;
      arc += size_t(way);
      row = way > 0 ? 0 : arcs_[arc].GetNumberOfRows() - 1;
    }
    if (!isFound) continue;
    // The row before still lies on the right sides.
    const double before = arcs_[arc].GetParam(std::clamp(row - way, 0, arcs_[arc].GetNumberOfRows() - 1));
    std::vector<double> x(static_cast<size_t>(layout.size));
    int crossing = 0;
    // Also leaves the tested row in `x` and the contact that was over in `crossing`, the second if
    // both were. Both are read after the bisection.
    const auto staysOnSides = [&](double t) {
      arcs_[arc].Eval(t, x.data());
      bool isOver = false;
      for (int i = 0; i < 2; ++i)
        if (edge.GetDistance(i, &x[size_t(layout.contacts[i].param)], along) * pointing_.forbidden[i] > 0)
          isOver = true, crossing = i;
      return !isOver;
    };
    const double low = VekBisect(before, arcs_[arc].GetParam(row), staysOnSides).inside;
    const VekMathPoint place = VekMathPoint() + VekMathVector(&x[size_t(layout.contacts[crossing].point)]);
    const VekMathPoint begin = computer_.GetContacts(pointing_.start.data())[size_t(crossing)];
    double distance;
    const double on = edge.FindNearest(place, distance), from = edge.FindNearest(begin, distance);
    pointing_.objective.resize(static_cast<size_t>(layout.unknowns));
    // The part behind is no blend, even if it comes back to the edge.
    const std::vector<VekBlendArc> whole = arcs_;
    const auto at = arcs_.begin() + static_cast<std::ptrdiff_t>(arc);
    const double slack = factory_->GetToleranceObject().Epsg();
    *at = way > 0 ? at->GetRange(0, low, slack) : at->GetRange(low, at->GetLength(), slack);
    // RunPointingDeformation takes parameter 0 for the beginning of an arc, so a part cut out of
    // the middle has to be shifted before.
    at->ShiftToZero();
    way > 0 ? arcs_.erase(at + 1, arcs_.end()) : arcs_.erase(arcs_.begin(), at);
    // The best place is where the supports touch, which is near.
    bool isBent = false;
    // The search runs from the crossing away from the start: with the start at 5 along the edge
    // and the crossing at 3, it goes from 3 down to the low end.
    if (double turn; edge.FindTurn(on, on < from ? edge.GetLow() : edge.GetHigh(), turn)) {
      edge.GetContacts(turn, pointing_.objective.data());
      isBent = RunPointingDeformation(true);
    }
    if (isBent) continue;
    // Second choice is the crossing itself. If that fails too, the uncut arcs come back, so a
    // failed attempt costs no part of the track.
    edge.GetContacts(on, pointing_.objective.data());
    if (!RunPointingDeformation(true)) arcs_ = whole;
  }
}

// Expects at least one arc. An end that pointing has already bent is left alone, and a failed
// simplification writes no record.
void VekConnectCutter::SimplifySingularEnd(int end) {
  VekBlendArc& arc = end == 0 ? arcs_.front() : arcs_.back();
  if (arc.pointing.isBent[end]) return;
  // The end row is copied because the deformation changes the arc from which it comes.
  const std::vector<double> objective(
      arc.points[end == 0 ? 0 : arc.GetNumberOfRows() - 1],
      arc.points[end == 0 ? 0 : arc.GetNumberOfRows() - 1] + computer_.GetLayout().size);
  const std::unique_ptr<VekConnectInterpol> sections = CreateInterpolator();
  VekConnectStablePointingDeformation deformation(factory_, configuration_, *sections);
  if (deformation.Simplify(arc, end == 0 ? arc.GetLength() : 0, objective.data()) != VekPointingSucceeded) return;
  arc.pointing.isRequested = true, arc.pointing.diagnostic = VekPointingSucceeded;
  arc.pointing.status = VekPointingStable, arc.pointing.length = deformation.GetDeformationRatio();
}
