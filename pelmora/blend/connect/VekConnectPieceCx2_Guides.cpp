// The contacts of a piece as curves on its supports, and how places are carried along and across the blend.

#include <algorithm>
#include <cmath>

#include "VekBlendArc.h"
#include "VekBlendKind.h"
#include "VekBlendLayout.h"
#include "VekBlendSides.h"
#include "VekBlendTwists.h"
#include "VekConnectGuideContact.h"
#include "VekConnectSupport.h"
#include "VekGeoFactory.h"
#include "VekMathConstants.h"
#include "VekMathVector2D.h"
#include "VekMergedCurve.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekConnectPieceCx2.h"
#include "pelmora/blend/VekVariableFilletTool.h"
#include "pelmora/framework/VekRaiseIntern.h"

namespace {
// Places looked at between two rows, before a contact counts as a line or a circle.
constexpr int kPerInterval = 4;

// The operation that is named when a place of the spine lies beyond the blend.
const char* NameSpineReport(const VekConnectTool& tool) {
  if (tool.GetType() == VekVariableChordalFilletToolType)
    return "VekVariableChordalFilletPieceCx2::Report with these arguments";
  const auto* const fillet = dynamic_cast<const VekVariableFilletTool*>(&tool);
  return fillet && fillet->GetContinuityMode() == VekVariableFilletTool::G1
             ? "VekVariableFilletG1PieceSurSurCx2::Report with these arguments"
             : "VekVariableFilletPieceCx2::Report with these arguments";
}
}  // namespace

// The contact's parameters on its support at every row and at places between.
struct VekConnectPieceCx2::GuideSamples {
  GuideSamples(const VekBlendArc& arc, int column) : uv(2) {
    for (int i = 0; i < arc.GetNumberOfRows(); ++i)
      for (int k = 0; k < (i + 1 < arc.GetNumberOfRows() ? kPerInterval : 1); ++k) {
        const double next = i + 1 < arc.GetNumberOfRows() ? arc.GetParam(i + 1) : arc.GetParam(i);
        const double t = arc.GetParam(i) + (next - arc.GetParam(i)) * k / kPerInterval;
        const double x[2] = {k == 0 ? arc.points[i][column] : arc.Eval(t, column),
                             k == 0 ? arc.points[i][column + 1] : arc.Eval(t, column + 1)};
        uv.AddPoint(x);
      }
  }
  VekMathSetOfPointsND uv;
};

bool VekConnectPieceCx2::AreCurves() const { return supports_[0]->curve && supports_[1]->curve; }
bool VekConnectPieceCx2::AreSurfaces() const { return supports_[0]->surface && supports_[1]->surface; }

void VekConnectPieceCx2::CreateGuideCurves() {
  for (int i = 0; i < kMostPlaces && contacts_[i]; ++i) contacts_[i]->Clear();
  RunWithCurves();
  // Circles first: they may turn the piece round.
  for (const bool circles : {true, false})
    for (int i = 0; i < count_; ++i) {
      if (contacts_[i]->GetGuide() || !supports_[i]->surface || IsResting(i)) continue;
      std::vector<double> params;
      // The bends at the boundaries are smaller than the tolerance of a line or a circle, so they must be remembered.
      const bool isBent = !arc_->bentAt.empty();
      VekPCurve* guide = isBent ? nullptr : circles ? CreateCircularGuide(i, params) : CreateLinearGuide(i, params);
      if (!guide && !circles) {
        const int column = layout_.contacts[i].param;
        for (int row = 0; row < arc_->GetNumberOfRows(); ++row) params.push_back(arc_->GetParam(row));
        guide = factory_->GetImplicitFactory()->CreatePSpline(arc_->params, arc_->points, arc_->d1, arc_->d2, column,
                                                              column + 1, supports_[i]->surface);
      }
      if (guide) contacts_[i]->Set(guide, std::move(params));
    }
  // A curve is a guide itself, unless the blend rests on it.
  for (int i = 0; i < kMostPlaces && supports_[i]; ++i) {
    if (!supports_[i]->curve || IsResting(i)) continue;
    const int sense = GetSenseOnCurve(i);
    std::vector<double> params;
    for (int row = 0; row < arc_->GetNumberOfRows(); ++row)
      params.push_back(sense * arc_->points[row][GetParamColumn(i)]);
    contacts_[i]->SetSupport(supports_[i]->curve, sense, std::move(params));
  }
}

bool VekConnectPieceCx2::IsSpine(int support) const {
  return support >= count_ && support < kMostPlaces && supports_[support];
}

