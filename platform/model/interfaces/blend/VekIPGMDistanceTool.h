#pragma once

#include "VekIPGMVirtual.h"

class VekCompositeLaw;

// The protected interface of VekDistanceTool, whose header describes each operation.
class PELMORA_EXPORT VekIPGMDistanceTool : public VekIPGMVirtual {
 public:
  virtual short GetType() const = 0;
  virtual VekCompositeLaw* GetCompositeLaw() const = 0;
  virtual VekCompositeLaw* GetLaw() const = 0;  // the same one
  virtual short GetSide() const = 0;
  virtual void SetSide(short side) = 0;
};

inline constexpr GUID IID_VekIPGMDistanceTool = VekMakeInterfaceId("VekIPGMDistanceTool");
