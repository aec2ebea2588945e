#pragma once

// How many coordinates the control points of a NURBS have.
enum MathNurbsDimension { MathNurbsDimension1D = 1, MathNurbsDimension2D = 2, MathNurbsDimension3D = 3 };
