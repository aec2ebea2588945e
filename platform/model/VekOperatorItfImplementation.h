/*
 * Gives the interface objects of operators their method bodies. Each override packs one call into
 * a lambda and hands it to Call of the base class, which runs it on the wrapped operator. The two
 * templates stack, the protected operations on top of the public ones, and pass Self, Interface
 * and Wrapped down unchanged. Interface must declare these methods as virtual and Wrapped must
 * offer methods of the same names, which the compiler checks once a class is made from the
 * templates.
 */
#pragma once

#include "VekOzmItfImplementation.h"
#include "VekOzmOperator.h"

class VekIPGMTopOperator;

// The operations that all public operator interfaces share, forwarded to the operator.
template <class Self, class Interface, class Wrapped>
class VekIOzmOperatorImplementation : public VekOzmItfImplementation<Self, Interface, Wrapped> {
  using Base = VekOzmItfImplementation<Self, Interface, Wrapped>;

 public:
  using Base::Base;
  int Run() override {
    return this->Call([](Wrapped& op) { return op.Run(); });
  }
  // The lambda takes the operator as non-const although the method is const: Call hands out a
  // mutable operator here too.
  VekGeoFactory* GetFactory() const override {
    return this->Call([](Wrapped& op) { return op.GetFactory(); });
  }
  const VekString* GetOperatorId() override {
    return this->Call([](Wrapped& op) { return op.GetOperatorId(); });
  }
  // The string comes by value and is moved on, so the lambda may run only once.
  void SetOperatorId(VekString id) override {
    this->Call([&](Wrapped& op) { op.SetOperatorId(std::move(id)); });
  }
};

// The operations that all protected operator interfaces share.
template <class Self, class Interface, class Wrapped>
class VekIPGMOperatorImplementation : public VekIOzmOperatorImplementation<Self, Interface, Wrapped> {
  using Base = VekIOzmOperatorImplementation<Self, Interface, Wrapped>;

 public:
  using Base::Base;
  void EnableInterrupt(VekInterruptFunction interrupt) override {
    this->Call([&](Wrapped& op) { op.EnableInterrupt(interrupt); });
  }
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override {
    return this->Call([](Wrapped& op) { return op.GetSoftwareConfiguration(); });
  }
  // This interface object when the operator is its own topological operator; no other one is known here.
  VekIPGMTopOperator* IsTopological() override {
    // The returns differ in type, a pointer and nullptr, so the lambda has to name its result
    // type.
    return this->Call([this](Wrapped& op) -> VekIPGMTopOperator* {
      const void* topological = op.IsTopological();
      if (topological == &op) return reinterpret_cast<VekIPGMTopOperator*>(this);
      if (topological) VekOzmnull();
      return nullptr;
    });
  }
  void DefineFactory(VekGeoFactory* factory) override {
    this->Call([&](Wrapped& op) { op.DefineFactory(factory); });
  }
  unsigned int GetSessionIdentifier() override {
    return this->Call([](Wrapped& op) { return op.GetSessionIdentifier(); });
  }
  void SetWarningMode(VekOzmWarning mode) override {
    this->Call([&](Wrapped& op) { op.SetWarningMode(mode); });
  }
  VekOzmWarning GetWarningMode() override {
    return this->Call([](Wrapped& op) { return op.GetWarningMode(); });
  }
  // The operator writes straight into the caller's two variables, which the lambda holds by
  // reference.
  void GetResultStatus(short& first, short& second) const override {
    this->Call([&](Wrapped& op) { op.GetResultStatus(first, second); });
  }
  void SetResultStatus(short first, short second) override {
    this->Call([&](Wrapped& op) { op.SetResultStatus(first, second); });
  }
  short GetNumberOfReplay() override {
    return this->Call([](Wrapped& op) { return op.GetNumberOfReplay(); });
  }
  // Anything but 0 in create asks for RequireExtensible, and 0 for GetExtensible.
  VekExtGeoOperator* GetExtensible(unsigned char create) const override {
    return this->Call([&](Wrapped& op) { return create ? op.RequireExtensible() : op.GetExtensible(); });
  }
  int DumpObjects(unsigned int level, VekechAttribute* attribute, VekechSet* set) override {
    return this->Call([&](Wrapped& op) { return op.DumpObjects(level, attribute, set); });
  }
};
