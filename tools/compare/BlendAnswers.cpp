#include "BlendAnswers.h"

#include <pelmora/blend/VekConnect.h>
#include <pelmora/blend/VekConnectPieceCx2.h>
#include <pelmora/blend/VekConnectTool.h>
#include <pelmora/extension/VekExtrapolSurface.h>

#include <algorithm>
#include <cmath>
#include <numeric>

#include "Questions.h"
#include "VekCurve.h"
#include "VekIPGMConnectTool.h"
#include "VekOzmItfProtectedServices.h"
#include "VekPLine.h"
#include "VekSurface.h"

ToolInterface::ToolInterface(VekConnectTool& tool)
    : itf_(static_cast<VekIPGMConnectTool*>(
          VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep))) {}

ToolInterface::~ToolInterface() { itf_->Release(); }

namespace {

// Measures how wide a blend is: the mean over its length, that of both sides together.
class WidthMeter {
 public:
  // `direction`: the parameter that runs across, 1 = u.
  WidthMeter(const VekSurface& blend, int direction) : blend_(blend), direction_(direction) {
    constexpr int kStretches = 32, kHalvings = 8;
    Section last = EvalSection(0);
    for (int i = 1; i <= kStretches; ++i) {
      const Section next = EvalSection(double(i) / kStretches);
      AddStretch(last, next, kHalvings);
      last = next;
    }
  }
  double GetMean() const { return way_ > 0 ? area_ / way_ : 0; }

 private:
  struct Section {
    double along;  // from 0 to 1
    VekMathPoint sides[2];
    double GetWidth() const { return sides[0].DistanceTo(sides[1]); }
    double GetWayTo(const Section& next) const {
      return sides[0].DistanceTo(next.sides[0]) + sides[1].DistanceTo(next.sides[1]);
    }
    double GetAreaTo(const Section& next) const { return GetWayTo(next) * (GetWidth() + next.GetWidth()) / 2; }
  };
  Section EvalSection(double along) const {
    Section section{along, {}};
    for (const int k : {0, 1})
      section.sides[k] =
          blend_.EvalPoint(direction_ == 1 ? GetParamAt(blend_, k, along) : GetParamAt(blend_, along, k));
    return section;
  }
  // Halves a stretch on which the width changes unevenly: how evenly the parameters run must not matter.
  void AddStretch(const Section& from, const Section& to, int halvings) {
    static const double kExact = 0.001_mm;
    const Section middle = EvalSection((from.along + to.along) / 2);
    const double way = from.GetWayTo(middle) + middle.GetWayTo(to),
                 area = from.GetAreaTo(middle) + middle.GetAreaTo(to);
    if (halvings == 0 || std::fabs(area - from.GetAreaTo(to)) <= kExact * way) {
      way_ += way, area_ += area;
      return;
    }
    AddStretch(from, middle, halvings - 1), AddStretch(middle, to, halvings - 1);
  }

  const VekSurface& blend_;
  const int direction_;
  double way_ = 0, area_ = 0;
};

}  // namespace

// Whether more than two pieces end in one section, or nearly: there branches of the blend cross. Or there is a short
// gap between two of them: there a section just touches a support.
static bool DoBranchesMeet(VekConnect& blend) {
  const double near = 0.2_mm, same = 0.01_mm;
  std::vector<VekMathPoint> ends[2];
  for (blend.Beginning(); blend.Next();) {
    VekConnectPieceCx2& piece = *blend.GetPiece();
    const VekCurve* const guides[] = {piece.GetGuide(0), piece.GetGuide(1)};
    if (!guides[0] || !guides[1]) continue;
    for (const int i : {0, 1}) {
      VekCrvParam start, end;
      int sense;
      piece.GetSupportCurveLimits(start, end, sense, i);
      ends[i].push_back(guides[i]->EvalPoint(start)), ends[i].push_back(guides[i]->EvalPoint(end));
    }
  }
  for (size_t k = 0; k < ends[0].size(); ++k) {
    int others = 0;
    bool isGap = false;
    for (size_t n = 0; n < ends[0].size(); ++n) {
      const double apart = std::max(ends[0][k].DistanceTo(ends[0][n]), ends[1][k].DistanceTo(ends[1][n]));
      if (n != k && apart <= near) ++others, isGap = apart > same;
    }
    if ((others > 1 || isGap) && ends[0][k].DistanceTo(ends[1][k]) > near) return true;
  }
  return false;
}

