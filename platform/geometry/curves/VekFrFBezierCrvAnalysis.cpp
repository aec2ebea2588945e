/*
 * Examines the Bezier arcs of a curve in all its forms for defects such as short arcs, cusps and
 * tiny radii of curvature, and lists the types found. Run clears the earlier results and then
 * makes five passes. Those that measure the curve do so through Eval, which takes a parameter from
 * 0 to 1 on an arc and, if functions are given, carries the point through them. Modes, thresholds
 * and depth are read during the passes, so they have to be set before Run.
 */
#include "VekFrFBezierCrvAnalysis.h"

#include <algorithm>
#include <cmath>

#include "VekBisect.h"
#include "VekFindPeak.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekGeoFactory.h"
#include "VekGeometricObjectsInputError.h"
#include "VekMathFunctionXY.h"
#include "VekReportIf.h"
#include "VekTolerance.h"
#include "VekToleranceOf.h"

using Spec = VekCrvNurbsSpecDiagnostic;

VekFrFBezierCrvAnalysis::VekFrFBezierCrvAnalysis(const VekFrFNurbsMultiForm* curve, VekGeoFactory* factory)
    : VekFrFBezierCrvAnalysis(curve, factory, nullptr, nullptr, nullptr) {}

VekFrFBezierCrvAnalysis::VekFrFBezierCrvAnalysis(const VekFrFNurbsMultiForm* curve, VekGeoFactory* factory,
                                                 const VekMathFunctionXY* x, const VekMathFunctionXY* y,
                                                 const VekMathFunctionXY* z)
    : curve_(curve), factory_(factory), x_(x), y_(y), z_(z) {
  // With mode 1 each occurrence is reported; with mode 0 Report lists a type once in a run.
  std::fill(std::begin(modes_), std::end(modes_), 1);
}

// CheckInnerCusps takes two to this power as its number of steps, so the bounds stand for 2 to
// 4096 steps on each arc.
void VekFrFBezierCrvAnalysis::SetHightSubd(int depth) { depth_ = std::clamp(depth, 1, 12); }
void VekFrFBezierCrvAnalysis::SetAnalysisModePerDiag(int type, int mode) {
  if (type >= 0 && type < Spec::kTypeCount) modes_[type] = mode;
}
void VekFrFBezierCrvAnalysis::SetSpecDiag(const VekCrvNurbsSpecDiagnostic& spec) { spec_ = spec; }

// Ranks count from 1; others raise an error.
int VekFrFBezierCrvAnalysis::GetDiagnostic(int i) const {
  if (i < 1 || i > GetNbDiagnostics()) VekGeometricObjectsInputError::Raise("There is no diagnostic of that rank");
  return diagnostics_[i - 1];
}

double VekFrFBezierCrvAnalysis::GetThreshold(int type) const {
  const double given = spec_.GetSpec(type).threshold;
  // A negative threshold stands for none given, and the tolerances decide.
  if (given >= 0) return given;
  const VekTolerance& tolerance = VekToleranceOf(factory_);
  switch (type) {
    case Spec::kArcTooShort:
    case Spec::kCurveTooShort:
    case Spec::kDegenBorderForm:
    case Spec::kMicroCurvatureRadius:
      return tolerance.Resolution();
    case Spec::kCuspAtArcJunction:
      return tolerance.AngularTolerance();
    case Spec::kBadParametrisation:
      // A ratio of the greatest to the least speed, not a length.
      return 1e3;
    case Spec::kControlPointsOutOfSpace:
      return tolerance.ModelSize();
    default:
      return tolerance.Epsg();
  }
}

void VekFrFBezierCrvAnalysis::Eval(int form, int arc, double x, VekMathPoint& point, VekMathVector& derivative) const {
  double low, span;
  curve_->GetKnotVector()->GetInternalExtremities(arc, low, span);
  curve_->Eval(x * span, arc, VekCrvEvalCommand::EvalUpToFirstDerivative, &point, &derivative, nullptr, form);
  // The derivative is to be by x, which runs from 0 to 1: on an arc with a span of 4, x = 0.5 is
  // evaluated at 2 and the derivative grows fourfold.
  derivative = span * derivative;
  // The functions work only as a set of three. With them the curve gives u and v, and the
  // derivative follows by the chain rule.
  if (!x_ || !y_ || !z_) return;
  const double u = point.GetX(), v = point.GetY(), du = derivative.GetX(), dv = derivative.GetY();
  const VekMathFunctionXY* const f[3] = {x_, y_, z_};
  double p[3], d[3];
  for (int c = 0; c < 3; ++c)
    p[c] = f[c]->Eval(u, v), d[c] = f[c]->EvalFirstDerivX(u, v) * du + f[c]->EvalFirstDerivY(u, v) * dv;
  point = VekMathPoint(p), derivative = VekMathVector(d);
}

