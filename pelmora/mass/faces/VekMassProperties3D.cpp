/*
 * Sums up volume, moments and area of a face from integrals along its border in the parameters of
 * the surface. Curves come loop by loop through CalculateOnCurrentPCurve, which also bridges the
 * gaps between their ends; Finish closes the last loop and the turns round a closed surface, and
 * GetResult hands out the sums. Values, errors and tolerances share one layout: volume, three
 * first moments, six second moments, area. The direction of integration must be chosen before the
 * first curve, which fixes the reference line.
 */
#include "pelmora/mass/VekMassProperties3D.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VekCrvParam.h"
#include "VekGetEnv.h"
#include "VekMassPropertiesIntegrator.h"
#include "VekMathBox.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekSeamLeap.h"
#include "VekTolerance.h"
#include "pelmora/mass/VekMassProperties3DGeoComputationInfo.h"
#include "pelmora/mass/VekMassProperties3DInfo.h"

namespace {

constexpr double kExact = 1e-8;  // of the accuracies, for the exact integration

}  // namespace

// For callers that bring their own order, mean and tolerances. Because of internalUse_, Finish
// leaves the sums raw: about the mean, in integration order and not divided by the mass.
VekMassProperties3D::VekMassProperties3D(VekSoftwareConfiguration* configuration, short surfacicMode,
                                         const VekMathPoint& mean, const int* order, const double* errorMax,
                                         const double* relativeErrorMax, VekSurface* surface,
                                         const VekSurLimits* limits)
    : configuration_(configuration), surface_(surface), surfacicMode_(surfacicMode), internalUse_(1), mean_(mean) {
  std::copy_n(order, 6, order_);
  std::copy_n(errorMax, kSize, errorMax_);
  std::copy_n(relativeErrorMax, kSize, relativeErrorMax_);
  Init(limits);
}

// Derives order, mean and tolerances from the box. Mode 2 weighs the moments by area, which
// matches the division by the area in Finish.
VekMassProperties3D::VekMassProperties3D(VekSoftwareConfiguration* configuration, int shareCount,
                                         const double& relativeTolerance, const double& volumeDivisor,
                                         const VekMathBox& box, VekSurface* surface, const VekSurLimits* limits)
    : configuration_(configuration), surface_(surface), relativeTolerance_(relativeTolerance) {
  double boxVolume;
  CalculateErrorMax(2, shareCount, relativeTolerance, volumeDivisor, box, boxVolume, mean_, order_, errorMax_,
                    relativeErrorMax_);
  Init(limits);
}

void VekMassProperties3D::Init(const VekSurLimits* limits) {
  // The weight of a surface is its area, whose accuracy is not that of a volume.
  if (surfacicMode_) errorMax_[0] = errorMax_[kSize - 1];
  if (!surface_) return;
  // Taken before the surface is replaced by its basic one, so that the limits are those of the
  // surface that was given.
  limits_ = limits && !limits->IsEmpty() ? *limits : surface_->GetLimits();
  if (surface_->GetBasicSurface()) surface_ = surface_->GetBasicSurface();
  // Along straight lines when there are any, else where the way is shorter. Developers may keep the older choice: u.
  static const bool isAlwaysAlongU = VekGetEnv("VekOzmOldMassComputation") != nullptr;
  // The environment is asked once per process, so a later change of the variable has no effect.
  if (isAlwaysAlongU) return;
  double u0, v0, u1, v1;
  limits_.GetExtremities(u0, v0, u1, v1);
  const VekIsoParameter straight = surface_->GetStraightIso();
  // Without straight lines, a range of 10 in u and 2 in v gives the way along v.
  isAlongV_ = straight == VekIsoU || (straight != VekIsoV && v1 - v0 < u1 - u0);
}

// The reference and the integrator depend on the direction, so it is refused once a curve has been
// added.
bool VekMassProperties3D::SetIntegrationV(bool isAlongV) {
  if (!surface_) VekOzmnull();
  if (hasStarted_) return false;
  isAlongV_ = isAlongV;
  return true;
}

// Only a change to or from the exact type scales the tolerances: 1e-3 becomes 1e-11, and the
// inverse factor brings it back. Asking twice for the same type does not tighten them twice.
void VekMassProperties3D::SetIntegrationType(IntegrationType type) {
  if ((type == IntegrationTypeExact) == (integrationType_ == IntegrationTypeExact)) return;
  const double factor = type == IntegrationTypeExact ? kExact : 1 / kExact;
  for (double& error : errorMax_) error *= factor;
  for (double& error : relativeErrorMax_) error *= factor;
  integrationType_ = type;
}

