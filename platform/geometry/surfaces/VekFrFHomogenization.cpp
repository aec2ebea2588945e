/*
 * Compute goes over the objects twice, and Form lets it treat both kinds alike. The first pass
 * gives each the domain of the first object and the highest degree, and collects the inner knots
 * with the largest multiplicity found. The second inserts this merged list into all of them, which
 * can begin only when the list is complete.
 */
#include "VekFrFHomogenization.h"

#include <algorithm>
#include <cmath>

#include "VekFrFNurbsBipar.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekKnotVector.h"
#include "VekReportIf.h"

VekFrFHomogenization::VekFrFHomogenization(VekFrFNurbsMultiForm* a, VekFrFNurbsMultiForm* b, VekSkillValue skill)
    : forms_{a, b} {
  // Otherwise nothing happens until Compute is called, which leaves time for SetTolerance; a run
  // from here uses the default of 1e-9.
  if (skill == VekSkillRunNow) Compute();
}

VekFrFHomogenization::VekFrFHomogenization(VekFrFNurbsBipar** bipars, int n, int direction, VekSkillValue skill)
    : bipars_(bipars, bipars + n), direction_(direction) {
  if (skill == VekSkillRunNow) Compute();
}

namespace {

struct Knot {
  double value;
  int multiplicity;
};

// One object of either kind, as the work needs it.
struct Form {
  VekFrFNurbsMultiForm* form;
  VekFrFNurbsBipar* bipar;
  int direction;

  const VekKnotVector& Knots() const {
    return form ? *form->GetKnotVector() : direction == 1 ? *bipar->GetKnotVectorU() : *bipar->GetKnotVectorV();
  }
  void Stretch(double low, double high) const {
    const VekKnotVector& knots = Knots();
    const double first = knots.GetKnots()[0], last = knots.GetKnots()[knots.GetNumberOfArcs()];
    if (first == low && last == high) return;
    if (form) {
      form->ChangeParametricSpace(low, high);
      return;
    }
    // This sends first to low and last to high. From 2..4 to 0..1 the factor is 0.5 and the shift
    // -1.
    const double factor = (high - low) / (last - first), shift = low - factor * first;
    direction == 1 ? bipar->ChangeParametricSpaceU(factor, shift) : bipar->ChangeParametricSpaceV(factor, shift);
  }
  void Raise(int by) const { form ? form->IncreaseDegree(by) : bipar->IncreaseDegree(by, direction); }
  void Insert(const std::vector<double>& values, const std::vector<int>& multiplicities, double epsilon) const {
    const int n = static_cast<int>(values.size());
    if (form)
      form->MultipleKnotInsertion(values.data(), multiplicities.data(), n, epsilon);
    else
      bipar->MultipleKnotInsertion(values.data(), multiplicities.data(), n, direction, epsilon);
  }
};

}  // namespace

int VekFrFHomogenization::Compute(int) {
  std::vector<Form> all;
  for (VekFrFNurbsMultiForm* const form : forms_)
    if (form) all.push_back({form, nullptr, 1});
  for (VekFrFNurbsBipar* const bipar : bipars_)
    if (bipar) all.push_back({nullptr, bipar, direction_});
  // A single surface is accepted, but a pair of forms needs both.
  if (VekReportIf(all.empty() || (bipars_.empty() && all.size() < 2))) return 1;
  const double low = all[0].Knots().GetKnots()[0], high = all[0].Knots().GetKnots()[all[0].Knots().GetNumberOfArcs()];
  int degree = 0;
  for (const Form& form : all) degree = std::max(degree, form.Knots().GetDegree());
  std::vector<Knot> merged;
  const double epsilon = tolerance_ * (high - low);
  for (const Form& form : all) {
    form.Stretch(low, high);
    // Has to come before the inner knots are read: raising the degree raises multiplicities, too,
    // so a simple knot of degree 2 is double in degree 3.
    form.Raise(degree - form.Knots().GetDegree());
    const VekKnotVector& knots = form.Knots();
    for (int k = 2; k < knots.GetNumberOfKnots(); ++k) {
      const Knot knot{knots.GetKnots()[k - 1], knots.GetKnotMultiplicity(k)};
      // The value found first stands for all within epsilon of it. On a domain from 0 to 10 with a
      // tolerance of 1e-9, epsilon is 1e-8.
      const auto near = std::find_if(merged.begin(), merged.end(),
                                     [&](const Knot& other) { return std::fabs(other.value - knot.value) <= epsilon; });
      if (near == merged.end())
        merged.push_back(knot);
      else
        near->multiplicity = std::max(near->multiplicity, knot.multiplicity);
    }
  }
  std::sort(merged.begin(), merged.end(), [](const Knot& a, const Knot& b) { return a.value < b.value; });
  std::vector<double> values;
  std::vector<int> multiplicities;
  for (const Knot& knot : merged) values.push_back(knot.value), multiplicities.push_back(knot.multiplicity);
  for (const Form& form : all) form.Insert(values, multiplicities, epsilon);
  return 0;
}
