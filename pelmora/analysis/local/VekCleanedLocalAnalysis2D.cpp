/*
 * Gives the curvatures of a surface after removing restless arcs at the borders of its NURBS form.
 * RunOperator drops the earlier result, calls Clean if the basic surface is a NURBS surface, and
 * sets up an analysis on the cleaned surface or else on the given one.
 * GetMinMaxCurvaturesAndDirections then moves that analysis from place to place, so the operator
 * must have run. Sides are numbered 0 to 3 for Umin, Vmin, Umax and Vmax: the remainder by 2 gives
 * the direction, and sides below 2 start at the low end.
 */
#include "pelmora/analysis/VekCleanedLocalAnalysis2D.h"

#include <algorithm>
#include <cmath>

#include "VekExtOzmReplay.h"
#include "VekFactoryTools.h"
#include "VekFrFNurbsBipar.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekKnotVector.h"
#include "VekMathConstants.h"
#include "VekNurbsMaxDistance.h"
#include "VekNurbsSurface.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekTemporary.h"
#include "VekTolerance.h"
#include "pelmora/analysis/VekLocalAnalysis2D.h"
#include "pelmora/factories/AnalysisFactories.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"

using ScaleManager = VekGeoQBRScaleManager;

static constexpr double kUnrest = 10;  // as many times faster than in the next arc does the curvature change

// A maxDeformation of 0 stands for the resolution of the factory, and WriteInput records the value
// that resulted.
VekCleanedLocalAnalysis2D::VekCleanedLocalAnalysis2D(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                     const VekSurface* surface, double maxDeformation)
    : VekGeoOperator(factory),
      configuration_(configuration),
      surface_(surface),
      maxDeformation_(maxDeformation == 0 ? factory->GetResolution() : maxDeformation) {}

VekCleanedLocalAnalysis2D::~VekCleanedLocalAnalysis2D() { Forget(); }

void VekCleanedLocalAnalysis2D::Forget() {
  // The analysis works on the cleaned surface, so it goes before that surface is removed. The
  // pointer is then cleared, so that a second call does nothing.
  analysis_.reset();
  if (cleaned_) GetFactory()->Remove(cleaned_);
  cleaned_ = nullptr;
}

int VekCleanedLocalAnalysis2D::RunOperator() {
  Forget();
  if (VekReportMissing(surface_)) return 1;
  if (surface_->GetBasicSurface()->IsATypeOf(VekNurbsSurface::kType)) Clean();
  const VekSurface* const analysed = cleaned_ ? cleaned_ : surface_;
  analysis_ = std::make_unique<VekLocalAnalysis2D>(analysed, analysed->GetLimits().GetLow());
  return 0;
}

// The knot that comes k-th (from 0) from a side.
static int GetRank(const VekKnotVector& knots, int side, int k) {
  // With 5 knots, k = 1 is rank 1 from a low side and rank 3 from a high one.
  return side < 2 ? k : knots.GetNumberOfKnots() - 1 - k;
}

// Removes the first inner knots of a side.
static void Remove(VekFrFNurbsBipar& form, int side, int count) {
  const int direction = side % 2;
  const VekKnotVector& knots = direction == 0 ? *form.GetKnotVectorU() : *form.GetKnotVectorV();
  std::vector<int> removed(knots.GetNumberOfKnots(), 0);
  // Starts at 1 because knot 0 is the border itself, which must stay.
  for (int k = 1; k <= count; ++k) {
    const int rank = GetRank(knots, side, k);
    // Taking the full multiplicity makes the knot vanish and joins the arcs on both sides of it.
    // Ranks count from 0, but multiplicities and directions are asked for from 1.
    removed[rank] = knots.GetKnotMultiplicity(rank + 1);
  }
  if (count > 0) form.ReduceMultiplicities(removed.data(), direction + 1);
}

