#pragma once

#include <memory>

#include "PelmoraExport.h"

class VekGeoFactory;
class VekTransfoManager;

// Creates a container with every object of the given one, multiplied by `ratio` about the origin: coordinates, lengths
// and all parameters, the container's scale with them. Tags and modes are kept. The caller closes the container; the
// manager gives the image of each object.
PELMORA_EXPORT VekGeoFactory* VekCreateScaledContainer(VekGeoFactory* factory, double ratio,
                                                       std::unique_ptr<VekTransfoManager>& manager);
