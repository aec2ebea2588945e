// Writing and reading parameter mappings of every kind.
#include "VekComposedMapX.h"
#include "VekCurve.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekIdentityMapX.h"
#include "VekLinearMapX.h"
#include "VekMapX.h"
#include "VekMathDirection.h"
#include "VekPCurve.h"
#include "VekProjectInDirectionCrvSurMapX.h"
#include "VekSetOfPointsMapX.h"

namespace {
constexpr int kLength = VekGeometryWriter::kLength;
}  // namespace

// Writes what all kinds share first and the data of the kind last, in the order Read takes them.
// Read needs the type and both sides before it can build a mapping, so a change here needs the
// same change there.
void VekMapX::Write(VekGeometryWriter& out) const {
  out.Int(GetMapType());
  out.Int(inverted_);
  for (int side = 0; side < 2; ++side) {  // as made
    // An inverted mapping has its sides swapped back for writing: with inverted_ 1, side 0 takes
    // sides_[1] and side 1 takes sides_[0]. Read builds the mapping in that order and inverts it
    // at the end.
    const Side& s = sides_[side ^ inverted_];
    out.Reference(s.curve);
    out.Int(!s.limits.IsEmpty());
    if (s.limits.IsEmpty()) continue;
    out.Number(s.limits.GetLowParam(), kLength);
    out.Number(s.limits.GetHighParam(), kLength);
  }
  out.Number(gap_, kLength);
  out.Number(gapTolerance_, kLength);
  out.Int(orientation_);
  WriteData(out);
}

void VekMapX::WriteData(VekGeometryWriter&) const {}

void VekLinearMapX::WriteData(VekGeometryWriter& out) const {
  out.Number(scale_);
  out.Number(shift_, kLength);
}

// Both parts are written whole, each with its own type and sides, so nested compositions recurse
// through Write and Read.
void VekComposedMapX::WriteData(VekGeometryWriter& out) const {
  first_->Write(out);
  second_->Write(out);
}

void VekSetOfPointsMapX::WriteData(VekGeometryWriter& out) const {
  out.Int(static_cast<int>(pairs_.size()));
  for (const Pair& pair : pairs_) {
    out.Number(pair.t, kLength);
    out.Number(pair.w, kLength);
    out.Number(pair.slope);
  }
}

void VekProjectCrvSurMapX::WriteData(VekGeometryWriter& out) const {
  out.Int(mode_);
  out.Number(maxDistance_, kLength);
  out.Vector(direction_);
  out.Int(static_cast<int>(pairs_.size()));
  for (const Pair& pair : pairs_) {
    out.Number(pair.t, kLength);
    out.Number(pair.w, kLength);
  }
}

std::unique_ptr<VekMapX> VekMapX::Read(VekGeometryReader& in) { return Read(in, 0); }

