#pragma once

#include "VekOzmOperator.h"

class VekGeoOpTimer;

// Base of nearly every operator of the library. Adds a run that can be timed to the platform's operator.
//
// A class overrides RunOperator for its work, GetOperatorId with a function-local static text, and GetTimer with a
// function-local static timer of the same name where its runs are worth timing. Operators are run by `op->Run()`, never
// by a qualified call: some classes replace Run.
class PELMORA_EXPORT VekGeoOperator : public VekOzmOperator {
 public:
  explicit VekGeoOperator(VekGeoFactory* factory);  // null is allowed
  // Deletes the manager of a scaled replay, which may close the container of the inputs. Derived classes must therefore
  // unlock their geometry in their own destructors.
  ~VekGeoOperator() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  static const VekOzmVirtualMetaClass& VekGeoOperator_MetaClass() { return StaticMetaClass(); }

  // Returns the result of RunOperator. Timed while the registry of timers is switched on and the class has a timer.
  int Run() override;
  VekTopOperator* IsTopological() override;  // null
  virtual VekGeoOpTimer* GetTimer();         // null: not timed
};
