/*
 * Builds a spline law through points of rising parameter, with first and second derivatives that
 * the caller may impose. A run works on a copy of the points, so the input stays as it was set.
 * For a radius law it first fixes the derivatives at turns and along constant runs, then finds the
 * first derivatives and from them the second ones; each stage relies on the one before. The law is
 * created from parameters and values alone and gets its derivatives afterwards, point by point.
 */
#include "pelmora/blend/VekSplineLawOp.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "SolveFunctionX.h"
#include "VekCreateCloneAndMovePCurve.h"
#include "VekDebugTrace.h"
#include "VekGeoFactory.h"
#include "VekGeoOpInError.h"
#include "VekGeoOpTimer.h"
#include "VekMathInterval.h"
#include "VekMathQuinticX.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmOutput.h"
#include "VekOzmVersionLevels.h"
#include "VekReportIf.h"
#include "VekSplineLaw.h"
#include "VekTolerance.h"
#include "pelmora/intersection/VekQuinticInterpolation.h"

VekSplineLawOp::VekSplineLawOp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int count, int isClosed,
                               int radiusLawMode)
    : VekGeoOperator(factory),
      configuration_(configuration),
      points_(static_cast<size_t>(std::max(count, 0))),
      isClosed_(isClosed),
      radiusLawMode_(radiusLawMode) {}

VekSplineLawOp::VekSplineLawOp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int count,
                               const double* params, const double* values, int isClosed, int radiusLawMode)
    : VekSplineLawOp(factory, configuration, count, isClosed, radiusLawMode) {
  if (VekReportIf(!params || !values || count < 2)) return;
  for (size_t i = 0; i < points_.size(); ++i) points_[i].param = params[i], points_[i].value = values[i];
}

VekSplineLawOp::~VekSplineLawOp() { SetSplineLaw(nullptr); }

// --- Points

VekSplineLawOp::Point& VekSplineLawOp::GetPoint(int i, int line) {
  // A negative index throws with the line of the calling setter; one past the end makes the list
  // grow, which ends the life of references taken before.
  if (i < 0) (new VekGeoOpInError(2))->Throw(__FILE__, line);
  if (static_cast<size_t>(i) >= points_.size()) points_.resize(static_cast<size_t>(i) + 1);
  return points_[static_cast<size_t>(i)];
}

void VekSplineLawOp::SetPoint(int i, double param, double value) {
  Point& point = GetPoint(i, __LINE__);
  point.param = param, point.value = value;
}

void VekSplineLawOp::SetTangent(int i, double derivative, int isImposed) {
  Point& point = GetPoint(i, __LINE__);
  point.d1 = derivative, point.isD1Imposed = isImposed;
}

void VekSplineLawOp::SetSecondDerivative(int i, double derivative, int isImposed) {
  Point& point = GetPoint(i, __LINE__);
  point.d2 = derivative, point.isD2Imposed = isImposed;
}

void VekSplineLawOp::InsertData(int i, double param, double value, double first, int isFirstImposed, double second,
                                int isSecondImposed) {
  const Point point{param, value, first, second, isFirstImposed, isSecondImposed};
  if (i < 0 || static_cast<size_t>(i) >= points_.size())
    GetPoint(i, __LINE__) = point;
  else
    points_.insert(points_.begin() + i, point);
}

// --- The law

VekSplineLaw* VekSplineLawOp::CreateLaw(const Points& points) const {
  std::vector<double> params, values;
  for (const Point& point : points) params.push_back(point.param), values.push_back(point.value);
  return GetFactory()->CreateSplineLaw(static_cast<int>(points.size()), params.data(), values.data());
}

void VekSplineLawOp::SetSplineLaw(VekSplineLaw* law) {
  if (law_ == law) return;
  if (law) law->AddReference();
  if (law_) {
    // Asked before the reference is given up; a law that was not in use then leaves its factory as
    // well.
    const int isUsed = law_->IsUsed();
    law_->ReleaseReference();
    if (!isUsed) law_->GetFactory()->Remove(law_);
  }
  law_ = law;
}

