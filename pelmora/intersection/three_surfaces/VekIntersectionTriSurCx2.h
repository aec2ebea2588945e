#pragma once

#include "VekIntersectionTriSurImp.h"

// The common point of three planes in closed form. Planes that are parallel may still share a border: these are
// searched like other surfaces.
class VekIntersectionTriSurCx2 : public VekIntersectionTriSurImp {
 public:
  using VekIntersectionTriSurImp::VekIntersectionTriSurImp;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

 protected:
  int RunOperator() override;
};
