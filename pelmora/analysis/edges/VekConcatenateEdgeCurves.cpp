/*
 * Joins a chain of edges into one merged curve. AddInput collects the edges in order, and
 * RunOperator looks for a pivot edge whose curves can carry those of all the others. MatchAll
 * pairs the curves and keeps for each pair the map to the pivot's parameters. From these
 * RunOperator builds the maps between the pivot's curves that make up the result. The two methods
 * for corresponding curves and parameters answer from the same pairs, so they need a run before
 * them. IsConcatenable tests just two edges and works from its arguments alone.
 */
#include "pelmora/analysis/VekConcatenateEdgeCurves.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekIdOf.h"
#include "VekLine.h"
#include "VekLinearMapX.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathVector2D.h"
#include "VekMergedCurve.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPLine.h"
#include "VekPointOnEdgeCurve.h"
#include "VekSetOfPointsMapX.h"
#include "VekTolerance.h"
#include "pelmora/factories/AnalysisFactories.h"

namespace {

// The reference curve always comes first. RunOperator relies on this when it takes index 0 as the
// curve that all maps start from.
std::vector<VekCurve*> GetCurves(const VekEdgeCurve& edge) {
  std::vector<VekCurve*> curves{edge.GetRefCurve()};
  // The walk may meet the reference curve again, and a second entry would spoil the count and the
  // pairing.
  for (VekCurve* curve = edge.GetNextCurve(nullptr); curve; curve = edge.GetNextCurve(curve))
    if (curve != curves[0]) curves.push_back(curve);
  return curves;
}

// A straight curve as start + t * direction, in space or in the parameter plane.
struct Straight {
  VekMathVector start, direction;
  const VekSurface* surface = nullptr;
  // Takes one point and the first derivative at the low end, which describes the whole curve only
  // if it is straight. FindMap therefore calls it for lines alone.
  explicit Straight(const VekCurve& curve) {
    const VekCrvParam at = curve.GetLimits().GetLow();
    if (curve.IsATypeOf(VekPLine::kType)) {
      const VekPLine& line = static_cast<const VekPLine&>(curve);
      VekSurParam place;
      VekMathVector2D slope;
      line.EvalUV(at, VekCrvEvalCommand::EvalUpToFirstDerivative, &place, &slope);
      // The parameter plane becomes the plane z = 0, so that both kinds of line share the same
      // vector arithmetic below.
      start = VekMathVector(place.GetParamU(), place.GetParamV(), 0), direction = VekMathVector(slope[0], slope[1], 0);
      surface = line.GetSurface();
    } else {
      VekMathPoint point;
      curve.Eval(at, VekCrvEvalCommand::EvalUpToFirstDerivative, &point, &direction);
      start = point - VekMathPoint();
    }
    // Moves start back to parameter 0. With a low end of 5 at (12, 0, 0) and direction (2, 0, 0),
    // start becomes (2, 0, 0).
    start = start - at.GetParam() * direction;
  }
};

// Finds how parameters of a curve become those of another one that it equals or continues. Returns false when it does
// neither. The oldest levels accept only the curve itself, later ones also lines of parameter planes.
bool FindMap(const VekCurve& from, const VekCurve& to, int level, VekMathTransformation1D& map) {
  // The same curve needs no conversion, so this fresh map is already its answer. It also clears
  // what an earlier try with another curve left behind.
  map = VekMathTransformation1D();
  if (&from == &to) return true;
  if (level < 2) return false;
  // Lines in space need a higher level than lines of a parameter plane, for which level 2 is
  // enough.
  const bool areLines = from.IsATypeOf(VekLine::kType) && to.IsATypeOf(VekLine::kType) &&
                        level >= VekOzmVersionLevel_Simplify_RotateClosedSurface;
  const bool arePLines = from.IsATypeOf(VekPLine::kType) && to.IsATypeOf(VekPLine::kType);
  if (!areLines && !arePLines) return false;
  const Straight a(from), b(to);
  // Parameters on different surfaces cannot be compared. For two lines in space both pointers are
  // null and this passes.
  if (a.surface != b.surface) return false;
  // Projects the one line on the other. From start (4, 0, 0) with direction (2, 0, 0) to start (0,
  // 0, 0) with direction (1, 0, 0), scale is 2 and shift is 4, so parameter 1 becomes 6, and both
  // name the point (6, 0, 0). Opposite directions give a negative scale.
  const double square = b.direction.SquareNorm(), scale = a.direction * b.direction / square;
  const double shift = (a.start - b.start) * b.direction / square;
  // Both ends of the one must lie on the other.
  const VekCrvLimits limits = from.GetLimits();
  // The two ends are enough, because the gap between straight lines changes linearly and is
  // nowhere larger than at an end. The limits of the other line are not asked for, so a curve that
  // continues it passes too.
  for (const double t : {limits.GetLowParam(), limits.GetHighParam()}) {
    const VekMathVector gap = a.start + t * a.direction - b.start - (scale * t + shift) * b.direction;
    if (gap.Norm() > from.GetToleranceObject().Epsg()) return false;
  }
  map = VekMathTransformation1D(scale, shift);
  // A line at right angles gets scale 0 and, if very short, could still pass the test of the gap.
  // Such a map would send all parameters to one.
  return scale != 0;
}

double GetParam(const VekPointOnEdgeCurve& point, const VekCurve* curve) {
  VekCrvParam param;
  if (!point.GetParam(curve, param)) VekOzmnull();
  return param.GetParam();
}

bool AreSame(const VekPointOnEdgeCurve& a, const VekPointOnEdgeCurve& b) {
  VekMathPoint p, q;
  a.GetCoord(p);
  b.GetCoord(q);
  return p.DistanceTo(q) <= a.GetToleranceObject().Resolution();
}

}  // namespace

