#include "VekExtrapolConnect.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>
#include <vector>

#include "VekBlendArc.h"
#include "VekBlendKind.h"
#include "VekBlendLayout.h"
#include "VekBlendTwists.h"
#include "VekConnectComputer.h"
#include "VekConnectCutter.h"
#include "VekCurve.h"
#include "VekCylinder.h"
#include "VekError.h"
#include "VekGenericFillet.h"
#include "VekGenericRuledSurface.h"
#include "VekGeoFactory.h"
#include "VekMathVector2D.h"
#include "VekOzmVersionLevels.h"
#include "VekPSpline.h"
#include "VekSoftwareConfiguration.h"
#include "VekSpinePlaces.h"
#include "VekTolerance.h"
#include "VekWrappingSurface.h"
#include "pelmora/blend/VekConnectTool.h"
#include "pelmora/extension/VekExtrapolCurve.h"
#include "pelmora/extension/VekExtrapolSurface.h"

VekExtrapolConnect::VekExtrapolConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       VekWrappingSurface& blend)
    : factory_(factory),
      configuration_(configuration),
      blend_(blend),
      recipe_(blend, configuration),
      kind_(recipe_.tool ? &VekBlendKind::Find(FindBlendSupports(recipe_.supports, recipe_.count), *recipe_.tool)
                         : nullptr) {}

bool VekExtrapolConnect::RunsAlongV(const VekSurface& blend) {
  return blend.GetBasicSurface()->IsATypeOf(VekCylinder::kType);
}

bool VekExtrapolConnect::Run(bool atHighEnd, double length) {
  constexpr int kMostIdle = 20;          // parts in a row that bring it no farther
  constexpr double kFartherAlong = 1.1;  // parameters of two tracks differ by less
  if (!kind_) return false;
  if (!dynamic_cast<const VekSectionSurface*>(blend_.GetBasicSurface())) return GrowCarrier(atHighEnd, length);
  bool hasGrown = false;
  for (int idle = 0; idle < kMostIdle && length > factory_->GetToleranceObject().Epsg();) {
    const VekSurLimits limits = blend_.GetMaxLimits();
    const double end = (atHighEnd ? limits.GetHigh() : limits.GetLow()).GetParamU();
    Section last;
    VekBlendArc arc(1);
    if (blend_.IsClosedU() || !ReadSection(end, atHighEnd, last)) break;
    // Where it has run out in a point, another blend may begin.
    if ((last.points[1] - last.points[0]).Norm() <= factory_->GetResolution()) break;
    CrossSeams(last);
    double room = length;
    const std::vector<int> ahead = FindContactsAhead(end, atHighEnd, room);
    if (!RollOn(last, ahead.empty() ? room : kFartherAlong * room, arc)) {
      if (!GrowSupports(last, length)) break;
      ++idle;
      continue;
    }
    if (!ahead.empty()) FollowContacts(ahead, end, room, atHighEnd, arc);
    if (arc.GetLength() > room) arc = arc.GetRange(0, room, factory_->GetToleranceObject().Epsg());
    const bool isLast = EndAtFold(arc, !ahead.empty());
    idle = arc.GetLength() > factory_->GetResolution() ? 0 : idle + 1;
    if (isLast && idle > 0) break;
    length = EndInRing(arc, (atHighEnd ? limits.GetLow() : limits.GetHigh()).GetParamU()) || isLast
                 ? 0
                 : length - arc.GetLength();
    Append(std::move(arc), last, atHighEnd);
    hasGrown = true;
  }
  return hasGrown;
}

std::unique_ptr<VekConnectComputer> VekExtrapolConnect::MakeComputer(const VekConnectSupport* supports,
                                                                     const VekMathSetOfPointsND* start,
                                                                     const VekCrvLimits* onSpine) const {
  VekBlendInput input{factory_, configuration_, supports, recipe_.tool.get()};
  input.inits = start, input.edges = edges_;
  if (recipe_.spine) input.spineLimits = onSpine ? *onSpine : recipe_.spine->GetMaxLimits();
  if (recipe_.secondSpine) input.secondSpineLimits = recipe_.secondSpine->GetMaxLimits();
  return kind_->createComputer(input);
}

// --- The sections that are there

int VekExtrapolConnect::GetContact(int border) const {
  const VekBlendLayout::Face& face = kind_->layout->faces[recipe_.face];
  return border == 0 ? face.first : face.second;
}

