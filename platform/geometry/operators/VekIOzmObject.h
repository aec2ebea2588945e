#pragma once

class VekGeometry;

// An object handle: a geometry in a list that says nothing about the kinds it holds. The class is never defined; a
// handle is only turned back into the geometry that it came from.
class VekIOzmObject;

inline VekIOzmObject* VekGetObjectHandle(VekGeometry* geometry) { return reinterpret_cast<VekIOzmObject*>(geometry); }
inline VekGeometry* VekGetGeometry(VekIOzmObject* handle) { return reinterpret_cast<VekGeometry*>(handle); }
