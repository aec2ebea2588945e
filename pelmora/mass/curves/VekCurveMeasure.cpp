/*
 * Measures the length or the turning of a curve as a function of its parameter, and finds the
 * parameter that belongs to a measure. A run settles the tolerance and the interval and builds a
 * table; the getters only ask this table, so a run has to come first. The table can also be turned
 * into a law that maps the curve's parameter to given bounds. For recording, the total and samples
 * of both functions are stored, and a replay compares them with the present ones.
 */
#include "pelmora/mass/VekCurveMeasure.h"

#include <cmath>

#include "VekCompositeLaw.h"
#include "VekCurve.h"
#include "VekExtOzmReplay.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekMathPoint.h"
#include "VekMathPolynomX.h"
#include "VekMeasureTable.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekReportIf.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekCheckNotImplemented.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekRequireFinite.h"

using ScaleManager = VekGeoQBRScaleManager;

// The part of the results that is recorded: the total and some of both functions.
struct VekCurveMeasure::Answers {
  // The samples lie at 1/10, 2/10 and so on up to 10/10 of the interval, so index 4 is the one at
  // 5/10, the middle.
  static constexpr int kSamples = 10, kMiddle = 4;
  double total, measures[kSamples], params[kSamples];
};

VekCurveMeasure::VekCurveMeasure(VekSoftwareConfiguration* configuration, const VekCurve* curve, Kind kind)
    : VekGeoOperator(curve ? curve->GetFactory() : nullptr),
      configuration_(configuration),
      kind_(kind),
      table_(std::make_unique<VekMeasureTable>()) {
  SetMeasuredCurve(curve);
}

VekCurveMeasure::~VekCurveMeasure() = default;

// A start above the end means that no interval is given, and a run then takes the whole curve. The
// values count from the next run on.
void VekCurveMeasure::SetCurveInterval(double start, double end) { start_ = start, end_ = end; }

void VekCurveMeasure::SetMeasuredCurve(const VekCurve* curve) { curve_ = VekGivenOrNull(curve); }

// Lengths are compared by the linear resolution and turning by the angular one. The default
// tolerances serve while there is no curve.
double VekCurveMeasure::GetResolution() const {
  const VekTolerance& tolerance = curve_ ? curve_->GetToleranceObject() : VekGetDefaultTolerance();
  return kind_ == kLength ? tolerance.Resolution() : tolerance.AngularTolerance();
}

int VekCurveMeasure::RunOperator() {
  if (VekReportIf(!VekIsGiven(curve_))) return 1;
  VekRequireFinite(*this, "VekCrvLimits", start_, end_, tolerance_);
  // The default is stored in the setting, so later runs keep it and the record and the dump show
  // it.
  if (tolerance_ <= 0) tolerance_ = 0.5 * GetResolution();
  // An interval that was not given is that of this run only: the next one may measure another curve.
  measured_[0] = start_, measured_[1] = end_;
  // The extremities go to `measured_` only; `start_` and `end_` stay reversed, which keeps the
  // interval marked as not given.
  if (start_ > end_) curve_->GetLimits().GetExtremities(measured_[0], measured_[1]);
  table_->Build(configuration_.Get(), *curve_, kind_ == kLength ? VekMeasureTable::kLength : VekMeasureTable::kTurning,
                measured_[0], measured_[1], tolerance_);
  return 0;
}

// --- Results

double VekCurveMeasure::GetTotal() const { return table_->GetTotal(); }

// Order 0 is the measure from the start of the interval up to the parameter, and 1 to 3 are its
// derivatives; other orders give 0. The limit of 3 also protects the array, which has four places.
double VekCurveMeasure::GetMeasure(double param, int order) const {
  if (order < 0 || order > 3) return 0;
  double values[4];
  table_->EvalMeasure(param, order, values);
  return values[order];
}

// The inverse of `GetMeasure`: here the derivatives are those of the parameter by the measure.
double VekCurveMeasure::GetParam(double measure, int order) const {
  if (order < 0 || order > 3) return 0;
  double values[4];
  table_->EvalParam(measure, order, values);
  return values[order];
}

// Unlike the getters of one value, this sets no upper limit to the order. The caller's array needs
// `maxOrder + 1` places: three for order 2.
void VekCurveMeasure::GetParams(double measure, int maxOrder, double* values) const {
  if (maxOrder < 0) return;
  if (!values) return VekOzmnull();
  table_->EvalParam(measure, maxOrder, values);
}

