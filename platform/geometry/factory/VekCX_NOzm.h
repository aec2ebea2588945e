#pragma once

#include "VekLists.h"
#include "VekPooled.h"
#include "VekUnicodeString.h"

class VekCXDumpOneLine;

// Saves geometry for developers. A name with a dot or a path separator is a file to write; any other is a category,
// answered only when debugging is available and the environment variable "VekCX_NOzm" lists it.
class PELMORA_EXPORT VekCX_NOzm : public VekPooled {
 public:
  // Null when the category is off or the file cannot be opened. The caller deletes it.
  static VekCX_NOzm* GetDebug(const VekUnicodeString& name, const VekUnicodeString& text, int option);
  // A container file that replaces the former one; returns 0 when it was written.
  int Save(const VekListPtrVekGeometry& objects, const VekUnicodeString& title, VekCXDumpOneLine* line, int option);
  int Save(const VekGeometry* first, const VekGeometry* second, const VekUnicodeString& title, VekCXDumpOneLine* line,
           int option);

 private:
  explicit VekCX_NOzm(const VekUnicodeString& path) : path_(path) {}
  VekUnicodeString path_;
};
