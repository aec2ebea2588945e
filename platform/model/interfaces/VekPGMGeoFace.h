#pragma once

#include "VekOzmVirtual.h"

// Handle of a light copy of a face, made by the operator library.
class PELMORA_EXPORT VekPGMGeoFace : public VekOzmVirtual {};
