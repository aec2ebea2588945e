// Curves with another parameter: their length, or a function of the old one.

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "VekCurve.h"
#include "VekDebugTrace.h"
#include "VekExtOzmReplay.h"
#include "VekFactoryTools.h"
#include "VekFormulaBreaks.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekMathBasisFunctionX.h"
#include "VekMathInterval.h"
#include "VekMathPoint.h"
#include "VekMathPolish.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekSpreadOverArcs.h"
#include "VekString.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "pelmora/approximation/VekFrFApproxCurve.h"
#include "pelmora/distance/VekDistanceMinPtCrv.h"
#include "pelmora/factories/ApproximationFactories.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/framework/VekRequireFinite.h"
#include "pelmora/mass/VekCrvLengths.h"
#include "pelmora/mass/VekCurveCurvilinearParameterization.h"
#include "pelmora/mass/VekCurveUserParameterization.h"
#include "pelmora/mass/VekMassProperties1D.h"

VEK_CLASS_RECORD(VekCurveCurvilinearParameterization, VekGeoOperator)
VEK_CLASS_RECORD(VekCurveUserParameterization, VekGeoOperator)

namespace {

using ScaleManager = VekGeoQBRScaleManager;

// On a stretch of length 100 over a parameter width of 10 the mean speed is 10, so a speed below
// 1e-5 counts as still. The slope of a user function is judged by the same share.
constexpr double kStill = 1e-6;  // a share of the mean speed: slower is standing still

// The old parameter as a function of the new one.
class OldParameter {
 public:
  virtual ~OldParameter() = default;
  // `values` receives the old parameter at `s` and its first and second derivative by `s`.
  virtual void Eval(double s, double values[3]) const = 0;  // with two derivatives
  // The way back: from the old parameter to the new one.
  virtual double Invert(double t) const = 0;
  // Turns derivatives by the old parameter into those by the new one; `values` are those of Eval.
  virtual void Turn(double, const double values[3], VekMathVector& d1, VekMathVector& d2) const {
    // The chain rule. `d2` has to come first because it needs `d1` before it is changed. With
    // values[1] = 0.5 and values[2] = 0, a `d1` of 4 and a `d2` of 8 both become 2.
    d2 = values[1] * values[1] * d2 + values[2] * d1, d1 = values[1] * d1;
  }
  // Set by the constructors of the derived classes. `Approximate` makes no curve unless `high` is
  // above `low`.
  double low = 0, high = 0;  // of the new one
};

// The new parameter is the length from the low end of the limits, so it runs from 0 to the whole
// length. The measure is run once in the constructor, as both its table and the total are needed
// before the first evaluation.
class FromLength : public OldParameter {
 public:
  FromLength(VekSoftwareConfiguration* configuration, const VekCurve* curve, const VekCrvLimits& limits,
             double tolerance)
      : curve_(curve), lengths_(configuration, curve), from_(limits.GetLowParam()), to_(limits.GetHighParam()) {
    lengths_.SetTolerance(tolerance);
    lengths_.SetCurveInterval(limits.GetLowParam(), limits.GetHighParam());
    lengths_.Run();
    high = lengths_.GetCurveLength();
  }
  void Eval(double s, double values[3]) const override { lengths_.GetCurveParamFromLength(s, 2, values); }
  double Invert(double t) const override { return lengths_.GetLengthFromCurveParam(t, 0); }
  // The curve may stand still at an end, as one with a double first pole does. The old parameter has no derivatives
  // there, but the curve still leaves in a direction: the one that it has just inside.
  void Turn(double s, const double values[3], VekMathVector& d1, VekMathVector& d2) const override {
    constexpr double kInside = 1e-4;  // of the stretch
    const double width = to_ - from_;
    // Compares the speed with the mean speed `high / width`, multiplied out so that nothing is
    // divided. An ordinary place takes the plain chain rule.
    if (d1.Norm() * width > kStill * high) return OldParameter::Turn(s, values, d1, d2);
    // The step goes forward in the first half and backward in the second, so it stays inside the
    // stretch. With a width of 10 starting at 0, the place 0 looks at 0.001 and the place 10 at
    // 9.999.
    const double inside = values[0] + (s < 0.5 * high ? kInside : -kInside) * width;
    d1 = curve_->EvalFirstDeriv(curve_->CreateParam(inside)), d2 = VekMathVector();
    // By its own length a curve has a derivative of length 1, so only the direction is kept. The
    // second derivative isn't known here and stays 0. If the speed is 0 even inside, `d1` remains
    // the zero vector.
    if (const double speed = d1.Norm(); speed > 0) d1 = 1 / speed * d1;
  }

