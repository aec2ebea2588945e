/*
 * Wraps a vector of curve parameters in int ranks, checking the rank on each indexed access.
 */
#include "VekSetOfCrvParams.h"

#include "VekGeometricObjectsInputError.h"

// A negative size counts as 0; converted to the vector's unsigned size it would ask for a huge
// allocation.
VekSetOfCrvParams::VekSetOfCrvParams(int size) : params_(size > 0 ? size : 0) {}

void VekSetOfCrvParams::Set(int i, const VekCrvParam& param) {
  if (i < 0) VekGeometricObjectsInputError::Raise("The rank of a parameter is below 0");
  // Set(5) on two entries makes six; ranks 2 to 4 hold default-built parameters.
  if (i >= GetNumberOfParams()) params_.resize(static_cast<size_t>(i) + 1);
  params_[i] = param;
}

void VekSetOfCrvParams::Add(const VekCrvParam& param) { params_.push_back(param); }

const VekCrvParam& VekSetOfCrvParams::Get(int i) const {
  if (i < 0 || i >= GetNumberOfParams()) VekGeometricObjectsInputError::Raise("There is no parameter of that rank");
  return params_[i];
}

int VekSetOfCrvParams::GetNumberOfParams() const { return static_cast<int>(params_.size()); }
