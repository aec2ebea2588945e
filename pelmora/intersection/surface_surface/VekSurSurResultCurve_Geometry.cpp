// From the track of an intersection curve to its p-curves and edge curve.

#include <algorithm>
#include <cmath>

#include "VekCrvEvalCommand.h"
#include "VekCrvLimits.h"
#include "VekCrvParam.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekIntCurve.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekMathVector2D.h"
#include "VekOzmnull.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekSplineCurve.h"
#include "VekSurSurPair.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/intersection/VekSurSurInterpol.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

namespace {

// Arcs follow the true curve much closer than the resolution, because blends are built on them.
constexpr double kArcTolerance = 0.01;

// At a pole or an apex the end has no curvature that differences could find. A short arc into it is straight enough.
void StraightenEnds(const VekSurSurPair& pair, const std::unique_ptr<VekMathSetOfPointsND> sets[4]) {
  constexpr double kShort = 10, kLargestExcess = 0.1;  // in resolutions; of the length
  const int n = sets[0]->GetNumberOfPoints();
  for (const int first : {0, n - 2}) {
    const double *a = (*sets[1])[first], *b = (*sets[1])[first + 1];
    double chord[4], length = 0;
    for (int k = 0; k < 4; ++k) chord[k] = b[k] - a[k], length += chord[k] * chord[k];
    length = std::sqrt(length);
    const double excess = (*sets[0])[first + 1][0] - (*sets[0])[first][0] - length;
    if (pair.ComputeLength(chord) > kShort * pair.resolution || std::fabs(excess) <= kLargestExcess * length) continue;
    for (int i = first + 1; i < n; ++i) sets[0]->SetCoordAtPoint(i, 0, (*sets[0])[i][0] - excess);
    for (int k = 0; k < 4; ++k) sets[3]->SetCoordAtPoint(first == 0 ? 0 : n - 1, k, 0);
  }
}

// The largest gap between both surfaces along arcs: errors along the curve, which contacts make look large, do no harm.
double ComputeGap(VekSurSurInterpol& interpol, const VekSurSurPair& pair,
                  const std::unique_ptr<VekMathSetOfPointsND> sets[4]) {
  constexpr int kSamples = 8;
  double gap = 0;
  for (int i = 0; i + 1 < sets[0]->GetNumberOfPoints(); ++i) {
    const double length = (*sets[0])[i + 1][0] - (*sets[0])[i][0];
    interpol.ComputeQuintic((*sets[1])[i], (*sets[2])[i], (*sets[3])[i], (*sets[1])[i + 1], (*sets[2])[i + 1],
                            (*sets[3])[i + 1], length);
    for (int k = 1; k < kSamples; ++k) {
      double x[4];
      interpol.EvalQuintic(length * k / kSamples, x);
      gap = std::max(gap, pair.ComputeGap(x));
    }
  }
  return gap;
}

}  // namespace

void VekSurSurResultCurve::RemoveData() {
  VekGeoFactory* const factory = pair_->factory;
  if (!keepsCurve_) factory->Remove(curve_);
  if (!keepsEdgeCurve_) factory->Remove(edgeCurve_);
  curve_ = nullptr, edgeCurve_ = nullptr;
  for (int i = 0; i < 2; ++i) {
    if (!keepsPCurve_[i]) factory->Remove(pCurves_[i]);
    pCurves_[i] = nullptr, keepsPCurve_[i] = false;
  }
  keepsCurve_ = keepsEdgeCurve_ = false;
  track_.reset();
  for (auto& set : data_) set.reset();
  shape_ = NotTested;
}

// A curve that runs straight and evenly through both parameter planes needs no arcs.
void VekSurSurResultCurve::RecogniseShape() {
  if (shape_ != NotTested || !track_) return;
  shape_ = Free;
  const int n = track_->GetNumberOfPoints();
  const double *a = (*track_)[0], *b = (*track_)[n - 1];
  double chord[4], square = 0;
  for (int k = 0; k < 4; ++k) chord[k] = (b[k] - a[k]) * pair_->speed[k], square += chord[k] * chord[k];
  const double allowed = kArcTolerance * pair_->resolution;
  if (!(square > pair_->tolerance.SquareResolution())) return;
  const auto isStraightAt = [&](const double* x) {
    double along = 0, away[4];
    for (int k = 0; k < 4; ++k) along += chord[k] * (x[k] - a[k]) * pair_->speed[k];
    for (int k = 0; k < 4; ++k) away[k] = x[k] - a[k] - along / square * (b[k] - a[k]);
    return pair_->ComputeLength(away) <= allowed;
  };
  for (int i = 1; i + 1 < n; ++i)
    if (!isStraightAt((*track_)[i])) return;
  constexpr int kSamples = 16;  // between the marched points, which may be few
  for (int i = 1; i < kSamples; ++i) {
    double x[4];
    for (int k = 0; k < 4; ++k) x[k] = a[k] + (b[k] - a[k]) * i / kSamples;
    if (pair_->ComputeGap(x) > allowed) return;
  }
  shape_ = Straight;
}