void VekMassProperties3D::SetGlobalContext(const double& volume, const double& volumeError, const double& area,
                                           const double& areaError, const double& targetTolerance) {
  context_.SetGlobalContext(volume, volumeError, area, areaError, targetTolerance,
                            surfacicMode_ ? IntegrationFocusArea : IntegrationFocusVolume);
}

void VekMassProperties3D::SetGlobalContext(const VekMassProperties3DInfo& info, const double& targetTolerance) {
  double volume, area, volumeError, areaError;
  info.GetMassPropertiesInfo(&volume, &area, nullptr, nullptr, &volumeError, &areaError, nullptr);
  SetGlobalContext(volume, volumeError, area, areaError, targetTolerance);
}

// --- Integration

const VekMassPropertiesIntegrator& VekMassProperties3D::GetIntegrator() {
  // Built on first use with the order, mean, direction and reference of that moment. Later changes
  // to these reach the integration only after integrator_ has been reset.
  if (!integrator_)
    integrator_ = std::make_shared<VekMassPropertiesIntegrator>(configuration_.Get(), *surface_, order_, mean_,
                                                                surfacicMode_ != 0, isAlongV_, reference_);
  return *integrator_;
}

// Adds one border curve. With side 0 the loop runs it from end to start: the two ends are swapped
// for the gaps, and the integral enters with a negative sign.
void VekMassProperties3D::CalculateOnCurrentPCurve(short isNewLoop, short side, VekPCurve* curve,
                                                   const VekCrvParam& start, const VekCrvParam& end) {
  if (!surface_ || !curve) return VekOzmnull();
  VekSurParam first, last;
  curve->GetSurParam(start, first);
  curve->GetSurParam(end, last);
  if (!side) std::swap(first, last);
  // Must come before loopStart_ is overwritten: a new loop first closes the former one, while a
  // further curve of the same loop is joined to the end of the last.
  if (hasStarted_) CloseGap(isNewLoop ? loopStart_ : first);
  if (isNewLoop || !hasStarted_) loopStart_ = first, loopLeaps_[0] = loopLeaps_[1] = 0;
  // All integrals of a face must count from the same line to add up, so the first curve sets it,
  // and an integrator made with another reference is dropped.
  if (!hasStarted_) reference_ = isAlongV_ ? first.GetParamV() : first.GetParamU(), integrator_.reset();
  hasStarted_ = true;
  lastPlace_ = last;

  const VekMassPropertiesIntegrator& integrator = GetIntegrator();
  double values[kSize], errors[kSize];
  integrator.IntegrateCurve(*curve, start.GetParam(), end.GetParam(), errorMax_, values, errors);
  // When the errors are too large for the context, the curve is integrated again with the targets
  // it computes. The second result counts only if the context finds it better.
  if (!context_.IsGlobalContextRespected(errors[0], errors[kSize - 1], nullptr)) {
    double targets[kSize], closer[kSize], closerErrors[kSize];
    std::copy_n(errorMax_, kSize, targets);
    context_.ComputeNewTargetAbsError(values[0], errors[0], values[kSize - 1], errors[kSize - 1], targets[0],
                                      targets[kSize - 1]);
    integrator.IntegrateCurve(*curve, start.GetParam(), end.GetParam(), targets, closer, closerErrors);
    if (context_.IsFirstBetter(closerErrors[0], closerErrors[kSize - 1], errors[0], errors[kSize - 1]))
      std::copy_n(closer, kSize, values), std::copy_n(closerErrors, kSize, errors);
  }
  Add(side ? 1 : -1, values, errors);
}

// Joins the last place to the next one by a straight line in the parameters. If they lie on
// opposite sides of a seam, the leap is taken off first, so that the line stays on one side.
void VekMassProperties3D::CloseGap(const VekSurParam& to) {
  const double last[] = {lastPlace_.GetParamU(), lastPlace_.GetParamV()};
  double next[] = {to.GetParamU(), to.GetParamV()};
  double leaps[2];
  if (!VekFindSeamLeap(*surface_, lastPlace_, to, leaps)) return AddLine(last, next);
  // With u from 0 to 6, a last place (6, 0.5) and a next one (0, 0.5), the leap is -6 and the next
  // place becomes (6, 0.5).
  for (int k = 0; k < 2; ++k) next[k] -= leaps[k];
  AddLine(last, next);
  // There is no border from one side of the seam to the other. What leads there runs along the seam, and crosses the
  // surface always on the same line, on which all leaps to and fro cancel each other; CloseTurns adds what is left.
  double low[2], high[2];
  limits_.GetExtremities(low[0], low[1], high[0], high[1]);
  for (int k = 0; k < 2; ++k) {
    if (leaps[k] == 0) continue;
    // Leaps across the other seam cancel each other on one side of this seam only. On the way between them, they
    // enclose the whole surface.
    if (k == 0 && loopLeaps_[1] != 0) AddWhole(leaps[0] * loopLeaps_[1] < 0);
    // In the same example with v from 0 to 2, the lines run from (6, 0.5) to (6, 1) and from (0,
    // 1) to (0, 0.5). The crossing from (6, 1) to (0, 1) is not integrated, only counted in
    // leaps_.
    double line[] = {next[0], next[1]};
    line[1 - k] = std::midpoint(low[1 - k], high[1 - k]);
    AddLine(next, line);
    next[k] = line[k] += leaps[k];
    AddLine(line, next);
    // leaps_ counts for the whole face until CloseTurns, loopLeaps_ only for the current loop.
    leaps_[k] += leaps[k], loopLeaps_[k] += leaps[k];
  }
}