VekConcatenateEdgeCurves::VekConcatenateEdgeCurves(VekGeoFactory* factory, VekSoftwareConfiguration* configuration)
    : VekGeoOperator(factory), configuration_(configuration) {}

VekConcatenateEdgeCurves::~VekConcatenateEdgeCurves() = default;

const VekString* VekConcatenateEdgeCurves::GetOperatorId() { return VekIdOf<"VekConcatenateEdgeCurves">(); }

// The order of the calls is the order of the chain, since RunOperator compares each end with the
// next start. An input with a missing part is not added.
void VekConcatenateEdgeCurves::AddInput(VekEdgeCurve* edge, VekPointOnEdgeCurve* start, VekPointOnEdgeCurve* end) {
  if (!VekReportMissing(edge, start, end)) inputs_.push_back({edge, start, end, {}});
}

// Tells whether each curve of the first edge has a partner on the second one and the edges meet.
// With current it also steps from a curve to its partner.
bool VekConcatenateEdgeCurves::IsConcatenable(const VekEdgeCurve* edge1, const VekPointOnEdgeCurve* start1,
                                              const VekPointOnEdgeCurve* end1, const VekEdgeCurve* edge2,
                                              const VekPointOnEdgeCurve* start2, const VekPointOnEdgeCurve* end2,
                                              VekSoftwareConfiguration* configuration, VekCurve** current,
                                              VekCurve** previous, int* count) {
  if (VekReportMissing(edge1, start1, end1, edge2, start2, end2)) return false;
  const std::vector<VekCurve*> first = GetCurves(*edge1);
  std::vector<VekCurve*> rest = GetCurves(*edge2), partners;
  const int level = GetOzmLevel(configuration, "");
  if (first.size() != rest.size() || !AreSame(*end1, *start2)) return false;
  for (const VekCurve* curve : first) {
    VekMathTransformation1D map;
    // Only the answer matters here; the map is filled because FindMap needs a place for it.
    const auto partner = std::find_if(rest.begin(), rest.end(),
                                      [&](const VekCurve* other) { return FindMap(*other, *curve, level, map); });
    if (partner == rest.end()) return false;
    partners.push_back(*partner);
    // Each curve of the second edge may serve once. With equal numbers on both sides, none is left
    // over at the end.
    rest.erase(partner);
  }
  if (count) *count = static_cast<int>(first.size());
  if (!current) return true;
  size_t followed = 0;
  // A null *current asks for the start: it gets the partner of the first curve, and previous gets
  // that first curve. Otherwise previous takes the given curve and current its partner, or null if
  // the curve is not on the first edge.
  if (*current) {
    if (previous) *previous = *current;
    followed = static_cast<size_t>(std::find(first.begin(), first.end(), *current) - first.begin());
  } else if (previous) {
    *previous = first[0];
  }
  *current = followed < first.size() ? partners[followed] : nullptr;
  return true;
}

