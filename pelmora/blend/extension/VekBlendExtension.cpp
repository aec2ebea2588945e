/*
 * Rolls a blend on past one of its ends, piece by piece. Each piece starts from the last section
 * of the surface: its contacts are found on the supports, the blend is computed anew from there,
 * and the resulting rows go into the surface and its contact curves, so that the next piece starts
 * from what this one left. Where no piece can be made, the supports are extrapolated and the piece
 * is tried again. Carriers without sections only get wider limits. Blend and supports are changed
 * in place, and rows added before a later piece fails stay.
 */
#include "VekBlendExtension.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "VekBlendArc.h"
#include "VekBlendKind.h"
#include "VekBlendLayout.h"
#include "VekBlendSide.h"
#include "VekBlendSurface.h"
#include "VekConnectComputer.h"
#include "VekConnectCutter.h"
#include "VekFactoryTools.h"
#include "VekGenericFillet.h"
#include "VekGenericRuledSurface.h"
#include "VekGeoFactory.h"
#include "VekMathVector2D.h"
#include "VekPSpline.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekConnectTool.h"
#include "pelmora/extension/VekExtendBlendSurface.h"
#include "pelmora/extension/VekExtrapolSurface.h"

// For surfaces made of sections, true means that some piece was added, not that the whole length
// was reached. With 10 missing and contacts that go on by 4, the first piece is at most 4 long and
// leaves 6 or more to the next passes.
bool VekBlendExtension::Run(bool atHighEnd, double length) {
  constexpr int kMostParts = 20;
  if (!recipe_.tool) VekNotBuiltYet("VekBlendRecipe");
  if (!dynamic_cast<const VekSectionSurface*>(blend_.GetBasicSurface())) return GrowCarrier(atHighEnd, length);
  const VekBlendKind& kind = VekBlendKind::Find(VekBlendSupports::SurfaceSurface, *recipe_.tool);
  bool hasGrown = false;
  // A pass that only grows supports counts as well, so the number of passes is bounded even where
  // the pieces stay short.
  for (int part = 0; part < kMostParts && length > factory_->GetToleranceObject().Epsg(); ++part) {
    End end;
    VekBlendArc arc(1);
    if (!ReadEnd(atHighEnd, end)) break;
    if (!RollOn(kind, end, std::min(length, FindRoomOnContacts(end, atHighEnd)), arc)) {
      // Trying again makes sense only if a support has become larger. Otherwise the same end would
      // meet the same borders.
      if (!GrowSupports(end, length)) break;
      continue;
    }
    length -= arc.GetLength();
    Append(kind, std::move(arc), end, atHighEnd);
    hasGrown = true;
  }
  return hasGrown;
}

// A cylinder, torus or plane goes on as it is, as long as the supports do.
bool VekBlendExtension::GrowCarrier(bool atHighEnd, double length) {
  constexpr int kSamples = 8;
  VekSurface* const basic = blend_.GetBasicSurface();
  const VekSurLimits former = blend_.GetMaxLimits();
  double ends[4];  // u0, v0, u1, v1
  former.GetExtremities(ends[0], ends[1], ends[2], ends[3]);
  // Beyond a full period the surface would cover itself: with a period of 360 and 300 of it in
  // use, a wish for 90 becomes 60.
  if (const double turn = basic->GetPeriodU(); turn > 0) length = std::min(length, turn - (ends[2] - ends[0]));
  // A reference, so that moving it changes the limits that are set below. At the low end steps are
  // negative: from 0 with a length of 4 they are -0.5, and the new end is -4.
  double& moved = ends[atHighEnd ? 2 : 0];
  const double from = moved, step = (atHighEnd ? length : -length) / kSamples;
  moved += step * kSamples;
  basic->SetLimits(VekSurLimits(ends[0], ends[1], ends[2], ends[3], basic->GetParamReference()));
  blend_.Update();
  // The new stretch is tested after the limits have been widened. At each step the low v border
  // must have a foot on the first support and the high one on the second. A single miss puts the
  // former limits back, so this grows by the whole length or not at all.
  for (int k = 1; k <= kSamples; ++k)
    for (int i = 0; i < 2; ++i) {
      VekSurParam foot;
      VekSurface* const support = recipe_.supports[i].surface;
      if (support->InvertPoint(blend_.EvalPoint(blend_.CreateParam(from + step * k, ends[1 + 2 * i])),
                               support->GetMaxLimits(), foot))
        continue;
      basic->SetLimits(former);
      blend_.Update();
      return false;
    }
  return true;
}

