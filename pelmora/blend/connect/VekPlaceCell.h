#pragma once

// A rectangle of a surface's parameters, a stretch of a curve, or a single place. In it points, normals and tangents
// are linear functions of the parameters, which run from -1 to 1, up to a rest.
struct VekPlaceCell {
  struct Coordinate {
    double value = 0, gains[2] = {0, 0}, rest = 0;
  };
  double low[2] = {0, 0}, high[2] = {0, 0};
  Coordinate point[3], normal[3], along[3];  // the normal on the blend's side; the derivative of a curve
  // Where an offset folds its normal turns over. Here it goes on smoothly, and the cell may hold either.
  bool holdsNormal = true, holdsOpposite = false;

  double reach = 0, turn = 0;  // how far points and directions stray from the middle
  bool isClear = true;         // false: it bends too much for samples to show all that
  // How much points and normals bend along each parameter: what a cut across it spares.
  double placeBends[2] = {0, 0}, turnBends[2] = {0, 0};
  bool isWhole = true;                      // one patch of a surface, or a part of one formula of a curve
  int halves[2][2] = {{-1, -1}, {-1, -1}};  // the cells behind a cut across each parameter; -1: not cut yet
};
