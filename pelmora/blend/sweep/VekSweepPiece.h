#pragma once

#include <functional>

#include "pelmora/blend/VekConnectPieceCx2.h"

// A piece of a sweep, whose sections lie in the planes across its last support.
class VekSweepPiece : public VekConnectPieceCx2 {
 public:
  using VekConnectPieceCx2::VekConnectPieceCx2;
  // How the sections lie. Keys from 11 on describe a second surface as those from 1 on describe the first.
  //   1  int: 1 when its sections bend more towards the surface's normal than the surface there, all along; -1 when
  //      less, 0 when as much, 2 when that changes. 4 VekMathSetOfPointsND: where, with both ends, on the track, or
  //      between two surfaces on the contact. 5 const int*: the signs between these places, the piece's.
  //   2  int: 1 or -1, the side of the other support on which a section leaves the surface; 0 for neither
  //   3  double: from contact to contact, in the middle of the piece; 6 double: from the contact there to the spine
  //   9  int: 1, between two surfaces only; 19 int: 1 when both contacts have the blend on the same side, else -1
  void GetCaracteristicInformation(int key, void* information) const override;
  // The planes of neighbouring sections meet in a line. What lies beyond it runs back, and the surface is twisted where
  // that is only a part of a section.
  bool RunTwistDetection(const VekCrvParam& start, const VekCrvParam& end, int support, VekMathSetOfLongs& kinds,
                         VekMathSetOfPointsND& zones) const override;

 private:
  struct Stretch {
    double start, end;  // of the track
    int sign;
  };
  // The parts of the track, between two places, on which a function of it keeps its sign.
  std::vector<Stretch> FindSigns(double from, double to, const std::function<double(double)>& function) const;
  double CompareBends(int surface, double track) const;
  int FindSide(int surface, const std::vector<double>& row) const;
  int FindTwist(double track) const;   // VekBlendTwist
  mutable std::vector<int> signs_[2];  // handed out
};