int VekConnectPieceCx2::GetParamColumn(int support) const {
  if (support < count_) return layout_.contacts[support].param;
  return layout_.spine + support - count_;
}

int VekConnectPieceCx2::GetSenseOnCurve(int support) const {
  const int column = GetParamColumn(support);
  return arc_->points[arc_->GetNumberOfRows() - 1][column] < arc_->points[0][column] ? -1 : 1;
}

// A piece runs along one of its curves at least.
void VekConnectPieceCx2::RunWithCurves() {
  bool runsBack = false;
  for (int i = 0; i < count_; ++i) {
    if (!supports_[i]->curve || IsResting(i)) continue;
    if (GetSenseOnCurve(i) > 0) return;
    runsBack = true;
  }
  if (runsBack) arc_->Reverse();
}

VekPCurve* VekConnectPieceCx2::CreateCircularGuide(int support, std::vector<double>& params) {
  VekSurface* const plane = supports_[support]->surface;
  if (!plane->GetBasicSurface()->IsATypeOf(VekPlane::kType)) return nullptr;
  const VekTolerance& tolerance = factory_->GetToleranceObject();
  const double allowed = kVekArcLengthError * tolerance.Resolution();
  const int column = layout_.contacts[support].param, coordinates[3] = {0, 1, 2};
  double radius, centre[3];
  VekMathVector first, second;
  const VekMathSetOfPointsND uv = GuideSamples(*arc_, column).uv;
  if (!uv.FindCircle(coordinates, radius, centre, first, second, allowed, allowed, tolerance) ||
      radius >= factory_->GetMaxRadius())
    return nullptr;

  const auto turnsTo = [&](int k) {
    std::vector<double> turns = {0};
    for (int i = 1; i < k; ++i) {
      const double a[2] = {uv[i - 1][0] - centre[0], uv[i - 1][1] - centre[1]};
      const double b[2] = {uv[i][0] - centre[0], uv[i][1] - centre[1]};
      turns.push_back(turns.back() + std::atan2(a[0] * b[1] - a[1] * b[0], a[0] * b[0] + a[1] * b[1]));
    }
    return turns;
  };
  std::vector<double> turns = turnsTo(uv.GetNumberOfPoints());
  const bool isClockwise = turns.back() < 0;
  for (size_t k = 1; k < turns.size(); ++k)  // a contact may run back on its circle
    if (!(isClockwise ? turns[k] < turns[k - 1] : turns[k] > turns[k - 1])) return nullptr;
  int start = 0;
  if (isClockwise) {  // circles in a parameter plane run the other way
    // The piece was already turned for one curve, or runs in its sense.
    for (const auto& contact : contacts_)
      if (contact && contact->GetGuide()) return nullptr;
    arc_->Reverse();
    start = uv.GetNumberOfPoints() - 1;
    const double whole = turns.back();
    std::reverse(turns.begin(), turns.end());
    for (double& turn : turns) turn -= whole;
  }
  if (std::fabs(turns.back() - Vek2PI) * radius < tolerance.Resolution()) turns.back() = Vek2PI;
  const double angle = std::atan2(uv[start][1] - centre[1], uv[start][0] - centre[0]);
  VekPCircle* const circle = factory_->GetImplicitFactory()->CreatePCircle(
      radius, plane->CreateParam(centre[0], centre[1]), angle, angle + turns.back(), plane);
  if (!circle) return nullptr;
  const double low = circle->GetLimits().GetLowParam();
  for (size_t k = 0; k < turns.size(); k += kPerInterval) params.push_back(low + radius * turns[k]);
  return circle;
}

