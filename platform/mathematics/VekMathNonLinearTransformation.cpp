/*
 * Defines the virtual destructor of the abstract class out of line.
 */
#include "VekMathNonLinearTransformation.h"

VekMathNonLinearTransformation::~VekMathNonLinearTransformation() = default;
