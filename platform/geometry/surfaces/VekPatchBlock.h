#pragma once

#include <functional>
#include <memory>

#include "PelmoraExport.h"
#include "VekMathBox.h"
#include "VekMathVector.h"
#include "VekPublished.h"

class VekMathInterval;
class VekMathPoint;
class VekSurface;

// A rectangle of the patches of a surface, with bounds that let searches pass over all of it. Halves of it, and of
// these, down to single patches, are made at first use, which is safe in several threads. When the limits of the
// surface leave nothing of a block, its bounds are not numbers.
class PELMORA_EXPORT VekPatchBlock {
 public:
  struct Box {
    VekMathVector axes[3];
    double low[3], high[3];  // of S * axis
  };

  // The box of those patches that were measured, and the hull of the others.
  struct Measured {
    VekMathBox box, others;
  };

  VekPatchBlock(const VekSurface& surface, const int first[2], const int last[2]);

  int GetFirst(int direction) const { return first_[direction]; }
  int GetLast(int direction) const { return last_[direction]; }
  bool IsSinglePatch() const { return first_[0] == last_[0] && first_[1] == last_[1]; }
  const VekPatchBlock& GetHalf(int which) const;  // 0 or 1, of more than one patch

  const VekMathBox& GetHull() const;  // along the axes of the model, quick to make; empty where nothing is left
  const Box& GetBox() const;
  VekMathInterval GetExtent(const VekMathVector& direction) const;  // of S * direction, by the box
  // Whether no perpendicular of the surface in it passes a ball, or comes near: then no point of the ball has a foot
  // there. With `held` 0 or 1, that parameter is fixed, and only the direction along its line counts. With three
  // `sides`, the ball moves so far to and fro along each.
  bool HasNoFeet(const VekMathPoint& center, double radius, int held = -1, const VekMathVector* sides = nullptr) const;
  bool MayHaveNormal(const VekMathVector& normal) const;                  // a unit vector, of either sense
  VekMathInterval GetNormalExtent(const VekMathVector& direction) const;  // of the unit normals, along a unit vector

  const VekPublished<Measured> measured;  // for who measures patches
  // What somebody finds out about the patches within a tolerance, as the shape that they were meant to be: only for the
  // first time, if there are few tolerances. Of several threads that ask at once, each may have to find it.
  std::shared_ptr<const void> Recall(double tolerance, const std::function<std::shared_ptr<const void>()>& find) const;

 private:
  struct Tangents {  // Su and Sv: each coordinate may be so far from the middle
    VekMathVector middle[2], reach[2];
  };
  const Tangents& GetTangents() const;
  void AddExtents(const VekMathVector* axes, VekMathInterval* extents) const;

  struct Finding {
    double tolerance;
    std::shared_ptr<const void> what;
  };

  const VekSurface& surface_;
  int first_[2], last_[2];
  VekPublished<VekMathBox> hull_;
  VekPublished<Box> box_;
  VekPublished<Tangents> tangents_;
  VekPublished<VekPatchBlock> halves_[2];
  VekPublished<Finding> findings_[3];
};
