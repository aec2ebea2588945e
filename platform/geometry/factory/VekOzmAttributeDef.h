/*
 * Describes one class of attributes to clients, who can only read it, while VekOzmAttribute and
 * the registry fill it in as friends.
 */
#pragma once

#include <string>

#include "PelmoraExport.h"

class VekOzmAttribute;

// The registered definition of a class of attributes.
class PELMORA_EXPORT VekOzmAttributeDef {
 public:
  // Stays valid as long as the definition, since registering again leaves both strings alone.
  const char* GetName() const { return name_.c_str(); }
  const char* GetApplication() const { return application_.c_str(); }
  int GetId() const { return id_; }
  int GetParentId() const { return parentId_; }  // 0 for none

 private:
  friend class VekOzmAttribute;
  friend struct VekOzmAttributeRegistry;
  std::string name_, application_;
  int id_ = 0, parentId_ = 0;
  VekOzmAttribute* (*create_)() = nullptr;
};
