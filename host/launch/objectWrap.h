// Compiled with the headers of Node.js 24, better-sqlite3 ends the whole process when a statement is thrown away between
// two turns of the event loop: each object signs off from its surroundings, and there are none at that moment. No version
// before needed these signs, and what the statements hold is given back with their database.
#include <node.h>
#define AddEnvironmentCleanupHook(...) static_cast<void>(0)
#define RemoveEnvironmentCleanupHook(...) static_cast<void>(0)
#include <node_object_wrap.h>
#undef AddEnvironmentCleanupHook
#undef RemoveEnvironmentCleanupHook
