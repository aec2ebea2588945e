#pragma once

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "VekCutterLimits.h"
#include "VekSectionBySigns.h"

class VekSurface;
class VekSurSurPair;
class VekSurSurResultCurve;
struct VekCurveNode;

// Makes curves on both surfaces from the lines of a section with a plane.
//
// Where the surface passes the plane clearly, they are tracks as a march leaves them, and get their arcs on demand. On
// flat ground slopes say nothing about the way: there splines lead through places that are found by the side of the
// plane alone.
class VekSectionCurves {
 public:
  using Place = VekHeightPatches::Place;
  using Curves = std::vector<std::unique_ptr<VekSurSurResultCurve>>;

  // `plane`: which one of the surfaces.
  VekSectionCurves(const std::shared_ptr<VekSurSurPair>& pair, int plane, const VekSectionBySigns& section);

  std::array<double, 4> GetUnknowns(const Place& at) const { return GetUnknownsAlong({at})[0]; }
  // Single places that the limits or a pole have left of crossings and contacts are added to `touches`.
  Curves Make(const VekSectionBySigns::Line& line, std::vector<Place>& touches) const;
  // Whether arcs leave one of these lines; then a march follows it better.
  bool IsLost() const { return isLost_; }

  // `most`: in resolutions.
  bool HasCloseArcs(VekSurSurResultCurve& curve, double most = 1, bool mayTurnBack = false) const;

  // A straight one on the surface. `beside`: on which side of a seam of the cutter it runs, if on one.
  std::unique_ptr<VekSurSurResultCurve> MakeStraight(const Place& from, const Place& to,
                                                     const std::optional<Place>& beside = std::nullopt) const;
  // Whether what lies on the left in the parameters of the surface lies there on the plane, too.
  bool IsAlike(const Place& at) const;

 private:
  struct Spline {  // of the surface's parameters, by the way (MeasureStep)
    double start = 0;
    std::vector<double> t;  // from there on
    std::vector<Place> x, bends, onCutter;
    void Bend();  // from one span to the next its second derivatives are the same
    void Eval(double s, Place jet[3]) const;
  };
  using Parts = VekCutterLimits::Parts;

  Place KeepOnCutter(Place params, const std::array<bool, 2>& touches = {}) const;
  std::vector<std::array<double, 4>> GetUnknownsAlong(const std::vector<Place>& places) const;
  // `corner`: receives one at which the line turns, if any; then no curves are made.
  Curves MakeBent(const std::vector<Place>& places, bool isContact, std::optional<Place>* corner = nullptr) const;
  double GetSine(const Place& at) const;
  bool MissesCrossing(const Place& end) const;
  void LeaveTurns(std::vector<Place>& places) const;
  size_t CountBesideCrossing(const std::vector<Place>& places) const;
  bool TurnsBetween(const double* from, const double* out, const double* to, const double* in) const;
  std::optional<Place> FindBetween(const Place& from, const Place& to) const;
  bool TurnToBranch(const double* x, double* way) const;
  void BringToBoth(const double* way, bool isEnd, double* x) const;
  std::unique_ptr<VekSurSurResultCurve> MakeClear(std::vector<Place> places) const;
  std::unique_ptr<VekSurSurResultCurve> MakeArcs(const std::vector<VekCurveNode>& nodes, bool isContact) const;
  VekCurveNode MakeNode(const Spline& spline, double t) const;
  double MeasureStep(double length, const Place& from, const Place& to) const;  // between places with these parameters
  Spline Fit(const std::vector<Place>& places, bool isContact, const Place& onCutter) const;

  std::vector<Place> Refine(const std::vector<Place>& places) const;

  struct Pole {
    int parameter = -1;  // that is constant there; -1: none
    double value = 0;
    bool operator==(const Pole&) const = default;
    Place GetFoot(Place x) const {
      x[static_cast<size_t>(parameter)] = value;
      return x;
    }
  };
  Pole FindPole(const Place& x, double near) const;
  void Arrive(const Pole& at, bool isContact, std::vector<Place>& part) const;
  Parts CutAtPoles(const std::vector<Place>& places, bool isContact) const;
  Parts CutAtCreases(const std::vector<Place>& places) const;  // what ends there keeps to its side
  bool TouchesFold(const Place& end, const Place& next) const;
  Parts CutAtFolds(const std::vector<Place>& places, bool isContact) const;
  std::vector<Place> Thin(const std::vector<Place>& places) const;

  const std::shared_ptr<VekSurSurPair> pair_;
  const int cutter_, onCutter_, onSurface_;  // the surface, and the first unknown on either one
  const VekSurface& surface_;
  const VekHeightPatches& heights_;
  const std::vector<double>* creases_[2];
  const VekCutterLimits limits_;
  std::vector<Pole> poles_;  // at which the surface ends
  mutable bool isLost_ = false;
};