// Gathers what RollOn needs to start and Append needs to join: both contacts, their directions on
// the supports and their second derivatives. Border i of the section belongs to support i.
bool VekBlendExtension::ReadEnd(bool atHighEnd, End& end) const {
  const VekSurLimits limits = blend_.GetMaxLimits();
  end.param = (atHighEnd ? limits.GetHigh() : limits.GetLow()).GetParamU();
  double borders[2];
  static_cast<const VekSectionSurface*>(blend_.GetBasicSurface())->GetSectionRange(borders[0], borders[1]);
  for (int i = 0; i < 2; ++i) {
    const VekSurParam at = blend_.CreateParam(end.param, borders[i]);
    VekMathVector Su, Sv, Suv, Svv;
    blend_.EvalFirstDeriv(at, Su, Sv);
    blend_.EvalSecondDeriv(at, end.bend[i], Suv, Svv);
    if (!FindContact(i, blend_.EvalPoint(at) - VekMathPoint(), Su, end)) return false;
  }
  // The derivatives point to rising u, which leads back into the blend at its low end. Second
  // derivatives stay the same when the direction turns, so bend needs no such change.
  if (!atHighEnd)
    for (double& d : end.way) d = -d;
  return true;
}

// Where the section touches the support, by the contact that the surface knows, else by the point itself.
bool VekBlendExtension::FindContact(int support, const VekMathVector& point, const VekMathVector& derivative,
                                    End& end) const {
  const VekSurface* const surface = recipe_.supports[support].surface;
  const auto* const spline = dynamic_cast<const VekPSpline*>(blend_.GetContact(support));
  const double slack = factory_->GetToleranceObject().Epsg();
  double *const uv = end.x + 2 * support, *const duv = end.way + 2 * support;
  VekSurParam place;
  if (spline && end.param >= spline->GetMaxLimits().GetLowParam() - slack &&
      end.param <= spline->GetMaxLimits().GetHighParam() + slack)
    spline->GetSurParam(spline->CreateParam(end.param), place);
  else if (!surface->InvertPoint(VekMathPoint() + point, surface->GetMaxLimits(), place))
    return false;
  place.GetParams(uv[0], uv[1]);
  VekBlendContact c;
  VekBlendSide(recipe_.supports[support]).Eval(uv, false, c);
  // Finds the direction in u and v whose image on the support is the derivative, by least squares,
  // so that a part along the normal drops out. With Pu = (2, 0, 0), Pv = (0, 1, 0) and a
  // derivative of (4, 3, 0), e = 4, g = 1, area = 4, a = 8 and b = 3, which gives 2 and 3.
  const double e = c.Pu * c.Pu, f = c.Pu * c.Pv, g = c.Pv * c.Pv, area = e * g - f * f;
  // Zero where Pu and Pv are parallel or one vanishes: no direction can be told there. Written
  // this way, it turns NaN down, too.
  if (!(area > 0)) return false;
  const double a = derivative * c.Pu, b = derivative * c.Pv;
  duv[0] = (g * a - f * b) / area, duv[1] = (e * b - f * a) / area;
  return true;
}

// How far the contacts go on by themselves, as those of blends do of which only a part was made. There they get no
// rows.
double VekBlendExtension::FindRoomOnContacts(const End& end, bool atHighEnd) const {
  double room = std::numeric_limits<double>::infinity();
  for (int i = 0; i < 2; ++i) {
    const auto* const spline = dynamic_cast<const VekPSpline*>(blend_.GetContact(i));
    if (!spline) continue;
    const VekCrvLimits limits = spline->GetMaxLimits();
    const double length = atHighEnd ? limits.GetHighParam() - end.param : end.param - limits.GetLowParam();
    // Contacts that end here or earlier set no bound. Of those that go on, the shortest does, so
    // that a piece does not run across its end: Append decides by the last row alone whether a
    // contact gets all rows or none.
    if (length > factory_->GetResolution()) room = std::min(room, length);
  }
  return room;
}

