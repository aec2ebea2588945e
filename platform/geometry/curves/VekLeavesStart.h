#pragma once

// Whether a line leads away from its start anywhere: else it is a point. `eval(share)` gives its places, from 0 to 1.
// They are looked at at uneven distances, because a flower leads back to its middle with every petal.
template <class Eval>
bool VekLeavesStart(double resolution, const Eval& eval) {
  const auto start = eval(0.);
  for (const double share : {0.4713, 1., 0.2437, 0.7621, 0.1271, 0.8893, 0.3889, 0.6367})
    if (start.DistanceTo(eval(share)) > resolution) return true;
  return false;
}
