#pragma once

// The private parts of the marcher: the data of one march, and its steps.

#include <algorithm>
#include <functional>
#include <memory>
#include <vector>

#include "VekMathEndPoints.h"
#include "VekMathImplicitSystem.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSmallLinear.h"

class VekMathAttrList;
class VekMathIntervalND;

constexpr int kVekRoom = VekMathImplicitSystem::kMaxUnknowns;

// The settings of marches, read from the attributes of a solve.
struct VekMathMarchSettings {
  double sag = 0, minStep = 0, maxStep = 0;
  int nbGroups = 1;
  int groupEnd[kVekRoom] = {};  // first unknown after each group
  double distortion[kVekRoom];  // length in space per unit of each unknown
  bool hasDistortion = false;   // whether the caller gave them
  double unit[kVekRoom];        // what the marched unknowns are times the caller's
  bool multipleDomain = false;
  int nbSupports = 0;  // leading groups of the multiple domain
  int supportEnd[kVekRoom] = {};
  bool mustLeave[kVekRoom] = {};
  double wide[2][kVekRoom];
  bool singularity = false;  // end at singular points
  bool oneWay = false;
  bool withVectors = false;
  bool keepIncomplete = false, keepGoodHalf = false;
  bool allDirections = false, singularTangent = false;

  void Read(int n, const VekMathIntervalND& domain, const VekTolerance&, const VekMathAttrList* const* lists,
            int nbLists);
  // Each measures the groups apart and returns the largest.
  double Length(const double* d) const;

  VekMathMarchSettings() { std::fill_n(distortion, kVekRoom, 1.0), std::fill_n(unit, kVekRoom, 1.0); }
};

struct VekMathImplicitSystem::State {
  VekMathMarchSettings settings;
  int diagnostic = 0;
  bool hasReachedMostPoints = false;  // in one of its marches
  int indexEndPoint = -1;
  std::shared_ptr<const VekMathEndPoints> endPoints;           // null when there are none
  std::shared_ptr<const VekMathEndPoints> endPointsInLengths;  // as the last marches in lengths needed them
  double unitsOfEndPoints[kVekRoom];
  std::function<double(const double*)> getHeight;  // of the caller's unknowns, for end points that have heights
  int endMode = 0;
  int soughtConstraint = 0;  // the watched constraint whose zero is being located
  std::vector<int> stopConstraints;
  struct Ends {
    int code[2] = {0, 0};
    std::vector<int> constraints[2];
  };
  std::vector<Ends> tracks;
  const VekMathAttrList* attributes = nullptr;  // given to the constructor
};

// A box around a stretch of a track, which shows for most places that the stretch does not contain them.
class VekMathTrackBox {
 public:
  static constexpr double kMostBulge = 0.15;  // of its chord: no arc of a track leaves that by more

  explicit VekMathTrackBox(const VekMathSetOfPointsND& stretch);
  void Join(const VekMathTrackBox& other);
  bool MayContain(const double* x, const double* lengths, double epsg) const;

 private:
  int n_;
  bool isPoint_;
  double low_[kVekRoom], high_[kVekRoom];
};

// Moves a point onto the solutions of the system, inside the plane through it that is orthogonal to a given direction.
class VekMathCorrector {
 public:
  explicit VekMathCorrector(VekMathImplicitSystem& system) : J(system.GetNumberOfUnknowns()), system_(system) {}

  // False when it does not converge quickly. `fixed` (an unknown, or -1) is not moved at all.
  bool Run(double* x, const double* normal, int fixed = -1, int maxIterations = 7);
  // The same by least corrections, for places where the plane cuts the curve at a small angle. Slower. Where the curve
  // reaches the plane of the fixed unknown twice, close together, `from` is a place of it on the wanted side.
  bool RunLeastNorm(double* x, int fixed = -1, const double* from = nullptr, int maxIterations = 40);
  // Tangent of the solution curve after Run, along the plane's normal. Unit length.
  void Tangent(double* t) const;

  double total = 0;   // length of all corrections together
  double left = 0;    // length of the last correction, where these did not shrink to nothing
  int sign = 0;       // of the determinant of the Jacobian closed by the plane's normal
  double pivots = 0;  // its smallest over its largest pivot
  VekMathNxNFullMatrix J;
  double f[kVekRoom];
  double norm = 0;  // as IsNull left it

 private:
  VekMathImplicitSystem& system_;
  VekMathSmallLu lu_;
};

// A place near x where the Jacobian loses rank, within about `reach`: x is moved there. The equations need not vanish:
// branches that pass each other without meeting have such a place between them. False when there is none.
bool VekMathFindSingularPlace(VekMathImplicitSystem& system, double reach, double* x);

// The place near x where solutions touch the plane on which unknown `fixed` keeps its value, or pass it at a small
// angle. Of two places close together it is the one nearer to `from`. The equations need not vanish: the solutions may
// pass by. False when there is no such place within 1000 resolutions and `farther`.
bool VekMathFindTouch(VekMathImplicitSystem& system, int fixed, const double* from, double* x, double farther = 0);

// A curve of degree three in the space of the unknowns, over [0, length].
struct VekMathArc {
  int n = 0;
  double length = 0;
  double c[4][kVekRoom];  // coefficients, constant first

  void SetHermite(int n, const double* x0, const double* t0, const double* x1, const double* t1, double length);
  double Coordinate(int k, double s) const { return c[0][k] + s * (c[1][k] + s * (c[2][k] + s * c[3][k])); }
  void Point(double s, double* x) const;
  void Tangent(double s, double* t) const;  // unit
  double Nearest(const double* x) const;    // parameter of the nearest point, within [0, length]
  // All of unknown k lies between these.
  void Surround(int k, double& low, double& high) const;
  // The first place where unknown k passes a bound by more than the tolerance for good or for a while: returns the
  // parameter at which it reaches the bound, or a negative value when it does not.
  double Leaves(int k, double bound, int side, double tolerance) const;
};
