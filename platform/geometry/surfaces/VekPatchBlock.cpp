/*
 * Bounds the points, tangents and normals of a rectangular block of patches, so that whole blocks
 * can be ruled out in a search. Results are computed on first request and kept. GetHalf makes the
 * blocks into a binary tree: a NURBS surface can bound a large block directly, while for others
 * the bounds are joined from the halves down to single patches. The bounds may be too wide, so
 * HasNoFeet returning true and MayHaveNormal returning false are conclusive, but the opposite
 * answers are not.
 */
#include "VekPatchBlock.h"

#include <algorithm>
#include <cmath>

#include "VekFindFoot.h"
#include "VekMathInterruption.h"
#include "VekMathInterval.h"
#include "VekMathPoint.h"
#include "VekNurbsSurface.h"
#include "VekSurface.h"

VekPatchBlock::VekPatchBlock(const VekSurface& surface, const int first[2], const int last[2]) : surface_(surface) {
  for (int k = 0; k < 2; ++k) first_[k] = first[k], last_[k] = last[k];
}

const VekPatchBlock& VekPatchBlock::GetHalf(int which) const {
  return halves_[which].Get([&] {
    int first[2] = {first_[0], first_[1]}, last[2] = {last_[0], last_[1]};
    // Both ends are inclusive and the longer side is cut: patches 0 to 4 become 0 to 2 and 3 to 4.
    // A single patch must not be halved, as its second half would begin after its end.
    const int k = last[0] - first[0] >= last[1] - first[1] ? 0 : 1, middle = first[k] + (last[k] - first[k]) / 2;
    which == 0 ? last[k] = middle : first[k] = middle + 1;
    return std::make_unique<VekPatchBlock>(surface_, first, last);
  });
}

std::shared_ptr<const void> VekPatchBlock::Recall(double tolerance,
                                                  const std::function<std::shared_ptr<const void>()>& find) const {
  // Each slot belongs to the first tolerance that reaches it, and tolerances must be exactly equal
  // to share a finding. When all slots hold others, the search runs anew and its result is not
  // kept.
  for (const auto& kept : findings_) {
    const Finding& known = kept.Get([&] { return std::make_unique<Finding>(tolerance, find()); });
    if (known.tolerance == tolerance) return known.what;
  }
  return find();
}