VekPCurve* VekConnectPieceCx2::CreateLinearGuide(int support, std::vector<double>& params) {
  VekSurface* const surface = supports_[support]->surface;
  const int column = layout_.contacts[support].param;
  const double* const from = arc_->points[0] + column;
  const double* const to = arc_->points[arc_->GetNumberOfRows() - 1] + column;
  const double length = std::hypot(to[0] - from[0], to[1] - from[1]);
  if (!(length > 0)) return nullptr;
  const double d[2] = {(to[0] - from[0]) / length, (to[1] - from[1]) / length};
  const double allowed = kVekArcLengthError * factory_->GetResolution();
  const VekBlendSide side(*supports_[support]);
  // Compared in space, because parameters need not be lengths. The centre, or the other end of a segment that follows
  // the normals, must lie above the line where it lies above the contact.
  const auto isOnLine = [&](const double* place, int interval, double& last) {
    const double along = (place[0] - from[0]) * d[0] + (place[1] - from[1]) * d[1];
    const double onLine[2] = {from[0] + along * d[0], from[1] + along * d[1]};
    const double* const row = arc_->points[interval];
    const VekBlendColumn other =
        layout_.centre < 0 && AreSurfaces() && count_ == 2 ? layout_.contacts[1 - support].point : layout_.centre;
    const double reach =
        other < 0 ? 0 : (VekMathVector(row + other) - VekMathVector(row + layout_.contacts[support].point)).Norm();
    VekBlendContact line, contact;
    side.Eval(onLine, false, line), side.Eval(place, false, contact);
    if (!(along > last) || (line.P - contact.P).Norm() + reach * (line.N - contact.N).Norm() > allowed) return false;
    last = along;
    return true;
  };
  double last = -1;
  for (int row = 0; row < arc_->GetNumberOfRows(); ++row)  // most contacts are no lines, and these show it
    if (!isOnLine(arc_->points[row] + column, row, last)) return nullptr;
  const VekMathSetOfPointsND uv = GuideSamples(*arc_, column).uv;
  last = -1;
  for (int i = 0; i < uv.GetNumberOfPoints(); ++i)
    if (!isOnLine(uv[i], i / kPerInterval, last)) return nullptr;
  VekPLine* const line = factory_->GetImplicitFactory()->CreatePLine(surface->CreateParam(from[0], from[1]),
                                                                     surface->CreateParam(to[0], to[1]), surface);
  if (!line) return nullptr;
  for (int i = 0; i < uv.GetNumberOfPoints(); i += kPerInterval) params.push_back(uv[i][0] * d[0] + uv[i][1] * d[1]);
  params.front() = line->GetLimits().GetLowParam(), params.back() = line->GetLimits().GetHighParam();
  return line;
}

// The other contact lies on the left or on the right of this one. Judged at the start, else in the middle, where the
// blend has a width. Supports on both sides of which the blend lies have no orientation.
void VekConnectPieceCx2::OrientContacts() {
  if (AreCurves() && layout_.centre >= 0) return OrientContactsOnCurves();
  const double t = VekFindSoundPlace(*arc_, layout_, GetSides(), factory_->GetToleranceObject(), softwareConfiguration_,
                                     GetConicWeight());
  std::vector<double> x(static_cast<size_t>(layout_.size)), d(x.size());
  arc_->Eval(t, x.data(), d.data());
  if (layout_.centre < 0 && (AreSurfaces() || kind_.isHeld) && count_ == 2) {
    // Across the line where the tangent planes meet, a section may lean back over its support: the side follows from
    // the way in which the contacts run along that line, not from where the other contact lies.
    constexpr double kAcross = 0.5;      // the largest cosine between section and line
    constexpr double kLeastSine = 1e-3;  // between the planes
    VekMathVector way, normals[2], chord;
    for (int i = 0; i < 2; ++i) {
      const VekBlendSide side(*supports_[i]);
      const size_t point = static_cast<size_t>(layout_.contacts[i].point);
      way += VekMathVector(&d[point]);
      chord = VekMathVector(&x[point]) - chord;
      normals[i] = side.EvalNormal(&x[size_t(layout_.contacts[i].param)]) * side.GetSide();
    }
    const VekMathVector line = normals[0] ^ normals[1];
    if (line.Norm() > kLeastSine && std::fabs(line * chord) <= kAcross * line.Norm() * chord.Norm()) {
      contacts_[0]->orientation = way * line > 0 ? 1 : -1;
      contacts_[1]->orientation = -contacts_[0]->orientation;
      return;
    }
  }
  const auto orient = [&](int own, int other) {
    const VekBlendSide side(*supports_[own]);
    if (!side.GetSurface() || IsResting(own)) return;
    const size_t uv = static_cast<size_t>(layout_.contacts[own].param);
    const VekBlendContact contact = side.Eval(&x[uv], false);
    const VekMathVector along = contact.GetWay(&d[uv]);
    // The chord of half a turn stands upright on both supports.
    const int towards = layout_.middle >= 0 ? layout_.middle : layout_.contacts[other].point;
    const VekMathVector from(&x[size_t(layout_.contacts[own].point)]);
    VekMathVector across = VekMathVector(&x[size_t(towards)]) - from;
    if (layout_.centre >= 0) {  // arcs leave the support along their tangent; their planes may lean on it
      const VekMathVector arm = VekMathVector(&x[size_t(layout_.centre)]) - from;
      if (arm.SquareNorm() > 0) across -= arm * (across * arm / arm.SquareNorm());
    }
    contacts_[own]->orientation = (contact.N ^ along) * across * side.GetSide() > 0 ? 1 : -1;
    if (IsResting(other) || supports_[other]->curve)
      contacts_[other]->orientation = -contacts_[own]->orientation * contacts_[other]->GetSense();
  };
  if (!layout_.HasSurface()) return orient(0, 1), orient(1, 0);
  int faces[3] = {};
  for (const VekBlendLayout::Face& face : layout_.faces) {
    if (face.first < 0) continue;
    orient(face.first, face.second), orient(face.second, face.first);
    ++faces[face.first], ++faces[face.second];
  }
  for (int i = 0; i < layout_.GetNumberOfContacts(); ++i)
    if (faces[i] != 1) contacts_[i]->orientation = 0;
}

