#pragma once

#include "VekGeometry.h"

// An element of a body: edge, face, or a group of them. Ranks count from 1, orientations are +1 or -1.
class PELMORA_EXPORT VekCell : public VekGeometry {
 public:
  static constexpr unsigned kType = 0x8010004;
  int IsATypeOf(unsigned typeId) const override { return typeId == kType || VekGeometry::IsATypeOf(typeId); }
  virtual int GetDimension() const = 0;  // 1 edges, 2 faces; a domain has that of its cells
  VekMathBox GetBox() const;             // as GetBoundingBox

 protected:
  using VekGeometry::VekGeometry;
};
