#pragma once

#include <array>
#include <vector>

#include "VekReflectPlane.h"
#include "VekReflectRidges.h"

// Finds places on every reflect line of a surface.
//
// The equation and its slopes are bounded over pieces of each patch. A piece where it cannot vanish is dropped; one
// that a single line crosses from side to side gives a place on that line; everything else is halved, down to the
// resolution. So lines are found that touch no border, however small their loops are.
class VekReflectStarts {
 public:
  VekReflectStarts(const VekReflectPlane& plane, bool isOpposite);

  std::vector<std::array<double, 2>> places;
  std::vector<std::array<double, 2>> besides;  // on borders that a line misses by a little
  bool isComplete = true;                      // false: the work allowed ended before
  int regions = 0;                             // patches, or parts of them, that have the angle everywhere
  std::vector<VekMathIntervalND> parts;        // those of them that are whole patches
  bool isRegion = false;                       // the whole surface has it
  bool isTouched = false;                      // somewhere the angle reaches the wanted one without a slope
  std::vector<VekReflectTouch> touches;        // where it does, but for borders of patches
  std::vector<VekSmoothCell> reached;          // patches that are no parts, and may have the wanted angle somewhere
  bool isRidge;  // the wanted angle is that of the light along the normal: the equation has no slope, and nothing was
                 // searched

 private:
  struct Cell {
    const VekSmoothCell* patch;
    double low[2], high[2];
  };
  struct Bounds;
  Bounds Enclose(const Cell& cell) const;
  bool EncloseTurned(const Cell& cell, Bounds& bounds) const;
  int FindSignBesidePole(const Cell& cell, const VekMathInterval* jet) const;
  bool IsAtPole(const VekSmoothCell& patch, int k, bool isHigh) const;
  void FindCrossedPoles();
  bool IsBesideCrossedPole(const Cell& cell) const;
  double Eval(const VekSmoothCell& patch, const double* x, double* size = nullptr) const;
  bool IsNull(const VekSmoothCell& patch) const;
  bool IsNull(const Cell& cell, double noise) const;
  void AddPlaceIfCrossed(const Cell& cell);
  bool IsTouched(const Cell& cell, const double* sizes) const;
  bool LeavesRegion(const VekSmoothCell& patch, int k, bool high, double strip) const;
  void Treat(const Cell& cell);
  void AddTouch(const Cell& cell, const Bounds& bounds);
  void Halve(const Cell& cell, const Bounds& bounds);
  void Halve(const Cell& cell, int k);
  bool LeapsAt(const VekSmoothCell& patch, const double* x) const;
  bool FindRoot(const VekSmoothCell& patch, const double* a, const double* b, double* x) const;
  void AddPlace(const Cell& cell, int steep, const double* from, const double* to);

  const VekReflectPlane& plane_;
  const double cosine_;
  std::vector<VekSmoothCell> patches_;                            // inside the domain
  std::vector<bool> isMeridian_;                                  // of each patch, whether it is a turned meridian
  double touchSize_;                                              // of pieces that may be taken for touched
  double besidePole_[2][2] = {{-1e300, 1e300}, {-1e300, 1e300}};  // beyond these, lines only run into a pole
  std::vector<Cell> waiting_;
};