// How fast the curvature across a border changes in an arc, the first of its side or the second.
static double GetUnrest(const VekSurface& surface, const VekKnotVector& knots, int side, int arc) {
  const int direction = side % 2;
  const double a = knots.GetKnots()[GetRank(knots, side, arc)], b = knots.GetKnots()[GetRank(knots, side, arc + 1)];
  const VekSurLimits limits = surface.GetLimits();
  double least = VekMathInfinite, largest = -VekMathInfinite;
  for (int i = 0; i <= 8; ++i)
    for (int j = 0; j <= 4; ++j) {
      VekSurParam place;
      // Sets both parameters to a quarter step of the limits; the one across the border is then
      // replaced by a place in the arc.
      place.SetParam(0.25 * j, 0.25 * j, limits);
      // Runs from 1 to 99 percent of the arc, keeping off the knots, where the curvature may jump.
      const double along = a + (b - a) * (0.01 + 0.98 * i / 8);
      direction == 0 ? place.SetParamU(along) : place.SetParamV(along);
      VekLocalAnalysis2D analysis(&surface, place);
      const double curvature = analysis.GetCurvatureAlongDirection(direction == 0, direction == 1);
      least = std::min(least, curvature), largest = std::max(largest, curvature);
    }
  // A curvature between 2 and 5 over an arc of length 0.5 gives 6. From a high side b lies below
  // a, hence the absolute value.
  return (largest - least) / std::fabs(b - a);
}

void VekCleanedLocalAnalysis2D::Clean() {
  const VekSurLimits limits = surface_->GetLimits();
  const VekTolerance& tolerance = surface_->GetToleranceObject();
  VekFrFNurbsBipar form(configuration_.Get(), surface_, &limits, tolerance);
  const double rest = VekMathh3 / tolerance.SquareScale();  // curvature is one over a length, and so is its change
  for (int side = 0; side < 4; ++side) {
    removed_[side] = 0;
    // Checks more arcs than it may remove so far: several arcs together may be restless where the first one is not.
    for (int depth = 1;; ++depth) {
      // Every trial starts from the untouched form, with depth - 1 arcs taken off, so that the
      // next one can be judged as the first of its side.
      VekFrFNurbsBipar trial(configuration_.Get(), form);
      Remove(trial, side, depth - 1);
      const VekKnotVector& knots = side % 2 == 0 ? *trial.GetKnotVectorU() : *trial.GetKnotVectorV();
      // Fewer than three knots leave a single arc, with no neighbour to compare it with.
      if (knots.GetNumberOfKnots() < 3) break;
      const VekTemporary<VekSurface> surface(trial.ConvertToNurbsSurface(GetFactory()));
      const double own = GetUnrest(*surface, knots, side, 0), next = GetUnrest(*surface, knots, side, 1);
      if (own <= next + rest) break;
      // Now depth arcs are gone in all, and the distance to the untouched form tells what that
      // costs.
      Remove(trial, side, 1);
      VekNurbsMaxDistance distance(&form, 1);
      distance.SetSlidingConvergenceMode(1);
      distance.SetIsoparametricalMaxDistanceComputation(&trial, 5, 1, 0);
      distance.Run();
      // Only a depth that stays within the deformation and is clearly restless is kept; a later
      // one replaces it.
      if (distance.GetMaxDistance() < maxDeformation_ && own > kUnrest * next + rest) removed_[side] = depth;
      // A depth over the limit does not end the search, since a deeper one may fit again; ten
      // times the limit does.
      if (!(distance.GetMaxDistance() < kUnrest * maxDeformation_)) break;
    }
  }
  // The sides were judged apart and are now reduced one after another. Remove reads the knots
  // anew, so ranks from a high side fit what the low side left.
  for (int side = 0; side < 4; ++side) Remove(form, side, removed_[side]);
  // The surface is made even if no arc was removed; it stays in the factory until Forget takes it
  // out.
  cleaned_ = form.ConvertToNurbsSurface(GetFactory());
}

