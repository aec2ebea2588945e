#pragma once

#include "VekConnectComputer.h"
#include "VekParallelRests.h"

class VekParallelConnectTool;

// Marches the places of a surface that lie across a curve at the tool's straight distance.
//
// Where the distance is 0 somewhere, the parallels of both sides meet: then each is marched by itself. Where it just
// reaches the surface, both are one, along the places that are nearest or farthest from the curve: these are marched
// instead.
class VekEuclidianParallelComputer : public VekConnectComputer {
 public:
  explicit VekEuclidianParallelComputer(const VekBlendInput& input);
  int Run() override;
  double GetReach() const override;
  // A curve that comes with a place of the guide does not count.
  bool ReportInit(const VekCurve* on, const VekCrvLimits& limits, int support, double* x, double& param,
                  bool& isUnmoved) override;

 protected:
  std::unique_ptr<VekConnectEquation> CreateEquation(double part) const override;
  void FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) override;
  void FindInnerStarts(const VekMathIntervalND&, VekMathSetOfPointsND&) const override {}
  std::vector<double> FindKinks(int side) const override;
  std::vector<VekMathInterval> FindVaryingStretches(int side) const override;
  bool CheckLength(const VekMathSetOfPointsND& track) const override;
  bool IsBesideStart(const double* start, const double* x) const override {
    return MeasureAsideOf(start) * MeasureAsideOf(x) >= 0;
  }
  // Where parallels cross, one place does not identify a track: see RemoveTwins.
  bool IsKnown(const VekMathSetOfPointsND& track) const override {
    return kind_ != Kind::BothSides && VekConnectComputer::IsKnown(track);
  }
  void CutAtTurns() override;

 private:
  // The places that a run marches: those at the distance on both sides, or on one only, or those that the distance just
  // reaches.
  enum class Kind { BothSides, Left, Right, Touching };
  void RunFor(Kind kind);
  std::unique_ptr<VekConnectEquation> CreateEquationFor(Kind kind) const;
  VekBlendSide FindGuide() const;
  std::array<double, 2> GetDistances() const;  // the least and the greatest
  bool PassesZero() const;
  int GetSide() const;
  int AskSide(const double* x) const;
  double MeasureGap(const double* x) const;
  double MeasureReach(const double* x) const;
  double MeasureGuide(const VekMathSetOfPointsND& track) const;
  double GetMoment() const;
  void LeaveWantedSide();
  void KeepTouches();
  int FindWantedSide() const;
  bool IsOnWantedSide(const double* x) const;
  double MeasureAsideOf(const double* x) const;
  void FindRests(const VekMathSetOfPointsND& branchings);
  double MeasureWay(const VekParallelRest& rest, const double* x) const {
    return VekParallelRests::MeasureWay(sides_, rest, x);
  }
  bool TurnsAroundEnd(const double* from, const double* to) const;
  void LeaveEnds();
  void LeaveRests();
  void ReachRests();
  bool IsOn(const VekBlendTrack& track, const double* x) const;
  std::vector<std::array<double, 2>> FindImages(const VekMathSetOfPointsND& track) const;
  struct Surroundings;
  Surroundings FindSurroundings(const VekBlendTrack& track) const;
  void RemoveTwins();
  void AddRests();

  const VekParallelConnectTool& tool_;
  Kind kind_ = Kind::BothSides;
  // The results of the search for the first kind, used for all kinds.
  bool isSearched_ = false;
  VekMathSetOfPointsND crossings_{3}, touches_{3}, branchings_{3};
  std::vector<VekBlendTrack> found_;  // of the kinds that were run
  struct Chord {
    VekMathVector from, to;
  };
  std::vector<Chord> chords_;  // of all that was marched at the distance, also on the other side
  std::vector<VekParallelRest> rests_;
};
