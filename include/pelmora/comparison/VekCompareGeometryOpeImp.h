#pragma once

#include <memory>
#include <utility>

#include "VekCompareGeometry.h"
#include "pelmora/comparison/VekCompareGeometryOpe.h"
#include "pelmora/framework/VekConfigurationRef.h"

// Passes every call on to the comparer of the kernel. Without a comparer, each call reports a null pointer.
class PELMORA_EXPORT VekCompareGeometryOpeImp : public VekCompareGeometryOpe {
 public:
  VekCompareGeometryOpeImp(VekGeoFactory* factory, VekCompareContext* context);  // the context stays the caller's
  VekCompareGeometryOpeImp(VekGeoFactory* factory, std::unique_ptr<VekCompareContext> context);  // the operator's own
  ~VekCompareGeometryOpeImp() override;

  // Returns whether two checksums agree, apart from their last entries.
  static bool CompareCheckSums(const VekRawCollint& a, const VekRawCollint& b);

  VekSoftwareConfiguration* GetConfiguration() const override { return configuration_.Get(); }
  const VekGeometry* GetFirstGeometry() const override;
  const VekGeometry* GetSecondGeometry() const override;
  bool GetCheckCurrentLimits() const override;
  bool GetCheckCircleMaxLimits() const override;
  bool GetCheckExtrapolatedGeometry() const override;
  bool GetCheckMaximumLimits() const override;
  const VekCompareContext* GetContext() const override;
  const VekCompareResult* GetResult() const override;
  VekCompareGeometryOutcome GetOutcome() const override;
  bool GetStoreSameComparedGeometries() const override;
  int GetNumSameComparedGeometries() const override;
  void GetSameComparedGeometries(int index, const VekGeometry*& first, const VekGeometry*& second) const override;
  void SetFirstGeometry(const VekGeometry* first) override;
  void SetSecondGeometry(const VekGeometry* second) override;
  void SetGeometries(const VekGeometry* first, const VekGeometry* second) override;
  void SetCheckCurrentLimits(bool on) override;
  void SetCheckCircleMaxLimits(bool on) override;
  void SetCheckExtrapolatedGeometry(bool on) override;
  void SetCheckMaximumLimits(bool on) override;
  void SetStoreSameComparedGeometries(bool on) override;
  void ClearSameComparedGeometries() override;

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  void Dump(VekOzmOutput& out) override;
  void DumpOutput(VekOzmOutput& out) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput&) override { return VekCheckOK; }
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 1 when it compared

 private:
  // Asks the comparer. Without one, reports a null pointer and returns the neutral value.
  template <class Question>
  auto Ask(Question question) const -> decltype(question(std::declval<VekCompareGeometry&>()));
  void DumpCache(VekOzmOutput& out) const;

  std::unique_ptr<VekCompareContext> ownContext_;  // null: the caller's is in use
  VekConfigurationRef configuration_;
  std::unique_ptr<VekCompareGeometry> comparer_;
};
