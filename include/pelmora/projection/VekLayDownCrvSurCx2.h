#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "VekCrvLimits.h"
#include "VekLists.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/projection/VekLayDownCrvSur.h"

class VekCurve;
class VekMultiSurface;
class VekNearestOnSurfaces;
class VekSurLimits;
struct VekLaidStretch;

// Projects each curve on the surfaces near by and joins the branches along the whole curve.
class PELMORA_EXPORT VekLayDownCrvSurCx2 : public VekLayDownCrvSur {
 public:
  VekLayDownCrvSurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve,
                      const VekCrvLimits& onCurve, VekSurface* surface, const VekSurLimits& onSurface);
  // The surfaces are copied, not what they stand for.
  VekLayDownCrvSurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekListPtrVekCurve* curves,
                      const VekMultiSurface* surfaces);
  ~VekLayDownCrvSurCx2() override;

  void SetLayDownDistance(double distance) override { allowed_ = distance; }
  void SetExpandDomain(bool on) override { expandsDomain_ = on; }
  void SetKeepInvariantInputCurveMode(bool on) override { keepsInputs_ = on; }
  bool GetResultFlag() const override { return false; }
  void BeginningCurve() override { current_ = -1; }
  bool NextCurve() override { return ++current_ < GetNumberOfCurves(); }
  VekPCurve* GetCurve(VekSurface*& support, VekCrvLimits& limits) override;
  int GetInputCurveIndex() const override;
  double GetMaxDistance(int& curve, int& iu, int& iv) const override;
  double GetLayDownDistance(int&, int&) const override;
  double GetLayDownDistance(int&) const override;
  double GetLayDownDistance() const override;

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void DumpOutput(VekOzmOutput& out) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  static VekLayDownCrvSurCx2* Read(VekOzmStream& stream, int version);

 protected:
  int RunOperator() override;  // 1 whether or not there is a result; 0 after a null fault

 private:
  // NoStart: the first curve starts too far from the surfaces. Failed: an error ended the run.
  enum class State { Done, NoStart, NoWay, Failed };
  struct Result;
  struct Farthest {
    double distance = -1;
    int curve = -1, iu = -1, iv = -1;
  };

  int GetNumberOfCurves() const { return static_cast<int>(results_.size()); }
  VekCrvLimits GetLimits(size_t curve) const;
  void ResetResults();
  void LayDown();
  bool LayDownCurve(size_t curve, const std::vector<double>& distances, VekNearestOnSurfaces& nearest);
  void MeasureFrom(size_t curve);
  bool RunInputSolution();
  VekPCurve* FindPCurveOnSurfaces(VekCurve* curve) const;
  VekCrvLimits GetInputLimits(VekCurve* curve, const VekPCurve* image) const;
  void ExpandDomain();
  bool SelectValidRevolutionPart();
  bool CheckResultCurves();
  void Show();
  void DumpPointSets(const std::vector<VekLaidStretch>& stretches, size_t curve) const;
  std::vector<VekPCurve*> GetImages(std::vector<VekCrvLimits>& limits);

  VekConfigurationRef configuration_;
  std::vector<VekCurve*> curves_;
  std::optional<VekCrvLimits> limits_;      // of the only curve, when it was given with its surface
  std::unique_ptr<VekMultiSurface> given_;  // null when something is missing
  std::optional<double> allowed_;
  bool expandsDomain_ = false, keepsInputs_ = false;

  std::unique_ptr<VekMultiSurface> surfaces_;  // what the run works on
  std::vector<std::unique_ptr<Result>> results_;
  int current_ = -1;
  State state_ = State::Done;
  double tried_ = 0;  // the largest distance that was needed or tried
  double laid_ = -1;  // the largest distance of a curve that was laid down
  Farthest farthest_;
};