std::unique_ptr<VekMapX> VekMapX::Read(VekGeometryReader& in, int depth) {
  // The outer call has depth 0 and each composition adds 1. The test comes before anything is read
  // at this level, which bounds the recursion.
  in.Require(depth <= VekComposedMapX::kMostLevels, "depth of a composed mapping");
  // Declarators are evaluated left to right, so the type is taken before the flag, as Write puts
  // them.
  const int type = in.Int(VekMapXSelf, VekMapXDirectionalProjection), inverted = in.Int(0, 1);
  Side sides[2];
  for (Side& side : sides) {
    side.curve = in.Reference<VekCurve>(true);
    if (!in.Int(0, 1)) continue;
    const double low = in.Number(), high = in.Number();
    // Equal ends pass here, for example 2 and 2; a linear mapping asks for more below.
    in.Require(low <= high, "limits of a mapping");
    side.limits.SetExtremities(low, high, side.curve ? side.curve->GetParamReference() : nullptr);
  }
  const double gap = in.Number(), gapTolerance = in.Number();
  const int orientation = in.Int(-1, 1);
  // Fills the pairs in stream order, with readRest taking what a kind keeps after t and w. Each t
  // must be greater than the one before: 0, 1, 1 fails at the third pair. The first pair is let
  // through before [-1] is evaluated, as nothing lies in front of it.
  const auto readPairs = [&](auto& pairs, auto readRest) {
    pairs.resize(in.Count(2, 16));
    for (auto& pair : pairs) {
      pair.t = in.Number(), pair.w = in.Number();
      readRest(pair);
      in.Require(&pair == &pairs.front() || pair.t > (&pair)[-1].t, "pairs of a mapping");
    }
  };
  std::unique_ptr<VekMapX> map;
  switch (type) {
    case VekMapXSelf:
      in.Require(sides[0].curve && sides[0].curve == sides[1].curve, "curve of a mapping");
      map = std::make_unique<VekMapX>(sides[0].curve);
      break;
    case VekMapXIdentity:
    case VekMapXRestrictedIdentity:
      map = std::make_unique<VekIdentityMapX>(sides[0].curve, sides[0].limits, sides[1].curve, sides[1].limits, gap);
      break;
    case VekMapXLinear: {
      in.Require(sides[0].limits.GetLow() < sides[0].limits.GetHigh(), "limits of a mapping");
      auto linear =
          std::make_unique<VekLinearMapX>(sides[0].curve, sides[0].limits, sides[1].curve, sides[1].limits, gap);
      linear->scale_ = in.Number(), linear->shift_ = in.Number();
      map = std::move(linear);
      break;
    }
    case VekMapXComposition: {
      std::unique_ptr<VekMapX> first = Read(in, depth + 1), second = Read(in, depth + 1);
      // The parts must meet in one curve. Two missing curves would compare equal, hence the first
      // test.
      in.Require(first->GetCurve() && first->GetCurve() == second->GetRefCurve(), "curves of a composed mapping");
      map = std::make_unique<VekComposedMapX>(std::move(first), std::move(second));
      break;
    }
    case VekMapXSetOfPoints: {
      std::vector<VekSetOfPointsMapX::Pair> pairs;
      readPairs(pairs, [&](auto& pair) { pair.slope = in.Number(); });
      map.reset(
          new VekSetOfPointsMapX(sides[0].curve, sides[0].limits, sides[1].curve, sides[1].limits, std::move(pairs)));
      break;
    }
    default: {
      const int mode = in.Int();
      const double maxDistance = in.Number();
      // Read for both types of projection, though only the directional one uses it, because the
      // pairs come after it.
      const VekMathVector direction = in.Vector();
      std::vector<VekProjectCrvSurMapX::Pair> pairs;
      readPairs(pairs, [](auto&) {});
      std::vector<double> t, w;
      for (const auto& pair : pairs) t.push_back(pair.t), w.push_back(pair.w);
      const auto* projection = dynamic_cast<const VekPCurve*>(sides[1].curve);
      in.Require(sides[0].curve && projection, "curves of a projection");
      const int n = static_cast<int>(t.size());
      if (type == VekMapXProjection)
        map = std::make_unique<VekProjectCrvSurMapX>(sides[0].curve, sides[0].limits, projection, sides[1].limits,
                                                     maxDistance, n, t.data(), w.data(), mode, nullptr);
      else
        map = std::make_unique<VekProjectInDirectionCrvSurMapX>(sides[0].curve, sides[0].limits, projection,
                                                                sides[1].limits, VekMathDirection(direction),
                                                                maxDistance, n, t.data(), w.data(), mode, nullptr);
    }
  }
  for (int i = 0; i < 2; ++i) map->sides_[i].limits = sides[i].limits;  // set one by one, they need not match
  map->gap_ = gap, map->gapTolerance_ = gapTolerance, map->orientation_ = orientation;
  // Comes after the limits, which were read in the order as made; inverting earlier would give
  // each side the limits of the other.
  if (inverted) map->Invert();
  return map;
}