// Across the blend, where its contacts are.
void VekExtrapolConnect::GetBorders(double* borders) const {
  if (const auto* const sections = dynamic_cast<const VekSectionSurface*>(blend_.GetBasicSurface())) {
    sections->GetSectionRange(borders[0], borders[1]);
    if (kind_->layout->middle >= 0) borders[1] += borders[1] - borders[0];
    return;
  }
  double ends[4];
  blend_.GetMaxLimits().GetExtremities(ends[0], ends[1], ends[2], ends[3]);
  const int across = RunsAlongV(blend_) ? 0 : 1;
  for (int i = 0; i < 2; ++i) {
    borders[i] = ends[2 * i + across];
    const auto* const contact = dynamic_cast<const VekCurve*>(recipe_.contacts[GetContact(i)]);
    VekCrvParam middle;
    VekSurParam place;
    if (!contact) continue;
    middle.SetParam(0.5, contact->GetLimits());
    if (blend_.InvertPoint(contact->EvalPoint(middle), place))
      borders[i] = across == 0 ? place.GetParamU() : place.GetParamV();
  }
}

// Returns false where the supports and the tool allow no such section.
bool VekExtrapolConnect::ReadSection(double param, bool leadsUp, Section& section) const {
  const bool alongV = RunsAlongV(blend_);
  const VekBlendSides sides(recipe_.supports, recipe_.count);
  double borders[2];
  section.param = param;
  std::fill_n(section.x, kVekUnknowns, 0), std::fill_n(section.way, kVekUnknowns, 0);
  GetBorders(borders);
  for (int i = 0; i < 2; ++i) {
    const VekSurParam at = alongV ? blend_.CreateParam(borders[i], param) : blend_.CreateParam(param, borders[i]);
    VekMathVector d[2], dd[3];
    blend_.EvalFirstDeriv(at, d[0], d[1]), blend_.EvalSecondDeriv(at, dd[0], dd[1], dd[2]);
    section.points[i] = blend_.EvalPoint(at) - VekMathPoint();
    section.speeds[i] = leadsUp ? d[alongV] : -d[alongV], section.bends[i] = dd[2 * alongV];
  }
  for (int i = 0; i < recipe_.count; ++i) {
    const int border = i == GetContact(0) ? 0 : i == GetContact(1) ? 1 : -1;
    const VekMathVector point = border >= 0 ? section.points[border]
                                : i == kind_->layout->faces[recipe_.face].inner
                                    ? (section.points[0] + section.points[1]) * 0.5
                                    : section.points[1];
    double* const place = section.x + sides.GetParam(i);
    if (!FindPlace(i, param, point, border >= 0, place)) return false;
    if (const VekCurve* const spine = i == 2 ? recipe_.supports[i].curve : nullptr)  // of a sweep
      *place = VekFindSectionPlace(VekBlendSide(spine), spine->GetMaxLimits(), *place, section.points[0],
                                   section.points[1], factory_->GetToleranceObject());
  }
  // The unknown that changes fastest along the blend.
  int held = -1;
  double fastest = 0;
  for (int i = 0; i < 2; ++i) {
    const int side = GetContact(i), first = sides.GetParam(side);
    VekMathVector tangents[2];
    if (const VekSurface* const surface = sides[side].GetSurface())
      surface->EvalFirstDeriv(surface->CreateParam(section.x[first], section.x[first + 1]), tangents[0], tangents[1]);
    else
      tangents[0] = sides[side].GetCurve()->EvalFirstDeriv(sides[side].GetCurve()->CreateParam(section.x[first]));
    for (int k = 0; k < sides[side].GetNumberOfParams(); ++k) {
      const double length = tangents[k].Norm(),
                   speed = length > 0 ? std::fabs(section.speeds[i] * tangents[k]) / length : 0;
      if (speed > fastest) fastest = speed, held = first + k;
    }
  }
  VekConnectSupport supports[3];
  for (int i = 0; i < recipe_.count; ++i) {
    supports[i] = recipe_.supports[i], supports[i].hasLimits = 1;
    if (supports[i].surface) supports[i].surLimits = supports[i].surface->GetMaxLimits();
    if (supports[i].curve) supports[i].crvLimits = supports[i].curve->GetMaxLimits();
  }
  VekMathSetOfPointsND known(kind_->layout->unknowns);
  const bool isOnSpine = ReadSpine(leadsUp, section.x[sides.GetNumberOfParams()]);
  if (isOnSpine) known.AddPoint(section.x);
  const std::unique_ptr<VekConnectComputer> computer = MakeComputer(supports, isOnSpine ? &known : nullptr);
  if (held < 0 || !computer->FindSection(held, isOnSpine, section.x, section.way)) return false;
  double along = 0;
  for (int i = 0; i < 2; ++i) {
    const int side = GetContact(i), first = sides.GetParam(side);
    VekBlendMotion contact, normal;
    sides[side].EvalAlong(section.x + first, section.way + first, contact, normal);
    if ((contact.value - section.points[i]).Norm() > factory_->GetResolution()) return false;
    along += contact.first * section.speeds[i];
  }
  if (along < 0) std::transform(section.way, section.way + kVekUnknowns, section.way, std::negate<>());
  return along != 0;
}

