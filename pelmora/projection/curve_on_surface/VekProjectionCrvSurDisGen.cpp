/*
 * Projects evenly spaced samples of a curve, either onto a surface or, when a border is chosen,
 * onto that border with a note of the side on which the sample lies. RunOperator picks the run by
 * border_, and both runs begin with Start, which drops the former results and fills samples_. Each
 * foot goes into feet_ with the rank of its sample, so a sample may have several feet or none.
 * Callers then step through the feet with NextPoint and read the current one. Limits follow the
 * curve and the surface until they are given explicitly. The record keeps the inputs needed to
 * repeat the projection onto the surface.
 */
#include "pelmora/projection/VekProjectionCrvSurDisGen.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekCurve.h"
#include "VekCurveAndSurfaceRecord.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekMathDirection.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekPointOnSurface.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "VekTemporary.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekInclusionPtSurImp.h"
#include "pelmora/distance/VekProjectionPtSurImp.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/framework/VekRequireFinite.h"
#include "pelmora/projection/VekProjectionPtCrvCx2.h"

// The same as the constructor below without a direction; mind that curve and surface stand in the
// opposite order there.
VekProjectionCrvSurDisGen::VekProjectionCrvSurDisGen(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                     VekCurve* curve, const VekCrvLimits* onCurve, VekSurface* surface,
                                                     const VekSurLimits* onSurface, int sampling)
    : VekProjectionCrvSurDisGen(factory, configuration, surface, onSurface, curve, onCurve, nullptr, sampling) {}

// Null limits stand for the whole curve or surface, and the two flags remember whether limits were
// given, which SetCurve and SetSurface need later. Without geometry the limits stay at their
// default until a setter supplies it.
VekProjectionCrvSurDisGen::VekProjectionCrvSurDisGen(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                     VekSurface* surface, const VekSurLimits* onSurface,
                                                     VekCurve* curve, const VekCrvLimits* onCurve,
                                                     const VekMathDirection* direction, int sampling)
    : VekGeoOperator(factory),
      configuration_(configuration),
      surface_(surface),
      curve_(curve),
      onSurface_(onSurface ? *onSurface
                 : surface ? surface->GetLimits()
                           : VekSurLimits()),
      onCurve_(onCurve ? *onCurve
               : curve ? curve->GetLimits()
                       : VekCrvLimits()),
      isPartOfSurface_(onSurface),
      isPartOfCurve_(onCurve),
      sampling_(sampling) {
  SetDirection(direction);
}

VekProjectionCrvSurDisGen::~VekProjectionCrvSurDisGen() = default;

// --- Inputs

void VekProjectionCrvSurDisGen::SetCurve(VekCurve* curve) {
  // Limits that the caller has given outlive the change of curve; otherwise those of the new curve
  // replace the old ones.
  curve_ = curve;
  if (!isPartOfCurve_ && VekIsGiven(curve)) onCurve_ = curve->GetLimits();
}

void VekProjectionCrvSurDisGen::SetSurface(VekSurface* surface) {
  // As with the curve, explicit limits are kept, so a surface with another domain needs a new call
  // of SetLimits.
  surface_ = surface;
  if (!isPartOfSurface_ && VekIsGiven(surface)) onSurface_ = surface->GetLimits();
}

void VekProjectionCrvSurDisGen::SetLimits(const VekCrvLimits* limits) {
  if (!limits) return VekOzmnull();
  onCurve_ = *limits, isPartOfCurve_ = true;
}

void VekProjectionCrvSurDisGen::SetLimits(const VekSurLimits* limits) {
  if (!limits) return VekOzmnull();
  onSurface_ = *limits, isPartOfSurface_ = true;
}

// Null leaves the former direction as it is, while a vector of length zero removes it.
void VekProjectionCrvSurDisGen::SetDirection(const VekMathDirection* direction) {
  if (!direction) return;
  direction_.reset();
  if (direction->SquareNorm() > 0) direction_ = *direction;
}

// --- The runs

int VekProjectionCrvSurDisGen::RunOperator() {
  return border_ == VekProjCrvSurDisAdmNone ? RunClassicalProj() : RunAdmissbleProj();
}

// Shared beginning of both runs. When it returns false the run ends with no feet and no samples.
bool VekProjectionCrvSurDisGen::Start() {
  feet_.clear(), samples_.clear();
  current_ = -1;
  if (VekReportIf(!GetFactory() || !VekIsGiven(surface_) || !VekIsGiven(curve_))) return false;
  VekRequireFinite(*this, "VekCrvLimits", onCurve_, onSurface_);
  if (onCurve_.IsEmpty() || onSurface_.IsEmpty()) return false;
  // sampling_ counts intervals, not points: there is one sample more than its value, and at least
  // the two ends.
  sampling_ = std::max(sampling_, 1);
  for (int i = 0; i <= sampling_; ++i) {
    // The ends are copied from the limits rather than computed, so rounding cannot push them
    // outside. With sampling_ 4 the samples between have the shares 0.25, 0.5 and 0.75.
    VekCrvParam at = i == 0 ? onCurve_.GetLow() : onCurve_.GetHigh();
    if (i > 0 && i < sampling_) at.SetParam(i / static_cast<double>(sampling_), onCurve_);
    samples_.push_back(at);
  }
  if (isTold_) VekOzmOutput::GetOut() << "## Discreet Projection Display ##\n";
  return true;
}

