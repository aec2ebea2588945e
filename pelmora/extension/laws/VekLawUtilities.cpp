/*
 * Makes laws, which are functions of one parameter between limits, from tables and from other
 * laws: closed, joined, added, squared, mirrored, split or approximated ones. Simple kinds keep
 * their kind where they can; the rest is taken apart into arcs, whose functions are collected in
 * Pieces and become a composite law. The factory creates the laws, and the scale option of a
 * source law is passed on to what is made from it. No method keeps anything from one call for the
 * next.
 */
#include "pelmora/extension/VekLawUtilities.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "CreateCombination.h"
#include "VekCompositeLaw.h"
#include "VekConstantLaw.h"
#include "VekFactoryTools.h"
#include "VekGeoFactoryProtected.h"
#include "VekLinearLaw.h"
#include "VekMathInterval.h"
#include "VekMathLinearX.h"
#include "VekMathSumSquareX.h"
#include "VekOzmOutput.h"
#include "VekPCurveEquation.h"
#include "VekReportIf.h"
#include "VekSTypeLaw.h"
#include "VekSplineLaw.h"
#include "VekSurface.h"
#include "VekToleranceOf.h"
#include "pelmora/approximation/VekCheapApproxFunctionXByPiecewisePol.h"
#include "pelmora/factories/ApproximationFactories.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRaiseIntern.h"

namespace {

// Functions of local values between parameters, on their way into a composite law, which copies them.
struct Pieces {
  // Starts with the low end of the first piece, so there is always one more parameter than
  // functions. Each function counts from 0 at the start of its own piece.
  std::vector<double> params;
  std::vector<std::unique_ptr<VekMathFunctionX>> functions;
  std::vector<std::unique_ptr<VekMathFunctionX>> parts;  // that the functions are built on

  void Add(double end, std::unique_ptr<VekMathFunctionX> function) {
    params.push_back(end);
    functions.push_back(std::move(function));
  }
  // The law gets plain pointers; the functions stay the property of this object, which must live
  // until the call is over.
  VekCompositeLaw* Create(VekGeoFactory* factory) const {
    std::vector<VekMathFunctionX*> all;
    for (const auto& function : functions) all.push_back(function.get());
    return factory->CreateCompositeLaw(static_cast<int>(all.size()), params.data(), all.data());
  }
};

// x -> f(a x + b)
std::unique_ptr<VekMathFunctionX> Substitute(const VekMathFunctionX& f, double a, double b) {
  std::unique_ptr<VekMathFunctionX> copy(f.DeepDuplicate());
  if (a == 1 && b == 0) return copy;
  // Polynomials are rewritten in place, except linear ones, which go into a composition like any
  // other function.
  if (auto* polynomial = dynamic_cast<VekMathPolynomX*>(copy.get());
      polynomial && !copy->IsATypeOf(VekMathKindLinear)) {
    polynomial->ApplyFormalLinearChangeOnVariable(a, b);
    return copy;
  }
  // The composition takes over both the copy and the new line, hence the release.
  return std::unique_ptr<VekMathFunctionX>(
      VekMathFunctionX::CreateCompositionXDel(copy.release(), new VekMathLinearX(a, b)));
}

// A law as a function of the distance from t, where t and a little more lie on one piece.
std::unique_ptr<VekMathFunctionX> GetPieceFrom(const VekLaw& law, double t) {
  // Arcs count from 1, and arc k begins at constraint k - 1. With constraints 0, 2, 5 and t = 3
  // this is arc 2, and the result is its function at x + 1.
  const int arc = law.GetArc(t);
  return Substitute(*law.GetArcFunctionX(arc), 1, t - law.GetConstraintParam(arc - 1));
}

// Both ends are among them, so n parameters bound n - 1 arcs.
std::vector<double> GetParams(const VekLaw& law) {
  std::vector<double> params;
  for (int i = 0; i < law.GetNumberOfConstraints(); ++i) params.push_back(law.GetConstraintParam(i));
  return params;
}

struct SplinePoints {
  std::vector<double> params, values;
  explicit SplinePoints(const VekSplineLaw& law) : params(GetParams(law)) {
    for (size_t i = 0; i < params.size(); ++i) {
      double t;
      law.GetOnePoint(static_cast<int>(i), t, values.emplace_back());
    }
  }
};

VekSplineLaw* CreateSpline(VekGeoFactory* factory, const std::vector<double>& params,
                           const std::vector<double>& values) {
  return factory->CreateSplineLaw(static_cast<int>(params.size()), params.data(), values.data());
}

}  // namespace

