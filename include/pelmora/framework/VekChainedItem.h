#pragma once

#include "VekMathDebug.h"
#include "VekOzmVirtual.h"

// Base of the results that an operator returns as a chain. Whoever builds a chain deletes its items.
class PELMORA_EXPORT VekChainedItem : public VekOzmVirtual {
 public:
  explicit VekChainedItem(VekChainedItem* next = nullptr) : next_(next) {
    if (VekMathDebug* debug = VekMathDebug::GetDebugOnly()) [[unlikely]]
      debug->_RecordCreation(this);
  }
  ~VekChainedItem() override {
    if (VekMathDebug* debug = VekMathDebug::GetDebugOnly()) [[unlikely]]
      debug->_RecordDeletion(this);
  }
  VekChainedItem(const VekChainedItem&) = delete;
  VekChainedItem& operator=(const VekChainedItem&) = delete;

  VekChainedItem* GetNext() const { return next_; }  // null at the end
  void SetNext(VekChainedItem* next) { next_ = next; }

 private:
  VekChainedItem* next_;  // not owned
};