int VekProjectionCrvSurDisGen::RunClassicalProj() {
  if (!Start()) return 0;
  // The projection receives its address, so it has to live as long as the loop; without a
  // direction the default value is not handed over.
  const VekMathDirection along = direction_ ? VekMathDirection(*direction_) : VekMathDirection();
  VekProjectionPtSurImp projection(GetFactory(), configuration_.Get(), curve_->EvalPoint(samples_[0]), surface_,
                                   direction_ ? &along : nullptr);
  for (int rank = 0; rank <= sampling_; ++rank) {
    CheckInterrupt();
    // Marks where the feet of this sample begin, so that Tell prints these and not the earlier
    // ones.
    const size_t former = feet_.size();
    // Sample 0 was already given to the constructor; one projection object then serves the whole
    // run.
    if (rank > 0) projection.SetPoint(curve_->EvalPoint(samples_[static_cast<size_t>(rank)]));
    projection.Run();
    for (projection.BeginningPoint(); projection.NextPoint();)
      feet_.push_back({projection.GetSurParam(), projection.GetDistance(), rank, 0});
    Tell(rank, former);
  }
  return 0;
}

// Each sample is projected onto the isoparametric line of the border, then that place is located
// on the surface to get its parameters. The offset of the sample from the surface normal there
// gives the position.
int VekProjectionCrvSurDisGen::RunAdmissbleProj() {
  if (!Start()) return 0;
  const bool isHigh = border_ == VekProjCrvSurDisAdmHighU || border_ == VekProjCrvSurDisAdmHighV;
  const VekIsoParameter kind =
      border_ == VekProjCrvSurDisAdmLowV || border_ == VekProjCrvSurDisAdmHighV ? VekIsoV : VekIsoU;
  // The line is needed only during the run and is therefore made in the implicit factory, not
  // among the objects of the caller.
  VekGeoFactory* const temporary = GetFactory()->GetImplicitFactory();
  const VekTemporary<VekCurve> line(
      surface_->CreateIsoParametricCurve(kind, isHigh ? onSurface_.GetHigh() : onSurface_.GetLow(), temporary));
  if (VekReportIf(!line)) return 0;
  const double resolution = GetModelTolerance().Resolution();
  const VekMathDirection along = direction_ ? VekMathDirection(*direction_) : VekMathDirection();
  const VekMathPoint start = curve_->EvalPoint(samples_[0]);
  VekProjectionPtCrvCx2 projection(temporary, configuration_.Get(), start, line.get(), direction_ ? &along : nullptr);
  VekInclusionPtSurImp inclusion(GetFactory(), configuration_.Get(), start, surface_, resolution);
  for (int rank = 0; rank <= sampling_; ++rank) {
    CheckInterrupt();
    const size_t former = feet_.size();
    const VekMathPoint point = curve_->EvalPoint(samples_[static_cast<size_t>(rank)]);
    projection.SetPoint(point);
    projection.Run();
    for (projection.BeginningPoint(); projection.NextPoint();) {
      const VekCrvParam onLine = projection.GetParam();
      inclusion.SetPoint(line->EvalPoint(onLine));
      inclusion.SetLimits(onSurface_);
      // The places sought lie on the border of onSurface_ by construction, so solutions there must
      // be accepted.
      inclusion.SetBorderSolutionMode(true);
      inclusion.Run();
      inclusion.BeginningPoint();
      // A place that is not found again on the surface is dropped, and its sample may end up
      // without a foot.
      if (!inclusion.NextPoint()) continue;
      const VekSurParam foot = inclusion.GetSurParam();
      VekMathVector normal;
      surface_->EvalNormal(foot, normal);
      const VekMathVector gap = point - surface_->EvalPoint(foot);
      // This is the part of the gap across the normal, signed by turning about the tangent of the
      // line. The tangent is reversed for high borders because the surface lies on their other
      // side. A gap of 10 at an angle of 0.1 gives about 0.998.
      const double aside =
          gap.Norm() * std::sin(normal.GetAngleTo(gap, line->EvalFirstDeriv(onLine) * (isHigh ? -1 : 1)));
      // 1 means above the border within the resolution, 2 clearly to one side; a negative sign
      // tells the other side. With a resolution of 0.001, an offset of -0.5 becomes -2.
      const int position = std::fabs(aside) >= resolution ? 2 : 1;
      feet_.push_back({foot, inclusion.GetDistance(), rank, aside < 0 ? -position : position});
    }
    Tell(rank, former);
  }
  return 0;
}