 private:
  const VekCurve* curve_;
  VekCrvLengths lengths_;
  const double from_, to_;
};

// The new parameter is the value of the function at the old one. The function may rise or fall,
// and `low` and `high` are sorted either way. It is held by reference and must outlive this
// object. `IsUnique` has to hold before `Eval` can be relied on, since the way back needs one
// place for each value.
class FromFunction : public OldParameter {
 public:
  FromFunction(const VekMathFunctionX& function, const VekCrvLimits& limits)
      : function_(function), from_(limits.GetLowParam()), to_(limits.GetHighParam()) {
    const double a = function.Eval(from_), b = function.Eval(to_);
    low = std::min(a, b), high = std::max(a, b), rises_ = b > a;
  }
  // Whether each value is taken once.
  bool IsUnique() const {
    // Steps through even places first and demands that each value goes strictly on in the
    // direction given by the two ends. For t * t from -1 to 1 the ends are equal, which counts as
    // falling; the values fall until 0 and then rise, so the answer is false. A constant function
    // fails at the first step.
    constexpr int kSamples = 200;
    double before = function_.Eval(from_);
    for (int k = 1; k <= kSamples; ++k) {
      const double value = function_.Eval(from_ + (to_ - from_) * k / kSamples);
      if (rises_ ? value <= before : value >= before) return false;
      before = value;
    }
    // Between these places it may still turn back for a short while: from a maximum to a minimum where it rises.
    VekMathSetOfPointsND minima(1), maxima(1);
    function_.Minimize({from_, to_}, minima), function_.Maximize({from_, to_}, maxima);
    // Differences this small against the whole range are taken for rounding and not for a turn.
    const double noise = 1e-12 * (high - low);
    // A rising function turns back if a maximum comes before a minimum that is clearly lower: 5.02
    // at 0.30 and 5.00 at 0.31 is refused. For a falling one the maximum comes after the minimum.
    // Pairs in the other order are what the direction leads one to expect, so they are skipped.
    for (int i = 0; i < minima.GetNumberOfPoints(); ++i)
      for (int k = 0; k < maxima.GetNumberOfPoints(); ++k)
        if (const double least = minima[i][0], most = maxima[k][0];
            (most < least) == rises_ && function_.Eval(most) > function_.Eval(least) + noise)
          return false;
    return true;
  }
  // Solves function(t) = s for t, then derives the derivatives of the way back from those of the
  // function at t.
  void Eval(double s, double values[3]) const override {
    const auto miss = [&](double t, double& value, double& slope) {
      value = function_.Eval(t) - s, slope = function_.EvalFirstDeriv(t);
    };
    // The misses at both ends come from the values kept by the constructor, without evaluating
    // again. For `s` between `low` and `high` they have opposite signs or one is 0, so the
    // solution is bracketed. The first guess takes the function as straight: with values from 0 to
    // 10 and s = 3 the misses are -3 and 7, which puts the guess at 0.3 of the interval.
    const double atFrom = (rises_ ? low : high) - s, atTo = (rises_ ? high : low) - s,
                 t = VekPolishZero(miss, from_, atFrom, to_, atTo, std::lerp(from_, to_, atFrom / (atFrom - atTo)), 0,
                                   1e-15 * (std::fabs(from_) + std::fabs(to_)), 0);
    const double d = function_.EvalFirstDeriv(t);
    // The derivatives of an inverse function: a slope of 2 and a second derivative of 4 give 0.5
    // and -4 / 8 = -0.5. Where `d` is 0 these divisions give no usable number, and the next step
    // replaces them.
    values[0] = t, values[1] = 1 / d, values[2] = -function_.EvalSecondDeriv(t) / (d * d * d);
    // Where the function is level, as t * t is at 0, the way back has no derivatives.
    if (std::fabs(d) * (to_ - from_) < kStill * (high - low)) values[1] = values[2] = 0;
  }
  double Invert(double t) const override { return function_.Eval(t); }

