#pragma once

#include <deque>
#include <memory>
#include <optional>
#include <queue>
#include <vector>

#include "VekClash2DClashRegionImp.h"
#include "VekClash2DNewOverlaps.h"
#include "VekClash2DTouch.h"
#include "VekClash2DWitnesses.h"

class VekClash2DStretches;

// Finds the shortest moves of the first body that part it from the second one in a region.
//
// When the bodies have one area in common, both outlines have to leave the other body as a whole. Else the border of
// the region has to: other areas may grow, but the bodies may overlap nowhere anew.
//
// All moves are looked at, the shortest first. A square of them is left out when a place that has to leave lies in the
// other body after each of them, and cut into quarters as long as many places come to touch. Else the shortest way out
// is one after which one or two of these places touch, and the first of these moves that leads out is it.
class VekClash2DPenetrationSearch {
 public:
  using Region = VekClash2DClashRegionImp;
  struct Contact {  // after the way out
    const VekClashEdge* edge[2];
    double t[2];
    VekMathPoint2D point[2];
    double depth;
  };

  // `newOverlaps`: of the same bodies; all regions share it.
  VekClash2DPenetrationSearch(const Region& region, const VekClashBody& first, const VekClashBody& second,
                              VekClash2DNewOverlaps& newOverlaps);
  ~VekClash2DPenetrationSearch();

  // What touches after the shortest ways out, all of one depth. When nothing leads out, as in a hole that is too
  // narrow, the deepest place. `isExceeded`: the way out is longer than the largest depth.
  std::vector<Contact> Run(double maxDepth, bool& isExceeded);

 private:
  static constexpr double kGain = 1e-3;  // ways out that are shorter by less are about as long
  using Touch = VekClash2DTouch;
  using Seed = VekClash2DSeed;
  using Way = VekClash2DWay;
  struct Piece {
    const VekClashEdge* edge;
    double low, high;
  };
  struct Square {
    VekMathVector2D middle;
    double half, least;  // the shortest move in it
    double band;         // of about equally long ones
    // `from`: no shorter move counts.
    Square(const VekMathVector2D& middle, double half, double from = 0);
    double GetRadius() const;
    // The shortest move comes first. Where many are about as long, small squares do: they soon lead to a way out.
    bool operator<(const Square& other) const { return band != other.band ? band > other.band : half > other.half; }
  };
  enum class Rest { MayGrow, MustLeave, MayBeAnything };  // of what the bodies have in common

  // `past`: as GetWayPastOutline.
  std::vector<Way> FindOutOfHole(double past);
  std::vector<Way> FindPastOutline(double past, double maxDepth);
  std::vector<Way> FindOut(double longest);
  double GetLeastPastCores() const;  // no shorter move parts round bodies that lie upon each other
  double GetWayPastOutline() const;  // a move as long as this parts the boxes around both outlines
  Way GetPast() const;               // parts all of them, with a straight line between; not the shortest in a notch
  void FindExit();
  bool LeadsAlong(const Contact& contact) const;
  std::optional<Contact> GetDeepest() const;
  std::vector<Contact> GetContacts(const std::vector<Way>& ways);

  // `looksNear`: only at what touches on the border of the region.
  std::vector<Way> FindShortest(double longest, Rest rest, bool looksNear);
  void Search();
  void KeepUpTo(double longest);  // of the ways
  double GetMost() const;         // no longer move counts now
  void Widen();
  void LookAt(const Square& square);
  VekClash2DSeeds& FindSeeds(const Square& square);
  bool CollectFew(const Square& square, VekClash2DSeeds& seeds) const;
  bool IsRefuted(const VekMathVector2D& move, double depth);
  bool AreRefuted(const Square& square);
  bool Collect(const Square& square, size_t most, bool isEach, std::vector<Touch>& touches) const;
  void Test(Seed& seed);
  bool LeavesBorder(const VekMathVector2D& move);
  void CollectOwn();
  // Whatever area is left, the same moves make the bodies overlap anew.
  bool SharesSeeds() const { return rest_ == Rest::MayGrow && !looksNear_; }

  const Region& region_;
  const VekClashBody* const bodies_[2];
  VekClash2DNewOverlaps* const newOverlaps_;
  std::vector<Piece> pieces_[2];  // the border of the region
  double width_ = 0;              // of the region, about: most ways out are shorter
  double leastDepth_ = 0;         // no shorter move takes each place of the border out of the other body
  std::optional<Way> exit_;       // takes the deepest one out: if it leads out, it is the shortest

  // What of the outlines lies on that border: parts by their numbers, in order, and places on edges.
  std::vector<size_t> own_[2];
  std::unique_ptr<VekBoxTree> ownBoxes_[2];
  VekClash2DNewOverlaps::Places ownPlaces_[2];
  std::unique_ptr<VekClash2DStretches> border_[2];
  VekMathBox borderBoxes_[2];  // around the pieces

  // Of one search.
  Rest rest_ = Rest::MayGrow;
  double least_ = 0;                       // no shorter move counts
  bool looksNear_ = false;                 // only at what touches on the border of the region
  bool crossesFlatly_ = false;             // two places may touch where the outlines are nearly parallel
  double shortest_ = 0;                    // of the ways, or the longest that counts
  double leastRefused_ = 0;                // the shortest move that left the region, but made the bodies overlap anew
  const VekClash2DStretches* leaving_[2];  // what has to leave the other body
  VekClash2DWitnesses witnesses_;
  double extent_ = 0;    // half of the square of all moves that were looked at, or wait for it
  size_t lookedAt_ = 0;  // squares, of those that no place refuted
  size_t askedInStrips_ = 0, refutedInStrips_ = 0;
  std::priority_queue<Square> squares_;
  struct Next {
    double least;
    Seed* seed;
    bool operator<(const Next& other) const { return least > other.least; }  // the shortest move comes first
  };
  std::priority_queue<Next> seeds_;
  std::deque<VekClash2DSeeds> ownSeeds_;
  std::vector<Way> ways_;  // as long as the shortest one that was found, up to the resolution
};