const VekMathBox& VekPatchBlock::GetHull() const {
  return hull_.Get([&] {
    auto hull = std::make_unique<VekMathBox>();
    if (IsSinglePatch() || surface_.IsATypeOf(VekNurbsSurfaceType)) {
      const VekMathVector axes[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
      VekMathInterval x[3];
      surface_.GetHullExtents(first_[0], first_[1], last_[0], last_[1], 3, axes, x);
      // The comparison also fails for NaN, and the box then stays as it was constructed.
      if (std::all_of(x, x + 3, [](const VekMathInterval& extent) { return extent.GetMin() <= extent.GetMax(); }))
        hull->SetExtremities(x[0].GetMin(), x[0].GetMax(), x[1].GetMin(), x[1].GetMax(), x[2].GetMin(), x[2].GetMax());
    } else {  // surfaces without control points are evaluated once, patch by patch
      hull->AddInside(GetHalf(0).GetHull()), hull->AddInside(GetHalf(1).GetHull());
    }
    return hull;
  });
}

// Along the tangent plane in the middle: patches that are small for their curvature lie in a thin box.
const VekPatchBlock::Box& VekPatchBlock::GetBox() const {
  return box_.Get([&] {
    auto box = std::make_unique<Box>();
    const VekSurPatchAxis* const ends[2] = {surface_.GetParamReference()->GetAxisU(),
                                            surface_.GetParamReference()->GetAxisV()};
    int patch[2];
    double low[2], high[2], at[2], jet[9];
    surface_.GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
    for (int k = 0; k < 2; ++k) {
      // One patch in the middle stands for the block. Where it has no neighbour on a side, the
      // limits of the surface remain as its end.
      patch[k] = first_[k] + (last_[k] - first_[k]) / 2;
      if (ends[k] && patch[k] > ends[k]->first) low[k] = ends[k]->GetLow(patch[k]);
      if (ends[k] && patch[k] < ends[k]->GetLast()) high[k] = ends[k]->GetLow(patch[k] + 1);
      at[k] = 0.5 * (low[k] + high[k]);
    }
    surface_.EvalJet(patch[0], patch[1], at[0], at[1], 1, jet);
    VekMathVector* const axes = box->axes;
    axes[0] = VekMathVector(jet + 3), axes[2] = axes[0] ^ VekMathVector(jet + 6);
    axes[0].Normalize();
    axes[2].Normalize();
    axes[1] = axes[2] ^ axes[0];
    // An endless strip is thin only across its straight lines, also where its profile is not perpendicular to them.
    constexpr double kEndless = 1000;
    const VekMathVector su(jet + 3), sv(jet + 6);
    // The test compares rough lengths from the tangents. One patch with unit tangents that is 2
    // wide and 5000 long passes, since 5000 > 1000 * 2, and the second axis then follows v
    // exactly.
    if ((high[1] - low[1]) * sv.Norm() > kEndless * (last_[0] - first_[0] + 1) * (high[0] - low[0]) * su.Norm()) {
      axes[1] = sv;
      axes[1].Normalize();
      axes[0] = axes[1] ^ axes[2];
    }
    // GetExtent and HasNoFeet add up parts along these axes, which is right only for a
    // perpendicular frame. Parallel or vanishing tangents give none, so the coordinate axes take
    // over.
    if (std::max(std::fabs(axes[0] * axes[2]), std::fabs(axes[1] * axes[2])) > 1e-6)  // no tangent plane
      axes[0] = VekMathVector(1, 0, 0), axes[1] = VekMathVector(0, 1, 0), axes[2] = VekMathVector(0, 0, 1);
    VekMathInterval extents[3];
    // Surfaces without control points are evaluated once, patch by patch.
    if (IsSinglePatch() || surface_.GetBasicSurface()->IsATypeOf(VekNurbsSurfaceType))
      surface_.GetHullExtents(first_[0], first_[1], last_[0], last_[1], 3, axes, extents);
    else
      AddExtents(axes, extents);
    for (int k = 0; k < 3; ++k) box->low[k] = extents[k].GetMin(), box->high[k] = extents[k].GetMax();
    return box;
  });
}

VekMathInterval VekPatchBlock::GetExtent(const VekMathVector& direction) const {
  const Box& box = GetBox();
  double middle = 0, reach = 0;
  // Each half side adds its share along the direction. Half sides 2, 1 and 0 along x, y and z with
  // direction (0.6, 0.8, 0) give a reach of 1.2 + 0.8 = 2.
  for (int k = 0; k < 3; ++k) {
    const double along = direction * box.axes[k];
    middle += 0.5 * (box.low[k] + box.high[k]) * along, reach += 0.5 * (box.high[k] - box.low[k]) * std::fabs(along);
  }
  return {middle - reach, middle + reach};
}

void VekPatchBlock::AddExtents(const VekMathVector* axes, VekMathInterval* extents) const {
  VekMathInterval parts[2][3];
  for (int half = 0; half < 2; ++half) {
    const VekPatchBlock& part = GetHalf(half);
    // The axes of the starting block go down unchanged, while each single patch answers from its
    // own box, which is kept for further calls.
    if (!part.IsSinglePatch())
      part.AddExtents(axes, parts[half]);
    else
      for (int k = 0; k < 3; ++k) parts[half][k] = part.GetExtent(axes[k]);
  }
  // fmin and fmax pass over a NaN, so a half without bounds leaves those of the other.
  for (int k = 0; k < 3; ++k)
    extents[k] = {std::fmin(parts[0][k].GetMin(), parts[1][k].GetMin()),
                  std::fmax(parts[0][k].GetMax(), parts[1][k].GetMax())};
}

const VekPatchBlock::Tangents& VekPatchBlock::GetTangents() const {
  return tangents_.Get([&] {
    auto tangents = std::make_unique<Tangents>();
    double low[6], high[6];
    VekMathInterval over[9];
    if (surface_.IsATypeOf(VekNurbsSurfaceType) && static_cast<const VekNurbsSurface&>(surface_).GetTangentHull(
                                                       first_[0], first_[1], last_[0], last_[1], over + 3)) {
      for (int c = 0; c < 6; ++c) low[c] = over[3 + c].GetMin(), high[c] = over[3 + c].GetMax();
    } else if (IsSinglePatch()) {
      VekMathInterruption::Check();
      const VekSurLimits limits = surface_.GetPatchLimits(first_[0], first_[1]);
      double u0, v0, u1, v1;
      limits.GetExtremities(u0, v0, u1, v1);
      if (!limits.IsEmpty())
        surface_.EvalJet(first_[0], first_[1], VekMathInterval(u0, u1), VekMathInterval(v0, v1), 1, over);
      // An empty patch gets NaN, which a larger block ignores when it joins its halves. Asked
      // alone, such a patch is never ruled out, because comparisons with NaN are false.
      for (int c = 0; c < 6; ++c)
        low[c] = limits.IsEmpty() ? NAN : over[3 + c].GetMin(), high[c] = limits.IsEmpty() ? NAN : over[3 + c].GetMax();
    } else {
      for (int half = 0; half < 2; ++half) {
        const Tangents& part = GetHalf(half).GetTangents();
        for (int c = 0; c < 6; ++c) {
          const double middle = part.middle[c / 3][c % 3], reach = part.reach[c / 3][c % 3];
          low[c] = half == 0 ? middle - reach : std::fmin(low[c], middle - reach);
          high[c] = half == 0 ? middle + reach : std::fmax(high[c], middle + reach);
        }
      }
    }
    for (int c = 0; c < 6; ++c) {
      tangents->middle[c / 3][c % 3] = 0.5 * (low[c] + high[c]);
      tangents->reach[c / 3][c % 3] = 0.5 * (high[c] - low[c]);
    }
    return tangents;
  });
}

bool VekPatchBlock::HasNoFeet(const VekMathPoint& center, double radius, int held, const VekMathVector* ways) const {
  const Box& box = GetBox();
  VekMathVector gap, sides[6];  // from the centre to the middle of the box, and half of the box from there
  double size = radius;
  for (int k = 0; k < 3; ++k) {
    // The box is measured from the origin along its axes, so the centre is projected onto them
    // before the difference is taken.
    gap += (0.5 * (box.low[k] + box.high[k]) - box.axes[k] * (center - VekMathPoint())) * box.axes[k];
    sides[k] = 0.5 * (box.high[k] - box.low[k]) * box.axes[k];
    if (ways) sides[3 + k] = ways[k];
    size += sides[k].Norm() + sides[3 + k].Norm();
  }
  size += gap.Norm();
  const Tangents& tangents = GetTangents();
  for (int k = 0; k < 2; ++k) {
    // With one parameter held, only the tangent of the other has to be perpendicular to the way
    // from the centre.
    if (k == held) continue;
    const VekMathVector &middle = tangents.middle[k], &reach = tangents.reach[k];
    const auto turn = [&](const VekMathVector& way) {
      return std::fabs(way[0]) * reach[0] + std::fabs(way[1]) * reach[1] + std::fabs(way[2]) * reach[2];
    };
    const double length = middle.Norm() + reach.Norm();
    double rest = turn(gap) + (radius + kVekBesideFoot * size) * length;
    for (const VekMathVector& side : sides) rest += std::fabs(side * middle) + turn(side);
    // At a foot the product of way and tangent vanishes; here it cannot. With gap (10, 0, 0),
    // middle (1, 0, 0), reach (0.1, 0, 0), radius 2, half sides of 1 along the coordinates and no
    // ways, 10 stands against 1 + 2.2 + 1.1 = 4.3 and the margin. One parameter is enough to
    // decide.
    if (std::fabs(gap * middle) > rest) return true;
  }
  return false;
}

bool VekPatchBlock::MayHaveNormal(const VekMathVector& normal) const {
  constexpr double kClearly = 1e-3;  // as a sine
  const Tangents& tangents = GetTangents();
  for (int k = 0; k < 2; ++k) {
    const VekMathVector &middle = tangents.middle[k], &reach = tangents.reach[k];
    double rest = kClearly * (middle.Norm() + reach.Norm());
    for (int c = 0; c < 3; ++c) rest += std::fabs(normal[c]) * reach[c];
    // A normal is perpendicular to both tangents, so one product that cannot vanish excludes it.
    // For normal (0, 0, 1), middle (1, 0, 0.5) and reach 0.1 in each coordinate, 0.5 exceeds about
    // 0.101. The margin is a sine only if the normal has unit length.
    if (std::fabs(normal * middle) > rest) return false;
  }
  return true;
}

VekMathInterval VekPatchBlock::GetNormalExtent(const VekMathVector& direction) const {
  const auto& [u, v] = GetTangents().middle;
  const auto& [du, dv] = GetTangents().reach;
  const VekMathVector middle = u ^ v;
  const double up = middle * direction, beside = (middle - direction * up).Norm();
  double rise = 0, aside = 0;  // how far the products of all tangents reach from there
  for (int k = 0; k < 3; ++k) {
    const int i = (k + 1) % 3, j = (k + 2) % 3;
    // Bounds how far coordinate k of the cross product can move when both tangents vary within
    // their reaches.
    const double reach = std::fabs(u[i]) * dv[j] + du[i] * (std::fabs(v[j]) + dv[j]) + std::fabs(u[j]) * dv[i] +
                         du[j] * (std::fabs(v[i]) + dv[i]);
    rise += std::fabs(direction[k]) * reach;
    aside += std::sqrt(std::fmax(1 - direction[k] * direction[k], 0)) * reach;
  }
  const auto getEnd = [&](double side) {
    // The ends are cosines to a direction of unit length. An end on its own side of 0 is farthest
    // out with the least part beside the direction, otherwise with the greatest. With up 3, rise
    // 1, beside 2 and aside 1 they are 2 / sqrt(13), about 0.55, and 4 / sqrt(17), about 0.97.
    const double height = up + side * rise, away = side * height > 0 ? std::fmax(beside - aside, 0) : beside + aside,
                 length = std::hypot(height, away);
    // A vanishing or NaN length tells nothing about the normal, so the end becomes -1 or 1.
    return length > 0 ? height / length : side;
  };
  return {getEnd(-1), getEnd(1)};
}
