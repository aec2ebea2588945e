#pragma once

class VekTrace;

// Where solvers say that they could not keep a promise: a search that ended before its proof. Silent until activated.
VekTrace& VekMathSolverTrace();
