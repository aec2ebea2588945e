#pragma once

#include <memory>

#include "PelmoraExport.h"
#include "VekBasicTypes.h"
#include "VekCivilCurveDef.h"
#include "VekCivilCurveEvaluator.h"
#include "pelmora/civil/VekBasis2DCurveEvaluator.h"
#include "pelmora/civil/VekCivilCurveDataImp.h"

class VekCurve;
class VekGeoFactory;
class VekGeometry;
class VekSurface;

// An element of an alignment: its curve and its definition, each of which may be missing.
class PELMORA_EXPORT VekCivilCurveEvaluatorImp : public VekCivilCurveEvaluator {
 public:
  VekCivilCurveEvaluatorImp() = default;
  VekCivilCurveEvaluatorImp(VekBasis2DCurveEvaluator* evaluator, VekCivilCurveDataImp* data)  // takes both over
      : evaluator_(evaluator), data_(data) {}
  ~VekCivilCurveEvaluatorImp() override;
  VekCivilCurveEvaluatorImp(const VekCivilCurveEvaluatorImp&) = delete;
  VekCivilCurveEvaluatorImp& operator=(const VekCivilCurveEvaluatorImp&) = delete;

  static VekCivilCurveEvaluatorImp* GetImpl(VekCivilCurveEvaluator* evaluator) {
    return static_cast<VekCivilCurveEvaluatorImp*>(evaluator);
  }
  static const VekCivilCurveEvaluatorImp* GetImpl(const VekCivilCurveEvaluator* evaluator) {
    return static_cast<const VekCivilCurveEvaluatorImp*>(evaluator);
  }
  Vek2DCurveEvaluator* GetEvaluator() override { return evaluator_; }
  VekCivilCurveData* GetCivilData() override { return data_.get(); }
  void SetEvaluatorMemoryToBeManaged(int managed) override { ownsEvaluator_ = managed != 0; }
  VekBasis2DCurveEvaluator* GetEvaluatorImp() const { return evaluator_; }
  VekCivilCurveDataImp* GetCivilDataImp() const { return data_.get(); }

  // Returns whether both elements are complete and have equal curves and definitions.
  bool CompareEvaluator(const VekCivilCurveEvaluatorImp* other, VekOzmOutput* out) const;
  static void Dump(const VekCivilCurveEvaluatorImp* element, VekOzmOutput& out);  // reports a null pointer
  static void Stream(const VekCivilCurveEvaluatorImp* element, VekOzmStream& stream);
  // `version`: of the operator's record. Before 2 elements had no record of their own.
  static VekCivilCurveEvaluatorImp* UnStream(VekOzmStream& stream, VekSoftwareConfiguration* configuration,
                                             const VekTolerance& tolerance, VekGeoQBRScaleManager* scaleManager,
                                             int version = 2);

  // Measure the curve and return whether it has the values of its definition; whether it starts (or ends) on the
  // circle, or on the line, for which the element was made.
  static bool ValidateEvaluator(const VekTolerance& tolerance, const VekCivilCurveEvaluatorImp* element);
  static bool ValidateEvaluator_Circle(const VekTolerance& tolerance, const VekCivilCurveEvaluatorImp* element,
                                       bool atStart);
  static bool ValidateEvaluator_Line(const VekTolerance& tolerance, const VekCivilCurveEvaluatorImp* element,
                                     bool atStart);

  // For developers: draw how one value depends on two others, and the curve as coloured geometry on a plane.
  static void ParameterScan(const VekCivilCurveEvaluatorImp* element, VekGeoFactory* factory,
                            VekCivilCurveDef::ParamType a, VekCivilCurveDef::ParamType b,
                            VekCivilCurveDef::ParamType c);
  static VekGeometry* Visualise(const VekCivilCurveEvaluatorImp* element, VekSoftwareConfiguration* configuration,
                                VekSurface* plane, bool withLimits);
  static void VisualiseLimits(const VekCurve* curve);

 private:
  VekBasis2DCurveEvaluator* evaluator_ = nullptr;
  std::unique_ptr<VekCivilCurveDataImp> data_;
  bool ownsEvaluator_ = true;
};

// Reads an element as records held it before elements had records of their own. Returns S_OK (without an element for a
// parabola between two grades), 1 when its domain is not covered, or another failure.
PELMORA_EXPORT long VekReadCivilCurveEvaluator(VekOzmStream& stream, VekGeoQBRScaleManager* manager,
                                               VekCivilCurveEvaluatorImp*& element, const VekTolerance& tolerance,
                                               VekSoftwareConfiguration* configuration);