 private:
  const VekMathFunctionX& function_;
  const double from_, to_;
  bool rises_;
};

// One evaluation serves the three coordinates.
struct Cache {
  // NAN is unequal to every number, so the first request always evaluates. The key is `s` alone,
  // so one cache must serve only one curve with one old parameter.
  double s = NAN;
  VekMathVector rows[3];
};

// One coordinate of the curve as a function of the new parameter, in the form that the
// approximation takes. The three coordinates share a cache: whichever is asked first at some `s`
// evaluates the curve for all. Curve, old parameter and cache are held by reference and must
// outlive each coordinate and its duplicates.
class Coordinate : public VekMathBasisFunctionX {
 public:
  Coordinate(const VekTolerance& tolerance, const VekCurve& curve, const OldParameter& old, Cache& cache, int index)
      : VekMathBasisFunctionX(tolerance), curve_(curve), old_(old), cache_(cache), index_(index) {}
  const char* IsA() const override { return "VekCurveParameterizationFunctionX"; }
  // Accepts a request only if it has no bits beyond those for values up to the second derivative,
  // as no higher derivative is kept in the cache.
  bool IsOption(int options) const override { return (options & ~VekEvalUpToSecond) == 0; }
  using VekMathBasisFunctionX::Eval;
  using VekMathBasisFunctionX::EvalFirstDeriv;
  using VekMathBasisFunctionX::EvalSecondDeriv;
  double Eval(const double& s) const override { return Get(s, 0); }
  double EvalFirstDeriv(const double& s) const override { return Get(s, 1); }
  double EvalSecondDeriv(const double& s) const override { return Get(s, 2); }
  // The copy refers to the same cache, so an evaluation through it changes what the original finds
  // there.
  VekMathFunctionX* Duplicate() const override { return new Coordinate(*this); }

 private:
  double Get(double s, int order) const {
    // Comparing exactly is enough: another `s`, however near, is simply evaluated anew.
    if (s != cache_.s) {
      double t[3];
      old_.Eval(s, t);
      VekMathPoint point;
      VekMathVector d1, d2;
      curve_.Eval(curve_.CreateParam(t[0]), VekCrvEvalCommand::EvalUpToSecondDerivative, &point, &d1, &d2);
      cache_.rows[0] = point - VekMathPoint();
      // The curve gives derivatives by its own parameter; this changes them in place before they
      // are stored. The point needs no such step, as it is the same under both parameters.
      old_.Turn(s, t, d1, d2);
      cache_.rows[1] = d1, cache_.rows[2] = d2;
      cache_.s = s;
    }
    return cache_.rows[order][index_];
  }
  const VekCurve& curve_;
  const OldParameter& old_;
  Cache& cache_;
  const int index_;
};

// What both operators share. Base: the exported class of one of them.
template <class Base>
class Reparameterization : public Base {
 public:
  Reparameterization(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekCurve* curve,
                     const VekCrvLimits& limits, double tolerance)
      : Base(factory), configuration_(configuration), curve_(curve), limits_(limits), tolerance_(tolerance) {}
  // A result that nobody has fetched still belongs to the operator and is removed from the factory
  // with it.
  ~Reparameterization() override {
    if (result_ && !isTaken_) this->GetFactory()->Remove(result_);
  }
  // Fetching passes the result on to the caller: from then on neither the destructor nor another
  // run removes it. Without a result the answer is null with default limits.
  VekCurve* GetResult(VekCrvLimits& limits) override {
    limits = result_ ? result_->GetLimits() : VekCrvLimits();
    isTaken_ = true;
    return result_;
  }
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }

  // `Input` reads these fields back in the same order. A derived class must append its own data
  // after them, as `ByFunction` does.
  void WriteInput(VekOzmStream& stream) override {
    VekGeometry* const curve = const_cast<VekCurve*>(curve_);
    stream.WriteGeometryZ9(&curve, 1);
    stream.WriteCrvLimits(limits_, curve_);
    stream.WriteDouble(tolerance_);
    VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  }
  // The range of the new parameter, and points at even values of it: they show where the curve lies and how it is run
  // through.
  void WriteOutput(VekOzmStream& stream) override {
    // Two limits and 20 points of three coordinates make 62 numbers; point k starts at 2 + 3 * k,
    // so point 1 takes places 5 to 7.
    double values[kAnswers] = {GetRange().GetMin(), GetRange().GetMax()};
    for (int k = 0; k < kSamples; ++k) GetSample(k, kSamples).GetCoord(values + 2 + 3 * k);
    stream.WriteDouble(values, kAnswers);
  }
  void Dump(VekOzmOutput& out) override {
    Base::Dump(out);
    out << "SoftwareConfiguration has OzmLevel " << GetOzmLevel(configuration_.Get(), "")
        << "\n_InputCurve: " << curve_->IsA() << "_" << curve_->GetPersistentTag() << "\n_InputLimits: ["
        << limits_.GetLowParam() << "; " << limits_.GetHighParam() << "]\n_Tolerance: " << tolerance_ << "\n";
  }
  void DumpOutput(VekOzmOutput& out) override {
    if (result_)
      out << "OutputCurve: " << result_->IsA() << "_" << result_->GetPersistentTag() << "\nOutputLimits: ["
          << GetRange().GetMin() << "; " << GetRange().GetMax() << "]\n";
    // Remains -1 as long as no approximation has been run.
    out << "Deviation: " << deviation_ << "\n";
  }
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) override {
    double values[kAnswers];
    ReadAnswers(stream, values);
    out << "OutputLimits: [" << values[0] << "; " << values[1] << "]\n";
    for (int k = 0; k < kSamples; ++k) out << VekMathPoint(values + 2 + 3 * k) << "\n";
  }
  // Compares the range first and then points at even values of the new parameter. A result with
  // the right shape but another pace therefore fails as well. A distance of exactly the tolerance
  // still passes.
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) override {
    if (ScaleManager::GetScaleManager(this) && ScaleManager::IsClosedConfig(configuration_.Get(), out)) return 1;
    double values[kAnswers];
    ReadAnswers(stream, values);
    const VekMathInterval range = GetRange();
    if (std::fabs(values[0] - range.GetMin()) > tolerance_ || std::fabs(values[1] - range.GetMax()) > tolerance_) {
      out << "ERROR\nRefHigh = " << values[1] << "\nOutputHigh = " << range.GetMax() << "\nRefLow = " << values[0]
          << "\nOutputLow = " << range.GetMin() << "\n";
      return 0;
    }
    for (int k = 0; k < kSamples; ++k) {
      const VekMathPoint recorded(values + 2 + 3 * k), present = GetSample(k, kSamples);
      if (recorded.DistanceTo(present) <= tolerance_) continue;
      out << "ERROR for point " << k << "\nREfPoint = " << recorded << "\nOutputPoint = " << present
          << "\nSquareDistance = " << recorded.SquareDistanceTo(present) << "\n";
      return 0;
    }
    return 1;
  }

 protected:
  // Fits a curve to the three coordinates and keeps it as the result. If that fit misses some arcs
  // of the input, it is made once more with cuts at the breaks of the curve.
  void Approximate(const OldParameter& old) {
    // A repeated run replaces its own earlier result, but leaves one that the caller has fetched.
    if (result_ && !isTaken_) this->GetFactory()->Remove(result_);
    result_ = nullptr, isTaken_ = false;
    // Written as a negation so that NaN stops here too. The result is then null.
    if (!(old.high > old.low)) return;
    Cache cache;
    const VekTolerance& tolerance = curve_->GetToleranceObject();
    const Coordinate x(tolerance, *curve_, old, cache, 0), y(tolerance, *curve_, old, cache, 1),
        z(tolerance, *curve_, old, cache, 2);
    VekRawColldouble cuts;
    // Runs at most twice: the second pass has cuts and so returns, whether or not it follows all
    // arcs.
    while (true) {
      // Only half of the tolerance goes to the fit, while `FollowsAllArcs` and the checks compare
      // with the whole of it.
      const std::unique_ptr<VekFrFApproxCurve> approximation(
          VekCreateFrFApproxCurve(this->GetFactory(), configuration_.Get(), &x, &y, &z,
                                  VekMathInterval(old.low, old.high), 0.5 * tolerance_, VekSkillUnrun));
      approximation->SetMaximumNumberOfSegments(0);  // the oldest rules have too few for long curves
      approximation->SetFirstRankPreferenceCuts(cuts);
      approximation->Run();
      result_ = approximation->GetCurve();
      deviation_ = approximation->GetDeviation();
      // Keeps the outcome if nothing was made, if the cuts were already used or if the fit is
      // good.
      if (!result_ || cuts.Size() > 0 || FollowsAllArcs(old)) return;
      // The functions don't show where the curve has short arcs, so it was cut beside them.
      std::vector<double> breaks;
      VekAddFormulaBreaks(curve_, limits_.GetLowParam(), limits_.GetHighParam(), breaks);
      // Without breaks a second pass would repeat the first, so the curve found stays.
      if (breaks.empty()) return;
      // The breaks are values of the old parameter, but the fit runs over the new one.
      for (const double t : breaks) cuts.Append(old.Invert(t));
      // The rejected curve is taken out of the factory before the next pass overwrites the pointer
      // to it.
      this->GetFactory()->Remove(result_);
    }
  }
  bool FollowsAllArcs(const OldParameter& old) const {
    // Looks at places spread over the arcs, so that a short arc is visited as well, which even
    // steps could pass over. Each place is taken on the input and, through `Invert`, on the
    // result, and the two points may differ by the tolerance.
    const std::vector<double> places = VekSpreadOverArcs(curve_, limits_.GetLowParam(), limits_.GetHighParam(), 1);
    return std::all_of(places.begin(), places.end(), [&](double t) {
      const VekMathPoint there = result_->EvalPoint(result_->CreateParam(old.Invert(t)));
      return there.DistanceTo(curve_->EvalPoint(curve_->CreateParam(t))) <= tolerance_;
    });
  }

  VekMathInterval GetRange() const {
    // Without a result the range is empty at 0, which lets the record and the comparison go on.
    if (!result_) return VekMathInterval(0, 0);
    const VekCrvLimits limits = result_->GetLimits();
    return VekMathInterval(limits.GetLowParam(), limits.GetHighParam());
  }
  // Both ends are included: of 20 samples, 0 lies at the low end and 19 at the high one. `count`
  // must be at least 2, since the step divides by `count - 1`.
  VekMathPoint GetSample(int k, int count) const {
    if (!result_) return VekMathPoint();
    const VekMathInterval range = GetRange();
    return result_->EvalPoint(
        result_->CreateParam(range.GetMin() + (range.GetMax() - range.GetMin()) * k / (count - 1)));
  }

  static constexpr int kChecks = 100;  // places at which the result is checked against the input
  VekConfigurationRef configuration_;
  const VekCurve* curve_;
  VekCrvLimits limits_;
  double tolerance_;
  VekCurve* result_ = nullptr;

 private:
  static constexpr int kSamples = 20, kAnswers = 2 + 3 * kSamples;
  void ReadAnswers(VekOzmStream& stream, double* values) const {
    stream.ReadDouble(values, kAnswers);
    // The scale applies to the limits as well as to the coordinates.
    if (const ScaleManager* scale = ScaleManager::GetScaleManager(this)) scale->ScaleDoubleArray(values, kAnswers);
  }

  double deviation_ = -1;
  bool isTaken_ = false;
};

