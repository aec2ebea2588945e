/*
 * Relates the parameters of two surfaces of which at least one is an offset. Run finds the signed
 * distance between them and, over a plane or a canonical surface, measures the linear map from the
 * (u, v) of surface_ to that of offset_. An empty map_ after a successful Run means that the
 * parameters are taken as equal. The two query methods answer from that state, so Run has to come
 * first.
 */
#include "pelmora/curve_tools/VekOffsetReport.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekOffsetSurface.h"
#include "VekToleranceOf.h"
#include "pelmora/framework/VekIsGiven.h"

namespace {

// A surface and what it is an offset of, one after the other; `distance` gets the sum of the offsets.
std::vector<const VekSurface*> GetChain(const VekSurface* surface, double& distance) {
  std::vector<const VekSurface*> chain;
  // The surface itself heads the chain, so a size above 1 means that it is an offset. Null gives
  // an empty chain and distance 0.
  for (distance = 0; surface;) {
    chain.push_back(surface);
    if (!surface->IsATypeOf(VekOffsetSurfaceType)) break;
    distance += static_cast<const VekOffsetSurface*>(surface)->GetOffset();
    surface = static_cast<const VekOffsetSurface*>(surface)->GetReferenceSurface();
  }
  return chain;
}

}  // namespace

VekOffsetReport::VekOffsetReport(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface,
                                 VekSurface* offset)
    : factory_(factory), configuration_(configuration), surface_(surface), offset_(offset) {}

bool VekOffsetReport::Run() {
  distance_ = 0;
  // For other basic surfaces the work ends here with success, distance_ 0 and no map.
  isFound_ = Initialize() && (!IsRelevant() || (ComputeOffset() && ComputeUVTransfo()));
  return isFound_;
}

bool VekOffsetReport::Initialize() {
  // Cleared first, or a run that ends before ComputeUVTransfo would keep the map of an earlier
  // one.
  map_.reset();
  return VekIsGiven(surface_) && VekIsGiven(offset_) &&
         (surface_->IsATypeOf(VekOffsetSurfaceType) || offset_->IsATypeOf(VekOffsetSurfaceType));
}

bool VekOffsetReport::IsRelevant() const {
  const VekSurface* const basic = offset_->GetBasicSurface();
  return basic->IsATypeOf(VekPlaneType) || basic->IsATypeOf(VekCanonicalSurfaceType);
}

bool VekOffsetReport::ComputeOffset() {
  double ofSurface, ofOffset;
  const auto surfaces = GetChain(surface_, ofSurface), offsets = GetChain(offset_, ofOffset);
  const auto holds = [](const auto& chain, const VekSurface* one) {
    return std::find(chain.begin(), chain.end(), one) != chain.end();
  };
  // Signed, from surface_ to offset_. If offset_ lies 3 from a surface that lies 2 from surface_,
  // this is 5 - 0 = 5; if surface_ is itself an offset by 2 of offset_, it is 0 - 2 = -2.
  distance_ = ofOffset - ofSurface;
  // Two offsets are accepted as they are; otherwise one surface has to occur in the chain of the
  // other.
  return (surfaces.size() > 1 && offsets.size() > 1) || holds(offsets, surface_) || holds(surfaces, offset_);
}

// Walks from the point along the normal by the signed distance and asks the other surface for the
// parameters there. InvertPoint must return exactly 1, so other outcomes count as no image.
bool VekOffsetReport::ReportParam(const VekSurParam& in, VekSurParam& out, bool forward) const {
  const VekSurface *const from = forward ? surface_ : offset_, *const to = forward ? offset_ : surface_;
  VekMathVector normal;
  return from->EvalNormal(in, normal) &&
         to->InvertPoint(from->EvalPoint(in) + normal * (forward ? distance_ : -distance_), out) == 1;
}

