#pragma once

#include "VekMathSystem.h"
#include "pelmora/framework/VekConfigurationRef.h"

// The base class of systems whose roots are places where offset surfaces and curves meet. The equations are the gaps
// between them.
class PELMORA_EXPORT VekOffsetMeetingSystem : public VekMathSystem {
 public:
  bool IsNull(const double* x, const double* f, double& norm, const VekMathNxNFullMatrix* J) override;
  bool IsRoot(const double* x, const double* f, double& norm, const VekMathNxNFullMatrix* J) override;

 protected:
  VekOffsetMeetingSystem(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance, int n);
  virtual double Measure(const double* f) const;  // the squared gap

 private:
  const VekConfigurationRef kept_;
};