// Makes the length along the curve the new parameter, so that the result starts at 0 and is run
// through at unit speed, within the tolerance.
class ByLength : public Reparameterization<VekCurveCurvilinearParameterization> {
 public:
  using Reparameterization::Reparameterization;
  const VekString* GetOperatorId() override { return VekIdOf<"VekCurveCurvilinearParameterization">(); }
  VekGeoOpTimer* GetTimer() override { return VekTimerOf<"VekCurveCurvilinearParameterization">(); }
  // At every place the result has the point of the input, and both have the same length up to there, from the nearer
  // end.
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override {
    if (!result_) return VekCheckOK;
    VekMassProperties1D onInput(configuration_.Get(), curve_), onResult(configuration_.Get(), result_);
    // The lengths are measured ten times finer than they are compared, so the error of measuring
    // takes little of the tolerance.
    onInput.SetPrecision(0.1 * tolerance_), onResult.SetPrecision(0.1 * tolerance_);
    const VekCrvLimits found = result_->GetLimits();
    for (int i = 0; i < kChecks; ++i) {
      // Places 0 to 49 measure from the start and 50 to 99 from the end. No measured length is
      // then much more than it has to be, and errors don't pile up towards the far end.
      const bool isFromStart = i < kChecks / 2;
      VekCrvParam t;
      // The share runs from 0 to 1 in 99 steps. The point in `1.` matters: with whole numbers the
      // division would give 0 at all places but the last.
      t.SetParam(i / (kChecks - 1.), limits_);
      const double length = isFromStart ? onInput.GetLengthFromParams(limits_.GetLow(), t)
                                        : onInput.GetLengthFromParams(t, limits_.GetHigh());
      // The length is the new parameter itself when it counts from the start; from the end it is
      // taken off the high limit. With a limit of 30 and 4 left, the place is 26.
      const VekCrvParam s = result_->CreateParam(isFromStart ? length : found.GetHighParam() - length);
      const double there = isFromStart ? onResult.GetLengthFromParams(found.GetLow(), s)
                                       : onResult.GetLengthFromParams(s, found.GetHigh());
      if (std::fabs(there - length) > tolerance_) {
        out << "ERROR for point " << i << "\nInputLength = " << length << "\nOutputLength = " << there << "\n";
        return VekCheckError;
      }
      const VekMathPoint input = curve_->EvalPoint(t), output = result_->EvalPoint(s);
      const bool isEnd = i == 0 || i == kChecks - 1;
      // The two ends must meet the input within the resolution, a bound of their own, while the
      // places between them have the tolerance.
      if (input.DistanceTo(output) <= (isEnd ? curve_->GetToleranceObject().Resolution() : tolerance_)) continue;
      out << "ERROR for point " << i << "\nInputPoint = " << input << "\nOutputPoint = " << output
          << "\nSquareDistance = " << input.SquareDistanceTo(output) << "\n";
      return VekCheckError;
    }
    return VekCheckOK;
  }

