#pragma once

// Vocabulary of the definition of a civil curve. The numbers are written to records.
struct VekCivilCurveDef {
  enum ParamType { NONE = -1, A2, RADIUS, LENGTH, ANGLE, SHIFTING, DOMAIN };
  enum CheckParamValue { IsOK, OutOfDomain, NotEnoughParam, IsAPoint, Inconsistent, Issue, NotComputed };
  enum VekCivilRunStatus { OK, ComputationIssue, BadInput, InputConsistence, OptionNotRespected, ReducedToAPoint };
};
