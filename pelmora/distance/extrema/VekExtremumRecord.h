#pragma once

#include "VekCrvParam.h"
#include "VekMathVector2D.h"

class VekCurve;
class VekDistanceExtremaSolver;
class VekGeoFactory;
class VekGeoQBRScaleManager;
class VekOzmOutput;
class VekOzmStream;
class VekTolerance;

enum VekExtremumType { MinimalExtremum = 0, MaximalExtremum = 1, ConstantExtremum = 2, UndefinedExtremum = 3 };
enum VekExtremumAreaType { MinimalArea = 0, MaximalArea = 1, MinimalAndMaximalArea = 2, UndefinedArea = 3 };

// How the squared distance of two curves behaves about a pair of places, to the second order.
struct VekExtremumAnalysis {
  double SquareDistance = 0;
  int EigenCount = 0;              // 0 unknown, 1 the same in all directions, 2
  double Eigenvalues[2] = {0, 0};  // the larger one in size first
  VekMathVector2D Eigenvectors[2];
  bool HasNullDirection = false;  // in which the second order vanishes
  double NullDirectionAngle = 0;  // from the first eigenvector towards the second
  bool IsConstant = false;        // a neighbour in that direction is as far apart

  // `step`: how far along the curves a neighbour lies.
  void Analyse(double s, double t, const VekDistanceExtremaSolver& solver, const VekTolerance& tolerance,
               double resolution, double step);
};

// A pair of places where the distance between two curves is least, greatest or constant.
class VekExtremumRecord {
 public:
  VekExtremumRecord() = default;
  VekExtremumRecord(const VekCrvParam& first, const VekCrvParam& second, const VekDistanceExtremaSolver& solver,
                    const VekTolerance& tolerance, double resolution, double step, double scale);

  void Classify(const VekTolerance& tolerance, bool ignoresConstant);
  static bool IsEqual(const VekExtremumRecord& a, const VekExtremumRecord& b);
  bool IsUndefined() const { return MainType == UndefinedExtremum || SecondType == UndefinedExtremum; }
  double GetDistance() const;

  void Write(VekOzmStream& stream, const VekCurve* const curves[2]) const;
  void Read(VekOzmStream& stream, const VekCurve* const curves[2], VekGeoQBRScaleManager* scale);
  void Dump(VekOzmOutput& out) const;
  void Draw(VekGeoFactory* factory, const VekCurve* const curves[2]) const;

  double DistanceTolerance = 0, Epsilon = 0, Scale = 0;
  VekCrvParam Params[2];
  VekExtremumAnalysis Analysis;
  VekExtremumType MainType = UndefinedExtremum, SecondType = UndefinedExtremum;
};

// A stretch along which the distance keeps its extreme value.
class VekExtremumAreaRecord {
 public:
  static bool IsEqual(const VekExtremumAreaRecord& a, const VekExtremumAreaRecord& b);
  void Write(VekOzmStream& stream, const VekCurve* const curves[2]) const;
  void Read(VekOzmStream& stream, const VekCurve* const curves[2], VekGeoQBRScaleManager* scale);
  void Dump(VekOzmOutput& out) const;

  VekExtremumRecord Bounds[2];
  VekExtremumAreaType AreaType = UndefinedArea;
};

VekExtremumType VekClassifyEigenvalue(const VekTolerance& tolerance, double value);