bool VekSurSurResultCurve::IsPLinePLine() {
  RecogniseShape();
  return shape_ == Straight;
}
bool VekSurSurResultCurve::IsPLinePCircle() { return false; }

bool VekSurSurResultCurve::ComputeConstructionData() {
  if (data_[0]) return true;
  RecogniseShape();
  if (shape_ == Straight) return true;
  const auto* track = dynamic_cast<const VekMathSetOfPointsNDWithVectors*>(track_.get());
  if (!track) {
    VekOzmnull();
    return false;
  }
  const double r = pair_->resolution;
  VekMathImplicitSystem* const system = contactSystem_ ? contactSystem_.get() : pair_->system.get();
  std::unique_ptr<VekMathSetOfPointsND> sets[4];
  bool isGood = false;
  // First as few arcs as possible; where that leaves the surfaces, one between any two marched points.
  for (const bool isSparse : {true, false}) {
    VekSurSurInterpol interpol(pair_->configuration.Get(), system, &pair_->equations[0][0],
                               smoothPart_ ? *smoothPart_ : pair_->domain, kArcTolerance * kArcTolerance * r * r, r * r,
                               pair_->tolerance);
    interpol.SetInternalMinLength(r);
    interpol.SetSkipAll(isSparse);
    interpol.SetPointsRemoval(isSparse);
    for (int i = 0; i < 4; ++i)
      sets[i] = std::make_unique<VekMathSetOfPointsND>(i == 0 ? 1 : 4, track->GetNumberOfPoints());
    isGood = !interpol.Run(*track, *sets[0], *sets[1], *sets[2], *sets[3]);
    if (isGood) StraightenEnds(*pair_, sets);
    isGood =
        isGood && (!checksInterpolation_ || interpol.GetMaxError() <= r * r || ComputeGap(interpol, *pair_, sets) <= r);
    if (isGood) break;
  }
  if (!isGood) {
    _RemovalMark = 1;
    return false;
  }
  std::move(sets, sets + 4, data_);
  return true;
}

VekMathSetOfPointsND* VekSurSurResultCurve::Data(int which) {
  if (!data_[which]) ComputeConstructionData();
  return data_[which].get();
}
VekMathSetOfPointsND* VekSurSurResultCurve::GetConstructionParams() { return Data(0); }
VekMathSetOfPointsND* VekSurSurResultCurve::GetConstructionPoints() { return Data(1); }
VekMathSetOfPointsND* VekSurSurResultCurve::GetConstructionFirstDerivatives() { return Data(2); }
VekMathSetOfPointsND* VekSurSurResultCurve::GetConstructionSecondDerivatives() { return Data(3); }

void VekSurSurResultCurve::SetConstructionData(VekMathSetOfPointsND* params, VekMathSetOfPointsND* points,
                                               VekMathSetOfPointsND* first, VekMathSetOfPointsND* second) {
  data_[0].reset(params), data_[1].reset(points), data_[2].reset(first), data_[3].reset(second);
}

VekPCurve* VekSurSurResultCurve::GetPCurve(int side, int keep) {
  if (side < 0 || side > 1) return nullptr;
  if (!pCurves_[side]) {
    if (!ComputeConstructionData()) return nullptr;
    // What nobody keeps is working geometry.
    VekGeoFactory* const factory = keep ? pair_->factory : pair_->factory->GetImplicitFactory();
    if (data_[0]) {
      pCurves_[side] = factory->CreatePSpline(*data_[0], *data_[1], *data_[2], *data_[3], 2 * side, 2 * side + 1,
                                              pair_->surface[side]);
    } else {
      VekSurParam start[2], end[2];
      GetExtremityParams(start, end);
      pCurves_[side] = factory->CreatePLine(start[side], end[side], pair_->surface[side]);
    }
    if (!pCurves_[side]) {
      _RemovalMark = 1;
      return nullptr;
    }
    OnPCurveCreated(side);
  }
  if (keep) keepsPCurve_[side] = true;
  return pCurves_[side];
}