// Without normals the centre decides: the contacts run against each other around the section. A curve that the
// section's plane holds, or on which the ball rests, is oriented by the other one.
void VekConnectPieceCx2::OrientContactsOnCurves() {
  std::vector<double> x(static_cast<size_t>(layout_.size));
  arc_->Eval(0.5 * arc_->GetLength(), x.data());
  VekMathVector arms[2];
  double along[2];
  for (int i = 0; i < 2; ++i)
    arms[i] = VekMathVector(&x[size_t(layout_.centre)]) - VekMathVector(&x[size_t(layout_.contacts[i].point)]);
  const VekMathVector axis = arms[0] ^ arms[1];
  for (int i = 0; i < 2; ++i) {
    VekMathVector derivatives[4];
    VekBlendSide(*supports_[i]).EvalCurve(x[size_t(layout_.contacts[i].param)], derivatives);
    along[i] =
        IsResting(i) ? 0 : derivatives[1] * axis * contacts_[i]->GetSense() / (derivatives[1].Norm() * axis.Norm());
  }
  const double least = factory_->GetToleranceObject().RelativeEpsilon();
  for (int i = 0; i < 2; ++i) {
    const double decisive = std::fabs(along[i]) > least ? along[i] : along[1 - i];
    contacts_[i]->orientation = (decisive > 0) == (i == 0) ? 1 : -1;
  }
}

// --- Along and across

// The guide's parameter at a place of the track.
double VekConnectPieceCx2::ProjectOnGuide(int support, double t) const {
  const VekConnectGuideContact& pair = *contacts_[support];
  if (supports_[support]->curve) return arc_->Eval(t, GetParamColumn(support));
  const auto* const guide = static_cast<const VekPCurve*>(pair.GetGuide());
  if (guide->IsATypeOf(VekPSpline::kType)) return t;
  const int i = arc_->GetInterval(t), column = layout_.contacts[support].param;
  const double ratio = (t - arc_->GetParam(i)) / (arc_->GetParam(i + 1) - arc_->GetParam(i));
  const std::vector<double>& params = pair.GetParams();
  if (ratio <= 0 && i == 0) return params.front();
  if (ratio >= 1 && i + 2 == arc_->GetNumberOfRows()) return params.back();
  double x = params[size_t(i)] + ratio * (params[size_t(i) + 1] - params[size_t(i)]);
  const double u = arc_->Eval(t, column), v = arc_->Eval(t, column + 1);
  constexpr int kSteps = 8;  // a line needs one, an arc of a circle a few
  for (int step = 0; step < kSteps; ++step) {
    VekSurParam place;
    VekMathVector2D d;
    guide->EvalUV(guide->CreateParam(x), VekCrvEvalCommand::EvalUpToFirstDerivative, &place, &d);
    const double correction = ((u - place.GetParamU()) * d.GetX() + (v - place.GetParamV()) * d.GetY()) /
                              (d.GetX() * d.GetX() + d.GetY() * d.GetY());
    x += correction;
    const VekTolerance& tolerance = factory_->GetToleranceObject();
    if (std::fabs(correction) <= tolerance.RelativeEpsilon() * (tolerance.Scale() + std::fabs(x))) break;
  }
  return x;
}

void VekConnectPieceCx2::ReportOnTrack(double track, int support, VekCrvParam& param) const {
  CheckContact(support, "VekConnectPieceCx2::ReportOnTrack");
  double on = ProjectOnGuide(support, std::clamp(track, 0.0, arc_->GetLength()));
  if (const VekCurve* const curve = supports_[support]->curve; curve && !layout_.IsTouched(support))
    on = VekBlendSide(curve).GetOwnParam(on);
  param = contacts_[support]->GetContact()->CreateParam(on);
}

