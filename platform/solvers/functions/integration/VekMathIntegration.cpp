#include "VekMathIntegration.h"

#include <algorithm>
#include <cmath>

#include "VekMathDiagnostic.h"
#include "VekMathFunctionX.h"
#include "VekMathIntegrationFunctionX.h"
#include "VekMathInterruption.h"
#include "VekMathSmallArray.h"

namespace {

// Gauss's rule of 7 points inside Kronrod's of 15: abscissae from the outside in, the odd ones being Gauss's.
constexpr double kAbscissae[8] = {0.991455371120812639206854697526329, 0.949107912342758524526189684047851,
                                  0.864864423359769072789712788640926, 0.741531185599394439863864773280788,
                                  0.586087235467691130294144691693013, 0.405845151377397166906606412076961,
                                  0.207784955007898467600689403773245, 0.0};
constexpr double kKronrod[8] = {0.022935322010529224963732008058970, 0.063092092629978553290700663189204,
                                0.104790010322250183839876322541518, 0.140653259715525918745189590510238,
                                0.169004726639267902826583426598550, 0.190350578064785409913256402421014,
                                0.204432940075298892414161999234649, 0.209482141084727828012999174891714};
constexpr double kGauss[4] = {0.129484966168869693270611432679082, 0.279705391489276667901467771423780,
                              0.381830050505118944950369775488975, 0.417959183673469387755102040816327};

// The difference of the two rules sees only the part of degree 14 of an even integrand. These weights see that of
// degree 12, in the same unit: both vanish by chance together far more seldom.
constexpr double kWitness[8] = {0.067173923226709842, -0.17265535675841698, 0.20852757513127218,  -0.16663815961519698,
                                0.063184260604488299, 0.065191671582687336, -0.16887038937628601, 0.20817295040948458};
constexpr double kDecay = 0.3;  // from degree 12 to 14, of integrands that the rules take well

// For integrands that never settle. Each panel that does allows some more, so that any number of waves is integrated.
constexpr int kMaxPanels = 4000, kMoreForEach = 4;

// Kronrod's rule, for the integrand and its absolute value, and the error of Gauss's, on 15 samples that lie `step`
// apart in memory.
struct Rules {
  double kronrod, size, error;
  Rules(const double* f, int step) {
    const double middle = f[7 * step];
    kronrod = kKronrod[7] * middle, size = kKronrod[7] * std::fabs(middle);
    double gauss = kGauss[3] * middle, witness = kWitness[7] * middle;
    for (int k = 0; k < 7; ++k) {
      const double left = f[k * step], right = f[(14 - k) * step], sum = left + right;
      kronrod += kKronrod[k] * sum, size += kKronrod[k] * (std::fabs(left) + std::fabs(right));
      witness += kWitness[k] * sum;
      if (k % 2) gauss += kGauss[k / 2] * sum;
    }
    error = std::max(std::fabs(kronrod - gauss), kDecay * std::fabs(witness));
  }
  double GetSpread(const double* f, int step) const {  // the mean distance from the mean
    const double mean = 0.5 * kronrod;
    double spread = kKronrod[7] * std::fabs(f[7 * step] - mean);
    for (int k = 0; k < 7; ++k)
      spread += kKronrod[k] * (std::fabs(f[k * step] - mean) + std::fabs(f[(14 - k) * step] - mean));
    return spread;
  }
};

// Adds without losing the small terms.
struct Sum {
  double value, rest;
  void Add(double x) {
    const double total = value + x;
    rest += std::fabs(value) >= std::fabs(x) ? (value - total) + x : (x - total) + value;
    value = total;
  }
  double Get() const { return value + rest; }
};

}  // namespace

VekMathIntegration::VekMathIntegration(VekSoftwareConfiguration* config, int nbComponents)
    : _NbComponents(std::max(nbComponents, 1)), _Config(config) {}

bool VekMathIntegration::CheckError(const int&, const double*, const double*, const int&) const { return false; }

void VekMathIntegration::SetMaxSubdivision(int depth) { _MaxSubdivision = std::clamp(depth, 0, 50); }

