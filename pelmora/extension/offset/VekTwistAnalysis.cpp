/*
 * Looks for places where a surface folds or bends more sharply than a threshold, and keeps the
 * largest curvature met. Planes, spheres, cylinders and cones are answered by formula. Other
 * shapes are sampled on a grid in each smooth cell, and descents from suspicious nodes go to where
 * the normal is shortest; the places of largest curvature serve as further starts. Results gather
 * in twists_ and maxCurvature_, which the getters read after a run. The remaining code streams the
 * input out and back in one fixed order.
 */
#include "pelmora/extension/VekTwistAnalysis.h"

#include <algorithm>
#include <cmath>

#include "VekCone.h"
#include "VekCylinder.h"
#include "VekFactoryTools.h"
#include "VekHoldsBetween.h"
#include "VekIdOf.h"
#include "VekMathConstants.h"
#include "VekMathInterruption.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPlane.h"
#include "VekReadAs.h"
#include "VekScaledInput.h"
#include "VekSphere.h"
#include "VekSurface.h"
#include "VekSurfaceBends.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "pelmora/factories/ExtensionFactories.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/framework/VekRequireFinite.h"

namespace {

// Corresponds to a derivative of length 1e-6.
constexpr double kNullDerivative = 1e-12;  // squared; parameters are lengths
// Corresponds to a sine of 1e-3, an angle of about 0.06 degrees between Su and Sv.
constexpr double kParallel = 1e-6;         // squared sine

// First derivatives at a place, evaluated with the cell's own i and j, so that a place on the
// border of two cells is taken as part of the given one.
struct Derivatives {
  VekMathVector Su, Sv, normal;
  Derivatives(const VekSurface& surface, const VekSmoothCell& cell, double u, double v) {
    double jet[9];
    surface.EvalJet(cell.i, cell.j, u, v, 1, jet);
    Su = VekMathVector(jet[3], jet[4], jet[5]);
    Sv = VekMathVector(jet[6], jet[7], jet[8]);
    normal = Su ^ Sv;
  }
  // The squared normal equals a * b times the squared sine of the angle between Su and Sv, so the
  // last test does not depend on their lengths. With a = 4 and b = 1 the normal counts as missing
  // below 4e-6. Lengths near zero are caught first.
  bool HaveNoNormal() const {
    const double a = Su.SquareNorm(), b = Sv.SquareNorm();
    return a < kNullDerivative || b < kNullDerivative || normal.SquareNorm() < kParallel * a * b;
  }
};

}  // namespace

VekTwistAnalysis::VekTwistAnalysis(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                   const VekSurface* surface, const VekSurLimits& limits)
    : VekGeoOperator(factory), configuration_(configuration), surface_(surface), limits_(limits) {
  VekReportMissing(factory, surface);
}

VEK_CLASS_RECORD(VekTwistAnalysis, VekGeoOperator)
const VekString* VekTwistAnalysis::GetOperatorId() { return VekIdOf<"VekTwistAnalysis">(); }
VekGeoOpTimer* VekTwistAnalysis::GetTimer() { return VekTimerOf<"VekTwistAnalysis">(); }

// Leaves u and v untouched when there is no twist.
void VekTwistAnalysis::GetTwistUV(double& u, double& v) {
  if (IsTwisted()) u = twists_.front().u, v = twists_.front().v;
}
// filled tells that the analysis has run, not that it found something: a surface without twists
// gives true and an empty list. The list alternates u and v.
void VekTwistAnalysis::GetTwistUVs(bool& filled, VekRawColldouble& uv) {
  filled = hasRun_;
  uv.RemoveAll();
  for (const Place& place : twists_) uv.Append(place.u), uv.Append(place.v);
}
// The value counts as known after a run without twists for which both recording and a threshold
// were set. Otherwise the caller gets false and a huge value.
bool VekTwistAnalysis::GetMaxCurvature(double& curvature) {
  const bool isKnown = recordsCurvature_ && hasThreshold_ && hasRun_ && !IsTwisted();
  curvature = isKnown ? maxCurvature_ : VekMathInfinite / GetModelTolerance().Scale();
  return isKnown;
}