template <class Law>
Law* VekLawUtilities::WithOptionOf(const VekLaw& model, Law* law) const {
  // A null law passes through, so that a call of the factory can be wrapped directly.
  int param, value, mark;
  if (law && model.GetScaleOption(param, value, mark)) law->SetScaleOption(param, value, mark);
  return law;
}

double VekLawUtilities::SplitALawDefaultParameterTolerance(int exponent, const VekLaw* law) {
  int value, mark;
  // The law's exponent for parameters takes the place of the one passed in, which serves as the
  // default. An exponent of 0 leaves the length factor alone.
  if (VekIsGiven(law)) law->GetScaleOption(exponent, value, mark);
  const VekTolerance& lengths = VekToleranceOf(factory_);
  return lengths.LengthFactor() * std::pow(lengths.Scale(), exponent);
}

// Here the exponent of the values comes first, while the law itself takes that of the parameters
// first. The order is changed on the way, here and in GetScaleOption.
void VekLawUtilities::SetScaleOption(VekLaw* law, int valueExponent, int paramExponent, int mark) {
  if (VekIsGiven(law)) law->SetScaleOption(paramExponent, valueExponent, mark);
}
int VekLawUtilities::GetScaleOption(VekLaw* law, int& valueExponent, int& paramExponent, int& mark) {
  return VekIsGiven(law) ? law->GetScaleOption(paramExponent, valueExponent, mark) : 0;
}

// --- From tables

VekCompositeLaw* VekLawUtilities::CreatePiecewiseConstantLaw(int n, const double* params, const double* values) {
  if (n < 2 || !factory_ || VekReportIf(!(params && values))) return nullptr;
  Pieces pieces{{params[0]}, {}, {}};
  // n parameters bound n - 1 pieces, so the last value of a table of n is never read: parameters
  // 0, 1, 3 with values 5, 7 give 5 up to 1 and 7 from there to 3.
  for (int i = 0; i + 1 < n; ++i) pieces.Add(params[i + 1], std::make_unique<VekMathLinearX>(0, values[i]));
  return pieces.Create(factory_);
}

VekCompositeLaw* VekLawUtilities::CreatePiecewiseLinearLaw(int n, const double* params, const double* values,
                                                           int discontinuous) {
  if (n < 2 || !factory_ || VekReportIf(!(params && values))) return nullptr;
  Pieces pieces{{params[0]}, {}, {}};
  for (int i = 0; i + 1 < n; ++i) {
    // A continuous table has one value for each parameter, a discontinuous one two for each piece.
    // With parameters 0, 1, 3 and values 0, 4, 1, 5 the second piece starts at 1 with slope (5 -
    // 1) / 2 = 2. The parameters must rise strictly, as the slope divides by their difference.
    const double* ends = values + (discontinuous ? 2 * i : i);
    pieces.Add(params[i + 1],
               std::make_unique<VekMathLinearX>((ends[1] - ends[0]) / (params[i + 1] - params[i]), ends[0]));
  }
  return pieces.Create(factory_);
}

VekSplineLaw* VekLawUtilities::CreateClosedSplineLaw(VekSplineLaw* law, int dropEnds) {
  if (VekReportMissing(factory_, law)) return nullptr;
  SplinePoints points(*law);
  double limits[2];
  law->GetLimits(limits[0], limits[1]);
  // Without its end points the law still keeps its limits; the value at the seam then follows from
  // the inner points.
  if (dropEnds)
    for (std::vector<double>* list : {&points.params, &points.values}) list->pop_back(), list->erase(list->begin());
  int param = 1, value = 1, mark;
  law->GetScaleOption(param, value, mark);
  const VekTolerance& lengths = VekToleranceOf(factory_);
  return WithOptionOf(*law, CreateClosedSplineLaw1(limits, static_cast<int>(points.params.size()), points.params.data(),
                                                   points.values.data(), SplitALawDefaultParameterTolerance(1, law),
                                                   lengths.LengthFactor() * std::pow(lengths.Scale(), value)));
}

