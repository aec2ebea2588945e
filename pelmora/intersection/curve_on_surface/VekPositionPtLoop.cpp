#include "pelmora/intersection/VekPositionPtLoop.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekLoopParts.h"
#include "VekLoopRecord.h"
#include "VekMathVector.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekSurface.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "VekToleranceOf.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/framework/VekRequireFinite.h"

VEK_CLASS_RECORD(VekPositionPtLoop, VekGeoOperator)

VekPositionPtLoop::VekPositionPtLoop(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                     const VekSurParam& place, int n, const VekPCurve* const* curves,
                                     const VekCrvParam* starts, const VekCrvParam* ends)
    : VekPositionPtLoop(factory, configuration, place, n, curves, starts, ends, VekToleranceOf(factory).Resolution(),
                        0) {}

VekPositionPtLoop::VekPositionPtLoop(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                     const VekSurParam& place, int n, const VekPCurve* const* curves,
                                     const VekCrvParam* starts, const VekCrvParam* ends, double tolerance,
                                     unsigned char parametric)
    : VekGeoOperator(factory),
      configuration_(configuration),
      place_(place),
      n_(n),
      curves_(curves),
      starts_(starts),
      ends_(ends),
      tolerance_(tolerance),
      isParametric_(parametric != 0) {}

VekPositionPtLoop::VekPositionPtLoop(VekGeoFactory* factory, const VekSurParam& place, int n,
                                     const VekPCurve* const* curves, const VekCrvParam* starts, const VekCrvParam* ends)
    : VekPositionPtLoop(factory, nullptr, place, n, curves, starts, ends) {}

VekPositionPtLoop::VekPositionPtLoop(VekGeoFactory* factory, const VekSurParam& place, int n,
                                     const VekPCurve* const* curves, const VekCrvParam* starts, const VekCrvParam* ends,
                                     double tolerance, unsigned char parametric)
    : VekPositionPtLoop(factory, nullptr, place, n, curves, starts, ends, tolerance, parametric) {}

VekPositionPtLoop::~VekPositionPtLoop() = default;

const VekString* VekPositionPtLoop::GetOperatorId() { return VekIdOf<"VekPositionPtLoop">(); }
VekGeoOpTimer* VekPositionPtLoop::GetTimer() { return VekTimerOf<"VekPositionPtLoop">(); }

const VekLoopParts& VekPositionPtLoop::GetLoop() const {
  if (!loop_) {
    auto loop = std::make_unique<VekLoopParts>();
    std::vector<VekLoopPiece> pieces;
    if (VekCollectPieces(n_, curves_, starts_, ends_, pieces)) loop->Prepare(configuration_.Get(), pieces);
    loop_ = std::move(loop);  // only a whole one: the run may have been interrupted
  }
  return *loop_;
}

int VekPositionPtLoop::GetOrientation() const {
  const double area = GetLoop().GetArea();
  return area > 0 ? 1 : area < 0 ? -1 : 0;
}

// --- The run

int VekPositionPtLoop::RunOperator() {
  position_ = found_ = 0;
  isInGap_ = 0;
  VekRequireFinite(*this, "VekSurParam", place_, tolerance_);
  const VekLoopParts& loop = GetLoop();
  if (loop.IsEmpty()) return 1;
  const double given[2] = {place_.GetParamU(), place_.GetParamV()};
  const Metric metric = GetMetric(given);
  const auto isIn = [&](const double uv[2], const double low[2], const double high[2]) {
    for (int k = 0; k < 2; ++k)
      if (uv[k] < low[k] - metric.reach[k] || uv[k] > high[k] + metric.reach[k]) return false;
    return true;
  };
  double low[2], high[2], boxLow[2] = {-HUGE_VAL, -HUGE_VAL}, boxHigh[2] = {HUGE_VAL, HUGE_VAL};
  loop.GetBox(low, high);
  if (!box_.IsEmpty()) box_.GetExtremities(boxLow[0], boxLow[1], boxHigh[0], boxHigh[1]);
  position_ = -1;
  // On a closed surface the loop may lie a turn away, and the box another one.
  double turned[9][2];
  int count = 0;
  bool isInBox = false;
  for (int u = -1; u <= 1; ++u)
    for (int v = -1; v <= 1; ++v) {
      if ((u && loop.GetPeriod(0) == 0) || (v && loop.GetPeriod(1) == 0)) continue;
      double* const uv = turned[count++];
      uv[0] = given[0] + u * loop.GetPeriod(0), uv[1] = given[1] + v * loop.GetPeriod(1);
      isInBox = isInBox || isIn(uv, boxLow, boxHigh);
    }
  for (int i = 0; i < count && isInBox; ++i) {
    if (!loop.RunsRound() && !isIn(turned[i], low, high)) continue;
    if (tolerance_ > 0 && LookAtBorder(turned[i], metric)) {
      position_ = 0;
      return 0;
    }
    if (loop.IsInside(turned[i])) position_ = 1;
  }
  return 0;
}