// The place on the spine to which the last section belongs. False for blends that do not keep it, or need more.
bool VekExtrapolConnect::ReadSpine(bool atHighEnd, double& place) const {
  const auto* const ball = dynamic_cast<const VekGenericFillet*>(blend_.GetBasicSurface());
  const VekBlendLayout& layout = *kind_->layout;
  if (!ball || !recipe_.spine || layout.spine.GetOrNone() != layout.unknowns - 1) return false;
  double *places, *d1, *d2;
  int count;
  ball->GetSpineData(places, d1, d2, count);
  if (count > 0) place = places[atHighEnd ? count - 1 : 0];
  delete[] places, delete[] d1, delete[] d2;
  const VekCrvLimits most = recipe_.spine->GetMaxLimits();
  const double turn = most.GetHighParam() - most.GetLowParam();
  if (recipe_.spine->IsClosed()) place -= turn * std::floor((place - most.GetLowParam()) / turn);  // it runs on there
  return count > 0;
}

// The place on a support, by the contact that the surface keeps, else the nearest one. `isExact`: the support holds the
// point.
bool VekExtrapolConnect::FindPlace(int support, double param, const VekMathVector& point, bool isExact,
                                   double* place) const {
  const auto findNearest = [&](const VekCurve* curve) {
    return VekFindNearest(factory_, configuration_, VekBlendSide(curve), curve->GetMaxLimits(), point);
  };
  if (const VekCurve* const curve = recipe_.supports[support].curve) {
    *place = findNearest(curve);
    return true;
  }
  VekSurface* const surface = recipe_.supports[support].surface;
  const auto* const contact = dynamic_cast<const VekPCurve*>(recipe_.contacts[support]);
  VekSurParam found;
  if (IsOnTrack(contact, param))
    contact->GetSurParam(contact->CreateParam(param), found);
  else if (!isExact && contact)
    contact->GetSurParam(contact->CreateParam(findNearest(contact)), found);
  else if (!surface->InvertPoint(VekMathPoint() + point, surface->GetMaxLimits(), found))
    return false;
  found.GetParams(place[0], place[1]);
  return true;
}

// Whether a contact has the parameters of the sections, and reaches as far.
bool VekExtrapolConnect::IsOnTrack(const VekPCurve* contact, double param) const {
  if (!dynamic_cast<const VekSectionSurface*>(blend_.GetBasicSurface()) || !dynamic_cast<const VekPSpline*>(contact))
    return false;
  const VekCrvLimits limits = contact->GetMaxLimits();
  const double slack = factory_->GetToleranceObject().Epsg();
  return param >= limits.GetLowParam() - slack && param <= limits.GetHighParam() + slack;
}

// --- Carriers

// A cylinder, torus or plane goes on as it is, as long as the supports do.
bool VekExtrapolConnect::GrowCarrier(bool atHighEnd, double length) {
  constexpr int kSamples = 8;
  VekSurface* const basic = blend_.GetBasicSurface();
  const VekSurLimits former = blend_.GetMaxLimits();
  const bool alongV = RunsAlongV(blend_);
  double ends[4], most[4];  // u0, v0, u1, v1
  former.GetExtremities(ends[0], ends[1], ends[2], ends[3]);
  basic->GetMaxLimits().GetExtremities(most[0], most[1], most[2], most[3]);
  const int end = (atHighEnd ? 2 : 0) + alongV;
  double& moved = ends[end];
  length = std::min(length, std::fabs(most[end] - moved));  // a ring closes
  const double step = (atHighEnd ? length : -length) / kSamples;
  Section last, next;
  if (!(length > 0) || !ReadSection(moved, atHighEnd, last)) return false;
  for (int k = 0, grown = 0; k < kSamples;) {
    double beyond = moved + step * (k + 1);
    if (ReadSection(beyond, atHighEnd, next)) {
      last = next, ++k;
      continue;
    }
    // Supports grow from where they end, each once.
    while (std::fabs(beyond - last.param) > 0.1 * factory_->GetResolution()) {
      const double middle = std::midpoint(last.param, beyond);
      if (ReadSection(middle, atHighEnd, next))
        last = next;
      else
        beyond = middle;
    }
    if (grown++ >= recipe_.count || !GrowSupports(last, length)) break;
  }
  if (std::fabs(last.param - moved) <= factory_->GetResolution()) return false;
  moved = last.param;
  basic->SetLimits(VekSurLimits(ends[0], ends[1], ends[2], ends[3], basic->GetParamReference()));
  blend_.Update();
  return true;
}

