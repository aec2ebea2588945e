#pragma once

// What an evaluation of a surface computes; a bit mask. These are not the bits of two-variable functions, where 4 is
// the second order: never pass one for the other.
class VekSurEvalCommand {
 public:
  enum { EvalPoint = 1, EvalFirstDeriv = 2, EvalNormal = 4, EvalSecondDeriv = 8, EvalThirdDeriv = 16 };
};
