// Distances from imported cylinders, cones, balls and rings: those of the exact shapes.

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekDistanceSurSurCx2.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/intersection/VekShapeTwin.h"

// False where neither surface is such a shape.
bool VekDistanceSurSurCx2::SearchTwins() {
  const double resolution = GetModelTolerance().Resolution();
  const auto twins = VekShapeTwin::FindPair(GetFactory(), surfaces_, limits_);
  const VekSurface* exact[2];
  // These pointers are borrowed, so the twins must live until the inner search is done.
  for (const size_t s : {0, 1}) exact[s] = twins[s] ? twins[s]->Get() : surfaces_[s];
  if (!twins[0] && !twins[1]) return false;
  VekDistanceSurSurCx2 search(GetFactory(), configuration_.Get(), exact[0], exact[1], type_);
  // Only a surface without a twin gets its limits here.
  for (const size_t s : {0, 1})
    if (!twins[s]) search.SetLimits(exact[s], limits_[s]);
  // Loosened because distances on the originals differ slightly from those on the twins: a bound
  // of 10 with a resolution of 0.001 becomes 10.002. The true bound is applied at the end, to the
  // final places.
  if (hasBound_) search.SetMaxDistance(std::sqrt(squareBound_) + 2 * resolution);
  search.RunOperator();
  std::copy_n(limits_, 2, searched_);
  FindCreases();
  for (size_t i = 0; i < search.places_.size(); ++i) {
    VekSurSurPlaces places = search.places_[i];
    // x holds u and v of the first surface, then of the second. Only the pairs belonging to a twin
    // are translated.
    for (const size_t s : {0, 1})
      if (twins[s]) twins[s]->Translate(search.places_[i].x + 2 * s, places.x + 2 * s);
    const auto at = [&](int s, const VekSurSurPlaces& some) { return EvalPoint(s, some.x + 2 * s); };
    places.squareDistance = at(0, places).SquareDistanceTo(at(1, places));
    // Rounding moves the places a little, except where others are as good.
    VekSurSurPlaces moved = places;
    Descend(moved, VekMathVector(), nullptr);
    const double way = std::max(at(0, places).DistanceTo(at(0, moved)), at(1, places).DistanceTo(at(1, moved)));
    const bool meet = WantsLeast() && moved.squareDistance <= GetModelTolerance().SquareEpsg();
    // A resolution of 0.001 admits a slide of 0.0004 at both ends, but a longer one only if the
    // surfaces meet there.
    if (way <= resolution || meet) places = moved;
    if (!hasBound_ || places.squareDistance <= squareBound_) AddSolution(places, search.solutions_[i].dimension);
  }
  return true;
}
