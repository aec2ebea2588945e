// Edges along which the contact of a variable fillet runs backwards on the spine, and the laws that serve them.

#include <algorithm>
#include <cmath>

#include "VekBody.h"
#include "VekCurve.h"
#include "VekEdge.h"
#include "VekEdgeCurve.h"
#include "VekFace.h"
#include "VekFactoryTools.h"
#include "VekFilletSurface.h"
#include "VekLocked.h"
#include "VekMathComparison.h"
#include "VekMathFunctionX.h"
#include "VekPCurve.h"
#include "VekReportIf.h"
#include "VekSplineLaw.h"
#include "VekTolerance.h"
#include "VekVariableFilletInitPCrv.h"
#include "pelmora/blend/VekVariableFilletLawGeo.h"
#include "pelmora/blend/VekVariableFilletTool.h"

// The place on a curve drawn on a surface that belongs to one of the edge that it is a part of.
static VekCrvParam GetParamOn(const VekCurve* curve, const VekCrvParam& param, const VekPCurve* drawn) {
  VekCrvParam result = param;
  if (curve != drawn && curve->IsATypeOf(VekEdgeCurve::kType))
    static_cast<const VekEdgeCurve*>(curve)->GetEquivalentParam(param, curve, drawn, result);
  return result;
}

std::vector<VekVariableFilletLawGeo::Twist> VekVariableFilletLawGeo::FindTwistEdges() {
  std::vector<Twist> twists;
  lawOfEdge_.clear();
  if (VekReportIf(!places_ || !radiusLaw_)) return twists;
  const VekCrvLimits limits = spine_->GetLimits();
  const double low = limits.GetLow().GetParam(), high = limits.GetHigh().GetParam();
  int law = 0;  // of the stretch that has been reached
  for (int k = 0; k < edges_.Size(); ++k) {
    lawOfEdge_.push_back(law);
    const double a = bounds_[static_cast<size_t>(k)], b = bounds_[static_cast<size_t>(k) + 1];
    const double ra = radiusLaw_->Eval(a), rb = radiusLaw_->Eval(b);
    if (VekIsEqualAtScale(ra, rb, GetModelTolerance())) continue;
    VekEdge* const edge = edges_[k + 1];
    const int start = edgeOrientations_[k] < 0 ? 1 : 0;
    const std::optional<double> onSpineA = FindOnSpine(edge, start, a), onSpineB = FindOnSpine(edge, 1 - start, b);
    if (!onSpineA || !onSpineB) continue;
    const double ma = places_->Eval(std::max(low, *onSpineA)), mb = places_->Eval(std::min(high, *onSpineB));
    if ((mb - ma) * (b - a) >= 0) continue;
    twists.push_back({{a, b}, {mb, ma}, {rb, ra}});
    lawOfEdge_.back() = law + 1;
    law += 2;
  }
  return twists;
}

