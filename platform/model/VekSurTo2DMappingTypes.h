#pragma once

// How far the plane that a surface is laid on tells the truth about it.
struct VekSurTo2DMappingTypes {
  enum VekMappingValidity { Exact = 0, Unknown = 2 };
};
