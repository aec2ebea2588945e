/*
 * Holds the texts for the two codes of this error class and raises FailedComputation through
 * Raise.
 */
#include "VekGeometricObjectsInternalError.h"

#include "VekErrorText.h"

namespace {
constexpr VekErrDsc kTexts[] = {
    VekErrorText<"The computation failed.", "%1 could not be computed.">(
        VekGeometricObjectsInternalError::FailedComputation, "FailedComputation"),
    VekErrorText<"Invalid state.", "%1 is not possible in the present state of the object.">(
        VekGeometricObjectsInternalError::InvalidState, "InvalidState"),
};
}  // namespace

void VekGeometricObjectsInternalError::GetErrorTable(unsigned int& count, const VekErrDsc*& table) const {
  VekGetErrorTexts(kTexts, count, table);
}

// The name becomes the subject of the text, so "The offset" gives "The offset could not be
// computed." File and line come from the caller's source location.
void VekGeometricObjectsInternalError::Raise(const char* name, std::source_location where) {
  auto* error = new VekGeometricObjectsInternalError(FailedComputation);
  error->SetParameters(1, name);
  error->Throw(where.file_name(), static_cast<int>(where.line()));
}