VekSplineLaw* VekLawUtilities::CreateClosedSplineLaw1(double* const limits, int n, double* params, double* values,
                                                      double paramTol, double valueTol) {
  if (VekReportMissing(factory_) || VekReportMissingItems(2, limits) || VekReportMissingItems(n, params, values))
    return nullptr;
  const double low = limits[0], high = limits[1], period = high - low;
  // Written this way round so that limits that aren't numbers are refused too.
  if (!(period > paramTol)) return nullptr;
  if (n > 0 && (params[0] < low - paramTol || params[n - 1] > high + paramTol)) return nullptr;
  const bool isAtLow = n > 0 && params[0]<low + paramTol, isAtHigh = n> 0 && params[n - 1] > high - paramTol;
  if (isAtLow && isAtHigh && n > 1 && std::fabs(values[0] - values[n - 1]) > valueTol) return nullptr;
  // Points at the limits are taken out here and put back below, exactly at the limits and with one
  // common value. The maximum keeps the range from turning negative when a single point counts as
  // lying at both ends.
  std::vector<double> t(params + isAtLow, params + std::max(n - isAtHigh, int{isAtLow}));
  std::vector<double> y(values + isAtLow, values + std::max(n - isAtHigh, int{isAtLow}));
  double seam = 0;
  if (isAtLow || isAtHigh) {
    // Two values that agree within the tolerance are averaged, so neither end is preferred.
    seam = isAtLow && isAtHigh ? (values[0] + values[n - 1]) / 2 : isAtLow ? values[0] : values[n - 1];
  } else if (n > 0) {  // what the periodic spline through the points has there: three periods come very near
    std::vector<double> longT, longY;
    // With limits 0 and 10 and points at 2 and 6, the helper runs through -8, -4, 2, 6, 12, 16,
    // and the seam at 0 lies well inside it, away from the influence of its ends.
    for (const int k : {-1, 0, 1})
      for (int i = 0; i < n; ++i) longT.push_back(params[i] + k * period), longY.push_back(values[i]);
    VekSplineLaw* spline = CreateSpline(factory_, longT, longY);
    if (!spline) return nullptr;  // the parameters don't increase
    seam = spline->Eval(low);
    factory_->Remove(spline);
  }
  t.insert(t.begin(), low), y.insert(y.begin(), seam);
  t.push_back(high), y.push_back(seam);
  VekSplineLaw* result = CreateSpline(factory_, t, y);
  if (result) result->SetClosed(1);
  return result;
}

void VekLawUtilities::CreateLawAcrossClosure(VekLaw* const laws[2], int keepSeamPoint, VekLaw** results) {
  if (VekReportMissingItems(2, laws, results)) return;
  if (VekReportMissing(factory_, laws[0], laws[1]) || !laws[0]->IsATypeOf(VekSplineLaw::kType) ||
      !laws[1]->IsATypeOf(VekSplineLaw::kType)) {
    if (factory_) VekOzmnull();
    return;
  }
  // The first law begins at the seam and the second one ends there, so in the order of the
  // parameter the second comes first.
  SplinePoints after(*static_cast<const VekSplineLaw*>(laws[0])), before(*static_cast<const VekSplineLaw*>(laws[1]));
  const double seam = before.params.back();
  std::vector<double> t(before.params.begin(), before.params.end() - 1),
      y(before.values.begin(), before.values.end() - 1);
  // The first law is shifted to begin where the second ends: 6, 8, 10 and 0, 3, 5 become 6, 8, 10,
  // 13, 15. The point at 10 is there only when it is to be kept, and then has the value of the
  // first law; otherwise the spline finds its own way across.
  for (size_t i = keepSeamPoint ? 0 : 1; i < after.params.size(); ++i)
    t.push_back(after.params[i] - after.params[0] + seam), y.push_back(after.values[i]);
  VekSplineLaw* whole = CreateSpline(factory_, t, y);
  const double value = whole->Eval(seam), d1 = whole->EvalFirstDeriv(seam), d2 = whole->EvalSecondDeriv(seam);
  factory_->Remove(whole);
  // Both laws get the same value, and below the same two derivatives, at the seam, which is what
  // makes them meet smoothly.
  after.values.front() = before.values.back() = value;
  for (const SplinePoints* points : {&after, &before}) {
    VekSplineLaw* law = CreateSpline(factory_, points->params, points->values);
    const int rank = points == &after ? 0 : static_cast<int>(points->params.size()) - 1;
    law->SetFirstDeriv(rank, d1);
    law->SetSecondDeriv(rank, d2);
    // Both results take the option of the first law.
    results[points == &after ? 0 : 1] = WithOptionOf(*laws[0], law);
  }
}

