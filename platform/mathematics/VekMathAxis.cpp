/*
 * Builds axis systems from three directions, or from one that is completed to a frame. Both forms
 * of Set check their input before they write a member, so a refused call leaves the system as it
 * was.
 */
#include "VekMathAxis.h"

#include "VekMathConstants.h"

void VekMathFrameOf(const VekMathVector& normal, VekMathVector& first, VekMathVector& second) {
  VekMathVector n = normal;
  n.Normalize();
  // Any vector not parallel to the normal will do. For the normal (0, 0, 1) this gives second =
  // (0, 1, 0) and first = (1, 0, 0), the absolute directions.
  const VekMathVector& across = n.IsParallel(VekMathI) ? VekMathJ : VekMathI;
  second = n ^ across;
  second.Normalize();
  first = second ^ n;
}

VekMathAxis::VekMathAxis(const VekMathPoint& origin, const VekMathVector& first, const VekMathVector& second,
                         const VekMathVector& third)
    : VekMathAxis() {
  if (Set(origin, first, second, third) != 0) origin_ = origin + (first + second + third) * 0;  // no number stays none
}

int VekMathAxis::Set(const VekMathPoint& origin, const VekMathVector& first, const VekMathVector& second,
                     const VekMathVector& third) {
  constexpr double kFlat = VekMathVector::kParallelSine;
  if (first.Norm() == 0 || second.Norm() == 0 || third.Norm() == 0) return 1;
  VekMathVector unit[3] = {first, second, third};
  // With unit lengths the determinant below measures only how flat the three directions lie, not
  // how long they are.
  for (VekMathVector& direction : unit) direction.Normalize();
  if (!(std::fabs(unit[0] * (unit[1] ^ unit[2])) > kFlat)) return 1;
  origin_ = origin;
  first_ = unit[0];
  second_ = unit[1];
  third_ = unit[2];
  return 0;
}

int VekMathAxis::Set(const VekMathPoint& origin, const VekMathVector& first) {
  if (!(first.Norm() > 0)) return 1;
  origin_ = origin;
  first_ = first;
  first_.Normalize();
  VekMathFrameOf(first_, second_, third_);
  return 0;
}
