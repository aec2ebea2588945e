/*
 * Holds the texts for the codes of this error class and raises the commonest of them, InvalidData,
 * through Raise.
 */
#include "VekGeometricObjectsInputError.h"

#include "VekErrorText.h"

namespace {
constexpr VekErrDsc kTexts[] = {
    VekErrorText<"Invalid data.", "%1.">(VekGeometricObjectsInputError::InvalidData, "InvalidData"),
    VekErrorText<"Invalid index.", "The index %1 is out of range.">(VekGeometricObjectsInputError::InvalidIndex,
                                                                    "InvalidIndex"),
    VekErrorText<"Invalid argument.", "The argument %1 is not valid.">(VekGeometricObjectsInputError::InvalidArgument,
                                                                       "InvalidArgument"),
    VekErrorText<"Invalid number of domains.", "The body must have exactly one domain.">(
        VekGeometricObjectsInputError::InvalidDomains, "InvalidDomains"),
};
}  // namespace

void VekGeometricObjectsInputError::GetErrorTable(unsigned int& count, const VekErrDsc*& table) const {
  VekGetErrorTexts(kTexts, count, table);
}

// The reason replaces %1 in the text "%1.", which adds the full stop: "The set is empty" reads
// "The set is empty." The default argument is evaluated at the call, so file and line are those of
// the caller.
void VekGeometricObjectsInputError::Raise(const char* reason, std::source_location where) {
  auto* error = new VekGeometricObjectsInputError(InvalidData);
  error->SetParameters(1, reason);
  error->Throw(where.file_name(), static_cast<int>(where.line()));
}