// The first two rows between which x lies, or -1. An end comes first: the place on a spine may run to and fro along the
// blend.
static int FindRows(const std::vector<double>& params, double x, double slack) {
  const int last = static_cast<int>(params.size()) - 2;
  if (std::fabs(x - params.front()) <= slack) return 0;
  if (std::fabs(x - params.back()) <= slack) return last;
  for (int i = 0; i <= last; ++i)
    if ((params[size_t(i)] <= x) != (params[size_t(i) + 1] <= x)) return i;
  return -1;
}

void VekConnectPieceCx2::ReportCI(int support, const VekCrvParam& param, double& track) const {
  CheckContact(support, "VekConnectPieceCx2::ReportCI");
  const std::vector<double>& params = contacts_[support]->GetParams();
  const int sense = contacts_[support]->GetSense();
  const double slack = factory_->GetToleranceObject().Epsg();
  double x = sense * param.GetParam();
  // A blend may go round a closed spine, and on beyond its end.
  if (const VekCurve* const curve = supports_[support]->curve;
      x < params.front() - slack || x > params.back() + slack) {
    double low, high;
    if (curve) curve->GetMaxLimits().GetExtremities(low, high);
    for (const int turn : {-1, 1})
      if (const double there = curve ? x + turn * (high - low) : x;
          there >= params.front() - slack && there <= params.back() + slack && curve->IsClosed())
        x = there;
  }
  // Places within the resolution of an end count as that end.
  const auto isBeside = [&](double end) {
    const VekCurve& contact = *contacts_[support]->GetContact();
    return contact.EvalPoint(contact.CreateParam(sense * x))
               .DistanceTo(contact.EvalPoint(contact.CreateParam(sense * end))) <= factory_->GetResolution();
  };
  const bool isOnSpine = supports_[support]->curve && !layout_.IsTouched(support);
  int i = isOnSpine ? FindRows(params, x, slack) : -1;
  if (i < 0 && ((x < params.front() - slack && !isBeside(params.front())) ||
                (x > params.back() + slack && !isBeside(params.back())))) {
    if (supports_[support]->curve)
      VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation,
                     AreSurfaces() ? NameSpineReport(*tool_) : "VekConnectPieceCrvSurCx2::Report with these arguments");
    VekRaiseIntern(VekGeoOpeInternError::ImpossibleParameter, "Connect report (out of arc)");
  }
  if (!supports_[support]->curve && contacts_[support]->GetGuide()->IsATypeOf(VekPSpline::kType)) {
    track = std::clamp(x, 0.0, arc_->GetLength());
    return;
  }
  if (i < 0)
    i = static_cast<int>(std::clamp<long>(std::upper_bound(params.begin(), params.end(), x) - params.begin(), 1,
                                          long(params.size()) - 1)) -
        1;
  // The root is bracketed, and each step keeps it so.
  const int rise = params[size_t(i)] <= params[size_t(i) + 1] ? 1 : -1;
  double a = arc_->GetParam(i), b = arc_->GetParam(i + 1), fa = rise * (params[size_t(i)] - x),
         fb = rise * (params[size_t(i) + 1] - x);
  track = fa >= 0 ? a : b;
  if (fa >= 0 || fb <= 0) return;
  const VekTolerance& tolerance = factory_->GetToleranceObject();
  const double least = tolerance.NoiseEpsilon() * (tolerance.Scale() + arc_->GetLength());
  constexpr int kSteps = 100;
  for (int step = 0, side = 0; step < kSteps && b - a > least; ++step) {
    track = (a * fb - b * fa) / (fb - fa);
    const double f = rise * (sense * ProjectOnGuide(support, track) - x);
    if (f == 0) return;
    if (f > 0) {
      b = track, fb = f;
      if (side == 1) fa /= 2;
      side = 1;
    } else {
      a = track, fa = f;
      if (side == -1) fb /= 2;
      side = -1;
    }
  }
}

void VekConnectPieceCx2::Report(int from, const VekCrvParam& param, int to, VekCrvParam& result) const {
  const char* const operation = AreCurves()           ? "VekConnectPieceCrvSurCx2::Report with these arguments"
                                : supports_[0]->point ? "VekConnectPiecePtSurCx2::Report with these arguments"
                                                      : "VekConnectPieceCx2::Report";
  CheckSupport(from, operation), CheckSupport(to, operation);
  if (from == to) {
    result = param;
    return;
  }
  if (!contacts_[from]->GetGuide() || !contacts_[to]->GetGuide()) return;
  double track;
  ReportCI(from, param, track);
  ReportOnTrack(track, to, result);
}
