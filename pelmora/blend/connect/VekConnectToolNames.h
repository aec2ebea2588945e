#pragma once

class VekConnectTool;

// The name of a tool's kind in dumps, and the beginning of the names of its records; "" for an unknown one.
struct VekConnectToolNames {
  const char *type, *record;
  static VekConnectToolNames Find(const VekConnectTool& tool);
};
