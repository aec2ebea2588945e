#pragma once

#include "PelmoraExport.h"

// Root of the data of civil curves.
class PELMORA_EXPORT VekCivilCurveData {
 public:
  virtual ~VekCivilCurveData();
  virtual int IsAKindOf(const char* name) const;
  virtual const char* IsA() const;
};
