/*
 * Evaluates a function of one parameter that is cut into arcs, each in a local value counted from
 * its start. Derived classes supply the arc functions through CreateArcs(), and GetFunctions()
 * joins them to one function of the global parameter. Evaluation finds the arc, subtracts its
 * start and asks the arc function; for a closed law, Wrap() first brings the parameter within the
 * limits. A change of the definition must end in Changed(), which withdraws the functions built
 * before it and keeps them in retired_ for callers that still hold pointers.
 */
#include "VekLaw.h"

#include <algorithm>
#include <cmath>

#include "VekGeometricObjectsInputError.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekMathBernstein.h"
#include "VekMathInterval.h"
#include "VekMathPiecewiseX.h"
#include "VekMathPolynomX.h"
#include "VekTolerance.h"

namespace {

// The parameter within the limits at which a closed law repeats what it is at t.
double Wrap(double t, double start, double end) {
  // Within 0 ... 2, both 5 and -1 become 1. The end itself is not moved to the start, so a closed
  // law can still be read at its last parameter. The limits must differ, which the constructor of
  // VekLaw ensures.
  return t < start || t > end ? t - std::floor((t - start) / (end - start)) * (end - start) : t;
}

// The function of a closed law: it repeats itself.
class RepeatedX : public VekMathPiecewiseX {
 public:
  RepeatedX(int n, const double* bounds, const VekMathFunctionX* const* pieces, bool owned = false)
      : VekMathPiecewiseX(n, bounds, pieces, owned), start_(bounds[0]), end_(bounds[n]) {}

  void EvalJet(double t, int order, double* jet) const override {
    VekMathPiecewiseX::EvalJet(Wrap(t, start_, end_), order, jet);
  }
  void EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const override {
    // A full period or more takes in all values, wherever it begins.
    if (t.Length() >= end_ - start_) return VekMathPiecewiseX::EvalJet(VekMathInterval(start_, end_), order, jet);
    const VekMathInterval inside = Move(t);
    if (inside.GetMax() <= end_) return VekMathPiecewiseX::EvalJet(inside, order, jet);
    // The interval runs past the end. Its two parts are evaluated apart and the result spans both:
    // within 0 ... 2, the interval 1.5 ... 2.5 is read as 1.5 ... 2 and 0 ... 0.5. The buffer has
    // room for the value and three derivatives.
    VekMathInterval rest[4];
    VekMathPiecewiseX::EvalJet(VekMathInterval(inside.GetMin(), end_), order, jet);
    VekMathPiecewiseX::EvalJet(VekMathInterval(start_, inside.GetMax() - (end_ - start_)), order, rest);
    for (int k = 0; k <= order; ++k)
      jet[k] =
          VekMathInterval(std::min(jet[k].GetMin(), rest[k].GetMin()), std::max(jet[k].GetMax(), rest[k].GetMax()));
  }
  bool GetBernstein(const VekMathInterval& t, VekMathBernstein& out) const override {
    const VekMathInterval inside = Move(t);
    // Across the seam no single polynomial describes the law, so the answer there is false.
    return inside.GetMax() <= end_ && VekMathPiecewiseX::GetBernstein(inside, out);
  }
  VekMathFunctionX* Duplicate() const override { return new RepeatedX(*this); }
  VekMathFunctionX* DeepDuplicateWithTol(const VekTolerance* tolerance) const override {
    // The copies stay in smart pointers until the new function has taken them over, so an
    // exception on the way leaks none. Only then are they released.
    std::vector<std::unique_ptr<VekMathFunctionX>> copies;
    std::vector<const VekMathFunctionX*> pieces;
    VekMathInterval unused;
    for (int i = 0; i < GetNumberOfPieces(); ++i) {
      copies.emplace_back(GetPiece(i, unused)->DeepDuplicateWithTol(tolerance));
      pieces.push_back(copies.back().get());
    }
    auto* const result = new RepeatedX(GetNumberOfPieces(), GetBounds(), pieces.data(), true);
    for (auto& copy : copies) copy.release();
    return result;
  }