// Loops that go round the surface end the face on one side only. On the other one it reaches to the pole or the limits.
void VekMassProperties3D::CloseTurns() {
  double low[2], high[2];
  limits_.GetExtremities(low[0], low[1], high[0], high[1]);
  for (int k = 0; k < 2; ++k) {
    // As many leaps to as fro leave no crossing open.
    if (leaps_[k] == 0) continue;
    const int across = 1 - k;
    const bool runsUp = leaps_[k] < 0;  // the loop: it leapt back. The face is on its left
    // Left of a loop that rises in u lies the higher v, but left of one that rises in v lies the
    // lower u; hence the comparison with k.
    const double middle = std::midpoint(low[across], high[across]),
                 border = runsUp == (k == 0) ? high[across] : low[across];
    double corners[4][2];
    for (int i = 0; i < 4; ++i) {
      // With u from 0 to 6, v from 0 to 2 and a net leap of -6, the corners are (6, 1), (6, 2),
      // (0, 2) and (0, 1). This way round by the limit takes the place of the open crossing at v =
      // 1.
      corners[i][k] = low[k] + ((i < 2) == runsUp ? std::fabs(leaps_[k]) : 0);
      corners[i][across] = i == 1 || i == 2 ? border : middle;
    }
    for (int i = 0; i < 3; ++i) AddLine(corners[i], corners[i + 1]);
  }
}

// Adds the whole surface between the limits, or takes it away.
void VekMassProperties3D::AddWhole(bool isAdded) {
  double low[2], high[2];
  limits_.GetExtremities(low[0], low[1], high[0], high[1]);
  // Counterclockwise, so the surface lies on the left as it does for the loops. Walking the rim
  // the other way takes it away.
  const double corners[][2] = {{low[0], low[1]}, {high[0], low[1]}, {high[0], high[1]}, {low[0], high[1]}};
  for (int i = 0; i < 4; ++i) {
    const double *const from = corners[i], *const to = corners[(i + 1) % 4];
    isAdded ? AddLine(from, to) : AddLine(to, from);
  }
}

void VekMassProperties3D::AddLine(const double* from, const double* to) {
  const double epsilon = surface_->GetToleranceObject().Epsg();
  // Ends that meet within the tolerance in both parameters need no line.
  if (std::fabs(to[0] - from[0]) <= epsilon && std::fabs(to[1] - from[1]) <= epsilon) return;
  double values[kSize], errors[kSize];
  GetIntegrator().IntegrateSegment(surface_->CreateParam(from[0], from[1]), surface_->CreateParam(to[0], to[1]),
                                   errorMax_, values, errors);
  Add(1, values, errors);
}

void VekMassProperties3D::Add(double sign, const double* values, const double* errors) {
  // Errors are added even where values are subtracted, since they do not cancel.
  for (int i = 0; i < kSize; ++i) sums_[i] += sign * values[i], errors_[i] += errors[i];
}

// --- Results

VekMassProperties3DInfo VekMassProperties3D::GetSums() const {
  VekMassProperties3DInfo info;
  info.SetVolumeComputationInfo(surfacicMode_ == 0);
  info.SetMassPropertiesInfo(sums_[0], sums_[10], VekMathPoint(sums_ + 1), sums_ + 4, errors_[0], errors_[10],
                             VekMathVector(errors_[1], errors_[2], errors_[3]), false, false);
  return info;
}

