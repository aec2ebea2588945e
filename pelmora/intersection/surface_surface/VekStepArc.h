#pragma once

// The cubic between two places of a march with their tangents, from 0 to 1. It runs along the chord evenly.
struct VekStepArc {
  double start[4], chord[4], turns[2][4] = {};  // how the ends turn away from the chord

  VekStepArc(const double* x1, const double* x2, const double* T1, const double* T2) {
    double square = 0, along[2] = {};
    for (int k = 0; k < 4; ++k) {
      start[k] = x1[k], chord[k] = x2[k] - x1[k];
      square += chord[k] * chord[k], along[0] += T1[k] * chord[k], along[1] += T2[k] * chord[k];
    }
    for (int k = 0; k < 4 && along[0] > 0 && along[1] > 0; ++k)
      turns[0][k] = T1[k] * square / along[0] - chord[k], turns[1][k] = T2[k] * square / along[1] - chord[k];
  }
  double operator()(int k, double s) const {
    return start[k] + s * (chord[k] + (1 - s) * ((1 - s) * turns[0][k] - s * turns[1][k]));
  }
};
