#pragma once

#include "VekPooled.h"

// The definition of a procedural surface. A created surface owns its definition.
class PELMORA_EXPORT VekProcSurfaceDef : public VekPooled {
 public:
  virtual ~VekProcSurfaceDef();
  virtual int GetKind() const = 0;  // 1 moves the points of the support, 2 re-expresses its parameters
};
