#pragma once

#include <memory>
#include <vector>

#include "VekMathPoint.h"
#include "VekMathVector.h"

class VekPatchBlock;
class VekSurLimits;
class VekSurface;

// Cuts a surface into pieces with bounds, so that searches can skip the pieces that hold no solution. Blocks of patches
// have boxes. A patch is cut into cells: each has the surface's expansion about its middle to the third order, and
// bounds on how far the surface deviates from it.
//
// Pieces are made at first use and kept until the surface changes.
class VekSurfacePieces {
 public:
  enum Side { kLowU = 1, kHighU = 2, kLowV = 4, kHighV = 8 };
  struct Block {
    VekMathVector axes[3];  // of its box
    double low[3], high[3];
    int first[2], last[2];         // patches within the limits
    const VekPatchBlock* patches;  // the surface keeps it
    bool hasBox;
    int part = -1;                     // the first of its two parts
    int cell = -1;                     // of a single patch
    signed char goesOn[2] = {-1, -1};  // -1: not known yet
  };
  // In units that make it the square [-1, 1]^2, S(s, t) = c + a s + b t + e s^2 + f s t + g t^2 + the cubic part +
  // rest.
  struct Cell {
    double low[2], high[2], middle[2], half[2];
    double box[3][2];          // where the surface is; the expansion may reach farther
    double tangents[2][3][2];  // the ranges of its derivatives by u and v
    VekMathPoint c;
    VekMathVector a, b, e, f, g, cubic[4];  // sss, sst, stt, ttt
    double aa, ab, bb, twists[4];           // products of the above: what S^2 / 2 has of the third order by itself
    // Bounds how far half the squared distance to a point, and its first and second derivatives (ss, st, tt), differ
    // over the cell from those of the expansion to the third order: a constant, and a factor of the distance of c.
    double value[2], slope[2][2], bend[3][2];
    int patch[2];
    int part = -1;         // the first of its two parts; -1: not split yet
    unsigned char edges;   // sides along which the surface has a crease
    unsigned char points;  // sides that have shrunk to one point
    bool splitsU;
    bool isRift = false;  // as narrow as numbers allow, with the surface torn inside: nothing of the surface is left
    // Bounds how far the surface, and its derivative by s or t, deviate from those of the expansion.
    double GetRest() const { return value[1]; }
    double GetRestOfSlope(int direction) const { return slope[direction][1]; }
    bool HasSlopes() const { return slope[0][1] < kUnknown && slope[1][1] < kUnknown; }
    static constexpr double kUnknown = 1e150;  // as a bound
  };

  // Of a basic surface, mostly within the given limits.
  VekSurfacePieces(const VekSurface& surface, const VekSurLimits& limits);

  void Cover(const double low[2], const double high[2]);  // going beyond the former limits discards all pieces
  // About how long the parts are that the pieces will be compared with. Pieces of a strip may stay as long when these
  // are far longer than it is wide. To be called before the first search.
  void SetLengthOfOthers(double length) { lengthOfOthers_ = length; }
  // Of length 1: the search compares heights along it only. To be called before the first search.
  void CountOnlyAlong(const VekMathVector& direction) { only_ = direction; }
  bool Prepare();  // before each search; true when the surface has changed
  // Cells have indices from 0 on, blocks below 0; kAll is the block of all patches.
  static constexpr int kAll = -1;
  const Block& GetBlock(int index) const { return blocks_[static_cast<size_t>(-1 - index)]; }
  const Cell& GetCell(int index) const {  // stays where it is until the next Cover or Prepare
    return chunks_[static_cast<size_t>(index) / kChunk][static_cast<size_t>(index) % kChunk];
  }
  // Whether no point of a ball has a foot on a block: see VekPatchBlock.
  bool HasNoFeet(int block, const VekMathPoint& center, double radius, int held = -1,
                 const VekMathVector* sides = nullptr) const;
  // Whether the surface goes on smoothly beyond both ends of a block along a direction, within the limits.
  bool GoesOn(int block, int direction);
  // Returns how many parts a piece has: 2 halves, 1 for a block of a single patch, 0 when it is too small.
  int Split(int index, int parts[2]);
  long GetNumberOfEvaluations() const { return evaluations_; }  // of the surface at a place, since the beginning
  unsigned GetGeneration() const { return generation_; }        // changes when all pieces are made anew

 private:
  // Whether the tangents along a direction turn at the border between a patch and the next one. Where knots leave that
  // open, they are compared from `low` to `high` of the other parameter.
  bool HasCrease(int direction, const int patch[2], double border, double low, double high);
  double GetLow(int direction, int patch) const;  // within the limits; that of the next patch is its high end
  Cell& GetOwnCell(int index) { return const_cast<Cell&>(GetCell(index)); }
  bool IsSliver(int direction, double from, double to) const;
  int AddBlock(const VekPatchBlock& patches);
  int AddCellOfPatch(const int patch[2]);
  int AddCell(const int patch[2], const double low[2], const double high[2], int edges, int points);
  bool IsPoint(const int patch[2], const double low[2], const double high[2], int direction, double border);

  const VekSurface& surface_;
  std::vector<Block> blocks_;
  static constexpr size_t kChunk = 16;
  std::vector<std::unique_ptr<Cell[]>> chunks_;  // of cells
  size_t count_ = 0;                             // of cells
  double low_[2], high_[2];                      // what they cover
  double lengthOfOthers_ = 0;                    // 0: not known
  VekMathVector only_;                           // null: all directions count
  int firstPatch_[2], lastPatch_[2];             // within that
  std::vector<double> leaps_[2];                 // lines of constant u, v at which the surface is torn
  unsigned changes_;                             // of the surface that they are made from
  long evaluations_ = 0;
  unsigned generation_ = 0;
};
