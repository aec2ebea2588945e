#pragma once

#include <vector>

#include "VekMathVector.h"
#include "VekTolerance.h"

class VekMathSetOfLongs;
class VekMathStream;

// Points of any dimension, stored one after the other: solutions of a system, the points of a track, parameter pairs.
// Points and coordinates count from 0 (IsMonotonousAlong alone counts coordinates from 1). Room grows geometrically and
// is kept by Reset, so that a set reused in a loop stops allocating. Reading by index is safe from several threads.
class PELMORA_EXPORT VekMathSetOfPointsND : public VekPooled {
 public:
  explicit VekMathSetOfPointsND(int dim, int capacity = 0);  // the capacity is only a hint
  // Copies the points and the dimension, as far as both kinds of set have them; the cursor is reset.
  VekMathSetOfPointsND(const VekMathSetOfPointsND&);
  VekMathSetOfPointsND& operator=(const VekMathSetOfPointsND&);
  virtual ~VekMathSetOfPointsND();
  virtual const char* IsA() const;                // the exact class
  virtual int IsAKindOf(const char* name) const;  // the class or a base

  int GetDimension() const { return dim_; }
  int GetNumberOfPoints() const { return count_; }
  const double* GetData() const { return storage_.data() + 2 * dim_; }  // point after point
  // For writing coordinates; the pointer ends when the set changes size. From then until the next Reset, searches are
  // slower, because they lose their quick rejection.
  double* GetData() {
    boxed_ = false;
    return storage_.data() + 2 * dim_;
  }
  void Reset();  // no points, cursor before the first; the room stays

  // The cursor stands before the first point after construction, Reset and Beginning; adding points does not move it.
  int Next() const {  // 1 while there is a next point
    if (cursor_ + 1 >= count_) return 0;
    ++cursor_;
    return 1;
  }
  void Beginning() const { cursor_ = -1; }
  int GetCurrentIndex() const { return cursor_; }
  void GetPoint(double* x) const { GetPoint(cursor_, x); }
  void GetPoint(int i, double* x) const {
    const double* point = (*this)[i];
    for (int k = 0; k < dim_; ++k) x[k] = point[k];
  }
  const double* operator[](int i) const { return GetData() + static_cast<size_t>(i) * dim_; }

  int AddPoint(const double* x);                      // the index of the new point
  int AddNewPoint(const double* x, double distance);  // -1, and nothing added, when a point lies within the distance
  void InsertPoint(const double* x, int index);       // before the point `index`; the number of points: at the end
  void ReplacePoint(int index, const double* x);
  void ReplacePoints(const VekMathSetOfPointsND& other);  // all of them; dimension and number become the other's
  void SetCoordAtPoint(int index, int coord, double value);
  void RemovePoint(int index);
  void RemovePoints(const VekMathSetOfLongs& indices);  // indices into the set as it is before; repetitions allowed
  // Keeps the first of any points closer than `distance`, wherever they stand. The flag has no effect.
  void RemoveMultiplePoints(double distance, int keepOrder = 0);

  // Appends the other's points, without the first when `skipFirst`: that one repeats the last point of this set where a
  // march continues. An empty set takes them all.
  virtual void AddSet(const VekMathSetOfPointsND& other, int skipFirst);
  virtual void AutoInvert();                     // reverses the order of the points
  void Invert(VekMathSetOfPointsND& out) const;  // out becomes this set reversed
  // Points `index` to the last go to `tail`, emptied first; this set keeps 0 to index - 1, and the split point too when
  // `shared`.
  virtual void Split(int index, VekMathSetOfPointsND& tail, int shared = 1,
                     const VekTolerance& = VekGetDefaultTolerance());
  void Sort(int coord);  // ascending, stable

  // To the nearest of the POINTS, the first on ties; -1 and VekMathInfinite for an empty set.
  double DistanceMin(const double* x, const VekTolerance&, int& nearest) const { return DistanceMin(x, nearest); }
  double DistanceMin(const double* x, int& nearest) const;
  // The ends of the nearest segment of the polyline; 0 for an empty set, 1 else (both are 0 in a set of one point).
  int GetClosestPoints(const double* x, int& before, int& after) const;
  // Whether x lies within `distance` of the POLYLINE through the points; `index` is the start of the first such
  // segment.
  int IsContaining(const double* x, double distance, int* index = nullptr) const;