// --- From laws

VekCompositeLaw* VekLawUtilities::ConvertToCompositeLaw(int n, const VekLaw** laws) {
  const auto isGiven = [](const VekLaw* law) { return VekIsGiven(law); };
  if (VekReportMissing(factory_) || n < 1 || !laws || !std::all_of(laws, laws + n, isGiven)) {
    if (factory_) VekOzmnull();
    return nullptr;
  }
  double low, high;
  laws[0]->GetLimits(low, high);
  Pieces pieces{{low}, {}, {}};
  for (int i = 0; i < n; ++i) {
    laws[i]->GetLimits(low, high);
    if (VekReportIf(high - low < SplitALawDefaultParameterTolerance(1, laws[i]))) return nullptr;
    const std::vector<double> params = GetParams(*laws[i]);
    // Only the lengths of the later laws count, not where they begin: laws over 0 to 2 and 5 to 6
    // give the parameters 0, 2, 3. Values may jump at the joints.
    for (size_t k = 0; k + 1 < params.size(); ++k)
      pieces.Add(pieces.params.back() + params[k + 1] - params[k], GetPieceFrom(*laws[i], params[k]));
  }
  return WithOptionOf(*laws[0], pieces.Create(factory_));
}

VekLaw* VekLawUtilities::AddLaw(const VekLaw* a, const VekLaw* b) {
  if (VekReportMissing(factory_, a, b)) return nullptr;
  double low[2], high[2];
  a->GetLimits(low[0], high[0]);
  b->GetLimits(low[1], high[1]);
  const double tolerance = SplitALawDefaultParameterTolerance(1, a);
  if (std::fabs(low[1] - low[0]) > tolerance || std::fabs(high[1] - high[0]) > tolerance) return nullptr;
  const auto isStraight = [](const VekLaw* law) {
    return law->IsATypeOf(VekConstantLaw::kType) || law->IsATypeOf(VekLinearLaw::kType);
  };
  if (isStraight(a) && isStraight(b)) {
    // Both laws are read at the limits of the first, as those of the second may differ by up to
    // the tolerance.
    const double from = a->Eval(low[0]) + b->Eval(low[0]), to = a->Eval(high[0]) + b->Eval(high[0]);
    return WithOptionOf(*a, a->IsATypeOf(VekConstantLaw::kType) && b->IsATypeOf(VekConstantLaw::kType)
                                ? factory_->CreateConstantLaw(low[0], high[0], from)
                                : factory_->CreateLinearLaw(low[0], from, high[0], to));
  }
  std::vector<double> params = GetParams(*a);  // all of one, and those of the other that lie between them
  // Parameters closer than the tolerance count as one; otherwise tiny pieces would arise.
  // Constraints 0, 2, 4 and 0, 1, 4 give 0, 1, 2, 4.
  for (const double t : GetParams(*b))
    if (std::none_of(params.begin(), params.end(), [&](double known) { return std::fabs(t - known) <= tolerance; }))
      params.push_back(t);
  std::sort(params.begin(), params.end());
  Pieces pieces{{params[0]}, {}, {}};
  for (size_t i = 0; i + 1 < params.size(); ++i) {
    // The middle of a piece tells the arc clearly, even where the borders of the two laws differ
    // slightly.
    const double middle = (params[i] + params[i + 1]) / 2;
    const VekMathFunctionX* both[2];
    for (const VekLaw* law : {a, b}) {
      const int arc = law->GetArc(middle);
      pieces.parts.push_back(Substitute(*law->GetArcFunctionX(arc), 1, params[i] - law->GetConstraintParam(arc - 1)));
      both[law == b] = pieces.parts.back().get();
    }
    // For a law added to itself the loop fills the second place twice and never the first.
    if (a == b) both[0] = both[1];
    constexpr double kOnes[] = {1, 1};
    pieces.Add(params[i + 1], std::unique_ptr<VekMathFunctionX>(CreateCombination(2, both, kOnes, 0)));
  }
  return WithOptionOf(*a, pieces.Create(factory_));
}

