#pragma once

#include <algorithm>
#include <optional>
#include <vector>

#include "VekCutterMap.h"
#include "VekHeightPatches.h"
#include "VekSurfaceFeatures.h"

class VekSurSurPair;

// The limits, seams and poles of the surface that cuts: they divide the lines of a section. What goes on behind a seam
// is another part, and so is what leaves a pole.
class VekCutterLimits {
 public:
  using Place = VekHeightPatches::Place;
  using Parts = std::vector<std::vector<Place>>;

  // `cutter`: which one of the surfaces.
  VekCutterLimits(const VekSurSurPair& pair, int cutter, const VekHeightPatches& heights);
  const VekCutterMap& GetMap() const { return map_; }
  enum Course {
    Crossing,  // it keeps to the cutter
    Straight,  // in the parameters of the surface that is cut
    Contact,   // so are the chords, but where it runs is known less exactly
  };
  bool AreFarInside(const std::vector<Place>& places, Course course) const;
  // The parts of a line inside.
  Parts Clip(const std::vector<Place>& places, Course course) const;
  // Those of such a part, between lines at which the speed of the parameters leaps.
  Parts CutAtLeaps(const std::vector<Place>& part, Course course) const;
  // Divides such a part where it touches a limit on the way.
  Parts DivideAtTouches(const std::vector<Place>& part) const;
  // The parameters on the cutter along such a part, without leaps. In a pole, the angle is that of the next place.
  std::vector<Place> GetParams(const std::vector<Place>& part) const;
  std::vector<Place> GetParams(const std::vector<Place>& part, const Place& near) const;  // from there on
  // Whether a part continues another one that ends in its first place: neither a seam nor a pole lies there, nor a line
  // at which the speed of the parameters leaps.
  bool GoesOn(const std::vector<Place>& part, const std::vector<Place>& next) const;
  // Those of the nearest place on the cutter, with an angle near another one.
  Place GetParams(const VekMathPoint& at, const Place& near) const { return Unroll(map_.GetParams(at), near); }
  Place Unroll(Place params, const Place& near) const;
  // A line that misses a pole by so little ends in it. Where control points were typed, it was meant to.
  bool IsInPole(const VekMathPoint& at) const { return map_.GetWayToPole(at) <= GetMiss(heights_.GetHair()); }

 private:
  double GetMiss(double exact) const { return heights_.MayMissCrossings() ? heights_.GetTyped() : exact; }
  // How far a line may lie behind a seam that it doesn't pass. One that misses a pole misses the seam there, too.
  double GetSeamBlur(size_t k) const {
    return k == map_.GetAround() && map_.HasPoles() ? GetMiss(heights_.GetHair()) : heights_.GetHair();
  }
  struct Stop {
    Place at, on;  // the latter on the cutter
    VekMathPoint point;
    bool isBesidePole;
    bool isTouch = false;  // of a corner of the limits
  };
  struct Window {  // the limits, perhaps some turns farther
    Place low, high;
  };
  using Stops = std::vector<Stop>;

  int GetSide(const VekCrease& leap, const Place& on) const;
  Stop MakeStop(const Place& at, const Place& near) const;
  Window GetWindow(const Place& on) const;                                   // the nearest one
  double GetExcess(const Window& window, const Stop& stop, size_t k) const;  // a length
  double GetExcess(const Window& window, const Stop& stop) const {
    return std::max(GetExcess(window, stop, 0), GetExcess(window, stop, 1));
  }
  bool IsInside(const Window& window, const Stop& stop, Course course) const;
  double GetBlur(Course course) const;  // within it, a line is at a limit
  bool FindCrossing(const Stop& a, const Stop& b, double share, Place& x) const;
  Place FindOnLine(const Stop& a, const Stop& b, double share, Course course) const;
  std::optional<double> FindBesideSeam(const Stop& a, const Stop& b) const;
  Stops Divide(const std::vector<Place>& places, Course course) const;
  void Divide(Stop a, Stop b, const Place& sag, Course course, Stops& stops) const;
  void GoToPole(const Stop& pole, Course course, Stops& part) const;
  std::vector<Stops> CutAtPoles(const Stops& stops, Course course) const;
  bool EndsBesideSeam(const Window& window, const Stop& inside, const Stop& outside, size_t k) const;
  // `end`: the first stop behind what is left.
  std::vector<Place> CutAtLimits(const Stops& stops, size_t first, size_t last, const Window& window, Course course,
                                 size_t& end) const;
  bool AddTouch(const Window& window, size_t first, size_t last, Course course, Stops& stops) const;
  void Clip(Stops& stops, Course course, Parts& parts) const;

  const VekSurSurPair& pair_;
  const VekHeightPatches& heights_;
  const VekCutterMap map_;
  Window window_;
  Place speed_;
  bool isSeam_[2];                // where the limits end and begin again
  std::vector<VekCrease> leaps_;  // lines at which the speed of a parameter does so
};
