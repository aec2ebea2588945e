#pragma once

#include <memory>

#include "VekCrvParam.h"
#include "VekLocked.h"
#include "VekMath3x3Matrix.h"
#include "VekMathPoint.h"
#include "pelmora/mass/VekDynMassProperties1D.h"

class VekCurve;
class VekMassPropertiesIntegratorOnCurve;

// Measures a curve: lengths, parameters at a length, centre of gravity and second moments of a stretch.
//
// Call the queries, not Run: every query is a run of its own, so that it can be recorded. Lines and circles are
// measured in closed form, other curves by integrals with half the precision as tolerance; the precision is the model's
// resolution by default. Each query measures its whole way anew: for many places of one long curve, take VekCrvLengths.
// Queries store results although they are const: use one object per thread. The operator keeps the curve locked.
// Created by CreateMassProperties1DVORNE (pelmora/factories/MassFactories.h).
class PELMORA_EXPORT VekMassProperties1D : public VekDynMassProperties1D {
 public:
  enum Queries {
    QueryNone = 0,
    QueryParamFromLength = 1,
    QueryLengthFromParams = 2,
    QueryLength = 3,
    QueryMassProperties = 4
  };

  explicit VekMassProperties1D(const VekCurve* curve) : VekMassProperties1D(nullptr, curve) {}
  VekMassProperties1D(VekSoftwareConfiguration* configuration, const VekCurve* curve);
  VekMassProperties1D(const VekMassProperties1D& other);  // copies the settings, but no results
  VekMassProperties1D& operator=(const VekMassProperties1D& other);
  ~VekMassProperties1D() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  void SetEstimateInit(const unsigned char& flag) override;
  // A start outside the limits raises VekGeoObInError, and a length that leads out of them VekGeoOpInError. Lines are
  // continued beyond their limits, and by newer rules circles, too.
  VekCrvParam GetParamFromLength(const VekCrvParam& start, const double& length) override;
  double GetLengthFromParams(const VekCrvParam& first, const VekCrvParam& second) const override;
  double GetLength() const override;

  virtual void SetPrecision(double precision);
  virtual void SetRelativePrecision(double precision);
  // Estimates the signed length from up to 33 points, to a few per cent if these show the shape.
  virtual double GetRoughLengthFromParams(const VekCrvParam& first, const VekCrvParam& second) const;
  // Moments refer to the origin. For a stretch without a length, and for a reversed one, the centre is 0.
  virtual VekMathPoint GetCenterOfGravity(const VekCrvParam& first, const VekCrvParam& second);
  virtual VekMath3x3Matrix GetInertiaMatrix(const VekCrvParam& first, const VekCrvParam& second);
  // Pass null for results that are not wanted. For a stretch without a length, the centre is unchanged.
  virtual unsigned char GetMassProperties(const VekCrvParam& first, const VekCrvParam& second, double* length,
                                          VekMathPoint* centre, VekMath3x3Matrix* inertia) const;
  // Gives the integrals themselves. `firstMoments`: of x, y, z and 1. `secondMoments`: of xx, yy, zz, yz, xz and xy.
  virtual unsigned char GetMassPropertiesNotNormalized(const VekCrvParam& first, const VekCrvParam& second,
                                                       double* length, double firstMoments[4],
                                                       double secondMoments[6]) const;

 protected:
  virtual unsigned char GetLengthFromParamsCanonical(const VekCrvParam& first, const VekCrvParam& second,
                                                     double& length) const;
  virtual void GetParamFromLength2(const VekCrvParam& start, double length, VekCrvParam& result);

 public:
  // Returns whether the curve between both parameters is not longer than `length`, by cheap tests if possible.
  int IdenticalParams(const VekCrvParam& first, const VekCrvParam& second, double length) const;
  void SetOrigin(const VekMathPoint& origin);
  // Prepares a query as a replay does; null leaves a value as it is. `mask`, for QueryMassProperties: 1 length, 2 first
  // moments, 4 second moments.
  void SetQuery(Queries query, const VekCrvParam* first, const VekCrvParam* second, const double* length,
                const int* mask);
  bool ValidateLength(double recorded, VekOzmOutput& out) const;  // against the last length found

  const VekString* GetOperatorId() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_; }
  void Dump(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckInput(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;

 private:
  struct Query {
    Queries kind = QueryNone;
    int mask = 0;
    VekCrvParam first, second;
    double length = 0;
  };
  struct Result {
    VekCrvParam param;
    double length = 0, firstMoments[4] = {}, secondMoments[6] = {};
  };
  void Init();
  void CopySettings(const VekMassProperties1D& other);
  void RunQuery(Queries kind, const VekCrvParam* first, const VekCrvParam* second, const double* length,
                int mask) const;
  VekMassPropertiesIntegratorOnCurve* GetIntegrator() const;  // made on first need, with the present settings; or null
  double GetSpeed(double t) const;
  bool AreIdentical(double t1, double t2) const;
  double ComputeLengthFromParams(const VekCrvParam& first, const VekCrvParam& second) const;
  double IntegrateLength(double from, double to, double precision) const;
  void ComputeMassProperties() const;
  void ComputeParamFromLength(const VekCrvParam& start, double length, VekCrvParam& result);
  double SearchParam(const VekCrvParam& start, double length, bool checksTotalFirst) const;
  void WriteResult(VekOzmOutput& out, const Result& result) const;
  Result ReadResult(VekOzmStream& stream) const;  // what a record expects
  double GetResolution() const;                   // of the model

  VekLocked<const VekCurve> curve_;
  double origin_[3] = {0, 0, 0};
  unsigned char estimateInit_ = 0;
  double precision_ = 1e-3, integrationPrecision_ = 5e-4;
  double relativePrecision_ = 1e-3, integrationRelativePrecision_ = 5e-4;
  int integrationMode_ = 0;
  VekSoftwareConfiguration* configuration_;  // one reference
  bool usesMathIntegration_ = false, isC1Modeler_ = false;
  mutable std::unique_ptr<VekMassPropertiesIntegratorOnCurve> integrator_;
  mutable Query query_;
  mutable Result result_;
};
