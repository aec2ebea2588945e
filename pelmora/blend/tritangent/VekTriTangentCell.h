#pragma once

#include <cstddef>
#include <vector>

#include "VekMathVector.h"

class VekBlendSide;
class VekSurface;

// A rectangle of a support's parameters. On it places and normals are linear, up to remainders that are sampled.
struct VekTriTangentCell {
  double low[2], high[2];

  VekMathVector place, normal;      // in the middle; the normal towards the blend, and no unit vector
  VekMathVector ways[2], turns[2];  // what they gain from there to the high end of u and v
  double offPlace, offNormal;       // the remainders

  // On a cell that is nearly flat the remainder of a normal is that of its place times the curvature, but for a little:
  // centres above the surface have a remainder of their own, which vanishes where the ball is as round as the surface.
  double curvature;
  VekMathVector up;  // the mean normal; null on other cells
  // Along the mean normal and across it: of places, and of normals beyond what follows from the curvature.
  struct Remainder {
    double along = 0, across = 0;
  };
  Remainder ofPlace, ofNormal;

  double mostRadius;                     // no larger ball that touches the cell is clear of the obstacles
  bool hasManyPatches[2];                // along u and v: more than were sampled
  double placeBends[2], normalBends[2];  // how much of the remainders a cut across u or v spares
  double cuts[2];                        // where
  // The normal of an offset that folds back turns over at the fold, however small a cell across it is, and so does that
  // of a cone or a torus at an apex. So such a cell is cut into its two sheets: where the surface runs as its basis
  // does, or before the apex (1), and where it runs back (-1). On each of them the normal goes on smoothly. 0: not cut
  // so.
  int sheet;
  bool folds;                       // both are there, and not cut apart yet
  bool isEmpty;                     // nothing of its sheet is in the cell
  int halves = -1;                  // the index of the first of two; -1: not cut yet
  int unclear = 0, guesses = 0;     // how often the search met the cell where it may hold sections, and tried it
  std::vector<size_t> findsBeside;  // the sections found beside the cell, of those it has looked at
  size_t looked = 0;

  VekTriTangentCell(const VekBlendSide& side, const double* low, const double* high, int sheet,
                    const std::vector<VekMathVector>& obstacles);
  double GetWidth() const { return ways[0].Norm() + ways[1].Norm(); }
  double GetTurn() const { return turns[0].Norm() + turns[1].Norm(); }

 private:
  struct Samples;
  void FindCuts(const VekBlendSide& side, Samples& samples);
  void FindSheets(const Samples& samples);
  void MeasureRemainders(const Samples& samples);
  void AllowForUnseenPatches(const VekSurface& surface);
  double FindClearRadius(const std::vector<VekMathVector>& obstacles) const;
};