VekLaw* VekLawUtilities::SquareLaw(const VekLaw* law) {
  if (VekReportMissing(factory_, law)) return nullptr;
  VekLaw* result;
  double low, high;
  law->GetLimits(low, high);
  if (law->IsATypeOf(VekConstantLaw::kType)) {
    const double value = law->Eval(low);
    result = factory_->CreateConstantLaw(low, high, value * value);
  } else {
    const std::vector<double> params = GetParams(*law);
    Pieces pieces{{low}, {}, {}};
    for (size_t i = 0; i + 1 < params.size(); ++i) {
      // The borders stay as they are, so the functions of the arcs fit without a shift.
      const VekMathFunctionX* f = law->GetArcFunctionX(static_cast<int>(i) + 1);
      const auto* polynomial = dynamic_cast<const VekMathPolynomX*>(f);
      pieces.Add(params[i + 1], polynomial ? std::unique_ptr<VekMathFunctionX>(polynomial->Square())
                                           : std::make_unique<VekMathSumSquareX>(1, &f));
    }
    result = pieces.Create(factory_);
  }
  int param, value, mark;
  // Squared values scale with twice the exponent, so the option can't simply be copied as
  // elsewhere.
  if (law->GetScaleOption(param, value, mark)) result->SetScaleOption(param, 2 * value, mark);
  return result;
}

// Mirrors the law in its parameter: the result at t is the law at low + high - t. The values
// themselves aren't inverted.
VekLaw* VekLawUtilities::InvertALaw(const VekLaw* law) {
  if (VekReportMissing(factory_, law)) return nullptr;
  double low, high;
  law->GetLimits(low, high);
  if (law->IsATypeOf(VekConstantLaw::kType))
    return WithOptionOf(*law, factory_->CreateConstantLaw(low, high, law->Eval(low)));
  if (law->IsATypeOf(VekLinearLaw::kType))
    return WithOptionOf(*law, factory_->CreateLinearLaw(low, law->Eval(high), high, law->Eval(low)));
  if (law->IsATypeOf(VekSTypeLaw::kType)) {
    const auto* step = static_cast<const VekSTypeLaw*>(law);
    double t0, y0, t1, y1;
    int kind0, kind1;
    step->GetEndPoints(t0, y0, t1, y1);
    step->GetEndKinds(kind0, kind1);
    // The end points trade their values and kinds but not their parameters.
    return WithOptionOf(*law, VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateSTypeLaw(
                                  t0, y1, kind1, t1, y0, kind0));
  }
  if (law->IsATypeOf(VekSplineLaw::kType)) {
    const auto* spline = static_cast<const VekSplineLaw*>(law);
    SplinePoints points(*spline);
    const int last = static_cast<int>(points.params.size()) - 1;
    // Mirroring makes the parameters fall, so the lists are turned round afterwards: 0, 1, 4
    // become 4, 3, 0 and then 0, 3, 4.
    for (double& t : points.params) t = low + high - t;
    std::reverse(points.params.begin(), points.params.end());
    std::reverse(points.values.begin(), points.values.end());
    VekSplineLaw* result = CreateSpline(factory_, points.params, points.values);
    for (int i = 0; i <= last; ++i) {
      double d;
      // Running backwards changes the sign of the first derivative but not of the second. Only
      // derivatives that the spline has set are carried over.
      if (spline->GetFirstDeriv(i, d)) result->SetFirstDeriv(last - i, -d);
      if (spline->GetSecondDeriv(i, d)) result->SetSecondDeriv(last - i, d);
    }
    if (spline->IsPeriodic()) result->SetClosed(1);
    return WithOptionOf(*law, result);
  }
  const std::vector<double> params = GetParams(*law);
  Pieces pieces{{low}, {}, {}};
  // The last arc comes first, and each runs from its end to its start. With parameters 0, 1, 4 the
  // second arc f becomes f(3 - x) between 0 and 3, and the first becomes f(1 - x) between 3 and 4.
  for (size_t i = params.size() - 1; i > 0; --i)
    pieces.Add(low + high - params[i - 1],
               Substitute(*law->GetArcFunctionX(static_cast<int>(i)), -1, params[i] - params[i - 1]));
  return WithOptionOf(*law, pieces.Create(factory_));
}

