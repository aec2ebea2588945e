#pragma once

#include "VekIOzmVirtual.h"

class VekGeoFactory;
class VekString;

// The public interface of an operator. Every call is forwarded to the operator's operation of that name.
class PELMORA_EXPORT VekIOzmOperator : public VekIOzmVirtual {
 public:
  virtual int Run() = 0;
  virtual VekGeoFactory* GetFactory() const = 0;
  virtual const VekString* GetOperatorId() = 0;
  virtual void SetOperatorId(VekString id) = 0;
};

inline constexpr GUID IID_VekIOzmOperator = VekMakeInterfaceId("VekIOzmOperator");
