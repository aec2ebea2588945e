#pragma once

#include "VekIPGMVirtual.h"
#include "VekOzmOperator.h"

class VekIPGMTopOperator;

// The protected interface of an operator. Every call goes to the operator's own operation of that name.
class PELMORA_EXPORT VekIPGMOperator : public VekIPGMVirtual {
 public:
  virtual int Run() = 0;
  virtual VekGeoFactory* GetFactory() const = 0;
  virtual const VekString* GetOperatorId() = 0;
  virtual void SetOperatorId(VekString id) = 0;
  virtual void EnableInterrupt(VekInterruptFunction interrupt) = 0;
  virtual VekSoftwareConfiguration* GetSoftwareConfiguration() const = 0;
  virtual VekIPGMTopOperator* IsTopological() = 0;
  virtual void DefineFactory(VekGeoFactory* factory) = 0;
  virtual unsigned int GetSessionIdentifier() = 0;
  virtual void SetWarningMode(VekOzmWarning mode) = 0;
  virtual VekOzmWarning GetWarningMode() = 0;
  virtual void GetResultStatus(short& first, short& second) const = 0;
  virtual void SetResultStatus(short first, short second) = 0;
  virtual short GetNumberOfReplay() = 0;
  virtual VekExtGeoOperator* GetExtensible(unsigned char create) const = 0;  // made when `create` is not 0
  virtual int DumpObjects(unsigned int level, VekechAttribute* attribute, VekechSet* set) = 0;
};

inline constexpr GUID IID_VekIPGMOperator = VekMakeInterfaceId("VekIPGMOperator");
