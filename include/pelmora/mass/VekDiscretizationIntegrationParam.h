#pragma once

#include <vector>

#include "VekPooled.h"

// A place at which a function is kept, with its value there and its integral up to there, once they are known.
class PELMORA_EXPORT VekDiscretizationIntegrationParam : public VekPooled {
 public:
  enum ParamType {
    kNone = 0,
    kPlain = 1,
    kConvexToConcave = 2,
    kConcaveToConvex = 3,
    kMinimum = 4,
    kMaximum = 5,
    kFirstMinimum = 6,
    kOuterExtremum = 7,  // the first one when it is a maximum, and the last one
    kBound = 8
  };

  VekDiscretizationIntegrationParam() = default;
  VekDiscretizationIntegrationParam(double parameter, ParamType type) : parameter_(parameter) { AddType(type); }
  VekDiscretizationIntegrationParam(double parameter, double value, double integral, ParamType type)
      : VekDiscretizationIntegrationParam(parameter, type) {
    SetEval(value), SetIntegral(integral);
  }

  double GetParameter() const { return parameter_; }
  bool GetEval(double& value) const { return hasEval_ && (value = eval_, true); }
  bool GetIntegral(double& value) const { return hasIntegral_ && (value = integral_, true); }
  void SetEval(double value) { eval_ = value, hasEval_ = true; }
  void SetIntegral(double value) { integral_ = value, hasIntegral_ = true; }
  ParamType GetType(int i = 0) const { return i >= 0 && i < static_cast<int>(types_.size()) ? types_[i] : kNone; }
  bool IsType(ParamType type) const;
  // Takes over what this node lacks from another one at the same place, and any other type in place of kPlain. Of two
  // places the one that is not plain stays. False when the other node is not taken.
  bool Merge(const VekDiscretizationIntegrationParam& other);

 private:
  void AddType(ParamType type);

  double parameter_ = 0, eval_ = 0, integral_ = 0;
  bool hasEval_ = false, hasIntegral_ = false;
  std::vector<ParamType> types_;  // why the node is there, the first reason first
};
