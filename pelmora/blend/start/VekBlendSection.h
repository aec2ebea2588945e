#pragma once

class VekConnectTool;
class VekCurve;
class VekGeoFactory;
class VekMathPoint;
class VekMathVector;

// The section of a blend between two contacts, a new curve of the factory: an arc or a conic for fillets, a line for
// chamfers. `normals`: unit vectors on the blend's sides. Null for other blends, and where the section has no width.
VekCurve* VekCreateBlendSection(VekGeoFactory* factory, const VekConnectTool& tool, const VekMathPoint* contacts,
                                const VekMathVector* normals);
