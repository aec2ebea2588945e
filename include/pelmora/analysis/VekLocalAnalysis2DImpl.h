#pragma once

#include "VekMathVector.h"
#include "VekMathVector2D.h"
#include "VekOzmOperator.h"
#include "VekSurParam.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekSurface;

// The operator behind VekLocalAnalysis2D. A run computes the quantities that were requested and are not known yet for
// the current place.
class PELMORA_EXPORT VekLocalAnalysis2DImpl : public VekOzmOperator {
 public:
  enum Quantity : unsigned {
    kFirstForm = 1,
    kSecondForm = 2,
    kGaussian = 4,
    kMean = 8,
    kMinMax = 16,
    kDirections = 32,
    kAlongDirection = 64,  // these two have arguments, and are computed at every request
    kProjection = 128
  };
  struct Values {
    double firstForm[3] = {0, 0, 0}, secondForm[3] = {0, 0, 0};
    double gaussian = 0, mean = 0;
    double minMax[2] = {0, 0};
    double directions2D[2][2] = {}, directions3D[2][3] = {};  // of the smallest and of the largest curvature
    double alongDirection = 0;
    double projected[2] = {0, 0};
    double isRegular = 0;  // 1 or 0, set with the projection
  };

  VekLocalAnalysis2DImpl(VekSoftwareConfiguration* configuration, const VekSurface* surface, const VekSurParam& param);
  ~VekLocalAnalysis2DImpl() override;

  // Returns the values, after computing this quantity if necessary.
  const Values& Get(Quantity quantity) {
    ForgetFormerShape();
    if (!(computed_ & quantity)) Request(quantity);
    return values_;
  }
  const Values& GetAlongDirection(double du, double dv);
  const Values& GetProjection(const VekMathVector& vector);
  int IsARegularParam();
  void SetParam(const VekSurParam& param);

  const VekSurface* GetSurface() const { return surface_; }
  const VekSurParam& GetParam() const { return param_; }
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }

  const VekString* GetOperatorId() override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

  // Reads an analysis from its record, without running it; null when its surface is missing.
  static VekLocalAnalysis2DImpl* Read(VekOzmStream& stream);

 protected:
  int RunOperator() override;  // 0

 private:
  struct Derivatives {
    VekMathVector Su, Sv, Suu, Suv, Svv;
  };
  void ForgetFormerShape();  // after a change of the surface
  void Request(unsigned quantities);
  void Evaluate(const VekSurParam& param, int order, Derivatives& d) const;
  const Derivatives& GetDerivatives(int order);
  Derivatives GetDerivativesForCurvature();
  void ComputeAlongDirection();
  void Project();
  bool Needs(unsigned quantity) const { return requested_ & ~computed_ & quantity; }

  const VekSurface* surface_;
  VekSurParam param_;
  unsigned requested_ = 0, computed_ = 0;
  unsigned changes_ = 0;  // of the surface, up to which the values stand
  int order_ = 0;         // up to which the derivatives stand for the place
  Derivatives at_;
  Values values_;
  VekMathVector2D direction_;
  VekMathVector vector_;
  VekConfigurationRef configuration_;
};
