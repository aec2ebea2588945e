/*
 * Trims two blend results where they meet and their outer pieces run back, so that both stop at a
 * crossing of their contact curves. For a pairing of ends, the turned-back pieces are counted from
 * outside in, and the outermost pieces must share an end point. The contact curves of the first
 * pieces behind them are then intersected, and the crossing nearest to that shared point becomes
 * the cut. Pieces are replaced or erased only once a crossing is known. A separate function reads
 * a number from the environment.
 */
#include "pelmora/blend/VekParallelUtilities.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <memory>
#include <optional>
#include <vector>

#include "VekConnectCx2.h"
#include "VekContactPiece.h"
#include "VekGeoFactory.h"
#include "VekGetEnv.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekConnectPieceCx2.h"
#include "pelmora/factories/BlendFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionPCrvPCrv.h"

namespace {

constexpr int kOnSurface = 1;  // the support

// Null when the guide on the support is missing or is no VekPCurve; End then does not count the
// piece as sound.
const VekPCurve* GetContact(const VekConnectPieceCx2& piece) {
  return dynamic_cast<const VekPCurve*>(piece.GetGuide(kOnSurface));
}

// Also of a piece that rests on one place, and has no contact curve.
VekMathPoint EvalEnd(const VekConnectPieceCx2& piece, bool atEnd) {
  std::vector<double> rows[2];
  // GetEndPoints gets bare pointers, so both rows need their full size beforehand.
  for (std::vector<double>& row : rows) row.resize(static_cast<size_t>(piece.GetDimension()));
  piece.GetEndPoints(rows[0].data(), rows[1].data());
  return VekMathPoint(&rows[atEnd][size_t(VekContactPiece::kCrvSur.contacts[kOnSurface].point)]);
}

// One end of a parallel: the pieces there that run back, and the first one that does not.
struct End {
  End(VekConnectCx2& blend, bool atEnd) : blend(blend), atEnd(atEnd) {
    const auto& pieces = blend.GetPieces();
    const int count = static_cast<int>(pieces.size());
    while (removed < count && Get(removed).IsTurnedBack()) ++removed;
    // With no pieces, or only turned-back ones, removed equals count and Get would be out of
    // range: hence the order of the tests.
    isSound = removed < count && GetContact(Get(removed));
  }
  VekConnectPieceCx2& Get(int fromEnd) const {
    const auto& pieces = blend.GetPieces();
    return *pieces[atEnd ? pieces.size() - 1 - size_t(fromEnd) : size_t(fromEnd)];
  }
  // Returns which end of a piece is nearer to a place.
  static bool FindEnd(const VekConnectPieceCx2& piece, const VekMathPoint& place) {
    return EvalEnd(piece, true).DistanceTo(place) < EvalEnd(piece, false).DistanceTo(place);
  }
  // Cuts the first sound piece at a place of its track, and keeps the part behind it.
  void CutAt(double track, const VekMathPoint& meeting) {
    const bool cutsEnd = FindEnd(Get(removed), removed > 0 ? FindInnerEnd(meeting) : meeting);
    // The side towards the bend goes. With a length of 10 and a track of 7, 0 to 7 stays if the
    // piece's end faces the bend, else 7 to 10.
    std::unique_ptr<VekConnectPieceCx2> part =
        Get(removed).CreatePart(cutsEnd ? 0 : track, cutsEnd ? track : Get(removed).GetLength());
    auto& pieces = blend.GetPieces();
    // Before erasing, while the index still counts the removed pieces. Of five pieces with two
    // turned back at the end, slot 2 takes the part, and slots 3 and 4 go.
    pieces[atEnd ? pieces.size() - 1 - size_t(removed) : size_t(removed)] = std::move(part);
    const auto first = atEnd ? pieces.end() - removed : pieces.begin();
    pieces.erase(first, first + removed);
  }
  // Pieces may run either way, so each is entered at the end nearer to the last place and left at
  // the other.
  VekMathPoint FindInnerEnd(const VekMathPoint& meeting) const {
    VekMathPoint place = meeting;
    for (int i = 0; i < removed; ++i) place = EvalEnd(Get(i), !FindEnd(Get(i), place));
    return place;
  }

  VekConnectCx2& blend;
  const bool atEnd;
  int removed = 0;
  bool isSound;
};

}  // namespace

int VekParallelUtilities::SmoothenConnectPieces(VekConnect* first, VekConnect* second, const VekTolerance& tolerance) {
  auto *const a = dynamic_cast<VekConnectCx2*>(first), *const b = dynamic_cast<VekConnectCx2*>(second);
  if (!a || !b) return VekOzmnull(), E_FAIL;
  if (a == b) return E_FAIL;
  for (const bool atEndOfA : {true, false})
    for (const bool atEndOfB : {false, true}) {
      End ends[2] = {{*a, atEndOfA}, {*b, atEndOfB}};
      if (!ends[0].isSound || !ends[1].isSound || ends[0].removed + ends[1].removed == 0) continue;
      std::optional<VekMathPoint> meeting;
      for (const bool endA : {true, false})
        for (const bool endB : {true, false})
          if (const VekMathPoint place = EvalEnd(ends[0].Get(0), endA);
              place.DistanceTo(EvalEnd(ends[1].Get(0), endB)) <= tolerance.Resolution())
            meeting = place;
      if (!meeting) continue;
      const VekConnectPieceCx2* const sound[2] = {&ends[0].Get(ends[0].removed), &ends[1].Get(ends[1].removed)};
      const VekPCurve* const contacts[2] = {GetContact(*sound[0]), GetContact(*sound[1])};
      // Ends the whole call, while the other tests in the loop go on to the next pairing of ends.
      if (contacts[0]->GetSurface() != contacts[1]->GetSurface()) return E_FAIL;
      const std::unique_ptr<VekIntersectionPCrvPCrv> crossing(
          VekCreateIntersection(a->GetFactory()->GetImplicitFactory(), a->GetSoftwareConfiguration(), contacts[0],
                                contacts[1], VekSkillRunNow));
      // Of several, the one nearest to the bend.
      double tracks[2], nearest = std::numeric_limits<double>::infinity();
      for (crossing->BeginningPoint(); crossing->NextPoint();) {
        VekCrvParam on[2];
        for (int i = 0; i < 2; ++i) crossing->GetCurveParam(contacts[i], on[i]);
        const double distance = contacts[0]->EvalPoint(on[0]).DistanceTo(*meeting);
        if (distance >= nearest) continue;
        nearest = distance;
        for (int i = 0; i < 2; ++i) sound[i]->ReportCI(kOnSurface, on[i], tracks[i]);
      }
      // Without a crossing the tracks were never set.
      if (std::isinf(nearest)) continue;
      for (int i = 0; i < 2; ++i) ends[i].CutAt(tracks[i], *meeting);
      return S_OK;
    }
  // Also reached when no piece runs back, so E_FAIL may just mean that there was nothing to trim.
  return E_FAIL;
}

// Unset or non-numeric text gives 0, "4" gives 4.
int GetMultiProcEnv() {
  const char* const wanted = VekGetEnv("JYT_MULTIPROC_FILLET");
  return wanted ? std::atoi(wanted) : 0;
}
