#pragma once

#include "VekIOzmVirtual.h"

class VekCompositeLaw;

// The public interface of VekDistanceTool, whose header describes each operation.
class PELMORA_EXPORT VekIOzmDistanceTool : public VekIOzmVirtual {
 public:
  virtual short GetType() const = 0;
  virtual VekCompositeLaw* GetCompositeLaw() const = 0;
  virtual short GetSide() const = 0;
};

inline constexpr GUID IID_VekIOzmDistanceTool = VekMakeInterfaceId("VekIOzmDistanceTool");
