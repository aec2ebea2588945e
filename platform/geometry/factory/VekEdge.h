#pragma once

#include "VekCell.h"
#include "VekCrvParam.h"
#include "VekGeometryUse.h"
#include "VekLists.h"

// A part of a curve that bounds faces, usually of an edge curve that has a p-curve on each of them.
class PELMORA_EXPORT VekEdge : public VekCell {
 public:
  static constexpr unsigned kType = 0x8011005;
  VekEdge(VekGeoFactory* holder, VekCurve* curve, const VekCrvParam& start, const VekCrvParam& end);

  VekCurve* GetCurve(short* orientation = nullptr) const;  // +1: the edge runs with growing parameter, start to end
  void GetParams(VekCrvParam& start, VekCrvParam& end) const { start = start_, end = end_; }  // start may exceed end
  VekPCurve* GetPCurve(const VekSurface* surface = nullptr) const;                            // null: the first
  void GetFaces(const VekBody* body, VekListPtrVekFace& faces) const;  // around the edge, in the order of the body

  int GetDimension() const override { return 1; }
  unsigned GetType() const override { return kType; }
  int IsATypeOf(unsigned typeId) const override { return typeId == kType || VekCell::IsATypeOf(typeId); }
  const char* IsA() const override { return "VekEdge"; }
  void GetBoundingBox(VekMathBox& box) const override;
  void Write(VekGeometryWriter& out) const override;
  void VisitReferences(VekReferenceVisitor& visitor) const override;

 private:
  VekGeometryUse<VekCurve> curve_;
  VekCrvParam start_, end_;
};
