#pragma once

#include <array>
#include <cmath>
#include <deque>
#include <memory>
#include <optional>
#include <vector>

#include "VekBoxTree.h"
#include "VekClash2DClashRegionImp.h"
#include "VekClash2DNewOverlaps.h"
#include "VekClash2DWitnesses.h"

class VekClash2DFreeMoves;
class VekClash2DStretches;
class VekClash2DStrips;
struct VekClash2DSeed;
struct VekClash2DSlide;
struct VekClash2DTouch;

// Finds the shortest moves of the first body that part it from the second one in a region.
//
// Candidates lead from the border of the first body to that of the second: from each end of a piece to the nearest
// place of each piece, and where the distance of two pieces has an extremum. They may also lie on the same edges beside
// the region. One is a way out when it takes the places of the first border out of the second body, and leaves those of
// the second border outside the first, and the bodies overlap nowhere anew: whatever they still have in common has a
// place on its border that lay in both before. So overlaps elsewhere may grow: each region has a way of its own. In a
// notch there may be a shorter one, after which two places touch at once; and when no candidate is a way out, one leads
// past the whole outline.
class VekClash2DPenetrationSearch {
 public:
  using Region = VekClash2DClashRegionImp;
  struct Candidate {
    const VekClashEdge* edge[2];
    double t[2];
    VekMathPoint2D point[2];
    double depth;
    bool isOnBorder[2];  // of the region
  };

  // `newOverlaps`: of the same bodies; all regions share it.
  VekClash2DPenetrationSearch(const Region& region, const VekClashBody& first, const VekClashBody& second,
                              VekClash2DNewOverlaps& newOverlaps);
  ~VekClash2DPenetrationSearch();

  // The shortest ones, all of one depth. Gears have thousands: of more than 16 some are left out, and any other way out
  // is at most 0.1% shorter. When any move takes the bodies deeper into each other elsewhere, as those of a shaft in
  // its hub, what parts them in the region. When nothing does, as in a hole that is too narrow, the deepest candidate:
  // they are as deep at least. `isExceeded`: a depth was met above the largest one, and the search ended there.
  std::vector<Candidate> Run(double maxDepth, bool& isExceeded);

 private:
  struct Piece {
    const VekClashEdge* edge;
    double low, high;
    bool isNew[2] = {true, true};  // whether the low and the high end are not also the end of the piece before
    bool Has(double t) const { return t >= low && t <= high; }
  };
  static Piece GetWhole(const Piece& piece);                     // its whole edge
  static VekBoxTree GetBoxes(const std::vector<Piece>& pieces);  // around whole edges
  void ProjectCrossingsOnLineBorders();
  void ComputeEndCandidates(const Piece& first, const Piece& second);
  void ComputeEndCandidatesBeside(const VekClashEdge& first, const VekClashEdge& second);  // of free curves
  void ComputeExtremumCandidates(const Piece& first, const Piece& second);
  void ComputeLineGeneralCandidates(const Piece& line, const Piece& general);
  void ComputeLineCircleCandidates(const Piece& line, const Piece& circle, bool isLineFirst);
  void ComputeCircleCircleCandidates(const Piece& first, const Piece& second);
  void ComputeGeneralCandidates(const Piece& first, const Piece& second);
  // The parameters where the distance of free curves has an extremum.
  static std::vector<std::array<double, 2>> FindExtrema(const Piece& first, const Piece& second);
  static std::optional<std::vector<std::array<double, 2>>> FindExtremaOfCircle(const Piece& circle, const Piece& curve);
  // The same on whole edges, at least all that are no farther apart.
  static std::vector<std::array<double, 2>> FindExtremaWithin(const VekClashEdge& first, const VekClashEdge& second,
                                                              double reach);
  double GetNearest(const Piece& piece, const VekMathPoint2D& point) const;
  void Add(const VekClashEdge& first, double t1, const VekClashEdge& second, double t2, bool isFirstIn = true,
           bool isSecondIn = true);
  bool IsMarked(const Candidate& candidate) const;
  double GetLeastDepth() const;
  bool IsShortest(const Candidate& candidate) const;
  double GetWayPastOutline() const;  // a move as long as this parts the boxes around both outlines
  Candidate GetPast() const;         // parts all of them, with a straight line between; not the shortest in a notch
  static bool IsLater(const Candidate& a, const Candidate& b) { return a.depth > b.depth; }
  void TestCandidates(double longest, double maxDepth, std::vector<Candidate>& found, bool& isExceeded);
  void CollectPlaces();
  size_t GetHindmost(int body, const VekMathVector2D& move) const;
  // Whether each move within a radius of this one is seen to leave the region in the other body.
  bool AreKnownRefuted(const VekMathVector2D& move, double radius);  // by a place that refuted others
  bool LeaveBorder(const VekMathVector2D& move, double radius);
  bool LeaveInside(const VekMathVector2D& move, double radius);
  // Places that stay no deeper inside than `slack` do not count.
  bool PartsBodies(const VekMathVector2D& move, double slack);
  bool LeadsOut(const VekMathVector2D& move);  // tests a move once: along parallel edges many candidates have the same
  void AddNew(const Candidate& candidate, std::vector<Candidate>& found) const;  // unless it is there already

