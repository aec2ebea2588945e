#pragma once

#include <vector>

#include "VekBoxTree.h"
#include "VekPageList.h"
#include "VekRange.h"

class VekPatchBlock;
class VekSurface;
class VekSurLimits;

struct VekRange3 {
  VekRange c[3];
};
inline VekRange3 Cross(const VekRange3& a, const VekRange3& b) {
  return {{a.c[1] * b.c[2] - a.c[2] * b.c[1], a.c[2] * b.c[0] - a.c[0] * b.c[2], a.c[0] * b.c[1] - a.c[1] * b.c[0]}};
}
inline VekRange Dot(const VekRange3& a, const VekRange3& b) {
  return a.c[0] * b.c[0] + a.c[1] * b.c[1] + a.c[2] * b.c[2];
}
inline VekRange3 Mix(double f, const VekRange3& a, double g, const VekRange3& b) {
  return {{f * a.c[0] + g * b.c[0], f * a.c[1] + g * b.c[1], f * a.c[2] + g * b.c[2]}};
}
inline VekRange3 operator+(const VekRange3& a, const VekRange3& b) { return Mix(1, a, 1, b); }

// A part of a patch: the surface there is P + Su du + Sv dv up to `bend`, its derivatives known up to a radius.
struct VekSurfaceCell {
  int i, j;           // patch
  double c[2], h[2];  // centre, half widths
  double P[3];        // at the centre
  double low[3], high[3];
  double bend[3];
  VekRange3 first[2], second[3];
  double size[2];       // half lengths in space along u and v
  double need[2];       // how much is gained by halving it there
  bool isTube;          // so long that only halves across its width lead anywhere
  bool isRift = false;  // as narrow as numbers allow, with the surface torn inside: nothing of the surface is left
  int continuity = -1;  // of the surface in the patch
  int exact = -1;       // its VekSurfaceBend
  int part = -1;        // whose enclosures these are
};

// Needed only for detailed checks: a part's second derivatives at the centre, and its third ones up to a radius.
struct VekSurfaceBend {
  bool isFlat = true;  // all of them are 0
  double second[3][3];
  VekRange3 third[4];
};

// How far two parts stay from each other at least, as enclosures show. Ends with the first proof of `enough`.
double GetLeastDistance(const VekSurfaceCell& a, const VekSurfaceCell& b, double enough);
inline bool AreApart(const VekSurfaceCell& a, const VekSurfaceCell& b, double margin) {
  return GetLeastDistance(a, b, margin) > margin;
}
bool AreApart(const VekSurfaceCell& a, const VekMathBox& box, double margin);

// The patches of a surface, or of one line on it, and their halves, each made at first use. For complete searches.
class VekSurfaceCells {
 public:
  // With `fixed` 0 or 1 only the line at the value of that parameter.
  VekSurfaceCells(const VekSurface* surface, const VekSurLimits& limits, int fixed = -1, double value = 0);

  int GetSize() const { return static_cast<int>(known_.size()); }  // how many patches: they are the first cells
  // The patches of two surfaces, or of a line, that come within a distance of each other. Others are hardly looked at.
  static std::vector<VekBoxTree::Pair> FindNear(VekSurfaceCells& a, VekSurfaceCells& b, double distance);
  const VekSurfaceCell& operator[](int i) { return Get(i); }
  const VekSurfaceBend& GetBend(int i);
  int GetChildren(int i);  // the first; the second follows it
  // Whether some of a part lies between these values. That needs no evaluation of the surface.
  bool Reaches(int i, const double low[2], const double high[2]);
  // Parts are halved across the direction in which they bend, not across the longer one: then a cylinder in a slightly
  // wider one stays whole along its axis.
  void HalveBends() { halvesBends_ = true; }
  // Searches halve thousands of places at once, and their enclosures would fill the memory. When there are many, a
  // search can give up those of all halves but the needed ones. They are made again when asked for.
  bool HasMany() const { return cells_.size() - spareCells_.size() > many_; }
  void KeepOnly(const std::vector<int>& needed);

 private:
  struct Patch {
    int i, j;
    double c[2], h[2];
  };
  struct Part : Patch {
    int child = -1;  // the first of two
    int cell = -1;   // its enclosures, if they are known
    bool isPatch = false;
  };
  bool Clip(Patch& patch, bool* isOutside = nullptr) const;  // false where nothing of it lies within the limits
  void DropEmptyRows();
  Patch GetPatch(int i) const;
  VekMathBox GetBox(int i);  // of a patch, or of the line in it
  bool IsBeside(const VekPatchBlock& block) const;
  bool HasHull(const VekPatchBlock& block) const;
  size_t Find(int i);  // the place of a part in the list
  VekSurfaceCell& Get(int i) {
    const size_t place = Find(i);
    const int cell = parts_[place].cell;
    return cell < 0 ? Enclose(place) : cells_[static_cast<size_t>(cell)];
  }
  VekSurfaceCell& Enclose(size_t place);
  int FindLessHalved(const VekSurfaceCell& cell);  // along which parameter
  void Fill(VekSurfaceCell& cell) const;
  void MeasureRift(VekSurfaceCell& cell) const;

  const VekSurface* const surface_;
  const double resolution_;
  int firstPatch_[2], lastPatch_[2];
  double low_[2], high_[2];
  int fixed_;
  bool reachesOut_[2][2] = {};    // the limits go on beyond the low or high end of the surface along u, v
  std::vector<int> known_;        // the part of each patch, or -1: many are never looked at closely
  std::vector<double> leaps_[2];  // lines of constant u, v at which the surface is torn
  bool halvesBends_ = false;
  VekPageList<Part> parts_;
  VekPageList<VekSurfaceCell> cells_;
  VekPageList<VekSurfaceBend> bends_;
  static constexpr size_t kMany = 10000;
  size_t many_ = kMany;
  std::vector<int> spareCells_, spareBends_;
};
