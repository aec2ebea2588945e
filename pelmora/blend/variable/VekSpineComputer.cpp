#include "VekSpineComputer.h"

#include "VekCurve.h"
#include "VekStartTest.h"

VekSpineComputer::VekSpineComputer(const VekBlendLayout& layout, const VekBlendInput& input, const VekCurve* spine)
    : VekConnectComputer(layout, input) {
  AddSpine(spine);
}

// Where solutions fill a region, every place would be a start.
bool VekSpineComputer::IsGoodStart(const double* x) const {
  return VekConnectComputer::IsGoodStart(x) && GetStartTest().HasDirection(x);
}

std::vector<double> VekSpineComputer::FindKinks(int side) const {
  const VekMathInterval range = domain_.GetInterval(sides_.GetParam(side));
  Kinks& kinks = kinks_[size_t(side)];
  if (kinks.low != range.GetMin() || kinks.high != range.GetMax())
    kinks = {range.GetMin(), range.GetMax(), VekConnectComputer::FindKinks(side)};
  return kinks.places;
}

// Compares tracks by the distance of the middle of the contacts from the places on all spines. A blend may pass the
// start of a closed spine several times, and counts as a whole.
void VekSpineComputer::FinishTracks() {
  if (HasInputInit()) return;
  JoinRings();
  RemoveOutdone(sides_.GetParam(2), [this](const double* x) {
    const VekMathVector middle = (sides_.EvalPoint(0, x) + sides_.EvalPoint(1, x)) * 0.5;
    double sum = 0;
    for (int i = 2; i < sides_.GetNumber(); ++i) sum += (sides_.EvalPoint(i, x) - middle).Norm();
    return sum;
  });
}
