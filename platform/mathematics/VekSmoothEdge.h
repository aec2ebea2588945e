#pragma once

// When is an edge smooth? These bounds answer for edges between surfaces and for joints of curves.
//
// Exactly smooth: the normals or tangents of both sides agree but for rounding and approximation, so that a blend, a
// march or a contact may rely on it. VekTolerance::AngularTolerance() is the same angle.
inline constexpr double VekTangentSine = 1e-3;
// Meant to be smooth: models are less exact, so an edge is a corner, a crease or a break only from half a degree on.
// Between both bounds it counts as smooth, and checks call it inaccurate. VekTolerance::UpperAngle() is the same angle.
inline constexpr double VekCornerAngle = 3.14159265358979323846 / 360, VekCornerSine = 0.008726535498374;