// Works only once, because the steps change the sums in place and the results may be asked for
// repeatedly.
void VekMassProperties3D::Finish() {
  if (isFinished_) return;
  isFinished_ = true;
  // The turns come last, because closing the last loop may itself leap over a seam.
  if (hasStarted_) CloseGap(loopStart_), CloseTurns();
  if (internalUse_) return;
  const double area = sums_[10];
  VekMathPoint centre(sums_ + 1);
  VekMathVector errors(errors_[1], errors_[2], errors_[3]);
  if (area != 0)
    for (int i = 0; i < 3; ++i) centre[i] /= area, errors[i] /= area;
  // The sums were taken about the mean; from here on the centre is a place in full coordinates,
  // still in integration order.
  centre += mean_ - VekMathPoint();
  // The order of these calls matters: the shift needs mean and centre both in integration order,
  // and UpdateInertia needs moments about the coordinate origin.
  UpdateInertiaToOrigin(area, centre, mean_, sums_ + 4);
  SwapCoordinates(order_, centre, sums_ + 4, errors);
  UpdateInertia(relativeTolerance_, sums_[0], area, 0, centre, 1, 0, 1, sums_ + 4, nullptr);
  for (int i = 0; i < 3; ++i) sums_[1 + i] = centre[i], errors_[1 + i] = errors[i];
  if (surfacicMode_) sums_[0] = errors_[0] = 0;
}

void VekMassProperties3D::GetResult(VekMassProperties3DInfo& info) {
  Finish();
  info = GetSums();
}

void VekMassProperties3D::GetResult(double* volume, double* area, VekMathPoint* cog, double* inertia,
                                    double* volumeError, double* areaError, VekMathVector* cogError) {
  Finish();
  GetSums().GetMassPropertiesInfo(volume, area, cog, inertia, volumeError, areaError, cogError);
}

bool VekMassProperties3D::CheckTolerance() const {
  const int weight = surfacicMode_ ? kSize - 1 : 0;  // the finished result of a surface has no volume any more
  // The comparison is strict, so a sum of zero with an error of zero does not pass.
  return std::fabs(sums_[weight]) * relativeErrorMax_[weight] > errors_[weight];
}

void VekMassProperties3D::GetComputationInformation(VekMassProperties3DGeoComputationInfo& info) const {
  info.SetComputationInformation(!isAlongV_, reference_);
}

// --- Tools

void VekMassProperties3D::CalculateErrorMax(short mode, int shareCount, const double& relativeTolerance,
                                            const double& volumeDivisor, const VekMathBox& box, double& boxVolume,
                                            VekMathPoint& mean, int* order, double* errorMax,
                                            double* relativeErrorMax) {
  // The outputs are left as they were, so the caller's own values stay in force.
  if (box.IsEmpty() || shareCount <= 0) return;
  double bounds[6];
  box.GetLimits(bounds);
  const double sizes[3] = {bounds[1] - bounds[0], bounds[3] - bounds[2], bounds[5] - bounds[4]};
  const int kind = mode > 10 ? mode % 10 : mode;
  if (kind > 1) {
    int axis = 2;
    if (sizes[1] <= sizes[axis]) axis = 1;
    if (sizes[0] <= sizes[axis]) axis = 0;
    if (mode > 10) {
      const int next = (axis + 1) % 3, second = (axis + 2) % 3;
      axis = sizes[next] < sizes[second] ? next : second;
    }
    // A cyclic order that puts the chosen axis last. Sizes 10, 4 and 7 choose axis 1, and x, y, z
    // go to places 1, 2, 0. A mode above 10 takes the middle size instead, here axis 2, which
    // gives 0, 1, 2.
    for (int i = 0; i < 3; ++i) order[i] = (i + 2 - axis) % 3, order[3 + i] = 3 + order[i];
  }
  double e[3], c[3], a[3];  // extents, centres and reaches, in integration order
  for (int i = 0; i < 3; ++i) {
    const double low = bounds[2 * i], high = bounds[2 * i + 1];
    const int k = order[i];
    e[k] = high - low, c[k] = 0.5 * (low + high), a[k] = std::max(std::fabs(low), std::fabs(high));
  }
  mean = VekMathPoint(c);
  boxVolume = e[0] * e[1] * e[2];
  // Half the surface of the box: 2 by 3 by 4 gives 6 + 8 + 12 = 26.
  const double half = e[2] * e[0] + e[0] * e[1] + e[2] * e[1];
  const double mass = kind == 2 ? half : boxVolume;
  double s[3];
  // The second moment of a uniform box about its centre, shifted to the coordinate origin.
  for (int i = 0; i < 3; ++i) s[i] = (e[i] * e[i] / 12 + c[i] * c[i]) * mass;
  // A mixed moment cannot exceed the geometric mean of its two squares, which serves as its size
  // here.
  const double all[kSize] = {kind == 2 ? boxVolume / volumeDivisor : boxVolume,
                             a[0] * mass,
                             a[1] * mass,
                             a[2] * mass,
                             s[0],
                             s[1],
                             s[2],
                             std::sqrt(s[2] * s[1]),
                             std::sqrt(s[2] * s[0]),
                             std::sqrt(s[1] * s[0]),
                             kind == 2 ? half : 2 * half};
  const double share = relativeTolerance * 0.03 / shareCount;
  for (int i = 0; i < kSize; ++i) {
    // A relative tolerance of 0.01 for 3 shares allows 0.0001 of each size. A share of zero would
    // allow no error at all, so the full size is used then.
    errorMax[i] = share != 0 ? share * all[i] : all[i];
    relativeErrorMax[i] = 0.1 * relativeTolerance;
  }
}

