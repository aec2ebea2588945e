#include "VekHoldCurveFilletComputer.h"

#include "VekHeldBall.h"

const VekBlendLayout VekHoldCurveFilletComputer::kLayout = {14, 4, {{0, 4}, {1, 7}, {}}, 10, 13};

std::unique_ptr<VekConnectEquation> VekHoldCurveFilletComputer::CreateEquation(double) const {
  return std::make_unique<VekHeldEquation<VekHeldBall>>(configuration_, tolerance_,
                                                        VekHeldBall{{sides_[0], sides_[1]}, radius_});
}
