/*
 * Supplies the message texts of three error classes. Each override passes its own constant table
 * to VekGetErrorTexts, which receives the caller's count and table to fill.
 */
#include "VekErrorText.h"
#include "VekMathInputError.h"
#include "VekMathInternalError.h"
#include "VekOzmInputError.h"

void VekOzmInputError::GetErrorTable(unsigned int& count, const VekErrDsc*& table) const {
  // Static storage lets a pointer to the table outlive the call.
  static constexpr VekErrDsc kTexts[] = {
      VekErrorText<"Interrupted.", "The operation was interrupted.">(0x20022, "Interrupted"),
  };
  VekGetErrorTexts(kTexts, count, table);
}

void VekMathInputError::GetErrorTable(unsigned int& count, const VekErrDsc*& table) const {
  static constexpr VekErrDsc kTexts[] = {
      VekErrorText<"Curvature not computable.", "The curvature can not be computed here.">(0x20005, "Curvature"),
      VekErrorText<"Computation impossible.", "Invalid input in %1: %2%3">(0x2000b, "InvalidInput"),
      VekErrorText<"Invalid stream.", "The stream holds %2 where %1 was expected.">(0x20021, "InvalidStream"),
  };
  VekGetErrorTexts(kTexts, count, table);
}

void VekMathInternalError::GetErrorTable(unsigned int& count, const VekErrDsc*& table) const {
  // 0x2000b also occurs in the table of VekMathInputError with another text, so the number
  // identifies a message only together with its class.
  static constexpr VekErrDsc kTexts[] = {
      VekErrorText<"Computation failed.", "%1 failed. %2%3">(0x2000b, "ComputationFailed"),
  };
  VekGetErrorTexts(kTexts, count, table);
}
