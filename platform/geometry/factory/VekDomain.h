#pragma once

#include <vector>

#include "VekCell.h"
#include "VekGeometryUse.h"
#include "VekLists.h"

class VekSurLimits;

// A chain or sheet of cells: the shell of a body, a loop of a face, or a wire.
class PELMORA_EXPORT VekDomain : public VekCell {
 public:
  static constexpr unsigned kType = 0x8013005;
  struct Member {
    VekGeometryUse<VekCell> cell;
    short orientation = 1;
  };
  // For readers and copies only; callers use VekBody::AddDomain and VekFace::AddLoop.
  VekDomain(VekGeoFactory* holder, int dimension, int outer, std::vector<Member> members);

  int GetNumberOfCells() const { return static_cast<int>(members_.size()); }
  VekCell* GetCell(int rank, short* orientation = nullptr) const;   // null outside 1 .. number
  void GetNumberOfCells(int counts[4]) const;                       // by dimension, cells of faces included, each once
  void GetAllCells(int dimension, VekListPtrVekCell& cells) const;  // appends, each once, in order of meeting
  int IsOuter() const { return outer_; }                            // of a face's loops exactly one is
  VekFace* AddFace(VekSurface* surface, const VekSurLimits& limits, short orientation);
  // `orientation`: -1 when the loop passes the edge from end to start. An edge of the same body on the same curve
  // between the same ends is taken again, so that faces share it. On a seam one edge occurs twice in a loop.
  VekEdge* AddEdge(VekCurve* curve, const VekCrvParam& start, const VekCrvParam& end, short orientation);

  int GetDimension() const override { return dimension_; }
  unsigned GetType() const override { return kType; }
  int IsATypeOf(unsigned typeId) const override { return typeId == kType || VekCell::IsATypeOf(typeId); }
  const char* IsA() const override { return "VekDomain"; }
  void GetBoundingBox(VekMathBox& box) const override;
  void Write(VekGeometryWriter& out) const override;
  void VisitReferences(VekReferenceVisitor& visitor) const override;

 private:
  friend class VekBody;
  friend class VekFace;
  int dimension_, outer_;
  std::vector<Member> members_;
  VekBody* body_ = nullptr;  // whose edges may be shared; cleared when the body goes
};
