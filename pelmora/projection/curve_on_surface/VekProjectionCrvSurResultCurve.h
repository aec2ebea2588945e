#pragma once

#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "VekProjectionTracks.h"

class VekMapX;
class VekPCurve;

// One curve result: a stretch of the input curve with its image in the parameter plane of the surface. The image is
// made at first use, and stays in the factory once a caller has it.
class VekProjectionCrvSurResultCurve {
 public:
  // From places on the branch, in the sense in which the curve's parameter grows.
  VekProjectionCrvSurResultCurve(std::shared_ptr<const VekProjectionPair> pair, VekProjectionTrack track);
  // From an exact image, which is taken over; the parameters on it belong to the ends of the stretch.
  VekProjectionCrvSurResultCurve(std::shared_ptr<const VekProjectionPair> pair, VekPCurve* image,
                                 const VekCrvParam& onImageLow, const VekCrvParam& onImageHigh);
  ~VekProjectionCrvSurResultCurve();
  VekProjectionCrvSurResultCurve(const VekProjectionCrvSurResultCurve&) = delete;
  VekProjectionCrvSurResultCurve& operator=(const VekProjectionCrvSurResultCurve&) = delete;

  VekPCurve* GetPCurve(bool keep);  // null when no curve could be made
  VekCrvLimits GetLimitsOnCurve() const;
  void GetUVWExtremities(double start[3], double end[3]) const;
  void GetMiddle(double x[3]) const;
  double GetDistance();                                // the largest between the curve and its image
  bool ComesWithin(double length) const;               // of the image, anywhere
  int GetOrientation() const { return orientation_; }  // -1: the image runs against the curve
  bool IsClosed() const;                               // in space
  std::unique_ptr<VekMapX> CreateMapX();
  double GetParamOnImage(double w);           // of the place onto which a place of the curve projects
  double GetError() const { return error_; }  // of the arcs, once they are made: the largest, and the mean of all arcs
  double GetMeanError();
  const VekProjectionPair& GetPair() const { return *pair_; }
  const VekMathSetOfPointsNDWithVectors& GetTrack() const { return *track_; }

  int begin = -1, end = -1;  // numbers of the ends

 private:
  double MeasureDistance() const;
  struct Line {
    double ends[2][2];
  };
  std::optional<Line> FindLine(double tolerance) const;
  bool IsStraight(const Line& line, double tolerance) const;
  bool RunsAlongBorder() const;
  VekPCurve* CreatePLine(const Line& line);
  VekPCurve* CreatePCurve();
  VekPCurve* CopyOwnImage();  // null when the curve has none
  template <class Visit>
  bool VisitArcs(const Visit& visit);
  bool StaysWithin(double length);
  void FindPairs();
  void FindPairsOfLine();
  void FindPairsOfConic();
  void AddPair(double onCurve, double onImage);
  void AddPairsOfArcs(const VekCrvLimits& onImage);
  bool FindOnImage(const double* x, double low, double high, double& at) const;
  std::unique_ptr<VekMapX> MakeMap();
  struct Passage {
    VekMathVector tangent;
    bool isNearest;
  };
  Passage GetPassage(double onCurve, double onImage) const;
  // `isGood` marks the pairs behind which the mapping is known to be right.
  bool AddMissingPairs(const VekMapX& map, std::vector<bool>& isGood);
  void EndPairs(double onCurve, double onImage);

  struct Arcs;
  const std::shared_ptr<const VekProjectionPair> pair_;
  const VekProjectionTrack track_;  // a few places for an exact image
  VekPCurve* image_ = nullptr;
  const bool isExact_ = false;
  bool isKept_ = false;
  int orientation_ = 1;
  std::unique_ptr<Arcs> arcs_;
  std::optional<std::pair<double, double>> line_;  // the ends of a straight image whose pairs are not made yet
  bool isConicOfEdge_ = false;                     // whose pairs are not made yet, either
  double distance_ = -1;                           // not measured yet
  double error_ = 0, meanError_ = 0;
  bool isMapped_ = false;                  // the pairs are as dense as needed
  std::vector<double> onCurve_, onImage_;  // parameters that belong together, increasing on the curve
};
