#pragma once

#include <memory>

#include "VekOzmOperator.h"
#include "VekSurParam.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekGeoOpTimer;
class VekGeoQBRScaleManager;
class VekMathPoint;
class VekPoint;
class VekPointOnSurface;
class VekPtSur;
class VekSurLimits;
class VekSurface;

// The base class of the operators for a point and a surface. Each of them runs one solver. Without a surface there is
// no solver, and every call reports a null pointer.
//
// `Interface` is VekDistanceMinPtSur, VekInclusionPtSur or VekProjectionPtSur.
template <class Interface>
class PELMORA_EXPORT VekPtSurOperator : public Interface {
 public:
  using Interface::GetSurParam;
  ~VekPtSurOperator() override;
  VekSurParam GetSurParam() override;
  VekPointOnSurface* GetPointOnSurface() override;
  double GetDistance() override;
  void BeginningPoint() override;
  bool NextPoint() override;

  VekGeoOpTimer* GetTimer() override;  // the solver's
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  VekOzmOperator::VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  // For loaders: reads the inputs that follow those of the constructor. The operator stores the manager.
  virtual void ReadInput(VekOzmStream& stream, int version, VekGeoQBRScaleManager* scale);

 protected:
  VekPtSurOperator(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface);
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;

  const VekSurface* surface_;
  VekConfigurationRef configuration_;
  std::unique_ptr<VekPtSur> solver_;
};

// The inputs that VekDistanceMinPtSur and VekInclusionPtSur share.
template <class Interface>
class PELMORA_EXPORT VekNearPtSurOperator : public VekPtSurOperator<Interface> {
 public:
  void SetLimits(const VekSurLimits& limits) override;
  void SetPoint(const VekMathPoint& point) override;
  void SetPoint(const VekPoint* point) override;
  void SetPoint(const VekMathPoint& point, const VekSurParam& start) override;
  void SetPoint(const VekPoint* point, const VekSurParam& start) override;
  void SetBorderSolutionMode(bool counts) override;
  void SetFastMode(bool isFast) override;

 protected:
  using VekPtSurOperator<Interface>::VekPtSurOperator;
  using VekPtSurOperator<Interface>::solver_;
};