int VekTwistAnalysis::RunOperator() {
  if (VekReportMissing(GetFactory(), surface_)) return 1;
  VekRequireFinite(*this, "VekSurLimits", limits_);
  // Results of an earlier run are dropped, so the operator can run again with other settings.
  twists_.clear();
  maxCurvature_ = 0;
  const VekSurface& shape = *surface_->GetBasicSurface();
  if (!AnalyseCanonical(shape)) {
    const VekSurLimits inner = LeaveTipsOut(shape);
    FindFolds(shape, inner);
    // Once a fold is found and one twist is enough, the search for sharp bends is skipped.
    // maxCurvature_ then stays 0, which GetMaxCurvature does not hand out for a twisted surface.
    if (searchesAll_ || !IsTwisted()) FindSharpBends(shape, inner);
  }
  hasRun_ = true;
  return 0;
}

// Returns true when the shape is settled here and needs no sampling. A plane keeps the curvature 0
// set by RunOperator.
bool VekTwistAnalysis::AnalyseCanonical(const VekSurface& shape) {
  if (shape.IsATypeOf(VekPlane::kType)) return true;
  if (shape.IsATypeOf(VekSphere::kType)) {
    maxCurvature_ = 1 / static_cast<const VekSphere&>(shape).GetRadius();
    return true;
  }
  if (shape.IsATypeOf(VekCylinder::kType)) {
    maxCurvature_ = 1 / static_cast<const VekCylinder&>(shape).GetRadius();
    return true;
  }
  if (!shape.IsATypeOf(VekCone::kType)) return false;
  const auto& cone = static_cast<const VekCone&>(shape);
  double u0, v0, u1, v1;
  limits_.GetExtremities(u0, v0, u1, v1);
  const double epsg = GetModelTolerance().Epsg();
  // The apex is a twist if it lies inside the v range by more than the tolerance at both ends; an
  // apex on the border is accepted. One place in the middle of u stands for it, since all rules
  // meet there.
  if (v0 < cone.GetApexParam() - epsg && v1 > cone.GetApexParam() + epsg)
    twists_.push_back({(u0 + u1) / 2, cone.GetApexParam()});
  // A cone bends most where its radius is least, so the end with the smaller radius decides. With
  // radii 5 and 2 and an angle of 30 degrees the result is 0.5 / 2 = 0.25. A radius within the
  // tolerance would blow up the division and gives the huge value instead.
  const double radius = std::min(std::fabs(cone.GetRadiusAt(v0)), std::fabs(cone.GetRadiusAt(v1)));
  maxCurvature_ = radius > epsg ? std::sin(cone.GetAngle()) / radius : VekMathInfinite / GetModelTolerance().Scale();
  return true;
}

