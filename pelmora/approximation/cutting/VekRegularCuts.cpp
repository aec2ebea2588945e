#include "VekRegularCuts.h"

#include "VekKnotVector.h"

std::vector<double> VekFindRegularCuts(const VekKnotVector& knots, int continuity, double low, double high,
                                       double epsg) {
  std::vector<double> cuts;
  for (int rank = 1; rank <= knots.GetNumberOfKnots(); ++rank)
    if (rank == 1 || rank == knots.GetNumberOfKnots() ||
        knots.GetDegree() - knots.GetKnotMultiplicity(rank) < continuity)
      cuts.push_back(knots.GetKnots()[rank - 1]);
  while (cuts.size() > 2 && cuts[1] <= low + epsg) cuts.erase(cuts.begin());
  while (cuts.size() > 2 && cuts[cuts.size() - 2] >= high - epsg) cuts.pop_back();
  return cuts;
}
