// Questions about pairs of folded sheets. The program `ducts` judges the same pairs by what follows from polygons.

#include <pelmora/factories/IntersectionFactories.h>
#include <pelmora/intersection/VekIntersectionSurSur.h>

#include <algorithm>
#include <cmath>
#include <utility>

#include "FoldedSheets.h"
#include "Questions.h"
#include "VekEdgeCurve.h"
#include "VekPCurve.h"
#include "VekSurface.h"

// What the border of a region encloses in the parameters of a surface. They are lengths along both sides of a sheet.
static double GetArea(VekIntersectionSurSur& meeting, VekSurface* surface) {
  constexpr int kSteps = 1024;  // a border may have corners anywhere
  short *senses, sense;
  const VekListPtrVekPCurve border = meeting.GetSurfaceBoundaries(surface, &senses, &sense);
  double area = 0;
  for (int i = 1; i <= border.Size(); ++i) {
    if (!border[i]) continue;
    VekSurParam last, next;
    const VekCrvLimits limits = border[i]->GetLimits();
    border[i]->GetSurParam(limits.GetLow(), last);
    for (int k = 1; k <= kSteps; ++k, last = next) {
      const double at = std::lerp(limits.GetLowParam(), limits.GetHighParam(), double(k) / kSteps);
      border[i]->GetSurParam(border[i]->CreateParam(at), next);
      area += senses[i - 1] * (last.GetParamU() * next.GetParamV() - last.GetParamV() * next.GetParamU()) / 2;
    }
  }
  return std::fabs(area) / (GetPace(*surface) * GetPace(*surface));
}

static void AskFoldedSheets(const Round& round) {
  VekSurface* sheets[2][2];  // with sharp and with rounded folds
  // Where arcs end, lines of contact have no clear end, and sides that end at a wall may be typed too far from it.
  bool haveClearLines[2];
  for (const int isRounded : {0, 1}) {
    const FoldedPair pair(round.number + isRounded * FoldedPair::kRounded);
    haveClearLines[isRounded] = !isRounded && pair.decimals > 3;
    for (const int k : {0, 1}) sheets[isRounded][k] = round.Describe(MakeSurface(round.sketches, pair.sheets[k]));
  }
  round.Put("FoldedSheets", 2, [&](const Question& question, Answer& answer) {
    VekSurface* const drawn = sheets[question.option][0];  // the other one may differ by a few typed decimals
    const auto [first, second] = InOrder(sheets[question.option][0], sheets[question.option][1]);
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(question.factory, question.rules, first, second, VekSkillUnrun));
    if (question.isUsed) meeting->Run();
    answer << meeting->Run();
    std::vector<double> borders;
    double area = 0, length = 0;  // of curves, which may come in more pieces or in fewer
    while (meeting->NextSurface()) {
      area += GetArea(*meeting, drawn);
      short *senses, n1, n2;
      const VekListPtrVekEdgeCurve chain = meeting->GetSurfaceBoundaries(&senses, &n1, &n2);
      double& border = borders.emplace_back();
      for (int i = 1; i <= chain.Size(); ++i)
        if (chain[i]) border += MeasureLength(*chain[i]);
    }
    while (meeting->NextCurve())
      if (const VekPCurve* const curve = meeting->GetPCurve(first == drawn ? 0 : 1)) length += MeasureLength(*curve);
    answer.AddAbout(area, 1e-4) << "[" << borders.size();  // a long border may lie a resolution beside another one
    std::sort(borders.begin(), borders.end());
    for (const double border : borders) haveClearLines[question.option] ? answer << border : answer.AddOpen(border);
    answer << "]";
    answer << (length > 1_mm);
    haveClearLines[question.option] ? answer << length : answer.AddOpen(length);
  });
}

int main(int count, char** arguments) { return AskAll(count, arguments, {AskFoldedSheets}); }