VekPCurve* VekSurSurResultCurve::GetPCurve(VekSurface* surface, int keep) {
  return GetPCurve(GetSupportIndex(surface), keep);
}

VekEdgeCurve* VekSurSurResultCurve::GetEdgeCurve(int keep) {
  if (!edgeCurve_ && _RemovalMark != 1) {
    if (GetPCurve(0, keep) && GetPCurve(1, keep)) edgeCurve_ = CreateIntCurve();
    if (!edgeCurve_) _RemovalMark = 1;
  }
  if (edgeCurve_ && keep) keepsEdgeCurve_ = keepsPCurve_[0] = keepsPCurve_[1] = true;
  return edgeCurve_;
}

VekEdgeCurve* VekSurSurResultCurve::CreateIntCurve() {
  return VekGeoFactoryProtected::GetFactoryProtectedInterface(pair_->factory)->CreateIntCurve(pCurves_[0], pCurves_[1]);
}

// One curve in space with the point and two derivatives of the first surface's image at every node of the arcs.
VekCurve* VekSurSurResultCurve::GetCurve(int keep) {
  if (!curve_ && ComputeConstructionData()) {
    constexpr int kNodesOfStraight = 33;
    const int n = data_[0] ? data_[0]->GetNumberOfPoints() : kNodesOfStraight;
    double ends[2][4], chord[4];
    GetExtremities(ends[0], ends[1]);
    for (int k = 0; k < 4; ++k) chord[k] = ends[1][k] - ends[0][k];
    const double length = pair_->ComputeLength(chord);
    VekMathSetOfPointsND params(1, n), points(3, n), first(3, n), second(3, n);
    for (int i = 0; i < n; ++i) {
      double t = length * i / (n - 1), x[4], d[4], dd[4] = {}, row[3];
      if (data_[0]) {
        t = (*data_[0])[i][0];
        data_[1]->GetPoint(i, x), data_[2]->GetPoint(i, d), data_[3]->GetPoint(i, dd);
      } else {
        for (int k = 0; k < 4; ++k) x[k] = ends[0][k] + t / length * chord[k], d[k] = chord[k] / length;
      }
      const VekSurParam at = pair_->CreateParam(0, x);
      VekMathVector su, sv, suu, suv, svv;
      pair_->surface[0]->EvalFirstDeriv(at, su, sv);
      pair_->surface[0]->EvalSecondDeriv(at, suu, suv, svv);
      params.AddPoint(&t);
      pair_->EvalPoint(0, x).GetCoord(row), points.AddPoint(row);
      (su * d[0] + sv * d[1]).GetCoord(row), first.AddPoint(row);
      (suu * (d[0] * d[0]) + suv * (2 * d[0] * d[1]) + svv * (d[1] * d[1]) + su * dd[0] + sv * dd[1]).GetCoord(row);
      second.AddPoint(row);
    }
    curve_ = pair_->factory->CreateSpline(params, points, first, second);
  }
  if (keep) keepsCurve_ = true;
  return curve_;
}

bool VekSurSurResultCurve::CutAtParameter(const VekCrvParam& param, int side, int expectedSide) {
  if (side != expectedSide || !GetPCurve(0, 0) || !GetPCurve(1, 0)) return false;
  const double t = param.GetParam();
  auto cut = std::make_unique<VekMathSetOfPointsNDWithVectors>(4);
  double x[4], d[4];
  for (int i = 0; i < 2; ++i) {
    VekSurParam p;
    VekMathVector2D first;
    pCurves_[i]->EvalUV(pCurves_[i]->CreateParam(t), VekCrvEvalCommand::EvalUpToFirstDerivative, &p, &first);
    p.GetParams(x[2 * i], x[2 * i + 1]);
    d[2 * i] = first[0], d[2 * i + 1] = first[1];
  }
  if (side == 1) cut->AddPointWithVector(x, d);
  for (int i = 0; data_[0] && i < data_[0]->GetNumberOfPoints(); ++i) {
    const double at = (*data_[0])[i][0];
    if (side == 0 ? at < t : at > t) cut->AddPointWithVector((*data_[1])[i], (*data_[2])[i]);
  }
  if (!data_[0]) cut->AddPointWithVector((*track_)[side == 0 ? 0 : track_->GetNumberOfPoints() - 1], d);
  if (side == 0) cut->AddPointWithVector(x, d);
  SetDefinitionPoints(cut.release());
  return true;
}
