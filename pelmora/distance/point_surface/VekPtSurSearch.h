#pragma once

#include <functional>
#include <optional>
#include <utility>
#include <vector>

#include "VekMathPoint.h"
#include "VekMathVector.h"
#include "VekTouchingCells.h"
#include "pelmora/framework/VekSurfacePieces.h"

class VekNurbsSurface;
class VekOzmOperator;
class VekSurLimits;
class VekSurface;

// A place of a surface near a point.
struct VekPtSurPlace {
  double at[2] = {0, 0};  // global parameters
  int patch[2] = {1, 1};
  double squareDistance = 0;
};

// The nearest places of a surface to points, found by leaving out what cannot hold one.
//
// For a given point each piece of the surface has a bound of the distance, and a cell also of its first and second
// derivatives, without evaluating anything. A cell is done when the distance runs downhill out of it, when nothing in
// it can be nearer than a known place, or when the distance is convex over it: then it holds one minimum, which Newton
// steps reach. Everything else is halved.
//
// About a centre of curvature the distance hardly varies, and the bounds of the pieces are too coarse for it. When such
// a place is met, the distance itself is expanded over the pieces that are left.
//
// The pieces do not depend on the point and are kept: near earlier points, a new one costs a few evaluations.
class VekPtSurSearch {
 public:
  // For places of a basic surface, mostly within the given limits.
  VekPtSurSearch(const VekSurface& surface, const VekSurLimits& limits);

  // The rectangle of parameters in which places count, and the distance up to which they count.
  void SetLimits(const double low[2], const double high[2]);
  void SetMaxDistance(double distance) { maxDistance_ = distance; }

  // The nearest place; if several are equally near, the first one by u and v, unless there are very many. False when
  // there is none within the distance.
  bool FindNearest(const VekMathPoint& point, VekPtSurPlace& nearest);
  // The place to which the distance falls from a start: that on the same sheet of a folded surface, though another may
  // be nearer. Where this leads to no minimum, or beyond the distance, the nearest place.
  bool FindFrom(const VekMathPoint& point, const double start[2], VekPtSurPlace& place);
  // Every place with a neighbourhood in the limits that is nowhere nearer. Where these places form a line or an area,
  // one of them stands for all. They are kept until the next search.
  const std::vector<VekPtSurPlace>& FindAll(const VekMathPoint& point);
  // Every place whose normal leads to the point, farthest ones and saddles too, patch by patch; where the limits leave
  // no room in a direction, only the other one counts. Poles can be among them from which nothing is perpendicular.
  // Where feet form a line or an area, one of them stands for all. They are kept until the next search.
  const std::vector<VekPtSurPlace>& FindFeet(const VekMathPoint& point);
  // Whether all places between two feet are feet as well, up to the given length.
  bool IsOneFoot(const VekPtSurPlace& a, const VekPtSurPlace& b, double same);
  // Whether a place of the last search is where it is because the limits end there. Creases and cusps within them, and
  // seams at which the surface closes, cut nothing off.
  bool IsCutOff(const VekPtSurPlace& place);
  // Sorts places, the nearest one last, and of those that are equally near the first one by u and v.
  void SortForLast(std::vector<VekPtSurPlace>& places) const;
  // Whether the last search went as far as it should; otherwise something nearer may exist.
  bool IsComplete() const { return isComplete_; }
  // Evaluations of the surface at a place, since the beginning; and pieces visited by the last search.
  long GetNumberOfEvaluations() const { return evaluations_ + pieces_.GetNumberOfEvaluations(); }
  long GetNumberOfVisits() const { return visits_; }

