#pragma once

#include <array>
#include <functional>
#include <vector>

// Solutions of one equation fewer than there are unknowns, inside a box: Newton's method from random places, each time
// with one unknown that stays. `f` answers false where it is not defined.
std::vector<std::vector<double>> SolveFromRandomPlaces(const std::vector<std::array<double, 2>>& box, int trials,
                                                       const std::function<bool(const double* x, double* f)>& f);