bool VekSplineLawOp::HasMiddlePoints() const {
  return continuityMode_ == 1 && GetOzmLevel(configuration_.Get(), "VekSplineLawOp::ComputeDerivatives") >=
                                     VekOzmVersionLevel_VariableFilletG1_CreateC3RadiusLaw;
}

// Returns 0 without a law when there are fewer than two points or their parameters do not rise
// strictly. A radius law with a new extremum also gives 0, but there the law exists.
int VekSplineLawOp::RunOperator() {
  SetSplineLaw(nullptr);
  if (VekReportIf(!GetFactory())) return 0;
  Points points = points_;
  const auto doesNotIncrease = [](const Point& a, const Point& b) { return !(a.param < b.param); };
  if (VekReportIf(points.size() < 2 ||
                  std::adjacent_find(points.begin(), points.end(), doesNotIncrease) != points.end()))
    return 0;
  bool isSmooth = true;
  if (radiusLawMode_) {
    const bool endsAreNatural =
        continuityMode_ == 1 && GetOzmLevel(configuration_.Get(), "VekSplineLawOp::RunOperator") >=
                                    VekOzmVersionLevel_VariableFilletG1_ZeroRad_NaturalTan;
    for (Point* const end : {&points.front(), &points.back()})
      if (endsAreNatural && end->value == 0) end->isD1Imposed = end->isD2Imposed = 0;
    FindMonotoneAreas(points);
    ComputeFirstDerivatives(points);
    // Middle points are tried on a copy: when one falls outside its stretch or the curve swings
    // past the given values, the copy is dropped and `points` goes on with second derivatives
    // found stretch by stretch.
    Points smoother = points;
    if (HasMiddlePoints() && InsertMiddlePoints(smoother) && !HasNewExtremum(smoother, false)) {
      points = std::move(smoother);
    } else {
      ComputeSecondDerivatives(points);
      isSmooth = !HasNewExtremum(points, true);
    }
  }
  VekSplineLaw* const law = CreateLaw(points);
  SetSplineLaw(law);
  for (int i = 0; i < static_cast<int>(points.size()); ++i) {
    const Point& point = points[static_cast<size_t>(i)];
    if (radiusLawMode_ || point.isD1Imposed) law->SetFirstDeriv(i, point.d1);
    if (radiusLawMode_ || point.isD2Imposed) law->SetSecondDeriv(i, point.d2);
  }
  if (isClosed_) law->SetClosed(1);
  return isSmooth;
}

// --- Radius laws: all derivatives are computed

// Flat where the values turn, and with no curvature either all over a run of equal values.
void VekSplineLawOp::FindMonotoneAreas(Points& points) const {
  const auto flatten = [&](size_t from, size_t to) {
    for (size_t j = from; j <= to; ++j)
      points[j].d1 = points[j].d2 = 0, points[j].isD1Imposed = points[j].isD2Imposed = 1;
  };
  const size_t last = points.size() - 1;
  const double firstStep = points[1].value - points[0].value;
  double before = firstStep;
  size_t start = 0;
  for (size_t k = 1; k < last; ++k) {
    const double step = points[k + 1].value - points[k].value;
    // True at a turn and at both ends of a run of equal values, but not inside one. For 1, 2, 2, 3
    // the run starts at the second point, and at the third, where the step is 1 after 0, both are
    // flattened. For 1, 3, 2 only the first derivative of the middle point is set.
    if (step * before <= 0 && (step != 0 || before != 0)) {
      if (before == 0)
        flatten(start, k);
      else
        points[k].d1 = 0, points[k].isD1Imposed = 1;
      start = k;
    }
    before = step;
  }
  // A run that reaches the last point is not ended by the loop. With only two points the loop does
  // not run at all, and equal values are flattened here.
  if (before == 0) flatten(start, last);
  if (!isClosed_) return;
  Point &first = points.front(), &end = points.back();
  // In a closed law both ends are one place, so the last step and the first are compared as at an
  // inner point: 2, 3, 2 turns at the seam and is flat there.
  if (firstStep * before < 0) first.d1 = 0, first.isD1Imposed = 1;
  // The ends must agree: an imposed derivative of one is copied to the other, and where both are
  // imposed the first point counts.
  Point& model1 = first.isD1Imposed ? first : end;
  if (model1.isD1Imposed) first.d1 = end.d1 = model1.d1, first.isD1Imposed = end.isD1Imposed = model1.isD1Imposed;
  Point& model2 = first.isD2Imposed ? first : end;
  if (model2.isD2Imposed) first.d2 = end.d2 = model2.d2, first.isD2Imposed = end.isD2Imposed = model2.isD2Imposed;
}

