#pragma once

// A track: a place for each parameter with its first and second derivative, quintic in between. The arrays are borrowed
// and hold row after row.
struct VekTrackRows {
  const double* params;  // increasing
  int n, dim;
  double *points, *first, *second;
};

// Gives the free derivatives the values with which the third derivative is least all over the track: the integral of
// its square. There the track has four continuous derivatives, three where the first derivative is held.
//
// `held`: for each row the sum of 1 (first derivative) and 2 (second); null: none. With `pull` > 0 the places between
// the ends may move, too, each drawn back to its former place with this force. Nothing is written before all is
// computed.
void VekMinimizeJerk(const VekTrackRows& track, const int* held, double pull = 0);

// The place of the track, and its derivatives if wanted, at a parameter of the arc that begins with row `arc`.
void VekEvalTrack(const VekTrackRows& track, int arc, double param, double* point, double* first = nullptr,
                  double* second = nullptr);