 protected:
  int RunOperator() override {
    if (VekReportMissing(curve_)) return 1;
    VekRequireFinite(*this, "VekCrvLimits", limits_, tolerance_);
    // The table of lengths gets a tenth of the tolerance and the fit half of it. The temporary
    // lives until `Approximate` returns, which is as long as the coordinates refer to it.
    Approximate(FromLength(configuration_.Get(), curve_, limits_, 0.1 * tolerance_));
    return 0;
  }
};

// Makes the values of a given function of the old parameter the new parameter. The function is
// neither copied nor deleted here. It is used by the run, the check and the record alike, so it
// must stay alive as long as any of them can be called.
class ByFunction : public Reparameterization<VekCurveUserParameterization> {
 public:
  ByFunction(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekCurve* curve,
             const VekCrvLimits& limits, double tolerance, const VekMathFunctionX* function)
      : Reparameterization(factory, configuration, curve, limits, tolerance), function_(function) {}
  const VekString* GetOperatorId() override { return VekIdOf<"VekCurveUserParameterization">(); }
  VekGeoOpTimer* GetTimer() override { return VekTimerOf<"VekCurveUserParameterization">(); }
  // The result lies on the input, and has its points at the values of the function.
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override {
    if (!result_) return VekCheckOK;
    VekCheckDiagnostic answer = VekCheckOK;
    const double low = limits_.GetLowParam(), high = limits_.GetHighParam();
    for (int i = 0; i < kChecks; ++i) {
      // There are two separate checks. A sample of the result must lie near the input at all,
      // wherever that may be; and the point at the value of the function must be the one that the
      // input has at `t`. Errors are collected and the loop goes on, so the output names each
      // place that fails.
      const VekMathPoint sample = GetSample(i, kChecks);
      const std::unique_ptr<VekDistanceMinPtCrv> nearest(
          VekCreateDistanceMin(GetFactory(), configuration_.Get(), sample, curve_, VekSkillRunNow));
      if (const double distance = nearest->GetDistance(); distance > tolerance_) {
        out << "ERROR for point " << i << "\nSamplingPoint = " << sample << "\nDistance = " << distance << "\n";
        answer = VekCheckError;
      }
      const double t = low + (high - low) * i / (kChecks - 1);
      const VekMathPoint input = curve_->EvalPoint(curve_->CreateParam(t));
      const VekMathPoint output = result_->EvalPoint(result_->CreateParam(function_->Eval(t)));
      if (input.DistanceTo(output) <= tolerance_) continue;
      out << "LOCAL ERROR for point " << i << "\nInputSamplingPoint = " << input << "\nOutputSamplingPoint = " << output
          << "\nSquareDistance = " << input.SquareDistanceTo(output) << "\n";
      answer = VekCheckError;
    }
    return answer;
  }
  // The function travels as values: a spline through them replaces it.
  static constexpr int kValues = 401;
  void WriteInput(VekOzmStream& stream) override {
    Reparameterization::WriteInput(stream);
    double values[kValues];
    const double low = limits_.GetLowParam(), high = limits_.GetHighParam();
    // Takes 401 values in 400 even steps, both ends included. The places aren't written, because
    // the loader works them out again from the limits.
    for (int k = 0; k < kValues; ++k) values[k] = function_->Eval(low + (high - low) * k / (kValues - 1));
    stream.WriteDouble(values, kValues);
  }

