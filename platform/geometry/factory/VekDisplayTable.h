#pragma once

class VekGeoFactory;

// Colours, visibility and annotations of the objects of one container.
struct VekDisplayTable;
VekDisplayTable* VekMakeDisplayTable();
void VekDeleteDisplayTable(VekDisplayTable* table);
void VekWriteShownGeometry(VekGeoFactory* factory);  // at the end of a container; nothing when nothing is shown
