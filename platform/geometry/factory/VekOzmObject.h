#pragma once

#include "VekOzmVirtual.h"

class VekGeometry;

// The implementation behind a geometry. Every geometry is its own implementation, so that unwrapping costs one test.
class PELMORA_EXPORT VekOzmObject : public VekOzmVirtual {
 public:
  static constexpr unsigned kRemoved = 0x10000000;  // the state bit of an object that is gone

  virtual const char* IsA() const = 0;
  virtual unsigned GetState() const { return 0; }
  virtual int GetUseCount() const { return 1; }  // above 0 while alive, 0 once removed
  virtual VekGeometry* GetFace() const { return nullptr; }
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
};