// --- New sections

// Returns the contacts that already go on beyond a section, as those of blends do of which only a part was made. There
// they get no rows. `room`: how far all of them reach, at most its value on entry.
std::vector<int> VekExtrapolConnect::FindContactsAhead(double param, bool atHighEnd, double& room) const {
  std::vector<int> ahead;
  for (int i = 0; i < recipe_.count; ++i) {
    const auto* const spline = dynamic_cast<const VekPSpline*>(recipe_.contacts[i]);
    if (!spline || !recipe_.supports[i].surface) continue;
    const VekCrvLimits limits = spline->GetMaxLimits();
    const double length = atHighEnd ? limits.GetHighParam() - param : param - limits.GetLowParam();
    if (length > factory_->GetResolution()) room = std::min(room, length), ahead.push_back(i);
  }
  return ahead;
}

// The sections of a surface have the parameters of its contacts. The parameters of a new march are close to these, but
// differ between nodes. It ends where the contacts end, because they are not defined beyond.
void VekExtrapolConnect::FollowContacts(const std::vector<int>& ahead, double param, double room, bool atHighEnd,
                                        VekBlendArc& arc) const {
  constexpr int kSteps = 10;
  const VekBlendLayout& layout = *kind_->layout;
  const double sense = atHighEnd ? 1 : -1, least = factory_->GetToleranceObject().Epsg();
  // Places are compared on all contacts together, because one of them may stand still.
  struct Distance {
    double onContacts, onTrack;  // from a section of the track to a place of the contacts
    double first, second;        // how fast the contacts' parameter grows along the track there
  };
  const auto compare = [&](double at, const double* row, const double* d1, const double* d2) {
    double miss[2] = {}, square[2] = {}, bent = 0, first = 0, second = 0;
    for (const int i : ahead) {
      const auto& contact = static_cast<const VekCurve&>(*recipe_.contacts[i]);
      const int column = layout.contacts[i].point;
      VekMathPoint there;
      VekMathVector way, bend;
      contact.Eval(contact.CreateParam(param + sense * at), VekCrvEvalCommand::EvalUpToSecondDerivative, &there, &way,
                   &bend);
      way *= sense;
      const VekMathVector onTrack(d1 + column), away = VekMathPoint(row + column) - there;
      miss[0] += away * way, square[0] += way * way, miss[1] -= away * onTrack, square[1] += onTrack * onTrack;
      bent += bend * way, first += onTrack * way, second += VekMathVector(d2 + column) * way;
    }
    first /= square[0];
    return Distance{miss[0] / square[0], miss[1] / square[1], first, (second - bent * first * first) / square[0]};
  };

  std::vector<double> nodes, row(static_cast<size_t>(layout.size)), d1(row), d2(row);
  const auto& contact = static_cast<const VekPSpline&>(*recipe_.contacts[ahead.front()]);
  for (int i = 1; i <= contact.GetNumberOfPoints(); ++i)
    if (const double at = sense * (contact.GetOneParam(i) - param); at > least && at < room - least)
      nodes.push_back(at);
  std::sort(nodes.begin(), nodes.end());
  nodes.push_back(room);
  double t = 0;
  bool isWhole = false;  // then the last row has the parameter up to which the surface shall grow, not one close to it
  for (size_t i = 0; i < nodes.size(); ++i) {
    t = std::min(t + nodes[i] - (i == 0 ? 0 : nodes[i - 1]), arc.GetLength());
    for (int step = 0; step < kSteps; ++step) {
      arc.Eval(t, row.data(), d1.data(), d2.data());
      const double former = t;
      t = std::clamp(t + compare(nodes[i], row.data(), d1.data(), d2.data()).onTrack, 0., arc.GetLength());
      if (std::fabs(t - former) <= least) break;
    }
    if (t >= arc.GetLength() - least) break;
    arc.InsertRow(t, least);
    isWhole = i + 1 == nodes.size();
  }
  arc = arc.GetRange(0, t, least);
  for (int i = 0; i < arc.GetNumberOfRows(); ++i) {
    double at = std::min(room, arc.GetParam(i));
    Distance last{};
    for (int step = 0; step < kSteps; ++step) {
      last = compare(at, arc.points[i], arc.d1[i], arc.d2[i]);
      const double former = std::exchange(at, std::clamp(at + last.onContacts, 0., room));
      if (std::fabs(at - former) <= least) break;
    }
    if (isWhole && i == arc.GetNumberOfRows() - 1) at = room;
    arc.ChangeParam(i, i == 0 ? 0 : at, last.first, last.second);
  }
}

