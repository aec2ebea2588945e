#pragma once

#include <memory>
#include <vector>

#include "VekGuidePair.h"
#include "VekMathSetOfPointsND.h"

class VekSurSurPair;

// Nodes of arcs that follow a curve on both surfaces: places (u1, v1, u2, v2) with derivatives by the length of the
// curve in these four.
struct VekContactNode {
  double station;  // of the guides
  double length;   // from the first node
  double x[4], first[4], second[4];
};

// Where two surfaces meet beside a pair of guides, whether they touch there or cross.
//
// In the plane of a station both surfaces are sections, and their height over each other is a function of one variable.
// Where the surfaces cross, its root next to the guides is the place. Where they touch, the root is double or none at
// all: rounding, or a gap within the tolerance, moves it far to the side. There the place is the ridge instead, at
// which the height has its extreme: which is as exact as the normals. Where touching turns into crossing, root and
// ridge part; the nearer the guides are to one of them, the more it counts. Where surfaces also agree in their
// curvature, no place across is better than another, and the guides decide.
//
// So each station has one place, a smooth function of the station: stretches that are joined have neither gaps nor
// doubles.
class VekContactLine {
 public:
  // Gaps up to the tolerance are no gaps. From the threshold on, the sine of the angle between the surfaces is that of
  // a crossing.
  VekContactLine(const VekSurSurPair& pair, const VekGuidePair& guides, double threshold, double tolerance);

  // Wherever the domain ends. `height`: by how much the surfaces come apart on the ridge, negative when they cross
  // beside it; left where they cross clearly.
  bool Find(double station, double* x, double* height = nullptr) const;

  struct Run {
    double from, to;
    bool isCut[2];   // the ends lie where the curve leaves the domain
    bool isOpen[2];  // the ends lie where the surfaces part
  };
  // The stretches between two stations along which the surfaces meet inside the domain, or beside it by no more than is
  // allowed.
  std::vector<Run> FindRuns(double from, double to, double allowed) const;

  // Appends arcs that follow the curve between two stations; the first node continues what is there. False when no
  // arcs do so.
  bool AddArcs(double from, double to, std::vector<VekContactNode>& nodes) const;

  const VekGuidePair& GetGuides() const { return guides_; }

 private:
  struct Section;
  struct Frame;
  bool FindPlace(double station, double* x, double* height) const;
  bool IsAtTip(double station) const;
  bool FindTip(double station, double* x) const;
  bool Cut(int side, const Frame& frame, double across, double* uv, Section& section) const;
  bool MakeNode(double station, double from, double to, VekContactNode& node) const;
  double ComputeError(const VekContactNode& a, const VekContactNode& b) const;

  const VekSurSurPair& pair_;
  const VekGuidePair& guides_;
  const double threshold_, tolerance_;
  double noise_ = 0;
};

// The four lists that spline curves are made of.
struct VekContactArcs {
  std::unique_ptr<VekMathSetOfPointsND> params, points, first, second;
  explicit VekContactArcs(const std::vector<VekContactNode>& nodes);
};
