/*
 * Adds a constant radius to the connect tool interface, with a section that is either conical with
 * a parameter or G2.
 */
#pragma once

#include "VekIPGMConnectTool.h"

class PELMORA_EXPORT VekIPGMConstantFilletTool : public VekIPGMConnectTool {
 public:
  virtual void SetRadius(double radius) = 0;
  virtual double GetRadius() = 0;
  virtual void SetConicalSection(double parameter) = 0;
  virtual void SetG2Section() = 0;
  virtual double GetConicParameter() = 0;
};

inline constexpr GUID IID_VekIPGMConstantFilletTool = VekMakeInterfaceId("VekIPGMConstantFilletTool");
