#pragma once

#include "VekOzmVirtual.h"

class VekOzmAttributeDef;
class VekOzmStream;

// Data that a client attaches to a geometry, under a key. The geometry owns it and deletes it before itself, while the
// objects it names are still alive; the destructor may remove geometry. What an attribute and its clones remove
// together must be held by reference count.
class PELMORA_EXPORT VekOzmAttribute : public VekOzmVirtual {
 public:
  virtual VekOzmAttribute* Clone() const;   // null: copies of the geometry go without it
  virtual int Stream(VekOzmStream&) const;  // 1 when written; 0 (default): not saved
  virtual int UnStream(VekOzmStream&);      // 1 when read
  virtual int GetOzmAttrId() const;         // 0 for a class that was not registered
  virtual const VekOzmAttributeDef* GetAttributeDef() const;

  // Called during static initialisation, in any order. The same name gives the same definition again.
  static int Register(const char* name, const char* application, int parentId, VekOzmAttribute* (*create)(),
                      VekOzmAttributeDef*& definition);
  static const VekOzmAttributeDef* Find(const char* name);
  static VekOzmAttribute* Create(
      const VekOzmAttributeDef* definition);  // null when the class cannot be made from nothing
  static int GetId();                         // of the root class
};
