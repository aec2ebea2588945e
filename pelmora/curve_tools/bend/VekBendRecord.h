#pragma once

#include <memory>
#include <vector>

#include "VekMathPoint.h"
#include "VekMathVector.h"
#include "VekOzmOperator.h"

class VekBendResult;
class VekGeoQBRScaleManager;
class VekOzmStream;

// The inputs and results of operators that make bends, as they are recorded, drawn and printed.
struct VekBendRecord {
  using Pieces = std::vector<std::unique_ptr<VekBendResult>>;

  VekGeoFactory* factory = nullptr;
  VekSoftwareConfiguration* configuration = nullptr;
  std::vector<VekMathPoint> points;
  std::vector<VekMathVector> directions;
  double radius = 0;
  VekGeoQBRScaleManager* scale = nullptr;  // of what was read; for the operator to own

  // The points travel as geometry. Neither side leaves it in the factory.
  void Write(VekOzmStream& stream) const;
  bool Read(VekOzmStream& stream, const char* operatorName);  // false, after a null fault, without the points

  void TellLevel(VekOzmOutput& out) const;
  void TellRadius(VekOzmOutput& out) const;
  void Draw() const;  // each point, and its direction as long as the radius

  // Of the diagnostic; null for a value that is none.
  static const char* NameOf(int diagnostic);
  // From green for the first of `count` to red for the last.
  struct Colour {
    int rgb[3];
    Colour(int index, int count);
  };

  static void WriteCurves(VekOzmStream& stream, const VekOzmOperator* op, const Pieces& pieces);
  static bool AreCurvesValid(VekOzmStream& stream, VekOzmOutput& out, const VekOzmOperator* op, const Pieces& pieces);
  static void TellCurves(VekOzmStream& stream, VekOzmOutput& out, int count, const char* what);
  // Prints the kind of each piece, with the tag of its curve when requested, and draws the curve.
  static void TellPieces(VekOzmOutput& out, const Pieces& pieces, const char* what, bool withTag);
};
