#pragma once

#include <algorithm>
#include <functional>
#include <vector>

#include "VekHeightPatches.h"

// Follows a contact: where a surface comes within the resolution of a plane, and leaves it to the same side again. Goes
// by distances alone, as slopes mean nothing on flat ground.
class VekValley {
 public:
  using Place = VekHeightPatches::Place;

  // `near`: so far from the plane the surface may touch it. `isOnGround`: whether a place lies in the plane together
  // with all around it; lines end there, and on creases. `isHidden`: its shores aren't told.
  VekValley(const VekHeightPatches& heights, double resolution, double near,
            const std::function<bool(const Place&)>& isOnGround, const std::vector<double>* creases, bool isHidden)
      : heights_(heights),
        resolution_(resolution),
        near_(near),
        isOnGround_(isOnGround),
        creases_(creases),
        isHidden_(isHidden) {}

  // Moves a place down to the floor, over about the given steps of the parameters: cells may be long and slim. False
  // where there is none within the resolution.
  bool Begin(Place& x, const Place& near);
  double GetWidth() const { return width_; }  // of the floor there, as far as heights hardly differ
  double GetReach() const { return reach_; }  // so far around it the surface has clearly left the plane

  double GetHeight(const Place& x) const { return side_ * heights_.Eval(x); }  // positive on the side of the surface

  struct Contact {
    bool isLine = false, isClosed = false;
    std::vector<Place> places;  // one, or along the line
    std::vector<Place> floor;   // as far as it was followed
    bool isWhole = false;       // it keeps near the plane up to both borders
  };
  Contact Follow(const Place& start) const;

 private:
  // It rises off the plane, becomes two lines, meets the border of the surface or ground in the plane, is closed, or
  // turns too sharply.
  enum End { Parted, Fork, Border, Closed, Lost };
  End GoOn(Place x, Place way, const Place& end, std::vector<Place>& places) const;  // up to a place at most
  bool IsInside(const Place& x) const {
    return std::min({x[0] - low_[0], x[1] - low_[1], high_[0] - x[0], high_[1] - x[1]}) >= 0;
  }
  // To the least height across a way, within a distance.
  Place MoveAcross(const Place& x, const Place& across, double most, double* width = nullptr) const;
  Place KeepInside(const Place& x, const Place& across) const;
  Place FindBetween(const Place& from, const Place& to, double share) const;
  void Shorten(std::vector<Place>& places, double low, double high) const;
  Contact GetPit(const std::vector<Place>& places, const std::vector<double>& rises, size_t lowest) const;
  bool MeetSide(const Place& x, const Place& way, Place ahead, Place& end) const;
  bool TurnsBack(const Place& x, const Place& way) const;
  void ReachBorder(std::vector<Place>& places) const;
  void KeepToCrease(std::vector<Place>& places) const;
  bool IsSlow(const Place& lowest, const std::vector<Place>& places) const;
  bool DipsUnder(const Place& x, const Place& way) const;
  void MeasureAround(const Place& x, double radius, double* rises, bool isNarrow = false) const;

  static constexpr int kDirections = 48;
  static constexpr double kShortest = 100;  // in resolutions: a line
  const VekHeightPatches& heights_;
  const double resolution_, near_;
  const std::function<bool(const Place&)> isOnGround_;
  const std::vector<double>* const creases_;  // of both parameters
  const bool isHidden_;
  Place low_{}, high_{};  // of the smooth part
  double side_ = 1, reach_ = 0, width_ = 0;
  std::vector<Place> ways_;
};