 private:
  VekMathInterval Move(const VekMathInterval& t) const {  // begins within the limits
    const double step = t.GetMin() - Wrap(t.GetMin(), start_, end_);
    // Moving by whole periods rounds, hence the outward interval. One that already begins within
    // the limits is returned as it is.
    return step == 0 ? t : VekMathInterval::Outward(t.GetMin() - step, t.GetMax() - step);
  }
  const double start_, end_;
};

}  // namespace

VekLaw::VekLaw(VekGeoFactory* holder, std::vector<double> params) : VekGeometry(holder), params_(std::move(params)) {
  if (params_.size() < 2) VekGeometricObjectsInputError::Raise("A law needs two parameters");
  // Strict increase gives each arc a span above 0, on which the search for arcs and the division
  // in Wrap() rely.
  for (size_t i = 0; i < params_.size(); ++i)
    if (!std::isfinite(params_[i]) || (i > 0 && !(params_[i] > params_[i - 1])))
      VekGeometricObjectsInputError::Raise("The parameters of a law do not increase");
}

VekLaw::~VekLaw() = default;

void VekLaw::RequireFinite(double value) {
  if (!std::isfinite(value)) VekGeometricObjectsInputError::Raise("A value of a law is not finite");
}

double VekLaw::GetConstraintParam(int i) const {
  if (i < 0 || i >= GetNumberOfConstraints())
    VekGeometricObjectsInputError::Raise("There is no constraint of that rank");
  return params_[i];
}

void VekLaw::GetConstraintParams(double*& params, int& n) const {
  n = GetNumberOfConstraints();
  params = new double[n];
  std::copy(params_.begin(), params_.end(), params);
}

int VekLaw::GetConstraintIndex(double t) const {
  if (IsPeriodic()) t = Wrap(t, params_.front(), params_.back());
  // Lets a parameter that misses a constraint by a rounding still count as being on it: with
  // constraints 0, 1, 2, a value of 1 - 1e-13 gives 1. Before the first constraint the result is
  // 0.
  const double near = 1e-12 * std::max(std::fabs(params_.front()), std::fabs(params_.back()));
  const auto next = std::upper_bound(params_.begin(), params_.end(), t + near);
  return std::max(0, static_cast<int>(next - params_.begin()) - 1);
}

int VekLaw::GetArc(double t) const {
  if (IsPeriodic()) t = Wrap(t, params_.front(), params_.back());
  // The end parameters are left out of the search, so a value outside falls to the nearest end
  // arc. With 0, 1, 2 the value 1 gives arc 2, as an inner parameter belongs to the arc that
  // starts there.
  return static_cast<int>(std::upper_bound(params_.begin() + 1, params_.end() - 1, t) - params_.begin());
}

const VekCurveEquations& VekLaw::GetFunctions() const {
  return functions_.Get([this] {
    std::vector<std::unique_ptr<VekMathFunctionX>> pieces = CreateArcs();
    const int arcs = static_cast<int>(pieces.size());
    auto result = std::make_unique<VekCurveEquations>(1, 1, arcs);
    std::vector<const VekMathFunctionX*> borrowed;
    for (int i = 0; i < arcs; ++i) {
      // The result owns the pieces, so the function of the whole law can refer to them without
      // copies of its own.
      borrowed.push_back(result->Own(std::move(pieces[i])));
      result->SetArc(i + 1, 0, borrowed.back());
    }
    // Closed laws come first: even a single polynomial must repeat itself. Otherwise one
    // polynomial stays a polynomial, with its origin moved from local to global values: for a
    // start at 5, origin 0 becomes 5, and t = 7 is read 2 from it.
    const auto* polynomial = dynamic_cast<const VekMathPolynomX*>(borrowed[0]);
    if (IsPeriodic())
      result->SetWhole(0, result->Own(std::make_unique<RepeatedX>(arcs, params_.data(), borrowed.data())));
    else if (arcs == 1 && polynomial)  // one polynomial: the same about its start
      result->SetWhole(
          0, result->Own(std::make_unique<VekMathPolynomX>(polynomial->GetDegree(), polynomial->GetCoefficients(),
                                                           polynomial->GetOrigin() + params_[0])));
    else
      result->SetWhole(0, result->Own(std::make_unique<VekMathPiecewiseX>(arcs, params_.data(), borrowed.data())));
    return result;
  });
}

const VekMathFunctionX* VekLaw::GetFunctionX() const { return GetFunctions().GetWhole()[0]; }