// Builds a law that is `bounds[0]` at the start of the measured interval and `bounds[1]` at its
// end, and grows with the measure in between. Bounds in falling order give a falling law. Null
// comes back without a curve or factory, or when the total is 0, as before a run or on a curve
// that doesn't turn, since the scale divides by it.
VekLaw* VekCurveMeasure::GetLawMapping(const double bounds[2]) const {
  if (VekReportMissingItems(2, bounds)) return nullptr;
  VekGeoFactory* const factory = GetFactory();
  const double total = GetTotal();
  if (!curve_ || !factory || total <= 0) return nullptr;
  const double scale = (bounds[1] - bounds[0]) / total;
  std::vector<double> params;
  std::vector<std::unique_ptr<VekMathFunctionX>> owners;
  std::vector<VekMathFunctionX*> pieces;
  for (const VekMeasureTable::Arc& arc : table_->GetArcs()) {
    // Each arc starts where the earlier ones ended. With bounds 0 and 1, a total of 10 and 4
    // measured before this arc, the constant is 0.4.
    double coefs[6] = {bounds[0] + scale * arc.before}, unit = scale;
    // The arc's polynomial runs over its share of the width, the law's over the parameter itself,
    // so coefficient k is divided by the width k times. With scale 2 and width 0.5, `unit` becomes
    // 4, 8, 16 and so on.
    for (int k = 1; k < 6; ++k) coefs[k] = (unit /= arc.width) * arc.coefs[k];
    params.push_back(arc.start);
    owners.push_back(std::make_unique<VekMathPolynomX>(5, coefs));
    pieces.push_back(owners.back().get());
  }
  // The pieces need one bound more than their number: the end of the last arc closes the list.
  // `owners` keeps the polynomials alive until the law is created.
  params.push_back(measured_[1]);
  return factory->CreateCompositeLaw(static_cast<int>(pieces.size()), params.data(), pieces.data());
}

// --- Record

void VekCurveMeasure::WriteInput(VekOzmStream& stream) {
  // The record holds the curve, the configuration, the kind and then the settings. The readers of
  // the derived classes and `ReadSettings` depend on this order.
  VekGeometry* const curve = const_cast<VekCurve*>(curve_.Get());
  stream.WriteGeometryZ9(&curve, 1);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  stream.WriteLong(kind_);
  const double settings[] = {tolerance_, start_, end_};
  stream.WriteDouble(settings, 3);
}

// Parameters are always scaled, but the tolerance only when it is a length; for turning it is an
// angle and is skipped by starting at the second value. `kind_` must therefore be set before the
// call.
void VekCurveMeasure::ReadSettings(VekOzmStream& stream, const ScaleManager* scale) {
  double settings[3];
  stream.ReadDouble(settings, 3);
  if (scale) scale->ScaleDoubleArray(settings + (kind_ == kLength ? 0 : 1), kind_ == kLength ? 3 : 2);
  tolerance_ = settings[0], start_ = settings[1], end_ = settings[2];
}

void VekCurveMeasure::Dump(VekOzmOutput& out) {
  VekGeoOperator::Dump(out);
  if (curve_) out << "CURVE          :" << curve_->IsA() << "_" << curve_->GetPersistentTag() << "\n";
  out << "Tolerance      :" << tolerance_ << "\n";
  if (HasMeasureType()) out << "measureType    :" << static_cast<int>(kind_) << "\n";
  out << "Curve Interval :" << start_ << " : " << end_ << "\n";
}

// Samples the measure at even steps of the parameter, then goes back from each measure to its
// parameter, so both directions of the table are covered. On an interval from 0 to 5 the places
// are 0.5, 1 and so on up to 5; the start is left out, as its measure is 0.
VekCurveMeasure::Answers VekCurveMeasure::GetAnswers() const {
  Answers answers;
  answers.total = GetTotal();
  for (int k = 0; k < Answers::kSamples; ++k) {
    answers.measures[k] = GetMeasure(measured_[0] + (measured_[1] - measured_[0]) * (k + 1) / Answers::kSamples, 0);
    answers.params[k] = GetParam(answers.measures[k], 0);
  }
  return answers;
}

void VekCurveMeasure::WriteOutput(VekOzmStream& stream) {
  const Answers answers = GetAnswers();
  stream.WriteDouble(answers.total);
  stream.WriteDouble(answers.measures, Answers::kSamples);
  stream.WriteDouble(answers.params, Answers::kSamples);
}