// Only where one side of the edge is a fillet that ends there: the ball of the new one touches the other side and the
// end of that fillet.
std::optional<double> VekVariableFilletLawGeo::FindOnSpine(VekEdge* edge, int end, double place) const {
  const VekCurve* const curve = edge ? edge->GetCurve() : nullptr;
  if (VekReportIf(!curve)) return std::nullopt;
  const auto isFillet = [](const VekFace* face) {
    return face->GetSurface() && face->GetSurface()->IsATypeOf(VekFilletSurface::kType);
  };
  VekListPtrVekFace faces;
  edge->GetFaces(body_, faces);
  if (faces.Size() < 2 || isFillet(faces[1]) == isFillet(faces[2])) return std::nullopt;
  const int rankOfFillet = isFillet(faces[1]) ? 0 : 1;

  // A loop has its face on the left, seen from outside. From that follows on which side the matter is missing.
  VekCrvParam ends[2];
  edge->GetParams(ends[0], ends[1]);
  short along;
  edge->GetCurve(&along);
  VekMathVector normals[2];
  int loopSide[2];
  for (int i = 0; i < 2; ++i) {
    const VekFace* const face = faces[i + 1];
    const VekPCurve* const drawn = face->GetPCurve(edge);
    if (VekReportMissing(drawn)) return std::nullopt;
    short outside;
    const VekSurface* const surface = face->GetSurface(&outside);
    loopSide[i] = outside * face->GetEdgeOrientation(edge);
    const VekSurParam onSurface = drawn->GetSurParam(GetParamOn(curve, ends[end], drawn));
    surface->EvalNormal(onSurface, normals[i]);
  }
  const double turn = along * ((curve->EvalFirstDeriv(ends[end]) ^ normals[0]) * normals[1]);
  const int bend = turn > 0 ? 1 : turn < 0 ? -1 : 0;
  const int sides[2] = {bend * loopSide[1], -bend * loopSide[0]};

  const VekFace &fillet = *faces[rankOfFillet + 1], &other = *faces[2 - rankOfFillet];
  const bool isAhead = (end == 1) == (fillet.GetEdgeOrientation(edge) > 0);
  VekEdge* const border = isAhead ? fillet.GetNextEdge(edge) : fillet.GetPreviousEdge(edge);
  const VekPCurve* const line = border ? fillet.GetPCurve(border) : nullptr;
  if (VekReportMissing(line)) return std::nullopt;
  VekListPtrVekFace beyond;
  border->GetFaces(body_, beyond);
  for (const VekFace* face : beyond)
    if (face != &fillet && (face == &other || isFillet(face))) return std::nullopt;

  VekGeoFactory& factory = *GetFactory();
  VekLaw* const radius = factory.CreateConstantLaw(0, 1, radiusLaw_->Eval(place));
  std::optional<double> nearest;
  {
    VekVariableFilletTool tool(configuration_.Get(), spine_, radius, places_);
    VekVariableFilletInitPCrv finder(configuration_.Get(), VekBlendSide(other.GetSurface(), sides[1 - rankOfFillet]),
                                     other.GetLimits(), VekBlendSide(fillet.GetSurface(), sides[rankOfFillet]), tool);
    VekCrvParam start, stop;
    border->GetParams(start, stop);
    const double from = GetParamOn(border->GetCurve(), start, line).GetParam(),
                 to = GetParamOn(border->GetCurve(), stop, line).GetParam();
    const VekMathFunctionX *u, *v;
    const VekLocked<const VekPCurve> locked(line);
    line->GetEquationUV(u, v);
    finder.SetLine({u, v, std::min(from, to), std::max(from, to)});
    finder.Run();
    const VekMathSetOfPointsND& found = finder.GetInits();
    for (int i = 0; i < found.GetNumberOfPoints(); ++i) {
      const double t = found[i][3];
      if (!nearest || std::fabs(places_->Eval(t) - place) < std::fabs(places_->Eval(*nearest) - place)) nearest = t;
    }
  }
  factory.Remove(radius);
  return nearest;
}

// Tables 0, 2, 4 ... belong to the parts before, between and behind the twisted edges, the others run along one each.
// Where two meet, the law stands still. Values that the contact does not reach before it turns back are left out.
std::vector<VekVariableFilletLawGeo::Table> VekVariableFilletLawGeo::SplitTable(
    const std::vector<Twist>& twists) const {
  const double noise = VekGetDefaultTolerance().RelativeEpsilon();
  std::vector<Table> tables(1);
  size_t done = 0;  // twisted edges
  const auto passTwist = [&] {
    const Twist& twist = twists[done++];
    const Value late{twist.mapped[1], twist.radii[1], 1, 0}, early{twist.mapped[0], twist.radii[0], 1, 0};
    std::erase_if(tables.back(), [&](const Value& value) { return value.place >= late.place - noise; });
    tables.back().push_back(late);
    tables.push_back({early, late});
    tables.push_back({early});
  };
  for (const Value& value : table_) {
    while (done < twists.size() && value.place > twists[done].places[1] + noise) passTwist();
    const bool isOnTwist = done < twists.size() && value.place >= twists[done].places[0] - noise;
    if (!isOnTwist && (tables.back().empty() || value.place > tables.back().back().place + noise))
      tables.back().push_back(value);
  }
  if (done == twists.size()) return tables;
  while (done < twists.size()) passTwist();
  tables.back().push_back({1, twists.back().radii[0], 1, 0});
  return tables;
}
