#pragma once

class VekConnectTool;
class VekCrvLimits;
class VekGeoFactory;
class VekMathPoint;
class VekMathVector;
class VekSoftwareConfiguration;

// The section that a blend would have at a place of the edge between two surfaces if these went on as the planes that
// touch them there. `normals`: unit vectors on the blend's sides; `spineLimits`, or an empty range: what counts of the
// curve along which a size varies. Writes where it would touch the planes. False where they are parallel, and for tools
// that blend no surfaces.
bool VekFindFlatSection(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekConnectTool& tool,
                        const VekMathPoint& place, const VekMathVector* normals, const VekCrvLimits& spineLimits,
                        VekMathPoint* contacts);