VekLaw** VekLawUtilities::SplitALaw(double t, const VekLaw* law, double tolerance) {
  if (VekReportMissing(factory_, law)) return nullptr;
  double low, high;
  law->GetLimits(low, high);
  if (!(t >= low && t <= high)) return nullptr;
  // The caller owns the array as well as the laws in it.
  auto** parts = new VekLaw* [2] {};
  // Too close to an end to cut: the whole law goes to the side that has the length, and the other
  // entry stays null. Near the low end that is entry 1, near the high end entry 0.
  if (t - low < tolerance || high - t < tolerance) {
    parts[t - low < tolerance] = WithOptionOf(*law, law->CopyInto(factory_));
    return parts;
  }
  const double value = law->Eval(t);
  if (law->IsATypeOf(VekConstantLaw::kType)) {
    parts[0] = factory_->CreateConstantLaw(low, t, value);
    parts[1] = factory_->CreateConstantLaw(t, high, value);
  } else if (law->IsATypeOf(VekLinearLaw::kType)) {
    parts[0] = factory_->CreateLinearLaw(low, law->Eval(low), t, value);
    parts[1] = factory_->CreateLinearLaw(t, value, high, law->Eval(high));
  } else {
    std::vector<double> params = GetParams(*law);
    const auto known =
        std::find_if(params.begin(), params.end(), [&](double p) { return std::fabs(p - t) < tolerance; });
    // A border close to t takes its place, so that no sliver is left between them. It can't be one
    // of the limits, as t is at least the tolerance away from both.
    const double cut = known == params.end() ? t : *known;
    if (known == params.end()) params.insert(std::upper_bound(params.begin(), params.end(), t), t);
    Pieces pieces[2] = {{{low}, {}, {}}, {{cut}, {}, {}}};
    // With constraints 0, 2, 5 and t = 3 the first part gets the pieces 0 to 2 and 2 to 3, the
    // second 3 to 5, whose function is that of the second arc shifted by 1.
    for (size_t i = 0; i + 1 < params.size(); ++i)
      pieces[params[i] >= cut].Add(params[i + 1], GetPieceFrom(*law, params[i]));
    for (int k = 0; k < 2; ++k) parts[k] = pieces[k].Create(factory_);
  }
  for (int k = 0; k < 2; ++k) WithOptionOf(*law, parts[k]);
  return parts;
}

// --- Approximations

namespace {

// The function within a tolerance, by polynomials; null when that fails.
std::unique_ptr<VekMathFunctionX> Approximate(VekSoftwareConfiguration* configuration, const VekMathFunctionX& f,
                                              double low, double high, double tolerance, const VekTolerance& lengths) {
  auto* function = const_cast<VekMathFunctionX*>(&f);
  const std::unique_ptr<VekCheapApproxFunctionXByPiecewisePol> op(VekCreateCheapApproxFunctionXByPiecewisePol(
      configuration, 1, &function, VekMathInterval(low, high), tolerance, lengths));
  if (!op || op->Run() != 0) return nullptr;
  return std::unique_ptr<VekMathFunctionX>(op->GetResult(0));
}

}  // namespace

