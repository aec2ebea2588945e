/*
 * Holds the settings of a chamfer: its type, two values, the configuration and status flags. The
 * values in use and the original ones have separate accessors, so both pairs can be read.
 */
#pragma once

#include "VekIPGMConnectTool.h"

class VekSoftwareConfiguration;

// The protected interface of VekChamferTool, whose header describes each operation.
class PELMORA_EXPORT VekIPGMChamferTool : public VekIPGMConnectTool {
 public:
  virtual double GetFirstValue() const = 0;
  virtual double GetSecondValue() const = 0;
  virtual void SetConfig(VekSoftwareConfiguration* configuration) = 0;
  virtual void SetType(int type) = 0;
  virtual void SetFirstValue(double value) = 0;
  virtual void SetSecondValue(double value) = 0;
  virtual void SetBadShapeStaus(bool status) = 0;
  virtual bool GetBadShapeStatus() const = 0;
  // Takes no argument, and no function declared here leaves this mode again.
  virtual void SetApproxChamferMode() = 0;
  virtual bool GetStatusOfApproxChamferMode() const = 0;
  virtual void SetOriginalChamferValues(double first, double second) = 0;
  virtual void GetOriginalChamferValues(double& first, double& second) const = 0;
};

inline constexpr GUID IID_VekIPGMChamferTool = VekMakeInterfaceId("VekIPGMChamferTool");
