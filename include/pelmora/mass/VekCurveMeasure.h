#pragma once

#include <memory>

#include "VekLocked.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekCurve;
class VekGeoQBRScaleManager;
class VekLaw;
class VekMeasureTable;

// The base class of operators that measure an interval of a curve in one run, and then answer any number of queries:
// the measure up to a parameter, and the parameter at which a measure is reached. Measures start with 0 at the start of
// the interval, and grow linearly beyond it; before the run all are 0. Use an object in one thread at a time.
class PELMORA_EXPORT VekCurveMeasure : public VekGeoOperator {
 public:
  ~VekCurveMeasure() override;
  void SetCurveInterval(double start, double end);  // start > end, the default, stands for the limits of the curve
  // Creates a law that maps curve parameters to [bounds[0], bounds[1]], in proportion to the measure. It belongs to the
  // container of the curve; null when there is no container.
  VekLaw* GetLawMapping(const double bounds[2]) const;

  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmOutput& out) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  enum Kind { kLength = 0, kTurning = 1 };
  VekCurveMeasure(VekSoftwareConfiguration* configuration, const VekCurve* curve, Kind kind);
  int RunOperator() override;
  // The last part of what WriteInput writes, at the scale of the replay; null: as recorded.
  void ReadSettings(VekOzmStream& stream, const VekGeoQBRScaleManager* scale);

  void SetMeasuredCurve(const VekCurve* curve);
  double GetResolution() const;  // of lengths or angles
  double GetTotal() const;
  double GetMeasure(double param, int order) const;  // or a derivative by the parameter, up to the third
  double GetParam(double measure, int order) const;
  void GetParams(double measure, int maxOrder, double* values) const;

  double tolerance_ = 0;  // 0: half the resolution of the model

 private:
  struct Answers;
  Answers GetAnswers() const;
  Answers ReadAnswers(VekOzmStream& stream) const;
  virtual bool HasMeasureType() const { return false; }  // whether the caller chooses what is measured
  const char* GetMeasureName() const { return HasMeasureType() ? "Measure" : "Length"; }

  VekConfigurationRef configuration_;
  VekLocked<const VekCurve> curve_;
  const Kind kind_;
  double start_ = 1, end_ = 0;   // as given
  double measured_[2] = {0, 0};  // by the last run
  std::unique_ptr<VekMeasureTable> table_;
};