// Tries one edge as the pivot. On success, strands[k] of every input belongs to pivotCurves_[k];
// the rest of the class depends on this common index.
bool VekConcatenateEdgeCurves::MatchAll(size_t pivot) {
  const int level = GetOzmLevel(configuration_.Get(), "");
  pivotCurves_ = GetCurves(*inputs_[pivot].edge);
  for (Input& input : inputs_) {
    std::vector<VekCurve*> rest = GetCurves(*input.edge);
    if (rest.size() != pivotCurves_.size()) return false;
    // A try with another pivot may have left strands that belong to other curves.
    input.strands.clear();
    for (const VekCurve* curve : pivotCurves_) {
      Strand strand;
      // Prefers the curve itself to one that lies on it.
      auto partner = std::find(rest.begin(), rest.end(), curve);
      // If the curve itself was found, toPivot stays as it was made. Otherwise FindMap resets it
      // for each candidate, so that only the map of the accepted one remains.
      if (partner == rest.end())
        partner = std::find_if(rest.begin(), rest.end(),
                               [&](const VekCurve* other) { return FindMap(*other, *curve, level, strand.toPivot); });
      if (partner == rest.end()) return false;
      strand.curve = *partner;
      input.strands.push_back(strand);
      rest.erase(partner);
    }
  }
  return true;
}