void VekFrFBezierCrvAnalysis::Report(int type) {
  if (modes_[type] == 0 && std::find(diagnostics_.begin(), diagnostics_.end(), type) != diagnostics_.end()) return;
  diagnostics_.push_back(type);
}

// Returns 1 without a curve and 0 otherwise, whatever was found. The results are cleared first, so
// that a failed run leaves none of an earlier one.
int VekFrFBezierCrvAnalysis::Run() {
  diagnostics_.clear();
  cusps_.RemoveAll();
  degenerated_.RemoveAll();
  nullTangents_.RemoveAll();
  degenBorder_ = 0;
  if (VekReportIf(!curve_)) return 1;
  CheckLengths();
  CheckArcEnds();
  CheckInnerCusps();
  CheckSpeedAndCurvature();
  CheckControlPoints();
  return 0;
}

void VekFrFBezierCrvAnalysis::CheckLengths() {
  const int first = curve_->GetKnotVector()->GetFirstArc(), arcs = curve_->GetKnotVector()->GetNumberOfArcs();
  // Lengths are sums of chords, 12 on each cubic arc.
  const int forms = curve_->GetNumberOfForms(), samples = 4 * curve_->GetKnotVector()->GetDegree();
  std::vector<double> total(forms, 0.0);
  for (int arc = 0; arc < arcs; ++arc) {
    double longest = 0;
    for (int form = 1; form <= forms; ++form) {
      double length = 0;
      VekMathPoint before, point;
      VekMathVector d;
      Eval(form, first + arc, 0, before, d);
      for (int i = 1; i <= samples; ++i, before = point) {
        Eval(form, first + arc, static_cast<double>(i) / samples, point, d);
        length += before.DistanceTo(point);
      }
      longest = std::max(longest, length);
      total[form - 1] += length;
    }
    // An arc is too short only when its longest form is: lengths of 0 and 5 do not count here, but
    // may make a degenerated border below.
    if (!IsWanted(Spec::kArcTooShort) || longest >= GetThreshold(Spec::kArcTooShort)) continue;
    // Counted from 0, unlike the arcs in nullTangents_.
    degenerated_.Append(arc);
    Report(Spec::kArcTooShort);
  }
  if (IsWanted(Spec::kCurveTooShort) &&
      *std::max_element(total.begin(), total.end()) < GetThreshold(Spec::kCurveTooShort))
    Report(Spec::kCurveTooShort);
  if (!IsWanted(Spec::kDegenBorderForm)) return;
  // Bit 1 stands for the first form and bit 2 for the last, so 3 means both. A single form sets
  // only the first.
  if (total.front() < GetThreshold(Spec::kDegenBorderForm)) degenBorder_ |= 1;
  if (forms > 1 && total.back() < GetThreshold(Spec::kDegenBorderForm)) degenBorder_ |= 2;
  if (degenBorder_) Report(Spec::kDegenBorderForm);
}

void VekFrFBezierCrvAnalysis::CheckArcEnds() {
  const int first = curve_->GetKnotVector()->GetFirstArc(), arcs = curve_->GetKnotVector()->GetNumberOfArcs();
  const double degree = curve_->GetKnotVector()->GetDegree();
  for (int arc = 0; arc < arcs; ++arc)
    for (int end = 0; end < 2; ++end) {
      // One form with the defect is enough here, in contrast to the lengths.
      bool isNull = false, turnsBack = false;
      for (int form = 1; form <= curve_->GetNumberOfForms(); ++form) {
        VekMathPoint point;
        VekMathVector d, next;
        Eval(form, first + arc, end, point, d);
        // The leg of the control polygon there.
        const bool isNullHere = d.Norm() / degree < GetThreshold(Spec::kExtNullTangent);
        isNull |= isNullHere;
        // Junctions are examined once, from the arc before them. A null tangent has no direction
        // to compare.
        if (end == 0 || arc + 1 == arcs || isNullHere) continue;
        Eval(form, first + arc + 1, 0, point, next);
        // The next tangent is reversed, so a curve that goes straight back gives an angle of 0.
        turnsBack |= next.Norm() > 0 && d.GetAngleTo(-next) < GetThreshold(Spec::kCuspAtArcJunction);
      }
      if (isNull && IsWanted(Spec::kExtNullTangent)) {
        // The sign tells the end, negative for the start of an arc. Arcs count from 1, since 0 has
        // no sign: the first arc gives -1 or 1.
        nullTangents_.Append(end ? arc + 1 : -(arc + 1));
        Report(Spec::kExtNullTangent);
      }
      if (turnsBack && IsWanted(Spec::kCuspAtArcJunction)) Report(Spec::kCuspAtArcJunction);
    }
}