// The parameter of a track is its length in the unknowns: farther than that none of them can get. Behind the start
// there is no room.
bool VekBlendExtension::RollOn(const VekBlendKind& kind, const End& end, double length, VekBlendArc& arc) const {
  VekConnectSupport supports[2] = {recipe_.supports[0], recipe_.supports[1]};
  // The unknown that changes fastest tells most clearly what lies behind the start, so only its
  // range is cut off there.
  const long leading =
      std::max_element(end.way, end.way + 4, [](double a, double b) { return std::fabs(a) < std::fabs(b); }) - end.way;
  for (int i = 0; i < 2; ++i) {
    double most[4], box[4];  // u0, v0, u1, v1
    supports[i].surface->GetMaxLimits().GetExtremities(most[0], most[1], most[2], most[3]);
    for (int k = 0; k < 2; ++k) {
      const double x = end.x[2 * i + k], way = end.way[2 * i + k];
      const bool isLeading = 2 * i + k == leading;
      // With x = 10, a length of 3 and a support that ends at 12, the range is 7 to 12, or 10 to
      // 12 if this unknown leads upwards. The outer min and max keep x itself inside, even where
      // it lies slightly beyond the support.
      box[k] = std::min(x, std::max(most[k], isLeading && way > 0 ? x : x - length));
      box[2 + k] = std::max(x, std::min(most[2 + k], isLeading && way < 0 ? x : x + length));
    }
    supports[i].hasLimits = 1;
    supports[i].surLimits = VekSurLimits(box[0], box[1], box[2], box[3], supports[i].surface->GetParamReference());
  }
  VekMathSetOfPointsND start(4);
  start.AddPoint(end.x);
  VekBlendInput input{factory_, configuration_, supports, recipe_.tool.get()};
  input.inits = &start;
  const std::unique_ptr<VekConnectComputer> computer = kind.createComputer(input);
  computer->Run();
  const double resolution = factory_->GetResolution();
  for (computer->Beginning(); computer->Next();) {
    const std::unique_ptr<VekConnectCutter> cutter =
        kind.createCutter(factory_, configuration_, *computer, *recipe_.tool);
    cutter->Run();
    // An arc may run either way, so each is tried as it is and then reversed. It fits if its first
    // row has the same four contact parameters as the end, within the resolution, and sets out
    // along way rather than against it.
    for (VekBlendArc& found : cutter->GetArcs())
      for (const bool isTurned : {false, true}) {
        if (isTurned) found.Reverse();
        double gap = 0, along = 0;
        for (int k = 0; k < 4; ++k)
          gap = std::max(gap, std::fabs(found.points[0][k] - end.x[k])), along += found.d1[0][k] * end.way[k];
        if (gap > resolution || !(along > 0)) continue;
        // The box bounds each unknown by itself, so a track in several of them can be longer than
        // asked for.
        arc = found.GetLength() > length ? found.GetRange(0, length, factory_->GetToleranceObject().Epsg())
                                         : std::move(found);
        return arc.GetLength() > resolution;
      }
  }
  return false;
}

// By what is missing of a support that ends here.
bool VekBlendExtension::GrowSupports(const End& end, double length) const {
  bool hasGrown = false;
  for (int i = 0; i < 2; ++i) {
    VekSurface* const surface = recipe_.supports[i].surface;
    double most[4], now[4];
    surface->GetMaxLimits().GetExtremities(most[0], most[1], most[2], most[3]);
    for (int k = 0; k < 2; ++k) {
      const double x = end.x[2 * i + k], way = end.way[2 * i + k];
      // Only borders that the contact has reached and is heading for count. One that it moves away
      // from or runs along stays.
      if (way == 0 || (way > 0 ? most[2 + k] - x : x - most[k]) > factory_->GetResolution()) continue;
      // Gives 1 and 2 for the low and high end of u, 3 and 4 for those of v.
      const auto side = static_cast<VekExtrapolSurface::VekSurfaceSide>(1 + 2 * k + (way > 0));
      const VekSurParam from = surface->CreateParam(end.x[2 * i], end.x[2 * i + 1]);
      VekExtrapolSurface(factory_, surface, &from, side,
                         k == 0 ? VekMathVector2D(length, 0) : VekMathVector2D(0, length), 0, configuration_,
                         VekExtrapolSurface::ParameterForm)
          .Run();
      // Success is judged by the limits themselves: Run repeats its pass only if one of them has
      // moved outwards.
      surface->GetMaxLimits().GetExtremities(now[0], now[1], now[2], now[3]);
      hasGrown = hasGrown || now[k] < most[k] || now[2 + k] > most[2 + k];
    }
  }
  return hasGrown;
}

