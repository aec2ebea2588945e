/*
 * Integrates the speed of a curve between two parameters, alone for the length or multiplied by
 * coordinates for the moments. The interval and the change counter of the curve are the key to the
 * stored results: SetInterval drops them when the key differs, and each is computed when first
 * asked for. Moments need the length first, because it sets their tolerance. Integrate cuts the
 * interval into pieces, gives each a share of the tolerance and adds up their integrals, with a
 * minus sign for a reversed interval.
 */
#include "VekMassPropertiesIntegratorOnCurve.h"

#include <algorithm>
#include <cmath>

#include "VekCrvContAnalysis.h"
#include "VekCurve.h"
#include "VekMathIntegration.h"
#include "VekMathPoint.h"
#include "VekTolerance.h"

// An integrand, with the accuracy wanted over the whole interval.
class VekMassPropertiesIntegratorOnCurve::Integral : public VekMathIntegration {
 public:
  Integral(VekSoftwareConfiguration* configuration, const VekCurve& curve, int n)
      : VekMathIntegration(configuration, n), curve_(curve) {}
  int GetSize() const { return _NbComponents; }
  const double* GetTolerances() const { return tolerances_; }

 protected:
  const VekCurve& curve_;
  // Sized for the moments; the length fills and uses just the first entry.
  double tolerances_[kMoments];
};

class VekMassPropertiesIntegratorOnCurve::LengthIntegral : public Integral {
 public:
  LengthIntegral(VekSoftwareConfiguration* configuration, const VekCurve& curve, double precision)
      : Integral(configuration, curve, 1) {
    tolerances_[0] = precision;
  }
  void Eval(const double& t, double* values) const override {
    VekMathVector derivative;
    curve_.Eval(curve_.CreateParam(t), VekCrvEvalCommand::EvalFirstDerivative, nullptr, &derivative);
    values[0] = derivative.Norm();
  }
};

class VekMassPropertiesIntegratorOnCurve::MomentsIntegral : public Integral {
 public:
  // The centre of gravity is a first moment divided by the length: it is exact to the precision.
  MomentsIntegral(VekSoftwareConfiguration* configuration, const VekCurve& curve, const double* origin,
                  double precision, double relativePrecision, double length)
      : Integral(configuration, curve, kMoments), origin_(origin), relativePrecision_(relativePrecision) {
    // For a precision of 0.001 and a length of 50 the moment may be off by 0.05, which divided by
    // 50 is 0.001 again. The lower bound keeps the tolerance above zero for a very short curve.
    std::fill_n(tolerances_, 3, precision * std::max(std::fabs(length), precision));
    tolerances_[3] = precision;
    std::fill_n(tolerances_ + 4, 6, precision * precision * precision);
  }
  void Eval(const double& t, double* values) const override {
    VekMathPoint point;
    VekMathVector derivative;
    curve_.Eval(curve_.CreateParam(t), VekCrvEvalCommand::EvalUpToFirstDerivative, &point, &derivative);
    const double speed = derivative.Norm();
    const double x = point.GetX() - origin_[0], y = point.GetY() - origin_[1], z = point.GetZ() - origin_[2];
    // GetMassProperties relies on this order when it divides by the fourth value and fills its
    // matrix.
    const double all[kMoments] = {x, y, z, 1, x * x, y * y, z * z, y * z, x * z, x * y};
    for (int i = 0; i < kMoments; ++i) values[i] = all[i] * speed;
  }
  // Second moments need only be exact relative to their size.
  bool CheckError(const int& i, const double* errors, const double* values, const int&) const override {
    // A mixed product may cancel out to 0 on a symmetric curve, where no relative error could be
    // met. It is therefore measured against the largest square: with squares up to 80 and a
    // relative precision of 0.001, an error of 0.08 passes.
    const double size = i < 7 ? std::fabs(values[i]) : std::max({values[4], values[5], values[6]});
    return i >= 4 && errors[i] <= relativePrecision_ * std::fabs(size);
  }

 private:
  // Not a copy: it points to the origin of the integrator, which outlives this integral.
  const double* origin_;
  const double relativePrecision_;
};

VekMassPropertiesIntegratorOnCurve::VekMassPropertiesIntegratorOnCurve(VekSoftwareConfiguration* configuration,
                                                                       const VekCurve* curve, double precision)
    : curve_(curve), configuration_(configuration), absolutePrecision_(precision) {}