 protected:
  int RunOperator() override {
    if (VekReportMissing(curve_)) return 1;
    VekRequireFinite(*this, "VekCrvLimits", limits_, tolerance_);
    // Negated so that equal limits and NaN are refused along with reversed ones. The steps below
    // divide by the width or rely on it being positive.
    if (!(limits_.GetLowParam() < limits_.GetHighParam())) {
      VekGetDebugTrace() << "VekCurveUserParameterization : input crvlimits are not valid\n";
      return 1;
    }
    const FromFunction old(*function_, limits_);
    // Has to come before the approximation: a function that takes a value twice gives no single
    // place to go back to.
    if (!old.IsUnique()) {
      VekGetDebugTrace() << "ERROR : the reparametrization function must be bijective\n";
      return 1;
    }
    Approximate(old);
    return 0;
  }

 private:
  const VekMathFunctionX* function_;
};

// The part of a record that both operators share, read in the order of
// `Reparameterization::WriteInput`. If the geometry is not a curve, `curve` stays null and the
// rest stays unread, so the loaders must test it before they read on.
struct Input : VekScaledInput {
  VekCurve* curve = nullptr;
  VekCrvLimits limits;
  double tolerance = 0;
  VekSoftwareConfiguration* configuration = nullptr;
  Input(VekOzmStream& stream, const char* operatorName) : VekScaledInput(stream, "", operatorName) {
    if (VekReportIf(!geometry || !geometry->IsATypeOf(VekCurve::kType))) return;
    curve = VekReadAs<VekCurve>(geometry);
    ScaleManager::ReadCrvLimits(scale.get(), stream, curve, limits);
    ScaleManager::ReadDouble(scale.get(), stream, 1, tolerance);
    VekExtOzmReplay::UnStreamConfig(stream, configuration);
  }
};

}  // namespace

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekCurveCurvilinearParameterization(VekOzmStream& stream, short,
                                                                                     short) {
  Input input(stream, "VekCurveCurvilinearParameterization");
  if (!input.curve) return nullptr;
  return input.HandOver(
      std::make_unique<ByLength>(input.factory, input.configuration, input.curve, input.limits, input.tolerance));
}
static const VekReplayLoader byLength("VekCurveCurvilinearParameterization",
                                      &VekLoadVekCurveCurvilinearParameterization, 1);

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekCurveUserParameterization(VekOzmStream& stream, short, short) {
  Input input(stream, "VekCurveUserParameterization");
  VekExtOzmReplay* const replay = stream.GetReplayContext();
  // The replay context is needed as well as the curve, since it receives the function made below.
  if (VekReportIf(!input.curve || !replay)) return nullptr;
  double places[ByFunction::kValues], values[ByFunction::kValues];
  stream.ReadDouble(values, ByFunction::kValues);
  if (input.scale) input.scale->ScaleDoubleArray(values, ByFunction::kValues);  // they are parameters, too
  const double low = input.limits.GetLowParam(), high = input.limits.GetHighParam();
  // The same even places at which `ByFunction::WriteInput` took the values; a change to one needs
  // the same change to the other.
  for (int k = 0; k < ByFunction::kValues; ++k) places[k] = low + (high - low) * k / (ByFunction::kValues - 1);
  VekMathFunctionX* const function = VekMathFunctionX::CreateCubicInterpolation(ByFunction::kValues, places, values,
                                                                                input.curve->GetToleranceObject());
  // The operator keeps only a pointer and doesn't delete the function, so it is registered with
  // the replay for deletion.
  replay->AddToolsToDelete(function);
  return input.HandOver(std::make_unique<ByFunction>(input.factory, input.configuration, input.curve, input.limits,
                                                     input.tolerance, function));
}
static const VekReplayLoader byFunction("VekCurveUserParameterization", &VekLoadVekCurveUserParameterization, 1);

VekCurveCurvilinearParameterization* VekCreateCurveCurvilinearParameterization(VekGeoFactory* factory,
                                                                               VekSoftwareConfiguration* configuration,
                                                                               const VekCurve* curve,
                                                                               const VekCrvLimits& limits,
                                                                               double tolerance) {
  if (VekReportMissing(factory, curve)) return nullptr;
  // Returned without having been run, so the curve is made only when the caller runs it.
  return new ByLength(factory, configuration, curve, limits, tolerance);
}

VekCurveUserParameterization* VekCreateCurveUserParameterization(VekGeoFactory* factory,
                                                                 VekSoftwareConfiguration* configuration,
                                                                 const VekCurve* curve, const VekCrvLimits& limits,
                                                                 VekMathFunctionX* function, double tolerance) {
  if (VekReportMissing(factory, curve)) return nullptr;
  // The run calls the function without testing it again, so null has to be refused here.
  if (VekReportIf(!function)) return nullptr;
  return new ByFunction(factory, configuration, curve, limits, tolerance, function);
}