// Whether a contact turns sharply inside a piece. Blends are cut at corners: so two branches would cross there, on a
// border of a support, if that were not off by a hair.
static bool TurnsBeforeCrossing(VekConnect& blend) {
  constexpr int kSteps = 1000;
  constexpr double kSharp = 0.3;
  for (blend.Beginning(); blend.Next();)
    for (const int i : {0, 1}) {
      const VekCurve* const contact = blend.GetPiece()->GetGuide(i);
      if (!contact) continue;
      VekCrvParam start, end;
      int sense;
      blend.GetPiece()->GetSupportCurveLimits(start, end, sense, i);
      VekMathVector last;
      for (int k = 0; k <= kSteps; ++k) {
        const double at = std::lerp(start.GetParam(), end.GetParam(), double(k) / kSteps);
        const VekMathVector way = contact->EvalFirstDeriv(contact->CreateParam(at));
        if (k > 0 && (last ^ way).Norm() > std::sin(kSharp) * last.Norm() * way.Norm()) return true;
        last = way;
      }
    }
  return false;
}

// Where a blend ends because its sections just touch a support, a hair moves its end by as much as a circle of its size
// stays within a hair.
static void AddLengths(std::vector<double> lengths, Answer& answer) {
  static const double kMove = 0.05_mm;
  if (!Description::Get().Has("nurbs")) return void(answer.AddPieces(lengths));
  std::sort(lengths.begin(), lengths.end());
  const double sum = std::accumulate(lengths.begin(), lengths.end(), 0.);
  const auto add = [&](double length, double move) {
    length > 0 ? answer.AddAbout(length, move / length) : answer << length;
  };
  add(sum, kMove * static_cast<double>(lengths.size()));
  answer << "[" << lengths.size();
  for (const double length : lengths) add(length, kMove);
  answer << "]";
}

void AnswerPieces(VekConnect& blend, Answer& answer, int first, int second) {
  std::vector<double> lengths[2], widths;
  std::vector<std::string> kinds;
  int closed = 0;
  answer << blend.Run();
  // Copies that are off by a hair pass each other there.
  if (Description::Get().Has("nurbs") && (DoBranchesMeet(blend) || TurnsBeforeCrossing(blend)) && answer.IsLeftOut())
    return;
  for (blend.Beginning(); blend.Next();) {
    VekConnectPieceCx2& piece = *blend.GetPiece();
    const int along = piece.GetGuide(0) ? 0 : 1;  // the other contact may be a point
    VekCrvParam start, end;
    int side, orientation = 0, direction, sense;
    piece.GetSupportCurveLimits(start, end, side, along);
    VekSurface* surface = nullptr;
    VekGeometry* borders[4] = {};
    piece.CreateSurface(surface, orientation, start, end, along, 15, borders, first, second);
    if (!surface) {
      kinds.push_back("null");
      continue;
    }
    // Between copies that are off by a hair it may just not be a known shape.
    kinds.push_back(Description::Get().Has("nurbs") ? "* " : surface->GetBasicSurface()->IsA() + std::string(" "));
    for (const int i : {0, 1}) {
      const auto* const border = dynamic_cast<const VekCurve*>(borders[i]);
      lengths[i].push_back(border ? MeasureLength(*border) : 0);
    }
    for (VekGeometry* const* pair : {borders, borders + 2}) {  // contacts, and ends: in no order
      std::string names[2];
      for (const int i : {0, 1}) names[i] = std::string("/") + (pair[i] ? pair[i]->IsA() : "null");
      std::sort(names, names + 2);
      kinds.back() += names[0] + names[1];
    }
    closed += piece.HasCoincidentPoints();
    piece.GetConnectSurfaceDirection(direction, sense, first, second);
    widths.push_back(WidthMeter(*surface, direction).GetMean());
  }
  std::sort(kinds.begin(), kinds.end());
  // Where a section is half a turn its piece may have no surface. How much that is depends on where supports begin, and
  // a hair makes the section possible.
  if ((Description::Get().Has("seam") || Description::Get().Has("nurbs")) &&
      std::count(kinds.begin(), kinds.end(), "null") && answer.IsLeftOut())
    return;
  answer << "[" << blend.GetNumberOfResults() << "]";
  for (const int i : {0, 1}) AddLengths(lengths[i], answer);
  answer << "[";
  for (const std::string& kind : kinds) answer << kind.c_str();
  answer << closed;
  answer.AddSorted(widths) << "]";
}