const VekMathFunctionX* VekLaw::GetArcFunctionX(int arc) const { return GetFunctions().GetArc(arc)[0]; }

double VekLaw::Eval(double t) const {
  // Wrapped here and not just in GetArc(), because the local value is taken from t as well. A
  // closed law with parameters 0, 1, 3 turns 5 into 2, which is arc 2 at local 1.
  if (IsPeriodic()) t = Wrap(t, params_.front(), params_.back());
  const int arc = GetArc(t);
  return GetArcFunctionX(arc)->Eval(t - params_[arc - 1]);
}
double VekLaw::EvalFirstDeriv(double t) const {
  if (IsPeriodic()) t = Wrap(t, params_.front(), params_.back());
  // At an inner parameter, this is the derivative of the arc that starts there; the arc before may
  // end with another.
  const int arc = GetArc(t);
  return GetArcFunctionX(arc)->EvalFirstDeriv(t - params_[arc - 1]);
}
double VekLaw::EvalSecondDeriv(double t) const {
  if (IsPeriodic()) t = Wrap(t, params_.front(), params_.back());
  const int arc = GetArc(t);
  return GetArcFunctionX(arc)->EvalSecondDeriv(t - params_[arc - 1]);
}

void VekLaw::GetValueRange(double& min, double& max) const {
  min = HUGE_VAL, max = -HUGE_VAL;
  // Arcs number one less than constraints. Each is searched from 0 to its span, as its function
  // takes local values.
  for (int arc = 1; arc < GetNumberOfConstraints(); ++arc) {
    const VekMathInterval image = GetArcFunctionX(arc)->ComputeOptimalImage(
        VekMathInterval(0, params_[arc] - params_[arc - 1]), GetToleranceObject());
    min = std::min(min, image.GetMin()), max = std::max(max, image.GetMax());
  }
}

void VekLaw::GetEndValues(double& first, double& last) const {
  first = Eval(params_.front()), last = Eval(params_.back());
}

void VekLaw::SetScaleOption(int paramExponent, int valueExponent, int mark) {
  scaleOption_[0] = paramExponent, scaleOption_[1] = valueExponent, scaleOption_[2] = mark;
  hasScaleOption_ = 1;
}

int VekLaw::GetScaleOption(int& paramExponent, int& valueExponent, int& mark) const {
  if (!hasScaleOption_) return 0;
  paramExponent = scaleOption_[0], valueExponent = scaleOption_[1], mark = scaleOption_[2];
  return 1;
}

void VekLaw::Changed() {
  MarkChanged();
  // Clears before it retires: without a lock, the functions withdrawn now last until the next
  // change. Under a lock, those of earlier changes are kept as well, until OnUnlocked().
  if (GetLockCount() == 0) retired_.clear();
  if (auto old = functions_.Take()) retired_.push_back(std::move(old));
}

void VekLaw::OnUnlocked() const { retired_.clear(); }

void VekLaw::ScaleParams(double f) {
  if (!(f > 0) || !std::isfinite(f)) VekGeometricObjectsInputError::Raise("The factor of a law is not above 0");
  // Only the parameters are stretched here; what else a derived class stores is not touched.
  for (double& param : params_) param *= f;
  Changed();
}

void VekLaw::CopyScaleOption(const VekLaw& model) {
  // The mark of having been set is copied, too, so a copy of a law without options still reports
  // none.
  std::copy(model.scaleOption_, model.scaleOption_ + 3, scaleOption_);
  hasScaleOption_ = model.hasScaleOption_;
}

void VekLaw::WriteCommon(VekGeometryWriter& out) const {
  out.Int(GetNumberOfConstraints());
  out.Numbers(params_.data(), GetNumberOfConstraints(), VekGeometryWriter::kRatio);
  out.Int(hasScaleOption_);
  // Written even when never set, so that ReadScaleOption() can take three numbers in any case.
  for (const int option : scaleOption_) out.Int(option);
}

std::vector<double> VekLaw::ReadParams(VekGeometryReader& in) { return in.Numbers(in.Count(2, sizeof(double))); }

VekLaw* VekLaw::ReadScaleOption(VekGeometryReader& in) {
  hasScaleOption_ = in.Int(0, 1);
  for (int& option : scaleOption_) option = in.Int();
  return this;
}
