/*
 * Defines the virtual destructor, which leaves the objects pointed to alone.
 */
#include "VekDraftSurfaceCreationData.h"

VekDraftSurfaceCreationData::~VekDraftSurfaceCreationData() = default;
