// Questions about pairs of folded sheets. The program `ducts` judges the same pairs by what follows from polygons.

#include <pelmora/factories/IntersectionFactories.h>
#include <pelmora/intersection/VekIntersectionSurSur.h>

#include "FoldedSheets.h"
#include "Questions.h"
#include "VekEdgeCurve.h"
#include "VekPCurve.h"
#include "VekSurface.h"

static void AskFoldedSheets(const Round& round) {
  round.Put("FoldedSheets", 2, [&](const Question& question, Answer& answer) {
    const FoldedPair pair(round.number + question.option * FoldedPair::kRounded);
    VekSurface *const first = MakeSurface(question.factory, pair.sheets[0]), *const second = MakeSurface(
                                                                                 question.factory, pair.sheets[1]);
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(question.factory, question.rules, first, second, VekSkillUnrun));
    if (question.isUsed) meeting->Run();
    answer << meeting->Run();
    std::vector<double> borders, curves;
    while (meeting->NextSurface()) {
      short *senses, n1, n2;
      const VekListPtrVekEdgeCurve chain = meeting->GetSurfaceBoundaries(&senses, &n1, &n2);
      double& border = borders.emplace_back();
      for (int i = 1; i <= chain.Size(); ++i)
        if (chain[i]) border += MeasureLength(*chain[i]);
    }
    while (meeting->NextCurve())
      if (const VekPCurve* const curve = meeting->GetPCurve(0)) curves.push_back(MeasureLength(*curve));
    answer.AddSorted(borders).AddSorted(curves);
  });
}

int main(int count, char** arguments) { return AskAll(count, arguments, {AskFoldedSheets}); }