void VekFrFBezierCrvAnalysis::CheckInnerCusps() {
  if (!IsWanted(Spec::kCuspInsideAnArc)) return;
  const VekKnotVector& knots = *curve_->GetKnotVector();
  const double threshold = GetThreshold(Spec::kCuspInsideAnArc);
  const int steps = 1 << depth_;
  for (int arc = knots.GetFirstArc(); arc <= knots.GetLastArc(); ++arc)
    for (int form = 1; form <= curve_->GetNumberOfForms(); ++form) {
      const auto speed = [&](double x) {
        VekMathPoint point;
        VekMathVector d;
        Eval(form, arc, x, point, d);
        return d.Norm();
      };
      const double step = 1. / steps;
      double before = speed(0), here = speed(step);
      for (int i = 1; i < steps; ++i) {
        const double after = speed((i + 1) * step);
        // Equal before but strictly less than after, so that a level stretch counts once: of the
        // speeds 3, 1, 1, 2 only the second 1 is taken.
        if (here <= before && here < after) {  // least speed nearby: go to it, then as far as it stays low
          const double at = VekFindPeak([&](double x) { return -speed(x); }, (i - 1) * step, (i + 1) * step, 60);
          if (speed(at) < threshold) {
            const auto reach = [&](double out) {  // where the speed passes the threshold
              const auto isSlow = [&](double x) { return speed(x) < threshold; };
              // If the speed is still low a whole step away, the stretch ends there.
              return isSlow(out) ? out : VekBisect(at, out, isSlow).outside;
            };
            double low, span;
            knots.GetInternalExtremities(arc, low, span);
            // The cusps are kept in pairs, the start and the end of the slow stretch, as global
            // parameters.
            cusps_.Append(knots.GetGlobalParam(span * reach(std::max(0., at - step)), arc));
            cusps_.Append(knots.GetGlobalParam(span * reach(std::min(1., at + step)), arc));
            Report(Spec::kCuspInsideAnArc);
            // With mode 0 the first cusp ends the pass, so there is only one pair.
            if (modes_[Spec::kCuspInsideAnArc] == 0) return;
          }
        }
        before = here, here = after;
      }
    }
}

void VekFrFBezierCrvAnalysis::CheckSpeedAndCurvature() {
  const bool wantsSpeed = IsWanted(Spec::kBadParametrisation), wantsRadius = IsWanted(Spec::kMicroCurvatureRadius);
  if (!wantsSpeed && !wantsRadius) return;
  const VekKnotVector& knots = *curve_->GetKnotVector();
  const int samples = 8 * knots.GetDegree();
  for (int arc = knots.GetFirstArc(); arc <= knots.GetLastArc(); ++arc) {
    bool isUneven = true, isBent = true;  // an arc counts when every form shows the defect
    for (int form = 1; form <= curve_->GetNumberOfForms(); ++form) {
      double least = HUGE_VAL, most = 0, radius = HUGE_VAL;
      VekMathPoint point;
      VekMathVector d, before, after;
      for (int i = 0; i <= samples; ++i) {
        const double x = static_cast<double>(i) / samples, h = 1e-5;
        Eval(form, arc, x, point, d);
        const double speed = d.Norm();
        least = std::min(least, speed), most = std::max(most, speed);
        // Without speed there is no direction, and such a place says nothing about the radius.
        if (!wantsRadius || !(speed > 0)) continue;
        Eval(form, arc, x - h, point, before);
        Eval(form, arc, x + h, point, after);
        // The radius is the speed cubed over the cross product of the first two derivatives, the
        // second taken from central differences. On a circle of radius 2 at speed 2 that is 8 / 4
        // = 2. On a straight piece the product is 0 and the radius stays infinite.
        const double turn = (d ^ ((after - before) / (2 * h))).Norm();
        if (turn > 0) radius = std::min(radius, speed * speed * speed / turn);
      }
      // Multiplied instead of divided, so that a least speed of 0 counts as uneven whenever the
      // arc moves at all.
      isUneven &= most > GetThreshold(Spec::kBadParametrisation) * least;
      isBent &= radius < GetThreshold(Spec::kMicroCurvatureRadius);
    }
    if (wantsSpeed && isUneven) Report(Spec::kBadParametrisation);
    if (wantsRadius && isBent) Report(Spec::kMicroCurvatureRadius);
  }
}

void VekFrFBezierCrvAnalysis::CheckControlPoints() {
  if (!IsWanted(Spec::kControlPointsOutOfSpace)) return;
  const double limit = GetThreshold(Spec::kControlPointsOutOfSpace);
  const VekMathPoint* points = curve_->GetControlPoints();
  // The control points are taken as stored, without the functions, and each coordinate is compared
  // by itself. The first one beyond the limit ends the search, so this type is reported once in
  // any mode.
  for (int i = 0; i < curve_->GetNumberOfCPs() * curve_->GetNumberOfForms(); ++i)
    if (std::max({std::fabs(points[i][0]), std::fabs(points[i][1]), std::fabs(points[i][2])}) > limit)
      return Report(Spec::kControlPointsOutOfSpace);
}
