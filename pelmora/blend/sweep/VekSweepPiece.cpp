/*
 * Answers questions about a piece of a sweep: how its sections bend against the surfaces, on which
 * side they leave them, and where the blend is twisted. Each answer starts from a row evaluated at
 * a place on the track, whose columns the layout names. FindSigns turns such answers into
 * stretches of the track, and both public methods build on it, translating the ends into
 * parameters on a contact where needed.
 */
#include "VekSweepPiece.h"

#include <cmath>

#include "VekBisect.h"
#include "VekBlendArc.h"
#include "VekBlendLayout.h"
#include "VekBlendSides.h"
#include "VekBlendTwists.h"
#include "VekConnectSupport.h"
#include "VekGeoFactory.h"
#include "VekMathSetOfLongs.h"
#include "VekMathSetOfPointsND.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/analysis/VekLocalAnalysis2D.h"

// Walks over samples and bisects wherever two neighbours differ in sign, so the stretches follow
// each other without gaps. What comes and goes between two samples is not seen. `from` must not
// exceed `to`.
std::vector<VekSweepPiece::Stretch> VekSweepPiece::FindSigns(double from, double to,
                                                             const std::function<double(double)>& function) const {
  constexpr int kSteps = 16;  // between two rows
  const double least = factory_->GetToleranceObject().RelativeEpsilon();
  const auto sign = [&](double t) {
    const double value = function(t);
    return value > least ? 1 : value < -least ? -1 : 0;
  };
  std::vector<double> places = {from};
  for (int row = 0; row + 1 < arc_->GetNumberOfRows(); ++row)
    for (int k = 0; k < kSteps; ++k)
      if (const double t = std::lerp(arc_->GetParam(row), arc_->GetParam(row + 1), double(k) / kSteps);
          t > from && t < to)
        places.push_back(t);
  places.push_back(to);
  std::vector<Stretch> stretches = {{from, from, sign(from)}};
  for (const double place : places) {
    const int here = sign(place), before = stretches.back().sign;
    if (here == before) {
      stretches.back().end = place;
      continue;
    }
    // The last stretch still has its sign at its end and `place` has not, so the change is
    // bracketed. Signs 1, 1, -1 at 0, 1, 2 are bisected between 1 and 2, where one stretch ends
    // and the next starts.
    const double change = VekBisect(stretches.back().end, place, [&](double t) { return sign(t) == before; }).outside;
    stretches.back().end = change;
    stretches.push_back({change, place, here});
  }
  // A change found only at `to` leaves a last stretch without length, which is dropped. A single
  // one stays, even for from == to, so the result is never empty and front() is valid.
  if (!(stretches.back().end > stretches.back().start) && stretches.size() > 1) stretches.pop_back();
  return stretches;
}

// The curvature of the section less that of the surface in its direction, both towards the blend's side.
double VekSweepPiece::CompareBends(int surface, double track) const {
  const std::vector<double> row = EvalRow(track);
  const size_t uv = size_t(layout_.contacts[surface].param);
  VekMathVector spine[2];
  VekBlendSide(*supports_[2]).EvalCurve(row[size_t(layout_.contacts[2].param)], spine, 1);
  const VekConnectSupport& support = *supports_[surface];
  const VekSurParam place = support.surface->CreateParam(row[uv], row[uv + 1]);
  const VekMathVector along = spine[1] ^ VekBlendSide(support).EvalNormal(&row[uv]);
  const VekMathVector at(&row[size_t(layout_.contacts[surface].point)]);
  // A straight section has no centre and bends by 0. An arc of radius 5 on side 1 bends by 0.2;
  // where the surface bends by 0.05 the result is 0.15, which FindSigns takes as 1.
  const double own = layout_.centre < 0
                         ? 0
                         : VekBlendSide(support).GetSide() / (VekMathVector(&row[size_t(layout_.centre)]) - at).Norm();
  VekLocalAnalysis2D analysis(softwareConfiguration_, support.surface, place);
  double a, b;
  if (analysis.ProjectVector(along, a, b) == 0) return own;
  return own - analysis.GetCurvatureAlongDirection(a, b);
}