namespace {

using Point = VekSplineLawOp::Point;

struct Derivatives {
  VekMathSetOfPointsND first{1}, second{1};
};

// Those of the curve of least third derivative through some points. `order`: 1: first derivatives count where they are
// imposed; 2: all of them, and second ones where they are imposed.
Derivatives Interpolate(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const Point* points, int count,
                        int order) {
  Derivatives result;
  VekMathSetOfPointsND values(1);
  std::vector<double> params;
  std::vector<int> held;
  for (const Point* p = points; p != points + count; ++p) {
    params.push_back(p->param);
    values.AddPoint(&p->value);
    result.first.AddPoint(&p->d1);
    result.second.AddPoint(&p->d2);
    // Tells how much is held at each point: 0 the value alone, 1 also the first derivative, 3 both
    // derivatives. With order 1 an imposed second derivative does not count.
    held.push_back(order == 1 ? (p->isD1Imposed ? 1 : 0) : p->isD2Imposed ? 3 : 1);
  }
  const std::unique_ptr<VekQuinticInterpolation> interpolation(VekCreateCrvQuinticInterpolation(
      factory, configuration, &values, params.data(), &result.first, &result.second, held.data(), VekSkillRunNow));
  return result;
}

// The harmonic mean of two slopes of one sign, else 0: it never leads beyond the values.
double Mediate(double a, double b) {
  // With 1 and 3 this is (3 + 3) / 4 = 1.5, with 2 and -3 it is 0. Two equal slopes give
  // themselves back, so an imposed derivative that both stretches return is kept. The test avoids
  // a division by a vanishing sum.
  const double sum = std::fabs(a) + std::fabs(b);
  return sum > VekGetDefaultTolerance().RelativeEpsilon() ? (std::fabs(b) * a + std::fabs(a) * b) / sum : 0;
}

// Each point takes the mean of the derivatives of the two stretches beside it.
void BlendStretches(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, std::vector<Point>& points,
                    bool isClosed, int order, double Point::*derivative) {
  std::vector<double> left, right;  // at both ends of a stretch
  // Each stretch is solved alone, and all of them before a point is changed, so no result depends
  // on a neighbour's new value. Point i is the start of stretch i and the end of stretch i - 1.
  for (size_t k = 0; k + 1 < points.size(); ++k) {
    const Derivatives wanted = Interpolate(factory, configuration, &points[k], 2, order);
    const VekMathSetOfPointsND& rows = order == 1 ? wanted.first : wanted.second;
    left.push_back(rows[0][0]), right.push_back(rows[1][0]);
  }
  const size_t last = points.size() - 1;
  for (size_t i = 1; i < last; ++i) points[i].*derivative = Mediate(left[i], right[i - 1]);
  points[0].*derivative = isClosed ? Mediate(left[0], right[last - 1]) : left[0];
  points[last].*derivative = isClosed ? points[0].*derivative : right[last - 1];
}

// The place in the middle of a stretch that starts at `flat` with no derivative below the fourth.
Point MakeMiddle(const Point& flat, const Point& other) {
  const double h = other.param - flat.param, rise = other.value - flat.value, d1 = h * other.d1, d2 = h * h * other.d2;
  // The curve is flat.value + quartic * s^4 + quintic * s^5, taken at s = 1/2. For a rise of 1
  // over h = 1 to an end that is flat as well, the factors are 20 and -24, and the middle has
  // value 0.5, slope 2.5 and second derivative 0. If `flat` is the later point, h is negative, and
  // dividing by it gives the slope its sign back.
  const double quintic = -24 * rise + 10 * d1 - d2, quartic = 20 * rise - 8 * d1 + d2;
  return {(flat.param + other.param) / 2, flat.value + quartic / 16 + quintic / 32,
          (5 * quintic / 16 + 4 * quartic / 8) / h, (20 * quintic / 8 + 12 * quartic / 4) / (h * h)};
}

}  // namespace

