/*
 * Writes one line of text per sample, evenly spaced from one end of the interval to the other,
 * either beside a second function or beside finite differences that should nearly cancel the
 * derivatives.
 */
#include "VekMathFunctionDebugTool.h"

#include "VekMathFunctionX.h"
#include "VekMathInterval.h"
#include "VekOzmOutput.h"

namespace {

// The last place is taken from the interval itself, so that rounding can't miss its end. On [0,
// 1], n = 5 gives 0, 0.25, 0.5, 0.75, 1, while n = 1 gives the lower end.
double Place(const VekMathInterval& domain, int i, int n) {
  return i + 1 == n && n > 1 ? domain.GetMax() : domain.GetMin() + domain.Length() * i / (n > 1 ? n - 1 : 1);
}

}  // namespace

void VekMathFunctionDebugTool::SampleDump(VekOzmOutput& out, const VekMathFunctionX& f, const VekMathInterval& domain,
                                          int n, const VekMathFunctionX* other) {
  for (int i = 0; i < n; ++i) {
    const double t = Place(domain, i, n), value = f.Eval(t);
    out << t << " " << value;
    if (other) {
      const double beside = other->Eval(t);
      out << " " << beside << " " << beside - value;
    }
    out << "\n";
  }
}

void VekMathFunctionDebugTool::SampleDumpAndDerivControl(VekOzmOutput& out, const VekMathFunctionX& f,
                                                         const VekMathInterval& domain, int n) {
  for (int i = 0; i < n; ++i) {
    const double t = Place(domain, i, n);
    double value, first, second;
    f.Eval(t, VekEvalUpToSecond, &value, &first, &second);
    // An interval of length 0 would give a zero step and a division by it.
    const double h = 1e-4 * (domain.Length() != 0.0 ? domain.Length() : 1.0);
    const double above = f.Eval(t + h), below = f.Eval(t - h);
    out << t << " " << value << " " << first << " " << second << " " << first - (above - below) / (2.0 * h) << " "
        << second - (above - 2.0 * value + below) / (h * h) << "\n";
  }
}