// The parameter of a track is its length in the unknowns, so none of them moves farther than that. Behind the start
// there is no room.
bool VekExtrapolConnect::RollOn(const Section& from, double length, VekBlendArc& arc) const {
  VekConnectSupport supports[3];
  std::copy_n(recipe_.supports, 3, supports);
  VekBlendSides sides(supports, recipe_.count);
  sides.UseLengths();
  double lengths[kVekUnknowns];  // a unit of each parameter is worth so much
  sides.FindLengths(kVekUnknowns, lengths);
  int leading = 0;
  for (int i = 0; i < recipe_.count; ++i)
    if (sides[i].GetCurve()) lengths[sides.GetParam(i)] = sides[i].GetParamScale();
  for (int k = 1; k < sides.GetNumberOfParams(); ++k)
    if (std::fabs(from.way[k]) * lengths[k] > std::fabs(from.way[leading]) * lengths[leading]) leading = k;
  for (int i = 0; i < recipe_.count; ++i) {
    VekConnectSupport& support = supports[i];
    double most[4], box[4];  // the low ends, then the high ones
    const int params = sides[i].GetNumberOfParams();
    if (support.surface)
      support.surface->GetMaxLimits().GetExtremities(most[0], most[1], most[2], most[3]);
    else
      support.curve->GetMaxLimits().GetExtremities(most[0], most[1]);
    for (int k = 0; k < params; ++k) {
      const double x = from.x[sides.GetParam(i) + k], way = from.way[sides.GetParam(i) + k];
      const double reach = length / lengths[sides.GetParam(i) + k];
      const bool isLeading = sides.GetParam(i) + k == leading;
      box[k] = std::min(x, std::max(most[k], isLeading && way > 0 ? x : x - reach));
      box[params + k] = std::max(x, std::min(most[params + k], isLeading && way < 0 ? x : x + reach));
    }
    support.hasLimits = 1;
    if (support.surface)
      support.surLimits = VekSurLimits(box[0], box[1], box[2], box[3], support.surface->GetParamReference());
    else
      support.crvLimits = VekCrvLimits(box[0], box[1], support.curve->GetParamReference());
  }
  VekMathSetOfPointsND start(kind_->layout->unknowns);
  start.AddPoint(from.x);
  // The steps of a march are in proportion to its domain, and a spine may be endless.
  VekCrvLimits onSpine;
  if (recipe_.spine) {
    constexpr double kFaster = 4;  // than the blend
    VekBlendSides spine;
    spine.Add(VekBlendSide(recipe_.spine)), spine.UseLengths();
    const double place = from.x[sides.GetNumberOfParams()], reach = kFaster * length / spine[0].GetParamScale();
    const VekCrvParamReference* const reference = recipe_.spine->GetParamReference();
    onSpine.SetToIntersection(recipe_.spine->GetMaxLimits(), VekCrvLimits(place - reach, place + reach, reference));
  }
  const std::unique_ptr<VekConnectComputer> computer = MakeComputer(supports, &start, &onSpine);
  computer->Run();
  const double resolution = factory_->GetResolution();
  for (computer->Beginning(); computer->Next();) {
    const std::unique_ptr<VekConnectCutter> cutter = kind_->createCutter(factory_, configuration_, *computer);
    cutter->Run();
    for (VekBlendArc& found : cutter->GetArcs())
      for (const bool isTurned : {false, true}) {
        if (isTurned) found.Reverse();
        double gap = 0, along = 0;
        for (int i = 0; i < 2; ++i) {
          const int column = kind_->layout->contacts[GetContact(i)].point;
          gap = std::max(gap, (VekMathVector(found.points[0] + column) - from.points[i]).Norm());
          along += VekMathVector(found.d1[0] + column) * from.speeds[i];
        }
        if (gap > resolution || !(along > 0) || TurnsOver(found, from)) continue;
        arc = std::move(found);
        return arc.GetLength() > resolution;
      }
  }
  return false;
}

