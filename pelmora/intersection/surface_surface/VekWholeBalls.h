#pragma once

#include <memory>

#include "VekMathConstants.h"
#include "VekMathPoint.h"
#include "VekMathVector.h"
#include "VekSharedBall.h"
#include "VekSurSurPair.h"

class VekSurSurResultCurve;

// Two surfaces that are one ball within the resolution: whole ones of any kind, as imported balls are, and parts of
// exact ones. On exact balls with the same poles and seams, what they share is known in closed form.
class VekWholeBalls {
 public:
  // Nothing for other surfaces.
  static std::unique_ptr<VekWholeBalls> Find(const VekSurSurPair& pair);
  ~VekWholeBalls();
  VekWholeBalls(const VekWholeBalls&) = delete;
  VekWholeBalls& operator=(const VekWholeBalls&) = delete;

  const VekSurSurPair& GetExact() const { return *exact_; }
  // Whether what lies on the left of a loop as seen from outside does so in the parameter plane, too.
  bool IsUpright(int side) const { return balls_[side].isUpright; }
  // An edge of the exact balls, as a curve on both surfaces. Along a seam it gets the parameters of the side on which
  // `inside` lies. Null where a surface does not follow it.
  std::unique_ptr<VekSurSurResultCurve> MakeCurve(const std::shared_ptr<VekSurSurPair>& pair,
                                                  const VekSharedBall::Edge& edge, const VekMathPoint& inside) const;

 private:
  struct Ball {
    int around;             // the unknown that goes round: 0 for u, 1 for v
    VekMathPoint poles[2];  // at the low and the high end of the other one
    VekMathPoint centre;
    VekMathVector x, y, z;  // to the seam, beside it, and to the high pole
    double radius;
    double low[2] = {0, -VekPIBY2}, high[2] = {Vek2PI, VekPIBY2};  // longitude and latitude
    bool isExact = false;                                          // with these angles for parameters
    bool isUpright;

    bool ReadExact(const VekSurSurPair& pair, int side);

    // False for surfaces without poles, or with another seam than a ball has.
    bool FindPoles(const VekSurSurPair& pair, int side);
    bool FindSeam(const VekSurSurPair& pair, int side);
  };
  VekWholeBalls() = default;
  bool LieOnBall(const VekSurSurPair& pair) const;

  // The border or seam on which an edge runs: one unknown is constant there.
  struct Border {
    int k;
    double value, away;  // the latter in space
  };
  Border FindBorder(const VekSurSurPair& pair, int side, const VekSharedBall::Edge& edge) const;
  bool FindRange(const VekSurSurPair& pair, int k, const VekSharedBall::Edge& edge, double range[2]) const;

  Ball balls_[2];
  VekMathPoint centre_;
  double radius_ = 0;
  VekGeoFactory* factory_ = nullptr;
  VekSurface* spheres_[2] = {};
  std::unique_ptr<const VekSurSurPair> exact_;
};
