#include "VekMeantSection.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "VekAlignedShapes.h"
#include "VekCurveNode.h"
#include "VekCuttingSurface.h"
#include "VekEdgeCurve.h"
#include "VekFlatWalls.h"
#include "VekGeoFactory.h"
#include "VekLaidCurve.h"
#include "VekMayTouch.h"
#include "VekPCurve.h"
#include "VekSurSurPair.h"
#include "VekSurface.h"
#include "VekTemporary.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"
#include "pelmora/intersection/VekShapeTwin.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

namespace {

using Pair = std::shared_ptr<VekSurSurPair>;

// Turns a ball, and moves it if need be, so that another surface that passes its poles leads through them: beside a
// pole, a curve has any angle.
void LeadThroughPoles(const VekSurface& other, const VekSurLimits& limits, VekSimpleShape& ball) {
  constexpr double kClear = 0.1;  // a sine: no turn brings a pole to what is level there
  if (ball.kind != VekSimpleShape::Ball) return;
  const VekMathVector z = ball.directions[2];
  VekMathVector ways[2];
  int passed = 0;
  for (const int i : {0, 1}) {
    const VekMathPoint pole = ball.origin + z * (i == 0 ? ball.radius : -ball.radius);
    VekSurParam on;
    VekMathVector normal;
    if (!other.InvertPoint(pole, limits, on) || !other.EvalNormal(on, normal)) continue;
    const VekMathVector across = normal - z * (normal * z);
    if (!(across.Norm() > kClear)) continue;
    ways[i] = across * (((other.EvalPoint(on) - pole) * normal) / across.SquareNorm());
    ++passed;
  }
  if (passed == 0) return;
  if (passed == 2) ball.origin += (ways[0] + ways[1]) * 0.5;
  ball.SetAxis(z * (passed * ball.radius) + ways[0] - ways[1]);
}

// The exact shape of one surface, where that was imported and the other one, which is none, passes a pole of it.
// Rounding moves poles, beside which the angle of a place tells nothing.
std::optional<VekAlignedShape::Meeting> FindAtPole(const VekSurSurPair& pair) {
  constexpr double kRounding = 1e-3;  // in resolutions: less moves no pole
  const auto isShape = [&](const VekSurface& surface) {
    const std::shared_ptr<const VekNurbsShape> own = VekNurbsShape::FindMeant(surface);
    return VekExactShape::Find(surface) || (own && own->off <= pair.resolution);
  };
  for (const int side : {0, 1}) {
    const auto isShared = [&](int k, double border) {
      if (!pair.IsPole(k, border)) return false;
      double x[4];
      for (int i = 0; i < 4; ++i) x[i] = 0.5 * (pair.domain.GetMin(i) + pair.domain.GetMax(i));
      x[k] = border;
      VekSurParam on;
      return pair.surface[1 - side]->InvertPoint(pair.EvalPoint(side, x), pair.limits[1 - side], on) != 0;
    };
    VekAlignedShape::Meeting found;
    for (const int k : {2 * side, 2 * side + 1})
      found.meet = found.meet || isShared(k, pair.domain.GetMin(k)) || isShared(k, pair.domain.GetMax(k));
    if (!found.meet || isShape(*pair.surface[1 - side])) continue;
    auto& shape = found.shapes[static_cast<size_t>(side)];
    shape = VekAlignedShape::Find(*pair.surface[side], pair.limits[side], pair.resolution);
    if (!shape || !(shape->own->off > kRounding * pair.resolution)) continue;
    LeadThroughPoles(*pair.surface[1 - side], pair.limits[1 - side], shape->meant);
    return found;
  }
  return std::nullopt;
}

// Whether two shapes cross clearly, and nothing that they share runs along a border or through a pole: then rounding
// changes nothing, which is known without an intersection.
bool CrossClearly(const VekSurSurPair& pair, const VekAlignedShape::Meeting& found) {
  constexpr double kNear = 10;  // in resolutions
  VekSimpleShape shapes[2];
  for (const size_t s : {0, 1})
    if (found.shapes[s])
      shapes[s] = found.shapes[s]->meant;
    else if (const auto exact = VekExactShape::Find(*pair.surface[s]))
      shapes[s] = *exact;
    else
      return false;
  const auto isShared = [&](int k, double border) {
    return std::ranges::all_of(std::array{0., 0.3, 0.6, 1.}, [&](double share) {
      double x[4];
      for (int i = 0; i < 4; ++i) x[i] = std::lerp(pair.domain.GetMin(i), pair.domain.GetMax(i), share);
      x[k] = border;
      return std::abs(shapes[1 - k / 2].GetDistance(pair.EvalPoint(k / 2, x))) <= kNear * pair.resolution;
    });
  };
  for (int k = 0; k < 4; ++k)
    if (isShared(k, pair.domain.GetMin(k)) || isShared(k, pair.domain.GetMax(k))) return false;
  return !VekMayTouch(shapes[0], shapes[1]);
}

// Two exact surfaces in place of the given ones, or of parts of these, and what they share.
class Meeting {
 public:
  // `wall`: the flat wall that the part of one surface is, if that is a folded sheet. False where the surfaces are no
  // such shapes.
  bool Run(const Pair& pair, int side, const std::shared_ptr<const VekNurbsShape>& wall);
  bool RunAtPole(const Pair& pair);  // the same for any surface that passes a pole of an imported one
  bool IsClear() const;              // rounding changes nothing
  void AddEnds(std::vector<VekMathPoint>& ends) const;  // of all curves
  // Adds all to the section; false where a curve leaves a surface. `ends`: of the curves of all walls.
  bool Lay(const std::vector<VekMathPoint>& ends, VekMeantSection& section) const;

