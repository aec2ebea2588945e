#pragma once

#include <vector>

#include "PelmoraExport.h"
#include "VekPooled.h"

class VekError;
class VekTolerance;

// The knots of a curve or of one direction of a surface: distinct values in increasing order, each with its
// multiplicity.
//
// Arcs are the spans between neighbouring knots. They count from 1 at the first span of the initial definition; spans
// that an extension added before it (as many as the index offset) are 0, -1 ... Local values count from the start of
// their arc. End multiplicities are degree + 1. A periodic vector is held clamped; the flag remembers what it was.
class PELMORA_EXPORT VekKnotVector : public VekPooled {
 public:
  explicit VekKnotVector(int degree);  // without knots, to be set
  // Knots at equal distances. With wrong data, `error` is set, which the caller must throw, and the vector has no
  // knots; otherwise `error` is null.
  VekKnotVector(const VekTolerance& tolerance, VekError*& error, int degree, int periodic, int nbArcs, double low,
                double high);
  // Refused: knots that decrease or lie closer than the tolerance, multiplicities outside 1 ... degree + 1.
  VekKnotVector(const VekTolerance& tolerance, VekError*& error, int degree, int periodic, int nbKnots,
                const double* knots, const int* multiplicities, int offset = 0);
  // Every knot k becomes factor * k + shift. A negative factor reverses the order.
  VekKnotVector(const VekKnotVector& other, double factor, double shift, const VekTolerance& tolerance);
  void Set(const VekKnotVector& other, double factor, double shift, const VekTolerance& tolerance);
  // Stores the data without checks.
  void SetNonUniformKnotVector(int degree, int nbKnots, const double* knots, const int* multiplicities);

  int GetDegree() const { return degree_; }
  void SetDegree(int degree);  // the knots stay, multiplicities at the ends follow, inner ones are cut to the degree
  int GetNumberOfKnots() const { return static_cast<int>(knots_.size()); }
  int GetNumberOfArcs() const { return knots_.empty() ? 0 : static_cast<int>(knots_.size()) - 1; }
  const double* GetKnots() const { return knots_.data(); }  // distinct values, from 0
  int GetKnotMultiplicity(int rank) const;                  // from 1
  int GetNumberOfControlPoints() const;
  int IsPeriodic() const { return periodic_; }
  void SetPeriodic(int periodic) { periodic_ = periodic != 0; }
  int IsUniform() const;

  int GetIndexOffset() const { return leftOffset_; }  // arcs added before the first knot
  void SetIndexOffset(int offset) { leftOffset_ = offset; }
  int GetRightIndexOffset() const { return rightOffset_; }
  void SetRightIndexOffset(int offset) { rightOffset_ = offset; }
  // No more arcs were added than there are. An offset below 0 counts arcs of the initial definition that are gone.
  static bool AreSoundOffsets(int left, int right, int arcs);
  // The offsets of a definition that was extended: the arcs outside what the former one began with.
  void FollowExtension(const VekKnotVector& former);
  int GetInitialDegree() const { return initialDegree_; }
  void SetInitialDegree(int degree) { initialDegree_ = degree; }

  int GetFirstArc() const { return 1 - leftOffset_; }
  int GetLastArc() const { return GetNumberOfArcs() - leftOffset_; }
  // The arc of a global value and the value counted from its start. An inner knot belongs to the arc that starts there,
  // a value outside to the nearest end arc.
  void SearchArcFromParameter(double global, int& arc, double& local) const;
  double GetGlobalParam(double local, int arc) const;
  void GetInternalExtremities(int arc, double& low,
                              double& high) const;  // local: 0 and the span; 0, 0 when no such arc
  // 1 when every knot strictly inside the arcs firstArc ... lastArc leaves the derivative of that order continuous.
  int GetContinuity() const { return continuity_; }  // the lowest order of continuity at inner knots; 100 without any
  int IsContinuousOnDomain(int order, int firstArc, int lastArc) const;
  double ParameterAssociatedToVertexRank(int i) const;  // mean of the knots that control point i stands on; i from 1
  int FirstVertexForOneArc(int arc) const;              // the first of the degree + 1 control points of an arc, from 1
  // Knots all below the first or all above the last, in increasing order; multiplicity 0 means the degree. The former
  // end knot keeps the degree as multiplicity, the new end gets degree + 1, the offset of that side grows.
  void Extrapol(int nbKnots, const double* knots, const int* multiplicities);

  // Whether curves can stand on it: two knots or more, increasing and finite, of sound multiplicities and offsets.
  bool IsSound() const;
  // All knots, each repeated by its multiplicity.
  std::vector<double> GetFlatKnots() const;
  // The same knots, from the same first arc on.
  bool operator==(const VekKnotVector& other) const {
    return degree_ == other.degree_ && periodic_ == other.periodic_ && GetFirstArc() == other.GetFirstArc() &&
           knots_ == other.knots_ && multiplicities_ == other.multiplicities_;
  }

 private:
  int degree_, initialDegree_;
  int periodic_ = 0, leftOffset_ = 0, rightOffset_ = 0;
  std::vector<double> knots_;
  std::vector<int> multiplicities_;  // one a knot
  int continuity_ = kNoKnots;

  static constexpr int kNoKnots = 100;
  void FindContinuity();  // after each change of the degree or a multiplicity
};
