#include "pelmora/approximation/VekBasicExtrapolNurbsBipar.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekBSpline.h"
#include "VekFrFNurbsBipar.h"
#include "VekNurbsBiparData.h"
#include "VekOzmnull.h"
#include "pelmora/framework/VekFrFOpeInputError.h"

VekBasicExtrapolNurbsBipar::VekBasicExtrapolNurbsBipar(VekSoftwareConfiguration* configuration,
                                                       VekFrFNurbsBipar* surface, int side, double cut, double low,
                                                       double high, double length, int order, int orientation)
    : configuration_(configuration),
      surface_(surface),
      side_(side),
      cut_(cut),
      low_(low),
      high_(high),
      length_(length),
      order_(order),
      orientation_(orientation) {
  if (!surface) VekOzmnull();
  if ((side != 0 && side != 1) || !(low < high) || !(length > 0) || (order != 1 && order != 2) ||
      (orientation != 1 && orientation != -1)) {
    auto* error = new VekFrFOpeInputError(VekFrFOpeInputError::InvalidGetUse);
    error->Throw(__FILE__, __LINE__);
  }
}
VekBasicExtrapolNurbsBipar::~VekBasicExtrapolNurbsBipar() = default;

VekFrFNurbsBipar* VekBasicExtrapolNurbsBipar::GetExtrapolatedNurbsBipar() { return result_.release(); }

void VekBasicExtrapolNurbsBipar::Run() {
  result_.reset();
  if (!surface_) return;
  const int direction = side_ + 1;
  const bool atEnd = orientation_ == 1;
  const VekKnotVector former = surface_->GetData().GetKnots(direction);
  const double across[] = {atEnd ? former.GetKnots()[0] : cut_,
                           atEnd ? cut_ : former.GetKnots()[former.GetNumberOfArcs()]};
  const double along[] = {low_, high_};
  surface_->ActiveSplit(side_ == 0 ? across : along, side_ == 0 ? along : across);

  // Rows across the border: control points with all coordinates of a line along it, weighted when rational.
  VekBSpline rows = surface_->GetData().GetRows(direction);
  if (rows.degree < order_) rows.RaiseDegree(order_ - rows.degree);
  const std::vector<double> bezier = rows.GetBezierPoints();
  const int width = rows.width, degree = rows.degree, size = surface_->IsRational() ? 4 : 3;
  const size_t arcs = bezier.size() / (static_cast<size_t>(degree + 1) * width);
  const auto row = [&](int k) {  // counted from the border inwards
    const size_t first = atEnd ? (arcs - 1) * (degree + 1) + (degree - k) : k;
    return &bezier[first * width];
  };
  std::vector<double> breaks(rows.knots);
  breaks.erase(std::unique(breaks.begin(), breaks.end()), breaks.end());
  const double span = atEnd ? breaks.back() - breaks[breaks.size() - 2] : breaks[1] - breaks[0];

  // How fast the surface leaves over its border, by parameter.
  const int count = width / size;
  double speed = 0, border = 0;
  for (int i = 0; i < count; ++i) {
    const double *p = row(0) + i * size, *q = row(1) + i * size;
    const double wp = size == 4 ? p[3] : 1, wq = size == 4 ? q[3] : 1;
    double square = 0;
    for (int c = 0; c < 3; ++c) square += std::pow(p[c] / wp - q[c] / wq, 2);
    const double own = std::sqrt(square) * degree / span * wq / wp;
    speed = row_ >= 0 && row_ < count ? (i == row_ ? own : speed) : speed + own / count;
    if (i == 0) continue;
    const double* before = p - size;
    square = 0;
    for (int c = 0; c < 3; ++c) square += std::pow(p[c] / wp - before[c] / (size == 4 ? before[3] : 1), 2);
    border += std::sqrt(square);
  }
  const double least = surface_->GetTolerance().MinLength();
  if (speed < least || border < least) return;
  double step = (longest_ > 0 ? std::min(length_, longest_) : length_) / speed;  // by parameter

  // The same value, first and (for order 2) second derivatives at the border; weights must stay above 0.
  std::vector<double> next(static_cast<size_t>(order_ + 1) * width);
  for (bool isSound = false; !isSound; step /= 2) {
    isSound = true;
    for (int i = 0; i < width; ++i) {
      const double p0 = row(0)[i], d1 = (p0 - row(1)[i]) * degree / span;
      const double d2 = degree < 2 ? 0 : (p0 - 2 * row(1)[i] + row(2)[i]) * degree * (degree - 1) / (span * span);
      next[i] = p0;
      next[width + i] = p0 + step * d1 / order_;
      if (order_ == 2) next[2 * width + i] = p0 + step * d1 + step * step * d2 / 2;
      if (size == 4 && i % 4 == 3)
        for (int k = 1; k <= order_; ++k) isSound &= next[k * width + i] > 0.1 * p0;
    }
    if (isSound) break;
  }
  VekBSpline patch;
  patch.degree = order_;
  patch.width = width;
  patch.knots.assign(order_ + 1, 0);
  patch.knots.insert(patch.knots.end(), order_ + 1, step);
  for (int k = 0; k <= order_; ++k) {
    const double* from = &next[static_cast<size_t>(atEnd ? k : order_ - k) * width];
    patch.poles.insert(patch.poles.end(), from, from + width);
  }
  VekNurbsBiparData data = surface_->GetData();
  data.SetRows(patch, direction);
  result_ = std::make_unique<VekFrFNurbsBipar>(std::move(data), surface_->GetTolerance());
}