void VekBlendExtension::Append(const VekBlendKind& kind, VekBlendArc arc, const End& end, bool atHighEnd) {
  const VekBlendLayout& layout = *kind.layout;
  // The surface keeps its last row. Where the supports bend otherwise from there on, that makes the next interval
  // wrong, which must be short then.
  constexpr double kShare = 0.0173;  // of a wrong second derivative times the square of the interval's length
  constexpr double kLengthPart = 0.02;
  double jump = 0;
  for (int i = 0; i < 2; ++i)
    jump = std::max(jump, (VekMathVector(arc.d2[0] + layout.contacts[i].point) - end.bend[i]).Norm());
  // With a resolution of 0.001 and a jump of 1 this is about 0.034. Without a jump the division
  // gives infinity, and no row is put in.
  const double reach = std::sqrt(kLengthPart * factory_->GetResolution() / (kShare * jump));
  if (reach < arc.GetParam(1)) {
    std::vector<double> row(static_cast<size_t>(layout.size)), first(row), second(row);
    arc.Eval(reach, row.data(), first.data(), second.data());
    VekBlendArc longer(layout.size, arc.GetNumberOfRows() + 1);
    longer.AddRow(0, arc.points[0], arc.d1[0], arc.d2[0]);
    longer.AddRow(reach, row.data(), first.data(), second.data());
    for (int i = 1; i < arc.GetNumberOfRows(); ++i) longer.AddRow(arc.GetParam(i), arc.points[i], arc.d1[i], arc.d2[i]);
    arc = std::move(longer);
  }
  // Rows must rise with the track's parameter, so at the low end the one that joins the surface
  // comes last. With an end at 2 and a length of 5, the rows from 0 to 5 move to -3 to 2, and the
  // one at 2 goes.
  if (!atHighEnd) arc.Reverse();
  const double shift = atHighEnd ? end.param : end.param - arc.GetLength();
  for (int i = 0; i < arc.GetNumberOfRows(); ++i) arc.params.SetCoordAtPoint(i, 0, arc.GetParam(i) + shift);
  arc.RemoveRow(atHighEnd ? 0 : arc.GetNumberOfRows() - 1);  // the surface has it

  // The outermost new row. A contact that already reaches it has its own points there and is left
  // as it is.
  const double last = arc.GetParam(atHighEnd ? arc.GetNumberOfRows() - 1 : 0), slack = factory_->GetResolution();
  for (int i = 0; i < 2; ++i) {
    auto* const spline = dynamic_cast<VekPSpline*>(blend_.GetContact(i));
    if (!spline ||
        (last <= spline->GetMaxLimits().GetHighParam() + slack && last >= spline->GetMaxLimits().GetLowParam() - slack))
      continue;
    const int column = layout.contacts[i].param;
    spline->AddPoints(arc.params, arc.points, arc.d1, arc.d2, column, column + 1);
  }
  VekSurface* const basic = blend_.GetBasicSurface();
  const int first = layout.contacts[0].point, second = layout.contacts[1].point;
  // A fillet also stores centre, angle and spine for each row, a ruled surface just the two
  // contacts.
  if (auto* const ball = dynamic_cast<VekGenericFillet*>(basic))
    ball->AppendData(arc.params, arc.points, arc.d1, arc.d2, first, second, layout.centre, layout.angle, layout.spine);
  else
    static_cast<VekGenericRuledSurface*>(basic)->AppendData(arc.params, arc.points, arc.d1, arc.d2, first, second);
  blend_.Update();
}

// The sign of length chooses the end, and only what lies beyond the present limit is made. With a
// high end at 10, fromU = 8 and a length of 5, 3 are missing. If nothing is missing, the result is
// 0 and the surface stays untouched.
int VekExtendBlendSurface(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface,
                          double fromU, double length) {
  auto* const blend = dynamic_cast<VekBlendSurface*>(surface);
  if (!blend) VekNotBuiltYet("VekBlendRecipe");
  const VekSurLimits limits = blend->GetMaxLimits();
  const bool atHighEnd = length > 0;
  const double missing =
      atHighEnd ? fromU + length - limits.GetHigh().GetParamU() : limits.GetLow().GetParamU() - fromU - length;
  return missing > 0 && VekBlendExtension(factory, configuration, *blend).Run(atHighEnd, missing);
}