// Where arcs have become half a turn solutions cross: behind that place arcs lie on the other side.
bool VekExtrapolConnect::TurnsOver(const VekBlendArc& arc, const Section& from) const {
  constexpr double kBeside = 0.01;  // of the chord
  const VekBlendLayout& layout = *kind_->layout;
  if (layout.centre < 0 || layout.faces[recipe_.face].inner >= 0) return false;
  const double step = kBeside * (from.points[1] - from.points[0]).Norm();
  double ends[4], borders[2];
  blend_.GetMaxLimits().GetExtremities(ends[0], ends[1], ends[2], ends[3]);
  GetBorders(borders);
  const double before = from.param > std::midpoint(ends[0], ends[2]) ? std::max(ends[0], from.param - step)
                                                                     : std::min(ends[2], from.param + step);
  const auto at = [&](double across) {
    return blend_.EvalPoint(blend_.CreateParam(before, std::lerp(borders[0], borders[1], across))) - VekMathPoint();
  };
  std::vector<double> row(static_cast<size_t>(layout.size));
  arc.Eval(std::min(step, arc.GetLength()), row.data());
  const auto locate = [&](int column) { return VekMathVector(&row[static_cast<size_t>(column)]); };
  const VekMathVector last = at(0.5) - (at(0) + at(1)) * 0.5, next = (locate(layout.contacts[GetContact(0)].point) +
                                                                      locate(layout.contacts[GetContact(1)].point)) *
                                                                         0.5 -
                                                                     locate(layout.centre);
  return next * last < -factory_->GetResolution() * last.Norm();
}

// Whether a support or spine, which ends at a place in the direction of its k-th parameter, comes round there: then the
// place has these other parameters, too. All there is of a support may be closed where its limits are not.
bool VekExtrapolConnect::FindBehindSeam(const VekBlendSide& side, int k, bool leadsUp, const double* place,
                                        double* behind) const {
  const int params = side.GetNumberOfParams();
  double most[4] = {};
  VekMathVector speeds[2];
  if (const VekSurface* const surface = side.GetSurface()) {
    surface->GetMaxLimits().GetExtremities(most[0], most[1], most[2], most[3]);
    surface->EvalFirstDeriv(surface->CreateParam(place[0], place[1]), speeds[0], speeds[1]);
  } else if (const VekCurve* const curve = side.GetCurve()) {
    curve->GetMaxLimits().GetExtremities(most[0], most[1]);
    speeds[0] = curve->EvalFirstDeriv(curve->CreateParam(place[0]));
  }
  std::copy_n(place, params, behind);
  behind[k] = most[leadsUp ? k : params + k];
  const double resolution = factory_->GetResolution();
  return std::fabs(place[k] - most[leadsUp ? params + k : k]) * speeds[k].Norm() <= resolution &&
         (side.EvalPoint(place) - side.EvalPoint(behind)).Norm() <= resolution;
}

// On a closed support or spine the blend goes on behind the seam, unless this is a crease that would move the section.
// Contacts cannot: there they end.
void VekExtrapolConnect::CrossSeams(Section& section) const {
  const std::unique_ptr<VekConnectComputer> computer = MakeComputer(recipe_.supports, nullptr);
  const VekBlendSides& sides = computer->GetSides();
  const double width = (section.points[1] - section.points[0]).Norm();
  for (int i = 0; i < sides.GetNumber(); ++i) {
    double *const x = section.x + sides.GetParam(i), *const way = section.way + sides.GetParam(i);
    // A direction that a smooth seam does not change.
    const auto evalDirection = [&](const double* at) {
      if (sides[i].GetSurface()) return sides[i].EvalNormal(at);
      const VekMathVector speed = sides[i].GetCurve()->EvalFirstDeriv(sides[i].GetCurve()->CreateParam(*at));
      return speed / speed.Norm();
    };
    for (int k = 0; k < sides[i].GetNumberOfParams(); ++k) {
      double behind[2];
      if (way[k] == 0 || !FindBehindSeam(sides[i], k, way[k] > 0, x, behind) ||
          (evalDirection(x) - evalDirection(behind)).Norm() * width > factory_->GetResolution())
        continue;
      x[k] = behind[k];
      if (i < recipe_.count) section.isAcross[i] = true;
    }
  }
}

// Cuts an arc where a fillet of constant radius begins to fold back over itself. Returns whether it does. On an edge
// such a fillet never goes on over a fold, between surfaces it does beyond the contacts that are there.
bool VekExtrapolConnect::EndAtFold(VekBlendArc& arc, bool followsContacts) const {
  const bool isOnEdge = kind_->supports == VekBlendSupports::CurveSurface;
  if (kind_->toolType != VekConstantFilletToolType) return false;
  if (!isOnEdge && (!followsContacts || GetOzmLevel(configuration_, "VekExtrapolConnect::ComputeReconstructLimits") <
                                            VekOzmVersionLevel_ExtrapolConnect_CheckTwistOnContact))
    return false;
  arc.initRow = 1;  // beside the last section, which shows the way
  const std::vector<VekBlendTwistZone> folds =
      VekFindTwists(arc, *kind_->layout, VekBlendSides(recipe_.supports, recipe_.count), factory_->GetToleranceObject(),
                    configuration_);
  if (folds.empty()) return false;
  // Between surfaces, what is folded already goes on up to the end of its fold.
  const bool isInside = !isOnEdge && folds.front().start <= factory_->GetResolution();
  const double end = isInside ? folds.front().end : folds.front().start;
  if (end >= arc.GetLength()) return false;
  arc = arc.GetRange(0, end, factory_->GetToleranceObject().Epsg());
  return true;
}