// The same origin keeps the moments. A new one drops them but not the length, which does not
// depend on it.
void VekMassPropertiesIntegratorOnCurve::SetOrigin(const double* origin) {
  if (std::equal(origin, origin + 3, origin_)) return;
  std::copy_n(origin, 3, origin_);
  hasMoments_ = false;
}

void VekMassPropertiesIntegratorOnCurve::SetInterval(double from, double to) {
  const unsigned changes = curve_->GetChangeCounter();
  // The bounds are compared exactly and in order, so a reversed interval counts as a new one. The
  // counter catches a curve changed in place.
  if (hasInterval_ && from == from_ && to == to_ && changes == changes_) return;
  from_ = from, to_ = to, changes_ = changes;
  hasInterval_ = true;
  hasCutting_ = hasLength_ = hasMoments_ = false;
}

const VekCurveCutting& VekMassPropertiesIntegratorOnCurve::GetCutting(double from, double to) {
  SetInterval(from, to);
  if (!hasCutting_) cutting_.Set(curve_, std::min(from, to), std::max(from, to));
  hasCutting_ = true;
  return cutting_;
}

double VekMassPropertiesIntegratorOnCurve::ComputeLength(double from, double to) {
  SetInterval(from, to);
  if (!hasLength_) {
    LengthIntegral integral(configuration_, *curve_, absolutePrecision_);
    Integrate(integral, &length_);
    hasLength_ = true;
  }
  return length_;
}

const double* VekMassPropertiesIntegratorOnCurve::ComputeMoments(double from, double to) {
  // This call also sets the interval, so it has to come before the test of hasMoments_.
  const double length = ComputeLength(from, to);
  if (!hasMoments_) {
    MomentsIntegral integral(configuration_, *curve_, origin_, absolutePrecision_, relativePrecision_, length);
    Integrate(integral, moments_);
    hasMoments_ = true;
  }
  return moments_;
}

void VekMassPropertiesIntegratorOnCurve::Integrate(Integral& integral, double* results) {
  const int n = integral.GetSize();
  std::fill_n(results, n, 0.0);
  // This also prevents a division by zero in the shares below.
  if (from_ == to_) return;
  const double low = std::min(from_, to_), high = std::max(from_, to_);
  std::vector<VekCurveCutting::Piece> pieces;
  // A length, the one integrand with a single component, may be integrated across corners.
  GetCutting(from_, to_).GetPieces(n == 1, pieces);
  if (pieces.empty()) pieces.push_back({low, high, 0});
  if (isC1Modeler_) {
    VekCrvContAnalysis analysis(curve_, VekCrvLimits(low, high, curve_->GetParamReference()));
    analysis.SetOrder(2);
    analysis.Run();
    for (int i = 0; i < analysis.GetNumberOfDiscontinuities(); ++i) {
      VekCrvParam param;
      analysis.GetDiscontinuity(i, param);
      const double t = param.GetParam();
      // The bounds are excluded, so a discontinuity at an existing cut adds no empty piece.
      const auto cut = std::find_if(pieces.begin(), pieces.end(),
                                    [t](const VekCurveCutting::Piece& p) { return t > p.from && t < p.to; });
      if (cut == pieces.end()) continue;
      // The rest is saved before the piece is shortened: a cut at 4 turns 0 to 10 into 0 to 4 and
      // 4 to 10.
      const VekCurveCutting::Piece rest{t, cut->to, cut->deviation};
      cut->to = t;
      pieces.insert(cut + 1, rest);
    }
  }
  integral.SetMethod(mode_);
  const double smallest = curve_->GetToleranceObject().Resolution(), sign = from_ < to_ ? 1 : -1;
  double tolerances[kMoments], values[kMoments];
  for (const VekCurveCutting::Piece& piece : pieces) {
    // Half of the tolerance is divided by length, half by the number of pieces. So neither many short pieces nor a long
    // one gets too little.
    const double share = 0.5 * (piece.to - piece.from) / (high - low) + 0.5 / static_cast<double>(pieces.size());
    // The shares add up to 1: pieces of 1 and 9 get 0.05 + 0.25 = 0.3 and 0.45 + 0.25 = 0.7.
    for (int i = 0; i < n; ++i) tolerances[i] = share * integral.GetTolerances()[i];
    // A piece shorter than the resolution gets fewer subdivisions, as it adds little to the sum.
    integral.SetMaxSubdivision(piece.to - piece.from < smallest ? 5 : 20);
    integral.Integration(piece.from, piece.to, tolerances, values, nullptr);
    for (int i = 0; i < n; ++i) results[i] += sign * values[i];
  }
}