// Reads in the order of `WriteOutput` and applies the scale of the replay, if there is one.
VekCurveMeasure::Answers VekCurveMeasure::ReadAnswers(VekOzmStream& stream) const {
  Answers answers;
  stream.ReadDouble(answers.total);
  stream.ReadDouble(answers.measures, Answers::kSamples);
  stream.ReadDouble(answers.params, Answers::kSamples);
  const ScaleManager* const scale = ScaleManager::GetScaleManager(this);
  if (!scale) return answers;
  scale->ScaleDoubleArray(answers.params, Answers::kSamples);
  if (kind_ == kTurning) return answers;  // angles
  scale->ScaleDouble(answers.total);
  scale->ScaleDoubleArray(answers.measures, Answers::kSamples);
  return answers;
}

void VekCurveMeasure::DumpOutput(VekOzmOutput& out) {
  const Answers answers = GetAnswers();
  const char* const name = GetMeasureName();
  out << "Resultant Total " << name << " of the Curve = " << answers.total << "\n"
      << name << " uptill the mid  Segment : " << answers.measures[Answers::kMiddle]
      << "\nParam for the mid  Segment     : " << answers.params[Answers::kMiddle]
      << "\nDisplaying params and value for " << Answers::kSamples
      << " equally (in parametric space)spaced points on the curve \n";
  // Both ratios are shares of the whole, so a curve of even speed has 0.5 of its length at 0.5 of
  // its range, and their quotient is 1. The tests below keep a curve without measure or range from
  // dividing by 0.
  const double first = GetParam(0, 0), range = GetParam(answers.total, 0) - first;
  for (int k = 0; k < Answers::kSamples; ++k) {
    out << name << " upto point no." << k + 1 << "->" << answers.measures[k] << " Param ->" << answers.params[k];
    if (answers.total > 0 && range != 0) {
      const double ratio = answers.measures[k] / answers.total, paramRatio = (answers.params[k] - first) / range;
      out << " " << name << "Ratio = " << ratio << " ParamRatio  = " << paramRatio;
      if (paramRatio != 0) out << " RatioRatio = " << ratio / paramRatio;
    }
    out << "\n";
  }
}

// Prints the recorded answers, so it needs no run of this operator.
void VekCurveMeasure::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const Answers answers = ReadAnswers(stream);
  const char* const name = GetMeasureName();
  out << "Resultant " << name << " = " << answers.total << "\n"
      << name << " upto the mid  Segment : " << answers.measures[Answers::kMiddle]
      << "\nParam   for the mid  Segment : " << answers.params[Answers::kMiddle]
      << "\nNo of Params: " << Answers::kSamples << "\n";
  for (int k = 0; k < Answers::kSamples; ++k)
    out << name << " upto point no." << k + 1 << "->" << answers.measures[k] << " Param upto point no." << k + 1 << "->"
        << answers.params[k] << "\n";
}

VekOzmOperator::VekCheckDiagnostic VekCurveMeasure::CheckOutput(VekOzmOutput& out) {
  return VekCheckNotImplemented(out);
}

uchar VekCurveMeasure::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  // A scaled replay in such a configuration isn't compared and counts as matching.
  if (ScaleManager::GetScaleManager(this) && ScaleManager::IsClosedConfig(configuration_.Get(), out)) return 1;
  out << " ********************** \n ** Validate output  ** \n ********************** \n";
  const Answers recorded = ReadAnswers(stream), present = GetAnswers();
  const char* const name = GetMeasureName();
  // The caller's accuracy may be finer than the rounding of the numbers.
  const double most = std::max(tolerance_, curve_->GetToleranceObject().RelativeEpsilon() * std::fabs(recorded.total));
  if (std::fabs(recorded.total - present.total) >= most) {
    out << "Total " << name << " doesn't match :\n";
    return 0;
  }
  const double resolution = curve_->GetToleranceObject().Resolution();
  for (int k = 0; k < Answers::kSamples; ++k) {
    if (std::fabs(recorded.measures[k] - present.measures[k]) >= most) {
      out << " " << name << " upto interval no: " << k + 1 << "doesn't match \n";
      return 0;
    }
    // The parameters are compared by the points they lead to, not as numbers: where the curve is
    // slow, parameters far apart can still mean nearly the same place.
    const VekMathPoint there = curve_->EvalPoint(curve_->CreateParam(recorded.params[k]));
    if (there.DistanceTo(curve_->EvalPoint(curve_->CreateParam(present.params[k]))) >= resolution) {
      out << " Param  upto interval no: " << k + 1 << "doesn't match \n";
      return 0;
    }
  }
  return 1;
}
