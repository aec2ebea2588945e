#pragma once

#include "VekOzmVirtual.h"

// A named value that steers a solver. Attributes belong to the caller and usually live on the stack beside the list.
class PELMORA_EXPORT VekMathAttribute : public VekOzmVirtual {
 public:
  const char* GetName() const { return name_; }
  ~VekMathAttribute() override;

 protected:
  explicit VekMathAttribute(const char* name) : name_(name ? name : "") {}  // borrowed: a literal

 private:
  const char* name_;
};