void VekProjectionCrvSurDisGen::Tell(int rank, size_t from) const {
  if (!isTold_) return;
  VekOzmOutput& out = VekOzmOutput::GetOut();
  out << (rank == 0 ? "CrvParam : Rank = " : "CrvParam : Rank =") << rank << "; Value"
      << samples_[static_cast<size_t>(rank)].GetParam() << "\n";
  for (size_t i = from; i < feet_.size(); ++i) {
    out << "   Projected SurParam: (" << feet_[i].param.GetParamU() << ", " << feet_[i].param.GetParamV() << ")";
    if (feet_[i].position != 0) out << " with position : " << feet_[i].position;
    out << "\n";
  }
}

// --- Results

unsigned char VekProjectionCrvSurDisGen::NextPoint() {
  // At the end the last foot stays current, so the getters go on answering for it after a return
  // of 0.
  if (current_ + 1 >= static_cast<int>(feet_.size())) return 0;
  ++current_;
  return 1;
}

const VekProjectionCrvSurDisGen::Foot* VekProjectionCrvSurDisGen::GetCurrent() const {
  // Null until NextPoint has succeeded once after a run.
  return current_ < 0 ? nullptr : &feet_[static_cast<size_t>(current_)];
}

VekPointOnSurface* VekProjectionCrvSurDisGen::GetPointOnSurface(int& rank) const {
  const Foot* const foot = GetCurrent();
  // Rank 0 is also that of the first sample, so callers have to test the returned pointer and not
  // the rank. Each successful call creates another point in the factory.
  rank = foot ? foot->rank : 0;
  return foot ? GetFactory()->CreatePointOnSurface(foot->param, surface_) : nullptr;
}

VekPointOnSurface* VekProjectionCrvSurDisGen::GetPointOnSurfaceAdm(int& rank, int& position) const {
  const Foot* const foot = GetCurrent();
  rank = position = 0;
  // Feet of a run onto the whole surface have no position; for them the result is null, with rank
  // and position 0.
  if (!foot || foot->position == 0) return nullptr;
  position = foot->position;
  return GetPointOnSurface(rank);
}

VekListPtrVekCrvParam VekProjectionCrvSurDisGen::GetSampling() {
  VekListPtrVekCrvParam list;
  // The list points into samples_, so it is valid only until the next run or the end of the
  // operator.
  for (VekCrvParam& sample : samples_) list.Append(&sample);
  return list;
}

// --- The record

const VekString* VekProjectionCrvSurDisGen::GetOperatorId() { return VekIdOf<"VekProjectionCrvSurDisGen">(); }
VekGeoOpTimer* VekProjectionCrvSurDisGen::GetTimer() { return VekTimerOf<"VekProjectionCrvSurDisGen">(); }

void VekProjectionCrvSurDisGen::WriteInput(VekOzmStream& stream) {
  VekGeometryPack pack(configuration_.Get(), nullptr);
  pack.AddSurface(surface_, onSurface_);
  pack.AddCurve(curve_, onCurve_);
  pack.Stream(stream);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  // The loader reads the sampling itself, because the constructor needs it, and leaves the
  // direction to ReadInput; the order here must match both.
  stream.WriteLong(sampling_);
  for (int c = 0; c < 3; ++c) stream.WriteDouble(direction_ ? (*direction_)[c] : 0);
}

void VekProjectionCrvSurDisGen::ReadInput(VekOzmStream& stream, int) {
  VekMathVector direction;
  for (int c = 0; c < 3; ++c) stream.ReadDouble(direction[c]);
  direction_.reset();
  // Three zeros stand for no direction, as WriteInput writes them.
  if (direction.SquareNorm() > 0) direction_ = direction * (1 / direction.Norm());
}

void VekProjectionCrvSurDisGen::WriteOutput(VekOzmStream& stream) {
  // The count goes first so that a reader knows how many feet follow. Positions are not part of
  // the record.
  stream.WriteLong(static_cast<int>(feet_.size()));
  for (const Foot& foot : feet_) {
    stream.WriteSurParam(foot.param, surface_);
    stream.WriteDouble(foot.distance);
    stream.WriteLong(foot.rank);
  }
}

// A comparison with a border is replayed as a projection on the surface: the record does not contain the border.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekProjectionCrvSurDisGen(VekOzmStream& stream, short, short version) {
  VekCurveAndSurfaceRecord record;
  if (!record.Read(stream)) return nullptr;
  const int sampling = stream.Read<int>();
  auto op = std::make_unique<VekProjectionCrvSurDisGen>(record.factory, record.configuration, record.curve,
                                                        &record.onCurve, record.surface, &record.onSurface, sampling);
  // The scale is registered before the remaining input is read; the operator passes to the caller
  // only after that.
  VekGeoQBRScaleManager::SetScaleManager(op.get(), record.scale);
  op->ReadInput(stream, version);
  return op.release();
}
static const VekReplayLoader loader("VekProjectionCrvSurDisGen", &VekLoadVekProjectionCrvSurDisGen, 1);