int VekMathIntegration::Integration(double a, double b, const double* tolerances, double* results, double* errors) {
  const int n = _NbComponents;
  std::fill_n(results, n, 0.0);
  if (errors) std::fill_n(errors, n, 0.0);
  if (!std::isfinite(a) || !std::isfinite(b)) return VekMathInvalidDomain;
  if (a == b) return VekMathOK;

  struct Panel {
    double from, to;
    int depth;
  };
  VekMathSmallArray<Panel, 52> panels;  // to come, the next one on top
  panels.Add({a, b, 0});
  VekMathSmallArray<double, 16 * 15> samples(15 * n);
  VekMathSmallArray<double, 16> integrals(n), misfits(n);
  VekMathSmallArray<Sum, 16> sums(n), errorSums(n);
  int diagnostic = VekMathOK, left = kMaxPanels;
  bool isExact = true;
  while (panels.Size() > 0) {
    VekMathInterruption::Check();
    const Panel panel = panels[panels.Size() - 1];
    panels.Resize(panels.Size() - 1);
    const double middle = 0.5 * (panel.from + panel.to), half = 0.5 * (panel.to - panel.from);
    for (int k = 0; k < 15; ++k)
      Eval(k < 7 ? middle - half * kAbscissae[k] : middle + half * kAbscissae[14 - k], samples.Data() + k * n);
    --left;
    bool isGood = true;
    for (int i = 0; i < n; ++i) {
      double* const own = samples.Data() + i;
      Rules rules(own, n);
      if (!std::isfinite(rules.size)) {
        for (int k = 0; k < 15; ++k)
          if (!std::isfinite(own[k * n])) own[k * n] = 0.0;
        rules = Rules(own, n), diagnostic = VekMathNoConvergence;
      }
      const double kronrod = rules.kronrod, size = rules.size, spread = rules.GetSpread(own, n);
      // The better rule's error is of a higher order, as far as the integrand's variation shows it to be smooth.
      double error = rules.error;
      if (const double part = 200.0 * error / spread; spread > 0.0 && part < 1.0)
        error = std::min(error, spread * part * std::sqrt(part));
      const double rounding = 50.0 * 0x1p-53 * size;
      integrals[i] = half * kronrod;
      misfits[i] = std::fabs(half) * std::max(error, rounding);
      const double share = std::fabs(tolerances[i]) * std::ldexp(1.0, -panel.depth);
      isGood = isGood && (misfits[i] <= share || error <= rounding);
    }
    if (!isGood) {
      // The whole counts, not each share: what the panels before left of theirs may be used by a difficult place.
      const double done = std::fabs((panel.to - a) / (b - a));
      isGood = true;
      for (int i = 0; i < n && isGood; ++i)
        isGood = errorSums[i].Get() + misfits[i] <= done * std::fabs(tolerances[i]) ||
                 CheckError(i, misfits.Data(), integrals.Data(), panel.depth);
    }
    if (!isGood && panel.depth < _MaxSubdivision && left > 0 && panel.from != middle && middle != panel.to) {
      panels.Add({middle, panel.to, panel.depth + 1});
      panels.Add({panel.from, middle, panel.depth + 1});
      continue;
    }
    if (isGood)
      left += kMoreForEach;
    else
      isExact = false;
    for (int i = 0; i < n; ++i) sums[i].Add(integrals[i]), errorSums[i].Add(misfits[i]);
  }
  for (int i = 0; i < n; ++i) {
    results[i] = sums[i].Get();
    if (errors) errors[i] = errorSums[i].Get();
    if (!isExact && diagnostic == VekMathOK && errorSums[i].Get() > std::fabs(tolerances[i]))
      diagnostic = VekMathMaxIteration;
  }
  return diagnostic;
}

int VekMathIntegration::Integration(double a, double b, double tolerance, double& result, double* error) {
  if (_NbComponents == 1) return Integration(a, b, &tolerance, &result, error);
  VekMathSmallArray<double, 16> tolerances(_NbComponents), results(_NbComponents), errors(_NbComponents);
  std::fill(tolerances.begin(), tolerances.end(), tolerance);
  const int diagnostic = Integration(a, b, tolerances.Data(), results.Data(), errors.Data());
  result = results[0];
  if (error) *error = errors[0];
  return diagnostic;
}

int VekMathIntegration::Lagrange3(double a, double b, double* results) {
  const int n = _NbComponents;
  const double middle = 0.5 * (a + b), half = 0.5 * (b - a), reach = half * 0.774596669241483377035853079956480;
  VekMathSmallArray<double, 16> values(n);
  std::fill_n(results, n, 0.0);
  if (!std::isfinite(a) || !std::isfinite(b)) return VekMathInvalidDomain;
  for (int k = -1; k <= 1; ++k) {
    Eval(middle + k * reach, values.Data());
    for (int i = 0; i < n; ++i) results[i] += half * (k == 0 ? 8.0 / 9.0 : 5.0 / 9.0) * values[i];
  }
  return VekMathOK;
}

VekMathIntegrationFunctionX::VekMathIntegrationFunctionX(VekSoftwareConfiguration* config, const VekMathFunctionX& f)
    : VekMathIntegration(config, 1), f_(f) {}

void VekMathIntegrationFunctionX::Eval(const double& t, double* values) const { values[0] = f_.Eval(t); }