// Three places determine a linear map. When one of them has no image, as on the seam of the offset, others are taken.
bool VekOffsetReport::ComputeUVTransfo() {
  double low[2], high[2];
  surface_->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  const double periods[] = {offset_->GetPeriodU(), offset_->GetPeriodV()};
  VekMathPoint2D place, image;
  VekMathVector2D slopes[2];  // of the image, by each coordinate of the place
  const auto report = [&](const VekMathPoint2D& at, VekMathPoint2D& found) {
    VekSurParam param;
    if (!ReportParam(surface_->CreateParam(at[0], at[1]), param, true)) return false;
    found.SetCoord(param.GetParamU(), param.GetParamV());
    return true;
  };
  const auto findSlope = [&](int k) {
    // Half the range keeps the far place inside the limits: from 0.2, 0.25 or 0.3 it ends at 0.7,
    // 0.75 or 0.8.
    const double step = (high[k] - low[k]) / 2;
    slopes[k] = VekMathVector2D(0, 0);
    // A near place shows on which side the far one lies when the seam of the offset is between them.
    for (const double part : {1. / 16, 1.}) {
      VekMathPoint2D at = place, found;
      at[k] += part * step;
      if (!report(at, found)) return false;
      for (const int i : {0, 1}) {
        double moved = found[i] - image[i];
        // Takes out whole periods so that the move comes closest to the expected one, which is 0
        // for the near place. With period 6, range 6 and true slope 1, a near move read as -5.8125
        // becomes 0.1875 and gives slope 1. The far move, read as -3, is then compared with 3 and
        // corrected to 3; without the near place, -3 and 3 would be equally likely.
        if (periods[i] > 0) moved -= periods[i] * std::round((moved - part * step * slopes[k][i]) / periods[i]);
        slopes[k][i] = moved / (part * step);
      }
    }
    return true;
  };
  bool isFound = false;
  for (const double part : {0.25, 0.2, 0.3}) {
    for (const int k : {0, 1}) place[k] = low[k] + part * (high[k] - low[k]);
    isFound = report(place, image) && findSlope(0) && findSlope(1);
    if (isFound) break;
  }
  if (!isFound) return false;

  const double epsilon = VekToleranceOf(factory_).Epsg();
  bool isSame = true;  // at the three places
  for (const int i : {0, 1}) {
    isSame = isSame && std::fabs(image[i] - place[i]) < epsilon;
    // A slope error is weighed by the shift it causes at the far place: 0.001 over a range of 10
    // counts as 0.005.
    for (const int k : {0, 1}) isSame = isSame && std::fabs(slopes[k][i] - (i == k)) * (high[k] - low[k]) / 2 < epsilon;
  }
  if (isSame) return true;
  const VekMath2x2Matrix matrix(slopes[0], slopes[1], 0);
  // The slopes are the columns of the matrix, and the vector is chosen so that place goes to
  // image.
  map_.emplace(matrix, VekMathVector2D(image[0], image[1]) - matrix * VekMathVector2D(place[0], place[1]));
  return true;
}

// Also returns false when the parameters are equal and there is no map, so false alone does not
// mean that Run failed.
bool VekOffsetReport::GetLinearTransfoUV(VekMathTransformation2D& map, bool forward) {
  if (!isFound_ || !map_) return false;
  if (!forward) return map_->Inverse(map) != 0;
  map = *map_;
  return true;
}

bool VekOffsetReport::GetEquivalentParam(const VekSurParam& in, VekSurParam& out, bool forward) {
  if (!isFound_) return false;
  VekMathPoint2D place(in.GetParamU(), in.GetParamV());
  VekMathTransformation2D map;
  // Without map_ the default transformation stays in use and stands for equal parameters. If the
  // inverse fails, out is still written, but the return value is false.
  const bool isKnown = !map_ || GetLinearTransfoUV(map, forward);
  place = map * place;
  out = (forward ? offset_ : surface_)->CreateParam(place[0], place[1]);
  return isKnown;
}
