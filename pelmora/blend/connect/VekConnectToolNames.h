#pragma once

class VekConnectTool;

// What dumps call the kind of a tool, and what the names of its records begin with; "" for an unknown one.
struct VekConnectToolNames {
  const char *type, *record;
  static VekConnectToolNames Find(const VekConnectTool& tool);
};
