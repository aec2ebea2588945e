#pragma once

#include "VekOzmVirtual.h"

// Type of the pieces of a blend in arrays that cross the platform.
class PELMORA_EXPORT VekConnectPiece : public VekOzmVirtual {
 protected:
  VekConnectPiece();
};