 private:
  struct Waiting {
    double bound;  // half the square of a distance that nothing in it falls below
    int index;     // of a piece
    bool operator<(const Waiting& other) const { return bound > other.bound; }  // the least comes first
  };
  // Half the squared distance over the part of a cell that lies within the limits.
  struct View {
    double from[2], to[2];                         // the part, in parameters
    double low[2], high[2];                        // and in units of the cell
    int edges, points;                             // its sides that are ends, and those that are points
    double constant, slope[2], bend[3], cubic[4];  // the last ones without their signs
    double distance, noise;
    // Bounds the difference between the value, its first and second derivatives, and the expansion up to the third
    // order.
    double rest, restOfSlope[2], restOfBend[3];
    double at[2];        // where the expansion is least
    double least, most;  // bounds of the value there; the first one holds for the whole part
    double GetError() const { return cubic[0] + cubic[1] + cubic[2] + cubic[3] + rest; }  // of the second order
  };
  // A cell over which the distance hardly varies.
  struct Flat {
    double low[2], high[2];
    VekPtSurPlace place;
    double slope;
    bool isReached;
  };
  enum class Verdict { kSplit, kEmpty, kSingle };

  void Prepare(const VekMathPoint& point);
  double GetBound(const VekSurfacePieces::Block& block) const;
  bool Look(const VekSurfacePieces::Cell& cell, View& view) const;
  long CountPatches() const;  // within the limits
  bool Visit();               // false: it was enough
  // Shows all cells whose value may be no more than `farthest`. Those that `settle` leaves open, by returning false,
  // are cut. Blocks of patches for which `isEmpty` returns true are passed over.
  using Settle = std::function<bool(const VekSurfacePieces::Cell&, View&)>;
  void SettleCells(double farthest, const Settle& settle, const std::function<bool(int)>& isEmpty = nullptr);
  bool Expand(const VekSurfacePieces::Cell& cell, View& view, double& lowest) const;
  // By how much the derivatives may differ from those of the expansion up to the second order.
  void GetErrors(const VekSurfacePieces::Cell& cell, const View& view, double slope[2], double bend[3]) const;
  static std::pair<double, double> GetSlopes(const View& view, int k, double error);  // the least and the greatest
  Verdict Judge(const VekSurfacePieces::Cell& cell, View& view) const;
  double GetAllowance() const;
  bool ComesFirst(const VekPtSurPlace& place, const VekPtSurPlace& other) const;  // by u and v
  // Of the known places that are as near as the given one, but for rounding.
  VekPtSurPlace GetFirstOfEqual(const VekPtSurPlace& nearest);

  void Evaluate(const int patch[2], const double at[2], double* jet);
  bool Descend(const double low[2], const double high[2], bool staysInPatch, VekPtSurPlace& place);
  void Locate(const double at[2], int patch[2]) const;
  bool CrossSeam(int direction, double at[2], int patch[2]);
  bool GoesOnAcrossSeam(VekPtSurPlace& place);
  bool IsMinimum(const VekPtSurPlace& place);
  bool IsLeast(const VekPtSurPlace& place, const VekSurfacePieces::Cell& cell);
  bool FallsAway(const int patch[2], const double at[2], int direction, int sign);
  bool IsOnePlace(const VekPtSurPlace& a, const VekPtSurPlace& b);
  double GetSteepness(const VekPtSurPlace& place);
  static std::vector<VekTouchingCells::Cell> GetCells(const std::vector<Flat>& flats);
  void AddFlat(std::vector<Flat>& flats);
  Verdict JudgeFeet(const VekSurfacePieces::Cell& cell, const View& view, double& steepest) const;
  bool ReachFoot(const double low[2], const double high[2], const double units[2], VekPtSurPlace& place);
  void AddFlatFeet(std::vector<Flat>& flats);

  const VekSurface& surface_;
  double resolution_, epsilon_, rounding_;
  double limitLow_[2], limitHigh_[2];
  std::optional<bool> isClosed_[2];   // between the limits; empty until it is needed
  int firstPatch_[2], lastPatch_[2];  // within the limits
  double maxDistance_;

  VekSurfacePieces pieces_;
  std::vector<Waiting> waiting_;  // a heap
  std::vector<VekPtSurPlace> places_;
  VekMathPoint point_;
  double pointSize_ = 0;
  int visits_ = 0, levelPieces_ = 0;
  const VekNurbsSurface* nurbs_;  // whose distance can be expanded; or null
  // Whether the bounds of a cell come from that, too: sharper, but dearer, and so only once a search takes long.
  bool expands_ = false;
  static constexpr int kCellsBeforeExpanding = 100, kLevelCellsBeforeExpanding = 30;
  bool isComplete_ = true;
  long evaluations_ = 0;
};
