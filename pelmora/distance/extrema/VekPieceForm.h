#pragma once

#include <algorithm>

#include "VekMathPoint.h"
#include "VekMathVector.h"
#include "pelmora/framework/VekCurvePieces.h"
#include "pelmora/framework/VekSurfacePieces.h"

constexpr int kMostUnknowns = 4;     // of two surfaces
constexpr double kFlatPiece = 0.15;  // a flat one bends by less than this part of its size

// A piece of a curve or a surface about its middle, in units that make its parameters [-1, 1]:
// c + first (s, t) + second (ss, st, tt) + third (sss, sst, stt, ttt) + no more than the rest; the rests of its first
// and second derivatives have bounds of their own. A curve has s alone.
struct VekPieceForm {
  explicit VekPieceForm(const VekCurvePieces::Cell& piece);
  explicit VekPieceForm(const VekSurfacePieces::Cell& piece);
  explicit VekPieceForm(const VekSurfacePieces::Block& block);  // a ball around its box: no parameters, all is rest

  VekPieceForm GetAlong(const VekMathVector& direction) const;  // moves only along it; of length 1
  VekPieceForm GetPointAt(const VekMathPoint& place) const;     // with as many parameters, which move nothing

  int count;  // of parameters
  VekMathPoint c;
  VekMathVector first[2], second[3], third[4];
  double rest, restOfSlope[2], restOfBend[3];
};

// Where shapes run alongside, pieces become countless. After so many pairs a search has taken long: from then on a
// place that is worse than the best one by no more than this is enough.
constexpr long kPatience = 2000;
inline double VekGetAllowance(long visits, double epsilon, double resolution) {
  return visits < kPatience ? 0.1 * epsilon
                            : std::min(0.1 * resolution, epsilon * static_cast<double>(visits) / kPatience);
}

// No places of the two pieces are nearer than this. Where they run alongside it falls short of the distance by the
// fourth power of their size only, so that few pieces are enough.
double VekGetLeastDistance(const VekPieceForm& a, const VekPieceForm& b);
// The same for the farthest places: none are farther apart.
double VekGetGreatestDistance(const VekPieceForm& a, const VekPieceForm& b);