void VekCleanedLocalAnalysis2D::GetMinMaxCurvaturesAndDirections(const VekSurParam& param, double& kmin, double& kmax,
                                                                 VekMathVector2D& min2D, VekMathVector2D& max2D,
                                                                 VekMathVector& min3D, VekMathVector& max3D) {
  if (!analysis_) return VekOzmnull();
  // The given parameter belongs to the original surface, so one with the same U and V is made on
  // the cleaned surface.
  analysis_->SetParam(cleaned_ ? cleaned_->CreateParam(param.GetParamU(), param.GetParamV()) : param);
  analysis_->GetMinMaxCurvaturesAndDirections(kmin, kmax, min2D, max2D, min3D, max3D);
}

VekCleanedLocalAnalysis2D* CreateCleanedLocalAnalysis2D(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                        const VekSurface* surface, double maxDeformation) {
  if (VekReportMissing(factory, surface)) return nullptr;
  return VekFinishOperator(new VekCleanedLocalAnalysis2D(factory, configuration, surface, maxDeformation),
                           VekSkillRunNow);
}

// --- Record

const VekString* VekCleanedLocalAnalysis2D::GetOperatorId() { return VekIdOf<"VekCleanedLocalAnalysis2D">(); }

void VekCleanedLocalAnalysis2D::Dump(VekOzmOutput& out) { out << "VekCleanedLocalAnalysis2D\n"; }

void VekCleanedLocalAnalysis2D::WriteInput(VekOzmStream& stream) {
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  VekGeometry* const surface = const_cast<VekSurface*>(surface_);
  stream.WriteGeometryZ9(&surface, 1);
  stream.WriteDouble(maxDeformation_);
}

VekCleanedLocalAnalysis2D* VekCleanedLocalAnalysis2D::Read(VekOzmStream& stream) {
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  VekScaledInput input(stream, "", "VekCleanedLocalAnalysis2D");
  // Read as a length, with exponent 1, so that the allowed deformation follows the scale of the
  // geometry.
  const double maxDeformation = ScaleManager::ReadDouble(input.scale.get(), stream, 1);
  if (VekReportIf(!input.geometry || !input.geometry->IsATypeOf(VekSurface::kType))) return nullptr;
  return input.HandOver(std::make_unique<VekCleanedLocalAnalysis2D>(
      input.factory, configuration, VekReadAs<VekSurface>(input.geometry), maxDeformation));
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekCleanedLocalAnalysis2D(VekOzmStream& stream, short, short) {
  return VekCleanedLocalAnalysis2D::Read(stream);
}
static const VekReplayLoader loader("VekCleanedLocalAnalysis2D", &VekLoadVekCleanedLocalAnalysis2D, 2);

static void Tell(VekOzmOutput& out, const int* removed) {
  out << "Removed Arcs: Umin =" << removed[0] << ", Vmin = " << removed[1] << ", Umax = " << removed[2]
      << ", Vmax = " << removed[3] << "\n";
}

// The record keeps the four counts but no curvatures, so ValidateOutput can notice a change only
// in what was removed.
void VekCleanedLocalAnalysis2D::WriteOutput(VekOzmStream& stream) { stream.WriteLong(removed_, 4); }
void VekCleanedLocalAnalysis2D::DumpOutput(VekOzmOutput& out) { Tell(out, removed_); }
void VekCleanedLocalAnalysis2D::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  int removed[4];
  stream.ReadLong(removed, 4);
  Tell(out, removed);
}
uchar VekCleanedLocalAnalysis2D::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  // When a scale manager is present and IsClosedConfig answers yes, the output is accepted without
  // reading the record.
  if (ScaleManager::GetScaleManager(this) && ScaleManager::IsClosedConfig(configuration_.Get(), out)) return 1;
  int removed[4];
  stream.ReadLong(removed, 4);
  return std::equal(removed, removed + 4, removed_);
}