// Returns 1 when a merged curve was made and 0 otherwise.
int VekConcatenateEdgeCurves::RunOperator() {
  result_ = nullptr;
  if (inputs_.size() < 2 || !GetFactory()) return 0;
  for (size_t i = 1; i < inputs_.size(); ++i)
    if (!AreSame(*inputs_[i - 1].end, *inputs_[i].start)) return 0;
  // Which edge can carry the others: the first or the last one, or one between; older levels try fewer.
  const int level = GetOzmLevel(configuration_.Get(), "");
  // For four inputs the full order is 0, 3, 1, 2.
  std::vector<size_t> pivots{0};
  if (level >= VekOzmVersionLevel_ConcatenateEdgeCurves_DoubleTry) pivots.push_back(inputs_.size() - 1);
  if (level >= VekOzmVersionLevel_ConcatenateEdgeCurves_General)
    for (size_t i = 1; i + 1 < inputs_.size(); ++i) pivots.push_back(i);
  // The test does the work: none_of stops at the first pivot that matches, and pivotCurves_ and
  // the strands then hold its pairs. Trying another pivot afterwards would overwrite them.
  if (std::none_of(pivots.begin(), pivots.end(), [this](size_t pivot) { return MatchAll(pivot); })) return 0;

  VekGeoFactoryProtected& inner = *VekGeoFactoryProtected::GetFactoryProtectedInterface(GetFactory());
  const double epsilon = GetModelTolerance().Epsg();
  VekCurve* const reference = pivotCurves_[0];
  // Puts the ends in ascending order, since an edge or a map may run backwards.
  const auto limit = [](const VekCurve* curve, double a, double b) {
    return VekCrvLimits(curve->CreateParam(std::min(a, b)), curve->CreateParam(std::max(a, b)));
  };
  double gap = 0, covered = 0;
  std::vector<double> places;  // of the ends of all inputs, on the reference curve
  for (const Input& input : inputs_) {
    // The merged curve gets the largest gap of its edges, because it has to cover all of them.
    gap = std::max(gap, input.edge->GetMaxGap());
    const Strand& own = input.strands[0];
    for (const VekPointOnEdgeCurve* const point : {input.start, input.end})
      places.push_back(own.toPivot.Apply(GetParam(*point, own.curve)));
    // The last two places are the start and the end of the input just added.
    covered += std::fabs(places.back() - places.end()[-2]);
  }
  const double start = *std::min_element(places.begin(), places.end()),
               end = *std::max_element(places.begin(), places.end());
  // Across the seam of a closed curve two stretches follow each other, but are not one.
  const double speed = reference->EvalFirstDeriv(reference->CreateParam(start)).Norm();
  // Pieces 8 to 10 and 0 to 2 of a closed curve span 10 but cover 4, and the difference of 6
  // refuses them. Overlapping pieces, such as 0 to 6 and 4 to 10, cover more than they span and
  // are refused too. The speed turns the difference into a length, with one resolution allowed for
  // each input.
  if (std::fabs(end - start - covered) * speed > static_cast<double>(inputs_.size()) * GetFactory()->GetResolution())
    return 0;

  std::vector<std::unique_ptr<VekMapX>> maps;
  // With a single curve there is nothing to map to, so one map with only the reference and its
  // limits stands for it.
  if (pivotCurves_.size() == 1) {
    maps.push_back(std::make_unique<VekMapX>(reference));
    maps[0]->SetLimits(reference, limit(reference, start, end));
  }
  for (size_t k = 1; k < pivotCurves_.size(); ++k) {
    // Pairs of parameters all along, carried through every edge.
    constexpr int kSteps = 8;
    std::vector<std::pair<double, double>> pairs;
    for (const Input& input : inputs_) {
      const Strand &own = input.strands[0], &other = input.strands[k];
      // Follows the edge from its start to its end, so from may be larger than to.
      const double from = GetParam(*input.start, own.curve), to = GetParam(*input.end, own.curve);
      for (int step = 0; step <= kSteps; ++step) {
        // Nine places for each input, both ends included: from 2 to 6 these are 2, 2.5, and so on
        // up to 6.
        const VekCrvParam param = own.curve->CreateParam(from + (to - from) * step / kSteps);
        VekCrvParam there;
        if (input.edge->GetEquivalentParam(param, own.curve, other.curve, there) != 0) return 0;
        // Both parameters are moved to the curves of the pivot, so that the pairs of all edges lie
        // on one common scale.
        pairs.emplace_back(own.toPivot.Apply(param.GetParam()), other.toPivot.Apply(there.GetParam()));
      }
    }
    // Edges may run against the reference curve, and the pivot need not be the first one, so the
    // pairs do not come in ascending order by themselves.
    std::sort(pairs.begin(), pairs.end());
    // Neighbouring edges both give a pair at their joint, and one of them has to go. The pairs
    // that stay differ in their first parameter by at least epsilon, so the slope below never
    // divides by 0.
    pairs.erase(std::unique(pairs.begin(), pairs.end(),
                            [epsilon](const auto& a, const auto& b) { return b.first - a.first < epsilon; }),
                pairs.end());
    if (pairs.size() < 2) return 0;
    const auto &low = pairs.front(), &high = pairs.back();
    const double slope = (high.second - low.second) / (high.first - low.first);
    // Pairs (0, 0), (1, 2), (2, 4) lie on the line of slope 2 between the first and the last one,
    // and get a linear map. With (1, 2.5) in the middle, the points themselves have to carry the
    // map.
    const bool isLinear = std::all_of(pairs.begin(), pairs.end(), [&](const auto& pair) {
      return std::fabs(low.second + slope * (pair.first - low.first) - pair.second) <= epsilon;
    });
    VekCurve* const curve = pivotCurves_[k];
    const VekCrvLimits onReference = limit(reference, low.first, high.first);
    // Sorting the ends loses the direction of a falling map. The linear map gets it back through
    // slope < 0, the other one through its rows.
    const VekCrvLimits onCurve = limit(curve, low.second, high.second);
    if (isLinear) {
      maps.push_back(std::make_unique<VekLinearMapX>(reference, onReference, curve, onCurve, gap, slope < 0));
    } else {
      VekMathSetOfPointsND rows(2);
      for (const auto& pair : pairs) {
        const double row[] = {pair.first, pair.second};
        rows.AddPoint(row);
      }
      maps.push_back(std::make_unique<VekSetOfPointsMapX>(reference, onReference, curve, onCurve, gap, &rows));
    }
  }
  // The maps stay owned by this function, so these plain pointers are good only until it returns.
  std::vector<const VekMapX*> borrowed;
  for (const auto& map : maps) borrowed.push_back(map.get());
  result_ = inner.CreateMergedCurve(static_cast<int>(borrowed.size()), borrowed.data(), gap);
  return result_ != nullptr;
}