VekCompositeLaw* VekLawUtilities::CheapApproximate(VekLaw* law) {
  if (VekReportMissing(factory_, law)) return nullptr;
  double low, high;
  law->GetLimits(low, high);
  int param, value = 1, mark;
  law->GetScaleOption(param, value, mark);
  const VekTolerance& lengths = VekToleranceOf(factory_);
  // The exponent less one: values that scale like lengths, with exponent 1, get the resolution
  // itself.
  const double tolerance = lengths.Resolution() * std::pow(lengths.Scale(), value - 1);
  Pieces pieces{{low}, {}, {}};
  if (const auto whole = Approximate(configuration_.Get(), *law->GetFunctionX(), low, high, tolerance, lengths)) {
    // The approximation runs over the law's own parameter, but a piece counts from its start, so
    // it is shifted by the low limit.
    pieces.Add(high, Substitute(*whole, 1, low));
    return WithOptionOf(*law, pieces.Create(factory_));
  }
  const std::vector<double> params = GetParams(*law);  // it jumps from arc to arc
  for (int arc = 1; arc < static_cast<int>(params.size()); ++arc) {
    // Functions of arcs already count from 0, so no shift is needed here. One arc that fails makes
    // the whole call give null.
    auto piece = Approximate(configuration_.Get(), *law->GetArcFunctionX(arc), 0, params[arc] - params[arc - 1],
                             tolerance, lengths);
    if (!piece) return nullptr;
    pieces.Add(params[arc], std::move(piece));
  }
  return WithOptionOf(*law, pieces.Create(factory_));
}

// Gives the law itself when nothing has to change and a new one otherwise, so a caller must
// compare the two before removing either.
VekLaw* VekLawUtilities::Stream(const VekLaw* law, const VekOzmStream* stream, double tolerance, unsigned char) {
  if (VekReportMissing(factory_, law)) return nullptr;
  if (!law->IsATypeOf(VekCompositeLaw::kType)) return const_cast<VekLaw*>(law);
  // Without a stream no arc may stay, and every one is approximated.
  const auto canStay = [&](int arc) { return stream && law->GetArcFunctionX(arc)->IsStreamable(0); };
  const std::vector<double> params = GetParams(*law);
  const int count = static_cast<int>(params.size()) - 1;
  bool isStreamable = true;
  for (int arc = 1; arc <= count; ++arc) isStreamable &= canStay(arc);
  if (isStreamable) return const_cast<VekLaw*>(law);
  Pieces pieces{{params[0]}, {}, {}};
  for (int arc = 1; arc <= count; ++arc) {
    const VekMathFunctionX& f = *law->GetArcFunctionX(arc);
    auto piece = canStay(arc) ? std::unique_ptr<VekMathFunctionX>(f.DeepDuplicate())
                              : Approximate(configuration_.Get(), f, 0, params[arc] - params[arc - 1], tolerance,
                                            VekToleranceOf(factory_));
    // Unlike CheapApproximate, a failure here raises an error instead of giving null.
    if (!piece) VekRaiseIntern(VekGeoOpeInternError::MaxDeviation, "VekLawUtilities");
    pieces.Add(params[arc], std::move(piece));
  }
  return WithOptionOf(*law, pieces.Create(factory_));
}

// --- To look at

void VekLawUtilities::DumpLaw(const VekLaw* law) {
  if (VekReportMissing(law)) return;
  VekOzmOutput& out = VekOzmOutput::GetOut();
  out << "\n \n Law Type :" << law->IsA() << "\nNumber of Constraints: " << law->GetNumberOfConstraints() << "\n";
  const std::vector<double> params = GetParams(*law);
  for (size_t i = 0; i < params.size(); ++i) out << "Constraint Param " << i << " : " << params[i] << "\n";
  out << "\n Param Value FDerivative SDerivative \n\n";
  constexpr int kRows = 30;
  for (int i = 0; i <= kRows; ++i) {
    // Both ends are included, so there is one row more than there are steps: 31 rows, a tenth
    // apart for a law from 0 to 3.
    const double t = params.front() + (params.back() - params.front()) * i / kRows;
    out << t << " " << law->Eval(t) << " " << law->EvalFirstDeriv(t) << " " << law->EvalSecondDeriv(t) << "\n";
  }
}

VekPCurveEquation* VekLawUtilities::VisualizeALaw(const VekLaw* v, const VekSurface* surface, const VekLaw* u) {
  if (VekReportMissing(factory_, v, surface) || (u && VekReportMissing(u))) return nullptr;
  double low, high;
  v->GetLimits(low, high);
  const VekMathLinearX identity(1, 0);
  // Without a law for u, the parameter itself serves as u, and the curve shows v as a graph over
  // it. The limits come from v in either case.
  const VekMathFunctionX* along = u ? u->GetFunctionX() : &identity;
  return factory_->CreatePCurveEquation(along, v->GetFunctionX(), low, high, low, high,
                                        const_cast<VekSurface*>(surface));
}