// Sides on which the surface stands still are moved inwards until it moves a little.
VekSurLimits VekTwistAnalysis::LeaveTipsOut(const VekSurface& shape) const {
  double low[2], high[2];
  limits_.GetExtremities(low[0], low[1], high[0], high[1]);
  // The sides are tested on the original limits, so moving one does not change the test of the
  // next.
  const double start[2][2] = {{low[0], low[1]}, {high[0], high[1]}};
  // Sides 0 to 3 are low u, high u, low v and high v.
  for (int side = 0; side < 4; ++side) {
    const int k = side / 2;  // 0: u is constant there
    const bool isHigh = side % 2 == 1;
    const double across = start[isHigh][k];
    double mixed = 0, reach = 0;  // how the derivative along the side grows, and what it is in the middle
    // Besides answering for one place on the side, this gathers the maxima that set the step
    // below, so it has to run before they are read.
    const auto standsStill = [&](double share) {
      double uv[2];
      uv[k] = across;
      uv[1 - k] = std::lerp(start[0][1 - k], start[1][1 - k], share);
      const VekSurParam param = shape.CreateParam(uv[0], uv[1]);
      VekMathVector Su, Sv, Suu, Suv, Svv;
      shape.EvalFirstDeriv(param, Su, Sv);
      shape.EvalSecondDeriv(param, Suu, Suv, Svv);
      // Written as a negated comparison so that a derivative that is not a number counts as
      // moving, and the side stays where it is.
      if (!((k == 0 ? Sv : Su).SquareNorm() < kNullDerivative)) return false;
      mixed = std::max(mixed, Suv.Norm());
      uv[k] = 0.5 * (start[0][k] + start[1][k]);
      shape.EvalFirstDeriv(shape.CreateParam(uv[0], uv[1]), Su, Sv);
      reach = std::max(reach, (k == 0 ? Sv : Su).Norm());
      return true;
    };
    if (!VekHoldsBetween(standsStill)) continue;
    const double little = 1e-3 * reach;
    const double width = start[1][k] - start[0][k];
    // The derivative along the side is about 0 there and grows by roughly mixed per unit inwards,
    // so little / mixed reaches a thousandth of its middle value. With mixed = 1, reach = 1 and
    // width = 2 the step is 0.001. The condition keeps the step below a tenth of the width and
    // avoids dividing by a vanishing mixed; two opposite sides therefore cannot cross.
    const double step = mixed * width > 10 * little ? little / mixed : 0.1 * width;
    (isHigh ? high[k] : low[k]) += isHigh ? -step : step;
  }
  return VekSurLimits(low[0], low[1], high[0], high[1], limits_.GetReference());
}

// To where the normal is shortest; keeps that place when the surface folds there.
void VekTwistAnalysis::FollowNormal(const VekSurface& shape, const VekSmoothCell& cell, const VekSurLimits& inner,
                                    double u, double v) {
  double u0, v0, u1, v1, x[2] = {u, v};
  inner.GetExtremities(u0, v0, u1, v1);
  constexpr double kOnBorder = 1e-9, kOnePlace = 1e-3;  // of the range of parameters
  const double marginU = kOnBorder * (u1 - u0), marginV = kOnBorder * (v1 - v0);
  // Run moves x from the start to the end of the descent, so the tests below look at the place
  // reached.
  VekNormalLength(shape, cell).Run(x);
  // A shortest normal in a corner of the limits is ignored, while one on a single border still
  // counts if the normal vanishes there.
  const bool isOnU = x[0] < u0 + marginU || x[0] > u1 - marginU, isOnV = x[1] < v0 + marginV || x[1] > v1 - marginV;
  if ((isOnU && isOnV) || !Derivatives(shape, cell, x[0], x[1]).HaveNoNormal()) return;
  const bool isKnown = std::any_of(twists_.begin(), twists_.end(), [&](const Place& known) {
    // Several descents often end in the same fold. With ranges of 3 and 4 the diagonal is 5, and
    // places closer than 0.005 are taken as one.
    return std::hypot(known.u - x[0], known.v - x[1]) < kOnePlace * std::hypot(u1 - u0, v1 - v0);
  });
  if (!isKnown) twists_.push_back({x[0], x[1]});
}