  // Returns 1 when the coordinate increases, 2 when it decreases, otherwise 0. Equal neighbours are allowed, but a
  // constant coordinate gives 0. COORDINATES COUNT FROM 1. With a second coordinate, returns the first result that is
  // not 0.
  int IsMonotonousAlong(int coordFrom1, int otherCoordFrom1 = 0) const;
  // Whether every point lies within `distance` (0: the tolerance's Epsg) of the chord between the two points farthest
  // apart, in the given coordinates. Two points are linear, coincident ones not.
  int IsLinear(int n, const int* coords, double distance, const VekTolerance&) const;
  int IsLinear(int n, const int* coords, const VekTolerance& tolerance) const {
    return IsLinear(n, coords, 0, tolerance);
  }
  // 1 when three or more points all lie within `distanceTol` (0: Epsg) of a circle whose radius is below the model
  // size. first x second is the normal, first points to the first point. Else the outputs stay as they were. A
  // coordinate that the set does not have counts as 0.
  int FindCircle(const int coords[3], double& radius, double* centre, VekMathVector& first, VekMathVector& second,
                 double distanceTol, double radiusTol, const VekTolerance&) const;
  // 1 when all points lie within `tol` (0: Epsg) of a conic in the two coordinates. kind: 0 ellipse, 1 hyperbola,
  // 2 parabola, -1 none; deviation: the largest distance. a >= b are the semi-axes, `angle` leads from the first
  // coordinate's axis to that of a; a circle has a = b and angle 0. A hyperbola's a is the semi-axis through its
  // vertices, whatever b is. A parabola has its vertex as centre, its focal length as a, b = 0, and opens along
  // `angle`.
  int FindConic(int c0, int c1, double tol, const VekTolerance&, int& kind, double* centre, double& deviation,
                double& a, double& b, double& angle) const;
  // Removes inner points within `distance` of the chord between the kept neighbours; a straight track becomes two
  // points.
  void Simplify(double distance);
  double Length() const;                         // of the polyline
  void BoundingBox(double* lowHighPairs) const;  // untouched for an empty set

  void Stream(VekMathStream&) const;
  static VekMathSetOfPointsND* UnStream(VekMathStream&);  // the caller's

 protected:
  // The data of the derived kinds is stored here, so that every operation keeps them together with the points.
  void CarryVectors();  // gives this set a vector at each point, 0 at first
  const double* Vector(int i) const { return vectors_.data() + static_cast<size_t>(i) * dim_; }
  double* Vector(int i) { return vectors_.data() + static_cast<size_t>(i) * dim_; }
  void CopyVectors(const VekMathSetOfPointsND& other);   // of a set with the same points
  void CopyTangents(const VekMathSetOfPointsND& other);  // those that are known
  const double* Tangent(int end) const;                  // 0 first, 1 last; null when unknown
  void SetTangent(int end, const double* tangent);
  void InsertRow(const double* x, const double* v, int index);  // v may be null
  void ForgetTangentAt(int index);  // in a set with vectors, when that end of the track changed

 private:
  double* Points() { return storage_.data() + 2 * dim_; }
  void Surround(const double* x);  // extends the box
  bool IsOutsideBox(const double* x, double distance) const;
  void Select(const std::vector<int>& indices);  // this set becomes its points of these indices, in this order
  double SegmentSquareDistance(int i, const double* x) const;
  void EstimateTangent(int end, const VekTolerance&);

  int dim_, count_ = 0;
  mutable int cursor_ = -1;
  bool boxed_ = true;  // whether the box below holds all points
  bool hasVectors_ = false;
  std::vector<double> storage_;      // low and high corner of a box around the points, then the points
  std::vector<double> vectors_;      // one a point when hasVectors_, else empty
  std::vector<double> tangents_[2];  // at the first and the last point; empty when not set
};