 private:
  bool Run(const VekAlignedShape::Meeting& found);
  bool HasDoubles() const;

  struct Guide {
    VekTemporary<VekPCurve> sides[2];
    VekTemporary<VekEdgeCurve> edge;
    int numbers[2];
  };

  Pair pair_;
  VekLaidCurve::Twins twins_;
  std::vector<Guide> guides_;
  std::unique_ptr<VekIntersectionSurSur> op_;
};

bool Meeting::Run(const Pair& pair, int side, const std::shared_ptr<const VekNurbsShape>& wall) {
  pair_ = pair;
  std::shared_ptr<const VekNurbsShape> walls[2];
  walls[side] = wall;
  const auto found = VekAlignedShape::FindMeeting(pair->surface, pair->limits, pair->resolution, walls);
  return found && (wall || (found->meet && !CrossClearly(*pair, *found))) && Run(*found);
}

bool Meeting::RunAtPole(const Pair& pair) {
  pair_ = pair;
  const auto found = FindAtPole(*pair);
  return found && Run(*found) && op_->GetNumberOfPoints() == 0 && std::ranges::all_of(guides_, [&](const Guide& guide) {
           return VekLaidCurve(*pair_, twins_, *guide.edge).Crosses(true);
         });
}

bool Meeting::Run(const VekAlignedShape::Meeting& found) {
  const Pair& pair = pair_;
  VekGeoFactory* const factory = pair->factory->GetImplicitFactory();
  VekSurface* exact[2];
  VekSurLimits limits[2];
  for (const size_t i : {0, 1}) {
    const auto& shape = found.shapes[i];
    twins_[i] = VekShapeTwin::Make(factory, *pair->surface[i], pair->limits[i], shape);
    if (shape && !twins_[i]) return false;
    exact[i] = twins_[i] ? twins_[i]->Get() : pair->surface[i];
    limits[i] = twins_[i] ? exact[i]->GetLimits() : pair->limits[i];
  }
  op_.reset(VekCreateIntersection(factory, pair->configuration.Get(), exact[0], exact[1], VekSkillUnrun));
  op_->SetLimits(&limits[0], &limits[1]);
  op_->Run();
  while (op_->NextCurve()) {
    Guide& guide = guides_.emplace_back();
    guide.edge.reset(op_->GetEdgeCurve());
    if (!guide.edge) return false;
    for (const int i : {0, 1}) guide.sides[i].reset(guide.edge->GetCurveOn(exact[i]));
    if (!guide.sides[0] || !guide.sides[1]) return false;
    op_->GetStartingPointsIndex(guide.numbers[0], guide.numbers[1]);
  }
  // A seam that passes a crossing a hair beside it cuts off a scrap. Its ends are one place.
  const auto isScrap = [&](const Guide& guide) {
    const VekEdgeCurve& edge = *guide.edge;
    const VekMathPoint middle =
        edge.EvalPoint(edge.CreateParam(0.5 * (edge.GetLimits().GetLowParam() + edge.GetLimits().GetHighParam())));
    return middle.DistanceTo(edge.EvalPoint(edge.GetStartLimit())) <= pair->resolution &&
           middle.DistanceTo(edge.EvalPoint(edge.GetEndLimit())) <= pair->resolution;
  };
  for (const Guide& scrap : guides_) {
    const auto [kept, lost] = scrap.numbers;
    if (!isScrap(scrap)) continue;
    for (Guide& guide : guides_)
      for (int& number : guide.numbers) number = number == lost ? kept : number;
  }
  std::erase_if(guides_, isScrap);
  return op_->GetNumberOfSurfaces() == 0 && !HasDoubles();
}

// Places along a curve, which tell that others are far from it sooner than its box does.
class Track {
 public:
  explicit Track(const VekEdgeCurve& curve) {
    const VekCrvLimits limits = curve.GetLimits();
    for (size_t i = 0; i < places_.size(); ++i) {
      const double share = static_cast<double>(i) / static_cast<double>(places_.size() - 1);
      places_[i] = curve.EvalPoint(curve.CreateParam(std::lerp(limits.GetLowParam(), limits.GetHighParam(), share)));
      if (i > 0) longest_ = std::max(longest_, places_[i].DistanceTo(places_[i - 1]));
    }
  }
  // No arc between two of the places is twice as long as its chord.
  bool IsFar(const VekMathPoint& at, double length) const {
    return std::ranges::all_of(places_, [&](const VekMathPoint& x) { return x.DistanceTo(at) > longest_ + length; });
  }