VekPositionPtLoop::Metric VekPositionPtLoop::GetMetric(const double uv[2]) const {
  Metric metric;
  metric.reach[0] = metric.reach[1] = tolerance_;
  if (isParametric_ || !(tolerance_ > 0)) return metric;
  const VekSurface* surface = GetLoop().GetSurface();
  VekMathVector u, v;
  surface->EvalFirstDeriv(surface->CreateParam(uv[0], uv[1]), u, v);
  metric.e = u * u, metric.f = u * v, metric.g = v * v;
  double low[2], high[2];
  GetLoop().GetBox(low, high);
  // At a pole a whole side is near: no farther than the loop reaches.
  const double area = metric.e * metric.g - metric.f * metric.f;
  for (int k = 0; k < 2; ++k) {
    const double most = high[k] - low[k] + tolerance_, across = k == 0 ? metric.g : metric.e;
    metric.reach[k] = area > 0 ? std::min(most, tolerance_ * std::sqrt(across / area)) : most;
  }
  return metric;
}

// The nearest part within the tolerance, and the piece beside it when the place lies where they meet.
bool VekPositionPtLoop::LookAtBorder(const double uv[2], const Metric& metric) {
  const VekLoopParts& loop = GetLoop();
  const auto measure = [&](const double at[2]) {
    const double u = at[0] - uv[0], v = at[1] - uv[1];
    return metric.e * u * u + 2 * metric.f * u * v + metric.g * v * v;
  };
  struct Near {
    double square;
    const VekLoopParts::Part* part;
    double t;
  };
  std::vector<Near> near;
  for (const int index : loop.FindNear(uv, metric.reach)) {
    const VekLoopParts::Part& part = loop.GetParts()[static_cast<size_t>(index)];
    // Both coordinates only rise or fall: samples find the neighbourhood of the foot, thirds the rest.
    constexpr int kSamples = 8, kMostThirds = 60;
    const auto at = [&](double t) {
      double place[2];
      loop.Eval(part, t, place);
      return measure(place);
    };
    const double step = (part.to - part.from) / kSamples;
    int best = 0;
    double least = HUGE_VAL;
    for (int i = 0; i <= kSamples; ++i)
      if (const double square = at(i == kSamples ? part.to : part.from + i * step); square < least)
        least = square, best = i;
    double from = part.from + std::max(best - 1, 0) * step, to = part.from + std::min(best + 1, kSamples) * step;
    for (int i = 0; i < kMostThirds && to - from > 1e-12 * (part.to - part.from); ++i) {
      const double third = (to - from) / 3;
      (at(from + third) < at(to - third) ? to : from) = at(from + third) < at(to - third) ? to - third : from + third;
    }
    double t = best == 0 && at(part.from) <= at(from)      ? part.from
               : best == kSamples && at(part.to) <= at(to) ? part.to
                                                           : 0.5 * (from + to);
    if (at(t) > least) t = part.from + best * step;
    if (const double square = at(t); square <= tolerance_ * tolerance_) near.push_back({square, &part, t});
  }
  if (near.empty()) return false;
  std::ranges::stable_sort(near, [](const Near& a, const Near& b) { return a.square < b.square; });
  // A gap between pieces counts only where no piece is near: pieces of real loops always leave a little room between
  // them.
  const auto nearest = std::ranges::find_if(near, [](const Near& one) { return !one.part->isGap; });
  isInGap_ = nearest == near.end();
  const Near& one = isInGap_ ? near.front() : *nearest;
  indexes_[0] = one.part->piece;
  params_[0] = loop.GetParam(*one.part, one.t);
  found_ = 1;
  if (isInGap_) return true;

  // Where it meets the next piece, or the one before.
  const int n = loop.GetNumberOfPieces(), piece = indexes_[0];
  const auto isHere = [&](const VekLoopPiece& of, const VekCrvParam& end) {
    const VekSurParam place = of.curve->GetSurParam(end);
    const double at[2] = {place.GetParamU() + of.offset[0], place.GetParamV() + of.offset[1]};
    return measure(at) <= tolerance_ * tolerance_;
  };
  for (const int before : {piece, (piece + n - 1) % n}) {
    const int after = (before + 1) % n;
    const VekLoopPiece &from = loop.GetPiece(before), &to = loop.GetPiece(after);
    const bool ends = isHere(from, from.end), begins = isHere(to, to.start);
    const bool isTurnAway = loop.RunsRound() && after == 0;  // the same place of the surface
    if (!(isTurnAway ? ends || begins : ends && begins)) continue;
    const bool isBefore = n > 1 ? piece == before : std::fabs(params_[0] - from.end) < std::fabs(params_[0] - to.start);
    indexes_[1] = isBefore ? after : before, params_[1] = isBefore ? to.start : from.end;
    found_ = 2;
    break;
  }
  return true;
}