void VekSplineLawOp::ComputeFirstDerivatives(Points& points) const {
  BlendStretches(GetFactory(), configuration_.Get(), points, isClosed_, 1, &Point::d1);
}

void VekSplineLawOp::ComputeSecondDerivatives(Points& points) const {
  BlendStretches(GetFactory(), configuration_.Get(), points, isClosed_, 2, &Point::d2);
}

// One curve through all points gives the second derivatives. Where stretches differ much in length it swings, which
// callers must check. Returns false when a middle point lies beyond the values around it.
bool VekSplineLawOp::InsertMiddlePoints(Points& points) const {
  const int count = static_cast<int>(points.size());
  const Derivatives smooth = Interpolate(GetFactory(), configuration_.Get(), points.data(), count, 2);
  const VekTolerance& tolerance = GetModelTolerance();
  const double none = tolerance.RelativeEpsilon() * tolerance.Scale();
  Points result;
  for (int i = 0; i < count; ++i) {
    const Point& point = points[static_cast<size_t>(i)];
    if (i > 0) {
      const Point& before = points[static_cast<size_t>(i) - 1];
      const bool rises = std::fabs(point.value - before.value) > none;
      const bool leavesStart = i == 1 && before.d1 == 0 && before.isD2Imposed && !point.isD2Imposed;
      const bool reachesEnd = i == count - 1 && point.d1 == 0 && point.isD2Imposed && !before.isD2Imposed;
      // A stretch gets a middle point if it rises and a second derivative is imposed at either
      // end. The first and the last stretch get one even with hardly any rise, if only their outer
      // end is flat.
      if ((rises && (before.isD2Imposed || point.isD2Imposed)) || leavesStart || reachesEnd) {
        result.push_back(point.isD2Imposed ? MakeMiddle(point, before) : MakeMiddle(before, point));
        // Below 0 when the middle lies outside the two values: between 1 and 2, a middle of 2.1
        // gives 1.1 * -0.1. `points` has not been touched by then.
        if ((result.back().value - before.value) * (point.value - result.back().value) < 0) return false;
      }
    }
    result.push_back(point);
    result.back().d2 = smooth.second[i][0];
  }
  // The curve through all points does not know that its ends meet, so they are given one common
  // second derivative, 0 if the signs differ.
  if (isClosed_) result.front().d2 = result.back().d2 = Mediate(result.front().d2, result.back().d2);
  points = std::move(result);
  return true;
}

bool VekSplineLawOp::HasNewExtremum(const Points& points, bool isTold) const {
  constexpr double kBeside = 1e-6;  // of a stretch: its parameter may be a length or a ratio
  const double least = 5 * GetFactory()->GetResolution();
  bool isFound = false;
  for (size_t k = 0; k + 1 < points.size(); ++k) {
    const Point &a = points[k], &b = points[k + 1];
    const double h = b.param - a.param;
    const VekMathQuinticX law(a.value, a.d1, a.d2, b.value, b.d1, b.d2, h);
    const std::unique_ptr<const VekMathFunctionX> slope(law.CreateDeriv());
    VekMathSetOfPointsND roots(1);
    if (SolveFunctionX(*slope, VekMathInterval(0, h), roots, nullptr, 0, configuration_.Get()) != VekMathOK) continue;
    for (int i = 0; i < roots.GetNumberOfPoints(); ++i) {
      const double t = roots[i][0], value = law.Eval(t);
      // Roots at the ends of a stretch are its own flat points, and a value within 5 resolutions
      // of an end value does not count as a new extremum.
      if (t <= kBeside * h || h - t <= kBeside * h || std::fabs(value - a.value) <= least ||
          std::fabs(value - b.value) <= least)
        continue;
      if (!isTold) return true;
      VekGetDebugTrace() << "HXL: Nouvel extremum local dans la loi de rayon dans l'intervalle [" << a.value << ","
                         << b.value << "]"
                         << ", valeur = " << value << "\n";
      isFound = true;
    }
  }
  return isFound;
}