 private:
  std::array<VekMathPoint, 17> places_;
  double longest_ = 0;
};

// Whether a curve runs along another one. Where shapes touch in a border but for a hair, it may be told twice in part:
// then that pair is not what was meant.
bool Meeting::HasDoubles() const {
  if (guides_.size() < 2) return false;
  const auto lieOn = [&](const VekEdgeCurve& curve, const VekEdgeCurve& other, const Track& track) {
    return std::ranges::all_of(std::array{0.37, 0.61}, [&](double share) {
      const VekCrvLimits limits = curve.GetLimits();
      const VekMathPoint at =
          curve.EvalPoint(curve.CreateParam(std::lerp(limits.GetLowParam(), limits.GetHighParam(), share)));
      VekCrvParam foot;
      return !track.IsFar(at, pair_->resolution) &&
             other.GetBoundingBox(other.GetLimits()).IsContaining(at, pair_->resolution) &&
             other.InvertPoint(at, other.GetLimits(), foot) &&
             other.EvalPoint(foot).DistanceTo(at) <= pair_->resolution;
    });
  };
  return std::ranges::any_of(guides_, [&](const Guide& other) {
    const Track track(*other.edge);
    return std::ranges::any_of(
        guides_, [&](const Guide& guide) { return &other != &guide && lieOn(*guide.edge, *other.edge, track); });
  });
}

bool Meeting::IsClear() const {
  return op_->GetNumberOfPoints() == 0 && std::ranges::all_of(guides_, [&](const Guide& guide) {
           return VekLaidCurve(*pair_, twins_, *guide.edge).IsClear();
         });
}

void Meeting::AddEnds(std::vector<VekMathPoint>& ends) const {
  for (const Guide& guide : guides_)
    for (const VekCrvParam& end : {guide.edge->GetStartLimit(), guide.edge->GetEndLimit()})
      ends.push_back(guide.edge->EvalPoint(end));
}

bool Meeting::Lay(const std::vector<VekMathPoint>& otherEnds, VekMeantSection& section) const {
  const int known = section.numbers;
  section.numbers += 2 * op_->GetNumberOfCurves();
  for (const auto& [sides, edge, numbers] : guides_) {
    const std::vector<double> cuts = VekLaidCurve(*pair_, twins_, *edge).FindCuts(otherEnds);
    int first = known + numbers[0];
    for (size_t i = 1; i < cuts.size(); ++i) {
      const VekLaidCurve curve(*pair_, twins_, *edge, cuts[i - 1], cuts[i]);
      const std::vector<VekCurveNode> nodes = curve.Lay();
      if (nodes.empty()) return false;
      section.curves.push_back(VekMakeCurve(
          pair_, nodes,
          curve.RunsAlongBorder() ? VekIntersectionSurSurGen::CurveOnBorder : VekIntersectionSurSurGen::CurveMarched));
      VekMeasureGapOfArcs(*section.curves.back());
      const int last = i + 1 < cuts.size() ? section.numbers++ : known + numbers[1];
      section.curves.back()->SetIndexes(first, last);
      first = last;
    }
  }
  op_->BeginningPoint();
  while (op_->NextPoint()) {
    VekSurParam on[2];
    op_->GetSurParam(on[0], on[1]);
    std::array<double, 4>& place = section.places.emplace_back();
    for (const size_t i : {0, 1}) {
      double at[2];
      on[i].GetParams(at[0], at[1]);
      if (twins_[i])
        twins_[i]->Translate(at, &place[2 * i]);
      else
        std::copy_n(at, 2, &place[2 * i]);
    }
    if (!(pair_->ComputeGap(place.data()) <= pair_->resolution)) return false;
  }
  return true;
}

// The flat walls of a folded sheet that come near the other surface, if that is a curved shape.
std::vector<VekFlatWall> FindWalls(const VekSurSurPair& pair, int sheet) {
  constexpr double kSure = 10;  // a wall that is found keeps within a part of the resolution given
  const VekSurface& other = *pair.surface[1 - sheet];
  const std::shared_ptr<const VekNurbsShape> own = VekNurbsShape::FindMeant(other);
  const std::optional<VekExactShape> exact = own ? std::nullopt : VekExactShape::Find(other);
  if ((!own && !exact) || VekNurbsShape::FindMeant(*pair.surface[sheet])) return {};
  const VekCuttingSurface shape(own ? static_cast<const VekSimpleShape&>(*own) : *exact);
  if (shape.GetKind() == VekCuttingSurface::Flat) return {};
  const auto isNear = [&](const VekMathPoint& middle, double reach) {
    return std::abs(shape.GetDistance(middle)) <= reach;
  };
  return VekFindFlatWalls(*pair.surface[sheet], pair.limits[sheet], kSure * pair.resolution, isNear);
}

}  // namespace

