/*
 * Prints an error's class name and message, with file and line appended only when line_ is
 * positive.
 */
#include <string>

#include "VekError.h"
#include "VekOzmOutput.h"
#include "VekUnicodeString.h"

void VekError::Display(VekOzmOutput& out) const {
  std::string line = std::string(IsA()) + ": " + GetMessageText().ConvertToChar();
  if (line_ > 0) line += " (" + std::string(file_) + ", line " + std::to_string(line_) + ")";
  out << line + "\n";
}
