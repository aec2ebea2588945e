#pragma once

#include <vector>

#include "VekBlendLengths.h"
#include "VekCurvatureLines.h"
#include "VekMathSetOfPointsNDWithVectors.h"

class VekConnectComputer;
class VekTolerance;

// Cuts a marched track where its tangent breaks: a contact turns a corner where the curvature of its support jumps, and
// leaps where the support itself has a crease.
class VekTrackBreaks {
 public:
  // A part of the track without breaks, with the place of the start in it or -1, and the points that must stay.
  struct Stretch {
    explicit Stretch(int unknowns) : points(unknowns) {}
    VekMathSetOfPointsNDWithVectors points;
    int init = -1;
    std::vector<int> kept;

    bool IsAtEnd(const double* x, double distance) const;
    // Adds the last point. It replaces one that is as near as that.
    void AddEnd(const double* x, const double* tangent, double distance);
  };

  // Borrows the computer, on whose current track it works. `allowedLength`: what a section may be wrong by.
  VekTrackBreaks(const VekConnectComputer& computer, const VekTolerance& tolerance, double allowedLength);
  std::vector<Stretch> Cut() const;

 private:
  using Line = VekCurvatureLines::Line;
  using Range = VekCurvatureLines::Range;
  struct Break {
    double along;  // the step in which it lies
    std::vector<double> before, after, tangents;
  };
  // Returns the numbers of lines that count, in their order, as those do.
  template <class Select>
  std::vector<int> SelectLines(const Select& select) const;
  static Range GetRange(const Line& line, const double* x, double height);
  // Whether the contact lies on a line.
  bool IsOn(const Line& line, const double* x) const;
  double MeasureAcross(const Line& line, const double* x) const;
  Range GetRangeOn(const Line& line, const double* x) const;
  void JoinRing(std::vector<Stretch>& stretches) const;
  Stretch GetTrack() const;
  std::vector<Break> FindBreaks(const VekMathSetOfPointsNDWithVectors& track, int first, int second) const;
  bool IsAlone(const Line& line, const double* x, double length) const;
  bool EvalClearlyBeside(const Line& line, const double* x, int side, int sense, double* place, double* tangent) const;
  bool EvalBeside(const Line& line, const double* x, int side, int sense, double* place, double* tangent) const;
  bool EvalBeside(const Line& line, const double* x, int side, int sense, double distance, double* place,
                  double* tangent) const;
  void MoveOffLine(VekMathSetOfPointsNDWithVectors& track, int point, bool isSingular, const Line& line) const;
  bool RunsAlong(const Line& line, const double* way) const;
  bool FindBreak(const VekMathSetOfPointsNDWithVectors& track, int first, int second, const Line& line, double* before,
                 double* after, double* tangents) const;
  double GetWayFromArc(const Line& line, const double* x) const;
  bool FindLeap(const Line& line, const double* from, const double* to, const double* x, double* before, double* after,
                double* tangents) const;

  const VekConnectComputer& computer_;
  const VekTolerance& tolerance_;
  const double allowedLength_;
  const double beside_;  // points that are nearer to a line say nothing about its sides
  const VekBlendLengths lengths_;
  const VekCurvatureLines& lines_;
  std::vector<int> ignored_;  // numbers of lines, in their order
};
