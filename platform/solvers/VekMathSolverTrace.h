#pragma once

class VekTrace;

// The trace of solvers that could not keep a guarantee: a search that ended before its proof. Silent until activated.
VekTrace& VekMathSolverTrace();