void AnswerContacts(VekConnect& blend, int support, Answer& answer) {
  std::vector<double> lengths;
  answer << blend.Run() << "[" << blend.GetNumberOfResults() << "]";
  for (blend.Beginning(); blend.Next();) {
    const VekCurve* const contact = blend.GetPiece()->GetGuide(support);
    VekCrvParam start, end;
    int orientation;
    if (!contact) continue;  // a point
    blend.GetPiece()->GetSupportCurveLimits(start, end, orientation, support);
    lengths.push_back(MeasureLength(*contact, start.GetParam(), end.GetParam()));
  }
  answer.AddPieces(lengths);
}

VekSurface* MakeMiddle(VekConnectPieceCx2& piece, bool& alongV) {
  const int support = piece.GetGuide(0) ? 0 : 1;
  VekCrvParam start, end;
  int orientation = 0, direction;
  piece.GetSupportCurveLimits(start, end, orientation, support);
  const double low = start.GetParam(), length = end.GetParam() - low;
  start.SetParam(low + 0.4 * length), end.SetParam(low + 0.6 * length);
  VekSurface* surface = nullptr;
  piece.CreateSurface(surface, orientation, start, end, support, 0, nullptr);
  if (!surface) return nullptr;
  piece.GetConnectSurfaceDirection(direction, orientation);
  alongV = direction == 1;
  return surface;
}

// Of the line through the middle.
static double MeasureAlong(VekSurface& surface, bool alongV) {
  const VekSurParam from = alongV ? GetParamAt(surface, 0.5, 0) : GetParamAt(surface, 0, 0.5),
                    to = alongV ? GetParamAt(surface, 0.5, 1) : GetParamAt(surface, 1, 0.5);
  return MeasureLength(*surface.GetFactory()->CreatePLine(from, to, &surface));
}

double Grow(VekSurface* surface, bool alongV, VekSoftwareConfiguration* rules) {
  surface->SetLimits(surface->GetMaxLimits());
  const double more = 3 * MeasureAlong(*surface, alongV);
  for (const bool isHigh : {false, true}) {
    const VekSurLimits limits = surface->GetMaxLimits();
    const VekSurParam from = isHigh ? limits.GetHigh() : limits.GetLow();
    const auto side = static_cast<VekExtrapolSurface::VekSurfaceSide>(1 + 2 * alongV + isHigh);
    // How fast its parameters run depends on the supports.
    VekMathVector tangents[2];
    surface->EvalFirstDeriv(alongV ? GetParamAt(*surface, 0.5, isHigh) : GetParamAt(*surface, isHigh, 0.5), tangents[0],
                            tangents[1]);
    const double way = (isHigh ? more : -more) / tangents[alongV].Norm();
    VekExtrapolSurface(surface->GetFactory(), surface, &from, side,
                       alongV ? VekMathVector2D(0, way) : VekMathVector2D(way, 0), 0, rules,
                       VekExtrapolSurface::ParameterForm)
        .Run();
  }
  surface->SetLimits(surface->GetMaxLimits());
  return MeasureAlong(*surface, alongV);
}

double GrowMiddle(VekConnectPieceCx2& piece, VekSoftwareConfiguration* rules) {
  bool alongV = false;
  VekSurface* const surface = MakeMiddle(piece, alongV);
  return surface ? Grow(surface, alongV, rules) : 0;
}

void AnswerGrowth(std::vector<double> lengths, Answer& answer) {
  constexpr double kShare = 0.01;
  std::sort(lengths.begin(), lengths.end());
  answer << "[" << lengths.size();
  for (const double length : lengths) answer.AddAbout(length, kShare);
  answer << "]";
}
