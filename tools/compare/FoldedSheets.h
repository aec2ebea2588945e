#pragma once

#include <string>
#include <vector>

#include "VekMathPoint.h"

class VekGeoFactory;
class VekSurface;

// A sheet of flat walls, as bent from metal: the corners of a grid. The walls between them have four corners each.
// Rounded folds consist of narrow walls.
struct FoldedSheet {
  struct Bend {
    static constexpr int kWalls = 12;
    int first;                        // of the columns at its walls
    double weight;                    // of the poles, where the walls beside it would meet
    std::vector<VekMathPoint> poles;  // one for each row
  };

  // The values of a parameter at the columns (0) or rows (1).
  std::vector<double> GetParams(int direction) const;
  const VekMathPoint& At(int i, int j) const { return corners[static_cast<size_t>(j * columns + i)]; }
  VekMathPoint& At(int i, int j) { return corners[static_cast<size_t>(j * columns + i)]; }

  int columns = 0, rows = 0;  // of corners
  std::vector<VekMathPoint> corners;
  std::vector<Bend> bends;  // in the order of the columns
  enum Form {
    kNurbs,
    kPart,      // of a NURBS surface that goes on beyond the first and the last row
    kExtruded,  // the first row drawn out
    kPlane,
  } form = kNurbs;
};

// What two folded sheets share by the rules of polygons.
struct SharedWalls {
  static constexpr double kRounding = 1e-6;  // places closer than this are the same corner
  static constexpr double kMeant = 0.01;     // what people draw is at least as wide

  int regions = 0;              // parts that hang together without crossing the seam of a closed sheet
  double area = 0, border = 0;  // of all regions: their area, and the length of their outer borders
  double length = 0;            // of the lines in which the sheets meet elsewhere, and of the borders of holes
  bool hasHoles = false;
  bool isClear = true;                                   // false when a gap or an overlap is too small to be meant
  std::vector<std::vector<VekMathPoint>> pieces, lines;  // what one wall shares with another one
};
SharedWalls FindSharedWalls(const FoldedSheet& first, const FoldedSheet& second);
// Whether typed corners leave what is shared as it was drawn: where walls are one, the gap between them stays within
// the resolution, and so does the overlap of walls that end at each other. `shifts`: the way of each corner.
bool AreStillShared(const FoldedSheet* drawn, const FoldedSheet* shifts);

// Two folded sheets as people draw them, and what they share. The same number gives the same ones. From kRounded on,
// the same sheets come again, with rounded folds.
struct FoldedPair {
  static constexpr int kRounded = 1000000;
  static constexpr int kPositions = 5, kPrecisions = 6;
  static const std::vector<std::string>& Kinds();
  static const char* const kPositionNames[kPositions];
  static constexpr int kDecimals[kPrecisions] = {3, 4, 5, 6, 7, 15};  // of the corners; 15: all digits

  explicit FoldedPair(int number);

  int kind, position, decimals;
  FoldedSheet sheets[2];  // in place, with the corners as typed
  SharedWalls shared;     // in place, but by the corners as drawn
};

VekSurface* MakeSurface(VekGeoFactory* factory, const FoldedSheet& sheet);
