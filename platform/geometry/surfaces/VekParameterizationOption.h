#pragma once

using VekParameterizationOption = int;  // how NURBS geometry gets its knots; 0 keeps the given ones
