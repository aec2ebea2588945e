#pragma once

#include <vector>

#include "VekCrvParam.h"

class VekPCurve;
class VekSoftwareConfiguration;
class VekSurface;

// A piece of a loop: a curve on a surface from a start to an end, which may lie before the start.
struct VekLoopPiece {
  const VekPCurve* curve;
  VekCrvParam start, end;
  double offset[2] = {0, 0};  // whole periods of u and v that bring it to the piece before it, across seams
};

// False, after a null fault, when a curve is missing.
bool VekCollectPieces(int n, const VekPCurve* const* curves, const VekCrvParam* starts, const VekCrvParam* ends,
                      std::vector<VekLoopPiece>& pieces);

// A loop of curves on a surface, cut into parts along which one coordinate of the parameter plane only rises or only
// falls. Beyond a seam the loop runs on in the plane. Where pieces do not meet, a straight part joins them.
// Neighbouring parts share their end to the last bit, so that a line across the loop crosses it exactly as often as it
// must.
//
// The coordinate is v; where the loop runs round a surface that is closed in u, it is u.
class VekLoopParts {
 public:
  struct Part {
    int piece;               // from 0; of a gap: the piece before it
    int arc;                 // of a gap: none
    double from, to;         // local values of the arc, in the sense of the curve
    double ends[2][2];       // (u, v) there
    double low[2], high[2];  // box
    int sense;               // in which the loop runs through it, 1 or -1
    bool isGap = false;
  };

  void Prepare(VekSoftwareConfiguration* configuration, const std::vector<VekLoopPiece>& pieces);
  bool IsEmpty() const { return parts_.empty(); }
  const std::vector<Part>& GetParts() const { return parts_; }
  const VekLoopPiece& GetPiece(int i) const { return pieces_[static_cast<size_t>(i)]; }
  int GetNumberOfPieces() const { return static_cast<int>(pieces_.size()); }
  const VekSurface* GetSurface() const { return surface_; }
  void GetBox(double low[2], double high[2]) const;
  // The parts that may come within a reach of a place, in their order.
  std::vector<int> FindNear(const double uv[2], const double reach[2]) const;
  bool RunsRound() const { return around_ >= 0; }  // the surface, without closing in the plane
  double GetPeriod(int k) const { return periods_[k]; }

  void Eval(const Part& part, double t, double uv[2], double* slope = nullptr) const;  // of a gap: t from 0 to 1
  VekCrvParam GetParam(const Part& part, double t) const;

  // Whether the place lies inside the loop; on the left of one that runs round the surface. The border belongs to
  // either side by rounding alone.
  bool IsInside(const double uv[2]) const;
  double GetArea() const;  // signed: positive when the loop runs counter-clockwise

 private:
  void AddCurve(VekSoftwareConfiguration* configuration, int piece);
  void Join();
  void SortIntoBands();
  size_t GetBand(double value) const;
  int CountBeyond(const double uv[2]) const;

  std::vector<VekLoopPiece> pieces_;
  std::vector<Part> parts_;              // in the order of the loop
  std::vector<std::vector<int>> bands_;  // the parts that reach into equal slices of the loop
  const VekSurface* surface_ = nullptr;
  double periods_[2] = {0, 0};
  double low_[2] = {0, 0}, high_[2] = {0, 0};  // box
  int along_ = 1;                              // the coordinate that parts are monotone in
  int around_ = -1;                            // in which the loop runs round the surface; -1: it closes
  double turn_ = 0;                            // by how much, signed
};
