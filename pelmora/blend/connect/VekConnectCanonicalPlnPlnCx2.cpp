#include "VekConnectCanonicalPlnPlnCx2.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekPlane.h"
#include "VekTolerance.h"

namespace {

struct Stretch {
  double low = -std::numeric_limits<double>::infinity(), high = -low;
  bool isBounded = true;  // false: the limits are those of the whole model
};

// Where the line uv + t duv lies inside the limits. An empty stretch when it misses them.
Stretch Clip(const VekSurLimits& limits, const double* uv, const double* duv, double modelSize, double slack) {
  Stretch inside;
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  for (int k = 0; k < 2; ++k) {
    if (std::fabs(duv[k]) * modelSize <= slack) {
      if (uv[k] < low[k] - slack || uv[k] > high[k] + slack) inside.high = -std::numeric_limits<double>::infinity();
      continue;
    }
    const double a = (low[k] - uv[k]) / duv[k], b = (high[k] - uv[k]) / duv[k];
    inside.low = std::max(inside.low, std::min(a, b)), inside.high = std::min(inside.high, std::max(a, b));
    inside.isBounded = inside.isBounded && low[k] > -modelSize && high[k] < modelSize;
  }
  return inside;
}

}  // namespace

bool VekConnectCanonicalPlnPlnCx2::IsPossible(const VekSurface& first, const VekSurface& second) {
  VekMathPlane planes[2];
  const VekSurface* const surfaces[2] = {first.GetBasicSurface(), second.GetBasicSurface()};
  for (int i = 0; i < 2; ++i) {
    if (!surfaces[i] || !surfaces[i]->IsATypeOf(VekPlane::kType)) return false;
    static_cast<const VekPlane*>(surfaces[i])->GetPlane(planes[i]);
  }
  return !planes[0].GetNormal().IsParallel(planes[1].GetNormal());
}

std::unique_ptr<VekConnectCanonicalSurSurCx2::Track> VekConnectCanonicalPlnPlnCx2::ComputeTrack() const {
  const PlaneSupport planes[2] = {PlaneSupport(supports_[0]), PlaneSupport(supports_[1])};
  const VekMathVector &n1 = planes[0].normal, &n2 = planes[1].normal;
  VekMathVector along = n1 ^ n2;
  const double square = along.SquareNorm(), distance = GetDistance();
  along.Normalize();
  if (commonEdge_) {
    const VekCrvLimits edge = commonEdge_->GetLimits();
    if ((commonEdge_->EvalPoint(edge.GetHigh()) - commonEdge_->EvalPoint(edge.GetLow())) * along < 0) along = -along;
  }
  // A centre at the distance from both planes.
  const double cosine = n1 * n2, rest = distance - (planes[0].origin - planes[1].origin) * n2;
  const VekMathVector centre =
      planes[0].origin + n1 * ((distance - cosine * rest) / square) + n2 * ((rest - cosine * distance) / square);

  double x[4], tangent[4];
  Stretch stretches[2];
  const VekTolerance& tolerance = GetFactory()->GetToleranceObject();
  for (int i = 0; i < 2; ++i) {
    planes[i].Locate(centre, x + 2 * i), planes[i].Project(along, tangent + 2 * i);
    stretches[i] =
        Clip(supports_[i].GetSurLimits(), x + 2 * i, tangent + 2 * i, GetFactory()->GetModelSize(), tolerance.Epsg());
  }
  const auto& [first, second] = stretches;
  const double common[2] = {std::max(first.low, second.low), std::min(first.high, second.high)};
  if (!(common[0] < common[1])) return nullptr;
  double ends[2] = {common[0], common[1]};
  if (first.isBounded && second.isBounded)
    ends[0] = std::min(first.low, second.low), ends[1] = std::max(first.high, second.high);
  else if (first.isBounded || second.isBounded)
    ends[0] = (first.isBounded ? first : second).low, ends[1] = (first.isBounded ? first : second).high;

  auto track = std::make_unique<Track>(4);
  double length = 0;
  for (const double t : tangent) length += t * t;
  length = std::sqrt(length);
  double unit[4];
  std::transform(tangent, tangent + 4, unit, [=](double t) { return t / length; });
  for (const double end : ends) {
    double point[4];
    for (int k = 0; k < 4; ++k) point[k] = x[k] + end * tangent[k];
    track->AddPointWithVector(point, unit);
  }
  return track;
}