int VekSweepPiece::FindSide(int surface, const std::vector<double>& row) const {
  const int other = 1 - surface;
  const VekBlendSides sides = GetSides();
  const int guide = sides[other].GetCurve() ? other : 2;  // the spine stands for it between two surfaces
  VekMathVector along[2];
  sides[guide].EvalCurve(row[size_t(layout_.contacts[guide].param)], along, 1);
  const VekMathVector way =
      VekMathVector(&row[size_t(layout_.contacts[1].point)]) - VekMathVector(&row[size_t(layout_.contacts[0].point)]);
  const VekMathVector normal = sides[surface].EvalNormal(&row[size_t(layout_.contacts[surface].param)]);
  const double least = factory_->GetToleranceObject().RelativeEpsilon();
  const double sine = (guide == 2 ? along[1] ^ way : way ^ along[1]) * normal;
  // Measured against the lengths of the factors, so neither the guide's speed nor the section's
  // size matters. A section shrunk to nothing passes as 0 <= 0 and gives 0.
  return std::fabs(sine) <= least * along[1].Norm() * way.Norm() ? 0 : sine > 0 ? 1 : -1;
}

void VekSweepPiece::GetCaracteristicInformation(int key, void* information) const {
  // Key 14 asks for item 4 of surface 1, key 4 for the same of surface 0.
  const int surface = key / 10, what = key % 10;
  const bool areSurfaces = supports_[1]->surface != nullptr;
  const bool isKnown = surface == 0   ? (what >= 1 && what <= 6) || (what == 9 && areSurfaces)
                       : surface == 1 ? areSurfaces && what != 0 && what != 3 && what != 7 && what != 8
                                      : false;
  if (!isKnown) return VekConnectPieceCx2::GetCaracteristicInformation(key, information);
  if (!information) return;
  const double middle = 0.5 * arc_->GetLength();
  const std::vector<double> row = EvalRow(middle);
  const auto contact = [&](int i) { return VekMathVector(&row[size_t(layout_.contacts[i].point)]); };
  std::vector<Stretch> stretches;
  if (what == 1 || what == 4 || what == 5)
    stretches = FindSigns(0, arc_->GetLength(), [=, this](double t) { return CompareBends(surface, t); });
  switch (what) {
    case 1:
      *static_cast<int*>(information) = stretches.size() == 1 ? stretches[0].sign : 2;
      break;
    case 2:
      *static_cast<int*>(information) = FindSide(surface, row);
      break;
    case 3:
      *static_cast<double*>(information) = (contact(1) - contact(0)).Norm();
      break;
    // One place more than there are stretches: signs 1, -1 on a track from 0 to 8 with a change at
    // 3 give 0, 3, 8, before any translation to the contact.
    case 4: {
      auto& places = *static_cast<VekMathSetOfPointsND*>(information);
      places.Reset();
      const auto add = [&](double t) {
        VekCrvParam onContact;
        if (areSurfaces) ReportOnTrack(t, surface, onContact), t = onContact.GetParam();
        places.AddPoint(&t);
      };
      add(stretches.front().start);
      for (const Stretch& stretch : stretches) add(stretch.end);
      break;
    }
    case 5:
      // The caller gets a pointer into this member, not a copy: asking again for the same surface
      // refills it, and it ends with the piece. There is one sign less than key 4 gives places.
      signs_[surface].clear();
      for (const Stretch& stretch : stretches) signs_[surface].push_back(stretch.sign);
      *static_cast<const int**>(information) = signs_[surface].data();
      break;
    case 6:
      *static_cast<double*>(information) = (contact(surface) - GetSides().EvalPoint(2, row.data())).Norm();
      break;
    default:  // the contacts run against each other around a section that they have on one side
      *static_cast<int*>(information) = surface == 0                                            ? 1
                                        : GetContactOrientation(0) == -GetContactOrientation(1) ? 1
                                                                                                : -1;
  }
}