std::optional<VekMeantSection> VekMeantSection::Find(const Pair& pair) {
  std::vector<Meeting> meetings;
  const auto lay = [&]() -> std::optional<VekMeantSection> {
    if (std::ranges::all_of(meetings, &Meeting::IsClear)) return std::nullopt;
    VekMeantSection section;
    section.hasDoubles = meetings.size() > 1;
    std::vector<VekMathPoint> ends;
    if (section.hasDoubles && VekCutsAtFolds(pair->configuration.Get()))
      for (const Meeting& meeting : meetings) meeting.AddEnds(ends);
    if (!std::ranges::all_of(meetings, [&](const Meeting& meeting) { return meeting.Lay(ends, section); }))
      return std::nullopt;
    return section;
  };
  bool areKnown = true;
  for (const int sheet : {0, 1})
    for (const VekFlatWall& wall : FindWalls(*pair, sheet)) {
      VekSurLimits limits[2] = {pair->limits[0], pair->limits[1]};
      limits[sheet] = wall.limits;
      areKnown =
          areKnown && meetings.emplace_back().Run(std::make_shared<VekSurSurPair>(*pair, limits), sheet, wall.shape);
    }
  if (areKnown && (!meetings.empty() || meetings.emplace_back().Run(pair, 0, nullptr)))
    if (auto section = lay()) return section;
  meetings.clear();
  return meetings.emplace_back().RunAtPole(pair) ? lay() : std::nullopt;
}
