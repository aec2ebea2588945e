#include "VekSpineComputer.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VekConnectEquation.h"
#include "VekCurve.h"
#include "VekMathImplicitSystem.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSmallLinear.h"
#include "VekTolerance.h"

// Behind the parameters of the surfaces.
constexpr int kSpine = 4;

VekSpineComputer::VekSpineComputer(const VekBlendLayout& layout, const VekBlendInput& input, const VekCurve* spine)
    : VekConnectComputer(layout, input) {
  AddSpine(spine);
}

// Of the middle of the contacts from the places on all spines.
double VekSpineComputer::MeasureDistance(const double* x) const {
  const VekMathVector middle = (sides_.EvalPoint(0, x) + sides_.EvalPoint(1, x)) * 0.5;
  double sum = 0;
  for (int i = 2; i < sides_.GetNumber(); ++i) sum += (sides_.EvalPoint(i, x) - middle).Norm();
  return sum;
}

// Whether others come nearer at every place that the track has.
bool VekSpineComputer::IsOutdone(size_t track) const {
  const VekMathSetOfPointsND& own = *tracks_[track].points;
  double x[VekMathImplicitSystem::kMaxUnknowns];
  for (int k = 1; k < own.GetNumberOfPoints(); ++k) {
    for (int c = 0; c < dimension_; ++c) x[c] = std::midpoint(own[k - 1][c], own[k][c]);
    if (!IsOutdoneAt(track, x)) return false;
  }
  return true;
}

bool VekSpineComputer::IsOutdoneAt(size_t track, const double* at) const {
  const double distance = MeasureDistance(at) - tolerance_.Resolution();
  for (size_t i = 0; i < tracks_.size(); ++i) {
    const VekMathSetOfPointsND& other = *tracks_[i].points;
    for (int k = 1; k < other.GetNumberOfPoints() && i != track; ++k) {
      const double before = at[kSpine] - other[k - 1][kSpine], behind = at[kSpine] - other[k][kSpine];
      if (before * behind > 0 || before == behind) continue;
      double x[VekMathImplicitSystem::kMaxUnknowns];
      for (int c = 0; c < dimension_; ++c) x[c] = std::lerp(other[k - 1][c], other[k][c], before / (before - behind));
      if (MeasureDistance(x) < distance) return true;
    }
  }
  return false;
}

// A blend leads through a start in one direction: where solutions fill a region, every place would be one.
bool VekSpineComputer::IsGoodStart(const double* x) const {
  constexpr double kLeast = 1e-7;
  constexpr int kRoom = VekMathImplicitSystem::kMaxUnknowns;
  if (!VekConnectComputer::IsGoodStart(x)) return false;
  VekMathNxNFullMatrix J(dimension_);
  system_->EvalJacobian(x, &J);
  double lengths[kRoom], rows[kRoom * kRoom], values[kRoom], directions[kRoom * kRoom];
  FindLengths(lengths);
  for (int row = 0; row + 1 < dimension_; ++row)
    for (int k = 0; k < dimension_; ++k) rows[row * dimension_ + k] = J.GetCoef(row, k) / lengths[k];
  VekMathSmallSvd(dimension_ - 1, dimension_, rows, values, directions);
  return values[dimension_ - 2] > kLeast * values[0];
}

void VekSpineComputer::FinishTracks() {
  if (HasInputInit()) return;
  std::vector<size_t> unwanted;
  for (size_t i = tracks_.size(); i-- > 0;)
    if (IsOutdone(i)) unwanted.push_back(i);
  for (const size_t i : unwanted) {
    tracks_.erase(tracks_.begin() + static_cast<std::ptrdiff_t>(i));
    if (initTrack_ == static_cast<int>(i)) initTrack_ = initIndex_ = -1;
    if (initTrack_ > static_cast<int>(i)) --initTrack_;
  }
}