// Cuts an arc that comes round to the other end of the blend, which is closed then. Returns whether it does.
bool VekExtrapolConnect::EndInRing(VekBlendArc& arc, double otherEnd) const {
  constexpr int kPerInterval = 8, kSteps = 50;
  const double least = factory_->GetToleranceObject().Epsg();
  double borders[2], farthest = 0;
  GetBorders(borders);
  std::vector<double> row(static_cast<size_t>(kind_->layout->size)), d1(row);
  const VekMathPoint ends[2] = {blend_.EvalPoint(blend_.CreateParam(otherEnd, borders[0])),
                                blend_.EvalPoint(blend_.CreateParam(otherEnd, borders[1]))};
  // How fast both contacts leave the other end: negative as long as they come nearer.
  const auto leaves = [&](double t) {
    double speed = 0;
    farthest = 0;
    arc.Eval(t, row.data(), d1.data());
    for (int i = 0; i < 2; ++i) {
      const size_t column = static_cast<size_t>(kind_->layout->contacts[GetContact(i)].point);
      const VekMathVector away = VekMathPoint(&row[column]) - ends[i];
      speed += away * VekMathVector(&d1[column]), farthest = std::max(farthest, away.Norm());
    }
    return speed;
  };
  double before = 0, low = leaves(0);
  for (int i = 0; i + 1 < arc.GetNumberOfRows(); ++i)
    for (int part = 1; part <= kPerInterval; ++part) {
      const double t = std::lerp(arc.GetParam(i), arc.GetParam(i + 1), double(part) / kPerInterval), high = leaves(t);
      if (low < 0 && high >= 0) {
        double nearest[2] = {before, t};
        for (int step = 0; step < kSteps && nearest[1] - nearest[0] > least; ++step) {
          const double middle = 0.5 * (nearest[0] + nearest[1]);
          nearest[leaves(middle) >= 0] = middle;
        }
        leaves(nearest[1]);
        if (farthest <= factory_->GetResolution()) {
          arc = arc.GetRange(0, nearest[1], least);
          return true;
        }
      }
      before = t, low = high;
    }
  return false;
}

// Returns whether it has grown. Geometry that refuses to grow stays as it is.
template <class Extrapolation>
static bool TryToGrow(Extrapolation&& extrapolation) {
  try {
    return extrapolation.Run() == 1;
  } catch (VekError::ThrowSmartPtr& error) {
    if (VekEndsTheRun(error.Get())) throw;
    Flush(error);
    return false;
  }
}

// Extends each support or spine that ends here by what is missing. One that is closed would run over itself.
bool VekExtrapolConnect::GrowSupports(const Section& from, double length) const {
  const std::unique_ptr<VekConnectComputer> computer = MakeComputer(recipe_.supports, nullptr);
  const VekBlendSides& sides = computer->GetSides();
  bool hasGrown = false;
  for (int i = 0; i < sides.GetNumber(); ++i) {
    const double *const x = from.x + sides.GetParam(i), *const way = from.way + sides.GetParam(i);
    // `speed`: a unit of the parameter is so long.
    const auto ends = [&](int k, double low, double high, double speed) {
      double behind[2];
      return way[k] != 0 && (way[k] > 0 ? high - x[k] : x[k] - low) * speed <= factory_->GetResolution() &&
             !FindBehindSeam(sides[i], k, way[k] > 0, x, behind);
    };
    if (auto* const curve = const_cast<VekCurve*>(sides[i].GetCurve())) {
      const VekCrvLimits most = curve->GetMaxLimits();
      const VekCrvParam at = curve->CreateParam(*x);
      if (!ends(0, most.GetLowParam(), most.GetHighParam(), curve->EvalFirstDeriv(at).Norm())) continue;
      const VekCrvLimits own = curve->GetLimits();
      hasGrown |= TryToGrow(VekExtrapolCurve(factory_, curve, at, length, way[0] > 0 ? 1 : -1, configuration_));
      if (i >= recipe_.count) curve->SetLimits(own);  // by them a spine tells how its blends stand beside its bends
    } else if (auto* const surface = const_cast<VekSurface*>(sides[i].GetSurface())) {
      double most[4];
      surface->GetMaxLimits().GetExtremities(most[0], most[1], most[2], most[3]);
      const VekSurParam at = surface->CreateParam(x[0], x[1]);
      VekMathVector tangents[2];
      surface->EvalFirstDeriv(at, tangents[0], tangents[1]);
      for (int k = 0; k < 2; ++k) {
        const double speed = tangents[k].Norm();
        if (!ends(k, most[k], most[2 + k], speed) || !(speed > 0)) continue;
        const auto side = static_cast<VekExtrapolSurface::VekSurfaceSide>(1 + 2 * k + (way[k] > 0));
        const double more = length / speed;
        hasGrown |= TryToGrow(VekExtrapolSurface(factory_, surface, &at, side,
                                                 k == 0 ? VekMathVector2D(more, 0) : VekMathVector2D(0, more), 0,
                                                 configuration_, VekExtrapolSurface::ParameterForm));
      }
    }
  }
  return hasGrown;
}