// Compares edge and curve by address. If the pair is not among the inputs, onPivot is null and the
// map stays freshly made.
void VekConcatenateEdgeCurves::GetCorrespondingCurve(const VekEdgeCurve* edge, const VekCurve* curve,
                                                     VekCurve*& onPivot, VekMathTransformation1D& map) const {
  onPivot = nullptr, map = VekMathTransformation1D();
  for (const Input& input : inputs_)
    for (size_t k = 0; k < input.strands.size(); ++k)
      if (input.edge == edge && input.strands[k].curve == curve) {
        onPivot = pivotCurves_[k], map = input.strands[k].toPivot;
        return;
      }
}

// Gives the map from the reference curve of the edge to the reference curve of the pivot. Without
// a result, map keeps what the caller put in.
void VekConcatenateEdgeCurves::GetCorrespondingTransformation1D(const VekEdgeCurve* edge,
                                                                VekMathTransformation1D& map) const {
  if (!edge) VekOzmnull();
  if (!edge || !result_) return;
  map = VekMathTransformation1D();
  for (const Input& input : inputs_) {
    if (input.edge != edge) continue;
    // Over the edge first, when its reference curve lies on another one of the pivot.
    VekCurve* const own = edge->GetRefCurve();
    // The first strand is the partner of the pivot's reference curve, which need not be the
    // reference curve of this edge.
    const Strand& strand = input.strands[0];
    const double from = GetParam(*input.start, own), to = GetParam(*input.end, own);
    VekCrvParam a, b;
    // Equal ends would make the scale below divide by 0.
    if (from == to || edge->GetEquivalentParam(own->CreateParam(from), own, strand.curve, a) != 0 ||
        edge->GetEquivalentParam(own->CreateParam(to), own, strand.curve, b) != 0)
      return;
    // Draws a line through the two ends. If 2 and 4 on the edge's curve are 10 and 14 on the
    // other, scale is 2 and the shift is 10 - 2 * 2 = 6, so 3 becomes 12.
    const double scale = (b.GetParam() - a.GetParam()) / (to - from);
    // The right factor applies first: from the edge's reference curve to the strand, and then on
    // to the pivot.
    map = strand.toPivot * VekMathTransformation1D(scale, a.GetParam() - scale * from);
    return;
  }
}

VekConcatenateEdgeCurves* VekCreateConcatenateEdgeCurves(VekGeoFactory* factory,
                                                         VekSoftwareConfiguration* configuration) {
  if (VekReportMissing(factory)) return nullptr;
  return new VekConcatenateEdgeCurves(factory, configuration);
}
