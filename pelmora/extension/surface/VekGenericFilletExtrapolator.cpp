/*
 * Lengthens a fillet surface by computing new circular sections beyond one of its ends and giving
 * them back to the fillet. ExtrapolateU takes the end row of the construction data, has
 * FindSections continue it as a spline tail, and bisects for a shorter length when the full one
 * fails. The sections found either replace the end section or are added to the data. ExtrapolateV
 * leaves the work to the fillet itself.
 */
#include "VekGenericFilletExtrapolator.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "VekGenericFillet.h"
#include "VekMathConstants.h"
#include "VekMathSetOfPointsND.h"
#include "VekSplineData.h"
#include "VekSplineTail.h"
#include "VekTolerance.h"

namespace {

// Columns of a section row: first contact in 0 to 2, second contact in 3 to 5, centre in 6 to 8,
// opening angle in 9. kAngle therefore also serves as the number of plain coordinates.
constexpr int kP1 = 0, kP2 = 3, kC = 6, kAngle = 9, kColumns = 10;

struct Section {
  double param, values[kColumns], d1[kColumns], d2[kColumns];
};

double SquareRadius(const double* values, int contact) {
  double square = 0;
  for (int c = 0; c < 3; ++c) square += std::pow(values[contact + c] - values[kC + c], 2);
  return square;
}

// The common data of the sections at an end.
struct EndShape {
  // Mean of the squared radii at the two contacts of the end section.
  double square;  // of the radius
  // Assumes that the opening grows in proportion to V. If sections span 0 to 1 and the surface
  // reaches from -0.5 to 1.5, the limit is half a turn, since the whole surface opens twice as
  // wide.
  double widest;  // opening angle at which the surface would come round
  bool IsKept(const double* values) const {
    constexpr double kShare = 0.01;
    // The 1% applies to the square, so about 0.5% to the radius: for radius 10, squares from 99 to
    // 101 pass, or radii from about 9.95 to 10.05.
    return std::fabs(SquareRadius(values, kP1) - square) <= kShare * square &&
           std::fabs(SquareRadius(values, kP2) - square) <= kShare * square;
  }
};

// The sections up to a distance from the end; nothing when one of them is not a circle of that radius.
std::optional<std::vector<Section>> FindSections(const VekSplineData& end, const EndShape& shape, bool atHighEnd,
                                                 double length, const VekTolerance& tolerance) {
  // The tail is rebuilt for each length tried, so sections of a shorter attempt are computed
  // afresh and not cut from a longer one.
  const VekSplineTail tail(end, atHighEnd, length, 10 * tolerance.Epsg());
  std::vector<double> places;
  for (const double share : {0.5, 1.}) places.push_back(share * tail.GetFade());
  for (const double share : {0.5, 1.}) places.push_back(tail.GetFade() + share * (length - tail.GetFade()));
  std::vector<Section> sections;
  double before = 0;
  for (const double away : places) {
    // Places that nearly coincide are skipped, as when the fade takes up the whole length.
    if (away - before <= tolerance.Epsg()) continue;
    Section section;
    // The midpoint of each gap is tested but not stored. With a fade of 2 and a length of 10,
    // sections lie at 1, 2, 6 and 10, and the tests at 0.5, 1.5, 4 and 8.
    tail.Eval(0.5 * (before + away), section.values, section.d1, section.d2);
    if (!shape.IsKept(section.values)) return {};
    tail.Eval(away, section.values, section.d1, section.d2);
    section.param = tail.GetParam(away), before = away;
    if (!shape.IsKept(section.values) ||
        ComputeGenericFilletAngleDataAtPoint(std::sqrt(shape.square), 1, 0, tolerance, kP1, kP2, kC, kAngle,
                                             section.values, section.d1, section.d2) != 0 ||
        section.values[kAngle] >= shape.widest)
      return {};
    sections.push_back(section);
  }
  return sections;
}

}  // namespace

bool VekGenericFilletExtrapolator::ExtrapolateV(double target) { return fillet_.ExtendV(target, 1) != 0; }

bool VekGenericFilletExtrapolator::ExtrapolateU(VekCrvSide side, double target) {
  if (fillet_.IsExhausted(side) || fillet_.IsClosedU()) return false;
  VekMathSetOfPointsND params(1), values(kColumns), d1(kColumns), d2(kColumns);
  fillet_.GetConstructionData(params, values, d1, d2);
  const bool atHighEnd = side == VekCrvSideHigh;
  const int last = params.GetNumberOfPoints() - 1, row = atHighEnd ? last : 0, next = atHighEnd ? last - 1 : 1;
  // Distance beyond the end, positive on either side: from 0 to a target of -3 it is 3. A target
  // inside the surface gives a negative value and is refused below.
  const double length = atHighEnd ? target - params[row][0] : params[row][0] - target;
  const VekTolerance& tolerance = fillet_.GetToleranceObject();
  if (length <= tolerance.Epsg()) return false;

  VekSplineData end;
  end.coordinates = kAngle;
  end.params = {params[row][0]};
  end.points.assign(values[row], values[row] + kAngle);
  end.d1.assign(d1[row], d1[row] + kAngle), end.d2.assign(d2[row], d2[row] + kAngle);
  double v0, v1, low, high, unused[2];
  fillet_.GetSectionRange(v0, v1);
  fillet_.GetMaxLimits().GetExtremities(unused[0], low, unused[1], high);
  const EndShape shape{0.5 * (SquareRadius(values[row], kP1) + SquareRadius(values[row], kP2)),
                       Vek2PI * (v1 - v0) / (high - low)};
  std::optional<std::vector<Section>> sections;
  double reached = 0, limit = length;
  if (shape.IsKept(values[row])) {
    sections = FindSections(end, shape, atHighEnd, length, tolerance);
    const double step = std::max(tolerance.Resolution(), 0.1 * std::fabs(params[next][0] - params[row][0]));
    if (sections) reached = length;
    constexpr int kHalvings = 10;
    // Keeps reached as a length that worked and limit as one that failed. With length 8, step 1
    // and sections good up to 3, it tries 4, 2, 3 and 3.5, then stops with the sections for 3.
    for (int i = 0; i < kHalvings && reached < length && limit - reached >= step; ++i) {
      const double middle = 0.5 * (reached + limit);
      if (auto shorter = FindSections(end, shape, atHighEnd, middle, tolerance))
        sections = std::move(shorter), reached = middle;
      else
        limit = middle;
    }
  }
  if (reached < length) fillet_.SetExhausted(side, 1);
  if (!sections || sections->empty()) return false;

  const Section& farthest = sections->back();
  // ReplaceSection counts rows from 1. If it declines, the sections are added as for a curved end.
  if (fillet_.IsLinear(side) &&
      fillet_.ReplaceSection(row + 1, farthest.param, farthest.values, farthest.d1, farthest.d2, kP1, kP2, kC, kAngle))
    return true;  // straight on: the last section moves
  // Sections run outwards, so at the low end their parameters fall, and reversing restores rising
  // order. farthest refers to the last slot and must not be used after this.
  if (!atHighEnd) std::reverse(sections->begin(), sections->end());
  VekMathSetOfPointsND newParams(1), newValues(kColumns), newD1(kColumns), newD2(kColumns);
  for (const Section& section : *sections)
    newParams.AddPoint(&section.param), newValues.AddPoint(section.values), newD1.AddPoint(section.d1),
        newD2.AddPoint(section.d2);
  fillet_.AppendData(newParams, newValues, newD1, newD2, kP1, kP2, kC, kAngle);
  return true;
}