int VekPositionPtLoop::GetPositionOnFrontier(int& index, VekCrvParam& param) const {
  if (found_ == 0) return 0;
  index = indexes_[0], param = params_[0];
  return 1;
}

int VekPositionPtLoop::GetPositionOnFrontiers(int indexes[2], VekCrvParam params[2]) const {
  for (int i = 0; i < found_; ++i) indexes[i] = indexes_[i], params[i] = params_[i];
  return found_;
}

// --- Record, replay and dumps

void VekPositionPtLoop::WriteInput(VekOzmStream& stream) {
  VekWriteLoop(stream, n_, curves_, starts_, ends_);
  stream.WriteSurParam(place_, curves_[0]->GetSurface());
  stream.WriteDouble(tolerance_);
  stream.WriteBoolean(isParametric_);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekPositionPtLoop(VekOzmStream& stream, short, short) {
  const VekLoopRecord record(stream, "VekPositionPtLoop");
  if (!record.curves) return nullptr;
  VekGeoQBRScaleManager* const scale = record.input->scale.get();
  const VekSurParam place = VekGeoQBRScaleManager::ReadSurParam(scale, stream, record.curves[0]->GetSurface());
  const double tolerance = VekGeoQBRScaleManager::ReadDouble(scale, stream, 1);
  const bool isParametric = stream.Read<bool>();
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  return record.input->HandOver(std::make_unique<VekPositionPtLoop>(record.input->factory, configuration, place,
                                                                    record.n, record.curves, record.starts, record.ends,
                                                                    tolerance, isParametric));
}
static const VekReplayLoader loader("VekPositionPtLoop", &VekLoadVekPositionPtLoop, 1);

void VekPositionPtLoop::WriteOutput(VekOzmStream& stream) { stream.WriteLong(position_); }

void VekPositionPtLoop::DumpOutput(VekOzmOutput& out) { out << "Position: " << position_ << "\n"; }

void VekPositionPtLoop::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  out << "Position: " << stream.Read<int>() << "\n";
}

uchar VekPositionPtLoop::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const int recorded = stream.Read<int>();
  if (recorded == position_) return 1;
  out << "Position: " << position_ << " instead of " << recorded << "\n";
  return 0;
}