// Moves second moments from the given origin to that of the coordinates. The centre must be in
// full coordinates. Mass 2 at 5, seen from 3, has the moment 8; adding 2 * (25 - 4) = 42 gives 50,
// which is 2 * 25.
void VekMassProperties3D::UpdateInertiaToOrigin(const double& mass, const VekMathPoint& cog, const VekMathPoint& origin,
                                                double* moments) {
  const VekMathVector d = origin - cog;
  for (int i = 0; i < 3; ++i) {
    const int j = (i + 1) % 3, k = (i + 2) % 3;
    moments[i] += mass * (cog[i] * cog[i] - d[i] * d[i]);
    moments[3 + i] += mass * (cog[j] * cog[k] - d[j] * d[k]);
  }
}

// Mixed moments are stored at the place of the axis they lack, so the last three entries of the
// order permute them just as the first three permute the axes. The copies are needed because the
// result overwrites its source.
void VekMassProperties3D::SwapCoordinates(const int* order, VekMathPoint& point, double* moments,
                                          VekMathVector& vector) {
  const VekMathPoint oldPoint = point;
  const VekMathVector oldVector = vector;
  double oldMoments[6];
  std::copy_n(moments, 6, oldMoments);
  for (int i = 0; i < 3; ++i) point[i] = oldPoint[order[i]], vector[i] = oldVector[order[i]];
  for (int i = 0; i < 6; ++i) moments[i] = oldMoments[order[i]];
}

// Turns second moments about the coordinate origin into the inertia about the centre of gravity.
// The centre must already be divided by the mass that is selected here.
void VekMassProperties3D::UpdateInertia(const double& relativeTolerance, const double& volume, const double& area,
                                        const double& otherMass, const VekMathPoint& cog, int useArea, short useOther,
                                        int otherAllowed, double* moments, const double* floors) {
  const double mass = useArea ? area : useOther && otherAllowed ? otherMass : volume;
  double squares[3], products[3], largest = 0;
  for (int i = 0; i < 3; ++i) {
    const int j = (i + 1) % 3, k = (i + 2) % 3;
    squares[i] = moments[j] + moments[k] - mass * (cog[j] * cog[j] + cog[k] * cog[k]);
    products[i] = moments[3 + i] - mass * cog[j] * cog[k];
    largest = std::max({largest, std::fabs(squares[i]), std::fabs(products[i])});
  }
  // A tolerance of 0.01 and a largest term of 1e6 give a noise of 1. Smaller terms become zero,
  // and floors can only lower that bound.
  const double noise = relativeTolerance * relativeTolerance * relativeTolerance * largest;
  for (int i = 0; i < 3; ++i) {
    const double floor = floors ? std::min(noise, floors[(i + 1) % 3] + floors[(i + 2) % 3]) : noise;
    if (std::fabs(squares[i]) < floor) squares[i] = 0;
    if (std::fabs(products[i]) < (floors ? std::min(noise, floors[3 + i]) : noise)) products[i] = 0;
  }
  constexpr int kPairs[3][2] = {{0, 1}, {0, 2}, {1, 2}};
  // Nearly equal inertias are made equal, pair by pair, each pair seeing the means of those before
  // it.
  for (const auto& pair : kPairs) {
    double &a = squares[pair[0]], &b = squares[pair[1]];
    if (std::fabs(a - b) < noise) a = b = 0.5 * (a + b);
  }
  // The inertia matrix holds the mixed moments with a negative sign.
  for (int i = 0; i < 3; ++i) moments[i] = squares[i], moments[3 + i] = -products[i];
}

void VekMassProperties3D::VekMass_Array2Value(const double* values, double& volume, double& area,
                                              VekMathVector& firstMoments, double* secondMoments) {
  volume = values[0], area = values[10];
  firstMoments = VekMathVector(values[1], values[2], values[3]);
  std::copy_n(values + 4, 6, secondMoments);
}
