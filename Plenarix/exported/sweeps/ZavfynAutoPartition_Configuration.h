#pragma once

// What the cutting rules are for.
enum class ZavfynAutoPartition_Configuration {
  Normal = 1,                      // a solid that cannot be swept (default)
  FinalCheck = 2,                  // what is left once nothing else cuts
  InconsistentSweepDirection = 3,  // volumes that can be swept, but not together with their neighbours
  Planned = 4                      // no rules: all cuts at once, so that all pieces can be swept
};
