#pragma once

// What to evaluate of a function or a curve. Options are such numbers, joined by |. Surfaces count in another way: see
// VekSurEvalCommand.
enum VekEvalOptions {
  VekEvalValue = 1,
  VekEvalFirst = 2,  // derivatives
  VekEvalSecond = 4,
  VekEvalThird = 8,
  VekEvalUpToFirst = VekEvalValue | VekEvalFirst,
  VekEvalUpToSecond = VekEvalUpToFirst | VekEvalSecond,
  VekEvalUpToThird = VekEvalUpToSecond | VekEvalThird,
  VekEvalRange = 16,  // an enclosure over a whole interval, not only an estimate
  VekEvalFirstRange = 32,
  VekEvalSecondRange = 64,
  VekEvalThirdRange = 128
};

// Up to second derivatives, and ranges of them.
constexpr int kVekEvalKnown = 0x77;
// With the lower orders that the derivatives of a square or product need.
constexpr int VekAddLowerOrders(int options) {
  if (options & VekEvalSecond) options |= VekEvalFirst;
  if (options & VekEvalSecondRange) options |= VekEvalFirstRange;
  return options & VekEvalFirstRange ? options | VekEvalRange : options;
}