void VekTwistAnalysis::FindFolds(const VekSurface& shape, const VekSurLimits& inner) {
  const std::vector<VekSmoothCell> cells = VekFindSmoothCells(shape, inner);
  // The fewer the cells, the finer the grid in each: a single cell gets 13 x 13 nodes, 2 to 25
  // cells get 8 x 8, more get 6 x 6. This bounds the work on surfaces with many cells.
  const int n = cells.size() == 1 ? 12 : cells.size() < 26 ? 7 : 5;
  std::vector<VekMathVector> normals(static_cast<size_t>(n + 1) * (n + 1));
  std::vector<double> lengths(normals.size());
  for (const VekSmoothCell& cell : cells) {
    VekMathInterruption::Check();
    const auto rank = [&](int i, int j) { return static_cast<size_t>(i) * (n + 1) + j; };
    const auto place = [&](int k, int i) { return cell.low[k] + (cell.high[k] - cell.low[k]) * i / n; };
    // The whole grid is filled first, because the next pass compares each node with neighbours on
    // both sides.
    for (int i = 0; i <= n; ++i)
      for (int j = 0; j <= n; ++j) {
        normals[rank(i, j)] = Derivatives(shape, cell, place(0, i), place(1, j)).normal;
        lengths[rank(i, j)] = normals[rank(i, j)].SquareNorm();
      }
    for (int i = 0; i <= n; ++i)
      for (int j = 0; j <= n; ++j) {
        // From the shortest normal around, or where it turns over.
        bool isShortest = true, turns = false;
        // The neighbourhood is cut off at the cell's border. It includes the node itself, which
        // changes neither flag.
        for (int p = std::max(i - 1, 0); p <= std::min(i + 1, n); ++p)
          for (int q = std::max(j - 1, 0); q <= std::min(j + 1, n); ++q) {
            isShortest &= lengths[rank(p, q)] >= lengths[rank(i, j)];
            // A negative product means that the normal flips between two nodes, so a fold may lie
            // between them even if neither is a local minimum. Only the shorter of the two starts
            // a descent, or both when they are equal.
            turns |= normals[rank(p, q)] * normals[rank(i, j)] < 0 && lengths[rank(p, q)] >= lengths[rank(i, j)];
          }
        if (!isShortest && !turns) continue;
        FollowNormal(shape, cell, inner, place(0, i), place(1, j));
        if (IsTwisted() && !searchesAll_) return;
      }
  }
}

// Beside a narrow fold the surface bends more and more sharply.
void VekTwistAnalysis::FindSharpBends(const VekSurface& shape, const VekSurLimits& inner) {
  const std::vector<VekSmoothCell> cells = VekFindSmoothCells(shape, inner);
  // Both sides are needed, since a bend that is concave on one side is convex on the other.
  for (const bool isPositive : {true, false}) {
    const VekSurfaceBends::Place place = VekSurfaceBends(shape, inner, isPositive).FindLargest();
    // A place on a border belongs to several cells and is followed in each, as the derivatives may
    // differ from one to the other.
    for (const VekSmoothCell& cell : cells)
      if ((searchesAll_ || !IsTwisted()) && place.u >= cell.low[0] && place.u <= cell.high[0] &&
          place.v >= cell.low[1] && place.v <= cell.high[1])
        FollowNormal(shape, cell, inner, place.u, place.v);
    // Starts from 0, so a side from which the surface bends away, with a negative value, does not
    // lower the result.
    maxCurvature_ = std::max(maxCurvature_, place.value);
    // IsTwisted is asked again because the descents just above may have added a twist.
    if (hasThreshold_ && place.value > threshold_ && (searchesAll_ || !IsTwisted()))
      twists_.push_back({place.u, place.v});
  }
}

// --- Record, replay and dumps

void VekTwistAnalysis::Dump(VekOzmOutput& out) {
  VekGeoOperator::Dump(out);
  double u0, v0, u1, v1;
  limits_.GetExtremities(u0, v0, u1, v1);
  out << "Surface = " << VekGeoOpDebug::StringForID(surface_) << "\n   in limits: u " << u0 << " to " << u1 << ", v "
      << v0 << " to " << v1 << "\n\n";
  if (hasThreshold_)
    out << "Curvature threshold: " << threshold_ << "\n";
  else
    out << "No curvature threshold option set\n";
  out << "Record maximum curvature " << VekGeoOpDebug::StringFromVekBoolean(recordsCurvature_, 2)
      << "\nFind all twists          " << VekGeoOpDebug::StringFromVekBoolean(searchesAll_, 2) << "\n";
}

