/*
 * Evaluates the places of balls above a support and keeps each under its exact parameters. A
 * lookup first makes room in a hash table, then probes for the pair, and measures only what is
 * missing. Sharing works only if neighbouring cells ask for bitwise equal parameters, which is why
 * the ends of cells are computed here too.
 */
#include "VekBallPlaces.h"

#include <algorithm>
#include <bit>
#include <cstdint>

#include "VekKnotVector.h"
#include "VekSurface.h"

static int CountSteps(const VekKnotVector* knots) {
  // A cubic with continuity 2 gets one step, with continuity 1 two; so does a surface without
  // knots.
  return knots && knots->GetContinuity() + 1 >= knots->GetDegree() ? 1 : 2;
}

VekBallPlaces::VekBallPlaces(const VekBlendSide& side, double distance, const double* low, const double* high)
    : side_(side),
      distance_(distance),
      isCurved_(side.GetSurface()->GetContinuityAcrossPatches() >= 2),
      steps_{CountSteps(side.GetSurface()->GetKnotVectorU()), CountSteps(side.GetSurface()->GetKnotVectorV())},
      ends_{{low[0], high[0]}, {low[1], high[1]}} {}

// A border belongs to the next patch, which may have another normal there, and at a pole there is none: places stay
// inside by a hair.
double VekBallPlaces::GetEnd(int k, double low, double high, bool isHigh) const {
  constexpr double kHair = 1e-6, kMost = 1e-3;  // of the whole; of a cell
  const double end = isHigh ? high : low;
  if (isCurved_ && end != ends_[k][isHigh]) return end;
  // In a whole of width 1, a cell of width 0.1 moves by 1e-6, but one of 1e-4 by only 1e-7.
  const double hair = std::min(kHair * (ends_[k][1] - ends_[k][0]), kMost * (high - low));
  return isHigh ? high - hair : low + hair;
}

const VekBallPlace& VekBallPlaces::Get(double u, double v) {
  constexpr size_t kLeastSlots = 64;
  // The first call makes 64 slots, the 32nd place leads to 256: free slots remain, so probing
  // ends, and the size stays a power of two for the mask.
  if (2 * places_.size() >= slots_.size()) {
    std::vector<Slot> former(std::max(kLeastSlots, 4 * slots_.size()));
    former.swap(slots_);
    for (const Slot& slot : former)
      if (slot.place) Find(slot.u, slot.v) = slot;
  }
  Slot& slot = Find(u, v);
  if (!slot.place) {
    VekBallPlace& place = places_.Add();
    Measure(u, v, place);
    slot = {u, v, &place};
  }
  return *slot.place;
}

// The slot of these parameters, or a free one for them.
VekBallPlaces::Slot& VekBallPlaces::Find(double u, double v) {
  constexpr uint64_t kSpread = 0x9E3779B97F4A7C15;
  uint64_t key = std::bit_cast<uint64_t>(u) * kSpread;
  key = (key ^ (key >> 32) ^ std::bit_cast<uint64_t>(v)) * kSpread;
  size_t index = (key >> 32) & (slots_.size() - 1);
  while (slots_[index].place && (slots_[index].u != u || slots_[index].v != v))
    index = (index + 1) & (slots_.size() - 1);
  return slots_[index];
}

void VekBallPlaces::Measure(double u, double v, VekBallPlace& place) const {
  const double uv[2] = {u, v};
  const VekBlendContact contact = side_.Eval(uv, true);
  place.normal = contact.N, place.centre = contact.P + contact.N * distance_;
  place.speeds[0] = contact.Pu + contact.Nu * distance_, place.speeds[1] = contact.Pv + contact.Nv * distance_;
  place.tangents[0] = contact.Pu, place.tangents[1] = contact.Pv;
  // On a cylinder of radius 10 with outward normals, a distance of -15 gives -0.5: the centres run
  // round it backwards at half the speed.
  place.area = ((place.speeds[0] ^ place.speeds[1]) * contact.N) / (contact.Pu ^ contact.Pv).Norm();
  for (VekMathVector& tangent : place.tangents)
    if (const double speed = tangent.Norm(); speed > 0) tangent /= speed;
}
