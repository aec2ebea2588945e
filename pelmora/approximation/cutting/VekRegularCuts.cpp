/*
 * Selects the knots at which a spline is cut, and drops pieces beyond a range by removing cuts
 * from either end while more than two are left.
 */
#include "VekRegularCuts.h"

#include "VekKnotVector.h"

std::vector<double> VekFindRegularCuts(const VekKnotVector& knots, int continuity, double low, double high,
                                       double epsg) {
  std::vector<double> cuts;
  // Degree 5 with multiplicity 3 leaves continuity 2: a cut when 3 is asked for, none for 2.
  for (int rank = 1; rank <= knots.GetNumberOfKnots(); ++rank)
    if (rank == 1 || rank == knots.GetNumberOfKnots() ||
        knots.GetDegree() - knots.GetKnotMultiplicity(rank) < continuity)
      cuts.push_back(knots.GetKnots()[rank - 1]);
  VekTrimRegularCuts(cuts, low, high, epsg);
  return cuts;
}

void VekTrimRegularCuts(std::vector<double>& cuts, double low, double high, double epsg) {
  while (cuts.size() > 2 && cuts[1] <= low + epsg) cuts.erase(cuts.begin());
  while (cuts.size() > 2 && cuts[cuts.size() - 2] >= high - epsg) cuts.pop_back();
}