int VekSweepPiece::FindTwist(double track) const {
  const std::vector<double> row = EvalRow(track);
  const auto read = [&](int column) { return VekMathVector(&row[size_t(column)]); };
  VekMathVector spine[3];
  VekBlendSide(*supports_[2]).EvalCurve(row[size_t(layout_.contacts[2].param)], spine, 2);
  const double squareSpeed = spine[1].SquareNorm();
  // The spine's curvature vector, independent of its speed: on a circle of radius 10 it points to
  // the centre with length 0.1. A place 4 towards the centre then evaluates to 0.6, one 12 towards
  // it to -0.2, beyond the line. A straight spine gives 1 everywhere.
  const VekMathVector bend = (spine[2] - spine[1] * (spine[1] * spine[2] / squareSpeed)) / squareSpeed;
  // 1 on the spine, 0 on the line in which the planes meet.
  const auto eval = [&](const VekMathVector& place) { return 1 - (place - spine[0]) * bend; };
  const double least = factory_->GetToleranceObject().RelativeEpsilon();
  const auto sign = [=](double value) { return value > least ? 1 : value < -least ? -1 : 0; };
  const VekMathVector ends[2] = {read(layout_.contacts[0].point), read(layout_.contacts[1].point)};
  const int first = sign(eval(ends[0])), second = sign(eval(ends[1]));
  // With both ends beyond the line the product is positive: the ends alone then make no twist.
  if (first * second < 0) return first < 0 ? VekBlendFirstTwists : VekBlendSecondTwists;
  if (layout_.centre < 0 || !(bend.SquareNorm() > 0)) return VekBlendNoTwist;
  // An arc may bulge across the line.
  const VekMathVector centre = read(layout_.centre), arms[2] = {ends[0] - centre, ends[1] - centre},
                      axis = arms[0] ^ arms[1];
  // The point of the arc's circle furthest towards the line, seen from the side of the ends. With
  // both ends at 0.1 and this point at -0.05, on the arc between them, the section is twisted
  // inside though neither end is beyond.
  const VekMathVector top = bend * (arms[0].Norm() / bend.Norm() * (first + second > 0 ? 1 : -1));
  const bool isOnArc = (arms[0] ^ top) * axis > 0 && (top ^ arms[1]) * axis > 0;
  return isOnArc && sign(eval(centre + top)) * (first + second) < 0 ? VekBlendTwistsInside : VekBlendNoTwist;
}

bool VekSweepPiece::RunTwistDetection(const VekCrvParam& start, const VekCrvParam& end, int support,
                                      VekMathSetOfLongs& kinds, VekMathSetOfPointsND& zones) const {
  double t0, t1;
  ReportCI(support, start, t0), ReportCI(support, end, t1);
  if (t1 < t0) std::swap(t0, t1);
  bool isTwisted = false;
  // One pass for each kind, as FindSigns tells only signs: -1 stands for the kind in question.
  // Zones thus come grouped by kind, not in their order along the track, and each has the index of
  // its kind.
  for (const int kind : {VekBlendFirstTwists, VekBlendSecondTwists, VekBlendTwistsInside})
    for (const Stretch& stretch : FindSigns(t0, t1, [=, this](double t) { return FindTwist(t) == kind ? -1 : 1; })) {
      if (stretch.sign > 0) continue;
      VekCrvParam ends[2];
      ReportOnTrack(stretch.start, support, ends[0]), ReportOnTrack(stretch.end, support, ends[1]);
      const double zone[2] = {ends[0].GetParam(), ends[1].GetParam()};
      kinds.AddElement(kind), zones.AddPoint(zone);
      isTwisted = true;
    }
  return isTwisted;
}