void VekExtrapolConnect::Append(VekBlendArc arc, const Section& from, bool atHighEnd) {
  const VekBlendLayout& layout = *kind_->layout;
  const int first = layout.contacts[GetContact(0)].point,
            second = layout.middle >= 0 ? layout.middle : layout.contacts[GetContact(1)].point;
  // The surface keeps its last row. Where the supports bend otherwise from there on, contacts may leap to another
  // speed. That makes the next interval wrong, which must be short then.
  constexpr double kSpeedShare = 0.2;    // of a wrong derivative times the interval's length
  constexpr double kBendShare = 0.0173;  // of a wrong second derivative times the square of that
  const double allowed = 0.02 * factory_->GetResolution();
  double speed = 0, bend = 0;
  for (int i = 0; i < 2; ++i) {
    const int column = layout.contacts[GetContact(i)].point;
    speed = std::max(speed, (VekMathVector(arc.d1[0] + column) - from.speeds[i]).Norm());
    bend = std::max(bend, (VekMathVector(arc.d2[0] + column) - from.bends[i]).Norm());
  }
  const double reach = std::min(allowed / (kSpeedShare * speed), std::sqrt(allowed / (kBendShare * bend)));
  if (reach < arc.GetParam(1)) arc.InsertRow(reach, 0);
  if (!atHighEnd) arc.Reverse();
  const double shift = atHighEnd ? from.param : from.param - arc.GetLength();
  for (int i = 0; i < arc.GetNumberOfRows(); ++i) arc.params.SetCoordAtPoint(i, 0, arc.GetParam(i) + shift);
  const int shared = atHighEnd ? 0 : arc.GetNumberOfRows() - 1;  // the surface has it
  auto* const ball = dynamic_cast<VekGenericFillet*>(blend_.GetBasicSurface());
  if (ball && layout.spine >= 0) {
    // On a closed spine the parameter runs on beyond the end.
    double *places, *d1, *d2;
    int count;
    ball->GetSpineData(places, d1, d2, count);
    const double turn = count > 0 ? places[atHighEnd ? count - 1 : 0] - arc.points[shared][layout.spine] : 0;
    delete[] places, delete[] d1, delete[] d2;
    for (int i = 0; i < arc.GetNumberOfRows() && std::fabs(turn) > factory_->GetResolution(); ++i)
      arc.points.SetCoordAtPoint(i, layout.spine, arc.points[i][layout.spine] + turn);
  }
  arc.RemoveRow(shared);

  // Contacts that end here go on.
  for (int i = 0; i < recipe_.count; ++i) {
    auto* const spline = dynamic_cast<VekPSpline*>(recipe_.contacts[i]);
    if (!spline || !recipe_.supports[i].surface || from.isAcross[i]) continue;
    const VekCrvLimits limits = spline->GetMaxLimits();
    if (std::fabs((atHighEnd ? limits.GetHighParam() : limits.GetLowParam()) - from.param) > factory_->GetResolution())
      continue;
    // They may reach a hair beyond the last section, and have the first new places already.
    VekBlendArc beyond = arc;
    const auto findNext = [&] { return atHighEnd ? 0 : beyond.GetNumberOfRows() - 1; };
    while (beyond.GetNumberOfRows() > 0 && beyond.GetParam(findNext()) >= limits.GetLowParam() &&
           beyond.GetParam(findNext()) <= limits.GetHighParam())
      beyond.RemoveRow(findNext());
    const int column = layout.contacts[i].param;
    if (beyond.GetNumberOfRows() > 0)
      spline->AddPoints(beyond.params, beyond.points, beyond.d1, beyond.d2, column, column + 1);
  }
  if (ball)
    ball->AppendData(arc.params, arc.points, arc.d1, arc.d2, first, second, layout.centre, layout.angle,
                     layout.spine.GetOrNone());
  else
    static_cast<VekGenericRuledSurface*>(blend_.GetBasicSurface())
        ->AppendData(arc.params, arc.points, arc.d1, arc.d2, first, second);
  blend_.Update();
}
