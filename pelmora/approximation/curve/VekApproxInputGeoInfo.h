#pragma once

#include <memory>
#include <vector>

#include "VekCrvLimits.h"
#include "VekMathInterval.h"
#include "VekPooled.h"

class VekCivilCurveEvaluatorImp;
class VekCurve;
class VekFrFApproxCutting;
class VekFrFApproxFunctionX;
class VekGeoFactory;
class VekMathFunctionX;
class VekOzmOutput;
class VekOzmStream;
class VekSoftwareConfiguration;
class VekSurface;
class VekTolerance;
struct VekReplayedInput;

// The input of a curve approximation: a curve between limits, functions over an interval, as coordinates in space or as
// u and v on a support, or an element of an alignment, which lies on a support.
class VekApproxInputGeoInfo : public VekPooled {
 public:
  VekApproxInputGeoInfo(const VekCurve* curve, const VekCrvLimits& limits, bool inSpace);
  VekApproxInputGeoInfo(std::vector<const VekMathFunctionX*> functions, const VekMathInterval& interval,
                        VekSurface* support);
  VekApproxInputGeoInfo(const VekCivilCurveEvaluatorImp* element, const VekMathInterval& interval, VekSurface* support);
  ~VekApproxInputGeoInfo();

  bool IsComplete() const;  // all that it needs is there
  const VekMathInterval& GetDomain() const { return domain_; }
  int GetOutputDimension() const { return support_ ? 2 : 3; }
  VekSurface* GetSupport() const { return support_; }  // of a result on a surface; else null
  bool HasCurve() const { return curve_ != nullptr; }
  std::unique_ptr<VekFrFApproxFunctionX> CreateFunction(bool toleranceIn3D) const;
  VekFrFApproxCutting CreateCutting(const VekTolerance& tolerance) const;

  bool IsStreamable(int version) const;
  void Write(VekOzmStream& stream, VekGeoFactory* factory, VekSoftwareConfiguration* configuration) const;
  // Null when the record holds no such input. Brings the input to the scale of the replay.
  static std::unique_ptr<VekApproxInputGeoInfo> Read(VekOzmStream& stream, VekSoftwareConfiguration* configuration,
                                                     VekReplayedInput& replay);
  void Dump(VekOzmOutput& out) const;

 private:
  const VekCurve* curve_ = nullptr;
  VekCrvLimits limits_;
  std::vector<const VekMathFunctionX*> functions_;
  std::vector<std::unique_ptr<VekMathFunctionX>> owned_;  // those read from a record, and those of an element
  const VekCivilCurveEvaluatorImp* element_ = nullptr;
  std::unique_ptr<const VekCivilCurveEvaluatorImp> ownedElement_;  // read from a record
  VekMathInterval domain_;
  VekSurface* support_ = nullptr;
};