  // Moves shorter than `longest` after which one or two places touch any edge of the other outline. `looksNear`: places
  // or edges on the border of the region; others may then get deeper. `countsOnlyRegion`: or overlap anew.
  std::vector<Candidate> FindShorter(double longest, bool looksNear, bool countsOnlyRegion);
  std::vector<Candidate> FindOwn(double longest, bool isOnlyWay);  // `isOnlyWay`: no candidate leads out
  using Touch = VekClash2DTouch;
  using Seed = VekClash2DSeed;
  using Way = VekClash2DWay;
  struct Square;
  class MoveSearch;
  using Slide = VekClash2DSlide;
  bool CollectTouches(const Square& square, size_t most, std::vector<Touch>& touches,
                      std::vector<Slide>* slides = nullptr, const VekMathBox* within = nullptr) const;
  VekMathBox GetBoxAfter(const VekMathVector2D& move) const;  // around both borders of the region
  // Leaves the touches that may make a way out, and returns the moves that may be one. Null: there is none. `isStrict`:
  // no overlap may grow. `isForAll`: of any region. `strips`: what is left of the square, null for all of it.
  std::optional<VekClash2DFreeMoves> FindFreeMoves(const Square& square, bool isStrict, bool isForAll,
                                                   const VekClash2DStrips* strips, std::vector<Slide>& slides,
                                                   std::vector<Touch>& touches) const;
  std::vector<Seed> GetSeeds(const Square& square, const VekClash2DFreeMoves& free, const std::vector<Touch>& touches,
                             double shortest, double longest) const;
  void AddTouches(const Way& way, std::vector<Candidate>& found) const;
  bool Settle(Touch* touches, int count, VekMathVector2D& move) const;
  std::optional<Way> SettleInParts(const Touch& first, const Touch& second) const;
  bool LeavesNothing(const VekMathVector2D& move) const;
  // What is looked at near the region: parts of both outlines that lie on its border, or begin at a corner there.
  void CollectOwnParts();
  void AddParts(const VekClashEdge& edge, double low, double high);

  const Region& region_;
  const VekClashBody* const bodies_[2];
  VekClash2DNewOverlaps* const newOverlaps_;
  std::vector<Piece> pieces_[2];
  VekMathBox borderBoxes_[2];                   // around the pieces
  std::vector<int> corners_[2];                 // edges that begin on the border of the region, in order
  bool isStraight_ = false;                     // all of them
  bool searchesBeside_ = false;                 // on free curves
  bool countsOnlyRegion_ = false;               // a way out may make the bodies overlap elsewhere
  bool looksNear_ = false;                      // at what touches on the border of the region
  bool mayOthersGrow_ = false;                  // though all is looked at
  bool crossesFlatly_ = false;                  // two places may touch where the outlines are nearly parallel
  double leastDepth_ = 0;                       // no shorter move takes each place of a border out of the other body
  double refutedDepth_ = 0, reach_ = HUGE_VAL;  // of the candidates that are collected now
  std::deque<Candidate> candidates_;            // not shorter than the least depth
  std::optional<Candidate> deepest_;
  struct Tested {
    VekMathVector2D move;
    bool leadsOut;
  };
  std::optional<Tested> tested_;                    // last
  std::vector<VekMathPoint2D> places_[2];           // on the borders
  size_t speaker_[2] = {0, 0};                      // the last of them that a move left inside
  std::unique_ptr<VekClash2DStretches> border_[2];  // of the region
  VekClash2DWitnesses witnesses_;                   // of the region
  std::vector<size_t> own_[2];                      // numbers of the parts near it, in order
  std::unique_ptr<VekBoxTree> ownBoxes_[2];
  VekClash2DNewOverlaps::Places ownPlaces_[2];
  struct Corner {
    VekMathPoint2D place;
    double last;  // the angle of the last direction, against the clock, in which no place lies farther
  };
  std::vector<Corner> hull_[2];  // of the places
};
