#pragma once

#include "VekOzmVirtual.h"
#include "VekUnicodeString.h"

// The document that a container was opened for: its name appears in the traces of the container. The caller owns it and
// must delete it after the container.
class PELMORA_EXPORT VekOzmDocument : public VekOzmVirtual {
 public:
  explicit VekOzmDocument(const VekUnicodeString& name) : name_(name) {}
  const VekUnicodeString& GetName() const { return name_; }

 private:
  VekUnicodeString name_;
};
