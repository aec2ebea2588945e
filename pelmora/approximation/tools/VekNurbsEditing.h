#pragma once

#include <algorithm>
#include <optional>
#include <vector>

#include "VekKnotVector.h"
#include "VekMathPoint.h"
#include "VekNurbsToolsInfo.h"

class VekOzmOutput;
class VekOzmStream;
class VekTolerance;

// One operation of the tools with its arguments, so that it can be recorded.
struct VekNurbsEdit {
  enum Kind {
    kConversion,
    kInsertion,
    kInsertions,
    kRemoval,
    kReplacement,
    kKnots,
    kMultiplicity,
    kDegree,
    kSplit,
    kInversion,
    kExchange,
    kDeformation
  };
  Kind kind = kConversion;
  int number = 0;  // a rank, a degree, or the wanted number of insertions
  int multiplicity = 0;
  double low = 0, high = 0;  // one value: low
  int left = 0, right = 0;
  std::vector<double> values = {};
  std::vector<int> multiplicities = {};
  std::optional<VekKnotVector> knots = {};

  static VekNurbsEdit MakeInsertions(int count, const double* values, const int* multiplicities);
  static VekNurbsEdit MakeKnots(const VekKnotVector* knots, int left, int right);
  void Dump(VekOzmOutput& out) const;
  void Write(VekOzmStream& stream) const;
  void Read(VekOzmStream& stream, double ratio, const VekTolerance& tolerance);
};

// Edits along one parameter of NURBS data, the same for curves and for either direction of surfaces: what may be done,
// and how it is said. Derived classes hold the data.
class VekNurbsEditing {
 public:
  virtual ~VekNurbsEditing() = default;

  double tolerance = 0;
  int maxDegree = 11;
  bool isC1Enough = false;                     // else inner knots keep the data C2
  bool isChanged = false, isDeformed = false;  // since somebody reset them

  virtual const VekKnotVector& GetKnots() const = 0;
  VekNurbsToolsInfo GetKnot(int rank, double& value) const;
  VekNurbsToolsInfo LocateKnot(double value, int& rank) const;
  VekNurbsToolsInfo Do(const VekNurbsEdit& edit);
  bool Has(const VekNurbsEdit& edit) const;  // whether the knots are now what the edit was to make of them
  void WriteSettings(VekOzmStream& stream) const;
  void ReadSettings(VekOzmStream& stream, double ratio);
  VekNurbsToolsInfo CheckKnots() const;
  bool HasMultiplicity(int multiplicity) const {  // may an inner knot have it?
    return multiplicity >= 1 && multiplicity <= GetKnots().GetDegree() - (isC1Enough ? 0 : 2);
  }

  static bool ArePositive(const double* weights, int count) {  // also when there are none
    return !weights || std::all_of(weights, weights + count, [](double weight) { return weight > 0; });
  }

 protected:
  virtual VekMathPoint Eval(double t) const = 0;  // of a surface: on the line in its middle
  virtual void Insert(const double* values, const int* multiplicities, int count) = 0;
  virtual void Remove(double value, int times) = 0;
  virtual void Change(const VekKnotVector& knots, int left, int right) = 0;
  virtual void RaiseDegree(int by) = 0;
  virtual void LowerDegree(int by, int left, int right) = 0;
  virtual void Split(double low, double high) = 0;
  virtual void Reverse() = 0;

 private:
  VekNurbsToolsInfo CheckInsertion(double value, int& multiplicity) const;  // 0: becomes as many as C2 allows
  VekNurbsToolsInfo KnotInsertion(double value, int multiplicity);
  VekNurbsToolsInfo MultipleKnotInsertion(int count, const double* values, const int* multiplicities);
  VekNurbsToolsInfo KnotRemoval(int rank);
  VekNurbsToolsInfo KnotReplace(int rank, double value, int left, int right);
  VekNurbsToolsInfo ChangeKnotVector(const VekKnotVector* knots, int left, int right);
  VekNurbsToolsInfo ImposeMultiplicity(int rank, int multiplicity);
  VekNurbsToolsInfo ImposeDegree(int degree, int left, int right);
  VekNurbsToolsInfo ActiveSplit(double low, double high);
  VekNurbsToolsInfo Invert();
  double MeasureLength(double from, double to) const;
  VekNurbsToolsInfo TakeKnots(const std::vector<double>& knots, const std::vector<int>& multiplicities, int left,
                              int right);
  VekNurbsToolsInfo CheckEnds(int points, int left, int right) const;
  VekNurbsToolsInfo Done(bool deforms);
};