void VekTwistAnalysis::DumpOutput(VekOzmOutput& out) {
  const auto tell = [&](const Place& place) { out << "Twist detected at ( " << place.u << " , " << place.v << " )\n"; };
  if (IsTwisted())
    tell(twists_[0]);
  else
    out << "No twist detected\n";
  if (double curvature; recordsCurvature_ && GetMaxCurvature(curvature))
    out << "  Max curvature: " << curvature << "\n";
  else
    out << "  Max curvature not requested\n";
  if (!searchesAll_ || !IsTwisted()) return;
  out << "Multiple solutions requested (found " << static_cast<int>(twists_.size()) << " twists)\n";
  for (const Place& place : twists_) out << "  ", tell(place);
}

// The order must match the reads in VekLoadVekTwistAnalysis. The threshold is written even when
// none is set, so the layout stays the same.
void VekTwistAnalysis::WriteInput(VekOzmStream& stream) {
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  auto* input = static_cast<VekGeometry*>(const_cast<VekSurface*>(surface_));
  stream.WriteGeometryZ9(&input, 1, "InputGeometry");
  double limits[4];
  limits_.GetExtremities(limits[0], limits[1], limits[2], limits[3]);
  stream.WriteDouble(limits, 4, "Limits");
  stream.WriteBoolean(hasThreshold_, "HasThreshold");
  stream.WriteDouble(threshold_, "Threshold");
  stream.WriteBoolean(recordsCurvature_, "RecordMaxCurvature");
  stream.WriteBoolean(searchesAll_, "SearchAllTwist");
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekTwistAnalysis(VekOzmStream& stream, short, short) {
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  VekScaledInput input(stream, "InputGeometry", "VekTwistAnalysis");
  double limits[4], threshold = 0;
  stream.ReadDouble(limits, 4, "Limits");
  // Parameters are lengths and grow with the model's ratio, whereas the threshold is a curvature,
  // an inverse length, and is divided by it further down. With a ratio of 10 a limit of 5 becomes
  // 50 and a threshold of 2 becomes 0.2.
  for (double& limit : limits) limit *= input.GetRatio();
  const bool hasThreshold = stream.Read<bool>();
  stream.ReadDouble(threshold, "Threshold");
  const bool records = stream.Read<bool>();
  const bool searchesAll = stream.Read<bool>();
  if (!input.geometry || !input.geometry->IsATypeOf(VekSurface::kType)) return nullptr;
  const auto* surface = VekReadAs<VekSurface>(input.geometry);
  auto op = std::make_unique<VekTwistAnalysis>(
      input.factory, configuration, surface,
      VekSurLimits(limits[0], limits[1], limits[2], limits[3], surface->GetParamReference()));
  if (hasThreshold) op->SetCurvatureThreshold(threshold / input.GetRatio());
  if (records) op->SetRecordMaxCurvature();
  op->SetSearchAllTwist(searchesAll != 0);
  return input.HandOver(std::move(op));
}
static const VekReplayLoader loader("VekTwistAnalysis", &VekLoadVekTwistAnalysis, 1);

void VekTwistAnalysis::WriteOutput(VekOzmStream& stream) { stream.WriteBoolean(IsTwisted(), "IsTwisted"); }

// Compares the yes or no answer alone, so twists that moved or changed in number still pass.
// Returns 1 on agreement.
uchar VekTwistAnalysis::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const bool isTwisted = stream.Read<bool>();
  if ((isTwisted != 0) != IsTwisted()) out << "ERROR: twist diagnosis change\n";
  return (isTwisted != 0) == IsTwisted();
}

VekTwistAnalysis* VekCreateTwistAnalysis(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         const VekSurface* surface, const VekSurLimits& limits) {
  if (VekReportMissing(factory, surface)) return nullptr;
  return new VekTwistAnalysis(factory, configuration, surface, limits);
}
