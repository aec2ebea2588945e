/*
 * Wraps a bit mask in which bit n asks for the derivative of order n, bit 0 being the point. Named
 * commands cover single orders and all orders up to one.
 */
#pragma once

#include "VekEvalOptions.h"

// What an evaluation of a curve shall give, as a mask of orders.
class VekCrvEvalCommand {
 public:
  // Explicit, so that a plain integer is not taken for a command by accident.
  constexpr explicit VekCrvEvalCommand(int mask = 1) : mask_(mask) {}
  constexpr int Mask() const { return mask_; }

  // Only declared here, because the class is still incomplete; the constexpr definitions follow
  // it.
  static const VekCrvEvalCommand EvalPoint, EvalFirstDerivative, EvalSecondDerivative, EvalThirdDerivative,
      EvalUpToFirstDerivative, EvalUpToSecondDerivative, EvalUpToThirdDerivative;

 private:
  int mask_;
};

inline constexpr VekCrvEvalCommand VekCrvEvalCommand::EvalPoint{1};
inline constexpr VekCrvEvalCommand VekCrvEvalCommand::EvalFirstDerivative{2};
inline constexpr VekCrvEvalCommand VekCrvEvalCommand::EvalSecondDerivative{4};
inline constexpr VekCrvEvalCommand VekCrvEvalCommand::EvalThirdDerivative{8};
// Sums of single bits: 3 = 1 + 2, 7 = 1 + 2 + 4, 15 = 1 + 2 + 4 + 8.
inline constexpr VekCrvEvalCommand VekCrvEvalCommand::EvalUpToFirstDerivative{3};
inline constexpr VekCrvEvalCommand VekCrvEvalCommand::EvalUpToSecondDerivative{7};
inline constexpr VekCrvEvalCommand VekCrvEvalCommand::EvalUpToThirdDerivative{15};

inline constexpr VekCrvEvalCommand VekCrvEvalCommand_EvalUpToFirstDerivative{3};
inline constexpr VekCrvEvalCommand VekCrvEvalCommand_EvalUpToSecondDerivative{7};
inline constexpr VekCrvEvalCommand VekCrvEvalCommand_EvalUpToThirdDerivative{15};
