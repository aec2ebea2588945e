#pragma once

#include <memory>

#include "VekMathCombinedFunctionX.h"
#include "VekMathParts.h"
#include "pelmora/framework/VekConfigurationRef.h"

// The base class of equations for a point P and a curve C(t). The curve is given by its coordinate functions, which are
// borrowed; a deep copy owns its own.
class PELMORA_EXPORT VekEquationPtCrv : public VekMathCombinedFunctionX {
 public:
  VekEquationPtCrv& operator=(const VekEquationPtCrv&) = delete;

  int GetDirectComponents(int n, const VekMathFunctionGeneral** components) const override;
  short GetStreamDomainType(char* domain) const override;
  void Stream(VekMathStream& stream, const char* label = "") const override;
  bool _IsStreamable(int version, bool& answer) const override;

  VekMathFunctionX* DeepDuplicate() const override { return DeepDuplicateWithTol(nullptr); }
  VekMathFunctionX* DeepDuplicateWithTol(const VekTolerance* tolerance) const override;

 protected:
  VekEquationPtCrv(VekSoftwareConfiguration* configuration, const double point[3], const VekMathFunctionX* x,
                   const VekMathFunctionX* y, const VekMathFunctionX* z, const VekTolerance& tolerance,
                   short streamType);
  VekEquationPtCrv(const VekEquationPtCrv&) = default;

  // The same equation on the same functions, as a constructor makes it.
  virtual VekEquationPtCrv* Renew(const VekTolerance& tolerance) const = 0;
  bool IsComplete() const {  // whether all functions were given; reports it when not
    if (!isComplete_) VekOzmnull();
    return isComplete_;
  }

  struct Record {
    double point[3];
    std::unique_ptr<VekMathFunctionX> x, y, z;
  };
  static bool ReadRecord(VekMathStream& stream, const VekTolerance& tolerance, Record& record);

  VekMathParts<VekMathFunctionX> c_;  // x, y, z
  double p_[3];
  VekConfigurationRef configuration_;

 private:
  bool isComplete_;
  short streamType_;
};
