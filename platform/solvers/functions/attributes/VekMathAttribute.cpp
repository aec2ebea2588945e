/*
 * Defines the destructor of all attributes out of line.
 */
#include "VekMathAttribute.h"

VekMathAttribute::~VekMathAttribute() = default;
