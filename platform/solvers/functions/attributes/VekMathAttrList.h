#pragma once

#include <cstring>
#include <typeinfo>

#include "VekMathAttribute.h"
#include "VekMathSmallArray.h"

// The attributes given to a solver. The list owns nothing: the attributes outlive it, and a changed value has effect in
// the next solve. When a name occurs twice, the last one counts. Unknown names are ignored by every solver.
class PELMORA_EXPORT VekMathAttrList {
 public:
  VekMathAttrList() = default;
  explicit VekMathAttrList(VekMathAttribute* first) { AddAttribute(first); }
  void AddAttribute(VekMathAttribute* attribute) {  // null is skipped
    if (attribute) attributes_.Add(attribute);
  }
  void AddAttribute(VekMathAttribute& attribute) { attributes_.Add(&attribute); }

  // The last attribute of this name and exactly this class; null when there is none.
  template <class T>
  const T* GetAttribute(const char* name) const {
    for (int i = attributes_.Size() - 1; i >= 0; --i)
      if (const VekMathAttribute& attribute = *attributes_[i]; IsNamed(attribute, name))
        if (typeid(attribute) == typeid(T)) return static_cast<const T*>(&attribute);
    return nullptr;
  }
  // The last attribute of this class, whatever its name.
  template <class T>
  const T* GetAttribute() const {
    for (int i = attributes_.Size() - 1; i >= 0; --i)
      if (const VekMathAttribute& attribute = *attributes_[i]; typeid(attribute) == typeid(T))
        return static_cast<const T*>(&attribute);
    return nullptr;
  }
  bool IsOn(const char* switchName) const;                     // a VekMathAttrString of this name that is not 0
  int GetInteger(const char* name, int otherwise) const;       // the value of a VekMathAttrIntegerValue
  double GetDouble(const char* name, double otherwise) const;  // the value of a VekMathAttrDoubleValue

  // Compares the name. Some callers use the name of a constant (VekMathAttributeNames.h) instead of its value.
  static bool IsNamed(const VekMathAttribute& attribute, const char* name) {
    const char* own = attribute.GetName();
    if (own[0] == name[0] && std::strcmp(own, name) == 0) return true;
    return own[0] == 'A' && own[1] == 't' && IsNamedByConstant(own, name);
  }

  int GetSize() const { return attributes_.Size(); }
  VekMathAttribute* operator[](int i) const { return attributes_[i]; }

 private:
  static bool IsNamedByConstant(const char* own, const char* name);
  VekMathSmallArray<VekMathAttribute*, 12> attributes_;
};
