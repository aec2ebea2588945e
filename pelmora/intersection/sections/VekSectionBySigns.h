#pragma once

#include <algorithm>
#include <cmath>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "VekHeightPatches.h"
#include "VekLevelPatches.h"
#include "VekSectionLines.h"
#include "VekSurfaceFeatures.h"

struct VekBends;

// The section of a surface with a plane, read from the signs of the distance between them: the lines along which it
// changes (VekSectionLines), ground that lies in the plane, and contacts, where the surface comes near the plane and
// leaves it again. Contacts are followed by the distance to either hand alone: slopes mean nothing on flat ground.
class VekSectionBySigns {
 public:
  using Place = VekHeightPatches::Place;
  // Touch: one place. Border: a stretch of the surface's own border that lies in the plane, or of a side of a
  // patch that rests on it. RegionBorder: goes around ground that lies in the plane, which is on its left; around a
  // hole, it is, too.
  enum Kind { Crossing, Contact, Touch, RegionBorder, Border };
  struct Line {
    Kind kind;
    bool isClosed;              // then it has its first place again at its end
    std::vector<Place> places;  // in pieces
  };

  VekSectionBySigns(const VekSurface& surface, const VekSurLimits& limits, const VekCuttingSurface& cutter,
                    double resolution, bool cutsBorders = true, std::span<const VekCrease> creases = {});
  const std::vector<Line>& GetLines() const { return lines_; }
  const VekHeightPatches& GetHeights() const { return heights_; }
  bool IsOnGround(const Place& x) const;  // in the plane, or on its border
  // The lines between pieces at which the surface is not smooth.
  const std::vector<double>& GetCreases(size_t d) const { return creases_[d]; }

 private:
  using Chain = VekSectionLines::Chain;
  using Stretch = VekSectionLines::Stretch;
  struct Cell {  // in which the distance has a least value near the plane
    Place low, high;
    double bend = 0;                   // the greatest one of the distance there
    std::optional<Place> before = {};  // where a line crosses the contact of which the rest is looked for
  };

  void EndAtTip();
  void LeaveOutOtherHalf();

  // --- Places at which the distance stands still
  void FindStillPlaces();
  void FindKinks(int fixed);
  struct Patch {
    double weightGrowth[2] = {-1, -1};  // from one coefficient to the next; this and the size are made when needed
    Place size{};                       // in space
  };
  void Halve(Patch& whole, const Cell& cell, const double* b, int depth);
  bool IsPassing(const double* b) const;
  std::optional<Place> FindSaddle(const VekBends& bends, const double* b, const double* lengths, bool isLeast) const;
  Place MeasurePatch(int i, int j) const;
  struct Cut;    // of a line
  struct Node {  // at which lines may have to end
    Place x;
    size_t ends, least;  // of contacts; of all lines that meet there, if any does
  };
  void ShareSaddles();
  void EndBorderLinesInSaddles();
  bool IsTurning(const Place& place, const Place& next, const Place& end, double away) const;
  std::vector<Cut> FindCuts(const std::vector<Node>& nodes) const;
  void CutChains(const std::vector<Node>& nodes);
  bool IsInSpot(const std::vector<Place>& places) const;
  bool IsClearFarther(const std::vector<Place>& places) const;

  // --- Ground in the plane, and borders
  void FollowGround();
  bool AddSlit(const std::vector<Place>& places);
  void GoOnAlongBorders();
  void AddStretch(const Stretch& stretch);
  void FindTouchesOnBorder(int fixed, int line, bool cutsLines);
  bool IsOnStretch(const Place& x) const;  // of a border that lies in the plane
  bool OnlyTouches(const Place& x) const;

  double Eval(const Place& x) const { return heights_.Eval(x); }
  // --- Contacts
  struct Known;  // contacts, and lines along which the surface passes the plane
  void FindContacts(const std::vector<Place>& dips, const std::vector<VekSectionLines::Bay>& bays);
  void FindContact(const Cell& cell, Known& known);
  bool IsBetweenLinesThatCross(const std::vector<Place>& floor) const;
  void LeaveOutShores();
  void GoOnBehindChain(Known& known, const std::vector<Place>& places);
  void GoOnAlongSide(const Known& known, std::vector<Place>& places);
  bool IsCreaseBetween(const Place& x, const Place& other) const;  // or in one of them
  bool IsOnContact(const Known& known, const Place& x) const;
  bool IsOnChain(const Known& known, const Place& x) const;
  bool IsKnown(const Known& known, const Place& x) const;  // from the other side of a seam, too
  void EndAtOthers(const Known& known, size_t start, std::vector<Place>& places);
  void EndContactsAtCrossings(const Known& known);
  void CleanTouches();
  double GetWayToGround(const Place& x, Place* foot = nullptr, Place* corner = nullptr) const;
  // A place on a seam, on the same side of that as another one.
  Place GetTwin(Place x, const Place& near) const {
    constexpr double kBeside = 1e-6;  // of a piece
    for (const size_t d : {0, 1})
      if (heights_.IsClosed(static_cast<int>(d)) && std::min(x[d], end_[d] - x[d]) < kBeside &&
          std::abs(x[d] - near[d]) > 0.5 * end_[d])
        x[d] = end_[d] - x[d];
    return x;
  }
  double GetSize() const {  // of the whole surface
    return std::max(heights_.GetLength({0, 0.5 * end_[1]}, {end_[0], 0.5 * end_[1]}),
                    heights_.GetLength({0.5 * end_[0], 0}, {0.5 * end_[0], end_[1]}));
  }
  bool IsNothingBetween(const Place& x, const Place& other, double level = 0) const;
  bool FindEnd(const Place& x, Place& end) const;

  VekHeightPatches heights_;
  const double resolution_, noise_;
  const VekLevelPatches patches_;
  const double near_;  // so far from the plane the surface may touch it
  const Place end_;    // of both parameters, in pieces
  std::vector<double> creases_[2];
  std::vector<std::vector<double>> halves_;  // of a patch: both of them at each depth
  std::vector<Cell> valleys_;
  std::vector<Place> saddles_;  // at which lines cross
  std::vector<Chain> chains_;
  bool hasBays_ = false;
  std::vector<Place> nodes_;
  std::vector<Stretch> stretches_;
  std::vector<Line> lines_;
};
